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

bool LineFamily::repeatsAfter(const HatchPoint2d& way) const {
  constexpr double kLastDigits = 1e-4;  // of numbers with five decimals
  const HatchPoint2d moved = toFrame(way);
  const double lines = std::round(moved.x / offset_.x), slack = kLastDigits * std::hypot(way.x, way.y);
  return std::abs(moved.x - lines * offset_.x) <= slack &&
         (period_ == 0 || std::abs(std::remainder(moved.y - lines * offset_.y, period_)) <= slack);
}

// The dashes of each line begin where the base point comes to lie when it is moved by the offset.
double LineFamily::periodStartBefore(double x, double y) const {
  const double phase = base_.y + std::floor((x - base_.x) / offset_.x + 0.5) * offset_.y;
  const double into = std::fmod(y - phase, period_);
  if (std::isnan(into)) return y;
  return y - (into < 0 ? into + period_ : into);
}

void beginNear(const HatchPoint2d& place, std::vector<HatchPatternLine>& pattern) {
  constexpr double kManyLines = 1000;  // up to there, nobody sees the last digits
  std::vector<LineFamily> families;
  for (const HatchPatternLine& line : pattern) {
    if (const LineFamily family(line); family.hasLines()) families.push_back(family);
  }
  if (families.empty()) return;
  const HatchPoint2d way{place.x - pattern[0].base.x, place.y - pattern[0].base.y};
  const auto isFar = [&way](const LineFamily& family) {
    return std::hypot(way.x, way.y) > kManyLines * family.spacing();
  };
  if (std::ranges::none_of(families, isFar)) return;

  // The pattern repeats after some lines and periods of the family that does so most rarely.
  const auto cellOf = [](const LineFamily& family) { return family.spacing() * family.period(); };
  const LineFamily& rarest = *std::ranges::max_element(families, {}, cellOf);
  const HatchPoint2d line = rarest.toNextLine(), period = rarest.toNextPeriod();
  const auto wayOver = [&](int lines, int periods) {
    return HatchPoint2d{lines * line.x + periods * period.x, lines * line.y + periods * period.y};
  };
  const auto repeatsOver = [&](int lines, int periods) {
    return std::ranges::all_of(families, [way = wayOver(lines, periods)](const LineFamily& family) {
      return family.repeatsAfter(way);
    });
  };
  constexpr int kMost = 4;  // among more, some would seem to fit by chance
  int periods = 1, lines = 1, aside = 0;
  while (periods <= kMost && !repeatsOver(0, periods)) ++periods;
  while (lines <= kMost && !repeatsOver(lines, aside)) {
    if (++aside >= periods) aside = 0, ++lines;
  }
  if (rarest.period() == 0 || periods > kMost || lines > kMost) return;
  const HatchPoint2d a = wayOver(lines, aside), b = wayOver(0, periods);
  const double cell = a.x * b.y - a.y * b.x;
  const double i = std::round((way.x * b.y - way.y * b.x) / cell);
  const double j = std::round((a.x * way.y - a.y * way.x) / cell);
  for (HatchPatternLine& line : pattern)
    line.base = {line.base.x + i * a.x + j * b.x, line.base.y + i * a.y + j * b.y};
}

}  // namespace QvCodeHatch
