/*
 * Builds closed rings of points for polygon tests, one generator to a shape, and pairs each with
 * its name so that a test can loop over them.
 */
#pragma once

#include <numbers>
#include <utility>
#include <vector>

#include "geometry/basics/values.h"

// Simple rings with a given number of points, a multiple of four.

using Ring = std::vector<KyGePoint2d>;

inline KyGePoint2d onCircle(double radius, double turns) {
  return {radius * std::cos(2 * std::numbers::pi * turns), radius * std::sin(2 * std::numbers::pi * turns)};
}

inline Ring star(int count) {
  Ring ring;
  for (int i = 0; i < count; ++i)
    ring.push_back(onCircle(i % 2 ? 400 + i * 37 % 100 : 1000, 1.0 * i / count));
  return ring;
}

inline Ring comb(int count) {
  Ring ring;
  for (double x = 0; x < count / 2; x += 2)
    ring.insert(ring.end(), {{x, 1}, {x, 50}, {x + 1, 50}, {x + 1, 1}});
  // Lowers both ends below the teeth, since the closing edge would otherwise run along y = 1
  // through the other teeth's corners.
  ring.front().y = ring.back().y = 0;
  return ring;
}

// Most of a turn of a wide arc.
inline Ring band(int count) {
  Ring ring(count);
  for (int i = 0; i < count / 2; ++i) {
    ring[i] = onCircle(1000, 1.8 * i / (count + 1));
    // Filled from the back, so the inner arc returns the way the outer one came.
    ring[count - 1 - i] = onCircle(900, 1.8 * i / (count + 1));
  }
  return ring;
}

inline constexpr std::pair<const char*, Ring (*)(int)> kRings[] = {
    {"star", star}, {"comb", comb}, {"band", band}};
