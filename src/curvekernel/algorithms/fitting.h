#pragma once

#include "curvekernel/basics/linear_systems.h"
#include "curvekernel/curves/nurbs.h"

// Splines that follow another curve, or run through points. Each is the solution of a system of equations
// with a row for every control point: at a parameter where that point counts most, the spline must meet its
// target.

// Moves `count` control points from `offset` on, so that `target` meets `source` at the parameter where each
// of them counts most: the mean of its inner knots.
int interpolateAtGreville(QvBaseNurbsCurve& target, const QvBaseCurve& source, int offset, int count);

// The periodic cubic that runs through each point at its knot. The first point is repeated at the end, where
// the period stands for its knot.
int fitClosedCubic(const QvBaseGeoKnots& knots, const QvBaseGeoControlPoint& fitPoints, QvNurbsPtr* out);
