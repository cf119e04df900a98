#pragma once

#include <cmath>

// The place between `low` and `high` at which a function rises through 0, or the end nearer to 0 if it
// doesn't. It is right to `precision` unless that takes more than `steps`. The function gives its value and
// its slope, which may be wrong or 0: then the search goes on by halves.
template <class Function>
double findRoot(double low, double high, double precision, const Function& function, int steps = 60) {
  double at = (low + high) / 2;
  for (int i = 0; i < steps; ++i) {
    const auto [value, slope] = function(at);
    (value > 0 ? high : low) = at;
    double next = at - value / slope;
    if (!(next >= low && next <= high)) next = (low + high) / 2;
    if (std::abs(next - at) < precision) return next;
    at = next;
  }
  return at;
}
