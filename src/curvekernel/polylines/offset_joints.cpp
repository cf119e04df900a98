#include "curvekernel/polylines/polyline_offset.h"
#include "geometry/basics/turns.h"

// The offset of each segment by itself, and the joints between them:
//
//  - Where the path runs on smoothly, the moved segments meet already.
//  - Else both end where their lines or circles cross. If the path turns away from its offset, they are
//    lengthened to that point, else they are cut there.
//  - Where there is no such crossing, something comes between them: an arc around the vertex if the path
//    turns away, else a straight line. The line comes too near to the source, and is cut out later.
//
//      the path turns away           the path turns towards its offset
//      . . . . . . . .                            .   |
//                    .                            .   |
//      -----------+  .               . . . . . . ..   |
//                 |  .                                |
//                 |  .               -----------------+

namespace {

// An arc that sweeps more than this is kept as two halves: its own chord would be too short to tell the
// circle.
constexpr double kNearlyWhole = kgeTurn - 1e-3;

// A segment moved to the left, and what its joints leave of it. That runs from the fraction `from` to the
// fraction `to` of the moved segment, which lie beyond 0 and 1 where it was lengthened.
struct OffsetCurve {
  QvBulgeSegment moved;
  KyGeVector2d startTangent, endTangent;  // of the source
  // An arc that is moved inwards by its radius or more has no offset. `moved` is then a line that only leads
  // from one neighbour to the other.
  bool isCollapsed;
  KyGePoint2d start, end;
  double from = 0, to = 1;
};

OffsetCurve offsetOf(const QvBulgeSegment& source, double distance, double gap) {
  const KyGeVector2d first = source.tangentAt(0), last = source.isArc() ? source.tangentAt(1) : first;
  const double curvature = source.curvature();
  const bool isCollapsed = curvature * distance > 0 && 1 / std::abs(curvature) - std::abs(distance) <= gap;
  const QvBulgeSegment moved{source.start + first.perpVector() * distance,
                             source.end + last.perpVector() * distance, isCollapsed ? 0 : source.bulge};
  return {moved, first, last, isCollapsed, moved.start, moved.end};
}

// Here and below, `b` comes from the segment behind that of `a`.
bool joinsSmoothly(const OffsetCurve& a, const OffsetCurve& b, double gap) {
  return a.moved.end.distanceTo(b.moved.start) <= gap;
}

// Whether the path turns straight back, so that parallel lines would have to meet.
bool reverses(const OffsetCurve& a, const OffsetCurve& b) {
  return 1 + a.endTangent.dotProduct(b.startTangent) <= 1e-9;
}

// Whether the path turns away from the offset on this side, which is 1 for the left and -1 for the right.
// `in` and `out` are the segments of the source.
bool turnsAway(const OffsetCurve& a, const OffsetCurve& b, const QvBulgeSegment& in,
               const QvBulgeSegment& out, double side) {
  if (isCusp(a.endTangent, b.startTangent)) return turnsLeftAtCusp(in, out) != (side > 0);
  return side * a.endTangent.crossProduct(b.startTangent) <= 0;
}

// The arc around the source's vertex that closes the gap between the moved segments.
QvBulgeSegment makeOffsetJoinArc(const OffsetCurve& a, const OffsetCurve& b, double side) {
  double angle =
      std::atan2(a.endTangent.crossProduct(b.startTangent), a.endTangent.dotProduct(b.startTangent));
  if (side * angle > 0) angle -= side * kgeTurn;
  return {a.moved.end, b.moved.start, std::tan(angle / 4)};
}

// Where the whole lines or circles cross; of two crossings the one nearer to the source's vertex.
std::optional<KyGePoint2d> crossingAt(const KyGePoint2d& vertex, const OffsetCurve& a, const OffsetCurve& b,
                                      double distance) {
  if (a.isCollapsed || b.isCollapsed) return {};
  if (!a.moved.isArc() && !b.moved.isArc()) {
    if (reverses(a, b)) return {};
    const KyGeVector2d between = a.endTangent + b.startTangent;
    return vertex + between.perpVector() * (2 * distance / between.lengthSqrd());
  }
  KyGePoint2d points[2];
  const int count = a.moved.crossExtended(b.moved, points);
  if (count == 0) return {};
  return points[count == 2 && points[1].distanceTo(vertex) < points[0].distanceTo(vertex)];
}

// Lets both segments end at a crossing of their lines or circles. With `lengthens` it must lie beyond the end
// of the first and before the start of the second, else on both.
bool trimOffsetPair(OffsetCurve& a, OffsetCurve& b, const KyGePoint2d& crossing, bool lengthens, double gap) {
  const double aTol = gap / a.moved.length(), bTol = gap / b.moved.length();
  const double aSweep = std::abs(a.moved.sweep()), bSweep = std::abs(b.moved.sweep());
  double to = a.moved.fractionOf(crossing), from = b.moved.fractionOf(crossing);
  if (lengthens) {
    if (aSweep > 0 && to < 1 - aTol) to += kgeTurn / aSweep;
    if (bSweep > 0 && from > bTol) from -= kgeTurn / bSweep;
    if (!(to >= 1 - aTol && from <= bTol && (to - a.from) * aSweep < kgeTurn &&
          (b.to - from) * bSweep < kgeTurn))
      return false;
  } else {
    // The part by which a segment was lengthened closes the corner at its other end, and must stay.
    const bool isOnA = to >= std::max(a.from, 0.0) - aTol && to <= a.to + aTol;
    const bool isOnB = from >= b.from - bTol && from <= std::min(b.to, 1.0) + bTol;
    if (!isOnA || !isOnB) return false;
  }
  a.to = to;
  b.from = from;
  a.end = b.start = crossing;
  return true;
}

// Makes two moved segments meet, or gives what must come between them.
std::optional<QvBulgeSegment> join(OffsetCurve& a, OffsetCurve& b, const QvBulgeSegment& in,
                                   const QvBulgeSegment& out, const QvOffsetMeasures& measures) {
  if (joinsSmoothly(a, b, measures.gap)) return {};
  const bool isAway = turnsAway(a, b, in, out, 1);
  const std::optional<KyGePoint2d> crossing = crossingAt(in.end, a, b, measures.distance);
  if (crossing && trimOffsetPair(a, b, *crossing, isAway, measures.gap)) return {};
  return isAway ? makeOffsetJoinArc(a, b, 1) : QvBulgeSegment{a.moved.end, b.moved.start};
}

// Appends a segment, which then starts where the path ends. One that is no longer than `gap` is left out.
void append(QvBulgePath& path, QvBulgeSegment segment, double gap) {
  if (!path.empty()) segment.start = path.back().end;
  if (segment.start.distanceTo(segment.end) > gap) path.push_back(segment);
}

// Appends what the joints have left of a moved segment.
void appendPart(QvBulgePath& path, const OffsetCurve& curve, double gap) {
  const double part = curve.to - curve.from;
  if (std::abs(curve.moved.sweep()) * part <= kNearlyWhole)
    return append(path, {curve.start, curve.end, curve.moved.bulgeOfPart(part)}, gap);
  const KyGePoint2d middle = curve.moved.pointAt(curve.from + part / 2);
  const double bulge = curve.moved.bulgeOfPart(part / 2);
  append(path, {curve.start, middle, bulge}, gap);
  append(path, {middle, curve.end, bulge}, gap);
}

std::vector<OffsetCurve> offsetsOf(const QvBulgePath& source, double distance, double gap) {
  std::vector<OffsetCurve> curves;
  curves.reserve(source.size());
  for (const QvBulgeSegment& segment : source) curves.push_back(offsetOf(segment, distance, gap));
  return curves;
}

// A closed path has a joint at its seam too.
size_t jointCount(const QvBulgePath& path) { return path.size() - !isClosedPath(path); }

}  // namespace

