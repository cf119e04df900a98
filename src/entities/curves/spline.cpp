/*
 * Implements a spline entity whose NURBS lives in `KyDbSplineImp`. Queries read it through
 * `planeCurve`. Edits get it through `change`, which asserts write access and drops the extents
 * and the second kernel's curve, as both were derived from the old shape; reading from a filer
 * drops them too, but without the assertion. Points arrive as 3D and are reduced to XY before they
 * reach the curve. Where there is fit data, the grips are the fit points and moving one fits the
 * curve again; otherwise they are control points and are moved directly.
 */
#include "entities/curves/spline.h"

#include "display/builders/unit_options.h"
#include "display/world/world_geometry.h"
#include "entities/curves/nurbs_filing.h"
#include "geometry/basics/tolerances.h"
#include "geometry/figures/point_runs.h"

using Kyad::ErrorStatus;

namespace {

KyArray<KyGePoint2d> inPlane(const QvPointArray& points) {
  KyArray<KyGePoint2d> places;
  places.setPhysicalLength(points.length());
  for (const KyGePoint3d& point : points) places.append(point.convertXYPlanar2d());
  return places;
}

// eUnsupported when `points` holds none afterwards.
ErrorStatus append(const KyArray<KyGePoint2d>& places, QvPointArray& points) {
  points.appendAll(places);
  return points.isEmpty() ? Kyad::eUnsupported : Kyad::eOk;
}

// A copy of a curve's fit data, which can be altered and handed back to `setFitData`.
struct FitData {
  explicit FitData(const KyGeNurbCurve2d& curve) {
    curve.getFitData(points, tol, tangentsGiven, startTangent, endTangent);
  }

  KyArray<KyGePoint2d> points;
  KyGeTol tol;
  bool tangentsGiven = false;
  KyGeVector2d startTangent, endTangent;
};

void moveControlPoint(KyGeNurbCurve2d& curve, int32_t index, const KyGeVector2d& step) {
  KyGePoint2d point;
  curve.getControlPointAt(index, point);
  curve.setControlPointAt(index, point + step);
}

}  // namespace

// `getKyDbSplineImp` casts without a check, so the object handed to the base here must be a
// `KyDbSplineImp`.
KyDbSpline::KyDbSpline() : QvPlanarCurve(std::make_unique<KyDbSplineImp>()) {}

// Delegates first, so that the imp exists when the curve is moved into it.
KyDbSpline::KyDbSpline(KyGeNurbCurve2d curve) : KyDbSpline() {
  getKyDbSplineImp()->changeCurve() = std::move(curve);
}

const KyGeNurbCurve2d& KyDbSpline::planeCurve() const { return getKyDbSplineImp()->curve(); }

size_t KyDbSpline::heldMemory() const {
  constexpr size_t kEachPoint = 64;   // with its knot, and a point that it was fitted through
  constexpr size_t kEachPiece = 700;  // of the second kernel
  // An estimate that grows with the control points: 100 of them count as 6,400 bytes, or 76,400
  // while the second kernel's curve is kept.
  return planeCurve().numControlPoints() *
         (kEachPoint + (getKyDbSplineImp()->keepsKernelCurve() ? kEachPiece : 0));
}

// The derived data is dropped at this call, not when the curve is written to. Use the reference at
// once: a query in between may build that data again, and a later write through the old reference
// would leave it out of date.
KyGeNurbCurve2d& KyDbSpline::change() {
  assertWriteEnabled();
  return getKyDbSplineImp()->changeCurve();
}

ErrorStatus KyDbSpline::getFitData(QvPointArray& fitPoints, int32_t& degree, double& fitTolerance,
                                   bool& tangentsExist, KyGeVector3d& startTangent,
                                   KyGeVector3d& endTangent) const {
  // Tested before anything is written, so the caller's variables stay as they are when there is no
  // fit data.
  if (!planeCurve().hasFitData()) return Kyad::eNoSuchKey;
  const FitData fit(planeCurve());
  degree = planeCurve().kernelCurve().curve3d().degree();
  fitTolerance = fit.tol.equalPoint();
  tangentsExist = fit.tangentsGiven;
  startTangent = fit.startTangent;
  endTangent = fit.endTangent;
  return append(fit.points, fitPoints);
}

ErrorStatus KyDbSpline::setFitData(const QvPointArray& fitPoints, int32_t, double fitTolerance,
                                   const KyGeVector3d& startTangent, const KyGeVector3d& endTangent, bool,
                                   bool) {
  change().setFitData(inPlane(fitPoints), {startTangent.x, startTangent.y}, {endTangent.x, endTangent.y},
                      KyGeTol(fitTolerance), false, true);
  return Kyad::eOk;
}

