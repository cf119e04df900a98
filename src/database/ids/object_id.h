#pragma once

// How objects are named in memory.
//
// An id is the address of a record, and the record leads to the object. All records lie in one range of
// addresses and never move, and their memory is never given back. So any word, even one that a script made
// up, can be checked before anything is read through it: see `qvIdRecordAt`.
//
// A drawing takes a record for each new object, and keeps it until the drawing ends or starts anew. Until
// then no other object gets it, even if its own is deleted. So within a drawing a plain `KyDbObjectId` never
// leads to a stranger.
//
// Afterwards other drawings use the record. Whatever keeps an id for longer needs a `QvKeptId`: that also
// knows the record's serial number, which rises when the object is gone for good.

#include <compare>
#include <cstddef>
#include <cstdint>
#include <functional>

class KyDbObject;
class KyDbUndoFiler;
class QvIdList;

// What an id leads to: the object and its state. As long as the object exists, its record stands in the list
// of its drawing or block (`QvIdList`).
struct QvIdRecord {
  QvIdRecord* next;           // the next record of the same list
  QvIdRecord** previousLink;  // the pointer that leads here; null while the record is in no list
  KyDbObject* object;         // null when there is none
  KyDbUndoFiler* snapshot;    // the object before its first change since it was opened, for undo; or null
  uint16_t flags;
  uint8_t openMode;
  uint8_t shareBits;  // kShareChanged, and the marks of share_marks.h
  uint32_t serial;    // rises when the object is gone for good, and undo can't bring it back

  enum OpenMode : uint8_t { kClosed = 0, kOpenForWrite = 1, kOpenForRead = 2 };

  enum Flag : uint16_t {
    kErased = 0x0001,     // an object that is still there can be brought back
    kCleared = 0x0002,    // the object is to be deleted, see `idRecordEndWrite`
    kNew = 0x0004,        // added and not closed since
    kFromShare = 0x0008,  // its last change came from a collaborator
    kRunTime = 0x0010,    // in no file; it gives up its handle to a new object that wants the same
    kSelectionSet = 0x0020,
    kValidExtents = 0x0040,
    kHighlightChanged = 0x0080,
    kHighlighted = 0x0100,
    kDirectWrite = 0x0200,     // write checks pass without an open
    kEveryEdit = 0x0400,       // undo keeps each change, also of those that follow each other directly
    kModified = 0x0800,        // changed since it was opened
    kNotOwned = 0x1000,        // its list never deletes the object
    kUpdateDisabled = 0x2000,  // closing doesn't redraw
    kUpdateOnClose = 0x4000,
    kWaitingForDisplay = 0x8000,  // stands in the drawing's `QvEntityUpDisplayManager`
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

// The record at an address; null for any word that isn't the address of a record. Every look through an id
// passes here.
inline QvIdRecord* qvIdRecordAt(uint64_t word);

// `previousLink` is the address of a `next`, and so that of the record before. For the first record it lies
// outside the range, which gives null.
static_assert(offsetof(QvIdRecord, next) == 0);
QvIdRecord* QvIdRecord::previous() const { return qvIdRecordAt(reinterpret_cast<uint64_t>(previousLink)); }

// The name of an object in memory, good as long as its drawing. Ids of one drawing rise in the order of
// creation.
class KyDbObjectId {
 public:
  static const KyDbObjectId kNull;

  constexpr KyDbObjectId() = default;
  explicit KyDbObjectId(const QvIdRecord* record) : word_(reinterpret_cast<uint64_t>(record)) {}

  bool isNull() const { return word_ == 0; }
  // Whether there is an object, erased or not.
  bool isValid() const { return peek() != nullptr; }
  // True also for a null id and for one whose object is gone.
  bool isObjectEraseSataus() const {
    const QvIdRecord* record = this->record();
    return !record || record->has(QvIdRecord::kErased);
  }
  QvIdRecord* record() const { return qvIdRecordAt(word_); }
  // The object without an open, for looking only. Erased ones too; null when there is none.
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

// An id that says what the reference means: whether the object is owned, and whether it is needed (hard) or
// can be missing (soft). Filers keep the four kinds apart.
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

// The range in which all records lie, numbered by slots.
class QvIdRange {
 public:
  static constexpr uint64_t kRecordSize = sizeof(QvIdRecord);

  // No object ever gets slot 0, so that 0 can stand for "none".
  static uint32_t slotOf(const QvIdRecord* record) {
    return static_cast<uint32_t>((reinterpret_cast<uint64_t>(record) - begin) / kRecordSize);
  }
  static QvIdRecord* at(uint32_t slot) {
    return slot < count ? reinterpret_cast<QvIdRecord*>(begin + slot * kRecordSize) : nullptr;
  }

  // Defined in a .cpp, since an outside module could have its own copies of inline variables.
  static uint64_t begin;
  static uint64_t count;  // of the records that there have been so far, free ones too
};

inline QvIdRecord* qvIdRecordAt(uint64_t word) {
  const uint64_t offset = word - QvIdRange::begin;
  const bool isRecord =
      offset % QvIdRange::kRecordSize == 0 && offset < QvIdRange::count * QvIdRange::kRecordSize;
  return isRecord ? reinterpret_cast<QvIdRecord*>(word) : nullptr;
}

// An id that knows when its object is gone, even if another object has got the record since. Whoever stands
// outside a drawing and keeps an id for longer than a call keeps it as one of these.
class QvKeptId {
 public:
  QvKeptId() = default;
  explicit QvKeptId(KyDbObjectId id) {
    if (const QvIdRecord* record = id.record()) {
      slot_ = QvIdRange::slotOf(record);
      serial_ = record->serial;
    }
  }
  // From the two numbers by which result buffers and selection sets name an object.
  QvKeptId(uint32_t slot, uint32_t serial) : slot_(slot), serial_(serial) {}

  // Null when the object is gone, even if undo may bring it back.
  KyDbObjectId id() const {
    const QvIdRecord* record = QvIdRange::at(slot_);
    return record && record->serial == serial_ && record->object ? KyDbObjectId(record) : KyDbObjectId();
  }
  // False also for a deleted object that undo may bring back.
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
