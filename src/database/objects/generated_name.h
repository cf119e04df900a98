#pragma once

#include <cstdint>

#include "foundation/drawing_text.h"

// Names that the engine makes up: a prefix and a number that makes them free.
inline constexpr const char* kGeneratedPrefix = "*UQV";
inline constexpr uint32_t kEndOfGeneratedNumbers = 0x7FFFFFFE;

QvStringA numberedName(const QvStringA& prefix, uint32_t number);

// 0 without digits; numbers that don't fit count as the largest.
int32_t leadingNumber(const char* text);

// The first number above the largest in use that makes a free name; from 1 on when nothing is left above.
template <class IsTaken>
uint32_t firstFreeNumber(const QvStringA& prefix, uint32_t largest, IsTaken isTaken) {
  uint32_t number = largest + 1 < kEndOfGeneratedNumbers ? largest + 1 : 1;
  while (isTaken(numberedName(prefix, number))) ++number;
  return number;
}

namespace Qv {

// "*D" or "*U", which stand for a name yet to be made.
inline bool IsFixAnonymityRecordName(const QvStringA& name) { return name == "*D" || name == "*U"; }

}  // namespace Qv
