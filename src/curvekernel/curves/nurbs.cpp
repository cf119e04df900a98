/*
 * Evaluates, cuts and edits a spline held as knots, control points and optional weights. The
 * control points are stored already multiplied by their weights, so evaluation sums them as they
 * are and divides by the summed weight at the end. To cut a piece, the spans it needs are copied
 * out as plain arrays, clamped at both parameters and built into a new curve through `takeArrays`,
 * which multiplies the weights in again. The range from `start_` to `end_` can narrow the curve
 * without touching its knots. A change of points or range must also reset `arrays_`, as
 * `setControlPoint` and `setRange` do.
 */
#include "curvekernel/curves/nurbs.h"

#include "curvekernel/curves/visitor.h"
#include "geometry/nurbs/bezier.h"
#include "geometry/nurbs/nurbs_refinement.h"

// The curve's numbers, their evaluation and their changes. What is searched along it is in nurbs_queries.cpp,
// what is fitted in fitting.cpp.

namespace {

// A span has one more nonzero basis function than the degree, so this sizes the basis tables for
// the highest degree.
constexpr int kOrder = QvBaseGeoKnots::kMaxDegree + 1;

// The weighted point and its derivatives up to an order of at most 2.
int weightedDerivs(const QvBaseGeoKnots& knots, const QvBaseGeoControlPoint& points,
                   const QvBaseDoubleArray& weights, double t, int order, KgeWeightedPoint* out) {
  int span;
  if (const int status = knots.findSpan(t, &span)) return status;
  double basis[3][kOrder];
  knots.basisFunctions(span, t, basis[0], order >= 1 ? basis[1] : nullptr, order >= 2 ? basis[2] : nullptr);
  const auto controlPoint = [&](int i) {
    // The span's control points run from `span - degree` to `span`: 2 to 5 for span 5 and degree
    // 3. Wrapping lets a periodic curve use its first points again past the end.
    const int index = points.wrappedIndex(span - knots.degree() + i);
    const KyGePoint3d& p = points[index];
    return KgeWeightedPoint(p.x, p.y, p.z, weights.isEmpty() ? 1 : weights[index]);
  };
  // Counted from the first control point, so that far from the origin no digits are lost.
  const KgeWeightedPoint first = controlPoint(0);
  std::fill_n(out, order + 1, KgeWeightedPoint(0, 0, 0, 0));
  // Starts at 1, since the step of control point 0 from itself is zero.
  for (int i = 1; i <= knots.degree(); ++i) {
    const KgeWeightedPoint step = controlPoint(i) - first;
    for (int k = 0; k <= order; ++k) out[k] = out[k] + step * basis[k][i];
  }
  // The basis functions sum to 1, so the first point comes back with factor 1. Their derivatives
  // sum to 0, so the higher orders need no such term.
  out[0] = out[0] + first;
  return kQvOk;
}

// Finiteness is tested before the sorting, because a NaN would make the order meaningless. For
// example, 4 points with 8 knots make a cubic and pass the size tests.
bool isWellFormed(const KgeNurbsView& curve) {
  const size_t count = curve.points.size();
  const auto isFinite = [](double value) { return std::isfinite(value); };
  return curve.knots.size() > count + 1 && curve.degree() <= QvBaseGeoKnots::kMaxDegree &&
         count > size_t(curve.degree()) && (curve.weights.empty() || curve.weights.size() == count) &&
         std::all_of(curve.knots.begin(), curve.knots.end(), isFinite) &&
         std::is_sorted(curve.knots.begin(), curve.knots.end());
}

// Empty arrays stand for failure, so callers test whether there are points.
KgeNurbsArrays clampedBetween(KgeNurbsArrays curve, double t0, double t1) {
  std::vector<KgeNurbsArrays> pieces = piecesBetween(std::move(curve), {t0, t1});
  return pieces.empty() ? KgeNurbsArrays() : std::move(pieces.front());
}

}  // namespace

QvBaseNurbsCurve::QvBaseNurbsCurve(QvBaseGeoKnots knots, QvBaseGeoControlPoint controlPoints,
                                   QvBaseDoubleArray weights, int* status)
    : knots_(std::move(knots)), points_(std::move(controlPoints)), weights_(std::move(weights)) {
  finishConstruction(validateMembers(), status);
}

QvBaseNurbsCurve::QvBaseNurbsCurve(const QvBaseNurbsCurve& other, int* status) : QvBaseNurbsCurve(other) {
  projected = false;
  tag = 0;
  qvBaseReport(status, kQvOk);
}

QvBaseNurbsCurve::QvBaseNurbsCurve(const KgeNurbsArrays& arrays, int* status) {
  finishConstruction(takeArrays(arrays), status);
}

