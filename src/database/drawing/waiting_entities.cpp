#include "database/drawing/waiting_entities.h"

#include <algorithm>
#include <utility>

namespace {

// Clears the entity's flag. False when it wasn't set.
bool unmark(KyDbObjectId entity) {
  const bool wasMarked = entity.record()->has(QvIdRecord::kWaitingForDisplay);
  entity.record()->set(QvIdRecord::kWaitingForDisplay, false);
  return wasMarked;
}

}  // namespace

void QvEntityUpDisplayManager::add(KyDbObjectId entity) {
  QvIdRecord* record = entity.record();
  if (!record || record->has(QvIdRecord::kWaitingForDisplay)) return;
  record->set(QvIdRecord::kWaitingForDisplay, true);
  waiting_.push_back(entity);
}

void QvEntityUpDisplayManager::clear(bool clearFlags) {
  if (clearFlags) std::for_each(waiting_.begin(), waiting_.end(), unmark);
  waiting_.clear();
}

std::vector<KyDbObjectId> QvEntityUpDisplayManager::takeAll() {
  std::vector<KyDbObjectId> ids = std::exchange(waiting_, {});
  // A deleted entity has lost its flag but still stands in the list. If undo has brought it back, it stands
  // there twice.
  std::erase_if(ids, [](KyDbObjectId id) { return !unmark(id); });
  std::sort(ids.begin(), ids.end());
  return ids;
}
