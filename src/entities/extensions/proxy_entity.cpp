/*
 * Stands in for an object by showing entities that it owns, and keeps that object's class, filed
 * record and extra data so that they can be handed back. The entity class mostly forwards to its
 * imp, which holds the state. Drawing and measuring go through `shown()`, which falls back on what
 * the record owns when the entity list is empty. The record refers to other objects by handle, and
 * `idOf` turns handles into ids only when asked, which takes a database. Reading and writing share
 * `file`, so the order of the fields is the same both ways.
 */
#include "entities/extensions/proxy_entity.h"

#include <algorithm>
#include <cstdlib>
#include <unordered_map>

#include "database/drawing/database.h"
#include "database/ids/handle_table.h"
#include "database/objects/id_mapping.h"
#include "database/runtime/globals.h"
#include "database/tables/box_measurement.h"
#include "database/tables/box_sources.h"
#include "database/tables/live_entities.h"
#include "database/tables/object_names.h"
#include "database/values/filed_list.h"
#include "display/world/traits.h"

using KrxDbgUtils::objIdToHandle;
using Kyad::ErrorStatus;

namespace {

// At lower versions `file` stops after the two lists of owned entities, on reading as on writing.
constexpr KyDb::KyDbQvEntityFileVersion kFirstVersionWithDrawingData = 12;
constexpr int32_t kDrawingDataVersion = 3;

}  // namespace

KyDbProxyEntity::KyDbProxyEntity() : KyDbEntity(std::make_unique<KyDbProxyEntityImp>()) {}

KyDbProxyEntityImp* KyDbProxyEntity::getProxyEntityImp() const {
  return static_cast<KyDbProxyEntityImp*>(imp());
}

// The entity list is drawn only when the first call answers false. Since the imp always answers
// true, so does this.
bool KyDbProxyEntity::worldDraw(KyGiWorldDraw* draw) {
  return worldDrawForODDrawingEntity(draw, 2, -0.1) || getProxyEntityImp()->worldDraw(draw);
}

ErrorStatus KyDbProxyEntity::getGeomExtents(KyDbExtents& extents, bool useCache) const {
  return getProxyEntityImp()->getGeomExtents(extents, useCache);
}

KgeBox2d KyDbProxyEntity::boxOfShape(const KyGeMatrix2d& toPlane) const {
  return getProxyEntityImp()->wholeBox(toPlane);
}

ErrorStatus KyDbProxyEntity::transformBy(const KyGeMatrix3d& transform) {
  assertWriteEnabled();
  return getProxyEntityImp()->transformBy(transform);
}

ErrorStatus KyDbProxyEntity::explode(QvNewEntities& entities) const {
  const QvBlockWalk stays(*this);
  return getProxyEntityImp()->explode(entities);
}

ErrorStatus KyDbProxyEntity::setSubEntityColor(const KyCmColor& color) {
  assertWriteEnabled();
  return getProxyEntityImp()->setSubEntityColor(color);
}

std::vector<KyDbObjectId> KyDbProxyEntity::GetInnerListId() const {
  return getProxyEntityImp()->GetInnerListId();
}

void KyDbProxyEntity::SetInnerListId(std::vector<KyDbObjectId> ids) {
  getProxyEntityImp()->SetInnerListId(std::move(ids));
}

// The fields of the base class come first in the file. If they fail, the imp is left untouched.
ErrorStatus KyDbProxyEntity::dwgInFields(KyDbDwgFiler* filer) {
  const ErrorStatus status = KyDbEntity::dwgInFields(filer);
  return status == Kyad::eOk ? getProxyEntityImp()->dwgInFields(filer) : status;
}

ErrorStatus KyDbProxyEntity::dwgOutFields(KyDbDwgFiler* filer) const {
  const ErrorStatus status = KyDbEntity::dwgOutFields(filer);
  return status == Kyad::eOk ? getProxyEntityImp()->dwgOutFields(filer) : status;
}

