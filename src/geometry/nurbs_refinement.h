#pragma once

#include "geometry/nurbs_arrays.h"

// Changes to the knots of a NURBS that leave its shape as it is.

struct KgeKnotRequest {
  double param;
  int32_t copies;
};
// Inserts all knots in one pass. Each request is cut to what the knot lacks: the degree inside the curve, one
// more at its ends. Parameters outside the curve are left out.
void refineKnots(KgeNurbsArrays& curve, std::span<const KgeKnotRequest> requests);

// Cuts the curve down to the piece between two parameters, with degree + 1 equal knots at both ends. False,
// with nothing changed, when `from` lies behind `to` or either outside the curve.
bool trimToParams(KgeNurbsArrays& curve, double from, double to);

// Ends the curve at degree + 1 equal knots: drops what is more than that at the start, and all behind the
// first such run after it, with the control points that belong there.
void stripEndKnots(KgeNurbsArrays& curve);

// False, with both pieces untouched, unless `param` lies inside the curve and is no break in it.
bool splitArrays(const KgeNurbsView& curve, double param, KgeNurbsArrays& left, KgeNurbsArrays& right);
