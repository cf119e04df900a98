#pragma once

#include <cstdint>
#include <string>

// The engine's log: one file a day, written by a thread of its own. Texts are UTF-8.
namespace Qv {

enum LogType : int32_t { kLogError = 1, kLogWarn = 2, kLogInfo = 3, kLogAlways = 4, kLogImportant = 5 };

// Queues a record of type 1, 4 or 5; others leave no line.
void writeLog(const std::string& text, LogType type);

// To be called where an exception is caught: queues an error that says what failed, and what the exception
// tells.
void writeCaughtException(const char* whatFailed) noexcept;

// Writes a record of any type at once, from the calling thread.
void directWriteLog(const std::string& text, LogType type);

}  // namespace Qv

// Starts the writer's thread; does nothing while it runs.
void startLogWriter();
// Returns when every queued record is in the file. Direct records still reach it afterwards.
void stopLogWriter();
// Says once on standard error that there is no log at this path, since no other place could tell why.
void tellMissingLog(const std::string& path);
// An empty folder ends the log.
void setLogPath(const std::string& folder, const std::string& filePrefix);
void writeLogBanner(const std::string& text);
