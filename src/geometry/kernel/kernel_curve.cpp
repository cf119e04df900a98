#include "geometry/kernel/kernel_curve.h"

KyGePoint2d KgeCurve::closestPointTo(const KyGePoint2d& point) const {
  double param = 0;
  closestParam(point, param, nullptr);
  return evalPoint(param);
}

void KgeCurve::getSamplePoints(int32_t count, KyArray<KyGePoint2d>& points) const {
  points.setLogicalLength(0);
  const KyGeInterval range = getInterval();
  if (!range.isLowerBounded || !range.isUpperBounded || count < 2) return;
  const double step = (range.upper - range.lower) / (count - 1);
  double param = range.lower;
  for (int32_t i = 0; i < count - 1; ++i, param += step) points.append(evalPoint(param));
  if (!isClosed(kgeTol)) points.append(evalPoint(range.upper));
}

KyGePoint2d KgeCurve::pointAtFraction(double fraction) const {
  const KyGeInterval range = getInterval();
  return evalPoint(range.upper * fraction + (1 - fraction) * range.lower);
}