// Brings over what `file` files for undo alone: class, record and data chain. The type isn't
// copied here, because `file` files it for every filer. `source` must be a proxy, as the cast
// doesn't check it.
void KyDbProxyEntity::copyOwnedFrom(const KyDbEntity& source, const CopyAll& copyAll) {
  const KyDbProxyEntityImp& from = *static_cast<const KyDbProxyEntity&>(source).getProxyEntityImp();
  KyDbProxyEntityImp& proxy = *getProxyEntityImp();
  proxy.class_ = from.class_;
  proxy.record_ = from.record_;
  // Each proxy releases its own chain, so the copy needs a duplicate.
  proxy.data_.reset(Qv::DuplicateResBuf(from.GetEntData()));
  proxy.setEntities(copyAll(from.entities_.ids()));
  proxy.ownedByRecord_.assign(copyAll(from.ownedByRecord_.ids()));
}

// Puts the translated references back by position: `eachHandle` visits handles, file list,
// linetype, text style and block in the same order here as in `furtherReferences`. With two
// handles and one file in the list there are six references, and the one at index 3 goes to the
// linetype. The record must therefore have come through `copyOwnedFrom` before. A source without a
// database gives no references, and then every handle becomes null. Without a mapping the copied
// handles stay.
void KyDbProxyEntity::finishCopy(const KyDbEntity& source, const KyDbCloneIdMapping* mapping) {
  if (!mapping) return;
  const std::vector<KyDbObjectId> references = source.furtherReferences();
  auto next = references.begin();
  getProxyEntityImp()->record_.eachHandle([&](KyDbHandle& handle) {
    handle = next == references.end() ? KyDbHandle() : objIdToHandle(mapping->translated(*next++));
  });
}

// Adds one id for each handle, even if nothing is found under it. Skipping one would shift all
// later references in `finishCopy`.
std::vector<KyDbObjectId> KyDbProxyEntity::furtherReferences() const {
  std::vector<KyDbObjectId> ids;
  KyDbProxyEntityImp& proxy = *getProxyEntityImp();
  if (!database()) return ids;
  proxy.record_.eachHandle([&](KyDbHandle handle) { ids.push_back(proxy.idOf(handle)); });
  return ids;
}

KyDbObjectId KyDbProxyEntity::GetInnerId() const {
  return getProxyEntityImp()->idOf(getProxyEntityImp()->record_.block);
}

void KyDbProxyEntity::SetInnerId(KyDbObjectId block) {
  getProxyEntityImp()->keepReference(getProxyEntityImp()->record_.block, block);
}

KyDbObjectId KyDbProxyEntity::linetypeId() const {
  return getProxyEntityImp()->idOf(getProxyEntityImp()->record_.linetype);
}

ErrorStatus KyDbProxyEntity::setLinetype(KyDbObjectId linetype, bool) {
  assertWriteEnabled();
  return getProxyEntityImp()->keepReference(getProxyEntityImp()->record_.linetype, linetype);
}

std::vector<KyDbObjectId> KyDbProxyEntity::GetInnerFileListId() const {
  const KyDbProxyEntityImp& proxy = *getProxyEntityImp();
  std::vector<KyDbObjectId> ids;
  for (const KyDbHandle handle : proxy.record_.fileList) ids.push_back(proxy.idOf(handle));
  return ids;
}

void KyDbProxyEntity::SetInnerFileListId(std::vector<KyDbObjectId> ids) {
  std::vector<KyDbHandle>& list = getProxyEntityImp()->record_.fileList;
  list.clear();
  for (const KyDbObjectId id : ids) list.push_back(objIdToHandle(id));
}

double KyDbProxyEntity::linetypeScale() const {
  const KyDbProxyEntityImp& proxy = *getProxyEntityImp();
  return proxy.GetQvCustomEntityData() ? proxy.linetypeScale_ : KyDbEntity::linetypeScale();
}

