/*
 * Derives the general behaviour of a curve from its parameter range and its evaluation, for curve
 * types that have no closed formula of their own. The nearest-point searches share one pattern:
 * sample parameters act as seeds, an iterative search refines each, and the best result is kept.
 * Status codes are zero on success, so the code tests them with a plain `!` or `if`. The planar
 * questions call the status-returning operations and turn a failure into a default value and a
 * false flag. The helpers at the end estimate the rounding error of a curve, which sets how
 * strictly tangents are solved and how far a parameter may miss an end.
 */
#include "curvekernel/curves/base_curve.h"

#include "curvekernel/algorithms/iterations.h"
#include "curvekernel/curves/arc.h"
#include "curvekernel/curves/line.h"
#include "curvekernel/curves/nurbs.h"
#include "curvekernel/curves/visitor.h"
#include "curvekernel/curves/wrapped_curves.h"

// Lengths are in measuring.cpp, samples in sampling.cpp, crossings in pair.cpp.

namespace {

// For the questions of the public curves.
template <class Value>
Value answer(int status, const Value& value, bool* ok) {
  // `value` has to stay a reference. Callers pass the variable that the call in the first argument
  // fills, and the order in which arguments are evaluated is not fixed, so a copy could be taken
  // before it is filled.
  if (ok) *ok = status == kQvOk;
  return status == kQvOk ? value : Value();
}

}  // namespace

// An end that can't be evaluated makes the curve count as open.
bool QvBaseCurve::isClosed() const {
  KyGePoint3d start, end;
  return !startPoint(&start) && !endPoint(&end) && qvBasePointsEqual(start, end);
}

bool QvBaseCurve::isBounded() const {
  return startParam() > -QvBase::kInfinite && endParam() < QvBase::kInfinite;
}

bool QvBaseCurve::normalizeParam(double& t) const {
  const double start = startParam(), end = endParam(), turn = period();
  double moved = t;
  if (turn != 0) {
    // Written as a negation so that NaN is refused too. The limit keeps the turn count small
    // enough for the subtraction below to stay accurate.
    if (!(std::abs(t - start) < 1000 * turn)) return false;
    // Counts the whole turns needed to get past a bound. For a range of 0 to 1 and a turn of 4, t
    // = 7 exceeds the end by 6, so two turns lead to -1. The next step adds one turn and gives 3,
    // which is still outside, so the answer is false.
    const auto turnsIn = [turn](double excess) { return excess < 0 ? 0 : std::floor(excess / turn) + 1; };
    moved -= turn * turnsIn(moved - (end + QvBase::kTiny));
    moved += turn * turnsIn(start - QvBase::kTiny - moved);
  }
  // Snapping comes before the range check, so a parameter that misses an end by a rounding error
  // is accepted. The start is tried first and wins when both ends are that close.
  if (QvT::IsEqual(moved, start, QvBase::kTiny)) {
    moved = start;
  } else if (QvT::IsEqual(moved, end, QvBase::kTiny)) {
    moved = end;
  }
  if (!(start <= moved && moved <= end)) return false;
  t = moved;
  return true;
}

// Gives five evenly spaced parameters, both bounds included: 0 to 8 yields 0, 2, 4, 6 and 8.
int QvBaseCurve::appendSampleParams(QvBaseDoubleArray* out, const double* from, const double* to) const {
  const double start = from ? *from : startParam(), end = to ? *to : endParam();
  for (int i = 0; i <= 4; ++i) out->append(start + i * (end - start) / 4);
  return kQvOk;
}

// A periodic curve reports no breaks, not even its ends, so a search that relies on them must get
// its candidates from the samples.
int QvBaseCurve::getBreakParams(int, QvBaseDoubleArray* out) const {
  *out = period() != 0 ? QvBaseDoubleArray() : QvBaseDoubleArray{startParam(), endParam()};
  return kQvOk;
}

int QvBaseCurve::nextBreakParam(double, double* next) const {
  *next = endParam();
  return kQvNothing;
}

int QvBaseCurve::evalPointAndWeight(double t, KyGePoint3d* p, double* weight) const {
  *weight = 1;
  return evalPoint(t, p);
}

