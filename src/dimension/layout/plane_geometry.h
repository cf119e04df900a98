#pragma once

#include <optional>

#include "geometry/basics/turns.h"
#include "geometry/basics/values.h"

// The small geometry of the layouts. It works in x and y, and carries z along. Angles are in radians.
namespace QvDim {

inline constexpr double kHalfTurn = kgeTurn / 2, kQuarterTurn = kgeTurn / 4;

// Lengths, coordinates and angles up to this count as none.
inline constexpr double kNothing = 1e-11;
constexpr bool isZero(double value) { return QvT::IsZero(value, kNothing); }

// More than what rounding does to a point of such coordinates.
inline double roundingAt(const KyGePoint3d& point) { return kNothing * (1 + point.asVector().length()); }

struct Segment {
  KyGePoint3d start, end;

  KyGePoint3d middle() const { return start + (end - start) / 2; }
};

// From 0 up to, not including, a full turn. What falls short of one by next to nothing is 0.
double foldAngle(double angle);
bool anglesEqualModTurn(double a, double b, double tolerance);

KyGeVector3d directionOf(double angle);
KyGePoint3d polarPoint(const KyGePoint3d& base, double angle, double distance);
// The direction from one point to the other, folded; 0 when they are equal.
double pointAngle2d(const KyGePoint3d& from, const KyGePoint3d& to);
inline double pointDistance3d(const KyGePoint3d& a, const KyGePoint3d& b) { return a.distanceTo(b); }
// Each coordinate by its ratio, or by its size where that of `q` is below the tolerance.
bool pointsEqualRelative(const KyGePoint3d& p, const KyGePoint3d& q, double tolerance);

enum LineCrossing : int { kParallel = -1, kOnNeither = 0, kOnFirst = 1, kOnSecond = 2, kOnBoth = 3 };
// Where the endless lines meet, and which of the segments have that point.
LineCrossing intersectLines2d(const Segment& a, const Segment& b, KyGePoint3d& point);
// The same for lines at one height. None for parallel lines, and for those without a length.
std::optional<KyGePoint3d> intersectLines(const Segment& a, const Segment& b, bool onBothSegments);

}  // namespace QvDim
