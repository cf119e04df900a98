#pragma once

#include "geometry/kernel/kernel_arc.h"

// An arc in space. Both axes are zero when its normal is: every point is then the center.
class KgeArc3d : public KgeArcOf<KgeCurve3d> {
 public:
  // The arc runs counter-clockwise seen from its tip.
  KyGeVector3d normal() const;

 protected:
  using KgeArcOf::KgeArcOf;
};

// Made without arguments, the unit circle in the XY plane.
class KgeCircArc3d final : public KgeArc3d {
 public:
  KgeCircArc3d() = default;
  // Angles from `refVec`, counter-clockwise about the normal. A negative radius turns both axes round.
  KgeCircArc3d(const KyGePoint3d& center, const KyGeVector3d& normal, const KyGeVector3d& refVec,
               double radius, double startAngle, double endAngle);
  // The whole circle.
  KgeCircArc3d(const KyGePoint3d& center, const KyGeVector3d& normal, double radius);

  KgeType type() const override { return KgeType::circArc3d; }
  double radius() const { return majorRadius_; }

  // Uneven factors leave a circle, with the mean of both axis lengths as radius.
  void transformBy(const KyGeMatrix3d& matrix) override;
  using KgeCurveOf::length;
  double length(double from, double to) const override;
  double paramAtLength(double param, double length, bool forward) const override;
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

  KgeType type() const override { return KgeType::ellipArc3d; }
  using KgeCurveOf::length;
  double length(double, double) const override { return 0; }
  double paramAtLength(double param, double, bool) const override { return param; }
};
