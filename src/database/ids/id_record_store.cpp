#include <algorithm>
#include <bit>
#include <utility>
#include <vector>

#include "database/drawing/database.h"
#include "database/ids/handle_table.h"
#include "database/ids/id_index_table.h"
#include "database/ids/id_list.h"
#include "platform/address_range.h"

constinit uint64_t QvIdRange::begin = 0;
constinit uint64_t QvIdRange::count = 0;

namespace {

constexpr uint32_t kSerialsUsedUp = 0xFFFF'FFFF;

QvIdRecord* wiped(QvIdRecord* record) {
  const uint32_t serial = std::max(record->serial, 1U);
  *record = {};
  record->serial = serial;
  return record;
}

// Knows which records of the range are free.
class Slots {
 public:
  // Never destroyed: ids are asked until the process ends.
  static Slots& all() {
    static Slots& slots = *new Slots;
    return slots;
  }

  // The lowest free record from the slot `next` on; when there is none and the range can't grow, the lowest
  // of all. `next` moves after it. Null when the range is full.
  QvIdRecord* take(uint32_t& next) {
    uint64_t slot = freeFrom(next);
    if (slot == QvIdRange::count && !growByOne()) {
      slot = freeFrom(0);
      if (slot == QvIdRange::count) return nullptr;
    }
    free_[slot / 64] &= ~(uint64_t{1} << slot % 64);
    next = static_cast<uint32_t>(slot) + 1;
    return wiped(QvIdRange::at(static_cast<uint32_t>(slot)));
  }

  void putBack(const QvIdRecord* record) {
    const uint32_t slot = QvIdRange::slotOf(record);
    free_[slot / 64] |= uint64_t{1} << slot % 64;
  }

 private:
  Slots() : range_(uint64_t{16} << 30, uint64_t{16} << 20) {
    QvIdRange::begin = range_.begin();
    uint32_t next = 0;
    if (QvIdRecord* none = take(next)) none->flags = QvIdRecord::kErased;
  }

  // The first free slot from this one on; the number of all slots when there is none.
  uint64_t freeFrom(uint64_t slot) const {
    if (slot >= QvIdRange::count) return QvIdRange::count;
    size_t word = slot / 64;
    uint64_t bits = free_[word] >> slot % 64 << slot % 64;
    while (bits == 0) {
      if (++word == free_.size()) return QvIdRange::count;
      bits = free_[word];
    }
    return word * 64 + std::countr_zero(bits);
  }

  bool growByOne() {
    if (!range_.use((QvIdRange::count + 1) * QvIdRange::kRecordSize)) return false;
    if (QvIdRange::count % 64 == 0) free_.push_back(0);
    ++QvIdRange::count;
    return true;
  }

  platform::AddressRange range_;
  std::vector<uint64_t> free_;  // a bit for each slot
};

// Records that `FreeObjectId` took back, the last one first. Only `NewObjectId` hands them out again.
QvIdRecord* looseFree = nullptr;
uint32_t looseNext = 0;

// Handed out by `NewObjectId`, and still without an object.
bool isLoose(const QvIdRecord* record) {
  return record && !record->object && !record->previousLink && !record->has(QvIdRecord::kErased);
}

}  // namespace

void QvIdRecordStore::release(QvIdRecord* record) {
  if (record->serial != kSerialsUsedUp) ++record->serial;
}

QvIdRecord* QvDrawingRecords::take() { return Slots::all().take(nextSlot_); }

void QvDrawingRecords::retire(QvIdRecord* record) {
  record->unlink();
  record->object = nullptr;
  record->flags = QvIdRecord::kErased;
  record->openMode = QvIdRecord::kClosed;
  record->shareBits = 0;
  record->linkAt(retired_);
}

void QvDrawingRecords::clear() {
  while (QvIdRecord* record = retired_) {
    record->unlink();
    QvIdRecordStore::release(record);
    if (record->serial != kSerialsUsedUp) Slots::all().putBack(record);
  }
  nextSlot_ = 0;
}

uint64_t QvIdListInternal::NewObjectId() {
  QvIdRecord* record = looseFree;
  if (record) {
    looseFree = record->next;
    wiped(record);
  } else {
    record = Slots::all().take(looseNext);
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
  return record && record->object;
}

bool QvIdListInternal::ReplaceIdValue(KyDbObjectId& id, uint64_t word) {
  QvIdRecord* target = qvIdRecordAt(word);
  if (!target || !id.isValid()) return false;
  QvIdRecord* source = id.record();
  if (target == source) return true;
  // Only a loose record can take the object over, never one that a drawing uses.
  KyDbDatabase* database = source->object->database();
  if (!isLoose(target) || !database) return false;

  const uint32_t serial = target->serial;
  *target = *source;
  target->serial = serial;
  target->linkNeighbours();
  source->previousLink = nullptr;
  source->snapshot = nullptr;

  KyDbDatabaseImp& drawing = *database->GetInteriorData();
  drawing.records().retire(source);
  QvIdRecordStore::release(source);

  id = KyDbObjectId(target);
  KyDbObjectImp& object = *target->object->imp();
  object.SetId(id);
  drawing.getHandleTable()->eraseHandle(object.handle());
  drawing.getHandleTable()->addHandle(object.handle(), id);
  KyDbIdIndexTable::getInstance().replace(object.idIndex(), id);
  // Its drawing knows viewports by their ids.
  static QvLaterClass viewport("KyDbViewport");
  if (viewport.includes(*target->object)) drawing.noteViewport(id);
  return true;
}
