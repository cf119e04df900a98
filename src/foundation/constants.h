#pragma once

// Values that several rooms share.

// Draw orders are whole numbers up to here, and more entities share them by fractions. In a display they are
// depths, so it reaches as far above and below its plane.
inline constexpr double kMostDrawOrder = 10240;

// The tolerance for intersections of entities; a little above the literal 1e-7.
inline constexpr double kIntersectionTolerance = 1e-10 * 1000;

inline constexpr char kSolidPatternName[] = "SOLID";
