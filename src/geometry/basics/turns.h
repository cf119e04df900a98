#pragma once

#include <algorithm>
#include <cmath>

// Angles of arcs are brought into their range here. Turns are counted by one division, so any finite angle is
// done at once; what isn't finite stays as it is.

inline constexpr double kgeTurn = 6.283185307179586;
// The turn by which entities fold the angles that they store: a little shorter.
inline constexpr double kStoredTurn = 6.28318530716;

// Whether an arc from `start` to `end` is a whole circle. Ask before bringing the angles into a turn: after
// that both ends of a circle are the same angle.
constexpr bool isFullTurn(double start, double end) {
  constexpr double kNoGap = 1e-9;
  return end - start >= kStoredTurn - kNoGap;
}

// `param` moved by whole turns into [start, end]; if none fits, just outside the nearer end.
inline double foldParam(double param, double start, double end) {
  if (!std::isfinite(param)) return param;
  if (param < start) {
    param = start - std::fmod(start - param, kgeTurn);
    if (param < start) param += kgeTurn;
  }
  if (param > end) {
    param = end + std::fmod(param - end, kgeTurn);
    if (param > end) param -= kgeTurn;
  }
  if (param < start && start - param > std::abs(end - param - kgeTurn)) param += kgeTurn;
  return param;
}

// `end` raised by whole turns until it isn't below `start`.
inline double raiseEnd(double start, double end) {
  if (!(start > end) || !std::isfinite(start - end)) return end;
  return std::max(start, end + kgeTurn * std::ceil((start - end) / kgeTurn));
}

// `angle` moved by whole periods to within half a period of `center`: from half a period below up to, not
// including, half a period above.
inline double wrapAngle(double angle, double center, double period = kgeTurn) {
  const double periods = std::floor((angle - center) / period + 0.5);
  return std::isfinite(periods) ? angle - periods * period : angle;
}
inline double kgeNearestTurn(double angle, double center) { return wrapAngle(angle, center); }
