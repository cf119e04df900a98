/*
 * Evaluates curves that keep only a pointer to a base curve: one reparameterized through a map,
 * one passed through a transform, one offset to the left. Each call asks the base first and hands
 * on its failure status, then corrects the point, derivative or curvature for the wrapper.
 */
#include "curvekernel/curves/wrapped_curves.h"

int QvBaseMapCurve::evalPoint(double t, KyGePoint3d* p) const {
  double mapped;
  if (const int status = map_->eval(t, &mapped)) return status;
  return curve_->evalPoint(mapped, p);
}

// By the chain rule the base's derivative is multiplied by the map's rate: where the map runs at
// rate 2, the derivative doubles.
int QvBaseMapCurve::evalPointAndDeriv(double t, KyGePoint3d* p, KyGeVector3d* deriv) const {
  double mapped, rate;
  if (const int status = map_->evalWithDeriv(t, &mapped, &rate)) return status;
  if (const int status = curve_->evalPointAndDeriv(mapped, p, deriv)) return status;
  *deriv *= rate;
  return kQvOk;
}

QvBaseTransformeCurve::QvBaseTransformeCurve(const QvBaseCurve* base, const QvBaseGeoTransform* transform,
                                             int* status)
    : curve_(base), transform_(transform) {
  // A constructor can't fail, so a missing base is only reported here, and the other methods check
  // for it again.
  qvBaseReport(status, base ? kQvOk : kQvBadArgument);
}

QvCurvePtr QvBaseTransformeCurve::clone() const {
  return curve_ ? std::make_unique<QvBaseTransformeCurve>(*this) : nullptr;
}

int QvBaseTransformeCurve::evalPoint(double t, KyGePoint3d* p) const {
  if (const int status = curve_ ? curve_->evalPoint(t, p) : kQvBadArgument) return status;
  *p = qvBaseTransformed(transform_, *p);
  return kQvOk;
}

int QvBaseGeoOffsetCurve::appendSampleParams(QvBaseDoubleArray* out, const double* from,
                                             const double* to) const {
  // The bounds default to this curve's own interval, which setInterval may have changed without
  // touching the base.
  return curve_->appendSampleParams(out, from ? from : &start_, to ? to : &end_);
}

int QvBaseGeoOffsetCurve::evalPoint(double t, KyGePoint3d* p) const {
  KyGeVector3d left;
  if (const int status = curve_->evalPointAndDeriv(t, p, &left)) return status;
  qvBaseVecPerp(left, &normal_);
  // Fails where the base has no direction; by then the base's unmoved point is already in `p`.
  if (const int status = qvBaseVecNormalize(left)) return status;
  *p += left * distance_;
  return kQvOk;
}

// The offset's derivative needs the base's second one, since the left direction turns along the
// curve. Only the part of it across the tangent turns that direction, so the part along it is
// subtracted.
int QvBaseGeoOffsetCurve::evalPointAndDeriv(double t, KyGePoint3d* p, KyGeVector3d* deriv) const {
  KyGeVector3d derivs[3];
  if (const int status = curve_->evalDerivs(t, 2, derivs)) return status;
  const double speed = derivs[1].length();
  if (speed < QvBase::kTiny) return kQvNoDirection;
  const KyGeVector3d tangent = derivs[1] / speed, left = qvBaseLeftOf(tangent, &normal_);
  *p = derivs[0].asPoint() + left * distance_;
  *deriv = derivs[1] +
           (qvBaseLeftOf(derivs[2], &normal_) - left * derivs[2].dotProduct(tangent)) * (distance_ / speed);
  return kQvOk;
}

int QvBaseGeoOffsetCurve::evalTangentAndCurvature(double t, KyGePoint3d* p, KyGeVector3d* unitTangent,
                                                  double* curvature, double* speed,
                                                  const KyGeVector3d* normal) const {
  double velocity;
  if (const int status = curve_->evalTangentAndCurvature(t, p, unitTangent, curvature, &velocity, normal))
    return status;
  *p += qvBaseLeftOf(*unitTangent, normal) * distance_;
  // With curvature 0.5 and distance 1 this is 0.5: a circle of radius 2 becomes one of radius 1,
  // run through at half the speed.
  const double stretch = 1 - *curvature * distance_;
  if (std::abs(*curvature) > std::abs(stretch) * QvBase::kInfinite) {
    // At the center of curvature.
    *curvature = *curvature * stretch > 0 ? QvBase::kInfinite : -QvBase::kInfinite;
    velocity = 0;
  } else {
    *curvature /= stretch;
    velocity *= stretch;
  }
  // Beyond the center of curvature the offset runs against its base.
  if (velocity < 0) unitTangent->negate();
  if (speed) *speed = std::abs(velocity);
  return kQvOk;
}

int QvBaseGeoOffsetCurve::setInterval(double t0, double t1) {
  // Written as a negation so that NaN is refused too; an empty interval is allowed.
  if (!(t0 <= t1)) return kQvBadArgument;
  start_ = t0;
  end_ = t1;
  return kQvOk;
}
