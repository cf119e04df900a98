#pragma once

#include <vector>

#include "geometry/basics/values.h"

class KyDbEntity;

// For authors of outside modules: shows by lines in the current space what ready-made drawing data looks
// like.
class KyDbTest {
 public:
  static void drawLine(double x1, double y1, double x2, double y2);
  // Draws a triangle for every three consecutive indices of an entity's data, which must be in its simple
  // form.
  static void drawKyDbEntityODDrawingEntity(KyDbEntity* entity);
  // Gives an entity data that consists of one piece with these corners.
  static void setKyDbEntityODDrawing(KyDbEntity* entity, const std::vector<KyGePoint3d>& points);
};
