#pragma once

#include <forward_list>

#include "bindings/class_table.h"
#include "bindings/own_drawings.h"
#include "database/objects/kept_object.h"
#include "database/objects/object_pointer.h"

// Objects of drawings in scripts. A class of them names the engine's class in its definition, and its rows
// take the object as `const KyDbLine&` to read or as `KyDbLine&` to write:
//
//   constexpr Form lineForms[] = {
//       form<[](KyGePoint3d start, KyGePoint3d end) { return std::make_unique<KyDbLine>(start, end); }>(),
//   };
//   const Definition line{"Line", {.forms = lineForms, .engineClass = KyDbLine::desc}};
//
// What rows take and answer besides:
//   KyDbObjectId              the number by which scripts know an object
//   KyDbHandle                its digits; an empty text for none
//   AsObject{id}              an object of the fitting class; undefined for a null id
//   std::unique_ptr<...>      the same for an object in no drawing, which the script then owns
//   QvJSObject*               as argument: any object of a drawing's class, for `QvJSOpenObject` to open
namespace js {

// Stands for an object in a drawing, or owns one that is in no drawing.
class QvJSObject final : public QvJSObjectBase {
 public:
  QvJSObject() = default;
  explicit QvJSObject(KyDbObjectId id);
  explicit QvJSObject(std::unique_ptr<KyDbObject> own);

  bool isInDrawing() const { return id_ != QvKeptId(); }
  // Null once the object is gone.
  KyDbObjectId id() const { return id_.id(); }

  void noteUse(bool changesIt = false) {
    if (lease_) lease_->noteUse(changesIt);
  }

  // The object that this one owns. It is made when there is none yet; null for classes that make none.
  KyDbObject* getObject();
  // Gives the owned object to the caller. The next `getObject` makes another.
  std::unique_ptr<KyDbObject> releaseObject();
  // Comes after each change of the owned object: tells V8 how much it takes, and holds the drawings that it
  // refers to.
  void noteChange();

 private:
  std::unique_ptr<KyDbObject> createObject() const;

  QvKeptId id_;
  DrawingLease lease_;
  QvKeptObject own_;
  std::forward_list<DrawingLease> referredTo_;  // by `own_`
  HeldMemory held_;                             // what `own_` takes
};

// The object behind a script's, open for as long as this lives. None when it is gone, erased without being
// asked for as such, open for write elsewhere, or while the engine is stopped.
class OpenObject {
 public:
  // Inline, so that in a member that only reads the compiler leaves out what opens for write.
  OpenObject(QvJSObjectBase* native, Open how) {
    if (how == Open::read || how == Open::readErased) {
      object_ = lookAt(native, how == Open::readErased);
    } else {
      openForWrite(native, how == Open::writeErased);
    }
  }
  ~OpenObject() {
    if (changed_) changed_->noteChange();
  }
  OpenObject(const OpenObject&) = delete;
  OpenObject& operator=(const OpenObject&) = delete;
  KyDbObject* get() const { return object_; }

 private:
  static KyDbObject* lookAt(QvJSObjectBase* native, bool isErasedWelcome);
  void openForWrite(QvJSObjectBase* native, bool isErasedWelcome);

  KyDbObjectPointer<KyDbObject> writing_;
  KyDbObject* object_ = nullptr;
  QvJSObject* changed_ = nullptr;  // the wrapper whose own object is being changed
};

template <std::derived_from<KyDbObject> Object>
class QvJSOpenObject<Object> {
 public:
  QvJSOpenObject(QvJSObjectBase* native, Open how) : open_(native, how), object_(Object::cast(open_.get())) {}
  explicit operator bool() const { return object_; }
  Object& operator*() const { return *object_; }
  Object* operator->() const { return object_; }

 private:
  OpenObject open_;
  Object* object_;
};

// An id among the arguments: null when its object has gone since.
struct KeptObjectId {
  QvKeptId id;
  operator KyDbObjectId() const { return id.id(); }
};
template <>
struct Kept<KyDbObjectId> {
  using Type = KeptObjectId;
};
inline bool isSomewhere(const KeptObjectId&) { return true; }
JS_FROM(jsToObjectId, KeptObjectId)
JS_TAKE_ONE(getArgObjectId, KeptObjectId)
inline bool isSomewhere(const QvJSObject*) { return true; }
bool fromJs(Script& script, v8::Local<v8::Value> value, QvJSObject*& native);

// As an answer: a script's object for an object in a drawing. Each answer makes a new one.
struct AsObject {
  KyDbObjectId id;
};
JS_TO(objectIdToJs, KyDbObjectId)
// The array holds the drawing.
JS_TO(objectIdsToJsArray, std::vector<KyDbObjectId>)
v8::Local<v8::Value> toJs(Script& script, KyDbHandle handle);
JS_TO(returnJsObjectForId, AsObject)
v8::Local<v8::Value> returnJsObjectForObject(Script& script, std::unique_ptr<KyDbObject> object);
inline v8::Local<v8::Value> toJs(Script& script, std::unique_ptr<KyDbObject> object) {
  return returnJsObjectForObject(script, std::move(object));
}

// An object in a drawing refers to objects of that drawing alone: any other id would be lost with the next
// save, or come to name a stranger.
bool mayReferTo(const KyDbObject& self, KyDbObjectId id);

template <std::derived_from<KyDbObject> Object>
std::unique_ptr<QvJSObjectBase> hold(Script&, std::unique_ptr<Object> object) {
  return std::make_unique<QvJSObject>(std::move(object));
}

}  // namespace js
