#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "display/shapes/chords.h"

// The exact tests of selection. Borders and ends count. A matrix is applied to what is tested, and may be
// null.

// Takes a rectangle, a segment, and places for the piece of the segment that lies in the rectangle. False,
// with nothing written, when there is none.
bool clipSegmentToRectXY(double x0, double y0, double x1, double y1, double px0, double py0, double px1,
                         double py1, double* qx0, double* qy0, double* qx1, double* qy1);
// Takes a rectangle, and two points of a line without ends. True when the two points are the same.
bool xlineCrossesRect(double x0, double y0, double x1, double y1, double ax, double ay, double bx, double by);
// Whether the point p lies near the segment from a to b: no farther than the tolerance from its box, and with
// no more than the tolerance as the smallest height of the triangle a, b, p.
bool isPointNearSegment(double ax, double ay, double bx, double by, double px, double py, double tolerance);
// Whether the point p lies on the line through a and b. Its direction from a may differ by an angle of 1e-10.
bool isPointOnXline(double ax, double ay, double bx, double by, double px, double py);

bool segmentCrossesRect(const KyGePoint2d& a, const KyGePoint2d& b, const QvRect& rect);
// Whether two segments have a point in common, up to rounding. The second may reach very far.
bool segmentsMeet(const KyGePoint2d& a, const KyGePoint2d& b, const KyGePoint2d& c, const KyGePoint2d& d);

// The indices that join a run of points: 0, 1, 1, 2, 2, 3 and so on.
std::vector<uint16_t> makeSegmentIndexBuffer(size_t segments);

// Vertices, and how they are joined.
struct QvVertexShape {
  enum Kind : uint8_t { kPoints, kPairs, kRun, kIndexedPairs, kTriangles };

  Kind kind = kPoints;
  std::span<const KyGePoint2d> points;
  std::span<const uint16_t> indices;  // of the last two kinds

  // The vertices as a renderer draws them: one for each point, two for a segment, three for a triangle.
  std::vector<uint16_t> drawIndices() const;

  // Whether any part lies in the rectangle, or meets the open fence. The inside of triangles counts.
  bool crosses(const QvRect& rect, const KyGeMatrix2d* matrix) const;
  bool meetsFence(std::span<const KyGePoint2d> fence, const KyGeMatrix2d* matrix) const;
  // Whether all vertices lie in the rectangle. False when there are none.
  bool liesIn(const QvRect& rect, const KyGeMatrix2d* matrix) const;
  bool isNear(const KyGePoint2d& point, double tolerance, const KyGeMatrix2d* matrix) const;
  bool meetsPolygon(std::span<const KyGePoint2d> polygon) const;
};

bool arcCrossesRect(const QvDisplayArc& arc, const QvRect& rect, const KyGeMatrix2d* matrix);
bool arcLiesInRect(const QvDisplayArc& arc, const QvRect& rect, const KyGeMatrix2d* matrix);
bool arcMeetsFence(const QvDisplayArc& arc, std::span<const KyGePoint2d> fence, const KyGeMatrix2d* matrix);
