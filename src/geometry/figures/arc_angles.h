#pragma once

#include <cstdint>

#include "geometry/basics/values.h"

// Arcs as entities store them: by absolute angles, counter-clockwise. Whole turns count as `kStoredTurn`
// here.
namespace QvT {

// False for infinities, for what is no number and for numbers too small to keep all their digits.
bool isNormalOrZero(double value);

// Brings `start` into the first turn, both its ends included, and `end` into the turn after it. An angle
// that isn't normal or lies beyond 1e6 becomes 0; if that is `start`, `end` stays as it is.
void normalizeArcAngles(double& start, double* end = nullptr);
// Brings `start` and `end` into a turn as `normalizeArcAngles` does, but with whole turns at full precision:
// for directions of texts, dimensions and hatches.
void normalizeAngle(double& start, double* end = nullptr);

// The angle of a vector from the X axis, from -pi to pi.
double angleOfVector(double y, double x);

// The two points where circles meet: the first one lies on the left, seen from `a` to `b`. Touching circles
// give the same point twice, and so do those that miss each other by no more than `slack`. False, with both
// points untouched, when the circles don't meet or have the same center.
bool intersectCircles(const KyGePoint2d& a, double aRadius, const KyGePoint2d& b, double bRadius,
                      double slack, KyGePoint2d& p1, KyGePoint2d& p2);

struct Arc {
  KyGePoint2d center;
  double radius, start, end;
};
// The two points where the circles of arcs meet, and which arc has which point: bits 1 and 2 tell that the
// first point lies on `a` and on `b`, 4 and 8 the same of the second. -1 when the circles don't meet.
int32_t intersectArcArc(const Arc& a, const Arc& b, KyGePoint2d& p1, KyGePoint2d& p2);
// `intersectArcArc` for plain numbers.
inline int32_t intersectArcArc(double ax, double ay, double aRadius, double aStart, double aEnd, double bx,
                               double by, double bRadius, double bStart, double bEnd, double& x1, double& y1,
                               double& x2, double& y2) {
  KyGePoint2d p1(x1, y1), p2(x2, y2);
  const int32_t found =
      intersectArcArc({{ax, ay}, aRadius, aStart, aEnd}, {{bx, by}, bRadius, bStart, bEnd}, p1, p2);
  x1 = p1.x, y1 = p1.y, x2 = p2.x, y2 = p2.y;
  return found;
}

}  // namespace QvT

inline bool isFiniteDouble(double value) { return QvT::isNormalOrZero(value); }
