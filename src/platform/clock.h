#pragma once

#include <cstdint>

namespace platform {

struct LocalTime {
  int year, month, day, hour, minute, second;  // month from 1 to 12
  int millisecond = 0;
};

LocalTime localTime();

// Milliseconds since an arbitrary moment. Never goes back.
uint64_t getTickMs();

}  // namespace platform

using platform::getTickMs;
