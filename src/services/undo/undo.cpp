#include "services/undo/undo.h"

#include <utility>

#include "database/drawing/reactors.h"
#include "database/drawing/sys_var_undo.h"
#include "database/drawing/system_variables.h"
#include "database/runtime/class_list.h"
#include "database/tables/block_record.h"
#include "foundation/scoped.h"
#include "view/document_manager.h"

namespace {

QvUndo* undoOf(KyDbDatabase* database) {
  if (!database) database = Qv::kydbCurDwg();
  return database ? database->undoController() : nullptr;
}

// The owner of the objects in a list: the block that has it, or else the drawing itself.
KyDbObjectId ownerOf(const KyDbDatabase& database, const QvIdList* list) {
  const auto* table = peekAs<KyDbBlockTable>(database.blockTableId());
  if (!table || !list) return database.objectId();
  for (const auto& [name, id] : table->getbSymbolTableImp()->entries()) {
    const auto* block = peekAs<KyDbBlockTableRecord>(id);
    if (block && block->blockImp()->entities() == list) return id;
  }
  return database.objectId();
}

// Reverting each kind of change: `OutAdd` of an addition, `OutEdit` of a change, `OutPartialEdit` of a change
// of which only some values were kept.
void OutAdd(KyDbObject& object) { object.erase(); }

void OutEdit(KyDbObject& object, QvFiledValues state) {
  KyDbUndoFiler before(std::move(state));
  object.dwgIn(&before);
}

// The state consists of parts, which begin with the number of the class that filed them.
void OutPartialEdit(KyDbObject& object, QvFiledValues state) {
  KyDbUndoFiler parts(std::move(state));
  while (const resbuf* part = parts.readResbuf()) {
    int32_t number = 0;
    qvReadVariable(*part, number);
    object.applyPartialUndo(&parts, Qv::ClassDictionaryAt(static_cast<int16_t>(number)));
  }
}

// Every command that starts in a document leaves its mark.
class QvArxSystemEventReactor final : public QvSystemEventReactor {
  void command(KyApDocument* document, const QvCommandEvent& event) override {
    QvUndo* undo = document->database()->undoController();
    if (undo && !(event.flags & QvCommandEvent::kNoUndoMark)) undo->InCmdFlag(event.name, 0);
  }
};

}  // namespace

void QvTransactionProcess::BeginTransaction() {
  undo_.pushMark({.depth = ++depth_, .flags = QvUndoUnit::kTransaction});
}

void QvTransactionProcess::EndTransaction(bool undo) {
  if (depth_ == 0) return;
  undo ? undo_.UndoTransaction() : undo_.done_.commit(depth_);
  --depth_;
}

// Tells the reactors if there is something to redo at its end and wasn't at its beginning, or the other way
// round.
class QvUndo::CNodifyRedoStatusModifyEvent {
 public:
  explicit CNodifyRedoStatusModifyEvent(const QvUndo& undo)
      : undo_(undo), wasEmpty_(undo.RedoDataIsEmpty()) {}
  ~CNodifyRedoStatusModifyEvent() {
    if (undo_.RedoDataIsEmpty() == wasEmpty_) return;
    undo_.database_.GetInteriorData()->SysVar()->FireHeaderSysVarChanged("REDOSTATUS", true);
  }
  CNodifyRedoStatusModifyEvent(const CNodifyRedoStatusModifyEvent&) = delete;
  CNodifyRedoStatusModifyEvent& operator=(const CNodifyRedoStatusModifyEvent&) = delete;

 private:
  const QvUndo& undo_;
  bool wasEmpty_;
};

void QvUndo::forgetUndone() {
  if (redoing_ || undone_.isEmpty()) return;
  const CNodifyRedoStatusModifyEvent status(*this);
  undone_.clear();
}

void QvUndo::record(QvUndoUnit unit) {
  forgetUndone();
  done_.push(std::move(unit));
}

