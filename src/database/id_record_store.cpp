/*
 * Hands out the records behind object ids and takes them back. A bitmap marks the free slots of
 * one growing address range. A drawing's records come from there, wait in its retired list once
 * their object is gone, and return together in `clear`; those of `NewObjectId` go round in a chain
 * of their own. Releasing a record raises its serial number, which tells its next use from the
 * earlier one.
 */
#include <algorithm>
#include <bit>
#include <utility>
#include <vector>

#include "database/database.h"
#include "database/handle_table.h"
#include "database/id_index_table.h"
#include "database/id_list.h"
#include "platform/address_range.h"

namespace {

// A record that reaches this number is never handed out again, because its serial couldn't rise
// any further without repeating.
constexpr uint32_t kSerialsUsedUp = 0xFFFF'FFFF;

QvIdRecord* wiped(QvIdRecord* record) {
  // The serial has to outlive the wipe. A record that still has 0 starts with 1.
  const uint32_t serial = std::max(record->serial, 1U);
  *record = {};
  record->serial = serial;
  return record;
}

// Which records of the range are free.
class Slots {
 public:
  // Never destroyed: ids are asked until the process ends.
  static Slots& all() {
    static Slots& slots = *new Slots;
    return slots;
  }

  // The lowest free record above the last slot, else the lowest of all.
  QvIdRecord* take(uint32_t& last) {
    // Free slots above `last` come first, then a new one, and only when the range is full the
    // search starts again at slot 1. After growth `slot` is right as it stands: it holds the old
    // `used_`, which is the number of the new slot.
    uint32_t slot = freeFrom(last + 1);
    if (slot == used_ && !growByOne()) {
      slot = freeFrom(1);
      if (slot == used_) return nullptr;
    }
    free_[slot / 64] &= ~(uint64_t{1} << slot % 64);
    last = slot;
    return wiped(QvIdRange::at(slot));
  }

  void putBack(const QvIdRecord* record) {
    const uint32_t slot = QvIdRange::slotOf(record);
    free_[slot / 64] |= uint64_t{1} << slot % 64;
  }

 private:
  Slots() : range_(uint64_t{16} << 30, uint64_t{256} << 20) { QvIdRange::begin = range_.begin(); }

  // The first free one that was used before; `used_` when there is none.
  uint32_t freeFrom(uint32_t slot) const {
    // The two shifts clear the bits below `slot`: for slot 71 the lowest 7 bits of word 1. The
    // test against `used_` also guards the index, since with 64 slots in use slot 64 has no word
    // yet.
    uint64_t bits = slot < used_ ? free_[slot / 64] >> slot % 64 << slot % 64 : 0;
    size_t word = slot / 64;
    while (bits == 0) {
      if (++word >= free_.size()) return used_;
      bits = free_[word];
    }
    return static_cast<uint32_t>(word * 64 + std::countr_zero(bits));
  }

  bool growByOne() {
    const uint64_t size = uint64_t{used_ + 1} * QvIdRange::kRecordSize;
    if (!range_.use(size)) return false;
    // Each word serves 64 slots, so slot 64 needs the second one.
    if (used_ / 64 == free_.size()) free_.push_back(0);
    ++used_;
    QvIdRange::end = QvIdRange::begin + size;
    return true;
  }

  platform::AddressRange range_;
  std::vector<uint64_t> free_{0};  // a bit for each slot
  uint32_t used_ = 1;              // slot 0 never is
};

// Records that never stood in a drawing change hands among themselves, the last one freed first.
QvIdRecord* looseFree = nullptr;
uint32_t looseLast = 0;

// Handed out by `NewObjectId`, and still without an object.
bool isLoose(const QvIdRecord* record) {
  // An object or a link means that a drawing has the record, and kErased that it was freed
  // already. The last test keeps a second `FreeObjectId` from chaining a record twice.
  return record && !record->object && !record->previousLink && !record->has(QvIdRecord::kErased);
}

}  // namespace

void QvIdRecordStore::release(QvIdRecord* record) {
  // Only the number changes here; putting the record back is up to the caller.
  if (record->serial != kSerialsUsedUp) ++record->serial;
}

QvIdRecord* QvDrawingRecords::take() { return Slots::all().take(lastSlot_); }

void QvDrawingRecords::retire(QvIdRecord* record) {
  // Must come before `linkAt`, which uses the same links for the retired list. The serial stays,
  // so plain ids still meet an erased record here.
  record->unlink();
  record->object = nullptr;
  record->flags = QvIdRecord::kErased;
  record->openMode = QvIdRecord::kClosed;
  record->shareBits = 0;
  record->linkAt(retired_);
}

void QvDrawingRecords::clear() {
  while (QvIdRecord* record = retired_) {
    // Takes the record off the head of `retired_`, which is what brings the loop to its end.
    record->unlink();
    QvIdRecordStore::release(record);
    if (record->serial != kSerialsUsedUp) Slots::all().putBack(record);
  }
  lastSlot_ = 0;
}

uint64_t QvIdListInternal::NewObjectId() {
  QvIdRecord* record = looseFree;
  if (record) {
    // `next` has to be read before `wiped` clears it.
    looseFree = record->next;
    wiped(record);
  } else {
    record = Slots::all().take(looseLast);
  }
  return KyDbObjectId(record).asOldId();
}

void QvIdListInternal::FreeObjectId(uint64_t word) {
  QvIdRecord* record = qvIdRecordAt(word);
  if (!isLoose(record)) return;
  QvIdRecordStore::release(record);
  record->flags = QvIdRecord::kErased;
  if (record->serial != kSerialsUsedUp) record->next = std::exchange(looseFree, record);
}

bool QvIdListInternal::IsValidId(uint64_t word) {
  const QvIdRecord* record = qvIdRecordAt(word);
  return record && record->isListed();
}

bool QvIdListInternal::ReplaceIdValue(KyDbObjectId& id, uint64_t word) {
  QvIdRecord* target = qvIdRecordAt(word);
  if (!target || !id.isValid()) return false;
  QvIdRecord* source = id.record();
  if (target == source) return true;
  // A drawing's own record stays.
  KyDbDatabase* database = source->object->database();
  if (!isLoose(target) || !database) return false;

  // The copy brings the source's serial along, but the target must keep its own.
  const uint32_t serial = target->serial;
  *target = *source;
  target->serial = serial;
  // The neighbours in the list still point to the source. Its own links and snapshot now belong to
  // the target, so they are cleared before `retire`, whose `unlink` would otherwise disturb the
  // list.
  target->linkNeighbours();
  source->previousLink = nullptr;
  source->snapshot = nullptr;

  KyDbDatabaseImp& drawing = *database->GetInteriorData();
  drawing.records().retire(source);
  // `retire` leaves the serial alone, so it is raised here at once rather than when the drawing
  // ends.
  QvIdRecordStore::release(source);

  id = KyDbObjectId(target);
  KyDbObjectImp& object = *target->object->imp();
  object.SetId(id);
  // The old entry must go first, because `addHandle` would find the handle taken.
  drawing.getHandleTable()->eraseHandle(object.handle());
  drawing.getHandleTable()->addHandle(object.handle(), id);
  KyDbIdIndexTable::getInstance().replace(object.idIndex(), id);
  return true;
}
