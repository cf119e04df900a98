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

// The bytes of a drawing file or of a piece of one, which are read or written from front to back. There are
// less than 4 GiB of them, and numbers are little-endian.
//
// After its first failure a stream has ended: reads give zeros, and writes do nothing. So not every call
// needs a check. But a loop over a number that comes from a file must ask for the status, or a damaged file
// could keep it busy.
class QvStream {
 public:
  QvStream() = default;
  virtual ~QvStream() = default;
  QvStream(const QvStream&) = delete;
  QvStream& operator=(const QvStream&) = delete;

  // How the file stores its objects, as its head says: reals in four bytes, and points without z.
  bool realsAsFloat = false;
  bool pointsAs2d = false;
  void setup(bool asFloat, bool as2d) {
    realsAsFloat = asFloat;
    pointsAs2d = as2d;
  }

  // Whether the stream has a file, or bytes in memory.
  virtual bool isOpen() const { return true; }
  // Goes to another place. Only streams that read can do that. False, and nothing changed, for a place
  // outside.
  enum Origin { kFromStart, kFromHere, kFromEnd };
  virtual bool seek(int64_t /*offset*/, Origin = kFromStart) { return false; }

  // Read or write all the bytes, or fail: with eDataShort when fewer are left, and with eInvalidInput when
  // the stream is only for the other direction.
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

  // Read and write a number, which takes as many bytes as its type. 0 when it isn't there.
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

  // The word that stands for an object in the file, see `QvFileWords`.
  uint64_t readHandle() { return take<uint64_t>(); }
  Kyad::ErrorStatus writeHandle(uint64_t word) { return put(word); }

  Kyad::ErrorStatus skip(uint32_t count) { return readOn(nullptr, count); }
  // The next bytes, as many as are in memory at the moment. Empty only at the end of the stream.
  std::string_view peek();

  // The first failure, or eOk.
  Kyad::ErrorStatus status() const { return status_; }
  // The present position, in bytes from the start.
  uint32_t tell() const { return edge_ - static_cast<uint32_t>(input_.size() + output_.size()); }
  // How many more bytes there are to read. A number in a file that would need more is wrong.
  uint32_t left() const { return end_ - tell(); }

 protected:
  template <class Byte>
  struct Window {
    Byte* next = nullptr;
    Byte* end = nullptr;

    size_t size() const { return static_cast<size_t>(end - next); }
    Byte* take(size_t count) { return std::exchange(next, next + count); }
  };

  // Called when the window is used up and there is more to read or write. Opens the next window, or answers
  // what failed.
  virtual Kyad::ErrorStatus nextInput() { return Kyad::eInvalidInput; }
  virtual Kyad::ErrorStatus nextOutput() { return Kyad::eInvalidInput; }
  void openInput(const char* bytes, size_t count);
  // False when nothing more may be written, since the stream would become too long.
  bool openOutput(char* room, size_t size);

  static constexpr uint32_t kLongest = UINT32_MAX;
  // Starts anew. `end` is the number of bytes that can be read or may be written.
  void reset(uint32_t end);
  Kyad::ErrorStatus fail(Kyad::ErrorStatus status);

  // The piece of the file that is in memory: bytes to read, or room to write. One of the two is always empty.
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
  // Takes a file over. `failure` is what the attempt to open it has just answered.
  bool open(platform::File file, platform::ReadFailure failure = platform::ReadFailure::none);
  // Why the file couldn't be opened.
  const std::string& reason() const { return reason_; }
  // The bytes stay the caller's and must outlive the reading.
  void attach(std::string_view bytes);
  bool isOpen() const override { return memory_ || file_.isOpen(); }
  // Always true.
  bool close();

  uint32_t size() const { return size_; }
  // `kFromEnd` counts from the end of the file, even if `endAt` has set an earlier end. Places after that
  // earlier end are refused.
  bool seek(int64_t offset, Origin origin = kFromStart) override;
  // Makes the stream end at another position. False, and nothing changed, when that lies before the present
  // position or past the end of the file.
  bool endAt(uint32_t position);

 private:
  Kyad::ErrorStatus nextInput() override;

  platform::File file_;
  std::unique_ptr<char[]> block_;
  const char* memory_ = nullptr;
  uint32_t size_ = 0;
  std::string reason_;
};

// Writes a file. Until `close` has succeeded the old file stays at the path, so a file is never there in
// part.
class QvFileWriteStream final : public QvStream {
 public:
  bool open(const std::string& path);
  // Opens a temporary file without a name, for a plain file that is to be packed or was unpacked.
  bool openTemporary();
  bool isOpen() const override { return target_ || temporary_.isOpen(); }

  // Puts the new file in its place. False when anything has failed since `open`: then nothing is left of the
  // new file.
  bool close();
  // Ends the writing of a temporary file, and lets `reader` read it from its start. False when anything has
  // failed.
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
  // Empties the stream, and makes room for so many bytes.
  void allocate(uint32_t size) {
    bytes_.resize(size);
    rewind();
  }
  // Empties the stream, and keeps its room.
  void rewind() {
    reset(kLongest);
    openOutput(bytes_.data(), bytes_.size());
  }

 private:
  Kyad::ErrorStatus nextOutput() override;

  std::string bytes_;
};

// Writes nothing, but counts: `tell` answers how many bytes another stream would have got.
class QvFileWriteStreamMemorySize final : public QvStream {
 public:
  QvFileWriteStreamMemorySize() { reset(kLongest); }

 private:
  Kyad::ErrorStatus nextOutput() override;

  char overwritten_[1024];
};
