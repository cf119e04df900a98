/*
 * Wraps the system's file calls for paths that may be written with backslashes; most functions
 * that take a path pass it through `systemPath` first. A `File` owns one descriptor and closes it
 * before it opens another or is destroyed. A temporary file starts on disk where it can. When the
 * disk is full, `write` has `moveToMemory` copy it into memory, and then carries on.
 */
#include "platform/files.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <utility>

#include "platform/paths.h"
#include "platform/random.h"

namespace platform {

namespace {

// lstat doesn't follow a final link, so a link without a target counts too.
bool namesSomething(const std::string& path) {
  struct stat status;
  return lstat(path.c_str(), &status) == 0;
}

int systemFlags(File::Mode mode) {
  switch (mode) {
    case File::Mode::read:
      return O_RDONLY;
    case File::Mode::readWrite:
      return O_RDWR;
    case File::Mode::append:
      return O_RDWR | O_APPEND | O_CREAT | O_NOFOLLOW;
    case File::Mode::replace:
      return O_RDWR | O_CREAT | O_TRUNC;
    case File::Mode::createExclusive:
      return O_RDWR | O_CREAT | O_EXCL;
  }
  return O_RDONLY;
}

// Without O_NONBLOCK the opening of a pipe waits for its other end. With it the opening of a regular file
// fails while a file server has lent the file out; then waiting is right, and short.
int openWithoutWaiting(const char* path, int flags, mode_t mode) {
  const int descriptor = ::open(path, flags | O_NONBLOCK, mode);
  return descriptor < 0 && errno == EWOULDBLOCK ? ::open(path, flags, mode) : descriptor;
}

}  // namespace

PathKind pathKind(const std::string& path) {
  struct stat status;
  if (stat(systemPath(path).c_str(), &status) != 0) return PathKind::missing;
  if (S_ISREG(status.st_mode)) return PathKind::file;
  return S_ISDIR(status.st_mode) ? PathKind::folder : PathKind::other;
}

bool isLink(const std::string& path) {
  struct stat status;
  return lstat(systemPath(path).c_str(), &status) == 0 && S_ISLNK(status.st_mode);
}

// A backslash is legal in a name here, so a path that exists as written wins. Otherwise
// `out\a.txt` becomes `out/a.txt` if `out/` exists, and stays as it is if not.
std::string systemPath(const std::string& path) {
  if (path.find('\0') != std::string::npos) return {};
  if (path.find('\\') == std::string::npos || namesSomething(path)) return path;
  std::string slashed = path;
  std::replace(slashed.begin(), slashed.end(), '\\', '/');
  const std::string folder = slashed.substr(0, slashed.rfind('/') + 1);
  return namesSomething(folder) ? slashed : path;
}

std::string absolutePath(const std::string& path) {
  std::error_code failure;
  return std::filesystem::absolute(systemPath(path), failure);
}

bool isSameFile(const std::string& path, const std::string& other) {
  std::error_code failure;
  return std::filesystem::equivalent(systemPath(path), systemPath(other), failure);
}

bool makeFolder(const std::string& path) {
  return mkdir(systemPath(path).c_str(), 0777) == 0 || pathKind(path) == PathKind::folder;
}

bool makeFolders(const std::string& path) {
  std::error_code failure;
  std::filesystem::create_directories(systemPath(path), failure);
  return pathKind(path) == PathKind::folder;
}

// Tries `path`, then for user 1000 `path-1000`. mkdir also fails when the folder is there already,
// so the check after it decides: a real folder, not a link, owned by the effective user. Empty
// when neither will do.
std::string ownFolder(const std::string& path) {
  for (const std::string& candidate : {path, path + "-" + std::to_string(geteuid())}) {
    struct stat status;
    mkdir(candidate.c_str(), 0777);
    if (lstat(candidate.c_str(), &status) == 0 && S_ISDIR(status.st_mode) && status.st_uid == geteuid())
      return candidate;
  }
  return {};
}

bool removeFile(const std::string& path) { return unlink(systemPath(path).c_str()) == 0; }

bool canOpenFiles() {
  const int descriptor = ::open("/", O_RDONLY | O_CLOEXEC);
  // Only a full descriptor table, of the process or of the system, counts as no.
  if (descriptor < 0) return errno != EMFILE && errno != ENFILE;
  ::close(descriptor);
  return true;
}

File::File(File&& other) noexcept { *this = std::move(other); }

// Swaps, so the descriptor held before passes to `other`, which closes it at the latest when
// destroyed.
File& File::operator=(File&& other) noexcept {
  std::swap(descriptor_, other.descriptor_);
  std::swap(mayMoveToMemory_, other.mayMoveToMemory_);
  return *this;
}

File::~File() { close(); }

ReadFailure File::open(const std::string& path, Mode mode) {
  close();
  const mode_t access = mode == Mode::createExclusive ? 0600 : 0666;
  const int flags = systemFlags(mode) | O_CLOEXEC | O_NOCTTY;
  descriptor_ = openWithoutWaiting(systemPath(path).c_str(), flags, access);
  if (!isOpen()) return errno == ENOENT || errno == ENOTDIR ? ReadFailure::missing : ReadFailure::unreadable;
  struct stat status;
  // Asks the descriptor, not the path, so the answer holds for the very file that was opened.
  if (fstat(descriptor_, &status) == 0 && S_ISREG(status.st_mode)) return ReadFailure::none;
  close();
  return ReadFailure::notRegular;
}

// Tries a file without a name, then a named one that is unlinked at once and lives on through its
// descriptor, then memory. Only the two on disk may move later.
bool File::openTemporary() {
  close();
  const std::string folder = temporaryFolder();
  descriptor_ = ::open(folder.c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC, 0600);
  mayMoveToMemory_ = isOpen();
  if (isOpen()) return true;
  // Some file systems know only files with names.
  const std::string path = folder + randomName();
  if (!folder.empty() && open(path, Mode::createExclusive) == ReadFailure::none) {
    mayMoveToMemory_ = true;
    return unlink(path.c_str()) == 0;
  }
  // A service may have no folder that it can write to.
  return openInMemory();
}

bool File::openInMemory() {
  close();
  descriptor_ = memfd_create("temporary", MFD_CLOEXEC);
  return isOpen();
}

// The file goes on at the place where it is.
bool File::moveToMemory() {
  // `mayMoveToMemory_` is false in `memory`, so a failing write in here can't start another move,
  // nor can a later one after the swap. The swap leaves the disk file to `memory`, which closes it
  // on return.
  File memory;
  const int64_t place = position();
  if (!memory.openInMemory() || !seek(0)) return false;
  char block[1 << 14];
  for (int64_t count; (count = read(block, sizeof block)) != 0;) {
    if (count < 0 || !memory.write(block, static_cast<size_t>(count))) return false;
  }
  *this = std::move(memory);
  return seek(place);
}

bool File::close() {
  // Forgets the descriptor first, so that a number the system may have given out again isn't
  // closed twice.
  const int descriptor = std::exchange(descriptor_, -1);
  mayMoveToMemory_ = false;
  return descriptor < 0 || ::close(descriptor) == 0;
}

// Reads on until `count` bytes are there, so fewer mean the end of the file.
int64_t File::read(void* buffer, size_t count) {
  size_t done = 0;
  while (done < count) {
    const ssize_t got = ::read(descriptor_, static_cast<char*>(buffer) + done, count - done);
    if (got == 0) break;
    if (got < 0) {
      if (errno == EINTR) continue;
      return -1;
    }
    done += static_cast<size_t>(got);
  }
  return static_cast<int64_t>(done);
}

bool File::write(const void* bytes, size_t count) {
  auto* next = static_cast<const char*>(bytes);
  while (count > 0) {
    const ssize_t put = ::write(descriptor_, next, count);
    if (put < 0) {
      const bool isFull = errno == ENOSPC || errno == EDQUOT;
      // After a move the loop goes on with the rest: if 60 of 100 bytes were written, the other 40
      // follow in memory at the same place.
      if (errno == EINTR || (isFull && mayMoveToMemory_ && moveToMemory())) continue;
      return false;
    }
    next += put;
    count -= static_cast<size_t>(put);
  }
  return true;
}

int64_t File::size() const {
  struct stat status;
  return fstat(descriptor_, &status) == 0 ? status.st_size : -1;
}

int64_t File::position() const { return lseek(descriptor_, 0, SEEK_CUR); }

bool File::seek(int64_t position) { return lseek(descriptor_, position, SEEK_SET) >= 0; }

ReadFailure readWholeFile(const std::string& path, std::string& content) {
  File file;
  if (const ReadFailure failure = file.open(path, File::Mode::read); failure != ReadFailure::none)
    return failure;
  // One byte more than the size, so that a short read tells the end; some system files have no size at all.
  std::string bytes(static_cast<size_t>(std::max<int64_t>(file.size(), 0)) + 1, '\0');
  size_t used = 0;
  for (;;) {
    const int64_t got = file.read(bytes.data() + used, bytes.size() - used);
    if (got < 0) return ReadFailure::unreadable;
    used += static_cast<size_t>(got);
    // A file of 10 bytes gets a buffer of 11, and 10 < 11 ends the loop. With a reported size of 0
    // the buffer grows from 1 to 2, 4, 8 until a read leaves room.
    if (used < bytes.size()) break;
    bytes.resize(bytes.size() * 2);
  }
  bytes.resize(used);
  // `content` is touched only now, so a failure leaves it as it was.
  content = std::move(bytes);
  return ReadFailure::none;
}

}  // namespace platform
