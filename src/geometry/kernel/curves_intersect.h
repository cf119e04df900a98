#pragma once

#include "geometry/kernel/kernel_curve.h"

class KgeEllipArc;

// Finds the common points of an elliptical arc and a straight curve, a circular arc or another elliptical
// arc. Curves that miss each other by no more than `equalPoint` still meet. Every other pair has none here,
// nor have curves that coincide. Takes no memory.
class KgeCurvesIntersect {
 public:
  // The index is 0 or 1. The curve stays the caller's.
  void setCurve(int32_t index, const KgeCurve* curve) { curves_[index] = curve; }
  void setTolerance(const KyGeTol& tol) { tol_ = tol; }
  // Whether there is any point.
  bool intersect();

  std::span<const KyGePoint2d> points() const { return {points_.data(), count_}; }
  // The parameter of one of the points on the curve with this index.
  double paramOn(int32_t curveIndex, size_t pointIndex) const;

 private:
  template <class Other>
  void addCommonPoints(const KgeEllipArc& arc, const Other& other);

  std::array<const KgeCurve*, 2> curves_{};
  KyGeTol tol_ = kgeTol;
  // Rounding can make more than four: two in each of the seven pieces that are searched, and the four ends.
  std::array<KyGePoint2d, 18> points_;
  size_t count_ = 0;
};
