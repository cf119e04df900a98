#include "platform/address_range.h"

#include <sys/mman.h>
#include <sys/resource.h>

#include <algorithm>

namespace platform {

namespace {

// The range grows by so much at a time. It is the size of a huge page: touching memory for the first time
// then costs next to nothing.
constexpr uint64_t kStep = uint64_t{2} << 20;

uint64_t roundUp(uint64_t value) { return (value + kStep - 1) / kStep * kStep; }

// Under a limit (`ulimit -v`) the range takes an eighth of it, and leaves the rest to Node.js and the heap.
uint64_t fairShare() {
  rlimit limit;
  return getrlimit(RLIMIT_AS, &limit) == 0 && limit.rlim_cur != RLIM_INFINITY ? limit.rlim_cur / 8
                                                                              : UINT64_MAX;
}

}  // namespace

AddressRange::AddressRange(uint64_t size, uint64_t least) {
  for (const uint64_t most = fairShare(); size > most;) size /= 2;
  for (; size >= least; size /= 2) {
    void* place = mmap(nullptr, size + kStep, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    if (place == MAP_FAILED) continue;
    begin_ = roundUp(reinterpret_cast<uint64_t>(place));
    size_ = size;
    return;
  }
}

bool AddressRange::grow(uint64_t size) {
  if (size > size_) return false;
  const uint64_t target = std::min(roundUp(size), size_);
  void* place = reinterpret_cast<void*>(begin_ + used_);
  if (mprotect(place, target - used_, PROT_READ | PROT_WRITE) != 0) return false;
  madvise(place, target - used_, MADV_HUGEPAGE);
  used_ = target;
  return true;
}

}  // namespace platform
