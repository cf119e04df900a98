/*
 * Converts curves between the drawing's 2D geometry classes and the Qv kernel, and runs kernel
 * operations on them. Most operations that take a drawing curve first build a temporary kernel
 * curve, held by a `Wrapped`, then call the kernel and copy points and parameters out. Curves that
 * can't be converted become null, which the operations turn into false or a null result. NURBS
 * have a converter of their own, and `NromalKyGeCurve2dToKoGe` picks between it and the one for
 * lines and arcs. Points given back as 2D lose their z.
 */
#include "curvekernel/bridge/bridge.h"

#include "curvekernel/algorithms/pair.h"
#include "curvekernel/curves/arc.h"
#include "curvekernel/curves/line.h"
#include "geometry/curves/arc2d.h"
#include "geometry/curves/ellipse2d.h"
#include "geometry/curves/line2d.h"

using Bridge = QvBaseExQvGeo;

namespace {

// Passes the curve on to the wrapper and lets null through, so converters can return a failed
// build directly.
Bridge::Wrapped wrapped(QvCurvePtr curve) {
  return curve ? std::make_unique<KoGeCurve2d>(curve.release(), true) : nullptr;
}

// The points of a curve at parameters, with the parameters at which it has one.
void appendPoints(const QvBaseCurve& curve, const QvBaseDoubleArray& found, Bridge::Points3d& points,
                  KyArray<double>& params) {
  for (const double param : found) {
    bool ok = false;
    const KyGePoint2d point = curve.evalPoint(param, &ok);
    // Skips the parameter together with its point, so what is appended to both lists stays in
    // step.
    if (!ok) continue;
    points.append(point);
    params.append(param);
  }
}

bool inPlane(const Bridge::Points3d& samples, Bridge::Points2d& points) {
  // Replaces what the caller's list held, so a false answer comes with an empty list.
  points.setLogicalLength(0);
  for (const KyGePoint3d& sample : samples) points.append(sample.convertXYPlanar2d());
  return !points.isEmpty();
}

}  // namespace

// Builds a kernel spline from plain arrays. `out` is null after any failure. An empty `weights`
// means a spline without weights; otherwise there must be one for each control point, and surplus
// ones are ignored.
int qvBaseBuildNurbs(int degree, const KyArray<double>& knots, const KyArray<KyGePoint3d>& controlPoints,
                     const KyArray<double>& weights, QvNurbsPtr* out) {
  out->reset();
  const int count = controlPoints.length();
  if (knots.length() <= count || degree < 1 || degree > QvBaseGeoKnots::kMaxDegree) return kQvBadArgument;
  if (count == 0 || (!weights.isEmpty() && weights.length() < count)) return kQvBadArgument;
  int status = kQvOk;
  QvBaseGeoKnots ownKnots(degree, count, &status);
  if (status != kQvOk) return status;
  // Only the first count + 1 knots are read, which is why the test above asks for more knots than
  // control points. For 4 points that is 5 knots, whatever the degree.
  for (int i = 0; i <= count; ++i) ownKnots.setKnotAt(i, knots[i]);
  QvBaseGeoControlPoint points;
  QvBaseDoubleArray ownWeights;
  for (int i = 0; i < count; ++i) {
    // With weights, the kernel curve is given points already multiplied by them: (2, 4, 0) with
    // weight 0.5 goes in as (1, 2, 0).
    points.append(weights.isEmpty() ? controlPoints[i] : controlPoints[i] * weights[i]);
    if (!weights.isEmpty()) ownWeights.append(weights[i]);
  }
  auto curve = std::make_unique<QvBaseNurbsCurve>(std::move(ownKnots), std::move(points),
                                                  std::move(ownWeights), &status);
  if (status == kQvOk) *out = std::move(curve);
  return status;
}

