/*
 * Each guard remembers a setting when it is made and writes it back when it ends, so nested guards
 * on the same setting must end in reverse order. Those that fix a handle also form a chain through
 * a static pointer, which the callback installed in the drawing searches for the object being
 * added.
 */
#include "database/drawing/guards.h"

#include "database/drawing/database.h"

CNoAutoUpdateGraphicsManager::CNoAutoUpdateGraphicsManager(KyDbDatabase* database)
    : database_(database->GetInteriorData()), old_(database_->IsAutoUpdateGraphics()) {
  database_->SetAutoUpdateGraphics(false);
}

CNoAutoUpdateGraphicsManager::~CNoAutoUpdateGraphicsManager() { database_->SetAutoUpdateGraphics(old_); }

QvTmpSetCurrentLayer::QvTmpSetCurrentLayer(KyDbObjectId layer, KyDbDatabase* database)
    : database_(database ? database : Qv::kydbCurDwg()) {
  if (!database_) return;
  old_ = database_->clayer();
  database_->setClayer(layer);
}

QvTmpSetCurrentLayer::~QvTmpSetCurrentLayer() {
  if (database_) database_->setClayer(old_);
}

CNoRecordUndoManager::CNoRecordUndoManager(ChangeRecorder* undo, bool clear) : undo_(undo) {
  if (!undo) return;
  if (clear) undo->Clear();
  recorded_ = undo->setRecording(false);
}

CNoRecordUndoManager::~CNoRecordUndoManager() {
  if (undo_) undo_->setRecording(recorded_);
}

QvNoRecording::QvNoRecording(KyDbDatabase* database)
    : database_(database->GetInteriorData()),
      recorded_(database_->recorder().setRecording(false)),
      shared_(database_->share().setEnabled(false)) {}

QvNoRecording::~QvNoRecording() {
  database_->recorder().setRecording(recorded_);
  database_->share().setEnabled(shared_);
}

QvDabebaseTempForbiddenReactors::QvDabebaseTempForbiddenReactors(KyDbDatabaseImp* database)
    : suspended_(database->reactorsSuspended_, true) {}

// The callback is a plain function pointer and is handed no guard, so it starts its search here.
static const CSetObjectFixHandle* innermostFixHandle = nullptr;

CSetObjectFixHandle::CSetObjectFixHandle(KyDbObject* object, const KyDbHandle& handle,
                                         KyDbDatabaseImp* database)
    : object_(object),
      handle_(handle),
      database_(database),
      outer_(std::exchange(innermostFixHandle, this)),
      before_(database->SetAddOBjectProc(CallAddObject)) {}

void CSetObjectFixHandle::Release() {
  // A null `database_` marks a guard that has ended, so the destructor does nothing after an early
  // `Release`.
  if (!database_) return;
  std::exchange(database_, nullptr)->SetAddOBjectProc(before_);
  innermostFixHandle = outer_;
}

void CSetObjectFixHandle::CallAddObject(KyDbObject* object, KyDbHandle* handle) {
  const CSetObjectFixHandle* guard = innermostFixHandle;
  while (guard && guard->object_ != object) guard = guard->outer_;
  // Only the innermost guard of this object counts. If its handle is null, `*handle` stays as it
  // is, even when an outer guard has one for the same object.
  if (guard && !guard->handle_.isNull()) *handle = guard->handle_;
}

KyDbSetHandle::KyDbSetHandle(KyDbObject* object, const KyDbHandle& handle, KyDbDatabase* database)
    : CSetObjectFixHandle(object, handle, database->GetInteriorData()) {}