QvBaseNurbsCurve::QvBaseNurbsCurve(const QvBaseCurve& source, double tol, int* status) {
  finishConstruction(approximate(source, tol), status);
}

int QvBaseNurbsCurve::takeArrays(const KgeNurbsArrays& arrays) {
  const KgeNurbsView view = arrays;
  if (!isWellFormed(view)) return kQvBadArgument;
  // The arrays are passed by value and so copied, which keeps `view` valid for the call to
  // `degree` below.
  const KgeNurbsArrays clamped = clampedBetween(arrays, view.startKnot(), view.endKnot());
  const int count = static_cast<int>(clamped.points.size());
  int status;
  knots_ = QvBaseGeoKnots(view.degree(), count, &status);
  if (status || count == 0) return kQvBadKnots;
  for (int i = 0; i <= count; ++i) knots_.setKnotAt(i, clamped.knots[i]);
  // The weights must be in place before the points, because `weightAt` supplies the factor for
  // each stored point.
  for (const double weight : clamped.weights) weights_.append(weight);
  for (int i = 0; i < count; ++i) points_.append(clamped.points[i] * weightAt(i));
  return validateMembers();
}

// Also resets the range to that of the knots, so a narrower range has to be set afterwards.
int QvBaseNurbsCurve::validateMembers() {
  if (knots_.isEmpty() || points_.isEmpty()) return kQvBadArgument;
  if (knots_.count() != points_.count() || knots_.validate()) return kQvBadKnots;
  if (isRational() && weights_.count() != points_.count()) return kQvBadKnots;
  bool areEqual = true;
  for (const double weight : weights_) {
    // Written as a negation so that NaN fails too. The lower bound also makes the division in
    // `drawnPoints` possible.
    if (!(weight >= QvBase::kTiny && std::isfinite(weight))) return kQvBadKnots;
    areEqual &= weight == weights_[0];
  }
  const QvBaseGeoControlPoint drawn = drawnPoints();
  // Equal weights cancel out, so the curve becomes a plain one. The points must be divided before
  // the weights go: a stored 6 with weight 2 becomes 3. Without weights this changes nothing.
  if (areEqual) {
    points_ = drawn;
    weights_.freeStorage();
  }
  isPlanar_ = drawn.isPlanar();
  knots_.periodRange(&start_, &end_);
  arrays_.reset();
  return kQvOk;
}

// A failed construction leaves an object without knots, points or weights, not a half-filled one.
void QvBaseNurbsCurve::finishConstruction(int status, int* out) {
  if (status) releaseMembers();
  qvBaseReport(out, status);
}

void QvBaseNurbsCurve::releaseMembers() {
  knots_ = {};
  points_.freeStorage();
  weights_.freeStorage();
  arrays_.reset();
}

void QvBaseNurbsCurve::detachAll() {
  releaseMembers();
  isPlanar_ = true;
  setRange(0, 0);
}

void QvBaseNurbsCurve::swapWith(QvBaseNurbsCurve* other) {
  std::swap(*this, *other);
  std::swap(projected, other->projected);
  std::swap(tag, other->tag);
}

QvBaseGeoControlPoint QvBaseNurbsCurve::drawnPoints() const {
  QvBaseGeoControlPoint drawn = points_;
  for (int i = 0; i < weights_.count(); ++i) drawn[i] /= weights_[i];
  return drawn;
}

bool QvBaseNurbsCurve::isClosed() const {
  // A trimmed curve doesn't end at its control points.
  return (period() != 0 && end_ - start_ >= period() - QvBase::kTiny) || QvBaseCurve::isClosed();
}

// The point comes out still multiplied by the weight; `evalPoint` does the division.
int QvBaseNurbsCurve::evalPointAndWeight(double t, KyGePoint3d* p, double* weight) const {
  KgeWeightedPoint weighted;
  if (const int status = weightedDerivs(knots_, points_, weights_, t, 0, &weighted)) return status;
  p->set(weighted.x, weighted.y, weighted.z);
  *weight = weighted.weight;
  return kQvOk;
}

int QvBaseNurbsCurve::evalPoint(double t, KyGePoint3d* p) const {
  double weight;
  if (const int status = evalPointAndWeight(t, p, &weight)) return status;
  *p /= weight;
  return kQvOk;
}

