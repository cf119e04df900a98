/*
 * Decides when the display of a layout is drawn and with which settings. A regeneration goes
 * through `prepare`, which makes the display stale, stores the settings in its state and lays the
 * coordinates. A later question ends in `bringUpToDate`, which tests whether the drawing still
 * fits and has `build` draw it again where it doesn't. Both ways meet in the state of the display:
 * null `sources` mean that it has to be drawn, and `regeneration` must be filled before
 * `drawLayout` or `followView` reads it.
 */
#include "view/regeneration.h"

#include "database/drawing/guards.h"
#include "database/layouts/layout.h"
#include "database/objects/object_pointer.h"
#include "view/document.h"
#include "view/document_manager.h"
#include "view/entity_refresh.h"
#include "view/instances/block_spaces.h"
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

// -1 marks model space. The result is also compared with a scale handed in, to tell whether that
// is the layout's own.
double viewScaleOf(const KyDbLayout& layout) { return layout.IsModelSpace() ? -1.0 : layout.getPSLTSCALE(); }

QvBuildSettings settingsOf(QvDocArx& document, const KyDbLayout& layout) {
  return {viewScaleOf(layout), true, &document.GetView()->textures(), document.getDrawOrderPoroc()};
}

// Where the logic origin lies in the drawing, and two scales. `followView` compares all four
// exactly, so even a slight zoom or shift of the coordinates counts as a change.
std::array<double, 4> viewOfCoordinates(const QvViewData& view) {
  const KyGePoint3d origin = view.LToD({});
  return {origin.x, origin.y, view.DlongToLlong(1), view.VlongToDlong(1)};
}

bool isCurrent(const KyDbLayout& layout) { return layout.objectId() == layout.database()->currentLayoutId(); }

// Null unless they are to follow this layout.
QvDisplayBlockReocrdSpaces* blockSpacesFor(const KyDbLayout& layout) {
  // The document is taken for granted: callers already hold a display, and a layout gets one only
  // where its drawing has a document.
  QvDisplayBlockReocrdSpaces* spaces = documentOf(*layout.database())->GetViewArx()->blockRecordSpaces();
  return spaces && isCurrent(layout) ? spaces : nullptr;
}

void showBackgrounds(const KyDbLayout& layout, const QvBuildSettings& settings) {
  QvDocArx& document = *documentOf(*layout.database());
  document.GetViewArx()->showBackgroundsOf(
      layout.objectId(), settings.withBackgrounds && !document.isMapbox() && !layout.IsModelSpace());
}

// All of a regeneration that concerns display and view alone.
void prepare(QvDisplayHandle& display, const KyDbLayout& layout, const QvBuildSettings& settings, bool recalc,
             double factor) {
  const QvTmpSetSpaceBuildMode mode(layout.getBlockTableRecordId());
  makeStale(display);
  display.state.regeneration = settings;
  QvViewBase& view = *documentOf(*layout.database())->GetView();
  view.renderers().OnBuildSpace();
  // The view shows the backgrounds of one layout, so regenerating another mustn't touch them.
  if (isCurrent(layout)) showBackgrounds(layout, settings);
  display.viewData.SetIsShowWidth(view.isShowWidth());
  display.viewData.setPaperSpace(!layout.IsModelSpace());
  if (recalc) display.viewData.ReCalcData(factor);
  // Noted without `recalc` too. `followView` then finds the same numbers and leaves the
  // coordinates alone until the view changes.
  display.state.viewOfCoordinates = viewOfCoordinates(display.viewData);
}

