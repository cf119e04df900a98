#include "geometry/curves/curve2d.h"

namespace {

void report(bool* ok, bool value) {
  if (ok) *ok = value;
}

}  // namespace

KyGePoint2d KyGeCurve2d::evalPoint(double param, bool* ok) const {
  report(ok, true);
  return kernelCurve().evalPoint(param);
}

KyGeVector2d KyGeCurve2d::getFirstDeriv(double param, bool* ok) const {
  report(ok, true);
  return kernelCurve().evalDerivative(param, 1);
}

double KyGeCurve2d::paramOf(const KyGePoint2d& point, const KyGeTol&, bool* ok) const {
  report(ok, true);
  double param = 0;
  kernelCurve().paramOf(point, param);
  return param;
}

KyGePoint2d KyGeCurve2d::closestPointTo(const KyGePoint2d& point, const KyGeTol&, bool* ok) const {
  report(ok, true);
  return kernelCurve().closestPointTo(point);
}

bool KyGeCurve2d::isOn(const KyGePoint2d& point, const KyGeTol& tol) const {
  return point.distanceTo(closestPointTo(point)) < tol.equalPoint();
}

double KyGeCurve2d::paramOfDis(double distance, bool* ok) const {
  report(ok, true);
  const KgeCurve& curve = kernelCurve();
  const bool countsFromStart =
      curve.typeCode() == KgeType::ellipArc || curve.typeCode() == KgeType::nurbCurve;
  return curve.paramAtLength(countsFromStart ? curve.getInterval().lower : 0, distance, true);
}

double KyGeCurve2d::distanceOfParam(double param, bool* ok) const {
  report(ok, true);
  const KgeCurve& curve = kernelCurve();
  return curve.length(curve.getInterval().lower, param);
}

double KyGeCurve2d::distanceTo(const KyGePoint2d& point, const KyGeTol&, bool* ok) const {
  const bool hasStart = kernelCurve().getInterval().isLowerBounded;
  report(ok, hasStart);
  if (!hasStart) return 0;
  double param = 0;
  kernelCurve().closestParam(point, param, nullptr);
  return distanceOfParam(param);
}

bool KyGeCurve2d::hasStartPoint(KyGePoint2d& point) const {
  const KyGeInterval range = kernelCurve().getInterval();
  point = range.isLowerBounded ? evalPoint(range.lower) : KyGePoint2d::kOrigin;
  return range.isLowerBounded;
}

bool KyGeCurve2d::hasEndPoint(KyGePoint2d& point) const {
  const KyGeInterval range = kernelCurve().getInterval();
  point = range.isUpperBounded ? evalPoint(range.upper) : KyGePoint2d::kOrigin;
  return range.isUpperBounded;
}

bool KyGeCurve2d::area(double from, double to, double& area, const KyGeTol& tol) const {
  return kernelCurve().area(from, to, area, tol);
}

void KyGeCurve2d::getSamplePoints(double approximation, KyArray<KyGePoint2d>& points,
                                  KyArray<double>& params) const {
  const KyGeInterval range = kernelCurve().getInterval();
  getSamplePoints(range.lower, range.upper, approximation, points, &params);
}

void KyGeCurve2d::getSamplePoints(double approximation, std::vector<KyGePoint2d>& points) const {
  const KyGeInterval range = kernelCurve().getInterval();
  KyArray<KyGePoint2d> samples;
  getSamplePoints(range.lower, range.upper, approximation, samples);
  points.insert(points.end(), samples.begin(), samples.end());
}

void KyGeCurve2d::getSamplePoints(double from, double to, double approximation, KyArray<KyGePoint2d>& points,
                                  KyArray<double>* params) const {
  kernelCurve().getSamplePoints(from, to, approximation, points, params);
}
