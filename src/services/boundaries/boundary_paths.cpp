/*
 * Converts between drawing entities and kernel paths, dropping heights on the way. Going in, an
 * entity gives at most one path, made of the curves that its exact class yields; pieces that are
 * too short or can't be built are left out. Going back, a path of lines and circular arcs becomes
 * vertices with bulges, and one with another kind of curve becomes a list of edges. There a single
 * curve without an edge makes the whole loop fail.
 */
#include "services/boundaries/boundary_paths.h"

#include "curvekernel/curves/arc.h"
#include "curvekernel/curves/line.h"
#include "curvekernel/curves/nurbs.h"
#include "database/objects/object_pointer.h"
#include "entities/curves/arc.h"
#include "entities/curves/circle.h"
#include "entities/curves/ellipse.h"
#include "entities/curves/line.h"
#include "entities/curves/spline.h"
#include "entities/hatches/hatch.h"
#include "entities/polylines/polyline.h"

namespace {

// The constructors used with this take a status pointer last. A curve that reports a failure is
// dropped, and the null is skipped by `appendCurves` or replaced with a line by `segmentOf`.
template <class Curve, class... Argument>
QvCurvePtr tryToMake(const Argument&... arguments) {
  int status = kQvOk;
  QvCurvePtr curve = std::make_unique<Curve>(arguments..., &status);
  return status == kQvOk ? std::move(curve) : nullptr;
}

QvCurvePtr segmentOf(const KyGePoint2d& start, const KyGePoint2d& end, double bulge = 0) {
  // The negation makes a NaN distance count as too short as well.
  if (!(start.distanceTo(end) >= QvBase::kSmall)) return nullptr;
  // A bulge is the tangent of a quarter of the arc's angle, so 1 is a half turn. If no arc can be
  // made, the straight segment keeps the path connected.
  QvCurvePtr arc = bulge != 0 ? tryToMake<QvBaseEllipArc>(start.Point3d(), end.Point3d(), bulge) : nullptr;
  return arc ? std::move(arc) : std::make_unique<QvBaseGeoLine>(start, end);
}

// The curve of a circle, an ellipse, or an arc of one. If it ends where it starts, it is a whole turn.
template <class Arc>
QvCurvePtr arcOf(const Arc& arc) {
  const KyGeVector2d major = arc.majorAxis() * arc.majorRadius(), minor = arc.minorAxis() * arc.minorRadius();
  // An arc that is seen edge-on has an axis of no length and gives no curve; neither does one with
  // NaN.
  if (!(major.length() > QvBase::kSmall && minor.length() > QvBase::kSmall)) return nullptr;
  const double start = arc.startParam(), end = arc.endParam();
  return std::make_unique<QvBaseEllipArc>(arc.center(), major, minor, start,
                                          end > start ? end : start + QvBase::kArcFullTurn);
}

QvCurvePtr nurbsOf(const KyDbSpline& spline) {
  int32_t degree;
  bool isRational, isClosed, isPeriodic;
  QvPointArray points;
  KyArray<double> knots, weights;
  double pointTolerance, knotTolerance;
  if (spline.getNurbsData(degree, isRational, isClosed, isPeriodic, points, knots, weights, pointTolerance,
                          knotTolerance) != Kyad::eOk) {
    return nullptr;
  }
  // The degree needn't be handed over, as it follows from the counts: 8 knots and 4 points make 8
  // - 4 - 1 = 3.
  return tryToMake<QvBaseNurbsCurve>(KgeNurbsArrays{
      {knots.begin(), knots.end()}, {points.begin(), points.end()}, {weights.begin(), weights.end()}});
}

// Asks for the class itself, so an entity of a derived class is null here and adds no curves.
template <class T>
const T* exactly(const KyDbCurve& entity) {
  return entity.isA() == T::desc() ? static_cast<const T*>(&entity) : nullptr;
}

void appendCurves(const KyDbCurve& entity, QvBaseGeoPath& path) {
  const auto append = [&](QvCurvePtr curve) {
    if (curve) path.append(std::move(curve));
  };
  if (const auto* line = exactly<KyDbLine>(entity)) {
    append(segmentOf(line->startPoint().convertXYPlanar2d(), line->endPoint().convertXYPlanar2d()));
  } else if (const auto* polyline = exactly<KyDbPolyline>(entity)) {
    // Owns what `seenFromAbove` returns while its segments are visited. When that is null, the
    // polyline itself is walked.
    const std::unique_ptr<KyDbPolyline> seen = polyline->seenFromAbove();
    (seen ? *seen : *polyline).getKyDbPolylineImp()->forEachSegment([&](const QvBulgeSegment& span) {
      append(segmentOf(span.start, span.end, span.bulge));
    });
  } else if (const auto* circle = exactly<KyDbCircle>(entity)) {
    append(tryToMake<QvBaseEllipArc>(circle->center().convertXYPlanar2d().Point3d(), circle->radius()));
  } else if (const auto* arc = exactly<KyDbArc>(entity)) {
    append(arcOf(arc->planeCurve().kernelCurve()));
  } else if (const auto* ellipse = exactly<KyDbEllipse>(entity)) {
    append(arcOf(ellipse->planeCurve().kernelCurve()));
  } else if (const auto* spline = exactly<KyDbSpline>(entity)) {
    append(nurbsOf(*spline));
  }
}

// A line has to be bounded, because a vertex list can't hold one without ends.
bool isLineArcPath(const QvBaseGeoPath& path) {
  return std::all_of(path.begin(), path.end(), [](const QvCurvePtr& curve) {
    const QvBaseEllipArc* arc = qvBaseAsArc(curve.get());
    return arc ? arc->isCircular() : qvBaseAsLine(curve.get()) && curve->isBounded();
  });
}

int pathToBulgeVertices(const QvBaseGeoPath& path, KyArray<KyGePoint2d>& vertices, KyArray<double>& bulges) {
  for (const QvCurvePtr& curve : path) {
    // There is room for two vertices, since no single bulge can describe a full circle, while two
    // half turns of bulge 1 can.
    KyGePoint3d points[2];
    double itsBulges[2];
    int count = 0;
    if (const int status = curve->getBulgeVertices(points, itsBulges, &count)) return status;
    for (int i = 0; i < count; ++i) {
      vertices.append(points[i].convertXYPlanar2d());
      bulges.append(itsBulges[i]);
    }
  }
  // A closed path ends at its first vertex, so four sides give 4 vertices and 4 bulges. An open
  // path of two lines needs its last end too: 3 vertices, 2 bulges.
  if (KyGePoint3d end; !path.isClosed() && path.endPoint(&end) == kQvOk)
    vertices.append(end.convertXYPlanar2d());
  return kQvOk;
}

KyGeVector2d seenFromAbove(const KyGeVector3d& v) { return {v.x, v.y}; }

// The edge of a hatch for a curve. It runs through the same points in the same direction.
std::optional<KyDbHatchEdge> edgeOf(const QvBaseEllipArc& arc) {
  const KyGePoint2d center = arc.center().convertXYPlanar2d();
  const KyGeVector2d major = seenFromAbove(arc.majorAxis()), minor = seenFromAbove(arc.minorAxis());
  // Angles count from the major axis, so its direction goes along. Whether the arc runs clockwise
  // is a flag here, while an ellipse shows it by the side of its minor axis.
  if (double radius; arc.isCircular(&radius)) {
    return KyDbHatchEdge(KyDbHatchEdge::kCircularArc,
                         std::make_unique<KyGeCircArc2d>(center, radius, arc.startParam(), arc.endParam(),
                                                         major.normal(), arc.isClockwise()));
  }
  // Without its height a tilted ellipse can shrink to a line, which has no elliptic edge.
  if (major.length() <= QvBase::kSmall || minor.length() <= QvBase::kSmall) return {};
  return KyDbHatchEdge(KyDbHatchEdge::kEllipticArc,
                       std::make_unique<KyGeEllipArc2d>(center, major, minor, major.length(), minor.length(),
                                                        arc.startParam(), arc.endParam()));
}

std::optional<KyDbHatchEdge> edgeOf(const QvBaseNurbsCurve& nurbs) {
  // Takes just the stretch between the curve's own ends, so a trimmed spline doesn't come back at
  // full length.
  const KgeNurbsArrays piece = nurbs.arraysBetween(nurbs.startParam(), nurbs.endParam());
  KyArray<double> knots, weights;
  KyArray<KyGePoint2d> points;
  knots.appendAll(piece.knots);
  weights.appendAll(piece.weights);
  for (const KyGePoint3d& point : piece.points) points.append(point.convertXYPlanar2d());
  auto spline = std::make_unique<KyGeNurbCurve2d>();
  if (!spline->set(nurbs.degree(), knots, points, weights, false)) return {};
  return KyDbHatchEdge(KyDbHatchEdge::kSpline, std::move(spline));
}

std::optional<KyDbHatchEdge> edgeOfAny(const QvBaseCurve& curve) {
  if (const QvBaseEllipArc* arc = qvBaseAsArc(&curve)) return edgeOf(*arc);
  if (const QvBaseNurbsCurve* nurbs = qvBaseAsNurbs(&curve)) return edgeOf(*nurbs);
  KyGePoint3d start, end;
  if (!qvBaseAsLine(&curve) || curve.startPoint(&start) != kQvOk || curve.endPoint(&end) != kQvOk) return {};
  return KyDbHatchEdge(KyDbHatchEdge::kLine, std::make_unique<KyGeLineSeg2d>(start, end));
}

}  // namespace

