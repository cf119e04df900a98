#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>
#include <string>

// One line for each event of collaboration, on standard output and in one file a day. Any thread may use it.
// It writes nothing until it is enabled.
class QvCoordinateLog {
 public:
  enum Level : int32_t { kError = 0, kInfo = 1 };

  static QvCoordinateLog& Instance();

  void setEnable(bool on) { isEnabled_ = on; }
  // Without a folder the lines go to standard output alone.
  void setLogDir(const std::string& folder) { set(logDir_, folder); }
  void setSourceTag(const std::string& tag) { set(sourceTag_, tag); }
  void setUserId(uint64_t id) { userId_ = id; }
  void setWorkId(uint64_t id) { workId_ = id; }
  // These two are only stored: nothing is uploaded.
  void setServerAddres(const std::string& address) { set(serverAddress_, address); }
  void setUploadEnable(bool on) { uploadEnabled_ = on; }
  // Both ids become 0, and uploading goes off.
  void reset();

  // A message is cut at 2047 bytes.
  void write(Level level, const char* format, ...) __attribute__((format(printf, 3, 4)));
  // A line as it stands, to the file alone.
  void appendLine(const std::string& line);

 private:
  void set(std::string& place, const std::string& value);
  std::string prefix();

  std::mutex mutex_;  // for the texts and the file
  std::string logDir_, sourceTag_, serverAddress_;
  std::atomic<uint64_t> workId_ = 0, userId_ = 0;
  std::atomic<bool> isEnabled_ = false, uploadEnabled_ = false;
};

// An error line, and the same text as a debug message.
void logShareError(const std::string& message);
