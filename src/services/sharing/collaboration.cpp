#include "services/sharing/collaboration.h"

#include <algorithm>
#include <unordered_set>

#include "database/ids/share_marks.h"
#include "database/objects/dictionary.h"
#include "database/objects/dictionary_entry.h"
#include "database/objects/generated_name.h"
#include "database/objects/writable.h"
#include "database/tables/live_entities.h"
#include "dimension/kinds/dimension.h"
#include "dimension/layout/block_ownership.h"
#include "entities/blocks/block_reference.h"
#include "entities/extensions/custom_entity.h"
#include "entities/hatches/hatch.h"
#include "entities/polylines/polyline.h"
#include "services/sharing/change_filer.h"
#include "services/sharing/coordinate_log.h"

namespace {

using Record = QvCoordinateObjectData;

constexpr uint32_t kGrowStep = 20;

// Whether collaborators have the object too. They don't know the drawing itself, which has no handle, nor
// objects that are in no file, which each copy makes for itself.
bool isShared(KyDbObjectId id) {
  return id.isValid() && !id.record()->has(QvIdRecord::kRunTime) && !id.peek()->imp()->handle().isNull();
}

// What the object owns, erased or not, and the generated block that it shows: files leave such a block out
// while nothing shows it.
std::vector<KyDbObjectId> partsOf(const KyDbObject& object) {
  std::vector<KyDbObjectId> parts{object.extensionDictionary()};
  KyDbObjectId shown;
  if (const auto* dictionary = KyDbDictionary::cast(&object)) {
    for (const auto& [place, entry] : dictionary->getDictionaryImp()->entries) parts.push_back(entry.id);
  } else if (const auto* reference = KyDbBlockReference::cast(&object)) {
    const std::vector<KyDbObjectId>& attributes = reference->attributes().ids();
    parts.insert(parts.end(), attributes.begin(), attributes.end());
    shown = reference->blockTableRecord();
  } else if (const auto* dimension = KyDbDimension::cast(&object)) {
    shown = dimension->dimBlockId();
  }
  const auto* block = peekAs<KyDbBlockTableRecord>(shown);
  if (block && isGeneratedBlockName(block->name())) parts.push_back(shown);
  for (const KyDbEntity& entity :
       QvLiveEntities(KyDbBlockTableRecord::cast(&object), QvLiveEntities::kOldestFirst))
    parts.push_back(entity.objectId());
  return parts;
}

// Writes the ids of all objects to which this one refers. Polylines and hatches may have many points, but
// refer only to what all entities do.
void writeReferences(const KyDbObject& object, QvCooperateDwgFiler& filer) {
  const bool isLong = object.isA() == KyDbPolyline::desc() || object.isA() == KyDbHatch::desc();
  isLong ? object.KyDbObject::dwgOutFields(&filer) : object.dwgOut(&filer);
}

void patch(QvDataArchiveBase& archive, uint32_t position, uint32_t value) {
  if (!archive.hasFailed()) std::memcpy(archive.pointerAt(position), &value, sizeof value);
}

}  // namespace

bool QvCoordinateControl::Clear() {
  changes_.clear();
  unsent_.clear();
  revived_.clear();
  incomplete_.clear();
  return true;
}

// The entry of an object in `changes_`, made if need be.
QvCoordinateControl::Change& QvCoordinateControl::entryOf(KyDbObjectId id) {
  Change& change = changes_[id];
  if (change.object != QvKeptId(id)) change = {.object = QvKeptId(id)};
  return change;
}

// The same for one that has changed here. Null when its changes aren't to be sent.
QvCoordinateControl::Change* QvCoordinateControl::changeOf(KyDbObjectId id) {
  if (!isOperate() || !isShared(id)) return nullptr;
  id.record()->set(QvIdRecord::kFromShare, false);
  incomplete_.erase(id.peek()->imp()->handle());
  if (auto waiting = unsent_.extract(id)) changes_.insert(std::move(waiting));
  return &entryOf(id);
}

void QvCoordinateControl::InAdd(const KyDbObjectId& id) {
  // An object that is still new but was sent: a blob was made between its addition and its first close.
  const QvIdRecord* record = id.record();
  if (record && record->has(QvIdRecord::kNew) && (record->shareBits & kSentToPeers)) return InEdit(id);
  Change* change = changeOf(id);
  if (!change || change->added) return;
  change->added = change->edited[0] ? std::exchange(change->edited[0], 0) : AllocOptNum();
}

