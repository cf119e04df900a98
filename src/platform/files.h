#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

// Files and folders of the machine. Paths are UTF-8 and go to the system unchanged; sizes and positions
// have 64 bits.
namespace platform {

enum class PathKind { missing, file, folder, other };

// What the path leads to, links followed. "other" is a device, a pipe or a socket.
PathKind pathKind(const std::string& path);

// The path itself, or, when it names nothing and holds backslashes, the path with "/" in their place if
// that one exists: scripts written elsewhere keep working.
std::string existingPath(const std::string& path);

bool makeFolder(const std::string& path);
// Makes the missing parents too.
bool makeFolders(const std::string& path);
bool removeFile(const std::string& path);

// Why a file could not be read.
enum class ReadFailure { none, missing, notRegular, unreadable };

// An open regular file. Pipes and devices are refused, since they could block for ever.
class File {
 public:
  enum class Mode {
    read,
    readWrite,        // an existing file
    append,           // creates it when missing; never through a final link
    replace,          // creates or empties it; reading is allowed
    createExclusive,  // fails when the name is taken; only the user may read it
  };

  File() = default;
  File(File&& other) noexcept;
  File& operator=(File&& other) noexcept;
  ~File();

  ReadFailure open(const std::string& path, Mode mode);
  // A file without a name in the temporary folder; it is gone once closed.
  bool openTemporary();
  bool isOpen() const { return descriptor_ >= 0; }
  // False when the system reports a write that failed late.
  bool close();

  // The number of bytes read, less than wanted only at the end of the file; -1 on an error.
  int64_t read(void* buffer, size_t count);
  bool write(const void* bytes, size_t count);
  // -1 on an error.
  int64_t size() const;
  int64_t position() const;
  bool seek(int64_t position);

 private:
  int descriptor_ = -1;
};

// The whole file; `content` is untouched after a failure.
ReadFailure readWholeFile(const std::string& path, std::string& content);

// Writes beside the target and renames over it when everything is written and closed, so that the old
// content stays until then. Links are followed first and the old file's mode is kept. A target that is no
// regular file, or whose folder takes no new file, is written directly.
class ReplacingWriter {
 public:
  explicit ReplacingWriter(const std::string& path);
  // Without a commit the target stays as it was.
  ~ReplacingWriter();
  ReplacingWriter(const ReplacingWriter&) = delete;
  ReplacingWriter& operator=(const ReplacingWriter&) = delete;

  bool write(const void* bytes, size_t count);
  // True only when every write, the closing and the renaming worked.
  bool commit();

 private:
  std::string target_;
  std::string beside_;  // empty when the target is written directly
  File file_;
  bool sound_ = false;
};

bool replaceFile(const std::string& path, std::string_view content);

}  // namespace platform
