#pragma once

#include <utility>

#include "database/objects/object.h"

// Opens an object that has to be a T. When it is none it is closed again, and the answer is eWrongClass.
// After any failure `object` is unchanged.
template <class T>
Kyad::ErrorStatus openAs(T*& object, KyDbObjectId id, KyDb::OpenMode mode, bool openErased = false) {
  KyDbObject* opened = nullptr;
  const Kyad::ErrorStatus status = Qv::kydbOpenKyDbObject(opened, id, mode, openErased);
  if (status != Kyad::eOk) return status;
  if (T* typed = T::cast(opened)) {
    object = typed;
    return Kyad::eOk;
  }
  opened->close();
  return Kyad::eWrongClass;
}

// Holds an open object, and at its end closes it. An object that isn't in a drawing belongs to this pointer,
// which deletes it instead.
template <class T>
class KyDbObjectPointerBase {
 public:
  KyDbObjectPointerBase() = default;
  // Takes over an object that is open already, or isn't in a drawing.
  explicit KyDbObjectPointerBase(T* held) : object_(held), status_(held ? Kyad::eOk : Kyad::eNothingOpened) {}
  KyDbObjectPointerBase(KyDbObjectPointerBase&& other) noexcept
      : object_(std::exchange(other.object_, nullptr)),
        status_(std::exchange(other.status_, Kyad::eNothingOpened)) {}
  KyDbObjectPointerBase& operator=(KyDbObjectPointerBase&& other) noexcept {
    if (this != &other) {
      reset();
      object_ = std::exchange(other.object_, nullptr);
      status_ = std::exchange(other.status_, Kyad::eNothingOpened);
    }
    return *this;
  }
  ~KyDbObjectPointerBase() {
    if (object_ && !object_->objectId().isNull()) {
      object_->closeSurely();
    } else {
      delete object_;
    }
  }

  Kyad::ErrorStatus openStatus() const { return status_; }
  T* object() const { return object_; }
  T* operator->() const { return object_; }
  T& operator*() const { return *object_; }
  explicit operator bool() const { return object_ != nullptr; }

  void reset() {
    if (T* object = std::exchange(object_, nullptr)) {
      if (object->objectId().isNull()) {
        delete object;
      } else {
        object->close();
      }
    }
  }
  // Calls the object's own `clear`, by which an entity deletes itself. The pointer is empty afterwards.
  Kyad::ErrorStatus clear() {
    if (!object_) return Kyad::eNothingOpened;
    const KyDbObjectId id = object_->objectId();
    const Kyad::ErrorStatus status = object_->clear();
    if (!id.isNull() && !id.isValid()) object_ = nullptr;
    reset();
    return status;
  }
  // Hands the object to the caller, who must close or delete it.
  T* release() { return std::exchange(object_, nullptr); }

 protected:
  T* object_ = nullptr;
  Kyad::ErrorStatus status_ = Kyad::eNothingOpened;
};

// Opens an object by its id, and closes it at its end. The pointer is empty when the object can't be opened
// or is no T; `openStatus` tells why.
template <class T>
class KyDbObjectPointer : public KyDbObjectPointerBase<T> {
 public:
  using KyDbObjectPointerBase<T>::KyDbObjectPointerBase;
  explicit KyDbObjectPointer(KyDbObjectId id, KyDb::OpenMode mode = KyDb::kForRead, bool openErased = false) {
    this->status_ = openAs(this->object_, id, mode, openErased);
  }
};

// The object of an id, for looking only, without an open. Erased ones too; null when it is gone or no T.
template <class T>
T* peekAs(KyDbObjectId id) {
  return T::cast(id.peek());
}

namespace Qv {

// Whether the object is of exactly this class. False when there is none.
inline bool isIdType(KyDbObjectId id, const KyRxClass* itsClass) {
  const KyDbObject* object = id.peek();
  return object && object->isA() == itsClass;
}

// Whether the object is of this class or of one derived from it. False when there is none.
inline bool isIdType_KindOf(KyDbObjectId id, const KyRxClass* itsClass) {
  const KyDbObject* object = id.peek();
  return object && object->isKindOf(itsClass);
}

}  // namespace Qv