void QvUndo::InAdd(KyDbObjectId id) { record({.kind = QvUndoUnit::kAdded, .id = id}); }

void QvUndo::edited(KyDbObjectId id, QvFiledValues&& before) {
  // Two changes of the same object, one directly after the other, are undone together. For that the snapshot
  // before the first one is enough.
  const bool isRepeated =
      !done_.isEmpty() && done_.newest().id == id && !id.record()->has(QvIdRecord::kEveryEdit);
  if (isRepeated) {
    forgetUndone();
  } else {
    record({.kind = QvUndoUnit::kEdited, .id = id, .state = std::move(before)});
  }
}

void QvUndo::goneForGood(QvIdRecord* record, const KyDbHandle& handle, KyDbObjectId owner,
                         QvFiledValues snapshot, const KyRxClass* itsClass) {
  QvUndoUnit unit{.kind = QvUndoUnit::kEdited, .id = KyDbObjectId(record), .state = std::move(snapshot)};
  unit.deleted.reset(new QvDeletedObject{QvReservedRecord(record), handle, owner, itsClass});
  this->record(std::move(unit));
}

void QvUndo::InPartialEdit(KyDbObjectId id, resbuf* data) {
  if (!data) return;
  record({.kind = QvUndoUnit::kPartlyEdited, .id = id, .state = KyDbUndoFiler(data).releaseValues()});
}

void QvUndo::InEdit(KyDbObjectId id, resbuf* data) {
  QvFiledValues before = KyDbUndoFiler(data).releaseValues();
  if (!before.isEmpty() && id.record()) edited(id, std::move(before));
}

void QvUndo::InAllErase(QvIdList* list, resbuf* data, const KyRxClass* itsClass) {
  QvFiledValues state = KyDbUndoFiler(data).releaseValues();
  QvDrawingRecords& records = database_.GetInteriorData()->records();
  QvIdRecord* record = itsClass ? records.take() : nullptr;
  if (!record) return;
  records.retire(record);
  goneForGood(record, {}, ownerOf(database_, list), std::move(state), itsClass);
}

void QvUndo::InCmdFlag(const QvStringA& name, uint32_t flags) { pushMark({.flags = flags, .command = name}); }

void QvUndo::pushMark(QvUndoUnit mark) {
  if (!recording_) return;
  ++mark_;
  done_.push(std::move(mark));
  done_.forgetOldest();
}

void QvUndo::PopData() {
  if (!recording_) return;
  forgetUndone();
  if (!done_.isEmpty()) done_.takeNewest();
}

void QvUndo::UndoCmdFlagIndexAddOne() {
  if (recording_) ++mark_;
}

// The mark itself has 32 bits. This is the index that callers know: it runs from 1 to 65531, and begins
// again.
uint16_t QvUndo::getCurrentUndoCmdFlagIndex() const {
  constexpr uint32_t kLast = 65531;
  return static_cast<uint16_t>((mark_ - 1) % kLast + 1);
}

void QvUndo::EnableRecordUndo(bool on) {
  if (on == recording_) return;
  Clear();
  recording_ = on;
}

void QvUndo::Clear() {
  forgetUndone();
  done_.clear();
  // Objects that have taken their snapshot for the present mark must take a new one, since that is forgotten
  // now.
  ++mark_;
}

void QvUndo::UndoCmd() {
  undoUntil([this](const QvUndoUnit& command, bool hasReverted) {
    if (!hasReverted) return false;
    if (!(command.flags & QvUndoUnit::kMerged)) return !(command.flags & QvUndoUnit::kTransaction);
    const QvUndoUnit* before = done_.newestCommand();
    return !before || before->command != command.command;
  });
}

void QvUndo::UndoTransaction() {
  undoUntil([](const QvUndoUnit& command, bool) { return !(command.flags & QvUndoUnit::kPassed); });
}

