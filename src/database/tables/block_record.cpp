/*
 * Implements blocks as lists of entities, and the iterators that walk them. The public record
 * mostly checks write access and forwards to `KyDbBlockTableRecordImp`, which owns the id list and
 * the block's properties. New entities come in through `appendAcDbEntity`, which registers them
 * with the drawing, numbers them for drawing order and tells `boxes_`. Changes that affect the
 * boxes of others, such as a new origin or an erasure, are reported to the drawing as edits.
 * Iterators keep ids instead of pointers and look up the block and the entity at each use.
 */
#include "database/tables/block_record.h"

#include <utility>

#include "database/objects/entity.h"
#include "database/objects/id_mapping.h"
#include "database/runtime/globals.h"
#include "database/tables/layer_record.h"
#include "database/tables/live_entities.h"
#include "database/values/filed_list.h"
#include "foundation/file_type.h"

KyDbBlockTableRecord::KyDbBlockTableRecord()
    : KyDbSymbolTableRecord(std::make_unique<KyDbBlockTableRecordImp>()) {}

Kyad::ErrorStatus KyDbBlockTableRecord::appendAcDbEntity(KyDbEntity* entity) {
  KyDbObjectId id;
  return appendAcDbEntity(id, entity);
}

Kyad::ErrorStatus KyDbBlockTableRecord::appendAcDbEntity(KyDbObjectId& id, KyDbEntity* entity) {
  assertWriteEnabledEx(0, true);
  return blockImp()->appendAcDbEntity(id, entity);
}

Kyad::ErrorStatus KyDbBlockTableRecord::getGeomExtents(KyDbExtents& extents, bool useCache) const {
  return blockImp()->getGeomExtents(extents, useCache);
}

