#pragma once

#include <cstdint>

#include "foundation/drawing_text.h"

// Generated names of records and keys: a prefix, and a number for which no other record has the name.
inline constexpr const char* kGeneratedPrefix = "*UQV";
inline constexpr uint32_t kEndOfGeneratedNumbers = 0x7FFFFFFE;

// Anonymous blocks have this prefix, or the one above, which begins alike.
inline constexpr const char* kAnonymousPrefix = "*U";

QvStringA numberedName(const QvStringA& prefix, uint32_t number);

// The number at the start of a text. 0 when there is none; one that doesn't fit counts as the largest.
int32_t leadingNumber(const char* text);

// Whether a program has named the block: "*U7", "*UQV7", and "*D7" or the like in drawings from elsewhere.
// Nobody looks for a block by such a name.
bool isGeneratedBlockName(const QvStringA& name);

// The lowest number above `largest` that makes a free name. When there is no room above, the search begins at
// 1.
template <class IsTaken>
uint32_t firstFreeNumber(const QvStringA& prefix, uint32_t largest, IsTaken isTaken) {
  uint32_t number = largest + 1 < kEndOfGeneratedNumbers ? largest + 1 : 1;
  while (isTaken(numberedName(prefix, number))) ++number;
  return number;
}

namespace Qv {

// Whether the name is "*D" or "*U". These ask for a generated name.
inline bool IsFixAnonymityRecordName(const QvStringA& name) { return name == "*D" || name == "*U"; }

}  // namespace Qv
