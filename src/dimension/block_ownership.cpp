/*
 * Keeps track of which dimension owns the block that holds its picture, so that a block in use
 * elsewhere isn't refilled or thrown away. The state sits in flags on the block record: claimBlock
 * and shareBlock set them as dimensions take blocks, and ownedBlock gives a block out only while
 * they show a single owner. ReadyForSaving brings pictures up to date, then marks blocks that
 * nothing shows for as long as it lives.
 */
#include "dimension/block_ownership.h"

#include <algorithm>

#include "database/drawing/drawing_copy.h"
#include "database/objects/writable.h"
#include "database/tables/live_entities.h"
#include "dimension/dimension.h"
#include "entities/blocks/block_reference.h"

namespace QvDim {

namespace {

using Block = KyDbBlockTableRecord;

QvDimensionUse* useOf(KyDbObjectId id) {
  const Block* block = peekAs<Block>(id);
  return block ? &block->blockImp()->dimensionUse : nullptr;
}

// Anonymous, and no space.
bool mayBeDimensionBlock(const Block& block) {
  // The folded name is in capitals, so `*Model_Space` is caught too, while `*D12` passes.
  const std::string name = foldDrawingText(block.name()).bytes();
  if (!name.starts_with('*') || name.starts_with("*MODEL") || name.starts_with("*PAPER")) return false;
  // Spaces are also compared by id, which catches a layout block whatever its name.
  std::set<KyDbObjectId> spaces{block.database()->modelSpace()};
  collectLayoutBlockRecords(block.database(), spaces);
  return !spaces.contains(block.objectId());
}

template <class Entity, class Use>
void eachLive(const Block& block, Use use) {
  for (KyDbEntity& each : QvLiveEntities(&block)) {
    if (Entity* entity = Entity::cast(&each)) use(*entity);
  }
}

std::vector<Block*> liveBlocks(const KyDbDatabase& database) {
  std::vector<Block*> blocks;
  const auto* table = peekAs<KyDbBlockTable>(database.blockTableId());
  if (!table) return blocks;
  for (const auto& [name, id] : table->getbSymbolTableImp()->entries()) {
    if (Block* block = peekLive<Block>(id)) blocks.push_back(block);
  }
  return blocks;
}

void markAsUsed(KyDbObjectId block) {
  if (QvDimensionUse* use = useOf(block)) use->isUnused = false;
}

}  // namespace

void claimBlock(KyDbDimensionImp& dimension) {
  QvDimensionUse* use = useOf(dimension.dimBlockId.id());
  if (!use || dimension.ownBlock == dimension.dimBlockId) return;
  // The first claim finds wasNamed false and leaves the block unshared; a claim by a second
  // dimension finds it true and sets isShared. The return above keeps a repeated claim by the same
  // dimension from counting as a second one.
  use->isShared |= std::exchange(use->wasNamed, true);
  dimension.ownBlock = dimension.dimBlockId;
}

void shareBlock(KyDbObjectId block) {
  // Setting wasNamed as well makes the block a candidate for the marks of ReadyForSaving.
  if (QvDimensionUse* use = useOf(block)) use->wasNamed = use->isShared = true;
}

KyDbBlockTableRecord* ownedBlock(const KyDbDimensionImp& dimension) {
  Block* block =
      dimension.ownBlock == dimension.dimBlockId ? peekLive<Block>(dimension.ownBlock.id()) : nullptr;
  if (!block) return nullptr;
  const QvDimensionUse& use = block->blockImp()->dimensionUse;
  // One that holds dimensions may hold this one, or one that is being drawn.
  const bool isFree = !use.isShared && !use.wasReferenced && !use.holdsDimensions;
  return isFree && mayBeDimensionBlock(*block) ? block : nullptr;
}

KyDbBlockTableRecord* addBlock(KyDbDatabase& database, const QvStringA& name) {
  auto* table = peekLive<KyDbBlockTable>(database.blockTableId());
  if (!table || table->isWriteEnabled()) return nullptr;
  const KyDbObjectPointerBase<Block> block(new Block);
  if (!name.empty()) block->setName(name);
  return table->add(block.object()) == Kyad::eOk ? block.object() : nullptr;
}

void emptyBlock(KyDbBlockTableRecord& block) {
  // Collaborators have to hear that an entity is erased.
  const bool mayDelete =
      !block.database()->GetInteriorData()->share().enabled() && block.blockImp()->GetIteratorCount() == 0;
  for (const QvIdRecord *each = block.blockImp()->firstEntity(), *next; each; each = next) {
    // Read before the entity is touched, since clear() may take the id record with it.
    next = each->next;
    KyDbObject* object = each->object;
    // An object that is still open can't be opened for writing again, so it is erased through its
    // data.
    if (!object->isClose()) {
      object->imp()->erase(true);
      continue;
    }
    KyDbObjectPointer<KyDbEntity> entity(object->objectId(), KyDb::kForWrite, true);
    // Real removal is for a block with no iterator on it and no collaborators; otherwise the
    // entity stays, marked as erased.
    if (mayDelete) {
      entity.release()->clear();
    } else {
      entity->erase();
    }
  }
  block.blockImp()->setExtents(nullptr);
}

ReadyForSaving::ReadyForSaving(KyDbDatabase& database) {
  std::vector<Block*> blocks = liveBlocks(database);
  std::vector<KyDbObjectId> shown;
  for (const Block* block : blocks) {
    if (!block->blockImp()->dimensionUse.holdsDimensions) continue;
    eachLive<KyDbDimension>(*block, [&](KyDbDimension& dimension) {
      KyDbDimensionImp& imp = *dimension.getKyDbDimensionImp();
      if (imp.hasLayout()) imp.updateDimBlock(&database, &dimension, false);
      // Noted after the rebuild, which may have given the dimension another block.
      shown.push_back(dimension.dimBlockId());
    });
  }

  // Blocks that were made just now are in use.
  std::erase_if(blocks, [](const Block* block) { return !block->blockImp()->dimensionUse.wasNamed; });
  // The named blocks start as unused, and those that a dimension shows are taken back in the next
  // step.
  for (const Block* block : blocks) block->blockImp()->dimensionUse.isUnused = true;
  std::ranges::for_each(shown, markAsUsed);
  bool asksReferences = false;
  for (const Block* block : blocks) {
    QvDimensionUse& use = block->blockImp()->dimensionUse;
    use.isUnused = use.isUnused && mayBeDimensionBlock(*block);
    if (use.isUnused) marked_.push_back(block->objectId());
    asksReferences |= use.isUnused && use.wasReferenced;
  }
  if (!asksReferences) return;
  // Listed anew, since the rebuild may have added blocks and the first list was cut down.
  for (const Block* block : liveBlocks(database)) {
    eachLive<KyDbBlockReference>(*block,
                                 [](const auto& reference) { markAsUsed(reference.blockTableRecord()); });
  }
}

// Ids that a reference has taken back already are in the list too; clearing their mark twice
// changes nothing.
ReadyForSaving::~ReadyForSaving() { std::ranges::for_each(marked_, markAsUsed); }

}  // namespace QvDim