ErrorStatus KyDbSpline::getNurbsData(int32_t& degree, bool& rational, bool& closed, bool& periodic,
                                     QvPointArray& controlPoints, KyArray<double>& knots,
                                     KyArray<double>& weights, double& controlPtTol, double& knotTol) const {
  KyArray<KyGePoint2d> places;
  planeCurve().getDefinitionData(degree, rational, periodic, knots, places, weights, knotTol);
  closed = false;
  // The definition comes with a single tolerance, so both outputs get the same number.
  controlPtTol = knotTol;
  return append(places, controlPoints);
}

ErrorStatus KyDbSpline::setNurbsData(int32_t degree, bool, bool, bool periodic,
                                     const QvPointArray& controlPoints, const KyArray<double>& knots,
                                     const KyArray<double>& weights, double, double) {
  change().set(degree, knots, inPlane(controlPoints), weights, periodic);
  return Kyad::eOk;
}

ErrorStatus KyDbSpline::dwgInFields(KyDbDwgFiler* filer) {
  // The base's fields come first, here as in `dwgOutFields`, and the two must keep the same order.
  // If they fail, the curve isn't touched.
  const ErrorStatus status = KyDbCurve::dwgInFields(filer);
  return status == Kyad::eOk ? dwgInNurbCurve2d(filer, getKyDbSplineImp()->changeCurve()) : status;
}

ErrorStatus KyDbSpline::dwgOutFields(KyDbDwgFiler* filer) const {
  const ErrorStatus status = KyDbCurve::dwgOutFields(filer);
  return status == Kyad::eOk ? dwgOutNurbCurve2d(filer, planeCurve()) : status;
}

bool KyDbSpline::worldDraw(KyGiWorldDraw* draw) {
  KyGiWorldGeometryImp* geometry = KyGiWorldGeometryImp::cast(&draw->geometry());
  if (geometry) geometry->Spline(getKyDbSplineImp());
  return geometry;
}

bool KyDbSplineImp::drawSpline(KyGiWorldDraw*, GraphUnitOpt* options, const KyGeMatrix3d* ecs) const {
  KyArray<KyGePoint2d> run;
  KyGePoint2d min, max;
  options->countWork(samplingWorkOf(curve_));
  options->DisperseCurve(curve_, run, min, max);
  // The chords are made in the curve's own coordinates and moved afterwards, so the curve itself
  // stays unchanged. Without a matrix they are added as they are.
  if (ecs) {
    for (KyGePoint2d& point : run) point.transformBy(ecs->convertToLocalXYPlane());
  }
  options->addLinesFromArray(run, true, true);
  return true;
}

ErrorStatus KyDbSpline::getGeomExtents(KyDbExtents& extents, bool useCache) const {
  return getKyDbSplineImp()->ExtentsCache_getGeomExtents(extents, useCache, [this](KyDbExtents& box, bool) {
    // A spline without control points has no box, so this fails before the kernel is asked for
    // one.
    if (planeCurve().numControlPoints() == 0) return Kyad::eInvalidInput;
    const KgeBox2d tight = planeCurve().kernelCurve().tightBox();
    return box.set(tight.min, tight.max);
  });
}

ErrorStatus KyDbSpline::getArea(double& area) const {
  return planeCurve().area(area) ? Kyad::eOk : Kyad::eInvalidInput;
}

ErrorStatus KyDbSpline::transformBy(const KyGeMatrix3d& transform) {
  // Only what the matrix does within the XY plane takes effect; a shift along z changes nothing.
  change().transformBy(transform.convertToLocalXYPlane());
  return Kyad::eOk;
}

ErrorStatus KyDbSpline::Mirror(const KyGePoint3d& first, const KyGePoint3d& second) {
  KyGeNurbCurve2d& curve = change();
  // Two points at the same place in the plane give no axis, even if their heights differ: (1, 2,
  // 0) and (1, 2, 5) are refused. By then `change` has already asserted write access and dropped
  // the derived data.
  if (first.convertXYPlanar2d() == second.convertXYPlanar2d()) return Kyad::eInvalidInput;
  curve.transformBy(KyGeMatrix2d::mirroring(KyGeLine2d(first, second)));
  return Kyad::eOk;
}

