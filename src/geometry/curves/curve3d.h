#pragma once

#include <memory>

#include "geometry/kernel/kernel_curve.h"

// A curve in space. Its geometry lies in a kernel curve that is part of it.
class KyGeCurve3d {
 public:
  virtual ~KyGeCurve3d() = default;
  virtual std::unique_ptr<KgeCurve3d> cloneImpObject() const = 0;
  // The kernel curve, which belongs to this one.
  virtual const KgeCurve3d& kernelCurve() const = 0;

  void getInterval(KyGeInterval& interval) const { kernelCurve().writeInterval(interval); }
  // Appends points, both ends included, whose chords deviate by at most `approximation`.
  void getSamplePoints(double from, double to, double approximation, KyArray<KyGePoint3d>& points,
                       KyArray<double>* params = nullptr) const {
    kernelCurve().getSamplePoints(from, to, approximation, points, params);
  }

 protected:
  KyGeCurve3d() = default;
  KyGeCurve3d(const KyGeCurve3d&) = default;
  KyGeCurve3d& operator=(const KyGeCurve3d&) = default;
};
