/*
 * Reads the system clock for the calendar time in the local zone, and the steady clock for
 * measuring spans.
 */
#include "platform/clock.h"

#include <chrono>
#include <ctime>

namespace platform {

LocalTime localTime() {
  using namespace std::chrono;
  // Seconds and milliseconds come from one reading, so they can't belong to different moments.
  const auto exact = duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
  const std::time_t now = exact / 1000;
  std::tm local{};
  localtime_r(&now, &local);
  return {local.tm_year + 1900,
          local.tm_mon + 1,
          local.tm_mday,
          local.tm_hour,
          local.tm_min,
          local.tm_sec,
          static_cast<int>(exact % 1000)};
}

uint64_t getTickMs() {
  using namespace std::chrono;
  return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}

}  // namespace platform