ErrorStatus KyDbSpline::getGripPoints(QvPointArray& points, QvIntegerArray&, QvIntegerArray&) const {
  const KyGeNurbCurve2d& curve = planeCurve();
  if (curve.hasFitData()) return append(FitData(curve).points, points);
  // On a closed curve that isn't periodic, the last control point repeats the first and would put
  // two grips in one place. With 7 control points there are 6 grips.
  const bool endsAtFirst = curve.isClosed() && !curve.kernelCurve().curve3d().isPeriodic();
  KyArray<KyGePoint2d> grips;
  grips.setLogicalLength(curve.numControlPoints() - endsAtFirst);
  for (int32_t i = 0; i < grips.length(); ++i) curve.getControlPointAt(i, grips[i]);
  return append(grips, points);
}

ErrorStatus KyDbSpline::moveGripPointsAt(const QvIntegerArray& indices, const KyGeVector3d& offset) {
  KyGeNurbCurve2d& curve = change();
  if (indices.isEmpty()) return Kyad::eOk;
  // Only the first index counts; any others are ignored.
  const int32_t grip = indices[0];
  const KyGeVector2d step(offset.x, offset.y);
  FitData fit(curve);
  // The range depends on what the grips stand for, fit points or control points. It has to be
  // checked before the index is used on either list.
  if (grip < 0 || grip >= (curve.hasFitData() ? fit.points.length() : curve.numControlPoints()))
    return Kyad::eUnsupported;
  if (curve.hasFitData()) {
    fit.points[grip] += step;
    // Fits the whole curve again with the old tangents and tolerance, so its shape may change away
    // from the grip too. If no curve fits, the old one stays and the status is still eOk.
    curve.setFitData(fit.points, fit.startTangent, fit.endTangent, fit.tol, false, true);
    return Kyad::eOk;
  }
  // The last control point goes along with the first. With a step of (1, 0) both shift by it and
  // the ends stay together; moving the first alone would pull them apart.
  if (grip == 0 && curve.isClosed()) moveControlPoint(curve, curve.numControlPoints() - 1, step);
  moveControlPoint(curve, grip, step);
  return Kyad::eOk;
}

ErrorStatus KyDbSpline::getStartPoint(KyGePoint3d& point) const {
  return getPointAtParam(planeCurve().startParam(), point);
}
ErrorStatus KyDbSpline::getEndPoint(KyGePoint3d& point) const {
  return getPointAtParam(planeCurve().endParam(), point);
}

ErrorStatus KyDbSpline::getPointAtParam(double param, KyGePoint3d& point) const {
  // The base method sets the height to 0, so the caller's z is saved here and put back. The start
  // and end points are answered by way of this method and keep their z as well.
  const double height = point.z;
  const ErrorStatus status = QvPlanarCurve::getPointAtParam(param, point);
  point.z = height;
  return status;
}

ErrorStatus KyDbSpline::getParamAtPoint(const KyGePoint3d& point, double& param) const {
  // A NaN or infinite x or y makes the sum NaN or infinite too, so one test covers both. The
  // height isn't looked at.
  const bool isFound = std::isfinite(point.x + point.y) &&
                       planeCurve().kernelCurve().paramOf(point.convertXYPlanar2d(), param);
  return isFound ? Kyad::eOk : Kyad::eInvalidInput;
}

ErrorStatus KyDbSpline::getPointAtDist(double distance, KyGePoint3d& point) const {
  const double length = planeCurve().kernelCurve().length();
  // Walking along a curve is inexact, so a distance may miss the ends by a little, and by more on
  // a long curve. The test below is a negated range, which also refuses NaN because NaN fails
  // every comparison.
  const double slack = std::max(KyGeContext::gTol.equalPoint(), KyGe::kWalkError * length);
  if (planeCurve().numControlPoints() == 0 || !(distance >= -slack && distance <= length + slack))
    return Kyad::eInvalidInput;
  // The inherited method ends in the virtual `getPointAtParam`, so the override above keeps the
  // caller's z here too.
  return QvPlanarCurve::getPointAtDist(distance, point);
}

ErrorStatus KyDbSpline::getSamplePoints(double approximation, QvPointArray& points,
                                        KyArray<double>& params) const {
  // Collected in lists of their own, so that the trimming counts from this curve's first sample
  // and can't touch what the caller's lists already hold.
  KyArray<KyGePoint2d> samples;
  KyArray<double> own;
  planeCurve().getSamplePoints(approximation, samples, own);
  // With five samples the index for the tail is 1 and the one for the front 0; with fewer, neither
  // end is trimmed.
  if (samples.length() >= 5) {
    trimSampleEndSpike(samples.length() - 4, samples, own);
    trimSampleEndSpike(0, samples, own);
  }
  // Appended only now, after the trimming, which was given both lists so that each parameter still
  // belongs to its point.
  params.appendAll(own);
  return append(samples, points);
}
