/*
 * Checks, stores and edits the two descriptions a NURBS curve can have: control points with knots
 * and weights, and points to be fitted. `setDefinition` completes and clamps new arrays and only
 * then writes them to the curve; adding or removing a control point builds changed arrays and
 * hands them to it. The fit setters go through `changeFitData`, which tries a change on a copy and
 * then sifts the points again. The two sides are tied: editing control points purges the fit data,
 * and editing fit data normally clears the control points, though knots that came with the fit
 * points outlive this.
 */
#include "geometry/kernel/nurbs_curve3d.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "geometry/basics/intervals.h"
#include "geometry/basics/kernel_vectors.h"
#include "geometry/nurbs/nurbs_refinement.h"

namespace {

bool isFinite(double value) { return std::isfinite(value); }
template <class Coordinates>
bool isFinite(const Coordinates& p) {
  return std::isfinite(p.x) && std::isfinite(p.y) && std::isfinite(p.z);
}
// The element type picks the `isFinite` overload, so numbers, points and vectors share this. An
// empty list passes.
template <class Values>
bool areFinite(const Values& values) {
  return std::all_of(values.begin(), values.end(), [](const auto& value) { return isFinite(value); });
}
bool isWeight(double value) { return std::isfinite(value) && value > 0; }

// Equal neighbours pass, since a knot may be repeated. NaN is ruled out first, because `is_sorted`
// needs values that have an order.
bool areKnots(const std::vector<double>& values) {
  return areFinite(values) && std::is_sorted(values.begin(), values.end());
}

// No weights at all means a curve that isn't rational; otherwise there is one for each point.
// Whether the number of knots fits is left to `completeKnots`.
bool isSound(const KgeNurbsArrays& definition) {
  const std::vector<double>& weights = definition.weights;
  return areKnots(definition.knots) && areFinite(definition.points) &&
         (weights.empty() || weights.size() == definition.points.size()) &&
         std::all_of(weights.begin(), weights.end(), isWeight);
}

bool isGiven(const KyGeVector3d& tangent) { return !kgeIsZeroLength3d(tangent, kgeTol.equalVector()); }

template <class Value>
void repeatEnd(std::vector<Value>& values, size_t count) {
  // Copied out first, because an insertion into the same vector would invalidate iterators to its
  // own elements. `count` mustn't exceed the size.
  const std::vector<Value> end(values.end() - count, values.end());
  values.insert(values.begin(), end.begin(), end.end());
}

// One turn of a curve that goes round for ever: the last points come before the first ones too, and the knots
// go on at both ends as they do across the seam.
void unrollTurn(size_t degree, KgeNurbsArrays& turn) {
  repeatEnd(turn.points, degree);
  if (!turn.weights.empty()) repeatEnd(turn.weights, degree);
  // In these steps knots that are equal stay so, and none comes to lie before another.
  const std::vector<double>& knots = turn.knots;
  const double start = knots.front(), end = knots.back();
  std::vector<double> unrolled;
  // With degree 2, four points and the knots 0 1 2 3 4, this puts -2 -1 in front and the last loop
  // puts 5 6 behind. That makes nine knots for the six points there are by now: 6 + 2 + 1.
  for (size_t i = knots.size() - 1 - degree; i + 1 < knots.size(); ++i)
    unrolled.push_back(start - (end - knots[i]));
  unrolled.insert(unrolled.end(), knots.begin(), knots.end());
  for (size_t i = 1; i <= degree; ++i) unrolled.push_back(end + (knots[i] - start));
  turn.knots = std::move(unrolled);
}

// Brings the knots to as many as there are points, plus the degree, plus one. False when the counts don't
// allow it.
bool completeKnots(size_t degree, KgeNurbsArrays& definition, bool isPeriodic) {
  std::vector<double>& knots = definition.knots;
  const size_t count = definition.points.size();
  // `unrollTurn` copies `degree` points from the end and reads as many knots beyond each end, so
  // there must be at least that many points.
  if (isPeriodic && knots.size() == count + 1 && count >= degree) {
    unrollTurn(degree, definition);
    return true;
  }
  if (count <= degree) return false;
  if (knots.size() == count) {
    // Both end knots are repeated degree + 1 times, and the `degree` - 1 knots after the first are
    // left out. With degree 3 and five points, 0 1 2 3 4 becomes 0 0 0 0 3 4 4 4 4, which is 5 + 3
    // + 1 knots.
    std::vector<double> clamped(degree + 1, knots.front());
    clamped.insert(clamped.end(), knots.begin() + degree, knots.end() - 1);
    clamped.insert(clamped.end(), degree + 1, knots.back());
    knots = std::move(clamped);
  }
  return knots.size() == count + degree + 1;
}

}  // namespace

