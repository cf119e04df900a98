/*
 * Evaluates functions of one number and searches their zeros. `findRoot` calls the virtual
 * `evalWithDeriv` of its own object at each step, so a function that keeps the base version can be
 * evaluated but not searched. Results come back through pointers, and a nonzero status from a
 * curve is passed on before the outputs are written. The functions over a curve hold a pointer to
 * it and read it anew at each call.
 */
#include "curvekernel/basics/interval.h"

#include "curvekernel/curves/base_curve.h"

int QvBaseInterval::findRoot(double seed, double* t) const {
  *t = seed;
  double value = DBL_MAX, slope = 1;
  // The bound at which the last step was held: -1, 1 or none.
  int heldAt = 0;
  for (int i = 0; i < maxIterations; ++i) {
    if (const int status = evalWithDeriv(*t, &value, &slope)) return status;
    // The slope is tested before the division, so a flat spot ends the search instead of throwing
    // `t` far away.
    if (std::abs(value) <= epsilon || std::abs(slope) <= QvBase::kTiny || std::abs(value / slope) <= epsilon)
      break;
    *t -= value / slope;
    const int side = *t < lower - QvBase::kTiny ? -1 : *t > upper + QvBase::kTiny ? 1 : 0;
    const double bound = side < 0 ? lower : upper;
    // A periodic function is brought back by whole periods: with bounds 0 and 1, period 1 and t =
    // 2.3, ceil(1.3) = 2 periods come off and 0.3 remains.
    if (side != 0 && period() != 0) {
      *t -= side * period() * std::ceil(std::abs(*t - bound) / period());
      continue;
    }
    if (side != 0) *t = bound;
    // Being held twice at one bound means that the step from there led outwards again, and further
    // steps would repeat it.
    if (side != 0 && side == heldAt) break;
    heldAt = side;
  }
  return std::abs(value) <= tolerance ? kQvOk : kQvNothing;
}

int reciprocalAt(const QvBaseInterval& function, double t, double* value) {
  if (const int status = function.eval(t, value)) return status;
  if (!(std::abs(*value) > QvBase::kTiny)) return kQvFailed;
  *value = 1 / *value;
  return kQvOk;
}

int QvXxHs::evalWithDeriv(double t, double* value, double* deriv) const {
  const double width = upper - lower;
  // Bounds that coincide would divide by zero, so the value at the lower one is given, together
  // with a failure.
  const bool isEmpty = std::abs(width) <= QvBase::kTiny;
  *value = isEmpty ? valueAtLower_ : ((upper - t) * valueAtLower_ + (t - lower) * valueAtUpper_) / width;
  *deriv = isEmpty ? 0 : (valueAtUpper_ - valueAtLower_) / width;
  return isEmpty ? kQvFailed : kQvOk;
}

int QvXxHs::eval(double t, double* value) const {
  double deriv;
  return evalWithDeriv(t, value, &deriv);
}

// An early return keeps the failure status and leaves `nodes_` empty, by which `evalWithDeriv`
// knows an unusable function.
QvBaseRationalInterval::QvBaseRationalInterval(const QvBaseDoubleArray& t, const QvBaseDoubleArray& f,
                                               const QvBaseDoubleArray& df, int* status) {
  qvBaseReport(status, kQvBadArgument);
  const int count = t.count();
  if (count < 2 || f.count() < count || df.count() < count || !(std::abs(df[0]) > QvBase::kTiny)) return;
  const double sign = std::copysign(1, df[0]);
  std::vector<Node> nodes{{t[0], f[0], 1}};
  for (int i = 1; i < count; ++i) {
    const double run = t[i] - t[i - 1], rise = f[i] - f[i - 1];
    // Slopes and rises of one sign keep the square root real and the weights positive, so the
    // quotient has no pole between the bounds.
    if (!(sign * df[i] >= QvBase::kTiny && sign * rise >= QvBase::kTiny && run >= QvBase::kTiny)) return;
    // These weights give the slopes at both ends, and one slope in the middle.
    const double before = nodes.back().weight, after = before * std::sqrt(df[i - 1] / df[i]);
    // With t 0 and 1, f 0 and 1, and slopes 4 and 1, the weights are 1, 3 and 2, and the middle
    // value is 2/3. The first half then leaves 0 at slope 4, and the second reaches 1 at slope 1.
    const double middle = (df[i - 1] * before + df[i] * after) * run / (2 * rise);
    nodes.push_back(
        {(t[i] + t[i - 1]) / 2, (f[i] * after + f[i - 1] * before) * middle / (before + after), middle});
    nodes.push_back({t[i], f[i] * after, after});
  }
  nodes_ = std::move(nodes);
  lower = t[0];
  upper = t[count - 1];
  qvBaseReport(status, kQvOk);
}

