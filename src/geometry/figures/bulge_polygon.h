#pragma once

#include <span>

#include "geometry/figures/bulge_segment.h"

// Questions about closed outlines of lines and arcs. Each vertex has the bulge of the segment that starts at
// it, or 0 where the bulges end; the last vertex joins the first.

// The centroid of the area within an outline. False, with `centroid` untouched, when there is no area to
// speak of or a number isn't finite.
bool bulgePolygonCentroid(std::span<const KyGePoint2d> vertices, std::span<const double> bulges,
                          KyGePoint2d& centroid, const KyGeTol& tol);

// How far a point lies to the left of a segment's whole line or circle. Exact only close to it.
double distanceLeftOf(const QvBulgeSegment& segment, const KyGePoint2d& point);
// Adds up, over the segments of a closed path, to how often it runs around a point, counter-clockwise. Only
// those count whose boxes meet the level way to the point from the left.
int turnsAround(const QvBulgeSegment& segment, const KyGePoint2d& point);
