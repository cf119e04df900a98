#include "geometry/kernel/kernel_arc3d.h"

#include "geometry/basics/kernel_vectors.h"

// A normal up to this length has no direction.
static constexpr double kNoNormal = 1e-12;

KyGeVector3d KgeArc3d::normal() const {
  KyGeVector3d normal = majorAxis_.crossProduct(minorAxis_);
  return kgeNormalizeGetLength3d(normal, kNoNormal) > 0 ? normal : KyGeVector3d::kZAxis;
}

KgeCircArc3d::KgeCircArc3d(const KyGePoint3d& center, const KyGeVector3d& normal, const KyGeVector3d& refVec,
                           double radius, double startAngle, double endAngle)
    : KgeCircular(center, refVec, normal.crossProduct(refVec), radius, radius, startAngle, endAngle) {}

// The X axis as it appears in the plane with this normal, or the Y axis where that would be too short.
static KyGeVector3d axisInPlane(const KyGeVector3d& normal) {
  const KyGeVector3d unit = kgeNormal3d(normal, kNoNormal);
  if (!(unit.lengthSqrd() > 0.5)) return {};
  const KyGeVector3d axis = std::abs(unit.x) < 0.9 ? KyGeVector3d::kXAxis : KyGeVector3d::kYAxis;
  return axis - unit * axis.dotProduct(unit);
}

KgeCircArc3d::KgeCircArc3d(const KyGePoint3d& center, const KyGeVector3d& normal, double radius)
    : KgeCircArc3d(center, normal, axisInPlane(normal), std::abs(radius), 0, kgeTurn) {}

void KgeCircArc3d::transformBy(const KyGeMatrix3d& matrix) {
  const KyGeVector3d x = matrix * majorAxis_, y = matrix * minorAxis_;
  *this = KgeCircArc3d(kgeTransformPointProjective3d(center_, matrix), x.crossProduct(y), x,
                       radius() * (x.length() + y.length()) / 2, startParam_, endParam_);
}
