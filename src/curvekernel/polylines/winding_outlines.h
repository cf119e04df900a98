#pragma once

#include <cstdint>
#include <vector>

#include "geometry/basics/kernel_box.h"

// A corner of a closed path of straight steps. Many steps may belong to one curve, known by a number.
struct QvRingCorner {
  static constexpr uint32_t kNoCurve = UINT32_MAX;

  KyGePoint2d point;
  uint32_t curve = kNoCurve;  // of the step that begins here
};
using QvRing = std::vector<QvRingCorner>;

// The outlines of the area around which closed paths run `least` times or more, counter-clockwise ones
// counting positive. The area lies on the left of its outlines. First all corners are moved a little at
// random, by `shake`, so that paths cross but never touch. Where rounding lets a try not come out even, they
// are moved farther, up to ten times. None where that doesn't help either.
std::vector<QvRing> outlinesByWinding(const std::vector<QvRing>& paths, int least, double shake);
