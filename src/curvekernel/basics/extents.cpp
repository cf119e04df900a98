/*
 * Keeps boxes along the axes as low and high bounds, and tells where points and other boxes lie
 * relative to them. A rectangle in any direction is given by three corners instead and handled on
 * its own.
 */
#include "curvekernel/basics/extents.h"

void QvBaseGeoExtents::add(const QvBaseGeoExtents& other) {
  *this = {std::min(xmin, other.xmin), std::max(xmax, other.xmax), std::min(ymin, other.ymin),
           std::max(ymax, other.ymax), std::min(zmin, other.zmin), std::max(zmax, other.zmax)};
}

void QvBaseGeoExtents::grow(double margin) {
  *this = {xmin - margin, xmax + margin, ymin - margin, ymax + margin, zmin - margin, zmax + margin};
}

bool QvBaseGeoExtents::contains(const KyGePoint3d& p, bool is2d) const {
  // A point on the border is outside, whereas `overlaps` counts boxes that merely touch.
  return xmin < p.x && p.x < xmax && ymin < p.y && p.y < ymax && (is2d || (zmin < p.z && p.z < zmax));
}

bool QvBaseGeoExtents::overlaps(const QvBaseGeoExtents& other, bool is2d) const {
  const auto meet = [](double low, double high, double otherLow, double otherHigh) {
    return otherLow - QvBase::kSmall <= high && low <= otherHigh + QvBase::kSmall;
  };
  return meet(xmin, xmax, other.xmin, other.xmax) && meet(ymin, ymax, other.ymin, other.ymax) &&
         (is2d || meet(zmin, zmax, other.zmin, other.zmax));
}

QvRectPlace qvBaseClassifyPointInRect(const KyGePoint3d& p, const KyGePoint3d corners[3], double tol) {
  KyGeVector3d edges[] = {corners[0] - corners[1], corners[2] - corners[1]};
  const KyGeVector3d fromCorner = p - corners[1];
  // An edge without length goes second, so a first length of 0 means that the rectangle is a
  // single point.
  if (qvBaseVecLength(edges[0]) == 0) std::swap(edges[0], edges[1]);
  const double lengths[] = {qvBaseVecLength(edges[0]), qvBaseVecLength(edges[1])};
  if (lengths[0] == 0) return qvBaseVecLength(fromCorner) < tol ? kAtRectCorner : kOutsideRect;
  edges[0] /= lengths[0];
  edges[1] = lengths[1] == 0 ? qvBaseLeftOf(edges[0]) : edges[1] / lengths[1];

  int borders = 0;
  for (int i = 0; i < 2; ++i) {
    const double along = fromCorner.dotProduct(edges[i]);
    if (!(along >= -tol && along <= lengths[i] + tol)) return kOutsideRect;
    // Each direction adds one at most. In a 4 by 2 rectangle with tolerance 0.1, (4, 1) is near
    // one border and so on an edge.
    borders += along < tol || along > lengths[i] - tol;
  }
  return borders == 0 ? kInsideRect : borders == 1 ? kOnRectEdge : kAtRectCorner;
}

QvBaseGeoTol& qvBaseGetTol() {
  static QvBaseGeoTol tol;
  return tol;
}
