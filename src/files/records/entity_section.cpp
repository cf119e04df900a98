/*
 * Writes and reads the entities of all saved blocks, as a tag, then one group for each block, then
 * the word 0. The virtual methods `ordersByHandle`, `writeEntity`, `beginItem` and `readEntity`
 * let a set of parts change the order and the packing while the loops here stay the same. The
 * table of blocks must be read before, since a group names its block only by word.
 */
#include "files/records/entity_section.h"

#include <algorithm>
#include <vector>

#include "database/objects/entity.h"
#include "database/tables/block_record.h"
#include "files/records/object_record.h"
#include "files/records/section.h"

namespace {

// The 7 letters are followed by two zero bytes. All 9 bytes are written, and `read` skips as many.
constexpr char kTag[9] = "BlkRecs";

// Sorts by handle. Objects with the same handle keep their order.
void sortByHandle(std::vector<KyDbObjectId>& ids) {
  const auto byHandle = [](KyDbObjectId a, KyDbObjectId b) {
    return a.peek()->imp()->handle().value() < b.peek()->imp()->handle().value();
  };
  if (!std::is_sorted(ids.begin(), ids.end(), byHandle)) std::stable_sort(ids.begin(), ids.end(), byHandle);
}

void writeEntities(QvFileWrite& file, KyDbObjectId id) {
  const auto& block = *static_cast<KyDbBlockTableRecord*>(id.peek())->blockImp();
  const QvStackForFile order(block);
  file.writeId(id);
  std::vector<KyDbObjectId> entities = block.entityIds();
  file.stream->put(static_cast<uint32_t>(entities.size()));
  if (file.ordersByHandle()) {
    // The list begins with the newest entity. Handles such as 30, 20, 10 become 10, 20, 30 here,
    // and `sortByHandle` then finds nothing to sort.
    std::reverse(entities.begin(), entities.end());
    sortByHandle(entities);
  }
  for (const KyDbObjectId entity : entities) {
    if (file.writeEntity(*entity.peek()) != Kyad::eOk) return;
  }
}

template <class T>
T takeItem(QvFileRead& file) {
  file.beginItem();
  return file.stream->take<T>();
}

void readEntities(QvFileRead& file, uint64_t word) {
  // Null as well when the word belongs to an object that is no block.
  const KyDbObjectId id = file.idOf<KyDbBlockTableRecord>(word);
  if (id.isNull()) {
    file.fail(Kyad::eNoSuchBlock, "the block of these entities isn't in the table");
    return;
  }
  const KyDbObjectPointer<KyDbBlockTableRecord> block(id, KyDb::kForWrite);
  if (!block) {
    file.fail(Kyad::eBlockNotOpened, "the block of these entities can't be opened");
    return;
  }
  // The cast holds because `readEntity` asks for objects of the class `KyDbEntity`. The function
  // refers to the local `block` and must not be kept.
  const QvFilePlace place = [&](KyDbObject& entity) {
    return block->appendAcDbEntity(static_cast<KyDbEntity*>(&entity));
  };
  for (auto count = takeItem<uint32_t>(file); count > 0; --count) {
    if (file.readEntity(place) != Kyad::eOk) return;
  }
}

}  // namespace

Kyad::ErrorStatus QvFileWrite::writeEntity(const KyDbObject& entity) {
  return QvFileKyDbObject::write(*this, entity);
}

Kyad::ErrorStatus QvFileRead::readEntity(const QvFilePlace& place) {
  return QvFileKyDbObject::readNew(*this, KyDbEntity::desc(), place);
}

Kyad::ErrorStatus QvFileBlockTableRecord::write(QvFileWrite& file) {
  const auto* table = peekAs<KyDbBlockTable>(file.database.blockTableId());
  if (!table) return file.fail(Kyad::eNoBlockTable, "the drawing has no such table");
  const KyDbObjectId modelSpace = file.database.modelSpace();
  // Without this the file would be replaced by an empty drawing.
  if (modelSpace.isObjectEraseSataus()) return file.fail(Kyad::eNoSuchBlock, "the model space is erased");
  std::vector<KyDbObjectId> blocks;
  for (const auto& [name, id] : table->getbSymbolTableImp()->entries()) {
    if (isSavedRecord(id)) blocks.push_back(id);
  }
  const bool byHandle = file.ordersByHandle();
  if (byHandle) sortByHandle(blocks);
  // In a single file the test is true for model space alone, which moves to the front. When
  // ordered by handle it is true for all others, which leaves model space last. The other blocks
  // keep their order in both cases.
  std::stable_partition(blocks.begin(), blocks.end(),
                        [=](KyDbObjectId id) { return (id == modelSpace) != byHandle; });

  file.stream->write(kTag, sizeof kTag);
  for (const KyDbObjectId block : blocks) {
    if (file.status() == Kyad::eOk) writeEntities(file, block);
  }
  // A null id is written as the word 0, which ends the loop in `read`. No block may have that
  // word.
  file.writeId({});
  return file.status();
}

Kyad::ErrorStatus QvFileBlockTableRecord::read(QvFileRead& file) {
  file.stream->skip(sizeof kTag);
  while (const auto word = takeItem<uint64_t>(file)) {
    readEntities(file, word);
    if (file.status() != Kyad::eOk) break;
  }
  return file.status();
}
