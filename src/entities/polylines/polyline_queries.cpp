/*
 * Answers questions about params, points, distances, tangents and snaps through a geometry curve
 * made from the vertices. getGePolyline builds such a curve and keeps it in the cache under its
 * options, and the methods of KyDbPolyline reach it through ask. That helper turns a missing curve
 * or a failed question into eInvalidInput and writes the answer only on success. Middle, center,
 * tangent and centroid snaps go without the curve and work on the collected segments or points.
 */
#include "entities/polylines/polyline.h"
#include "entities/polylines/polyline_cache.h"
#include "geometry/curves/arc2d.h"
#include "geometry/figures/bulge_polygon.h"

using Kyad::ErrorStatus;

// What a polyline answers through its curve.

namespace {

// A straight end moves by this multiple of its tangent, which is far but finite, so the extended
// curve still consists of ordinary segments.
constexpr double kExtension = 1e10;
// A longer polyline has no centroid to snap to.
constexpr int32_t kMostForCentroid = 3000;

// Turns the chain round in place. The last bulge belongs to no segment, so it stays out of the
// swap; the others change sign because each arc now runs the other way. Bulges 1, 0.5, 0 become
// -0.5, -1, 0. Subtracting from 0 keeps a straight segment at plain 0 instead of negative zero.
void reverse(KyArray<KyGePoint2d>& points, KyGeKnotVector& bulges) {
  const int32_t last = points.length() - 1;
  std::reverse(points.begin(), points.end());
  std::reverse(&bulges[0], &bulges[last]);
  for (int32_t i = 0; i < last; ++i) bulges[i] = 0 - bulges[i];
  bulges[last] = 0;
}

// A line goes on straight; an arc round the rest of its circle, if it may.
void extendEnd(KyArray<KyGePoint2d>& points, KyGeKnotVector& bulges, bool mayCloseCircle) {
  const int32_t last = points.length() - 1;
  const QvBulgeSegment end{points[last - 1], points[last], bulges[last - 1]};
  if (!end.isArc()) {
    points[last] += end.tangentAt(1) * kExtension;
  } else if (mayCloseCircle) {
    // A bulge is the tangent of a quarter of the arc's angle, so the rest of the circle has the
    // reciprocal with the same sign: 0.4142 for a quarter circle, 2.4142 for the other 270
    // degrees. The old end point carries it, and the start of the arc becomes the new end.
    bulges[last] = 1 / end.bulge;
    points.append(end.start);
    bulges.append(0);
  }
}

void extendBothEnds(KyArray<KyGePoint2d>& points, KyGeKnotVector& bulges) {
  // Must be read before an extension adds a point. A single arc is a full circle once its start is
  // extended, and extending its end too would cover the circle twice.
  const bool isSingle = points.length() == 2;
  // extendEnd works at the end only, so the start is brought there and back by two reversals.
  reverse(points, bulges);
  extendEnd(points, bulges, true);
  reverse(points, bulges);
  extendEnd(points, bulges, !isSingle);
}

void write(double found, double& answer) { answer = found; }
void write(const KyGePoint2d& found, KyGePoint3d& answer) { answer.set(found.x, found.y, answer.z); }
void write(const KyGeVector2d& found, KyGeVector3d& answer) { answer.set(found.x, found.y, answer.z); }

// `question(curve, ok)` gives the answer, of which a point or vector keeps its z.
template <class Answer, class Question>
ErrorStatus ask(const KyDbPolyline& polyline, Answer& answer, const Question& question, bool extend = false) {
  const KyGePolyline2d* curve = polyline.getKyDbPolylineImp()->getGePolyline(extend);
  if (!curve) return Kyad::eInvalidInput;
  // Starts as true because some questions, such as that for the end param, don't touch it.
  bool ok = true;
  const auto found = question(*curve, &ok);
  if (!ok) return Kyad::eInvalidInput;
  write(found, answer);
  return Kyad::eOk;
}

void appendNearestCenter(const KyDbPolylineImp& polyline, const KyGePoint2d& pick, QvPointArray& points,
                         QvIntegerArray& ids) {
  QvCurveBoxes::Nearest nearest;
  KyGePoint2d center;
  polyline.forEachCollectedSegment([&](const QvBulgeSegment& segment, int32_t index) {
    if (!segment.isArc()) return;
    // The distance is to the arc, not to its center, so a pick near a flat arc can find a center
    // far away. Of equally near arcs the first wins.
    const double distanceSqrd = (segment.closestPointTo(pick) - pick).lengthSqrd();
    if (!(distanceSqrd < nearest.distanceSqrd)) return;
    nearest = {index, distanceSqrd};
    center = arcOf(segment).center();
  });
  if (nearest.index < 0) return;
  points.append(center);
  // The id counts collected segments, so it falls behind the vertex index after coincident
  // vertices.
  ids.append(nearest.index);
}

void appendTangentPoints(const KyDbPolylineImp& polyline, const KyGePoint2d& from, QvPointArray& points,
                         QvIntegerArray& ids) {
  polyline.forEachCollectedSegment([&](const QvBulgeSegment& segment, int32_t index) {
    // Stays 0 for a line. Each point found gets its own id, so both lists grow in step.
    int count = 0;
    KyGePoint2d found[2];
    if (segment.isArc()) arcOf(segment).getTangentPoint(from, count, found[0], found[1]);
    for (int i = 0; i < count; ++i) {
      points.append(found[i]);
      ids.append(index);
    }
  });
}

void appendFoot(const KyDbPolyline& polyline, const KyGePoint3d& from, QvPointArray& points) {
  KyGePoint3d foot;
  KyGeVector3d tangent;
  if (polyline.getClosestPointTo(from, foot) != Kyad::eOk ||
      polyline.getFirstDeriv(foot, tangent) != Kyad::eOk)
    return;
  constexpr double kPerpendicular = 1e-10;
  const double distance = from.distanceTo(foot), along = (from - foot).dotProduct(tangent.normal());
  // The nearest point is a foot only if the way to it is at right angles to the tangent, which may
  // fail at a corner or an end. From (13, 4) to a line along X that ends at (10, 0) the distance
  // is 5, but 3 of it runs along the line, so there is no foot. A start on the polyline itself
  // gives none either.
  if (distance > 0 &&
      std::abs(along) <= std::max(kPerpendicular * distance, 8 * roundingAt({foot.convertXYPlanar2d()})))
    points.append(foot);
}

void appendCentroid(const KyDbPolylineImp& polyline, QvPointArray& points) {
  std::vector<KyGePoint2d> outline;
  std::vector<double> bulges;
  KyGePoint2d centroid;
  // A closed polyline repeats its first point at the end, so two arcs that form a closed shape
  // already give the three points needed.
  if (polyline.collectPointsAndBulgesLimited(outline, bulges, kMostForCentroid) && outline.size() >= 3 &&
      outline.front() == outline.back() && bulgePolygonCentroid(outline, bulges, centroid, KyGeContext::gTol))
    points.append(centroid);
}

}  // namespace

