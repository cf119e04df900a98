#include "bindings/class_table.h"
#include "database/runtime/engine_switches.h"
#include "files/facade/engine.h"
#include "foundation/configuration.h"
#include "foundation/file.h"
#include "foundation/log.h"
#include "qvnode/functions.h"

namespace {

// The add-on has nothing to do when a document comes or goes.
using IQvDrawImp = IQvDrawImpDefault;

std::string MakeLogFolderPath() { return getTempDirectory() + "QvNode"; }

// With one document, on which scripts work. False when that could not be made.
bool StartEngine() {
  startLogWriter();
  setLogPath(MakeLogFolderPath(), "velkor_");
  writeLogBanner("Qv2dNode start");
  Qv::writeLog(Qv::GetVersionDateString(), Qv::kLogAlways);
  QvInIData::getInstance()->readIni();
  initDrawEngine(new IQvDrawImp);
  return createDrawView(1700, 1200) != nullptr;
}

// Node.js calls this once, when a script loads the add-on. Without an engine everything answers its zero
// value.
void registerModule(v8::Local<v8::Object> exports, v8::Local<v8::Value>, void*) {
  js::guarded(StartEngine);
  js::exportClasses(exports);
  js::exportFunctions(exports, moduleFunctions());
}

}  // namespace

NODE_MODULE(Qv2dDraw, registerModule)
