#pragma once

#include "database/drawing/database.h"
#include "database/drawing/guards.h"
#include "services/undo/undo_store.h"

class QvUndo;

// Brackets changes that are undone as a whole or not at all. They nest.
class QvTransactionProcess {
 public:
  explicit QvTransactionProcess(QvUndo& undo) : undo_(undo) {}
  // On the undo of that drawing, until the drawing starts anew.
  QvTransactionProcess(KyDbDatabaseImp* database, bool)
      : QvTransactionProcess(*database->recorder().undo()) {}

  void BeginTransaction();
  // Does nothing when none has begun.
  void EndTransaction(bool undo);
  void ReInit() { depth_ = 0; }

 private:
  QvUndo& undo_;
  uint16_t depth_ = 0;
};

// Undo and redo of one drawing. Commands leave marks, and each undo reverts the changes back to one of them.
// Any new change forgets what could be redone. The drawing's reactors hear of REDOSTATUS when there begins or
// ceases to be something to redo.
class QvUndo final : public ChangeRecorder {
 public:
  using stuUdUnit = QvUndoUnit;

  QvUndo(bool recording, KyDbDatabase& database) : ChangeRecorder(recording), database_(database) {}
  QvUndo(bool recording, KyDbDatabaseImp* database) : QvUndo(recording, database->database()) {}

  // All three do nothing while recording is off.
  void UndoCmd();
  // Back to where the last transaction began.
  void UndoTransaction();
  void RedoCmd();
  bool UndoDataIsEmpty() const { return done_.isEmpty(); }
  bool RedoDataIsEmpty() const { return undone_.isEmpty(); }

  // The mark of a command that begins; `flags` are QvUndoUnit's.
  void InCmdFlag(const QvStringA& name, uint32_t flags);
  void UndoMark(uint32_t flags) { InCmdFlag({}, flags); }
  // Forgets the newest change or mark.
  void PopData();
  // Both take the chain over: an object as it was before a change, and one that has left a list for good.
  void InEdit(KyDbObjectId id, resbuf* data);
  void InAllErase(QvIdList* list, resbuf* data, const KyRxClass* itsClass);
  // For classes that file only what changed, see `KyDbObject::applyPartialUndo`: each part begins with the
  // number of its class. Takes the chain over.
  void InPartialEdit(KyDbObjectId id, resbuf* data);

  // Objects take their next snapshot, even without a mark.
  void UndoCmdFlagIndexAddOne();
  void DoUndoCmdFlagIndexAddOne() { UndoCmdFlagIndexAddOne(); }
  // `mark` in 16 bits, for outside modules: from 1 to 65531, over and over.
  uint16_t getCurrentUndoCmdFlagIndex() const;

  // A change forgets everything. To pause, use the guards below.
  void EnableRecordUndo(bool on);

  void InAdd(KyDbObjectId id) override;
  void edited(KyDbObjectId id, QvFiledValues&& before) override;
  void goneForGood(QvIdRecord* record, const KyDbHandle& handle, KyDbObjectId owner, QvFiledValues snapshot,
                   const KyRxClass* itsClass) override;
  void Clear() override;
  void restartTransactions() override { transactions_.ReInit(); }
  QvUndo* undo() override { return this; }
  QvTransactionProcess* transactions() override { return &transactions_; }

 private:
  friend class QvTransactionProcess;
  class CNodifyRedoStatusModifyEvent;

  void pushMark(QvUndoUnit mark);
  void forgetUndone();
  void record(QvUndoUnit unit);

  template <class IsEnd>
  void undoUntil(IsEnd isEnd);
  // Turns the unit into what reverts it again; false when there is nothing to revert.
  bool revert(QvUndoUnit& unit);
  void OutAllErase(QvUndoUnit& unit);

  KyDbDatabase& database_;
  QvUndoData done_{100}, undone_{20};
  QvTransactionProcess transactions_{*this};
  bool redoing_ = false;
};

// `CNoRecordUndoManager` for a drawing, by default the working one.
class QvDisableUndo {
 public:
  explicit QvDisableUndo(KyDbDatabase* database = nullptr);

 private:
  CNoRecordUndoManager unrecorded_;
};

// Drawings made from now on have undo and redo. Comes at each start of the engine, since its stop ends the
// marks of commands.
void installUndo();
