#pragma once

// What undo remembers of a drawing, in the order in which it happened: marks, where commands begin, and
// changes of single objects. See undo.h for what is done with it.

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

// What is needed to bring a deleted object back under the same id. As long as this exists, its record is
// released to nobody else.
struct QvDeletedObject {
  QvReservedRecord record;
  KyDbHandle handle;
  KyDbObjectId owner;
  const KyRxClass* itsClass;
};

// A change of one object, or the mark where a command begins.
struct QvUndoUnit {
  enum Kind : uint8_t { kCommand, kAdded, kEdited, kPartlyEdited };
  enum CommandFlag : uint32_t {
    kMerged = 1,       // undone together with the command before it, if that has the same name
    kPassed = 2,       // when a transaction is undone, the way back doesn't end here
    kTransaction = 4,  // the mark of a transaction: when a command is undone, the way back doesn't end here
  };

  Kind kind = kCommand;
  bool deletes = false;                        // reverting this unit deletes the object
  uint16_t depth = 0;                          // for the mark of a transaction: how deep it is nested
  uint32_t flags = 0;                          // for a mark: `CommandFlag`s
  KyDbObjectId id{};                           // the object; null for a mark
  QvFiledValues state{};                       // the fields that the object gets when this unit is reverted
  QvStringA command{};                         // for a mark: the name of the command
  std::unique_ptr<QvDeletedObject> deleted{};  // set when the object was deleted and comes back by reverting

  bool isCommand() const { return kind == kCommand; }
};

// The marks and changes that can be undone, or those that can be redone. The newest is the last.
class QvUndoData {
 public:
  bool isEmpty() const { return units_.empty(); }
  const QvUndoUnit& newest() const { return units_.back(); }
  bool endsWithCommand() const { return !isEmpty() && newest().isCommand(); }
  // The newest mark; null when there is none.
  const QvUndoUnit* newestCommand() const;

  // Ends the transaction of that depth without undoing it: from now on it is a part of the one around it.
  void commit(uint16_t depth);

  void push(QvUndoUnit unit);
  // To be called after each new mark: when there is too much, forgets the oldest, whole commands at a time.
  void forgetOldest();
  QvUndoUnit takeNewest();
  void clear();

 private:
  static constexpr uint32_t kMostCommands = 100;
  static constexpr size_t kMostUnits = 150'000;

  void dropOldest();
  void dropOldestCommand();

  std::deque<QvUndoUnit> units_;
  uint32_t commands_ = 0;
};
