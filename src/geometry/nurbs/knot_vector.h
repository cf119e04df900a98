#pragma once

#include "geometry/basics/array.h"

// A list of numbers with a tolerance: the knots of a spline, or the bulges of a polyline.
class KyGeKnotVector {
 public:
  KyGeKnotVector() = default;
  KyGeKnotVector(const KyArray<double>& knots, double tolerance) : tolerance_(tolerance) {
    // Unlike a copy, an assignment takes no spare room along.
    knots_ = knots;
  }

  int32_t length() const { return knots_.length(); }
  double& operator[](int32_t index) { return knots_[index]; }
  double operator[](int32_t index) const { return knots_[index]; }
  // Answers the new length, not the index of the new number.
  int32_t append(double value) { return knots_.append(value) + 1; }

  const KyArray<double>& knots() const { return knots_; }
  double tolerance() const { return tolerance_; }

 private:
  KyArray<double> knots_;
  double tolerance_ = 1e-9;
};