bool KgeNurbCurve3d::setDefinition(int32_t degree, KgeNurbsArrays definition, bool isPeriodic, bool purgeFit,
                                   double knotTol) {
  // `!(knotTol >= 0)` also turns away NaN, which `knotTol < 0` would let through.
  if (!(knotTol >= 0) || degree < 1 || degree > kgeMaxDegree || !isSound(definition)) return false;
  KyGeInterval interval = kgeRange(0, 0);
  if (!definition.points.empty()) {
    if (!completeKnots(degree, definition, isPeriodic)) return false;
    const std::vector<double>& knots = definition.knots;
    // A curve of this degree is defined only between these two knots; those outside merely shape
    // its ends. In the unrolled example above they are 0 and 4, with -2 -1 before and 5 6 after.
    const double start = knots[degree], end = knots[definition.points.size()];
    // Knots can each be finite and still lie so far apart that their difference overflows, so the
    // full width is tested too.
    if (!(end - start > knotTol) || !std::isfinite(knots.back() - knots.front())) return false;
    if (!clampCurve(definition, knotTol)) return false;
    // Read after clamping, when the outermost knots are the ends of the curve. Each new definition
    // thus resets the range to the whole curve.
    interval.set(definition.knots.front(), definition.knots.back());
  }
  // Members change only from here on, after the last check. `definition` is the function's own
  // copy, so a refusal above leaves the curve as it was.
  if (purgeFit) purgeFitData();
  knotTol_ = knotTol;
  degree_ = degree;
  isPeriodic_ = isPeriodic && !definition.points.empty();
  definition_ = std::move(definition);
  interval_ = interval;
  return true;
}

void KgeNurbCurve3d::getDefinitionData(int32_t& degree, bool& isRational, bool& isPeriodic,
                                       KgeKnotVector& knots, Points& points,
                                       std::vector<double>& weights) const {
  degree = definition_.knots.empty() ? 0 : degree_;
  isRational = numWeights() > 0;
  isPeriodic = isPeriodic_;
  knots = KgeKnotVector(definition_.knots, knotTol_);
  points = definition_.points;
  weights = definition_.weights;
}

void KgeNurbCurve3d::clearDefinition() {
  // Knots that came with fit points have no other copy, so they must survive until the curve is
  // made from them. The degree and the knot tolerance stay in either case.
  if (fit_.knotParam != kOwnKnots) definition_.knots.clear();
  definition_.points.clear();
  definition_.weights.clear();
  isPeriodic_ = false;
  interval_ = kgeRange(0, 0);
}

void KgeNurbCurve3d::insertKnotIfAbsent(double param) {
  if (!isDefined()) return;
  int32_t span = 0, multiplicity = 0;
  findSpanMult(param, degree_, definition_.knots, span, multiplicity, knotTol_);
  if (multiplicity == 0) refineKnots(definition_, std::array{KgeKnotRequest{param, 1}}, knotTol_);
}

KyGePoint3d KgeNurbCurve3d::getControlPointAt(int32_t index) const {
  return hasControlPoint(index) ? definition_.points[index] : KyGePoint3d::kOrigin;
}

bool KgeNurbCurve3d::setControlPointAt(int32_t index, const KyGePoint3d& point) {
  if (!hasControlPoint(index) || !isFinite(point)) return false;
  purgeFitData();
  definition_.points[index] = point;
  return true;
}

bool KgeNurbCurve3d::addControlPointAt(double param, const KyGePoint3d& point, double weight) {
  if (!isDefined() || !(param > startParam() && param < endParam())) return false;
  KgeKnotVector knots(definition_.knots, knotTol_);
  int32_t span = 0, multiplicity = 0;
  findSpanMult(param, degree_, knots.knots(), span, multiplicity, knotTol_);
  // One more knot where there are as many as the degree would tear the curve.
  if (multiplicity >= degree_) return false;

  span = findSpan(param, knots, degree_);
  const double start = knots.knotAt(span), end = knots.knotAt(span + 1), third = (end - start) / 3;
  // With degree 3, four points and knots from 0 to 1 the only span is 3, so the index is 1. A
  // `param` of 0.2 keeps it, while 0.5 is more than a third from the start and moves it to 2.
  int32_t index = span - degree_ + 1;
  // In the outer spans the control points lie closer to the ends.
  if ((span == degree_ && param - start > third) || (span == numControlPoints() - 1 && end - param < third))
    ++index;
  Points points = definition_.points;
  std::vector<double> weights = definition_.weights;
  points.insert(points.begin() + index, point);
  if (!weights.empty()) weights.insert(weights.begin() + index, weight);
  // One knot and one point are added together, which keeps their counts in step. The point and the
  // weight are checked in there; on a curve without weights the given weight isn't used.
  return setDefinitionChecked(degree_, knots.insertSorted(param), std::move(points), std::move(weights),
                              isPeriodic_);
}

