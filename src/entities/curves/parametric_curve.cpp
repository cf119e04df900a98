/*
 * Answers questions about a point or a distance in two steps: it finds the parameter there, then
 * asks the query that takes a parameter. Both steps are virtual calls, so a derived class that
 * overrides `getParamAtPoint` also decides here which points count as on the curve. If the first
 * step fails, the second isn't tried.
 */
#include "entities/curves/parametric_curve.h"

using Kyad::ErrorStatus;

ErrorStatus QvParametricCurve::getDistAtPoint(const KyGePoint3d& point, double& distance) const {
  double param = 0;
  const ErrorStatus status = getParamAtPoint(point, param);
  return status == Kyad::eOk ? getDistAtParam(param, distance) : status;
}

ErrorStatus QvParametricCurve::getPointAtDist(double distance, KyGePoint3d& point) const {
  double param = 0;
  const ErrorStatus status = getParamAtDist(distance, param);
  return status == Kyad::eOk ? getPointAtParam(param, point) : status;
}

ErrorStatus QvParametricCurve::getFirstDeriv(const KyGePoint3d& point, KyGeVector3d& derivative) const {
  double param = 0;
  const ErrorStatus status = getParamAtPoint(point, param);
  return status == Kyad::eOk ? getFirstDeriv(param, derivative) : status;
}

// Finds all parameters before it splits, so one point that fails leaves `curves` untouched. The
// parameters keep the order of the points.
ErrorStatus QvParametricCurve::getSplitCurves(const QvPointArray& points, QvNewEntities& curves) const {
  KyArray<double> params;
  for (const KyGePoint3d& point : points) {
    double param = 0;
    const ErrorStatus status = getParamAtPoint(point, param);
    if (status != Kyad::eOk) return status;
    params.append(param);
  }
  return getSplitCurves(params, curves);
}
