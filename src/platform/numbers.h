#pragma once

#include <cstdarg>
#include <string>

// Numbers as text, in the C locale whatever the process has set.
namespace platform {

// printf-style; a null pattern gives an empty text.
std::string formatText(const char* pattern, va_list arguments) __attribute__((format(printf, 1, 0)));

// The number at the start of a text. Like `strtod` it stops at the first character that doesn't fit, and is 0
// when none does. `end` may be null.
double parseDouble(const char* text, const char** end = nullptr);

}  // namespace platform
