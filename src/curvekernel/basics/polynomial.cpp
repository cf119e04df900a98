/*
 * Finds the real roots of polynomials in two ways. `solve` uses closed formulas for degrees 2 to
 * 4, where each solver hands a polynomial with a vanishing first or last coefficient to one of
 * lower degree. `rootsInInterval` works for higher degrees too: it splits the interval at the
 * roots of the derivative and halves each piece with `bisect`. Coefficients are stored by rising
 * powers, so the index is the exponent.
 */
#include "curvekernel/basics/polynomial.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "curvekernel/basics/status.h"

namespace {

bool isZero(double value) { return std::abs(value) <= QvBase::kSmall; }
double zeroed(double value) { return isZero(value) ? 0 : value; }

}  // namespace

double QvBaseMultinomial::evaluate(double x) const {
  double value = 0;
  for (int i = degree(); i >= 0; --i) value = value * x + c_[i];
  return value;
}

QvBaseMultinomial QvBaseMultinomial::derivative() const {
  std::vector<double> slope;
  for (int i = 1; i <= degree(); ++i) slope.push_back(i * c_[i]);
  return QvBaseMultinomial(std::move(slope));
}

void QvBaseMultinomial::scale(double factor) {
  for (double& coefficient : c_) coefficient *= factor;
}

void QvBaseMultinomial::multiply(const QvBaseMultinomial& other) {
  // The product is built apart from `c_`, so a polynomial can be multiplied by itself. Without
  // coefficients on either side the result has none.
  std::vector<double> product(c_.empty() || other.c_.empty() ? 0 : degree() + other.degree() + 1);
  for (int i = 0; i <= degree(); ++i) {
    for (int j = 0; j <= other.degree(); ++j) product[i + j] += c_[i] * other.c_[j];
  }
  c_ = std::move(product);
}

bool QvBaseMultinomial::solve(Roots& roots) {
  roots.clear();
  while (!c_.empty() && isZero(c_.back())) c_.pop_back();
  // A solver whose degree doesn't match answers false here, because the list was just cleared, and
  // so passes the polynomial on to the next.
  return solveQuadratic(roots) || solveCubic(roots) || solveQuartic(roots);
}

bool QvBaseMultinomial::solveQuadratic(Roots& roots) const {
  if (degree() != 2) return !roots.empty();
  const double discriminant = c_[1] * c_[1] - 4 * c_[2] * c_[0];
  if (isZero(c_[2])) {
    if (!isZero(c_[1])) roots.push_back(-c_[0] / c_[1]);
  } else if (std::abs(discriminant) < QvBase::kSmall) {
    roots.push_back(-c_[1] / (2 * c_[2]));
  } else if (discriminant > 0) {
    for (const double sign : {1, -1}) roots.push_back((sign * std::sqrt(discriminant) - c_[1]) / (2 * c_[2]));
  }
  return !roots.empty();
}

bool QvBaseMultinomial::solveWithRootAtZero(Roots& roots) const {
  // Without its constant term the polynomial is x times the rest, so dropping the first
  // coefficient divides by x. Zero is then added unless the rest has a root there already.
  const QvBaseMultinomial rest(std::vector(c_.begin() + 1, c_.end()));
  rest.degree() == 2 ? rest.solveQuadratic(roots) : rest.solveCubic(roots);
  if (std::none_of(roots.begin(), roots.end(), isZero)) roots.push_back(0);
  return true;
}

// Cardano's method.
bool QvBaseMultinomial::solveCubic(Roots& roots) const {
  if (degree() != 3) return !roots.empty();
  if (isZero(c_[0])) return solveWithRootAtZero(roots);
  if (isZero(c_[3])) return QvBaseMultinomial(c_[0], c_[1], c_[2]).solveQuadratic(roots);
  const double a = c_[2] / c_[3], b = c_[1] / c_[3], c = c_[0] / c_[3];
  // Putting x = t - a / 3 removes the square term and leaves t^3 + p * t + q = 0. The roots below
  // are values of t, hence `- shift` in each.
  const double p = (3 * b - a * a) / 3, q = (2 * a * a * a - 9 * a * b + 27 * c) / 27, shift = a / 3;
  const double discriminant = p * p * p / 27 + q * q / 4, spread = std::sqrt(std::abs(discriminant));
  if (isZero(discriminant)) {
    const double u = std::cbrt(-q / 2);
    roots.insert(roots.end(), {2 * u - shift, -u - shift});
  } else if (discriminant > 0) {
    roots.push_back(std::cbrt(spread - q / 2) + std::cbrt(-q / 2 - spread) - shift);
  } else {
    // A negative discriminant needs a negative p, so this root is real. For x^3 - 6x^2 + 11x - 6,
    // p = -1, q = 0 and shift = -2; the angle is 30 degrees and the roots come out as 3, 1, 2.
    const double m = std::sqrt(-p / 3), angle = std::atan2(spread, -q / 2) / 3;
    const double cosine = std::cos(angle), sine = std::numbers::sqrt3 * std::sin(angle);
    roots.insert(roots.end(),
                 {2 * m * cosine - shift, -m * (cosine + sine) - shift, -m * (cosine - sine) - shift});
  }
  return true;
}

