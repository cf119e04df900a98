/*
 * Moves bytes through a window, which is the piece of a file or of memory at hand. The inline
 * `read` and `write` in the header use it up, and then `readOn` and `writeOn` get the next one
 * from the derived class through `nextInput` or `nextOutput`. `edge_` is the position where the
 * window ends, so the present position is `edge_` less what the window still holds. A failure
 * empties both windows and moves the end to the present position, so that later calls find nothing
 * to do.
 */
#include "files/bytes/stream.h"

#include <algorithm>
#include <cerrno>
#include <system_error>

namespace {

constexpr size_t kBlockSize = size_t{64} << 10;

void allocateBlock(std::unique_ptr<char[]>& block) {
  if (!block) block = std::make_unique_for_overwrite<char[]>(kBlockSize);
}

// The reason, for the log, why a file can't be read as a drawing file. Empty when it can.
std::string whyUnreadable(const platform::File& file, platform::ReadFailure failure) {
  if (failure == platform::ReadFailure::notRegular) return "it is no regular file";
  const int64_t size = failure == platform::ReadFailure::none && file.isOpen() ? file.size() : -1;
  if (size < 0) return std::generic_category().message(errno);
  // Positions have 32 bits, so 4294967295 bytes are the most that fit.
  return size <= UINT32_MAX ? "" : "it has 4 GiB or more";
}

}  // namespace

void QvStream::reset(uint32_t end) {
  input_ = {};
  output_ = {};
  edge_ = 0;
  end_ = end;
  status_ = Kyad::eOk;
}

Kyad::ErrorStatus QvStream::fail(Kyad::ErrorStatus status) {
  // `tell` needs the sizes of the windows, so this must come before they are emptied. With both
  // marks equal, `left` answers 0 from now on.
  edge_ = end_ = tell();
  input_ = {};
  output_ = {};
  return status_ = status;
}

void QvStream::openInput(const char* bytes, size_t count) {
  input_ = {bytes, bytes + count};
  edge_ += static_cast<uint32_t>(count);
}

bool QvStream::openOutput(char* room, size_t size) {
  // Near the limit the window shrinks: with 100 bytes left before `end_`, a block of 64 KiB offers
  // only 100.
  size = std::min<size_t>(size, end_ - edge_);
  output_ = {room, room + size};
  edge_ += static_cast<uint32_t>(size);
  return size > 0;
}

Kyad::ErrorStatus QvStream::readOn(void* bytes, uint32_t count) {
  // Fails before any byte is taken, so `bytes` isn't filled in part when the stream is simply too
  // short. A count of 0 passes through and answers the status.
  if (status_ == Kyad::eOk && count > left()) return fail(Kyad::eDataShort);
  auto* next = static_cast<char*>(bytes);
  while (status_ == Kyad::eOk && count > 0) {
    if (input_.size() == 0) {
      if (const Kyad::ErrorStatus status = nextInput(); status != Kyad::eOk) return fail(status);
    }
    const auto piece = static_cast<uint32_t>(std::min<size_t>(count, input_.size()));
    const char* from = input_.take(piece);
    // Null means skipping: the bytes are still loaded, but not copied.
    if (next) next = std::copy_n(from, piece, next);
    count -= piece;
  }
  return status_;
}

Kyad::ErrorStatus QvStream::writeOn(const void* bytes, uint32_t count) {
  auto* next = static_cast<const char*>(bytes);
  while (status_ == Kyad::eOk && count > 0) {
    if (output_.size() == 0) {
      if (const Kyad::ErrorStatus status = nextOutput(); status != Kyad::eOk) return fail(status);
    }
    const auto piece = static_cast<uint32_t>(std::min<size_t>(count, output_.size()));
    std::copy_n(next, piece, output_.take(piece));
    next += piece;
    count -= piece;
  }
  return status_;
}

// Doesn't move the position; a caller that has used some of the bytes must `skip` them.
std::string_view QvStream::peek() {
  if (input_.size() == 0 && left() > 0) {
    if (const Kyad::ErrorStatus status = nextInput(); status != Kyad::eOk) fail(status);
  }
  return {input_.next, input_.size()};
}

bool QvFileReadStream::open(const std::string& path) {
  platform::File file;
  const platform::ReadFailure failure = file.open(path, platform::File::Mode::read);
  return open(std::move(file), failure);
}

bool QvFileReadStream::open(platform::File file, platform::ReadFailure failure) {
  // Comes before `close`, which could change `errno`. The old file is closed even if the new one
  // is refused.
  reason_ = whyUnreadable(file, failure);
  close();
  if (!reason_.empty()) return false;
  file_ = std::move(file);
  allocateBlock(block_);
  reset(size_ = static_cast<uint32_t>(file_.size()));
  return true;
}

