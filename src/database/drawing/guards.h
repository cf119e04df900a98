#pragma once

#include <functional>
#include <utility>

#include "database/ids/handle.h"
#include "database/ids/object_id.h"
#include "database/runtime/globals.h"
#include "foundation/scoped.h"

class ChangeRecorder;
class KyDbDatabase;
class KyDbDatabaseImp;

// Each guard changes a setting for the length of a block.

// Brings back what was there before.
template <bool ArxData::*Switch, bool Value>
class SwitchGuard {
 private:
  Scoped<bool> switch_{getArxData().*Switch, Value};
};

// No write check, no undo snapshot, no modified mark, no notification.
using CDisableAssertWrite = SwitchGuard<&ArxData::assertWrite, false>;
using CDisableAssertRead = SwitchGuard<&ArxData::assertRead, false>;
// Closing an object sends no event and leaves the drawing unmodified.
using CDisableCloseOption = SwitchGuard<&ArxData::closeOption, false>;
// Added entities keep the layer, linetype, colour ... they have.
using CDisableSetDefValForAddObject = SwitchGuard<&ArxData::defaultsOnAdd, false>;
// Closing reports no added or erased objects.
using CForbiddenEntityModifyEvent = SwitchGuard<&ArxData::forbidModifyEvents, true>;
using CForbiddenSetModifyFlagOption = SwitchGuard<&ArxData::forbidModifiedMark, true>;
using CDisableCutsomEntityRelation = SwitchGuard<&ArxData::customEntityRelation, true>;
using QvTempForbiddenAutoKyDbTextAdjustAlignment = SwitchGuard<&ArxData::alignTexts, false>;
using QvInteriorAssert = SwitchGuard<&ArxData::interiorOperation, true>;

// Off afterwards, whatever was there before: the end of an inner guard ends the outer one too.
template <bool ArxData::*Switch>
class MarkGuard {
 public:
  MarkGuard() { getArxData().*Switch = true; }
  ~MarkGuard() { getArxData().*Switch = false; }
  MarkGuard(const MarkGuard&) = delete;
  MarkGuard& operator=(const MarkGuard&) = delete;
};

// While a dimension is exploded.
using CDisabledBrowseAssert_KyDbDimension_transformBy = MarkGuard<&ArxData::dimensionTransform>;

// While a drawing file is read.
class QvSetCallReadOpt {
 private:
  MarkGuard<&ArxData::readingFile> reading_;
  QvTempForbiddenAutoKyDbTextAdjustAlignment alignment_;
};

class CQvFastIntersectWith {
 public:
  explicit CQvFastIntersectWith(std::function<bool()> callback) : callback_(std::move(callback)) {
    getArxData().fastIntersectionCallback = &callback_;
  }
  ~CQvFastIntersectWith() { getArxData().fastIntersectionCallback = nullptr; }
  CQvFastIntersectWith(const CQvFastIntersectWith&) = delete;
  CQvFastIntersectWith& operator=(const CQvFastIntersectWith&) = delete;

 private:
  const std::function<bool()> callback_;
  MarkGuard<&ArxData::fastIntersection> fast_;
};

// Drawings made meanwhile record undo when the engine's undo switch is on; all others don't.
class CSetEnableRecordUndo {
 public:
  CSetEnableRecordUndo() { getArxData().recordUndoInNewDatabases = getArxData().enableUndo; }

 private:
  MarkGuard<&ArxData::recordUndoInNewDatabases> record_;
};

// How a dimension is dragged, and whether its text follows the line.
class CSetDimDragStatus {
 public:
  CSetDimDragStatus(int32_t mode, int32_t textWithLine)
      : drag_(getArxData().dimensionDrag, {mode, textWithLine}) {}

 private:
  Scoped<std::pair<int32_t, int32_t>> drag_;
};

// Limits how many entities the drag images of all blocks show together.
class QvArxTmpGraphUnitCount {
 public:
  QvArxTmpGraphUnitCount() { getArxData().dragEntities = 0; }

  // Counts one more; without a guard nothing is counted and there is always room.
  static void AddBlockReferenceForDragDisplayEntityNum() {
    if (getArxData().countDragEntities) ++getArxData().dragEntities;
  }
  static bool IsBlockReferenceForDragDisplayEntityNum() {
    const ArxData& data = getArxData();
    return !data.countDragEntities || data.dragEntities < data.dragEntityLimit;
  }

