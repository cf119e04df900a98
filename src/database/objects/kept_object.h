#pragma once

#include <memory>
#include <vector>

#include "database/objects/object.h"

// Owns an object that isn't in a drawing, for longer than a call. Such an object may hold plain ids of layers
// and the like, and when their drawing ends, other objects get the records behind these ids. Therefore
// `QvKeptObject` sets such ids to null before anyone sees the object again.
//
// It finds the ids by filing the object. To do that for every object each time would be slow, so only objects
// that were used since a drawing last ended are watched.
class QvKeptObject {
 public:
  QvKeptObject() = default;
  explicit QvKeptObject(std::unique_ptr<KyDbObject> object) { reset(std::move(object)); }
  ~QvKeptObject() { unwatch(); }
  QvKeptObject(const QvKeptObject&) = delete;
  QvKeptObject& operator=(const QvKeptObject&) = delete;

  // The object, for the length of a call, in which it may also be changed. Null when there is none.
  KyDbObject* get();
  std::unique_ptr<KyDbObject> release();
  void reset(std::unique_ptr<KyDbObject> object);

  // To be called when a drawing ends, before its records become free. Notes the ids of all watched objects.
  static void drawingEnds();

 private:
  void watch();
  void unwatch();
  void noteIds();
  void dropGoneIds();

  static constexpr size_t kUnwatched = SIZE_MAX;

  std::unique_ptr<KyDbObject> object_;
  std::vector<QvKeptId> ids_;  // the object's ids, in the order of its fields; empty while it is watched
  size_t place_ = kUnwatched;  // in the list of watched objects
};