// The last regeneration may lie before a zoom or a change of the layout. Dashes go by both.
void followView(QvDisplayHandle& display, const KyDbLayout& layout) {
  QvBuildSettings& settings = *display.state.regeneration;
  // A sheet with PSLTSCALE 1 that was regenerated with 1 follows the layout when it changes to 0.
  // Had 0 been handed in, it would keep 0, as that wasn't the layout's own value.
  if (settings.takesScaleFromLayout) settings.viewScale = viewScaleOf(layout);
  if (display.state.viewOfCoordinates == viewOfCoordinates(display.viewData)) return;
  const QvTmpSetSpaceBuildMode mode(layout.getBlockTableRecordId());
  display.viewData.ReCalcData();
  // Taken again because the recalculation changes the very numbers compared above; the old ones
  // would differ at the next call too.
  display.state.viewOfCoordinates = viewOfCoordinates(display.viewData);
}

void drawLayout(QvDisplayHandle& display, const KyDbLayout& layout, bool byInstance,
                KyGiSubEntityTraits::ColorCallback colorCallback) {
  // Set before the settings are copied, so that the space is built with the same choice that the
  // display keeps for `hasItsInstances`.
  display.state.regeneration->drawsInstances = byInstance;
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

// Draws once, or twice when instances were counted on and the block spaces couldn't be rebuilt. A
// layout that isn't current, or a view without block spaces, gets everything drawn in full.
void build(QvDisplayHandle& display, const KyDbLayout& layout,
           KyGiSubEntityTraits::ColorCallback colorCallback = nullptr) {
  if (!blockSpacesFor(layout)) return drawLayout(display, layout, false, colorCallback);
  QvViewArx& view = *documentOf(*layout.database())->GetViewArx();
  const KyDbObjectId block = layout.getBlockTableRecordId();
  view.ClearBlockRecordSpaces();
  // The one drawing of a block can't lack a layer in some viewports.
  const bool byInstance = layout.IsModelSpace() || !QvBulidSpaceDataOpt::IsViewportHaveFreezeLaye(block);
  const auto inFull =
      byInstance ? std::vector<KyDbObjectId>() : collectInstanceBlockRecords(layout.database());
  drawLayout(display, layout, byInstance, colorCallback);
  const bool isRebuilt = view.RebuildBlockRecordSpaces(block, false);
  markBlockRecordsInstanceDraw(inFull);
  // The second drawing does without the block spaces. It also sets `drawsInstances` to false, so
  // `hasItsInstances` no longer waits for spaces to be ready; otherwise each later question would
  // draw the layout again.
  if (byInstance && !isRebuilt) drawLayout(display, layout, false, colorCallback);
}

// The block spaces serve one layout at a time. After a switch they still carry the block of the
// layout before, so the display of the new one counts as wrong though its own drawing hasn't
// changed.
bool hasItsInstances(const QvDisplayHandle& display, const KyDbLayout& layout) {
  const QvDisplayBlockReocrdSpaces* spaces = blockSpacesFor(layout);
  return !spaces || (spaces->spaceId() == layout.getBlockTableRecordId() &&
                     (spaces->isReady() || !drawsInstances(display)));
}

bool isRight(const QvDisplayHandle& display, const KyDbLayout& layout) {
  const QvDisplaySources* sources = display.state.sources.get();
  return sources && sources->space() == layout.getBlockTableRecordId() &&
         sources->hasSettingsOf(*layout.database(), display.viewData) && hasItsInstances(display, layout);
}

void bringUpToDate(QvDocArx& document, const KyDbLayout& layout) {
  QvDisplayHandle* display = displayOf(layout);
  if (!display) return;
  if (!isRight(*display, layout)) makeStale(*display);
  // What waits may be more than the display can take in.
  drawWaitingEntities(document);
  // Tested only here, since both steps above can leave the display stale. The view is settled
  // before `build`, which draws in its coordinates.
  if (!display->state.sources) {
    if (!display->state.regeneration) prepare(*display, layout, settingsOf(document, layout), true, 0);
    followView(*display, layout);
  }
  // Needed even when nothing is drawn anew, as when a switch leads back to a layout whose display
  // is still right.
  if (isCurrent(layout) && document.GetViewArx()->layoutOfBackgrounds() != layout.objectId())
    showBackgrounds(layout, display->state.regeneration.value_or(QvBuildSettings()));
  if (!display->state.sources) build(*display, layout);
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
  // The scale passed on is the layout's own, so later drawings keep following the layout.
  BulidSpaceData(layoutId, factor, recalc, settings.viewScale, settings.textures, settings.drawOrderMode,
                 colorCallback, document->getIsBlackWhiteDisplay(), withBackgrounds);
}

void Qv::BulidSpaceData(KyDbObjectId layoutId, double factor, bool recalc, double viewScale,
                        QvDrawTextureManager* textures, int32_t drawOrderMode,
                        KyGiSubEntityTraits::ColorCallback colorCallback, bool, bool withBackgrounds) {
  const auto* layout = peekAs<KyDbLayout>(layoutId);
  // Nothing happens while entities are being drawn, as the display being filled would become stale
  // under them.
  QvDisplayHandle* display = layout && !QvDrawingPass::isRunning() ? displayOf(*layout) : nullptr;
  if (!display || layout->getBlockTableRecordId().isNull()) return;
  prepare(*display, *layout,
          {viewScale, viewScale == viewScaleOf(*layout), textures, drawOrderMode, withBackgrounds}, recalc,
          factor);
  // The callback isn't kept in the settings. A drawing put off until later would run without it.
  if (colorCallback) build(*display, *layout, colorCallback);
}

void Qv::RegenSearchSapce(KyApDocument* application, double factor) {
  QvDocArx* document = documentOrActive(application);
  QvDisplayHandle* display = document ? document->DisplayHandle() : nullptr;
  if (!display) return;
  document->GetViewArx()->ClearBlockRecordSpaces();
  QvViewData& view = display->viewData;
  // Must be read before the recalculation replaces it. Joined with the new matrix it leads from
  // old logic coordinates through the drawing to new ones: with scale 1 and the origin moved from
  // 1000 to 1500, a box at 600 lies at 1600 in the drawing and comes to 100.
  const KyGeMatrix3d fromOld = view.GetMatLToD();
  view.ReCalcData_SearchSpaceRebuild(factor);
  QvBulidSpaceDataOpt::DoRebuildSearchSpace(
      display, kgeMatrixProduct3d(view.GetMatDToL(), fromOld).convertToLocalXYPlane());
  display->state.viewOfCoordinates = viewOfCoordinates(view);
}

QvDisplayHandle* displayToZoom(QvDocArx& document) {
  const auto* layout = peekAs<KyDbLayout>(document.GetCurLayoutId());
  // Called only so that the display exists; the document hands it out below.
  if (layout) displayOf(*layout);
  return document.DisplayHandle();
}

QvDisplayHandle* upToDateDisplay(QvDocArx& document) {
  const auto* layout = peekAs<KyDbLayout>(document.GetCurLayoutId());
  if (layout && !QvDrawingPass::isRunning()) bringUpToDate(document, *layout);
  return document.DisplayHandle();
}

QvDisplayHandle* upToDateModelDisplay(QvDocArx& document) {
  const KyDbObjectId id = document.DataBase()->modelSpaceLayoutId();
  const auto* layout = peekAs<KyDbLayout>(id);
  if (layout && !QvDrawingPass::isRunning()) bringUpToDate(document, *layout);
  // Looked up by its layout, because `DisplayHandle` of the document belongs to the current one.
  return document.DispalyTable().FindDisplay(id);
}

bool isDisplayUpToDate(QvDocArx& document) {
  // Only looks the display up, so that asking doesn't make one. Waiting entities count as work to
  // do, even where the drawing itself is right.
  const QvDisplayHandle* display = document.DispalyTable().FindDisplay(document.GetCurLayoutId());
  const auto* layout = peekAs<KyDbLayout>(document.GetCurLayoutId());
  return display && layout && isRight(*display, *layout) &&
         !document.DataBase()->GetInteriorData()->getEntityUpDisplayManager()->hasWaiting();
}
