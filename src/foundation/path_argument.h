#pragma once

#include <string>
#include <utility>

// A path in UTF-8, as other modules may give it: null counts as empty.
struct QvPathArgument : std::string {
  QvPathArgument() = default;
  QvPathArgument(const char* path) : std::string(path ? path : "") {}
  QvPathArgument(std::string path) : std::string(std::move(path)) {}
};
