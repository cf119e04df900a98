#include "database/objects/generated_name.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <string>

QvStringA numberedName(const QvStringA& prefix, uint32_t number) {
  return prefix + std::to_string(static_cast<int32_t>(number)).c_str();
}

int32_t leadingNumber(const char* text) {
  using Range = std::numeric_limits<int32_t>;
  return static_cast<int32_t>(std::clamp<long>(std::strtol(text, nullptr, 10), Range::min(), Range::max()));
}
