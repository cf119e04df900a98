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

// Empty when others have taken its names.
std::string MakeLogFolderPath() {
  const std::string wanted = getTempDirectory() + "QvNode", folder = platform::ownFolder(wanted);
  if (folder.empty()) tellMissingLog(wanted);
  return folder;
}

// Starts the engine, with one document for scripts to work on. False when that could not be made.
bool StartEngine() {
  startLogWriter();
  setLogPath(MakeLogFolderPath(), "velkor_");
  writeLogBanner("Qv2dNode start");
  Qv::writeLog(Qv::GetVersionDateString(), Qv::kLogAlways);
  QvInIData::getInstance()->readIni();
  initDrawEngine(new IQvDrawImp);
  return createDrawView(1700, 1200) != nullptr;
}

// Node.js calls this once, when a script loads the add-on.
void registerModule(v8::Local<v8::Object> exports, v8::Local<v8::Value>, void*) {
  bool isStarted = false;
  js::guarded([&isStarted] { isStarted = StartEngine(); });
  if (!isStarted) {
    constexpr const char* kReason = "Qv2D can't start: it gets too little memory, or too few addresses";
    v8::Isolate* isolate = v8::Isolate::GetCurrent();
    isolate->ThrowException(v8::Exception::Error(v8::String::NewFromUtf8(isolate, kReason).ToLocalChecked()));
    return;
  }
  js::exportClasses(exports);
  js::exportFunctions(exports, moduleFunctions());
}

}  // namespace

NODE_MODULE(Qv2dDraw, registerModule)