int QvBaseRationalInterval::evalWithDeriv(double t, double* value, double* deriv) const {
  if (nodes_.empty()) return kQvBadArgument;
  // The first and last node are left out of the search, so `to` has a node before it, and a `t`
  // beyond the bounds uses the outermost piece.
  const auto to = std::partition_point(nodes_.begin() + 1, nodes_.end() - 1,
                                       [t](const Node& node) { return node.t <= t; });
  const Node& from = to[-1];
  const double run = to->t - from.t;
  const double weightedSlope = (to->weighted - from.weighted) / run;
  const double weightSlope = (to->weight - from.weight) / run;
  const double weight = from.weight + weightSlope * (t - from.t);
  if (!(std::abs(weight) > QvBase::kTiny)) return kQvSingular;
  *value = (from.weighted + weightedSlope * (t - from.t)) / weight;
  *deriv = (weightedSlope - *value * weightSlope) / weight;
  return kQvOk;
}

int QvBaseRationalInterval::eval(double t, double* value) const {
  double deriv;
  const int status = evalWithDeriv(std::clamp(t, lower, upper), value, &deriv);
  return status == kQvSingular ? kQvNoValue : status;
}

QvBaseIntervalCurve::QvBaseIntervalCurve(const QvBaseCurve* curve) : QvCurveFunction(curve) {}

int QvBaseIntervalCurve::eval(double t, double* value) const {
  KyGePoint3d p;
  KyGeVector3d deriv;
  if (const int status = curve_->evalPointAndDeriv(t, &p, &deriv)) return status;
  *value = deriv.length();
  return kQvOk;
}

QvJf::QvJf(const QvBaseCurve* curve, const KyGeVector3d& normal) : QvCurveFunction(curve), normal_(normal) {}

int QvJf::eval(double t, double* value) const {
  KyGePoint3d p;
  KyGeVector3d deriv;
  if (const int status = curve_->evalPointAndDeriv(t, &p, &deriv)) return status;
  *value = qvBaseVecTriple3(p.asVector(), deriv, normal_);
  return kQvOk;
}

QvJdDQx::QvJdDQx(const QvBaseCurve* curve, const KyGePoint3d& point)
    : QvCurveFunction(curve), point_(point) {}

double QvJdDQx::period() const { return curve_->period(); }

int QvJdDQx::evalWithDeriv(double t, double* value, double* deriv) const {
  KyGeVector3d derivs[3];
  if (const int status = curve_->evalDerivs(t, 2, derivs)) return status;
  // The derivative needs no term of `derivs[1]` with itself, as that product vanishes.
  const KyGeVector3d fromPoint = derivs[0] - point_.asVector();
  *value = qvBaseVecTriple(fromPoint, derivs[1]);
  *deriv = qvBaseVecTriple(fromPoint, derivs[2]);
  return kQvOk;
}

QvYtxKzYs::QvYtxKzYs(const QvBaseCurve* curve, const KyGeVector3d& direction)
    : QvCurveFunction(curve), direction_(direction) {
  // A root may thus lie up to three periods outside the curve's range: 0 to 1 with period 1
  // becomes -3 to 4.
  lower -= 3 * curve->period();
  upper += 3 * curve->period();
  tolerance = 1e-12;
}

double QvYtxKzYs::period() const { return curve_->period(); }

int QvYtxKzYs::evalWithDeriv(double t, double* value, double* deriv) const {
  KyGeVector3d derivs[3];
  if (const int status = curve_->evalDerivs(t, 2, derivs)) return status;
  *value = derivs[1].dotProduct(direction_);
  *deriv = derivs[2].dotProduct(direction_);
  return kQvOk;
}
