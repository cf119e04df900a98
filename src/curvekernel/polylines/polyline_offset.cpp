#include "curvekernel/polylines/polyline_offset.h"

// The order of the steps, and the first of them: finding the side, and taking flaws out of the path.

namespace {

constexpr double kFarthestSidePoint = 100000;
// Vertices nearer to each other than this part of the offset's distance may be one vertex, split by rounding.
constexpr double kNearestPart = 5e-4;

struct Side {
  double distance = INFINITY;
  bool isLeft = true;
};

// Whether a point whose nearest place on the path is a corner lies to the left. By one of the two segments
// alone it could seem to lie on the wrong side.
bool isLeftOfCorner(const QvBulgeSegment& in, const QvBulgeSegment& out, const KyGePoint2d& point) {
  const KyGeVector2d arriving = in.tangentAt(1), leaving = out.tangentAt(0);
  return isCusp(arriving, leaving) ? !turnsLeftAtCusp(in, out)
                                   : (arriving + leaving).crossProduct(point - in.end) >= 0;
}

// The distance of a point from a path, and whether it lies to the left.
Side sideOf(const QvBulgePath& path, const KyGePoint2d& point) {
  Side side;
  size_t nearest = 0;
  for (size_t i = 0; i < path.size(); ++i) {
    const double distance = path[i].closestPointTo(point).distanceTo(point);
    if (distance < side.distance) {
      side.distance = distance;
      nearest = i;
    }
  }
  const double fraction = std::clamp(path[nearest].fractionOf(point), 0.0, 1.0);
  const size_t before = fraction == 0 ? nearest + path.size() - 1 : nearest, after = before + 1;
  const bool isAtCorner = (fraction == 0 || fraction == 1) &&
                          (isClosedPath(path) || (fraction == 0 ? nearest > 0 : after < path.size()));
  side.isLeft =
      isAtCorner
          ? isLeftOfCorner(path[before % path.size()], path[after % path.size()], point)
          : path[nearest].tangentAt(fraction).crossProduct(point - path[nearest].pointAt(fraction)) >= 0;
  return side;
}

// Whether a closed path runs around a point, whatever loops and spikes are nearer to it.
bool isInside(const QvBulgePath& path, const KyGePoint2d& point) {
  int turns = 0;
  for (const QvBulgeSegment& segment : path) turns += turnsAround(segment, point);
  return turns != 0;
}

// Moves all vertices. `sense` is -1 when that mirrors them; adding 0 takes the sign off a bulge of -0.
template <class Move>
void place(QvBulgePath& path, double sense, const Move& move) {
  for (QvBulgeSegment& segment : path)
    segment = {move(segment.start), move(segment.end), segment.bulge * sense + 0.0};
}

QvOffsetMeasures measuresOf(const QvBulgePath& path, double distance) {
  KgeBox2d box;
  for (const QvBulgeSegment& segment : path) box.add(segment.box());
  // Vertices are rounded by how far from the origin they lie. What is computed from them is only rounded by
  // the size of path and offset, since the work is done near the origin.
  const double rounding =
      roundingAt({box.min, box.max}) + 8 * roundingAt({{box.longestSide() + distance, 0}});
  const double slack = 1e-4 * distance + 2 * rounding;
  const double gap = std::max(std::min(1e-6, 1e-5 * distance), rounding);
  return {distance, slack, gap};
}

// The cosine of the least turn, three degrees, by which a short segment counts as a flaw and not as a step
// along a smooth curve.
constexpr double kSmoothTurn = 0.9986;
// What is shorter by this factor than a flaw may be is one however it turns.
constexpr double kSpeck = 50;

bool turnsSharply(const QvBulgeSegment& in, const QvBulgeSegment& out) {
  return in.tangentAt(1).dotProduct(out.tangentAt(0)) < kSmoothTurn;
}

// A segment with other ends. An arc still runs through its middle.
QvBulgeSegment withEnds(const QvBulgeSegment& segment, const KyGePoint2d& start, const KyGePoint2d& end) {
  if (!segment.isArc()) return {start, end};
  const KyGePoint2d middle = segment.pointAt(0.5);
  const KyGeVector2d first = middle - start, second = end - middle;
  return {start, end, std::tan(std::atan2(first.crossProduct(second), first.dotProduct(second)) / 2)};
}

// Makes two segments meet between which a flaw was left out: on the arc if one of them is straight, else
// halfway.
void letMeet(QvBulgeSegment& in, QvBulgeSegment& out) {
  if (in.end.x == out.start.x && in.end.y == out.start.y) return;
  if (in.isArc() && !out.isArc()) {
    out.start = in.end;
  } else if (out.isArc() && !in.isArc()) {
    in.end = out.start;
  } else {
    const KyGePoint2d joint = in.end + (out.start - in.end) / 2;
    in = withEnds(in, in.start, joint);
    out = withEnds(out, joint, out.end);
  }
}

// One pass of `mergeVerticesForOffset`.
QvBulgePath withoutFlaws(const QvBulgePath& path, double nearest) {
  const size_t count = path.size();
  const bool isClosed = isClosedPath(path);
  QvBulgePath merged;
  merged.reserve(count);
  KyGePoint2d vertex = path.front().start;
  bool isMerging = false;
  const auto isFlaw = [&](size_t i) {
    const QvBulgeSegment &segment = path[i % count], &before = merged.empty() ? path.back() : merged.back();
    const bool follows = isClosed || !merged.empty(), isFollowed = isClosed || i + 1 < count;
    return segment.length() <= nearest && segment.end.distanceTo(vertex) <= nearest &&
           (isMerging || segment.length() <= nearest / kSpeck || (follows && turnsSharply(before, segment)) ||
            (isFollowed && turnsSharply(segment, path[(i + 1) % count])));
  };
  // Begins after the first flaws, so that none lies across the seam.
  size_t first = 0;
  for (; first < count && isFlaw(first); ++first) isMerging = true;
  for (size_t i = first, end = isClosed ? first + count : count; i < end; ++i) {
    isMerging = !merged.empty() && isFlaw(i);
    if (isMerging) continue;
    merged.push_back(path[i % count]);
    vertex = merged.back().end;
    if (merged.size() > 1) letMeet(merged[merged.size() - 2], merged.back());
  }
  if (isClosed && merged.size() > 1) letMeet(merged.back(), merged.front());
  return merged.size() > isClosed ? merged : path;
}

// An open path without its stray edges, so with gaps.
QvBulgePath withoutStrayEdges(const QvBulgePath& path, double distance) {
  const std::vector<bool> areStray = strayEdgesOf(path, distance, haltsOf(path, distance));
  QvBulgePath rest;
  rest.reserve(path.size());
  for (size_t i = 0; i < path.size(); ++i) {
    if (!areStray[i]) rest.push_back(path[i]);
  }
  return rest;
}

}  // namespace

