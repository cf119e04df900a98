#include "platform/working_memory.h"

#include <cstdlib>

// The C library keeps twice the largest block that it has seen freed. Unlike `mallopt`, this leaves the
// host's settings alone.
void platform::keepWorkingMemory() {
  void* volatile block = std::malloc(size_t{8} << 20);
  std::free(block);
}
