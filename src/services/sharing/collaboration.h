#pragma once

#include <cstdint>
#include <memory_resource>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "database/drawing/database.h"
#include "database/drawing/guards.h"
#include "foundation/timer_info.h"
#include "services/sharing/change_archive.h"

class QvCooperateDwgFiler;
class QvDocArx;

// A change blob is this head, a count of four bytes, and that many records. Each has the size of its data, a
// byte that is 1 for a new object, four texts (handle, class, and of a new object its owner's handle and its
// key in a dictionary), and the data: all that the object files.
#pragma pack(push, 1)
struct QvChangeBlobHead {
  uint64_t workId = 0, userId = 0;  // of the sender
  uint8_t unused[34] = {};
  uint64_t version = 1;
  uint8_t unusedEnd[3] = {};
};
#pragma pack(pop)
static_assert(sizeof(QvChangeBlobHead) == 61);

// One record of a blob that is being applied. Its texts and its data lie in the blob.
struct QvCoordinateObjectData {
  bool added = false;
  std::string_view handle, className, ownerHandle, dictionaryKey, data;
  KyDbObjectId made;            // the object of an added record, once it stands in the drawing
  bool isThereAlready = false;  // an added one
};

// Keeps copies of one drawing in step: it gathers what was added and changed here into blobs, and applies
// those of the other copies. It does nothing until it is enabled and has both ids.
class QvCoordinateControl : public ChangeShare {
 public:
  // What `setBinData` tells the host of records that it skipped.
  enum Code : uint32_t { kAddedObjectExists = 73, kEditedObjectMissing = 74 };

  explicit QvCoordinateControl(KyDbDatabase* database) : database_(*database) {}

  void setEnable(bool on) { setEnabled(on); }
  bool IsEnable() const { return enabled(); }
  void setWrokId(uint64_t id) { workId_ = id; }
  void setUserId(uint64_t id) { userId_ = id; }
  bool isOperate() const { return enabled() && workId_ != 0 && userId_ != 0; }

  // Whether nothing has happened since the last blob.
  bool IsEmpty() const { return changes_.empty(); }
  bool Clear();
  uint64_t AllocOptNum() { return ++opCounter_; }
  void InAdd(const KyDbObjectId& id);
  void InEdit(const KyDbObjectId& id);

  // All changes since the last blob, which are forgotten then. The caller releases `data` with `free`. False,
  // and nothing forgotten, when there are none or no memory holds them.
  bool getBinData(void*& data, unsigned int& size, QvOnTimerInfo* info = nullptr);
  // Applies a blob, which stays the caller's. 1 when any of its records was applied, else 0. The drawing's
  // own blobs must come here too, in their place among the others: they restore what earlier ones overwrote.
  int setBinData(const void* data, unsigned int size, QvOnTimerInfo* info = nullptr);

 protected:
  // Gives the object to its owner under the record's handle, or deletes it. Null when it wasn't added.
  KyDbObjectId addNewObject(KyDbObjectId owner, KyRxObject* object, QvCoordinateObjectData* record);

 private:
  // The records of one object, each by its place in the sequence; 0 for none.
  struct Change {
    QvKeptId object;
    uint64_t added = 0, edited[2] = {};
  };
  struct Outgoing {
    uint64_t sequence;
    const KyDbObject* object;
    bool added;
  };
  using Changes = std::unordered_map<KyDbObjectId, Change>;

  void added(KyDbObjectId id) override { InAdd(id); }
  void edited(KyDbObjectId id) override { InEdit(id); }
  void clear() override { Clear(); }

  // Sending, in collaboration.cpp.
  Change* changeOf(KyDbObjectId id);
  void finishDimensions();
  std::vector<Outgoing> sortOutChanges();
  void addNamedObjects(std::vector<Outgoing>& records, const std::vector<KyDbObjectId>& named);
  void pack(std::vector<Outgoing>& records, QvDataArchiveBase& archive);
  void packRecord(const Outgoing& record, QvDataArchiveBase& archive, QvCooperateDwgFiler& filer);
  void getDictionaryAddName(const KyDbObject* object, QvStringA* key);

  // Receiving, in collaboration_apply.cpp.
  KyDbObjectId find(std::string_view handle) const;
  void makeNewObjects(std::pmr::vector<QvCoordinateObjectData>& records);
  // `object` becomes null when the drawing takes it.
  KyDbObjectId addNewObjectImp(KyDbObject* owner, KyDbHandle& handle, KyRxObject*& object,
                               QvCoordinateObjectData* record);
  KyDbObjectId targetOf(const QvCoordinateObjectData& record, bool isOwn, QvOnTimerInfo* info);
  bool makesSense(const QvCoordinateObjectData& edit, const KyDbObject& object);
  bool fileIn(const QvCoordinateObjectData& record, KyDbObject& object);
  bool apply(const QvCoordinateObjectData& record, KyDbObjectId id);
  QvDocArx* getDoc() const;

  KyDbDatabase& database_;
  uint64_t workId_ = 0, userId_ = 0, opCounter_ = 0;
  Changes changes_;
  // Added and erased again before any blob had them. They go out when they are revived, or named by a record.
  Changes unsent_;
};

// What changes meanwhile goes into no blob. Undo still hears of it; `QvNoRecording` stops both.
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

// Gives each drawing that is made from now on its control.
void installCollaboration();
