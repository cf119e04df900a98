#pragma once

#include "hatch/types.h"

// Pattern lines, cut by a boundary. They are vertical here: the evaluator has turned the boundary for them.
namespace QvCodeHatch {

// The abscissae of the lines.
class HatchStrokes {
 public:
  static constexpr double kNoPosition = 1e20;  // this or more: there is no further line

  virtual ~HatchStrokes() = default;
  // The first position at or above `from`.
  virtual double startPosition(double from) const = 0;
  virtual double nextPosition(double position) const = 0;
};

// Line j lies at base + j * step, wherever the count began.
class EqualStepHatchStrokes : public HatchStrokes {
 public:
  EqualStepHatchStrokes(double base, double step) : base_(base), step_(step) {}

  double startPosition(double from) const override {
    return base_ + std::ceil((from - base_) / step_) * step_;
  }
  double nextPosition(double position) const override {
    return base_ + std::floor((position - base_) / step_ + 1.5) * step_;
  }

 private:
  double base_, step_;
};

// Replaces `strokes` by what lies inside the boundary of each line. `loopIndices` has the loop of each
// segment, `loopTypes` the flags of each loop. Strokes run upwards and come by ascending x, then y. A line
// through a corner is cut as if it passed just right of it, except at the right end of the boundary. False
// when the budget ran out.
bool collectPatternStrokes(const std::vector<HatchLineSeg2d>& segments, const std::vector<int>& loopIndices,
                           const std::vector<int>& loopTypes, const HatchStrokes& positions,
                           IslandStyle style, std::vector<HatchLineSeg2d>& strokes, const HatchTol& tolerance,
                           HatchBudget& budget);

}  // namespace QvCodeHatch
