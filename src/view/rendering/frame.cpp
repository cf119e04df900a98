/*
 * Prepares a frame in a fixed order: buffers are rebuilt first, then the units are gathered, and
 * the rendering manager gets them together with four size limits. Without a document, manager or
 * display both functions return false and draw nothing.
 */
#include <cmath>

#include "display/displays/rendering_manager.h"
#include "view/document.h"
#include "view/regeneration.h"
#include "view/space_building.h"

// One frame of a display, as far as it can be prepared without a renderer.

namespace {

void rebuildBuffers(QvViewBase& view, QvDisplayHandle* display, bool onlyIfChanged) {
  const QvGLTmpSetCurrentContext context(view.window());
  view.renderingManager()->RebuildBuffers(display, onlyIfChanged);
}

QvOpenGLRenderingManage* managerOf(const QvDocBase* document) {
  return document ? document->GetView()->renderingManager() : nullptr;
}

}  // namespace

bool QvDisplay::UpdateDisplay(QvDocBase* document, QvDisplayHandle* display, const qv_cocos2d::Mat4&,
                              const qv_cocos2d::Mat4&, bool) {
  QvOpenGLRenderingManage* manager = managerOf(document);
  if (!manager || !display) return false;
  auto* withDrawing = dynamic_cast<QvDocArx*>(document);
  // Comes before the buffers are rebuilt, which would otherwise hold the old drawing. Displays
  // other than the current one are shown as they are.
  if (withDrawing && display == document->DisplayHandle()) upToDateDisplay(*withDrawing);

  QvViewBase& view = *document->GetView();
  // Cleared as it is read, so one request costs one full rebuild.
  const bool rebuildsAll = std::exchange(view.needsFullRebuild, false);
  rebuildBuffers(view, display, !rebuildsAll);
  if (rebuildsAll) view.SetBuffersDirty(true);

  Units units, virtualUnits, staticObjects;
  if (isSpaceBuiltIn3d()) {
    GetAllStaticObjectDisplayData(staticObjects, display);
  } else {
    GetDisplayDataAndVirtual(units, virtualUnits, staticObjects, display);
  }
  const double pixel = view.logicUnitsPerPixel = display->viewData.VlongToLlong(1);
  // The limits are whole logic units. With 100 of them to a pixel and a factor of 1 they are 30,
  // 34, 100 and 5000.
  const double small = std::trunc(pixel * getKernelData().displayBudgetFactor * 0.3);
  manager->beginFrame(display->index);
  manager->DrawLists(units, virtualUnits, staticObjects,
                     {small, std::trunc(1.15 * small), std::trunc(pixel), std::trunc(50 * pixel)});
  return true;
}

// Shows what the index already holds as drawn, without bringing the display up to date, and
// rebuilds changed buffers alone.
bool QvDisplay::UpdateDynmicDrawDisplay(QvDocBase* document, QvDisplayHandle* display, bool) {
  QvOpenGLRenderingManage* manager = managerOf(document);
  if (!manager || !display) return false;
  const QvTmpSetCurrentRenderingManage current(manager);
  rebuildBuffers(*document->GetView(), display, true);
  Units units;
  display->index.GetAllDrawnUnits(units);
  const QvViewData& view = display->viewData;
  const double small = std::trunc(view.VlongToDlong(2));
  manager->beginFrame(display->index);
  manager->DrawLists(
      units, {}, {},
      {small, std::trunc(1.25 * small), std::trunc(view.VlongToLlong(5)), std::trunc(view.VlongToLlong(20))});
  return true;
}
