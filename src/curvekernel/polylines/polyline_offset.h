#pragma once

#include "curvekernel/polylines/polyline.h"

// No curve, a number that isn't finite, or no curve within 100,000 of the side point.
inline constexpr int kQvCannotOffset = -5001;
// All of the offset would come too near to the source.
inline constexpr int kQvOffsetVanished = 33880;

enum QvOffsetMode : int { kQvOffsetByDistance = 0, kQvOffsetThroughPoint = 1 };

// Appends what lies at a distance from a path, on the side of a point: on the other one with `flip` or a
// negative distance. Corners stay sharp where the curves can be lengthened until they meet. No point comes
// nearer to any part of the source than the distance less a ten-thousandth, so the result may fall into
// several paths. A closed source gives closed ones only.
int offsetPathCore(const QvBulgePath& path, double distance, const KyGePoint3d& sidePoint, int mode,
                   std::vector<QvBulgePath>& outlines, bool flip);

// Its steps. They all go to the left.

struct QvOffsetMeasures {
  double distance;
  // So much nearer a point may come.
  double slack;
  // Points as near as this are one.
  double gap;
};

inline bool isClosedPath(const QvBulgePath& path) {
  return path.front().start.x == path.back().end.x && path.front().start.y == path.back().end.y;
}

// Whether a path turns back at a vertex, given the directions before and behind it.
inline bool isCusp(const KyGeVector2d& arriving, const KyGeVector2d& leaving) {
  return arriving.dotProduct(leaving) < -1 + 1e-4;
}
// Of such a vertex the directions tell nothing, and with rounded coordinates the wrong thing: it counts on
// which side of its way in the path goes back. No for a way back along itself.
bool turnsLeftAtCusp(const QvBulgeSegment& in, const QvBulgeSegment& out);

// Leaves out the segments no longer than `nearest` that turn sharply: what came from rounding, not from a
// smooth curve, would grow to a spike. The others still meet, also across the seam.
QvBulgePath mergeVerticesForOffset(const QvBulgePath& path, double nearest);
// Joins lines that follow each other in one direction, unless their joint lies more than `deviation` aside.
QvBulgePath mergeLinesForOffset(const QvBulgePath& path, double deviation);
// Every curve moved aside, and joined with the next. It may still cross itself and come too near.
QvBulgePath joinedOffset(const QvBulgePath& source, const QvOffsetMeasures& measures);
// What else bounds the points that are too near: the offsets on the other side, and arcs around the ends.
QvBulgePath otherBorders(const QvBulgePath& source, const QvOffsetMeasures& measures);
// Cuts the joined offset where it crosses itself or those borders, and chains the pieces that keep the
// distance.
std::vector<QvBulgePath> chainOffsetPieces(const QvBulgePath& joined, const QvBulgePath& borders,
                                           const QvBulgePath& source, const QvOffsetMeasures& measures);
