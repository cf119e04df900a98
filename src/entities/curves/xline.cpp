/*
 * Draws the line through the base point and puts its nominal ends kFar direction lengths to either
 * side of it.
 */
#include "entities/curves/xline.h"

#include "display/world/world_draw.h"

bool KyDbXline::worldDraw(KyGiWorldDraw* draw) {
  draw->geometry().xline(basePoint(), unitDir(), false);
  return true;
}

Kyad::ErrorStatus KyDbXline::getStartPoint(KyGePoint3d& point) const {
  point = pointAt(-kFar);
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbXline::getEndPoint(KyGePoint3d& point) const {
  point = pointAt(kFar);
  return Kyad::eOk;
}
