#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "geometry/basics/values.h"

// Cuts a simple ring into triangles. Its last point joins its first.

struct QvTriangulation {
  std::vector<KyGePoint2d> vertices;  // those of the ring, counter-clockwise
  std::vector<uint16_t> indices;      // three for each triangle
};

// Keeps the first of points that lie within 1e-15 of each other in x and y. All must be finite.
void removeDuplicatePolygonPoints(std::vector<KyGePoint2d>& ring);

// Two triangles less than it has points. Nothing for fewer than 3 or more than 65,536 points, for equal ones
// or ones that aren't finite, and for a ring that crosses itself so that triangles would be turned over.
std::optional<QvTriangulation> triangulatePolygon(std::span<const KyGePoint2d> ring);

// Both, one after the other.
std::optional<QvTriangulation> triangulateFillPolygon(std::vector<KyGePoint2d> ring);
