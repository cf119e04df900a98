/*
 * Works out extents, area, samples and grips of a polyline, breaks it up into lines and arcs, and
 * moves, mirrors or bends it, all from its vertices rather than from a curve. Two walks serve for
 * this: forEachSegment passes the segments as stored, while forEachCollectedSegment first insists
 * on finite numbers and joins coincident vertices. The same collected points feed getGePolyline.
 * Where a new bulge depends on old points, it is worked out before the vertices move. The grip
 * methods share the list from gripsOf, and a grip index is a place in it.
 */
#include "entities/curves/arc.h"
#include "entities/curves/line.h"
#include "entities/polylines/polyline.h"
#include "geometry/basics/plane_matrices.h"

using Kyad::ErrorStatus;

// What a polyline answers and changes by a walk over its segments.

namespace {

// Calls `visit(point, bulge, index)` for each point of the chain, which has a segment.
template <class Visit>
void forEachPoint(const KyDbPolylineImp& polyline, const Visit& visit) {
  // The index is that of the vertex where the segment starts. The end point gets bulge 0, as
  // nothing leaves from it: a closed triangle gives 0, 1, 2, 0 and an open chain of three 0, 1, 2.
  polyline.forEachSegment([&](const QvPolylineSegment& segment) {
    visit(segment.start, segment.isArc() ? segment.bulge : 0, segment.index);
  });
  const uint32_t last = polyline.isClosed() ? 0 : polyline.numVerts() - 1;
  visit(polyline.vertices()[last].place(), 0.0, last);
}

// False when the point only gave its bulge to the one before.
bool appendPointAndBulge(const KyGePoint2d& point, double bulge, KyArray<KyGePoint2d>& points,
                         KyGeKnotVector& bulges, double pointTolerance) {
  constexpr double kNoTolerance = 1e-8;
  const KyGeTol tol = pointTolerance > kNoTolerance ? KyGeTol(pointTolerance) : KyGeTol();
  // The first point of a run keeps its position and the last gives its bulge, since the segments
  // between them count as having no length. Comparing with the kept point stops a row of close
  // points from drifting away while still counting as one.
  if (!points.isEmpty() && points[points.length() - 1].isEqualTo(point, tol)) {
    bulges[bulges.length() - 1] = bulge;
    return false;
  }
  points.append(point);
  bulges.append(bulge);
  return true;
}

struct Grip {
  uint32_t vertex;
  bool isMiddle;  // of the arc that starts at the vertex
};

// A middle comes right after its vertex and has another vertex behind it. Three vertices with an
// arc from the first give vertex 0, middle 0, vertex 1, vertex 2. A single vertex gives no grips.
std::vector<Grip> gripsOf(const KyDbPolylineImp& polyline) {
  std::vector<Grip> grips;
  const uint32_t count = polyline.numVerts();
  for (uint32_t index = 0; count > 1 && index < count; ++index) {
    grips.push_back({index, false});
    if (index + 1 < count && polyline.vertices()[index].hasBulge()) grips.push_back({index, true});
  }
  return grips;
}

KyGePoint2d middleOf(const QvBulgeSegment& segment) {
  KyGePoint2d middle;
  getBulgeArcMidPoint(segment.start, segment.end, segment.bulge, middle);
  return middle;
}

// Gives an arc the bulge with which it runs through its three points, each moved by so much.
void bend(KyDbPolylineImp& polyline, uint32_t index, const KyGeVector2d& start, const KyGeVector2d& middle,
          const KyGeVector2d& end) {
  // Reads the vertices as they stand, so a caller must move a vertex after this call, or the step
  // would count twice.
  const QvPolylineSegment segment = polyline.segmentAt(index);
  if (!segment.from.hasBulge()) return;
  double bulge = 0;
  calcBulgeFrom3Points(segment.start + start, middleOf(segment) + middle, segment.end + end, bulge);
  polyline.setBulgeAt(index, bulge);
}

// What an uneven matrix, which moves the vertices afterwards, does to the rest of a polyline whose widths
// follow its X axis already. Arcs can't become elliptic, but keep their ends and middles.
void stretchSegments(KyDbPolylineImp& polyline, const KyGeMatrix2d& matrix) {
  const KyGeVector2d x = matrix * KyGeVector2d::kXAxis, y = matrix * KyGeVector2d::kYAxis;
  const double area = std::abs(x.crossProduct(y));
  const std::span<QvPolylineVertex> vertices = polyline.changeVertices();
  polyline.forEachSegment([&](const QvPolylineSegment& segment) {
    QvPolylineVertex& vertex = vertices[segment.index];
    const double length = segment.start.distanceTo(segment.end);
    // Across a segment the width grows by the area factor divided by the growth in length, and the
    // factor already applied, the length of x, has to come out again. If X doubles, a level
    // segment of 10 gets 2 * 10 / (20 * 2) = 0.5, which undoes the doubling; an upright one gets 2
    // * 10 / (10 * 2) = 1 and keeps it.
    const double stretched = (matrix * (segment.end - segment.start)).length() * x.length();
    // A segment without length has no direction, and one that the matrix flattens would make the
    // divisor 0; both keep their widths.
    if (vertex.hasWidths() && length > 0 && stretched > 0) {
      vertex.startWidth *= area * length / stretched;
      vertex.endWidth *= area * length / stretched;
    }
    // The sign comes from the moved points as well, so a mirroring matrix needs no extra flip of
    // the bulge.
    if (segment.isArc())
      calcBulgeFrom3Points(matrix * segment.start, matrix * middleOf(segment), matrix * segment.end,
                           vertex.bulge);
  });
}

}  // namespace

