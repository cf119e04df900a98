#include <algorithm>
#include <cmath>

#include "files/facade/draw_mode.h"
#include "files/facade/engine.h"
#include "files/facade/ole_replacement.h"
#include "foundation/code_page.h"
#include "foundation/configuration.h"
#include "foundation/file.h"
#include "foundation/file_type.h"
#include "foundation/log.h"
#include "services/zoom.h"
#include "view/document_manager.h"
#include "view/layout_viewport.h"
#include "view/regeneration.h"
#include "view/viewport_edit.h"

// `QvDraw::ReadFile`: opening a drawing in a document.

namespace {

bool isDrawing(Qv::FileType type) {
  using enum Qv::FileType;
  return type == dwg || type == dxf || type == dwf || type == qvweb || type == qvdwg || type == qvbuf;
}

// The folder in which the module for DWG drawings may keep images: beside the file, and named after the
// file's digest. Empty when the file can't be read.
std::string cacheFolderOf(const std::string& path) {
  const std::string digest = getFileMd5Cached(fileDigestCache(), path);
  if (digest.empty()) return {};
  std::string folder, name, extension;
  QvT::splitPath(path, folder, name, extension);
  if (folder.empty() && !path.starts_with('/')) folder = ".";
  return folder + "/" + digest;
}

Kyad::ErrorStatus read(KyDbDatabase& database, const std::string& path, Qv::FileType type,
                       Kyad::ReadContent content, stuReadFileParam* options, bool replaceOle,
                       bool clearFirst) {
  Qv::stuReadDwgParam param;
  const bool isForModule = type == Qv::FileType::dwg || type == Qv::FileType::dxf;
  if (isForModule && options && options->cacheImages) param.cacheFolder = cacheFolderOf(path);
  param.hasCacheFolder = !param.cacheFolder.empty();
  const Kyad::ErrorStatus status =
      database.readFile(path, content, clearFirst, param.hasCacheFolder ? &param : nullptr);
  if (status == Kyad::eOk && isForModule && replaceOle) {
    replaceOleFrames(database, param.images);
    if (options) options->extractedImages = static_cast<int32_t>(param.images.size());
  }
  return status;
}

// Ends what belongs to the drawing that was open until now: what renderers keep of it, and the editing of a
// block or a viewport.
void leaveDrawing(COcxDoc& document) {
  document.GetView()->renderers().Clear();
  document.endBlockEdit(true);
  if (!hasNoViewPortEdit()) document.endViewPortEdit(true);
}

// Shows the drawing as it was last seen, or all of it when that isn't known.
void zoomToSavedView(QvDocArx& document) {
  const auto* shown = KyDbLayoutImp::GetViewprotComponent(document.GetCurLayoutId(), true);
  if (!shown || !showSavedView(*shown)) Qv::ZoomE(document.KyApDoc());
}

void show(QvDocArx& document, const stuReadFileParam* options) {
  constexpr double kSmallestWindow = 0.0001;
  const KyDbDatabase& database = *document.DataBase();
  selectDrawModeFromDrawing(database);
  setDefaultCodePage(database.getCodePage());
  const auto window = options ? options->window : std::nullopt;
  if (window && window->first.distanceTo(window->second) > kSmallestWindow) {
    const auto& [corner, opposite] = *window;
    Qv::ZoomW(corner.x, corner.y, 0, opposite.x, opposite.y, 0, document.KyApDoc());
  } else {
    zoomToSavedView(document);
  }
}

}  // namespace

bool QvDraw::ReadFile(const QvPathArgument& path, QvOcxObject* control, Kyad::ReadContent readContent,
                      bool regen, stuReadFileParam* options, bool replaceOle, bool clearFirst) {
  if (!control) control = getActiveOcxObject();
  if (!control) return false;
  QvDocArx& document = control->document();
  KyDbDatabase& database = control->database();
  KyDbDatabaseImp& data = *database.GetInteriorData();
  selectDrawMode(false);
  leaveDrawing(control->document());
  if (path.empty()) {
    database.readDwgFile(path);
    Qv::Regen(document.KyApDoc());
    data.ClearObjectModifiedData();
    return false;
  }

  const Qv::FileType type = QvInIData::Instance()->getFileType(path);
  if (!isDrawing(type)) {
    Qv::writeLog(
        "\"" + path + "\" isn't opened: \"" + QvT::getFileExtension(path) + "\" is no extension of a drawing",
        Qv::kLogError);
  }
  const bool isRead = isDrawing(type) &&
                      read(database, path, type, readContent, options, replaceOle, clearFirst) == Kyad::eOk;
  // Also when the file is no drawing at all, so that saving never replaces, say, a picture by a drawing.
  if (!isRead) data.keepUnreadFile(path);
  if (type == Qv::FileType::bmp) return false;
  document.KyApDoc()->setFileName(path.c_str());
  if (isRead) {
    data.recorder().Clear();
    const QvNoRecording unrecorded(&database);
    show(document, options);
    if (regen) Qv::Regen(document.KyApDoc());
  } else {
    Qv::writeLog("ReadFile failed", Qv::kLogError);
    Qv::writeLog(path, Qv::kLogError);
  }
  data.ClearObjectModifiedData();
  return isRead;
}
