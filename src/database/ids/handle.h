#pragma once

#include <compare>
#include <cstdint>
#include <functional>
#include <string_view>

#include "foundation/drawing_text.h"

// The name by which files know an object: a number, written in capital hexadecimal digits.
class KyDbHandle {
 public:
  constexpr KyDbHandle() = default;
  constexpr explicit KyDbHandle(uint64_t value) : value_(value) {}
  // Reads as many digits as there are; a text without any gives the null handle.
  explicit KyDbHandle(const char* text);
  explicit KyDbHandle(const QvStringA& text) : KyDbHandle(text.c_str()) {}
  explicit KyDbHandle(std::u16string_view text);

  bool isNull() const { return value_ == 0; }
  void setNull() { value_ = 0; }
  uint64_t value() const { return value_; }
  explicit operator uint64_t() const { return value_; }
  void setValue(uint64_t value) { value_ = value; }

  QvStringA getString() const;
  // At most 16 digits and the terminator.
  void getIntoAsciiBuffer(char* buffer) const;

  friend auto operator<=>(const KyDbHandle&, const KyDbHandle&) = default;

 private:
  uint64_t value_ = 0;
};

template <>
struct std::hash<KyDbHandle> {
  size_t operator()(KyDbHandle handle) const { return std::hash<uint64_t>()(handle.value()); }
};
