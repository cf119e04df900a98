/*
 * Does the plane arithmetic that the layouts share: folding and comparing angles, stepping from a
 * point in a direction, and crossing two lines. Angles are brought into one turn by `foldAngle`,
 * on which the reading test and `pointAngle2d` rely. `intersectLines` adds conditions on height
 * and segments to the result of `intersectLines2d`, which itself asks `liesOn` for each segment.
 */
#include "dimension/layout/plane_geometry.h"

#include <cmath>

#include "geometry/basics/line_crossing.h"

namespace QvDim {

namespace {

// Whether a point of the segment's endless line lies between its ends, by the coordinate in which the segment
// is longer.
bool liesOn(const Segment& segment, const KyGePoint3d& point) {
  constexpr double kAreaSlack = 1e-7;  // an area: the product of the distances from both ends
  const KyGeVector3d along = segment.end - segment.start;
  const int axis = std::abs(along.x) > std::abs(along.y) ? 0 : 1;
  // The product is negative between the ends and positive beyond them. Being an area, the slack
  // shrinks with length: a segment 10 long accepts a point about 1e-8 past its end.
  return (point[axis] - segment.start[axis]) * (point[axis] - segment.end[axis]) <= kAreaSlack;
}

}  // namespace

double foldAngle(double angle) {
  angle = std::fmod(angle, kgeTurn);
  if (angle < 0) angle += kgeTurn;
  // Adding 0.0 turns a negative zero, which `fmod` returns for -0.0, into a plain 0.
  return angle < kgeTurn - kDimensionZero ? angle + 0.0 : 0;
}

bool anglesEqualModTurn(double a, double b, double tolerance) {
  // The remainder is the difference nearest to 0, so 0.001 and a full turn less 0.001 differ by
  // 0.002.
  return QvT::IsZero(std::remainder(a - b, kgeTurn), tolerance);
}

bool readsBackwards(double angle) {
  // Shifts the limits by the slack, so that a text a hair past straight up still reads forwards,
  // while straight down counts as backwards.
  angle = foldAngle(angle) - kSameDirection;
  return kQuarterTurn < angle && angle < 3 * kQuarterTurn;
}

KyGeVector3d directionOf(double angle) { return {std::cos(angle), std::sin(angle), 0}; }

KyGePoint3d polarPoint(const KyGePoint3d& base, double angle, double distance) {
  return base + directionOf(angle) * distance;
}

double pointAngle2d(const KyGePoint3d& from, const KyGePoint3d& to) {
  const KyGeVector3d step = to - from;
  return isZero(step.x) && isZero(step.y) ? 0 : foldAngle(std::atan2(step.y, step.x));
}

bool pointsEqualRelative(const KyGePoint3d& p, const KyGePoint3d& q, double tolerance) {
  const auto isEqual = [tolerance](double a, double b) {
    return std::abs(b) <= tolerance ? std::abs(a) <= tolerance : std::abs(a / b - 1) < tolerance;
  };
  return isEqual(p.x, q.x) && isEqual(p.y, q.y) && isEqual(p.z, q.z);
}

LineCrossing intersectLines2d(const Segment& a, const Segment& b, KyGePoint3d& point) {
  constexpr double kLeastCrossProduct = 1e-10;
  const KyGeVector3d alongA = a.end - a.start, alongB = b.end - b.start;
  const auto found = kgeCrossLines(a.start, alongA, b.start, alongB, std::nextafter(kLeastCrossProduct, 0));
  if (!found) return kParallel;
  point = a.start + alongA * found->onFirst;
  const auto crossing = static_cast<LineCrossing>(liesOn(a, point) + 2 * liesOn(b, point));
  // The height is that of the first line only when the point lies on the first segment alone;
  // otherwise the second line gives it.
  if (crossing != kOnFirst) point.z = b.start.z + alongB.z * found->onSecond;
  return crossing;
}

std::optional<KyGePoint3d> intersectLines(const Segment& a, const Segment& b, bool onBothSegments) {
  KyGePoint3d point;
  if (!isZero(a.start.z - b.start.z)) return {};
  const LineCrossing crossing = intersectLines2d(a, b, point);
  if (crossing == kParallel || (onBothSegments && crossing != kOnBoth)) return {};
  return point;
}

}  // namespace QvDim
