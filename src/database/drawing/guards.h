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

// Guards. Each changes a setting from its construction to its end, so it is made as a variable of the block
// of code that needs the setting.

// Gives a switch of the process a value, and at its end the value from before.
template <bool ArxData::*Switch, bool Value>
class SwitchGuard {
 private:
  Scoped<bool> switch_{getArxData().*Switch, Value};
};

// Objects can be changed without being open: no write check, no undo snapshot, no modified mark, no
// notification.
using CDisableAssertWrite = SwitchGuard<&ArxData::assertWrite, false>;
using CDisableAssertRead = SwitchGuard<&ArxData::assertRead, false>;
// Closing an object sends no event and doesn't mark the drawing as modified.
using CDisableCloseOption = SwitchGuard<&ArxData::closeOption, false>;
// Entities that are added to a drawing keep the layer, linetype, colour and so on that they have, instead of
// getting the current ones where they have none.
using CDisableSetDefValForAddObject = SwitchGuard<&ArxData::defaultsOnAdd, false>;
// Closing an object doesn't report it as added, erased or changed.
using CForbiddenEntityModifyEvent = SwitchGuard<&ArxData::forbidModifyEvents, true>;
using CForbiddenSetModifyFlagOption = SwitchGuard<&ArxData::forbidModifiedMark, true>;
// Nothing in the engine goes by this one.
using CDisableCutsomEntityRelation = SwitchGuard<&ArxData::customEntityRelation, true>;
// Texts stay where they are when they are closed, instead of aligning themselves.
using QvTempForbiddenAutoKyDbTextAdjustAlignment = SwitchGuard<&ArxData::alignTexts, false>;
// Nothing in the engine goes by this one.
using QvInteriorAssert = SwitchGuard<&ArxData::interiorOperation, true>;

// Sets a switch of the process, and clears it at its end, whatever it was before. So the end of an inner
// guard ends the outer one too.
template <bool ArxData::*Switch>
class MarkGuard {
 public:
  MarkGuard() { getArxData().*Switch = true; }
  ~MarkGuard() { getArxData().*Switch = false; }
  MarkGuard(const MarkGuard&) = delete;
  MarkGuard& operator=(const MarkGuard&) = delete;
};

// `transformBy` moves the points of a dimension, but not its block.
using CDisabledBrowseAssert_KyDbDimension_transformBy = MarkGuard<&ArxData::dimensionTransform>;

// Tells that a drawing file is being read, and keeps texts from aligning themselves meanwhile.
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

// Undo records the changes of drawings that are made meanwhile, if `SetIsEnableUndo` has allowed it. For
// drawings made without this guard it records nothing.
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

// Closing objects of one drawing doesn't redraw them.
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

// Makes another layer the current one of a drawing, by default of the working one. Does nothing without a
// drawing.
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

// Undo records nothing meanwhile. With `clear` it also forgets all that it has recorded: that is for changes
// after which the older snapshots would do damage. Null is allowed.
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

// The reactors of one drawing hear of nothing.
class QvDabebaseTempForbiddenReactors {
 public:
  explicit QvDabebaseTempForbiddenReactors(KyDbDatabaseImp* database);

 private:
  Scoped<bool> suspended_;
};

// When `object` is added to the drawing meanwhile, it gets this handle, if that is free. The null handle
// changes nothing.
class CSetObjectFixHandle {
 public:
  CSetObjectFixHandle(KyDbObject* object, const KyDbHandle& handle, KyDbDatabaseImp* database);
  virtual ~CSetObjectFixHandle() { Release(); }
  CSetObjectFixHandle(const CSetObjectFixHandle&) = delete;
  CSetObjectFixHandle& operator=(const CSetObjectFixHandle&) = delete;

  // Ends the guard early. Guards that were made after this one must have ended before.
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

// A change of this object is drawn as soon as the object is closed, and doesn't wait until someone asks the
// display.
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