// Stored whatever the type is, though `linetypeScale` answers with it only while there is a kept
// record. It is held as a float, so 0.1 comes back as about 0.1000000015.
ErrorStatus KyDbProxyEntity::setLinetypeScale(double scale, bool) {
  return store(getProxyEntityImp()->linetypeScale_, static_cast<float>(scale));
}

KyDb::LineWeight KyDbProxyEntity::lineWeight() const {
  const KyDbProxyEntityImp& proxy = *getProxyEntityImp();
  return proxy.GetQvCustomEntityData() ? static_cast<KyDb::LineWeight>(proxy.lineWeight_)
                                       : KyDbEntity::lineWeight();
}

ErrorStatus KyDbProxyEntity::setLineWeight(KyDb::LineWeight weight, bool) {
  // Refuses what 16 bits can't hold: 40000 would turn into -25536, which differs from it.
  if (weight != static_cast<int16_t>(weight)) return Kyad::eInvalidInput;
  return store(getProxyEntityImp()->lineWeight_, static_cast<int16_t>(weight));
}

KyDbObjectId KyDbProxyEntityImp::idOf(KyDbHandle handle) const {
  return database() ? database()->GetInteriorData()->getHandleTable()->findObjectId(handle) : KyDbObjectId();
}

// Answers eOk for other types too, although nothing is stored then, so a caller can't tell from
// the status whether the reference was taken.
ErrorStatus KyDbProxyEntityImp::keepReference(KyDbHandle& place, KyDbObjectId id) {
  if (type_ == kRecordOfExtension) place = objIdToHandle(id);
  return Kyad::eOk;
}

void KyDbProxyEntity::joinedDrawing() {
  getProxyEntityImp()->entities_.claim();
  getProxyEntityImp()->ownedByRecord_.claim();
}

// Clears the borrowed object pointers before the chain goes, so that releasing it can't reach
// objects that belong to others. `Release` uses this for the proxy's own chain.
int KyDbProxyEntityImp::kyutRelRb(resbuf* chain) {
  for (resbuf* node = chain; node; node = node->next) {
    if (node->type == kObjectValue) node->value.object = nullptr;
  }
  return Qv::kyutRelRb(chain);
}

// The proxy's entities keep their draw order among themselves. They are left out as a block reference would
// leave them out.
bool KyDbProxyEntityImp::worldDraw(KyGiWorldDraw* draw) const {
  KyGiSubEntityTraitsImp* traits = draw->getSubEntityTraitsImp();
  // These are the depths given to the proxy as a whole, and its entities share them out. They are
  // taken before the loop, which overwrites them in the traits.
  const QvDepths whole = traits ? traits->depths() : QvDepths();
  std::unordered_map<KyDbObjectId, size_t> layers;
  // Numbers the entities from the back, starting at 0, since the size is taken before the
  // insertion. Hidden ones count as well.
  for (KyDbObjectId id : qvFromTheBack(shown().ids())) layers.emplace(id, layers.size());
  shown().each([&](KyDbEntity& entity) {
    if (entity.visibility() != KyDb::kVisible || (traits && traits->isLayerFrozen(entity.layerId()))) return;
    draw->subEntityTraits().setFromEntity(&entity);
    // Of three entities the middle one gets part 1 of 3, wherever it stands in the list. The loop
    // follows the list, so only the depth carries the draw order.
    if (traits) traits->setDepths(whole.part(layers[entity.objectId()], layers.size()));
    entity.worldDraw(draw);
  });
  return true;
}