bool KyDbPolylineImp::isFinite() const {
  double length = 0;
  for (const QvPolylineVertex& vertex : vertices()) {
    for (const double number : {vertex.point.x, vertex.point.y, vertex.point.z, vertex.bulge}) {
      if (!std::isfinite(number)) return false;
    }
  }
  // Finite coordinates can still overflow: x of -1e308 and 1e308 lie 2e308 apart, which no double
  // holds, so the length becomes infinite.
  forEachSegment([&length](const QvPolylineSegment& segment) { length += segment.length(); });
  return std::isfinite(length);
}

bool KyDbPolylineImp::collectPointsAndBulges(KyArray<KyGePoint2d>& points, KyGeKnotVector& bulges,
                                             double angleTolerance, double pointTolerance,
                                             std::vector<uint32_t>* records) const {
  constexpr double kNoTolerance = 1e-7;
  if (numVerts() < 2) return false;
  points.setPhysicalLength(points.length() + static_cast<int32_t>(numVerts()) + 1);
  forEachPoint(*this, [&](const KyGePoint2d& point, double bulge, uint32_t index) {
    // Four times the arc tangent of the bulge is the angle of the arc. A bulge of 0.01 gives about
    // 0.04, so a tolerance of 0.05 makes that arc a line.
    if (angleTolerance > kNoTolerance && 4 * std::atan(std::abs(bulge)) < angleTolerance) bulge = 0;
    const bool isNew = appendPointAndBulge(point, bulge, points, bulges, pointTolerance);
    if (!records) return;
    // A joined point overwrites the entry of its run, which so ends up naming the vertex whose
    // bulge was kept. The list can still be empty if the point joined one that `points` held
    // before the call.
    if (isNew) records->emplace_back();
    if (!records->empty()) records->back() = index;
  });
  return points.length() > 1;
}

bool KyDbPolylineImp::collectPointsAndBulgesLimited(std::vector<KyGePoint2d>& points,
                                                    std::vector<double>& bulges, int32_t maxIndex) const {
  // Coincident vertices stay separate here, and the limit is tested before anything is collected.
  if (numVerts() < 2 || int64_t{numSegments()} > maxIndex) return false;
  forEachPoint(*this, [&](const KyGePoint2d& point, double bulge, uint32_t) {
    points.push_back(point);
    bulges.push_back(bulge);
  });
  return true;
}

ErrorStatus KyDbPolylineImp::forEachCollectedSegment(const VisitCollected& visit) const {
  // Both failures come before the first visit, so callers that gather results in `visit` have
  // nothing to undo.
  if (!isFinite()) return Kyad::eInvalidInput;
  KyArray<KyGePoint2d> points;
  KyGeKnotVector bulges;
  if (!collectPointsAndBulges(points, bulges)) return Kyad::eUnsupported;
  // `i` counts the joined points and isn't a vertex index.
  for (int32_t i = 0; i + 1 < points.length(); ++i) visit({points[i], points[i + 1], bulges[i]}, i);
  return Kyad::eOk;
}

ErrorStatus KyDbPolylineImp::computeGeomExtents(KyDbExtents& extents) const {
  if (numVerts() < 2 || !isFinite()) return Kyad::eInvalidInput;
  const bool isFlat = normal() == KyGeVector3d::kZAxis;
  const KyGeMatrix3d toWorld = isFlat ? KyGeMatrix3d() : KyGeMatrix3d::planeToWorld(normal());
  const auto placed = [&](const KyGePoint3d& point) { return isFlat ? point : toWorld * point; };
  // The first vertex seeds the box; after that the end of each line is enough, as its start is
  // already inside.
  const KyGePoint3d first = placed(vertices().front().place());
  extents.set(first, first);
  forEachSegment([&](const QvPolylineSegment& segment) {
    if (!segment.isArc()) return extents.addPoint(placed(segment.end));
    // In a plane that is turned, any corner of the box may lie farthest out.
    const KgeBox2d box = segment.box();
    for (const double x : {box.min.x, box.max.x}) {
      for (const double y : {box.min.y, box.max.y}) extents.addPoint(placed({x, y, 0}));
    }
  });
  return Kyad::eOk;
}

