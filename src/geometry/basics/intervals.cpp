/*
 * Compares and intersects ranges that may lack a bound on either side. The intersection turns a
 * missing bound into an infinity so that plain minimum and maximum work, while the comparisons
 * look at the flags first.
 */
#include "geometry/basics/intervals.h"

#include <algorithm>
#include <limits>

namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();

double lowerOf(const KyGeInterval& range) { return range.isLowerBounded ? range.lower : -kInfinity; }
double upperOf(const KyGeInterval& range) { return range.isUpperBounded ? range.upper : kInfinity; }

// When both lack the bound, the stored numbers are not looked at.
bool boundsEqual(bool aCounts, double a, bool bCounts, double b, double tolerance) {
  return aCounts == bCounts && (!aCounts || QvT::IsEqual(a, b, tolerance));
}

}  // namespace

bool intervalsEqual(const KyGeInterval& a, const KyGeInterval& b) {
  return a.isUpperBounded == b.isUpperBounded && a.isLowerBounded == b.isLowerBounded &&
         KyGe::isSameNumber(a.upper, b.upper) && KyGe::isSameNumber(a.lower, b.lower);
}

bool intersectIntervals(const KyGeInterval& a, const KyGeInterval& b, KyGeInterval& common) {
  if (!a.isLowerBounded && !b.isLowerBounded) return false;
  if (!a.isUpperBounded && !b.isUpperBounded) return false;
  // Worked out before `common` is written, as that may be `a` or `b`. Ranges that only touch, such
  // as 0 to 2 and 2 to 5, give 2 to 2.
  const double lower = std::max(lowerOf(a), lowerOf(b)), upper = std::min(upperOf(a), upperOf(b));
  if (!(lower <= upper)) return false;
  common.set(lower, upper);
  common.isLowerBounded = common.isUpperBounded = true;
  return true;
}

bool lowerBoundsEqual(const KyGeInterval& a, const KyGeInterval& b) {
  return boundsEqual(a.isLowerBounded, a.lower, b.isLowerBounded, b.lower,
                     std::max(a.tolerance, b.tolerance));
}

bool upperBoundsEqual(const KyGeInterval& a, const KyGeInterval& b) {
  return boundsEqual(a.isUpperBounded, a.upper, b.isUpperBounded, b.upper,
                     std::max(a.tolerance, b.tolerance));
}
