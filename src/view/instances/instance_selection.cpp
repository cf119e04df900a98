/*
 * Tests block references against the real geometry of their blocks, where the display has only
 * selection-only boxes for them. Both entry points leave the result alone unless `spacesInUse`
 * finds spaces that are ready. They take boxes near the query from the display, find the matrix of
 * each with `placementOf`, and ask the spaces while `AsItsReference` has layer "0" switched as the
 * reference is. For a rectangle, `RectTest` judges the chain of units of an entity as a whole; for
 * a fence, each box is asked by itself.
 */
#include "view/instances/instance_selection.h"

#include <algorithm>
#include <set>

#include "display/shapes/clip_filter.h"
#include "entities/blocks/block_reference.h"
#include "entities/sheets/viewport.h"
#include "geometry/basics/plane_matrices.h"
#include "view/document.h"
#include "view/instances/block_spaces.h"

namespace {

using Unit = QvGraphUnit;
using Spaces = QvDisplayBlockReocrdSpaces;

// Null when the current display leaves no block to be drawn once for all references.
const Spaces* spacesInUse(QvDocArx& document) {
  const QvDisplayHandle* display = document.DisplayHandle();
  const Spaces* spaces = document.GetViewArx()->blockRecordSpaces();
  return spaces && spaces->isReady() && display && display->index.hasSelectionOnlyUnits() ? spaces : nullptr;
}

// The matrix from the block of a selection-only unit into the drawing.
KyGeMatrix3d placementOf(const Unit& box) {
  // Goes from the innermost reference outwards, so each further matrix is multiplied on the left:
  // for B inside A the result is A * B, which places a point by B first. Ids that are neither a
  // reference nor a placed viewport change nothing.
  std::vector<KyDbObjectId> path{box.owner};
  for (const QvSubEntityPath* step = box.path.get(); step; step = step->outer.get())
    path.push_back(step->innermost);
  KyGeMatrix3d placement;
  for (KyDbObjectId id : path) {
    if (const auto* reference = peekAs<KyDbBlockReference>(id)) {
      placement = kgeMatrixProduct3d(reference->blockTransform(false), placement);
    } else if (const auto* viewport = peekAs<KyDbViewport>(id)) {
      if (const auto placed = viewport->getViewportImp()->placement())
        placement = kgeMatrixProduct3d(placed->toPaper, placement);
    }
  }
  return placement;
}

// Turns layer "0" on or off as the reference is, for the scope of a test. Inside a block it stands for that.
class AsItsReference {
 public:
  // Changes the layer record of the document itself, so the object must live exactly as long as
  // the test; the destructor puts the old state back.
  AsItsReference(const Unit& box, QvDocArx& document) {
    const auto* layer = peekAs<KyDbLayerTableRecord>(document.DataBase()->zeroLayerId());
    if (!layer) return;
    layerZero_ = layer->getLayerTableRecordImp();
    wasOff_ = layerZero_->isOff();
    layerZero_->setIsOff(box.isHidden());
  }
  ~AsItsReference() {
    if (layerZero_) layerZero_->setIsOff(wasOff_);
  }

 private:
  KyDbLayerTableRecordImp* layerZero_ = nullptr;
  bool wasOff_ = false;
};

// One query by a rectangle.
class RectTest {
 public:
  // Turning both corners back by the view angle makes the rectangle parallel to the axes. With the
  // view at a quarter turn, logic corners (0, 0) and (2, 1) become (0, 0) and (1, -2).
  RectTest(const Spaces& spaces, QvDocArx& document, const KyGePoint2d& corner, const KyGePoint2d& opposite)
      : spaces_(spaces),
        document_(document),
        display_(*document.DisplayHandle()),
        corner_(corner),
        opposite_(opposite),
        upright_(KyGeMatrix2d::rotation(-display_.viewData.GetViewAng())),
        rect_(QvRect::between(upright_ * inLogic(corner), upright_ * inLogic(opposite))) {}

  // The first unit of each entity that has a box here.
  std::set<const Unit*> candidates() const {
    const KyGePoint2d a = inLogic(corner_), b = inLogic(opposite_);
    SpaceData::Units boxes;
    display_.index.SelectSubEntitiesInRotatedRect(a.x, a.y, b.x, b.y, display_.viewData.GetViewAng(), boxes,
                                                  SpaceData::kExtents, Unit::kSelectionOnly);
    // An entity can have several boxes here; the set keeps the start of its chain once, so that it
    // is judged once.
    std::set<const Unit*> firsts;
    for (const Unit* box : boxes) firsts.insert(box->first);
    return firsts;
  }

