#pragma once

#include "geometry/curves/curve2d.h"

namespace KyGeUtils {

// Appends what `KgeCurvesIntersect` finds, with z = 0: the common points of an elliptical arc and a straight
// curve or another arc. Answers whether the array holds any point, old ones included.
bool intersectCurveCurve(const KyGeCurve2d* curve1, const KyGeCurve2d* curve2, KyArray<KyGePoint3d>& points,
                         const KyGeTol& tol = KyGeContext::gTol);

}  // namespace KyGeUtils
