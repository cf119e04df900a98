#include "database/object.h"

#include <stdexcept>
#include <utility>

#include "database/database.h"
#include "database/globals.h"
#include "database/id_mapping.h"
#include "database/memory_filer.h"
#include "platform/process.h"

namespace {

constexpr KyDb::KyDbQvEntityFileVersion kFirstVersionWithLaterFields = 11;

// Owners that lead in a circle have no drawing.
KyDbDatabase* findDatabase(KyDbObjectId owner) {
  uint64_t steps = (QvIdRange::end - QvIdRange::begin) / QvIdRange::kRecordSize;
  for (KyDbObject* object = owner.peek(); object && steps > 0; object = object->ownerId().peek(), --steps) {
    if (KyDbDatabase* database = KyDbDatabase::cast(object)) return database;
    if (object->database()) return object->database();
  }
  return nullptr;
}

Kyad::ErrorStatus copyFields(KyDbDwgFilerImplement& filer, const KyDbObject& source, KyDbObject& target) {
  source.dwgOut(&filer);
  filer.seek(0, 0);
  return target.dwgIn(&filer);
}

}  // namespace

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

KyDbObjectId KyDbObject::objectId() const { return imp_->objectId(); }
KyDbObjectId KyDbObject::ownerId() const { return imp_->ownerId(); }
KyDbDatabase* KyDbObject::database() const { return imp_->database(); }
void KyDbObject::getAcDbHandle(KyDbHandle& handle) const { handle = imp_->handle(); }
int32_t KyDbObject::getIndexId() const { return imp_->idIndex(); }

Kyad::ErrorStatus KyDbObject::setOwnerId(KyDbObjectId owner, KyDbDatabase* database) {
  assertWriteEnabled();
  return imp_->setOwnerId(owner, database);
}

bool KyDbObject::isNewObject() const { return objectId().isNull(); }
bool KyDbObject::isErased() const { return objectId().isObjectEraseSataus(); }

bool KyDbObject::isWriteEnabled() const {
  const QvIdRecord* record = objectId().record();
  return record && record->openMode == QvIdRecord::kOpenForWrite;
}

bool KyDbObject::isReadEnabled() const { return isNewObject() || !isClose(); }

bool KyDbObject::isClose() const {
  const QvIdRecord* record = objectId().record();
  return !record || record->openMode == QvIdRecord::kClosed;
}

bool KyDbObject::isModifyState(bool (*isExempt)(KyDbDatabase*)) const {
  if (getArxData().forbidModifiedMark || !database() || isExempt(database())) return false;
  return isWriteEnabled() && objectId().record()->has(QvIdRecord::kModified);
}

void KyDbObject::assertWriteEnabled(bool undo, bool display, bool modified, bool redraw, bool notify,
                                    bool geometry) {
  imp_->assertWriteEnabled(undo, display, modified, redraw, notify, geometry);
}
void KyDbObject::assertWriteEnabledEx(uint32_t flags, bool notify) {
  imp_->assertWriteEnabledEx(flags, notify);
}

Kyad::ErrorStatus KyDbObject::upgradeOpen() { return idRecordUpgradeOpen(objectId()); }
Kyad::ErrorStatus KyDbObject::close() { return imp_->close(); }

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
  std::unique_ptr<KyDbObject> copy(static_cast<KyDbObject*>(isA()->create()));
  if (copy) copyFields(filer, *this, *copy);
  return copy;
}

KyDbObject* KyDbObject::clone() const {
  KyDbDwgCopyFiler filer;
  return copyThrough(filer).release();
}

