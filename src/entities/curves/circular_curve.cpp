/*
 * Holds what arcs and circles share: the center snap, tangent points, the radius of offsets and
 * the filing of radius and center.
 */
#include "entities/curves/circular_curve.h"

Kyad::ErrorStatus QvCircularCurve::getOsnapPoints(int32_t mode, int64_t marker, const KyGePoint3d& pick,
                                                  const KyGePoint3d& last, const KyGeMatrix3d& view,
                                                  QvPointArray& points, QvIntegerArray& geometryIds) const {
  if (mode == KyDb::kSnapCenter) points.append(center_);
  return QvPlanarCurve::getOsnapPoints(mode, marker, pick, last, view, points, geometryIds);
}

void QvCircularCurve::appendTangentPoints(const KyGePoint3d& from, QvPointArray& points) const {
  int count = 0;
  KyGePoint2d left, right;
  if (QvT::IsZero(radius_, KyGe::kNoLength)) return;
  wholeCircle().getTangentPoint(from.convertXYPlanar2d(), count, left, right);
  if (count == 0) return;
  // A single touching point comes as left alone and is appended twice, so callers get two points
  // or, from inside the circle, none.
  points.append(count == 2 ? right : left);
  points.append(left);
}

double QvCircularCurve::offsetRadius(double distance, bool inwards) const {
  constexpr double kSmallestPart = 1e-6;
  const double radius = inwards ? radius_ - distance : radius_ + distance;
  // With radius 5, going inwards by 2 gives 3, while 5 or more gives 0.000005.
  return radius > 0 ? radius : radius_ * kSmallestPart;
}

void QvCircularCurve::fields(QvFields& f) {
  f.Real(radius_);
  f.Point3d(center_);
}