bool intersectLineSegWithCircle(const KyGePoint2d& start, const KyGePoint2d& end, const KyGePoint2d& center,
                                double radius, KyArray<KyGePoint3d>& points) {
  constexpr double kOffTheCurve = 1e-8;
  int status = kQvOk;
  const QvBaseEllip circle(center, radius, &status);
  const QvBaseGeoLine segment(start, end);
  QvBaseDoubleArray onCircle, onSegment;
  if (status != kQvOk ||
      QvQxPair::intersectCurves(&circle, &segment, &onCircle, &onSegment, kOffTheCurve) != kQvOk)
    return false;
  // A segment meets a circle in two points at most, so further parameters can only repeat one of
  // them.
  onSegment.setCount(std::min(onSegment.count(), 2));
  KyArray<double> params;
  appendPoints(segment, onSegment, points, params);
  // Looks at the parameters, which are new here, because `points` may hold earlier results of the
  // caller.
  return !params.isEmpty();
}

// Tries the known classes in turn. Null for a null curve and for other classes, splines among
// them.
QvCurvePtr Bridge::KyGeCurve2dToTolvoGeo(const KyGeCurve2d* curve) {
  if (const auto* segment = dynamic_cast<const KyGeLineSeg2d*>(curve))
    return std::make_unique<QvBaseGeoLine>(segment->startPoint(), segment->endPoint());
  if (const auto* arc = dynamic_cast<const KyGeCircArc2d*>(curve)) {
    double start = 0, end = 0;
    arc->getAbsoluteAngles(start, end);
    // This constructor takes the start and the sweep, so an arc from 1 to 3 radians passes 1 and
    // 2. The one for ellipses below gets both angles as they are.
    return std::make_unique<QvBaseEllipArc>(arc->radius(), arc->center(), start, end - start, nullptr);
  }
  const auto* ellipse = dynamic_cast<const KyGeEllipArc2d*>(curve);
  if (!ellipse) return nullptr;
  // The kernel ellipse takes its half axes as vectors with their lengths: direction (0, 1) and
  // radius 5 give (0, 5).
  const KyGeVector3d major = ellipse->majorAxis() * ellipse->majorRadius();
  const KyGeVector3d minor = ellipse->minorAxis() * ellipse->minorRadius();
  return std::make_unique<QvBaseEllipArc>(ellipse->center(), major, minor, ellipse->startAng(),
                                          ellipse->endAng());
}

Bridge::Wrapped Bridge::KyGeCurve2dToKoGe(const KyGeCurve2d* curve) {
  return wrapped(KyGeCurve2dToTolvoGeo(curve));
}

Bridge::Wrapped Bridge::KyGeCurve2dToKoGe(const KyGePolyline2d* polyline) {
  // Wraps a clone, so that the wrapper and the polyline don't share one curve.
  return polyline ? wrapped(polyline->kernelCurve().clone()) : nullptr;
}

Bridge::Wrapped Bridge::KyGeNurbCurve2dToKoGe(const KyGeCurve2d* curve) {
  const auto* spline = dynamic_cast<const KyGeNurbCurve2d*>(curve);
  if (!spline) return nullptr;
  const KgeNurbCurve3d& source = spline->kernelCurve().curve3d();
  Points3d points;
  KyArray<double> knots, weights;
  points.appendAll(source.definition().points);
  knots.appendAll(source.definition().knots);
  weights.appendAll(source.definition().weights);
  QvNurbsPtr nurbs;
  // The status isn't needed: after a failure `nurbs` is null, and so is the wrapped result.
  qvBaseBuildNurbs(source.degree(), knots, points, weights, &nurbs);
  return wrapped(std::move(nurbs));
}

Bridge::Wrapped Bridge::NromalKyGeCurve2dToKoGe(const KyGeCurve2d* curve) {
  return dynamic_cast<const KyGeNurbCurve2d*>(curve) ? KyGeNurbCurve2dToKoGe(curve)
                                                     : KyGeCurve2dToKoGe(curve);
}

