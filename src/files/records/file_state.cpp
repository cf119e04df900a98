/*
 * Keeps what must outlast a single record: the first failure, the depth of nesting, the map from
 * words to objects, and work that has to wait. While records are read, references, extended data
 * and xrecord data pile up here with their words. `finish` then turns the words into ids and hands
 * the data to the objects. It moves each list out of its member first, so that a second call finds
 * nothing to do.
 */
#include "files/records/file_state.h"

#include <algorithm>

#include "database/ids/handle_table.h"
#include "database/objects/entity.h"
#include "database/objects/object_pointer.h"
#include "database/objects/xrecord.h"

namespace {

constexpr int kDeepest = 256;

}  // namespace

Kyad::ErrorStatus QvFileState::fail(Kyad::ErrorStatus status, const std::string& reason) {
  // A later failure gives back its own status but leaves the first status and its text untouched.
  if (status_ != Kyad::eOk) return status;
  status_ = status;
  failure_ = std::string(section) + ", byte " + std::to_string(stream->tell());
  KyDbHandle handle;
  if (object) object->getAcDbHandle(handle);
  if (!handle.isNull()) failure_ += ", object " + handle.getString().bytes();
  failure_ += ": " + reason;
  return status;
}

Kyad::ErrorStatus QvFileNesting::status() const {
  // The object being handled is counted too: 256 in each other pass, and the 257th fails.
  if (file_.depth_ <= kDeepest) return Kyad::eOk;
  return file_.fail(Kyad::eDataShort, "objects stand more than 256 deep in each other");
}

// Null ids give 0 in both modes. With handles, so do ids without an object in memory and objects
// of another drawing.
uint64_t QvFileWrite::wordOf(KyDbObjectId id) const {
  const QvIdRecord* record = id.record();
  if (!record) return 0;
  if (words_ == QvFileWords::kSlots) return QvIdRange::slotOf(record);
  // A handle of another drawing would mean a different object here.
  const bool isOurs = record->object && record->object->database() == &database;
  return isOurs ? record->object->imp()->handle().value() : 0;
}

// Files of the version 2 have the same fields as those of the version 1.
QvFileRead::QvFileRead(KyDbDatabase& database, QvStream& stream, const QvFileHead& head, uint32_t size)
    : QvFileState(database, stream),
      formatRevision(head.formatRevision),
      entityFileVersion(head.entityFileVersion == 2 ? 1 : head.entityFileVersion),
      ids_(size) {}

void QvFileRead::add(uint64_t word, KyDbHandle handle, KyDbObjectId id) {
  ids_.add(word, id);
  // The file's handle may be taken in this drawing. The object is then noted under the handle from
  // the file, so that references by handle still reach it.
  if (!handle.isNull() && id.peek()->imp()->handle() != handle) movedHandles_.emplace(handle.value(), id);
}

uint32_t QvFileRead::indexSize(uint64_t word) {
  const auto byWord = [](const QvFileIndexEntry& a, const QvFileIndexEntry& b) { return a.word < b.word; };
  if (readIndex) {
    // The function is emptied before it is called, so the index is read only once, even if it
    // comes back empty.
    index_ = std::exchange(readIndex, nullptr)();
    // With a stable sort the first of several entries with the same word is the one that is found
    // below.
    std::stable_sort(index_.begin(), index_.end(), byWord);
  }
  const QvFileIndexEntry wanted{.word = word};
  const auto found = std::lower_bound(index_.begin(), index_.end(), wanted, byWord);
  return word != 0 && found != index_.end() && found->word == word ? found->length : 0;
}

void QvFileRead::keepReferences(Reference kind, KyDbObjectId object, const Words& words) {
  if (object.isNull()) return;
  References& references = references_[kind];
  references.words.insert(references.words.end(), words.begin(), words.end());
  // Only the number of words is kept with the object. Two objects with 2 and 3 references share a
  // list of 5 words, so both lists must grow in the same order.
  references.objects.emplace_back(object, words.size());
}

void QvFileRead::addExtendedData(KyDbObjectId object, QvExtendedData data) {
  extendedData_.emplace_back(object, std::move(data));
}
void QvFileRead::addXrecordData(KyDbObjectId xrecord, QvResbufChain data) {
  xrecordData_.emplace_back(xrecord, std::move(data));
}

// Must run once on each chain, since a second run would take the new ids for words.
void QvFileRead::applyIds(resbuf* chain) const {
  for (resbuf* node = chain; node; node = node->next) {
    const QvNodeValue kind = qvNodeValue(node->type);
    // The word is looked up before the call writes the name into the same node.
    if (kind == QvNodeValue::kName) Qv::kydbGetAdsName(node->value.name, idOf(node->value.id.word));
    if (kind == QvNodeValue::kId) node->value.id.word = idOf(node->value.id.word).asOldId();
  }
}

KyDbObjectId QvFileRead::idOf(Reference kind, uint64_t word) const {
  // These words are handles from the file. Moved objects come first, because the drawing's own
  // table may have another object under that handle.
  if (kind != kFieldsByHandle) return idOf(word);
  const auto moved = movedHandles_.find(word);
  if (moved != movedHandles_.end()) return moved->second;
  return database.GetInteriorData()->getHandleTable()->findObjectId(KyDbHandle(word));
}

void QvFileRead::giveReferences(Reference kind) {
  const References references = std::exchange(references_[kind], {});
  const uint64_t* word = references.words.data();
  for (const auto& [id, count] : references.objects) {
    KyArray<KyDbObjectId> ids;
    // Runs even if the object can't be opened below. Otherwise `word` would stay behind, and the
    // next object would get the references of this one.
    for (size_t i = 0; i < count; ++i) ids.append(idOf(kind, *word++));
    const QvIdListDirectWriteObject writable(id);
    KyDbObject* object = writable.GetObjectA();
    if (!object) continue;
    if (kind == kFileList) {
      static_cast<KyDbEntity*>(object)->SetInnerFileListId({ids.begin(), ids.end()});
    } else {
      replaceReferences(*object, ids);
    }
  }
}

void QvFileRead::finish() {
  for (const Reference kind : {kFileList, kFieldsByWord, kFieldsByHandle}) giveReferences(kind);
  for (auto& [id, data] : std::exchange(extendedData_, {})) {
    // The words are replaced while the data is still here, as it is moved into the object
    // afterwards.
    for (const auto& [application, chain] : data) applyIds(chain.get());
    const QvIdListDirectWriteObject writable(id);
    if (KyDbObject* object = writable.GetObjectA()) object->SetInnerExData(std::move(data));
  }
  for (auto& [id, data] : std::exchange(xrecordData_, {})) {
    applyIds(data.get());
    const QvIdListDirectWriteObject writable(id);
    // The xrecord takes over the chain. If there is no xrecord, `data` keeps it and frees it.
    if (auto* xrecord = KyDbXrecord::cast(writable.GetObjectA())) xrecord->SetInnerData(data.release());
  }
  // Erasing comes last, since the steps above may still have to open these objects.
  for (const KyDbObjectId id : std::exchange(toErase_, {})) {
    const KyDbObjectPointer<KyDbObject> object(id, KyDb::kForWrite);
    if (object) object->erase();
  }
}
