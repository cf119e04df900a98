#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <string>
#include <string_view>

#include "platform/files.h"

// Files and folders as the engine and outside modules use them. Paths are UTF-8. Whatever reads or writes a
// whole file leaves a line in the log when it can't, which says why.

// An open regular file.
class QvFile {
 public:
  // Flags of `Open`. Without `create` a file must exist, but `append` always makes a missing one. Text is
  // never changed on its way, so `binary` makes no difference.
  enum Flags : uint32_t {
    read = 0,
    append = 1,
    readWrite = 2,
    create = 0x1000,
    keepContent = 0x2000,
    binary = 0x8000
  };
  enum Origin { start, current, end };

  virtual ~QvFile() = default;

  // False for a null path. Closes what was open before.
  virtual bool Open(const char* path, uint32_t flags);
  // False when the system reports only now that a write failed.
  virtual bool Close() { return file_.close(); }
  bool IsClosed() const { return !file_.isOpen(); }

  // How many bytes were read: 0 at the end and after an error.
  virtual size_t Read(void* buffer, size_t count);
  virtual bool Write(const void* buffer, size_t count);
  // The new position; 0 when the move fails.
  virtual int64_t Seek(int64_t offset, int origin);
  virtual int64_t GetPosition() const;
  virtual int64_t GetLength() const;

 private:
  platform::File file_;
};

namespace QvFileOpt {

bool DeleteFileA(const std::string& path);

}  // namespace QvFileOpt

namespace QvT {

bool isFileExist(const std::string& path);
bool CheckFolderExist(const std::string& path);
// Makes one folder, no missing parents. True when it stands there afterwards.
bool createDir(const std::string& path);

// The MD5 digest of the file in 32 lower-case digits; empty when the file is empty or can't be read.
std::string getFileMd5(const std::string& path);

}  // namespace QvT

// The MD5 digest of a file as `getFileMd5` gives it, but computed only once for the same cache.
using FileDigests = std::map<std::string, std::string>;
std::string getFileMd5Cached(FileDigests& cache, const std::string& path);
// The cache of the whole process.
FileDigests& fileDigestCache();

// False, with `bytes` untouched, when the file can't be read.
bool readFileBytes(const std::string& path, std::string& bytes);
// The file up to its first zero byte; empty when it can't be read.
std::string readFileToString(const std::string& path);
std::string& readFileText(std::string& text, const std::string& path);
// Writes bytes of any kind. The old file stays when that fails, unless its folder takes no new file.
bool writeTextFile(const std::string& path, std::string_view text);

// The folder for temporary files, ending with a separator.
std::string getTempDirectory();
// A path in that folder that names nothing yet; `extension` may be null. Nothing is created.
std::string getTempFileName(const char* extension);

namespace Qv {

// The folder of the fonts as it was found at the first call.
const char* GetShxFileDir();

}  // namespace Qv