// Ferrari's method.
bool QvBaseMultinomial::solveQuartic(Roots& roots) const {
  if (degree() != 4) return !roots.empty();
  if (isZero(c_[0])) return solveWithRootAtZero(roots);
  if (isZero(c_[4])) return QvBaseMultinomial(std::vector(c_.begin(), c_.end() - 1)).solveCubic(roots);
  const double a = c_[3] / c_[4], b = c_[2] / c_[4], c = c_[1] / c_[4], d = c_[0] / c_[4];
  Roots resolvents;
  QvBaseMultinomial(std::vector<double>{4 * b * d - a * a * d - c * c, a * c - 4 * d, -b, 1})
      .solveCubic(resolvents);
  // Where the quartic has real roots, the largest one leads to them.
  const double y = *std::max_element(resolvents.begin(), resolvents.end());
  // Rounding can leave a small negative number where zero is meant; without `zeroed` its root
  // would be no number. For x^4 - 5x^2 + 4 the largest resolvent is 4, so r = 3, base = 1 and k =
  // 0, which gives 2, 1, -1, -2.
  const double rSquared = zeroed(a * a / 4 - b + y), r = std::sqrt(rSquared);
  if (rSquared < 0 || (r == 0 && y * y - 4 * d < -QvBase::kSmall)) return !roots.empty();
  const double base = 3 * a * a / 4 - rSquared - 2 * b;
  const double k =
      r == 0 ? 2 * std::sqrt(std::max(y * y - 4 * d, 0.0)) : (4 * a * b - 8 * c - a * a * a) / (4 * r);
  for (const double sign : {1, -1}) {
    const double squared = zeroed(base + sign * k), middle = -a / 4 + sign * r / 2;
    if (squared < 0) continue;
    roots.push_back(middle + std::sqrt(squared) / 2);
    if (r != 0 || squared != 0) roots.push_back(middle - std::sqrt(squared) / 2);
  }
  return !roots.empty();
}

bool QvBaseMultinomial::bisect(double* root, double lo, double hi) const {
  const double atLo = evaluate(lo), atHi = evaluate(hi);
  if (isZero(atLo) || isZero(atHi)) {
    *root = isZero(atLo) ? lo : hi;
    return true;
  }
  if (!(atLo * atHi < 0)) return false;
  while (true) {
    *root = (lo + hi) / 2;
    const double value = evaluate(*root);
    // Besides a small value or a short interval, the loop ends when the midpoint is no longer
    // strictly between the ends. Far from zero neighbouring doubles are more than 2e-6 apart, and
    // halving would go on for ever.
    if (isZero(value) || hi - lo <= 2 * QvBase::kSmall || !(lo < *root && *root < hi)) return true;
    (value * atLo < 0 ? hi : lo) = *root;
  }
}

bool QvBaseMultinomial::rootsInInterval(Roots& roots, double lo, double hi) const {
  if (degree() < 1) return false;
  Roots ends{lo};
  // Between neighbouring extremes the polynomial only rises or only falls, so each piece holds at
  // most one root. For x^2 - 3x + 2 from 0 to 3 the derivative adds 1.5, and the pieces give 1 and
  // 2. The recursion ends at a constant.
  derivative().rootsInInterval(ends, lo, hi);
  ends.push_back(hi);
  const size_t before = roots.size();
  for (size_t i = 1; i < ends.size(); ++i) {
    if (double root; bisect(&root, ends[i - 1], ends[i])) roots.push_back(root);
  }
  return degree() > 1 || roots.size() > before;
}
