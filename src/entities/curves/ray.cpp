/*
 * Draws a ray and answers for its two ends: the start is the base point, and the end, which a ray
 * doesn't have, is a point `2 * kFar` along it.
 */
#include "entities/curves/ray.h"

#include "display/world/world_draw.h"

bool KyDbRay::worldDraw(KyGiWorldDraw* draw) {
  draw->geometry().xline(basePoint(), unitDir(), true);
  return true;
}

Kyad::ErrorStatus KyDbRay::getStartPoint(KyGePoint3d& point) const {
  point = basePoint();
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbRay::getEndPoint(KyGePoint3d& point) const {
  point = pointAt(2 * kFar);
  return Kyad::eOk;
}
