/*
 * Relates a rectangle on the paper to the part of model space seen through it, and files the
 * viewport's fields. The placement is the core: it derives both matrices and the visible window
 * from centre, target, twist and view height, or gives nothing when the values can't be used.
 * Bounds and the layout-to-model matrix depend on it, while the extents need only a valid viewport
 * with a size. The entity class passes its calls on to the data object.
 */
#include "entities/sheets/viewport.h"

#include <algorithm>
#include <cmath>

#include "database/drawing/database.h"
#include "database/tables/layer_record.h"

using Kyad::ErrorStatus;

namespace {

constexpr KyDb::KyDbQvEntityFileVersion kFirstVersionWithScales = 2;

// The differences catch more than the single values would: they also fail when two finite ends lie
// too far apart for a double.
bool isFinite(const QvRect& box) { return std::isfinite(box.x1 - box.x0) && std::isfinite(box.y1 - box.y0); }

// Takes `from` to `to`, and turns and scales about it.
KyGeMatrix3d similarity(const KyGePoint2d& from, const KyGePoint2d& to, double angle, double scale) {
  // The second axis is the first turned by 90 degrees. With 90 degrees and scale 2 the axes are
  // (0, 2) and (-2, 0); taking (1, 0) to (5, 5) then needs the offset (5, 3).
  const KyGeVector3d x(scale * std::cos(angle), scale * std::sin(angle), 0), y(-x.y, x.x, 0);
  return {x, y, {0, 0, scale}, to.Point3d() - x * from.x - y * from.y};
}

// Doesn't ask for a drawing, so a viewport outside of one can still tell its extents.
bool hasSize(const KyDbViewportImp& viewport) {
  const auto counts = [](double size) { return std::isfinite(size) && !QvT::IsZero(size, KyGe::kNoLength); };
  const auto corners = viewport.corners();
  return viewport.isValid && counts(viewport.width) && counts(viewport.height) &&
         counts(viewport.viewHeight) && isFinite(QvRect::around(corners));
}

}  // namespace

std::array<KyGePoint2d, 4> KyDbViewportImp::corners() const {
  const double left = centerPoint.x - width / 2, right = centerPoint.x + width / 2;
  const double bottom = centerPoint.y - height / 2, top = centerPoint.y + height / 2;
  return {{{left, bottom}, {left, top}, {right, top}, {right, bottom}}};
}

std::optional<KyDbViewportImp::Placement> KyDbViewportImp::placement() const {
  if (!database() || !hasSize(*this)) return std::nullopt;
  // Paper units for one model unit: a height of 100 that shows a view height of 200 gives 0.5.
  const double scale = height / viewHeight;
  const KyGePoint2d onPaper = centerPoint.convertXYPlanar2d();
  // The view centre is given in the twisted plane, so it is turned back before it is added to the
  // target. With a twist of 90 degrees, (10, 0) becomes (0, -10) in the model.
  const KyGePoint2d inModel = viewTarget.convertXYPlanar2d() + viewCenter.asVector().rotateBy(-twistAngle);
  Placement placed{similarity(inModel, onPaper, twistAngle, scale),
                   similarity(onPaper, inModel, -twistAngle, 1 / scale),
                   std::abs(scale),
                   {}};
  // An upright box around the turned rectangle, so a twist makes it larger than what is seen: a
  // square of 100 at scale 1, twisted by 45 degrees, gives about 141 on each side.
  placed.window = QvRect::around(corners()).mapped(placed.toModel.convertToLocalXYPlane());
  // Finite input can still yield a scale that is zero or too small to invert, or offsets that
  // overflow, so the results are tested as well.
  const bool isUsable = std::isnormal(scale) && std::isfinite(placed.toPaper(0, 3) + placed.toPaper(1, 3)) &&
                        isFinite(placed.window);
  return isUsable ? std::optional(placed) : std::nullopt;
}

std::vector<QvStringA> KyDbViewportImp::frozenLayerNames() const {
  std::vector<QvStringA> names;
  for (const resbuf* item = object()->getConstXData("ACAD"); item; item = item->next) {
    if (item->type == kLayerInDataCode && item->value.string && *item->value.string)
      names.push_back(item->value.string);
  }
  return names;
}

