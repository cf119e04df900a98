/*
 * Makes names from a prefix and a number, and recognizes them.
 */
#include "database/objects/generated_name.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <string>

QvStringA numberedName(const QvStringA& prefix, uint32_t number) {
  return prefix + std::to_string(static_cast<int32_t>(number)).c_str();
}

int32_t leadingNumber(const char* text) {
  using Range = std::numeric_limits<int32_t>;
  // Reading stops at the first character that is no digit, so "12ab" gives 12.
  return static_cast<int32_t>(std::clamp<long>(std::strtol(text, nullptr, 10), Range::min(), Range::max()));
}

bool isGeneratedBlockName(const QvStringA& name) {
  const std::string& text = name.bytes();
  // "*UQV7" has its digits after four characters, "*D7" after two. A bare "*U" has none and fails.
  const size_t digits = text.starts_with(kGeneratedPrefix) ? std::strlen(kGeneratedPrefix) : 2;
  return text.starts_with('*') && text.size() > digits &&
         std::all_of(text.begin() + digits, text.end(), [](char c) { return '0' <= c && c <= '9'; });
}
