/*
 * Answers curve queries through a 2D curve in the XY plane, which the derived class supplies by
 * `planeCurve`. Queries by parameter or distance refuse numbers that aren't finite and then
 * evaluate that curve. Queries by point drop the height and look for the closest parameter; only
 * `getParamAtPoint` also demands that the point lies on the curve. The templates are defined here
 * and instantiated for four curve types, so a further type needs a line here and one in the
 * header. The functions at the end turn entities into such 2D curves.
 */
#include "entities/curves/planar_curve.h"

#include <algorithm>
#include <cmath>

#include "entities/curves/arc.h"
#include "entities/curves/circle.h"
#include "entities/curves/ellipse.h"
#include "entities/curves/line.h"
#include "entities/curves/spline.h"
#include "entities/polylines/polyline.h"
#include "foundation/constants.h"
#include "geometry/figures/segments.h"

using Kyad::ErrorStatus;

namespace {

// With `extend` the search isn't held to the curve's own interval. For a segment from (0, 0) to
// (10, 0) and the point (12, 3), it leads to (12, 0) and without it to the end, (10, 0).
double closestParam(const KyGeCurve2d& curve, const KyGePoint3d& point, bool extend) {
  double param = 0;
  curve.kernelCurve().closestParam(point.convertXYPlanar2d(), param, extend ? &kgeNoRange : nullptr);
  return param;
}

KyGePoint2d closestPoint(const KyGeCurve2d& curve, const KyGePoint3d& point, bool extend) {
  return curve.evalPoint(closestParam(curve, point, extend));
}

// Finds the parameter of a point that lies on the curve within a tolerance. `param` is written
// only on success.
bool findParam(const KyGeCurve2d& curve, const KyGePoint3d& given, double& param) {
  const double closest = closestParam(curve, given, false), speed = curve.getFirstDeriv(closest).length();
  const KyGePoint2d point = given.convertXYPlanar2d(), nearest = curve.evalPoint(closest);
  // Far from the origin, and on large curves, numbers are coarser than the tolerance.
  const double limit = std::max(KyGeContext::gTol.equalPoint(), 8 * roundingAt({point, {speed, 0}}));
  const auto isNear = [&](const KyGePoint2d& place) { return point.distanceTo(place) <= limit; };
  // Other curves are met a little beyond the ends too, on arcs by an angle.
  const double radius = kgeAsLinear(curve.kernelCurve()) ? 0 : speed;
  // On a line the factor is 10. On an arc of radius 500 it is 500, as a fixed angle beyond the end
  // covers a length that grows with the radius.
  const double beyond = kIntersectionTolerance * std::max(10.0, radius) + limit;
  // A point past an end must pass two tests: it is close to that end, and it lies on the extended
  // curve. The comparisons are written so that a NaN distance fails them and the point is refused.
  if (!isNear(nearest) && !(point.distanceTo(nearest) <= beyond && isNear(closestPoint(curve, given, true))))
    return false;
  // This is the parameter within the ends, so a point accepted a little beyond an end gets the
  // parameter of the end itself.
  param = closest;
  return true;
}

}  // namespace

template <class PlaneCurve>
ErrorStatus QvPlanarCurve<PlaneCurve>::getStartParam(double& param) const {
  // `planeCurve` may return a temporary, which lives until the end of this statement. Only a
  // number is taken from it, never a reference.
  param = planeCurve().kernelCurve().getInterval().lower;
  return Kyad::eOk;
}

template <class PlaneCurve>
ErrorStatus QvPlanarCurve<PlaneCurve>::getEndParam(double& param) const {
  param = planeCurve().kernelCurve().getInterval().upper;
  return Kyad::eOk;
}

template <class PlaneCurve>
ErrorStatus QvPlanarCurve<PlaneCurve>::getPointAtParam(double param, KyGePoint3d& point) const {
  if (!std::isfinite(param)) return Kyad::eInvalidInput;
  // The 2D result puts the height at 0. `KyDbSpline` overrides this method to keep the caller's z.
  point = planeCurve().evalPoint(param);
  return Kyad::eOk;
}

template <class PlaneCurve>
ErrorStatus QvPlanarCurve<PlaneCurve>::getParamAtPoint(const KyGePoint3d& point, double& param) const {
  return findParam(planeCurve(), point, param) ? Kyad::eOk : Kyad::eInvalidInput;
}

template <class PlaneCurve>
ErrorStatus QvPlanarCurve<PlaneCurve>::getDistAtParam(double param, double& distance) const {
  if (!std::isfinite(param)) return Kyad::eInvalidInput;
  distance = planeCurve().distanceOfParam(param);
  return Kyad::eOk;
}

template <class PlaneCurve>
ErrorStatus QvPlanarCurve<PlaneCurve>::getParamAtDist(double distance, double& param) const {
  // Only NaN and infinity are refused here. A distance beyond the curve's length goes on to
  // `paramOfDis`; `KyDbSpline::getPointAtDist` checks the range before it comes here.
  if (!std::isfinite(distance)) return Kyad::eInvalidInput;
  param = planeCurve().paramOfDis(distance);
  return Kyad::eOk;
}

template <class PlaneCurve>
ErrorStatus QvPlanarCurve<PlaneCurve>::getDistAtPoint(const KyGePoint3d& point, double& distance) const {
  // Goes around `getParamAtPoint`, so a point off the curve isn't refused. On a segment from (0,
  // 0) to (10, 0), the point (4, 3) is answered for (4, 0), at distance 4.
  return getDistAtParam(closestParam(planeCurve(), point, false), distance);
}

