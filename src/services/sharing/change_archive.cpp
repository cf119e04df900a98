/*
 * Keeps a change blob in one malloc buffer and moves texts and chunks in and out of it, each
 * behind a 32-bit byte count. Writing appends at `size_` and calls `grow` when the room runs out;
 * reading moves `cursor_` through bytes that stay put. `hasFailed_` is never cleared, so a caller
 * can do many steps and ask once at the end.
 */
#include "services/sharing/change_archive.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

// If malloc gives nothing, the capacity is 0 and the first write gets its memory through `grow`.
CQvDataMemBlockArchive::CQvDataMemBlockArchive(uint32_t initialCapacity, uint32_t growStep)
    : buffer_(initialCapacity > 0 ? static_cast<uint8_t*>(std::malloc(initialCapacity)) : nullptr),
      capacity_(buffer_ ? initialCapacity : 0),
      size_(0),
      growStep_(growStep),
      isWriting_(true),
      ownsBuffer_(true) {}

CQvDataMemBlockArchive::CQvDataMemBlockArchive(const void* data, uint32_t length, bool owns)
    : buffer_(static_cast<uint8_t*>(const_cast<void*>(data))),
      capacity_(data ? length : 0),
      size_(capacity_),
      isWriting_(false),
      ownsBuffer_(owns) {}

CQvDataMemBlockArchive::~CQvDataMemBlockArchive() {
  if (ownsBuffer_) std::free(buffer_);
}

void* CQvDataMemBlockArchive::release() {
  capacity_ = size_ = cursor_ = 0;
  // A null buffer with capacity 0 can be written to again, as realloc then acts like malloc.
  return std::exchange(buffer_, nullptr);
}

// Makes room for `count` more bytes. The room at least doubles, so that a large blob isn't copied again and
// again.
bool CQvDataMemBlockArchive::grow(size_t count) {
  const size_t room = UINT32_MAX - size_;
  // With 100 bytes held, 10 to add and a step of 64, the capacity becomes 200. Near 4 GiB `room`
  // caps the growth.
  const size_t capacity = size_ + std::min(room, std::max<size_t>({size_, count, growStep_}));
  void* larger = count <= room ? std::realloc(buffer_, capacity) : nullptr;
  // A failed realloc leaves the old block alone, so `buffer_` is replaced only after success.
  if (!larger) {
    hasFailed_ = true;
    return false;
  }
  buffer_ = static_cast<uint8_t*>(larger);
  capacity_ = static_cast<uint32_t>(capacity);
  return true;
}

void CQvDataMemBlockArchive::writeString(std::string_view bytes) {
  // The reader takes the count as signed, so a longer text would look negative to it.
  hasFailed_ |= bytes.size() > INT32_MAX;
  writeChunk(bytes.data(), bytes.size());
  if (!bytes.empty()) writeUInt8(0);
}

std::string_view CQvDataMemBlockArchive::takeString() {
  const int32_t count = readInt32();
  if (count <= 0) return {};
  // The extra byte is the closing zero, which has to be consumed too, or the next read would start
  // on it.
  const std::string_view bytes = take(static_cast<size_t>(count) + 1).substr(0, count);
  return bytes.substr(0, bytes.find('\0'));
}

void CQvDataMemBlockArchive::writeChunk(const void* data, size_t count) {
  writeUInt32(static_cast<uint32_t>(count));
  write(data, count);
}

void* CQvDataMemBlockArchive::readChunk(uint32_t& count) {
  const std::string_view bytes = takeChunk();
  void* copy = bytes.empty() ? nullptr : std::malloc(bytes.size());
  count = copy ? static_cast<uint32_t>(bytes.size()) : 0;
  return copy ? std::memcpy(copy, bytes.data(), count) : nullptr;
}
