#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>
#include <string>

// The log of collaboration: one line for each event, on standard output and in a file for each day. Any
// thread may use it. It writes nothing until it is enabled.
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
  // Only stored: nothing is uploaded.
  void setServerAddres(const std::string& address) { set(serverAddress_, address); }
  void setUploadEnable(bool on) { uploadEnabled_ = on; }
  // Sets both ids to 0, and turns uploading off.
  void reset();

  // A message is cut at 2047 bytes.
  void write(Level level, const char* format, ...) __attribute__((format(printf, 3, 4)));
  // Writes a line as it is, only to the file.
  void appendLine(const std::string& line);

 private:
  void set(std::string& place, const std::string& value);
  std::string prefix();

  std::mutex mutex_;  // for the texts and the file
  std::string logDir_, sourceTag_, serverAddress_;
  std::atomic<uint64_t> workId_ = 0, userId_ = 0;
  std::atomic<bool> isEnabled_ = false, uploadEnabled_ = false;
};

// Writes an error to the log of collaboration, and as a debug message.
void logShareError(const std::string& message);
