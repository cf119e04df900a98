/*
 * Answers questions about a curve without changing it, apart from `setInterval`: points, nearest
 * points, boxes, lengths, pieces and samples. Two ranges matter throughout: the knots, where the
 * curve is defined, and `interval_`, which may be a part of them or, on a closed curve, lie beyond
 * them. `wrapParam` leads from the second to the first, and searches and samples shift their
 * results back into the turn that was asked for. Splitting, boxes and lengths work on pieces of
 * the control data, while sampling halves a stretch until its chords are close enough.
 */
#include <algorithm>
#include <cmath>
#include <utility>

#include "geometry/basics/intervals.h"
#include "geometry/basics/kernel_vectors.h"
#include "geometry/basics/root.h"
#include "geometry/kernel/nurbs_curve3d.h"
#include "geometry/nurbs/bezier.h"
#include "geometry/nurbs/nearest_point.h"
#include "geometry/nurbs/nurbs_evaluation.h"
#include "geometry/nurbs/nurbs_refinement.h"

namespace {

// How far the chords between samples may deviate.
double sampleTolerance(const KgeNurbsArrays& curve, double approximation) {
  // For a size of 100, an approximation of 0 gives 0.1, and 1e-9 is raised to 1e-6. With -1e-9 the
  // result is 1e-9, as only the floor of 5e-10 applies.
  const double size = controlBox(curve.points).longestSide(), least = std::max(5e-10, size * 1e-14);
  if (approximation < 0) return std::max(least, -approximation);
  return std::max(least, approximation == 0 ? size / 1000 : std::max(size * 1e-8, approximation));
}

// Puts points on a curve until no chord deviates by more than the tolerance.
class Sampler {
 public:
  Sampler(KgeNurbsArrays curve, double tolerance, const KgeNurbCurve3d::VisitSample& visit)
      : curve_(std::move(curve)), evaluator_(curve_), tolerance_(tolerance), visit_(visit) {
    // Far from the origin numbers are too coarse for the tolerance: there the samples are taken beside it.
    constexpr double kFar = 1e5;
    if (curve_.points[0].asVector().length() <= kFar) return;
    place_ = curve_.points[0].asVector();
    for (KyGePoint3d& point : curve_.points) point -= place_;
  }

  // From now on `visit` gets parameters that are larger by this.
  void setTurns(double turns) { turns_ = turns; }
  // Hands out a single point. It is needed once at the start, because `visitPiece` leaves out its
  // first point so that pieces can follow each other without repeating one.
  void visitPoint(double param) { visit(sampleAt(param)); }
  // What lies after `from`, up to and with `to`.
  void visitPiece(double from, double to) {
    const Sample end = sampleAt(to);
    divide(sampleAt(from), end, 0);
    visit(end);
  }

 private:
  struct Sample {
    double param;
    KyGePoint3d point;
  };
  static constexpr int kMaxDepth = 20;

  Sample sampleAt(double param) { return {param, evaluator_.pointAt(param)}; }
  void visit(const Sample& sample) { visit_(sample.point + place_, sample.param + turns_); }

  // The middle is handed out between the two halves, which keeps the samples in order along the
  // curve. The depth limit ends the halving where the tolerance can't be reached, after at most 21
  // levels.
  void divide(const Sample& from, const Sample& to, int depth) {
    if (depth > kMaxDepth || isFlat(from, to)) return;
    const Sample middle = sampleAt((from.param + to.param) / 2);
    divide(from, middle, depth + 1);
    visit(middle);
    divide(middle, to, depth + 1);
  }

  bool isFlat(const Sample& from, const Sample& to) {
    // `from` may be the larger parameter, as samples can run backwards; knots are looked up in
    // rising order.
    const auto [start, end] = std::minmax(from.param, to.param);
    if (!isOnChord(from, to, start, end)) return false;
    // A short bend in a long straight curve shows only in the spans where it is.
    const std::vector<double>& knots = curve_.knots;
    const auto last = std::lower_bound(knots.begin(), knots.end(), end);
    double done = start;
    // Goes through the knots strictly between the ends and skips repeated ones. With ends 0 and 4
    // and knots 1 1 3 between them it tests 0 to 1 and 1 to 3, and the last line tests 3 to 4.
    // Without such knots the first test was enough.
    for (auto knot = std::upper_bound(knots.begin(), last, start); knot != last; done = *knot++) {
      if (*knot != done && !isOnChord(from, to, done, *knot)) return false;
    }
    return done == start || isOnChord(from, to, done, end);
  }

