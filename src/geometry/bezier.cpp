#include "geometry/bezier.h"

#include <algorithm>
#include <cmath>

#include "geometry/quadrature.h"

void divideByWeight(std::span<const KgeWeightedPoint> weighted, std::span<KyGeVector3d> derivatives) {
  for (size_t order = 0; order < derivatives.size(); ++order) {
    KyGeVector3d sum;
    if (order < weighted.size()) sum = {weighted[order].x, weighted[order].y, weighted[order].z};
    double ways = 1;
    for (size_t i = 1; i <= order && i < weighted.size(); ++i) {
      ways *= static_cast<double>(order + 1 - i) / static_cast<double>(i);
      sum -= derivatives[order - i] * (ways * weighted[i].weight);
    }
    derivatives[order] = sum / weighted[0].weight;
  }
}

void bezierOfSpan(const KgeNurbsView& curve, int32_t span, const KyGePoint3d& origin,
                  std::span<KgeWeightedPoint> piece) {
  const int32_t degree = curve.degree();
  const double* knots = &curve.knots[span];
  const double start = knots[0], length = knots[1] - start;
  for (int32_t i = 0; i <= degree; ++i) {
    const int32_t point = span - degree + i;
    piece[i] = {(curve.points[point] - origin).asPoint(), curve.weights.empty() ? 1 : curve.weights[point]};
  }
  // As if the start of the span were inserted until it is there as often as the degree, and then the end.
  for (int32_t level = 1; level < degree; ++level) {
    for (int32_t i = 0; i < degree - level; ++i) {
      const double low = knots[i + level - degree];
      piece[i] = lerp(piece[i], piece[i + 1], (start - low) / (knots[i + 1] - low));
    }
  }
  for (int32_t level = 1; level < degree; ++level) {
    for (int32_t i = degree; i > level; --i)
      piece[i] = lerp(piece[i - 1], piece[i], length / (knots[i + 1 - level] - start));
  }
}

std::array<KyGeVector3d, 3> evalBezier(std::span<const KgeWeightedPoint> piece, double param) {
  std::array<KgeWeightedPoint, kgeMaxDegree + 1> points;
  std::copy(piece.begin(), piece.end(), points.begin());
  // The last three points of the blending hold the second derivative, the last two the first.
  const double degree = static_cast<double>(piece.size() - 1);
  std::array<KgeWeightedPoint, 3> weighted;
  weighted[2] = {0, 0, 0, 0};
  for (size_t count = piece.size(); count > 1; --count) {
    if (count == 3) weighted[2] = (points[0] - points[1] * 2 + points[2]) * (degree * (degree - 1));
    if (count == 2) weighted[1] = (points[1] - points[0]) * degree;
    for (size_t i = 0; i + 1 < count; ++i) points[i] = lerp(points[i], points[i + 1], param);
  }
  weighted[0] = points[0];
  std::array<KyGeVector3d, 3> derivatives;
  divideByWeight(weighted, derivatives);
  return derivatives;
}

void cutBezier(std::span<const KgeWeightedPoint> piece, double param, std::span<KgeWeightedPoint> left,
               std::span<KgeWeightedPoint> right) {
  if (piece.data() != right.data()) std::copy(piece.begin(), piece.end(), right.begin());
  for (size_t last = piece.size() - 1, i = 0; i <= last; ++i) {
    left[i] = right[0];
    for (size_t j = 0; j < last - i; ++j) right[j] = lerp(right[j], right[j + 1], param);
  }
}

double bezierLength(std::span<const KgeWeightedPoint> piece, double from, double to) {
  const size_t degree = piece.size() - 1;
  const bool isRational = std::any_of(piece.begin(), piece.end(),
                                      [&](const KgeWeightedPoint& p) { return p.weight != piece[0].weight; });
  double polygon = 0;
  for (size_t i = 0; i < degree; ++i) polygon += (piece[i + 1].point() - piece[i].point()).length();
  const double tolerance = 1e-6 * polygon;
  double length = 0;
  if (isRational) {
    const auto speed = [&](double param) { return evalBezier(piece, param)[1].length(); };
    length = KyGe::integrate(speed, from, to, tolerance);
  } else {
    // The derivative is a curve of its own, one degree lower. Its control points get their binomials here.
    std::array<KgeWeightedPoint, kgeMaxDegree> slopes;
    double factor = static_cast<double>(degree) / piece[0].weight;
    for (size_t i = 0; i < degree; ++i) {
      slopes[i] = (piece[i + 1] - piece[i]) * factor;
      factor *= static_cast<double>(degree - 1 - i) / static_cast<double>(i + 1);
    }
    const auto speed = [&](double param) {
      KgeWeightedPoint sum = slopes[0];
      double power = 1;
      for (size_t i = 1; i < degree; ++i) sum = sum * (1 - param) + slopes[i] * (power *= param);
      return std::sqrt(sum.x * sum.x + sum.y * sum.y + sum.z * sum.z);
    };
    length = KyGe::integrate(speed, from, to, tolerance);
  }
  return std::isfinite(length) ? length : 0;
}
