#pragma once

#include "geometry/basics/values.h"

// A plane as the kernel sees it: a point and a right-handed frame of unit vectors. All of them are zero when
// the normal is.
class KgePlane {
 public:
  // With the normal (a, b, c), through the point d * (a, b, c).
  KgePlane(double a, double b, double c, double d);
  // Through the origin.
  constexpr KgePlane(const KyGeVector3d& uAxis, const KyGeVector3d& vAxis)
      : uAxis_(uAxis), vAxis_(vAxis), normal_(uAxis.crossProduct(vAxis)) {}

  const KyGePoint3d& origin() const { return origin_; }
  const KyGeVector3d& uAxis() const { return uAxis_; }
  const KyGeVector3d& vAxis() const { return vAxis_; }
  const KyGeVector3d& normal() const { return normal_; }

 private:
  KyGePoint3d origin_;
  KyGeVector3d uAxis_, vAxis_, normal_;
};

inline constexpr KgePlane kgeXYPlane{KyGeVector3d::kXAxis, KyGeVector3d::kYAxis};
inline constexpr KgePlane kgeYZPlane{KyGeVector3d::kYAxis, KyGeVector3d::kZAxis};
inline constexpr KgePlane kgeZXPlane{KyGeVector3d::kZAxis, KyGeVector3d::kXAxis};

inline KgePlane KyGePlane::getKgePlane() const { return {a, b, c, d}; }
