#include "curvekernel/polylines/polyline_offset.h"

namespace {

constexpr double kFarthestSidePoint = 100000;

struct Side {
  double distance = kFarthestSidePoint;
  bool isLeft = true;
};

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
  KyGeVector2d along = path[nearest].tangentAt(fraction);
  // Beside a sharp corner one of its two curves alone would tell the wrong side.
  const bool isClosed = isClosedPath(path);
  if (fraction == 0 && (nearest > 0 || isClosed))
    along += path[(nearest + path.size() - 1) % path.size()].tangentAt(1);
  if (fraction == 1 && (nearest + 1 < path.size() || isClosed))
    along += path[(nearest + 1) % path.size()].tangentAt(0);
  side.isLeft = along.crossProduct(point - path[nearest].pointAt(fraction)) >= 0;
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

}  // namespace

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
  const Side side = sideOf(path, sidePoint.convertXYPlanar2d());
  if (!(side.distance < kFarthestSidePoint)) return kQvCannotOffset;
  if (mode == kQvOffsetThroughPoint) distance = side.distance;
  const QvOffsetMeasures measures = measuresOf(path, std::abs(distance));
  QvBulgePath source = mergeLinesForOffset(path, measures.gap);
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
