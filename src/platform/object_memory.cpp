/*
 * Serves requests of up to 4096 bytes from free lists, one for each multiple of 16, and larger
 * ones from plain new. When a list is empty, the block is cut from the current chunk; a freed
 * block goes to the front of its list. The size given back must therefore lead to the same list as
 * the size asked for. Under the address sanitizer every request goes to plain new.
 */
#include "platform/object_memory.h"

#include <sys/mman.h>

#include <cstdlib>
#include <new>
#include <utility>

#if defined(__has_feature)
#if __has_feature(address_sanitizer)
#define PLAIN_OBJECT_MEMORY  // so that the sanitizer sees each object
#endif
#endif

namespace platform {

#ifdef PLAIN_OBJECT_MEMORY

void* allocateObject(size_t size) { return ::operator new(size); }
void freeObject(void* memory, size_t) { ::operator delete(memory); }

#else

namespace {

constexpr size_t kGrain = 16;  // sizes are multiples of it, and so are addresses
constexpr size_t kLargest = 4096;
constexpr size_t kChunkSize = size_t{2} << 20;  // one huge page: touching small ones costs more than the rest

// Written into the freed memory itself, so the lists need none of their own.
struct FreeBlock {
  FreeBlock* next;
};
constinit FreeBlock* freeBlocks[kLargest / kGrain + 1] = {};
constinit char* chunk = nullptr;
constinit size_t chunkLeft = 0;

void startChunk() {
  void* memory = std::aligned_alloc(kChunkSize, kChunkSize);
  if (!memory) throw std::bad_alloc();
  madvise(memory, kChunkSize, MADV_HUGEPAGE);
  chunk = static_cast<char*>(memory);
  chunkLeft = kChunkSize;
}

}  // namespace

void* allocateObject(size_t size) {
  if (size > kLargest) return ::operator new(size);
  // Rounded up: 40 bytes make 3 grains, which take 48.
  const size_t grains = (size + kGrain - 1) / kGrain;
  if (FreeBlock* block = freeBlocks[grains]) {
    freeBlocks[grains] = block->next;
    return block;
  }
  const size_t taken = grains * kGrain;
  // What is left of the old chunk is given up.
  if (taken > chunkLeft) startChunk();
  chunkLeft -= taken;
  return std::exchange(chunk, chunk + taken);
}

void freeObject(void* memory, size_t size) {
  if (!memory) return;
  if (size > kLargest) return ::operator delete(memory);
  FreeBlock*& first = freeBlocks[(size + kGrain - 1) / kGrain];
  first = new (memory) FreeBlock{first};
}

#endif

}  // namespace platform
