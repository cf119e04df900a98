#include "view/regeneration.h"

#include "database/drawing/guards.h"
#include "database/layouts/layout.h"
#include "database/objects/object_pointer.h"
#include "view/document.h"
#include "view/document_manager.h"
#include "view/entity_refresh.h"
#include "view/space_building.h"

namespace {

// Made when there is none; null when the layout's drawing has no document.
QvDisplayHandle* displayOf(const KyDbLayout& layout) {
  const CForbiddenSetModifyFlagOption unmarked;
  QvLayoutViewportComponent* component = layout.getLayoutImp()->GetViewprotComponent(true);
  if (!component) return nullptr;
  component->CreateDisplayHandle();
  return static_cast<QvDisplayHandle*>(component->DisplayHandle());
}

QvBuildSettings settingsOf(QvDocArx& document, const KyDbLayout& layout) {
  return {layout.IsModelSpace() ? -1.0 : layout.getPSLTSCALE(), &document.GetView()->textures(),
          document.getDrawOrderPoroc(), document.getIsBlackWhiteDisplay()};
}

// All of a regeneration that concerns the display alone.
void prepare(QvDisplayHandle& display, const KyDbLayout& layout, const QvBuildSettings& settings, bool recalc,
             double factor) {
  makeStale(display);
  display.state.regeneration = settings;
  display.viewData.SetIsShowWidth(documentOf(*layout.database())->GetView()->isShowWidth());
  display.viewData.setPaperSpace(!layout.IsModelSpace());
  if (recalc) display.viewData.ReCalcData(factor);
}

void build(QvDisplayHandle& display, const KyDbLayout& layout,
           KyGiSubEntityTraits::ColorCallback colorCallback = nullptr) {
  const KyDbObjectId block = layout.getBlockTableRecordId();
  const QvBuildSettings settings = *display.state.regeneration;
  const QvTmpSetSpaceBuildMode mode(block);
  QvBulidSpaceDataOpt::Ids backgrounds;
  const QvLayoutViewportComponent* component = layout.getLayoutImp()->GetViewprotComponent(false);
  if (settings.withBackgrounds && component) backgrounds.append(component->DwgBackgroundId());
  buildSpace(display, {.block = block,
                       .space = block,
                       .settings = settings,
                       .isSorted = !layout.IsModelSpace(),
                       .backgrounds = &backgrounds,
                       .colorCallback = colorCallback});
}

bool isRight(const QvDisplayHandle& display, const KyDbLayout& layout) {
  const QvDisplaySources* sources = display.state.sources.get();
  return sources && sources->space() == layout.getBlockTableRecordId() &&
         sources->hasSettingsOf(*layout.database(), display.viewData);
}

void bringUpToDate(QvDocArx& document, const KyDbLayout& layout) {
  QvDisplayHandle* display = document.DispalyTable().FindDisplay(layout.objectId());
  if (!display) display = displayOf(layout);
  if (!display) return;
  const bool isKept = isRight(*display, layout);
  if (!isKept) makeStale(*display);
  QvEntityUpDisplayManager(*document.DataBase()).drawWaiting();
  if (isKept) return;
  if (!display->state.regeneration) prepare(*display, layout, settingsOf(document, layout), true, 0);
  build(*display, layout);
}

}  // namespace

void Qv::Regen(KyApDocument* application, double factor, KyDbObjectId layoutId, bool recalc,
               KyGiSubEntityTraits::ColorCallback colorCallback, bool withBackgrounds) {
  QvDocArx* document = documentOrActive(application);
  if (!document) return;
  if (layoutId.isNull()) layoutId = document->GetCurLayoutId();
  const auto* layout = peekAs<KyDbLayout>(layoutId);
  if (!layout) return;
  const QvBuildSettings settings = settingsOf(*document, *layout);
  BulidSpaceData(layoutId, factor, recalc, settings.viewScale, settings.textures, settings.drawOrderMode,
                 colorCallback, settings.isBlackWhite, withBackgrounds);
}

void Qv::BulidSpaceData(KyDbObjectId layoutId, double factor, bool recalc, double viewScale,
                        QvDrawTextureManager* textures, int32_t drawOrderMode,
                        KyGiSubEntityTraits::ColorCallback colorCallback, bool blackWhite,
                        bool withBackgrounds) {
  const auto* layout = peekAs<KyDbLayout>(layoutId);
  QvDisplayHandle* display = layout && !QvDrawingPass::isRunning() ? displayOf(*layout) : nullptr;
  if (!display || layout->getBlockTableRecordId().isNull()) return;
  prepare(*display, *layout, {viewScale, textures, drawOrderMode, blackWhite, withBackgrounds}, recalc,
          factor);
  QvBulidSpaceDataOpt::ReconstructionOrderDraw(layout->database());
  if (colorCallback) build(*display, *layout, colorCallback);
}

void Qv::RegenSearchSapce(KyApDocument* application, double factor) {
  QvDocArx* document = documentOrActive(application);
  QvDisplayHandle* display = document ? document->DisplayHandle() : nullptr;
  if (!display) return;
  QvViewData& view = display->viewData;
  const KyGeMatrix3d fromOld = view.GetMatLToD();
  view.ReCalcData_SearchSpaceRebuild(factor);
  QvBulidSpaceDataOpt::DoRebuildSearchSpace(
      display, kgeMatrixProduct3d(view.GetMatDToL(), fromOld).convertToLocalXYPlane());
}

QvDisplayHandle* upToDateDisplay(QvDocArx& document) {
  const auto* layout = peekAs<KyDbLayout>(document.GetCurLayoutId());
  if (layout && !QvDrawingPass::isRunning()) bringUpToDate(document, *layout);
  return document.DisplayHandle();
}

bool isDisplayUpToDate(QvDocArx& document) {
  const QvDisplayHandle* display = document.DispalyTable().FindDisplay(document.GetCurLayoutId());
  const auto* layout = peekAs<KyDbLayout>(document.GetCurLayoutId());
  return display && layout && isRight(*display, *layout) &&
         !QvEntityUpDisplayManager(*document.DataBase()).hasWaiting();
}
