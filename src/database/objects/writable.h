#pragma once

#include "database/objects/object_pointer.h"

// Opens an object for write, erased or not, and closes it at its end. If somebody has it open for write
// already, it can be changed too, and stays open. False when the id leads to no T.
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

// The object of an id, for looking only, without an open. Null when it is erased, gone or no T.
template <class T>
T* peekLive(KyDbObjectId id) {
  return id.isObjectEraseSataus() ? nullptr : peekAs<T>(id);
}

// Brings the object back if it was erased. Answers the id.
inline KyDbObjectId qvRevive(KyDbObjectId id) {
  if (id.isValid() && id.isObjectEraseSataus()) QvWritable<KyDbObject>(id)->erase(false);
  return id;
}
