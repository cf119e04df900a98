#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "database/layouts/view_record.h"
#include "files/facade/engine.h"
#include "foundation/configuration.h"
#include "foundation/file.h"
#include "foundation/file_type.h"
#include "foundation/kernel_data.h"
#include "foundation/text.h"
#include "services/resources.h"

// `saveDrawingFile` and its two halves: saving the drawing of a document, and the description beside it.

namespace {

void storeShownView(QvOcxObject& control) {
  const QvDisplayHandle* display = control.document().DisplayHandle();
  if (!display) return;
  // In a turned view either corner may be the lower or the left one.
  KyGePoint3d corner, opposite;
  display->viewData.GetViewDocBound(corner, opposite);
  const KyGeVector3d across = opposite - corner;
  KyDbAbstractViewTableRecordImp::SetData(control.database().getCurrentViewportId(), std::abs(across.x),
                                          std::abs(across.y), (corner + across / 2).convertXYPlanar2d(),
                                          nullptr);
}

// The names of all drawings that this one refers to. Those that the program has named come first.
std::vector<QvStringA> externalReferences(const KyDbDatabase& database, const std::set<QvStringA>* named) {
  std::vector<QvStringA> all, used;
  if (named) all.assign(named->begin(), named->end());
  Qv::GetTheFromExternalReferenceUsed(&database, used);
  std::copy_if(used.begin(), used.end(), std::back_inserter(all),
               [named](const QvStringA& name) { return !named || !named->contains(name); });
  std::erase(all, QvStringA("___qv___tz___.dwg"));  // made by the engine itself
  return all;
}

// Whether a file is a picture that a module has made of an OLE frame. Its name has a mark, and after that an
// extension, or a number and an extension.
bool isFromOleFrame(std::string_view name) {
  constexpr std::string_view kMark = "__qvole__";
  const size_t mark = name.rfind(kMark), rest = name.size() - mark - kMark.size();
  return mark != std::string::npos && (rest == 4 || rest == 8);
}

// The names of the image files that a host has to fetch.
std::vector<std::string> imageFiles(const KyDbDatabase& database) {
  std::vector<QvStringA> paths;
  Qv::GetTheImageUsed(&database, paths, true);
  std::vector<std::string> names;
  for (const QvStringA& path : paths) {
    const std::string name = qvNamedFile(path);
    if (!name.empty() && !QvT::isHttpUrl(path.bytes()) && !isFromOleFrame(utf8ToAnsi(name).bytes())) {
      names.push_back(name);
    }
  }
  return names;
}

std::string describeResources(const KyDbDatabase& database, const QvStringA& md5,
                              const std::set<QvStringA>* named) {
  rapidjson::StringBuffer text;
  rapidjson::Writer<rapidjson::StringBuffer> writer(text);
  writer.StartObject();
  writer.Key("tz");
  writer.Bool(database.GetInteriorData()->isHaveTzEntity());
  writer.Key("src_file_md5");
  writer.String(ansiToUtf8(md5).c_str());
  writer.Key("images");
  writer.StartArray();
  for (const std::string& name : imageFiles(database)) writer.String(name.c_str());
  writer.EndArray();
  writer.Key("externalReference");
  writer.StartArray();
  for (const QvStringA& name : externalReferences(database, named)) {
    writer.String(ansiToUtf8(name).c_str());
  }
  writer.EndArray();
  writer.EndObject();
  return text.GetString();
}

}  // namespace

bool writePreloadingJson(const std::string& path, const QvStringA& md5, QvOcxObject* control,
                         const std::set<QvStringA>* externalReferences) {
  if (!control) control = getActiveOcxObject();
  return control && writeTextFile(path, describeResources(control->database(), md5, externalReferences));
}

bool saveDocumentByType(const QvPathArgument& path, QvOcxObject* control, const sutWriteFileParam* param) {
  using enum Qv::FileType;
  if (!control) control = getActiveOcxObject();
  if (!control) return false;
  KyDbDatabase& database = control->database();
  const Qv::FileType type = QvInIData::Instance()->getFileType(path);
  if (type != none && type != dwg && type != dxf) return database.writeQvFile(path, param) == Kyad::eOk;
  const int32_t version = param && param->dwgVersion > 0 ? param->dwgVersion : Qv::getDefaultDwgVersion();
  return database.saveAs(path, nullptr, nullptr, version, type == dxf ? KyDb::kSaveDxf : KyDb::kSaveDwg) ==
         Kyad::eOk;
}

bool saveDrawingFile(const QvPathArgument& path, QvOcxObject* control, const sutWriteFileParam* param,
                     bool writePreloading, bool storeView) {
  if (!control) control = getActiveOcxObject();
  if (!control) return false;
  if (storeView) storeShownView(*control);
  if (!saveDocumentByType(path, control, param)) return false;
  if (writePreloading) {
    writePreloadingJson(path + "_preloading.json", param ? param->callerText : QvStringA(), control,
                        param ? param->externalReferences : nullptr);
  }
  return true;
}
