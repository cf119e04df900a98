#pragma once

#include "curvekernel/curves/base_curve.h"

// Any curve of this kernel, with the questions of the public curves. Without a curve or without an answer
// `ok` becomes false, and a query gives 0 or the origin. The tolerances count for nothing.
class KoGeCurve2d {
 public:
  KoGeCurve2d(QvBaseCurve* curve, bool owns) : curve_(curve), own_(owns ? curve : nullptr) {}
  // A copy never owns the curve.
  KoGeCurve2d(const KoGeCurve2d& other) : curve_(other.curve_) {}

  // May be null.
  QvBaseCurve* kernelCurve() const { return curve_; }

  KyGePoint2d evalPoint(double param, bool& ok) const {
    return has(ok) ? curve_->evalPoint(param, &ok) : KyGePoint2d();
  }
  KyGeVector2d getFirstDeriv(double param, bool& ok) const {
    return has(ok) ? curve_->getFirstDeriv(param, &ok) : KyGeVector2d();
  }
  KyGePoint2d closestPointTo(const KyGePoint2d& point, bool& ok, const KyGeTol& = KyGeContext::gTol) const;
  double paramOf(const KyGePoint2d& point, bool& ok, const KyGeTol& = KyGeContext::gTol) const {
    return has(ok) ? curve_->paramOf(point, &ok) : 0;
  }
  // The length along the curve to its point nearest to `point`.
  double distanceTo(const KyGePoint2d& point, bool& ok, const KyGeTol& = KyGeContext::gTol) const {
    return has(ok) ? curve_->distanceTo(point, &ok) : 0;
  }
  double distanceOfParam(double param, bool& ok) const {
    return has(ok) ? curve_->distanceOfParam(param, &ok) : 0;
  }
  double paramOfDis(double distance, bool& ok) const {
    return has(ok) ? curve_->paramOfDis(distance, &ok) : 0;
  }

  // Sets the bounds alone; from 0 to 1 without a curve.
  void getInterval(KyGeInterval& interval) const;
  void getInterval(KyGeInterval& interval, KyGePoint2d& start, KyGePoint2d& end) const;
  // False leaves `point` untouched.
  bool hasStartPoint(KyGePoint2d& point) const;
  bool hasEndPoint(KyGePoint2d& point) const;

  // Append the samples, and answer the kernel's status.
  int32_t getSamplePoints(double approximation, KyArray<KyGePoint3d>& points, KyArray<double>& params) const {
    return curve_ ? curve_->getSamplePoints(approximation, points, params) : kQvOk;
  }
  int32_t getSamplePoints(double from, double to, double approximation, KyArray<KyGePoint3d>& points,
                          KyArray<double>& params) const {
    return curve_ ? curve_->getSamplePoints(from, to, approximation, points, params) : kQvOk;
  }
  void transformBy(const KyGeMatrix2d& matrix) {
    if (curve_) curve_->transformBy(QvBaseGeoAffine(matrix));
  }

 private:
  bool has(bool& ok) const { return ok = curve_ != nullptr; }

  QvBaseCurve* curve_;
  QvCurvePtr own_;
};
