#pragma once

#include <cstdint>

// Values that several rooms share.

// The side of the square in which a view keeps its local coordinates.
inline constexpr int32_t kViewSpaceSize = 1 << 30;

// For the intersection of entities; a little above the literal 1e-7.
inline constexpr double kIntersectionTolerance = 1e-10 * 1000;

inline constexpr char kSolidPatternName[] = "SOLID";
