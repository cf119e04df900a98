/*
 * Carries an object through its life in a drawing: check before a change, snapshot for undo,
 * notification, close, erasure, filing and copying. A setter's call ends in
 * `assertWriteEnabledEx`, which keeps the old fields and marks the object's record; `close` later
 * reads these marks and reports the change. Filing runs from `dwgIn` and `dwgOut` through the
 * object's own fields to those of its family, and snapshots and copies use the same path. Most
 * state is shared through the `QvIdRecord`, which an object has only while it is in a drawing, so
 * many methods first ask whether there is one.
 */
#include "database/objects/object.h"

#include <new>
#include <stdexcept>
#include <utility>

#include "database/drawing/database.h"
#include "database/ids/share_marks.h"
#include "database/objects/id_mapping.h"
#include "database/runtime/globals.h"
#include "database/values/memory_filer.h"
#include "platform/process.h"

namespace {

// From this version on, an object's own fields end with groups of bytes that older readers can
// skip.
constexpr KyDb::KyDbQvEntityFileVersion kFirstVersionWithLaterFields = 11;

// The drawing of an owner, found by walking from owner to owner. Null when there is none, and when the owners
// lead in a circle.
KyDbDatabase* findDatabase(KyDbObjectId owner) {
  // Bounds the walk, so that owners in a circle can't keep it going forever.
  uint64_t steps = QvIdRange::count;
  for (KyDbObject* object = owner.peek(); object && steps > 0; object = object->ownerId().peek(), --steps) {
    if (KyDbDatabase* database = KyDbDatabase::cast(object)) return database;
    if (object->database()) return object->database();
  }
  return nullptr;
}

Kyad::ErrorStatus copyFields(KyDbDwgFilerImplement& filer, const KyDbObject& source, KyDbObject& target) {
  source.dwgOut(&filer);
  // Writing leaves the filer behind the last field, so it must go back before the target can read.
  filer.seek(0, 0);
  return target.dwgIn(&filer);
}

[[noreturn]] void refuseWrite() {
  constexpr const char* kMessage = "assertWriteEnabled assert error";
  platform::debugOutput(kMessage);
  throw std::logic_error(kMessage);
}

// Keeps the object as it is for undo, unless that has been done since the last mark of undo or since the
// object was opened.
void keepSnapshot(KyDbObjectImp& imp, QvIdRecord& record) {
  if (!imp.database()) return;
  const ChangeRecorder& recorder = imp.database()->GetInteriorData()->recorder();
  // A snapshot that is already there is older than the coming change and must stay, else undo
  // would return to a state in between.
  if (!recorder.IsRecordUndo() || record.snapshot || imp.undoNumber() == recorder.mark()) return;
  imp.setUndoNumber(recorder.mark());
  // A new object needs no snapshot: to undo its making, undo erases it.
  if (record.has(QvIdRecord::kNew)) return;
  auto snapshot = std::make_unique<KyDbUndoFiler>();
  imp.object()->dwgOut(snapshot.get());
  // The record holds the snapshot as a plain pointer from here on.
  record.snapshot = snapshot.release();
}

void markDrawingModified(const KyDbObject& object, const ArxData& switches) {
  KyDbDatabase* database = object.database();
  if (!database || database->GetInteriorData()->IsModifyed() || switches.forbidModifiedMark) return;
  const KyRxClass* itsClass = object.isA();
  // An object without a class marks the drawing, too; a class can opt out.
  if (!itsClass || itsClass->IsSetModifyFlag()) database->GetInteriorData()->SetModifyed(true);
}

void reportAddOrErase(const KyDbObject& object, bool added, const ArxData& switches) {
  if (switches.addOrEraseEvents == 0 || switches.forbidModifyEvents || !object.database()) return;
  // Erasure wins: an object that was added and erased before it was closed is reported as 1, not
  // 2. An object that was merely changed gives 0, which is dropped when `addOrEraseEvents` is 1.
  const int32_t state = object.isErased() ? 1 : added ? 2 : 0;
  if (state == 0 && switches.addOrEraseEvents == 1) return;
  object.database()->GetInteriorData()->AddFireobjectAddOrErase(object.objectId(), state);
}

// Marks that a notification of the object runs, so that it isn't called again from within.
class Notifying {
 public:
  Notifying(KyDbObjectImp& imp, KyDbObjectImp::Flag guard) : imp_(imp), guard_(guard) {
    imp_.set(guard_, true);
  }
  // Runs also when the notification throws, so the object isn't left mute.
  ~Notifying() { imp_.set(guard_, false); }

