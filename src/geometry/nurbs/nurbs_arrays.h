#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "geometry/basics/kernel_box.h"

// The numbers of a NURBS, in two forms. With n control points and degree p there are n + p + 1 knots, and the
// curve runs from knot p to knot n. Control points are as drawn, not multiplied by their weights.

// A parameter no farther than this from a knot stands for that knot, unless a curve says otherwise.
inline constexpr double kgeKnotTol = 1e-9;

// No curve has a higher degree, so whatever an evaluation needs fits on the stack.
inline constexpr int32_t kgeMaxDegree = 32;

// The numbers of a NURBS that belong to someone else. Without weights all are 1.
struct KgeNurbsView {
  std::span<const double> knots;
  std::span<const KyGePoint3d> points;
  std::span<const double> weights;

  int32_t degree() const { return static_cast<int32_t>(knots.size() - points.size()) - 1; }
  double startKnot() const { return knots[degree()]; }
  double endKnot() const { return knots[points.size()]; }
};

// The numbers of a NURBS, as the owner of them.
struct KgeNurbsArrays {
  std::vector<double> knots;
  std::vector<KyGePoint3d> points;
  std::vector<double> weights;

  operator KgeNurbsView() const { return {knots, points, weights}; }
};

// The box around control points. It holds their curve, but isn't tight.
inline KgeBox3d controlBox(std::span<const KyGePoint3d> points) { return KgeBox3d(points); }
