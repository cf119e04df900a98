#include "platform/replacing_folder.h"

#include <dirent.h>
#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <system_error>
#include <vector>

#include "platform/side_files.h"

namespace platform {

namespace {

bool refuse(int error) {
  errno = error;
  return false;
}

// Calls `work` with the name of everything in an open folder. What is gone by then is no failure.
template <class Work>
bool forEachIn(int folder, Work work) {
  const int own = openat(folder, ".", O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  DIR* listing = own >= 0 ? fdopendir(own) : nullptr;
  if (!listing) return errno == ENOENT;
  std::vector<std::string> names;
  while (const dirent* entry = readdir(listing)) names.emplace_back(entry->d_name);
  closedir(listing);
  for (const std::string& name : names) {
    if (name != "." && name != ".." && work(name) != 0 && errno != ENOENT) return false;
  }
  return true;
}

bool makeEmpty(int folder) {
  return forEachIn(folder, [folder](const std::string& name) { return unlinkat(folder, name.c_str(), 0); });
}

// Some file systems can't do it for a folder.
bool syncFolder(int folder) { return fsync(folder) == 0 || errno == EINVAL; }

bool mayBeReplaced(const std::string& path) {
  struct stat old;
  if (stat(path.c_str(), &old) != 0) return true;
  return S_ISDIR(old.st_mode) ? refuse(EISDIR) : faccessat(AT_FDCWD, path.c_str(), W_OK, AT_EACCESS) == 0;
}

}  // namespace

FileSet::FileSet(const std::string& folder, const std::string& name, const std::string& model)
    : folder_(folder + '/'), model_(folder_ + model) {
  const std::string stem = side::stemOf(folder_ + name);
  saving_ = stem + "set.saving";
  ready_ = stem + "set.ready";
}

bool FileSet::isTrusted(const struct stat& hidden) const {
  struct stat folder, model;
  if (!S_ISDIR(hidden.st_mode) || stat(folder_.c_str(), &folder) != 0) return false;
  return !(folder.st_mode & S_ISVTX) || hidden.st_uid == geteuid() ||
         (lstat(model_.c_str(), &model) == 0 && hidden.st_uid == model.st_uid);
}

bool FileSet::hasReady() const {
  struct stat ready;
  return lstat(ready_.c_str(), &ready) == 0 && isTrusted(ready);
}

ReadFailure FileSet::open(const std::string& name, File& file) const {
  if (hasReady()) {
    const ReadFailure failure = file.open(ready_ + '/' + name, File::Mode::read);
    const int error = errno;
    // Meanwhile the folder may have gone, and a stranger's may have come.
    if (failure != ReadFailure::missing && hasReady()) {
      errno = error;
      return failure;
    }
  }
  return file.open(folder_ + name, File::Mode::read);
}

std::string FileSet::pathOf(const std::string& name) const {
  if (pathKind(folder_ + name) != PathKind::missing) return folder_ + name;
  const std::string waiting = ready_ + '/' + name;
  return hasReady() && pathKind(waiting) != PathKind::missing ? waiting : "";
}

void FileSet::hold(const std::string& name) { open(name, held_); }

bool FileSet::isStillHeld(const std::string& name) const {
  File present;
  if (open(name, present) != ReadFailure::none) return !held_.isOpen();
  struct stat then, now;
  return fstat(held_.descriptor_, &then) == 0 && fstat(present.descriptor_, &now) == 0 &&
         then.st_ino == now.st_ino && then.st_dev == now.st_dev;
}

ReplacingFolder::~ReplacingFolder() {
  if (saving_.isOpen() && makeEmpty(saving_.descriptor_)) rmdir(set_.saving_.c_str());
}

File ReplacingFolder::openFolder(const std::string& path) {
  File folder;
  folder.descriptor_ = ::open(path.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
  return folder;
}

bool ReplacingFolder::remember(bool success) {
  if (!success) error_ = errno;
  return success;
}

std::string ReplacingFolder::failure() const { return std::generic_category().message(error_); }

bool ReplacingFolder::begin(const std::string& name) {
  return error_ == 0 && remember((saving_.isOpen() ? endFile() : start()) && create(name));
}

bool ReplacingFolder::write(const void* bytes, size_t count) {
  return error_ == 0 && remember(file_.write(bytes, count));
}

bool ReplacingFolder::commit() { return error_ == 0 && remember(endFile() && takeOver()); }

bool ReplacingFolder::start() {
  if (mkdir(set_.saving_.c_str(), 0777) != 0 && errno != EEXIST) return false;
  File folder = openFolder(set_.saving_);
  struct stat status;
  if (!folder.isOpen() || fstat(folder.descriptor_, &status) != 0) return false;
  if (!set_.isTrusted(status)) return refuse(EPERM);
  if (!side::claim(set_.saving_, folder.descriptor_)) return refuse(EBUSY);
  saving_ = std::move(folder);
  // While we hold the folder no other save can become ready.
  if (!makeEmpty(saving_.descriptor_) || !finishEarlierSave()) return false;
  if (stat(set_.model_.c_str(), &status) != 0) return true;
  old_ = status;
  // Who may read or write the set may do so when it waits here.
  status.st_mode |= 0700 | (status.st_mode & 0444) >> 2;
  side::takeOwnerAndMode(saving_.descriptor_, status);
  return true;
}

bool ReplacingFolder::finishEarlierSave() const {
  if (isLink(set_.ready_)) return unlink(set_.ready_.c_str()) == 0;
  const File ready = openFolder(set_.ready_);
  struct stat status;
  if (!ready.isOpen()) return errno == ENOENT;
  if (fstat(ready.descriptor_, &status) != 0 || !set_.isTrusted(status)) return refuse(EPERM);
  return moveIntoPlace(ready);
}

bool ReplacingFolder::create(const std::string& name) {
  if (!mayBeReplaced(set_.folder_ + name)) return false;
  file_.descriptor_ =
      openat(saving_.descriptor_, name.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, old_ ? 0600 : 0666);
  return file_.isOpen();
}

bool ReplacingFolder::endFile() {
  if (old_) side::takeOwnerAndMode(file_.descriptor_, *old_);
  // After a power failure no name may lead to a file whose bytes never reached the disk.
  return (!old_ || fdatasync(file_.descriptor_) == 0) && file_.close();
}

bool ReplacingFolder::takeOver() {
  if (old_ && !syncFolder(saving_.descriptor_)) return false;
  if (!side::leadsTo(set_.saving_, saving_.descriptor_)) return refuse(EBUSY);
  if (rename(set_.saving_.c_str(), set_.ready_.c_str()) != 0) return false;
  return moveIntoPlace(File(std::move(saving_)));
}

// The save that made the folder and the next one may both be at it.
bool ReplacingFolder::moveIntoPlace(const File& ready) const {
  // No old file may go before the disk knows that the new ones count.
  if (pathKind(set_.model_) != PathKind::missing) {
    const File folder = openFolder(set_.folder_ + '.');
    if (folder.isOpen() && !syncFolder(folder.descriptor_)) return false;
  }
  const auto move = [&](const std::string& name) {
    return renameat(ready.descriptor_, name.c_str(), AT_FDCWD, (set_.folder_ + name).c_str());
  };
  if (!forEachIn(ready.descriptor_, move)) return false;
  rmdir(set_.ready_.c_str());  // fails when it is the next save's by now
  return true;
}

}  // namespace platform
