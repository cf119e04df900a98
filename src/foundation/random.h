#pragma once

#include <cstdint>

// The generator behind every random number that shapes a result: 15 bits a draw, the same sequence on every
// machine. Names that must be unique never draw from it.
class QvRandom {
 public:
  static constexpr int kMaximum = 0x7FFF;

  constexpr void seed(uint32_t value) { state_ = value; }
  constexpr int next() {
    state_ = state_ * 214013u + 2531011u;
    return static_cast<int>(state_ >> 16) & kMaximum;
  }

 private:
  uint32_t state_ = 1;
};

// The one sequence that all algorithms share; those that must repeat seed it first.
inline constinit QvRandom qvRandom;
