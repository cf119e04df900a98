#include <numeric>

#include "curvekernel/polylines/polyline_offset.h"

// A log goes on while its receiver stands still. The track goes to and fro there in one place, and has no
// sides: if each step were an edge, the offset would have spikes, and pieces on the other side of the track.
// So a halt belongs to neither side, and only how far it reaches counts:
//
//                  . - ` ` ` - .
//       . . . . . `             ` . . . . .
//                       __
//       ---------------/  \----------------
//                      \__/

namespace {

// How far a halt reaches at most, in distances. A larger one than `kPlainHalt` must cross itself: a saw
// doesn't.
constexpr double kLongestHalt = 2, kPlainHalt = 0.25;
// The cosine of a turn back.
constexpr double kTurnBack = -0.1;
// Of more steps in one place only the hull counts. Beside its edges the offset lies a trifle farther off.
constexpr size_t kManySteps = 100;

bool cross(const QvBulgeSegment& a, const QvBulgeSegment& b) {
  const auto parts = [](const QvBulgeSegment& line, const QvBulgeSegment& other) {
    const KyGeVector2d along = line.end - line.start;
    return along.crossProduct(other.start - line.start) * along.crossProduct(other.end - line.start) < 0;
  };
  return parts(a, b) && parts(b, a);
}

// Whether some of the edges cross others that soon follow them.
bool isTangled(const QvBulgePath& path, size_t first, size_t end) {
  for (size_t i = first; i < end; ++i) {
    for (size_t k = i + 2; k < std::min(i + 10, end); ++k) {
      if (cross(path[i], path[k])) return true;
    }
  }
  return false;
}

// The corners of the convex hull, in their order around it.
std::vector<KyGePoint2d> hullOf(std::vector<KyGePoint2d> points) {
  std::sort(points.begin(), points.end(),
            [](const KyGePoint2d& a, const KyGePoint2d& b) { return a.x != b.x ? a.x < b.x : a.y < b.y; });
  std::vector<KyGePoint2d> hull;
  for (int half = 0; half < 2; ++half) {
    const size_t first = hull.size();
    for (const KyGePoint2d& point : points) {
      while (hull.size() > first + 1 && (hull.back() - hull.end()[-2]).crossProduct(point - hull.back()) <= 0)
        hull.pop_back();
      hull.push_back(point);
    }
    hull.pop_back();
    std::reverse(points.begin(), points.end());
  }
  return hull;
}

}  // namespace

std::vector<bool> haltsOf(const QvBulgePath& path, double distance) {
  std::vector<bool> found(path.size());
  if (isClosedPath(path)) return found;
  const double longest = kLongestHalt * distance, plain = kPlainHalt * distance;
  const auto turnsBack = [&](size_t i) {
    return i < path.size() && !path[i - 1].isArc() && !path[i].isArc() &&
           path[i - 1].tangentAt(1).dotProduct(path[i].tangentAt(0)) < kTurnBack;
  };
  for (size_t i = 1; i < path.size(); ++i) {
    if (!turnsBack(i)) continue;
    // It lasts until the path goes on without turning back.
    const KyGePoint2d& place = path[i].start;
    size_t first = i, end = i;
    double length = 0, reach = 0, farthest = 0;
    for (size_t k = i; k < path.size() && !path[k].isArc() && (length += path[k].length()) <= longest; ++k) {
      farthest = std::max(farthest, place.distanceTo(path[k].end));
      if (!turnsBack(k + 1)) continue;
      end = k + 1;
      reach = farthest;
      length = 0;
    }
    i = end;
    if (reach > longest) continue;
    // The first or last reading may lie a little farther off.
    const auto isPart = [&](const QvBulgeSegment& edge, const KyGePoint2d& farEnd, bool isLast) {
      return !edge.isArc() && place.distanceTo(farEnd) <= std::max(isLast ? 2 * reach : reach, plain);
    };
    while (first > 0 && isPart(path[first - 1], path[first - 1].start, first == 1)) --first;
    while (end < path.size() && isPart(path[end], path[end].end, end + 1 == path.size())) ++end;
    if (reach <= plain || isTangled(path, first - (first > 0), std::min(end + 1, path.size())))
      std::fill(found.begin() + first, found.begin() + end, true);
  }
  // Nothing but a halt has an offset all the same.
  if (std::find(found.begin(), found.end(), false) == found.end()) found.assign(path.size(), false);
  return found;
}

QvBulgePath withHullsOfHalts(const QvBulgePath& path, std::vector<bool>& areHalts) {
  QvBulgePath plain;
  std::vector<bool> areStillHalts;
  for (size_t i = 0, next; i < path.size(); i = next) {
    next = std::find(areHalts.begin() + i, areHalts.end(), !areHalts[i]) - areHalts.begin();
    if (areHalts[i] && next - i > kManySteps) {
      std::vector<KyGePoint2d> points{path[i].start};
      for (size_t k = i; k < next; ++k) points.push_back(path[k].end);
      std::vector<KyGePoint2d> way = hullOf(std::move(points));
      way.push_back(way.front());
      way.push_back(path[next - 1].end);
      KyGePoint2d at = path[i].start;
      for (const KyGePoint2d& point : way) {
        if (point.x != at.x || point.y != at.y) plain.push_back({at, point});
        at = point;
      }
    } else {
      plain.insert(plain.end(), path.begin() + i, path.begin() + next);
    }
    areStillHalts.resize(plain.size(), areHalts[i]);
  }
  areHalts = std::move(areStillHalts);
  return plain;
}
