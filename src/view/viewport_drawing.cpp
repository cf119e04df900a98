/*
 * Draws in a viewport of a sheet what model space shows in its window. `worldDraw` picks the
 * entities through the index of the model display, then draws them as guests while layers,
 * clipping, matrix and linetypes are changed for a scope; when there is no room for more guests,
 * it draws the outline instead. `prepareInstanceDrawingData` makes the same choice of entities but
 * draws nothing: it hands out the block references with the matrix and the clip they need.
 */
#include <algorithm>

#include "database/objects/writable.h"
#include "entities/blocks/block_reference.h"
#include "entities/sheets/guest_drawing.h"
#include "entities/sheets/viewport.h"
#include "foundation/log.h"
#include "view/document.h"
#include "view/regeneration.h"
#include "view/space_building.h"

// How a viewport shows model space.

namespace {

using Ids = std::vector<KyDbObjectId>;
using Placement = KyDbViewportImp::Placement;

// Null for a viewport that can show nothing.
QvDocArx* documentShowing(const KyDbViewportImp& viewport) {
  const KyDbDatabase& drawing = *viewport.database();
  return viewport.ownerId() != drawing.modelSpace() ? documentOf(drawing) : nullptr;
}

// The entities of model space that show something in the window, in the order of their ids.
Ids entitiesIn(const QvRect& window, QvDocArx& document) {
  Ids ids;
  QvDisplayHandle* model = upToDateModelDisplay(document);
  if (!model) return ids;
  QvDisplay::GetFastSelect(ids, window.x0, window.y0, window.x1, window.y1, model, SpaceData::kCrossing,
                           false);
  // A reference whose block is drawn once for all references has only a diagonal there.
  const auto boxes =
      model->index.hasSelectionOnlyUnits()
          ? QvDisplay::GetSubEntityData(window.x0, window.y0, window.x1, window.y1, model,
                                        SpaceData::kExtents, false, QvGraphUnit::kSelectionOnly)
          : nullptr;
  for (size_t i = 0; boxes && i < boxes->units.size(); ++i) ids.push_back(boxes->units[i]->entityId());
  // An entity can be found through several units, and `unique` drops only neighbours, so sorting
  // comes first: 7, 3, 7 becomes 3, 7. This is no drawing order, since the depths come from the
  // stack.
  std::sort(ids.begin(), ids.end());
  ids.erase(std::unique(ids.begin(), ids.end()), ids.end());
  std::erase_if(ids, [space = document.DataBase()->modelSpace()](KyDbObjectId id) {
    const KyDbObject* object = id.peek();
    return !object || object->ownerId() != space;
  });
  return ids;
}

QvShared<QvClipPoints> clipOf(const KyDbViewportImp& viewport, GraphUnitOpt& options) {
  QvShared<QvClipPoints> clip = options.NewClipPoints();
  if (!clip) return clip;
  clip->pushDrawInstanceLevel(viewport.corners(), false);
  clip->SetClipBoundary(viewport.corners(), KyGeMatrix3d::kIdentity, false);
  return clip;
}

// Dashes are laid on the paper. They shrink with the model, unless the layout wants them alike in all its
// viewports.
class ScaledLinetypes {
 public:
  // Each setter gives back the former value, which the destructor restores. With a scale of 0.01,
  // no view scale and an unlocked viewport of custom scale 0.5, the factor is 0.01 * 2 = 0.02.
  // With a positive view scale the 0.01 drops out and 2 remains.
  ScaledLinetypes(const KyDbViewportImp& viewport, double scale, KyGiSubEntityTraitsImp& traits,
                  QvViewData& view)
      : traits_(traits),
        view_(view),
        factor_(traits.setLinetypeScaleFactor((traits.viewScale() > 0 ? 1 : scale) * ownFactor(viewport))),
        ratio_(view.SetDlongToLlongDoubleForViewPortLineType(view.DlongToLlong(1) / scale)) {}
  ~ScaledLinetypes() {
    traits_.setLinetypeScaleFactor(factor_);
    view_.SetDlongToLlongDoubleForViewPortLineType(ratio_);
  }

 private:
  static double ownFactor(const KyDbViewportImp& viewport) {
    constexpr double kSmallest = 1e-6;
    // The limit also keeps zero and negative scales out of the division; they give 1.
    return !viewport.isLocked && viewport.customScale > kSmallest ? 1 / viewport.customScale : 1;
  }

