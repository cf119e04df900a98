#pragma once

#include "geometry/nurbs_arrays.h"

struct KgeNearestPoint {
  double param;
  double distance;
};

// The point of the curve nearest to `target` among those between two parameters. No other one is nearer by
// more than `tolerance`. Gives up after 10,000 pieces of the curve, and answers the best so far.
KgeNearestPoint kgeClosestPointSearch(const KgeNurbsView& curve, double from, double to,
                                      const KyGePoint3d& target, double tolerance);