template <class PlaneCurve>
ErrorStatus QvPlanarCurve<PlaneCurve>::getFirstDeriv(double param, KyGeVector3d& derivative) const {
  if (!std::isfinite(param)) return Kyad::eInvalidInput;
  const KyGeVector2d found = planeCurve().getFirstDeriv(param);
  derivative.set(found.x, found.y, derivative.z);
  return Kyad::eOk;
}

template <class PlaneCurve>
ErrorStatus QvPlanarCurve<PlaneCurve>::getClosestPointTo(const KyGePoint3d& given, KyGePoint3d& closest,
                                                         bool extend) const {
  const KyGePoint2d found = closestPoint(planeCurve(), given, extend);
  closest.set(found.x, found.y, closest.z);
  return Kyad::eOk;
}

template <class PlaneCurve>
ErrorStatus QvPlanarCurve<PlaneCurve>::getSamplePoints(double approximation, QvPointArray& points,
                                                       KyArray<double>& params) const {
  KyArray<KyGePoint2d> samples;
  planeCurve().getSamplePoints(approximation, samples, params);
  // Samples are added to what the caller's list holds, and the test looks at the whole list. A
  // list that had entries before gives eOk even when the curve yields no sample.
  points.appendAll(samples);
  return points.isEmpty() ? Kyad::eUnsupported : Kyad::eOk;
}

template <class PlaneCurve>
ErrorStatus QvPlanarCurve<PlaneCurve>::getOsnapPoints(int32_t mode, int64_t, const KyGePoint3d& pick,
                                                      const KyGePoint3d& last, const KyGeMatrix3d&,
                                                      QvPointArray& points, QvIntegerArray&) const {
  // Taken once, since `planeCurve` may build a new curve at each call. Where `PlaneCurve` is a
  // reference, this is one too and nothing is copied.
  const PlaneCurve curve = planeCurve();
  if (mode == KyDb::kSnapNearest) {
    points.append(closestPoint(curve, pick, false));
  } else if (mode == KyDb::kSnapPerpendicular) {
    const KyGePoint2d foot = closestPoint(curve, last, true);
    // The foot counts only if the search within the ends finds the same point. On a segment from
    // (0, 0) to (10, 0), a last point of (4, 3) gives (4, 0) both times and is snapped to; (12, 3)
    // gives (12, 0) and (10, 0), so nothing is added.
    if (foot == closestPoint(curve, last, false)) points.append(foot);
  }
  return Kyad::eOk;
}

template class QvPlanarCurve<KyGeLineSeg2d>;
template class QvPlanarCurve<KyGeCircArc2d>;
template class QvPlanarCurve<KyGeEllipArc2d>;
template class QvPlanarCurve<const KyGeNurbCurve2d&>;

namespace KyDbEntityToGe {

std::unique_ptr<KyGeCurve2d> KyDbEntityToCurve2d(const KyDbEntity* entity, bool full) {
  // Classes are compared for equality, so an entity of a derived class gets null. The match is
  // also what makes the static casts below valid.
  const KyRxClass* itsClass = entity->isA();
  if (itsClass == KyDbLine::desc()) return KyDbLineToCurve2d(static_cast<const KyDbLine*>(entity), full);
  if (itsClass == KyDbArc::desc()) return KyDbArcToCurve2d(static_cast<const KyDbArc*>(entity), full);
  if (itsClass == KyDbCircle::desc()) return KyDbCircleToCurve2d(static_cast<const KyDbCircle*>(entity));
  if (itsClass == KyDbEllipse::desc())
    return KyDbEllipseToCurve2d(static_cast<const KyDbEllipse*>(entity), full);
  return nullptr;
}

std::unique_ptr<KyGeCurve2d> KyDbLineToCurve2d(const KyDbLine* line, bool full) {
  if (full) return std::make_unique<KyGeLine2d>(line->startPoint(), line->endPoint());
  return std::make_unique<KyGeLineSeg2d>(line->planeCurve());
}

std::unique_ptr<KyGeCurve2d> KyDbArcToCurve2d(const KyDbArc* arc, bool full) {
  return std::make_unique<KyGeCircArc2d>(full ? arc->wholeCircle() : arc->planeCurve());
}

std::unique_ptr<KyGeCurve2d> KyDbCircleToCurve2d(const KyDbCircle* circle) {
  return std::make_unique<KyGeCircArc2d>(circle->planeCurve());
}

std::unique_ptr<KyGeCurve2d> KyDbEllipseToCurve2d(const KyDbEllipse* ellipse, bool full) {
  auto curve = std::make_unique<KyGeEllipArc2d>(ellipse->planeCurve());
  // Centre and axes are already those of the ellipse; opening the angles to a full turn is all
  // that the whole one needs.
  if (full) curve->setAng(0, kgeTurn);
  return curve;
}

bool KyDbEntitySefIntersectWith(const KyDbEntity* entity, QvPointArray& points) {
  if (!KyDbPolyline::cast(entity) && !KyDbSpline::cast(entity)) return false;
  // The status isn't passed on. True means that this kind of entity can cross itself, not that a
  // crossing was found; whether `points` grew tells that. A spline adds each crossing twice.
  entity->intersectWith(entity, KyDb::kExtendNeither, points);
  return true;
}

}  // namespace KyDbEntityToGe