 private:
  KyDbObjectImp& imp_;
  KyDbObjectImp::Flag guard_;
};

}  // namespace

// Each group is a length and then as many bytes; a length of 0 ends them. From 2, 7, 9, 0 it reads
// the length 2, drops 7 and 9, and stops at 0. A length above 31 also stops it, and so does the
// hundredth group, so damaged data can't hold it for long.
void skipLaterFields(KyDbDwgFiler& filer) {
  constexpr int kMostGroups = 100;
  constexpr uint8_t kLongestGroup = 31;
  for (int groups = 0; groups < kMostGroups; ++groups) {
    uint8_t length = 0, dropped;
    filer.readUInt8(&length);
    if (length == 0 || length > kLongestGroup) return;
    while (length-- > 0) filer.readUInt8(&dropped);
  }
}

KyDbObject::KyDbObject() : KyDbObject(std::make_unique<KyDbObjectImp>()) {}
KyDbObject::KyDbObject(std::unique_ptr<KyDbObjectImp> imp) : imp_(std::move(imp)) { imp_->setObject(this); }
KyDbObject::~KyDbObject() = default;

void KyDbObject::getAcDbHandle(KyDbHandle& handle) const { handle = imp_->handle(); }
int32_t KyDbObject::getIndexId() const { return imp_->idIndex(); }

Kyad::ErrorStatus KyDbObject::setOwnerId(KyDbObjectId owner, KyDbDatabase* database) {
  assertWriteEnabled();
  return imp_->setOwnerId(owner, database);
}

bool KyDbObject::isNewObject() const { return objectId().isNull(); }
bool KyDbObject::isErased() const { return objectId().isObjectEraseSataus(); }

bool KyDbObject::isReadEnabled() const { return isNewObject() || !isClose(); }

// An object outside a drawing counts as closed, which is why `isReadEnabled` asks for
// `isNewObject` first.
bool KyDbObject::isClose() const {
  const QvIdRecord* record = imp_->record();
  return !record || record->openMode == QvIdRecord::kClosed;
}

bool KyDbObject::isModifyState(bool (*isExempt)(KyDbDatabase*)) const {
  if (getArxData().forbidModifiedMark || !database() || isExempt(database())) return false;
  // `isWriteEnabled` is false without a record, so the record can be used after it.
  return isWriteEnabled() && imp_->record()->has(QvIdRecord::kModified);
}

Kyad::ErrorStatus KyDbObject::upgradeOpen() { return idRecordUpgradeOpen(objectId()); }

Kyad::ErrorStatus KyDbObject::dwgIn(KyDbDwgFiler* filer) {
  filer->setCurrentObject(this);
  const Kyad::ErrorStatus status = dwgInFields(filer);
  filer->setCurrentObject(nullptr);
  return status;
}

Kyad::ErrorStatus KyDbObject::dwgOut(KyDbDwgFiler* filer) const {
  filer->setCurrentObject(this);
  const Kyad::ErrorStatus status = dwgOutFields(filer);
  filer->setCurrentObject(nullptr);
  return status;
}

std::unique_ptr<KyDbObject> KyDbObject::copyThrough(KyDbDwgFilerImplement& filer) const {
  const KyRxClass* itsClass = isA();
  // The copy has no record yet, so reading into it passes the write check without opening it.
  std::unique_ptr<KyDbObject> copy(itsClass ? static_cast<KyDbObject*>(itsClass->create()) : nullptr);
  if (copy) copyFields(filer, *this, *copy);
  return copy;
}

KyDbObject* KyDbObject::clone() const {
  KyDbDwgCopyFiler filer;
  return copyThrough(filer).release();
}

Kyad::ErrorStatus KyDbObject::erase(bool erasing) {
  // Comes before the write check, so asking for the state that the object already has needs no
  // write access. This includes erasing an object that isn't in a drawing.
  if (isErased() == erasing) return Kyad::eOk;
  assertWriteEnabled();
  return imp_->erase(erasing);
}

Kyad::ErrorStatus KyDbObject::clear() {
  assertWriteEnabled();
  return Kyad::eUnsupported;
}

Kyad::ErrorStatus KyDbObject::copyFrom(const KyRxObject* source) {
  assertWriteEnabled();
  const KyDbObject* object = KyDbObject::cast(source);
  if (!object) return Kyad::eInvalidInput;
  KyDbDwgCopyFiler filer;
  return copyFields(filer, *object, *this);
}