// `out` needs room for n + 1 vectors, as entry 0 is the point itself and the derivatives follow.
int QvBaseNurbsCurve::evalDerivs(double t, int n, KyGeVector3d* out) const {
  if (n < 0 || n > 2) return kQvFailed;
  KgeWeightedPoint weighted[3];
  if (const int status = weightedDerivs(knots_, points_, weights_, t, n, weighted)) return status;
  if (weighted[0].weight < QvBase::kTiny) return kQvNoDirection;
  const size_t count = n + 1;
  if (isRational()) {
    // The derivatives of the weighted sum aren't those of the curve; the quotient rule brings in
    // those of the weight.
    ratDerivs({weighted, count}, {out, count});
  } else {
    for (int k = 0; k <= n; ++k) out[k].set(weighted[k].x, weighted[k].y, weighted[k].z);
  }
  return kQvOk;
}

int QvBaseNurbsCurve::evalPointAndDeriv(double t, KyGePoint3d* p, KyGeVector3d* deriv) const {
  KyGeVector3d derivs[2];
  if (const int status = evalDerivs(t, 1, derivs)) return status;
  *p = derivs[0].asPoint();
  *deriv = derivs[1];
  return kQvOk;
}

// The spans from that of `t0` to that of `t1`, with all knots and control points that shape them.
KgeNurbsArrays QvBaseNurbsCurve::unrolled(double t0, double t1) const {
  KgeNurbsArrays arrays;
  int first, last;
  if (!(t0 <= t1) || knots_.findSpan(t0, &first) || knots_.findSpan(t1, &last)) return arrays;
  // Gives as many knots as points plus degree plus 1. With degree 3 and both parameters in span 5,
  // these are knots 2 to 9 and points 2 to 5.
  for (int i = first - degree(); i <= last + degree() + 1; ++i) arrays.knots.push_back(knots_.knotAt(i));
  for (int i = first - degree(); i <= last; ++i) {
    arrays.points.push_back(controlPointAt(i));
    if (isRational()) arrays.weights.push_back(weightAt(i));
  }
  return arrays;
}

KgeNurbsArrays QvBaseNurbsCurve::arraysBetween(double t0, double t1) const {
  KgeNurbsArrays arrays = unrolled(t0, t1);
  return arrays.points.empty() ? arrays : clampedBetween(std::move(arrays), t0, t1);
}

// `out` is written only on success.
int QvBaseNurbsCurve::pieceBetween(double t0, double t1, QvNurbsPtr* out) const {
  const KgeNurbsArrays arrays = arraysBetween(t0, t1);
  if (arrays.points.empty()) return kQvFailed;
  int status;
  QvNurbsPtr piece = std::make_unique<QvBaseNurbsCurve>(arrays, &status);
  if (!status) *out = std::move(piece);
  return status;
}

// Cuts the whole knot range, not the range set on the curve. With knots from 0 to 10, a cut at 4
// gives 0 to 4 and 4 to 10, while a cut at 10 gives a copy before and null after. On failure both
// results are null.
int QvBaseNurbsCurve::splitAt(double t, int side, QvNurbsPtr* before, QvNurbsPtr* after) const {
  double first, last;
  knots_.periodRange(&first, &last);
  const bool isAtFirst = std::abs(t - first) < QvBase::kSmall;
  const bool isAtLast = !isAtFirst && std::abs(t - last) < QvBase::kSmall;
  int status = isAtFirst || isAtLast || (t > first && t < last) ? kQvOk : kQvFailed;
  QvNurbsPtr pieces[2];
  // Once a piece has failed, `status` keeps the next one from being made.
  const auto make = [&](bool isWhole, double from, double to, QvNurbsPtr& piece) {
    if (!status && isWhole) piece = std::make_unique<QvBaseNurbsCurve>(*this);
    if (!status && !isWhole) status = pieceBetween(from, to, &piece);
  };
  if (side != kAfter && !isAtFirst) make(isAtLast, first, t, pieces[0]);
  if (side != kBefore && !isAtLast) make(isAtFirst, t, last, pieces[1]);
  if (before) *before = status ? nullptr : std::move(pieces[0]);
  if (after) *after = status ? nullptr : std::move(pieces[1]);
  return status;
}

int QvBaseNurbsCurve::getSubCurve(double t0, double t1, QvNurbsPtr* out) const {
  out->reset();
  if (!(t0 >= start_ - QvBase::kTiny && t1 <= end_ + QvBase::kTiny)) return kQvFailed;
  double first, last;
  knots_.periodRange(&first, &last);
  // Compared with the knots, not with `start_` and `end_`: a copy will do only when nothing has to
  // be cut off.
  if (!QvT::IsEqual(t0, first, QvBase::kTiny) || !QvT::IsEqual(t1, last, QvBase::kTiny))
    return pieceBetween(t0, t1, out);
  *out = std::make_unique<QvBaseNurbsCurve>(*this);
  return kQvOk;
}

