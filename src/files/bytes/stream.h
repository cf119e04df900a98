#pragma once

#include <bit>
#include <cstdint>
#include <cstring>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

#include "database/runtime/status.h"
#include "platform/files.h"
#include "platform/replacing_writer.h"

// The bytes of a drawing file, or of a piece of one, read or written from front to back. There are less than
// 4 GiB of them, and numbers are little-endian. A stream remembers its first failure and ends there, so a
// loop over a count that a file claims must ask for the status.
class QvStream {
 public:
  QvStream() = default;
  virtual ~QvStream() = default;
  QvStream(const QvStream&) = delete;
  QvStream& operator=(const QvStream&) = delete;

  // How the objects in the file are coded, as its head says: reals in four bytes, points without z.
  bool realsAsFloat = false;
  bool pointsAs2d = false;
  void setup(bool asFloat, bool as2d) {
    realsAsFloat = asFloat;
    pointsAs2d = as2d;
  }

  // Whether it has a file, or bytes in memory.
  virtual bool isOpen() const { return true; }
  // Only for reading. False, and nothing changed, for a place outside.
  enum Origin { kFromStart, kFromHere, kFromEnd };
  virtual bool seek(int64_t /*offset*/, Origin = kFromStart) { return false; }

  // All of the bytes or a failure: eDataShort when fewer are left, eInvalidInput when the stream only goes
  // the other way.
  Kyad::ErrorStatus read(void* bytes, uint32_t count) {
    if (count > input_.size() || count == 0) return readOn(bytes, count);
    std::memcpy(bytes, input_.take(count), count);
    return Kyad::eOk;
  }
  Kyad::ErrorStatus write(const void* bytes, uint32_t count) {
    if (count > output_.size() || count == 0) return writeOn(bytes, count);
    std::memcpy(output_.take(count), bytes, count);
    return Kyad::eOk;
  }

  // A number as wide as its type; 0 when it isn't there.
  template <class T>
  T take() {
    requireNumber<T>();
    T value{};
    return read(&value, sizeof value) == Kyad::eOk ? value : T{};
  }
  template <class T>
  Kyad::ErrorStatus put(T value) {
    requireNumber<T>();
    return write(&value, sizeof value);
  }

  // The word that stands for an object.
  uint64_t readHandle() { return take<uint64_t>(); }
  Kyad::ErrorStatus writeHandle(uint64_t word) { return put(word); }

  Kyad::ErrorStatus skip(uint32_t count) { return readOn(nullptr, count); }
  // What comes next, as far as it lies in memory; empty only where the stream ends.
  std::string_view peek();

  // The first failure.
  Kyad::ErrorStatus status() const { return status_; }
  // How many bytes have been read or written.
  uint32_t tell() const { return edge_ - static_cast<uint32_t>(input_.size() + output_.size()); }
  // How many more there are to read. No count or length that a file claims may need more.
  uint32_t left() const { return end_ - tell(); }

 protected:
  template <class Byte>
  struct Window {
    Byte* next = nullptr;
    Byte* end = nullptr;

    size_t size() const { return static_cast<size_t>(end - next); }
    Byte* take(size_t count) { return std::exchange(next, next + count); }
  };

  // Called with the window used up and more to come: opens the next one, or says what failed.
  virtual Kyad::ErrorStatus nextInput() { return Kyad::eInvalidInput; }
  virtual Kyad::ErrorStatus nextOutput() { return Kyad::eInvalidInput; }
  void openInput(const char* bytes, size_t count);
  // False when nothing more may be written.
  bool openOutput(char* room, size_t size);

  static constexpr uint32_t kLongest = UINT32_MAX;
  // Starts anew: `end` is how much there is to read, or may be written.
  void reset(uint32_t end);
  Kyad::ErrorStatus fail(Kyad::ErrorStatus status);

  // What lies in memory: bytes to read, or room to write. One of the two is always empty.
  Window<const char> input_;
  Window<char> output_;
  uint32_t edge_ = 0;  // the position of the window's end
  uint32_t end_ = 0;

 private:
  template <class T>
  static void requireNumber() {
    static_assert(std::is_arithmetic_v<T> && !std::is_same_v<T, bool>);
    static_assert(std::endian::native == std::endian::little);
  }
  Kyad::ErrorStatus readOn(void* bytes, uint32_t count);
  Kyad::ErrorStatus writeOn(const void* bytes, uint32_t count);

  Kyad::ErrorStatus status_ = Kyad::eOk;
};

// Reads a file, or bytes in memory as if they were one.
class QvFileReadStream final : public QvStream {
 public:
  // False for anything but a regular file of less than 4 GiB.
  bool open(const std::string& path);
  // `failure` is what the attempt to open the file has just answered.
  bool open(platform::File file, platform::ReadFailure failure = platform::ReadFailure::none);
  // Why the file couldn't be opened.
  const std::string& reason() const { return reason_; }
  // The bytes stay the caller's and must outlive the reading.
  void attach(std::string_view bytes);
  bool isOpen() const override { return memory_ || file_.isOpen(); }
  // Always true.
  bool close();

  uint32_t size() const { return size_; }
  // It counts back from the end of the file, and may go up to the present end.
  bool seek(int64_t offset, Origin origin = kFromStart) override;
  // The end may lie anywhere from the present position to the end of the file; otherwise nothing changes.
  bool endAt(uint32_t position);

 private:
  Kyad::ErrorStatus nextInput() override;

  platform::File file_;
  std::unique_ptr<char[]> block_;
  const char* memory_ = nullptr;
  uint32_t size_ = 0;
  std::string reason_;
};

// Writes a file that is complete or isn't there: the old one stays until the new one is closed.
class QvFileWriteStream final : public QvStream {
 public:
  bool open(const std::string& path);
  // A file without a name, for a drawing on its way into or out of a packed file.
  bool openTemporary();
  bool isOpen() const override { return target_ || temporary_.isOpen(); }

  // False when anything has failed since the opening; nothing is left of the new file then.
  bool close();
  // The same for a temporary file, which `reader` then reads from its start.
  bool closeInto(QvFileReadStream& reader);
  // What failed, for the log.
  const std::string& reason() const { return reason_; }

 private:
  bool start(bool opened);
  bool flush();
  bool remember(bool success);
  Kyad::ErrorStatus nextOutput() override;

  std::optional<platform::ReplacingWriter> target_;
  platform::File temporary_;
  std::unique_ptr<char[]> block_;
  std::string reason_;
};

// Writes into memory.
class QvFileWriteStreamMemory final : public QvStream {
 public:
  QvFileWriteStreamMemory() { reset(kLongest); }
  std::string_view bytes() const { return {bytes_.data(), tell()}; }
  // Empty again, with room for so many bytes before it has to grow.
  void allocate(uint32_t size) {
    bytes_.resize(size);
    rewind();
  }
  // Empty again, with the room that it has.
  void rewind() {
    reset(kLongest);
    openOutput(bytes_.data(), bytes_.size());
  }

 private:
  Kyad::ErrorStatus nextOutput() override;

  std::string bytes_;
};

// Writes nothing: its position tells how long the same bytes would be elsewhere.
class QvFileWriteStreamMemorySize final : public QvStream {
 public:
  QvFileWriteStreamMemorySize() { reset(kLongest); }

 private:
  Kyad::ErrorStatus nextOutput() override;

  char overwritten_[1024];
};