QvCurveBoxes boxesOf(const QvBulgePath& path, double margin) {
  std::vector<KgeBox2d> boxes;
  boxes.reserve(path.size() * 4 / 3 + 16);  // the tree adds its upper levels
  for (const QvBulgeSegment& segment : path) boxes.push_back(grownBy(segment.box(), margin));
  return {std::move(boxes), QvCurveBoxes::kChain};
}

double areaWithin(const QvBulgePath& path) {
  double area = 0;
  for (const QvBulgeSegment& segment : path)
    area += (segment.start - path.front().start).crossProduct(segment.end - segment.start) / 2 +
            segment.areaOverChord();
  return area;
}

QvBulgePath reversed(const QvBulgePath& path) {
  QvBulgePath back;
  back.reserve(path.size());
  for (size_t i = path.size(); i-- > 0;) back.push_back({path[i].end, path[i].start, -path[i].bulge});
  return back;
}

QvBulgePath thereAndBack(QvBulgePath path) {
  const QvBulgePath back = reversed(path);
  path.insert(path.end(), back.begin(), back.end());
  return path;
}

QvBulgePath mergeVerticesForOffset(const QvBulgePath& path, double nearest) {
  QvBulgePath merged = withoutFlaws(path, nearest);
  // Segments that meet only now may turn sharply.
  size_t count = path.size();
  for (int round = 0; round < 3 && merged.size() < count; ++round) {
    count = merged.size();
    merged = withoutFlaws(merged, nearest);
  }
  return merged;
}

