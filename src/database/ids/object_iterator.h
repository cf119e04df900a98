#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "database/ids/object_id.h"
#include "database/runtime/runtime_class.h"

// Walks the ids that a list held when the iterator was made, such as the attributes of a block reference.
class KyDbObjectIterator : public KyRxObject {
 public:
  explicit KyDbObjectIterator(std::vector<KyDbObjectId> ids) : ids_(std::move(ids)) {}

  int32_t count() const { return static_cast<int32_t>(ids_.size()); }
  // Null outside the list.
  KyDbObjectId at(int32_t index) const {
    return index >= 0 && index < count() ? ids_[static_cast<size_t>(index)] : KyDbObjectId();
  }

  void start(bool fromEnd = false) { place_ = fromEnd ? count() - 1 : 0; }
  // The end lies behind the last id and before the first one.
  void step(bool backwards = false, bool skipErased = false) {
    do {
      place_ += backwards ? -1 : 1;
    } while (skipErased && !done() && objectId().isObjectEraseSataus());
  }
  bool done() const { return place_ < 0 || place_ >= count(); }
  KyDbObjectId objectId() const { return at(place_); }
  // To the first place that holds the id, else to the end. A null id changes nothing.
  void setPosition(KyDbObjectId id) {
    if (id.isNull()) return;
    for (start(); !done() && objectId() != id; step()) {
    }
  }

 private:
  std::vector<KyDbObjectId> ids_;
  int32_t place_ = 0;
};
