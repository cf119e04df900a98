#pragma once

#include "geometry/array.h"
#include "geometry/values.h"

class KyGeCurve2d;

// What the public curves leave to the curve algorithms of a later room, which put themselves here. Until then
// nothing is found, measured or fitted. All answer false, with the outputs untouched, when they can't.
class CurveAlgorithms {
 public:
  // The point of a NURBS nearest to `point`. After a false the curve searches by itself.
  virtual bool closestPointTo(const KyGeCurve2d& /*curve*/, const KyGePoint2d& /*point*/,
                              KyGePoint2d& /*closest*/) {
    return false;
  }
  // The length of any curve from its start to its point nearest to `point`.
  virtual bool distanceTo(const KyGeCurve2d& /*curve*/, const KyGePoint2d& /*point*/, double& /*distance*/) {
    return false;
  }
  // Control points and knots, appended, of a cubic through the points. A zero tangent counts as none.
  virtual bool fitSpline(const KyArray<KyGePoint3d>& /*points*/, double /*tolerance*/,
                         const KyGeVector3d& /*startTangent*/, const KyGeVector3d& /*endTangent*/,
                         KyArray<KyGePoint3d>& /*controlPoints*/, KyArray<double>& /*knots*/) {
    return false;
  }
};

inline CurveAlgorithms noCurveAlgorithms;
inline CurveAlgorithms* curveAlgorithms = &noCurveAlgorithms;
