#pragma once

// Undo and redo of one drawing.
//
// Each command leaves a mark. When an object is changed for the first time after a mark, it first files a
// snapshot of itself. On its close the snapshot comes here (`edited`), and is kept as a unit of `QvUndoData`.
// Objects that were added or deleted give units too.
//
// `UndoCmd` reverts units, the newest first, until it comes to a mark. To revert one, it files the snapshot
// into the object. What the object was until then is kept for `RedoCmd`.
//
// `RedoCmd` reverts these in turn. It does so while recording goes on, so all that it changes comes here
// again as new units, which can be undone once more.
//
// Changes that come from collaborators are never recorded.

#include "database/drawing/database.h"
#include "database/drawing/guards.h"
#include "services/undo/undo_store.h"

class QvUndo;

// Transactions: all changes between `BeginTransaction` and `EndTransaction` can be undone at once.
// Transactions can be nested.
class QvTransactionProcess {
 public:
  explicit QvTransactionProcess(QvUndo& undo) : undo_(undo) {}
  // For the undo of that drawing. Valid until the drawing starts anew.
  QvTransactionProcess(KyDbDatabaseImp* database, bool)
      : QvTransactionProcess(*database->recorder().undo()) {}

  void BeginTransaction();
  // Ends the innermost transaction, and with `undo` takes its changes back. Does nothing when none has begun.
  void EndTransaction(bool undo);
  void ReInit() { depth_ = 0; }

 private:
  QvUndo& undo_;
  uint16_t depth_ = 0;
};

// The recorder of one drawing. A new change forgets all that could be redone. When there begins or ceases to
// be something to redo, the drawing's reactors hear of a change of the variable REDOSTATUS.
class QvUndo final : public ChangeRecorder {
 public:
  using stuUdUnit = QvUndoUnit;

  QvUndo(bool recording, KyDbDatabase& database) : ChangeRecorder(recording), database_(database) {}
  QvUndo(bool recording, KyDbDatabaseImp* database) : QvUndo(recording, database->database()) {}

  // Undo the last command or the last transaction, and redo what was undone last. They do nothing while
  // recording is off.
  void UndoCmd();
  void UndoTransaction();
  void RedoCmd();
  bool UndoDataIsEmpty() const { return done_.isEmpty(); }
  bool RedoDataIsEmpty() const { return undone_.isEmpty(); }

  // Leave the mark of a command that begins. `flags` are `QvUndoUnit::CommandFlag`s.
  void InCmdFlag(const QvStringA& name, uint32_t flags);
  void UndoMark(uint32_t flags) { InCmdFlag({}, flags); }
  // Forgets the newest change or mark.
  void PopData();
  // For outside modules, which give snapshots as chains of nodes. `InEdit` takes one of an object before a
  // change, and `InAllErase` one of an object that was deleted from `list`. The chain is released.
  void InEdit(KyDbObjectId id, resbuf* data);
  void InAllErase(QvIdList* list, resbuf* data, const KyRxClass* itsClass);
  // For classes that want only the values back that have changed, see `KyDbObject::applyPartialUndo`. The
  // chain consists of parts, which begin with the number of the class that made them. It is released.
  void InPartialEdit(KyDbObjectId id, resbuf* data);

  // Lets objects take a new snapshot at their next change, as after a mark, but without leaving one.
  void UndoCmdFlagIndexAddOne();
  void DoUndoCmdFlagIndexAddOne() { UndoCmdFlagIndexAddOne(); }
  // `ChangeRecorder::mark` in 16 bits, for outside modules. It counts from 1 to 65531 and begins again.
  uint16_t getCurrentUndoCmdFlagIndex() const;

  // Turns recording on or off. If that changes anything, all that was recorded is forgotten. To pause without
  // forgetting, take `QvDisableUndo`.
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
  // Reverts a change. The unit then describes the opposite change, so that reverting it again restores what
  // was. False when there is nothing to revert.
  bool revert(QvUndoUnit& unit);
  void OutAllErase(QvUndoUnit& unit);

  KyDbDatabase& database_;
  QvUndoData done_, undone_;  // all that is undone was done, so that the second needs no limit of its own
  QvTransactionProcess transactions_{*this};
  bool redoing_ = false;
};

// While it lives, undo records no changes of a drawing, by default of the working one.
class QvDisableUndo {
 public:
  explicit QvDisableUndo(KyDbDatabase* database = nullptr);

 private:
  CNoRecordUndoManager unrecorded_;
};

// Gives undo and redo to all drawings that are made from now on, and lets commands leave marks. Must be
// called at each start of the engine, since a stop ends the latter.
void installUndo();
