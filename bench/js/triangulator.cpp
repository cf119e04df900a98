#include <node.h>

#include "../../tests/display/rings.h"
#include "display/shapes/triangulation.h"

// Lets triangulation.js call the display's triangulator, on the rings of its tests.
namespace {

using Call = v8::FunctionCallbackInfo<v8::Value>;

// (kind, count): x and y in turn, near 5e8.
void makeRing(const Call& call) {
  const auto number = [&](int i) { return call[i].As<v8::Int32>()->Value(); };
  const Ring ring = kRings[number(0)].second(number(1));
  const auto buffer = v8::ArrayBuffer::New(call.GetIsolate(), ring.size() * sizeof(KyGePoint2d));
  auto* points = static_cast<KyGePoint2d*>(buffer->Data());
  for (const KyGePoint2d& point : ring) *points++ = point + KyGeVector2d(5e8, 5e8);
  call.GetReturnValue().Set(v8::Float64Array::New(buffer, 0, 2 * ring.size()));
}

// (ring): the number of indices.
void triangulate(const Call& call) {
  const auto buffer = call[0].As<v8::Float64Array>()->Buffer();
  const auto* points = static_cast<const KyGePoint2d*>(buffer->Data());
  const auto result = triangulateFillPolygon({points, points + buffer->ByteLength() / sizeof(KyGePoint2d)});
  call.GetReturnValue().Set(static_cast<uint32_t>(result ? result->indices.size() : 0));
}

void registerModule(v8::Local<v8::Object> exports, v8::Local<v8::Value>, void*) {
  NODE_SET_METHOD(exports, "makeRing", makeRing);
  NODE_SET_METHOD(exports, "triangulate", triangulate);
}

}  // namespace

NODE_MODULE(triangulator, registerModule)
