// What is searched, sampled and measured along a NURBS, span by span.

#include <utility>

#include "curvekernel/algorithms/pair.h"
#include "curvekernel/curves/line.h"
#include "curvekernel/curves/nurbs.h"
#include "curvekernel/curves/wrapped_curves.h"
#include "geometry/nurbs/nearest_point.h"

namespace {

// Takes samples into a box, and looks for the true extreme wherever they turn back.
class QvYtxKzHc : public QvBaseGeoCacheObject {
 public:
  QvYtxKzHc(const QvBaseCurve& curve, QvBaseGeoExtents& extents, const QvBaseGeoTransform* transform)
      : curve_(curve), extents_(extents), transform_(transform) {}

  // Each step is compared with the one before, axis by axis. With x at 0, 3, 2 the steps are 3 and
  // -1, so the search starts from the parameter of the 3. A previous step of zero counts as a turn
  // too.
  int addPoint(const KyGePoint3d& p, double param) override {
    extents_.add(p);
    const KyGeVector3d step = p - previous_;
    for (int axis = 0; axis < 3 && count_ > 0; ++axis) {
      if (step[axis] != 0 && step[axis] * previousStep_[axis] <= 0) addExtreme(axis, previousParam_);
      // A turn within the last step shows in no sample.
      if (step[axis] != 0 && param == curve_.endParam()) addExtreme(axis, param);
    }
    // The first sample has none before it, so its step means nothing and isn't kept.
    if (count_++ > 0) previousStep_ = step;
    previous_ = p;
    previousParam_ = param;
    return kQvOk;
  }

 private:
  void addExtreme(int axis, double seed) {
    // How the coordinate grows with each of those before the transform.
    const auto share = [&](const KyGeVector3d& unit) { return qvBaseTransformed(transform_, unit)[axis]; };
    // Its dot product with a derivative of the untransformed curve tells how fast the transformed
    // coordinate changes, so the search needs no transformed curve.
    const KyGeVector3d gradient(share(KyGeVector3d::kXAxis), share(KyGeVector3d::kYAxis),
                                share(KyGeVector3d::kZAxis));
    double t;
    KyGePoint3d p;
    QvYtxKzYs(&curve_, gradient).findRoot(seed, &t);
    // This point comes straight from the curve and still needs the transform, while the samples
    // arrive with it applied by `sampleRange`.
    if (curve_.normalizeParam(t) && !curve_.evalPoint(t, &p)) extents_.addPoint(p, transform_);
  }

  const QvBaseCurve& curve_;
  QvBaseGeoExtents& extents_;
  const QvBaseGeoTransform* transform_;
  int count_ = 0;
  KyGePoint3d previous_;
  KyGeVector3d previousStep_;
  double previousParam_ = 0;
};

}  // namespace

// Uses `t0` as a cursor that moves to the end of each part. With knots at 0, 1, 2 and a range from
// 0.5 to 1.5 the visits are 0.5 to 1 and 1 to 1.5. An empty or reversed range gets no visit and
// `kQvOk`.
int QvBaseNurbsCurve::forEachSpan(double t0, double t1,
                                  const std::function<int(int, double, double)>& visit) const {
  int first, last;
  if (const int status = knots_.findSpan(t0, &first)) return status;
  if (const int status = knots_.findSpan(t1, &last)) return status;
  for (int span = first; span <= last; ++span) {
    // The last part ends at exactly `t1`, which lets `nextBreakParam` compare with `end_` without
    // a tolerance.
    const double end = span == last ? t1 : std::min(knots_.knotAt(span + 1), t1);
    // Repeated knots make spans without length, which visitors never see.
    if (end <= t0) continue;
    if (const int status = visit(span, t0, end)) return status;
    t0 = end;
  }
  return kQvOk;
}

// A part gives its start and inner steps but not its end, which is the start of the next. Two
// steps in each of 0 to 1 and 1 to 2 give 0, 0.5, 1, 1.5, and the last call adds 2.
int QvBaseNurbsCurve::forEachStep(double t0, double t1, const std::function<int(int)>& steps,
                                  const std::function<int(double)>& visit) const {
  const int status = forEachSpan(t0, t1, [&](int span, double from, double to) {
    const int count = steps(span);
    int status = kQvOk;
    for (int i = 0; i < count && !status; ++i) status = visit(from + i * ((to - from) / count));
    return status;
  });
  return status ? status : visit(t1);
}

