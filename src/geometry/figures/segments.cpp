/*
 * Cuts a segment to a rectangle and finds where two segments cross. Clipping narrows the segment
 * one border after the other, each cut working on the result of the last. The crossing test
 * compares cross products with limits that grow with the coordinates, so that rounding far from
 * the origin doesn't decide the answer.
 */
#include "geometry/figures/segments.h"

#include <cfloat>
#include <cmath>

namespace {

// Cuts off what lies beyond one side of a rectangle: where `sign` * coordinate is larger than `sign` *
// `border`. False when nothing is left.
bool cutAt(int axis, double border, double sign, KyGePoint2d& start, KyGePoint2d& end) {
  // A `sign` of -1 turns a lower border into an upper one: for border 2, coordinate 1 is out
  // because -1 > -2.
  const bool startIsOut = sign * start[axis] > sign * border, endIsOut = sign * end[axis] > sign * border;
  if (startIsOut == endIsOut) return !startIsOut;
  const KyGePoint2d& inside = startIsOut ? end : start;
  KyGePoint2d& outside = startIsOut ? start : end;
  // One end is out and the other isn't, so the divisor can't be zero.
  const double part = (border - inside[axis]) / (outside[axis] - inside[axis]);
  // Never leaves the segment, not even by rounding, so that no cut undoes the one before.
  outside[1 - axis] = std::lerp(inside[1 - axis], outside[1 - axis], part);
  outside[axis] = border;
  return true;
}

// Whether `area` lies between 0 and `whole`, which may be negative.
bool isPartOf(double area, double whole, double tolerance) {
  const double sign = whole < 0 ? -1 : 1;
  return sign * area >= -tolerance && sign * (area - whole) <= tolerance;
}

}  // namespace

double roundingAt(std::initializer_list<KyGePoint2d> points) {
  double largest = 0;
  for (const KyGePoint2d& point : points) largest = std::max({largest, std::abs(point.x), std::abs(point.y)});
  // Coordinates around 1e6 give about 1.8e-9.
  return 8 * DBL_EPSILON * largest;
}

bool clipSegmentToRect(const KyGePoint2d& start, const KyGePoint2d& end, const KyGePoint2d& rectMin,
                       const KyGePoint2d& rectMax, KyGePoint2d& clippedStart, KyGePoint2d& clippedEnd) {
  clippedStart = start;
  clippedEnd = end;
  // One infinite or NaN coordinate spoils the sum, so a single test finds it.
  if (!std::isfinite(start.x + start.y + end.x + end.y)) return false;
  for (const int axis : {0, 1}) {
    if (!cutAt(axis, rectMin[axis], -1, clippedStart, clippedEnd)) return false;
    if (!cutAt(axis, rectMax[axis], 1, clippedStart, clippedEnd)) return false;
  }
  return true;
}

bool segmentIntersect2d(const KyGePoint2d& p1, const KyGePoint2d& p2, const KyGePoint2d& p3,
                        const KyGePoint2d& p4, KyGePoint2d& crossing) {
  for (const int axis : {0, 1}) {
    if (std::max(p1[axis], p2[axis]) < std::min(p3[axis], p4[axis])) return false;
    if (std::max(p3[axis], p4[axis]) < std::min(p1[axis], p2[axis])) return false;
  }
  const KyGeVector2d a = p2 - p1, b = p3 - p4, between = p1 - p3;
  const double lengthA = a.length(), lengthB = b.length(), rounding = roundingAt({p1, p2, p3, p4});
  const auto flat = [rounding](double size, double lengths) {
    return flatArea(intersectionTolerance, size, rounding, lengths);
  };
  // onA / whole is the part of the way from p1 to p2. For (0, 0) to (4, 0) and (1, -1) to (1, 3)
  // it is 4 / 16, which puts the crossing at (1, 0).
  const double whole = b.crossProduct(a), onA = between.crossProduct(b), onB = a.crossProduct(between);
  // Written as a negation so that NaN counts as parallel too.
  if (!(std::abs(whole) > flat(lengthA * lengthB, lengthA + lengthB))) return false;
  if (!isPartOf(onA, whole, flat(lengthB, lengthB))) return false;
  if (!isPartOf(onB, whole, flat(lengthA, lengthA))) return false;
  crossing = p1 + a * (onA / whole);
  return true;
}
