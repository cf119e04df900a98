#include "geometry/basics/view_center.h"

int orthonormalFrameFromAxes(KyGePoint3d* originOut, KyGeVector3d* xOut, KyGeVector3d* yOut,
                             KyGeVector3d* zOut, const KyGePoint3d& origin, KyGeVector3d xAxis,
                             KyGeVector3d yAxis) {
  constexpr double kNoAxis = 1e-11;
  const bool haveLength = xAxis.normalizeGetLength(kNoAxis) > 0 && yAxis.normalizeGetLength(kNoAxis) > 0;
  KyGeVector3d zAxis = xAxis.crossProduct(yAxis);
  if (!haveLength || zAxis.normalizeGetLength(KyGe::kNoLength) == 0) {
    xAxis = KyGeVector3d::kXAxis;
    zAxis = KyGeVector3d::kZAxis;
  }
  if (originOut) *originOut = origin;
  if (xOut) *xOut = xAxis;
  if (yOut) *yOut = zAxis.crossProduct(xAxis);
  if (zOut) *zOut = zAxis;
  return 0;
}

KyGePoint2d computeViewCenterPointImp(const KyGePoint2d& center, const KyGeVector3d& direction, double twist,
                                      const KyGePoint3d& target, double elevation) {
  KyGeVector3d sight = direction.isZeroLength() ? KyGeVector3d::kZAxis : direction / direction.length();
  KyGeVector3d right = KyGeVector3d::kZAxis.crossProduct(sight);
  if (right.normalizeGetLength(KyGe::kNoLength) == 0) {
    sight = {0, 0, sight.z > 0 ? 1.0 : -1.0};
    right = {sight.z, 0, 0};
  }
  const KyGeVector3d up = sight.crossProduct(right);
  const double cosine = std::cos(-twist), sine = std::sin(-twist);
  const KyGePoint3d middle =
      target + (right * cosine - up * sine) * center.x + (up * cosine + right * sine) * center.y;
  if (!(std::abs(sight.z) > KyGe::kNoTilt)) return middle.convertXYPlanar2d();
  return (middle + sight * ((elevation - middle.z) / sight.z)).convertXYPlanar2d();
}