bool QvFileReadStream::close() {
  file_.close();
  // An empty view has a null address, which also clears `memory_`, so `isOpen` answers false.
  attach({});
  return true;
}

void QvFileReadStream::attach(std::string_view bytes) {
  memory_ = bytes.data();
  reset(size_ = static_cast<uint32_t>(bytes.size()));
}

bool QvFileReadStream::seek(int64_t offset, Origin origin) {
  const int64_t position = offset + (origin == kFromHere ? tell() : origin == kFromEnd ? size_ : 0);
  if (position < 0 || position > end_ || status() != Kyad::eOk) return false;
  // Nothing is loaded yet: the next read finds an empty window and starts at `edge_`.
  input_ = {};
  edge_ = static_cast<uint32_t>(position);
  return true;
}

bool QvFileReadStream::endAt(uint32_t position) {
  const uint32_t here = tell();
  // Compares with `size_` and not `end_`, so a later call may move the end back outwards.
  if (position < here || position > size_ || status() != Kyad::eOk) return false;
  end_ = position;
  // Drops the window, which may hold bytes past the new end.
  return seek(here);
}

Kyad::ErrorStatus QvFileReadStream::nextInput() {
  const size_t rest = end_ - edge_;
  if (memory_) {
    openInput(memory_ + edge_, rest);
    return Kyad::eOk;
  }
  // Seeks each time, since `seek` may have moved `edge_` without touching the file.
  const int64_t got = file_.seek(edge_) ? file_.read(block_.get(), std::min(rest, kBlockSize)) : -1;
  // Fewer bytes than the file had when it was opened: somebody has cut it since.
  if (got <= 0) return Kyad::eDataShort;
  openInput(block_.get(), static_cast<size_t>(got));
  return Kyad::eOk;
}

bool QvFileWriteStream::open(const std::string& path) {
  temporary_.close();
  target_.emplace(path);
  return start(target_->write(nullptr, 0));
}

bool QvFileWriteStream::openTemporary() {
  target_.reset();
  return start(temporary_.openTemporary());
}

bool QvFileWriteStream::start(bool opened) {
  reason_.clear();
  allocateBlock(block_);
  reset(kLongest);
  openOutput(block_.get(), kBlockSize);
  return remember(opened);
}

bool QvFileWriteStream::remember(bool success) {
  if (!success) reason_ = target_ ? target_->failure() : std::generic_category().message(errno);
  return success;
}

// Writes the window's used part but doesn't empty it, so a second call would write the same bytes
// again. After a failure `output_.next` is null, so callers check the status first.
bool QvFileWriteStream::flush() {
  const auto count = static_cast<size_t>(output_.next - block_.get());
  return remember(target_ ? target_->write(block_.get(), count) : temporary_.write(block_.get(), count));
}

Kyad::ErrorStatus QvFileWriteStream::nextOutput() {
  if (flush() && openOutput(block_.get(), kBlockSize)) return Kyad::eOk;
  // No reason so far means that the flush went well and `openOutput` found no room below the
  // limit.
  if (reason_.empty()) reason_ = "it would reach 4 GiB";
  return target_ ? Kyad::eTargetNotWritten : Kyad::eNoTemporaryFile;
}

bool QvFileWriteStream::close() {
  // Stops at the first failure, so the new file takes its place only after its last bytes are
  // written.
  const bool complete = target_ && status() == Kyad::eOk && flush() && remember(target_->commit());
  target_.reset();
  return complete;
}

bool QvFileWriteStream::closeInto(QvFileReadStream& reader) {
  return status() == Kyad::eOk && flush() && remember(reader.open(std::move(temporary_)));
}

Kyad::ErrorStatus QvFileWriteStreamMemory::nextOutput() {
  const size_t used = bytes_.size();
  // Room grows from 64 KiB to 128, 256 and so on. It may move, so views from `bytes` don't outlast
  // further writing.
  bytes_.resize(std::max(kBlockSize, used * 2));
  return openOutput(bytes_.data() + used, bytes_.size() - used) ? Kyad::eOk : Kyad::eInvalidInput;
}

Kyad::ErrorStatus QvFileWriteStreamMemorySize::nextOutput() {
  // Hands out the same room again and again; only `edge_` grows.
  return openOutput(overwritten_, sizeof overwritten_) ? Kyad::eOk : Kyad::eInvalidInput;
}