// The curvature is preset to infinite, so it holds that value after a failed evaluation as well as
// where the curve stands still. Since the tangent already has unit length, dividing by the squared
// speed is enough: a circle of radius 2 run through by angle has speed 2 and a second derivative
// of length 2, which gives 2 / 4 = 0.5.
int QvBaseCurve::evalTangentAndCurvature(double t, KyGePoint3d* p, KyGeVector3d* unitTangent,
                                         double* curvature, double* speed, const KyGeVector3d* normal) const {
  *curvature = QvBase::kInfinite;
  KyGeVector3d derivs[3];
  if (const int status = evalDerivs(t, 2, derivs)) return status;
  *p = derivs[0].asPoint();
  const double velocity = qvBaseVecLength(derivs[1]);
  if (velocity > QvBase::kTiny) {
    *unitTangent = derivs[1] / velocity;
    *curvature = qvBaseVecTriple(*unitTangent, derivs[2], normal) / (velocity * velocity);
  } else {
    // With no speed, the curve sets off in the direction of its second derivative. If that
    // vanishes too, the tangent is zero and `speed` stays unwritten, though the point is valid.
    const bool setsOff = !qvBaseVecNormalize(derivs[2]);
    *unitTangent = setsOff ? derivs[2] : KyGeVector3d();
    if (!setsOff) return kQvNoDirection;
  }
  if (speed) *speed = velocity;
  return kQvOk;
}

int QvBaseCurve::curvatureAt(double t, double* curvature, const KyGeVector3d* normal) const {
  KyGePoint3d p;
  KyGeVector3d tangent;
  return evalTangentAndCurvature(t, &p, &tangent, curvature, nullptr, normal);
}

// The status is dropped on purpose of the reset: a curve that can't add its box leaves the extents
// as `reset` made them.
QvBaseGeoExtents* QvBaseCurve::getExtents(QvBaseGeoExtents* out) const {
  out->reset();
  extendExtents(1, false, out, nullptr);
  return out;
}

int QvBaseCurve::closestParam(const KyGePoint3d& q, KyGePoint3d* p, double* t, double* dist, double tol,
                              double excludedParam) const {
  // Distances are compared squared, and the root is taken once at the end. Break points are
  // offered first because the curve may have a corner there, where an iterative search for a
  // perpendicular need not settle.
  double best = DBL_MAX;
  // Answers whether the search is over.
  const auto offer = [&](const KyGePoint3d& point, double param, double distSq) {
    if (distSq < best && std::abs(param - excludedParam) > QvBase::kSmall) {
      *p = point;
      *t = param;
      best = distSq;
    }
    return best < tol * tol;
  };

  QvBaseDoubleArray breaks, seeds;
  int status = getBreakParams(1, &breaks);
  for (int i = 0; i < breaks.count() && !status; ++i) {
    KyGePoint3d point;
    status = evalPoint(breaks[i], &point);
    if (!status && offer(point, breaks[i], (point - q).lengthSqrd())) break;
  }
  // A real failure from the break points is kept, while success or `kQvNothing` gives way to the
  // status of the sampling. A seed whose search fails is merely skipped.
  const int seedStatus = appendSampleParams(&seeds);
  if (!status || status == kQvNothing) status = seedStatus;
  QvBaseCurveComputePushBack search(this, q, tol * tol);
  for (const double seed : seeds) {
    if (!search.run(seed) && offer(search.point, search.t, search.distSq)) break;
  }
  *dist = std::sqrt(best);
  return status == kQvNothing ? kQvOk : status;
}

int QvBaseCurve::closestParamFrom(const KyGePoint3d& q, double seed, KyGePoint3d* p, double* t,
                                  double* distSquared, double tol) const {
  QvBaseCurveComputePushBack search(this, q, tol * tol);
  if (const int status = search.run(seed)) return status;
  *p = search.point;
  *t = search.t;
  *distSquared = search.distSq;
  return kQvOk;
}

// An infinite distance after a failed search lets either end win, which also turns the status into
// success. An end replaces a found point only if it is strictly nearer.
int QvBaseCurve::closestPointTo(const KyGePoint3d& q, KyGePoint3d* p, double* t, double* dist,
                                bool skipStart) const {
  int status = closestParam(q, p, t, dist);
  if (status) *dist = QvBase::kInfinite;
  const auto offer = [&](const KyGePoint3d& end, double param) {
    if (!(qvBasePointDistance(end, q) < *dist)) return;
    *p = end;
    *t = param;
    *dist = qvBasePointDistance(end, q);
    status = kQvOk;
  };
  KyGePoint3d end;
  if (!skipStart && !startPoint(&end)) offer(end, startParam());
  if (!endPoint(&end)) offer(end, endParam());
  return status;
}

bool QvBaseCurve::isOn(const KyGePoint3d& q, double tol) const {
  KyGePoint3d p;
  double t, dist;
  return !closestParam(q, &p, &t, &dist, tol) && dist <= tol;
}

