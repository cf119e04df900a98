#pragma once

#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "curvekernel/polylines/polyline.h"

// What a polyline has worked out from its vertices: each part when it is first asked for, and until the next
// change.
struct PolylineCurveCache {
  // The arguments of `getGePolyline`.
  struct Options {
    bool extend;
    double angleTolerance, pointTolerance;
    bool reversed;
    bool operator==(const Options&) const = default;
  };

  // Null where the options give no curve.
  std::vector<std::pair<Options, std::unique_ptr<KyGePolyline2d>>> curves;
  // For each point of the plain curve, the vertex that gave it its bulge.
  std::vector<uint32_t> records;
  // The boxes of the segments, as far as they reach in an intersection. Only a finite polyline has them.
  std::optional<QvCurveBoxes> segmentBoxes;
  // The box of all that the polyline draws, with its widths.
  std::optional<KgeBox2d> wholeBox;
};
