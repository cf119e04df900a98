#pragma once

#include "geometry/kernel_box.h"

// The angle, from `start` to `end`, of the ellipse point nearest to `point`. The ellipse lies in its own
// frame, with `xRadius` and `yRadius` along the axes; angles are eccentric. A radius below 1e-12 of the other
// counts as that much; without any radius the answer is `start`.
double ellipseClosestAngle(double xRadius, double yRadius, const KyGeVector2d& point, double start,
                           double end);

// The exact box of the points center + majorAxis * cos t + minorAxis * sin t for t from `start` to `end`. The
// axes have the length of their radii.
KgeBox2d ellipArcBox2d(const KyGePoint2d& center, const KyGeVector2d& majorAxis,
                       const KyGeVector2d& minorAxis, double start, double end);
KgeBox3d ellipArcBox3d(const KyGePoint3d& center, const KyGeVector3d& majorAxis,
                       const KyGeVector3d& minorAxis, double start, double end);
