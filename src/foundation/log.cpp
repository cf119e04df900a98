#include "foundation/log.h"

#include <condition_variable>
#include <cstdlib>
#include <mutex>
#include <system_error>
#include <thread>
#include <utility>
#include <vector>

#include "foundation/kernel_data.h"
#include "foundation/text.h"
#include "platform/clock.h"
#include "platform/files.h"
#include "platform/process.h"

namespace {

// The type of a banner that goes through the queue.
constexpr auto kBanner = static_cast<Qv::LogType>(0);

struct QvLogRecord {
  std::string text;
  uint32_t thread;
  Qv::LogType type;
};

const char* levelWord(Qv::LogType type) {
  switch (type) {
    case Qv::kLogError:
      return "error";
    case Qv::kLogWarn:
      return "warn";
    case Qv::kLogAlways:
      return "always";
    case Qv::kLogImportant:
      return "info ";
    default:
      return "info";
  }
}

class QvNewLog {
 public:
  void start();
  void stop();
  void setPath(const std::string& folder, const std::string& prefix);
  void queue(QvLogRecord record);
  // Opens and closes the day's file, so that it is always complete. A record that can't be written is
  // dropped.
  void writeLogLine(const QvLogRecord& record);

 private:
  void logWorkerLoop();

  std::mutex mutex_;  // guards all below; never held while a file is written
  std::condition_variable wake_;
  std::thread worker_;
  bool stopping_ = false;
  std::vector<QvLogRecord> queue_;
  std::string folder_;
  std::string prefix_;
};

// Never destroyed, since destructors and threads may still write while the process ends.
QvNewLog& writer() {
  static auto& theWriter = *new QvNewLog;
  return theWriter;
}

void QvNewLog::start() {
  // Node.js ends a process by `exit` in every case but a crash, so no queued record is lost.
  static const int registered = std::atexit(stopLogWriter);
  (void)registered;
  const std::lock_guard lock(mutex_);
  if (worker_.joinable()) return;
  stopping_ = false;
  try {
    worker_ = std::thread(&QvNewLog::logWorkerLoop, this);
  } catch (const std::system_error&) {
    QvT::Bug("no thread for the log writer");
  }
}

void QvNewLog::stop() {
  std::thread worker;
  {
    const std::lock_guard lock(mutex_);
    if (!worker_.joinable()) return;
    worker = std::move(worker_);
    stopping_ = true;
  }
  wake_.notify_one();
  worker.join();
}

void QvNewLog::setPath(const std::string& folder, const std::string& prefix) {
  if (!folder.empty()) platform::makeFolders(folder);
  const std::lock_guard lock(mutex_);
  folder_ = folder;
  prefix_ = prefix;
}

void QvNewLog::queue(QvLogRecord record) {
  {
    const std::lock_guard lock(mutex_);
    if (!worker_.joinable() || folder_.empty()) return;
    queue_.push_back(std::move(record));
  }
  wake_.notify_one();
}

void QvNewLog::logWorkerLoop() {
  std::unique_lock lock(mutex_);
  for (;;) {
    wake_.wait(lock, [this] { return stopping_ || !queue_.empty(); });
    if (queue_.empty()) return;
    const std::vector<QvLogRecord> records = std::exchange(queue_, {});
    lock.unlock();
    for (const QvLogRecord& record : records) writeLogLine(record);
    lock.lock();
  }
}

void QvNewLog::writeLogLine(const QvLogRecord& record) {
  std::unique_lock lock(mutex_);
  const std::string folder = folder_;
  const std::string prefix = prefix_;
  lock.unlock();
  if (folder.empty()) return;

  const platform::LocalTime now = platform::localTime();
  const std::string path = QvStringUtils::Format("%s/%s%d_%d_%d.log", folder.c_str(), prefix.c_str(),
                                                 now.year, now.month, now.day);
  platform::File file;
  platform::ReadFailure failure = file.open(path, platform::File::Mode::append);
  if (failure == platform::ReadFailure::missing && platform::makeFolders(folder))
    failure = file.open(path, platform::File::Mode::append);
  if (failure != platform::ReadFailure::none) return;

  const std::string line = QvStringUtils::Format("\n{%s:time:%-2d.%-2d %-2d:%-2d:%-2d),tid:%-7u}%s",
                                                 levelWord(record.type), now.month, now.day, now.hour,
                                                 now.minute, now.second, record.thread, record.text.c_str());
  file.write(line.data(), line.size());
}

// Without a level filter.
void writeUnfiltered(const std::string& text, Qv::LogType queuedType, Qv::LogType directType) {
  if (getKernelData().directWriteLog)
    Qv::directWriteLog(text, directType);
  else
    writer().queue({text, platform::threadId(), queuedType});
}

}  // namespace

void Qv::writeLog(const std::string& text, LogType type) {
  if (type == kLogError || type == kLogAlways || type == kLogImportant) writeUnfiltered(text, type, type);
}

void Qv::directWriteLog(const std::string& text, LogType type) {
  writer().writeLogLine({text, platform::threadId(), type});
}

void startLogWriter() { writer().start(); }

void stopLogWriter() { writer().stop(); }

void setLogPath(const std::string& folder, const std::string& filePrefix) {
  writer().setPath(folder, filePrefix);
}

void writeLogBanner(const std::string& text) {
  writeUnfiltered(std::string(14, ' ') + text, kBanner, Qv::kLogAlways);
}