// The first call after a change fills the cache even on a const curve. The largest coordinate is
// taken from the points of the current range only, and stays 0 if there are none.
const KgeNurbsArrays& QvBaseNurbsCurve::arrays() const {
  if (!arrays_) {
    arrays_ = std::make_shared<Searchable>(Searchable{unrolled(start_, end_), {}, 0});
    for (const KyGePoint3d& p : arrays_->points)
      arrays_->farthest = std::max({arrays_->farthest, std::abs(p.x), std::abs(p.y), std::abs(p.z)});
  }
  return *arrays_;
}

double QvBaseNurbsCurve::farthest() const {
  arrays();
  return arrays_->farthest;
}

// The pieces live in the same cache object as the arrays, so that must exist first, and both are
// dropped together.
const QvCurvePieces& QvBaseNurbsCurve::pieces() const {
  arrays();
  if (!arrays_->pieces) arrays_->pieces.emplace(*this);
  return *arrays_->pieces;
}

int QvBaseNurbsCurve::appendSampleParams(QvBaseDoubleArray* out, const double* from, const double* to) const {
  const double t0 = from ? *from : start_, t1 = to ? *to : end_;
  // Adds `degree()` parameters inside each part and neither of its ends: a cubic gives 0.25, 0.5
  // and 0.75 for 0 to 1.
  const auto addInner = [&](int, double low, double high) {
    for (int i = 1; i <= degree(); ++i) out->append(low + i * (high - low) / (degree() + 1));
    return kQvOk;
  };
  // Past one period the same points would come again.
  if (period() != 0) return forEachSpan(t0, std::min(t1, t0 + period()), addInner);
  double first, last;
  knots_.periodRange(&first, &last);
  // Beyond the knots one parameter half a range away stands for the whole stretch. With knots from
  // 0 to 2 that adds -1 and 0 in front, and 2 and 3 behind.
  if (t0 < first) {
    out->append(first - (last - first) / 2);
    out->append(first);
  }
  const int status = forEachSpan(std::max(t0, first), std::min(t1, last), addInner);
  if (last < t1) {
    out->append(last);
    out->append(last + (last - first) / 2);
  }
  return status;
}

int QvBaseNurbsCurve::getBreakParams(int level, QvBaseDoubleArray* out) const {
  if (const int status = knots_.breakParams(start_, end_, level, out)) return status;
  out->insertSorted(start_, 0);
  return out->insertSorted(end_, 0);
}

int QvBaseNurbsCurve::nextBreakParam(double t, double* next) const {
  *next = end_;
  // The status is ignored, as `kQvNothing` only serves to stop at the first corner. Whether there
  // was one shows in `*next`, which otherwise is still `end_`.
  forEachSpan(t, end_, [&](int span, double, double knot) {
    // A knot that is there as often as the degree puts the curve on the span's last control point.
    if (knot == end_ || knots_.knotAt(span + degree()) != knots_.knotAt(span + 1)) return kQvOk;
    // The middle point lies on the curve and its neighbours give the directions on both sides, so
    // three points in line are not reported as a break.
    if (qvBasePointNearLine(controlPointAt(span - 1), controlPointAt(span), controlPointAt(span + 1),
                            QvBase::kSmall))
      return kQvOk;
    *next = knot;
    return kQvNothing;
  });
  return *next < end_ ? kQvOk : kQvNothing;
}

int QvBaseNurbsCurve::integrate(const QvBaseInterval& function, double t0, double t1, double* result) const {
  *result = 0;
  // The parts are summed upwards, and each is negated when the limits came in reverse: from 2 to 0
  // gives minus the integral from 0 to 2.
  const auto [low, high] = std::minmax(t0, t1);
  double first, last;
  knots_.periodRange(&first, &last);
  const double slack = std::max(QvBase::kTiny, roundingAt({{first, last}}));
  // A periodic curve may be integrated from anywhere, but over no more than one period. Others
  // must stay within their knots, give or take rounding.
  if (period() != 0 ? high > low + period() + slack : low < first - slack || high > last + slack)
    return kQvBadArgument;
  return forEachSpan(low, high, [&](int, double from, double to) {
    double part;
    // Named with its class, since a plain call would come back to this override. Within one span
    // the curve has no knot to upset the integration.
    const int status = QvBaseCurve::integrate(function, from, to, &part);
    if (!status) *result += t0 <= t1 ? part : -part;
    return status;
  });
}

