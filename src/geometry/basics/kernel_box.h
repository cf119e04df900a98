#pragma once

#include <algorithm>
#include <limits>
#include <span>

#include "geometry/basics/values.h"

// An axis-aligned box. It starts empty, with its minimum above its maximum, and the first point given to it
// becomes both corners.
template <class Point>
struct KgeBox {
  static constexpr int kAxes = sizeof(Point) / sizeof(double);

  Point min, max;

  constexpr KgeBox() {
    for (int axis = 0; axis < kAxes; ++axis) {
      min[axis] = 1e20;
      max[axis] = -1e20;
    }
  }
  constexpr explicit KgeBox(std::span<const Point> points) : KgeBox() {
    for (const Point& point : points) add(point);
  }

  static constexpr KgeBox everywhere() {
    KgeBox box;
    for (int axis = 0; axis < kAxes; ++axis) {
      box.min[axis] = -std::numeric_limits<double>::infinity();
      box.max[axis] = std::numeric_limits<double>::infinity();
    }
    return box;
  }

  constexpr bool isEmpty() const {
    for (int axis = 0; axis < kAxes; ++axis) {
      if (max[axis] < min[axis]) return true;
    }
    return false;
  }
  // The length of the longest side; 0 for an empty box.
  constexpr double longestSide() const {
    double longest = 0;
    for (int axis = 0; axis < kAxes; ++axis) longest = std::max(longest, max[axis] - min[axis]);
    return longest;
  }
  // Coordinates that are not a number change nothing.
  constexpr void add(const Point& point) { add(point, point); }
  constexpr void add(const KgeBox& box) { add(box.min, box.max); }

 private:
  constexpr void add(const Point& low, const Point& high) {
    for (int axis = 0; axis < kAxes; ++axis) {
      if (low[axis] < min[axis]) min[axis] = low[axis];
      if (high[axis] > max[axis]) max[axis] = high[axis];
    }
  }
};
using KgeBox2d = KgeBox<KyGePoint2d>;
using KgeBox3d = KgeBox<KyGePoint3d>;

// The box around a box that went through the matrix. One without an end somewhere still has none.
constexpr KgeBox2d kgeMapped(const KgeBox2d& box, const KyGeMatrix2d& matrix) {
  if (box.isEmpty()) return box;
  KgeBox2d mapped;
  for (int row = 0; row < 2; ++row) {
    mapped.min[row] = mapped.max[row] = matrix(row, 2);
    for (int column = 0; column < 2; ++column) {
      const double factor = matrix(row, column);
      if (factor == 0) continue;
      const auto [low, high] = std::minmax({factor * box.min[column], factor * box.max[column]});
      mapped.min[row] += low;
      mapped.max[row] += high;
    }
    if (!(mapped.min[row] <= mapped.max[row])) return KgeBox2d::everywhere();
  }
  return mapped;
}

// The distance of a point from a box; 0 inside.
inline double kgeDistancePointBox3d(const KgeBox3d& box, const KyGePoint3d& point) {
  KyGeVector3d gap;
  for (int axis = 0; axis < 3; ++axis)
    gap[axis] = std::max({0.0, box.min[axis] - point[axis], point[axis] - box.max[axis]});
  return gap.length();
}
