#include "bindings/object_wrapper.h"

#include <unordered_map>

#include "bindings/drawing_wrapper.h"
#include "database/objects/entity.h"
#include "files/engine.h"
#include "services/object_names.h"

namespace js {

namespace {

// Exactly the object's class counts, not those that it derives from.
JsClass classFor(const KyDbObject& object) {
  static const auto indices = [] {
    std::unordered_map<const KyRxClass*, int> indices;
    for (int index = 0; index < classCount; ++index) {
      if (const KyRxClass* engineClass = engineClassOf(JsClass(index))) indices.emplace(engineClass, index);
    }
    return indices;
  }();
  const auto found = indices.find(object.isA());
  if (found != indices.end()) return JsClass(found->second);
  return KyDbEntity::cast(&object) ? JsClass("QvEntity") : JsClass("QvObject");
}

}  // namespace

KyDbObject* QvJSObject::own() {
  if (!own_) {
    const KyRxClass* engineClass = engineClassOf(jsClass());
    if (engineClass) own_.reset(KyDbObject::cast(engineClass->create()));
  }
  return own_.get();
}

bool mayReferTo(const KyDbObject& self, KyDbObjectId id) {
  return id.isNull() || !self.database() || KrxDbgUtils::getObjectDatabase(id) == self.database();
}

OpenObject::OpenObject(QvJSObjectBase* native, Open how) {
  auto* wrapper = nativeAs<QvJSObject>(native);
  if (!wrapper || !engineRunning()) return;
  if (!wrapper->isInDrawing()) {
    object_ = wrapper->own();
    return;
  }
  const bool isErasedWelcome = how == Open::readErased || how == Open::writeErased;
  const KyDbObjectId id = wrapper->id();
  if (how == Open::write || how == Open::writeErased) {
    writing_ = KyDbObjectPointer<KyDbObject>(id, KyDb::kForWrite, isErasedWelcome);
    object_ = writing_.object();
  } else if (isErasedWelcome || !id.isObjectEraseSataus()) {
    object_ = id.peek();
  }
}

bool fromJs(Script&, v8::Local<v8::Value> value, KeptObjectId& id) {
  int32_t index;
  if (value->IsInt32()) {
    index = value.As<v8::Int32>()->Value();
  } else if (value->IsUint32()) {
    index = static_cast<int32_t>(value.As<v8::Uint32>()->Value());
  } else {
    return false;
  }
  id.id = QvKeptId(KrxDbgUtils::IdIndexToObjId(index));
  return true;
}

bool fromJs(Script&, v8::Local<v8::Value> value, QvJSObject*& native) {
  native = nativeAs<QvJSObject>(nativeOf(value));
  return native;
}

v8::Local<v8::Value> toJs(Script& script, KyDbObjectId id) {
  return toJs(script, static_cast<uint32_t>(KrxDbgUtils::objIdToIdIndex(id)));
}

v8::Local<v8::Value> toJs(Script& script, KyDbHandle handle) {
  return toJs(script, handle.isNull() ? QvStringA() : handle.getString());
}

v8::Local<v8::Value> toJs(Script& script, AsObject object) {
  if (!object.id.isValid()) return v8::Undefined(script.isolate);
  return newObject(script, classFor(*object.id.peek()), std::make_unique<QvJSObject>(object.id));
}

v8::Local<v8::Value> toJs(Script& script, std::unique_ptr<KyDbObject> object) {
  if (!object) return v8::Undefined(script.isolate);
  const JsClass itsClass = classFor(*object);
  return newObject(script, itsClass, std::make_unique<QvJSObject>(std::move(object)));
}

}  // namespace js
