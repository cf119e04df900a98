#pragma once

#include <cstdint>
#include <string>

namespace platform {

// Tells by one look at a folder whether files may have come or gone there.
class FolderWatch {
 public:
  // Since the last call. True at first, and false for a folder that still isn't there.
  bool hasChanged(const std::string& folder);

 private:
  int64_t changed_ = 0;
  bool isSettled_ = false;
};

}  // namespace platform
