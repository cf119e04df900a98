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
#include "geometry/figures/line_intersection.h"

using Kyad::ErrorStatus;

namespace {

// Curves that end this little before each other still meet: a length of lines, an angle of arcs.
constexpr double kReach = 1e-7;

const QvCircularCurve* asCircular(const KyDbEntity& entity) {
  if (const KyDbArc* arc = KyDbArc::cast(&entity)) return arc;
  return KyDbCircle::cast(&entity);
}

KyGeCircArc2d reachOf(const QvCircularCurve& curve, bool isExtended) {
  if (isExtended) return curve.wholeCircle();
  const KyGeCircArc2d arc = curve.planeCurve();
  return {arc.center(),          arc.radius(), arc.startAng() - kReach,
          arc.endAng() + kReach, arc.refVec(), arc.isClockWise()};
}

void meet(const KyGeLineSeg2d& a, const KyGeLineSeg2d& b, int32_t type, int32_t extendFlags,
          KyDbPointArray& points) {
  KyGePoint2d crossing;
  if (CQvGeometry::intersecLineAndLine(a.startPoint(), a.endPoint(), b.startPoint(), b.endPoint(),
                                       static_cast<CQvGeometry::Intersect>(type), crossing, extendFlags))
    points.append(crossing);
}

void meet(const KyGeCircArc2d& a, const KyGeCircArc2d& b, KyDbPointArray& points) {
  int count = 0;
  KyGePoint2d found[2];
  a.intersectWith(b, count, found[0], found[1]);
  for (int i = 0; i < count; ++i) points.append(found[i]);
}

// `extendFlags` as if the line were the first operand.
void meet(const KyGeCircArc2d& arc, const KyGeLineSeg2d& line, bool isExtended, int32_t extendFlags,
          KyDbPointArray& points) {
  const KyGePoint2d start = line.startPoint(), end = line.endPoint();
  const KyGeVector2d beyond = (end - start).normal() * kReach;
  // With those of the other operand, every point would pass.
  const int32_t itsEnds = extendFlags & (CQvGeometry::beyondFirstStart | CQvGeometry::beyondFirstEnd);
  int count = 0;
  KyGePoint2d found[2];
  if (isExtended) {
    arc.intersectWith(KyGeLine2d(start, end), count, found[0], found[1]);
  } else {
    arc.intersectWith(KyGeLineSeg2d(start - beyond, end + beyond), count, found[0], found[1]);
  }
  for (int i = 0; i < count; ++i) {
    if (!isExtended || CQvGeometry::IsAddIntersectPoint(start, end, found[i], itsEnds))
      points.append(found[i]);
  }
}

KyGePoint3d placeOf(const QvTessellation&, const KyGePoint3d& point) { return {point.x, point.y, 0}; }
KyGePoint3d placeOf(const QvSimpleTessellation& piece, const QvSimpleTessellation::Point& point) {
  return {piece.origin.x + point[0], piece.origin.y + point[1], 0};
}

class LinesAndArcs : public EntityGeometry {
 public:
  ErrorStatus intersect(const KyDbEntity& entity, const KyDbEntity& other, int32_t type,
                        KyDbPointArray& points, int64_t thisMarker, int64_t otherMarker,
                        int32_t extendFlags) const override {
    const KyDbLine *line = KyDbLine::cast(&entity), *otherLine = KyDbLine::cast(&other);
    const QvCircularCurve *circular = asCircular(entity), *otherCircular = asCircular(other);
    const KyDbPolyline *polyline = KyDbPolyline::cast(&entity), *otherPolyline = KyDbPolyline::cast(&other);
    if (!line && !circular && !polyline) return Kyad::eInvalidInput;
    if (polyline) {
      const KyDbPolylineImp& data = *polyline->getKyDbPolylineImp();
      if (otherPolyline)
        return intersectPolylineWithEntity(data, *otherPolyline->getKyDbPolylineImp(), type, points,
                                           thisMarker, otherMarker, extendFlags);
      if (otherLine)
        return intersectLineWithEntity(data, *otherLine, type, points, thisMarker, otherMarker, false, true,
                                       true, extendFlags);
      if (otherCircular)
        return intersectArcWithEntity(data, reachOf(*otherCircular, false), type, points, thisMarker,
                                      otherMarker, false, true, extendFlags);
    }
    const int32_t otherFlags = Qv::ReverseExtendDirection(extendFlags);
    if (!otherLine && !otherCircular)
      return other.intersectWith(&entity, Qv::ReverseIntersectType(static_cast<KyDb::Intersect>(type)),
                                 points, thisMarker, otherMarker, otherFlags);
    if (type < KyDb::kOnBothOperands || type > KyDb::kExtendBoth) return Kyad::eInvalidInput;

    const bool extendsThis = type & KyDb::kExtendThis, extendsOther = type & KyDb::kExtendArg;
    const int32_t before = points.length();
    if (line && otherLine) {
      meet(line->planeCurve(), otherLine->planeCurve(), type, extendFlags, points);
    } else if (line) {
      meet(reachOf(*otherCircular, extendsOther), line->planeCurve(), extendsThis, extendFlags, points);
    } else if (otherLine) {
      meet(reachOf(*circular, extendsThis), otherLine->planeCurve(), extendsOther, otherFlags, points);
    } else {
      meet(reachOf(*circular, extendsThis), reachOf(*otherCircular, extendsOther), points);
    }
    return points.length() > before ? Kyad::eOk : Kyad::eInvalidInput;
  }

  void explodeTessellated(const QvTessellatedData& data, KyDbVoidPtrArray& entities,
                          const KyGeMatrix3d* transform, bool triangles, bool lines) const override {
    const auto append = [&](KyGePoint3d from, KyGePoint3d to) {
      if (transform) from.transformBy(*transform), to.transformBy(*transform);
      entities.append(new KyDbLine(from, to));
    };
    const auto explode = [&](const auto& piece) {
      for (size_t i = 2; triangles && i < piece.triangles.size(); i += 3) {
        const auto corner = [&](size_t k) { return placeOf(piece, piece.corners[piece.triangles[k]]); };
        append(corner(i - 2), corner(i - 1));
        append(corner(i - 1), corner(i));
        append(corner(i), corner(i - 2));
      }
      for (size_t i = 1; lines && i < piece.linePoints.size(); i += 2)
        append(placeOf(piece, piece.linePoints[i - 1]), placeOf(piece, piece.linePoints[i]));
    };
    std::visit([&](const auto& pieces) { std::for_each(pieces.begin(), pieces.end(), explode); },
               data.pieces);
  }
};

}  // namespace

void installEntityGeometry() {
  static EntityGeometry* const geometry = new LinesAndArcs;
  coreSeams().geometry = geometry;
  installCurveAlgorithms();
}
