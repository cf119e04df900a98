#pragma once

#include <vector>

// A real polynomial. Values within 1e-6 of zero count as zero, so coefficients should be about 1 in size.
class QvBaseMultinomial {
 public:
  using Roots = std::vector<double>;

  // Takes the coefficients by rising powers.
  explicit QvBaseMultinomial(std::vector<double> coefficients) : c_(std::move(coefficients)) {}
  QvBaseMultinomial(double c0, double c1, double c2) : c_{c0, c1, c2} {}
  QvBaseMultinomial(double c0, double c1, double c2, double c3, double c4) : c_{c0, c1, c2, c3, c4} {}

  // The degree; -1 without coefficients.
  int degree() const { return static_cast<int>(c_.size()) - 1; }
  void setDegree(int degree) { c_.resize(degree < 0 ? 0 : degree + 1); }
  double evaluate(double x) const;
  QvBaseMultinomial derivative() const;

  bool isEqual(const QvBaseMultinomial& other) const { return c_ == other.c_; }
  bool isNotEqual(const QvBaseMultinomial& other) const { return !isEqual(other); }
  void assign(const QvBaseMultinomial& other) { c_ = other.c_; }
  void scale(double factor);
  void multiply(const QvBaseMultinomial& other);

  // Drops leading coefficients that are zero and replaces `roots`. Finds none below degree 2 or above 4.
  bool solve(Roots& roots);
  // Each appends the roots of a polynomial of just that degree, and answers whether the list holds any.
  bool solveQuadratic(Roots& roots) const;
  bool solveCubic(Roots& roots) const;
  bool solveQuartic(Roots& roots) const;

  // Finds a root between two places by halving. False when the sign is the same at both.
  bool bisect(double* root, double lo, double hi) const;
  // Appends all roots between two places in rising order; a double root comes twice.
  bool rootsInInterval(Roots& roots, double lo, double hi) const;

 private:
  bool solveWithRootAtZero(Roots& roots) const;

  std::vector<double> c_;
};
