#pragma once

#include "database/values/filer.h"
#include "geometry/curves/nurbs_curve2d.h"

// A NURBS among the fields of a spline or a hatch: its definition, then its fit data.

// Two fit points or more make the definition anew; where they can't, the stored one stays. A curve whose
// numbers are refused is an empty one. The status is the filer's first failure.
Kyad::ErrorStatus dwgInNurbCurve2d(KyDbDwgFiler* filer, KyGeNurbCurve2d& curve);
// Files hold no list of more than 32,767 entries: eInvalidInput. Copies and undo do.
Kyad::ErrorStatus dwgOutNurbCurve2d(KyDbDwgFiler* filer, const KyGeNurbCurve2d& curve);
