#pragma once

#include "geometry/curves/curve2d.h"
#include "geometry/kernel/kernel_arc.h"

// A circular arc. Its angles are counted from `refVec`, in the arc's own sense.
class KyGeCircArc2d : public KyGeCurve2dOver<KyGeCircArc2d, KgeCircArc> {
 public:
  // The unit circle.
  KyGeCircArc2d() = default;
  // The arc from the first point through the second to the third.
  KyGeCircArc2d(const KyGePoint2d& p1, const KyGePoint2d& p2, const KyGePoint2d& p3)
      : KyGeCurve2dOver(KgeCircArc(p1, p2, p3)) {}
  // `bulge` is the tangent of a quarter of the included angle, positive when the arc runs counter-clockwise,
  // or, with `isHeight`, the height of the arc over the middle of its chord. An arc without bulge becomes a
  // very flat one, one between equal points a very small one.
  KyGeCircArc2d(const KyGePoint2d& start, const KyGePoint2d& end, double bulge, bool isHeight = false);
  // The whole circle.
  KyGeCircArc2d(const KyGePoint2d& center, double radius) : KyGeCurve2dOver(KgeCircArc(center, radius)) {}
  KyGeCircArc2d(const KyGePoint2d& center, double radius, double startAng, double endAng,
                const KyGeVector2d& refVec = KyGeVector2d::kXAxis, bool isClockWise = false)
      : KyGeCurve2dOver(KgeCircArc(center, radius, startAng, endAng, refVec, isClockWise)) {}

  KyGePoint2d center() const { return kernel_.center(); }
  double radius() const { return kernel_.radius(); }
  KyGeVector2d refVec() const { return kernel_.majorAxis(); }
  KyGeVector2d majorAxis() const { return kernel_.majorAxis(); }
  bool isClockWise() const { return kernel_.isClockwise(); }
  double startAng() const { return kernel_.startParam(); }
  double endAng() const { return kernel_.endParam(); }
  KyGePoint2d startPoint() const { return kernel_.evalPoint(kernel_.startParam()); }
  KyGePoint2d endPoint() const { return kernel_.evalPoint(kernel_.endParam()); }
  // The angles of the arc from the X axis, counter-clockwise whatever its sense. `start` lies in the first
  // turn, `end` not below it; a whole circle is from 0 to a full turn.
  void getAbsoluteAngles(double& start, double& end) const;

  KyGeBoundBlock2d orthoBoundBlock() const override { return kernelBox(); }

  // The points where lines from `point` touch the whole circle: none and false for a point inside, `point`
  // itself for one on it.
  bool getTangentPoint(const KyGePoint2d& point, int& count, KyGePoint2d& p1, KyGePoint2d& p2) const;

  // The common points with another arc. `count` is 0, 1 or 2, the answer whether there is any point. Touching
  // circles give the same point twice. Curves that miss each other by no more than `equalPoint` still meet.
  bool intersectWith(const KyGeCircArc2d& other, int& count, KyGePoint2d& p1, KyGePoint2d& p2,
                     const KyGeTol& tol = KyGeContext::gTol) const;
  // The common points with a straight curve. False for any other, with `count` untouched.
  bool intersectWith(const KyGeCurve2d& other, int& count, KyGePoint2d& p1, KyGePoint2d& p2,
                     const KyGeTol& tol = KyGeContext::gTol) const;
};

// The middle of the arc with this bulge; `start` when both points are equal. Always true.
bool getBulgeArcMidPoint(const KyGePoint2d& start, const KyGePoint2d& end, double bulge, KyGePoint2d& middle);
// The bulge of the arc through three points, 0 for a straight line. False, with 0, when there is no such arc.
bool calcBulgeFrom3Points(const KyGePoint2d& start, const KyGePoint2d& middle, const KyGePoint2d& end,
                          double& bulge);
