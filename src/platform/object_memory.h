#pragma once

#include <cstddef>

// Memory for the many small objects of drawings, on the engine's one thread. Freed objects make room for
// others of their size; nothing goes back to the system, so the next drawing finds its memory ready.
namespace platform {

void* allocateObject(size_t size);
// Takes memory back. `size` is what was asked for it.
void freeObject(void* memory, size_t size);

// The base of classes whose objects lie in this memory.
struct InObjectMemory {
  static void* operator new(size_t size) { return allocateObject(size); }
  static void operator delete(void* memory, size_t size) { freeObject(memory, size); }
};

// Puts the elements of a standard container into this memory.
template <class T>
struct ObjectAllocator {
  using value_type = T;
  ObjectAllocator() = default;
  template <class U>
  ObjectAllocator(const ObjectAllocator<U>&) {}

  T* allocate(size_t count) { return static_cast<T*>(allocateObject(count * sizeof(T))); }
  void deallocate(T* memory, size_t count) { freeObject(memory, count * sizeof(T)); }
  friend bool operator==(ObjectAllocator, ObjectAllocator) { return true; }
};

}  // namespace platform
