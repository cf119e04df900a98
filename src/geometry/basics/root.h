#pragma once

#include <cmath>
#include <utility>

// The place between `low` and `high` at which a function rises through 0, or the end nearer to 0 if it
// doesn't. It is right to `precision` unless that takes more than `steps`. The function gives its value and
// its slope, by which the search goes on as long as its steps get shorter fast. Otherwise it goes by halves,
// so the slope may be wrong or 0.
template <class Function>
double findRoot(double low, double high, double precision, const Function& function, int steps = 60) {
  double at = (low + high) / 2, lastStep = high - low, stepBefore = lastStep;
  for (int i = 0; i < steps; ++i) {
    const auto [value, slope] = function(at);
    (value > 0 ? high : low) = at;
    double next = at - value / slope;
    const bool isFast = std::abs(next - at) <= stepBefore / 2;
    if (!(isFast && next >= low && next <= high)) next = (low + high) / 2;
    stepBefore = std::exchange(lastStep, std::abs(next - at));
    if (lastStep < precision) return next;
    at = next;
  }
  return at;
}
