#pragma once

#include <span>
#include <vector>

#include "hatch/types.h"

namespace QvCodeHatch {

// A family of pattern lines in a frame of its own, where x runs across the lines and y along them. It refers
// to the dashes of the definition.
class LineFamily {
 public:
  // Which way x grows, looking along the lines.
  enum Across { kToTheRight, kWithTheOffset };
  explicit LineFamily(const HatchPatternLine& line, Across across = kToTheRight);

  // False when a value is no number, or when all lines lie on each other.
  bool hasLines() const { return hasLines_; }
  HatchPoint2d toFrame(const HatchPoint2d& p) const {
    return {p.x * across_.x + p.y * across_.y, p.x * along_.x + p.y * along_.y};
  }
  HatchPoint2d fromFrame(double x, double y) const {
    return {x * across_.x + y * along_.x, x * across_.y + y * along_.y};
  }
  // The size of the box, in the frame, around a box of this size.
  HatchPoint2d sizeInFrame(double width, double height) const {
    return {std::abs(width * across_.x) + std::abs(height * across_.y),
            std::abs(width * along_.x) + std::abs(height * along_.y)};
  }

  double spacing() const { return offset_.x; }
  // The x of a line next to the origin, however far off the base point is.
  double nearLine() const { return std::fmod(base_.x, offset_.x); }
  HatchPoint2d toNextLine() const { return fromFrame(offset_.x, offset_.y); }
  HatchPoint2d toNextPeriod() const { return fromFrame(0, period_); }
  // Whether it looks the same when it is moved like this, but for the last digits of its numbers.
  bool repeatsAfter(const HatchPoint2d& way) const;
  // The length after which the dashes repeat, and how many in it are drawn: all that are no gaps.
  double period() const { return period_; }
  double marksPerPeriod() const { return marks_; }

  // Calls `take(from, to)` for each dash on the line at `x` between two ordinates. A dash no longer than
  // `tolerance` is a dot. A longer one of which no more than that is left between the ordinates is left out.
  // False when `take` answered so or the budget is spent. The period must be above 0.
  template <class Take>
  bool layDashes(double x, double from, double to, double tolerance, HatchBudget& budget, Take take) const {
    const double first = periodStartBefore(x, from);
    for (double periods = 0;; ++periods) {
      double y = first + periods * period_;
      for (const double dash : dashes_) {
        if (y >= to) return true;
        const double start = std::max(y, from), end = dash <= tolerance ? y : std::min(y + dash, to);
        const bool isDrawn = dash >= 0 && (dash <= tolerance ? y >= from : end - start > tolerance);
        if (isDrawn ? !budget.pieces.spend() || !take(start, end) : !budget.steps.spend()) return false;
        y += std::abs(dash);
      }
    }
  }

 private:
  double periodStartBefore(double x, double y) const;

  HatchPoint2d across_, along_;
  HatchPoint2d base_, offset_;  // in the frame; the offset leads towards greater x
  std::span<const double> dashes_;
  double period_ = 0, marks_ = 0;
  bool hasLines_;
};

// Moves a pattern as a whole, and so that it looks the same, near a place that lies far from its base points.
// Over kilometres the last digits of its numbers add up, and shift its families against each other.
void beginNear(const HatchPoint2d& place, std::vector<HatchPatternLine>& pattern);

}  // namespace QvCodeHatch