bool turnsLeftAtCusp(const QvBulgeSegment& in, const QvBulgeSegment& out) {
  const double back = std::min(in.length(), out.length()) / 2;
  const KyGeVector2d onIn = in.pointAt(1 - back / in.length()) - in.end;
  const KyGeVector2d onOut = out.pointAt(back / out.length()) - in.end;
  return onIn.crossProduct(onOut) < 0;
}

QvBulgePath joinedOffset(const QvBulgePath& source, const QvOffsetMeasures& measures) {
  std::vector<OffsetCurve> curves = offsetsOf(source, measures.distance, measures.gap);
  std::vector<std::optional<QvBulgeSegment>> behind(curves.size());
  for (size_t i = 0, count = jointCount(source); i < count; ++i) {
    const size_t next = (i + 1) % curves.size();
    behind[i] = join(curves[i], curves[next], source[i], source[next], measures);
  }

  QvBulgePath path;
  path.reserve(curves.size());
  for (size_t i = 0; i < curves.size(); ++i) {
    appendPart(path, curves[i], measures.gap);
    if (behind[i]) append(path, *behind[i], measures.gap);
  }
  if (!path.empty() && isClosedPath(source)) path.back().end = path.front().start;
  return path;
}

QvBulgePath otherBorders(const QvBulgePath& source, const QvOffsetMeasures& measures) {
  const std::vector<OffsetCurve> curves = offsetsOf(source, -measures.distance, measures.gap);
  QvBulgePath borders;
  borders.reserve(2 * curves.size() + 1);
  for (size_t i = 0, joints = jointCount(source); i < curves.size(); ++i) {
    const size_t behind = (i + 1) % curves.size();
    const OffsetCurve &curve = curves[i], &next = curves[behind];
    if (!curve.isCollapsed) borders.push_back(curve.moved);
    if (i < joints && turnsAway(curve, next, source[i], source[behind], -1))
      borders.push_back(makeOffsetJoinArc(curve, next, -1));
  }
  if (isClosedPath(source)) return borders;
  const auto across = [](const KyGePoint2d& point, const KyGePoint2d& vertex) {
    return vertex + (vertex - point);
  };
  borders.push_back({curves.front().start, across(curves.front().start, source.front().start), -1});
  borders.push_back({curves.back().end, across(curves.back().end, source.back().end), 1});
  return borders;
}
