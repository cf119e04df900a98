#pragma once

#include "curvekernel/curves/base_curve.h"

// A smooth piece of a given curve.
struct QvBaseExGeoBoolCurve {
  QvCurvePtr curve;
  uint64_t tag = 0;
  // The parameters at which other pieces meet it, in rising order.
  std::vector<double> cuts;
  // In loops, the same number as the piece that runs back on it.
  int edge = 0;
};

// A chain of pieces: first as it was given, then from one meeting point to the next, at last a loop.
struct QvBaseExGeoBoolPath {
  std::vector<QvBaseExGeoBoolCurve> pieces;
  uint32_t isClosedInput = 0, isLoopClosed = 0;
  uint64_t tag = 0;

  QvBaseExGeoBoolPath withoutPieces() const { return {{}, isClosedInput, isLoopClosed, tag}; }
};
using QvBaseExGeoPathArray = std::vector<QvBaseExGeoBoolPath>;

// Replaces paths that meet only at their ends by the loops that they form. Each loop has its area on the
// left, so a path between two areas is in two loops:
//
//      +---<---+---<---+
//      |   A   |   B   |       The path in the middle runs up in the loop around A
//      +--->---+--->---+       and down in the loop around B.
//
// Loose ends and copies are dropped.
int walkLoops(QvBaseExGeoPathArray& paths, double tolerance);
