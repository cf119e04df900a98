#include "geometry/figures/region.h"

#include "geometry/basics/kernel_box.h"

bool KyGeRegion::getExtents(KyGePoint3d& min, KyGePoint3d& max) const {
  KgeBox2d box;
  const KyGePoint3d* first = nullptr;
  for (const Contour& contour : contours_) {
    for (const KyGePoint3d& point : contour) {
      if (!first) first = &point;
      box.add(point.convertXYPlanar2d());
    }
  }
  if (box.isEmpty()) return false;
  min = {box.min.x, box.min.y, first->z};
  max = {box.max.x, box.max.y, first->z};
  return true;
}
