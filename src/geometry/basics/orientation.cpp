/*
 * Tells which way three points turn: quickly where rounding can't change the sign, exactly where
 * it might. The plain determinant is the answer when it reaches its error bound. Otherwise the
 * same products are summed again, with each difference and product split into a rounded double and
 * what rounding took from it.
 */
#include "geometry/basics/orientation.h"

#include <array>
#include <cmath>

namespace {

// A sum without rounding, as doubles whose digits don't overlap, smallest first.
class ExactSum {
 public:
  void addProduct(double a, double b) {
    const double product = a * b;
    add(std::fma(a, b, -product));
    add(product);
  }
  // The parts don't overlap, so the largest outweighs the rest together and carries the sign of
  // the whole sum.
  double largestPart() const { return count_ ? parts_[count_ - 1] : 0; }

  // What rounding has taken from `sum`, which is a + b.
  static double lostFrom(double sum, double a, double b) {
    const double takenOfB = sum - a;
    return (a - (sum - takenOfB)) + (b - takenOfB);
  }

 private:
  void add(double value) {
    if (value == 0) return;
    size_t kept = 0;
    for (size_t i = 0; i < count_; ++i) {
      const double sum = value + parts_[i], lost = lostFrom(sum, value, parts_[i]);
      // At most one part is written for each one read, so the list can be rewritten in place.
      if (lost != 0) parts_[kept++] = lost;
      value = sum;
    }
    if (value != 0) parts_[kept++] = value;
    count_ = kept;
  }

  // Enough for one determinant: eight products of partial differences, each adding at most two
  // parts.
  std::array<double, 16> parts_;
  size_t count_ = 0;
};

// Each difference is two doubles, of which the second is mostly 0.
double orient2dAdaptive(const KyGePoint2d& a, const KyGePoint2d& b, const KyGePoint2d& c) {
  const auto difference = [](double p, double q) {
    return std::array{p - q, ExactSum::lostFrom(p - q, p, -q)};
  };
  ExactSum sum;
  const auto addProducts = [&sum](const std::array<double, 2>& left, const std::array<double, 2>& right) {
    for (const double p : left) {
      for (const double q : right) {
        if (p != 0 && q != 0) sum.addProduct(p, q);
      }
    }
  };
  addProducts(difference(a.x, c.x), difference(b.y, c.y));
  addProducts(difference(c.y, a.y), difference(b.x, c.x));
  return sum.largestPart();
}

}  // namespace

double orient2d(const KyGePoint2d& a, const KyGePoint2d& b, const KyGePoint2d& c) {
  constexpr double kEpsilon = 0x1p-53, kErrorBound = (3 + 16 * kEpsilon) * kEpsilon;
  const double left = (a.x - c.x) * (b.y - c.y), right = (a.y - c.y) * (b.x - c.x), rounded = left - right;
  return std::abs(rounded) >= kErrorBound * (std::abs(left) + std::abs(right)) ? rounded
                                                                               : orient2dAdaptive(a, b, c);
}