const KyGePolyline2d* KyDbPolylineImp::getGePolyline(bool extend, double angleTolerance,
                                                     double pointTolerance, bool reversed) const {
  const PolylineCurveCache::Options options{extend, angleTolerance, pointTolerance, reversed};
  for (const auto& [known, curve] : cache().curves) {
    if (known == options) return curve.get();
  }
  std::unique_ptr<KyGePolyline2d> curve;
  KyArray<KyGePoint2d> points;
  KyGeKnotVector bulges;
  if (isFinite() && collectPointsAndBulges(points, bulges, angleTolerance, pointTolerance)) {
    if (reversed) reverse(points, bulges);
    // An arc at the start gains a segment in front of it, so params of an extended curve don't fit
    // the plain one.
    if (extend && !isClosed()) extendBothEnds(points, bulges);
    curve = std::make_unique<KyGePolyline2d>(bulges, points);
  }
  // A failure is stored too, as a null curve, and isn't tried again for the same options. The
  // cache owns the curve, so callers must not delete it.
  return cache().curves.emplace_back(options, std::move(curve)).second.get();
}

ErrorStatus KyDbPolyline::getStartParam(double& param) const {
  return ask(*this, param,
             [](const KyGePolyline2d& curve, bool*) { return curve.kernelCurve().startParam(); });
}

