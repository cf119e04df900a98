/*
 * Names, locks and checks the files that saves write beside a target, so that a later save can
 * tell one in use from one left behind. A name can change hands between opening and locking, which
 * is why `claim` compares inode and device after it has tried the lock.
 */
#include "platform/side_files.h"

#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <cinttypes>
#include <cstdio>

namespace platform::side {

std::string stemOf(const std::string& target) {
  // Without a slash, `npos` plus one wraps to 0.
  const size_t nameStart = target.rfind('/') + 1;
  uint64_t hash = 0xcbf29ce484222325;  // FNV-1a
  for (size_t i = nameStart; i < target.size(); ++i) {
    hash = (hash ^ static_cast<unsigned char>(target[i])) * 0x100000001b3;
  }
  char stem[24];
  std::snprintf(stem, sizeof stem, ".%016" PRIx64 "-", hash);
  return target.substr(0, nameStart) + stem;
}

bool lock(int descriptor) { return flock(descriptor, LOCK_EX | LOCK_NB) == 0; }

bool leadsTo(const std::string& name, int descriptor) {
  struct stat named, opened;
  return lstat(name.c_str(), &named) == 0 && fstat(descriptor, &opened) == 0 &&
         named.st_ino == opened.st_ino && named.st_dev == opened.st_dev;
}

bool claim(const std::string& name, int descriptor) {
  return (lock(descriptor) || errno != EWOULDBLOCK) && leadsTo(name, descriptor);
}

void takeOwnerAndMode(int descriptor, const struct stat& old) {
  const bool sameGroup = fchown(descriptor, old.st_uid, old.st_gid) == 0 ||
                         fchown(descriptor, static_cast<uid_t>(-1), old.st_gid) == 0;
  // Without the old group, its three bits are replaced by everybody's: 0664 becomes 0604 plus
  // 0040, so 0644.
  mode_t mode = old.st_mode & 0777;
  // Another group may do no more than everybody.
  if (!sameGroup) mode = (mode & 0707) | (mode & 07) << 3;
  fchmod(descriptor, mode);
}

}  // namespace platform::side
