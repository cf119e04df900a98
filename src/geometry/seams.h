#pragma once

#include "geometry/basics/array.h"
#include "geometry/basics/values.h"

// What the public curves leave to the curve algorithms of a later room, which put themselves here. Without
// that room nothing is fitted.
class CurveAlgorithms {
 public:
  // Control points and knots, appended, of a cubic through the points. A zero tangent counts as none. False
  // when there is no such curve.
  virtual bool fitSpline(const KyArray<KyGePoint3d>& /*points*/, double /*tolerance*/,
                         const KyGeVector3d& /*startTangent*/, const KyGeVector3d& /*endTangent*/,
                         KyArray<KyGePoint3d>& /*controlPoints*/, KyArray<double>& /*knots*/) {
    return false;
  }
};

inline CurveAlgorithms noCurveAlgorithms;
inline CurveAlgorithms* curveAlgorithms = &noCurveAlgorithms;
