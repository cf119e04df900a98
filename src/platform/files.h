#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

// Files and folders of the machine. Paths are UTF-8; sizes and positions have 64 bits.
namespace platform {

enum class PathKind { missing, file, folder, other };

// What the path leads to, links followed. "other" is a device, a pipe or a socket.
PathKind pathKind(const std::string& path);
// Whether the path itself is a link, wherever it leads.
bool isLink(const std::string& path);

// The path as it goes to the system; every function here applies it. A path is taken as it stands, but when
// it names nothing, holds backslashes, and "/" in their place leads into a folder that is there, it is taken
// that way: scripts written elsewhere keep working. A path with a zero in it becomes empty, which names
// nothing.
std::string systemPath(const std::string& path);

// The path from the root, which names the same place when the process has changed its folder.
std::string absolutePath(const std::string& path);
// True when both lead to one file, which is there.
bool isSameFile(const std::string& path, const std::string& other);

// Makes a folder. True when it stands there afterwards.
bool makeFolder(const std::string& path);
// Makes a folder with its missing parents. True when it stands there afterwards.
bool makeFolders(const std::string& path);
// Makes a folder in a place where others may write too. When somebody else has taken the name, the user's
// number is added to it. Empty when there is no real folder of this user's own afterwards.
std::string ownFolder(const std::string& path);
bool removeFile(const std::string& path);

// False while the process or the machine has no descriptor left: a file that can't be opened now may be fine.
bool canOpenFiles();

// Why a file could not be read.
enum class ReadFailure { none, missing, notRegular, unreadable };

// An open regular file. Pipes and devices are refused, since they could block for ever.
class File {
 public:
  enum class Mode {
    read,
    readWrite,        // an existing file
    append,           // creates it when missing; never through a final link
    replace,          // creates or empties it
    createExclusive,  // fails when the name is taken; only the user may read it
  };

  File() = default;
  File(File&& other) noexcept;
  File& operator=(File&& other) noexcept;
  ~File();

  ReadFailure open(const std::string& path, Mode mode);
  // A file without a name in the temporary folder, or else in memory; it is gone once closed. When the disk
  // is full, it goes on in memory.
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
  friend class FileSet;
  friend class ReplacingFolder;
  friend class ReplacingWriter;
  bool openInMemory();
  bool moveToMemory();

  int descriptor_ = -1;
  bool mayMoveToMemory_ = false;  // for a temporary file on a disk
};

// The whole file; `content` is untouched after a failure.
ReadFailure readWholeFile(const std::string& path, std::string& content);

}  // namespace platform
