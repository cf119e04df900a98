#pragma once

#include "geometry/basics/values.h"

// Three perpendicular unit axes: the first along `xAxis`, the second in its plane with `yAxis`. Where these
// two span no plane, they are those of the world. Each output may be null. Always 0.
int orthonormalFrameFromAxes(KyGePoint3d* originOut, KyGeVector3d* xOut, KyGeVector3d* yOut,
                             KyGeVector3d* zOut, const KyGePoint3d& origin, KyGeVector3d xAxis,
                             KyGeVector3d yAxis);

// The place on the level plane at `elevation` that a view has in its middle. `center` counts from the target,
// across the direction of view. A view along that plane gives the place of the middle itself.
KyGePoint2d computeViewCenterPointImp(const KyGePoint2d& center, const KyGeVector3d& direction, double twist,
                                      const KyGePoint3d& target, double elevation);

namespace Qv {

inline KyGePoint2d TOLVOKComputeViewCenterPoint_Do(KyGePoint2d center, KyGeVector3d direction, double twist,
                                                   KyGePoint3d target, double elevation) {
  return computeViewCenterPointImp(center, direction, twist, target, elevation);
}

}  // namespace Qv
