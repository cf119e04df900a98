#pragma once

#include "geometry/basics/values.h"

// Positive for a counter-clockwise turn. The sign is exact.
double orient2d(const KyGePoint2d& a, const KyGePoint2d& b, const KyGePoint2d& c);