Kyad::ErrorStatus KyDbObject::erase(bool erasing) {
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
  if (filer->filerType() == KyDb::kSkipFiler) return Kyad::eOk;
  if (filer->filerType() != KyDb::kFileFiler) {
    int8_t erased = 0;
    filer->readInt8(&erased);
    erase(erased != 0);
    QvExtendedData data;
    filer->readXdata(data);
    imp_->setMapExData(std::move(data));
  }
  if (filer->getEntityFileVersion() >= kFirstVersionWithLaterFields) skipLaterFields(*filer);
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbObject::dwgOutFields(KyDbDwgFiler* filer) const {
  if (filer->filerType() == KyDb::kSkipFiler) return Kyad::eOk;
  Kyad::ErrorStatus status = Kyad::eOk;
  if (filer->filerType() != KyDb::kFileFiler) {
    // An object in no drawing counts as erased, but what is copied from it must not vanish.
    status = filer->writeInt8(!isNewObject() && isErased());
    static const QvExtendedData none;
    const QvExtendedData* data = imp_->extendedData();
    if (status == Kyad::eOk) status = filer->writeXdata(data ? *data : none);
  }
  if (status == Kyad::eOk && filer->getEntityFileVersion() >= kFirstVersionWithLaterFields) {
    status = filer->writeUInt8(0);
  }
  return status;
}

Kyad::ErrorStatus KyDbObject::deepClone(KyDbObject*& clone, KyDbCloneIdMapping& mapping) const {
  clone = nullptr;
  if (mapping.contains(objectId())) return Kyad::eAlreadyCloned;
  KyDbDeepCloneFiler filer;
  std::unique_ptr<KyDbObject> copy = copyThrough(filer);
  if (!copy) return Kyad::eOutOfMemory;
  clone = copy.get();
  mapping.add({objectId(), {}, KyDbObjectPointerBase<KyDbObject>(copy.release())});
  mapping.cloneReferences(filer);
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbObject::applyPartialUndo(KyDbDwgFiler*, KyRxClass*) {
  assertWriteEnabled(false, false);
  return Kyad::eOk;
}

bool KyDbObject::worldDraw(KyGiWorldDraw*) { return true; }

KyDbObjectImp::~KyDbObjectImp() = default;

Kyad::ErrorStatus KyDbObjectImp::setOwnerId(KyDbObjectId owner, KyDbDatabase* database) {
  owner_ = owner;
  database_ = database ? database : findDatabase(owner);
  return Kyad::eOk;
}

void KyDbObjectImp::assertWriteEnabled(bool undo, bool display, bool modified, bool redraw, bool notify,
                                       bool geometry, bool share) {
  uint32_t flags = 0;
  if (undo) flags |= KyDb::kChangeUndoes;
  if (display) flags |= redraw ? KyDb::kChangesDisplay : KyDb::kChangesAttribute;
  if (!modified) flags |= KyDb::kChangeUnmarked;
  if (geometry) flags |= KyDb::kChangesGeometry;
  if (share) flags |= KyDb::kChangeShared;
  assertWriteEnabledEx(flags, notify);
}

void KyDbObjectImp::assertWriteEnabledEx(uint32_t flags, bool notify) {
  if (!getArxData().assertWrite) return;
  if (QvIdRecord* record = id_.record(); record && record->isListed()) {
    if (record->has(QvIdRecord::kDirectWrite)) return;
    checkWrite(*record, flags);
  }
  if (notify) Notifymodified();
}

void KyDbObjectImp::checkWrite(QvIdRecord& record, uint32_t flags) {
  if (record.openMode != QvIdRecord::kOpenForWrite) {
    constexpr const char* kMessage = "assertWriteEnabled assert error";
    platform::debugOutput(kMessage);
    throw std::logic_error(kMessage);
  }
  if (flags & KyDb::kChangeUndoes) keepSnapshot(record);
  object_->OnObjectAttributeModiftEvent(flags);
  if (!(flags & KyDb::kChangeUnmarked)) record.set(QvIdRecord::kModified, true);
  if (flags & KyDb::kChangeShared) record.shareBits |= QvIdRecord::kShareChanged;
}

void KyDbObjectImp::keepSnapshot(QvIdRecord& record) {
  if (!database_ || record.snapshot) return;
  const ChangeRecorder& recorder = database_->GetInteriorData()->recorder();
  if (!recorder.recording() || undoNumber_ == recorder.mark()) return;
  undoNumber_ = recorder.mark();
  // Undo takes a new object away as a whole.
  if (record.has(QvIdRecord::kNew)) return;
  auto snapshot = std::make_unique<KyDbUndoFiler>();
  object_->dwgOut(snapshot.get());
  record.snapshot = snapshot.release();
}

bool KyDbObjectImp::getOpenStatus(KyDb::OpenMode& mode) const {
  if (id_.isNull()) return false;
  mode = object_->isWriteEnabled() ? KyDb::kForWrite : KyDb::kForRead;
  return true;
}

Kyad::ErrorStatus KyDbObjectImp::close(QvIdList* eraseAllFrom) {
  if (object_->isClose()) return Kyad::eOk;
  const ArxData& switches = getArxData();
  const bool tellsChange = switches.closeOption && object_->isWriteEnabled();
  if (tellsChange) {
    object_->OnObjectCloseEvent();
    if (id_.record()->has(QvIdRecord::kModified)) markDrawingModified();
  }
  NotifyobjectClose();
  if (tellsChange) reportAddOrErase(idRecordAddEraseState(id_));
  return idRecordClose(object_, eraseAllFrom);
}

Kyad::ErrorStatus KyDbObjectImp::coordinateWriteClose(bool added) {
  if (!getArxData().closeOption) return Kyad::eOk;
  int32_t fromCollaborator = 1;
  object_->OnCoordinateEvent(&fromCollaborator);
  markDrawingModified();
  if (object_->isWriteEnabled()) reportAddOrErase(object_->isErased() ? 1 : added ? 2 : 0);
  return Kyad::eOk;
}

void KyDbObjectImp::markDrawingModified() {
  if (getArxData().forbidModifiedMark || !database_ || !object_->isA()->IsSetModifyFlag()) return;
  database_->GetInteriorData()->SetModifyed(true);
}

void KyDbObjectImp::reportAddOrErase(int32_t state) {
  const ArxData& switches = getArxData();
  if (switches.addOrEraseEvents == 0 || switches.forbidModifyEvents || !database_) return;
  if (state == 0 && switches.addOrEraseEvents == 1) return;
  database_->GetInteriorData()->AddFireobjectAddOrErase(id_, state);
}

Kyad::ErrorStatus KyDbObjectImp::erase(bool erasing) {
  if (!id_.isValid()) return Kyad::eOk;
  QvIdRecord* record = id_.record();
  if (record->has(QvIdRecord::kErased) == erasing) return Kyad::eOk;
  record->set(QvIdRecord::kErased, erasing);
  Notifyerased(erasing);
  return Kyad::eOk;
}

template <class Notify>
bool KyDbObjectImp::notifyOnce(Flag guard, Notify notify) {
  if (has(guard)) return false;
  struct Running {
    KyDbObjectImp& imp;
    Flag guard;
    ~Running() { imp.set(guard, false); }
  } running{*this, guard};
  set(guard, true);
  notify(*object_);
  return true;
}

bool KyDbObjectImp::Notifyerased(bool erasing) {
  return notifyOnce(kInErased, [erasing](KyDbObject& object) { object.erased(&object, erasing); });
}
bool KyDbObjectImp::Notifygoodbye() {
  return notifyOnce(kInGoodbye, [](KyDbObject& object) { object.goodbye(&object); });
}
bool KyDbObjectImp::Notifymodified() {
  return notifyOnce(kInModified, [](KyDbObject& object) { object.modified(&object); });
}
bool KyDbObjectImp::NotifyobjectClose() {
  return notifyOnce(kInClose, [](KyDbObject& object) { object.objectClose(&object); });
}
