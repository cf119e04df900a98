#include "bindings/class_table.h"
#include "database/runtime/engine_switches.h"
#include "files/facade/engine.h"
#include "foundation/configuration.h"
#include "foundation/file.h"
#include "foundation/log.h"
#include "qvnode/functions.h"

namespace {

// With one document, on which scripts work.
void startEngine() {
  startLogWriter();
  setLogPath(getTempDirectory() + "QvNode", "velkor_");
  writeLogBanner("Qv2dNode start");
  Qv::writeLog(Qv::GetVersionDateString(), Qv::kLogAlways);
  QvInIData::getInstance()->readIni();
  initDrawEngine();
  createDrawView(1700, 1200);
}

// Node.js calls this once, when a script loads the add-on. Without an engine everything answers its zero
// value.
void registerModule(v8::Local<v8::Object> exports, v8::Local<v8::Value>, void*) {
  js::guarded(startEngine);
  js::exportClasses(exports);
  js::exportFunctions(exports, moduleFunctions());
}

}  // namespace

NODE_MODULE(Qv2dDraw, registerModule)
