/*
 * Checks that ids, raw words, indexes, script names and iterators lead nowhere once their object
 * or drawing is gone. Kept takes these forms of reference from one object, and KeptDrawing gathers
 * them for several objects of a drawing together with three open iterators. The tests create and
 * destroy many drawings and entities, so that records get used again, and call expectGone() on
 * what they had kept before.
 */
#include <gtest/gtest.h>

#include <deque>
#include <memory>
#include <vector>

#include "database/ids/handle_table.h"
#include "database/ids/id_index_table.h"
#include "database/objects/dictionary.h"
#include "database/objects/group.h"
#include "database/test_entity.h"

namespace {

// All that scripts, selections and callers may hold of an object and of what leads to it.
struct Kept {
  // Copies what it needs during construction and does not hold on to the object itself.
  explicit Kept(const KyDbObject& object)
      : id(object.objectId()), word(id.id().asOldId()), index(object.getIndexId()) {
    Qv::kydbGetAdsName(name, object.objectId());
  }
  QvKeptId id;
  // The bare number is not told when its object goes, unlike the kept id, so expectGone() treats
  // it more leniently.
  uint64_t word;
  int32_t index;
  int32_t name[2];

  void expectGone() const {
    EXPECT_TRUE(id.id().isNull());
    EXPECT_TRUE(KyDbIdIndexTable::getInstance().findObjectId(index).isNull());
    KyDbObjectId found;
    Qv::kydbGetObjectId(found, name);
    EXPECT_TRUE(found.isNull());
    // A bare word may name the next object that got the record, but never anything else.
    found.setFromOldId(word);
    const KyDbObject* object = found.peek();
    // Either there is no object, or the record was used again and its new object answers to this
    // very id.
    EXPECT_TRUE(!object || object->objectId() == found);
  }
};

struct KeptDrawing {
  explicit KeptDrawing(KyDbDatabase& database) : birthNumber(database.GetInteriorData()->birthNumber()) {
    const KyDbObjectId block = addBlock(database, "");
    // One entity gets no explicit owner and the other goes into the new block, whose contents are
    // iterated below.
    for (KyDbObjectId owner : {KyDbObjectId(), block})
      objects.emplace_back(*addEntity(database, new TestEntity, owner).peek());
    for (KyDbObjectId id :
         {database.objectId(), database.clayer(), database.modelSpace(), database.currentLayoutId(), block}) {
      objects.emplace_back(*id.peek());
    }
    // The iterators come back through raw pointers and belong to the caller, so they are put into
    // unique_ptr at once.
    KyDbSymbolTableIterator* newRecords = nullptr;
    KyDbSymbolTablePointer<KyDbBlockTable>(&database)->newIterator(newRecords);
    records.reset(newRecords);
    KyDbBlockTableRecordIterator* newEntities = nullptr;
    peekAs<KyDbBlockTableRecord>(block)->newIterator(newEntities);
    entities.reset(newEntities);
    entries.reset(peekAs<KyDbDictionary>(database.layoutDictionaryId())->newIterator());
  }

  void expectGone() const {
    for (const Kept& object : objects) object.expectGone();
    // The iterators outlive what they walk over. Stepping them either way must end in done() and
    // not touch freed records.
    for (bool forward : {true, false}) {
      records->step(forward);
      entities->step(forward);
      entries->next();
      EXPECT_TRUE(records->done() && entities->done() && entries->done());
    }
  }

  // Identifies the drawing without pointing to it, so a later drawing at the same address cannot
  // be mistaken for it.
  uint64_t birthNumber;
  std::vector<Kept> objects;
  std::unique_ptr<KyDbSymbolTableIterator> records;
  std::unique_ptr<KyDbBlockTableRecordIterator> entities;
  std::unique_ptr<KyDbDictionaryIterator> entries;
};

}  // namespace

TEST(Lifetime, WhatIsKeptOfAGoneDrawingLeadsNowhere) {
  constexpr int kDrawings = 2000, kKept = 20, kLiving = 5;
  std::deque<KeptDrawing> kept;
  // Declared after the kept references, so the last drawings are destroyed first and the iterators
  // outlive them too.
  std::deque<std::unique_ptr<KyDbDatabase>> living;
  for (int i = 0; i < kDrawings; ++i) {
    KyDbDatabase& database = *living.emplace_back(std::make_unique<KyDbDatabase>());
    kept.emplace_back(database);
    // Every third drawing is emptied in place. What was kept of its contents is gone at once, but
    // the drawing itself is still found by its birth number.
    if (i % 3 == 0) {
      database.ReInit();
      kept.back().expectGone();
      EXPECT_EQ(KyDbDatabaseImp::living(kept.back().birthNumber), &database);
    }
    if (living.size() > kLiving) living.pop_front();
    if (kept.size() > kKept) kept.pop_front();
    // The newest five entries belong to drawings that are still alive and are left out. With 20
    // kept, entries 0 to 14 are checked, again in each round while new drawings take up records.
    for (size_t old = 0; old + kLiving < kept.size(); ++old) {
      kept[old].expectGone();
      EXPECT_FALSE(KyDbDatabaseImp::living(kept[old].birthNumber));
    }
  }
}

TEST(Lifetime, WhatIsKeptOfAClearedEntityLeadsNowhere) {
  KyDbDatabase database;
  std::vector<Kept> kept;
  for (int i = 0; i < 1000; ++i) {
    const KyDbObjectId id = addEntity(database, new TestEntity);
    kept.emplace_back(*id.peek());
    KyDbObject* entity = nullptr;
    Qv::kydbOpenKyDbObject(entity, id, KyDb::kForWrite);
    EXPECT_EQ(entity->clear(), Kyad::eOk);
  }
  // Checked after the loop, so that later entities had the chance to take over the records of
  // earlier ones.
  for (const Kept& entity : kept) entity.expectGone();
}
