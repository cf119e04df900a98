#include "database/drawing/waiting_entities.h"

#include <algorithm>
#include <utility>

namespace {

// False when it bore none.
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
  // An object that went has lost its mark, and stands there twice if undo brought it back.
  std::erase_if(ids, [](KyDbObjectId id) { return !unmark(id); });
  std::sort(ids.begin(), ids.end());
  return ids;
}
