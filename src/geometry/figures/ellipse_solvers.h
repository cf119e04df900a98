#pragma once

#include "geometry/basics/values.h"

// The angle, from `start` to `end`, of the ellipse point nearest to `point`. The ellipse lies in its own
// frame, with `xRadius` and `yRadius` along the axes; angles are eccentric. A radius below 1e-12 of the other
// counts as that much; without any radius the answer is `start`.
double ellipseClosestAngle(double xRadius, double yRadius, const KyGeVector2d& point, double start,
                           double end);
