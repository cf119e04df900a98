#pragma once

#include "geometry/basics/kernel_box.h"
#include "geometry/basics/kernel_object.h"

// Surfaces only hold their data: a transform leaves them where they are, and their box is empty.
class KgeSurface : public KgeObject3d {
 public:
  KgeType typeCode() const override { return KgeType::surface; }
  virtual void transformBy(const KyGeMatrix3d&) {}
  virtual KgeBox3d boundBlock() const { return {}; }
};

class KgePlanar : public KgeSurface {};

// A plane without borders: a point and a right-handed frame of unit vectors. All of them are zero when the
// normal is.
class KgePlane final : public KgePlanar {
 public:
  // The plane with the normal (a, b, c), through the point d * (a, b, c).
  KgePlane(double a, double b, double c, double d);
  // A principal plane: through the origin, along two axes of the world.
  constexpr KgePlane(const KyGeVector3d& uAxis, const KyGeVector3d& vAxis)
      : typeCode_(KgeType::principalPlane),
        uAxis_(uAxis),
        vAxis_(vAxis),
        normal_(uAxis.crossProduct(vAxis)) {}

  KgeType typeCode() const override { return typeCode_; }
  const KyGePoint3d& origin() const { return origin_; }
  const KyGeVector3d& uAxis() const { return uAxis_; }
  const KyGeVector3d& vAxis() const { return vAxis_; }
  const KyGeVector3d& normal() const { return normal_; }

 private:
  KgeType typeCode_ = KgeType::plane;
  KyGePoint3d origin_;
  KyGeVector3d uAxis_, vAxis_, normal_;
};

inline constinit const KgePlane kgeXYPlane{KyGeVector3d::kXAxis, KyGeVector3d::kYAxis};
inline constinit const KgePlane kgeYZPlane{KyGeVector3d::kYAxis, KyGeVector3d::kZAxis};
inline constinit const KgePlane kgeZXPlane{KyGeVector3d::kZAxis, KyGeVector3d::kXAxis};

inline KgePlane KyGePlane::getKgePlane() const { return {a, b, c, d}; }
