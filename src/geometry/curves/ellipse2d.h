#pragma once

#include "geometry/curves/curve2d.h"
#include "geometry/kernel/kernel_arc.h"

// An elliptical arc. Its angles are eccentric: parameters of the ellipse, counted from the major axis in the
// arc's own sense.
class KyGeEllipArc2d : public KyGeCurve2dOver<KyGeEllipArc2d, KgeEllipArcReal> {
 public:
  // The unit circle.
  KyGeEllipArc2d() = default;
  // The axes give directions only; the minor one also gives the sense.
  KyGeEllipArc2d(const KyGePoint2d& center, const KyGeVector2d& majorAxis, const KyGeVector2d& minorAxis,
                 double majorRadius, double minorRadius, double startAng, double endAng)
      : KyGeCurve2dOver(
            KgeEllipArcReal(center, majorAxis, minorAxis, majorRadius, minorRadius, startAng, endAng)) {}

  KyGePoint2d center() const { return kernel_.center(); }
  KyGeVector2d majorAxis() const { return kernel_.majorAxis(); }
  KyGeVector2d minorAxis() const { return kernel_.minorAxis(); }
  double majorRadius() const { return kernel_.majorRadius(); }
  double minorRadius() const { return kernel_.minorRadius(); }
  bool isClockWise() const { return kernel_.isClockwise(); }
  double startAng() const { return kernel_.startParam(); }
  double endAng() const { return kernel_.endParam(); }
  KyGePoint2d startPoint() const { return kernel_.evalPoint(kernel_.startParam()); }
  KyGePoint2d endPoint() const { return kernel_.evalPoint(kernel_.endParam()); }
  // Raises `endAng` by whole turns until it isn't below `startAng`.
  void setAng(double startAng, double endAng) { kernel_.setAngles(startAng, endAng); }

  KyGeBoundBlock2d orthoBoundBlock() const override { return kernelBox(); }
  bool isClosed(const KyGeTol& tol = KyGeContext::gTol) const { return kernel_.isClosed(tol); }
  // Whether a point lies inside the whole ellipse.
  bool isIn(const KyGePoint2d& point, const KyGeTol& tol = KyGeContext::gTol) const {
    return kernel_.isIn(point, tol);
  }
};