int QvBaseNurbsCurve::trimmedTo(double t0, double t1, QvCurvePtr&) {
  QvNurbsPtr piece;
  if (const int status = getSubCurve(t0, t1, &piece)) return status;
  // The old data goes into `piece` and is freed with it, so `self` needn't be replaced.
  swapWith(piece.get());
  return kQvOk;
}

// Splits off the part up to the next break and keeps the rest. With a range from 0 to 10 and a
// break at 4, `out` gets 0 to 4 and this curve goes on from 4. Without a break the base class
// finishes the job.
int QvBaseNurbsCurve::nextSimpleCurve(int* index, QvCurvePtr& self, QvCurvePtr* out) {
  double corner;
  if (nextBreakParam(start_, &corner)) return QvBaseCurve::nextSimpleCurve(index, self, out);
  ++*index;
  *out = clone();
  (*out)->moveEndTo(corner);
  return moveStartTo(corner);
}

int QvBaseNurbsCurve::toNurbs(double, QvCurvePtr* out) const {
  *out = clone();
  return kQvOk;
}

int QvBaseNurbsCurve::setRange(double start, double end) {
  start_ = start;
  end_ = end;
  arrays_.reset();
  return kQvOk;
}

// Takes the point without its weight and multiplies it in.
void QvBaseNurbsCurve::setControlPoint(int index, const KyGePoint3d& p) {
  points_.setAt(index, p * weightAt(index));
  arrays_.reset();
}

int QvBaseNurbsCurve::setEndPoint(int which, const KyGePoint3d& p) {
  if (points_.isEmpty()) return kQvBadArgument;
  setControlPoint(which == -1 ? 0 : -1, p);
  return kQvOk;
}

// A range that is reversed, or no longer than `kSmall`, is refused and the old one stays.
int QvBaseNurbsCurve::setInterval(double t0, double t1) {
  return t0 < t1 - QvBase::kSmall ? setRange(t0, t1) : kQvFailed;
}

int QvBaseNurbsCurve::reverse() {
  if (points_.isEmpty()) return kQvBadArgument;
  // The last knot, read before the knots are reversed. A parameter t turns into `mirror - t`, so
  // with 10 here a range from 2 to 7 becomes 3 to 8.
  const double mirror = knots_.knotAt(points_.count() + degree());
  knots_.reverse();
  points_.reverse();
  weights_.reverse();
  double first, last;
  knots_.periodRange(&first, &last);
  // Rounding must not push the range of an open curve beyond its knots.
  const bool isAtLast =
      period() == 0 && QvT::IsEqual(mirror - start_, last, 4 * DBL_EPSILON * std::abs(mirror));
  return setRange(mirror - end_, isAtLast ? last : mirror - start_);
}

// Moves the points without their weights. Adding to the stored values would be wrong: a point at 2
// with weight 2 is stored as 4, and a move by 1 must store 6, not 5.
int QvBaseNurbsCurve::translate(const KyGeVector3d& v) {
  for (int i = 0; i < points_.count(); ++i) setControlPoint(i, controlPointAt(i) + v);
  return kQvOk;
}

int QvBaseNurbsCurve::transformBy(const QvBaseGeoTransform& transform) {
  for (int i = 0; i < points_.count(); ++i)
    setControlPoint(i, qvBaseTransformed(&transform, controlPointAt(i)));
  return kQvOk;
}

QvCurvePtr QvBaseNurbsCurve::projectOntoPlane(const QvBaseGeoPlane& plane, const QvBaseGeoVector* direction,
                                              bool toPlaneCoordinates) const {
  const QvBaseGeoControlPoint points = drawnPoints().projectToPlane(plane, direction, toPlaneCoordinates);
  if (points.isEmpty()) return nullptr;
  // Starting from a copy keeps the knots, weights and range, so parameters on the image match
  // those on this curve.
  auto image = std::make_unique<QvBaseNurbsCurve>(*this);
  for (int i = 0; i < points.count(); ++i) image->setControlPoint(i, points[i]);
  image->projected = toPlaneCoordinates;
  image->isPlanar_ = true;
  return image;
}

int QvBaseNurbsCurve::acceptGeneral(QvBaseCurveVisitor& visitor) const {
  return visitor.visitFreeCurve(*this);
}

int QvBaseNurbsCurve::acceptStore(QvBaseCurveVisitor& visitor) const { return visitor.visitNurbs(*this); }

int QvBaseNurbsCurve::writeBinary(unsigned char** cursor) const {
  qvBaseWrite<int32_t>(kQvNurbs, cursor);
  // The range is written beside the period because a narrowed one can't be worked out from the
  // knots.
  for (const double value : {start_, end_, period()}) qvBaseWrite(value, cursor);
  knots_.writeBinary(cursor);
  return points_.writeBinary(cursor);
}
