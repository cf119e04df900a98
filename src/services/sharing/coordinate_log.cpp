/*
 * Each event becomes one line: a head with time, level and ids, then the formatted message.
 * `write` prints it and passes it to `appendLine`, which opens the file of the day for that one
 * line. One mutex guards the texts and the file, while ids and switches are atomic and need no
 * lock.
 */
#include "services/sharing/coordinate_log.h"

#include <cinttypes>
#include <cstdarg>
#include <cstdio>

#include "foundation/text.h"
#include "platform/clock.h"
#include "platform/files.h"

QvCoordinateLog& QvCoordinateLog::Instance() {
  static auto& log = *new QvCoordinateLog;  // other threads may write while the process ends
  return log;
}

void QvCoordinateLog::set(std::string& place, const std::string& value) {
  const std::lock_guard lock(mutex_);
  place = value;
}

// The folder, the tag and the enabled switch stay as they are.
void QvCoordinateLog::reset() {
  workId_ = userId_ = 0;
  uploadEnabled_ = false;
}

std::string QvCoordinateLog::prefix() {
  const std::lock_guard lock(mutex_);
  return sourceTag_.empty() ? "" : "[" + sourceTag_ + "] ";
}

void QvCoordinateLog::write(Level level, const char* format, ...) {
  if (!isEnabled_) return;
  char message[2048], head[128];
  va_list arguments;
  va_start(arguments, format);
  std::vsnprintf(message, sizeof message, format, arguments);
  va_end(arguments);
  const platform::LocalTime now = platform::localTime();
  std::snprintf(head, sizeof head,
                "[%04d-%02d-%02d %02d:%02d:%02d.%03d][%s][work:%" PRIu64 ",user:%" PRIu64 "] ", now.year,
                now.month, now.day, now.hour, now.minute, now.second, now.millisecond,
                level == kError ? "ERROR" : "INFO", workId_.load(), userId_.load());
  // `prefix` has released the mutex when it returns. It must, since `appendLine` locks it again
  // and it isn't recursive.
  const std::string line = prefix() + head + message;
  std::printf("%s\n", line.c_str());
  appendLine(line);
}

void QvCoordinateLog::appendLine(const std::string& line) {
  const std::lock_guard lock(mutex_);
  // Tested again, since `appendLine` can also be called directly.
  if (!isEnabled_ || logDir_.empty()) return;
  const platform::LocalTime now = platform::localTime();
  char name[64];
  // For 5 March 2024 this gives coordinate_20240305.log.
  std::snprintf(name, sizeof name, "coordinate_%d%02d%02d.log", now.year, now.month, now.day);
  const bool hasSeparator = logDir_.ends_with('/') || logDir_.ends_with('\\');
  platform::File file;
  file.open(logDir_ + (hasSeparator ? "" : "/") + name, platform::File::Mode::append);
  const std::string text = line + '\n';
  if (file.isOpen()) file.write(text.data(), text.size());
}

void logShareError(const std::string& message) {
  QvT::Bug(message.c_str());
  // Through "%s", percent signs in the message are printed as they are.
  QvCoordinateLog::Instance().write(QvCoordinateLog::kError, "%s", message.c_str());
}
