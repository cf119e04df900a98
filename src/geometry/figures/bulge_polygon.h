#pragma once

#include <span>

#include "geometry/basics/values.h"

// Questions about closed outlines of lines and arcs. Each vertex has the bulge of the segment that starts at
// it, or 0 where the bulges end; the last vertex joins the first.

// The centroid of the area within an outline. False, with `centroid` untouched, when there is no area to
// speak of or a number isn't finite.
bool bulgePolygonCentroid(std::span<const KyGePoint2d> vertices, std::span<const double> bulges,
                          KyGePoint2d& centroid, const KyGeTol& tol);

// Whether a point lies inside an outline, by the even-odd rule. A point within `equalPoint` of the outline is
// inside.
bool isPointInBulgePolygon(std::span<const KyGePoint2d> vertices, std::span<const double> bulges,
                           const KyGePoint2d& point, const KyGeTol& tol);
