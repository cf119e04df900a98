/*
 * Holds the four corners that solids and traces share, and fills the area between them. Extents,
 * transforms and filing treat the corners alike; only `fill` depends on their order.
 */
#include "entities/figures/solid.h"

#include "display/world/world_geometry.h"

using Kyad::ErrorStatus;

ErrorStatus QvQuadrilateral::getPointAt(uint16_t index, KyGePoint3d& point) const {
  if (index >= corners_.size()) return Kyad::eInvalidInput;
  point = corners_[index];
  return Kyad::eOk;
}

ErrorStatus QvQuadrilateral::setPointAt(uint16_t index, const KyGePoint3d& point) {
  assertWriteEnabled();
  if (index >= corners_.size()) return Kyad::eInvalidInput;
  corners_[index] = point;
  return Kyad::eOk;
}

ErrorStatus QvQuadrilateral::getGeomExtents(KyDbExtents& extents, bool) const {
  extents.set(corners_[0], corners_[1]);
  extents.addPoint(corners_[2]);
  extents.addPoint(corners_[3]);
  return Kyad::eOk;
}

ErrorStatus QvQuadrilateral::transformBy(const KyGeMatrix3d& transform) {
  assertWriteEnabled();
  for (KyGePoint3d& corner : corners_) corner.transformBy(transform);
  return Kyad::eOk;
}

void QvQuadrilateral::fields(QvFields& f) {
  for (KyGePoint3d& corner : corners_) f.Point3d(corner);
}

// Passes the corners as 0, 1, 3, 2, so that the outline doesn't cross itself. A triangle that ends
// with its first corner goes in stored order, 0, 1, 2, 0. False when the geometry isn't of the
// kind that takes solids.
bool QvQuadrilateral::fill(KyGiWorldDraw* draw, bool inStoredOrder) const {
  auto* geometry = KyGiWorldGeometryImp::cast(&draw->geometry());
  const auto corner = [this](int index) { return corners_[index].convertXYPlanar2d(); };
  if (geometry)
    geometry->Solid(corner(0), corner(1), corner(inStoredOrder ? 2 : 3), corner(inStoredOrder ? 3 : 2));
  return geometry;
}
