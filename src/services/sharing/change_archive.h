#pragma once

#include <bit>
#include <cstdint>
#include <cstring>
#include <string_view>

#include "foundation/drawing_text.h"

// The kinds of numbers in an archive: X(name, type).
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
  // An archive for writing.
  CQvDataMemBlockArchive(uint32_t initialCapacity, uint32_t growStep);
  // An archive for reading. With `owns` it frees `data` at its end, which must come from malloc.
  CQvDataMemBlockArchive(const void* data, uint32_t length, bool owns);
  ~CQvDataMemBlockArchive();
  CQvDataMemBlockArchive(const CQvDataMemBlockArchive&) = delete;
  CQvDataMemBlockArchive& operator=(const CQvDataMemBlockArchive&) = delete;

  uint32_t length() const { return size_; }
  bool isEnd() const { return isWriting_ || cursor_ >= size_; }
  // Whether anything has failed so far: a read past the end of the data, or a write for which there was no
  // memory or that would have passed 4 GiB.
  bool hasFailed() const { return hasFailed_; }
  // The bytes from a position on, valid until the next write. Null when there are none.
  uint8_t* pointerAt(uint32_t position) const { return position < size_ ? buffer_ + position : nullptr; }
  // The caller releases the bytes with `free`; the archive is empty afterwards.
  void* release();

  // Appends bytes and answers their position; 0 when none were written.
  uint32_t write(const void* data, size_t count) {
    if (!isWriting_ || count == 0 || (count > capacity_ - size_ && !grow(count))) return 0;
    const uint32_t start = size_;
    std::memcpy(buffer_ + start, data, count);
    size_ += static_cast<uint32_t>(count);
    return start;
  }
  // Reads so many bytes. False, and the archive stays where it is, when there aren't as many.
  bool read(void* destination, size_t count) {
    const std::string_view bytes = take(count);
    if (!bytes.empty()) std::memcpy(destination, bytes.data(), count);
    return !isWriting_ && bytes.size() == count;
  }
  bool skip(size_t count) { return take(count).size() == count && !isWriting_; }
  // Reads so many bytes without copying them. Empty when there aren't as many.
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

  // writeUInt32(value), readUInt32() and so on. Past the end of the data a read gives 0.
#define KY_ARCHIVE_PAIR(Name, Type)                                        \
  uint32_t write##Name(Type value) { return write(&value, sizeof value); } \
  Type read##Name() {                                                      \
    Type value = 0;                                                        \
    read(&value, sizeof value);                                            \
    return value;                                                          \
  }
  KY_ARCHIVE_NUMBERS(KY_ARCHIVE_PAIR)
#undef KY_ARCHIVE_PAIR

  // A text is the number of its bytes and, unless that is 0, the bytes and a zero. Reading ends at the first
  // zero. The result is empty when the data ends before the text does.
  void writeString(std::string_view bytes);
  std::string_view takeString();
  QvStringA readString() { return QvStringA::fromBytes(takeString()); }

  // A chunk is the number of its bytes, and the bytes.
  void writeChunk(const void* data, size_t count);
  std::string_view takeChunk() { return take(readUInt32()); }
  // Reads a chunk into a copy, which the caller releases with `free`. Null, and a count of 0, when there are
  // no bytes.
  void* readChunk(uint32_t& count);

 private:
  bool grow(size_t count);

  uint8_t* buffer_;
  uint32_t capacity_, size_, growStep_ = 0, cursor_ = 0;
  bool isWriting_, ownsBuffer_, hasFailed_ = false;
};

// Another name for the only kind of archive.
using QvDataArchiveBase = CQvDataMemBlockArchive;
