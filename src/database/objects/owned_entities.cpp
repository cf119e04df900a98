/*
 * Keeps the ids of the entities that belong to another entity, and copies such entities along with
 * their owner. Readers go through `ids()`, which looks empty once the noted drawing has ended,
 * while `ids_` may still hold the old ids. Code that fills `ids_` therefore calls `noteDrawing`
 * afterwards, which also drops the cached live list. For copies, `qvCopyOwned` and `copyOwned`
 * call each other down the tree of owned entities, and `QvDescent` limits how far they go.
 */
#include "database/objects/owned_entities.h"

#include <algorithm>
#include <utility>

#include "database/drawing/database.h"
#include "database/drawing/guards.h"
#include "database/objects/id_mapping.h"
#include "database/tables/box_measurement.h"
#include "database/tables/live_entities.h"
#include "database/values/filed_list.h"
#include "database/values/memory_filer.h"

namespace {

// Copies an owned entity, with all that it owns, into a drawing. Null for an erased entity, and for one that
// can't be copied.
KyDbObjectId copyOwned(KyDbObjectId id, KyDbDatabase& drawing, KyDbCloneIdMapping* mapping) {
  const auto* source = peekLive<KyDbEntity>(id);
  if (!source) return {};
  KyDbCloneIdEntry* entry = mapping ? mapping->cloneAnew(*source) : nullptr;
  // On a failed add the copy still has no id, so this pointer deletes it; once it has been added,
  // the pointer closes it.
  const KyDbObjectPointerBase<KyDbObject> copy(entry ? entry->object.release() : source->clone());
  if (!copy || drawing.addKyDbObject(copy.object()) != Kyad::eOk) return {};
  auto& entity = static_cast<KyDbEntity&>(*copy);
  // While the owner id is null, the list that takes the copy erases it in its destructor; `claim`
  // ends that state.
  entity.imp()->setOwner({});
  qvCopyOwned(*source, entity, drawing, mapping);
  if (entry) {
    entry->placeAt(entity.objectId());
  } else {
    entity.finishCopy(*source, nullptr);
  }
  return entity.objectId();
}

}  // namespace

// Entities with an owner id are left alone, since they live on in the drawing. Those without one
// would have nobody to belong to.
QvOwnedEntities::~QvOwnedEntities() {
  for (const KyDbObjectId id : ids()) {
    KyDbObject* object = id.peek();
    if (object && object->ownerId().isNull()) object->imp()->erase(true);
  }
}

const std::vector<KyDbObjectId>& QvOwnedEntities::ids() const {
  // Never deleted, so that the returned reference stays good even while static objects are being
  // destroyed.
  static const auto& none = *new std::vector<KyDbObjectId>;
  return drawing_.isGoneForGood() ? none : ids_;
}

const std::vector<KyDbObjectId>& QvOwnedEntities::liveIds() const {
  if (ids().empty()) return ids();
  // The counter is shared by all objects, so a change of it through an object outside this list
  // also causes a rebuild.
  if (!live_ || live_->erasures != KyDbObjectImp::erasures) {
    live_ = std::make_unique<Live>(Live{KyDbObjectImp::erasures, ids()});
    std::erase_if(live_->ids, [](KyDbObjectId id) { return id.isObjectEraseSataus(); });
  }
  return live_->ids;
}

void QvOwnedEntities::assign(std::vector<KyDbObjectId> ids, const KyRxClass* itsClass) {
  std::erase_if(ids, [&](KyDbObjectId id) {
    const KyDbObject* object = id.peek();
    // The owner itself is left out, as it would otherwise own itself.
    if (!object || object == owner_.object() || !object->isKindOf(itsClass)) return true;
    return owner_.database() && object->database() != owner_.database();
  });
  ids_ = std::move(ids);
  // Has to come before `claim`, which reads through `ids()`: with an ended drawing still noted,
  // that would be empty and no entity would be told its owner.
  noteDrawing();
  claim();
}

Kyad::ErrorStatus QvOwnedEntities::add(KyDbEntity* entity) {
  // Leftover ids of an ended drawing would otherwise count towards `kMost` and come back to life
  // in the list.
  if (ids().empty()) clear();
  if (!entity || entity == owner_.object() || ids_.size() >= kMost) return Kyad::eInvalidInput;
  KyDbDatabase* drawing = owner_.database();
  if (entity->isNewObject()) {
    const Kyad::ErrorStatus status = drawing ? drawing->addKyDbObject(entity) : Kyad::eNoDatabase;
    if (status != Kyad::eOk) return status;
  } else {
    // Adding an entity twice is no error and leaves the list as it is.
    if (std::find(ids_.begin(), ids_.end(), entity->objectId()) != ids_.end()) return Kyad::eOk;
    const KyDbObjectId owner = entity->ownerId();
    // Free means without an owner, already owned by this owner, or owned directly by the drawing.
    // An entity in a block is none of these and is refused.
    const bool isFree = owner.isNull() || owner == owner_.objectId() || peekAs<KyDbDatabase>(owner);
    if (!isFree || (drawing && entity->database() != drawing)) return Kyad::eInvalidInput;
  }
  entity->imp()->setOwner(owner_.objectId());
  ids_.push_back(entity->objectId());
  noteDrawing();
  return Kyad::eOk;
}

void QvOwnedEntities::claim() const {
  for (const KyDbObjectId id : ids()) {
    // Erased entities are told too, so that one that is brought back knows its owner.
    if (KyDbObject* object = id.peek()) object->imp()->setOwner(owner_.objectId());
  }
}

