#pragma once

#include <string>

#include "platform/files.h"

namespace platform {

// Writes a file whose old content stays until the new one is complete: beside the target, then renamed over
// it. Links are followed first; the old file's owner and mode are kept. What no rename can replace (a device,
// a pipe) is written directly.
class ReplacingWriter {
 public:
  // What happens to an old file whose folder takes no new one. Writing in place loses it when a write fails.
  enum class ClosedFolder { fail, writeInPlace };

  explicit ReplacingWriter(const std::string& path, ClosedFolder closedFolder = ClosedFolder::fail);
  // Without a commit the target stays as it was.
  ~ReplacingWriter();
  ReplacingWriter(const ReplacingWriter&) = delete;
  ReplacingWriter& operator=(const ReplacingWriter&) = delete;

  bool write(const void* bytes, size_t count);
  // True only when every write, the closing and the renaming worked.
  bool commit();
  // What the system said to the first step that failed.
  std::string failure() const;

 private:
  bool remember(bool success);
  bool open(ClosedFolder closedFolder);
  bool openInPlace();
  bool openBeside(unsigned mode);
  bool claim(const std::string& sideName, unsigned mode);
  bool takeTheTargetsPlace();

  std::string target_;
  std::string beside_;  // empty when the target is written directly
  File file_;
  int error_ = 0;  // the system's number for the first failure
};

}  // namespace platform
