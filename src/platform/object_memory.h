#pragma once

#include <cstddef>

// Memory for the many small objects of drawings, on the engine's one thread. Freed objects make room for
// others of their size; nothing goes back to the system, so the next drawing finds its memory ready.
namespace platform {

void* allocateObject(size_t size);
// `size` is what was asked for.
void freeObject(void* memory, size_t size);

}  // namespace platform