  // Whether the curve between two parameters follows the chord from one sample to another.
  bool isOnChord(const Sample& from, const Sample& to, double start, double end) {
    // Beside the middle, at no simple fraction: there a regular curve could cross its chord.
    constexpr double kAside = 0.3102637;
    for (const double part : {0.5, kAside, 1 - kAside}) {
      // The curve is compared with the point at the same fraction of the chord, not with the
      // nearest one. A straight stretch that is run through unevenly is therefore divided too.
      const double param = start * part + end * (1 - part);
      const KyGePoint3d point =
          from.point + (to.point - from.point) * ((param - from.param) / (to.param - from.param));
      const double deviation = (evaluator_.pointAt(param) - point).length();
      // A deviation that isn't a number counts as flat. This also ends the work for a stretch of
      // no length, where the division above is 0 by 0.
      if (deviation > tolerance_ && std::isfinite(deviation)) return false;
    }
    return true;
  }

  // Has to be declared before `evaluator_`, which is built from it.
  KgeNurbsArrays curve_;
  KyGeVector3d place_;
  KgeNurbsEvaluator evaluator_;
  const double tolerance_;
  // Only a reference, so the function must outlive the sampler.
  const KgeNurbCurve3d::VisitSample& visit_;
  double turns_ = 0;
};

}  // namespace

bool KgeNurbCurve3d::isClosedByPoints(const KyGeTol& tol) const {
  if (!isDefined()) return false;
  // A periodic curve is closed without a look at its points, but only while its range covers all
  // the knots.
  return (isPeriodic_ && coversAllKnots()) ||
         kgePointEqual3d(definition_.points.front(), definition_.points.back(), tol);
}

double KgeNurbCurve3d::wrapParam(double param) const {
  const double start = startParam(), end = endParam(), turn = end - start;
  if (param >= start && param <= end) return param;
  // Adds or takes away whole turns. With knots from 0 to 4, a parameter of 9 gives ceil(-9 / 4) =
  // -2 turns and becomes 1, and -1 becomes 3. The line below also catches what rounding leaves
  // just outside.
  if (isClosedByPoints(fit_.tolerance)) param += std::ceil((start - param) / turn) * turn;
  // What isn't a number becomes the start.
  return std::min(end, std::max(start, param));
}

KyGePoint3d KgeNurbCurve3d::pointAt(double param) const {
  return isDefined() ? KgeNurbsEvaluator(definition_).pointAt(wrapParam(param)) : KyGePoint3d::kOrigin;
}

void KgeNurbCurve3d::evalDerivs(double param, std::span<KyGeVector3d> out) const {
  if (isDefined()) {
    evalPointAndDerivs(definition_, param, out);
  } else {
    std::fill(out.begin(), out.end(), KyGeVector3d());
  }
}

bool KgeNurbCurve3d::setInterval(const KyGeInterval& range) {
  const bool isFinite = std::isfinite(range.lower) && std::isfinite(range.upper);
  if (!isDefined() || !range.isLowerBounded || !range.isUpperBounded || !isFinite) return false;
  const bool isWithin =
      startParam() <= range.lower && range.lower <= range.upper && range.upper <= endParam();
  // On a closed curve the range may lie beyond the knots, as `pointAt` wraps its parameters.
  if (!isWithin && !isClosedByPoints(fit_.tolerance)) return false;
  interval_ = range;
  return true;
}

bool KgeNurbCurve3d::isClosed(const KyGeTol& tol) const {
  if (!isDefined()) return false;
  // While the range covers all the knots, equal first and last fit points are enough. Otherwise
  // the points at the ends of the range decide, so a part of a closed curve is usually open.
  const bool isFittedRound =
      hasFitData() && coversAllKnots() && kgePointEqual3d(fit_.points.front(), fit_.points.back(), tol);
  return isFittedRound || kgePointEqual3d(startPoint(), endPoint(), tol);
}

