// Lengths and areas of any curve that has a derivative.

#include "curvekernel/curves/wrapped_curves.h"

namespace {

// Fills the arrays with the places that `placeAt` gives for 1 to n - 1.
template <class PlaceAt>
int divide(const QvBaseCurve& curve, int n, QvBasePointArray* points, QvBaseDoubleArray* params,
           const PlaceAt& placeAt) {
  QvBaseDoubleArray unwanted;
  if (!params) params = &unwanted;
  points->removeAll();
  params->removeAll();
  // The start is never among the places. An open curve cut into 4 parts gives the 3 places between
  // them; a closed one also gives its end as the fourth. With n of 1 or less there are none.
  const int last = n > 1 && curve.isClosed() ? n : n - 1;
  for (int i = 1; i <= last; ++i) {
    KyGePoint3d p;
    double t = curve.endParam();
    // Index n comes up only on a closed curve, where t keeps the end parameter. A failure empties
    // both arrays, so no partial division gets out.
    if (const int status = i < n ? placeAt(i, &t, &p) : curve.endPoint(&p)) {
      points->removeAll();
      params->removeAll();
      return status;
    }
    points->append(p);
    params->append(t);
  }
  return kQvOk;
}

}  // namespace

// Gauss and Legendre's rule of six points.
int QvBaseCurve::integrate(const QvBaseInterval& function, double t0, double t1, double* result) const {
  // Places are fractions of the width, measured from both ends. Each weight counts twice and they
  // add up to 1/2, so a constant function gives its value times the width.
  static constexpr struct {
    double place, weight;
  } kNodes[] = {{0.033765242898424, 0.085662246189585},
                {0.169395306766868, 0.18038078652407},
                {0.380690406958402, 0.233956967286345}};
  // Negative when t1 lies before t0, which turns the sign of the result.
  const double width = t1 - t0;
  double sum = 0;
  int status = kQvOk;
  for (const auto& node : kNodes) {
    double early, late;
    if ((status = function.eval(t0 + width * node.place, &early))) break;
    if ((status = function.eval(t1 - width * node.place, &late))) break;
    sum += node.weight * (early + late);
  }
  *result = sum * width;
  return status;
}

int QvBaseCurve::length(double* length) const { return lengthBetween(startParam(), endParam(), length); }

int QvBaseCurve::distAtParam(double t, double* length) const {
  return lengthBetween(startParam(), t, length);
}

int QvBaseCurve::lengthBetween(double t0, double t1, double* length) const {
  *length = 0;
  // This comes first because two equal infinite parameters would give NaN in the check below.
  if (t0 == t1) return kQvOk;
  if (!std::isfinite(t1 - t0)) return kQvBadArgument;
  const QvBaseIntervalCurve speed(this);
  // The rule is applied to ten equal parts, as a single one would follow an uneven speed poorly.
  for (int i = 0; i < 10; ++i) {
    double piece;
    if (const int status =
            integrate(speed, std::lerp(t0, t1, i / 10.), std::lerp(t0, t1, (i + 1) / 10.), &piece))
      return status;
    *length += piece;
  }
  return kQvOk;
}

int QvBaseCurve::addSignedArea(double* sum, const KyGeVector3d* normal) const {
  double area;
  if (const int status = integrate(QvJf(this, qvBaseNormalOrZ(normal)), startParam(), endParam(), &area))
    return status;
  *sum += area;
  return kQvOk;
}

int QvBaseCurve::pointAtDist(double distance, double* t, KyGePoint3d* p) const {
  double whole;
  if (const int status = length(&whole)) return status;
  // Written as a negation so that NaN fails too. The lower bound on the whole length protects the
  // division below.
  if (!(whole > QvBase::kTiny && distance >= 0 && distance <= whole)) return kQvFailed;
  // The wanted place stays between these two. The first guess assumes even speed: distance 3 of 12
  // on parameters 0 to 2 begins at 0.5.
  double low = startParam(), high = endParam();
  *t = std::lerp(low, high, distance / whole);
  if (distance == 0) return startPoint(p);
  if (distance == whole) return endPoint(p);
  for (int i = 0; i < 50; ++i) {
    double reached;
    KyGeVector3d deriv;
    if (const int status = lengthBetween(startParam(), *t, &reached)) return status;
    if (const int status = evalPointAndDeriv(*t, p, &deriv)) return status;
    // The point was evaluated before this test, so it belongs to the parameter that is returned.
    if (std::abs(reached - distance) < QvBase::kSmall) break;
    if (deriv.length() <= 5e-6) return kQvFailed;  // the curve stands still
    // Where the speed is uneven Newton's step can leave the curve.
    (reached < distance ? low : high) = *t;
    *t -= (reached - distance) / deriv.length();
    // Say the range is 0 to 1 and 0.5 falls short by 2 at speed 1. Newton's step leads to 2.5, so
    // the middle of 0.5 and 1 is tried, 0.75.
    if (!(*t >= low && *t <= high)) *t = (low + high) / 2;
  }
  return kQvOk;
}

int QvBaseCurve::divideByParam(int n, QvBasePointArray* points, QvBaseDoubleArray* params) const {
  return divide(*this, n, points, params, [&](int i, double* t, KyGePoint3d* p) {
    *t = startParam() + i * ((endParam() - startParam()) / n);
    return evalPoint(*t, p);
  });
}

int QvBaseCurve::divideByLength(int n, QvBasePointArray* points, QvBaseDoubleArray* params) const {
  double whole;
  // A failed measurement is reported only once a place is asked for, so that the arrays are
  // emptied on the way out.
  const bool hasLength = !length(&whole);
  return divide(*this, n, points, params, [&](int i, double* t, KyGePoint3d* p) {
    return hasLength ? pointAtDist(i * (whole / n), t, p) : kQvFailed;
  });
}

int QvBaseCurve::reparamByLength(double t0, double t1, QvCurvePtr* out) const {
  QvBaseDoubleArray params;
  for (int i = 0; i <= 32; ++i) params.append(std::lerp(t0, t1, i / 32.));
  return reparamThrough(params, out);
}

// The length is speed times width, without integration, so it holds only for a curve of that
// constant speed: from 3 to 5 at speed 2 it is 4.
int QvBaseCurve::reparamEvenly(double t0, double t1, double speed, QvCurvePtr* out) const {
  *out = std::make_unique<QvBaseMapCurve>(this, std::make_unique<QvXxHs>(0, speed * (t1 - t0), t0, t1));
  return kQvOk;
}

int QvBaseCurve::reparamThrough(const QvBaseDoubleArray& params, QvCurvePtr* out) const {
  out->reset();
  const QvBaseIntervalCurve speed(this);
  QvBaseDoubleArray lengths(params.count(), nullptr), rates(params.count(), nullptr);
  for (int i = 0; i < params.count(); ++i) {
    // The slope of the map from length to parameter: at speed 4 the parameter rises by 0.25 per
    // unit of length.
    if (const int status = reciprocalAt(speed, params[i], &rates[i])) return status;
    if (i == 0) continue;
    // One application of the rule per step, unlike the ten in lengthBetween, so the spacing of the
    // parameters decides the accuracy.
    if (const int status = integrate(speed, params[i - 1], params[i], &lengths[i])) return status;
    lengths[i] += lengths[i - 1];
  }
  int status;
  auto map = std::make_unique<QvBaseRationalInterval>(lengths, params, rates, &status);
  if (!status) *out = std::make_unique<QvBaseMapCurve>(this, std::move(map));
  return status;
}
