/*
 * Fits the control points of a spline by sampling a curve, or taking given points, and solving a
 * banded system of equations. To follow a curve, it estimates knots, solves for the control points
 * and halves the spans that stray, until the spline is near enough or it gives up. Inserting a
 * knot uses the same solver on the few control points next to it. The closed cubic through given
 * points builds a narrower system of its own.
 */
#include "curvekernel/algorithms/fitting.h"

namespace {

// The middles of all spans that leave the source by more than the tolerance. They are looked at in three
// places, between which a spline can be a little farther off.
std::vector<double> middlesOfStraySpans(const QvBaseNurbsCurve& curve, const QvBaseCurve& source,
                                        double tol) {
  std::vector<double> middles;
  curve.forEachSpan(curve.startParam(), curve.endParam(), [&](int, double from, double to) {
    const auto strays = [&](double fraction) {
      const double t = std::lerp(from, to, fraction);
      KyGePoint3d p, q;
      // The limit is 0.8 of the tolerance, to leave room for the places between. Where either
      // curve can't be evaluated, the place doesn't count as straying.
      return !curve.evalPoint(t, &p) && !source.evalPoint(t, &q) && p.distanceTo(q) > 0.8 * tol;
    };
    if (strays(0.25) || strays(0.5) || strays(0.75)) middles.push_back((from + to) / 2);
    return kQvOk;
  });
  return middles;
}

}  // namespace

int interpolateAtGreville(QvBaseNurbsCurve& target, const QvBaseCurve& source, int offset, int count) {
  const QvBaseGeoKnots& knots = target.knots_;
  const int degree = knots.degree(), size = std::min(target.controlPointCount(), count);
  if (size <= 0) return kQvOk;
  const bool isSmall = size < 2 * degree + 1;
  // Below 2 * degree + 1 rows, 7 for a cubic, the band is as wide as the system and needs no
  // border. In a larger periodic system the rows near the seam reach columns at the far end, and
  // the border is for those.
  const int border = !isSmall && knots.period() != 0 ? degree : 0;
  QvDzSz band(size - border, isSmall ? size : degree);
  QvCsSz system(&band, border);

  QvBasePointArray points(size, nullptr);
  QvBaseDoubleArray weights(size, nullptr);
  for (int row = 0; row < size; ++row) {
    double t = 0, basis[QvBaseGeoKnots::kMaxDegree + 1];
    // A control point of a cubic with the inner knots 2, 3 and 7 is fitted at t = 4.
    for (int i = 1; i <= degree; ++i) t += knots.knotAt(offset + row + i);
    t /= degree;
    int span;
    if (const int status = target.isRational() ? source.evalPointAndWeight(t, &points[row], &weights[row])
                                               : source.evalPoint(t, &points[row]))
      return status;
    if (const int status = knots.findSpan(t, &span)) return status;
    knots.basisFunctions(span, t, basis);
    for (int i = 0; i <= degree; ++i) {
      const int index = span - degree + i, column = target.points_.wrappedIndex(index - offset);
      // Control points outside the fitted run get columns from `size` on. They are known, so their
      // share moves to the right side. On a small closed spline several basis functions can fall
      // in one column, hence the sum.
      if (column < size) {
        system.entry(row, column) += basis[i];
      } else {
        points[row] -= target.points_.pointAt(index).asVector() * basis[i];
        weights[row] -= target.weightAt(index) * basis[i];
      }
    }
  }

  // The target isn't written before the system is solved, so a failure up to here leaves its
  // control points as they were. Points and weights share one factorized matrix.
  if (const int status = system.factorize()) return status;
  system.solvePoints(points);
  if (target.isRational()) system.solveValues(weights);
  for (int i = 0; i < size; ++i) {
    const int index = target.points_.wrappedIndex(offset + i);
    target.points_[index] = points[i];
    if (target.isRational()) target.weights_[index] = weights[i];
  }
  target.arrays_.reset();
  return kQvOk;
}

