#pragma once

// Keeps several copies of one drawing equal, for people who work on it at the same time.
//
// Each copy gathers which of its objects were added or changed. `getBinData` packs these objects into a blob.
// The host gives every blob to all copies, the sender too, and to all in the same order. `setBinData` applies
// it. A record of a blob holds a whole object, so where two people have changed the same one, the later blob
// wins, and all copies agree.
//
// Objects are known by their handles, which are the same in all copies. So each copy needs a range of its own
// for the handles of new objects, see `Qv::reInitCurLargeAllocHandle`.

#include <cstdint>
#include <map>
#include <memory_resource>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "database/drawing/database.h"
#include "database/drawing/guards.h"
#include "foundation/timer_info.h"
#include "services/sharing/change_archive.h"

class QvCooperateDwgFiler;
class QvDocArx;

// The head of a blob. After it stand the number of records, in four bytes, and the records. Each of these
// has
//
//   the size of its data, in four bytes
//   a byte: 0 for a changed object, 1 for a new one, 2 for one that has come back, 3 for one that refers to
//     such an object
//   four texts: the object's handle and class; for one that isn't just changed also the handle of its owner,
//     and its key if the owner is a dictionary
//   the data: all that the object files
//
// What has come back is made where it is missing, since a copy may have been opened while it was erased.
// Elsewhere that record does nothing: it comes with one of a change, if anything has changed. What refers to
// it comes too, for such a copy alone, which has lost the references. If that has been changed since the copy
// was opened, the copy takes the references from the last record of a change instead, so that no change is
// lost.
#pragma pack(push, 1)
struct QvChangeBlobHead {
  uint64_t workId = 0, userId = 0;  // of the sender
  uint8_t unused[34] = {};
  uint64_t version = 1;
  uint8_t unusedEnd[3] = {};
};
#pragma pack(pop)
static_assert(sizeof(QvChangeBlobHead) == 61);

// One record of a blob that is being applied. Its texts and data point into the blob.
struct QvCoordinateObjectData {
  enum Kind : uint8_t { kChanged, kNew, kRevived, kRefers };
  // Whether a copy that lacks the object makes it.
  static bool isMade(Kind kind) { return kind == kNew || kind == kRevived; }
  Kind kind = kChanged;
  std::string_view handle, className, ownerHandle, dictionaryKey, data;
  // For an object that isn't just changed: its id, when it has been added to the drawing, and whether there
  // was one of that handle already.
  KyDbObjectId made;
  bool isThereAlready = false;
};

// The collaboration of one copy of a drawing. It does nothing until it is enabled and has both ids.
class QvCoordinateControl : public ChangeShare {
 public:
  // The numbers by which `setBinData` tells the host of records that it has skipped.
  enum Code : uint32_t { kAddedObjectExists = 73, kEditedObjectMissing = 74 };

  explicit QvCoordinateControl(KyDbDatabase* database) : database_(*database) {}

  void setEnable(bool on) { setEnabled(on); }
  bool IsEnable() const { return enabled(); }
  void setWrokId(uint64_t id) { workId_ = id; }
  void setUserId(uint64_t id) { userId_ = id; }
  bool isOperate() const { return enabled() && workId_ != 0 && userId_ != 0; }

  // Whether nothing was added or changed since the last blob.
  bool IsEmpty() const { return changes_.empty(); }
  bool Clear();
  uint64_t AllocOptNum() { return ++opCounter_; }
  void InAdd(const KyDbObjectId& id);
  void InEdit(const KyDbObjectId& id);

  // Packs all changes since the last blob, and forgets them. The caller releases `data` with `free`. False,
  // and nothing forgotten, when there are no changes or they don't fit into memory.
  bool getBinData(void*& data, unsigned int& size, QvOnTimerInfo* info = nullptr);
  // Applies a blob, which stays the caller's. 1 when any of its records was applied, else 0. The blobs of
  // this copy must come here too, in their place among the others: they restore what earlier blobs have
  // overwritten.
  int setBinData(const void* data, unsigned int size, QvOnTimerInfo* info = nullptr);

