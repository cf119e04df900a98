/*
 * Keeps an area as closed contours in a `KyGeRegion`, leaves set operations, offsets and
 * triangulation to it, and wraps the answers as region entities. Drawing and exploding turn each
 * contour into a closed polyline. Extents, transforms and grips share one walk over the points, so
 * a grip's number is the point's place in that walk.
 */
#include "entities/figures/region.h"

#include <optional>
#include <utility>

#include "database/values/filed_list.h"
#include "entities/polylines/polyline.h"

using Kyad::ErrorStatus;

namespace {

std::unique_ptr<KyDbPolyline> outlineOf(const KyGeRegion::Contour& contour) {
  auto outline = std::make_unique<KyDbPolyline>();
  for (const KyGePoint3d& point : contour) outline->addVertexAt(point);
  outline->setClosed(true);
  return outline;
}

// Takes the region as changeable even for the const methods, whose `region()` allows it. Those
// that only read take each point as const.
template <class Use>
void eachPoint(KyGeRegion& region, Use use) {
  for (KyGeRegion::Contour& contour : region.contours()) {
    for (KyGePoint3d& point : contour) use(point);
  }
}

}  // namespace

bool KyDbQvRegion::getContour(int32_t index, const KyGeRegion::Contour*& contour) const {
  contour = region().atData(index);
  return contour;
}

void KyDbQvRegion::addContour(const KyGeRegion::Contour& contour) {
  assertWriteEnabled();
  region().addContour(contour);
}

void KyDbQvRegion::setRegionData(const std::vector<KyGeRegion::Contour*>& contours) {
  assertWriteEnabled();
  region().setData(contours);
}

ErrorStatus KyDbQvRegion::copyData(const KyDbQvRegion* other) {
  return other ? store(region(), other->region()) : Kyad::eInvalidInput;
}

bool KyDbQvRegion::booleanOption(int32_t type, const KyDbQvRegion& other,
                                 std::vector<KyDbQvRegion*>& results) const {
  std::vector<KyGeRegion*> parts;
  const bool isDone = region().booleanOption(type, other.region(), parts);
  for (KyGeRegion* each : parts) {
    // The parts arrive as bare pointers that are owned here, so each is wrapped at once and freed
    // even when the operation failed.
    const std::unique_ptr<KyGeRegion> part(each);
    if (isDone) results.push_back(new KyDbQvRegion);
    // A null part still leaves its new, empty region in `results`.
    if (isDone && part) results.back()->region() = std::move(*part);
  }
  return !results.empty();
}

bool KyDbQvRegion::InflatePaths(KyDbQvRegion& result, double delta, int32_t joinType, int32_t endType) const {
  // Worked out in a local, so that a failure leaves `result` alone and `result` may be this very
  // region.
  KyGeRegion inflated;
  if (!region().InflatePaths(inflated, delta, {.joinType = joinType, .endType = endType})) return false;
  result.region() = std::move(inflated);
  return true;
}

bool KyDbQvRegion::triangulate(KyDbQvRegion& result, bool flag) const {
  KyGeRegion triangles;
  if (!region().triangulate(triangles, flag)) return false;
  result.region() = std::move(triangles);
  return true;
}

ErrorStatus KyDbQvRegion::getArea(double& area) const {
  area = region().area();
  return Kyad::eOk;
}

bool KyDbQvRegion::worldDraw(KyGiWorldDraw* draw) {
  for (const KyGeRegion::Contour& contour : region().contours()) outlineOf(contour)->worldDraw(draw);
  return true;
}

ErrorStatus KyDbQvRegion::getGeomExtents(KyDbExtents& extents, bool) const {
  std::optional<KyDbExtents> all;
  eachPoint(region(), [&all](const KyGePoint3d& point) { qvJoin(all, {point, point}); });
  // Without a point `extents` keeps what the caller had in it.
  if (all) extents = *all;
  return all ? Kyad::eOk : Kyad::eInvalidInput;
}

ErrorStatus KyDbQvRegion::transformBy(const KyGeMatrix3d& transform) {
  assertWriteEnabled();
  eachPoint(region(), [&](KyGePoint3d& point) { point.transformBy(transform); });
  return Kyad::eOk;
}

ErrorStatus KyDbQvRegion::explode(QvNewEntities& entities) const {
  // Here the polylines are released to `entities`, whereas those made for drawing are freed after
  // each contour.
  for (const KyGeRegion::Contour& contour : region().contours())
    entities.append(outlineOf(contour).release());
  return Kyad::eOk;
}

ErrorStatus KyDbQvRegion::getGripPoints(QvPointArray& points, QvIntegerArray&, QvIntegerArray&) const {
  eachPoint(region(), [&](const KyGePoint3d& point) { points.append(point); });
  return Kyad::eOk;
}

ErrorStatus KyDbQvRegion::moveGripPointsAt(const QvIntegerArray& indices, const KyGeVector3d& offset) {
  assertWriteEnabled();
  int32_t grip = 0;
  eachPoint(region(), [&](KyGePoint3d& point) {
    // Only the first index counts. With contours of 4 and 3 points, index 5 is the second point of
    // the second contour. Without indices nothing moves.
    if (!indices.isEmpty() && grip++ == indices[0]) point += offset;
  });
  return Kyad::eOk;
}

void KyDbQvRegion::fields(QvFields& f) {
  int32_t version = 1;
  // The version goes first, then the contours, each as a list of its points. Reading and writing
  // have to agree on this order.
  f.Int(version);
  fileList(f, region().contours(), KyDbDwgFiler::Value::kLong,
           [&f](KyGeRegion::Contour& contour) { fileList(f, contour); });
}
