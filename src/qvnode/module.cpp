#include <node.h>

namespace {

void registerModule(v8::Local<v8::Object>, v8::Local<v8::Value>, void*) {}

}  // namespace

NODE_MODULE(Qv2dDraw, registerModule)
