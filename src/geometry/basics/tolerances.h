#pragma once

#include "foundation/tolerance.h"

// The tolerances that several files share. One that is only alike stands in the file that uses it, under a
// name of its own: it may change apart.
namespace KyGe {

// Lengths up to this count as zero, and differences as none, whatever the tolerance says.
constexpr double kNoLength = 1e-10;
// A segment with a bulge up to this, to either side, is straight.
constexpr double kNoBulge = 1e-10;
// Angles up to this count as zero, and those as near to a full turn as one.
constexpr double kNoAngle = 1e-10;
// A unit vector lies along an axis when its coordinates differ by no more from that one's.
constexpr double kNoTilt = 1e-10;

// Whoever walks along a curve adds up distances. At its ends the sum may be off by this part of its length.
constexpr double kWalkError = 1e-9;

// Whether two factors, or other plain numbers, are the same.
constexpr bool isSameNumber(double a, double b) { return QvT::IsEqual(a, b, 1e-10); }

}  // namespace KyGe
