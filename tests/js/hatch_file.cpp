#include "../entities/hatches.h"
#include "../files/drawings.h"
#include "bindings/class_table.h"
#include "files/single/drawing_writer.h"

// Writes a drawing with a hatch that no script could make.
namespace js {
namespace {

bool saveHatch(std::string path) {
  KyDbDatabase drawing;
  addEntity(drawing, fullHatch().release());
  return QvFileOpt::saveAs(&drawing, path, nullptr, {}) == Kyad::eOk;
}

constexpr MethodRow functions[] = {{"saveHatch", function<saveHatch>}};

void registerModule(v8::Local<v8::Object> exports, v8::Local<v8::Value>, void*) {
  exportFunctions(exports, functions);
}

}  // namespace
}  // namespace js

NODE_MODULE(hatch_file, js::registerModule)
