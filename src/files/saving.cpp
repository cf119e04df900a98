/*
 * Saves the drawing of a control under a path, in a format that follows from the path's file type.
 * On request the current view is stored in the drawing first, so that it is saved with it. Also on
 * request, and only after the save has succeeded, a JSON text beside the drawing lists its
 * external references.
 */
#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>

#include <algorithm>
#include <vector>

#include "database/layouts/view_record.h"
#include "files/engine.h"
#include "foundation/configuration.h"
#include "foundation/file.h"
#include "foundation/kernel_data.h"
#include "services/resources.h"

// Saving the drawing of a document.

namespace {

// Sets the current viewport to the visible bounds: corners (0, 0) and (40, 20) give width 40,
// height 20 and middle (20, 10). Without a display the viewport stays as it is.
void storeView(QvOcxObject& control) {
  const QvDisplayHandle* display = control.document().DisplayHandle();
  if (!display) return;
  KyGePoint3d min, max;
  display->viewData.GetViewDocBound(min, max);
  const KyGePoint3d middle = min + (max - min) / 2;
  KyDbAbstractViewTableRecordImp::SetData(control.database().getCurrentViewportId(), max.x - min.x,
                                          max.y - min.y, middle.convertXYPlanar2d(), nullptr);
}

// First those that the program names.
std::vector<QvStringA> externalReferences(const KyDbDatabase& database, const std::set<QvStringA>* named) {
  std::vector<QvStringA> all, used;
  if (named) all.assign(named->begin(), named->end());
  Qv::GetTheFromExternalReferenceUsed(&database, used);
  // Adds only names that the program didn't give: with A and B named, and B and C used, the list
  // is A, B, C. With `named` null, all used names are taken.
  std::copy_if(used.begin(), used.end(), std::back_inserter(all),
               [named](const QvStringA& name) { return !named || !named->contains(name); });
  std::erase(all, QvStringA("___qv___tz___.dwg"));  // made by the engine itself
  return all;
}

std::string describeResources(const KyDbDatabase& database, const sutWriteFileParam& param) {
  rapidjson::StringBuffer text;
  rapidjson::Writer<rapidjson::StringBuffer> writer(text);
  writer.StartObject();
  writer.Key("tz");
  writer.Bool(database.GetInteriorData()->isHaveTzEntity());
  writer.Key("src_file_md5");
  writer.String(ansiToUtf8(param.callerText).c_str());
  writer.Key("images");  // drawings have none yet
  writer.StartArray();
  writer.EndArray();
  writer.Key("externalReference");
  writer.StartArray();
  for (const QvStringA& name : externalReferences(database, param.externalReferences)) {
    writer.String(ansiToUtf8(name).c_str());
  }
  writer.EndArray();
  writer.EndObject();
  return text.GetString();
}

Kyad::ErrorStatus save(KyDbDatabase& database, const std::string& path, const sutWriteFileParam& param) {
  switch (QvInIData::Instance()->getFileType(path)) {
    case Qv::FileType::none:
    case Qv::FileType::dwg:
    case Qv::FileType::dxf:
      // A version of 0 or less stands for the default one.
      return database.saveAs(path, param.dwgVersion > 0 ? param.dwgVersion : Qv::getDefaultDwgVersion());
    default:
      return database.writeQvFile(path, &param);
  }
}

}  // namespace

bool saveDrawingFile(const std::string& path, const sutWriteFileParam& param, SaveOptions options,
                     QvOcxObject* control) {
  if (!control) control = getActiveOcxObject();
  if (!control) return false;
  if (options.storeView) storeView(*control);
  if (save(control->database(), path, param) != Kyad::eOk) return false;
  if (options.describeResources) {
    // The ending is added to the whole path, so `a.dwg` gets `a.dwg_preloading.json`.
    writeTextFile(path + "_preloading.json", describeResources(control->database(), param));
  }
  return true;
}