void QvOwnedEntities::change(const std::function<void(KyDbEntity&)>& use) const {
  each([&](KyDbEntity& entity) {
    std::optional<CDisableCloseOption> unannounced;
    std::optional<QvNoRecording> unrecorded;
    if (!owner_.database()) {
      unannounced.emplace();
      unrecorded.emplace(entity.database());
    }
    // The temporary `QvWritable` ends with this statement, before the two guards do, so the close
    // is still covered by them.
    use(*QvWritable<KyDbEntity>(entity.objectId()));
  });
}

Kyad::ErrorStatus QvOwnedEntities::getGeomExtents(KyDbExtents& extents) const {
  std::optional<KyDbExtents> all;
  const bool isWhole = each([&all](const KyDbEntity& entity) {
    KyDbExtents own;
    if (entity.getGeomExtents(own, true) == Kyad::eOk) qvJoin(all, own);
  });
  // `each` refuses when the owners lead in a circle or too deep. The box then lacks these
  // entities, and the measurement is told so. An empty list doesn't count as cut short.
  if (!isWhole) QvBoxMeasurement::cutShort();
  if (all) extents = *all;
  return all ? Kyad::eOk : Kyad::eUnsupported;
}

KgeBox2d QvOwnedEntities::wholeBox(const KyGeMatrix2d& toPlane) const {
  KgeBox2d all;
  const bool isWhole = each([&](const KyDbEntity& entity) { all.add(entity.wholeBox(toPlane)); });
  if (!isWhole) QvBoxMeasurement::cutShort();
  return all;
}

void QvOwnedEntities::fields(QvFields& f) {
  if (f.filer().filerType() != KyDb::kUndoFiler || !owner_.record()) return;
  if (ids().empty()) clear();
  // When undo reads a snapshot, entities that came after it stay. Undo erases those that it takes back, but
  // somebody may bring them back, and those of collaborators must not be lost.
  std::set<KyDbObjectId> later;
  if (f.reading()) later.insert(ids_.begin(), ids_.end());
  fileList(f, ids_, KyDbDwgFiler::Value::kObjectId, [&](KyDbObjectId& id) {
    f.ObjectId(id);
    later.erase(id);
  });
  // If the list is A, B, C and the snapshot holds A, B, then C is left in `later` and is appended
  // again. When writing, `later` is empty and nothing changes.
  ids_.insert(ids_.end(), later.begin(), later.end());
  if (f.reading()) noteDrawing();
}

// Remembers in which drawing the entities are. As long as that exists, no other drawing gets their records,
// so that one `QvKeptId` is enough for all. To be called when the list has changed.
void QvOwnedEntities::noteDrawing() {
  live_.reset();
  const KyDbObject* newest = ids_.empty() ? nullptr : ids_.back().peek();
  // The owner's drawing comes first, then that of the last entity. With neither, a null id is
  // kept.
  const KyDbDatabase* drawing = owner_.database() || !newest ? owner_.database() : newest->database();
  drawing_ = QvKeptId(drawing ? drawing->objectId() : KyDbObjectId());
}

// Owners may lead in a circle.
KyDbEntity& qvWholeOf(KyDbEntity& entity) {
  KyDbEntity* whole = &entity;
  for (size_t depth = 0; depth < QvDescent::kDeepest; ++depth) {
    auto* owner = peekAs<KyDbEntity>(whole->ownerId());
    // Ends at the first owner that is no entity. For an attribute of a block reference that is one
    // step up, at the reference.
    if (!owner) break;
    whole = owner;
  }
  return *whole;
}

void qvCopyOwned(const KyDbEntity& source, KyDbEntity& copy, KyDbDatabase& drawing,
                 KyDbCloneIdMapping* mapping) {
  copy.copyOwnedFrom(source, [&](const std::vector<KyDbObjectId>& ids) {
    const QvDescent descent(source);
    const CDisableSetDefValForAddObject asTheyAre;
    const QvTempForbiddenAutoKyDbTextAdjustAlignment whereTheyAre;
    const CDisableCloseOption unannounced;
    std::vector<KyDbObjectId> copies;
    // When the descent is refused nothing is copied, which ends the recursion for owners in a
    // circle.
    for (size_t i = 0; descent && i < ids.size(); ++i) copies.push_back(copyOwned(ids[i], drawing, mapping));
    // Entities that were erased or couldn't be copied have left null ids.
    std::erase(copies, KyDbObjectId());
    return copies;
  });
  const std::vector<KyDbObjectId> further = source.furtherReferences();
  // References are followed only with a mapping, since the copies are entered there.
  if (!mapping || further.empty()) return;
  KyDbDeepCloneFiler filer;
  for (const KyDbObjectId id : further) filer.writeObjectId(id);
  mapping->cloneReferences(source, filer);
}

std::unique_ptr<KyDbEntity> qvCloneWithOwned(const KyDbEntity& entity) {
  const QvBlockWalk stays(entity);
  std::unique_ptr<KyDbEntity> copy(static_cast<KyDbEntity*>(entity.clone()));
  // Owned copies need a drawing to be added to, so an entity outside any drawing is cloned without
  // them.
  if (copy && entity.database()) qvCopyOwned(entity, *copy, *entity.database());
  return copy;
}

Kyad::ErrorStatus qvPlaceCopy(KyDbEntity& copy, const KyGeMatrix3d& transform) {
  const Kyad::ErrorStatus status = copy.placeBy(transform);
  // Done even when `placeBy` fails; the caller still gets the status of that call.
  copy.entityImp()->dropOutdatedData();
  return status;
}
