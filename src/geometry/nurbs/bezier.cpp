/*
 * Turns the spans of a NURBS into pieces with control points of their own, splits these until they
 * run evenly, and evaluates and measures them. `visitEvenPieces` drives the work: each span that
 * isn't empty goes through `bezierOfSpan`, then `visitHalves` cuts it until `isUneven` is content.
 * `cutBezier` does the trimming as well as the halving. Points stay multiplied by their weights
 * throughout, so blending is linear; the division by the weight comes last, in `ratDerivs` for
 * derivatives.
 */
#include "geometry/nurbs/bezier.h"

#include <algorithm>
#include <cmath>

#include "geometry/basics/quadrature.h"

// Solves the product rule for the plain point: each order subtracts the terms that contain lower
// derivatives, then divides by the weight. Orders must therefore be filled upwards. For order 2
// that is (P'' - 2w'C' - w''C) / w. At least one weighted point is needed, with a weight other
// than 0.
void ratDerivs(std::span<const KgeWeightedPoint> weighted, std::span<KyGeVector3d> derivatives) {
  for (size_t order = 0; order < derivatives.size(); ++order) {
    KyGeVector3d sum;
    if (order < weighted.size()) sum = {weighted[order].x, weighted[order].y, weighted[order].z};
    for (size_t i = 1; i <= order && i < weighted.size(); ++i)
      sum -= derivatives[order - i] * (binomial(order, i) * weighted[i].weight);
    derivatives[order] = sum / weighted[0].weight;
  }
}

void bezierOfSpan(const KgeNurbsView& curve, int32_t span, double from, double to, const KyGePoint3d& origin,
                  std::span<KgeWeightedPoint> piece) {
  const int32_t degree = curve.degree();
  const double* knots = &curve.knots[span];
  const double start = knots[0], length = knots[1] - start;
  for (int32_t i = 0; i <= degree; ++i) {
    const int32_t point = span - degree + i;
    piece[i] = {(curve.points[point] - origin).asPoint(), curve.weights.empty() ? 1 : curve.weights[point]};
  }
  // Blends the points as if the start of the span were inserted as a knot until it is there as often as the
  // degree, and then the end.
  for (int32_t level = 1; level < degree; ++level) {
    // Works in place: `i` rises because each point needs its right neighbour from the level
    // before. With degree 2 and knots 1 apart, the first point moves to the middle between the
    // first two.
    for (int32_t i = 0; i < degree - level; ++i) {
      const double low = knots[i + level - degree];
      piece[i] = lerp(piece[i], piece[i + 1], (start - low) / (knots[i + 1] - low));
    }
  }
  for (int32_t level = 1; level < degree; ++level) {
    // Here `i` falls, since each point needs its left neighbour as it was before this level.
    for (int32_t i = degree; i > level; --i)
      piece[i] = lerp(piece[i - 1], piece[i], length / (knots[i + 1 - level] - start));
  }
  KgePiecePoints rest;
  if (to < knots[1]) cutBezier(piece, (to - start) / length, piece, rest);
  // The first cut has already shortened the piece, so this parameter is measured against the new
  // end. For a span from 0 to 4 trimmed to 1 and 3, the cuts are at 3/4 and then at 1/3.
  if (from > start) cutBezier(piece, (from - start) / (std::min(to, knots[1]) - start), rest, piece);
}

std::array<KyGeVector3d, 3> evalBezier(std::span<const KgeWeightedPoint> piece, double param) {
  KgePiecePoints points;
  std::copy(piece.begin(), piece.end(), points.begin());
  // The last three points of the blending hold the second derivative, the last two the first.
  const double degree = static_cast<double>(piece.size() - 1);
  std::array<KgeWeightedPoint, 3> weighted;
  // A piece of two points never gets to a count of 3, so this stays 0.
  weighted[2] = {0, 0, 0, 0};
  for (size_t count = piece.size(); count > 1; --count) {
    // Must be read before the points are blended further. The derivatives are by the piece's own
    // parameter from 0 to 1, not by that of the curve.
    if (count == 3) weighted[2] = (points[0] - points[1] * 2 + points[2]) * (degree * (degree - 1));
    if (count == 2) weighted[1] = (points[1] - points[0]) * degree;
    for (size_t i = 0; i + 1 < count; ++i) points[i] = lerp(points[i], points[i + 1], param);
  }
  weighted[0] = points[0];
  std::array<KyGeVector3d, 3> derivatives;
  ratDerivs(weighted, derivatives);
  return derivatives;
}

void cutBezier(std::span<const KgeWeightedPoint> piece, double param, std::span<KgeWeightedPoint> left,
               std::span<KgeWeightedPoint> right) {
  // Copying first lets `left` share storage with the piece, which isn't read again. `left` and
  // `right` must not overlap each other.
  if (piece.data() != right.data()) std::copy(piece.begin(), piece.end(), right.begin());
  for (size_t last = piece.size() - 1, i = 0; i <= last; ++i) {
    // The first point of each blending level belongs to the left part, while the last one stays
    // behind in `right`. Points a and b cut at 1/4 give a and a + (b - a) / 4 on the left, and
    // that same point and b on the right.
    left[i] = right[0];
    for (size_t j = 0; j < last - i; ++j) right[j] = lerp(right[j], right[j + 1], param);
  }
}

