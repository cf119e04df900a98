#pragma once

#include <utility>

#include "database/object.h"

// Holds an open object and lets go of it rightly: one with an id is closed, one without belongs to the holder
// and is deleted.
template <class T>
class KyDbObjectPointerBase {
 public:
  KyDbObjectPointerBase() = default;
  // Takes over an object that is open already, or in no drawing.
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
  ~KyDbObjectPointerBase() { reset(); }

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
  // The caller closes or deletes the object.
  T* release() { return std::exchange(object_, nullptr); }

 protected:
  // eWrongClass, and closed again, when the object is no T.
  void open(KyDbObjectId id, KyDb::OpenMode mode, bool openErased) {
    KyDbObject* object = nullptr;
    status_ = Qv::kydbOpenKyDbObject(object, id, mode, openErased);
    if (status_ != Kyad::eOk) return;
    object_ = T::cast(object);
    if (!object_) {
      object->close();
      status_ = Kyad::eWrongClass;
    }
  }

  T* object_ = nullptr;
  Kyad::ErrorStatus status_ = Kyad::eNothingOpened;
};

// Opens an object for as long as it lives.
template <class T>
class KyDbObjectPointer : public KyDbObjectPointerBase<T> {
 public:
  using KyDbObjectPointerBase<T>::KyDbObjectPointerBase;
  explicit KyDbObjectPointer(KyDbObjectId id, KyDb::OpenMode mode = KyDb::kForRead, bool openErased = false) {
    this->open(id, mode, openErased);
  }
};

// The object of an id, for a look without an open; null when it is gone or no T.
template <class T>
T* peekAs(KyDbObjectId id) {
  return T::cast(id.peek());
}