Kyad::ErrorStatus KyDbObject::dwgInFields(KyDbDwgFiler* filer) {
  assertWriteEnabled();
  QvFields f(*filer, QvFields::kRead, readOwnFields(filer));
  familyFields(f);
  return f.status();
}

Kyad::ErrorStatus KyDbObject::dwgOutFields(KyDbDwgFiler* filer) const {
  QvFields f(*filer, QvFields::kWrite, writeOwnFields(filer));
  // Writing changes no field.
  if (f.status() == Kyad::eOk) const_cast<KyDbObject*>(this)->familyFields(f);
  return f.status();
}

// Must read exactly what `writeOwnFields` writes, in the same order and under the same conditions
// on the filer, else all later fields shift.
Kyad::ErrorStatus KyDbObject::readOwnFields(KyDbDwgFiler* filer) {
  if (filer->filerType() == KyDb::kSkipFiler) return Kyad::eOk;
  if (filer->filerType() != KyDb::kFileFiler) {
    int8_t erased = 0;
    filer->readInt8(&erased);
    // For undo this erases the object or brings it back, with the usual notifications. A copy
    // outside a drawing has no record, so nothing happens to it.
    erase(erased != 0);
    QvExtendedData data;
    filer->readXdata(data);
    imp_->setMapExData(std::move(data));
  }
  if (filer->filerType() == KyDb::kUndoFiler) {
    KyDbObjectId dictionary;
    filer->readObjectId(&dictionary);
    // The id is read in any case, to keep the filer in step, but a dictionary that a collaborator
    // made isn't replaced by undo.
    if (!qvIsMadeByPeer(imp_->extensionDictionary())) imp_->setExtensionDictionary(dictionary);
  }
  if (filer->getEntityFileVersion() >= kFirstVersionWithLaterFields) skipLaterFields(*filer);
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbObject::writeOwnFields(KyDbDwgFiler* filer) const {
  if (filer->filerType() == KyDb::kSkipFiler) return Kyad::eOk;
  Kyad::ErrorStatus status = Kyad::eOk;
  if (filer->filerType() != KyDb::kFileFiler) {
    // `isErased` is also true for an object that isn't in a drawing. Filed like that, its copies would be
    // erased.
    status = filer->writeInt8(!isNewObject() && isErased());
    // An empty set is filed where there is no data, so that reading it back also removes data
    // added since.
    static const QvExtendedData none;
    const QvExtendedData* data = imp_->extendedData();
    if (status == Kyad::eOk) status = filer->writeXdata(data ? *data : none);
  }
  if (status == Kyad::eOk && filer->filerType() == KyDb::kUndoFiler) {
    status = filer->writeObjectId(imp_->extensionDictionary());
  }
  if (status == Kyad::eOk && filer->getEntityFileVersion() >= kFirstVersionWithLaterFields) {
    // The length 0, at which `skipLaterFields` stops: no groups follow.
    status = filer->writeUInt8(0);
  }
  return status;
}

Kyad::ErrorStatus KyDbObject::deepClone(KyDbObject*& clone, KyDbCloneIdMapping& mapping) const {
  clone = nullptr;
  // `clone` stays null here; the copy made earlier is in `mapping`.
  if (mapping.contains(objectId())) return Kyad::eAlreadyCloned;
  KyDbDeepCloneFiler filer;
  std::unique_ptr<KyDbObject> copy = copyThrough(filer);
  if (!copy) return Kyad::eOutOfMemory;
  clone = copy.get();
  // The entry must stand before the references are followed, so that one leading back to this
  // object finds it already cloned. `clone` stays valid, since `mapping` now owns the copy.
  mapping.add({objectId(), {}, KyDbObjectPointerBase<KyDbObject>(copy.release())});
  mapping.cloneReferences(*this, filer);
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbObject::applyPartialUndo(KyDbDwgFiler*, const KyRxClass*) {
  // Takes no snapshot and leaves the display alone, but still marks the object as modified and
  // notifies it.
  assertWriteEnabled(false, false);
  return Kyad::eOk;
}

bool KyDbObject::worldDraw(KyGiWorldDraw*) { return true; }

void KyDbObject::closeSurely() noexcept {
  try {
    close();
  } catch (...) {
    // Without this the record would stay open after a failed close. An object outside a drawing
    // has no record to reset.
    if (QvIdRecord* record = objectId().record()) record->openMode = QvIdRecord::kClosed;
  }
}

KyDbObjectImp::~KyDbObjectImp() = default;

Kyad::ErrorStatus KyDbObjectImp::setOwnerId(KyDbObjectId owner, KyDbDatabase* database) {
  owner_ = owner;
  // A given drawing wins over the one found by the owners. If neither exists, the object loses the
  // drawing it had.
  database_ = database ? database : findDatabase(owner);
  return Kyad::eOk;
}

// Runs before the value changes, so the snapshot still shows the old fields. A plain
// `assertWriteEnabled()` arrives with the flags 0x36: undo 0x04, display 0x02, geometry 0x10 and
// shared 0x20. With `(false, false)` they are 0x30.
void KyDbObjectImp::assertWriteEnabledEx(uint32_t flags, bool notify) {
  // Switching this off skips the snapshot, the marks and the notification as well, not just the
  // check.
  if (!getArxData().assertWrite) return;
  // An object outside a drawing may be changed freely, and is only notified.
  if (record_) {
    if (record_->has(QvIdRecord::kDirectWrite)) return;
    if (record_->openMode != QvIdRecord::kOpenForWrite) refuseWrite();
    if (flags & KyDb::kChangeUndoes) keepSnapshot(*this, *record_);
    object_->OnObjectAttributeModiftEvent(flags);
    if (!(flags & KyDb::kChangeUnmarked)) record_->set(QvIdRecord::kModified, true);
    if (flags & KyDb::kChangeShared) record_->shareBits |= QvIdRecord::kShareChanged;
  }
  if (notify) Notifymodified();
}

bool KyDbObjectImp::getOpenStatus(KyDb::OpenMode& mode) const {
  if (!record_) return false;
  // Anything but open for write gives `kForRead`, even a closed object.
  mode = object_->isWriteEnabled() ? KyDb::kForWrite : KyDb::kForRead;
  return true;
}

Kyad::ErrorStatus KyDbObjectImp::close(QvIdList* eraseAllFrom) {
  if (!record_) return Kyad::eOk;
  if (record_->openMode != QvIdRecord::kOpenForWrite) {
    // An object that is already closed isn't notified again.
    if (record_->openMode == QvIdRecord::kOpenForRead) NotifyobjectClose();
    record_->openMode = QvIdRecord::kClosed;
    return Kyad::eOk;
  }
  const ArxData& switches = getArxData();
  if (switches.closeOption) {
    // The object is still open for write here, and `modified` marks set by this call count in the
    // next line.
    object_->OnObjectCloseEvent();
    if (record_->has(QvIdRecord::kModified)) markDrawingModified(*object_, switches);
  }
  NotifyobjectClose();
  if (switches.closeOption) reportAddOrErase(*object_, record_->has(QvIdRecord::kNew), switches);
  // Comes last, because it may delete the object, and this implementation with it.
  idRecordEndWrite(*record_, eraseAllFrom);
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbObjectImp::coordinateWriteClose(bool added) {
  const ArxData& switches = getArxData();
  if (!switches.closeOption) return Kyad::eOk;
  int32_t fromCollaborator = 1;
  object_->OnCoordinateEvent(&fromCollaborator);
  // A collaborator's change marks the drawing without a look at `kModified`, unlike in `close`.
  markDrawingModified(*object_, switches);
  if (object_->isWriteEnabled()) reportAddOrErase(*object_, added, switches);
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbObjectImp::erase(bool erasing) {
  if (!record_ || record_->has(QvIdRecord::kErased) == erasing) return Kyad::eOk;
  record_->set(QvIdRecord::kErased, erasing);
  // Rises in both directions, so whoever compares it notices a revival, too.
  ++erasures;
  if (!erasing && database() && database()->GetInteriorData()->share().enabled())
    database()->GetInteriorData()->share().revived(objectId());
  // The flag is set before this, so `erased` already sees the new state.
  Notifyerased(erasing);
  return Kyad::eOk;
}

bool KyDbObjectImp::Notifyerased(bool erasing) {
  if (has(kInErased)) return false;
  const Notifying running(*this, kInErased);
  object_->erased(object_, erasing);
  return true;
}

bool KyDbObjectImp::Notifygoodbye() {
  if (has(kInGoodbye)) return false;
  const Notifying running(*this, kInGoodbye);
  object_->goodbye(object_);
  return true;
}

// A setter called from within `modified` comes back here through `assertWriteEnabledEx`. The guard
// answers false then, which prevents endless recursion.
bool KyDbObjectImp::Notifymodified() {
  if (has(kInModified)) return false;
  const Notifying running(*this, kInModified);
  object_->modified(object_);
  return true;
}

bool KyDbObjectImp::NotifyobjectClose() {
  if (has(kInClose)) return false;
  const Notifying running(*this, kInClose);
  object_->objectClose(object_);
  return true;
}
