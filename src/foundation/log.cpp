/*
 * Appends log records to a file named after the day, either from a worker thread or at once from
 * the caller. A queued record passes the type filter in `writeLog`, waits in `queue_`, and is
 * written in `logWorkerLoop`; a direct one goes straight to `writeLogLine`, where both ways meet.
 * Without a folder both drop their records, and without a running worker the queue does too. So
 * `startLogWriter` and `setLogPath` both have to come before the first queued record.
 */
#include "foundation/log.h"

#include <atomic>
#include <condition_variable>
#include <cstdio>
#include <cstdlib>
#include <exception>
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

// The thread is noted when the record is made, since the worker would find its own number. The
// time isn't kept: a line shows when it was written.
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

// One mutex guards the state, but the disk work happens outside it, so a slow disk doesn't hold up
// threads that queue.
class QvNewLog {
 public:
  // Never destroyed, since destructors and threads may still write while the process ends.
  static QvNewLog& getInstance() {
    static auto& writer = *new QvNewLog;
    return writer;
  }

  void start();
  void stop();
  void setPath(const std::string& folder, const std::string& prefix);

  void writeLog(const std::string& text, Qv::LogType type);
  void writeUnfiltered(const std::string& text);
  void directWrite(const std::string& text, Qv::LogType type);

 private:
  void queue(QvLogRecord record);
  // The path of the file for a day; empty without a folder.
  std::string logFilePath(const platform::LocalTime& day);
  // Opens and closes the day's file, so that it is always complete. A record that can't be written is
  // dropped.
  void writeLogLine(const QvLogRecord& record);
  void logWorkerLoop();

  std::mutex mutex_;  // guards all below; never held while a file is written
  std::condition_variable wake_;
  std::thread worker_;
  bool stopping_ = false;
  std::vector<QvLogRecord> queue_;
  std::string folder_;
  std::string prefix_;
};

void QvNewLog::start() {
  // Node.js ends a process by `exit` in every case but a crash, so no queued record is lost.
  [[maybe_unused]] static const int registered = std::atexit(stopLogWriter);
  const std::lock_guard lock(mutex_);
  if (worker_.joinable()) return;
  // Still true after an earlier stop; a new worker would end as soon as its queue was empty.
  stopping_ = false;
  try {
    // If this throws, `worker_` stays without a thread: queued records are dropped, direct ones
    // still work.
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
    // Moving the thread out closes the queue to new records and lets a second `stop` return at
    // once. The join has to wait until the lock is released, because the worker needs the mutex to
    // finish.
    worker = std::move(worker_);
    stopping_ = true;
  }
  wake_.notify_one();
  worker.join();
}

void QvNewLog::setPath(const std::string& folder, const std::string& prefix) {
  if (!folder.empty()) platform::makeFolders(folder);
  const std::lock_guard lock(mutex_);
  // Records still in the queue go to the new folder, since the path is put together at writing
  // time.
  folder_ = folder;
  prefix_ = prefix;
}

void QvNewLog::writeLog(const std::string& text, Qv::LogType type) {
  if (type != Qv::kLogError && type != Qv::kLogAlways && type != Qv::kLogImportant) return;
  if (getKernelData().directWriteLog) return directWrite(text, type);
  queue({text, platform::threadId(), type});
}

void QvNewLog::writeUnfiltered(const std::string& text) {
  // The direct way has no banner type, so such a line says "always" where a queued one says
  // "info".
  if (getKernelData().directWriteLog) return directWrite(text, Qv::kLogAlways);
  queue({text, platform::threadId(), kBanner});
}

void QvNewLog::directWrite(const std::string& text, Qv::LogType type) {
  writeLogLine({text, platform::threadId(), type});
}

void QvNewLog::queue(QvLogRecord record) {
  {
    const std::lock_guard lock(mutex_);
    // Without a worker nothing would empty the queue, and it would grow without end.
    if (!worker_.joinable() || folder_.empty()) return;
    queue_.push_back(std::move(record));
  }
  wake_.notify_one();
}

