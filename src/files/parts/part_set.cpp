/*
 * Names the parts of a set and moves their bytes between streams and files. When writing, a block
 * in memory collects the bytes and is flushed when it is full, when the next part begins and on
 * `close`, which then commits the whole folder. When reading, each part is opened into a stream
 * that the caller supplies.
 */
#include "files/parts/part_set.h"

#include "foundation/file_type.h"

std::vector<std::string> QvCoFileOpt::findFirstParts(const std::string& path) {
  constexpr int32_t kFewestParts = 12;
  std::vector<std::string> found;
  QvCoFileParts parts;
  if (!parts.setPath(path)) return found;
  for (int32_t number = 0; number < kFewestParts; ++number) found.push_back(parts.pathOf(number));
  std::erase(found, "");
  return found;
}

bool QvCoFileParts::setPath(const std::string& path) {
  std::string folder = ".", extension;
  if (path.find('\0') != std::string::npos || !QvT::splitPath(path, folder, name_, extension)) return false;
  files_.emplace(folder, name_, nameOf(kHead));
  return true;
}

std::string QvCoFileParts::nameOf(int32_t number) const {
  return name_ + '_' + std::to_string(number) + ".qvweb.bin";
}

std::string QvCoFileParts::turnTo(int32_t number) {
  // An explicit number leaves the counter alone: `kNext`, `kIndex`, `kNext` give parts 1, 0 and 2.
  number_ = number < 0 ? ++counter_ : number;
  return nameOf(number_);
}

bool QvCoFilePartSet::openPart(int32_t number) {
  // The block still holds the end of the previous part, so it must be written before `reset`.
  if (folder_ && !flush()) return false;
  if (!folder_) folder_.emplace(*files_);
  reset(kLongest);
  if (folder_->begin(turnTo(number))) return openOutput(block_.data(), block_.size());
  fail(Kyad::eNoTemporaryFile);
  return false;
}

bool QvCoFilePartSet::close() { return folder_ && flush() && folder_->commit(); }

bool QvCoFilePartSet::flush() {
  return status() == Kyad::eOk &&
         folder_->write(block_.data(), static_cast<size_t>(output_.next - block_.data()));
}

Kyad::ErrorStatus QvCoFilePartSet::nextOutput() {
  return flush() && openOutput(block_.data(), block_.size()) ? Kyad::eOk : Kyad::eNoTemporaryFile;
}

bool QvCoFileReadStreamControls::setPath(const std::string& path) {
  if (!QvCoFileParts::setPath(path)) return false;
  // The index is held from the start, so that `wasReplaced` can compare it after reading.
  files_->hold(nameOf(kIndex));
  return true;
}

bool QvCoFileReadStreamControls::openPart(int32_t number, QvFileReadStream& stream) {
  platform::File file;
  const platform::ReadFailure failure = files_->open(turnTo(number), file);
  reason_ = stream.open(std::move(file), failure) && stream.size() == 0 ? "it is empty" : stream.reason();
  return reason_.empty();
}
