#pragma once

#include <sys/stat.h>

#include <optional>
#include <string>

#include "platform/files.h"

// Files of one folder that only mean something together. No rename replaces them all at once, so a save goes
// this way:
//
//  1. All new files are written into a hidden folder beside the old ones, whose name ends in ".saving".
//  2. The hidden folder is renamed, to end in ".ready". From this moment on the new files count, and a reader
//     looks there first.
//  3. They are moved to their places one by one, and the hidden folder is removed. When a save is ended in
//     between, the next one finishes it.
namespace platform {

// Finds the files of a set, wherever each of them stands. Reading changes nothing and takes no lock.
class FileSet {
 public:
  // `name` tells the set from others in its folder; the file `model` has the owner and the mode for all.
  FileSet(const std::string& folder, const std::string& name, const std::string& model);

  ReadFailure open(const std::string& name, File& file) const;
  // The path of a file; empty when nothing has that name.
  std::string pathOf(const std::string& name) const;

  // For a reader of several files: it calls `hold` before it opens anything and `isStillHeld` when it is
  // done, with a file that every save writes. False means that what it has read may come from two saves.
  void hold(const std::string& name);
  bool isStillHeld(const std::string& name) const;

 private:
  friend class ReplacingFolder;
  // Whether a hidden folder speaks for the set. In a place where everybody may make one, a stranger's must
  // not.
  bool isTrusted(const struct stat& hidden) const;
  bool hasReady() const;

  std::string folder_, model_, saving_, ready_;
  File held_;
};

// Writes the files of a set one after the other. The old ones stay until all the new ones are complete.
class ReplacingFolder {
 public:
  explicit ReplacingFolder(const FileSet& set) : set_(set) {}
  // Without a commit the set stays as it was.
  ~ReplacingFolder();
  ReplacingFolder(const ReplacingFolder&) = delete;
  ReplacingFolder& operator=(const ReplacingFolder&) = delete;

  // Begins the next file, and ends the one before. The first call fails while another save of the set is
  // writing.
  bool begin(const std::string& name);
  bool write(const void* bytes, size_t count);
  // True only when every step worked, and each file stands in its place.
  bool commit();
  // What the system said to the first step that failed.
  std::string failure() const;

 private:
  bool remember(bool success);
  bool start();
  bool create(const std::string& name);
  bool endFile();
  bool takeOver();
  bool finishEarlierSave() const;
  bool moveIntoPlace(const File& ready) const;
  static File openFolder(const std::string& path);

  const FileSet& set_;
  File saving_;  // the hidden folder, while it is ours
  File file_;
  std::optional<struct stat> old_;  // of the model
  int error_ = 0;
};

}  // namespace platform
