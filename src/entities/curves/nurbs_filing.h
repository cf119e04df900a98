#pragma once

#include "database/values/filer.h"
#include "geometry/curves/nurbs_curve2d.h"

// How a NURBS stands among the fields of a spline or a hatch: first its definition, then its fit data.

// Reads a curve. Two fit points or more make the definition anew; where they can't, the stored one stays. A
// curve whose numbers are refused becomes an empty one. The status is the filer's first failure.
Kyad::ErrorStatus dwgInNurbCurve2d(KyDbDwgFiler* filer, KyGeNurbCurve2d& curve);
// Writes a curve. A file can't hold lists of more than 32,767 entries, which gives eInvalidInput; copies and
// undo can.
Kyad::ErrorStatus dwgOutNurbCurve2d(KyDbDwgFiler* filer, const KyGeNurbCurve2d& curve);
