#pragma once

#include "curvekernel/curves/base_curve.h"

// Curves that show another curve in some way. That one must outlive them and their clones.

// A curve with another parameter: `map` leads from this curve's to the other's.
class QvBaseMapCurve : public QvBaseCurve {
 public:
  QvBaseMapCurve(const QvBaseCurve* base, std::unique_ptr<QvBaseInterval> map)
      : curve_(base), map_(std::move(map)) {}

  QvCurvePtr clone() const override { return std::make_unique<QvBaseMapCurve>(curve_, map_->clone()); }
  QvCurveType curveType() const override { return kQvMappedCurve; }
  bool isPlanar() const override { return curve_->isPlanar(); }
  double startParam() const override { return map_->lower; }
  double endParam() const override { return map_->upper; }
  double period() const override { return 0; }
  using QvBaseCurve::evalPoint;
  int evalPoint(double t, KyGePoint3d* p) const override;
  int evalPointAndDeriv(double t, KyGePoint3d* p, KyGeVector3d* deriv) const override;

 private:
  const QvBaseCurve* curve_;
  std::unique_ptr<QvBaseInterval> map_;
};

// A curve seen through a transform, which must outlive it too. It has no derivatives.
class QvBaseTransformeCurve : public QvBaseCurve {
 public:
  // `kQvBadArgument` without a curve.
  QvBaseTransformeCurve(const QvBaseCurve* base, const QvBaseGeoTransform* transform, int* status);

  QvCurvePtr clone() const override;
  QvCurveType curveType() const override { return kQvTransformedCurve; }
  bool isPlanar() const override { return curve_ && curve_->isPlanar(); }
  double startParam() const override { return curve_ ? curve_->startParam() : 0; }
  double endParam() const override { return curve_ ? curve_->endParam() : 0; }
  double period() const override { return curve_ ? curve_->period() : 0; }
  using QvBaseCurve::evalPoint;
  int evalPoint(double t, KyGePoint3d* p) const override;

 private:
  const QvBaseCurve* curve_;
  const QvBaseGeoTransform* transform_;
};

// The exact offset of a curve, at a distance to its left.
class QvBaseGeoOffsetCurve : public QvBaseCurve {
 public:
  QvBaseGeoOffsetCurve(const QvBaseCurve* base, double distance, const KyGeVector3d* normal = nullptr)
      : curve_(base),
        distance_(distance),
        normal_(qvBaseNormalOrZ(normal)),
        start_(base->startParam()),
        end_(base->endParam()) {}

  QvCurvePtr clone() const override { return std::make_unique<QvBaseGeoOffsetCurve>(*this); }
  bool isPlanar() const override { return curve_->isPlanar(); }
  double startParam() const override { return start_; }
  double endParam() const override { return end_; }
  double period() const override { return curve_->period(); }
  int appendSampleParams(QvBaseDoubleArray* out, const double* from = nullptr,
                         const double* to = nullptr) const override;

  using QvBaseCurve::evalPoint;
  int evalPoint(double t, KyGePoint3d* p) const override;
  int evalPointAndDeriv(double t, KyGePoint3d* p, KyGeVector3d* deriv) const override;
  // Goes by the normal of the call, not by the curve's own.
  int evalTangentAndCurvature(double t, KyGePoint3d* p, KyGeVector3d* unitTangent, double* curvature,
                              double* speed = nullptr, const KyGeVector3d* normal = nullptr) const override;

  int setInterval(double t0, double t1) override;
  int moveStartTo(double t) override { return t < end_ ? setInterval(t, end_) : kQvBadArgument; }
  int moveEndTo(double t) override { return t > start_ ? setInterval(start_, t) : kQvBadArgument; }

 private:
  const QvBaseCurve* curve_;
  double distance_;
  KyGeVector3d normal_;
  double start_, end_;
};
