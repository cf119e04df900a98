#pragma once

#include <optional>

#include "geometry/basics/turns.h"
#include "geometry/basics/values.h"

// The small geometry of the layouts. It works in x and y, and carries z along. Angles are in radians.
namespace QvDim {

inline constexpr double kHalfTurn = kgeTurn / 2, kQuarterTurn = kgeTurn / 4;

// The lengths, coordinates and angles of dimensions up to this count as none.
inline constexpr double kDimensionZero = 1e-11;
constexpr bool isZero(double value) { return QvT::IsZero(value, kDimensionZero); }

// A distance that is larger than what rounding does to the coordinates of this point.
inline double roundingAt(const KyGePoint3d& point) {
  return kDimensionZero * (1 + point.asVector().length());
}

// Directions that differ by less look the same, and no layout tells them apart. Coordinates are rounded in
// drawings far from the origin, and by those who type them.
inline constexpr double kSameDirection = 1e-3;

struct Segment {
  KyGePoint3d start, end;

  KyGePoint3d middle() const { return start + (end - start) / 2; }
};

// The same direction as an angle from 0 up to, not including, a full turn. An angle that falls short of a
// full turn by no more than `kDimensionZero` is 0.
double foldAngle(double angle);
bool anglesEqualModTurn(double a, double b, double tolerance);

// Whether a text along this direction is upside down: it reads from above or from the left. One that runs
// straight up isn't, and one that runs straight down is.
bool readsBackwards(double angle);

KyGeVector3d directionOf(double angle);
KyGePoint3d polarPoint(const KyGePoint3d& base, double angle, double distance);
// The direction from one point to the other, folded; 0 when they are equal.
double pointAngle2d(const KyGePoint3d& from, const KyGePoint3d& to);
inline double pointDistance3d(const KyGePoint3d& a, const KyGePoint3d& b) { return a.distanceTo(b); }
// Compares each coordinate by its ratio to that of `q`. Where that of `q` lies within the tolerance of 0,
// that of `p` must do so too.
bool pointsEqualRelative(const KyGePoint3d& p, const KyGePoint3d& q, double tolerance);

enum LineCrossing : int { kParallel = -1, kOnNeither = 0, kOnFirst = 1, kOnSecond = 2, kOnBoth = 3 };
// Where the endless lines through two segments meet, and which of the segments have that point. `point` is
// left alone by parallel lines.
LineCrossing intersectLines2d(const Segment& a, const Segment& b, KyGePoint3d& point);
// Where the endless lines through two segments of one height meet. Nothing for other segments, for parallel
// ones, and with `onBothSegments` when the point doesn't lie on both.
std::optional<KyGePoint3d> intersectLines(const Segment& a, const Segment& b, bool onBothSegments);

}  // namespace QvDim
