/*
 * Finds where lines, segments and planes meet, and decides whether a meeting point beyond a
 * segment's end still counts. For two segments the cheap answers come first: a common end, then a
 * segment that is only a point. The rest are lengthened slightly, crossed, and the result is moved
 * onto an original end where one fits. Ends that were passed are expressed as `Extend` bits, so
 * that a mask can permit or refuse them.
 */
#include "geometry/figures/line_intersection.h"

#include "geometry/basics/line_crossing.h"
#include "geometry/figures/segments.h"
#include "geometry/kernel/kernel_line.h"

namespace {

using namespace CQvGeometry;

// The end of a segment beyond which a point of its line lies, as `Extend` has it for the first segment; 0 for
// a point between both ends. `slack` makes the segment longer.
int32_t passedEnd(const KyGePoint2d& point, const KyGePoint2d& start, const KyGePoint2d& end, double slack) {
  const double toStart = point.distanceTo(start), toEnd = point.distanceTo(end);
  // On a segment from 0 to 10, a point at 12 is 12 from the start and 2 from the end; 12 exceeds
  // 10, so the farther start means that the end was passed.
  if (std::max(toStart, toEnd) <= start.distanceTo(end) + slack) return 0;
  return toStart > toEnd ? beyondFirstEnd : beyondFirstStart;
}

void lengthen(KyGePoint2d& start, KyGePoint2d& end, double length) {
  const KyGeVector2d beyond = (end - start).normal() * length;
  start -= beyond;
  end += beyond;
}

// The crossing of the lines through p1, p2 and p3, p4, unless it lies beyond an end that isn't in `extend`.
bool intersectExtended(const KyGePoint2d& p1, const KyGePoint2d& p2, const KyGePoint2d& p3,
                       const KyGePoint2d& p4, int32_t extend, double tolerance, KyGePoint2d& crossing) {
  const KyGeVector2d a = p1 - p2, b = p3 - p4;
  const double lengthA = a.length(), lengthB = b.length(), rounding = roundingAt({p1, p2, p3, p4});
  const auto found =
      kgeCrossLines(p4, b, p2, a, flatArea(tolerance, lengthA * lengthB, rounding, lengthA + lengthB));
  if (!found) return false;

  crossing = p4 + b * found->onFirst;
  // Nearly parallel lines can cross so far away that the coordinates overflow.
  if (!std::isfinite(crossing.x + crossing.y)) return false;
  // Rounding moves it farther, the smaller the angle is.
  const double moved = rounding * lengthA * lengthB / std::abs(a.crossProduct(b));
  // `moved` is the rounding divided by the sine of the angle: at a sine of 0.01 it is a hundred
  // times the rounding.
  const double slack = std::max(10 * tolerance, 2 * moved);
  // The shift turns the bits of the first segment, 1 and 2, into those of the second, 4 and 8.
  // Each passed end must be allowed.
  const int32_t passed = passedEnd(crossing, p1, p2, slack) | passedEnd(crossing, p3, p4, slack) << 2;
  return (passed & ~extend) == 0;
}

}  // namespace

bool KyGeUtils::intersectLinePlane(const KyGePoint3d& planePoint, const KyGeVector3d& planeNormal,
                                   const KyGePoint3d& linePoint, const KyGeVector3d& lineDir, bool& onPlane,
                                   KyGePoint3d& result, const KyGeTol& tol) {
  const double distance = (planePoint - linePoint).dotProduct(planeNormal);
  const double slope = lineDir.dotProduct(planeNormal);
  const bool isParallel = std::abs(slope) < tol.equalVector();
  onPlane = isParallel && std::abs(distance) <= tol.equalPoint();
  // A quotient that overflows counts as no meeting, because `onPlane` is false whenever the slope
  // isn't negligible.
  if (isParallel || !std::isfinite(distance / slope)) return onPlane;
  result = linePoint + lineDir * (distance / slope);
  return true;
}