bool KgeNurbCurve3d::removeControlPointAt(int32_t index) {
  if (!hasControlPoint(index) || numControlPoints() == degree_ + 1) return false;
  KgeNurbsArrays changed = definition_;
  // The knot to go is an inner one, with an index from degree + 1 to the number of points - 1, so
  // the repeated end knots stay whole. With degree 3 and ten points, point 0 or 1 takes knot 4,
  // point 2 takes knot 6, and from point 5 on it is knot 9.
  const int32_t knot = index < 2 ? degree_ + 1 : std::min(degree_ + 1 + index, numControlPoints() - 1);
  changed.knots.erase(changed.knots.begin() + knot);
  changed.points.erase(changed.points.begin() + index);
  if (!changed.weights.empty()) changed.weights.erase(changed.weights.begin() + index);
  return setDefinition(degree_, std::move(changed), isPeriodic_, true, knotTol_);
}

bool KgeNurbCurve3d::setWeightAt(int32_t index, double weight) {
  if (!hasControlPoint(index) || !isWeight(weight)) return false;
  // Gives a curve without weights a full list of ones, so that the index below exists, and drops
  // the fit data.
  makeRational(1);
  definition_.weights[index] = weight;
  return true;
}

void KgeNurbCurve3d::makeRational(double weight) {
  if (!isWeight(weight)) return;
  purgeFitData();
  if (definition_.weights.empty()) definition_.weights.assign(definition_.points.size(), weight);
}

void KgeNurbCurve3d::makeOpen() {
  // Reset before `isClosed`, because a periodic curve counts as closed when parameters are
  // wrapped, whatever its end points.
  isPeriodic_ = false;
  if (!isClosed(kgeTol)) return;
  if (hasFitData()) {
    // This also clears the definition, so the curve has to be made again from the points that are
    // left.
    removeFitPointAt(numFitPoints() - 1);
    return;
  }
  // Each round takes the last inner knot along with the last point. The end knots keep their
  // values, so `interval_` still fits. At degree + 1 points there is no inner knot left, and the
  // loop has to stop.
  while (isClosed(kgeTol) && numControlPoints() > degree_ + 1) {
    definition_.knots.erase(definition_.knots.begin() + numControlPoints() - 1);
    definition_.points.pop_back();
    if (!definition_.weights.empty()) definition_.weights.pop_back();
  }
}

bool KgeNurbCurve3d::getFitPointAt(int32_t index, KyGePoint3d& point) const {
  if (!hasFitPoint(index)) return false;
  point = fit_.points[index];
  return true;
}

bool KgeNurbCurve3d::getFitTolerance(KyGeTol& tol) const {
  tol = fit_.tolerance;
  return hasFitData();
}

bool KgeNurbCurve3d::getFitTangents(KyGeVector3d& start, KyGeVector3d& end, bool& isStartGiven,
                                    bool& isEndGiven) const {
  isStartGiven = fit_.startTangentGiven;
  isEndGiven = fit_.endTangentGiven;
  return getFitTangents(start, end);
}

bool KgeNurbCurve3d::getFitTangents(KyGeVector3d& start, KyGeVector3d& end) const {
  start = fit_.startTangent;
  end = fit_.endTangent;
  return fit_.startTangentGiven || fit_.endTangentGiven;
}

bool KgeNurbCurve3d::getFitData(Points& points, KyGeTol& tol, bool& tangentsGiven, KyGeVector3d& start,
                                KyGeVector3d& end, int32_t& knotParam) const {
  if (!hasFitData()) return false;
  points = fit_.points;
  tangentsGiven = getFitTangents(start, end);
  knotParam = fit_.knotParam;
  return getFitTolerance(tol);
}

bool KgeNurbCurve3d::getFitData(Points& points, KyGeTol& tol, bool& tangentsGiven, KyGeVector3d& start,
                                KyGeVector3d& end) const {
  points = fit_.points;
  getFitTangents(start, end);
  tangentsGiven = true;
  return getFitTolerance(tol);
}

