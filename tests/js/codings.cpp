/*
 * Exports functions to Node that save the current drawing under fixed pairs of compression number
 * and Snappy setting, or write and read it in parts, each answering whether it succeeded.
 */
#include "bindings/class_table.h"
#include "files/facade/engine.h"
#include "foundation/configuration.h"
#include "foundation/scoped.h"

// The ways of storing the current drawing between which no script can choose.
namespace js {
namespace {

template <int32_t Compression, bool WithSnappy>
bool save(std::string path) {
  // The setting sits on a shared instance, so it is held by a named object that lasts until the
  // save has returned.
  const Scoped packing(QvInIData::Instance()->file_new_zip, WithSnappy);
  const sutWriteFileParam param{.compression = Compression};
  return saveDrawingFile(path, nullptr, &param);
}

constexpr MethodRow functions[] = {
    {"savePlain", function<save<0, false>>},
    {"saveSnappy", function<save<1, true>>},
    {"saveFastLzma", function<save<1, false>>},
    {"saveSmallLzma", function<save<2, false>>},
    {"saveParts",
     function<[](std::string path) { return Qv::kydbCurDwg()->writeQvCoFile(path) == Kyad::eOk; }>},
    {"openParts",
     function<[](std::string path) { return Qv::kydbCurDwg()->readQvCoFile(path) == Kyad::eOk; }>},
};

void registerModule(v8::Local<v8::Object> exports, v8::Local<v8::Value>, void*) {
  exportFunctions(exports, functions);
}

}  // namespace
}  // namespace js

NODE_MODULE(codings, js::registerModule)
