#include "database/ids/handle.h"

#include <cinttypes>
#include <cstdio>
#include <cstdlib>
#include <string>

KyDbHandle::KyDbHandle(const char* text) : value_(text ? std::strtoull(text, nullptr, 16) : 0) {}

KyDbHandle::KyDbHandle(std::u16string_view text) {
  std::string ascii;
  for (const char16_t unit : text) {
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

void KyDbHandle::getIntoAsciiBuffer(char* buffer) const { std::snprintf(buffer, 17, "%" PRIX64, value_); }
