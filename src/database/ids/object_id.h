#pragma once

#include <compare>
#include <cstddef>
#include <cstdint>
#include <functional>

class KyDbObject;
class KyDbUndoFiler;
class QvIdList;

// What stands behind an id. Records lie in one reserved address range and are never given back, so an id can
// be checked and read however long a script has kept it.
struct QvIdRecord {
  QvIdRecord* next;           // the next record of the list, or the next free one
  QvIdRecord** previousLink;  // the pointer that leads here; null while the record is in no list
  KyDbObject* object;         // null unless the record is in a list of objects
  KyDbUndoFiler* snapshot;    // of an object open for write
  uint16_t flags;
  uint8_t openMode;
  uint8_t shareBits;  // kShareChanged
  uint32_t serial;    // rises when the object is gone for good

  enum OpenMode : uint8_t { kClosed = 0, kOpenForWrite = 1, kOpenForRead = 2 };

  enum Flag : uint16_t {
    kErased = 0x0001,
    kCleared = 0x0002,    // the object's content was released
    kNew = 0x0004,        // added and not closed since
    kFromShare = 0x0008,  // its last change came from a collaborator
    kRunTime = 0x0010,    // in no file: gives up its handle when a drawing brings an object that has it
    kSelectionSet = 0x0020,
    kValidExtents = 0x0040,
    kHighlightChanged = 0x0080,
    kHighlighted = 0x0100,
    kDirectWrite = 0x0200,     // write checks pass without an open
    kEveryEdit = 0x0400,       // undo keeps each edit, even repeated ones
    kModified = 0x0800,        // since the last close
    kNotOwned = 0x1000,        // its list never deletes the object
    kUpdateDisabled = 0x2000,  // closing doesn't redraw
    kUpdateOnClose = 0x4000,
    kWaitingForDisplay = 0x8000,
  };
  static constexpr uint8_t kShareChanged = 0x01;

  bool has(uint16_t mask) const { return (flags & mask) != 0; }
  void set(uint16_t mask, bool on) {
    flags = on ? static_cast<uint16_t>(flags | mask) : static_cast<uint16_t>(flags & ~mask);
  }
  // The record before this one in its list; null for the first.
  inline QvIdRecord* previous() const;

  void linkAt(QvIdRecord*& first) {
    next = first;
    previousLink = &first;
    linkNeighbours();
  }
  // Does nothing for a record in no list.
  void unlink() {
    if (!previousLink) return;
    *previousLink = next;
    if (next) next->previousLink = previousLink;
    next = nullptr;
    previousLink = nullptr;
  }
  // Makes the record's neighbours lead here.
  void linkNeighbours() {
    *previousLink = this;
    if (next) next->previousLink = &next;
  }
};
static_assert(sizeof(QvIdRecord) == 40);

// The record that a word names: null for any word that is not the address of a record. Every look through an
// id passes here.
inline QvIdRecord* qvIdRecordAt(uint64_t word);

// The link that leads to the first record of a list lies outside the range.
static_assert(offsetof(QvIdRecord, next) == 0);
QvIdRecord* QvIdRecord::previous() const { return qvIdRecordAt(reinterpret_cast<uint64_t>(previousLink)); }

// The name of an object in memory. Ids of one drawing rise in the order of creation.
class KyDbObjectId {
 public:
  static const KyDbObjectId kNull;

  constexpr KyDbObjectId() = default;
  explicit KyDbObjectId(const QvIdRecord* record) : word_(reinterpret_cast<uint64_t>(record)) {}

  bool isNull() const { return word_ == 0; }
  // The object exists and stands in a drawing.
  bool isValid() const { return peek() != nullptr; }
  // True also for a null id and for one whose object is gone.
  bool isObjectEraseSataus() const {
    const QvIdRecord* record = this->record();
    return !record || record->has(QvIdRecord::kErased);
  }
  QvIdRecord* record() const { return qvIdRecordAt(word_); }
  // The object without an open, for looking only; null when it is gone.
  KyDbObject* peek() const {
    const QvIdRecord* record = this->record();
    return record ? record->object : nullptr;
  }

  uint64_t asOldId() const { return word_; }
  uint64_t getPointer() const { return word_; }
  void setFromOldId(uint64_t word) { word_ = word; }
  void setNull() { word_ = 0; }

  friend bool operator==(KyDbObjectId, KyDbObjectId) = default;
  friend std::strong_ordering operator<=>(KyDbObjectId a, KyDbObjectId b) {
    return static_cast<int64_t>(a.word_) <=> static_cast<int64_t>(b.word_);
  }

 private:
  uint64_t word_ = 0;
};
inline constexpr KyDbObjectId KyDbObjectId::kNull{};

template <>
struct std::hash<KyDbObjectId> {
  size_t operator()(KyDbObjectId id) const { return std::hash<uint64_t>()(id.asOldId()); }
};

// References that say what they mean for the object behind them. Filers keep the four kinds apart.
template <int Kind>
class KyDbReference : public KyDbObjectId {
 public:
  constexpr KyDbReference() = default;
  KyDbReference(KyDbObjectId id) : KyDbObjectId(id) {}
};
using KyDbHardOwnershipId = KyDbReference<1>;
using KyDbSoftOwnershipId = KyDbReference<2>;
using KyDbHardPointerId = KyDbReference<3>;
using KyDbSoftPointerId = KyDbReference<4>;

// The one range that all records come from. Its address never changes once it is made.
class QvIdRange {
 public:
  static constexpr uint64_t kRecordSize = sizeof(QvIdRecord);

  // Slot 0 is that of an object long gone, so that 0 can stand for "none".
  static uint32_t slotOf(const QvIdRecord* record) {
    return static_cast<uint32_t>((reinterpret_cast<uint64_t>(record) - begin) / kRecordSize);
  }
  static QvIdRecord* at(uint32_t slot) {
    return slot < count ? reinterpret_cast<QvIdRecord*>(begin + slot * kRecordSize) : nullptr;
  }

  // Not inline: outside modules must not have their own.
  static uint64_t begin;
  static uint64_t count;  // of the records in use
};

inline QvIdRecord* qvIdRecordAt(uint64_t word) {
  const uint64_t offset = word - QvIdRange::begin;
  const bool isRecord =
      offset % QvIdRange::kRecordSize == 0 && offset < QvIdRange::count * QvIdRange::kRecordSize;
  return isRecord ? reinterpret_cast<QvIdRecord*>(word) : nullptr;
}

// An id that knows when its object is gone, even if another one has taken the record since. Whatever outlives
// a call outside a drawing keeps one of these.
class QvKeptId {
 public:
  QvKeptId() = default;
  explicit QvKeptId(KyDbObjectId id) {
    if (const QvIdRecord* record = id.record()) {
      slot_ = QvIdRange::slotOf(record);
      serial_ = record->serial;
    }
  }
  // From the two numbers, as selection names hold them.
  QvKeptId(uint32_t slot, uint32_t serial) : slot_(slot), serial_(serial) {}

  // Null once the object is gone for good.
  KyDbObjectId id() const {
    const QvIdRecord* record = QvIdRange::at(slot_);
    return record && record->serial == serial_ && record->object ? KyDbObjectId(record) : KyDbObjectId();
  }
  // Unlike an object that undo may bring back.
  bool isGoneForGood() const {
    const QvIdRecord* record = QvIdRange::at(slot_);
    return !record || record->serial != serial_;
  }
  uint32_t slot() const { return slot_; }
  uint32_t serial() const { return serial_; }

  friend bool operator==(QvKeptId, QvKeptId) = default;

 private:
  uint32_t slot_ = 0, serial_ = 0;
};
