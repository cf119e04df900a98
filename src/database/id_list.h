#pragma once

#include "database/handle.h"
#include "database/object_id.h"
#include "database/status.h"

class KyDbDatabase;
class KyDbHandleTable;
class KyRxClass;

// Takes records out of the range and gives them back. Within one drawing ids rise in the order of creation,
// whatever the process did before.
namespace QvIdRecordStore {

// A record for an object of a drawing: the lowest free one above `lastSlot`, which moves on. Null when the
// range is full.
QvIdRecord* take(uint32_t& lastSlot);

// Raises the serial number and frees the record. One that stood in a drawing waits in `retired` until that
// drawing ends, because groups, references and snapshots hold plain ids.
void release(QvIdRecord* record);

}  // namespace QvIdRecordStore

// Ids made before their object exists, and those of selection sets. Words are the addresses of records; one
// that isn't such an address is refused.
class QvIdListInternal {
 public:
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
  // `lastSlot` is shared by a drawing and the lists of its blocks.
  explicit QvIdList(uint32_t& lastSlot) : lastSlot_(lastSlot) {}
  ~QvIdList();
  QvIdList(const QvIdList&) = delete;
  QvIdList& operator=(const QvIdList&) = delete;

  QvIdRecord* first() const { return first_; }

  // Gives the object an id, a handle and an id index, and leaves it open for write. A handle in `handle` is
  // taken over when it is free, else replaced.
  Kyad::ErrorStatus add(KyDbObjectId& id, KyDbObject* object, KyDbHandleTable* handles, KyDbHandle* handle,
                        int32_t* idIndex);

  // Puts a record back that `unlink` took out, keeping its id.
  void link(QvIdRecord* record);
  static void unlink(QvIdRecord* record);

 private:
  QvIdRecord* first_ = nullptr;
  uint32_t& lastSlot_;
};

// Opens are not counted: one close ends them all. While an object is open for write no other open works.
Kyad::ErrorStatus idRecordOpen(KyDbObject*& object, KyDbObjectId id, KyDb::OpenMode mode, bool openErased);
Kyad::ErrorStatus idRecordUpgradeOpen(KyDbObjectId id);
// The last step of closing: tells undo and collaboration what changed. With `eraseAllFrom`, an object that
// is erased and cleared is deleted.
Kyad::ErrorStatus idRecordClose(KyDbObject* object, KyDbDatabase* databaseOverride, QvIdList* eraseAllFrom);

// What a close has to report: 0 a change, 1 an erased object, 2 a new one.
int idRecordAddEraseState(KyDbObjectId id);

namespace Qv {

inline Kyad::ErrorStatus kydbOpenKyDbObject(KyDbObject*& object, KyDbObjectId id, KyDb::OpenMode mode,
                                            bool openErased = false) {
  return idRecordOpen(object, id, mode, openErased);
}

}  // namespace Qv

// Reads an object without opening it. A closed record counts as open for read meanwhile.
class KyDbDirectRead {
 public:
  explicit KyDbDirectRead(KyDbObjectId id);
  ~KyDbDirectRead() { Close(); }
  KyDbDirectRead(const KyDbDirectRead&) = delete;
  KyDbDirectRead& operator=(const KyDbDirectRead&) = delete;

  KyDbObject* GetObjectA() const { return object_; }
  void Close();

 private:
  QvIdRecord* record_ = nullptr;  // only when its mode must be put back
  KyDbObject* object_ = nullptr;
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
  QvIdRecord* record_ = nullptr;
  KyDbObject* object_ = nullptr;
};