int QvBaseNurbsCurve::reparamByLength(double t0, double t1, QvCurvePtr* out) const {
  out->reset();
  QvBaseDoubleArray params{t0};
  const int status = forEachSpan(t0, t1, [&](int, double from, double to) {
    // In so short a part the parameters would be closer together than `kTiny`.
    if (to - from < degree() * QvBase::kTiny) return kQvOk;
    // The end of the part is included, so knots are among the parameters: degree 2 on 0 to 1 adds
    // 0.5 and 1.
    for (int i = 1; i <= degree(); ++i) params.append(std::lerp(from, to, double(i) / degree()));
    return kQvOk;
  });
  return status ? status : reparamThrough(params, out);
}

// How many chords the bend at three control points needs.
int QvBaseNurbsCurve::spanStepEstimate(int first, double tol) const {
  const double w0 = weightAt(first), w1 = weightAt(first + 1), w2 = weightAt(first + 2);
  // Seen from the middle point: weighted points far from the origin would seem to bend wildly.
  const KyGePoint3d middle = controlPointAt(first + 1);
  // Points (0,0), (1,1), (2,0) with weights 1 give (0,-1), an error of 1. With `tol` 0.01 and
  // degree 2 that makes 10 + 2 = 12 chords.
  const KyGeVector3d bend =
      ((controlPointAt(first) - middle) * w0 + (controlPointAt(first + 2) - middle) * w2) / 2;
  const double error = std::hypot(bend.length(), w1 - (w0 + w2) / 2);
  const double allowed = tol * std::max(w2, std::min(w0, w1));
  // Written so that a NaN also ends here with a single chord.
  if (!(error > QvBase::kTiny && allowed >= QvBase::kTiny)) return 1;
  // Limited before the cast, as a huge quotient wouldn't fit an int.
  return static_cast<int>(std::min(32767.0, std::sqrt(error / allowed))) + degree();
}

int QvBaseNurbsCurve::sampleRange(double t0, double t1, double tol, const QvBaseGeoTransform* transform,
                                  QvBaseGeoCacheObject* out) const {
  // A span is shaped by the control points from `span - degree()` to `span`, and the sharpest bend
  // among each three in a row decides. Degree 1 has no such three and gets one chord.
  const auto stepsIn = [&](int span) {
    int steps = 1;
    for (int first = span - degree(); first + 2 <= span; ++first)
      steps = std::max(steps, spanStepEstimate(first, tol));
    // All spans together must give fewer than 8,192 samples.
    return std::min(steps, 32767 / (4 * points_.count()));
  };
  return forEachStep(t0, t1, stepsIn, [&](double t) {
    KyGeVector3d p;
    const int status = evalDerivs(t, 0, &p);
    return status ? status : out->addPoint(qvBaseTransformed(transform, p.asPoint()), t);
  });
}

// Mode 0 takes the box of the control points, which is quick but may be too large. Other modes
// sample to a hundredth of its size, and fall back to it if that fails.
int QvBaseNurbsCurve::extendExtents(int mode, bool, QvBaseGeoExtents* extents,
                                    const QvBaseGeoTransform* transform) const {
  QvBaseGeoExtents hull;
  for (int i = 0; i < points_.count(); ++i) hull.addPoint(controlPointAt(i), transform);
  const double size = std::max(hull.xmax - hull.xmin, hull.ymax - hull.ymin);
  QvYtxKzHc search(*this, *extents, transform);
  if (mode == 0 || sample(size / 100, transform, &search)) extents->add(hull);
  return kQvOk;
}

int QvBaseNurbsCurve::closestParam(const KyGePoint3d& q, KyGePoint3d* p, double* t, double* dist, double tol,
                                   double excludedParam) const {
  *dist = QvBase::kInfinite;
  if (arrays().points.empty()) return kQvFailed;
  // The kernel's search takes no parameter to exclude, so the general one does that.
  if (std::abs(excludedParam) < QvBase::kInfinite)
    return QvBaseCurve::closestParam(q, p, t, dist, tol, excludedParam);
  // The caller's tolerance can only make the search finer than `kTiny`.
  const KgeNearestPoint nearest =
      kgeClosestPointSearch(arrays(), start_, end_, q, std::min(tol, QvBase::kTiny));
  if (!(nearest.distance < QvBase::kInfinite)) return kQvFailed;
  *t = nearest.param;
  *dist = nearest.distance;
  return evalPoint(*t, p);
}

