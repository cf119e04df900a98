/*
 * Turns handles into hexadecimal text and back.
 */
#include "database/ids/handle.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <string>

KyDbHandle::KyDbHandle(const char* text) : value_(text ? std::strtoull(text, nullptr, 16) : 0) {}

KyDbHandle::KyDbHandle(std::u16string_view text) {
  std::string ascii;
  for (const char16_t unit : text) {
    // Such a unit can't be a digit, so the number ends here.
    if (unit > 127) break;
    ascii += static_cast<char>(unit);
  }
  *this = KyDbHandle(ascii.c_str());
}

QvStringA KyDbHandle::getString() const {
  char text[17];
  getIntoAsciiBuffer(text);
  return text;
}

void KyDbHandle::getIntoAsciiBuffer(char* buffer) const {
  // Four bits make a digit, rounded up: 0x1F has 5 bits and gets (5 + 3) / 4 = 2 digits. Zero has
  // no bits and still gets one.
  const int digits = std::max(1, (static_cast<int>(std::bit_width(value_)) + 3) / 4);
  for (int i = 0; i < digits; ++i) buffer[i] = "0123456789ABCDEF"[value_ >> 4 * (digits - 1 - i) & 15];
  buffer[digits] = '\0';
}
