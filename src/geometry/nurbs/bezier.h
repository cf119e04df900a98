#pragma once

#include <array>
#include <functional>

#include "geometry/nurbs/nurbs_arrays.h"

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

// In how many ways `k` of `n` can be chosen.
constexpr double binomial(size_t n, size_t k) {
  double ways = k <= n;
  for (size_t i = 0; i < k && i < n; ++i)
    ways = ways * static_cast<double>(n - i) / static_cast<double>(i + 1);
  return ways;
}

// Turns the derivatives of a weighted point, the first being the point itself, into those of the point. Those
// that aren't given are 0.
void ratDerivs(std::span<const KgeWeightedPoint> weighted, std::span<KyGeVector3d> derivatives);

// A piece of a NURBS within one knot span, as a curve of its own with a parameter from 0 to 1. It has degree
// + 1 control points; they hold the curve between them and close in on it when it is cut.

// Room for the control points of any piece.
using KgePiecePoints = std::array<KgeWeightedPoint, kgeMaxDegree + 1>;

// The piece between two parameters in the span from the knot with this index to the next one, which must lie
// after it. Its points are counted from `origin`.
void bezierOfSpan(const KgeNurbsView& curve, int32_t span, double from, double to, const KyGePoint3d& origin,
                  std::span<KgeWeightedPoint> piece);

// The point of a piece at a parameter, its first and its second derivative.
std::array<KyGeVector3d, 3> evalBezier(std::span<const KgeWeightedPoint> piece, double param);

// Cuts a piece at a parameter. Each part has as many points as the piece; either may be the piece itself.
void cutBezier(std::span<const KgeWeightedPoint> piece, double param, std::span<KgeWeightedPoint> left,
               std::span<KgeWeightedPoint> right);

struct KgePiece {
  std::span<const KgeWeightedPoint> points;
  double from, to;   // of the whole curve
  double curveSize;  // the longest side of the whole curve's box
};

// Cuts the curve between two parameters into pieces that run evenly: whatever happens in one shows at a few
// places of it. Hands them to `visit`, in order, until that answers false. Their points are counted from
// `origin`.
void visitEvenPieces(const KgeNurbsView& curve, double from, double to, const KyGePoint3d& origin,
                     const std::function<bool(const KgePiece&)>& visit);

// The length of an even piece between two of its parameters. 0 when that isn't finite.
double lengthOf(const KgePiece& piece, double from = 0, double to = 1);
