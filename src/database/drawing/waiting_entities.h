#pragma once

#include <vector>

#include "database/ids/object_id.h"

// The entities of a drawing that have changed and wait to be drawn again. Their records bear the flag
// `kWaitingForDisplay`.
class QvEntityUpDisplayManager {
 public:
  // Does nothing for an entity that waits already.
  void add(KyDbObjectId entity);
  void clear(bool clearFlags = true);
  bool hasWaiting() const { return !waiting_.empty(); }
  size_t count() const { return waiting_.size(); }
  // Answers the waiting entities in the order of their ids, and empties the list.
  std::vector<KyDbObjectId> takeAll();

 private:
  std::vector<KyDbObjectId> waiting_;
};