template <class IsEnd>
void QvUndo::undoUntil(IsEnd isEnd) {
  if (!recording_ || redoing_) return;
  const CNodifyRedoStatusModifyEvent status(*this);
  const Scoped unrecorded(recording_, false);
  bool hasReverted = false;
  while (!done_.isEmpty()) {
    QvUndoUnit unit = done_.takeNewest();
    if (!unit.isCommand()) {
      if (revert(unit)) undone_.push(std::move(unit));
      hasReverted = true;
    } else if (isEnd(unit, hasReverted)) {
      if (hasReverted) undone_.push({.command = unit.command});
      break;
    }
  }
  // Objects must take a new snapshot if they are changed now, although no new command has begun.
  ++mark_;
}

void QvUndo::RedoCmd() {
  if (!recording_ || redoing_ || undone_.isEmpty()) return;
  const CNodifyRedoStatusModifyEvent status(*this);
  const Scoped redoing(redoing_, true);
  QvStringA command;
  if (undone_.endsWithCommand()) command = undone_.takeNewest().command;
  // There must be a mark before the redone changes. The next undo has to stop here, and without a mark
  // `edited` could take the first of them for a repetition of an older change.
  const bool hasMark =
      done_.endsWithCommand() && !(done_.newest().flags & (QvUndoUnit::kTransaction | QvUndoUnit::kMerged));
  if (!hasMark) InCmdFlag(command, 0);
  while (!undone_.isEmpty() && !undone_.endsWithCommand()) {
    QvUndoUnit unit = undone_.takeNewest();
    revert(unit);
  }
  ++mark_;
}

bool QvUndo::revert(QvUndoUnit& unit) {
  if (unit.id == database_.GetInteriorData()->sysVarUndoObjectId()) {
    unit.state = KyDbSysVarUndoObject::exchangeValue(database_, std::move(unit.state));
    return !unit.state.isEmpty();
  }
  const bool deletes = std::exchange(unit.deletes, unit.deleted != nullptr);
  if (unit.deleted) {
    OutAllErase(unit);
    // Without a state the object was changed before it was deleted, and the unit of that change has the
    // snapshot.
    if (unit.state.isEmpty()) return true;
  }
  KyDbObjectPointer<KyDbObject> object(unit.id, KyDb::kForWrite, true);
  if (!object) return false;
  if (deletes) return object.clear() == Kyad::eOk;
  KyDbUndoFiler present;
  object->dwgOut(&present);
  if (unit.kind == QvUndoUnit::kAdded) {
    OutAdd(*object);
  } else if (unit.kind == QvUndoUnit::kPartlyEdited) {
    OutPartialEdit(*object, std::move(unit.state));
  } else {
    OutEdit(*object, std::move(unit.state));
  }
  unit.kind = QvUndoUnit::kEdited;
  unit.state = present.releaseValues();
  return true;
}

// Makes a deleted object anew, with its old id and handle. It is erased at first; its snapshot brings it back
// to life.
void QvUndo::OutAllErase(QvUndoUnit& unit) {
  const std::unique_ptr<QvDeletedObject> deleted = std::move(unit.deleted);
  const KyDbObjectPointerBase<KyDbObject> object(static_cast<KyDbObject*>(deleted->itsClass->create()));
  if (!object) return;
  object->imp()->setOwnerId(deleted->owner, &database_);
  KyDbDatabaseImp& drawing = *database_.GetInteriorData();
  const auto* block = peekAs<KyDbBlockTableRecord>(deleted->owner);
  QvIdList& list = block ? *block->blockImp()->entities() : *drawing.GetIdList();
  list.restore(deleted->record.release(), object.object(), drawing.getHandleTable(), deleted->handle);
  object->erase();
}

QvDisableUndo::QvDisableUndo(KyDbDatabase* database) : unrecorded_(undoOf(database)) {}

void installUndo() {
  coreSeams().makeRecorder = [](KyDbDatabase& database, bool recording) {
    return std::make_unique<QvUndo>(recording, database);
  };
  static QvArxSystemEventReactor marks;
  systemEventReactors().RegisterReactor(&marks);
}
