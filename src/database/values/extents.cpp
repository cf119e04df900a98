#include "database/values/extents.h"

#include <algorithm>

Kyad::ErrorStatus KyDbExtents::set(const KyGePoint3d& a, const KyGePoint3d& b) {
  min_ = max_ = a;
  addPoint(b);
  return Kyad::eOk;
}

void KyDbExtents::addPoint(const KyGePoint3d& point) {
  min_ = {std::min(min_.x, point.x), std::min(min_.y, point.y), std::min(min_.z, point.z)};
  max_ = {std::max(max_.x, point.x), std::max(max_.y, point.y), std::max(max_.z, point.z)};
}

void KyDbExtents::addExt(const KyDbExtents& other) {
  addPoint(other.min_);
  addPoint(other.max_);
}
