#pragma once

#include <algorithm>
#include <array>

#include "geometry/nurbs_arrays.h"

// A control point multiplied by its weight, and the weight: in this form rational curves are blended and cut
// like any other.
struct KgeWeightedPoint {
  double x, y, z, weight;

  KgeWeightedPoint() = default;
  KgeWeightedPoint(double x, double y, double z, double weight) : x(x), y(y), z(z), weight(weight) {}
  KgeWeightedPoint(const KyGePoint3d& p, double weight)
      : KgeWeightedPoint(p.x * weight, p.y * weight, p.z * weight, weight) {}
  KyGePoint3d point() const { return {x / weight, y / weight, z / weight}; }

  friend KgeWeightedPoint operator+(const KgeWeightedPoint& a, const KgeWeightedPoint& b) {
    return {a.x + b.x, a.y + b.y, a.z + b.z, a.weight + b.weight};
  }
  friend KgeWeightedPoint operator-(const KgeWeightedPoint& a, const KgeWeightedPoint& b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z, a.weight - b.weight};
  }
  friend KgeWeightedPoint operator*(const KgeWeightedPoint& p, double factor) {
    return {p.x * factor, p.y * factor, p.z * factor, p.weight * factor};
  }
  // A part of the way from one to the other.
  friend KgeWeightedPoint lerp(const KgeWeightedPoint& a, const KgeWeightedPoint& b, double part) {
    return a + (b - a) * part;
  }
};

// From the derivatives of a weighted point, the first being the point itself, to those of the point. Those
// that aren't given are 0.
void divideByWeight(std::span<const KgeWeightedPoint> weighted, std::span<KyGeVector3d> derivatives);

// One knot span of a NURBS as a curve of its own, with a parameter from 0 to 1. It has degree + 1 control
// points; they hold the curve between them and close in on it when it is cut.

// The span from the knot with this index to the next one, which must lie behind it, seen from `origin`.
void bezierOfSpan(const KgeNurbsView& curve, int32_t span, const KyGePoint3d& origin,
                  std::span<KgeWeightedPoint> piece);

// The point, its first and its second derivative.
std::array<KyGeVector3d, 3> evalBezier(std::span<const KgeWeightedPoint> piece, double param);

// Each part has as many points as the piece; either may be the piece itself.
void cutBezier(std::span<const KgeWeightedPoint> piece, double param, std::span<KgeWeightedPoint> left,
               std::span<KgeWeightedPoint> right);

// Between two parameters, right to seven digits at the least. 0 when that isn't finite.
double bezierLength(std::span<const KgeWeightedPoint> piece, double from, double to);

// A knot span as a piece, and what of it lies within an asked range.
struct KgeSpanPart {
  std::span<const KgeWeightedPoint> piece;
  double from, to;
  double startKnot, length;

  // Of the whole curve.
  double paramAt(double param) const { return startKnot + param * length; }
};

// Hands the spans between two parameters of a NURBS to `visit`, in order, until that answers false. They are
// seen from `origin`.
template <class Visit>
void visitSpans(const KgeNurbsView& curve, double from, double to, const KyGePoint3d& origin,
                const Visit& visit) {
  std::array<KgeWeightedPoint, kgeMaxDegree + 1> points;
  const std::span<KgeWeightedPoint> piece = std::span(points).first(curve.degree() + 1);
  for (size_t span = curve.degree(); span < curve.points.size() && curve.knots[span] < to; ++span) {
    const double start = curve.knots[span], length = curve.knots[span + 1] - start;
    if (length == 0 || curve.knots[span + 1] <= from) continue;
    bezierOfSpan(curve, static_cast<int32_t>(span), origin, piece);
    const double first = std::max(0.0, (from - start) / length), last = std::min(1.0, (to - start) / length);
    if (!visit(KgeSpanPart{piece, first, last, start, length})) return;
  }
}
