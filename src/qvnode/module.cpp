#include "bindings/class_table.h"
#include "qvnode/engine.h"
#include "qvnode/functions.h"

namespace {

// Node.js calls this once, when a script loads the add-on.
void registerModule(v8::Local<v8::Object> exports, v8::Local<v8::Value>, void*) {
  startEngine();
  js::exportClasses(exports);
  js::exportFunctions(exports, moduleFunctions());
}

}  // namespace

NODE_MODULE(Qv2dDraw, registerModule)
