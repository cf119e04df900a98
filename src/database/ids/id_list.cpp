#include "database/ids/id_list.h"

#include <memory>
#include <utility>

#include "database/drawing/database.h"
#include "database/ids/handle_table.h"
#include "database/ids/id_index_table.h"
#include "database/runtime/globals.h"
#include "database/values/memory_filer.h"

namespace {

KyDbDatabaseImp* drawingOf(const KyDbObject* object) {
  const KyDbDatabase* database = object->database();
  return database ? database->GetInteriorData() : nullptr;
}

// The window that shows the object's drawing; null while nothing of it is displayed.
DrawingWindow* drawnWindowOf(const KyDbObject* object) {
  const KyDbDatabaseImp* drawing = drawingOf(object);
  return drawing && drawing->window() && drawing->window()->isDrawn() ? drawing->window() : nullptr;
}

void tellWindow(const QvIdRecord& record) {
  DrawingWindow* window = drawnWindowOf(record.object);
  if (!window) return;
  // Without write checks nothing marks an object as modified.
  const ArxData& switches = getArxData();
  if (switches.assertWrite && !record.has(QvIdRecord::kNew | QvIdRecord::kModified)) return;
  window->written(*record.object, switches.assertWrite && switches.closeOption &&
                                      drawingOf(record.object)->IsAutoUpdateGraphics());
}

// The object as it was before its first change; empty when nothing was recorded.
QvFiledValues takeSnapshot(QvIdRecord& record) {
  const std::unique_ptr<KyDbUndoFiler> filer(std::exchange(record.snapshot, nullptr));
  return filer ? filer->releaseValues() : QvFiledValues();
}

void tellUndo(ChangeRecorder& recorder, QvIdRecord& record) {
  if (record.has(QvIdRecord::kNew)) {
    if (!record.has(QvIdRecord::kErased)) return recorder.InAdd(KyDbObjectId(&record));
    // Erased before its first close, so undo isn't told of the object. Its next change needs a snapshot, even
    // under the same mark.
    record.object->imp()->setUndoNumber(0);
  } else if (record.snapshot) {
    recorder.edited(KyDbObjectId(&record), takeSnapshot(record));
  }
}

void tellCollaborators(ChangeShare& share, const QvIdRecord& record) {
  if (record.has(QvIdRecord::kNew)) {
    share.added(KyDbObjectId(&record));
  } else if (record.shareBits & QvIdRecord::kShareChanged) {
    share.edited(KyDbObjectId(&record));
  }
}

void deleteForGood(QvIdList& list, QvIdRecord& record) {
  const KyDbObject* object = record.object;
  KyDbDatabaseImp* drawing = drawingOf(object);
  const bool canComeBack = drawing && !record.has(QvIdRecord::kNew) && drawing->recorder().IsRecordUndo();
  const KyDbHandle handle = object->imp()->handle();
  const KyDbObjectId owner = object->ownerId();
  const KyRxClass* itsClass = object->isA();
  QvFiledValues snapshot = takeSnapshot(record);
  list.destroy(&record);
  if (canComeBack) {
    drawing->recorder().goneForGood(&record, handle, owner, std::move(snapshot), itsClass);
  } else {
    QvIdRecordStore::release(&record);
  }
}

}  // namespace

QvIdList::~QvIdList() {
  while (QvIdRecord* record = first_) {
    destroy(record);
    QvIdRecordStore::release(record);
  }
}

Kyad::ErrorStatus QvIdList::add(KyDbObject* object, KyDbHandleTable* handles, KyDbHandle wanted) {
  if (!object || object->objectId().isValid()) return Kyad::eInvalidInput;
  QvIdRecord* record = records_.take();
  if (!record) return Kyad::eOutOfMemory;
  restore(record, object, handles, wanted);
  return Kyad::eOk;
}

void QvIdList::restore(QvIdRecord* record, KyDbObject* object, KyDbHandleTable* handles, KyDbHandle wanted) {
  record->unlink();
  record->linkAt(first_);
  record->object = object;
  record->flags = QvIdRecord::kNew;
  record->openMode = QvIdRecord::kOpenForWrite;

  const KyDbObjectId id(record);
  KyDbObjectImp& imp = *object->imp();
  imp.SetId(id);
  imp.SetIdIndex(KyDbIdIndexTable::getInstance().add(id));
  if (handles) {
    while (!handles->addHandle(wanted, id)) wanted = handles->allocHandle();
    imp.setAcDbHandle(wanted);
  }
  if (KyDbDatabaseImp* drawing = drawingOf(object); drawing && drawing->share().enabled()) {
    drawing->share().added(id);
  }
}

