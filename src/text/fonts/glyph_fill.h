#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "geometry/basics/array.h"
#include "geometry/basics/bound_block.h"

// From the contours of a TrueType glyph to triangles. No point is moved; everything refers to them by index.
namespace QvTTF {

// Closed contours, one after the other, each ending in its first point.
struct QvPolygon {
  KyArray<KyGePoint3d> points{KyArray<KyGePoint3d>(30)};
  KyArray<int32_t> counts{KyArray<int32_t>(3)};
};

struct QvGlyphEntry {
  QvPolygon contours;
  // For each outer contour its count and its indices; after it the same for each of its holes, with the
  // count negated.
  std::vector<int32_t> groups;
  std::vector<int32_t> faces;  // for each triangle a 3 and three indices
  int32_t pointTotal = 0;
  KyGeBoundBlock2d box;
  KyGeVector2d advance;
};

// Adds the points where a contour crosses itself, and makes groups and faces; none for more than 4,096
// points. Glyphs of several contours that aren't TrueType's get the box of those.
void fillGlyph(QvGlyphEntry& glyph, bool hasTrueTypeOutlines);

// Appends the triangles of one group. `projected` is room to work in. Nothing for a normal without length.
void triangulateGroup(std::vector<int32_t>& faces, const KyArray<KyGePoint3d>& points,
                      std::vector<KyGePoint2d>& projected, std::span<const int32_t> group,
                      const KyGeVector3d& normal);

}  // namespace QvTTF