// Records are written only when a blob is made, with the object as it is then. So further changes of an
// object need no further records: they only move its last one to a later place.
void QvCoordinateControl::InEdit(const KyDbObjectId& id) {
  if (Change* change = changeOf(id))
    change->edited[change->added && change->edited[0] ? 1 : 0] = AllocOptNum();
}

// Lets changed dimensions draw their pictures, which are blocks. Usually they do so when somebody looks, but
// then each copy would make a block of its own.
void QvCoordinateControl::finishDimensions() {
  std::vector<KyDbObjectId> dimensions;
  for (const auto& [id, change] : changes_) {
    if (peekLive<KyDbDimension>(change.object.id())) dimensions.push_back(id);
  }
  std::sort(dimensions.begin(), dimensions.end());
  for (const KyDbObjectId id : dimensions) {
    auto* dimension = peekLive<KyDbDimension>(id);
    if (!dimension) continue;
    KyDbDimensionImp& imp = *dimension->getKyDbDimensionImp();
    imp.updateDimBlock(&database_, dimension, false);
    // The dimension must not reuse this block for its next picture: a collaborator's change may win that
    // still refers to the block as it is now.
    QvDim::shareBlock(dimension->dimBlockId());
  }
}

// Who opened the drawing while an object was erased lacks it, and what belongs to it.
void QvCoordinateControl::addRevived() {
  std::vector<QvKeptId> due;
  for (const auto& revived : std::exchange(revived_, {})) due.push_back(revived.second);
  std::unordered_set<KyDbObjectId> seen, missed;
  for (size_t i = 0; i < due.size(); ++i) {
    const KyDbObjectId id = due[i].id();
    if (id.isObjectEraseSataus() || !seen.insert(id).second) continue;
    if (isShared(id)) {
      Change& change = entryOf(id);
      if (!change.added) {
        change.revived = AllocOptNum();
        missed.insert(id);
      }
    }
    for (const KyDbObjectId part : partsOf(*id.peek())) due.emplace_back(part);
  }
  if (!missed.empty()) addReferrers(missed);
}

// Who lacks an object has also lost the references to it. They hold again once what refers comes as changed.
void QvCoordinateControl::addReferrers(const std::unordered_set<KyDbObjectId>& missed) {
  QvDataArchiveBase nowhere(nullptr, 0, false);  // one for reading drops what is written
  QvCooperateDwgFiler filer(&nowhere, &database_);
  std::vector<KyDbObjectId> named;
  filer.collectIds(&named);
  const auto isMissed = [&](KyDbObjectId id) { return missed.contains(id); };
  const auto addIfItRefers = [&](const KyDbObject& object) {
    named.clear();
    writeReferences(object, filer);
    if (isShared(object.objectId()) && std::ranges::any_of(named, isMissed))
      entryOf(object.objectId()).refers = AllocOptNum();
  };
  const QvIdRecord* each = database_.GetInteriorData()->GetIdList()->first();
  for (; each; each = each->next) {
    // What an erased block holds is in copies that know the block, and must refer rightly once that is back.
    if (!each->has(QvIdRecord::kErased)) addIfItRefers(*each->object);
    for (const KyDbEntity& entity : QvLiveEntities(KyDbBlockTableRecord::cast(each->object)))
      addIfItRefers(entity);
  }
}

std::vector<QvCoordinateControl::Outgoing> QvCoordinateControl::sortOutChanges() {
  std::vector<Outgoing> records;
  records.reserve(changes_.size());
  for (const auto& [key, change] : changes_) {
    const KyDbObjectId id = change.object.id();
    if (!isShared(id)) continue;
    if (change.added && id.isObjectEraseSataus()) {
      unsent_[id] = {.object = change.object, .added = change.added};
      continue;
    }
    if (change.added) records.push_back({change.added, id.peek(), Record::kNew});
    for (const uint64_t sequence : change.edited) {
      if (sequence) records.push_back({sequence, id.peek(), Record::kChanged});
    }
    if (change.revived) records.push_back({change.revived, id.peek(), Record::kRevived});
    if (change.refers && !change.added && !change.edited[0])
      records.push_back({change.refers, id.peek(), Record::kRefers});
  }
  return records;
}

