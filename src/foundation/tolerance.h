#pragma once

// The compares that decide nearly every test for equality. Both bounds are inclusive; NaN is never zero
// and equals nothing.
namespace QvT {

constexpr bool IsZero(double value, double tolerance) { return -tolerance <= value && value <= tolerance; }

constexpr bool IsEqual(double a, double b, double tolerance) { return IsZero(a - b, tolerance); }

}  // namespace QvT
