#pragma once

#include "database/ids/handle.h"
#include "database/ids/object_id.h"
#include "database/runtime/status.h"

class KyDbDatabase;
class KyDbHandleTable;
class KyRxClass;

namespace QvIdRecordStore {

// Raises the serial number: kept ids of the record's object lead nowhere from here on. Undo puts this off for
// objects that it may bring back.
void release(QvIdRecord* record);

}  // namespace QvIdRecordStore

// The records of one drawing, shared by the lists of its blocks. Their ids rise in the order of creation,
// whatever the process did before.
class QvDrawingRecords {
 public:
  QvDrawingRecords() = default;
  ~QvDrawingRecords() { clear(); }
  QvDrawingRecords(const QvDrawingRecords&) = delete;
  QvDrawingRecords& operator=(const QvDrawingRecords&) = delete;

  // Null when the range is full.
  QvIdRecord* take();
  // Sets a record aside whose object is gone. Nobody else gets it before `clear`, because groups, references
  // and snapshots hold plain ids.
  void retire(QvIdRecord* record);
  // When the drawing ends, after its lists and its undo.
  void clear();

 private:
  uint32_t nextSlot_ = 0;
  QvIdRecord* retired_ = nullptr;
};

// Ids made before their object exists, and those of selection sets. Words are the addresses of records; one
// that isn't such an address is refused.
class QvIdListInternal {
 public:
  // 0 when the range is full.
  static uint64_t NewObjectId();
  // Leaves a record alone that stands in a drawing.
  static void FreeObjectId(uint64_t word);
  static bool IsValidId(uint64_t word);
  // Moves the object of `id` to the record `word`: handle table, id index and the object itself move along.
  static bool ReplaceIdValue(KyDbObjectId& id, uint64_t word);
};

// The objects of a drawing, or of one of its blocks, newest first. Destroying it deletes them.
class QvIdList {
 public:
  explicit QvIdList(QvDrawingRecords& records) : records_(records) {}
  ~QvIdList();
  QvIdList(const QvIdList&) = delete;
  QvIdList& operator=(const QvIdList&) = delete;

  QvIdRecord* first() const { return first_; }

  // Gives the object an id, an id index and, with a table, a handle: the wanted one when it is free. The
  // object is open for write afterwards.
  Kyad::ErrorStatus add(KyDbObject* object, KyDbHandleTable* handles, KyDbHandle wanted = {});
  // The same for an object that comes back into the record of its predecessor.
  void restore(QvIdRecord* record, KyDbObject* object, KyDbHandleTable* handles, KyDbHandle wanted);
  // Deletes an object of this list for good. Its record is set aside.
  void destroy(QvIdRecord* record);

 private:
  QvIdRecord* first_ = nullptr;
  QvDrawingRecords& records_;
};

// Opens are not counted: one close ends them all. While an object is open for write no other open works.
namespace Qv {

Kyad::ErrorStatus kydbOpenKyDbObject(KyDbObject*& object, KyDbObjectId id, KyDb::OpenMode mode,
                                     bool openErased = false);

// The name of an entity or a selection set, as result buffers hold it: its record's slot and serial number,
// zeros for none. The id is null when the object is gone. Both always succeed.
Kyad::ErrorStatus kydbGetAdsName(int32_t (&name)[2], KyDbObjectId id);
Kyad::ErrorStatus kydbGetObjectId(KyDbObjectId& id, const int32_t (&name)[2]);

}  // namespace Qv

Kyad::ErrorStatus idRecordUpgradeOpen(KyDbObjectId id);
// Closes an object that is open for write, and tells undo and collaboration what changed. With the object's
// list in `eraseAllFrom`, one that is erased and cleared is deleted.
void idRecordEndWrite(QvIdRecord& record, QvIdList* eraseAllFrom = nullptr);

// Looks at an object without opening it.
class KyDbDirectRead {
 public:
  explicit KyDbDirectRead(KyDbObjectId id) : object_(id.peek()) {}

  KyDbObject* GetObjectA() const { return object_; }
  void Close() { object_ = nullptr; }

 private:
  KyDbObject* object_;
};
using QvIdListDirectReadObject = KyDbDirectRead;

// Lets write checks pass without an open, an undo snapshot or a notification.
class QvIdListDirectWriteObject {
 public:
  explicit QvIdListDirectWriteObject(KyDbObjectId id);
  ~QvIdListDirectWriteObject() { Close(); }
  QvIdListDirectWriteObject(const QvIdListDirectWriteObject&) = delete;
  QvIdListDirectWriteObject& operator=(const QvIdListDirectWriteObject&) = delete;

  KyDbObject* GetObjectA() const { return object_; }
  void Close();

 private:
  QvIdRecord* record_ = nullptr;  // only when this one switched the checks off
  KyDbObject* object_ = nullptr;
};
