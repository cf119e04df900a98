#pragma once

#include <vector>

#include "geometry/basics/values.h"

class KyDbEntity;

// Shows outside modules what they have made of ready-made drawing data, by lines in the current space.
class KyDbTest {
 public:
  static void drawLine(double x1, double y1, double x2, double y2);
  // The triangle of every three indices in a row, of simplified data only.
  static void drawKyDbEntityODDrawingEntity(KyDbEntity* entity);
  // One simplified piece, with these corners in their order.
  static void setKyDbEntityODDrawing(KyDbEntity* entity, const std::vector<KyGePoint3d>& points);
};
