#pragma once

#include <optional>

#include "database/runtime/status.h"
#include "geometry/basics/kernel_box.h"
#include "geometry/basics/values.h"

// An axis-aligned box. A new one is the single point at the origin.
class KyDbExtents {
 public:
  KyDbExtents() = default;
  KyDbExtents(const KyGePoint3d& a, const KyGePoint3d& b) { set(a, b); }

  Kyad::ErrorStatus set(const KyGePoint3d& a, const KyGePoint3d& b);
  void addPoint(const KyGePoint3d& point);
  void addExt(const KyDbExtents& other);
  // Becomes the box around its eight transformed corners. False, and nothing changed, when that box isn't
  // finite.
  bool transformBy(const KyGeMatrix3d& transform);
  KyDbExtents atHeightZero() const { return {{min_.x, min_.y, 0}, {max_.x, max_.y, 0}}; }
  KgeBox2d inPlane() const {
    KgeBox2d box;
    box.add(min_.convertXYPlanar2d());
    box.add(max_.convertXYPlanar2d());
    return box;
  }
  KyGePoint3d minPoint() const { return min_; }
  KyGePoint3d maxPoint() const { return max_; }

 private:
  KyGePoint3d min_, max_;
};

// Makes `all` large enough to hold `box` too. It may be empty before.
inline void qvJoin(std::optional<KyDbExtents>& all, const KyDbExtents& box) {
  if (all) {
    all->addExt(box);
  } else {
    all = box;
  }
}
