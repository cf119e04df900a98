#include "../files/sheet_drawing.h"
#include "bindings/class_table.h"
#include "files/single/drawing_writer.h"

// Writes a drawing with paper layouts, which no script could make.
namespace js {
namespace {

bool saveSheets(std::string path) {
  KyDbDatabase drawing;
  addSheets(drawing);
  return QvFileOpt::saveAs(&drawing, path, nullptr, {}) == Kyad::eOk;
}

constexpr MethodRow functions[] = {{"saveSheets", function<saveSheets>}};

void registerModule(v8::Local<v8::Object> exports, v8::Local<v8::Value>, void*) {
  exportFunctions(exports, functions);
}

}  // namespace
}  // namespace js

NODE_MODULE(sheet_file, js::registerModule)
