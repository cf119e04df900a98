/*
 * Finds where lines, rays, arcs and circles meet in the XY plane, and the points of a curve
 * nearest to a given point. `crossCurves2d` is the general way: it rules out curves whose boxes
 * lie apart, crosses their endless continuations, and keeps the points that the curves themselves
 * reach within a tolerance. The line and arc crossings also serve by themselves, with a code that
 * tells which point lies on which curve. Heights are mostly flattened or ignored, but
 * `projectPointOnLine` measures in space.
 */
#include "dimension/layout/crossings.h"

#include <algorithm>
#include <cmath>

namespace QvDim {

namespace {

// How far beyond the ends of a segment, as a part of its length, a crossing still counts; also the square of
// half a chord that counts as none.
constexpr double kCrossingSlack = 1e-10;

double distance2d(const KyGePoint3d& a, const KyGePoint3d& b) {
  return a.convertXYPlanar2d().distanceTo(b.convertXYPlanar2d());
}

// Works on a copy. With both ends at the height of the other operand, the spatial projection gives
// a planar result.
Segment atHeight(Segment line, double z) {
  line.start.z = line.end.z = z;
  return line;
}

// The end that lies nearer to the point; the second one when both are equally far.
KyGePoint3d nearerOf(const Segment& ends, const KyGePoint3d& point) {
  return point.distanceTo(ends.end) <= point.distanceTo(ends.start) ? ends.end : ends.start;
}

// A circle passes on only its center and radius. Its angles stay at the defaults of `Arc`, which
// have to make a full turn for `covers` to accept every direction.
Arc arcOf(const Curve2d& curve) {
  return curve.kind == CurveKind2d::kArc ? curve.arc : Arc{curve.arc.center, curve.arc.radius};
}

Segment endsOf(const Arc& arc) { return {arc.pointAt(arc.start), arc.pointAt(arc.end)}; }

// Whether the curve itself has a point of its endless continuation.
bool has(const Curve2d& curve, const KyGePoint3d& point) {
  // The point must already lie on the continuation, since distance from it isn't tested: an arc
  // looks only at the direction from its center.
  switch (curve.kind) {
    case CurveKind2d::kSegment:
      return projectPointOnLine(point, atHeight(curve.line, point.z)).place == Projection::kBetweenEnds;
    case CurveKind2d::kRay:
      // The second segment runs from the point back to the start, so the same direction means that
      // the point lies behind the ray. For a ray from (0, 0) through (1, 0), the point (-2, 0) is
      // refused, (3, 0) accepted, and the start itself counts too.
      return !sameDirectionOnMainAxis(curve.line, {point, curve.line.start});
    case CurveKind2d::kArc:
      return curve.arc.covers(point);
    default:
      return true;
  }
}

// Boxes are segments from the low to the high corner. Only x and y grow; the heights stay as they
// were.
Segment boxAround(const Segment& corners, const KyGePoint3d& point) {
  const auto& [low, high] = corners;
  return {{std::min(low.x, point.x), std::min(low.y, point.y), low.z},
          {std::max(high.x, point.x), std::max(high.y, point.y), high.z}};
}

bool areApart(const Curve2d& a, const Curve2d& b, double tolerance) {
  // Relies on the order of the enumeration: kinds from `kRay` on have no end and thus no box.
  if (a.kind >= CurveKind2d::kRay || b.kind >= CurveKind2d::kRay) return false;
  const auto boxOf = [](const Curve2d& curve) {
    return curve.isRound() ? arcBoundingBox(arcOf(curve))
                           : boxAround({curve.line.start, curve.line.start}, curve.line.end);
  };
  const Segment first = boxOf(a), second = boxOf(b);
  // A positive component is a gap along that axis. Boxes reaching from 0 to 2 and from 5 to 7 in x
  // give 5 - 2 = 3, so they are apart for a tolerance below 3; overlapping ones give negative
  // values.
  const KyGeVector3d before = second.start - first.end, after = first.start - second.end;
  return std::max({before.x, before.y, after.x, after.y}) > tolerance;
}

void addEnds(const Curve2d& curve, std::vector<KyGePoint3d>& points) {
  if (curve.kind == CurveKind2d::kCircle || curve.kind == CurveKind2d::kEndlessLine) return;
  const Segment ends = curve.isRound() ? endsOf(curve.arc) : curve.line;
  points.push_back(ends.start);
  // The second point of a ray only shows its direction and is no end.
  if (curve.kind != CurveKind2d::kRay) points.push_back(ends.end);
}

// Where the curves would meet if they went on for ever. Empty when they don't.
std::vector<KyGePoint3d> endlessCrossings(const Curve2d& a, const Curve2d& b) {
  // `crossCurves2d` puts the straight curve first, so if `b` is straight, `a` is too.
  if (!b.isRound()) {
    KyGePoint3d point;
    if (intersectLines2d(a.line, b.line, point) == kParallel) return {};
    return {point};
  }
  const Crossings found = a.isRound() ? crossCircles(arcOf(a), arcOf(b)) : crossLineWithArc(a.line, arcOf(b));
  if (found.code == Crossings::kNone) return {};
  // Both points go on even when a tangent makes them coincide; `crossCurves2d` drops the
  // repetition.
  return {found.points.begin(), found.points.end()};
}

// Where curves that don't meet may come near each other.
std::vector<KyGePoint3d> placesOfTouch(const Curve2d& a, const Curve2d& b) {
  // For parallel lines the ends are enough. Segments from 0 to 10 and from 5 to 15 on one line
  // offer 0, 10, 5 and 15, of which 10 and 5 lie on both and bound the overlap.
  std::vector<KyGePoint3d> points;
  if (b.isRound() && !a.isRound()) points.push_back(projectPointOnLine(b.arc.center, a.line).foot);
  addEnds(a, points);
  addEnds(b, points);
  return points;
}

}  // namespace

bool Arc::covers(const KyGePoint3d& point) const {
  // Must come first, since folding would shrink a full sweep to nothing.
  if (isFullTurn(start, end)) return true;
  const double angle = angleOfComponents(point.y - center.y, point.x - center.x);
  // Both sides are measured from the start, so arcs across angle zero work. From 350° to 20° the
  // sweep is 30°: a point at 10° is 20° along and covered, one at 30° is 40° along and not.
  return foldAngle(angle - start) <= foldAngle(end - start);
}

// Compares signs only on the axis where `a` extends furthest, where rounding is least likely to
// flip them. That is enough for segments known to be parallel. A `b` without extent on that axis
// gives false.
bool sameDirectionOnMainAxis(const Segment& a, const Segment& b) {
  const KyGeVector3d along = a.end - a.start;
  int axis = std::abs(along.x) > std::abs(along.y) ? 0 : 1;
  if (std::abs(along.z) > std::abs(along[axis])) axis = 2;
  return along[axis] * (b.end - b.start)[axis] > 0;
}

// The foot lies on the endless line even beyond the ends: for (0, 0) to (10, 0) and the point (12,
// 5) it is (12, 0), at distance 5. A line without length answers its start as the foot.
Projection projectPointOnLine(const KyGePoint3d& point, const Segment& line) {
  const double length = line.start.distanceTo(line.end);
  if (isZero(length)) return {Projection::kNoLine, line.start, point.distanceTo(line.start)};
  const KyGeVector3d along = (line.end - line.start) / length;
  const double way = along.dotProduct(point - line.start);
  const KyGePoint3d foot = line.start + along * way;
  return {0 <= way && way <= length ? Projection::kBetweenEnds : Projection::kBeyondEnds, foot,
          point.distanceTo(foot)};
}

KyGePoint3d closestPointOnCurve2d(const KyGePoint3d& point, const Curve2d& curve) {
  if (!curve.isRound()) {
    const KyGePoint3d foot = projectPointOnLine(point, curve.line).foot;
    if (has(curve, foot)) return foot;
    return curve.kind == CurveKind2d::kRay ? curve.line.start : nearerOf(curve.line, point);
  }
  const Arc arc = arcOf(curve);
  // From the center every point of the arc is equally far and no direction is defined, so the
  // start is taken.
  if (isZero(distance2d(point, arc.center))) return arc.pointAt(arc.start);
  return arc.covers(point) ? arc.pointAt(pointAngle2d(arc.center, point)) : nearerOf(endsOf(arc), point);
}

Segment arcBoundingBox(const Arc& arc) {
  const double radius = std::abs(arc.radius);
  const Segment ends = endsOf({arc.center, radius, arc.start, arc.end});
  Segment box = boxAround({ends.start, ends.start}, ends.end);
  for (const KyGeVector3d& axis : {KyGeVector3d(1, 0, 0), {0, 1, 0}, {-1, 0, 0}, {0, -1, 0}}) {
    // Between its ends an arc reaches furthest only where it passes an axis direction. One of
    // radius 2 from 45° to 135° ends at a height of about 1.41, but covers 90° and so reaches 2.
    if (arc.covers(arc.center + axis)) box = boxAround(box, arc.center + axis * radius);
  }
  return box;
}

Crossings crossLineWithArc(const Segment& given, const Arc& arc) {
  const Segment line = atHeight(given, arc.center.z);
  const Projection center = projectPointOnLine(arc.center, line);
  if (center.place == Projection::kNoLine || center.distance > arc.radius) return {};
  // Equals r² - d², but the factored form loses less precision when the line nearly touches. A
  // radius of 5 and a distance of 3 give 2 * 8 = 16, hence a half chord of 4.
  const double halfChordSquared = (arc.radius - center.distance) * (arc.radius + center.distance);
  const bool isTangent = halfChordSquared <= kCrossingSlack;
  const KyGeVector3d along = line.end - line.start;
  const KyGeVector3d halfChord = along * (isTangent ? 0 : std::sqrt(halfChordSquared) / along.length());

  Crossings crossings{0, {center.foot + halfChord, center.foot - halfChord}};
  for (int index = 0; index < (isTangent ? 1 : 2); ++index) {
    const KyGePoint3d& point = crossings.points[index];
    const double way = (point - line.start).dotProduct(along) / along.lengthSqrd();
    // Each point has two bits, 1 for lying on the segment and 2 for lying on the arc, with the
    // second point's shifted by 2. The segment (0, 0) to (10, 0) and a full circle of radius 5
    // around (2, 0) meet at (7, 0), worth 3, and at (-3, 0), worth 2 << 2 = 8: the code is 11. A
    // tangent sets only the first pair.
    crossings.code |= ((-kCrossingSlack < way && way < 1 + kCrossingSlack) + 2 * arc.covers(point))
                      << 2 * index;
  }
  return crossings;
}

// The code comes unchanged from the planar routine; the points get the height of `b`.
Crossings crossCircles(const Arc& a, const Arc& b) {
  const auto flat = [](const Arc& arc) {
    return QvT::Arc{arc.center.convertXYPlanar2d(), arc.radius, arc.start, arc.end};
  };
  KyGePoint2d left, right;
  const int code = QvT::intersectArcArc(flat(a), flat(b), left, right);
  return {code, {KyGePoint3d(left.x, left.y, b.center.z), {right.x, right.y, b.center.z}}};
}

std::array<Crossings, 4> crossBoxWithArc(const TextBox& box, const Arc& arc) {
  const std::array<KyGePoint3d, 4> corners = box.corners();
  const auto edge = [&](int from, int to) { return crossLineWithArc({corners[from], corners[to]}, arc); };
  // The corners come in the order of a solid, so the way around the box is 0, 1, 3, 2. The results
  // stand in the same order as these edges.
  return {edge(0, 1), edge(1, 3), edge(3, 2), edge(2, 0)};
}

std::vector<KyGePoint3d> crossCurves2d(const Curve2d& a, const Curve2d& b, double tolerance) {
  // Afterwards a straight curve comes first whenever the kinds differ, which the helpers rely on.
  // The swapped call can't swap again.
  if (a.isRound() && !b.isRound()) return crossCurves2d(b, a, tolerance);
  if (areApart(a, b, tolerance)) return {};
  std::vector<KyGePoint3d> candidates = endlessCrossings(a, b), found;
  const bool doMeet = !candidates.empty();
  if (!doMeet) candidates = placesOfTouch(a, b);

  for (const KyGePoint3d& point : candidates) {
    const auto isNear = [&](const KyGePoint3d& other) { return distance2d(point, other) <= tolerance; };
    const auto isOn = [&](const Curve2d& curve) {
      // `has` suits only points on both continuations, so places of touch must pass by distance. A
      // crossing slightly beyond an end may still pass that way: at (10.05, 0), with a segment
      // ending at (10, 0) and a tolerance of 0.1, it is kept where it is, not moved to the end.
      return (doMeet && has(curve, point)) || isNear(closestPointOnCurve2d(point, curve));
    };
    if (found.size() < 2 && isOn(a) && isOn(b) && std::ranges::none_of(found, isNear)) found.push_back(point);
  }
  return found;
}

}  // namespace QvDim