std::vector<KyDbObjectId> KyDbViewportImp::frozenLayers() const {
  std::vector<KyDbObjectId> layers;
  const auto* table = database() ? peekAs<KyDbLayerTable>(database()->layerTableId()) : nullptr;
  if (!table) return layers;
  for (const QvStringA& name : frozenLayerNames()) {
    KyDbObjectId layer;
    // Names without a layer in the table are dropped, so there may be fewer ids than names.
    if (table->getAt(name, layer) == Kyad::eOk) layers.push_back(layer);
  }
  return layers;
}

bool KyDbViewportImp::getViewportBound(KyGePoint3d& min, KyGePoint3d& max) const {
  if (!placement()) return false;
  min = corners()[0].Point3d();
  max = corners()[2].Point3d();
  return true;
}

ErrorStatus KyDbViewportImp::getGeomExtents(KyDbExtents& extents) const {
  return hasSize(*this) ? extents.set(corners()[0].Point3d(), corners()[2].Point3d()) : Kyad::eUnsupported;
}

bool KyDbViewportImp::endEdit(const QvPointArray& points) {
  constexpr double kNoSide = 1e-8;
  std::optional<KyDbExtents> box;
  for (const KyGePoint3d& point : points) qvJoin(box, {point, point});
  if (!box) return false;
  const KyGeVector3d diagonal = box->maxPoint() - box->minPoint();
  // Written as a negation so that NaN fails too. It comes before the first assignment, which keeps
  // the old view on failure.
  if (!(diagonal.x > kNoSide && diagonal.y > kNoSide && std::isfinite(diagonal.x + diagonal.y))) return false;
  // The target takes the middle of the box, so view centre and twist go back to zero. A box from
  // (0, 0) to (40, 20) gives the target (20, 10) and a view height of 20. Its width isn't used, so
  // a wide box may reach beyond the sides.
  viewTarget = box->minPoint() + diagonal / 2;
  viewHeight = diagonal.y;
  twistAngle = 0;
  viewCenter = {};
  return true;
}

ErrorStatus KyDbViewport::getUcs(KyGePoint3d& origin, KyGeVector3d& xAxis, KyGeVector3d& yAxis) const {
  origin = data().ucsOrigin;
  xAxis = data().ucsXAxis;
  yAxis = data().ucsYAxis;
  return Kyad::eOk;
}

ErrorStatus KyDbViewport::setUcs(const KyGePoint3d& origin, const KyGeVector3d& xAxis,
                                 const KyGeVector3d& yAxis) {
  store(data().ucsOrigin, origin);
  store(data().ucsXAxis, xAxis);
  return store(data().ucsYAxis, yAxis);
}

bool KyDbViewport::getBoundaryPoints(QvPointArray& points) const {
  for (const KyGePoint2d& corner : data().corners()) points.append(corner.Point3d());
  return true;
}

KyGeMatrix3d KyDbViewport::getLayoutToModelCoordMatrix() const {
  const auto placed = data().placement();
  return placed ? placed->toModel : KyGeMatrix3d::kIdentity;
}

ErrorStatus KyDbViewport::getGeomExtents(KyDbExtents& extents, bool) const {
  return isValid() ? data().getGeomExtents(extents) : Kyad::eInvalidInput;
}

void KyDbViewport::joinedDrawing() { database()->GetInteriorData()->noteViewport(objectId()); }

void KyDbViewport::fields(QvFields& f) {
// These expand the same lists that declare the members, so a change of order in a list changes the
// order in files too.
#define KY_OTHER(Type, Kind, field, first) f.Kind(data().field);
#define KY_VALUE(Type, Kind, getter, setter, first) f.Kind(data().getter);
#define KY_SWITCH(getter, on, off, first) f.OrZero<&QvFields::Boolean>(data().getter);
  KY_PAPER_VIEWPORT_FIELDS(KY_VALUE, KY_SWITCH, KY_OTHER)
  if (f.filer().getEntityFileVersion() < kFirstVersionWithScales) return;
  // Older files end before these two, so reading them would run past the fields; the members then
  // keep the values they had.
  KY_PAPER_VIEWPORT_SCALES(KY_VALUE)
#undef KY_OTHER
#undef KY_VALUE
#undef KY_SWITCH
}