  KyGiSubEntityTraitsImp& traits_;
  QvViewData& view_;
  const double factor_, ratio_;
};

void drawRectangle(const KyDbViewportImp& viewport, KyGiWorldDrawImp& draw) {
  if (draw.subEntityTraitsImp()->isFirstOverflow()) {
    Qv::writeLog("the viewports of this layout show too much to be drawn: further ones show their rectangles",
                 Qv::kLogError);
  }
  const auto [a, b, c, d] = viewport.corners();
  draw.GetGeometry()->lines({a, b, c, d, a});
}

void drawModel(const KyDbViewportImp& viewport, const Placement& placed, const Ids& shown,
               const QvSpaceStack& stack, KyGiWorldDrawImp& draw) {
  KyGiSubEntityTraitsImp& traits = *draw.subEntityTraitsImp();
  GraphUnitOpt& options = *draw.GetGeometry()->GetGraphUnitOpt();
  // Layer "0" is never frozen for this: inside blocks it stands for that of the reference.
  const KyDbObjectId layerZero = viewport.database()->zeroLayerId();
  Ids frozen = viewport.frozenLayers();
  // Layer zero is taken off the list of layers to freeze, but its presence is remembered, so the
  // loop can leave out the entities that lie on it directly and still draw those inside blocks.
  const bool hidesLayerZero = std::erase(frozen, layerZero) > 0;

  const QvTmpFreezeViewportLayers freezing(frozen, traits);
  // Made before `onPaper`, while coordinates are still those of the sheet, in which the corners
  // are given.
  const QvSetClipPoints clipped(&traits, clipOf(viewport, options));
  const QvWorldDrawInEcs onPaper(&draw, placed.toPaper, true, placed.scale);
  const ScaledLinetypes scaled(viewport, placed.scale, traits, options.viewData);
  QvGuestDrawing guests(viewport.objectId(), draw);
  for (KyDbObjectId id : shown) {
    auto* entity = peekLive<KyDbEntity>(id);
    if (!entity) continue;
    if (hidesLayerZero && entity->layerId() == layerZero) {
      addLineCount(1);
    } else {
      guests.draw(*entity, stack);
    }
  }
}

}  // namespace

bool KyDbViewportImp::worldDraw(KyGiWorldDraw* given) const {
  auto* draw = KyGiWorldDrawImp::cast(given);
  const std::optional<Placement> placed = draw && isOn ? placement() : std::nullopt;
  QvDocArx* document = placed ? documentShowing(*this) : nullptr;
  if (!document) return true;
  // Inside a block it could be a part of what it shows.
  KyGiSubEntityTraitsImp& traits = *draw->subEntityTraitsImp();
  if (!draw->GetGeometry()->GetGraphUnitOpt()->viewData.isPaperSpace() || !traits.subEntityIds().empty())
    return true;

  // Noted before asking for room, so that a viewport that only shows its outline depends on model
  // space as well.
  traits.noteRead(database()->modelSpace());
  if (QvGuestDrawing::hasRoom()) {
    const QvDisplayHandle* model = upToDateModelDisplay(*document);
    // The stack is there only once model space has been built; without it there are no depths to
    // draw by, and the viewport stays empty.
    if (model && model->state.stack)
      drawModel(*this, *placed, entitiesIn(placed->window, *document), *model->state.stack, *draw);
  } else {
    drawRectangle(*this, *draw);
  }
  return true;
}

bool KyDbViewportImp::prepareInstanceDrawingData(KyGeMatrix3d& toPaper, Ids& references,
                                                 std::vector<KyGePoint2d>& clip) const {
  const std::optional<Placement> placed = placement();
  QvDocArx* document = placed ? documentShowing(*this) : nullptr;
  // `document` is null whenever `placed` is empty, so `placed` can be used from here on. These
  // early ends also answer true, with the outputs untouched.
  if (!document || document->IsModelSpace()) return true;
  const Ids frozen = frozenLayers();
  // A viewport that is off gives no references, yet its clip and matrix are filled in. Both lists
  // are appended to, not cleared, so a caller that uses them again must empty them.
  for (KyDbObjectId id : isOn ? entitiesIn(placed->window, *document) : Ids()) {
    if (Qv::isIdType(id, KyDbBlockReference::desc()) &&
        std::count(frozen.begin(), frozen.end(), peekAs<KyDbEntity>(id)->layerId()) == 0)
      references.push_back(id);
  }
  for (const KyGePoint2d& corner : corners()) clip.push_back(corner);
  toPaper = placed->toPaper;
  return true;
}
