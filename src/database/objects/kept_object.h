#pragma once

#include <memory>
#include <vector>

#include "database/objects/object.h"

// Owns an object in no drawing for longer than a call. Such an object holds plain ids, and their records go
// to others once their drawing has ended: here they become null instead, whichever class filed them.
class QvKeptObject {
 public:
  QvKeptObject() = default;
  explicit QvKeptObject(std::unique_ptr<KyDbObject> object) { reset(std::move(object)); }
  ~QvKeptObject() { unwatch(); }
  QvKeptObject(const QvKeptObject&) = delete;
  QvKeptObject& operator=(const QvKeptObject&) = delete;

  // For the length of a call, in which it may get other ids. Null when there is none.
  KyDbObject* get();
  std::unique_ptr<KyDbObject> release();
  void reset(std::unique_ptr<KyDbObject> object);

  // Comes before the records of a drawing are set free. Files only the objects that were used since the last
  // time.
  static void drawingEnds();

 private:
  void watch();
  void unwatch();
  void noteIds();
  void dropGoneIds();

  static constexpr size_t kUnwatched = SIZE_MAX;

  std::unique_ptr<KyDbObject> object_;
  std::vector<QvKeptId> ids_;  // as the object files them, since a drawing ended; empty while it is watched
  size_t place_ = kUnwatched;  // among the watched ones
};
