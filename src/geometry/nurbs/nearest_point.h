#pragma once

#include "geometry/nurbs/nurbs_arrays.h"

struct KgeNearestPoint {
  double param;
  double distance;
};

// The point of the curve nearest to `target` among those between two parameters. No other one is nearer by
// more than `tolerance` or, with `useFactor`, by more than a tenth. Gives up after 10,000 pieces of the
// curve, and answers the best so far.
KgeNearestPoint kgeClosestPointSearch(const KgeNurbsView& curve, double from, double to,
                                      const KyGePoint3d& target, double tolerance, bool useFactor = false);
// Whether the nearest point of the curve is nearer than `equalPoint`; `param` becomes its parameter in any
// case. Without a range the whole curve is searched.
bool kgeClosestParamSearch(const KgeNurbsView& curve, const KyGePoint3d& target, double& param,
                           const KyGeInterval* range, const KyGeTol& tol);
