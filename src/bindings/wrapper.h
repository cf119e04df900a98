#pragma once

#include <memory>
#include <typeinfo>
#include <utility>

#include "bindings/classes.h"
#include "bindings/v8_versions.h"

namespace js {

// The base of objects that know their class in the table of classes.h.
class KwDbObjectBase {
 public:
  virtual ~KwDbObjectBase() = default;

  JsClass GetRuntimeClass() const { return class_; }
  bool IsKindOf(JsClass ancestor) const { return class_.IsKindOf(ancestor); }

 protected:
  JsClass class_{0};
};

// The native side of one JavaScript object, which owns it and takes it along when it is collected. This base
// holds nothing.
class QvJSObjectBase : public KwDbObjectBase {
 public:
  QvJSObjectBase() = default;
  QvJSObjectBase(const QvJSObjectBase&) = delete;
  QvJSObjectBase& operator=(const QvJSObjectBase&) = delete;

  // Gives `native` to an object that was just made from the template of `jsClass`, which is its class from
  // then on.
  static void attach(v8::Isolate* isolate, v8::Local<v8::Object> object, JsClass jsClass,
                     std::unique_ptr<QvJSObjectBase> native);
  // Keeps `native` until V8 collects the object.
  static void keepWith(v8::Isolate* isolate, v8::Local<v8::Object> object,
                       std::unique_ptr<QvJSObjectBase> native);
  // Whether V8 has collected any such object since this was last set to false.
  static inline bool hasCollected = false;

  const char* className() const { return class_.record().name; }

 private:
  v8::Global<v8::Object> object_;
};

// An object that holds one value of its own.
template <class Value>
class QvJSValue final : public QvJSObjectBase {
 public:
  QvJSValue() = default;
  explicit QvJSValue(Value initial) : value(std::move(initial)) {}

  Value value{};
};

// Our objects have two internal fields: the native side, and this tag. Node.js keeps pointers of its own in
// the fields of objects that scripts can pass to us, so nothing is read through the first field before the
// second one is known.
inline constexpr int kInternalFields = 2;
struct alignas(8) Tag {};
extern const Tag kTag;

// The native side of an object that was made from one of our templates; null while it is being constructed.
inline QvJSObjectBase* nativeOfOurs(v8::Local<v8::Object> object) {
  if (pointerIn(object, 1) != &kTag) return nullptr;
  return static_cast<QvJSObjectBase*>(pointerIn(object, 0));
}

// The native side of any value; null when it is none of our objects.
inline QvJSObjectBase* nativeOf(v8::Local<v8::Object> object) {
  return object->InternalFieldCount() == kInternalFields ? nativeOfOurs(object) : nullptr;
}
inline QvJSObjectBase* nativeOf(v8::Local<v8::Value> value) {
  return value->IsObject() ? nativeOf(value.As<v8::Object>()) : nullptr;
}

// The native side as the class `Native`; null when it is of any other.
template <class Native>
inline Native* nativeAs(QvJSObjectBase* native) {
  return native && typeid(*native) == typeid(Native) ? static_cast<Native*>(native) : nullptr;
}
template <class Native>
Native* unwrapThis(v8::Local<v8::Value> value) {
  return nativeAs<Native>(nativeOf(value));
}

}  // namespace js
