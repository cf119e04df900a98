/*
 * Builds boundaries and hatch patterns whose sheer number of lines, dashes or crossings would
 * swamp an evaluator, and turns a pattern over a boundary into exploded segments. Each case
 * carries its own expected outcome, one flag for the pattern and one for the fill, to be compared
 * with what the evaluators return. The random generator has a fixed seed, so a given part yields
 * the same cases on each run.
 */
#pragma once

#include <functional>

#include "hatch/exploded_pattern.h"
#include "plain_hatching.h"

namespace hatching {

inline Segments explodedOf(const Rings& rings, const std::vector<HatchPatternLine>& pattern,
                           HatchExplodeLimits* limits = nullptr, const Rings& textBoxes = {}) {
  // Filled as a side effect of closed, by text boxes as well as rings, so both calls must come
  // before the extents are passed on.
  HatchExtents2d around;
  const auto closed = [&](const Rings& open) {
    std::vector<HatchPolyline> polylines;
    for (const Ring& ring : open) {
      polylines.emplace_back();
      // Running up to the size itself repeats the first point, so 4 corners give 5 points. The
      // modulo needs a ring of at least one point.
      for (size_t i = 0; i <= ring.size(); ++i) {
        polylines.back().emplace_back(ring[i % ring.size()].x, ring[i % ring.size()].y);
        around.add(ring[i % ring.size()]);
      }
    }
    return polylines;
  };
  const std::vector<HatchPolyline> pieces = closed(rings), boxes = closed(textBoxes);
  std::vector<KyDbHatchPatternLine> definitions;
  for (const HatchPatternLine& line : pattern) definitions.push_back({line});
  Segments segments;
  generateHatchPatternLines({{}}, pieces, boxes, around.minX, around.minY, around.maxX, around.maxY,
                            definitions, segments, nullptr, false, 0, limits);
  return segments;
}

// What would hold an evaluator up that trusted its input.
struct Flood {
  const char* name;
  Rings rings;
  std::vector<HatchPatternLine> pattern;
  bool isPatternRefused = false, isFillRefused = false;
};

// The large ones have `part` of their size, and then need a budget that is cut down too.
inline std::vector<Flood> floods(double part) {
  const auto some = [&](int count) { return static_cast<int>(count * part); };
  // Across the square of 100, fine asks for 100 / 1e-7 = 1e9 lines, and specks, with a period of
  // 2e-9, for 5e10 dashes on each line.
  const HatchPatternLine plain{0.5, {}, {0, 1}, {}}, fine{0, {}, {0, 1e-7}, {}};
  const HatchPatternLine specks{0, {}, {0, 1}, {1e-9, -1e-9}};
  const Ring square = box(0, 0, 100, 100), circle = star({}, 120, [](double) { return 50; });
  std::mt19937 random(1);
  const Ring tangle = scattered(random, some(10000), 1000, false);

  Ring comb{{0, 0}};
  for (double y = 0; y < 2 * some(100000); y += 2) {
    const double length = 10 + static_cast<double>(random() % 1000000) / 10;
    comb.insert(comb.end(), {{length, y}, {length, y + 1}, {1, y + 1}, {1, y + 2}});
  }
  comb.push_back({0, comb.back().y});

  Rings lattice;
  // A part of 0.02 makes 200 upright and 200 level bars. Each upright bar crosses each level one,
  // so 1,600 edges give 40,000 crossings of bars.
  for (double at = 0; at < 2 * some(10000); at += 2) {
    lattice.insert(lattice.end(), {box(at, -1, at + 1, 2e4), box(-1, at, 2e4, at + 1)});
  }

  return {
      {"a spacing of 1e-9", {box(0, 0, 1e6, 1e6)}, {{0, {}, {0, 1e-9}, {}}}, true},
      {"dashes of 1e-9", {square}, {specks}, true},
      {"dashes of 1e-9 in two loops", {square, box(1, 1, 2, 2)}, {specks}, true},
      {"gaps only", {square}, {{0, {}, {0, 1}, {-1e-9, -1e-9}}}},
      {"a dash among many gaps",
       {square, box(1, 1, 2, 2)},
       {{0,
         {},
         {0, 0.01},
         [] {
           // The period is 1 + 99,999 × 0.001 = 100.999, about the width of the square, so a line
           // shows very few dashes for a list of 100,000 entries.
           std::vector<double> dashes(100000, -1e-3);
           dashes[0] = 1;
           return dashes;
         }()}},
       true},
      {"a sliver", {{{0, 0}, {100, 100}, {50, 50}}}, {fine}, true},
      {"a figure of eight", {{{0, 0}, {100, 100}, {100, 0}, {0, 100}}}, {fine}, true},
      {"32,767 families",
       {circle},
       std::vector(some(32767), HatchPatternLine{1, {}, {30, 0}, {1, -1}}),
       true},
      {"a base point at 1e30", {square}, {{0.5, {1e30, -1e30}, {1, 3}, {1, -1}}}},
      {"a loop 1e12 away", {square, box(1e12, 1e12, 1e12 + 10, 1e12 + 10)}, {plain}},
      {"10,000 random vertices", {tangle}, {plain}, true, true},
      {"1,000 copies", Rings(some(1000) + 1, circle), {{0.5, {}, {0, 10}, {}}}},
      {"a comb of 100,000 teeth", {comb}, {{kPi / 2, {}, {50, 0}, {}}}, true, true},
      {"a lattice of 20,000 bars", lattice, {{0.5, {}, {0, 5000}, {}}}, true, true},
      {"one, two and equal points", {{{1, 1}}, {{1, 1}, {9, 9}}, Ring(9, {3, 3})}, {plain}},
  };
}

}  // namespace hatching
