#pragma once

#include "geometry/basics/values.h"

// Whether two ranges have equal flags, and bounds at most 1e-10 apart whether these count or not.
bool intervalsEqual(const KyGeInterval& a, const KyGeInterval& b);

// What lies in both ranges. False, with `common` untouched, when that is nothing or has no end on one side.
// `common` keeps its tolerance and may be `a` or `b`.
bool intersectIntervals(const KyGeInterval& a, const KyGeInterval& b, KyGeInterval& common);

// Whether two ranges begin, or end, alike: both have no bound there, or their bounds are apart by no more
// than the larger of the two tolerances.
bool lowerBoundsEqual(const KyGeInterval& a, const KyGeInterval& b);
bool upperBoundsEqual(const KyGeInterval& a, const KyGeInterval& b);
