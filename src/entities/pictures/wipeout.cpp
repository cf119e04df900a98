/*
 * Draws a polygon that hides what is behind it, and lets its corners be dragged. Drawing, extents
 * and grips all read the one vertex array kept in the raster image's data, so a moved grip shows
 * in the next drawing and box. Grips are numbered like the vertices.
 */
#include "entities/pictures/wipeout.h"

#include <vector>

#include "database/drawing/variable_access.h"
#include "display/world/world_geometry.h"

using Kyad::ErrorStatus;

bool KyDbWipeout::worldDraw(KyGiWorldDraw* draw) {
  auto* geometry = KyGiWorldGeometryImp::cast(&draw->geometry());
  if (!geometry) return false;
  // While dragging, only the outline is drawn, in plan view; repeating the first point closes it.
  if (draw->regenType() == kForDragging) {
    std::vector<KyGePoint2d> outline;
    for (const KyGePoint3d& vertex : data().vertices()) outline.push_back(vertex.convertXYPlanar2d());
    if (!outline.empty()) outline.push_back(outline.front());
    geometry->lines(outline);
    return true;
  }
  // Stays 0, so without a frame, when the wipeout is in no database.
  int32_t frame = 0;
  if (database()) KrxDbgUtils::getSysVar("WIPEOUTFRAME", frame, database());
  geometry->Wiepout(data().vertices(), frame != 0);
  return true;
}

ErrorStatus KyDbWipeout::getGeomExtents(KyDbExtents& extents, bool) const {
  const KyArray<KyGePoint3d>& vertices = data().vertices();
  if (vertices.isEmpty()) return Kyad::eNoVertices;
  // Starting from a vertex discards whatever box the caller passed in.
  extents.set(vertices[0], vertices[0]);
  for (const KyGePoint3d& vertex : vertices) extents.addPoint(vertex);
  return Kyad::eOk;
}

int32_t KyDbWipeout::gripCount() const {
  constexpr int32_t kMost = 50;
  return data().vertices().length() <= kMost ? data().vertices().length() : 0;
}

ErrorStatus KyDbWipeout::getGripPoints(QvPointArray& points, QvIntegerArray&, QvIntegerArray&) const {
  for (int32_t grip = 0; grip < gripCount(); ++grip) points.append(data().vertices()[grip]);
  return Kyad::eOk;
}

ErrorStatus KyDbWipeout::moveGripPointsAt(const QvIntegerArray& indices, const KyGeVector3d& offset) {
  assertWriteEnabled();
  // Only the first index counts. Above 50 vertices gripCount() is 0, so nothing moves.
  if (!indices.isEmpty() && indices[0] >= 0 && indices[0] < gripCount())
    data().vertices()[indices[0]] += offset;
  return Kyad::eOk;
}