  // One unit that is hit is enough. `bounds` is the rectangle in logic coordinates, where the
  // transpose undoes the rotation, and spares units far away the exact test.
  bool isCrossedBy(const Unit& first) const {
    const QvRect bounds = rect_.mapped(upright_.transpose());
    for (const Unit* unit = &first; unit; unit = unit->next) {
      if (!bounds.overlaps(unit->box())) continue;
      if (unit->kind() == Unit::kDrawn ? display_.index.UnitCrossesRotatedRect(rect_, upright_, *unit)
                                       : ask(*unit, SpaceData::kCrossing, nullptr))
        return true;
    }
    return false;
  }

  // One unit outside rejects the entity. Units that are neither inside nor outside don't decide,
  // and boxes whose block has no geometry are passed over, so at the end something must really
  // have been found inside.
  bool holds(const Unit& first) const {
    QvWindowsSelectResult result;
    for (const Unit* unit = &first; unit; unit = unit->next) {
      if (unit->kind() == Unit::kDrawn) {
        const SpaceData::WindowState state = display_.index.UnitRotatedWindowState(rect_, upright_, *unit);
        if (state == SpaceData::kNotInside) return false;
        result.someInside |= state == SpaceData::kInside;
      } else if (spaces_.geometryOf(unit->owner) && !ask(*unit, SpaceData::kWindow, &result)) {
        return false;
      }
    }
    return result.someInside;
  }

 private:
  KyGePoint2d inLogic(const KyGePoint2d& point) const { return display_.viewData.pointInLogic(point); }

  bool ask(const Unit& box, SpaceData::GetFlag kind, QvWindowsSelectResult* result) const {
    // Needs its name: a temporary would restore the layer before the query runs.
    const AsItsReference layerZero(box, document_);
    return spaces_.IsBlockReferenceInRect(box.owner, placementOf(box), corner_.x, corner_.y, opposite_.x,
                                          opposite_.y, kind, result);
  }

  const Spaces& spaces_;
  QvDocArx& document_;
  QvDisplayHandle& display_;
  const KyGePoint2d corner_, opposite_;
  // Must stay after `display_` and before `rect_`: members are initialised in the order of their
  // declaration, and each of these uses the one before.
  const KyGeMatrix2d upright_;  // from logic coordinates to those of the rectangle
  const QvRect rect_;
};

}  // namespace

void judgeInstancesInRect(std::vector<KyDbObjectId>& found, QvDocArx& document, const KyGePoint2d& corner,
                          const KyGePoint2d& opposite, SpaceData::GetFlag kind) {
  const Spaces* spaces = spacesInUse(document);
  if (!spaces) return;
  const RectTest test(*spaces, document, corner, opposite);
  std::set<KyDbObjectId> judged;
  std::vector<KyDbObjectId> passed;
  for (const Unit* first : test.candidates()) {
    judged.insert(first->entityId());
    if (kind == SpaceData::kWindow ? test.holds(*first) : test.isCrossedBy(*first))
      passed.push_back(first->entityId());
  }
  // Removes before it adds, or the passed ones would go as well. With A, B and C found, and boxes
  // of B and D of which only D passes, A, C and D remain. A has no box here, so the first answer
  // stands.
  std::erase_if(found, [&](KyDbObjectId id) { return judged.contains(id); });
  found.insert(found.end(), passed.begin(), passed.end());
}

void addInstancesAlongFence(std::vector<KyDbObjectId>& found, QvDocArx& document,
                            std::span<const KyGePoint2d> fence) {
  const Spaces* spaces = spacesInUse(document);
  if (!spaces) return;
  QvDisplayHandle* display = document.DisplayHandle();
  // Widened, because a level or upright fence would otherwise give a rectangle without any height
  // or width.
  const QvRect around = QvRect::around(fence).widened(display->viewData.LlongToDlong(2));
  const auto boxes = QvDisplay::GetSubEntityData(around.x0, around.y0, around.x1, around.y1, display,
                                                 SpaceData::kExtents, false, Unit::kSelectionOnly);
  if (!boxes) return;
  KyArray<KyGePoint3d> points;
  for (const KyGePoint2d& point : fence) points.append(point.Point3d());
  for (const Unit* box : boxes->units) {
    const KyGeMatrix3d placement = placementOf(*box);
    // Only the rectangle goes into the block's coordinates; the fence stays in those of the
    // drawing, and the matrix passed below leads there.
    const QvRect inBlock = around.mapped(inverseInPlane(placement).convertToLocalXYPlane());
    const AsItsReference layerZero(*box, document);
    if (spaces->isBlockReferenceInPolygon(inBlock.x0, inBlock.y0, inBlock.x1, inBlock.y1, box->owner,
                                          placement.convertToLocalXYPlane(), points))
      found.push_back(box->entityId());
  }
}
