#pragma once

#include <algorithm>
#include <cmath>
#include <limits>
#include <span>

#include "geometry/basics/values.h"

// Whether x and y are finite. The height of a point in space doesn't count.
template <class Point>
inline bool isFiniteInPlane(const Point& point) {
  return std::isfinite(point.x) && std::isfinite(point.y);
}
template <class Point>
bool areFiniteInPlane(std::span<const Point> points) {
  return std::all_of(points.begin(), points.end(), [](const Point& point) { return isFiniteInPlane(point); });
}

// An upright rectangle, its smaller coordinates first.
struct QvRect {
  double x0 = 0, y0 = 0, x1 = 0, y1 = 0;

  // Corners in any order.
  static constexpr QvRect between(const KyGePoint2d& a, const KyGePoint2d& b) {
    return {std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)};
  }
  // The empty rectangle to begin with: it grows into the box of all that is added.
  static constexpr QvRect nothing() { return {kNoEnd, kNoEnd, -kNoEnd, -kNoEnd}; }
  static constexpr QvRect everything() { return {-kNoEnd, -kNoEnd, kNoEnd, kNoEnd}; }
  static constexpr QvRect around(std::span<const KyGePoint2d> points) {
    QvRect box = nothing();
    for (const KyGePoint2d& point : points) box.add(point);
    return box;
  }

  constexpr KyGePoint2d min() const { return {x0, y0}; }
  constexpr KyGePoint2d max() const { return {x1, y1}; }
  // True also when a coordinate is no number. The box of a point or of a level line is not empty.
  constexpr bool isEmpty() const { return !(x0 <= x1 && y0 <= y1); }

  constexpr void add(const QvRect& r) {
    *this = {std::min(x0, r.x0), std::min(y0, r.y0), std::max(x1, r.x1), std::max(y1, r.y1)};
  }
  constexpr void add(const KyGePoint2d& p) { add(QvRect{p.x, p.y, p.x, p.y}); }
  constexpr QvRect cutTo(const QvRect& r) const {
    return {std::max(x0, r.x0), std::max(y0, r.y0), std::min(x1, r.x1), std::min(y1, r.y1)};
  }
  constexpr QvRect widened(double by) const { return {x0 - by, y0 - by, x1 + by, y1 + by}; }
  // The upright box of the four corners under the matrix.
  constexpr QvRect mapped(const KyGeMatrix2d& matrix) const {
    QvRect box = between(matrix * min(), matrix * max());
    box.add(between(matrix * KyGePoint2d(x0, y1), matrix * KyGePoint2d(x1, y0)));
    return box;
  }

  // The border belongs to the rectangle.
  constexpr bool holds(const KyGePoint2d& p) const {
    return x0 <= p.x && p.x <= x1 && y0 <= p.y && p.y <= y1;
  }
  constexpr bool holds(const QvRect& r) const { return x0 <= r.x0 && r.x1 <= x1 && y0 <= r.y0 && r.y1 <= y1; }
  constexpr bool touches(const QvRect& r) const {
    return x0 <= r.x1 && r.x0 <= x1 && y0 <= r.y1 && r.y0 <= y1;
  }
  // Like `touches`, but a common border is not enough.
  constexpr bool overlaps(const QvRect& r) const {
    return (x0 < r.x1) & (r.x0 < x1) & (y0 < r.y1) & (r.y0 < y1);
  }

 private:
  static constexpr double kNoEnd = std::numeric_limits<double>::infinity();
};

// A box in the plane that grows with what it is given. It can have a range of x and none of y.
class QvExtents {
 public:
  QvExtents() = default;
  // The corners are kept as given, in order or not.
  QvExtents(const KyGePoint2d& min, const KyGePoint2d& max) : min_(min), max_(max), isValid_{true, true} {}
  void set(const KyGePoint2d& min, const KyGePoint2d& max) { *this = {min, max}; }

  void addX(double x) { add(0, x); }
  void addY(double y) { add(1, y); }
  void addPoint(const KyGePoint2d& point) {
    addX(point.x);
    addY(point.y);
  }
  void addPoint(const KyGePoint3d& point) { addPoint(point.convertXYPlanar2d()); }
  // Does nothing for a box that isn't valid.
  void addExt(const QvExtents& other) {
    if (!other.isValid()) return;
    addPoint(other.min_);
    addPoint(other.max_);
  }

  bool isValid() const { return isValid_[0] && isValid_[1]; }
  void setInValid() { isValid_[0] = isValid_[1] = false; }
  KyGePoint2d minPoint() const { return min_; }
  KyGePoint2d maxPoint() const { return max_; }

 private:
  void add(int axis, double value) {
    min_[axis] = isValid_[axis] ? std::min(min_[axis], value) : value;
    max_[axis] = isValid_[axis] ? std::max(max_[axis], value) : value;
    isValid_[axis] = true;
  }

  KyGePoint2d min_, max_;
  bool isValid_[2] = {false, false};
};
