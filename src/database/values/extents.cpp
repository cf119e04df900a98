#include "database/values/extents.h"

#include <algorithm>
#include <cmath>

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

// A transformed coordinate is a sum of three terms, one for each old coordinate. So its least value is the
// sum of their least values, and no corner has to be transformed.
bool KyDbExtents::transformBy(const KyGeMatrix3d& transform) {
  KyGePoint3d min, max;
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) {
      const double a = transform(row, column) * min_[column], b = transform(row, column) * max_[column];
      min[row] += a < b ? a : b;
      max[row] += a < b ? b : a;
    }
    min[row] += transform(row, 3);
    max[row] += transform(row, 3);
    if (!std::isfinite(min[row]) || !std::isfinite(max[row])) return false;
  }
  min_ = min;
  max_ = max;
  return true;
}
