#pragma once

#include <cstdint>

namespace platform {

struct LocalTime {
  int year, month, day, hour, minute, second;  // month from 1 to 12
  int millisecond = 0;
};

LocalTime localTime();

// Never goes back; its start is arbitrary.
uint64_t getTickMs();

}  // namespace platform

using platform::getTickMs;
