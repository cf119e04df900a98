#pragma once

#include "database/objects/object_pointer.h"

// An object that has to change, erased or not. It is open for write as long as this lives; one that the
// caller holds open already stays so. False when the id names no T.
template <class T>
class QvWritable {
 public:
  explicit QvWritable(KyDbObjectId id) : object_(peekAs<T>(id)) {
    if (object_ && !object_->isWriteEnabled()) opened_ = KyDbObjectPointer<T>(id, KyDb::kForWrite, true);
  }

  explicit operator bool() const { return object_ != nullptr; }
  T* operator->() const { return object_; }
  T& operator*() const { return *object_; }

 private:
  T* object_;
  KyDbObjectPointer<T> opened_;
};

// As `peekAs`, and null for an erased object too.
template <class T>
T* peekLive(KyDbObjectId id) {
  return id.isObjectEraseSataus() ? nullptr : peekAs<T>(id);
}

// Brings an erased object back. Answers the id.
inline KyDbObjectId qvRevive(KyDbObjectId id) {
  if (id.isValid() && id.isObjectEraseSataus()) QvWritable<KyDbObject>(id)->erase(false);
  return id;
}
