#pragma once

#include <cstddef>
#include <cstdint>
#include <deque>
#include <memory>

#include "database/ids/handle.h"
#include "database/ids/id_list.h"
#include "database/values/memory_filer.h"

struct QvReleaseRecord {
  void operator()(QvIdRecord* record) const { QvIdRecordStore::release(record); }
};
using QvReservedRecord = std::unique_ptr<QvIdRecord, QvReleaseRecord>;

// What brings a deleted object back, into the same record.
struct QvDeletedObject {
  QvReservedRecord record;
  KyDbHandle handle;
  KyDbObjectId owner;
  const KyRxClass* itsClass;
};

// A single change, or the mark where a command begins.
struct QvUndoUnit {
  enum Kind : uint8_t { kCommand, kAdded, kEdited, kPartlyEdited };
  enum CommandFlag : uint32_t {
    kMerged = 1,       // undone together with the command before, if that has the same name
    kPassed = 2,       // undoing a transaction goes past it
    kTransaction = 4,  // undo alone goes past it
  };

  Kind kind = kCommand;
  bool deletes = false;                        // redoing it ends the object for good
  uint16_t depth = 0;                          // of a transaction
  uint32_t flags = 0;                          // of a command
  KyDbObjectId id{};                           // null for a command
  QvFiledValues state{};                       // of the object on the other side of the change
  QvStringA command{};                         // its name
  std::unique_ptr<QvDeletedObject> deleted{};  // when the change deleted the object

  bool isCommand() const { return kind == kCommand; }
};

// The changes that can be undone, or redone, the newest one last. The oldest commands are forgotten when
// there are too many.
class QvUndoData {
 public:
  explicit QvUndoData(uint32_t mostCommands) : mostCommands_(mostCommands) {}

  bool isEmpty() const { return units_.empty(); }
  const QvUndoUnit& newest() const { return units_.back(); }
  bool endsWithCommand() const { return !isEmpty() && newest().isCommand(); }
  // Null when there is none.
  const QvUndoUnit* newestCommand() const;

  // Undoing a transaction goes past the mark of this one from now on.
  void commit(uint16_t depth);

  void push(QvUndoUnit unit);
  QvUndoUnit takeNewest();
  void clear();

 private:
  static constexpr size_t kMostUnits = 150'000;

  void dropOldest();
  void dropOldestCommand();

  std::deque<QvUndoUnit> units_;
  uint32_t commands_ = 0;
  uint32_t mostCommands_;
};