namespace {

// Whether the curve turns back, slows down or changes its weight by much. Not when it is too short to matter,
// or no numbers.
bool isUneven(std::span<const KgeWeightedPoint> points, double curveSize) {
  const KyGeVector3d whole = points.back().point() - points.front().point();
  // A third of the average advance along the line between the ends. With four points and ends 9
  // apart, each step must advance by at least 1, where the average is 3.
  const double least = whole.lengthSqrd() / (3 * static_cast<double>(points.size() - 1));
  const double shortest = 1e-10 * curveSize;
  bool isLong = false, isUnsteady = false;
  for (size_t i = 1; i < points.size(); ++i) {
    const KyGeVector3d step = points[i].point() - points[i - 1].point();
    isLong |= step.lengthSqrd() > shortest * shortest;
    isUnsteady |= step.dotProduct(whole) < least || points[i].weight > 2 * points[i - 1].weight ||
                  points[i - 1].weight > 2 * points[i].weight;
  }
  return isLong && isUnsteady;
}

bool visitHalves(const KgePiece& piece, int depth, const std::function<bool(const KgePiece&)>& visit) {
  constexpr int kMaxDepth = 40;
  // The depth limit ends the recursion where halving never makes a piece even, as at a sharp turn.
  if (depth == kMaxDepth || !isUneven(piece.points, piece.curveSize)) return visit(piece);
  KgePiecePoints left, right;
  const size_t count = piece.points.size();
  const double middle = (piece.from + piece.to) / 2;
  cutBezier(piece.points, 0.5, left, right);
  // The left half goes first to keep the order along the curve, and a false answer skips the right
  // one. The points live in this call's arrays, so `visit` must not keep the span.
  return visitHalves({std::span(left).first(count), piece.from, middle, piece.curveSize}, depth + 1, visit) &&
         visitHalves({std::span(right).first(count), middle, piece.to, piece.curveSize}, depth + 1, visit);
}

}  // namespace

void visitEvenPieces(const KgeNurbsView& curve, double from, double to, const KyGePoint3d& origin,
                     const std::function<bool(const KgePiece&)>& visit) {
  const double curveSize = controlBox(curve.points).longestSide();
  KgePiecePoints points;
  const std::span<KgeWeightedPoint> piece = std::span(points).first(curve.degree() + 1);
  for (size_t span = curve.degree(); span < curve.points.size() && curve.knots[span] < to; ++span) {
    const double start = std::max(from, curve.knots[span]), end = std::min(to, curve.knots[span + 1]);
    // Repeated knots give a span of no length, by which `bezierOfSpan` would divide. Spans that
    // end before `from` drop out here too.
    if (!(start < end)) continue;
    bezierOfSpan(curve, static_cast<int32_t>(span), start, end, origin, piece);
    if (!visitHalves({piece, start, end, curveSize}, 0, visit)) return;
  }
}

double lengthOf(const KgePiece& piece, double from, double to) {
  const std::span<const KgeWeightedPoint> points = piece.points;
  const size_t degree = points.size() - 1;
  const double tolerance = 1e-8 * piece.curveSize;
  const bool isRational = std::any_of(
      points.begin(), points.end(), [&](const KgeWeightedPoint& p) { return p.weight != points[0].weight; });
  double length = 0;
  if (isRational) {
    const auto speed = [&](double param) { return evalBezier(points, param)[1].length(); };
    length = integrate(speed, from, to, tolerance);
  } else {
    // The derivative is a curve of its own, one degree lower. Its control points get their binomials here.
    std::array<KgeWeightedPoint, kgeMaxDegree> slopes;
    // Equal weights cancel out, so one division by the common weight is enough. For degree 3 and
    // weight 1 the factors are 3, 6 and 3.
    double factor = static_cast<double>(degree) / points[0].weight;
    for (size_t i = 0; i < degree; ++i) {
      slopes[i] = (points[i + 1] - points[i]) * factor;
      factor *= static_cast<double>(degree - 1 - i) / static_cast<double>(i + 1);
    }
    const auto speed = [&](double param) {
      KgeWeightedPoint sum = slopes[0];
      double power = 1;
      // Sums slopes[i] * t^i * (1 - t)^(degree - 1 - i) in one pass: each round multiplies the
      // earlier terms by another 1 - t, while `power` grows to t^i.
      for (size_t i = 1; i < degree; ++i) sum = sum * (1 - param) + slopes[i] * (power *= param);
      return std::sqrt(sum.x * sum.x + sum.y * sum.y + sum.z * sum.z);
    };
    length = integrate(speed, from, to, tolerance);
  }
  return std::isfinite(length) ? length : 0;
}