// Adds records for those of the named objects that haven't been sent yet. They go back to `changes_`, so that
// nothing is lost if the blob can't be made.
void QvCoordinateControl::addNamedObjects(std::vector<Outgoing>& records,
                                          const std::vector<KyDbObjectId>& named) {
  for (const KyDbObjectId id : named) {
    auto waiting = unsent_.extract(id);
    if (!waiting || waiting.mapped().object.id() != id) continue;
    records.push_back({waiting.mapped().added, id.peek(), Record::kNew});
    changes_.insert(std::move(waiting));
  }
}

void QvCoordinateControl::getDictionaryAddName(const KyDbObject* object, QvStringA* key) {
  *key = qvKeyOf(*object);
}

void QvCoordinateControl::packRecord(const Outgoing& record, QvDataArchiveBase& archive,
                                     QvCooperateDwgFiler& filer) {
  const KyDbObject& object = *record.object;
  const uint32_t sizePosition = filer.writeSize(0);
  archive.writeUInt8(record.kind);
  filer.writeHandle(object.imp()->handle());
  archive.writeString(object.isA()->name());
  const bool mayBeMissing = Record::isMade(record.kind);
  const KyDbObject* owner = mayBeMissing ? object.ownerId().peek() : nullptr;
  if (mayBeMissing && !owner) logShareError("Qv: getBinData get ownerHandle error");
  owner ? filer.writeHandle(owner->imp()->handle()) : archive.writeString({});
  QvStringA key;
  if (mayBeMissing) getDictionaryAddName(&object, &key);
  archive.writeString(key.bytes());

  const uint32_t start = archive.length();
  if (auto* custom = peekAs<KyDbCustomEntity>(object.objectId())) custom->syncData(true);
  if (object.dwgOut(&filer) != Kyad::eOk && !archive.hasFailed()) {
    logShareError("Qv: getBinData: the fields of " + object.imp()->handle().getString().bytes() +
                  " don't fit a blob");
  }
  patch(archive, sizePosition, archive.length() - start);
}

// Writes the head and all records. Objects in `unsent_` to which these records refer are appended to them.
void QvCoordinateControl::pack(std::vector<Outgoing>& records, QvDataArchiveBase& archive) {
  std::sort(records.begin(), records.end(),
            [](const Outgoing& a, const Outgoing& b) { return a.sequence < b.sequence; });
  const QvChangeBlobHead head{.workId = workId_, .userId = userId_};
  archive.write(&head, sizeof head);
  archive.writeInt32(static_cast<int32_t>(records.size()));

  QvCooperateDwgFiler filer(&archive, &database_);
  std::vector<KyDbObjectId> named;
  filer.collectIds(&named);
  for (size_t i = 0; i < records.size() && !archive.hasFailed(); ++i) {
    named.assign(1, records[i].object->ownerId());
    packRecord(records[i], archive, filer);
    if (!unsent_.empty()) addNamedObjects(records, named);
  }
}

bool QvCoordinateControl::getBinData(void*& data, unsigned int& size, QvOnTimerInfo*) {
  if (!isOperate() || IsEmpty()) return false;
  addRevived();
  finishDimensions();
  std::vector<Outgoing> records = sortOutChanges();
  const size_t known = records.size();
  QvDataArchiveBase archive(0, kGrowStep);
  pack(records, archive);
  if (records.size() > known) {
    // `pack` has appended records, which belong before those that refer to them. Sorts and writes all of them
    // once more.
    std::free(archive.release());
    pack(records, archive);
  }
  if (archive.hasFailed()) {
    logShareError("Qv: getBinData: the changes don't fit a blob");
    return false;
  }

  for (const Outgoing& record : records) {  // what is sent for others' sake alone hasn't changed here
    if (record.kind == Record::kNew || record.kind == Record::kChanged)
      record.object->imp()->record()->shareBits |= kSentToPeers;
  }
  changes_ = Changes();  // unlike `clear` this frees the memory, so that later calls don't walk it
  size = archive.length();
  data = archive.release();
  QvCoordinateLog::Instance().write(QvCoordinateLog::kInfo, "getBinData: object count %u, size %u",
                                    static_cast<unsigned>(records.size()), size);
  return true;
}

QvCoordinateControl* KyDbDatabaseImp::CoordinateControl() const {
  return dynamic_cast<QvCoordinateControl*>(share_.get());
}

void installCollaboration() {
  coreSeams().makeShare = [](KyDbDatabase& database) {
    return std::make_unique<QvCoordinateControl>(&database);
  };
}
