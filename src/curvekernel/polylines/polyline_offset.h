#pragma once

#include <functional>

#include "curvekernel/polylines/polyline.h"
#include "curvekernel/polylines/winding_outlines.h"
#include "geometry/basics/turns.h"
#include "geometry/figures/bulge_polygon.h"

// The offset of a path: the curves that lie at a distance from it, on one of its sides. `offsetPathCore`
// finds them in these steps:
//
//  1. `mergeVerticesForOffset` takes out segments so short that they come from rounding. Moved aside, they
//     would grow to spikes.
//  2. The side point tells the side: of a closed path the inside or the outside. `mergeLinesForOffset` makes
//     one line of those that run on in one direction. The path is moved to the origin, and mirrored if need
//     be: from then on the offset lies on its left.
//     A closed path also loses small loops, which would take the place of a corner, and an open one stray
//     edges at its ends.
//  3. `offsetSteps` (offset_joints.cpp) moves each segment aside by itself and joins it with the next one.
//     That gives a single closed path, which may cross itself and come too near to the source. An open source
//     goes there and back. `strayEdgesOf` (offset_strays.cpp) and `haltsOf` (offset_halts.cpp) tell which
//     edges have no sharp corners.
//  4. `sinkCoveredArcs` (offset_arcs.cpp) parts arcs that lie on each other, and `withoutLoops`
//     (offset_blocks.cpp) takes out most of the loops that a rough source leaves in that path.
//  5. `outlinesByWinding` (winding_outlines.h) finds where the path bounds what keeps the distance, with
//     chords for arcs.
//  6. `offsetOutlines` (offset_outlines.cpp) does steps 3 to 5, makes exact curves of the chords again, and
//     keeps what lies on the side of the offset.
//
// Where a source is narrower than twice the distance, its two sides pass each other. What lies between them
// goes, and several outlines are left:
//
//      source                 moved aside             outlines
//      +-------+  +-------+
//      |       +--+       |   +---+    +---+          +---+    +---+
//      |                  |   |   +----+   |          |   |    |   |
//      |       +--+       |   |   +----+   |          |   |    |   |
//      +-------+  +-------+   +---+    +---+          +---+    +---+

// The answers of `offsetPathCore` besides `kQvOk`. There is no curve, a number isn't finite, or the path is
// open and not within 100,000 of the side point.
inline constexpr int kQvCannotOffset = -5001;
// All of the offset would come too near to the source.
inline constexpr int kQvOffsetVanished = 33880;

// How far off the offset lies: by the distance that is given, or by that of the side point from the path.
enum QvOffsetMode : int { kQvOffsetByDistance = 0, kQvOffsetThroughPoint = 1 };

// Appends the offset of a path to `outlines`. It lies on the side of `sidePoint`: on the other one with
// `flip` or a negative distance. Corners stay sharp where the curves can be lengthened until they meet
// within ten distances from the vertex, else they are round. Short steps at a corner, as between lines and
// arcs that don't quite meet, move it by about their size. But for rounding, no point comes nearer to any
// part of the path than the distance less a ten-thousandth of it. Where an open path goes to and fro in one
// place, as a log does while its receiver stands still, the offset passes that place on its side. A closed
// path has closed outlines only.
int offsetPathCore(const QvBulgePath& path, double distance, const KyGePoint3d& sidePoint, int mode,
                   std::vector<QvBulgePath>& outlines, bool flip);

// The steps of `offsetPathCore`. In all of them the offset lies on the left of the path.

struct QvOffsetMeasures {
  double distance;
  // An outline may come nearer to the source than `distance` by this much.
  double slack;
  // Points no farther apart than this count as one.
  double gap;

  // The outlines are found this far off, so that what only touches closes.
  double widened() const { return distance + slack / 4; }
};

inline bool isClosedPath(const QvBulgePath& path) {
  return path.front().start.x == path.back().end.x && path.front().start.y == path.back().end.y;
}

// An arc of a larger sweep is made of two: from ends that nearly meet it can't be told exactly.
inline constexpr double kLongestArc = 0.95 * kgeTurn;

