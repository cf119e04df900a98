#pragma once

#include "geometry/nurbs/nurbs_arrays.h"

// Changes to the knots of a NURBS that leave its shape as it is. A parameter within `tol` of a knot stands
// for it.

struct KgeKnotRequest {
  double param;
  int32_t copies;
};
// Inserts all knots in one pass. Each request is cut to what the knot lacks to being there as often as the
// degree. Parameters outside the curve are left out.
void refineKnots(KgeNurbsArrays& curve, std::span<const KgeKnotRequest> requests, double tol = kgeKnotTol);

// The pieces from each of these parameters to the next, in whatever order they are given. Each begins and
// ends with degree + 1 equal knots. Parameters outside the curve count as its ends, those that fall together
// as one.
std::vector<KgeNurbsArrays> piecesBetween(KgeNurbsArrays curve, std::vector<double> params,
                                          double tol = kgeKnotTol);

// Cuts the curve to what lies between two parameters. False, with nothing changed, when that is nothing or
// they reach beyond the curve.
bool trimToParams(KgeNurbsArrays& curve, double from, double to, double tol);
// Gives the curve exactly degree + 1 equal knots at both ends, whether it had fewer or more.
bool clampCurve(KgeNurbsArrays& curve, double tol);
// The piece between two parameters, as far as these lie on the curve. False, with `piece` untouched, when
// that is nothing.
bool extractPiece(const KgeNurbsArrays& curve, double from, double to, KgeNurbsArrays& piece, double tol);
// Cuts the curve in two. False, with both parts untouched, unless the parameter lies inside the curve.
bool splitArrays(const KgeNurbsArrays& curve, double param, KgeNurbsArrays& left, KgeNurbsArrays& right,
                 double tol);
