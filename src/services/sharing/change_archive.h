#pragma once

#include <bit>
#include <cstdint>
#include <cstring>
#include <string_view>

#include "foundation/drawing_text.h"

// The numbers that an archive holds, each as wide as its type.
#define KY_ARCHIVE_NUMBERS(X) \
  X(UInt32, uint32_t)         \
  X(Double, double)           \
  X(Float, float)             \
  X(Int32, int32_t)           \
  X(UInt8, uint8_t)           \
  X(UInt16, uint16_t)         \
  X(Int16, int16_t)           \
  X(Long, int32_t)            \
  X(Short, int16_t)           \
  X(Int8, int8_t)             \
  X(Int64, int64_t)

static_assert(std::endian::native == std::endian::little);

// The bytes of a change blob, either being written or being read.
class CQvDataMemBlockArchive {
 public:
  // For writing.
  CQvDataMemBlockArchive(uint32_t initialCapacity, uint32_t growStep);
  // For reading. Bytes that it owns come from malloc.
  CQvDataMemBlockArchive(const void* data, uint32_t length, bool owns);
  ~CQvDataMemBlockArchive();
  CQvDataMemBlockArchive(const CQvDataMemBlockArchive&) = delete;
  CQvDataMemBlockArchive& operator=(const CQvDataMemBlockArchive&) = delete;

  uint32_t length() const { return size_; }
  bool isEnd() const { return isWriting_ || cursor_ >= size_; }
  // A read didn't fit, or a write found no memory or would have passed 4 GiB. It stays so.
  bool hasFailed() const { return hasFailed_; }
  // Null behind the data. Valid until the next write.
  uint8_t* pointerAt(uint32_t position) const { return position < size_ ? buffer_ + position : nullptr; }
  // The caller releases the bytes with `free`; the archive is empty afterwards.
  void* release();

  // Answers where the bytes start; 0 when none were written.
  uint32_t write(const void* data, size_t count) {
    if (!isWriting_ || count == 0 || (count > capacity_ - size_ && !grow(count))) return 0;
    const uint32_t start = size_;
    std::memcpy(buffer_ + start, data, count);
    size_ += static_cast<uint32_t>(count);
    return start;
  }
  // False, and nothing moved, when the bytes aren't there.
  bool read(void* destination, size_t count) {
    const std::string_view bytes = take(count);
    if (!bytes.empty()) std::memcpy(destination, bytes.data(), count);
    return !isWriting_ && bytes.size() == count;
  }
  bool skip(size_t count) { return take(count).size() == count && !isWriting_; }
  // The next bytes where they lie; none when they aren't all there.
  std::string_view take(size_t count) {
    if (isWriting_) return {};
    if (count > size_ - cursor_) {
      hasFailed_ = true;
      return {};
    }
    const std::string_view bytes(reinterpret_cast<const char*>(buffer_) + cursor_, count);
    cursor_ += static_cast<uint32_t>(count);
    return bytes;
  }

  // writeUInt32(value), readUInt32() and so on. A read that doesn't fit gives 0.
#define KY_ARCHIVE_PAIR(Name, Type)                                        \
  uint32_t write##Name(Type value) { return write(&value, sizeof value); } \
  Type read##Name() {                                                      \
    Type value = 0;                                                        \
    read(&value, sizeof value);                                            \
    return value;                                                          \
  }
  KY_ARCHIVE_NUMBERS(KY_ARCHIVE_PAIR)
#undef KY_ARCHIVE_PAIR

  // A count, and unless that is 0 the bytes and a zero. What is read ends at its first zero, and is empty
  // when it doesn't fit.
  void writeString(std::string_view bytes);
  std::string_view takeString();
  QvStringA readString() { return QvStringA::fromBytes(takeString()); }

  // A count and the bytes.
  void writeChunk(const void* data, size_t count);
  std::string_view takeChunk() { return take(readUInt32()); }
  // A copy for `free`; null, and a count of 0, without any bytes.
  void* readChunk(uint32_t& count);

 private:
  bool grow(size_t count);

  uint8_t* buffer_;
  uint32_t capacity_, size_, growStep_ = 0, cursor_ = 0;
  bool isWriting_, ownsBuffer_, hasFailed_ = false;
};

// There is only one kind of archive.
using QvDataArchiveBase = CQvDataMemBlockArchive;
