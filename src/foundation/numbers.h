#pragma once

#include <cmath>
#include <numbers>

// What several rooms ask of numbers.

// Finite, and not beyond 1e15: shapes and pictures aren't made from other numbers.
inline bool isUsableNumber(double value) { return std::abs(value) <= 1e15; }

constexpr double radiansOf(double degrees) { return degrees * std::numbers::pi / 180; }
