#pragma once

#include "geometry/nurbs/nurbs_arrays.h"

// Changes to the knots of a NURBS that leave its shape as it is.

struct KgeKnotRequest {
  double param;
  int32_t copies;
};
// Inserts all knots in one pass. Each request is cut to what the knot lacks to being there as often as the
// degree. Parameters outside the curve are left out.
void refineKnots(KgeNurbsArrays& curve, std::span<const KgeKnotRequest> requests);

// The pieces from each of these parameters to the next, in whatever order they are given. Each begins and
// ends with degree + 1 equal knots. Parameters outside the curve count as its ends, those that fall together
// as one.
std::vector<KgeNurbsArrays> piecesBetween(KgeNurbsArrays curve, std::vector<double> params);
