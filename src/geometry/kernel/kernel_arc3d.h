#pragma once

#include "geometry/kernel/kernel_arc.h"

// An arc in space. Both axes are zero when its normal is: every point is then the center.
class KgeArc3d : public KgeArcOf<KgeCurve3d> {
 public:
  // The normal of the arc's plane. Seen from its tip the arc runs counter-clockwise.
  KyGeVector3d normal() const;
  // For an arc in space orders below 1 give the point.
  KyGeVector3d evalDerivative(double param, int32_t order) const override {
    return order < 1 ? evalPoint(param).asVector() : KgeArcOf::evalDerivative(param, order);
  }

 protected:
  using KgeArcOf::KgeArcOf;
};

// A circular arc in space. Made without arguments, it is the unit circle in the XY plane.
class KgeCircArc3d final : public KgeCircular<KgeArc3d> {
 public:
  KgeCircArc3d() = default;
  // An arc with angles from `refVec`, counter-clockwise about the normal. A negative radius turns both axes
  // round.
  KgeCircArc3d(const KyGePoint3d& center, const KyGeVector3d& normal, const KyGeVector3d& refVec,
               double radius, double startAngle, double endAngle);
  // The whole circle.
  KgeCircArc3d(const KyGePoint3d& center, const KyGeVector3d& normal, double radius);
  KgeCircArc3d& set(const KyGePoint3d& center, const KyGeVector3d& normal, const KyGeVector3d& refVec,
                    double radius, double startAngle, double endAngle) {
    return *this = {center, normal, refVec, radius, startAngle, endAngle};
  }
  KgeCircArc3d& set(const KyGePoint3d& center, const KyGeVector3d& normal, double radius) {
    return *this = {center, normal, radius};
  }

  KgeType typeCode() const override { return KgeType::circArc3d; }
  std::unique_ptr<KgeObjectBase> copy() const override { return std::make_unique<KgeCircArc3d>(*this); }

  // Uneven factors leave a circle, with the mean of both axis lengths as radius.
  void transformBy(const KyGeMatrix3d& matrix) override;
};

// An elliptical arc in space; parameters are eccentric angles. It doesn't measure itself: every length is 0,
// and `paramAtLength` goes nowhere.
class KgeEllipArc3d final : public KgeArc3d {
 public:
  KgeEllipArc3d() = default;
  // A negative radius turns its axis round.
  KgeEllipArc3d(const KyGePoint3d& center, const KyGeVector3d& majorAxis, const KyGeVector3d& minorAxis,
                double majorRadius, double minorRadius, double startAngle, double endAngle)
      : KgeArc3d(center, majorAxis, minorAxis, majorRadius, minorRadius, startAngle, endAngle) {}
  KgeEllipArc3d& set(const KyGePoint3d& center, const KyGeVector3d& majorAxis, const KyGeVector3d& minorAxis,
                     double majorRadius, double minorRadius, double startAngle, double endAngle) {
    return *this = {center, majorAxis, minorAxis, majorRadius, minorRadius, startAngle, endAngle};
  }

  KgeType typeCode() const override { return KgeType::ellipArc3d; }
  std::unique_ptr<KgeObjectBase> copy() const override { return std::make_unique<KgeEllipArc3d>(*this); }
  using KgeCurveOf::length;
  double length(double, double) const override { return 0; }
  double paramAtLength(double param, double, bool) const override { return param; }
};
