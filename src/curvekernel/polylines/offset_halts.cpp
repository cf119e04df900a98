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

// How far a halt reaches at most, in distances: one with few turns back, and one with many, which nobody
// draws. They cross themselves, as saws don't.
constexpr double kLongestHalt = 2, kLongestLog = 5;
constexpr size_t kManyTurns = 8;
// One up to here needn't cross itself if there is no other nearby: it is a slip.
constexpr double kSlip = 0.25;
// The cosine of a turn back.
constexpr double kTurnBack = -0.1;
// A single one is a corner, unless it is as sharp as this, or leads to a last step as short as this.
constexpr double kOvershoot = -0.9, kTinyEnd = 0.05;
// Of more steps in one place only the hull counts. Beside its edges the offset lies a trifle farther off.
constexpr size_t kManySteps = 100;
// Edges cross where at least this part of each lies on either side of the other. With less, one only goes a
// little too far at a corner.
constexpr double kTouch = 0.005;

bool cross(const QvBulgeSegment& a, const QvBulgeSegment& b) {
  const auto parts = [](const QvBulgeSegment& line, const QvBulgeSegment& other) {
    const KyGeVector2d along = line.end - line.start;
    const double start = along.crossProduct(other.start - line.start);
    const double end = along.crossProduct(other.end - line.start);
    return start * end < 0 && std::min(std::abs(start), std::abs(end)) > kTouch * std::abs(start - end);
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

// Where a path turns back.
struct Turn {
  size_t vertex;  // at the start of this edge
  double cosine;
};

std::vector<Turn> turnsBackOf(const QvBulgePath& path) {
  std::vector<Turn> turns;
  for (size_t i = 1; i < path.size(); ++i) {
    if (path[i - 1].isArc() || path[i].isArc()) continue;
    const double cosine = path[i - 1].tangentAt(1).dotProduct(path[i].tangentAt(0));
    if (cosine < kTurnBack) turns.push_back({i, cosine});
  }
  return turns;
}

// Whether a turn and the one before it belong to one halt. The way from one halt to the next is much longer
// than most between the turns nearby.
bool belongTogether(const QvBulgePath& path, const std::vector<Turn>& turns, size_t i, double slip) {
  const auto wayTo = [&](size_t k) {
    return path[turns[k - 1].vertex].start.distanceTo(path[turns[k].vertex].start);
  };
  constexpr size_t kNearby = 4;
  std::vector<double> ways;
  for (size_t k = i > kNearby ? i - kNearby : 1; k < std::min(i + kNearby + 1, turns.size()); ++k) {
    if (k != i) ways.push_back(wayTo(k));
  }
  std::sort(ways.begin(), ways.end());
  const double usual = ways.empty() ? 0 : ways[(ways.size() - 1) / 2];
  return wayTo(i) <= std::max(slip, 5 * usual);
}

// The edges from one vertex to another.
struct Stretch {
  size_t first, end;
  double reach = 0;  // from where it begins; infinite with arcs
  KgeBox2d box;
};

Stretch stretchOf(const QvBulgePath& path, size_t first, size_t end) {
  Stretch stretch{first, end, 0, {}};
  const KyGePoint2d& start = path[first].start;
  stretch.box.add(start);
  for (size_t i = first; i < end; ++i) {
    stretch.reach = std::max(stretch.reach, path[i].isArc() ? INFINITY : start.distanceTo(path[i].end));
    stretch.box.add(path[i].end);
  }
  return stretch;
}

// Lengthens it by the edges on either side that stay that close to its box.
void takeWhatIsAround(const QvBulgePath& path, double distance, Stretch& stretch) {
  const auto isAround = [&](const QvBulgeSegment& edge, const KyGePoint2d& farEnd) {
    return !edge.isArc() && distanceSqrd(stretch.box, farEnd) <= distance * distance;
  };
  auto& [first, end, reach, box] = stretch;
  while (first > 0 && isAround(path[first - 1], path[first - 1].start)) --first;
  while (end < path.size() && isAround(path[end], path[end].end)) ++end;
}

// A way around the convex hull of some points.
std::vector<KyGePoint2d> wayAround(std::vector<KyGePoint2d> points) {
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
  hull.push_back(hull.front());
  return hull;
}

}  // namespace

std::vector<bool> haltsOf(const QvBulgePath& path, double distance) {
  std::vector<bool> found(path.size());
  if (isClosedPath(path)) return found;
  const std::vector<Turn> turns = turnsBackOf(path);
  const double slip = kSlip * distance;
  const auto isFar = [&](size_t turn, size_t other) {
    return path[turns[turn].vertex].start.distanceTo(path[turns[other].vertex].start) >
           kLongestHalt * distance;
  };
  double widest = 0;
  for (size_t i = 0, next; i < turns.size(); i = next) {
    for (next = i + 1; next < turns.size() && belongTogether(path, turns, next, slip);) ++next;
    const size_t count = next - i;
    Stretch halt = stretchOf(path, turns[i].vertex, turns[next - 1].vertex);
    if (halt.reach > (count < kManyTurns ? kLongestHalt : kLongestLog) * distance) continue;
    const bool turnsOften = 3 * count > halt.end - halt.first;
    const bool isAlone = (i == 0 || isFar(i - 1, i)) && (next == turns.size() || isFar(next - 1, next));
    const bool mayBeCorner = count == 1 && turns[i].cosine > kOvershoot;
    takeWhatIsAround(path, mayBeCorner ? kTinyEnd * distance : slip, halt);
    const auto [first, end, reach, box] = halt;
    if (mayBeCorner && first > 0 && end < path.size()) continue;
    const bool isSlip = reach <= slip && isAlone;
    if (!isSlip &&
        (count < 3 || !turnsOften || !isTangled(path, first - (first > 0), std::min(end + 1, path.size()))))
      continue;
    std::fill(found.begin() + first, found.begin() + end, true);
    widest = std::max(widest, 2 * reach);
    while (next < turns.size() && turns[next].vertex < end) ++next;
  }
  // Where there is hardly any way besides, the halts are what is drawn.
  double way = 0;
  for (size_t i = 0; i < path.size(); ++i) way += found[i] ? 0 : path[i].length();
  if (way <= widest) found.assign(path.size(), false);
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
      const std::vector<KyGePoint2d> hull = wayAround(std::move(points));
      // Smaller ones within it leave nothing free there.
      std::vector<KyGePoint2d> way = hull;
      const KyGePoint2d middle = hull[0] + (hull[hull.size() / 2] - hull[0]) / 2;
      for (const double part : {0.8, 0.6, 0.4, 0.2}) {
        for (const KyGePoint2d& corner : hull) way.push_back(middle + (corner - middle) * part);
      }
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
