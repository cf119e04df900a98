/*
 * Brings the log up before the configuration is read and the kernel starts, so that banner and
 * version stand ahead of later records; stopping releases the kernel alone.
 */
#include "qvnode/engine.h"

#include "foundation/configuration.h"
#include "foundation/file.h"
#include "foundation/kernel_data.h"
#include "foundation/log.h"

const std::string& engineVersion() {
  static const std::string version = "7.0(2026-10-21 11:16 0)";
  return version;
}

void startEngine() {
  startLogWriter();
  setLogPath(getTempDirectory() + "QvNode", "velkor_");
  writeLogBanner("Qv2dNode start");
  Qv::writeLog(engineVersion(), Qv::kLogAlways);
  QvInIData::getInstance()->readIni();
  initKernel();
}

void stopEngine() { releaseKernel(); }