void QvNewLog::logWorkerLoop() {
  std::unique_lock lock(mutex_);
  for (;;) {
    // The condition also covers a notification sent while the worker was writing and not waiting.
    wake_.wait(lock, [this] { return stopping_ || !queue_.empty(); });
    // Empty here means that a stop was asked for. With records left, the loop writes them first
    // and ends on a later round.
    if (queue_.empty()) return;
    const std::vector<QvLogRecord> records = std::exchange(queue_, {});
    // `writeLogLine` takes the same mutex for the path, so holding it here would be a deadlock.
    lock.unlock();
    for (const QvLogRecord& record : records) writeLogLine(record);
    lock.lock();
  }
}

std::string QvNewLog::logFilePath(const platform::LocalTime& day) {
  const std::lock_guard lock(mutex_);
  if (folder_.empty()) return {};
  // No leading zeros: prefix "qv" on day 5 of month 3 ends in "_3_5.log", so the names don't sort
  // by date.
  return QvStringUtils::Format("%s/%s%d_%d_%d.log", folder_.c_str(), prefix_.c_str(), day.year, day.month,
                               day.day);
}

void QvNewLog::writeLogLine(const QvLogRecord& record) {
  const platform::LocalTime now = platform::localTime();
  const std::string path = logFilePath(now);
  if (path.empty()) return;
  platform::File file;
  platform::ReadFailure failure = file.open(path, platform::File::Mode::append);
  // Tried again only when something was missing, as when the folder was deleted while the program
  // ran. Other failures wouldn't be cured by making folders.
  if (failure == platform::ReadFailure::missing && platform::makeFolders(path.substr(0, path.rfind('/'))))
    failure = file.open(path, platform::File::Mode::append);
  // The line break leads, so a record starts on a line of its own even after one that was cut off.
  // The text goes in as an argument, so percent signs in it are harmless.
  const std::string line = QvStringUtils::Format("\n{%s:time:%-2d.%-2d %-2d:%-2d:%-2d),tid:%-7u}%s",
                                                 levelWord(record.type), now.month, now.day, now.hour,
                                                 now.minute, now.second, record.thread, record.text.c_str());
  if (failure != platform::ReadFailure::none || !file.write(line.data(), line.size())) tellMissingLog(path);
}

}  // namespace

void Qv::writeLog(const std::string& text, LogType type) { QvNewLog::getInstance().writeLog(text, type); }

void Qv::directWriteLog(const std::string& text, LogType type) {
  QvNewLog::getInstance().directWrite(text, type);
}

void Qv::writeCaughtException(const char* whatFailed) noexcept {
  try {
    std::string text = whatFailed;
    try {
      // Throws the current exception again to learn its type. Outside a handler there is none, and
      // this would end the process.
      throw;
    } catch (const std::exception& exception) {
      text += std::string(": ") + exception.what();
    } catch (...) {
    }
    // An exception of a foreign type leaves just the words of `whatFailed`.
    writeLog(text, kLogError);
  } catch (...) {
    // Not even memory for a line.
  }
}

void tellMissingLog(const std::string& path) {
  static std::atomic<bool> isTold = false;
  // `exchange` returns the old value, so of several threads failing together exactly one prints.
  if (!isTold.exchange(true)) std::fprintf(stderr, "Qv2D: the log \"%s\" can't be written\n", path.c_str());
}

void startLogWriter() { QvNewLog::getInstance().start(); }

void stopLogWriter() { QvNewLog::getInstance().stop(); }

void setLogPath(const std::string& folder, const std::string& filePrefix) {
  QvNewLog::getInstance().setPath(folder, filePrefix);
}

void writeLogBanner(const std::string& text) {
  QvNewLog::getInstance().writeUnfiltered(std::string(14, ' ') + text);
}
