/*
 * Carries objects between the engine and scripts: ids and owned objects go out as script objects
 * of a fitting class, and numbers or script objects come back as ids and wrappers. A wrapper
 * stands for an object in a drawing or owns one outside, and `OpenObject` takes a different path
 * for each. `hasNamedObject` links the two directions: `jsToObjectId` and taking over an object
 * set it, and the next `noteChange` clears it and looks up anew which drawings to hold.
 */
#include "bindings/object_wrapper.h"

#include <algorithm>
#include <unordered_map>

#include "bindings/drawing_wrapper.h"
#include "database/objects/entity.h"
#include "database/runtime/class_list.h"
#include "database/tables/object_names.h"
#include "dimension/kinds/dimension.h"
#include "entities/blocks/block_reference.h"
#include "entities/pictures/raster_image.h"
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
    // Script classes that name no engine class give null and stay out. `emplace` leaves an
    // existing entry alone, so of two classes for one engine class the lower index wins.
    if (engineClass) classes_.emplace(engineClass, jsClass);
  }

  std::unordered_map<const KyRxClass*, JsClass> classes_;
};

// Whether a script has named any object since this was last set to false. Only then may one refer to another
// drawing.
bool hasNamedObject = false;

// The drawings of the records that an entity refers to.
std::forward_list<DrawingLease> drawingsBehind(const KyDbEntity& entity) {
  std::forward_list<DrawingLease> drawings;
  const auto hold = [&drawings](KyDbObjectId id) {
    // Null for a drawing that no script made, which gets no lease. One drawing behind layer,
    // linetype and text style is listed once.
    DrawingLease drawing = leaseOf(KrxDbgUtils::getObjectDatabase(id));
    if (drawing && std::ranges::find(drawings, drawing) == drawings.end())
      drawings.push_front(std::move(drawing));
  };
  hold(entity.layerId());
  hold(entity.linetypeId());
  hold(entity.textStyle());
  if (const auto* reference = KyDbBlockReference::cast(&entity)) hold(reference->blockTableRecord());
  if (const auto* dimension = KyDbDimension::cast(&entity)) hold(dimension->dimensionStyle());
  if (const auto* image = KyDbRasterImage::cast(&entity)) hold(image->imageDefId());
  return drawings;
}

}  // namespace

QvJSObject::QvJSObject(KyDbObjectId id) : id_(id), lease_(leaseOf(KrxDbgUtils::getObjectDatabase(id))) {}

QvJSObject::QvJSObject(std::unique_ptr<KyDbObject> own) : own_(std::move(own)) {
  // The object may already refer to a drawing though no script named an id, so the `noteChange`
  // below must not return early.
  hasNamedObject = true;
  noteChange();
}

KyDbObject* QvJSObject::getObject() {
  if (!own_.get()) own_.reset(createObject());
  return own_.get();
}

std::unique_ptr<KyDbObject> QvJSObject::releaseObject() {
  // The caller answers for the object from here on, so V8 is told that nothing is held and the
  // leases go.
  held_.set(0);
  referredTo_.clear();
  return own_.release();
}

void QvJSObject::noteChange() {
  const KyDbObject* object = own_.get();
  held_.set(object ? object->heldMemory() : 0);
  // Without a newly named id the old leases stay as they are. Setting a coordinate stops here;
  // setting a layer by its id goes on, as `jsToObjectId` has set the flag.
  if (!std::exchange(hasNamedObject, false)) return;
  const KyDbEntity* entity = KyDbEntity::cast(object);
  referredTo_ = entity ? drawingsBehind(*entity) : std::forward_list<DrawingLease>();
}

std::unique_ptr<KyDbObject> QvJSObject::createObject() const {
  const KyRxClass* engineClass = engineClassOf(GetRuntimeClass());
  return std::unique_ptr<KyDbObject>(engineClass ? KyDbObject::cast(engineClass->create()) : nullptr);
}

bool mayReferTo(const KyDbObject& self, KyDbObjectId id) {
  // A null id names no drawing and is always fine, and an object that is in no drawing yet may
  // refer anywhere.
  return id.isNull() || !self.database() || KrxDbgUtils::getObjectDatabase(id) == self.database();
}

KyDbObject* OpenObject::lookAt(QvJSObjectBase* native, bool isErasedWelcome) {
  auto* wrapper = nativeAs<QvJSObject>(native);
  if (!wrapper || !engineRunning()) return nullptr;
  wrapper->noteUse();
  if (!wrapper->isInDrawing()) return wrapper->getObject();
  const QvIdRecord* record = wrapper->id().record();
  // `&&` binds before `?`, so a missing record gives null too. An erased object can still have its
  // record and is answered only when asked for.
  return record && (isErasedWelcome || !record->has(QvIdRecord::kErased)) ? record->object : nullptr;
}

void OpenObject::openForWrite(QvJSObjectBase* native, bool isErasedWelcome) {
  auto* wrapper = nativeAs<QvJSObject>(native);
  if (!wrapper || !engineRunning()) return;
  wrapper->noteUse(true);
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
    // Indexes are signed here, but `objectIdToJs` hands them out unsigned: -2 goes out as
    // 4294967294, arrives as a Uint32 and becomes -2 again.
    index = static_cast<int32_t>(value.As<v8::Uint32>()->Value());
  } else {
    return false;
  }
  id.id = QvKeptId(KrxDbgUtils::IdIndexToObjId(index));
  hasNamedObject = true;
  noteUse(id);
  return true;
}

bool fromJs(Script&, v8::Local<v8::Value> value, QvJSObject*& native) {
  native = unwrapThis<QvJSObject>(value);
  return native;
}

v8::Local<v8::Value> objectIdToJs(Script& script, KyDbObjectId id) {
  noteUse(id);
  return toJs(script, static_cast<uint32_t>(KrxDbgUtils::objIdToIdIndex(id)));
}

v8::Local<v8::Value> objectIdsToJsArray(Script& script, std::vector<KyDbObjectId> ids) {
  const v8::Local<v8::Value> array = listToJsArray(script, ids);
  // Only the first id is asked for its drawing, so all ids must come from the same one. After a
  // throw there may be no array to tie a lease to.
  DrawingLease drawing =
      ids.empty() || script.threw ? nullptr : leaseOf(KrxDbgUtils::getObjectDatabase(ids[0]));
  if (drawing) {
    QvJSObjectBase::keepWith(script.isolate, array.As<v8::Object>(),
                             std::make_unique<QvJSValue<DrawingLease>>(std::move(drawing)));
  }
  return array;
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
  // Asked before the call below, whose arguments may be evaluated in any order: the move could
  // empty `object` first.
  const KyRxClass* itsClass = object->isA();
  return JsClassCreatorRegistry::instance().createJsObject(script, itsClass,
                                                           std::make_unique<QvJSObject>(std::move(object)));
}

}  // namespace js
