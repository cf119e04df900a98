#pragma once

#include <vector>

#include "display/builders/unit_options.h"
#include "entities/polylines/polyline_vertices.h"
#include "geometry/curves/arc2d.h"

class KyDbPolylineImp;

// The areas that segments of a polyline cover when they have widths. They are made in the polyline's plane,
// and then go through the matrix, which may be null. All answer false when there is nothing to draw.

struct QvWideOutline {
  std::vector<KyGePoint2d> points;  // in order around it, the first one only once
  QvRect box;
};

// The outline of a wide straight segment. It ends on the mitre that it shares with the next one, or else is
// square and has a corner, as below.
bool buildWideLineOutline(const KyDbPolylineImp& polyline, const QvPolylineSegment& segment,
                          const KyGeMatrix2d* matrix, QvWideOutline& outline, QvWideOutline& corner);
// What a wide segment with a square end leaves open where it turns into the next.
bool buildWideCorner(const KyDbPolylineImp& polyline, const QvPolylineSegment& segment,
                     const KyGeMatrix2d* matrix, QvWideOutline& corner);
// The outline of a wide arc up to its center, or of what a width above its diameter covers beyond. No chord
// lies further from the arc than `tolerance`.
bool buildWideArcOutline(const KyGeCircArc2d& arc, double startWidth, double endWidth, double tolerance,
                         const KyGeMatrix2d* matrix, bool isBeyond, QvWideOutline& outline);

// A wide segment that is cut into the dashes of a linetype, with the strokes of its texts and shapes.
struct QvWideDashes {
  std::vector<WideDashQuad> quads;
  StrokeRuns strokes;
  QvRect box = QvRect::nothing();
};

// The pattern begins anew with each segment.
bool buildDashedWideLine(KyGePoint2d start, KyGePoint2d end, double startWidth, double endWidth,
                         const CDisplayParam& pattern, const KyGeMatrix2d* matrix, QvWideDashes& dashes);
// `remaining` is the length of the polyline from the arc's start on, or 0.
bool buildDashedWideArc(const KyGeCircArc2d& arc, double startWidth, double endWidth, double tolerance,
                        const CDisplayParam& pattern, const KyGeMatrix2d* matrix, double remaining,
                        QvWideDashes& dashes);
