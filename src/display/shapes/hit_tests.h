#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "display/shapes/chords.h"

// The exact tests of selection. Borders and ends count. A matrix is applied to what is tested, and may be
// null.

// The rectangle, the segment, and then what is left of it, which is written only when there is something.
bool clipSegmentToRectXY(double x0, double y0, double x1, double y1, double px0, double py0, double px1,
                         double py1, double* qx0, double* qy0, double* qx1, double* qy1);
// The rectangle, and two points of a line without ends. True when the two are the same.
bool xlineCrossesRect(double x0, double y0, double x1, double y1, double ax, double ay, double bx, double by);
// Within the tolerance of the segment's box, and with the smallest height of the triangle within it too.
bool isPointNearSegment(double ax, double ay, double bx, double by, double px, double py, double tolerance);
// Seen from a, the point lies within 1e-10 of the direction of b or its opposite.
bool isPointOnXline(double ax, double ay, double bx, double by, double px, double py);

bool segmentCrossesRect(const KyGePoint2d& a, const KyGePoint2d& b, const QvRect& rect);
// Up to rounding. The second may reach very far.
bool segmentsMeet(const KyGePoint2d& a, const KyGePoint2d& b, const KyGePoint2d& c, const KyGePoint2d& d);

// 0, 1, 1, 2, 2, 3 and so on.
std::vector<uint16_t> makeSegmentIndexBuffer(size_t segments);

// Vertices, and how they are joined.
struct QvVertexShape {
  enum Kind : uint8_t { kPoints, kPairs, kRun, kIndexedPairs, kTriangles };

  Kind kind = kPoints;
  std::span<const KyGePoint2d> points;
  std::span<const uint16_t> indices;  // of the last two kinds

  // As a renderer wants them: single points, pairs or triples.
  std::vector<uint16_t> drawIndices() const;

  // The inside of a triangle counts for these two.
  bool crosses(const QvRect& rect, const KyGeMatrix2d* matrix) const;
  bool meetsFence(std::span<const KyGePoint2d> fence, const KyGeMatrix2d* matrix) const;
  // False without vertices.
  bool liesIn(const QvRect& rect, const KyGeMatrix2d* matrix) const;
  bool isNear(const KyGePoint2d& point, double tolerance, const KyGeMatrix2d* matrix) const;
  bool meetsPolygon(std::span<const KyGePoint2d> polygon) const;
};

bool arcCrossesRect(const QvDisplayArc& arc, const QvRect& rect, const KyGeMatrix2d* matrix);
bool arcLiesInRect(const QvDisplayArc& arc, const QvRect& rect, const KyGeMatrix2d* matrix);
bool arcMeetsFence(const QvDisplayArc& arc, std::span<const KyGePoint2d> fence, const KyGeMatrix2d* matrix);
