#pragma once

#include "geometry/curves/curve3d.h"
#include "geometry/kernel/kernel_arc3d.h"

// A circular arc in space.
class KyGeCircArc3d : public KyGeCurve3d {
 public:
  std::unique_ptr<KgeCurve3d> cloneImpObject() const override {
    return std::make_unique<KgeCircArc3d>(kernel_);
  }
  const KgeCircArc3d& kernelCurve() const override { return kernel_; }

  // Angles from `refVec`, counter-clockwise about the normal.
  KyGeCircArc3d& set(const KyGePoint3d& center, const KyGeVector3d& normal, const KyGeVector3d& refVec,
                     double radius, double startAng, double endAng) {
    kernel_.set(center, normal, refVec, radius, startAng, endAng);
    return *this;
  }
  // The whole circle.
  KyGeCircArc3d& set(const KyGePoint3d& center, const KyGeVector3d& normal, double radius) {
    kernel_.set(center, normal, radius);
    return *this;
  }

 private:
  KgeCircArc3d kernel_;
};

// An elliptical arc in space.
class KyGeEllipArc3d : public KyGeCurve3d {
 public:
  std::unique_ptr<KgeCurve3d> cloneImpObject() const override {
    return std::make_unique<KgeEllipArc3d>(kernel_);
  }
  const KgeEllipArc3d& kernelCurve() const override { return kernel_; }

  // The axes give directions only. Angles are eccentric.
  KyGeEllipArc3d& set(const KyGePoint3d& center, const KyGeVector3d& majorAxis, const KyGeVector3d& minorAxis,
                      double majorRadius, double minorRadius, double startAng, double endAng) {
    kernel_.set(center, majorAxis, minorAxis, majorRadius, minorRadius, startAng, endAng);
    return *this;
  }

 private:
  KgeEllipArc3d kernel_;
};

namespace KyGeTool {

// Appends points of the arc that starts on `refVec` and turns by `sweep` about the normal; no chord deviates
// by more than `approximation`. Always true.
bool circularArcProc(const KyGePoint3d& center, double radius, const KyGeVector3d& normal,
                     const KyGeVector3d& refVec, double sweep, double approximation,
                     KyArray<KyGePoint3d>& points);

}  // namespace KyGeTool
