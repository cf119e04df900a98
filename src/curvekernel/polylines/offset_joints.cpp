#include "curvekernel/polylines/polyline_offset.h"

// The border of all that is too near to a closed path, on its left. Each segment is moved aside by itself.
//
//  - Where the path runs on smoothly, the moved segments meet already.
//  - Where it turns away from its offset, they are lengthened until they meet, or get an arc between them.
//  - Where it turns towards its offset, they end where they cross. If one is too short for that, a line leads
//    back from the one to the other, and the border has a loop around what is too near anyway.
//  - Stray edges (offset_strays.cpp) get arcs, and those on either side of them a corner across.
//
//      the path turns away           the path turns towards its offset
//      . . . . . . . .                            .   |
//                    .                            .   |
//      -----------+  .               . . . . . . ..   |
//                 |  .                                |
//                 |  .               -----------------+

namespace {

// A corner that would lie farther from its vertex, in distances, is rounded.
constexpr double kLongestCorner = 10;
// The same for one across stray edges that together are longer than `kShortWay`, as at a halt.
constexpr double kLongestCornerAcross = 2, kShortWay = 0.1;

// A segment moved to the left. It runs from its fraction `from` to its fraction `to`, which lie beyond 0 and
// 1 where it was lengthened.
struct OffsetCurve {
  QvBulgeSegment moved;
  KyGeVector2d startTangent, endTangent;  // of the source
  // An arc that is moved inwards by its radius or more has no offset. `moved` is then a line.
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

// Here and below, `b` comes from the segment after that of `a`. Whether the path turns straight back, so
// that parallel lines would have to meet.
bool reverses(const OffsetCurve& a, const OffsetCurve& b) {
  return 1 + a.endTangent.dotProduct(b.startTangent) <= 1e-9;
}

// Whether the path turns away from its offset. `in` and `out` are the segments of the source.
bool turnsAway(const OffsetCurve& a, const OffsetCurve& b, const QvBulgeSegment& in,
               const QvBulgeSegment& out) {
  if (isCusp(a.endTangent, b.startTangent)) return !turnsLeftAtCusp(in, out);
  return a.endTangent.crossProduct(b.startTangent) <= 0;
}

// The arc around the source's vertex that closes the gap between the moved segments.
QvBulgeSegment joinArc(const OffsetCurve& a, const OffsetCurve& b) {
  double angle =
      std::atan2(a.endTangent.crossProduct(b.startTangent), a.endTangent.dotProduct(b.startTangent));
  if (angle > 0) angle -= kgeTurn;
  return {a.moved.end, b.moved.start, std::tan(angle / 4)};
}

// Where the whole lines or circles cross; of two crossings the one nearer to the source's vertex.
std::optional<KyGePoint2d> crossingNear(const KyGePoint2d& vertex, const OffsetCurve& a,
                                        const OffsetCurve& b) {
  if (a.isCollapsed || b.isCollapsed) return {};
  KyGePoint2d points[2];
  const int count = a.moved.crossExtended(b.moved, points);
  if (count == 0) return {};
  return points[count == 2 && points[1].distanceTo(vertex) < points[0].distanceTo(vertex)];
}

// The same for segments that meet at the vertex.
std::optional<KyGePoint2d> crossingAt(const KyGePoint2d& vertex, const OffsetCurve& a, const OffsetCurve& b,
                                      double distance) {
  if (a.isCollapsed || b.isCollapsed || a.moved.isArc() || b.moved.isArc()) return crossingNear(vertex, a, b);
  if (reverses(a, b)) return {};
  const KyGeVector2d between = a.endTangent + b.startTangent;
  return vertex + between.perpVector() * (2 * distance / between.lengthSqrd());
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
    // By half a turn or more, an arc would only meet the other segment on the far side of its circle.
    if (!(to >= 1 - aTol && from <= bTol) || (to - 1) * aSweep >= kgeTurn / 2 ||
        -from * bSweep >= kgeTurn / 2)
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

}  // namespace

bool isNear(const QvBulgeSegment& segment, double reach, std::initializer_list<KyGePoint2d> points) {
  const QvBulgeSegment chord{segment.start, segment.end};
  if (segment.bulge != 0) reach -= std::abs(segment.bulge) * chord.length() / 2;
  return reach > 0 && std::all_of(points.begin(), points.end(), [&](const KyGePoint2d& point) {
           return (chord.closestPointTo(point) - point).lengthSqrd() <= reach * reach;
         });
}

bool turnsLeftAtCusp(const QvBulgeSegment& in, const QvBulgeSegment& out) {
  // Not so far off that an arc has turned much.
  const double bend = std::max(std::abs(in.curvature()), std::abs(out.curvature()));
  const double back = std::min({in.length() / 2, out.length() / 2, bend > 0 ? 0.1 / bend : INFINITY});
  const KyGePoint2d onIn = in.pointAt(1 - back / in.length()), onOut = out.pointAt(back / out.length());
  return (onIn - in.end).crossProduct(onOut - in.end) < -2 * back * roundingAt({in.end, onIn, onOut});
}

std::vector<QvOffsetStep> offsetSteps(const QvBulgePath& path, size_t kept, const std::vector<bool>& areStray,
                                      bool isOpen, const QvOffsetMeasures& measures) {
  const auto isStray = [&](size_t i) { return i < kept && areStray[i]; };
  // What isn't kept lies a little nearer, so that it hides nothing where both run together.
  const auto distanceOf = [&](size_t i) { return measures.widened() - (i < kept ? 0 : measures.slack / 8); };
  std::vector<OffsetCurve> curves;
  curves.reserve(path.size());
  for (size_t i = 0; i < path.size(); ++i) curves.push_back(offsetOf(path[i], distanceOf(i), measures.gap));

  std::vector<bool> hasArcBehind(path.size());
  for (size_t i = 0; i < path.size(); ++i) {
    const size_t next = (i + 1) % path.size();
    OffsetCurve &a = curves[i], &b = curves[next];
    if (a.moved.end.distanceTo(b.moved.start) <= measures.gap) {
      b.start = a.end;
      continue;
    }
    const bool isEnd = isOpen && (i + 1 == kept || i + 1 == path.size());
    const bool isAway = isEnd || turnsAway(a, b, path[i], path[next]);
    const bool isSharp = !isEnd && (!isAway || (i < kept && !isStray(i) && !isStray(next)));
    const std::optional<KyGePoint2d> corner =
        isSharp ? crossingAt(path[i].end, a, b, distanceOf(i)) : std::nullopt;
    const bool isTooFar =
        isAway && corner && corner->distanceTo(path[i].end) > kLongestCorner * measures.distance;
    const bool meets = corner && !isTooFar && trimOffsetPair(a, b, *corner, isAway, measures.gap);
    hasArcBehind[i] = isAway && !meets;
  }

  std::vector<QvOffsetStep> steps;
  steps.reserve(path.size() * 5 / 4);
  // Adds the sharp corner that two edges have across stray ones: there, and back through what is too near.
  // Returns whether they have one.
  const auto appendCornerAcross = [&](size_t i) {
    size_t next = (i + 1) % path.size();
    double between = 0;
    for (; isStray(next); next = (next + 1) % path.size()) between += path[next].length();
    if (isOpen && (i < kept) != (next < kept)) return false;  // they end the path
    const OffsetCurve &a = curves[i], &b = curves[next];
    const KyGePoint2d& vertex = path[i].end;
    const std::optional<KyGePoint2d> corner = crossingNear(vertex, a, b);
    const double far = corner ? corner->distanceTo(vertex) : 0;
    OffsetCurve in = a, out = b;
    // One that hardly sticks out would be lost in the step.
    const double longest = between > kShortWay * measures.distance ? kLongestCornerAcross : kLongestCorner;
    if (a.endTangent.crossProduct(b.startTangent) > 0 || far <= measures.distance + between ||
        far > longest * measures.distance || !trimOffsetPair(in, out, *corner, true, measures.gap))
      return false;
    steps.push_back({{a.end, *corner, a.moved.bulgeOfPart(in.to - a.to)}, static_cast<uint32_t>(2 * i)});
    steps.push_back(
        {{*corner, b.start, b.moved.bulgeOfPart(b.from - out.from)}, static_cast<uint32_t>(2 * next)});
    steps.push_back({{b.start, vertex}, QvRingCorner::kNoCurve});
    steps.push_back({{vertex, a.end}, QvRingCorner::kNoCurve});
    return true;
  };
  bool isCornered = false;
  for (size_t i = 0; i < path.size(); ++i) {
    const OffsetCurve& curve = curves[i];
    const uint32_t number = static_cast<uint32_t>(2 * i);
    if (curve.isCollapsed) {
      const KyGePoint2d center = path[i].start + curve.startTangent.perpVector() / path[i].curvature();
      steps.push_back({{center, center}, QvRingCorner::kNoCurve});
    } else {
      double part = curve.to - curve.from;
      KyGePoint2d at = curve.start;
      if (std::abs(curve.moved.sweep()) * part > kLongestArc) {
        part /= 2;
        at = curve.moved.pointAt(curve.from + part);
        steps.push_back({{curve.start, at, curve.moved.bulgeOfPart(part)}, number});
      }
      steps.push_back({{at, curve.end, curve.moved.bulgeOfPart(part)}, number});
    }
    const size_t next = (i + 1) % path.size();
    if (!isStray(i)) isCornered = isStray(next) && appendCornerAcross(i);
    if (hasArcBehind[i]) {
      steps.push_back({joinArc(curve, curves[next]), number + 1});
    } else if (isCornered && curve.end.distanceTo(curves[next].start) > measures.gap) {
      // A straight way could lead around the vertex, and cut off the corner.
      steps.push_back({{path[i].end, path[i].end}, QvRingCorner::kNoCurve});
    }
  }
  return steps;
}

QvBulgeSegment movedCurve(const QvBulgePath& path, uint32_t curve, double distance) {
  const size_t i = curve / 2, next = (i + 1) % path.size();
  const OffsetCurve a = offsetOf(path[i], distance, 0);
  return curve % 2 ? joinArc(a, offsetOf(path[next], distance, 0)) : a.moved;
}