ErrorStatus KyDbPolyline::getEndParam(double& param) const {
  return ask(*this, param, [](const KyGePolyline2d& curve, bool*) { return curve.kernelCurve().endParam(); });
}

ErrorStatus KyDbPolyline::getStartPoint(KyGePoint3d& point) const {
  return ask(*this, point, [](const KyGePolyline2d& curve, bool* ok) { return curve.evalPoint(0, ok); });
}

ErrorStatus KyDbPolyline::getEndPoint(KyGePoint3d& point) const {
  return ask(*this, point, [](const KyGePolyline2d& curve, bool* ok) {
    return curve.evalPoint(curve.kernelCurve().endParam(), ok);
  });
}

ErrorStatus KyDbPolyline::getPointAtParam(double param, KyGePoint3d& point) const {
  const ErrorStatus status = ask(
      *this, point, [param](const KyGePolyline2d& curve, bool* ok) { return curve.evalPoint(param, ok); });
  // The start and end points keep the caller's z, but this answer is set to height 0.
  if (status == Kyad::eOk) point.z = 0;
  return status;
}

ErrorStatus KyDbPolyline::getParamAtPoint(const KyGePoint3d& point, double& param) const {
  return ask(*this, param, [&point](const KyGePolyline2d& curve, bool* ok) {
    return curve.paramOf(point.convertXYPlanar2d(), KyGeContext::gTol, ok);
  });
}

ErrorStatus KyDbPolyline::getDistAtParam(double param, double& distance) const {
  return ask(*this, distance,
             [param](const KyGePolyline2d& curve, bool* ok) { return curve.distanceOfParam(param, ok); });
}

ErrorStatus KyDbPolyline::getParamAtDist(double distance, double& param) const {
  return ask(*this, param,
             [distance](const KyGePolyline2d& curve, bool* ok) { return curve.paramOfDis(distance, ok); });
}

ErrorStatus KyDbPolyline::getFirstDeriv(double param, KyGeVector3d& derivative) const {
  return ask(*this, derivative,
             [param](const KyGePolyline2d& curve, bool* ok) { return curve.getFirstDeriv(param, ok); });
}

ErrorStatus KyDbPolyline::getClosestPointTo(const KyGePoint3d& given, KyGePoint3d& closest,
                                            bool extend) const {
  const auto question = [&given](const KyGePolyline2d& curve, bool* ok) {
    return curve.closestPointTo(given.convertXYPlanar2d(), KyGeContext::gTol, ok);
  };
  return ask(*this, closest, question, extend);
}

ErrorStatus KyDbPolyline::getOsnapPoints(int32_t mode, int64_t, const KyGePoint3d& pick,
                                         const KyGePoint3d& last, const KyGeMatrix3d&, QvPointArray& points,
                                         QvIntegerArray& geometryIds) const {
  // Finding nothing is no error, so the status is eOk for any mode. Center and nearest start from
  // the pick, perpendicular and tangent from the last point. Only center and tangent fill
  // geometryIds.
  const KyDbPolylineImp& data = *getKyDbPolylineImp();
  if (mode == KyDb::kSnapEnd) {
    for (const QvPolylineVertex& vertex : data.vertices()) points.append(vertex.place());
  } else if (mode == KyDb::kSnapMiddle) {
    data.forEachCollectedSegment(
        [&points](const QvBulgeSegment& segment, int32_t) { points.append(segment.pointAt(0.5)); });
  } else if (mode == KyDb::kSnapCenter) {
    appendNearestCenter(data, pick.convertXYPlanar2d(), points, geometryIds);
  } else if (mode == KyDb::kSnapPerpendicular) {
    appendFoot(*this, last, points);
  } else if (mode == KyDb::kSnapTangent) {
    appendTangentPoints(data, last.convertXYPlanar2d(), points, geometryIds);
  } else if (KyGePoint3d nearest;
             mode == KyDb::kSnapNearest && getClosestPointTo(pick, nearest) == Kyad::eOk) {
    points.append(nearest);
  } else if (mode == KyDb::kSnapCentroid) {
    appendCentroid(data, points);
  }
  return Kyad::eOk;
}
