#pragma once

#include "geometry/basics/values.h"

// Equal flags, and bounds at most 1e-10 apart whether they count or not.
bool intervalsEqual(const KyGeInterval& a, const KyGeInterval& b);

// What lies in both. False, with `common` untouched, when that is nothing or has no end on one side. `common`
// keeps its tolerance and may be `a` or `b`.
bool intersectIntervals(const KyGeInterval& a, const KyGeInterval& b, KyGeInterval& common);

// Both unbounded on this side, or at most the larger of the two tolerances apart.
bool lowerBoundsEqual(const KyGeInterval& a, const KyGeInterval& b);
bool upperBoundsEqual(const KyGeInterval& a, const KyGeInterval& b);
