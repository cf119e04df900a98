// The receiving half of `QvCoordinateControl`: applying a blob.
//
// New objects are made first, all of them, and get their owners. Then the fields of new and changed objects
// are filed in, in the order of the records. So a field can refer to an object that comes later in the blob.
//
// A blob may be damaged or malicious. Nothing of it may read outside the blob, leave an object half changed,
// or make the drawing impossible to save.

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

// Reads the head and the frames of all records. None when a record would reach beyond the end of the blob.
std::optional<std::pmr::vector<Record>> readFrame(QvDataArchiveBase& archive, QvChangeBlobHead& head) {
  constexpr uint32_t kShortestRecord = 21;
  archive.read(&head, sizeof head);
  const uint32_t count = archive.readUInt32();
  if (archive.hasFailed() || count > archive.length() / kShortestRecord) return std::nullopt;
  std::pmr::vector<Record> records(count, platform::largePages());
  for (Record& record : records) {
    const uint32_t size = archive.readUInt32();
    record.kind = static_cast<Record::Kind>(archive.readUInt8());
    for (auto* text : {&record.handle, &record.className, &record.ownerHandle, &record.dictionaryKey}) {
      *text = archive.takeString();
    }
    record.data = archive.take(size);
    if (archive.hasFailed()) return std::nullopt;
  }
  return records;
}

// Says that a record is left out. Such a copy differs from the others from then on.
void reportClass(std::string_view className, const char* reason) {
  logShareError("Qv: setBinData: an object of the class " + std::string(className) +
                " is left out: " + reason);
}

// Makes an object of the class. Null when no class of that name can be in a drawing.
KyRxObject* create(std::string_view className) {
  const KyRxClass* itsClass = Qv::ClassDictionaryAt(QvStringA::fromBytes(className));
  const bool fits = itsClass && itsClass->isDerivedFrom(KyDbObject::desc()) &&
                    !itsClass->isDerivedFrom(KyDbDatabase::desc());
  if (!fits) reportClass(className, "this copy lacks the class");
  return fits ? itsClass->create() : nullptr;
}

bool belongsIn(const KyDbSymbolTable& table, const KyDbObject& object) {
  return KyDbSymbolTableRecord::cast(&object) &&
         std::string(table.isA()->name()) + "Record" == object.isA()->name();
}

// Makes `dictionary` the extension dictionary of its owner, unless the owner has one with a lower handle. Two
// people may give an object a dictionary at the same time: then both exist, and by this rule all copies of
// the drawing use the same.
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

// To be called when a record was applied to an object. If that is the extension dictionary of another one, it
// is linked to its owner again: undo may have taken the link away here, and a collaborator has brought the
// dictionary back. It then counts as the collaborator's, so that undo leaves it alone.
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

// Whether a drawing without this object couldn't be saved, or its file couldn't be opened. A blob must not
// erase such an object.
bool isIndispensable(const KyDbObject& object) {
  const KyDbDatabase& database = *object.database();
  const auto ids = {
      database.modelSpace(),        database.modelSpaceLayoutId(), database.namedObjectsDictionaryId(),
      database.groupDictionaryId(), database.layoutDictionaryId(), database.mLStyleDictionaryId()};
  return KyDbSymbolTable::cast(&object) || std::ranges::find(ids, object.objectId()) != ids.end();
}

// Objects are changed by a direct write, which tells nobody. `announceChange` and `reportChange` do before
// and after it what an open for write and its close would do.
void announceChange(KyDbObject& object) {
  object.OnObjectAttributeModiftEvent(KyDb::kChangesDisplay | KyDb::kChangesGeometry);
  object.imp()->Notifymodified();
}