QvBulgePath mergeLinesForOffset(const QvBulgePath& path, double deviation) {
  const auto goesOn = [deviation](const QvBulgeSegment& a, const QvBulgeSegment& b) {
    const KyGeVector2d first = a.end - a.start, second = b.end - b.start;
    const double aside = first.crossProduct(second);
    return aside * aside <= deviation * deviation * (first + second).lengthSqrd() && !a.isArc() &&
           !b.isArc() && first.normal().dotProduct(second.normal()) >= 1 - 1e-9;
  };
  QvBulgePath merged;
  merged.reserve(path.size());
  for (const QvBulgeSegment& segment : path) {
    if (!merged.empty() && goesOn(merged.back(), segment)) {
      merged.back().end = segment.end;
    } else {
      merged.push_back(segment);
    }
  }
  return merged;
}

namespace {

// A closed path without its loops that are no longer than `longest`, which are appended to `loops`. They come
// from ends that don't quite fit, and would take the place of a corner.
QvBulgePath withoutSmallLoops(QvBulgePath path, double longest, std::vector<QvBulgePath>& loops) {
  struct Loop {
    int32_t first, last;
    double from, to;  // fractions of these segments
    KyGePoint2d point;
  };
  while (isClosedPath(path)) {
    std::vector<KgeBox2d> around;
    std::vector<double> lengths{0};
    around.reserve(path.size() * 4 / 3 + 16);  // the tree adds its upper levels
    lengths.reserve(path.size() + 1);
    for (const QvBulgeSegment& segment : path) {
      around.push_back(segment.box());
      lengths.push_back(lengths.back() + segment.length());
    }
    const QvCurveBoxes boxes(std::move(around), QvCurveBoxes::kChain);
    std::vector<Loop> small;
    std::optional<Loop> large;  // all else is a small loop
    boxes.visitOverlappingPairs(boxes, [&](int32_t i, int32_t k) {
      if (k == i + 1 || (i == 0 && k + 1 == static_cast<int32_t>(path.size()))) return;
      KyGePoint2d points[2];
      for (int n = path[i].crossExtended(path[k], points); n-- > 0;) {
        const double from = path[i].fractionOf(points[n]), to = path[k].fractionOf(points[n]);
        if (!(from > 0 && from < 1 && to > 0 && to < 1)) continue;
        const double between = lengths[k] + to * path[k].length() - lengths[i] - from * path[i].length();
        if (between <= longest) small.push_back({i, k, from, to, points[n]});
        if (lengths.back() - between <= longest) large = {i, k, from, to, points[n]};
      }
    });
    if (large) small = {*large};
    if (small.empty()) break;
    std::sort(small.begin(), small.end(), [](const Loop& a, const Loop& b) { return a.first < b.first; });
    QvBulgePath rest;
    int32_t next = 0;
    for (const auto& [first, last, from, to, point] : small) {
      if (first < next) continue;  // for the next round
      const QvBulgeSegment &in = path[first], &out = path[last];
      QvBulgePath& loop = loops.emplace_back(1, QvBulgeSegment{point, in.end, in.bulgeOfPart(1 - from)});
      loop.insert(loop.end(), path.begin() + first + 1, path.begin() + last);
      loop.push_back({out.start, point, out.bulgeOfPart(to)});
      rest.insert(rest.end(), path.begin() + next, path.begin() + first);
      rest.push_back({in.start, point, in.bulgeOfPart(from)});
      rest.push_back({point, out.end, out.bulgeOfPart(1 - to)});
      next = last + 1;
    }
    rest.insert(rest.end(), path.begin() + next, path.end());
    if (large) std::swap(rest, loops.back());
    path = std::move(rest);
  }
  return path;
}

}  // namespace

