#include "platform/replacing_writer.h"

#include <fcntl.h>
#include <limits.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <system_error>

#include "platform/random.h"
#include "platform/side_files.h"

namespace platform {

namespace {

// Follows the links of a path, also when nothing is there yet; empty when they run in a circle. A link below
// /proc stands for an open file, so there it ends.
std::string followLinks(std::string path) {
  constexpr int kMostLinks = 40;  // the system follows as many
  for (int links = 0; links < kMostLinks; ++links) {
    char next[PATH_MAX];
    const ssize_t length = path.starts_with("/proc/") ? -1 : readlink(path.c_str(), next, sizeof next);
    if (length < 0) return path;
    path.resize(next[0] == '/' ? 0 : path.rfind('/') + 1);
    path.append(next, static_cast<size_t>(length));
  }
  return {};
}

// So many saves of one file at a time find a name that the next save looks at. Further ones get random names.
constexpr int kSideNames = 8;

std::string sideName(const std::string& stem, int number) {
  return stem + std::to_string(number) + ".saving";
}

void removeAbandoned(const std::string& sideName) {
  const int descriptor = open(sideName.c_str(), O_RDWR | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
  if (descriptor < 0) return;
  // Between opening and locking it may have become the target of a save that is complete.
  if (side::lock(descriptor) && side::leadsTo(sideName, descriptor)) unlink(sideName.c_str());
  close(descriptor);
}

// Some file systems report only at a close that a write has failed.
bool reportsNoLateFailure(int descriptor) {
  const int second = dup(descriptor);
  return second >= 0 && close(second) == 0;
}

}  // namespace

ReplacingWriter::ReplacingWriter(const std::string& path, ClosedFolder closedFolder)
    : target_(followLinks(systemPath(path))) {
  remember(open(closedFolder));
}

ReplacingWriter::~ReplacingWriter() {
  if (file_.isOpen() && side::leadsTo(beside_, file_.descriptor_)) unlink(beside_.c_str());
}

bool ReplacingWriter::remember(bool success) {
  if (!success) error_ = errno;
  return success;
}

std::string ReplacingWriter::failure() const { return std::generic_category().message(error_); }

bool ReplacingWriter::open(ClosedFolder closedFolder) {
  struct stat old;
  const bool exists = stat(target_.c_str(), &old) == 0;
  if (exists && faccessat(AT_FDCWD, target_.c_str(), W_OK, AT_EACCESS) != 0) return false;
  if (exists && (!S_ISREG(old.st_mode) || target_.starts_with("/proc/"))) return openInPlace();
  if (openBeside(exists ? 0600 : 0666)) return true;
  const bool folderIsClosed = errno == EACCES || errno == EPERM;
  return exists && folderIsClosed && closedFolder == ClosedFolder::writeInPlace && openInPlace();
}

bool ReplacingWriter::openInPlace() {
  // A pipe that nobody reads is refused instead of waited for; after that, writing may wait.
  file_.descriptor_ = ::open(target_.c_str(), O_WRONLY | O_TRUNC | O_NONBLOCK | O_CLOEXEC | O_NOCTTY);
  return file_.isOpen() && fcntl(file_.descriptor_, F_SETFL, 0) == 0;
}

bool ReplacingWriter::openBeside(unsigned mode) {
  if (target_.empty() || target_.back() == '/') return false;
  const std::string stem = side::stemOf(target_);
  for (int i = 0; i < kSideNames; ++i) removeAbandoned(sideName(stem, i));
  for (int i = 0; i < kSideNames; ++i) {
    if (claim(sideName(stem, i), mode)) return true;
  }
  return claim(stem + randomName() + ".saving", mode);
}

bool ReplacingWriter::claim(const std::string& sideName, unsigned mode) {
  file_.descriptor_ = ::open(sideName.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, mode);
  if (!file_.isOpen()) return false;
  // Until it is locked, another save may take the new file for an abandoned one and remove it.
  if (side::claim(sideName, file_.descriptor_)) {
    beside_ = sideName;
    return true;
  }
  file_.close();
  return false;
}

bool ReplacingWriter::write(const void* bytes, size_t count) {
  return error_ == 0 && remember(file_.write(bytes, count));
}

bool ReplacingWriter::commit() {
  if (error_ != 0 || !file_.isOpen()) return false;
  return remember((beside_.empty() || takeTheTargetsPlace()) && file_.close());
}

bool ReplacingWriter::takeTheTargetsPlace() {
  const int descriptor = file_.descriptor_;
  struct stat old;
  if (stat(target_.c_str(), &old) == 0) {
    side::takeOwnerAndMode(descriptor, old);
    // After a power failure the name must not lead to a file whose bytes never reached the disk.
    if (fdatasync(descriptor) != 0) return false;
  }
  return reportsNoLateFailure(descriptor) && side::leadsTo(beside_, descriptor) &&
         rename(beside_.c_str(), target_.c_str()) == 0;
}

}  // namespace platform