void reportChange(KyDbObject& object, bool isNew) {
  object.imp()->coordinateWriteClose(isNew);
  object.imp()->NotifyobjectClose();
  KyDbDatabaseImp& drawing = *object.database()->GetInteriorData();
  drawing.noteEdit(object.objectId());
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

// The owner may be erased: this blob or a later one may bring it back.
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

// Makes the new objects of a blob, without their fields, and gives them to their owners. An owner may come
// later in the blob than what it owns, such as a block reference whose attributes come first. So an object
// whose owner isn't there yet waits for it.
void QvCoordinateControl::makeNewObjects(std::pmr::vector<Record>& records) {
  std::unordered_map<KyDbHandle, std::vector<Record*>> awaitingOwner;
  std::vector<Record*> due;
  for (Record& next : records) {
    due.assign(Record::isMade(next.kind) ? 1 : 0, &next);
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

bool QvCoordinateControl::fileIn(const Record& record, KyDbObject& object, bool* hasLostReference) {
  QvDataArchiveBase archive(record.data.data(), static_cast<uint32_t>(record.data.size()), false);
  QvCooperateDwgFiler filer(&archive, &database_);
  const Kyad::ErrorStatus status = object.dwgIn(&filer);
  if (hasLostReference) *hasLostReference = filer.hasLostReference();
  if (status == Kyad::eOk && !archive.hasFailed()) return true;
  logShareError("Qv: setBinData: damaged fields of a " + std::string(object.isA()->name()));
  return false;
}

// Whether a changed object can take the fields of a record. They are read into a spare object first, because
// a record may be damaged, and the real object must not be left half changed. A snapshot of the real object
// would protect it too. But that may be large, while trying the record takes no longer than the record is.
bool QvCoordinateControl::makesSense(const Record& edit, const KyDbObject& object) {
  if (edit.className != object.isA()->name()) {
    reportClass(edit.className, "this copy has an object of another class in its place");
    return false;
  }
  const std::unique_ptr<KyRxObject> spare(object.isA()->create());
  if (!spare || !fileIn(edit, static_cast<KyDbObject&>(*spare))) return false;
  const bool erases = !edit.data.starts_with('\0');
  return !erases || !isIndispensable(object);
}

// The object to which a record applies. Null when the record is skipped; `info` gets the reason.
KyDbObjectId QvCoordinateControl::targetOf(const Record& record, bool isOwn, QvOnTimerInfo* info) {
  if (Record::isMade(record.kind)) {
    if (record.kind == Record::kNew && record.isThereAlready && info) info->addRecord(kAddedObjectExists);
    return record.made;
  }
  const KyDbObjectId id = find(record.handle);
  if (id.isNull()) {
    if (info) info->addRecord(kEditedObjectMissing);
    return {};
  }
  // A record that this copy has sent needs to be applied only if a collaborator has overwritten the object
  // since. Otherwise the object still is as the record says, or newer.
  if (isOwn && !id.record()->has(QvIdRecord::kFromShare)) return {};
  if (!makesSense(record, *id.peek())) return {};
  if (record.kind != Record::kRefers) id.record()->set(QvIdRecord::kFromShare, true);
  return id;
}

// Files a record into its object. When `writable` ends, the display learns of the change.
bool QvCoordinateControl::apply(const Record& record, KyDbObjectId id) {
  const QvIdListDirectWriteObject writable(id);
  KyDbObject& object = *writable.GetObjectA();
  announceChange(object);
  bool hasLostReference = false;
  const bool isRead = fileIn(record, object, &hasLostReference);
  if (hasLostReference && isRead) {
    incomplete_[object.imp()->handle()] = record.data;
  } else {
    incomplete_.erase(object.imp()->handle());
  }
  const bool isNew = Record::isMade(record.kind);
  if (!isRead && isNew) object.imp()->erase(true);
  if (auto* custom = KyDbCustomEntity::cast(&object)) custom->syncData(false);
  linkAgain(object);
  reportChange(object, isNew);
  return isRead;
}

// Whether the object is there, and nobody has changed it since this copy was opened.
bool QvCoordinateControl::isUnchanged(KyDbObjectId id) const {
  const QvIdRecord* record = id.record();
  return record && !record->has(QvIdRecord::kFromShare) &&
         !(record->shareBits & (kMadeByPeer | kSentToPeers)) && !changes_.contains(id);
}

// Files the last changes in again whose references were lost, since some of what this copy lacked has come
// back. Answers whether layers are among them.
bool QvCoordinateControl::restoreReferences() {
  bool hasLayers = false;
  for (const auto& [handle, data] : std::exchange(incomplete_, {})) {
    const KyDbObjectId id = QvCooperateDwgFiler::idOf(database_, handle);
    Record change;
    change.data = data;
    if (!id.isNull() && apply(change, id)) hasLayers |= peekAs<KyDbLayerTableRecord>(id) != nullptr;
  }
  return hasLayers;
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
  const bool hasMissed = std::ranges::any_of(
      *records, [](const Record& each) { return each.kind == Record::kRevived && !each.made.isNull(); });
  bool hasApplied = false, hasChangedLayers = hasMissed && restoreReferences();
  for (const Record& record : *records) {
    if (record.kind == Record::kRefers && !(hasMissed && isUnchanged(find(record.handle)))) continue;
    const KyDbObjectId id = targetOf(record, isOwn, info);
    if (id.isNull() || !apply(record, id)) continue;
    hasApplied = true;
    hasChangedLayers |= peekAs<KyDbLayerTableRecord>(id) != nullptr;
  }
  if (hasChangedLayers && getDoc()) database_.GetInteriorData()->window()->makeStale();
  return hasApplied;
}
