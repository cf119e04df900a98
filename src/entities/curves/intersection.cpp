/*
 * Finds common points of lines, arcs, circles and polylines, and breaks tessellated data up into
 * lines. installEntityGeometry() hands one shared object to the core, which reaches both services
 * through it. An intersection is sorted by the kinds of its operands: a polyline in first place
 * goes to the polyline functions, two simple curves are met directly, and otherwise the second
 * entity is asked with the roles exchanged. Whenever operands change places, type and end flags
 * must be reversed with them.
 */
#include "entities/curves/intersection.h"

#include <algorithm>
#include <variant>

#include "curvekernel/bridge/bridge.h"
#include "database/drawing/seams.h"
#include "database/objects/tessellated_data.h"
#include "entities/curves/arc.h"
#include "entities/curves/circle.h"
#include "entities/curves/line.h"
#include "entities/polylines/polyline_intersection.h"
#include "foundation/constants.h"
#include "geometry/figures/line_intersection.h"

using Kyad::ErrorStatus;

namespace {

// Gives null for anything but an arc or a circle. Callers that dereference the result have to rule
// out the other kinds first.
const QvCircularCurve* asCircular(const KyDbEntity& entity) {
  if (const KyDbArc* arc = KyDbArc::cast(&entity)) return arc;
  return KyDbCircle::cast(&entity);
}

// Extending an arc means taking its whole circle, so the end flags have no effect on it.
KyGeCircArc2d reachOf(const QvCircularCurve& curve, bool isExtended) {
  return isExtended ? curve.wholeCircle() : curve.planeCurve();
}

// The type is passed on by its number, so the values of both Intersect enums must agree. Two lines
// add one point at most.
void meet(const KyGeLineSeg2d& a, const KyGeLineSeg2d& b, int32_t type, int32_t extendFlags,
          QvPointArray& points) {
  KyGePoint2d crossing;
  if (CQvGeometry::intersecLineAndLine(a.startPoint(), a.endPoint(), b.startPoint(), b.endPoint(),
                                       static_cast<CQvGeometry::Intersect>(type), crossing, extendFlags))
    points.append(crossing);
}

// Needs no type, because reachOf() has already decided between arc and whole circle.
void meet(const KyGeCircArc2d& a, const KyGeCircArc2d& b, QvPointArray& points) {
  for (const KyGePoint2d& found : QvCommonPoints(a, b)) points.append(found);
}

// Type and flags count the line as the first operand. The circle may be an arc.
void intersectLineWithCircle(const KyDbLine& line, const KyGeCircArc2d& circle, KyDb::Intersect type,
                             QvPointArray& points, int32_t extendFlags) {
  const KyGePoint2d start = line.startPoint().convertXYPlanar2d(), end = line.endPoint().convertXYPlanar2d();
  const bool isExtended = type & KyDb::kExtendThis;
  // If the ends of the other operand counted, every point would pass.
  const int32_t itsEnds = extendFlags & (CQvGeometry::beyondFirstStart | CQvGeometry::beyondFirstEnd);
  // A segment limits the points by itself. An endless line doesn't, so each point is then checked
  // against the ends that may be passed. For a line from (0, 0) to (1, 0) and a circle of radius 1
  // around (5, 0), it finds (4, 0) and (6, 0), both beyond the end, and the flags decide whether
  // they count.
  const QvCommonPoints common = isExtended ? QvCommonPoints(circle, KyGeLine2d(start, end))
                                           : QvCommonPoints(circle, KyGeLineSeg2d(start, end));
  for (const KyGePoint2d& found : common) {
    if (!isExtended || CQvGeometry::IsAddIntersectPoint(start, end, found, itsEnds)) points.append(found);
  }
}

void intersectLineWithArc(const KyDbLine& line, const QvCircularCurve& arc, KyDb::Intersect type,
                          QvPointArray& points, int32_t extendFlags) {
  intersectLineWithCircle(line, reachOf(arc, type & KyDb::kExtendOther), type, points, extendFlags);
}

// A line, an arc or a circle.
bool isSimple(const KyDbEntity& entity) { return KyDbLine::cast(&entity) || asCircular(entity); }

ErrorStatus meetSimple(const KyDbEntity& entity, const KyDbEntity& other, int32_t type, int32_t extendFlags,
                       QvPointArray& points) {
  // The type arrives as a plain number and must be in range before it is cast.
  if (type < KyDb::kExtendNeither || type > KyDb::kExtendBoth) return Kyad::eInvalidInput;
  const KyDbLine *line = KyDbLine::cast(&entity), *otherLine = KyDbLine::cast(&other);
  const auto mode = static_cast<KyDb::Intersect>(type);
  // The caller's array may already hold points, so success is judged by whether it has grown.
  // Curves that don't meet give eInvalidInput.
  const int32_t before = points.length();
  if (line && otherLine) {
    meet(line->planeCurve(), otherLine->planeCurve(), type, extendFlags, points);
  } else if (line) {
    intersectLineWithArc(*line, *asCircular(other), mode, points, extendFlags);
  } else if (otherLine) {
    // The line has to be the first operand here. If the arc was to be extended as the first, the
    // reversed type extends it as the second.
    intersectLineWithArc(*otherLine, *asCircular(entity), Qv::ReverseIntersectType(mode), points,
                         Qv::ReverseExtendDirection(extendFlags));
  } else {
    meet(reachOf(*asCircular(entity), type & KyDb::kExtendThis),
         reachOf(*asCircular(other), type & KyDb::kExtendOther), points);
  }
  return points.length() > before ? Kyad::eOk : Kyad::eInvalidInput;
}

// Finds where a polyline meets a line, an arc, a circle or another polyline.
ErrorStatus meetPolyline(const KyDbPolylineImp& polyline, const KyDbEntity& other, int32_t type,
                         int32_t extendFlags, QvPointArray& points) {
  if (const KyDbPolyline* second = KyDbPolyline::cast(&other))
    return intersectPolylineWithEntity(polyline, *second->getKyDbPolylineImp(), type, points, 0, 0,
                                       extendFlags);
  if (const KyDbLine* line = KyDbLine::cast(&other))
    return intersectLineWithEntity(polyline, *line, type, points, 0, 0, false, true, true, extendFlags);
  // What is neither polyline nor line must be an arc or a circle by now, which intersect() has
  // made sure of. The curve is passed unextended, along with the type.
  return intersectArcWithEntity(polyline, reachOf(*asCircular(other), false), type, points, 0, 0, false, true,
                                extendFlags);
}

// These overloads let one template handle both kinds of piece. Here the points are absolute; in
// the other kind they count from the piece's origin, so that (1, 2) with origin (100, 50) becomes
// (101, 52). Both put the result at height 0.
KyGePoint3d placeOf(const QvTessellation&, const KyGePoint3d& point) { return {point.x, point.y, 0}; }
KyGePoint3d placeOf(const QvSimpleTessellation& piece, const QvSimpleTessellation::Point& point) {
  return {piece.origin.x + point[0], piece.origin.y + point[1], 0};
}

class CurveGeometry : public EntityGeometry {
 public:
  ErrorStatus intersect(const KyDbEntity& entity, const KyDbEntity& other, int32_t type, QvPointArray& points,
                        int64_t thisMarker, int64_t otherMarker, int32_t extendFlags) const override {
    const KyDbPolyline* polyline = KyDbPolyline::cast(&entity);
    // Refusing other kinds in first place also ends the exchange below: if the second entity
    // passes the question back here with itself first, it isn't handed over again.
    if (!polyline && !isSimple(entity)) return Kyad::eInvalidInput;
    if (polyline && (isSimple(other) || KyDbPolyline::cast(&other)))
      return meetPolyline(*polyline->getKyDbPolylineImp(), other, type, extendFlags, points);
    if (isSimple(other)) return meetSimple(entity, other, type, extendFlags, points);
    // The second entity becomes the first operand, so type and flags are seen from its side.
    return other.intersectWith(&entity, Qv::ReverseIntersectType(static_cast<KyDb::Intersect>(type)), points,
                               thisMarker, otherMarker, Qv::ReverseExtendDirection(extendFlags));
  }

