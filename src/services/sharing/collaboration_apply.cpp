// The receiving half of `QvCoordinateControl`. A blob may hold anything.
#include <algorithm>
#include <memory>
#include <optional>

#include "database/ids/handle_table.h"
#include "database/ids/share_marks.h"
#include "database/objects/dictionary.h"
#include "database/runtime/class_list.h"
#include "database/tables/block_record.h"
#include "database/tables/layer_record.h"
#include "database/tables/linetype_record.h"
#include "entities/blocks/block_reference.h"
#include "entities/extensions/custom_entity.h"
#include "entities/texts/attribute.h"
#include "platform/large_pages.h"
#include "services/sharing/change_filer.h"
#include "services/sharing/collaboration.h"
#include "services/sharing/coordinate_log.h"
#include "view/document.h"

namespace {

using Record = QvCoordinateObjectData;

// None when anything lies outside the blob.
std::optional<std::pmr::vector<Record>> readFrame(QvDataArchiveBase& archive, QvChangeBlobHead& head) {
  constexpr uint32_t kShortestRecord = 21;
  archive.read(&head, sizeof head);
  const uint32_t count = archive.readUInt32();
  if (archive.hasFailed() || count > archive.length() / kShortestRecord) return std::nullopt;
  std::pmr::vector<Record> records(count, platform::largePages());
  for (Record& record : records) {
    const uint32_t size = archive.readUInt32();
    record.added = archive.readUInt8() != 0;
    for (auto* text : {&record.handle, &record.className, &record.ownerHandle, &record.dictionaryKey}) {
      *text = archive.takeString();
    }
    record.data = archive.take(size);
    if (archive.hasFailed()) return std::nullopt;
  }
  return records;
}

// Null for a name that no class of objects in drawings carries.
KyRxObject* create(std::string_view className) {
  const KyRxClass* itsClass = Qv::ClassDictionaryAt(QvStringA::fromBytes(className));
  const bool fits = itsClass && itsClass->isDerivedFrom(KyDbObject::desc()) &&
                    !itsClass->isDerivedFrom(KyDbDatabase::desc());
  return fits ? itsClass->create() : nullptr;
}

bool belongsIn(const KyDbSymbolTable& table, const KyDbObject& object) {
  return KyDbSymbolTableRecord::cast(&object) &&
         std::string(table.isA()->name()) + "Record" == object.isA()->name();
}

// Two copies may each give an object one at the same time. Then both exist, and all copies prefer the same.
void preferExtensionDictionary(KyDbObject& owner, const KyDbObject& dictionary) {
  const KyDbObjectId present = owner.extensionDictionary();
  if (present.isObjectEraseSataus() || dictionary.imp()->handle() < present.peek()->imp()->handle()) {
    owner.imp()->setExtensionDictionary(dictionary.objectId());
  }
}

Kyad::ErrorStatus addExtensionDictionary(KyDbObject& owner, KyDbObject& dictionary) {
  const Kyad::ErrorStatus status = owner.database()->addKyDbObject(&dictionary);
  if (status != Kyad::eOk) return status;
  dictionary.imp()->setOwner(owner.objectId());
  preferExtensionDictionary(owner, dictionary);
  return Kyad::eOk;
}

// Undo here may have taken the link away, and a peer has brought the dictionary back since. From then on it
// counts as the peer's.
void linkAgain(const KyDbObject& object) {
  KyDbObject* owner = object.ownerId().peek();
  const bool isExtension =
      KyDbDictionary::cast(&object) && owner && !KyDbDictionary::cast(owner) && !KyDbDatabase::cast(owner);
  if (!isExtension || object.isErased()) return;
  object.imp()->record()->shareBits |= kMadeByPeer;
  preferExtensionDictionary(*owner, object);
}

Kyad::ErrorStatus giveTo(KyDbObject& owner, KyDbObject& object, std::string_view key) {
  auto* dictionary = KyDbDictionary::cast(&owner);
  if (object.isA() == KyDbDictionary::desc() && !dictionary) return addExtensionDictionary(owner, object);
  if (auto* block = KyDbBlockTableRecord::cast(&owner))
    return block->appendAcDbEntity(KyDbEntity::cast(&object));
  if (auto* table = KyDbSymbolTable::cast(&owner)) {
    return belongsIn(*table, object) ? table->add(KyDbSymbolTableRecord::cast(&object)) : Kyad::eWrongClass;
  }
  if (auto* reference = KyDbBlockReference::cast(&owner)) {
    return reference->appendAttribute(KyDbAttribute::cast(&object));
  }
  const std::string ownerClass = owner.isA()->name();
  if (!dictionary) {
    logShareError("coordinate addNewObject error,owner object name:" + ownerClass);
    return Kyad::eWrongClass;
  }
  if (key.empty()) logShareError("coordinate addNewObject dict object name empty:" + ownerClass);
  KyDbObjectId id;
  return dictionary->setAt(QvStringA::fromBytes(key), &object, id);
}

// Without these a drawing can't be saved, or its file not be opened.
bool isIndispensable(const KyDbObject& object) {
  const KyDbDatabase& database = *object.database();
  const auto ids = {
      database.modelSpace(),        database.modelSpaceLayoutId(), database.namedObjectsDictionaryId(),
      database.groupDictionaryId(), database.layoutDictionaryId(), database.mLStyleDictionaryId()};
  return KyDbSymbolTable::cast(&object) || std::ranges::find(ids, object.objectId()) != ids.end();
}

// A direct write tells nobody, so these two do what an open and its close would.
void announceChange(KyDbObject& object) {
  object.OnObjectAttributeModiftEvent(KyDb::kChangesDisplay | KyDb::kChangesGeometry);
  object.imp()->Notifymodified();
}

void reportChange(KyDbObject& object, bool isNew) {
  object.imp()->coordinateWriteClose(isNew);
  object.imp()->NotifyobjectClose();
  KyDbDatabaseImp& drawing = *object.database()->GetInteriorData();
  drawing.noteEdit(object.ownerId());
  if (KyDbLayerTableRecord::cast(&object)) drawing.SetLayerState(true);
  if (KyDbLinetypeTableRecord::cast(&object)) drawing.SetLineTypeState(true);
}

}  // namespace

