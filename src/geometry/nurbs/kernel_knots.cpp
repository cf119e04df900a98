/*
 * Edits a knot vector and finds the span in which a parameter lies. `findSpan` checks the range
 * and snaps to the ends, then leaves the search to `findSpanMult`; both searches rely on ascending
 * knots.
 */
#include "geometry/nurbs/kernel_knots.h"

#include <algorithm>

KgeKnotVector& KgeKnotVector::insertSorted(double knot) {
  // A value below the first knot lands at index 1, so the first knot keeps its place.
  knots_.insert(std::lower_bound(knots_.begin() + !isEmpty(), knots_.end(), knot), knot);
  return *this;
}

void KgeKnotVector::removeAt(int32_t index) {
  if (index >= 0 && index < length()) knots_.erase(knots_.begin() + index);
}

void findSpanMult(double param, int32_t degree, std::span<const double> knots, int32_t& span,
                  int32_t& multiplicity, double tol) {
  const auto first = std::lower_bound(knots.begin(), knots.end(), param - tol);
  const auto after = std::upper_bound(first, knots.end(), param + tol);
  multiplicity = static_cast<int32_t>(after - first);
  const int32_t lastSpan = static_cast<int32_t>(knots.size()) - degree - 2;
  // Clamping keeps the end of the curve in the last span. For knots 0 0 0 1 2 2 2 and degree 2,
  // parameter 2 gives span 3 rather than 6, and multiplicity 3.
  span = std::max(degree, std::min(static_cast<int32_t>(after - knots.begin()) - 1, lastSpan));
}

int32_t findSpan(double param, const KgeKnotVector& knots, int32_t degree) {
  const double start = knots.knotAt(degree), end = knots.knotAt(knots.length() - degree - 1);
  constexpr double kAtEnd = 1e-10;
  // Written as a negation so that NaN gives -1 too.
  if (!(param >= start - kAtEnd && param <= end + kAtEnd)) return -1;
  if (param <= start + kAtEnd) param = start;
  if (param >= end - kAtEnd) param = end;
  int32_t span = 0, multiplicity = 0;
  findSpanMult(param, degree, knots.knots(), span, multiplicity, 0);
  return span;
}

bool isClamped(std::span<const double> knots, int32_t degree, double tol) {
  const auto areOne = [tol](std::span<const double> run) {
    const auto areApart = [tol](double a, double b) { return !QvT::IsEqual(a, b, tol); };
    return std::adjacent_find(run.begin(), run.end(), areApart) == run.end();
  };
  return degree <= 0 || (areOne(knots.first(degree + 1)) && areOne(knots.last(degree + 1)));
}
