#pragma once

#include <algorithm>
#include <span>

#include "geometry/basics/array.h"
#include "geometry/basics/kernel_box.h"

// Questions about runs of points.

// Whether a point lies in a polygon, by the even-odd rule; the last point joins the first. False for fewer
// than three points.
bool isPointInPolygon(std::span<const KyGePoint2d> polygon, double x, double y);

inline void getQuadExtents(const KyGePoint2d& a, const KyGePoint2d& b, const KyGePoint2d& c,
                           const KyGePoint2d& d, KyGePoint2d& min, KyGePoint2d& max) {
  min = {std::min({a.x, b.x, c.x, d.x}), std::min({a.y, b.y, c.y, d.y})};
  max = {std::max({a.x, b.x, c.x, d.x}), std::max({a.y, b.y, c.y, d.y})};
}

// Adds the vertices of a ready-made piece of drawing, its triangles and its lines, to a box; with
// `onlyFirstTen`, ten of each at most. False when it has none.
bool getPointsExtents(std::span<const KyGePoint3d> triangles, std::span<const KyGePoint3d> lines,
                      KgeBox2d& box, bool onlyFirstTen = false);
struct KyGePoint2dFloat {
  float x, y;
};
// Adds vertices to a box that are kept in single precision and counted from `base`.
bool getPointsExtentsF(const KyGePoint2d& base, std::span<const KyGePoint2dFloat> triangles,
                       std::span<const KyGePoint2dFloat> lines, KgeBox2d& box, bool onlyFirstTen = false);

// Takes a spike off a sampled curve: the first sample when `start` is 0, else the last. Looks at the four
// samples from `start` on; false when there are fewer or they hold no spike.
bool trimSampleEndSpike(int32_t start, KyArray<KyGePoint2d>& points, KyArray<double>& params);
