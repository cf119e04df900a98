/*
 * Carries spline data between the drawing's arrays and the kernel curve, which holds both the
 * definition and the fit data. Setting a definition or reading one back only converts containers.
 * Fitting builds a separate kernel curve, first its definition if asked for and then its fit
 * points, and moves it in once both have succeeded.
 */
#include "geometry/curves/nurbs_curve2d.h"

#include "geometry/seams.h"

namespace {

KgeKnotVector knotVectorOf(const KyArray<double>& knots) {
  return KgeKnotVector(std::vector<double>(knots.begin(), knots.end()));
}

// Gives the curve the definition of a cubic through the points.
bool fit(KgeNurbCurve& curve, const KyArray<KyGePoint2d>& fitPoints, const KyGeVector2d& startTangent,
         const KyGeVector2d& endTangent, double tolerance) {
  // The fitter works on points in space, so the plane points go in as such and the control points
  // it finds lose their z again.
  KyArray<KyGePoint3d> points, found;
  KyArray<double> knots;
  points.appendAll(fitPoints);
  if (!curveAlgorithms->fitSpline(points, tolerance, startTangent, endTangent, found, knots)) return false;
  KgeNurbCurve::Points controlPoints;
  for (const KyGePoint3d& point : found) controlPoints.push_back(point.convertXYPlanar2d());
  // The empty list means no weights. A fit also fails when the kernel refuses the numbers found.
  return curve.set(3, knotVectorOf(knots), controlPoints, {}, false);
}

}  // namespace

KyGeNurbCurve2d::KyGeNurbCurve2d(void* kernelCurve) {
  // Owns the object from here on, so its shell is deleted after the contents have been moved out.
  // The cast checks nothing: the pointer must have been a `KgeNurbCurve*`. Null leaves the curve
  // empty.
  const std::unique_ptr<KgeNurbCurve> given(static_cast<KgeNurbCurve*>(kernelCurve));
  if (given) kernel_ = std::move(*given);
}

bool KyGeNurbCurve2d::set(int32_t degree, const KyArray<double>& knots,
                          const KyArray<KyGePoint2d>& controlPoints, const KyArray<double>& weights,
                          bool isPeriodic) {
  return kernel_.set(degree, knotVectorOf(knots), {controlPoints.begin(), controlPoints.end()},
                     {weights.begin(), weights.end()}, isPeriodic);
}

void KyGeNurbCurve2d::getDefinitionData(int32_t& degree, bool& isRational, bool& isPeriodic,
                                        KyArray<double>& knots, KyArray<KyGePoint2d>& controlPoints,
                                        KyArray<double>& weights, double& knotTol) const {
  KgeKnotVector ownKnots;
  KgeNurbCurve::Points ownPoints;
  std::vector<double> ownWeights;
  kernel_.getDefinitionData(degree, isRational, isPeriodic, ownKnots, ownPoints, ownWeights);
  knots.appendAll(ownKnots.knots());
  controlPoints.appendAll(ownPoints);
  weights.appendAll(ownWeights);
  knotTol = ownKnots.tolerance();
}

KyGeNurbCurve2d& KyGeNurbCurve2d::setFitData(const KyArray<KyGePoint2d>& fitPoints,
                                             const KyGeVector2d& startTangent, const KyGeVector2d& endTangent,
                                             const KyGeTol& fitTol, bool, bool refit) {
  // Built aside, so that a failure at either step leaves `kernel_` as it was.
  KgeNurbCurve curve;
  if (refit && !fit(curve, fitPoints, startTangent, endTangent, fitTol.equalPoint())) return *this;
  // Must come after `fit`, since setting a definition drops the fit data. The last argument is
  // true without `refit`, when `curve` has no definition to keep.
  if (curve.setFitData({fitPoints.begin(), fitPoints.end()}, startTangent, endTangent, fitTol, !refit))
    kernel_ = std::move(curve);
  return *this;
}

bool KyGeNurbCurve2d::getFitData(KyArray<KyGePoint2d>& fitPoints, KyGeTol& fitTol, bool& tangentsGiven,
                                 KyGeVector2d& startTangent, KyGeVector2d& endTangent) const {
  KgeNurbCurve::Points points;
  kernel_.getFitData(points, fitTol, tangentsGiven, startTangent, endTangent);
  fitPoints.appendAll(points);
  return true;
}

KyGeBoundBlock2d KyGeNurbCurve2d::orthoBoundBlock() const {
  KyArray<KyGePoint2d> points;
  kernel_.getSamplePoints(5, points);
  const KgeBox2d box(std::span<const KyGePoint2d>(points.begin(), points.end()));
  return KyGeBoundBlock2d().set(box.min, box.max);
}
