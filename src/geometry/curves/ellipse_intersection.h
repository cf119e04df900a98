#pragma once

#include "geometry/curves/curve2d.h"

namespace KyGeUtils {

// Appends the common points of an elliptical arc and a straight curve, a circular arc or another elliptical
// arc, with z = 0. Curves that miss each other by no more than `equalPoint` still meet. Every other pair has
// none here, nor have curves that coincide. Answers whether the array holds any point, old ones included.
bool intersectCurveCurve(const KyGeCurve2d* curve1, const KyGeCurve2d* curve2, KyArray<KyGePoint3d>& points,
                         const KyGeTol& tol = KyGeContext::gTol);

}  // namespace KyGeUtils
