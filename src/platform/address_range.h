#pragma once

#include <cstdint>

namespace platform {

// A run of addresses that is reserved at once, made usable from below as it is needed, and never given back:
// what lies in it keeps its address and can be read for as long as the process lives.
class AddressRange {
 public:
  // Halves the size, down to `least`, while the system refuses it or it is more than an eighth of the
  // addresses that the process is limited to.
  AddressRange(uint64_t size, uint64_t least);
  AddressRange(const AddressRange&) = delete;
  AddressRange& operator=(const AddressRange&) = delete;

  // The first address, and the number of bytes. Both are 0 when the system refused all.
  uint64_t begin() const { return begin_; }
  uint64_t size() const { return size_; }

  // Makes the first `size` bytes usable; new ones are zero. False past the end, or when memory is short.
  bool use(uint64_t size) { return size <= used_ || grow(size); }

 private:
  bool grow(uint64_t size);

  uint64_t begin_ = 0, size_ = 0, used_ = 0;
};

}  // namespace platform
