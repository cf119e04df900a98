#include "curvekernel/polylines/polyline_offset.h"
#include "geometry/basics/turns.h"

// The offset of each curve by itself, and the joints between them.

namespace {

// A chord tells too little about an arc that lacks less than this of a turn.
constexpr double kNearlyWhole = kgeTurn - 1e-3;

// A curve moved to the left, and the part of its line or circle that its joints leave it.
struct OffsetCurve {
  QvBulgeSegment moved;
  KyGeVector2d startTangent, endTangent;  // of the source
  // An arc that has passed its center: a line that only leads from one neighbour to the other.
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

bool joinsSmoothly(const OffsetCurve& a, const OffsetCurve& b, double gap) {
  return a.moved.end.distanceTo(b.moved.start) <= gap;
}

bool reverses(const OffsetCurve& a, const OffsetCurve& b) {
  return 1 + a.endTangent.dotProduct(b.startTangent) <= 1e-9;
}

// `in` and `out` are the sources. `side` is 1 for the left, -1 for the right.
bool turnsAway(const OffsetCurve& a, const OffsetCurve& b, const QvBulgeSegment& in,
               const QvBulgeSegment& out, double side) {
  if (isCusp(a.endTangent, b.startTangent)) return turnsLeftAtCusp(in, out) != (side > 0);
  return side * a.endTangent.crossProduct(b.startTangent) <= 0;
}

// Around the source's vertex.
QvBulgeSegment makeOffsetJoinArc(const OffsetCurve& a, const OffsetCurve& b, double side) {
  double angle =
      std::atan2(a.endTangent.crossProduct(b.startTangent), a.endTangent.dotProduct(b.startTangent));
  if (side * angle > 0) angle -= side * kgeTurn;
  return {a.moved.end, b.moved.start, std::tan(angle / 4)};
}

// Of the whole lines or circles, the one nearest to the source's vertex.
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

// Lets both curves end at a crossing, if that makes both longer, or lies on both.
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
    // What a curve has grown by covers the corner before it, and must stay.
    const bool isOnA = to >= std::max(a.from, 0.0) - aTol && to <= a.to + aTol;
    const bool isOnB = from >= b.from - bTol && from <= std::min(b.to, 1.0) + bTol;
    if (!isOnA || !isOnB) return false;
  }
  a.to = to;
  b.from = from;
  a.end = b.start = crossing;
  return true;
}

// What must come between two curves that can't be made to meet.
std::optional<QvBulgeSegment> join(OffsetCurve& a, OffsetCurve& b, const QvBulgeSegment& in,
                                   const QvBulgeSegment& out, const QvOffsetMeasures& measures) {
  if (joinsSmoothly(a, b, measures.gap)) return {};
  const bool isAway = turnsAway(a, b, in, out, 1);
  const std::optional<KyGePoint2d> crossing = crossingAt(in.end, a, b, measures.distance);
  if (crossing && trimOffsetPair(a, b, *crossing, isAway, measures.gap)) return {};
  return isAway ? makeOffsetJoinArc(a, b, 1) : QvBulgeSegment{a.moved.end, b.moved.start};
}

// Without a gap, and unless it has no length.
void append(QvBulgePath& path, QvBulgeSegment segment, double gap) {
  if (!path.empty()) segment.start = path.back().end;
  if (segment.start.distanceTo(segment.end) > gap) path.push_back(segment);
}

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
