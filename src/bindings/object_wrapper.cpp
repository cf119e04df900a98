#include "bindings/object_wrapper.h"

#include <unordered_map>

#include "bindings/drawing_wrapper.h"
#include "database/objects/entity.h"
#include "database/runtime/class_list.h"
#include "database/tables/object_names.h"
#include "files/facade/engine.h"

namespace js {

namespace {

// Which class an object has in scripts. Exactly its own class counts, not those that it derives from.
class JsClassCreatorRegistry {
 public:
  static const JsClassCreatorRegistry& instance() {
    static const JsClassCreatorRegistry registry;
    return registry;
  }

  v8::Local<v8::Value> createJsObject(Script& script, const KyRxClass* engineClass,
                                      std::unique_ptr<QvJSObject> native) const {
    const auto found = classes_.find(engineClass);
    const bool isEntity = Qv::ClassDictionaryIsKindOf(KyDbEntity::desc(), engineClass);
    const JsClass general = isEntity ? JsClass("QvEntity") : JsClass("QvObject");
    return newObject(script, found != classes_.end() ? found->second : general, std::move(native));
  }

 private:
  JsClassCreatorRegistry() {
    for (int index = 0; index < classCount; ++index) add(engineClassOf(JsClass(index)), JsClass(index));
  }
  // The first one counts.
  void add(const KyRxClass* engineClass, JsClass jsClass) {
    if (engineClass) classes_.emplace(engineClass, jsClass);
  }

  std::unordered_map<const KyRxClass*, JsClass> classes_;
};

}  // namespace

QvJSObject::QvJSObject(KyDbObjectId id) : id_(id), lease_(leaseOf(KrxDbgUtils::getObjectDatabase(id))) {}

KyDbObject* QvJSObject::getObject() {
  if (!own_.get()) own_.reset(createObject());
  return own_.get();
}

std::unique_ptr<KyDbObject> QvJSObject::releaseObject() {
  held_.set(0);
  return own_.release();
}

void QvJSObject::noteMemory() {
  const KyDbObject* object = own_.get();
  held_.set(object ? object->heldMemory() : 0);
}

std::unique_ptr<KyDbObject> QvJSObject::createObject() const {
  const KyRxClass* engineClass = engineClassOf(GetRuntimeClass());
  return std::unique_ptr<KyDbObject>(engineClass ? KyDbObject::cast(engineClass->create()) : nullptr);
}

bool mayReferTo(const KyDbObject& self, KyDbObjectId id) {
  return id.isNull() || !self.database() || KrxDbgUtils::getObjectDatabase(id) == self.database();
}

KyDbObject* OpenObject::lookAt(QvJSObjectBase* native, bool isErasedWelcome) {
  auto* wrapper = nativeAs<QvJSObject>(native);
  if (!wrapper || !engineRunning()) return nullptr;
  if (!wrapper->isInDrawing()) return wrapper->getObject();
  const QvIdRecord* record = wrapper->id().record();
  return record && (isErasedWelcome || !record->has(QvIdRecord::kErased)) ? record->object : nullptr;
}

void OpenObject::openForWrite(QvJSObjectBase* native, bool isErasedWelcome) {
  auto* wrapper = nativeAs<QvJSObject>(native);
  if (!wrapper || !engineRunning()) return;
  if (!wrapper->isInDrawing()) {
    object_ = wrapper->getObject();
    changed_ = wrapper;
    return;
  }
  writing_ = KyDbObjectPointer<KyDbObject>(wrapper->id(), KyDb::kForWrite, isErasedWelcome);
  object_ = writing_.object();
}

bool jsToObjectId(Script&, v8::Local<v8::Value> value, KeptObjectId& id) {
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
  native = unwrapThis<QvJSObject>(value);
  return native;
}

v8::Local<v8::Value> objectIdToJs(Script& script, KyDbObjectId id) {
  return toJs(script, static_cast<uint32_t>(KrxDbgUtils::objIdToIdIndex(id)));
}

v8::Local<v8::Value> toJs(Script& script, KyDbHandle handle) {
  return toJs(script, handle.isNull() ? QvStringA() : handle.getString());
}

v8::Local<v8::Value> returnJsObjectForId(Script& script, AsObject object) {
  if (!object.id.isValid()) return v8::Undefined(script.isolate);
  return JsClassCreatorRegistry::instance().createJsObject(script, object.id.peek()->isA(),
                                                           std::make_unique<QvJSObject>(object.id));
}

v8::Local<v8::Value> returnJsObjectForObject(Script& script, std::unique_ptr<KyDbObject> object) {
  if (!object) return v8::Undefined(script.isolate);
  const KyRxClass* itsClass = object->isA();
  return JsClassCreatorRegistry::instance().createJsObject(script, itsClass,
                                                           std::make_unique<QvJSObject>(std::move(object)));
}

}  // namespace js
