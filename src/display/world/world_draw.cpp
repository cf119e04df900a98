/*
 * Supplies one shared traits object for draws that have none of their own.
 */
#include "display/world/world_draw.h"

KyGiSubEntityTraits& KyGiCommonDraw::subEntityTraits() const {
  static KyGiSubEntityTraits idle;
  return idle;
}