Kyad::ErrorStatus KyDbEntityToQvBaseExGeo::convert(KyDbObjectId id,
                                                   QvBaseGeoObjectArray<QvBaseGeoPath>& paths) {
  const KyDbObjectPointer<KyDbEntity> entity(id, KyDb::kForRead);
  if (!entity) return entity.openStatus();
  auto path = std::make_unique<QvBaseGeoPath>();
  if (const KyDbCurve* curve = KyDbCurve::cast(entity.object())) appendCurves(*curve, *path);
  // An entity that yields no path still answers `eOk`, so a caller can tell only from `paths`
  // whether something was added.
  if (path->update() == kQvOk) paths.append(std::move(path));
  return Kyad::eOk;
}

int QvBaseExGeoToKyDbEntity::appendPathAsHatchLoop(const QvBaseGeoPath& path, int32_t loopType,
                                                   KyDbHatch& hatch) {
  if (isLineArcPath(path)) {
    KyArray<KyGePoint2d> vertices;
    KyArray<double> bulges;
    if (const int status = pathToBulgeVertices(path, vertices, bulges)) return status;
    return hatch.appendLoop(loopType, vertices, bulges) == Kyad::eOk ? kQvOk : kQvFailed;
  }
  KyDbHatchLoopRecord loop{KyDbHatchLoopRecord::kEdgeForm, static_cast<uint8_t>(loopType), {}, {}};
  for (const QvCurvePtr& curve : path) {
    std::optional<KyDbHatchEdge> edge = edgeOfAny(*curve);
    // Nothing has reached the hatch yet, so a failure leaves its loops as they were.
    if (!edge) return kQvFailed;
    loop.edges.push_back(std::move(*edge));
  }
  // The loop goes straight into the implementation object instead of through `appendLoop`, so the
  // check for write access has to be made here.
  hatch.assertWriteEnabled();
  hatch.getKyDbHatchImp()->loops.push_back(std::move(loop));
  return kQvOk;
}
