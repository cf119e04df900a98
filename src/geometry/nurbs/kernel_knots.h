#pragma once

#include "geometry/nurbs/nurbs_arrays.h"

// Knots, with the distance within which a parameter stands for one of them.
class KgeKnotVector {
 public:
  explicit KgeKnotVector(double tolerance = kgeKnotTol) : tolerance_(tolerance) {}
  explicit KgeKnotVector(std::vector<double> knots, double tolerance = kgeKnotTol)
      : knots_(std::move(knots)), tolerance_(tolerance) {}
  void set(int32_t count, const double* knots, double tolerance) {
    *this = KgeKnotVector(std::vector<double>(knots, knots + count), tolerance);
  }

  const std::vector<double>& knots() const { return knots_; }
  // Null without knots.
  const double* data() const { return isEmpty() ? nullptr : knots_.data(); }
  int32_t length() const { return static_cast<int32_t>(knots_.size()); }
  bool isEmpty() const { return knots_.empty(); }
  // The knot must exist.
  double knotAt(int32_t index) const { return knots_[index]; }
  double first() const { return knots_.front(); }
  double last() const { return knots_.back(); }
  double tolerance() const { return tolerance_; }
  void setTolerance(double tolerance) { tolerance_ = tolerance; }

  // New knots are 0.
  void resize(int32_t count) { knots_.resize(count); }
  // Inserts a knot in order, but never before the first one.
  KgeKnotVector& insertSorted(double knot);
  // Takes a knot out. Nothing happens when there is none with this index.
  void removeAt(int32_t index);

 private:
  std::vector<double> knots_;
  double tolerance_;
};

// A span is known by the index of the knot at which it starts.

// The span of a parameter, or the first or last one beyond the curve, and how many knots lie within `tol`.
void findSpanMult(double param, int32_t degree, std::span<const double> knots, int32_t& span,
                  int32_t& multiplicity, double tol);
// The span of a parameter; -1 when it lies more than 1e-10 beyond the curve.
int32_t findSpan(double param, const KgeKnotVector& knots, int32_t degree);
// Whether both ends have degree + 1 knots, each within `tol` of the next.
bool isClamped(std::span<const double> knots, int32_t degree, double tol);