 protected:
  // Adds a new object to its owner, under the handle that the record says, and answers its id. If the owner
  // doesn't take it, the object is deleted, and the answer is null.
  KyDbObjectId addNewObject(KyDbObjectId owner, KyRxObject* object, QvCoordinateObjectData* record);

 private:
  // Which records of one object the next blob will have. Each is given by a number that says where it comes
  // among all records; 0 for none.
  struct Change {
    QvKeptId object;
    uint64_t added = 0, edited[2] = {}, revived = 0, refers = 0;
  };
  struct Outgoing {
    uint64_t sequence;
    const KyDbObject* object;
    QvCoordinateObjectData::Kind kind;
  };
  using Changes = std::unordered_map<KyDbObjectId, Change>;

  void added(KyDbObjectId id) override { InAdd(id); }
  void edited(KyDbObjectId id) override { InEdit(id); }
  void revived(KyDbObjectId id) override {
    if (isOperate()) revived_.insert_or_assign(id, QvKeptId(id));
  }
  void clear() override { Clear(); }

  // Sending: defined in collaboration.cpp.
  Change& entryOf(KyDbObjectId id);
  Change* changeOf(KyDbObjectId id);
  void finishDimensions();
  void addRevived();
  void addReferrers(const std::unordered_set<KyDbObjectId>& missed);
  std::vector<Outgoing> sortOutChanges();
  void addNamedObjects(std::vector<Outgoing>& records, const std::vector<KyDbObjectId>& named);
  void pack(std::vector<Outgoing>& records, QvDataArchiveBase& archive);
  void packRecord(const Outgoing& record, QvDataArchiveBase& archive, QvCooperateDwgFiler& filer);
  void getDictionaryAddName(const KyDbObject* object, QvStringA* key);

  // Receiving: defined in collaboration_apply.cpp.
  KyDbObjectId find(std::string_view handle) const;
  void makeNewObjects(std::pmr::vector<QvCoordinateObjectData>& records);
  // As `addNewObject`, but an object that isn't taken stays the caller's. `object` becomes null when it is
  // taken.
  KyDbObjectId addNewObjectImp(KyDbObject* owner, KyDbHandle& handle, KyRxObject*& object,
                               QvCoordinateObjectData* record);
  KyDbObjectId targetOf(const QvCoordinateObjectData& record, bool isOwn, QvOnTimerInfo* info);
  bool makesSense(const QvCoordinateObjectData& edit, const KyDbObject& object);
  bool fileIn(const QvCoordinateObjectData& record, KyDbObject& object, bool* hasLostReference = nullptr);
  bool apply(const QvCoordinateObjectData& record, KyDbObjectId id);
  bool isUnchanged(KyDbObjectId id) const;
  bool restoreReferences();
  QvDocArx* getDoc() const;

  KyDbDatabase& database_;
  uint64_t workId_ = 0, userId_ = 0, opCounter_ = 0;
  Changes changes_;
  // Objects that were added and erased again before any blob had them. They are sent only when they are
  // brought back, or when another record refers to them.
  Changes unsent_;
  std::map<KyDbObjectId, QvKeptId> revived_;  // since the last blob
  // The data of the last records that refer to objects which this copy lacks. These may come back.
  std::unordered_map<KyDbHandle, std::string> incomplete_;
};

// While it lives, changes of a drawing go into no blob. Undo still records them; `QvNoRecording` stops both.
class CTempNoRecordCoordinateObjectData {
 public:
  explicit CTempNoRecordCoordinateObjectData(KyDbDatabase* database)
      : drawing_(*database->GetInteriorData()), wasEnabled_(drawing_.share().setEnabled(false)) {}
  ~CTempNoRecordCoordinateObjectData() { drawing_.share().setEnabled(wasEnabled_); }
  CTempNoRecordCoordinateObjectData(const CTempNoRecordCoordinateObjectData&) = delete;
  CTempNoRecordCoordinateObjectData& operator=(const CTempNoRecordCoordinateObjectData&) = delete;

 private:
  KyDbDatabaseImp& drawing_;
  bool wasEnabled_;
};

using QvIdListCooperateDirectWriteObject = QvIdListDirectWriteObject;

// Gives a `QvCoordinateControl` to each drawing that is made from now on.
void installCollaboration();