void QvIdList::destroy(QvIdRecord* record) {
  KyDbObject* object = record->object;
  const KyDbObjectId id(record);
  const bool isOwned = !record->has(QvIdRecord::kNotOwned);
  takeSnapshot(*record);
  if (DrawingWindow* window = drawnWindowOf(object)) window->deleting(*object);

  // The record forgets the object first, so that no destructor finds it by its id while it is half gone.
  records_.retire(record);
  if (KyDbDatabaseImp* drawing = drawingOf(object)) {
    KyDbHandleTable* handles = drawing->getHandleTable();
    const KyDbHandle handle = object->imp()->handle();
    if (handles && handles->findObjectId(handle) == id) handles->eraseHandle(handle);
  }
  object->imp()->SetId({});
  if (isOwned) delete object;
}

Kyad::ErrorStatus Qv::kydbOpenKyDbObject(KyDbObject*& object, KyDbObjectId id, KyDb::OpenMode mode,
                                         bool openErased) {
  QvIdRecord* record = id.record();
  if (!record || !record->object) return Kyad::eNoObject;
  if (!openErased && record->has(QvIdRecord::kErased)) return Kyad::eErased;
  if (record->openMode == QvIdRecord::kOpenForWrite) return Kyad::eOpenForWrite;
  if (mode != KyDb::kForRead && mode != KyDb::kForWrite) return Kyad::eInvalidInput;
  record->openMode = mode == KyDb::kForWrite ? QvIdRecord::kOpenForWrite : QvIdRecord::kOpenForRead;
  object = record->object;
  return Kyad::eOk;
}

Kyad::ErrorStatus Qv::kydbGetAdsName(int32_t (&name)[2], KyDbObjectId id) {
  const QvKeptId kept(id);
  name[0] = static_cast<int32_t>(kept.slot());
  name[1] = static_cast<int32_t>(kept.serial());
  return Kyad::eOk;
}

Kyad::ErrorStatus Qv::kydbGetObjectId(KyDbObjectId& id, const int32_t (&name)[2]) {
  id = QvKeptId(static_cast<uint32_t>(name[0]), static_cast<uint32_t>(name[1])).id();
  return Kyad::eOk;
}

Kyad::ErrorStatus idRecordUpgradeOpen(KyDbObjectId id) {
  if (id.isNull()) return Kyad::eInvalidInput;
  if (!id.isValid() || id.isObjectEraseSataus()) return Kyad::eErased;
  QvIdRecord* record = id.record();
  if (record->openMode == QvIdRecord::kOpenForWrite) return Kyad::eOpenForWrite;
  record->openMode = QvIdRecord::kOpenForWrite;
  return Kyad::eOk;
}

void idRecordEndWrite(QvIdRecord& record, QvIdList* eraseAllFrom) {
  if (eraseAllFrom && record.has(QvIdRecord::kErased) && record.has(QvIdRecord::kCleared)) {
    deleteForGood(*eraseAllFrom, record);
    return;
  }
  if (KyDbDatabaseImp* drawing = drawingOf(record.object)) {
    if (drawing->recorder().IsRecordUndo()) tellUndo(drawing->recorder(), record);
    if (drawing->share().enabled()) tellCollaborators(drawing->share(), record);
  }
  tellWindow(record);
  if (record.snapshot) takeSnapshot(record);
  record.openMode = QvIdRecord::kClosed;
  record.set(QvIdRecord::kNew | QvIdRecord::kModified | QvIdRecord::kValidExtents, false);
  record.shareBits &= static_cast<uint8_t>(~QvIdRecord::kShareChanged);
}

QvIdListDirectWriteObject::QvIdListDirectWriteObject(KyDbObjectId id) {
  if (!id.isValid()) return;
  QvIdRecord* record = id.record();
  object_ = record->object;
  if (record->has(QvIdRecord::kDirectWrite)) return;
  record->set(QvIdRecord::kDirectWrite, true);
  record_ = record;
}

void QvIdListDirectWriteObject::Close() {
  if (record_) {
    record_->set(QvIdRecord::kDirectWrite, false);
    KyDbDatabaseImp* drawing = record_->object ? drawingOf(record_->object) : nullptr;
    if (drawing) drawing->noteEdit(KyDbObjectId(record_));
    DrawingWindow* window = drawing ? drawnWindowOf(record_->object) : nullptr;
    if (window) window->written(*record_->object, false);
  }
  record_ = nullptr;
  object_ = nullptr;
}
