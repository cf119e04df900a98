#include "platform/folder_watch.h"

#include <chrono>
#include <filesystem>

namespace platform {

bool FolderWatch::hasChanged(const std::string& folder) {
  using Time = std::filesystem::file_time_type;
  std::error_code failure;
  const Time changed = std::filesystem::last_write_time(folder, failure);
  const int64_t ticks = changed.time_since_epoch().count();
  if (isSettled_ && changed_ == ticks) return false;

  // The clock of a folder ticks slowly: right after one change it would not show the next.
  constexpr auto kTick = std::chrono::milliseconds(50);
  const Time now = Time::clock::now();
  changed_ = ticks;
  isSettled_ = changed < now - kTick || changed > now + kTick;
  return true;
}

}  // namespace platform
