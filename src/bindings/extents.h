#pragma once

#include <vector>

#include "database/values/extents.h"

namespace js {

// The lowest and the highest corner of an entity or a block; nothing when it has no box.
template <class Object>
std::vector<KyGePoint3d> cornersOf(const Object& object, bool useCache) {
  KyDbExtents extents;
  if (object.getGeomExtents(extents, useCache) != Kyad::eOk) return {};
  return {extents.minPoint(), extents.maxPoint()};
}

}  // namespace js