KyDbObjectId QvCoordinateControl::find(std::string_view handle) const {
  return QvCooperateDwgFiler::idOf(database_, QvCooperateDwgFiler::handleOf(handle));
}

QvDocArx* QvCoordinateControl::getDoc() const { return documentOf(database_); }

KyDbObjectId QvCoordinateControl::addNewObjectImp(KyDbObject* owner, KyDbHandle& handle, KyRxObject*& object,
                                                  Record* record) {
  KyDbObject* made = KyDbObject::cast(object);
  if (!made) return {};
  made->imp()->setAcDbHandle(handle);
  if (giveTo(*owner, *made, record->dictionaryKey) != Kyad::eOk) return {};
  object = nullptr;
  made->imp()->record()->shareBits |= kMadeByPeer;
  made->close();
  return made->objectId();
}

// An erased owner takes it too: this blob or a later one may revive the owner.
KyDbObjectId QvCoordinateControl::addNewObject(KyDbObjectId owner, KyRxObject* object, Record* record) {
  const QvIdListDirectWriteObject writable(owner);
  KyDbHandle handle = QvCooperateDwgFiler::handleOf(record->handle);
  KyDbObjectId id;
  if (!QvCooperateDwgFiler::idOf(database_, handle).isNull()) {
    logShareError("Qv:addNewObject handle clash");
  } else if (writable.GetObjectA() && !handle.isNull() && handle.value() != KyDbHandleTable::kShared) {
    id = addNewObjectImp(writable.GetObjectA(), handle, object, record);
  }
  delete object;
  if (id.isNull()) return id;
  QvCoordinateLog::Instance().write(QvCoordinateLog::kInfo, "addNewObject: handle %.*s, class %s",
                                    static_cast<int>(record->handle.size()), record->handle.data(),
                                    id.peek()->isA()->name());
  return id;
}

