/*
 * Ties a native object's life to a script object: `attach` stores its pointer and a tag in the
 * script object, and `keepWith` has it deleted once V8 collects that object.
 */
#include "bindings/wrapper.h"

namespace js {

const Tag kTag;

void QvJSObjectBase::attach(v8::Isolate* isolate, v8::Local<v8::Object> object, JsClass jsClass,
                            std::unique_ptr<QvJSObjectBase> native) {
  native->class_ = jsClass;
  setPointerIn(object, 0, native.get());
  setPointerIn(object, 1, const_cast<Tag*>(&kTag));
  keepWith(isolate, object, std::move(native));
}

void QvJSObjectBase::keepWith(v8::Isolate* isolate, v8::Local<v8::Object> object,
                              std::unique_ptr<QvJSObjectBase> native) {
  QvJSObjectBase* self = native.release();
  const auto end = [](const v8::WeakCallbackInfo<QvJSObjectBase>& collected) {
    delete collected.GetParameter();
    // The deleted object may have held a lease, so the next `makeDrawing` looks for abandoned
    // drawings.
    hasCollected = true;
  };
  self->object_.Reset(isolate, object);
  self->object_.SetWeak(self, end, v8::WeakCallbackType::kParameter);
}

}  // namespace js