bool KgeNurbCurve3d::isOnInRange(const KyGePoint3d& point, double& param, const KyGeInterval* range,
                                 const KyGeTol& tol) const {
  const double start = startParam(), end = endParam(), turn = end - start;
  const KyGeInterval within = range ? *range : kgeRange(start, end);
  if (!within.isLowerBounded || !within.isUpperBounded) return false;
  // Gives `param` a value even for an empty curve, where it is 0.
  param = start;
  if (!isDefined()) return false;

  const auto search = [&](double from, double to) {
    return kgeClosestPointSearch(definition_, from, to, point, tol.equalPoint());
  };
  // A range of a full turn or more is searched once as a whole, since wrapping its ends could
  // shrink it to a short piece.
  const bool isWhole = within.upper - within.lower >= turn;
  const double from = isWhole ? start : wrapParam(within.lower), to = isWhole ? end : wrapParam(within.upper);
  // With knots from 0 to 4, the range 3 to 5 wraps to 3 and 1. The search then covers 0 to 1 here
  // and 3 to 4 below, and the nearer result wins.
  KgeNearestPoint nearest = search(from <= to ? from : start, to);
  if (from > to) {
    // The range crosses the seam.
    const KgeNearestPoint before = search(from, end);
    if (before.distance < nearest.distance) nearest = before;
  }
  param = nearest.param;
  // Moves the result by whole turns into the range of the caller: in that example 0.5 becomes 4.5.
  if (isClosedByPoints(fit_.tolerance)) {
    if (param < within.lower) param += std::ceil((within.lower - param) / turn) * turn;
    if (param > within.upper) param -= std::ceil((param - within.upper) / turn) * turn;
  }
  return nearest.distance < tol.equalPoint();
}

KyGePoint3d KgeNurbCurve3d::closestPointTo(const KyGePoint3d& point) const {
  double param = 0;
  paramOf(point, param);
  return pointAt(param);
}

bool KgeNurbCurve3d::paramOf(const KyGePoint3d& point, double& param) const {
  // The answer of `isOn` isn't used: `param` is set to the nearest point even when the given one
  // lies off the curve.
  isOn(point, param, kgeTol);
  return isDefined();
}

bool KgeNurbCurve3d::closestParam(const KyGePoint3d& point, double& param, const KyGeInterval* range) const {
  // A range that lacks an end is replaced by the range of the curve.
  const bool hasEnds = range && range->isLowerBounded && range->isUpperBounded;
  isOnInRange(point, param, hasEnds ? range : &interval_, kgeTol);
  return isDefined();
}

KgeBox3d KgeNurbCurve3d::boundBlockInRange(const KyGeInterval& range, const KyGeMatrix3d* frame) const {
  KyGeInterval common = interval_;
  // A range that has nothing in common with the curve gives an empty box.
  if (!isDefined() || !intersectIntervals(interval_, range, common)) return {};
  // The box of the whole curve also holds a piece too short to be one.
  KgeNurbsArrays piece;
  const bool isPiece = (common.lower > startKnot() || common.upper < endKnot()) &&
                       extractPiece(definition_, common.lower, common.upper, piece, knotTol_);
  const Points& points = isPiece ? piece.points : definition_.points;
  if (!frame) return controlBox(points);
  const KyGeMatrix3d toFrame = frame->inverse();
  KgeBox3d box;
  // The points are moved into the frame before they are boxed. Boxing first and turning the box
  // would give a larger one.
  for (const KyGePoint3d& point : points) box.add(kgeTransformPointProjective3d(point, toFrame));
  return box;
}

KgeNurbCurve3d KgeNurbCurve3d::arraysToCurve(KgeNurbsArrays arrays, bool isPeriodic) const {
  KgeNurbCurve3d curve(dimension_);
  // If the arrays are refused, the result is an empty curve.
  curve.setDefinition(degree_, std::move(arrays), isPeriodic, true, knotTol_);
  return curve;
}

void KgeNurbCurve3d::split(double param, std::unique_ptr<KgeNurbCurve3d>& left,
                           std::unique_ptr<KgeNurbCurve3d>& right) const {
  left = nullptr;
  right = nullptr;
  // Written as a negation so that NaN gives no pieces either.
  if (!isDefined() || !(param >= startKnot() - knotTol_ && param <= endKnot() + knotTol_)) return;
  KgeNurbsArrays before, after;
  if (splitArrays(definition_, param, before, after, knotTol_)) {
    left = std::make_unique<KgeNurbCurve3d>(arraysToCurve(std::move(before)));
    right = std::make_unique<KgeNurbCurve3d>(arraysToCurve(std::move(after)));
  } else {
    // No cut was made, so the whole curve goes to the side where it lies: right of a cut at the
    // start, left of one at the end. It covers all the knots, whatever the range of this curve.
    const bool isAtStart = param - startKnot() < endKnot() - param;
    (isAtStart ? right : left) = std::make_unique<KgeNurbCurve3d>(arraysToCurve(definition_, isPeriodic_));
  }
}

