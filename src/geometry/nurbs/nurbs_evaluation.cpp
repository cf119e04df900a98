/*
 * Computes points and derivatives of a NURBS by blending the degree + 1 control points that count
 * in one knot span. Both public methods first ask findSpan for that span, then fillBasis for the
 * share of each of its points. pointAt divides by the summed weights itself, while derivativesAt
 * leaves the weighted derivatives to ratDerivs. The calls share span_ and change it, so one
 * evaluator must not serve two threads at once.
 */
#include "geometry/nurbs/nurbs_evaluation.h"

#include <algorithm>
#include <array>

#include "geometry/nurbs/bezier.h"

namespace {

using Basis = double[kgeMaxDegree + 1];

// What each control point of a span counts for at `param`. `knots` begins at the span.
inline void fillBasis(const double* knots, int32_t degree, double param, Basis& basis) {
  // Raises the degree level by level in place, with `next` carrying what an entry hands to its
  // neighbour. For degree 1, a span from 0 to 2 and param 0.5, the share is 0.25 and the entries
  // become 0.75 and 0.25. Each divisor covers the span itself, so it is positive unless the span
  // is empty.
  basis[0] = 1;
  for (int32_t level = 1; level <= degree; ++level) {
    double next = 0;
    for (int32_t i = 0; i < level; ++i) {
      const double low = knots[i + 1 - level], high = knots[i + 1];
      const double share = basis[i] * ((param - low) / (high - low));
      basis[i] = next + basis[i] - share;
      next = share;
    }
    basis[level] = next;
  }
}

}  // namespace

bool KgeNurbsEvaluator::isInSpan(int32_t span, double param) const {
  return (span == degree_ || curve_.knots[span] <= param) &&
         (span == last_ || param < curve_.knots[span + 1]);
}

int32_t KgeNurbsEvaluator::findSpan(double param) {
  if (isInSpan(span_, param)) return span_;
  // Most knots stand at even steps.
  const double start = curve_.startKnot(), share = (param - start) / (curve_.endKnot() - start);
  const double steps = std::max(0.0, share * (last_ + 1 - degree_));
  span_ = static_cast<int32_t>(std::min<double>(degree_ + steps, last_));
  if (isInSpan(span_, param)) return span_;
  const auto knots = curve_.knots.begin();
  // The range leaves out the start knot and the end knot, so the result stays between degree_ and
  // last_ for any parameter. Among equal knots the last one is taken.
  const auto next = std::upper_bound(knots + degree_ + 1, knots + last_ + 1, param);
  return span_ = static_cast<int32_t>(next - knots) - 1;
}

KyGePoint3d KgeNurbsEvaluator::pointAt(double param) {
  const int32_t span = findSpan(param), first = span - degree_;
  Basis basis;
  fillBasis(&curve_.knots[span], degree_, param, basis);
  KyGeVector3d sum;
  if (curve_.weights.empty()) {
    for (int32_t i = 0; i <= degree_; ++i) sum += curve_.points[first + i].asVector() * basis[i];
    return sum.asPoint();
  }
  double weight = 0;
  for (int32_t i = 0; i <= degree_; ++i) {
    const double share = basis[i] * curve_.weights[first + i];
    sum += curve_.points[first + i].asVector() * share;
    weight += share;
  }
  return (sum / weight).asPoint();
}

void KgeNurbsEvaluator::derivativesAt(double param, std::span<KyGeVector3d> out) {
  const int32_t span = findSpan(param), first = span - degree_;
  const double* knots = &curve_.knots[span];
  std::array<KgeWeightedPoint, kgeMaxDegree + 1> points, derivatives;
  for (int32_t i = 0; i <= degree_; ++i)
    points[i] = {curve_.points[first + i], curve_.weights.empty() ? 1 : curve_.weights[first + i]};

  // Each derivative is a curve one degree lower. There are no more than the degree.
  const int32_t count = static_cast<int32_t>(std::min<size_t>(out.size(), degree_ + 1));
  for (int32_t order = 0; order < count; ++order) {
    const int32_t degree = degree_ - order;
    Basis basis;
    fillBasis(knots, degree, param, basis);
    derivatives[order] = points[0] * basis[0];
    for (int32_t i = 1; i <= degree; ++i) derivatives[order] = derivatives[order] + points[i] * basis[i];
    // Works in place from the front, since points[i] needs points[i + 1] with its old value. It
    // has to follow the sum above, which uses the points of the present order.
    for (int32_t i = 0; i < degree; ++i)
      points[i] = (points[i + 1] - points[i]) * (degree / (knots[i + 1] - knots[i + 1 - degree]));
  }
  ratDerivs(std::span(derivatives).first(count), out);
}