bool KgeNurbCurve3d::FitData::isSound() const {
  // Tangents must be finite even when they are flagged as not given.
  return areFinite(points) && isFinite(startTangent) && isFinite(endTangent) &&
         isFinite(tolerance.equalPoint());
}

// Runs `change` on a copy, so that a result that isn't finite leaves the curve untouched. `clear`
// is false only for a caller whose definition already matches the points.
template <class Change>
bool KgeNurbCurve3d::changeFitData(const Change& change, bool clear) {
  FitData changed = fit_;
  change(changed);
  if (!changed.isSound()) return false;
  fit_ = std::move(changed);
  // `fit_` is already the new one, so its `knotParam` decides whether the knots stay. The clearing
  // must come before `setFitPoints`, which removes knots only while there are no control points.
  if (clear) clearDefinition();
  // The points are taken out and added again one by one, so that neighbours that have become equal
  // are merged after any change.
  setFitPoints(std::exchange(fit_.points, {}));
  return true;
}

void KgeNurbCurve3d::setFitPoints(const Points& points) {
  std::vector<double>& knots = definition_.knots;
  for (const KyGePoint3d& point : points) {
    // The first point has the fourth knot.
    const size_t knot = fit_.points.size() + 3;
    if (fit_.points.empty() || !kgePointEqual3d(point, fit_.points.back(), kgeTol)) {
      fit_.points.push_back(point);
    } else if (fit_.knotParam == kOwnKnots && !isDefined() && knot < knots.size()) {
      // A point that is left out takes its knot along, which keeps the knots six more than the
      // points. For A A B with nine knots the second A finds one point stored, so knot 4 goes and
      // eight knots remain for two points.
      knots.erase(knots.begin() + knot);
    }
  }
}

bool KgeNurbCurve3d::setFitCore(Points points, const KyGeVector3d& start, const KyGeVector3d& end,
                                const KyGeTol& tol, bool clear) {
  const auto change = [&](FitData& fit) {
    // Moves `points` out, so this can run only once. `knotParam` is carried over from the old fit
    // data.
    fit = {std::move(points), start, end, isGiven(start), isGiven(end), tol, fit.knotParam};
  };
  return changeFitData(change, clear);
}

bool KgeNurbCurve3d::setFitData(Points points, const KyGeVector3d& start, const KyGeVector3d& end,
                                int32_t knotParam, const KyGeTol& tol) {
  // The points go in first, because `setKnotParam` refuses a curve without fit points.
  return setFitCore(std::move(points), start, end, tol, true) && setKnotParam(knotParam);
}

bool KgeNurbCurve3d::setFitData(int32_t, Points points, const KyGeTol& tol) {
  return changeFitData([&](FitData& fit) {
    fit.points = std::move(points);
    fit.tolerance = tol;
  });
}

bool KgeNurbCurve3d::setFitData(const KgeKnotVector& knots, Points points, const KyGeVector3d& start,
                                const KyGeVector3d& end, const KyGeTol& tol, bool isPeriodic) {
  if (knots.knots().size() != points.size() + 6 || !areKnots(knots.knots())) return false;
  // The knots have to be in place before the points are sifted, so the work is done on a copy, and
  // a failure leaves this curve alone.
  KgeNurbCurve3d changed = *this;
  changed.definition_.knots = knots.knots();
  changed.knotTol_ = knots.tolerance();
  // Set before `setFitCore`, whose clearing would otherwise delete the knots just stored.
  changed.fit_.knotParam = kOwnKnots;
  if (!changed.setFitCore(std::move(points), start, end, tol, true)) return false;
  // Set last, because clearing the definition resets it.
  changed.isPeriodic_ = isPeriodic;
  *this = std::move(changed);
  return true;
}

bool KgeNurbCurve3d::setFitPointAt(int32_t index, const KyGePoint3d& point) {
  if (!hasFitPoint(index)) return false;
  // An equal point changes nothing, so the definition needn't be made again.
  if (kgePointEqual3d(point, fit_.points[index], kgeTol)) return true;
  return changeFitData([&](FitData& fit) { fit.points[index] = point; });
}

