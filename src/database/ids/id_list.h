#pragma once

// Where objects stand in memory, and how they are opened. For records and ids see object_id.h.
//
// Each drawing has one `QvDrawingRecords`, from which all its records come, a `QvIdList` with its tables,
// dictionaries and other objects, and one for each block with its entities. A list owns its objects.
//
// `erase` only marks an object. `QvIdList::destroy` deletes it and sets its record aside. When the drawing
// ends, all its records become free for other drawings.

#include "database/ids/handle.h"
#include "database/ids/object_id.h"
#include "database/runtime/status.h"

class KyDbDatabase;
class KyDbHandleTable;
class KyRxClass;

namespace QvIdRecordStore {

// Raises the serial number, because the record's object is gone for good: every `QvKeptId` of it leads
// nowhere from here on. For a deleted object that undo may bring back this comes only when undo forgets it.
void release(QvIdRecord* record);

}  // namespace QvIdRecordStore

// The records of one drawing, for all its lists. Their ids rise in the order of creation.
class QvDrawingRecords {
 public:
  QvDrawingRecords() = default;
  ~QvDrawingRecords() { clear(); }
  QvDrawingRecords(const QvDrawingRecords&) = delete;
  QvDrawingRecords& operator=(const QvDrawingRecords&) = delete;

  // A record for a new object. Null when the range is full.
  QvIdRecord* take();
  // Sets aside the record of a deleted object. Nobody else gets it before `clear`, because groups, references
  // and snapshots hold plain ids.
  void retire(QvIdRecord* record);
  // Gives all records back. To be called when the drawing ends, after its lists and its undo.
  void clear();

 private:
  uint32_t nextSlot_ = 0;
  QvIdRecord* retired_ = nullptr;
};

// Ids that are made before there is an object for them. They are given as words, the addresses of records. A
// word that isn't such an address is refused.
class QvIdListInternal {
 public:
  // 0 when the range is full.
  static uint64_t NewObjectId();
  // Does nothing for an id that an object has.
  static void FreeObjectId(uint64_t word);
  static bool IsValidId(uint64_t word);
  // Gives the object of `id` the id `word`, which `NewObjectId` has made, and changes `id` to that. The
  // object can be found by its handle and its index number as before. False when it can't be done.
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

  // Gives a new object an id, an index number for scripts and, with a table, a handle: `wanted` when it is
  // free. The object is open for write afterwards.
  Kyad::ErrorStatus add(KyDbObject* object, KyDbHandleTable* handles, KyDbHandle wanted = {});
  // As `add`, for a deleted object that is made anew and gets back its old record, and so its old id.
  void restore(QvIdRecord* record, KyDbObject* object, KyDbHandleTable* handles, KyDbHandle wanted);
  // Deletes an object of this list. Its record is set aside.
  void destroy(QvIdRecord* record);

 private:
  QvIdRecord* first_ = nullptr;
  QvDrawingRecords& records_;
};

// Opens are not counted: one close ends them all. While an object is open for write no other open works.
namespace Qv {

Kyad::ErrorStatus kydbOpenKyDbObject(KyDbObject*& object, KyDbObjectId id, KyDb::OpenMode mode,
                                     bool openErased = false);

// Between an object's id and its name in result buffers: the slot and the serial number of its record, or
// zeros for none. The name of an object that is gone gives the null id. Both functions always answer eOk.
Kyad::ErrorStatus kydbGetAdsName(int32_t (&name)[2], KyDbObjectId id);
Kyad::ErrorStatus kydbGetObjectId(KyDbObjectId& id, const int32_t (&name)[2]);

}  // namespace Qv

Kyad::ErrorStatus idRecordUpgradeOpen(KyDbObjectId id);
// Closes an object that is open for write, and tells undo, collaboration and the window what changed. Where
// `eraseAllFrom` gives the object's list, an object that is erased and cleared is deleted instead.
void idRecordEndWrite(QvIdRecord& record, QvIdList* eraseAllFrom = nullptr);

// An object for looking only, without an open. Null when it is gone.
class KyDbDirectRead {
 public:
  explicit KyDbDirectRead(KyDbObjectId id) : object_(id.peek()) {}

  KyDbObject* GetObjectA() const { return object_; }
  void Close() { object_ = nullptr; }

 private:
  KyDbObject* object_;
};
using QvIdListDirectReadObject = KyDbDirectRead;

// Lets an object be changed without an open: while this lives, write checks pass, undo takes no snapshot, and
// nobody is notified. At its end the display learns of the change.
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
