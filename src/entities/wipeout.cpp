/*
 * Measures a wipeout by the corners of its outline and offers these corners as grips, with one
 * count for both listing and moving them.
 */
#include "entities/wipeout.h"

using Kyad::ErrorStatus;

ErrorStatus KyDbWipeout::getGeomExtents(KyDbExtents& extents, bool) const {
  const KyArray<KyGePoint3d>& vertices = data().vertices();
  if (vertices.isEmpty()) return Kyad::eNoVertices;
  extents.set(vertices[0], vertices[0]);
  for (const KyGePoint3d& vertex : vertices) extents.addPoint(vertex);
  return Kyad::eOk;
}

int32_t KyDbWipeout::gripCount() const {
  constexpr int32_t kMost = 50;
  // An outline of 50 corners still has 50 grips, one of 51 has none.
  return data().vertices().length() <= kMost ? data().vertices().length() : 0;
}

ErrorStatus KyDbWipeout::getGripPoints(KyDbPointArray& points, uint32_t) const {
  for (int32_t grip = 0; grip < gripCount(); ++grip) points.append(data().vertices()[grip]);
  return Kyad::eOk;
}

ErrorStatus KyDbWipeout::moveGripPointsAt(const KyDbIntArray& indices, const KyGeVector3d& offset) {
  assertWriteEnabled();
  // Just the first index counts; one outside the grips moves nothing and still gives eOk.
  if (!indices.isEmpty() && indices[0] >= 0 && indices[0] < gripCount())
    data().vertices()[indices[0]] += offset;
  return Kyad::eOk;
}
