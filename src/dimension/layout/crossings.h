#pragma once

#include <array>
#include <vector>

#include "dimension/text/text_box.h"
#include "geometry/figures/arc_angles.h"

// Where lines, arcs and circles of the plane meet: the angular layout asks it of its text, its arc and the
// lines that it measures.
namespace QvDim {

// Runs counter-clockwise from `start` to `end`.
struct Arc {
  KyGePoint3d center;
  double radius = 0, start = 0, end = kgeTurn;

  KyGePoint3d pointAt(double angle) const { return polarPoint(center, angle, radius); }
  // Whether the point lies in a direction from the center that the arc covers, at whatever distance.
  bool covers(const KyGePoint3d& point) const;
};

enum class CurveKind2d { kSegment, kArc, kCircle, kRay, kEndlessLine };

// A straight kind goes through the two points of `line`, a round one has its shape in `arc`. A ray begins at
// the start of `line`.
struct Curve2d {
  CurveKind2d kind;
  Segment line = {};
  Arc arc = {};

  bool isRound() const { return kind == CurveKind2d::kArc || kind == CurveKind2d::kCircle; }
};

// The two points where curves A and B would meet if they went on for ever. The bits of `code` say which of
// the points lies on which of the curves themselves.
struct Crossings {
  enum Bit : int { kFirstOnA = 1, kFirstOnB = 2, kSecondOnA = 4, kSecondOnB = 8 };
  static constexpr int kNone = -1;

  int code = kNone;
  std::array<KyGePoint3d, 2> points = {};

  bool isOnBoth(int index) const { return code != kNone && (code >> 2 * index & 3) == 3; }
};

// The point of an endless line that lies nearest to a given one, and whether it lies between the ends.
struct Projection {
  enum Place : int { kNoLine = -1, kBeyondEnds = 0, kBetweenEnds = 1 };

  Place place;
  KyGePoint3d foot;
  double distance;
};

// The direction of a vector, from just above -pi to pi, whatever the sign of a zero.
inline double angleOfComponents(double y, double x) { return QvT::angleOfVector(y, x); }
// Whether both run the same way along the axis in which `a` is longest.
bool sameDirectionOnMainAxis(const Segment& a, const Segment& b);
Projection projectPointOnLine(const KyGePoint3d& point, const Segment& line);
KyGePoint3d closestPointOnCurve2d(const KyGePoint3d& point, const Curve2d& curve);
// The box around an arc, from its lowest to its highest corner.
Segment arcBoundingBox(const Arc& arc);

// Where a line meets an arc, at the arc's height. A tangent has only the first point.
Crossings crossLineWithArc(const Segment& line, const Arc& arc);
// Where two arcs meet, at the height of `b`.
Crossings crossCircles(const Arc& a, const Arc& b);
// Where the upper, the right, the lower and the left edge of the box meet an arc.
std::array<Crossings, 4> crossBoxWithArc(const TextBox& box, const Arc& arc);
// The points where two curves meet, two at most. Curves that come as near to each other as the tolerance
// count as meeting.
std::vector<KyGePoint3d> crossCurves2d(const Curve2d& a, const Curve2d& b, double tolerance);

}  // namespace QvDim