bool KgeNurbCurve3d::insertFitPointAt(int32_t index, const KyGePoint3d& point) {
  const int32_t count = numFitPoints();
  if (index < 0 || index > count) return false;
  // Compares with the point that would follow, or with the last one when appending, and by the
  // tolerance of the fit. An equal point is a success without a change.
  if (count > 0 && kgePointEqual3d(point, fit_.points[std::min(index, count - 1)], fit_.tolerance))
    return true;
  return changeFitData([&](FitData& fit) { fit.points.insert(fit.points.begin() + index, point); });
}

bool KgeNurbCurve3d::removeFitPointAt(int32_t index) {
  if (!hasFitPoint(index)) return false;
  // Removing B from A B A leaves two equal neighbours, which `setFitPoints` then merges into one.
  return changeFitData([&](FitData& fit) { fit.points.erase(fit.points.begin() + index); });
}

bool KgeNurbCurve3d::setFitTolerance(const KyGeTol& tol) {
  return hasFitData() && changeFitData([&](FitData& fit) { fit.tolerance = tol; });
}

bool KgeNurbCurve3d::setFitTangents(const KyGeVector3d& start, const KyGeVector3d& end, bool isStartGiven,
                                    bool isEndGiven) {
  const auto change = [&](FitData& fit) {
    fit.startTangent = start;
    fit.endTangent = end;
    fit.startTangentGiven = isStartGiven;
    fit.endTangentGiven = isEndGiven;
  };
  return hasFitData() && changeFitData(change);
}

bool KgeNurbCurve3d::setFitTangents(const KyGeVector3d& start, const KyGeVector3d& end) {
  return setFitTangents(start, end, isGiven(start), isGiven(end));
}

bool KgeNurbCurve3d::setKnotParam(int32_t knotParam) {
  return hasFitData() && changeFitData([&](FitData& fit) { fit.knotParam = knotParam; });
}

bool KgeNurbCurve3d::purgeFitData() {
  if (!hasFitData()) return false;
  // The tolerance has a use without fit points too: `wrapParam` and `setInterval` judge by it
  // whether the curve is closed.
  fit_ = {{}, {}, {}, false, false, fit_.tolerance, fit_.knotParam};
  return true;
}

void KgeNurbCurve3d::transformBy(const KyGeMatrix3d& matrix) {
  constexpr double kNoDistortion = 1e-10;
  if (!kgeIsUniScaledOrtho3d(matrix, kNoDistortion) || kgeHasPerspective3d(matrix, kNoDistortion))
    purgeFitData();
  // Must follow the purge above, which can empty the fit data. Such a curve moves only in x and y,
  // and each point keeps its z.
  const bool keepsHeights = dimension_ == 2 && !hasFitData() && numWeights() == 0;
  for (Points* points : {&fit_.points, &definition_.points}) {
    for (KyGePoint3d& point : *points) {
      if (keepsHeights) {
        const KyGePoint2d moved = matrix.convertToLocalXYPlane() * point.convertXYPlanar2d();
        point.set(moved.x, moved.y, point.z);
      } else {
        point = kgeTransformPointProjective3d(point, matrix);
      }
    }
  }
  for (KyGeVector3d* tangent : {&fit_.startTangent, &fit_.endTangent}) {
    // Tangents turn with the matrix but keep their length, even when the curve is scaled.
    const double length = tangent->length();
    *tangent = (matrix * *tangent).setLength(length);
  }
}

bool KgeNurbCurve3d::isEqualTo(const KgeObjectBase& other, const KyGeTol& tol) const {
  if (other.typeCode() != typeCode()) return false;
  const KgeNurbCurve3d& curve = static_cast<const KgeNurbCurve3d&>(other);
  const KgeNurbsArrays &a = definition_, &b = curve.definition_;
  const auto isSameKnot = [&](double k, double l) { return std::abs(k - l) <= tol.equalPoint(); };
  const auto isSamePoint = [](const KyGePoint3d& p, const KyGePoint3d& q) {
    return kgePointEqual3d(p, q, kgeTol);
  };
  // Weights must match exactly, points within `kgeTol` and knots within the given tolerance. Fit
  // data isn't compared. `std::equal` gets both ends of both lists, so lists of different length
  // are unequal.
  return dimension_ == curve.dimension_ && isPeriodic_ == curve.isPeriodic_ && degree_ == curve.degree_ &&
         a.weights == b.weights && lowerBoundsEqual(interval_, curve.interval_) &&
         upperBoundsEqual(interval_, curve.interval_) &&
         std::equal(a.points.begin(), a.points.end(), b.points.begin(), b.points.end(), isSamePoint) &&
         std::equal(a.knots.begin(), a.knots.end(), b.knots.begin(), b.knots.end(), isSameKnot);
}
