#include "curvekernel/polylines/polyline_offset.h"
#include "geometry/basics/turns.h"

// The offset of each segment by itself, and the joints between them:
//
//  - Where the path runs on smoothly, the moved segments meet already.
//  - Else both end where their lines or circles cross. If the path turns away from its offset, they are
//    lengthened to that point, else they are cut there.
//  - Where there is no such crossing, something comes between them: an arc around the vertex if the path
//    turns away, else a way to the vertex and back. That comes too near to the source, and is cut out later.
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

// Moves all segments of a closed path aside and joins them.
class Border {
 public:
  Border(const QvBulgePath& path, size_t kept, bool isOpen, const QvOffsetMeasures& measures)
      : path_(path), kept_(kept), isOpen_(isOpen), measures_(measures) {
    curves_.reserve(path.size());
    for (const QvBulgeSegment& segment : path)
      curves_.push_back(offsetOf(segment, measures.widened(), measures.gap));
  }

  std::vector<QvOffsetStep> steps() {
    std::vector<std::optional<QvBulgeSegment>> behind(path_.size());
    for (size_t i = 0; i < path_.size(); ++i) behind[i] = join(i, (i + 1) % path_.size());
    std::vector<QvOffsetStep> steps;
    steps.reserve(2 * path_.size());
    for (size_t i = 0; i < path_.size(); ++i) {
      const OffsetCurve& curve = curves_[i];
      const KyGePoint2d &before = path_[i].start, &after = path_[i].end;
      if (curve.isCollapsed) {
        const KyGePoint2d center = before + curve.startTangent.perpVector() / path_[i].curvature();
        steps.push_back({{curve.start, center}, {before, before}, kNoCurve});
        steps.push_back({{center, curve.end}, {after, after}, kNoCurve});
      } else {
        const double from = std::max(curve.from, 0.0), to = std::min(curve.to, 1.0);
        const double farthest = std::max(curve.from < 0 ? curve.start.distanceTo(before) : 0,
                                         curve.to > 1 ? curve.end.distanceTo(after) : 0);
        steps.push_back({{curve.start, curve.end, curve.moved.bulgeOfPart(curve.to - curve.from)},
                         {path_[i].pointAt(from), path_[i].pointAt(to), path_[i].bulgeOfPart(to - from)},
                         static_cast<uint32_t>(2 * i),
                         farthest - measures_.widened()});
      }
      if (behind[i])
        steps.push_back(
            {*behind[i], {after, after}, behind[i]->isArc() ? static_cast<uint32_t>(2 * i + 1) : kNoCurve});
    }
    return steps;
  }

 private:
  static constexpr uint32_t kNoCurve = QvGridEdge::kNoCurve;

  // Makes two moved segments meet, or gives what must come between them: an arc, or the vertex itself.
  std::optional<QvBulgeSegment> join(size_t in, size_t out) {
    OffsetCurve &a = curves_[in], &b = curves_[out];
    const KyGePoint2d& vertex = path_[in].end;
    if (joinsSmoothly(a, b, measures_.gap)) return {};
    const bool isEnd = isOpen_ && (in + 1 == kept_ || in + 1 == path_.size());
    const bool isAway = isEnd || turnsAway(a, b, path_[in], path_[out], 1);
    const bool isSharp = !isEnd && (!isAway || in < kept_);
    if (isSharp) {
      const std::optional<KyGePoint2d> crossing = crossingAt(vertex, a, b, measures_.widened());
      if (crossing && !(isAway && crossing->distanceTo(vertex) > kLongestCorner * measures_.distance) &&
          trimOffsetPair(a, b, *crossing, isAway, measures_.gap))
        return {};
    }
    return isAway ? makeOffsetJoinArc(a, b, 1) : QvBulgeSegment{vertex, vertex};
  }

  const QvBulgePath& path_;
  const size_t kept_;
  const bool isOpen_;
  const QvOffsetMeasures& measures_;
  std::vector<OffsetCurve> curves_;
};

}  // namespace

bool turnsLeftAtCusp(const QvBulgeSegment& in, const QvBulgeSegment& out) {
  // Not so far off that an arc has turned much.
  const double bend = std::max(std::abs(in.curvature()), std::abs(out.curvature()));
  const double back = std::min({in.length() / 2, out.length() / 2, bend > 0 ? 0.1 / bend : INFINITY});
  const KyGeVector2d onIn = in.pointAt(1 - back / in.length()) - in.end;
  const KyGeVector2d onOut = out.pointAt(back / out.length()) - in.end;
  return onIn.crossProduct(onOut) < 0;
}

std::vector<QvOffsetStep> offsetSteps(const QvBulgePath& path, size_t kept, bool isOpen,
                                      const QvOffsetMeasures& measures) {
  return Border(path, kept, isOpen, measures).steps();
}

QvBulgeSegment movedCurve(const QvBulgePath& path, uint32_t curve, double distance) {
  const size_t i = curve / 2, next = (i + 1) % path.size();
  const OffsetCurve a = offsetOf(path[i], distance, 0);
  return curve % 2 ? makeOffsetJoinArc(a, offsetOf(path[next], distance, 0), 1) : a.moved;
}
