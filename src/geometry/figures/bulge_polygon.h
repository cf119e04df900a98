#pragma once

#include <span>

#include "geometry/figures/bulge_segment.h"

// Questions about closed outlines of lines and arcs. Each vertex has the bulge of the segment that starts at
// it, or 0 where the bulges end; the last vertex joins the first.

// The centroid of the area within an outline. False, with `centroid` untouched, when there is no area to
// speak of or a number isn't finite.
bool bulgePolygonCentroid(std::span<const KyGePoint2d> vertices, std::span<const double> bulges,
                          KyGePoint2d& centroid, const KyGeTol& tol);

// Whether a segment is crossed an odd number of times by the ray that runs from a point along the X axis,
// just above it. Where that holds for an odd number of an outline's segments, the point lies inside.
bool crossesRay(const QvBulgeSegment& segment, const KyGePoint2d& point);