double QvBaseCurve::nearestSeenAlong(const KyGePoint3d& q, const QvBaseGeoVector& normal, double tol,
                                     double* t) const {
  // The curve and `q` are brought into a frame built on `normal`, and the curve is flattened
  // there, so that a search in X and Y alone measures the distance as seen along the normal. A
  // curve that can't be transformed in place is usable only if the normal is already the Z axis.
  QvBaseGeoAffine toView, flatten;
  toView.setToInverse(QvBaseGeoAffine(normal));
  flatten.set(1, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0);
  const QvCurvePtr seen = clone();
  if (canTransformInPlace()) {
    seen->transformBy(toView);
    seen->transformBy(flatten);
  } else if (!qvBasePointsEqual(normal.normalized().asPoint(), {0, 0, 1})) {
    return QvBase::kInfinite;
  }

  QvBaseDoubleArray seeds;
  seen->appendSampleParams(&seeds);
  QvBaseCurveComputeXYPushBack search(seen.get(), qvBaseTransformed(&toView, q), tol * tol);
  double best = QvBase::kInfinite;
  for (const double seed : seeds) {
    if (search.run(seed) || !(std::sqrt(search.distSq) <= best)) continue;
    // Shifts the result by the difference of the starts. If the original starts at 0 and the
    // transformed copy at 0.5, a hit at 0.7 is parameter 0.2 of the original.
    best = std::sqrt(search.distSq);
    // An arc that is transformed may get other angles.
    *t = search.t + (startParam() - seen->startParam());
  }
  return best;
}

bool QvBaseCurve::projectedParamOf(const KyGePoint3d& q, const QvBaseGeoVector& normal, double tol,
                                   double* t) const {
  // The search writes to a local variable, so `t` keeps its value when the curve passes too far
  // away.
  double nearest = 0;
  if (nearestSeenAlong(q, normal, tol, &nearest) > tol) return false;
  *t = nearest;
  return true;
}

int QvBaseCurve::tangentParam(const KyGePoint3d& q, double seed, double* t) const {
  QvJdDQx condition(this, q);
  // The condition is a distance times the speed, and can't get smaller than their rounding.
  KyGePoint3d p;
  KyGeVector3d deriv;
  if (!evalPointAndDeriv(seed, &p, &deriv)) {
    // The larger rounding of curve and point is scaled by the speed at the seed: 1e-9 at speed 50
    // asks for no better than 5e-8. If the seed can't be evaluated, the default tolerance stays.
    const double rounding = std::max(qvBaseRoundingOf(*this), 8 * roundingAt({q.convertXYPlanar2d()}));
    condition.tolerance = std::max(condition.tolerance, rounding * deriv.length());
  }
  return condition.findRoot(seed, t);
}

int QvBaseCurve::toNurbs(double tol, QvCurvePtr* out) const {
  int status;
  QvCurvePtr nurbs = std::make_unique<QvBaseNurbsCurve>(*this, tol, &status);
  *out = status ? nullptr : std::move(nurbs);
  return status;
}

// Treats the whole curve as a single piece. Ownership moves to `out`, so this object lives on
// there while `self` becomes null.
int QvBaseCurve::nextSimpleCurve(int* index, QvCurvePtr& self, QvCurvePtr* out) {
  ++*index;
  *out = std::move(self);
  return kQvNothing;
}

int QvBaseCurve::transformedCopy(const QvBaseGeoTransform* transform, QvCurvePtr* out) const {
  int status = transform ? kQvOk : kQvBadArgument;
  QvCurvePtr copy;
  // Both conditions are needed to change a clone directly. Any other transform is applied through
  // a wrapper, which is given the addresses of this curve and of the transform.
  if (transform && canTransformInPlace() && transform->isAffine()) {
    copy = clone();
    status = copy->transformBy(*transform);
  } else if (transform) {
    copy = std::make_unique<QvBaseTransformeCurve>(this, transform, &status);
  }
  *out = status ? nullptr : std::move(copy);
  return status;
}

int QvBaseCurve::offsetCurve(double distance, QvCurvePtr* out, const KyGeVector3d* normal) const {
  *out = std::make_unique<QvBaseGeoOffsetCurve>(this, distance, normal);
  return kQvOk;
}

int QvBaseCurve::acceptGeneral(QvBaseCurveVisitor& visitor) const { return visitor.visitCurve(*this); }

KyGePoint2d QvBaseCurve::evalPoint(double t, bool* ok) const {
  KyGePoint3d p;
  return answer(evalPoint(t, &p), p, ok).convertXYPlanar2d();
}

KyGeVector2d QvBaseCurve::getFirstDeriv(double t, bool* ok) const {
  KyGePoint3d p;
  KyGeVector3d deriv;
  return answer(evalPointAndDeriv(t, &p, &deriv), deriv, ok).convert2d(KyGePlane::kXYPlane);
}

