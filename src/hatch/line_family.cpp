#include "hatch/line_family.h"

namespace QvCodeHatch {

// A spacing that is a smaller part of the offset is none: turning an offset that runs along the lines, and
// single precision, in which older files have it, leaves as much.
constexpr double kLeastSpacing = 1e-7;

LineFamily::LineFamily(const HatchPatternLine& line, Across across)
    : across_{std::sin(line.angle), -std::cos(line.angle)},
      along_{-across_.y, across_.x},
      dashes_(line.dashes) {
  if (across == kWithTheOffset && toFrame(line.offset).x < 0) across_ = {-across_.x, -across_.y};
  base_ = toFrame(line.base);
  offset_ = toFrame(line.offset);
  if (offset_.x < 0) offset_ = {-offset_.x, -offset_.y};
  for (const double dash : dashes_) {
    period_ += std::abs(dash);
    marks_ += dash >= 0;
  }
  hasLines_ = std::isfinite(base_.x + base_.y + offset_.x + offset_.y + period_) &&
              offset_.x > kLeastSpacing * std::abs(offset_.y);
}

// The dashes of each line begin where the base point comes to lie when it is moved by the offset.
double LineFamily::periodStartBefore(double x, double y) const {
  const double phase = base_.y + std::floor((x - base_.x) / offset_.x + 0.5) * offset_.y;
  const double into = std::fmod(y - phase, period_);
  if (std::isnan(into)) return y;
  return y - (into < 0 ? into + period_ : into);
}

}  // namespace QvCodeHatch