bool CQvGeometry::intersecLineAndLine(const KyGePoint3d& start1, const KyGePoint3d& end1,
                                      const KyGePoint3d& start2, const KyGePoint3d& end2, Intersect mode,
                                      KyGePoint3d& crossing, int32_t extend) {
  KyGePoint2d p1 = start1.convertXYPlanar2d(), p2 = end1.convertXYPlanar2d();
  KyGePoint2d p3 = start2.convertXYPlanar2d(), p4 = end2.convertXYPlanar2d();
  // Common ends are looked for before `mode` is checked, so they are found whatever it holds.
  if (p1 == p3 || p2 == p3) {
    crossing = start2;
    return true;
  }
  if (p1 == p4 || p2 == p4) {
    crossing = end2;
    return true;
  }
  // A segment without length meets the other only if it lies on it; `mode` and `extend` play no
  // part. `crossing` is written even when the answer is false.
  if (p1 == p2 || p3 == p4) {
    const KyGePoint2d& point = p3 == p4 ? p3 : p1;
    const KgeLineSeg segment = p3 == p4 ? KgeLineSeg(p1, p2) : KgeLineSeg(p3, p4);
    crossing = segment.closestPointTo(point);
    return crossing.convertXYPlanar2d() == point;
  }

  if (mode < Intersect::neither || mode > Intersect::both) return false;

  // Segments that end just before each other still meet.
  const double tolerance = KyGeContext::gTol.equalPoint();
  // Keeps the given ends, because the next two calls move the points and the last loop has to
  // compare with the real ones.
  const std::array ends{p1, p2, p3, p4};
  lengthen(p1, p2, 10 * tolerance);
  lengthen(p3, p4, 10 * tolerance);
  KyGePoint2d point;
  if (mode == Intersect::neither) {
    const CQvExGeoTol scope(tolerance);
    if (!segmentIntersect2d(p1, p2, p3, p4, point)) return false;
  } else {
    constexpr int32_t first = beyondFirstStart | beyondFirstEnd, second = beyondSecondStart | beyondSecondEnd;
    // Both `mode` and `extend` must permit an end: with `first`, an `extend` of 15 is cut down to
    // 3.
    const int32_t extendable = mode == Intersect::first    ? first
                               : mode == Intersect::second ? second
                                                           : first | second;
    if (!intersectExtended(p1, p2, p3, p4, extend & extendable, tolerance, point)) return false;
  }
  // An end that lies on the other segment is the crossing itself.
  const double near = 10 * std::max(tolerance, roundingAt({p1, p2, p3, p4}));
  for (size_t i = 0; i < ends.size(); ++i) {
    if (ends[i].distanceTo(point) > near) continue;
    // Ends 0 and 1 are tested against the segment that starts at 2, ends 2 and 3 against the one
    // at 0. Once an end is taken, later ones are compared with it.
    const size_t other = i < 2 ? 2 : 0;
    if (KgeLineSeg(ends[other], ends[other + 1]).isOn(ends[i], KyGeContext::gTol)) point = ends[i];
  }
  crossing.set(point.x, point.y, crossing.z);
  return true;
}

bool CQvGeometry::intersecLineAndLine(const KyGePoint2d& p1, const KyGePoint2d& p2, const KyGePoint2d& p3,
                                      const KyGePoint2d& p4, Intersect mode, KyGePoint2d& crossing,
                                      int32_t extend) {
  // A local result keeps a failed search from changing the caller's point.
  KyGePoint3d found;
  if (!intersecLineAndLine(p1.Point3d(), p2.Point3d(), p3.Point3d(), p4.Point3d(), mode, found, extend))
    return false;
  crossing = found.convertXYPlanar2d();
  return true;
}

bool CQvGeometry::IsAddIntersectPoint(const KyGePoint2d& start, const KyGePoint2d& end,
                                      const KyGePoint2d& point, int32_t extend) {
  constexpr int32_t anywhere = beyondSecondStart | beyondSecondEnd;
  if ((extend & anywhere) == anywhere) return true;
  // The answer is in the bits of the first segment, whichever segment the caller means.
  const int32_t passed = passedEnd(point, start, end, KyGeContext::gTol.equalPoint());
  return passed == 0 || (extend & passed) != 0;
}

void CQvGeometry::ClosestPointOnLine(double x1, double y1, double x2, double y2, double px, double py,
                                     double& outX, double& outY) {
  const KyGePoint2d start(x1, y1), end(x2, y2);
  // Stays 0 for equal points, which give no direction, so the foot is then the start. Otherwise it
  // isn't clamped, and the foot may lie beyond both points.
  double param = 0;
  if (!(start == end)) KgeLine(start, end).paramOf({px, py}, param);
  const KyGePoint2d foot = start + (end - start) * param;
  outX = foot.x;
  outY = foot.y;
}