// Answers from the kept box as long as no edit has been counted since it was measured. The read of
// the block table is noted before the cache is asked, so it is noted for a box from the cache too.
ErrorStatus KyDbProxyEntityImp::getGeomExtents(KyDbExtents& extents, bool useCache) {
  const uint32_t edits = database() ? database()->GetInteriorData()->editsSeenBy(objectId()) : 0;
  if (database()) QvBoxSources::noteRead(database()->blockTableId());
  // The exchange stands first so that the new count is stored in any case. With 5 stored and 7
  // seen, the box is dropped and 7 stored; the next call at 7 keeps the box. Without a database
  // there is no count to go by, so the box is measured afresh each time.
  if (std::exchange(editsOfBox_, edits) != edits || !database()) box_.dropExtents();
  const QvBoxMeasurement measurement;
  const ErrorStatus status = box_.ExtentsCache_getGeomExtents(
      extents, useCache, [this](KyDbExtents& box, bool) { return shown().getGeomExtents(box); });
  // A box that was cut short or failed may lack entities, so it must not answer later calls.
  if (measurement.isCutShort() || status != Kyad::eOk) box_.dropExtents();
  return status;
}

ErrorStatus KyDbProxyEntityImp::transformBy(const KyGeMatrix3d& transform) {
  entities_.change([&](KyDbEntity& entity) { qvPlaceCopy(entity, transform); });
  if (tessellatedData()) tessellatedData()->transformBy(transform);
  box_.dropExtents();
  return Kyad::eOk;
}

// Gives out copies, so the proxy keeps its own entities. The caller's list takes each copy over,
// and an entity that can't be cloned is left out without an error.
ErrorStatus KyDbProxyEntityImp::explode(QvNewEntities& entities) const {
  entities_.each([&entities](const KyDbEntity& entity) {
    if (std::unique_ptr<KyDbEntity> copy = qvCloneWithOwned(entity)) entities.append(copy.release());
  });
  return Kyad::eOk;
}

// The box stays, because a colour doesn't change the extents.
ErrorStatus KyDbProxyEntityImp::setSubEntityColor(const KyCmColor& color) {
  entities_.change([&color](KyDbEntity& entity) { entity.setColor(color); });
  return Kyad::eOk;
}

std::vector<KyDbObjectId> KyDbProxyEntityImp::GetInnerListId() const {
  return type_ == kEntities ? entities_.ids() : std::vector<KyDbObjectId>();
}

void KyDbProxyEntityImp::SetInnerListId(std::vector<KyDbObjectId> ids) {
  if (type_ == kEntities) setEntities(std::move(ids));
}

ErrorStatus KyDbProxyEntityImp::dwgInFields(KyDbDwgFiler* filer) {
  // Dropped before reading, so that no old box survives a read that fails halfway.
  box_.dropExtents();
  return file({*filer, QvFields::kRead});
}

ErrorStatus KyDbProxyEntityImp::dwgOutFields(KyDbDwgFiler* filer) { return file({*filer, QvFields::kWrite}); }

// What nobody but undo has to know, since copies get it otherwise.
void KyDbProxyEntityImp::fileKept(QvFields& f) {
  f.String(class_.name);
  f.Int16(class_.number);
  f.Int16(class_.version);
  f.Bool(class_.isEntity);
  // Goes through a plain number so that one function serves both directions. On writing, the
  // handle just gets its own value back.
  const auto fileHandle = [&f](KyDbHandle& handle) {
    uint64_t value = handle.value();
    f.UInt64(value);
    handle.setValue(value);
  };
  fileList(f, record_.handles, KyDbDwgFiler::Value::kUInt64, fileHandle);
  fileList(f, record_.fileList, KyDbDwgFiler::Value::kUInt64, fileHandle);
  for (KyDbHandle* handle : {&record_.linetype, &record_.textStyle, &record_.block}) fileHandle(*handle);
  f.BChunk(record_.fields);
  f.Long(record_.coding.version);
  f.Bool(record_.coding.realsAsFloat);
  f.Bool(record_.coding.pointsAs2d);
  f.BChunk(record_.commonFields);
  // The chain travels as the single entry of a map. The map owns what it holds, so writing puts in
  // a duplicate, and reading releases the entry to the proxy. An empty map means that there was no
  // chain.
  QvExtendedData data;
  if (!f.reading() && data_) data.emplace("", Qv::DuplicateResBuf(data_.get()));
  // After an earlier failure the present chain is left as it is.
  if (f.status() != Kyad::eOk) return;
  f.fail(f.reading() ? f.filer().readXdata(data) : f.filer().writeXdata(data));
  if (f.reading()) data_.reset(data.empty() ? nullptr : data.begin()->second.release());
}

