#include "services/selection/selection_store.h"

#include <algorithm>
#include <bit>
#include <deque>
#include <memory>
#include <set>
#include <utility>

#include "database/values/result_buffer.h"

namespace {

// Which places of a list still count while many members are removed from it one by one. To take each out of
// the list would move all that follow.
class Remaining {
 public:
  explicit Remaining(const QvSelectionMembers& members) : sums_(members.size() + 1) {
    for (size_t place = 0; place < members.size(); ++place) places_.emplace(numberOf(members[place]), place);
    for (size_t i = 1; i < sums_.size(); ++i) sums_[i] = i & -i;
  }

  size_t count() const { return places_.size(); }
  // Removes the first of the places where the member stands. False when there is none.
  bool remove(QvKeptId member) {
    const auto found = places_.lower_bound({numberOf(member), 0});
    if (found == places_.end() || found->first != numberOf(member)) return false;
    for (size_t i = found->second + 1; i < sums_.size(); i += i & -i) --sums_[i];
    places_.erase(found);
    return true;
  }
  // The place of the member that has this index among those that remain.
  size_t placeOf(size_t index) const {
    size_t place = 0;
    for (size_t step = std::bit_floor(sums_.size() - 1); step > 0; step /= 2) {
      if (place + step >= sums_.size() || sums_[place + step] > index) continue;
      place += step;
      index -= sums_[place];
    }
    return place;
  }

 private:
  static uint64_t numberOf(QvKeptId member) { return uint64_t{member.slot()} << 32 | member.serial(); }

  std::set<std::pair<uint64_t, size_t>> places_;
  // A tree of sums: number i tells how many remain among as many places up to the i-th as its lowest bit
  // says.
  std::vector<size_t> sums_;
};

// A name is a slot, counted from 1, and the serial number that the slot had when the set was made.
struct Slot {
  QvSelectionMembers members;
  std::unique_ptr<Remaining> remaining;  // while many are removed in a row
  int32_t removedInARow = 0;
  int32_t serial = 1;
  bool isUsed = false;

  size_t count() const { return remaining ? remaining->count() : members.size(); }
  QvKeptId at(size_t index) const { return members[remaining ? remaining->placeOf(index) : index]; }

  bool remove(QvKeptId member) {
    constexpr int32_t kFew = 20;
    if (!remaining && ++removedInARow > kFew) remaining = std::make_unique<Remaining>(members);
    if (remaining) return remaining->remove(member);
    const auto found = std::find(members.begin(), members.end(), member);
    if (found == members.end()) return false;
    members.erase(found);
    return true;
  }

  void endRemoving() {
    for (size_t index = 0; remaining && index < count(); ++index) members[index] = at(index);
    members.resize(count());
    remaining.reset();
    removedInARow = 0;
  }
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
  if (!slot) return nullptr;
  slot->endRemoving();
  return &slot->members;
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
  if (!entity || !members) return kNoSuchMember;
  members->push_back(entityNamed(entity));
  result[0] = set[0];
  result[1] = set[1];
  return RTNORM;
}

int Qv::kyedSSDel(const int32_t* entity, const int32_t* set) {
  Slot* slot = slotNamed(set);
  if (!slot || !entity || entityNamed(entity) == QvKeptId()) return kNoSuchMember;
  if (!slot->remove(entityNamed(entity))) return kNothingSelected;
  return RTNORM;
}

int Qv::kyedSSFree(const int32_t* set) {
  Slot* slot = slotNamed(set);
  if (!slot) return kNoSuchMember;
  slot->remaining.reset();
  slot->removedInARow = 0;
  slot->members = QvSelectionMembers();
  slot->isUsed = false;
  // A slot that has used up its serial numbers is never used again.
  if (++slot->serial < INT32_MAX) store().free.push_back(set[0]);
  return RTNORM;
}

int Qv::kyedSSLength(const int32_t* set, int32_t* length) {
  const Slot* slot = slotNamed(set);
  if (!slot || !length) return kNoSuchMember;
  *length = static_cast<int32_t>(slot->count());
  return RTNORM;
}

int Qv::kyedSSName(const int32_t* set, int32_t index, int32_t (&entity)[2]) {
  const Slot* slot = slotNamed(set);
  if (!slot || index < 0 || static_cast<size_t>(index) >= slot->count()) return kNoSuchMember;
  const QvKeptId member = slot->at(index);
  entity[0] = static_cast<int32_t>(member.slot());
  entity[1] = static_cast<int32_t>(member.serial());
  return RTNORM;
}