std::unique_ptr<KyGeNurbCurve2d> Bridge::KoGeToKyGeNurbCurve2d(const QvBaseNurbsCurve* curve) {
  if (!curve) return nullptr;
  const bool isPeriodic = curve->period() != 0;
  const int count = curve->controlPointCount();
  KyArray<double> knots, weights;
  Points2d points;
  // A periodic spline is handed over with count + 1 knots, another with count + degree + 1. For
  // degree 3 and 5 control points that is 6 or 9. Without control points no knots are read either.
  for (int i = 0; count > 0 && i <= count + (isPeriodic ? 0 : curve->degree()); ++i)
    knots.append(curve->knots().knotAt(i));
  for (int i = 0; i < count; ++i) {
    points.append(curve->controlPointAt(i).convertXYPlanar2d());
    weights.append(curve->weightAt(i));
  }
  auto spline = std::make_unique<KyGeNurbCurve2d>();
  spline->set(curve->degree(), knots, points, weights, isPeriodic);
  return spline;
}

QvNurbsPtr Bridge::CreateNurbs(int degree, const Points3d& points, const KyArray<double>& knots,
                               const KyArray<double>& weights) {
  QvNurbsPtr curve;
  // Stricter than `qvBaseBuildNurbs`: 4 points need 8 knots here, though that function reads only
  // 5 of them. Fewer give null.
  if (points.length() >= 2 && knots.length() >= points.length() + 4)
    qvBaseBuildNurbs(degree, knots, points, weights, &curve);
  return curve;
}

bool Bridge::Curve2dIntersect(const KoGeCurve2d* a, const KoGeCurve2d* b, Points3d& points,
                              KyArray<double>& paramsA, KyArray<double>& paramsB) {
  // A wrapper can exist without a kernel curve, so both levels are tested before use.
  if (!a || !b || !a->kernelCurve() || !b->kernelCurve()) return false;
  QvBaseDoubleArray onA, onB;
  if (QvQxPair::intersectCurves(a->kernelCurve(), b->kernelCurve(), &onA, &onB, QvBase::kTiny) != kQvOk ||
      onA.isEmpty())
    return false;
  // The points are evaluated on `a` alone; the parameters on `b` are appended as the kernel found
  // them.
  appendPoints(*a->kernelCurve(), onA, points, paramsA);
  paramsB.appendAll(onB);
  return true;
}

bool Bridge::GetTangentPoint(const KyGeCurve2d* curve, const KyGePoint3d& point, KyGePoint3d& tangentPoint,
                             double& param, const KyGePoint3d* hint) {
  const Wrapped own = NromalKyGeCurve2dToKoGe(curve);
  if (!own) return false;
  const QvBaseCurve& kernel = *own->kernelCurve();
  KyGePoint3d found;
  KyGeVector3d derivative;
  double seed = 0, distance = 0, t = 0;
  // A point outside a circle has two tangents, so the search needs a place to start. That is the
  // parameter nearest to the hint, or the middle of the curve when there is no hint or the nearest
  // point can't be found.
  if (!hint || kernel.closestPointTo(*hint, &found, &seed, &distance) != kQvOk)
    seed = (kernel.startParam() + kernel.endParam()) / 2;
  if (kernel.tangentParam(point, seed, &t) != kQvOk ||
      kernel.evalPointAndDeriv(t, &found, &derivative) != kQvOk)
    return false;
  // Written only after both kernel calls succeeded, so a failure leaves the caller's values alone.
  tangentPoint = found;
  param = t;
  return true;
}

bool Bridge::KyGeNurbCurve2dOffset(const KyGeNurbCurve2d* curve, double distance,
                                   const KyGePoint3d& sidePoint, KyGeNurbCurve2d*& offset, double tolerance) {
  // Null unless an offset curve is found. On success the caller receives the object and must
  // delete it.
  offset = nullptr;
  const Wrapped own = KyGeNurbCurve2dToKoGe(curve);
  QvNurbsPtr found;
  if (own) qvBaseAsNurbs(own->kernelCurve())->offsetToSide(distance, sidePoint, tolerance, &found);
  std::unique_ptr<KyGeNurbCurve2d> spline = KoGeToKyGeNurbCurve2d(found.get());
  // A spline without control points counts as no result and is destroyed here.
  if (spline && spline->numControlPoints() > 0) offset = spline.release();
  return offset;
}

