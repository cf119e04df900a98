/*
 * Derives closest points, range tests and even sampling for a plane curve from its virtual
 * evalPoint, getInterval, paramOf and closestParam, so a kind of curve gets them by supplying
 * those.
 */
#include "geometry/kernel/kernel_curve.h"

#include "geometry/basics/kernel_vectors.h"

KyGePoint2d KgeCurve::closestPointTo(const KyGePoint2d& point, const KyGeTol&) const {
  double param = 0;
  KyGePoint2d closest;
  closestPointTo(point, param, nullptr, closest);
  return closest;
}

bool KgeCurve::closestPointTo(const KyGePoint2d& point, double& param, const KyGeInterval* range,
                              KyGePoint2d& closest) const {
  if (!closestParam(point, param, range)) return false;
  closest = evalPoint(param);
  return true;
}

bool KgeCurve::isInRange(const KyGePoint2d& point, const KyGeTol& tol) const {
  const KyGeInterval range = getInterval();
  if (!range.isLowerBounded) return true;
  double param = 0;
  // The ends are also compared as points, which lets in a point slightly beyond an end, or one
  // whose parameter can't be told.
  return (paramOf(point, param) && param >= range.lower && param <= range.upper) ||
         kgePointEqual2d(point, evalPoint(range.lower), tol) ||
         kgePointEqual2d(point, evalPoint(range.upper), tol);
}

void KgeCurve::getSamplePoints(int32_t count, KyArray<KyGePoint2d>& points) const {
  points.setLogicalLength(0);
  const KyGeInterval range = getInterval();
  if (!range.isLowerBounded || !range.isUpperBounded || count < 2) return;
  const double step = (range.upper - range.lower) / (count - 1);
  double param = range.lower;
  // A range from 0 to 1 with count 5 gives step 0.25 and points at 0, 0.25, 0.5 and 0.75. The end
  // is evaluated from range.upper itself, free of the rounding that adds up in param.
  for (int32_t i = 0; i < count - 1; ++i, param += step) points.append(evalPoint(param));
  if (!isClosed(kgeTol)) points.append(evalPoint(range.upper));
}

KyGePoint2d KgeCurve::pointAtFraction(double fraction) const {
  const KyGeInterval range = getInterval();
  return evalPoint(range.upper * fraction + (1 - fraction) * range.lower);
}
