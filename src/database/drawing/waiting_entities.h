#pragma once

#include <vector>

#include "database/ids/object_id.h"

// The entities of a drawing that wait to be drawn. Each bears `kWaitingForDisplay`.
class QvEntityUpDisplayManager {
 public:
  // Once, however often it is asked.
  void add(KyDbObjectId entity);
  void clear(bool clearFlags = true);
  bool hasWaiting() const { return !waiting_.empty(); }
  size_t count() const { return waiting_.size(); }
  // They wait no longer. In the order of their ids.
  std::vector<KyDbObjectId> takeAll();

 private:
  std::vector<KyDbObjectId> waiting_;
};