bool Bridge::KyGeNurbCurve2dSelfIntersect(const KyGeNurbCurve2d* curve, Points3d& points,
                                          KyArray<double>& params) {
  const Wrapped own = KyGeNurbCurve2dToKoGe(curve);
  if (!own) return false;
  constexpr double kSmallestLoop = 1e-4;
  QvBaseDoubleArray found;
  // The status is left aside, as only the parameters in `found` count. They are appended to the
  // caller's lists, so the answer speaks for this curve alone only if `points` came in empty.
  own->kernelCurve()->selfIntersectParams(&found, kSmallestLoop);
  appendPoints(*own->kernelCurve(), found, points, params);
  return !points.isEmpty();
}

void Bridge::KyGeNurbCurve2dSplitCurves(const KyGeNurbCurve2d* curve, const KyArray<double>& params,
                                        std::vector<KyGeNurbCurve2d*>& pieces) {
  // Splits the drawing curve's own kernel curve, without a detour through the Qv classes. `curve`
  // must not be null, and the caller owns the new pieces.
  for (KgeNurbCurve3d& piece : curve->kernelCurve().curve3d().splitAtParams({params.begin(), params.end()}))
    pieces.push_back(new KyGeNurbCurve2d(KgeNurbCurve(std::move(piece))));
}

bool Bridge::GetCurveSample(double from, double to, const KoGeCurve2d* curve, double tolerance,
                            Points2d& points, KyArray<double>& params) {
  Points3d samples;
  // A null curve leaves `samples` empty, so `inPlane` clears the points and answers false.
  if (curve) curve->getSamplePoints(from, to, tolerance, samples, params);
  return inPlane(samples, points);
}

bool Bridge::GetCurveSample(const KoGeCurve2d* curve, double tolerance, Points2d& points,
                            KyArray<double>& params) {
  Points3d samples;
  if (curve) curve->getSamplePoints(tolerance, samples, params);
  return inPlane(samples, points);
}

// The unnamed flag has no effect. Unlike `GetCurveSample`, this appends to `points` instead of
// replacing them.
bool Bridge::GetNurbSamplePoints(int degree, bool, const Points3d& controlPoints,
                                 const KyArray<double>& knots, const KyArray<double>& weights,
                                 double tolerance, Points2d& points, KyArray<double>& params) {
  const QvNurbsPtr curve = CreateNurbs(degree, controlPoints, knots, weights);
  if (!curve) return false;
  Points3d samples;
  KyArray<double> own;
  // Samples go to local lists first, so a failure adds nothing to the caller's.
  if (curve->getSamplePoints(tolerance, samples, own) == kQvOk) {
    for (const KyGePoint3d& sample : samples) points.append(sample.convertXYPlanar2d());
    params.appendAll(own);
  }
  return !points.isEmpty();
}

bool Bridge::GetNurbSampleExtents(int degree, const Points3d& controlPoints, const KyArray<double>& knots,
                                  const KyArray<double>& weights, KyGePoint2d& min, KyGePoint2d& max) {
  const QvNurbsPtr curve = CreateNurbs(degree, controlPoints, knots, weights);
  QvBaseGeoExtents box;
  if (!curve || curve->extendExtents(1, false, &box, nullptr) != kQvOk) return false;
  min.set(box.xmin, box.ymin);
  max.set(box.xmax, box.ymax);
  // An edge still at the limit of double means that the box has no usable extent there. `min` and
  // `max` are already written by then, so they count only when the answer is true.
  return box.xmin > -DBL_MAX && box.ymin > -DBL_MAX && box.xmax < DBL_MAX && box.ymax < DBL_MAX;
}