// Both ends start at 0, so the range includes it: numbers from 3 to 7 give 0 to 7, and an empty
// block gives 0 and 0.
Kyad::ErrorStatus KyDbBlockTableRecord::getMinMaxDrawOrder(double& min, double& max) const {
  min = max = 0;
  for (const KyDbEntity& entity : QvLiveEntities(this)) {
    min = std::min<double>(min, entity.DrawOrder());
    max = std::max<double>(max, entity.DrawOrder());
  }
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbBlockTableRecord::setOrigin(const KyGePoint3d& origin) {
  assertWriteEnabled();
  blockImp()->setOrigin(origin);
  return Kyad::eOk;
}

// Erasing a block changes the boxes of its references, and dimensions that have it for an arrowhead. What
// only a dimension shows is none.
void KyDbBlockTableRecord::erased(const KyDbObject*, bool) {
  const QvDimensionUse& use = blockImp()->dimensionUse;
  if (!use.wasNamed || use.wasReferenced) noteStyleEdit();
  if (database()) database()->GetInteriorData()->noteEdit(objectId());
}

Kyad::ErrorStatus KyDbBlockTableRecord::setPathName(const char* path) {
  assertWriteEnabled();
  return blockImp()->setPathName(path);
}

// A block that the mapping has already is not cloned twice: the answer is eOk and `clone` stays as
// it was. The block is entered in `reachedBlocks` before the base class does the cloning.
Kyad::ErrorStatus KyDbBlockTableRecord::deepClone(KyDbObject*& clone, KyDbCloneIdMapping& mapping) const {
  if (mapping.contains(objectId())) return Kyad::eOk;
  mapping.reachedBlocks.insert(objectId());
  return KyDbSymbolTableRecord::deepClone(clone, mapping);
}

Kyad::ErrorStatus KyDbBlockTableRecordImp::appendAcDbEntity(KyDbEntity* entity) {
  KyDbObjectId id;
  return appendAcDbEntity(id, entity);
}

// The checks and `addKyDbObject` come first, since the steps after them change the entity and must
// not touch one that was refused. They also rely on a drawing being there.
Kyad::ErrorStatus KyDbBlockTableRecordImp::appendAcDbEntity(KyDbObjectId& id, KyDbEntity* entity) {
  if (!entity) return Kyad::eInvalidInput;
  if (!database()) return Kyad::eNoDatabase;
  if (!entities_) entities_ = std::make_unique<QvIdList>(database()->GetInteriorData()->records());
  const Kyad::ErrorStatus status = database()->addKyDbObject(id, entity, entities_.get());
  if (status != Kyad::eOk) return status;

  entity->imp()->setOwnerId(objectId(), database());
  numberDrawOrder(*entity->entityImp());
  static QvLaterClass dimension("KyDbDimension");
  dimensionUse.holdsDimensions |= dimension.includes(*entity);
  // Fills in the current layer only where the entity brought none and the application hasn't asked
  // for defaults on adding.
  if (!getArxData().defaultsOnAdd && entity->layerId().isNull()) entity->setLayer(database()->clayer());
  // Comes last, when the entity has its id, owner and layer.
  boxes_.noteArrival(id);
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbBlockTableRecordImp::newIterator(KyDbBlockTableRecordIterator*& iterator,
                                                       bool atBeginning, bool skipErased) const {
  // The cast relies on this implementation belonging to a `KyDbBlockTableRecord`.
  iterator = new KyDbBlockTableRecordIterator(*static_cast<const KyDbBlockTableRecord*>(object()));
  iterator->start(atBeginning, skipErased);
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbBlockTableRecordImp::NewExternalReferenceIterator(
    KyDbBlockTableRecordIterator*& iterator, bool atBeginning, bool skipErased, const char* blockName,
    KyDbDatabase* asking) const {
  // Cleared first, so that the early returns leave the caller with null and not with an old
  // pointer.
  iterator = nullptr;
  if (!asking) asking = database();
  const std::string file = qvNamedFile(pathName_);
  // The other drawing is reached through a window, so a database without one ends in eUnsupported.
  DrawingWindow* window = asking ? asking->GetInteriorData()->window() : nullptr;
  const KyDbDatabase* drawing = window ? window->referencedDrawing(utf8ToAnsi(file + ".qvweb")) : nullptr;
  if (!drawing) return Kyad::eUnsupported;
  const KyDbSymbolTableRecordPointer<KyDbBlockTableRecord> block(blockName ? blockName : "*Model_Space",
                                                                 drawing);
  // `block` is released on return. The iterator can outlive it because it holds ids only.
  return block ? block->newIterator(iterator, atBeginning, skipErased) : Kyad::eUnsupported;
}

// The list is entered at its newest entity, so this walks all of it. The result may be an erased
// entity.
const QvIdRecord* KyDbBlockTableRecordImp::lastEntity() const {
  const QvIdRecord* record = firstEntity();
  while (record && record->next) record = record->next;
  return record;
}

// Counts anew at each call, in time proportional to the list. Keep the result when it is needed in
// a loop.
int32_t KyDbBlockTableRecordImp::Count() const {
  int32_t count = 0;
  for ([[maybe_unused]] const KyDbEntity& entity : QvLiveEntities(this)) ++count;
  return count;
}

// Reads only the records. They lie close together in memory, while the entities don't.
std::vector<KyDbObjectId> KyDbBlockTableRecordImp::entityIds() const {
  std::vector<KyDbObjectId> ids;
  for (const QvIdRecord* record = firstEntity(); record; record = record->next) {
    if (!record->has(QvIdRecord::kErased)) ids.emplace_back(record);
  }
  return ids;
}

KgeBox2d KyDbBlockTableRecordImp::wholeBox() const {
  // What an external reference shows is in another drawing, whose size isn't known here.
  return isFromExternalReference() ? KgeBox2d::everywhere() : boxes_.wholeBox();
}

void KyDbBlockTableRecordImp::setOrigin(const KyGePoint3d& origin) {
  // Setting the same origin again notes no edit, so boxes that were kept stay good.
  const bool moves = origin.x != origin_.x || origin.y != origin_.y || origin.z != origin_.z;
  origin_ = origin;
  if (moves && database()) database()->GetInteriorData()->noteEdit(objectId());
}

// Points into the stored string, so it is good only until the path name changes or the block goes
// away.
Kyad::ErrorStatus KyDbBlockTableRecordImp::pathName(const char*& path) const {
  path = pathName_.c_str();
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbBlockTableRecordImp::setPathName(const char* path) {
  pathName_ = path;
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbBlockTableRecordImp::comments(const char*& text) const {
  text = comments_.c_str();
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbBlockTableRecordImp::setComments(const char* text) {
  comments_ = text;
  return Kyad::eOk;
}

// Reading and writing share this sequence, so its order is the order of the filed data. The origin
// passes through a copy because on reading it has to go through `setOrigin`, which notes the edit.
void KyDbBlockTableRecordImp::fields(QvFields& f) {
  KyGePoint3d origin = origin_;
  f.Point3d(origin);
  if (f.reading()) setOrigin(origin);
  f.StringVar(comments_);
  f.StringVar(pathName_);
  f.As<&QvFields::Int8>(properties_);
  // What follows goes to the undo filer alone. Other filers must not meet these values, on writing
  // or on reading.
  if (f.filer().filerType() != KyDb::kUndoFiler) return;
  f.StringVar(partialCopy.name);
  fileList(f, partialCopy.leftOut, KyDbDwgFiler::Value::kStringVar,
           [&f](QvStringA& layer) { f.StringVar(layer); });
}

KyDbBlockTableRecordIteratorImp::KyDbBlockTableRecordIteratorImp(const KyDbBlockTableRecord& block)
    : block_(block.objectId()) {
  // Counted only if the block can be looked up, the same test that the destructor makes. A block
  // that is gone by then has no count to lower.
  if (this->block()) block.blockImp()->IncrementIteratorCount();
}

KyDbBlockTableRecordIteratorImp::~KyDbBlockTableRecordIteratorImp() {
  if (const KyDbBlockTableRecord* block = this->block()) block->blockImp()->DecrementIteratorCount();
}

const KyDbBlockTableRecord* KyDbBlockTableRecordIteratorImp::block() const {
  return peekAs<KyDbBlockTableRecord>(block_.id());
}

void KyDbBlockTableRecordIteratorImp::start(bool atBeginning, bool skipErased) {
  // With no entity to stand on, `step` begins at an end of the list: the newest entity for
  // `atBeginning`, otherwise the oldest.
  entity_ = QvKeptId();
  step(atBeginning, skipErased);
}

// When the iterator stands on no entity, a step leads to the newest one, or backwards to the oldest.
void KyDbBlockTableRecordIteratorImp::step(bool forward, bool skipErased) {
  const auto next = [forward](const QvIdRecord* record) {
    return forward ? record->next : record->previous();
  };
  const QvIdRecord* record = entity_.id().record();
  if (record) {
    record = next(record);
  } else if (const KyDbBlockTableRecord* block = this->block()) {
    record = forward ? block->blockImp()->firstEntity() : block->blockImp()->lastEntity();
  }
  while (record && skipErased && record->has(QvIdRecord::kErased)) record = next(record);
  entity_ = QvKeptId(KyDbObjectId(record));
}

Kyad::ErrorStatus KyDbBlockTableRecordIteratorImp::seek(KyDbObjectId id) {
  // A null id leaves the iterator where it stands. The failure below happens after the reset and
  // leaves it done.
  if (id.isNull()) return Kyad::eNoObject;
  entity_ = QvKeptId();
  const auto* entity = peekAs<KyDbEntity>(id);
  // Ownership is compared by id, so an entity of another block is refused even if it exists.
  if (!entity || entity->ownerId() != block_.id() || !id.isValid()) return Kyad::eInvalidInput;
  entity_ = QvKeptId(id);
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbBlockTableRecordIteratorImp::getEntityId(KyDbObjectId& id) const {
  // At the end `id` keeps the value that the caller had in it.
  if (done()) return Kyad::eAtEnd;
  id = entity_.id();
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbBlockTableRecordIteratorImp::getEntity(KyDbEntity*& entity, KyDb::OpenMode mode,
                                                             bool openErased) const {
  return done() ? Kyad::eAtEnd : openAs(entity, entity_.id(), mode, openErased);
}

// A null entity becomes a null id, which gives eNoObject and doesn't move the iterator.
Kyad::ErrorStatus KyDbBlockTableRecordIteratorImp::seek(const KyDbEntity* entity) {
  return seek(entity ? entity->objectId() : KyDbObjectId());
}
