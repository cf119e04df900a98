/*
 * Takes memory from plain new and delete, and asks the kernel to back the big blocks with large
 * pages.
 */
#include "platform/large_pages.h"

#include <sys/mman.h>

#include <memory>

namespace platform {

namespace {

constexpr size_t kLargePage = size_t{2} << 20;

class LargePages final : public std::pmr::memory_resource {
  // Allocation and deallocation both ask here, since delete must be given the same alignment as
  // new.
  static size_t alignmentOf(size_t size, size_t asked) { return size < kLargePage ? asked : kLargePage; }

  void* do_allocate(size_t size, size_t alignment) override {
    void* memory = std::pmr::new_delete_resource()->allocate(size, alignmentOf(size, alignment));
    preferLargePages(memory, size);
    return memory;
  }
  void do_deallocate(void* memory, size_t size, size_t alignment) override {
    std::pmr::new_delete_resource()->deallocate(memory, size, alignmentOf(size, alignment));
  }
  bool do_is_equal(const memory_resource& other) const noexcept override { return this == &other; }
};

}  // namespace

void preferLargePages(void* memory, size_t size) {
  // `std::align` moves `memory` up to a 2 MiB boundary and takes the skipped bytes off `size`: 5
  // MiB that start 1 MiB past a boundary leave 4. When no large page fits, it gives null.
  if (std::align(kLargePage, kLargePage, memory, size)) madvise(memory, size, MADV_HUGEPAGE);
}

// Never destroyed: displays may end after the statics of this file.
std::pmr::memory_resource* largePages() {
  static auto* const pages = new LargePages;
  return pages;
}

}  // namespace platform
