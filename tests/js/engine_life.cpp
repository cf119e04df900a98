#include "bindings/object_wrapper.h"
#include "files/facade/engine.h"

// All classes, with functions by which the current drawing and the whole engine come and go.
namespace js {
namespace {

void openDrawing() { createDrawView(100, 100); }

constexpr MethodRow functions[] = {
    {"openDrawing", function<openDrawing>},
    {"renewDrawing", function<[] { getActiveOcxObject()->database().ReInit(); }>},
    {"closeDrawing", function<[] { removeDrawView(getActiveOcxObject()); }>},
    {"stopEngine", function<uninitDrawEngine>},
    {"startEngine", function<[] { initDrawEngine(); }>},
    // An id that is read before an argument whose reading may run a script.
    {"idBeforePoint", function<[](KyDbObjectId id, KyGePoint3d) { return id; }>},
};

void registerModule(v8::Local<v8::Object> exports, v8::Local<v8::Value>, void*) {
  exportClasses(exports);
  exportFunctions(exports, functions);
  initDrawEngine();
}

}  // namespace
}  // namespace js

NODE_MODULE(engine_life, js::registerModule)
