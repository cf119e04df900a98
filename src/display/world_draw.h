#pragma once

#include "geometry/values.h"

// What an entity draws itself through. Each operation answers whether anybody took notice of it; by itself
// the class draws nothing.
class KyGiWorldGeometry {
 public:
  virtual ~KyGiWorldGeometry() = default;

  virtual bool line(const KyGePoint3d& /*start*/, const KyGePoint3d& /*end*/) { return false; }
  // Without an end; a ray starts at `base`.
  virtual bool xline(const KyGePoint3d& /*base*/, const KyGeVector3d& /*direction*/, bool /*isRay*/) {
    return false;
  }
  virtual bool circle(const KyGePoint3d& /*center*/, double /*radius*/, const KyGeVector3d& /*normal*/) {
    return false;
  }
  // In the XY plane, counter-clockwise, by angles from the X axis.
  virtual bool Arc(const KyGePoint3d& /*center*/, double /*radius*/, double /*startAngle*/,
                   double /*endAngle*/) {
    return false;
  }
  // From `startVector`, counter-clockwise about the normal.
  virtual bool circularArc(const KyGePoint3d& /*center*/, double /*radius*/, const KyGeVector3d& /*normal*/,
                           const KyGeVector3d& /*startVector*/, double /*sweepAngle*/) {
    return false;
  }
};

// One drawing of an entity.
class KyGiWorldDraw {
 public:
  virtual ~KyGiWorldDraw() = default;
  // Where to draw now: a block reference puts its own in place while its entities are drawn.
  virtual KyGiWorldGeometry& geometry() const = 0;
};
