#pragma once

#include "geometry/nurbs_arrays.h"

// One knot span of a NURBS as a curve of its own. It has degree + 1 control points; they hold the curve
// between them and close in on it when it is halved.

// A control point multiplied by its weight, and the weight.
struct KgeWeightedPoint {
  double x, y, z, weight;

  KyGePoint3d point() const { return {x / weight, y / weight, z / weight}; }
};

// The span from the knot with this index to the next one, which must lie behind it.
void bezierOfSpan(const KgeNurbsView& curve, int32_t span, std::span<KgeWeightedPoint> piece);

// Each half has as many points as the piece; `left` may be the piece itself.
void halveBezier(std::span<const KgeWeightedPoint> piece, std::span<KgeWeightedPoint> left,
                 std::span<KgeWeightedPoint> right);

// Between two fractions of the piece's parameters, right to 1e-9 of the length. 0 when that isn't finite.
double bezierLength(std::span<const KgeWeightedPoint> piece, double from, double to);