int QvBaseNurbsCurve::approximate(const QvBaseCurve& source, double tol) {
  if (!source.isBounded()) return kQvBadArgument;
  if (const int status = source.approxKnots(tol, &knots_)) return status;
  isPlanar_ = source.isPlanar();
  knots_.periodRange(&start_, &end_);
  // The knots are an estimate, which the joints of a spline can fool: spans that stray are halved.
  for (int round = 0;; ++round) {
    if (const int status = fitControlPoints(source)) return status;
    const std::vector<double> middles = middlesOfStraySpans(*this, source, std::abs(tol));
    if (middles.empty()) return kQvOk;
    // That makes at most 11 fits. On giving up, the curve keeps the last fit and not its former
    // shape.
    if (round == 10 || knots_.count() + middles.size() > QvBaseGeoKnots::kMaxCount) return kQvNothing;
    for (const double t : middles) knots_.insertSorted(t, QvBase::kSmall);
  }
}

int QvBaseNurbsCurve::fitControlPoints(const QvBaseCurve& source) {
  const int count = knots_.count();
  points_.setCount(count);
  if (period() != 0) return interpolateAtGreville(*this, source, 0, count);

  // Each end and its tangent give two control points.
  const auto fixEnd = [&](double t, int outer, int inner, double nextKnot) {
    KyGeVector3d deriv;
    const int status = source.evalPointAndDeriv(t, &points_[outer], &deriv);
    // At the end of a cubic the derivative is three times the way to the next control point,
    // divided by the span: a span of 3 and a derivative of (2, 0) put the inner point (2, 0)
    // further on. At the far end `nextKnot` is below `t`, which turns the way back.
    points_[inner] = points_[outer] + deriv * ((nextKnot - t) * QvBase::kThird);
    return status;
  };
  if (const int status = fixEnd(source.startParam(), 0, 1, knots_.knotAt(4))) return status;
  if (const int status = fixEnd(source.endParam(), count - 1, count - 2, knots_.knotAt(count - 1)))
    return status;
  // The ends must be in place by now, as the solver takes them as known. With four control points
  // nothing is left to solve.
  return interpolateAtGreville(*this, source, 2, count - 4);
}

int QvBaseNurbsCurve::insertKnotRefit(double* t, int continuity, int* index, int* inserted) {
  QvBaseNurbsCurve refined = *this;
  if (const int status = refined.knots_.insertKnot(t, continuity, index, inserted)) return status;
  if (*inserted == 0) return kQvOk;
  // The control point before the new knots moves after them; the places between are fitted.
  for (int i = 0; i < *inserted; ++i) {
    refined.points_.QvBasePointArray::insertAt(points_.pointAt(*index - 1), *index);
    if (isRational()) refined.weights_.insertAt(weightAt(*index - 1), *index);
  }
  // One new knot in a cubic refits the three control points before `*index`. The source is this
  // curve, which stays unchanged until the swap, so a failure doesn't harm it.
  if (const int status = interpolateAtGreville(refined, *this, *index - degree(), *inserted - 1 + degree()))
    return status;
  swapWith(&refined);
  return kQvOk;
}

int fitClosedCubic(const QvBaseGeoKnots& knots, const QvBaseGeoControlPoint& fitPoints, QvNurbsPtr* out) {
  out->reset();
  const int count = fitPoints.count() - 1;
  if (count < 3 || knots.count() != count || knots.degree() != 3) return kQvBadKnots;
  QvDzSz band(count - 1, 1);
  QvCsSz system(&band, 1);
  // Control point i counts most at knot i + 2.
  QvBaseGeoControlPoint points = fitPoints;
  points.removeRange(count, 1);
  points.rotate(2);
  for (int row = 0; row < count; ++row) {
    double basis[4];
    knots.basisFunctions(row + 2, knots.knotAt(row + 2), basis);
    // The fourth basis function is zero at the knot where the span begins. With five points, row 0
    // stands for knot 2 and reaches the control points -1, 0 and 1, where -1 is the last one,
    // across the seam.
    for (int i = 0; i < 3; ++i) system.entry(row, row - 1 + i) = basis[i];
  }
  int status = system.factorize();
  if (status) return status;
  system.solvePoints(points);
  auto curve = std::make_unique<QvBaseNurbsCurve>(knots, std::move(points), &status);
  if (!status) *out = std::move(curve);
  return status;
}
