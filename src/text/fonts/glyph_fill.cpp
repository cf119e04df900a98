// The steps from the contours of a glyph to its triangles:
//  1. `splitSelfIntersections` adds the points where a contour crosses itself.
//  2. `contoursOf` sorts the contours by their areas.
//  3. `nest` settles which contours are holes, and in which other contour each hole lies.
//  4. Each outer contour is filled with triangles that leave its holes out (`triangulateGroup`, in
//     glyph_triangles.cpp).
#include "text/fonts/glyph_fill.h"

#include <algorithm>
#include <cmath>

#include "geometry/curves/line2d.h"

namespace QvTTF {

namespace {

constexpr int32_t kMostPoints = 4096;

// Areas up to this count as none, and so do distances from an edge.
constexpr double kGlyphZero = 1e-10;

using Points = std::span<const KyGePoint3d>;

bool boxesMeet(const KyGePoint3d& a, const KyGePoint3d& b, const KyGePoint3d& c, const KyGePoint3d& d) {
  return std::max(a.x, b.x) >= std::min(c.x, d.x) && std::max(c.x, d.x) >= std::min(a.x, b.x) &&
         std::max(a.y, b.y) >= std::min(c.y, d.y) && std::max(c.y, d.y) >= std::min(a.y, b.y);
}

// Edges that only share an end don't cross.
bool cross(const KyGePoint3d& a, const KyGePoint3d& b, const KyGePoint3d& c, const KyGePoint3d& d,
           KyGePoint2d& crossing) {
  if (!boxesMeet(a, b, c, d) || a == b || c == d || a == c || a == d || b == c || b == d) return false;
  return KyGeLineSeg2d(a.convertXYPlanar2d(), b.convertXYPlanar2d())
      .intersectWith(KyGeLineSeg2d(c.convertXYPlanar2d(), d.convertXYPlanar2d()), crossing);
}

// Appends the contour, with each of its crossings on both edges.
void appendWithCrossings(Points contour, KyArray<KyGePoint3d>& out) {
  std::vector<std::vector<KyGePoint3d>> crossings(contour.size());
  for (size_t i = 0; i < contour.size() && out.length() <= kMostPoints; ++i) {
    KyGePoint2d crossing;
    for (size_t j = i + 2; j + 1 < contour.size(); ++j) {
      if (!cross(contour[i], contour[i + 1], contour[j], contour[j + 1], crossing)) continue;
      crossings[i].push_back(crossing);
      crossings[j].push_back(crossing);
    }
    std::sort(crossings[i].begin(), crossings[i].end(), [&](const KyGePoint3d& a, const KyGePoint3d& b) {
      return a.distanceTo(contour[i]) < b.distanceTo(contour[i]);
    });
    out.append(contour[i]);
    out.appendAll(crossings[i]);
  }
}

// Adds the points where contours cross themselves. False, with the polygon as it was, when it would get too
// many.
bool splitSelfIntersections(QvPolygon& polygon) {
  if (polygon.points.length() > kMostPoints) return false;
  QvPolygon split;
  const KyGePoint3d* first = polygon.points.begin();
  for (const int32_t count : polygon.counts) {
    const int32_t before = split.points.length();
    appendWithCrossings({first, first + count}, split.points);
    split.counts.append(split.points.length() - before);
    first += count;
  }
  if (split.points.length() > kMostPoints) return false;
  polygon = std::move(split);
  return true;
}

struct Contour {
  Points points;
  int32_t first;
  double size;
  bool isHole;  // at first: runs against the largest
  int32_t parent = -1;

  // Whether a point lies inside or on the edge.
  bool holds(const KyGePoint3d& point) const {
    bool isInside = false;
    for (size_t k = 0; k + 1 < points.size(); ++k) {
      const KyGePoint3d &a = points[k], &b = points[k + 1];
      if ((a.y <= point.y) == (b.y <= point.y)) continue;
      const double x = b.x + (a.x - b.x) * (point.y - b.y) / (a.y - b.y);
      if (std::abs(point.x - x) <= kGlyphZero) return true;
      if (x > point.x) isInside = !isInside;
    }
    return isInside;
  }

