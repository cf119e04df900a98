#pragma once

#include <array>
#include <vector>

#include "dimension/text/text_box.h"
#include "geometry/figures/arc_angles.h"

// Where lines, arcs and circles of the plane meet: the angular layout asks it of its text, its arc and the
// lines that it measures.
namespace QvDim {

// Counter-clockwise.
struct Arc {
  KyGePoint3d center;
  double radius = 0, start = 0, end = kgeTurn;

  KyGePoint3d pointAt(double angle) const { return polarPoint(center, angle, radius); }
  // Whether it lies in a direction from the center that the arc covers.
  bool covers(const KyGePoint3d& point) const;
};

enum class CurveKind2d { kSegment, kArc, kCircle, kRay, kEndlessLine };

// Straight kinds go through two points.
struct Curve2d {
  CurveKind2d kind;
  Segment line = {};
  Arc arc = {};

  bool isRound() const { return kind == CurveKind2d::kArc || kind == CurveKind2d::kCircle; }
};

// The two points where curves meet when they go on for ever, and which of the curves has which.
struct Crossings {
  enum Bit : int { kFirstOnA = 1, kFirstOnB = 2, kSecondOnA = 4, kSecondOnB = 8 };
  static constexpr int kNone = -1;

  int code = kNone;
  std::array<KyGePoint3d, 2> points = {};

  bool isOnBoth(int index) const { return code != kNone && (code >> 2 * index & 3) == 3; }
};

struct Projection {
  enum Place : int { kNoLine = -1, kBeyondEnds = 0, kBetweenEnds = 1 };

  Place place;
  KyGePoint3d foot;
  double distance;
};

// From just above -pi to pi, whatever the sign of a zero.
inline double angleOfComponents(double y, double x) { return QvT::angleOfVector(y, x); }
// Along the axis in which the first is longest.
bool sameDirectionOnMainAxis(const Segment& a, const Segment& b);
Projection projectPointOnLine(const KyGePoint3d& point, const Segment& line);
KyGePoint3d closestPointOnCurve2d(const KyGePoint3d& point, const Curve2d& curve);
// From its lowest to its highest corner.
Segment arcBoundingBox(const Arc& arc);

// A tangent has only the first point. Points lie at the height of the arc, or of the second one.
Crossings crossLineWithArc(const Segment& line, const Arc& arc);
Crossings crossCircles(const Arc& a, const Arc& b);
// The upper, right, lower and left edge.
std::array<Crossings, 4> crossBoxWithArc(const TextBox& box, const Arc& arc);
// Two at most. What comes as near as the tolerance counts as meeting.
std::vector<KyGePoint3d> crossCurves2d(const Curve2d& a, const Curve2d& b, double tolerance);

}  // namespace QvDim
