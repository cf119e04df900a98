#include "curvekernel/polylines/polyline_offset.h"

namespace {

constexpr double kFarthestSidePoint = 100000;
// Vertices as near as both of these, the second a part of the distance, are one.
constexpr double kNearestVertices = 0.01, kNearestPart = 5e-4;

struct Side {
  double distance = kFarthestSidePoint;
  bool isLeft = true;
};

// One of the two curves alone would tell the wrong side.
bool isLeftOfCorner(const QvBulgeSegment& in, const QvBulgeSegment& out, const KyGePoint2d& point) {
  const KyGeVector2d arriving = in.tangentAt(1), leaving = out.tangentAt(0);
  return isCusp(arriving, leaving) ? !turnsLeftAtCusp(in, out)
                                   : (arriving + leaving).crossProduct(point - in.end) >= 0;
}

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
  const size_t before = fraction == 0 ? nearest + path.size() - 1 : nearest, behind = before + 1;
  const bool isAtCorner = (fraction == 0 || fraction == 1) &&
                          (isClosedPath(path) || (fraction == 0 ? nearest > 0 : behind < path.size()));
  side.isLeft =
      isAtCorner
          ? isLeftOfCorner(path[before % path.size()], path[behind % path.size()], point)
          : path[nearest].tangentAt(fraction).crossProduct(point - path[nearest].pointAt(fraction)) >= 0;
  return side;
}

template <class Move>
void place(QvBulgePath& path, double sense, const Move& move) {
  for (QvBulgeSegment& segment : path)
    segment = {move(segment.start), move(segment.end), segment.bulge * sense + 0.0};
}

QvOffsetMeasures measuresOf(const QvBulgePath& path, double distance) {
  KgeBox2d box;
  for (const QvBulgeSegment& segment : path) box.add(segment.box());
  // The vertices are as coarse as their place makes them; what is computed from them, as the size does.
  const double rounding =
      roundingAt({box.min, box.max}) + 8 * roundingAt({{box.longestSide() + distance, 0}});
  return {distance, 1e-4 * distance + 2 * rounding, std::max(std::min(1e-6, 1e-5 * distance), rounding)};
}

// The cosine of the least turn that makes a short segment a flaw, not a step along a smooth curve.
constexpr double kSmoothTurn = 0.9986;

bool turnsSharply(const QvBulgeSegment& in, const QvBulgeSegment& out) {
  return in.tangentAt(1).dotProduct(out.tangentAt(0)) < kSmoothTurn;
}

// An arc still runs through its middle.
QvBulgeSegment withEnds(const QvBulgeSegment& segment, const KyGePoint2d& start, const KyGePoint2d& end) {
  if (!segment.isArc()) return {start, end};
  const KyGePoint2d middle = segment.pointAt(0.5);
  const KyGeVector2d first = middle - start, second = end - middle;
  return {start, end, std::tan(std::atan2(first.crossProduct(second), first.dotProduct(second)) / 2)};
}

// Lets two segments meet between which something was left out: if possible on the arc, not on the line.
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
           (isMerging || segment.length() <= nearest / 50 || (follows && turnsSharply(before, segment)) ||
            (isFollowed && turnsSharply(segment, path[(i + 1) % count])));
  };
  // It begins behind its first flaws, so that none lies across the seam.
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

}  // namespace

QvBulgePath mergeVerticesForOffset(const QvBulgePath& path, double nearest) {
  QvBulgePath merged = withoutFlaws(path, nearest);
  // What now meets may turn sharply.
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

int offsetPathCore(const QvBulgePath& path, double distance, const KyGePoint3d& sidePoint, int mode,
                   std::vector<QvBulgePath>& outlines, bool flip) {
  double length = 0;
  for (const QvBulgeSegment& segment : path) length += segment.length();
  if (path.empty() || !std::isfinite(length + distance * distance)) return kQvCannotOffset;
  const KyGePoint2d sideAt = sidePoint.convertXYPlanar2d();
  if (mode == kQvOffsetThroughPoint) distance = sideOf(path, sideAt).distance;
  const double nearest = std::min(kNearestVertices, kNearestPart * std::abs(distance));
  QvBulgePath source = mergeVerticesForOffset(path, nearest);
  Side side = sideOf(source, sideAt);
  // Merging may have moved the path across a point that lies close to it.
  if (side.distance <= 2 * nearest) side = sideOf(path, sideAt);
  if (!(side.distance < kFarthestSidePoint)) return kQvCannotOffset;
  const QvOffsetMeasures measures = measuresOf(source, std::abs(distance));
  source = mergeLinesForOffset(source, measures.gap);
  if (distance == 0) {
    outlines.push_back(std::move(source));
    return kQvOk;
  }

  // The work is done near the origin, and mirrored so that it goes to the left.
  const double sense = (side.isLeft != flip) == (distance > 0) ? 1 : -1;
  const KyGePoint2d base = source.front().start;
  place(source, sense,
        [&](const KyGePoint2d& p) { return KyGePoint2d(p.x - base.x, (p.y - base.y) * sense); });
  const QvBulgePath joined = joinedOffset(source, measures);
  if (joined.empty()) return kQvOffsetVanished;
  std::vector<QvBulgePath> found =
      chainOffsetPieces(joined, otherBorders(source, measures), source, measures);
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
    if (next.start.distanceTo(next.end) < QvBase::kSmall) continue;
    if (!next.isArc()) next.bulge = 0;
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