// Newton's method, in x and y only, on the dot product of the tangent and the vector to `q`, which
// is zero at a foot. The hint chooses the start, and so which of several feet is found.
int QvBaseNurbsCurve::perpendicularFoot(const KyGePoint3d& q, const KyGePoint3d* hint, KyGePoint3d* foot,
                                        double* t) const {
  KyGePoint3d p;
  double at, distance;
  if (closestPointTo(hint ? *hint : q, &p, &at, &distance)) return kQvFailed;
  // Parameters that are lengths need longer steps than those from 0 to 1.
  const double longestStep = 0.1 * std::max(1.0, (end_ - start_) / points_.count());
  for (int i = 0; i < 50; ++i) {
    KyGeVector3d derivs[3];
    if (evalDerivs(at, 2, derivs)) return kQvFailed;
    for (KyGeVector3d& deriv : derivs) deriv.z = 0;
    const KyGeVector3d toPoint = q.asVector() - derivs[0];
    const double slope = derivs[2].dotProduct(toPoint) - derivs[1].lengthSqrd();
    // Without a slope the step would be unbounded.
    if (!(std::abs(slope) > QvBase::kSmall)) return kQvFailed;
    const double step = std::clamp(-derivs[1].dotProduct(toPoint) / slope, -longestStep, longestStep);
    const bool isLast = std::abs(step) <= QvBase::kSmall;
    // Steps are shortened to nine tenths until they are tiny. An open curve may leave its range on
    // the way, and only the final parameter is checked.
    at += isLast ? step : 0.9 * step;
    if (period() != 0) normalizeParam(at);
    if (!isLast) continue;
    if (!normalizeParam(at)) return kQvNothing;
    *t = at;
    return evalPoint(at, foot);
  }
  return kQvFailed;
}

int QvBaseNurbsCurve::rayCrossings(const QvBaseGeoLine& ray, int* count) const {
  QvBaseDoubleArray onRay, onCurve;
  if (!(ray.direction().lengthSqrd() > 0)) return kQvNoDirection;
  if (const int status = QvQxPair::intersectCurves(&ray, this, &onRay, &onCurve, QvBase::kTiny))
    return status;
  // Added to `*count` only at the end, so a failure leaves the caller's count alone.
  int crossings = 0;
  for (int i = 0; i < onRay.count(); ++i) {
    if (onRay[i] <= QvBase::kTiny) continue;
    KyGePoint3d p;
    KyGeVector3d deriv;
    if (const int status = evalPointAndDeriv(onCurve[i], &p, &deriv)) return status;
    const bool isAtEnd = onCurve[i] == start_ || onCurve[i] == end_;
    const double across = std::abs(qvBaseVecTriple(deriv, ray.direction()));
    // A hit at an end or along a tangent can't be counted for certain, and `pointContainment` then
    // tries another ray. Scaling by both lengths makes this a test of the angle alone.
    if (isAtEnd || across <= QvBase::kSmall * deriv.length() * ray.direction().length()) return kQvNothing;
    ++crossings;
  }
  *count += crossings;
  return kQvOk;
}

int QvBaseNurbsCurve::offsetDistanceCheck(double distance, double, const KyGeVector3d* normal) const {
  if (std::abs(distance) <= QvBase::kTiny) return kQvOk;
  const auto check = [&](double t) {
    double curvature;
    const int status = curvatureAt(t, &curvature, normal);
    // Above 1 the distance exceeds the radius on the inner side of the bend: curvature 0.5 and
    // distance 3 give 1.5, while -3 gives -1.5 and passes.
    return status ? status : curvature * distance > 1 ? kQvOffsetTooLarge : kQvOk;
  };
  return forEachStep(
      start_, end_, [this](int) { return 10 * degree(); }, check);
}

int QvBaseNurbsCurve::offsetToSide(double distance, const KyGePoint3d& side, double tol, QvNurbsPtr* out,
                                   const KyGeVector3d* normal) const {
  out->reset();
  if (!(tol > 0) || !std::isfinite(distance)) return kQvBadArgument;
  KyGePoint3d nearest;
  KyGeVector3d deriv;
  double t, away;
  if (const int status = closestPointTo(side, &nearest, &t, &away)) return status;
  if (const int status = evalPointAndDeriv(t, &nearest, &deriv)) return status;
  if (deriv.length() < QvBase::kTiny) return kQvNoDirection;
  const double leftness = qvBaseVecTriple(deriv, side - nearest, normal);
  // A point on the curve, or straight ahead of its end, is on neither side.
  if (!(std::abs(leftness) > QvBase::kTiny)) return kQvBadArgument;
  distance = std::copysign(distance, leftness);
  // Must follow the choice of sign, which decides whether a bend is on the inner side.
  if (const int status = offsetDistanceCheck(distance, tol, normal)) return status;

  int status;
  auto offset =
      std::make_unique<QvBaseNurbsCurve>(QvBaseGeoOffsetCurve(this, distance, normal), tol, &status);
  if (!status) *out = std::move(offset);
  return status;
}
