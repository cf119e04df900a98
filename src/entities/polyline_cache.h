#pragma once

#include <optional>

#include "geometry/curve_boxes.h"

// What a polyline has worked out from its vertices: each part when it is first asked for, and until the next
// change.
struct PolylineCurveCache {
  // Of its segments, as far as they reach in an intersection. Only a finite polyline has them.
  std::optional<QvCurveBoxes> segmentBoxes;
};