  void explodeTessellated(const QvTessellatedData& data, QvNewEntities& entities,
                          const KyGeMatrix3d* transform, bool triangles, bool lines) const override {
    const auto append = [&](const KyGePoint3d& from, const KyGePoint3d& to) {
      entities.append(transform ? new KyDbLine(*transform * from, *transform * to) : new KyDbLine(from, to));
    };
    const auto explode = [&](const auto& piece) {
      // Counting by the last index of each triple leaves out an incomplete one: of seven indices,
      // six are used.
      for (size_t i = 2; triangles && i < piece.triangles.size(); i += 3) {
        // Other modules supply such data too.
        const size_t largest =
            std::max<size_t>({piece.triangles[i - 2], piece.triangles[i - 1], piece.triangles[i]});
        // One index outside the corners drops the whole triangle, while the rest of the piece is
        // still exploded.
        if (largest >= piece.corners.size()) continue;
        const auto corner = [&](size_t k) { return placeOf(piece, piece.corners[piece.triangles[k]]); };
        // Each triangle gives its three sides, so an edge shared by two triangles appears twice.
        append(corner(i - 2), corner(i - 1));
        append(corner(i - 1), corner(i));
        append(corner(i), corner(i - 2));
      }
      // Points are taken in separate pairs, not as a chain: four points make two lines, and a
      // fifth is left out.
      for (size_t i = 1; lines && i < piece.linePoints.size(); i += 2)
        append(placeOf(piece, piece.linePoints[i - 1]), placeOf(piece, piece.linePoints[i]));
    };
    // The data holds one of several kinds of list. The generic lambda is compiled for each, and
    // placeOf() covers the difference.
    std::visit([&](const auto& pieces) { std::for_each(pieces.begin(), pieces.end(), explode); },
               data.pieces);
  }
};

}  // namespace

void installEntityGeometry() {
  // Made once, however often this function is called, and never deleted, so the pointer kept by
  // the core stays valid.
  static EntityGeometry* const geometry = new CurveGeometry;
  coreSeams().geometry = geometry;
  installCurveAlgorithms();
}
