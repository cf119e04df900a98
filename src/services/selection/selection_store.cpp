#include "services/selection/selection_store.h"

#include <algorithm>
#include <deque>

#include "database/values/result_buffer.h"

namespace {

// A name is a slot, counted from 1, and the serial number that the slot had when the set was made.
struct Slot {
  QvSelectionMembers members;
  int32_t serial = 1;
  bool isUsed = false;
};

struct Store {
  std::deque<Slot> slots;
  std::vector<int32_t> free;
};

// Never destroyed: scripts hold sets longer than anything else lives.
Store& store() {
  static Store& sets = *new Store;
  return sets;
}

Slot* slotNamed(const int32_t* name) {
  std::deque<Slot>& slots = store().slots;
  if (!name || name[0] < 1 || static_cast<size_t>(name[0]) > slots.size()) return nullptr;
  Slot& slot = slots[name[0] - 1];
  return slot.isUsed && slot.serial == name[1] ? &slot : nullptr;
}

QvKeptId entityNamed(const int32_t* name) {
  return {static_cast<uint32_t>(name[0]), static_cast<uint32_t>(name[1])};
}

}  // namespace

QvSelectionMembers* findSelectionSet(const int32_t* name) {
  Slot* slot = slotNamed(name);
  return slot ? &slot->members : nullptr;
}

QvSelectionMembers& newSelectionSet(int32_t (&name)[2]) {
  auto& [slots, free] = store();
  if (free.empty()) {
    slots.emplace_back();
    free.push_back(static_cast<int32_t>(slots.size()));
  }
  name[0] = free.back();
  free.pop_back();
  Slot& slot = slots[name[0] - 1];
  name[1] = slot.serial;
  slot.isUsed = true;
  return slot.members;
}

int Qv::kyedSSAdd(const int32_t* entity, const int32_t* set, int32_t (&result)[2]) {
  if (!set) {
    newSelectionSet(result);
    return RTNORM;
  }
  QvSelectionMembers* members = findSelectionSet(set);
  if (!entity || !members) return RTREJ;
  members->push_back(entityNamed(entity));
  result[0] = set[0];
  result[1] = set[1];
  return RTNORM;
}

int Qv::kyedSSDel(const int32_t* entity, const int32_t* set) {
  QvSelectionMembers* members = findSelectionSet(set);
  if (!members || !entity || entityNamed(entity) == QvKeptId()) return RTREJ;
  const auto found = std::find(members->begin(), members->end(), entityNamed(entity));
  if (found == members->end()) return RTCAN;
  members->erase(found);
  return RTNORM;
}

int Qv::kyedSSFree(const int32_t* set) {
  Slot* slot = slotNamed(set);
  if (!slot) return RTREJ;
  slot->members = QvSelectionMembers();
  slot->isUsed = false;
  // A slot that has used up its serial numbers is never used again.
  if (++slot->serial < INT32_MAX) store().free.push_back(set[0]);
  return RTNORM;
}

int Qv::kyedSSLength(const int32_t* set, int32_t* length) {
  const QvSelectionMembers* members = findSelectionSet(set);
  if (!members || !length) return RTREJ;
  *length = static_cast<int32_t>(members->size());
  return RTNORM;
}

int Qv::kyedSSName(const int32_t* set, int32_t index, int32_t (&entity)[2]) {
  const QvSelectionMembers* members = findSelectionSet(set);
  if (!members || index < 0 || static_cast<size_t>(index) >= members->size()) return RTREJ;
  entity[0] = static_cast<int32_t>((*members)[index].slot());
  entity[1] = static_cast<int32_t>((*members)[index].serial());
  return RTNORM;
}
