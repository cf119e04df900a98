#pragma once

#include <cstdint>
#include <vector>

// Outlines by winding numbers, on a grid of whole numbers. There every question has an exact answer, so
// nothing hangs on tolerances: whatever the edges, the outlines close.

struct QvGridPoint {
  int64_t x, y;
  auto operator<=>(const QvGridPoint&) const = default;
};

// A step of a closed path. Many steps may belong to one curve, known by a number.
struct QvGridEdge {
  static constexpr uint32_t kNoCurve = UINT32_MAX;

  QvGridPoint start, end;
  uint32_t curve = kNoCurve;
};

// The outlines of the area around which closed paths run `least` times or more, counter-clockwise ones
// counting positive. The area lies on the left of its outlines, which may touch but never cross. Where two
// curves run together, the edge has the lower number. No coordinate may exceed 2^52.
std::vector<std::vector<QvGridEdge>> outlinesByWinding(std::vector<QvGridEdge> edges, int least);
