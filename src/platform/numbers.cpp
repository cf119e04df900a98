/*
 * Formats and parses numbers with a "C" locale that is made once and kept.
 */
#include "platform/numbers.h"

#include <locale.h>

#include <cstdio>
#include <cstdlib>

namespace platform {

namespace {

locale_t plainLocale() {
  static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
  return plain;
}

}  // namespace

std::string formatText(const char* pattern, va_list arguments) {
  if (!pattern) return {};
  // `vsnprintf` takes no locale, so the calling thread's is switched here and must be put back
  // before the return.
  const locale_t before = uselocale(plainLocale());
  char shortText[256];
  va_list again;
  va_copy(again, arguments);
  const int length = std::vsnprintf(shortText, sizeof shortText, pattern, arguments);
  std::string text;
  // `length` leaves out the closing zero: 255 characters fit, 256 need a second pass. That one
  // reads `again`, since the first has used up `arguments`.
  if (length >= static_cast<int>(sizeof shortText)) {
    text.resize(static_cast<size_t>(length));
    std::vsnprintf(text.data(), text.size() + 1, pattern, again);
  } else if (length > 0) {
    text.assign(shortText, static_cast<size_t>(length));
  }
  va_end(again);
  uselocale(before);
  return text;
}

double parseDouble(const char* text, const char** end) {
  char* stop = nullptr;
  const double value = strtod_l(text, &stop, plainLocale());
  if (end) *end = stop;
  return value;
}

}  // namespace platform
