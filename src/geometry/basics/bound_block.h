/*
 * Keeps a box as two corners, one with the smaller coordinates and one with the larger. The forms
 * of `set` that take points pass on to the one that takes numbers, which sorts each axis on its
 * own and replaces the former box rather than growing it.
 */
#pragma once

#include <algorithm>

#include "geometry/basics/values.h"

// The axis-aligned boxes that curves answer with. All 0 until set; the corners may be given in any order.

class KyGeBoundBlock2d {
 public:
  KyGeBoundBlock2d& set(double x1, double y1, double x2, double y2) {
    // Corners (5, 1) and (2, 4) give the minimum (2, 1) and the maximum (5, 4), neither of which
    // was passed in.
    min_ = {std::min(x1, x2), std::min(y1, y2)};
    max_ = {std::max(x1, x2), std::max(y1, y2)};
    return *this;
  }
  KyGeBoundBlock2d& set(const KyGePoint2d& p1, const KyGePoint2d& p2) { return set(p1.x, p1.y, p2.x, p2.y); }
  // Takes no notice of z.
  KyGeBoundBlock2d& set(const KyGePoint3d& p1, const KyGePoint3d& p2) { return set(p1.x, p1.y, p2.x, p2.y); }
  void getMinMaxPoints(KyGePoint2d& min, KyGePoint2d& max) const {
    min = min_;
    max = max_;
  }

 private:
  KyGePoint2d min_, max_;
};

class KyGeBoundBlock3d {
 public:
  KyGeBoundBlock3d& set(double x1, double y1, double z1, double x2, double y2, double z2) {
    min_ = {std::min(x1, x2), std::min(y1, y2), std::min(z1, z2)};
    max_ = {std::max(x1, x2), std::max(y1, y2), std::max(z1, z2)};
    return *this;
  }
  KyGeBoundBlock3d& set(const KyGePoint3d& p1, const KyGePoint3d& p2) {
    return set(p1.x, p1.y, p1.z, p2.x, p2.y, p2.z);
  }
  void getMinMaxPoints(KyGePoint3d& min, KyGePoint3d& max) const {
    min = min_;
    max = max_;
  }

 private:
  KyGePoint3d min_, max_;
};
