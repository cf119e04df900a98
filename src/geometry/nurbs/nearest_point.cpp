#include "geometry/nurbs/nearest_point.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "geometry/basics/root.h"
#include "geometry/nurbs/bezier.h"
#include "geometry/nurbs/nurbs_evaluation.h"

namespace {

// How much nearer than the best so far a point must be to be worth looking for.
struct KgeMinimizationBetterBoundSimple {
  double offset, factor;

  double bound(double distance) const { return std::min(distance * factor, distance - offset); }
};

// Finds the point of a curve nearest to a target.
//
// A piece of the curve has a least distance from the target, which its control points tell without any search
// (`leastDistance`). What can't come nearer than the best point so far is left out. The spans that may come
// nearest are searched first. A piece is cut where it seems to come nearest, and both parts are searched in
// the same way.
//
// All points are counted from the target, so that distances are right far from the origin too.
class KgeMinimizationProblem {
 public:
  KgeMinimizationProblem(const KgeNurbsView& curve, const KyGePoint3d& target,
                         const KgeMinimizationBetterBoundSimple& policy)
      : curve_(curve),
        target_(target),
        policy_(policy),
        shortest_(1e-10 * (curve.endKnot() - curve.startKnot())) {}

  KgeNearestPoint between(double from, double to) {
    KgeNurbsEvaluator evaluator(curve_);
    best_ = {from, (evaluator.pointAt(from) - target_).length()};
    updateBest(to, (evaluator.pointAt(to) - target_).length());

    struct Span {
      double leastDistance;
      int32_t index;
      bool operator<(const Span& other) const { return leastDistance > other.leastDistance; }
    };
    std::vector<Span> spans;
    const int32_t degree = curve_.degree();
    for (int32_t span = degree; span < static_cast<int32_t>(curve_.points.size()); ++span) {
      const double start = curve_.knots[span], end = curve_.knots[span + 1];
      if (start == end || end <= from || start >= to) continue;
      const double least =
          kgeDistancePointBox3d(controlBox(curve_.points.subspan(span - degree, degree + 1)), target_);
      if (canImprove(least)) spans.push_back({least, span});
    }
    std::make_heap(spans.begin(), spans.end());
    while (!spans.empty() && canImprove(spans.front().leastDistance)) {
      searchSpan(spans.front().index, from, to);
      std::pop_heap(spans.begin(), spans.end());
      spans.pop_back();
    }
    return best_;
  }

 private:
  void updateBest(double param, double distance) {
    if (distance < best_.distance) best_ = {param, distance};
  }
  // What is nearer only in the last digits doesn't count.
  bool canImprove(double leastDistance) const {
    return leastDistance < policy_.bound(best_.distance * (1 - 1e-14));
  }

  // The square of the distance is a piece of twice the degree, and never below its least control value.
  double leastDistance(std::span<const KgeWeightedPoint> piece) const {
    const size_t degree = piece.size() - 1;
    KgePiecePoints points;
    double factor = 1;
    for (size_t i = 0; i <= degree; ++i) {
      points[i] = piece[i] * factor;
      factor *= static_cast<double>(degree - i) / static_cast<double>(i + 1);
    }
    double least = best_.distance * best_.distance;
    for (size_t sum = 0; sum <= 2 * degree; ++sum) {
      double squares = 0, weights = 0;
      for (size_t i = sum > degree ? sum - degree : 0; i <= std::min(sum, degree); ++i) {
        const KgeWeightedPoint &p = points[i], &q = points[sum - i];
        squares += p.x * q.x + p.y * q.y + p.z * q.z;
        weights += p.weight * q.weight;
      }
      least = std::min(least, squares / weights);
    }
    return std::sqrt(std::max(0.0, least));
  }

  void searchSpan(int32_t span, double from, double to) {
    KgePiecePoints points;
    const std::span<KgeWeightedPoint> piece = std::span(points).first(curve_.degree() + 1);
    from = std::max(from, curve_.knots[span]);
    to = std::min(to, curve_.knots[span + 1]);
    bezierOfSpan(curve_, span, from, to, target_, piece);
    search(piece, from, to);
  }

  void search(std::span<KgeWeightedPoint> piece, double from, double to) {
    updateBest(from, piece.front().point().asVector().length());
    updateBest(to, piece.back().point().asVector().length());
    if (!canImprove(leastDistance(piece)) || to - from < shortest_ || --piecesLeft_ < 0) return;
    double cut = refine(piece, from, to);
    // A cut near an end would leave nearly all of the piece.
    if (!(cut > 0.1 && cut < 0.9)) cut = 0.5;
    const double middle = from + (to - from) * cut;
    KgePiecePoints rest;
    cutBezier(piece, cut, piece, rest);
    search(piece, from, middle);
    search(std::span(rest).first(piece.size()), middle, to);
  }

  // Goes from the middle to where the distance is least, or at least no longer falls.
  double refine(std::span<const KgeWeightedPoint> piece, double from, double to) {
    const auto slope = [&](double at) {
      const auto [point, first, second] = evalBezier(piece, at);
      updateBest(from + (to - from) * at, point.length());
      return std::pair(point.dotProduct(first), first.lengthSqrd() + point.dotProduct(second));
    };
    constexpr double kPrecision = 1e-12;
    constexpr int kMostSteps = 10;
    return findRoot(0, 1, kPrecision, slope, kMostSteps);
  }

  const KgeNurbsView curve_;
  const KyGePoint3d target_;
  const KgeMinimizationBetterBoundSimple policy_;
  const double shortest_;
  KgeNearestPoint best_{};
  int piecesLeft_ = 10000;
};

}  // namespace

KgeNearestPoint kgeClosestPointSearch(const KgeNurbsView& curve, double from, double to,
                                      const KyGePoint3d& target, double tolerance, bool useFactor) {
  return KgeMinimizationProblem(curve, target, {std::abs(tolerance), useFactor ? 0.9 : 1}).between(from, to);
}

bool kgeClosestParamSearch(const KgeNurbsView& curve, const KyGePoint3d& target, double& param,
                           const KyGeInterval* range, const KyGeTol& tol) {
  const double from =
      range && range->isLowerBounded ? std::max(range->lower, curve.startKnot()) : curve.startKnot();
  const double to =
      range && range->isUpperBounded ? std::min(range->upper, curve.endKnot()) : curve.endKnot();
  const KgeNearestPoint nearest = kgeClosestPointSearch(curve, from, to, target, tol.equalPoint() / 2);
  param = nearest.param;
  return nearest.distance < tol.equalPoint();
}
