#include "dimension/layout/block_ownership.h"

#include <algorithm>

#include "database/drawing/drawing_copy.h"
#include "database/objects/generated_name.h"
#include "database/objects/writable.h"
#include "database/objects/xrecord.h"
#include "database/tables/live_entities.h"
#include "database/tables/live_records.h"
#include "database/tables/object_names.h"
#include "database/values/memory_filer.h"
#include "dimension/kinds/dimension.h"
#include "entities/blocks/block_reference.h"

namespace QvDim {

namespace {

using Block = KyDbBlockTableRecord;

QvDimensionUse* useOf(KyDbObjectId id) {
  const Block* block = peekAs<Block>(id);
  return block ? &block->blockImp()->dimensionUse : nullptr;
}

// Whether the block can be that of a dimension: it is anonymous, and neither model nor paper space.
bool mayBeDimensionBlock(const Block& block, const std::set<KyDbObjectId>& spaces) {
  const std::string name = foldDrawingText(block.name()).bytes();
  return name.starts_with('*') && !name.starts_with("*MODEL") && !name.starts_with("*PAPER") &&
         !spaces.contains(block.objectId());
}

template <class Entity, class Use>
void eachLive(const Block& block, Use use) {
  for (KyDbEntity& each : QvLiveEntities(&block)) {
    if (Entity* entity = Entity::cast(&each)) use(*entity);
  }
}

std::vector<Block*> liveBlocks(const KyDbDatabase& database) {
  std::vector<Block*> blocks;
  for (Block& block : QvLiveRecords<Block>(database.blockTableId())) blocks.push_back(&block);
  return blocks;
}

// Visits what stands in no block, only in the drawing's own list. Entities there are those that others own.
template <class Object, class Use>
void eachOwned(const KyDbDatabase& database, Use use) {
  for (const QvIdRecord* each = database.GetInteriorData()->GetIdList()->first(); each; each = each->next) {
    Object* object = each->has(QvIdRecord::kErased) ? nullptr : Object::cast(each->object);
    if (object && !object->ownerId().isObjectEraseSataus()) use(*object);
  }
}

// Calls `use` with each id in the object's fields, in its extended data and, if it is an xrecord, in that.
// Any text may be a handle: scripts can't store one in another way.
template <class Use>
void eachReference(const KyDbObject& object, Use use) {
  KyDbDeepCloneFiler filer;
  object.dwgOut(&filer);
  for (KyDbObjectId id; filer.getNextDeepCloneObject(id);) use(id);
  const auto eachIn = [&](const resbuf* node) {
    for (; node; node = node->next) {
      KyDbObjectId id;
      const QvNodeValue kind = qvNodeValue(node->type);
      if (kind == QvNodeValue::kName) Qv::kydbGetObjectId(id, node->value.name);
      if (kind == QvNodeValue::kId) id.setFromOldId(node->value.id.word);
      if (kind == QvNodeValue::kString) {
        const KyDbHandle handle(node->value.string);
        const bool isHandle = equalDrawingNames(handle.getString(), node->value.string);
        if (isHandle) KrxDbgUtils::handleToObjId(object.database(), handle, id);
      }
      use(id);
    }
  };
  if (const QvExtendedData* data = object.GetInnerExData()) {
    for (const auto& [application, chain] : *data) eachIn(chain.get());
  }
  if (const auto* xrecord = KyDbXrecord::cast(&object)) eachIn(xrecord->GetInnerData());
}

// Deletes the block's entities for good. They are only erased while someone iterates over the block, and
// while changes are shared, since collaborators have to hear of it.
void emptyBlock(Block& block) {
  const bool mayDelete =
      !block.database()->GetInteriorData()->share().enabled() && block.blockImp()->GetIteratorCount() == 0;
  // A class that hears that its entity goes may delete others, so each is looked up when its turn comes.
  std::vector<QvKeptId> entities;
  for (const QvIdRecord* each = block.blockImp()->firstEntity(); each; each = each->next)
    entities.emplace_back(KyDbObjectId(each));
  for (const QvKeptId kept : entities) {
    KyDbObject* object = kept.id().peek();
    if (!object) continue;
    if (!object->isClose()) {
      object->imp()->erase(true);
      continue;
    }
    KyDbObjectPointer<KyDbEntity> entity(object->objectId(), KyDb::kForWrite, true);
    if (mayDelete) {
      entity.release()->clear();
    } else {
      entity->erase();
    }
  }
  block.blockImp()->boxes().setExtents(nullptr);
}

void markAsUsed(KyDbObjectId block) {
  if (QvDimensionUse* use = useOf(block)) use->isUnused = false;
}

}  // namespace

void claimBlock(KyDbDimensionImp& dimension) {
  QvDimensionUse* use = useOf(dimension.dimBlockId.id());
  if (!use || dimension.ownBlock == dimension.dimBlockId) return;
  use->isShared |= std::exchange(use->wasNamed, true);
  dimension.ownBlock = dimension.dimBlockId;
}

void shareBlock(KyDbObjectId block) {
  if (QvDimensionUse* use = useOf(block)) use->wasNamed = use->isShared = true;
}

KyDbBlockTableRecord* ownedBlock(const KyDbDimensionImp& dimension, bool orErased) {
  Block* block =
      dimension.ownBlock == dimension.dimBlockId ? peekAs<Block>(dimension.ownBlock.id()) : nullptr;
  if (!block || (block->isErased() && !orErased)) return nullptr;
  const QvDimensionUse& use = block->blockImp()->dimensionUse;
  // A block that holds dimensions isn't emptied: it may hold this one, or one that is being drawn.
  const bool isFree = !use.isShared && !use.wasReferenced && !use.holdsDimensions;
  // What was made for a look can be made again for a clone, but not a picture that was to stay.
  const bool isClonesToo = !dimension.stylesSeen && dimension.isRefilled.use_count() > 1;
  return isFree && !isClonesToo && mayBeDimensionBlock(*block, qvSpacesOf(*block->database())) ? block
                                                                                               : nullptr;
}

void eraseOwnedBlock(const KyDbDimensionImp& dimension, bool erasing) {
  if (Block* block = ownedBlock(dimension, true)) block->imp()->erase(erasing);
}

KyDbBlockTableRecord* addBlock(KyDbDatabase& database, const QvStringA& name) {
  auto* table = peekLive<KyDbBlockTable>(database.blockTableId());
  if (!table || table->isWriteEnabled()) return nullptr;
  const KyDbObjectPointerBase<Block> block(new Block);
  if (!name.empty()) block->setName(name);
  return table->add(block.object()) == Kyad::eOk ? block.object() : nullptr;
}

Filling::Filling(KyDbBlockTableRecord& block, KyDbDimension& dimension)
    : block_(block), dimension_(dimension) {
  block.blockImp()->dimensionUse.filling = QvDimensionUse::kUnseen;
  emptyBlock(block);
  block.blockImp()->setOrigin({});
}

Filling::~Filling() {
  const bool wasSeen = block_.blockImp()->dimensionUse.filling == QvDimensionUse::kSeen;
  block_.blockImp()->dimensionUse.filling = QvDimensionUse::kFinished;
  DrawingWindow* window = wasSeen ? block_.database()->GetInteriorData()->window() : nullptr;
  if (window && window->isDrawn()) window->written(dimension_, false);
}

bool isBeingFilled(KyDbObjectId block) {
  const QvDimensionUse* use = useOf(block);
  return use && use->filling != QvDimensionUse::kFinished;
}

bool isSeenUnfinished(KyDbObjectId block) {
  if (!isBeingFilled(block)) return false;
  useOf(block)->filling = QvDimensionUse::kSeen;
  return true;
}

ReadyForSaving::ReadyForSaving(KyDbDatabase& database) {
  const auto finish = [&](KyDbDimension& dimension) {
    if (dimension.getKyDbDimensionImp()->hasLayout())
      dimension.getKyDbDimensionImp()->updateDimBlock(&database, &dimension, false);
  };
  for (const Block* block : liveBlocks(database)) {
    if (block->blockImp()->dimensionUse.holdsDimensions) eachLive<KyDbDimension>(*block, finish);
  }
  eachOwned<KyDbDimension>(database, finish);

  const std::set<KyDbObjectId> spaces = qvSpacesOf(database);
  std::vector<const Block*> used;
  for (Block* block : liveBlocks(database)) {
    QvDimensionUse& use = block->blockImp()->dimensionUse;
    const bool wasShown = use.wasNamed || (use.wasReferenced && isGeneratedBlockName(block->name()));
    use.isUnused = wasShown && mayBeDimensionBlock(*block, spaces);
    if (use.isUnused) {
      marked_.push_back(block->objectId());
    } else {
      used.push_back(block);
    }
  }
  if (marked_.empty()) return;
  const auto keep = [&used](KyDbObjectId id) {
    if (const auto* entity = peekAs<KyDbEntity>(id)) id = entity->ownerId();
    const auto* block = peekLive<Block>(id);
    if (block && std::exchange(block->blockImp()->dimensionUse.isUnused, false)) used.push_back(block);
  };
  const auto keepShown = [&keep](const KyDbEntity& entity) {
    keep(entity.GetInnerId());
    std::ranges::for_each(entity.GetInnerFileListId(), keep);
    std::ranges::for_each(entity.furtherReferences(), keep);
  };
  eachOwned<KyDbEntity>(database, keepShown);
  for (size_t i = 0; i < used.size(); ++i) eachLive<KyDbEntity>(*used[i], keepShown);
  if (std::ranges::none_of(marked_, [](KyDbObjectId id) { return useOf(id)->isUnused; })) return;

  // What is left may still be named by a style, by data or by a class of another module. That takes longer to
  // find out.
  const auto keepNamed = [&keep](const KyDbObject& object) {
    if (!KyDbSymbolTable::cast(&object)) eachReference(object, keep);
  };
  eachOwned<KyDbObject>(database, keepNamed);
  for (size_t i = 0; i < used.size(); ++i) eachLive<KyDbEntity>(*used[i], keepNamed);
}

ReadyForSaving::~ReadyForSaving() { std::ranges::for_each(marked_, markAsUsed); }

}  // namespace QvDim
