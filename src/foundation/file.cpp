#include "foundation/file.h"

#include <algorithm>
#include <cstdio>
#include <vector>

#include "foundation/data_file.h"
#include "foundation/kernel_data.h"
#include "foundation/log.h"
#include "foundation/md5.h"
#include "platform/clock.h"
#include "platform/paths.h"
#include "platform/replacing_writer.h"

using platform::File;
using platform::PathKind;
using platform::ReadFailure;

namespace {

// Writes a failure to the log. True when there is none.
bool reportFailure(const std::string& path, ReadFailure failure) {
  static constexpr const char* kReasons[] = {"", "there is no such file", "it is no regular file",
                                             "the system refuses it"};
  if (failure == ReadFailure::none) return true;
  Qv::writeLog("Can't read \"" + path + "\": " + kReasons[static_cast<int>(failure)], Qv::kLogError);
  return false;
}

}  // namespace

bool QvFile::Open(const char* path, uint32_t flags) {
  Close();
  if (!path) return false;
  File::Mode mode = flags & readWrite ? File::Mode::readWrite : File::Mode::read;
  if (flags & append) mode = File::Mode::append;
  if (flags & create) mode = flags & keepContent ? File::Mode::append : File::Mode::replace;
  return file_.open(path, mode) == ReadFailure::none;
}

size_t QvFile::Read(void* buffer, size_t count) {
  return buffer ? static_cast<size_t>(std::max<int64_t>(file_.read(buffer, count), 0)) : 0;
}

bool QvFile::Write(const void* buffer, size_t count) { return buffer && file_.write(buffer, count); }

int64_t QvFile::Seek(int64_t offset, int origin) {
  const int64_t base = origin == start ? 0 : origin == current ? file_.position() : file_.size();
  return base >= 0 && file_.seek(base + offset) ? base + offset : 0;
}

int64_t QvFile::GetPosition() const { return file_.position(); }

int64_t QvFile::GetLength() const { return std::max<int64_t>(file_.size(), 0); }

bool QvFileOpt::DeleteFileA(const std::string& path) { return platform::removeFile(path); }

namespace QvT {

bool isFileExist(const std::string& path) {
  const PathKind kind = platform::pathKind(path);
  return kind != PathKind::missing && kind != PathKind::folder;
}

bool CheckFolderExist(const std::string& path) { return platform::pathKind(path) == PathKind::folder; }

bool createDir(const std::string& path) { return platform::makeFolder(path); }

std::string getFileMd5(const std::string& path) {
  File file;
  if (!reportFailure(path, file.open(path, File::Mode::read))) return {};
  Md5Context context;
  std::vector<char> block(size_t{256} << 10);
  int64_t got;
  while ((got = file.read(block.data(), block.size())) > 0) md5Update(context, block.data(), got);
  if (got < 0) reportFailure(path, ReadFailure::unreadable);
  if (got < 0 || context.length == 0) return {};

  Md5Digest digest;
  md5Final(context, digest);
  std::string text;
  for (const uint8_t byte : digest) {
    char digits[3];
    std::snprintf(digits, sizeof digits, "%02x", byte);
    text += digits;
  }
  return text;
}

}  // namespace QvT

FileDigests& fileDigestCache() {
  static FileDigests cache;
  return cache;
}

std::string getFileMd5Cached(FileDigests& cache, const std::string& path) {
  if (const auto known = cache.find(path); known != cache.end()) return known->second;
  std::string digest = QvT::getFileMd5(path);
  if (!digest.empty()) cache.emplace(path, digest);
  return digest;
}

bool readFileBytes(const std::string& path, std::string& bytes) {
  return reportFailure(path, platform::readWholeFile(path, bytes));
}

std::string readFileToString(const std::string& path) {
  std::string text;
  readFileBytes(path, text);
  text.resize(std::min(text.size(), text.find('\0')));
  return text;
}

std::string& readFileText(std::string& text, const std::string& path) {
  return text = readFileToString(path);
}

bool writeTextFile(const std::string& path, std::string_view text) {
  using platform::ReplacingWriter;
  ReplacingWriter writer(path, ReplacingWriter::ClosedFolder::writeInPlace);
  if (writer.write(text.data(), text.size()) && writer.commit()) return true;
  Qv::writeLog("Can't write \"" + path + "\": " + writer.failure(), Qv::kLogError);
  return false;
}

std::string getTempDirectory() {
  std::string folder = platform::temporaryFolder();
  if (folder.empty()) folder = getModuleDirectory();
  if (!folder.ends_with('/')) folder += '/';
  return folder;
}

std::string getTempFileName(const char* extension) {
  const platform::LocalTime now = platform::localTime();
  std::string base = getTempDirectory();
  for (const int part : {now.year, now.month, now.day, now.hour, now.minute, now.second}) {
    base += std::to_string(part);
  }
  const std::string ending = extension ? std::string(".") + extension : std::string();
  for (int i = 1;; ++i) {
    const std::string path = base + "-" + std::to_string(i) + ending;
    if (platform::pathKind(path) == PathKind::missing) return path;
  }
}

const char* Qv::GetShxFileDir() {
  static const std::string folder = findDataFile(getKernelData().fontFolder);
  return folder.c_str();
}
