#pragma once

#include "foundation/log.h"
#include "platform/temporary_folder.h"

// What is written to the log while `work` runs.
template <class Work>
std::string logOf(Work work) {
  const TemporaryFolder folder;
  setLogPath(folder.path(), "");
  startLogWriter();
  work();
  stopLogWriter();
  setLogPath("", "");
  std::string log;
  for (const auto& file : std::filesystem::directory_iterator(folder.path())) log += contentOf(file.path());
  return log;
}