// All of them before any fields are read, since those may name an object that comes later. So may the owner:
// the attributes of a copied reference are there before it is.
void QvCoordinateControl::makeNewObjects(std::pmr::vector<Record>& records) {
  std::unordered_map<KyDbHandle, std::vector<Record*>> awaitingOwner;
  std::vector<Record*> due;
  for (Record& next : records) {
    due.assign(next.added ? 1 : 0, &next);
    for (size_t i = 0; i < due.size(); ++i) {
      Record& record = *due[i];
      record.isThereAlready = !find(record.handle).isNull();
      if (record.isThereAlready) continue;
      const KyDbObjectId owner = find(record.ownerHandle);
      if (owner.isNull()) {
        awaitingOwner[QvCooperateDwgFiler::handleOf(record.ownerHandle)].push_back(&record);
        continue;
      }
      if (KyRxObject* object = create(record.className)) record.made = addNewObject(owner, object, &record);
      if (record.made.isNull()) continue;
      if (const auto owned = awaitingOwner.extract(record.made.peek()->imp()->handle())) {
        due.insert(due.end(), owned.mapped().begin(), owned.mapped().end());
      }
    }
  }
  for (const auto& [owner, orphans] : awaitingOwner) {
    for (size_t i = 0; i < orphans.size(); ++i) logShareError("Qv: setBinData get ownerHandle error");
  }
}

bool QvCoordinateControl::fileIn(const Record& record, KyDbObject& object) {
  QvDataArchiveBase archive(record.data.data(), static_cast<uint32_t>(record.data.size()), false);
  QvCooperateDwgFiler filer(&archive, &database_);
  if (object.dwgIn(&filer) == Kyad::eOk && !archive.hasFailed()) return true;
  logShareError("Qv: setBinData: damaged fields of a " + std::string(object.isA()->name()));
  return false;
}

// The fields are tried on a spare object. Unlike a snapshot of the real one, that costs no more than the
// record is long.
bool QvCoordinateControl::makesSense(const Record& edit, const KyDbObject& object) {
  if (edit.className != object.isA()->name()) return false;
  const std::unique_ptr<KyRxObject> spare(object.isA()->create());
  if (!spare || !fileIn(edit, static_cast<KyDbObject&>(*spare))) return false;
  const bool erases = !edit.data.starts_with('\0');
  return !erases || !isIndispensable(object);
}

// Null for a record that is skipped.
KyDbObjectId QvCoordinateControl::targetOf(const Record& record, bool isOwn, QvOnTimerInfo* info) {
  if (record.added) {
    if (record.isThereAlready && info) info->addRecord(kAddedObjectExists);
    return record.made;
  }
  const KyDbObjectId id = find(record.handle);
  if (id.isNull()) {
    if (info) info->addRecord(kEditedObjectMissing);
    return {};
  }
  // The drawing's own change is still there, or a newer one, unless a peer's has come since.
  if (isOwn && !id.record()->has(QvIdRecord::kFromShare)) return {};
  if (!makesSense(record, *id.peek())) return {};
  id.record()->set(QvIdRecord::kFromShare, true);
  return id;
}

// Its end tells the display.
bool QvCoordinateControl::apply(const Record& record, KyDbObjectId id) {
  const QvIdListDirectWriteObject writable(id);
  KyDbObject& object = *writable.GetObjectA();
  announceChange(object);
  const bool isRead = fileIn(record, object);
  if (!isRead && record.added) object.imp()->erase(true);
  if (auto* custom = KyDbCustomEntity::cast(&object)) custom->syncData(false);
  linkAgain(object);
  reportChange(object, record.added);
  return isRead;
}

int QvCoordinateControl::setBinData(const void* data, unsigned int size, QvOnTimerInfo* info) {
  if (!isOperate()) return 0;
  QvDataArchiveBase archive(data, size, false);
  QvChangeBlobHead head;
  std::optional<std::pmr::vector<Record>> records = readFrame(archive, head);
  if (!records) {
    logShareError("Qv: setBinData: the blob ends before its records do");
    return 0;
  }

  const QvNoRecording unrecorded(&database_);
  const CDisableSetDefValForAddObject asTheyAre;
  const QvTempForbiddenAutoKyDbTextAdjustAlignment whereTheyAre;
  const bool isOwn = head.workId == workId_ && head.userId == userId_;
  if (!isOwn) makeNewObjects(*records);
  bool hasApplied = false, hasChangedLayers = false;
  for (const Record& record : *records) {
    const KyDbObjectId id = targetOf(record, isOwn, info);
    if (id.isNull() || !apply(record, id)) continue;
    hasApplied = true;
    hasChangedLayers |= peekAs<KyDbLayerTableRecord>(id) != nullptr;
  }
  if (hasChangedLayers && getDoc()) database_.GetInteriorData()->window()->makeStale();
  return hasApplied;
}
