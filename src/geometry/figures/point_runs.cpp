/*
 * Answers questions about point lists: whether a point lies in a polygon, which box holds some
 * vertices, and whether a sampled curve ends in a spike. Both extents functions hand their lists
 * to one template and differ in the conversion to a 2d point. The caller's box grows and is not
 * cleared first.
 */
#include "geometry/figures/point_runs.h"

bool isPointInPolygon(std::span<const KyGePoint2d> polygon, double x, double y) {
  if (polygon.size() < 3) return false;
  bool isInside = false;
  KyGePoint2d a = polygon.back();
  for (const KyGePoint2d& b : polygon) {
    // Counting an end on the level as below makes a vertex shared by two edges count once. Level
    // edges drop out, so the division below never meets zero.
    const bool crossesLevel = (a.y <= y) != (b.y <= y);
    // With a = (0, 0), b = (4, 4) and y = 1 the edge is met at x = 4 + 0.75 * -4 = 1.
    if (crossesLevel && b.x + (y - b.y) / (a.y - b.y) * (a.x - b.x) > x) isInside = !isInside;
    a = b;
  }
  return isInside;
}

namespace {

template <class Vertex, class ToPoint>
bool addRuns(std::initializer_list<std::span<const Vertex>> runs, KgeBox2d& box, bool onlyFirstTen,
             const ToPoint& toPoint) {
  bool hasAny = false;
  for (std::span<const Vertex> run : runs) {
    if (onlyFirstTen) run = run.first(std::min<size_t>(run.size(), 10));
    for (const Vertex& vertex : run) box.add(toPoint(vertex));
    hasAny |= !run.empty();
  }
  return hasAny;
}

}  // namespace

bool getPointsExtents(std::span<const KyGePoint3d> triangles, std::span<const KyGePoint3d> lines,
                      KgeBox2d& box, bool onlyFirstTen) {
  return addRuns({triangles, lines}, box, onlyFirstTen,
                 [](const KyGePoint3d& vertex) { return vertex.convertXYPlanar2d(); });
}

bool getPointsExtentsF(const KyGePoint2d& base, std::span<const KyGePoint2dFloat> triangles,
                       std::span<const KyGePoint2dFloat> lines, KgeBox2d& box, bool onlyFirstTen) {
  return addRuns({triangles, lines}, box, onlyFirstTen,
                 [&base](const KyGePoint2dFloat& vertex) { return base + KyGeVector2d(vertex.x, vertex.y); });
}

bool trimSampleEndSpike(int32_t start, KyArray<KyGePoint2d>& points, KyArray<double>& params) {
  if (start < 0 || start > points.length() - 4) return false;
  const KyGePoint2d* const p = &points[start];
  const KyGeVector2d first = p[1] - p[0], middle = p[2] - p[1], last = p[3] - p[2];
  if (first.isZeroLength() || middle.isZeroLength() || last.isZeroLength()) return false;

  const double firstTurn = first.angleTo(middle), lastTurn = middle.angleTo(last);
  // Samples on one line turn by rounding errors only.
  const auto isSpike = [&middle](const KyGeVector2d& end, double turn, double otherTurn) {
    return turn > std::max(3 * otherTurn, 1e-7) && end.length() > 20 * middle.length();
  };
  if (start == 0 ? !isSpike(first, firstTurn, lastTurn) : !isSpike(last, lastTurn, firstTurn)) return false;
  // For a `start` other than 0 the last sample goes, so `start` has to be length() - 4 then. Both
  // arrays lose the same index to stay in step.
  const int32_t removed = start == 0 ? 0 : points.length() - 1;
  points.removeAt(removed);
  params.removeAt(removed);
  return true;
}
