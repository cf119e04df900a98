/*
 * Passes on the two corners of the kernel arc's box.
 */
#include "geometry/ellipse2d.h"

KyGeBoundBlock2d KyGeEllipArc2d::orthoBoundBlock() const {
  const KgeBox2d box = kernel_.boundBlock();
  return KyGeBoundBlock2d().set(box.min, box.max);
}
