#include "bindings/wrapper.h"

namespace js {

const Tag kTag;

void QvJSObjectBase::attach(v8::Isolate* isolate, v8::Local<v8::Object> object, JsClass jsClass,
                            std::unique_ptr<QvJSObjectBase> native) {
  QvJSObjectBase* self = native.release();
  self->class_ = jsClass;
  setPointerIn(object, 0, self);
  setPointerIn(object, 1, const_cast<Tag*>(&kTag));
  self->object_.Reset(isolate, object);
  self->object_.SetWeak(
      self, [](const v8::WeakCallbackInfo<QvJSObjectBase>& collected) { delete collected.GetParameter(); },
      v8::WeakCallbackType::kParameter);
}

}  // namespace js
