/*
 * Opens a file in the document of a control and brings up a first view of it. `ReadFile` finds the
 * type, has the database read the file if it is a drawing, and then sets draw mode, code page and
 * view from what was read. A file that wasn't read is noted in the database as unread. The marks
 * of modified objects are cleared last, after the view and the regeneration.
 */
#include <algorithm>
#include <cmath>

#include "database/layouts/viewport_record.h"
#include "files/draw_mode.h"
#include "files/engine.h"
#include "files/module_interfaces.h"
#include "foundation/code_page.h"
#include "foundation/configuration.h"
#include "foundation/file.h"
#include "foundation/log.h"
#include "services/document_manager.h"
#include "services/zoom.h"
#include "view/regeneration.h"

// Opening a drawing in a document.

namespace {

bool isDrawing(Qv::FileType type) {
  using enum Qv::FileType;
  return type == dwg || type == dxf || type == dwf || type == qvweb || type == qvdwg || type == qvbuf;
}

Kyad::ErrorStatus read(KyDbDatabase& database, const std::string& path, const stuReadFileParam& options) {
  Qv::stuReadDwgParam param;
  // An empty digest means no cache folder, and then the database gets no `param` at all. Otherwise
  // the folder lies beside the drawing and is named by the digest, so changed contents lead to
  // another folder.
  const std::string digest = options.cacheImages ? QvT::getFileMd5(path) : std::string();
  if (!digest.empty()) {
    std::string name, extension;
    QvT::splitPath(path, param.cacheFolder, name, extension);
    param.cacheFolder += "/" + digest;
    param.hasCacheFolder = true;
  }
  return database.readFile(path, options.readContent, options.clearFirst,
                           param.hasCacheFolder ? &param : nullptr);
}

// As the drawing was last seen.
void showSavedView(QvDocArx& document) {
  const auto* view = peekAs<KyDbViewportTableRecord>(document.DataBase()->getCurrentViewportId());
  const KyGePoint2d center = view ? view->centerPoint() : KyGePoint2d();
  // A centre that is not a number can't be zoomed to, so it is treated like a missing view.
  if (!view || std::isnan(center.x) || std::isnan(center.y)) {
    Qv::ZoomE(document.KyApDoc());
    return;
  }
  constexpr double kLeast = 1e-6;
  if (QvDisplayHandle* display = document.DisplayHandle()) display->viewData.SetViewAng(view->viewTwist());
  // Half the size goes to each side of the centre: centre (5, 2), width 10 and height 4 give the
  // window (0, 0) to (10, 4). A width or height of zero still leaves a window 2e-6 across.
  const KyGeVector3d half(std::max(kLeast, view->width() / 2), std::max(kLeast, view->height() / 2), 0);
  const KyGePoint3d middle(center.x, center.y, 0);
  Qv::ZoomW(middle - half, middle + half, document.KyApDoc());
}

void show(QvDocArx& document, const stuReadFileParam& options) {
  constexpr double kSmallestWindow = 0.0001;
  const KyDbDatabase& database = *document.DataBase();
  selectDrawModeFromDrawing(database);
  setDefaultCodePage(database.getCodePage());
  const auto& window = options.window;
  // Two corners that nearly coincide count as no window, and the saved view is used.
  if (window && window->first.distanceTo(window->second) > kSmallestWindow) {
    Qv::ZoomW(window->first, window->second, document.KyApDoc());
  } else {
    showSavedView(document);
  }
}

}  // namespace

bool QvDraw::ReadFile(const std::string& path, const stuReadFileParam& options, QvOcxObject* control) {
  if (!control) control = getActiveOcxObject();
  if (!control) return false;
  QvDocArx& document = control->document();
  KyDbDatabase& database = control->database();
  KyDbDatabaseImp& data = *database.GetInteriorData();
  selectDrawMode(false);
  // An empty path always ends in false, whatever `readDwgFile` answers, and the document keeps its
  // file name.
  if (path.empty()) {
    Qv::writeLog("QvDraw::ReadFile FileName Emtpy", Qv::kLogError);
    database.readDwgFile(path);
    Qv::Regen(document.KyApDoc());
    data.ClearObjectModifiedData();
    return false;
  }

  const Qv::FileType type = QvInIData::Instance()->getFileType(path);
  const bool isRead = isDrawing(type) && read(database, path, options) == Kyad::eOk;
  // Files of other kinds too: no drawing may take the place of a picture.
  if (!isRead) data.setUnreadFile(path);
  // A bitmap is already noted as unread here, but it neither renames the document nor logs a
  // failure.
  if (type == Qv::FileType::bmp) return false;
  document.KyApDoc()->setFileName(path.c_str());
  if (isRead) {
    data.recorder().clear();
    show(document, options);
    if (options.regen) Qv::Regen(document.KyApDoc());
  } else {
    Qv::writeLog("ReadFile failed", Qv::kLogError);
    Qv::writeLog(path, Qv::kLogError);
  }
  data.ClearObjectModifiedData();
  return isRead;
}
