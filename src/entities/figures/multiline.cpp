/*
 * Keeps a multiline as vertices with the lengths of their segments, and leaves its looks to a
 * proxy entity that it owns. Drawing and measuring go to that proxy, while `placeBy` changes
 * numbers and proxy together so that they keep matching. `fields` files everything in both
 * directions, the proxy last.
 */
#include "entities/figures/multiline.h"

#include <algorithm>
#include <limits>

#include "database/values/filed_list.h"
#include "entities/extensions/proxy_entity.h"

using Kyad::ErrorStatus;

// Null for a negative index or one past the end, which the callers test before they use it.
KyDbMlineImp::Vertex* KyDbMlineImp::vertex(int32_t index) {
  return index >= 0 && index < std::ssize(vertices) ? &vertices[index] : nullptr;
}

ErrorStatus KyDbMlineImp::getParametersAt(int32_t index, const KyMLSegments*& segments) {
  if (!vertex(index)) return Kyad::eInvalidInput;
  // Points into the vertex itself, so it must not be kept while vertices are added.
  segments = &vertex(index)->segments;
  return Kyad::eOk;
}

// Appends to the segments that are there, while `KyDbMline::setParametersAt` replaces them. Two
// calls with two segments each leave four.
ErrorStatus KyDbMlineImp::setParametersAtEx(int32_t index, KyMLSegments segments) {
  if (!vertex(index)) return Kyad::eInvalidInput;
  for (KyMLSegment& segment : segments) vertex(index)->segments.push_back(std::move(segment));
  return Kyad::eOk;
}

// Makes a proxy only if there is no valid one yet, so repeated calls give the same id. A list
// whose first id is invalid is cleared first.
KyDbObjectId KyDbMlineImp::CreateProxyEntity() {
  if (!proxy.ids().empty() && proxy.ids().front().isValid()) return proxy.ids().front();
  if (object()->isWriteEnabled()) object()->assertWriteEnabled();
  proxy.clear();
  const KyDbObjectPointerBase<KyDbEntity> made(new KyDbProxyEntity);
  proxy.add(made.object());
  return made->objectId();
}

ErrorStatus KyDbMline::appendSeg(const KyGePoint3d& position) {
  assertWriteEnabled();
  // `fields` files the count in 16 bits, so a vertex beyond 65535 would make it wrap to 0.
  if (numVertices() == std::numeric_limits<uint16_t>::max()) return Kyad::eInvalidInput;
  data().vertices.push_back({position, {}});
  return Kyad::eOk;
}

KyGePoint3d KyDbMline::vertexAt(int32_t index) const {
  return data().vertex(index) ? data().vertex(index)->position : KyGePoint3d();
}

ErrorStatus KyDbMline::getParametersAt(int32_t index, KyMLSegments& segments) const {
  if (!data().vertex(index)) return Kyad::eInvalidInput;
  segments = data().vertex(index)->segments;
  return Kyad::eOk;
}

ErrorStatus KyDbMline::setParametersAt(int32_t index, const KyMLSegments& segments) {
  return data().vertex(index) ? store(data().vertex(index)->segments, segments) : Kyad::eInvalidInput;
}

// False without a proxy, which tells the caller that nothing was drawn.
bool KyDbMline::worldDraw(KyGiWorldDraw* draw) {
  bool isDrawn = false;
  data().proxy.each([&](KyDbEntity& proxy) { isDrawn = proxy.worldDraw(draw); });
  return isDrawn;
}

ErrorStatus KyDbMline::getGeomExtents(KyDbExtents& extents, bool) const {
  return data().proxy.getGeomExtents(extents);
}

ErrorStatus KyDbMline::placeBy(const KyGeMatrix3d& transform) {
  assertWriteEnabled();
  // The stretch of the X axis stands for all directions, so the transform must scale evenly.
  // Scaling by 2 gives 2, and a length of 1.5 becomes 3; a pure rotation or mirroring gives 1.
  const double scale = (transform * KyGeVector3d::kXAxis).length();
  data().scale *= static_cast<float>(scale);
  for (KyDbMlineImp::Vertex& vertex : data().vertices) {
    vertex.position.transformBy(transform);
    for (KyMLSegment& segment : vertex.segments) {
      for (double& length : segment.segmentParameters) length *= scale;
      for (double& length : segment.fillParameters) length *= scale;
    }
  }
  data().proxy.change([&](KyDbEntity& proxy) { qvPlaceCopy(proxy, transform); });
  return Kyad::eOk;
}

// Takes the first proxy among the ids and ignores the rest. If there is none, the present proxy
// stays.
void KyDbMline::SetInnerListId(std::vector<KyDbObjectId> ids) {
  const auto proxy = std::find_if(ids.begin(), ids.end(), peekAs<KyDbProxyEntity>);
  if (proxy != ids.end()) data().proxy.assign({*proxy});
}

void KyDbMline::fields(QvFields& f) {
  using Value = KyDbDwgFiler::Value;
  KyDbMlineImp& line = data();
  f.ObjectId(line.style);
  f.As<&QvFields::UInt16>(line.justification);
  f.As<&QvFields::Real>(line.scale);
  for (bool* flag : {&line.closedMline, &line.supressStartCaps, &line.supressEndCaps}) f.Bool(*flag);
  // Starts at 0 on reading, where the filer supplies the count that `fileItems` then goes by.
  auto count = static_cast<uint16_t>(f.reading() ? 0 : line.vertices.size());
  f.UInt16(count);
  fileItems(f, count, line.vertices, Value::kPoint3d, [&f](KyDbMlineImp::Vertex& vertex) {
    f.Point3d(vertex.position);
    fileList(f, vertex.segments, Value::kLong, [&f](KyMLSegment& segment) {
      fileList(f, segment.segmentParameters);
      fileList(f, segment.fillParameters);
    });
  });
  line.proxy.fields(f);
}