// Whether a segment of the source, or a vertex, is that near to all of these points. Then it is to all
// between them too.
bool isNear(const QvBulgeSegment& segment, double reach, std::initializer_list<KyGePoint2d> points);

// Those of the segments, grown on all sides.
QvCurveBoxes boxesOf(const QvBulgePath& path, double margin);
// The area within a closed path, negative when it runs clockwise.
double areaWithin(const QvBulgePath& path);
QvBulgePath reversed(const QvBulgePath& path);
QvBulgePath thereAndBack(QvBulgePath path);

// Whether a path turns back at a vertex, given the directions before and after it.
inline bool isCusp(const KyGeVector2d& arriving, const KyGeVector2d& leaving) {
  return arriving.dotProduct(leaving) < -1 + 1e-4;
}
// Whether a path that turns back at a vertex goes back on the left of the way it came. The directions at the
// vertex nearly cancel each other and rounding gives them the wrong sign, so this looks at places farther
// off. False for a way back along itself.
bool turnsLeftAtCusp(const QvBulgeSegment& in, const QvBulgeSegment& out);

// The path without the segments no longer than `nearest` that turn sharply: they come from rounding, not from
// a smooth curve. Those on either side of such a flaw are made to meet, also across the seam of a closed
// path.
QvBulgePath mergeVerticesForOffset(const QvBulgePath& path, double nearest);
// Makes one line of those that follow each other in one direction, unless a joint lies more than `deviation`
// aside of it.
QvBulgePath mergeLinesForOffset(const QvBulgePath& path, double deviation);

// A step of the border of all that is too near to a closed path, on its left.
struct QvOffsetStep {
  QvBulgeSegment segment;
  uint32_t curve;  // for `movedCurve`; `QvRingCorner::kNoCurve` for a step that is no part of the offset
};
// Tells of each segment of a path whether it is part of a halt: a place where an open path goes to and fro.
std::vector<bool> haltsOf(const QvBulgePath& path, double distance);
// The path with a way around each halt of many steps in place of these. `areHalts` becomes that of its edges.
QvBulgePath withHullsOfHalts(const QvBulgePath& path, std::vector<bool>& areHalts);
// Tells of each segment of a path whether it comes from ends that don't quite meet, or from a halt. The
// offset lies on the left.
std::vector<bool> strayEdgesOf(const QvBulgePath& path, double distance, std::vector<bool> areHalts);
// Cuts stray edges off the ends of an open path, and appends them to `loops`, there and back.
void cutStrayEnds(QvBulgePath& path, double distance, std::vector<QvBulgePath>& loops);
// Moves the segments of a closed path to the left, each joined with the next. Only the first `kept` segments
// have sharp corners, and of them not the stray ones; the others are round. An open source goes there and
// back: then `kept` is where it turns.
std::vector<QvOffsetStep> offsetSteps(const QvBulgePath& path, size_t kept, const std::vector<bool>& areStray,
                                      bool isOpen, const QvOffsetMeasures& measures);
// Where several arcs of the border lie on each other, lets all but the first one keep clear of it, within
// what is too near. None of them may be longer than an eighth of a turn.
void sinkCoveredArcs(std::vector<QvOffsetStep>& border, const QvOffsetMeasures& measures);
// The part of the path that a curve of its border was moved from, or the vertex.
using QvFootOfCurve = std::function<QvBulgeSegment(uint32_t curve)>;
// Closed paths that together have the outlines of a border, but few of its loops. Some outlines come in
// addition, deep inside of what is too near. The corners are moved by a few times `shake` at most.
std::vector<QvRing> withoutLoops(const QvRing& border, const QvFootOfCurve& footOf, double distance,
                                 double shake);
// A segment of the path moved to the left (even numbers), or the arc around the vertex after it (odd ones).
QvBulgeSegment movedCurve(const QvBulgePath& path, uint32_t curve, double distance);
// The outlines of what keeps the distance on the left of the source, and on both sides of the loops that were
// cut off it. Of a closed source the left is the inside or the outside. Where it crosses itself, that tells
// which outlines count.
std::vector<QvBulgePath> offsetOutlines(const QvBulgePath& source, bool isInwards,
                                        const std::vector<QvBulgePath>& loops,
                                        const QvOffsetMeasures& measures);
