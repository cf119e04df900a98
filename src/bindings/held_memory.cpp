/*
 * Reports to V8 how far total_ has moved since told_, updating told_ beforehand.
 */
#include "bindings/held_memory.h"

#include <node.h>

#include <utility>

namespace js {

void HeldMemory::tell() {
  const int64_t change = total_ - std::exchange(told_, total_);
  v8::Isolate::GetCurrent()->AdjustAmountOfExternalAllocatedMemory(change);
}

}  // namespace js