ErrorStatus KyDbProxyEntityImp::file(QvFields f) {
  // The type must come first, because on reading it decides whether a class name follows.
  f.As<&QvFields::Int16>(type_);
  if (type_ == kEntities) f.StringVar(originalClassName_);
  if (f.filer().filerType() == KyDb::kUndoFiler) fileKept(f);
  entities_.fields(f);
  ownedByRecord_.fields(f);
  if (f.status() != Kyad::eOk || f.filer().getEntityFileVersion() < kFirstVersionWithDrawingData)
    return f.status();
  return f.reading() ? getKyDbEntity()->dwgInFieldsForExDrawingEntity(&f.filer(), kDrawingDataVersion)
                     : getKyDbEntity()->dwgOutFieldsForExDrawingEntity(&f.filer(), kDrawingDataVersion);
}

// Changes the type alone. Record and entities stay in place, but `GetInnerListId` and the getter
// of the kept record treat them as absent.
ErrorStatus KyDbProxyEntityImp::SetQvSystemEntityData() {
  type_ = kUnknownObject;
  return Kyad::eOk;
}

void KyDbProxyEntityImp::GetProxyClass(QvStringA& name, int16_t& number) const {
  name = class_.name;
  // A class number of 0 means that none was set; the proxy's own class then lends its number.
  number = class_.number != 0 ? class_.number : KyDbProxyEntity::desc()->GetFileId();
}

// `GetQvCustomEntityData` still answers null until `SetProxyClass` has given a number other than
// 0.
ErrorStatus KyDbProxyEntityImp::SetQvCustomEntityData(Record record, std::vector<KyDbObjectId> entities) {
  type_ = kRecordOfExtension;
  record_ = std::move(record);
  setEntities(std::move(entities));
  return Kyad::eOk;
}

ErrorStatus KyDbProxyEntityImp::SetQvCustomEntityData(const std::vector<KyDbHandle>& handles,
                                                      const std::vector<KyDbObjectId>& entities, void* fields,
                                                      uint32_t size) {
  const auto* bytes = static_cast<const uint8_t*>(fields);
  // Replaces the whole record, so coding, common fields, file list and single references go back
  // to their defaults. Null bytes count as size 0, whatever size is given.
  SetQvCustomEntityData({handles, kds_binary(bytes, bytes + (bytes ? size : 0))}, entities);
  // The bytes have been copied by now. They must come from malloc, as they are freed here.
  std::free(fields);
  return Kyad::eOk;
}

ErrorStatus KyDbProxyEntityImp::GetQvCustomEntityData(std::vector<KyDbHandle>& handles,
                                                      std::vector<KyDbObjectId>& entities, void*& fields,
                                                      uint32_t& size) {
  handles = record_.handles;
  entities = entities_.ids();
  // Points into the record, so it holds only until the record is replaced or the proxy goes.
  fields = record_.fields.data();
  size = static_cast<uint32_t>(record_.fields.size());
  return Kyad::eOk;
}

// Lists set as a whole go through here, because the kept box belongs to the old entities.
void KyDbProxyEntityImp::setEntities(std::vector<KyDbObjectId> ids) {
  entities_.assign(std::move(ids));
  box_.dropExtents();
}

ErrorStatus KyDbProxyEntityImp::AddEnt(KyDbEntity* entity) {
  if (!database()) return Kyad::eNoDatabase;
  // Asserted only when the proxy is open for writing, so one that is open for reading can take an
  // entity too.
  if (object()->isWriteEnabled()) assertWriteEnabledEx(KyDb::kChangeUndoes | KyDb::kChangeShared, true);
  box_.dropExtents();
  return entities_.add(entity);
}
