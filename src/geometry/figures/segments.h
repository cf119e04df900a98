#pragma once

#include <algorithm>
#include <initializer_list>

#include "geometry/basics/values.h"

// Straight pieces between two points, as display, selection and intersection cut them.

// How far `segmentIntersect2d` lets a segment end before the other one. The curve algorithms read it too.
inline double intersectionTolerance = 1e-11;

// Replaces `intersectionTolerance` for a scope.
class CQvExGeoTol {
 public:
  explicit CQvExGeoTol(double value) { intersectionTolerance = value; }
  ~CQvExGeoTol() { intersectionTolerance = before_; }
  CQvExGeoTol(const CQvExGeoTol&) = delete;
  CQvExGeoTol& operator=(const CQvExGeoTol&) = delete;

 private:
  const double before_ = intersectionTolerance;
};

// How far rounding may have moved a point that was computed from these.
double roundingAt(std::initializer_list<KyGePoint2d> points);

// The largest cross product of two steps that counts as none: `tolerance` for steps of length 1 and more,
// less of it for shorter ones, but never less than rounding makes of it. `size` is what the product is
// compared with, a length or the product of two; `lengths` is the sum of the steps' lengths.
inline double flatArea(double tolerance, double size, double rounding, double lengths) {
  return std::max(tolerance * std::min(1.0, size), rounding * lengths);
}

// Cuts a segment to what lies in a rectangle, border included. False, with no sensible output, when that is
// nothing.
bool clipSegmentToRect(const KyGePoint2d& start, const KyGePoint2d& end, const KyGePoint2d& rectMin,
                       const KyGePoint2d& rectMax, KyGePoint2d& clippedStart, KyGePoint2d& clippedEnd);

// The point where the segment p1 to p2 crosses p3 to p4. False, with `crossing` untouched, when they don't
// cross or are parallel.
bool segmentIntersect2d(const KyGePoint2d& p1, const KyGePoint2d& p2, const KyGePoint2d& p3,
                        const KyGePoint2d& p4, KyGePoint2d& crossing);