std::vector<KgeNurbCurve3d> KgeNurbCurve3d::splitAtParams(std::span<const double> params) const {
  if (!isDefined()) return {*this};
  std::vector<double> cuts{interval_.lower, interval_.upper};
  // A parameter outside the range falls on one of its ends, which are cuts already.
  for (const double param : params)
    cuts.push_back(std::min(interval_.upper, std::max(interval_.lower, param)));
  std::vector<KgeNurbsArrays> pieces = piecesBetween(definition_, std::move(cuts), knotTol_);
  // Nothing was cut, so the copy keeps its fit data and range, unlike the pieces below.
  if (pieces.size() < 2) return {*this};
  std::vector<KgeNurbCurve3d> curves;
  for (KgeNurbsArrays& piece : pieces) curves.push_back(arraysToCurve(std::move(piece)));
  return curves;
}

double KgeNurbCurve3d::length(double from, double to) const {
  if (!isDefined()) return 0;
  double sum = 0;
  const auto add = [&sum](const KgePiece& piece) {
    sum += lengthOf(piece);
    return true;
  };
  visitEvenPieces(definition_, std::min(from, to), std::max(from, to), definition_.points[0], add);
  return sum;
}

double KgeNurbCurve3d::paramAtLength(double param, double length, bool forward) const {
  const double lower = interval_.lower, upper = interval_.upper;
  if (!isDefined()) return lower;
  param = std::clamp(param, lower, upper);
  // Turns the task into one length measured from the start of the range. From a point at length 4,
  // going back 3 leaves 1 to walk from the start. Nothing left means the start itself, and more
  // than the whole length leaves `found` at the end.
  double rest = this->length(lower, param) + (forward ? length : -length);
  if (!(rest > 0)) return lower;
  double found = upper;
  visitEvenPieces(definition_, lower, upper, definition_.points[0], [&](const KgePiece& piece) {
    const double whole = lengthOf(piece);
    // Whole pieces are used up until the one that holds the target; returning false there ends the
    // visit.
    if (whole < rest) {
      rest -= whole;
      return true;
    }
    const auto beyond = [&](double reached) {
      // The length still too much or too little, and its derivative, which is the speed at that
      // place.
      return std::pair(lengthOf(piece, 0, reached) - rest, evalBezier(piece.points, reached)[1].length());
    };
    constexpr double kPrecision = 1e-14;
    // The root is a fraction of the piece from 0 to 1, so it is scaled to the parameters of the
    // piece.
    found = piece.from + (piece.to - piece.from) * findRoot(0, 1, kPrecision, beyond);
    return false;
  });
  return found;
}

void KgeNurbCurve3d::visitSamples(double from, double to, double approximation,
                                  const VisitSample& visit) const {
  if (!isDefined() || !std::isfinite(from) || !std::isfinite(to)) return;
  const double tolerance = sampleTolerance(definition_, approximation);
  Sampler sampler(definition_, tolerance, visit);
  const double start = startParam(), end = endParam(), turn = end - start;
  const bool isWithin = start - knotTol_ <= from && from <= to && to <= end + knotTol_;
  if (isWithin || !isClosedByPoints(KyGeTol(tolerance))) {
    // On an open curve `to` may lie before `from`; the samples then run backwards.
    from = std::clamp(from, start, end);
    sampler.visitPoint(from);
    sampler.visitPiece(from, std::clamp(to, start, end));
    return;
  }
  // Round a closed curve, from one turn into the next: once at most.
  if (to < from) to += std::ceil((from - to) / turn) * turn;
  // Shifts `from` into the first turn. With knots from 0 to 4, 9 to 10 is sampled as 1 to 2 with 8
  // added to the reported parameters, and 3 to 1 has become 3 to 5 by now.
  const double turns = std::floor((from - start) / turn) * turn;
  from -= turns;
  to = std::min(to - turns, from + turn);
  sampler.setTurns(turns);
  sampler.visitPoint(from);
  sampler.visitPiece(from, std::min(to, end));
  if (to <= end) return;
  // The rest lies behind the seam: 3 to 5 goes on from 0 to 1, reported as 4 to 5. The seam point
  // was the end of the piece before and isn't repeated.
  sampler.setTurns(turns + turn);
  sampler.visitPiece(start, to - turn);
}

void KgeNurbCurve3d::getSamplePoints(double from, double to, double approximation,
                                     KyArray<KyGePoint3d>& points, KyArray<double>* params) const {
  visitSamples(from, to, approximation, [&](const KyGePoint3d& point, double param) {
    points.append(point);
    if (params) params->append(param);
  });
}