double QvBaseCurve::paramOf(const KyGePoint2d& point, bool* ok) const {
  KyGePoint3d p;
  double t = 0, dist;
  return answer(closestParam(point, &p, &t, &dist), t, ok);
}

double QvBaseCurve::paramOfDis(double distance, bool* ok) const {
  double t = 0;
  return answer(paramAtDist(distance, &t), t, ok);
}

double QvBaseCurve::distanceOfParam(double t, bool* ok) const {
  double distance = 0;
  return answer(distAtParam(t, &distance), distance, ok);
}

// Two steps that can each fail: the nearest parameter first, then the length up to it. Without a
// parameter the second is not tried.
double QvBaseCurve::distanceTo(const KyGePoint2d& point, bool* ok) const {
  bool isFound;
  const double t = paramOf(point, &isFound);
  return isFound ? distanceOfParam(t, ok) : answer(kQvNothing, 0.0, ok);
}

int QvBaseCurve::getSamplePoints(double tol, KyArray<KyGePoint3d>& points, KyArray<double>& params) const {
  CQvCache cache(&points, &params);
  return sample(tol, nullptr, &cache);
}

int QvBaseCurve::getSamplePoints(double from, double to, double tol, KyArray<KyGePoint3d>& points,
                                 KyArray<double>& params) const {
  CQvCache cache(&points, &params);
  return sampleRange(from, to, tol, nullptr, &cache);
}

int qvBaseCurveRandomInnerPoint(const QvBaseCurve* curve, double* t, KyGePoint3d* p, KyGeVector3d* deriv) {
  // `t` briefly holds the width and keeps it if the range is too short. For a range of 0 to 10 the
  // width is 8, and a draw of 0.5 gives 0.6 * 8 = 4.8.
  const double width = *t = (curve->endParam() - curve->startParam()) * 0.8;
  if (!(std::abs(width) > QvBase::kTiny)) return kQvFailed;
  *t = curve->startParam() + (qvBaseRandomFraction() + 0.1) * width;
  return curve->evalPointAndDeriv(*t, p, deriv);
}

// Estimates the length as the span times the speed at its middle: 0.001 at speed 5 is 0.005, which
// collapses under a tolerance of 0.01. This suits short spans, where the speed hardly changes.
// `t1` is untouched when the answer is false.
bool qvBaseCurveCollapseShortSpan(const QvBaseCurve* curve, double t0, double tol, double* t1) {
  KyGePoint3d p;
  KyGeVector3d deriv;
  if (curve->evalPointAndDeriv((t0 + *t1) / 2, &p, &deriv)) return false;
  if (!(std::abs(*t1 - t0) * deriv.length() <= tol)) return false;
  *t1 = t0;
  return true;
}

double qvBaseRoundingOf(const QvBaseCurve& curve) {
  double rounding = 0;
  const auto add = [&](const KyGePoint3d& p) {
    // Z is passed as the X of a second point so that height counts towards the rounding as well.
    rounding = std::max(rounding, 8 * roundingAt({p.convertXYPlanar2d(), {p.z, 0}}));
  };
  // Points of an arc are computed from its center and axes, so these set the error even when the
  // arc itself lies near the origin.
  if (const QvBaseEllipArc* arc = qvBaseAsArc(&curve)) {
    add(arc->center());
    add({arc->maxRadius(), 0, 0});
  } else if (const QvBaseNurbsCurve* nurbs = qvBaseAsNurbs(&curve)) {
    add({nurbs->farthest(), 0, 0});
  } else {
    if (const QvBaseGeoLine* line = qvBaseAsLine(&curve)) add(line->basePoint());
    KyGePoint3d end;
    if (!curve.startPoint(&end)) add(end);
    if (!curve.endPoint(&end)) add(end);
  }
  // A curve that isn't made of numbers must not come near everything.
  return std::isfinite(rounding) ? rounding : 0;
}

bool qvBaseReaches(const QvBaseCurve& curve, double& t, double slack) {
  if (curve.normalizeParam(t)) return true;
  for (const double end : {curve.startParam(), curve.endParam()}) {
    // The collapse test overwrites its argument, so each end works on a copy and `t` changes only
    // on success. On an arc of radius 100 that ends at 1, a parameter of 1.0000001 misses by a
    // length of 1e-5, and becomes 1 if the slack is at least that.
    double near = t;
    if (qvBaseAsArc(&curve)) qvBaseWrapAngleNear(end, &near);
    if (!qvBaseCurveCollapseShortSpan(&curve, end, slack, &near)) continue;
    t = end;
    return true;
  }
  return false;
}