int offsetPathCore(const QvBulgePath& path, double distance, const KyGePoint3d& sidePoint, int mode,
                   std::vector<QvBulgePath>& outlines, bool flip) {
  if (path.empty()) return kQvCannotOffset;
  const KyGePoint2d sideAt = sidePoint.convertXYPlanar2d();
  if (mode == kQvOffsetThroughPoint) distance = sideOf(path, sideAt).distance;
  double length = 0;
  for (const QvBulgeSegment& segment : path) length += segment.length();
  if (!std::isfinite(length + distance * distance)) return kQvCannotOffset;
  const double nearest = kNearestPart * std::abs(distance);
  std::vector<QvBulgePath> loops;
  QvBulgePath source =
      withoutSmallLoops(mergeVerticesForOffset(path, nearest), std::abs(distance) / 10, loops);
  cutStrayEnds(source, std::abs(distance), loops);
  Side side = sideOf(source, sideAt);
  // Seen from farther off than they reach, stray edges are one corner, whichever way they turn.
  if (!isClosedPath(source) && side.distance > std::abs(distance) / 10)
    side = sideOf(withoutStrayEdges(source, std::abs(distance)), sideAt);
  // Merging may have moved the path across a point that lies close to it.
  if (side.distance <= 2 * nearest) side = sideOf(path, sideAt);
  // A closed path tells from any distance what lies inside of it.
  if (!(side.distance < (isClosedPath(source) ? INFINITY : kFarthestSidePoint))) return kQvCannotOffset;
  const QvOffsetMeasures measures = measuresOf(source, std::abs(distance));
  source = mergeLinesForOffset(source, measures.gap);
  if (distance == 0) {
    outlines.push_back(std::move(source));
    return kQvOk;
  }
  // So far from the origin the coordinates can't tell the offset from the path.
  if (measures.slack >= std::abs(distance)) return kQvCannotOffset;

  // All further work is done near the origin, where no digits are lost, and mirrored so that the offset lies
  // on the left.
  const bool isAcross = flip == (distance > 0);  // on the other side than the point
  bool isLeft = side.isLeft != isAcross, isInwards = false;
  if (isClosedPath(source)) {
    const bool isInsideLeft = areaWithin(source) > 0;
    // A point on the path itself counts as left of it.
    const bool isPointInside =
        side.distance > measures.gap ? isInside(path, sideAt) : side.isLeft == isInsideLeft;
    isInwards = isPointInside != isAcross;
    isLeft = isInwards == isInsideLeft;
  }
  const double sense = isLeft ? 1 : -1;
  const KyGePoint2d base = source.front().start;
  const auto toOrigin = [&](const KyGePoint2d& p) {
    return KyGePoint2d(p.x - base.x, (p.y - base.y) * sense);
  };
  place(source, sense, toOrigin);
  for (QvBulgePath& loop : loops) place(loop, sense, toOrigin);
  std::vector<QvBulgePath> found = offsetOutlines(source, isInwards, loops, measures);
  for (QvBulgePath& outline : found) {
    place(outline, sense,
          [&](const KyGePoint2d& p) { return KyGePoint2d(p.x + base.x, p.y * sense + base.y); });
    outlines.push_back(std::move(outline));
  }
  return found.empty() ? kQvOffsetVanished : kQvOk;
}

int KoGePolyline2d::toPath(QvBulgePath& path) const {
  if (numSegments() == 0) return kQvFailed;
  path.clear();
  path.reserve(numSegments());
  for (int32_t i = 0; i < numSegments(); ++i) {
    QvBulgeSegment next = segment(i);
    next.start = path.empty() ? vertices_[0] : path.back().end;
    if (next.length() < QvBase::kSmall) continue;
    if (!next.isArc()) next.bulge = 0;
    // A whole circle can't be one arc, and the ends of this one may be made to meet.
    if (std::abs(next.sweep()) > kLongestArc) {
      const KyGePoint2d middle = next.pointAt(0.5);
      const double bulge = next.bulgeOfPart(0.5);
      path.push_back({next.start, middle, bulge});
      next = {middle, next.end, bulge};
    }
    path.push_back(next);
  }
  if (path.size() > 1 && path.back().end.distanceTo(vertices_[0]) < QvBase::kSmall)
    path.back().end = vertices_[0];
  return kQvOk;
}

int KoGePolyline2d::appendPathAsPolyline(const QvBulgePath& path, std::vector<KyGePolyline2d*>& polylines) {
  if (path.empty()) return kQvFailed;
  KyArray<KyGePoint2d> vertices;
  KyGeKnotVector bulges;
  for (const QvBulgeSegment& segment : path) {
    vertices.append(segment.start);
    bulges.append(segment.bulge);
  }
  vertices.append(path.back().end);
  bulges.append(0);
  polylines.push_back(new KyGePolyline2d(bulges, vertices));
  return kQvOk;
}

bool KoGePolyline2d::getOffsetCurves(double distance, const KyGePoint3d& sidePoint,
                                     std::vector<KyGePolyline2d*>& outlines, bool flip) const {
  QvBulgePath path;
  std::vector<QvBulgePath> found;
  if (toPath(path) != kQvOk ||
      offsetPathCore(path, distance, sidePoint, kQvOffsetByDistance, found, flip) != kQvOk)
    return false;
  for (const QvBulgePath& outline : found) appendPathAsPolyline(outline, outlines);
  return true;
}
