#pragma once

#include <initializer_list>

#include "geometry/values.h"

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

// Up to where the area between two steps, their cross product, counts as none: a tolerance for steps of
// length 1 and more, less of it for shorter ones, and never less than what rounding makes of coordinates as
// large as those of `points`.
class FlatArea {
 public:
  FlatArea(double tolerance, std::initializer_list<KyGePoint2d> points);
  // `size` is what the area is compared with: a length, or the product of two. `lengths` is the sum of the
  // steps' lengths.
  double limit(double size, double lengths) const;

 private:
  double tolerance_, rounding_;
};

// The part of a segment that lies in a rectangle, border included. False, with no sensible output, when none
// does.
bool clipSegmentToRect(const KyGePoint2d& start, const KyGePoint2d& end, const KyGePoint2d& rectMin,
                       const KyGePoint2d& rectMax, KyGePoint2d& clippedStart, KyGePoint2d& clippedEnd);

// Where the segment p1 to p2 crosses p3 to p4. False, with `crossing` untouched, when it doesn't or they are
// parallel.
bool segmentIntersect2d(const KyGePoint2d& p1, const KyGePoint2d& p2, const KyGePoint2d& p3,
                        const KyGePoint2d& p4, KyGePoint2d& crossing);