 private:
  MarkGuard<&ArxData::countDragEntities> counting_;
};

// One drawing's displays stay as they are.
class CNoAutoUpdateGraphicsManager {
 public:
  explicit CNoAutoUpdateGraphicsManager(KyDbDatabase* database);
  ~CNoAutoUpdateGraphicsManager();
  CNoAutoUpdateGraphicsManager(const CNoAutoUpdateGraphicsManager&) = delete;
  CNoAutoUpdateGraphicsManager& operator=(const CNoAutoUpdateGraphicsManager&) = delete;

 private:
  KyDbDatabaseImp* database_;
  bool old_;
};

// New entities of a drawing, by default the working one, get another layer. Does nothing without a drawing.
class QvTmpSetCurrentLayer {
 public:
  explicit QvTmpSetCurrentLayer(KyDbObjectId layer, KyDbDatabase* database = nullptr);
  ~QvTmpSetCurrentLayer();
  QvTmpSetCurrentLayer(const QvTmpSetCurrentLayer&) = delete;
  QvTmpSetCurrentLayer& operator=(const QvTmpSetCurrentLayer&) = delete;

 private:
  KyDbDatabase* database_;
  KyDbObjectId old_;
};

// Undo records nothing meanwhile. With `clear` it also forgets what it knows, for changes that its older
// snapshots would damage. Null is allowed.
class CNoRecordUndoManager {
 public:
  explicit CNoRecordUndoManager(ChangeRecorder* undo, bool clear = false);
  ~CNoRecordUndoManager();
  CNoRecordUndoManager(const CNoRecordUndoManager&) = delete;
  CNoRecordUndoManager& operator=(const CNoRecordUndoManager&) = delete;

 private:
  ChangeRecorder* undo_;
  bool recorded_ = false;
};

// Undo and collaboration learn nothing of what happens to one drawing.
class QvNoRecording {
 public:
  explicit QvNoRecording(KyDbDatabase* database);
  ~QvNoRecording();
  QvNoRecording(const QvNoRecording&) = delete;
  QvNoRecording& operator=(const QvNoRecording&) = delete;

 private:
  KyDbDatabaseImp* database_;
  bool recorded_, shared_;
};

// The drawing's reactors hear of nothing.
class QvDabebaseTempForbiddenReactors {
 public:
  explicit QvDabebaseTempForbiddenReactors(KyDbDatabaseImp* database);

 private:
  Scoped<bool> suspended_;
};

// An object that is added to a drawing meanwhile gets this handle, if it is free. The null handle changes
// nothing.
class CSetObjectFixHandle {
 public:
  CSetObjectFixHandle(KyDbObject* object, const KyDbHandle& handle, KyDbDatabaseImp* database);
  virtual ~CSetObjectFixHandle() { Release(); }
  CSetObjectFixHandle(const CSetObjectFixHandle&) = delete;
  CSetObjectFixHandle& operator=(const CSetObjectFixHandle&) = delete;

  // Ends it early; inner guards first.
  void Release();

 private:
  static void CallAddObject(KyDbObject* object, KyDbHandle* handle);

  const KyDbObject* const object_;
  const KyDbHandle handle_;
  KyDbDatabaseImp* database_;  // null once it has ended
  const CSetObjectFixHandle* const outer_;
  void (*const before_)(KyDbObject*, KyDbHandle*);
};

class KyDbSetHandle : public CSetObjectFixHandle {
 public:
  KyDbSetHandle(KyDbObject* object, const KyDbHandle& handle, KyDbDatabase* database);
};

// Closing the object draws it anew.
class CTempOnCloseImpUpdateGraphics {
 public:
  explicit CTempOnCloseImpUpdateGraphics(KyDbObjectId id) : record_(id.record()) {
    if (!record_) return;
    old_ = record_->has(QvIdRecord::kUpdateOnClose);
    record_->set(QvIdRecord::kUpdateOnClose, true);
  }
  ~CTempOnCloseImpUpdateGraphics() {
    if (record_) record_->set(QvIdRecord::kUpdateOnClose, old_);
  }
  CTempOnCloseImpUpdateGraphics(const CTempOnCloseImpUpdateGraphics&) = delete;
  CTempOnCloseImpUpdateGraphics& operator=(const CTempOnCloseImpUpdateGraphics&) = delete;

 private:
  QvIdRecord* record_;
  bool old_ = false;
};
