#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "database/ids/object_id.h"
#include "database/runtime/runtime_class.h"

// A list of ids, and the index at which the iterator stands. Any index outside the list is the end.
struct KyDbObjectIteratorImp {
  std::vector<KyDbObjectId> ids;
  int32_t place = 0;
};

// Walks the ids that a list held when the iterator was made, such as the attributes of a block reference.
class KyDbObjectIterator : public KyRxObject {
 public:
  KY_ABSTRACT_CLASS(KyDbObjectIterator)
  explicit KyDbObjectIterator(std::vector<KyDbObjectId> ids) : imp_{std::move(ids)} {}

  int32_t count() const { return static_cast<int32_t>(imp_.ids.size()); }
  // Null outside the list.
  KyDbObjectId at(int32_t index) const {
    return index >= 0 && index < count() ? imp_.ids[static_cast<size_t>(index)] : KyDbObjectId();
  }

  void start(bool fromEnd = false) { imp_.place = fromEnd ? count() - 1 : 0; }
  void step(bool backwards = false, bool skipErased = false) {
    do {
      imp_.place += backwards ? -1 : 1;
    } while (skipErased && !done() && objectId().isObjectEraseSataus());
  }
  bool done() const { return imp_.place < 0 || imp_.place >= count(); }
  KyDbObjectId objectId() const { return at(imp_.place); }
  // Goes to the first place that holds the id, or to the end when there is none. A null id changes nothing.
  void setPosition(KyDbObjectId id) {
    if (id.isNull()) return;
    for (start(); !done() && objectId() != id; step()) {
    }
  }

 private:
  KyDbObjectIteratorImp imp_;
};