ErrorStatus KyDbPolyline::getGeomExtents(KyDbExtents& extents, bool useCache) const {
  const KyDbPolylineImp* data = getKyDbPolylineImp();
  return data->ExtentsCache_getGeomExtents(
      extents, useCache, [data](KyDbExtents& box, bool) { return data->computeGeomExtents(box); });
}

ErrorStatus KyDbPolyline::getArea(double& area) const {
  const KyDbPolylineImp& data = *getKyDbPolylineImp();
  double sum = 0;
  const ErrorStatus status = data.forEachCollectedSegment([&](const QvBulgeSegment& segment, int32_t) {
    // Measuring from the first vertex saves digits far from the origin. It is read inside the walk
    // because an empty polyline has no first vertex and doesn't get here.
    const double level = data.vertices().front().point.y;
    // Adds the signed trapezoid between the chord and that level; an arc then corrects it by the
    // area over its chord. In a closed rectangle from (0, 100) to (4, 102), run counter-clockwise,
    // only the top side counts: (2 + 2) * (-4 / 2) = -8, of which the size is the answer.
    sum += ((segment.end.y - level) + (segment.start.y - level)) * ((segment.end.x - segment.start.x) / 2);
    sum -= segment.areaOverChord();
  });
  if (status == Kyad::eOk) area = std::abs(sum);
  return status;
}

ErrorStatus KyDbPolyline::getSamplePoints(double approximation, QvPointArray& points,
                                          KyArray<double>&) const {
  KyArray<KyGePoint2d> samples;
  KyGePoint2d last;
  const ErrorStatus status =
      getKyDbPolylineImp()->forEachCollectedSegment([&](const QvBulgeSegment& segment, int32_t) {
        points.append(segment.start);
        last = segment.end;
        if (!segment.isArc()) return;
        const KyGeCircArc2d arc = arcOf(segment);
        arc.getSamplePoints(arc.startAng(), arc.endAng(), approximation, samples.setLogicalLength(0));
        // Both end samples are left out: the start is in already, and the end follows as the start
        // of the next segment or as `last`.
        for (int32_t i = 1; i + 1 < samples.length(); ++i) points.append(samples[i]);
      });
  if (status == Kyad::eOk) points.append(last);
  return status;
}

ErrorStatus KyDbPolyline::transformBy(const KyGeMatrix3d& transform) {
  assertWriteEnabled();
  for (QvPolylineVertex& vertex : getKyDbPolylineImp()->changeVertices()) {
    const KyGePoint3d moved = transform * vertex.place().Point3d();
    vertex.point.set(moved.x, moved.y, vertex.point.z);
  }
  return Kyad::eOk;
}

ErrorStatus KyDbPolyline::placeBy(const KyGeMatrix3d& transform) {
  KyDbPolylineImp& data = *getKyDbPolylineImp();
  const KyGeMatrix3d plane = KyGeMatrix3d::planeToWorld(normal());
  // Read from right to left: from the plane of the polyline to the world, through the transform,
  // and back. The result therefore acts on the stored coordinates.
  const KyGeMatrix3d inPlane = kgeMatrixProduct3d(plane.inverse(), kgeMatrixProduct3d(transform, plane));
  const KyGeMatrix2d seen = inPlane.convertToLocalXYPlane();
  // stretchSegments expects widths that are scaled already and points that haven't moved, so this
  // comes before it and the vertices move last.
  sclaeWidth(KyGeMatrix2d::getMatrixScale(seen));
  if (!isSimilarity(seen)) {
    stretchSegments(data, seen);
  } else if (kgeMirrorsPlane(seen)) {
    // A similarity keeps arcs circular and their angles equal, so only the side on which they
    // bulge can change.
    for (QvPolylineVertex& vertex : data.changeVertices()) vertex.flipBulge();
  }
  for (QvPolylineVertex& vertex : data.changeVertices()) vertex.point.transformBy(inPlane);
  return Kyad::eOk;
}