  // Whether another contour lies inside, judged by a few of its points.
  bool holds(const Contour& other, bool isRough) const {
    const Points inner = other.points;
    if (isRough || inner.size() > 5) {
      return holds(inner[0]) && holds(inner[inner.size() / 2]) && (isRough || holds(inner[inner.size() / 3]));
    }
    for (size_t k = 0; k < inner.size(); ++k) {
      if (!holds(inner[k]) || (k > 0 && !holds(inner[k] + (inner[k - 1] - inner[k]) / 2))) return false;
    }
    return true;
  }
};

// The contours that have an area, the largest first.
std::vector<Contour> contoursOf(const QvPolygon& polygon) {
  std::vector<Contour> contours;
  int32_t first = 0;
  for (const int32_t count : polygon.counts) {
    const Points points(polygon.points.begin() + first, count);
    double area = 0;
    for (int32_t k = 0; k < count; ++k) {
      area += points[(k + 1) % count].x * points[k].y - points[k].x * points[(k + 1) % count].y;
    }
    const bool isOnly = polygon.counts.length() == 1;
    if (isOnly || !QvT::IsZero(area, kGlyphZero))
      contours.push_back({points, first, std::abs(area), area < 0});
    first += count;
  }
  std::stable_sort(contours.begin(), contours.end(),
                   [](const auto& a, const auto& b) { return a.size > b.size; });
  if (!contours.empty() && contours.front().isHole) {
    for (Contour& contour : contours) contour.isHole = !contour.isHole;
  }
  return contours;
}

// Finds out which contours are holes, and what each of these lies in. Among up to eight contours, one that
// lies in another is a hole. Among more, it must also run against the largest.
void nest(std::vector<Contour>& contours) {
  const bool isRough = contours.size() > 8;
  for (auto inner = contours.rbegin(); inner != contours.rend(); ++inner) {
    if (isRough && !inner->isHole) continue;
    const auto outer =
        std::find_if(inner + 1, contours.rend(), [&](const Contour& c) { return c.holds(*inner, isRough); });
    if (outer == contours.rend()) continue;
    inner->parent = static_cast<int32_t>(contours.rend() - outer - 1);
    if (!isRough) inner->isHole = true, outer->isHole = false;
  }
  for (Contour& contour : contours) {
    if (contour.parent < 0 || contours[contour.parent].isHole) contour.isHole = false;
  }
}

void appendIndices(const Contour& contour, std::vector<int32_t>& group) {
  const auto count = static_cast<int32_t>(contour.points.size());
  group.push_back(contour.isHole ? -count : count);
  for (int32_t k = 0; k < count; ++k) group.push_back(contour.first + k);
}

KyGeBoundBlock2d boxOf(const KyArray<KyGePoint3d>& points) {
  KyGePoint3d min = points[0], max = min;
  for (const KyGePoint3d& p : points) {
    min.set(std::min(min.x, p.x), std::min(min.y, p.y), 0);
    max.set(std::max(max.x, p.x), std::max(max.y, p.y), 0);
  }
  return KyGeBoundBlock2d().set(min, max);
}

}  // namespace

void fillGlyph(QvGlyphEntry& glyph, bool hasTrueTypeOutlines) {
  glyph.groups.clear();
  glyph.faces.clear();
  if (!splitSelfIntersections(glyph.contours)) return;
  glyph.pointTotal = glyph.contours.points.length();
  std::vector<Contour> contours = contoursOf(glyph.contours);
  if (contours.empty()) return;
  if (!hasTrueTypeOutlines && glyph.contours.counts.length() > 1) glyph.box = boxOf(glyph.contours.points);
  nest(contours);

  std::vector<KyGePoint2d> projected;
  for (size_t i = 0; i < contours.size(); ++i) {
    if (contours[i].isHole) continue;
    const size_t start = glyph.groups.size();
    appendIndices(contours[i], glyph.groups);
    for (const Contour& hole : contours) {
      if (hole.isHole && hole.parent == static_cast<int32_t>(i)) appendIndices(hole, glyph.groups);
    }
    triangulateGroup(glyph.faces, glyph.contours.points, projected, std::span(glyph.groups).subspan(start),
                     KyGeVector3d::kZAxis);
  }
}

}  // namespace QvTTF
