#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "geometry/basics/values.h"

// Cuts a simple ring of points, whose last joins its first, into triangles.
//
// A sweep from the top adds diagonals until every piece is monotone: each level line then meets it in one
// stretch. Such a piece is cut from its top down with a stack. Which way three points turn is always asked of
// `orient2d` (geometry/basics/orientation.h), so that no rounding can lead the sweep astray.

struct QvTriangulation {
  std::vector<KyGePoint2d> vertices;  // those of the ring, counter-clockwise
  std::vector<uint16_t> indices;      // three for each triangle
};

// Keeps the first of points that lie within 1e-15 of each other in x and y. All must be finite.
void removeDuplicatePolygonPoints(std::vector<KyGePoint2d>& ring);

// Gives two triangles less than the ring has points. Nothing for fewer than 3 or more than 65,536 points, for
// equal points, for points that aren't finite, and where triangles would be turned over because the ring
// crosses itself.
std::optional<QvTriangulation> triangulatePolygon(std::span<const KyGePoint2d> ring);

// Removes duplicate points, and triangulates the ring that is left.
std::optional<QvTriangulation> triangulateFillPolygon(std::vector<KyGePoint2d> ring);