ErrorStatus KyDbPolyline::Mirror(const KyGePoint3d& first, const KyGePoint3d& second) {
  assertWriteEnabled();
  // Points that differ only in z give no axis.
  if (numVerts() < 2 || first.convertXYPlanar2d() == second.convertXYPlanar2d()) return Kyad::eInvalidInput;
  if (normal() != KyGeVector3d::kZAxis) return placeBy(KyGeMatrix3d::mirroring(first, second));
  const KyGeMatrix2d mirroring = KyGeMatrix2d::mirroring(KyGeLine2d(first, second));
  for (QvPolylineVertex& vertex : getKyDbPolylineImp()->changeVertices()) {
    const KyGePoint2d mirrored = mirroring * vertex.place();
    vertex.point.set(mirrored.x, mirrored.y, vertex.point.z);
    vertex.flipBulge();
  }
  return Kyad::eOk;
}

std::unique_ptr<KyDbPolyline> KyDbPolyline::seenFromAbove() const {
  // The copy gets places, bulges and the closed flag, but neither widths nor the normal. placeBy
  // then lays it out as the plane lies in the world, where arcs keep their ends and middles.
  if (normal() == KyGeVector3d::kZAxis) return nullptr;
  auto seen = std::make_unique<KyDbPolyline>();
  for (const QvPolylineVertex& vertex : getKyDbPolylineImp()->vertices())
    seen->addVertexAt(vertex.place(), vertex.bulge);
  seen->setClosed(isClosed());
  seen->placeBy(KyGeMatrix3d::planeToWorld(normal()));
  return seen;
}

ErrorStatus KyDbPolyline::explode(QvNewEntities& entities) const {
  if (const std::unique_ptr<KyDbPolyline> seen = seenFromAbove()) return seen->explode(entities);
  // Earlier entries are dropped, whereas offsets and pieces are appended.
  entities.setLogicalLength(0);
  getKyDbPolylineImp()->forEachSegment([&entities](const QvPolylineSegment& segment) {
    if (!segment.isArc()) {
      entities.append(new KyDbLine(segment.start, segment.end));
      return;
    }
    const KyGeCircArc2d arc = arcOf(segment);
    double start = 0, end = 0;
    arc.getAbsoluteAngles(start, end);
    entities.append(new KyDbArc(arc.center(), arc.radius(), start, end));
  });
  return entities.isEmpty() ? Kyad::eInvalidInput : Kyad::eOk;
}

ErrorStatus KyDbPolyline::getGripPoints(QvPointArray& points, QvIntegerArray&, QvIntegerArray&) const {
  const KyDbPolylineImp& data = *getKyDbPolylineImp();
  for (const Grip& grip : gripsOf(data))
    points.append(grip.isMiddle ? middleOf(data.segmentAt(grip.vertex))
                                : data.vertices()[grip.vertex].place());
  return Kyad::eOk;
}

// The base of a vertex is the vertex before it, that of the first one the second. A middle is its own base.
ErrorStatus KyDbPolyline::getGripBasePointsIndex(QvIntegerArray& indices) const {
  const std::vector<Grip> grips = gripsOf(*getKyDbPolylineImp());
  for (int32_t i = 0; i < static_cast<int32_t>(grips.size()); ++i) {
    const int32_t step = i == 0 ? 1 : -1;
    // A neighbour that is a middle is stepped over. For vertex 0, middle 0, vertex 1, vertex 2 the
    // answer is 2, 1, 0, 2. Grips exist only from two vertices on, so the first one has a vertex
    // to step to.
    indices.append(grips[i].isMiddle ? i : grips[i + step].isMiddle ? i + 2 * step : i + step);
  }
  return Kyad::eOk;
}

ErrorStatus KyDbPolyline::moveGripPointsAt(const QvIntegerArray& indices, const KyGeVector3d& offset) {
  assertWriteEnabled();
  KyDbPolylineImp& data = *getKyDbPolylineImp();
  const std::vector<Grip> grips = gripsOf(data);
  // Only the first index counts. The cast makes a negative index huge, so one comparison turns
  // away both kinds.
  if (indices.isEmpty() || offset.isZeroLength() || static_cast<size_t>(indices[0]) >= grips.size())
    return Kyad::eOk;
  const Grip grip = grips[indices[0]];
  const KyGeVector2d step(offset.x, offset.y);
  if (grip.isMiddle) {
    bend(data, grip.vertex, {}, step, {});
    return Kyad::eOk;
  }
  // The arcs on both sides still run through their old middles while the shared end moves. They
  // are bent first because bend adds the step to the old position.
  if (grip.vertex > 0) bend(data, grip.vertex - 1, {}, {}, step);
  if (grip.vertex + 1 < numVerts()) bend(data, grip.vertex, step, {}, {});
  data.changeVertices()[grip.vertex].point += step;
  return Kyad::eOk;
}
