/*
 * These tests cover a block's list of entities: numbering them for drawing, walking them, refusing
 * unsuitable ones and measuring the box around what is shown. The fixture gives each test a fresh
 * database and mostly works in its model space. Boxes are remembered between questions, so many
 * checks change an entity, a layer or a nested block and then ask again. TestEntity counts how
 * often it is measured, which lets the tests limit the work as well as check the result.
 */
#include "database/tables/block_record.h"

#include <gtest/gtest.h>

#include <functional>
#include <limits>
#include <memory>
#include <string>
#include <vector>

#include "database/drawing/guards.h"
#include "database/tables/layer_record.h"
#include "database/test_entity.h"
#include "foundation/configuration.h"
#include "foundation/scoped.h"

namespace {

class Block : public testing::Test {
 protected:
  // With a null block id the entity lands in the model space, where the tests then look for it.
  KyDbObjectId add(KyDbEntity* entity, KyDbObjectId block = {}) { return addEntity(database, entity, block); }
  static const KyDbBlockTableRecord& at(KyDbObjectId id) { return *peekAs<KyDbBlockTableRecord>(id); }
  const KyDbBlockTableRecord& space() const { return at(database.modelSpace()); }
  static void erase(KyDbObjectId id) { KyDbObjectPointer<KyDbObject>(id, KyDb::kForWrite)->erase(); }

  std::unique_ptr<KyDbBlockTableRecordIterator> iterate(bool atBeginning = true,
                                                        bool skipErased = true) const {
    KyDbBlockTableRecordIterator* iterator = nullptr;
    // The caller owns the new iterator, hence the unique_ptr.
    space().newIterator(iterator, atBeginning, skipErased);
    return std::unique_ptr<KyDbBlockTableRecordIterator>(iterator);
  }
  // The same two flags go to the start and to each step. A backward walk has to begin at the far
  // end, or it would be done after one entity.
  std::vector<KyDbObjectId> walk(bool forward, bool skipErased) const {
    std::vector<KyDbObjectId> ids;
    for (auto i = iterate(forward, skipErased); !i->done(); i->step(forward, skipErased)) {
      i->getEntityId(ids.emplace_back());
    }
    return ids;
  }
  // The sides of the box, or "none".
  static std::string boxOf(KyDbObjectId block, bool useCache = true) {
    KyDbExtents box;
    // A block with nothing to measure gives an error instead of an empty box.
    if (at(block).getGeomExtents(box, useCache) != Kyad::eOk) return "none";
    return QvStringA::format("%g to %g", box.minPoint().x, box.maxPoint().x).bytes();
  }
  std::string spaceBox(bool useCache = true) const { return boxOf(database.modelSpace(), useCache); }

  KyDbDatabase database;
};

}  // namespace

TEST_F(Block, NumbersItsEntities) {
  const auto orderOf = [this](int32_t own) {
    auto* entity = new TestEntity;
    entity->SetDrawOrder(own);
    add(entity);
    return entity->DrawOrder();
  };
  // An own order of 0 asks for the next free number, one above the highest so far. So 500 is
  // followed by 501, and -5 does not disturb the count, which goes on with 502. After 10241 the
  // count starts again at 1.
  const struct {
    int32_t own, order;
  } cases[] = {{0, 1}, {0, 2}, {500, 500}, {0, 501}, {-5, -5}, {0, 502}, {10241, 10241}, {0, 1}};
  for (const auto& [own, order] : cases) EXPECT_EQ(orderOf(own), order);

  // In this mode a large order does not restart the count: 20000 is followed by 20001.
  const Scoped keepsCounting(QvInIData::Instance()->draw_order_mode, 1);
  EXPECT_EQ(orderOf(20000), 20000);
  EXPECT_EQ(orderOf(0), 20001);
  double min, max;
  space().getMinMaxDrawOrder(min, max);
  EXPECT_EQ(min, -5);
  EXPECT_EQ(max, 20001);
}

TEST_F(Block, IsWalkedFromTheNewestEntityToTheOldestAndBack) {
  EXPECT_TRUE(iterate()->done());
  const KyDbObjectId a = add(new TestEntity), b = add(new TestEntity), c = add(new TestEntity);
  using Ids = std::vector<KyDbObjectId>;
  EXPECT_EQ(walk(true, true), Ids({c, b, a}));
  EXPECT_EQ(walk(false, true), Ids({a, b, c}));
  erase(b);
  erase(c);
  EXPECT_EQ(walk(true, true), Ids({a}));
  EXPECT_EQ(walk(false, true), Ids({a}));
  EXPECT_EQ(walk(true, false), Ids({c, b, a}));
  // Erased entities stay in the list and can still be walked, but they are not counted.
  EXPECT_EQ(space().blockImp()->Count(), 1);

  const auto iterator = iterate();
  // Seeking reaches an erased entity even though this iterator skips such ones when stepping.
  // Opening it then fails unless the last argument allows erased objects.
  EXPECT_EQ(iterator->seek(b), Kyad::eOk);
  KyDbEntity* entity = nullptr;
  EXPECT_EQ(iterator->getEntity(entity), Kyad::eErased);
  EXPECT_EQ(iterator->getEntity(entity, KyDb::kForRead, true), Kyad::eOk);
  entity->close();
  EXPECT_EQ(iterator->seek(KyDbObjectId()), Kyad::eNoObject);
  // This is the id of a layer, so it exists but is no entity, which gives another error than a
  // null id.
  EXPECT_EQ(iterator->seek(database.clayer()), Kyad::eInvalidInput);
  EXPECT_TRUE(iterator->done());
  EXPECT_EQ(iterator->getEntity(entity), Kyad::eAtEnd);
}

TEST_F(Block, IteratorsOutliveIt) {
  for (int i = 0; i < 3; ++i) add(new TestEntity);
  const auto iterator = iterate();
  EXPECT_EQ(space().blockImp()->GetIteratorCount(), 1);
  // The iterator is still alive when its block goes. It has to end up done and without a block,
  // instead of walking the entities added afterwards.
  database.ReInit();
  for (int i = 0; i < 3; ++i) add(new TestEntity);
  EXPECT_TRUE(iterator->done());
  iterator->step();
  EXPECT_TRUE(iterator->done());
  EXPECT_FALSE(iterator->blockTableRecord());
}

TEST_F(Block, TakesNoEntityThatIsNotFree) {
  const KyDbObjectId id = add(new TestEntity);
  const KyDbObjectPointer<KyDbBlockTableRecord> block(database.modelSpace(), KyDb::kForWrite);
  EXPECT_EQ(block->appendAcDbEntity(nullptr), Kyad::eInvalidInput);
  // An entity that already sits in a block is refused, and the count shows that it was not listed
  // twice.
  EXPECT_EQ(block->appendAcDbEntity(peekAs<KyDbEntity>(id)), Kyad::eInvalidInput);
  EXPECT_EQ(block->blockImp()->Count(), 1);

  KyDbBlockTableRecord free;
  TestEntity entity;
  // A block outside any database cannot take entities, and the refused one must not be left with
  // an owner.
  EXPECT_EQ(free.appendAcDbEntity(&entity), Kyad::eNoDatabase);
  EXPECT_TRUE(entity.ownerId().isNull());
}

TEST_F(Block, MeasuresWhatIsShown) {
  EXPECT_EQ(spaceBox(), "none");
  // A TestEntity made from a number covers one unit from there, so 0 and 10 together give 0 to 11.
  const KyDbObjectId near = add(new TestEntity(0)), far = add(new TestEntity(10));
  EXPECT_EQ(spaceBox(), "0 to 11");
  // Boxes that are not numbers or are absurdly large are left out, as either would spoil the box
  // of the whole block.
  add(new TestEntity(std::numeric_limits<double>::quiet_NaN()));
  add(new TestEntity(1e30));
  EXPECT_EQ(spaceBox(), "0 to 11");

  const auto change = [](KyDbObjectId id, auto set) {
    set(*KyDbObjectPointer<TestEntity>(id, KyDb::kForWrite));
  };
  change(far, [](TestEntity& entity) { entity.setVisibility(KyDb::kInvisible); });
  EXPECT_EQ(spaceBox(), "0 to 1");
  change(far, [](TestEntity& entity) { entity.setVisibility(KyDb::kVisible); });

  const KyDbObjectId layer = addRecord<KyDbLayerTableRecord>(database, "hidden");
  const auto freeze = [layer](bool isFrozen) {
    KyDbObjectPointer<KyDbLayerTableRecord>(layer, KyDb::kForWrite)->setIsFrozen(isFrozen);
  };
  freeze(true);
  change(near, [](TestEntity& entity) { EXPECT_EQ(entity.setLayer("hidden"), Kyad::eOk); });
  EXPECT_EQ(spaceBox(), "10 to 11");
  // Turning off the zero layer does not hide the far entity, which was never given another layer.
  // For layer L in a later test, being off does count.
  KyDbObjectPointer<KyDbLayerTableRecord>(database.zeroLayerId(), KyDb::kForWrite)->setIsOff(true);
  EXPECT_EQ(spaceBox(), "10 to 11");
  freeze(false);
  EXPECT_EQ(spaceBox(), "0 to 11");
  freeze(true);
  // The near entity is on the frozen layer and the far one is erased, so nothing is left to
  // measure.
  erase(far);
  EXPECT_EQ(spaceBox(), "none");
}

TEST_F(Block, ABoxFollowsChangesInTheBlocksItShows) {
  const KyDbObjectId inner = addBlock(database, "inner"), outer = addBlock(database, "outer");
  const KyDbObjectId part = add(new TestEntity(0), inner);
  // The model space shows outer, outer shows inner, and inner holds the part. A change to the part
  // has to travel up through two blocks.
  add(new TestEntity(inner), outer);
  add(new TestEntity(outer));
  EXPECT_EQ(spaceBox(), "0 to 1");
  KyDbObjectPointer<TestEntity>(part, KyDb::kForWrite)->box = KyDbExtents({5, 0, 0}, {6, 0, 0});
  EXPECT_EQ(spaceBox(), "5 to 6");
  {
    // Even without an owner the part is still in the list of inner, so measuring anew must find it
    // there. The owner is put back before the pointer is released.
    const KyDbObjectPointer<TestEntity> orphan(part, KyDb::kForWrite);
    orphan->setOwnerId({});
    database.GetInteriorData()->noteEditOfAll();
    EXPECT_EQ(spaceBox(), "5 to 6");
    orphan->setOwnerId(inner);
  }

  // As files bring them.
  const KyDbExtents stored({1, 2, 5}, {3, 4, 7});
  // A stored box takes the place of the measured one and loses its heights: z from 5 to 7 becomes
  // 0.
  at(inner).blockImp()->boxes().setExtents(&stored);
  KyDbExtents box;
  at(inner).getGeomExtents(box);
  EXPECT_EQ(box.minPoint(), KyGePoint3d(1, 2, 0));
  EXPECT_EQ(box.maxPoint(), KyGePoint3d(3, 4, 0));
}

TEST_F(Block, OnlyWhatAChangeConcernsIsMeasuredAgain) {
  const KyDbObjectId inner = addBlock(database, "inner"), outer = addBlock(database, "outer"),
                     layer = addRecord<KyDbLayerTableRecord>(database, "L");
  const auto addFlat = [this](double x, KyDbObjectId block = {}) {
    auto* entity = new TestEntity;
    entity->box = KyDbExtents({x, 0, 0}, {x + 1, 1, 0});
    return add(entity, block);
  };
  // A hundred entities per block make measuring a whole block stand out clearly from the limit of
  // 20 used below.
  for (const KyDbObjectId block : {inner, outer, database.modelSpace()}) {
    for (int i = 0; i < 100; ++i) addFlat(i, block);
  }
  add(new TestEntity(inner), outer);
  const KyDbObjectId part = addFlat(50, inner), other = addFlat(50);
  add(new TestEntity(outer));
  KyDbObjectPointer<TestEntity>(other, KyDb::kForWrite)->setLayer(layer);
  const auto move = [](KyDbObjectId id, double x) {
    KyDbObjectPointer<TestEntity>(id, KyDb::kForWrite)->box = KyDbExtents({x, 0, 0}, {x + 1, 1, 0});
  };
  const auto hide = [layer](bool isOff) {
    KyDbObjectPointer<KyDbLayerTableRecord>(layer, KyDb::kForWrite)->setIsOff(isOff);
  };
  // The cases build on each other and must keep their order. Growth is cheap, since the new box is
  // joined to the old one: 0 to 100 and 200 to 201 give 0 to 201. The first hiding is cheap too,
  // because 300 to 301 lies inside 0 to 401. The last one removes the edge at 501, and what
  // remains can be found just by measuring again.
  const struct {
    std::function<void()> change;
    const char* box;
    bool isCostly;
  } cases[] = {
      {[&] { move(part, 60); }, "0 to 100", true},  // the first question
      {[&] { move(part, 200); }, "0 to 201", false},
      {[&] { move(other, 300); }, "0 to 301", false},
      {[&] {
         KyDbObjectPointer<KyDbLayerTableRecord>(layer, KyDb::kForWrite)->setColor({1, 2, 3});
       },
       "0 to 301", false},
      {[&] { addFlat(400, inner); }, "0 to 401", false},
      {[&] { hide(true); }, "0 to 401", false},
      {[&] { move(other, 500); }, "0 to 401", false},
      {[&] { hide(false); }, "0 to 501", false},
      {[&] { hide(true); }, "0 to 401", true},  // it reached farthest
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    c.change();
    // Reset after the change, so that the count covers the question alone.
    TestEntity::measured = 0;
    EXPECT_EQ(spaceBox(), c.box);
    EXPECT_EQ(TestEntity::measured > 20, c.isCostly) << TestEntity::measured;
  }
  EXPECT_EQ(boxOf(outer, false), "0 to 401");
  TestEntity::measured = 0;
  // Nothing has changed since the last question, so even without the cache no entity is measured
  // again.
  EXPECT_EQ(boxOf(outer, false), "0 to 401");
  EXPECT_EQ(TestEntity::measured, 0);
  move(part, 600);
  EXPECT_EQ(boxOf(outer, false), "0 to 601");
}

// Sixty levels, each showing the next one twice, and the last leads back to the first.
TEST_F(Block, MeasuresEachBlockOnce) {
  std::vector<KyDbObjectId> blocks;
  for (int i = 0; i < 60; ++i) blocks.push_back(addBlock(database, ""));
  for (size_t i = 0; i < blocks.size(); ++i) {
    add(new TestEntity(static_cast<double>(i)), blocks[i]);
    // Following each reference separately would double the work per level, some 2 to the power of
    // 60 visits. The remainder closes the ring from block 59 to block 0.
    for (int twice = 0; twice < 2; ++twice) add(new TestEntity(blocks[(i + 1) % blocks.size()]), blocks[i]);
  }
  for (bool useCache : {true, false}) {
    TestEntity::measured = 0;
    EXPECT_EQ(boxOf(blocks[0], useCache), "0 to 60");
    // Sixty blocks with three entities make 180, and each may be asked twice.
    EXPECT_LE(TestEntity::measured, 2 * 180) << "what has heights is asked twice";
  }
  // Block 59 was passed while block 0 was still being measured. Remembering that partial result
  // would give a box without the lower levels, though the ring leads it to all of them.
  EXPECT_EQ(boxOf(blocks[59]), "0 to 60") << "not the part found on the way";
}

TEST_F(Block, RenumbersDrawOrdersThatGrewTooLarge) {
  KyDbBlockTableRecordImp& imp = *space().blockImp();
  const auto addOrdered = [this](double order) {
    const KyDbObjectId id = add(new TestEntity);
    peekAs<KyDbEntity>(id)->entityImp()->SetDrawOrderDouble(order);
    return id;
  };
  // In drawing order this is 3, 3, 3.5, 7. The two equal ones are told apart by age, the older
  // first.
  const KyDbObjectId top = addOrdered(7), older = addOrdered(3), newer = addOrdered(3),
                     between = addOrdered(3.5);
  const std::vector<KyDbObjectId> order = {older, newer, between, top};
  // The orders are still small, so nothing is renumbered and the top keeps its 7.
  imp.reconstructionOrderDraw();
  EXPECT_EQ(peekAs<KyDbEntity>(top)->DrawOrder(), 7);

  auto* last = new TestEntity;
  last->SetDrawOrder(20000);
  // The order of 20000 calls for renumbering even though its entity is erased. The erased one gets
  // no place in the list.
  erase(add(last));
  EXPECT_EQ(imp.getOrderDrawEntity(), order);
  imp.reconstructionOrderDraw();
  EXPECT_EQ(imp.getOrderDrawEntity(), order);
  for (size_t i = 0; i < order.size(); ++i) {
    // The fraction 3.5 gives way to whole numbers: older 1, newer 2, between 3, top 4.
    EXPECT_EQ(peekAs<KyDbEntity>(order[i])->entityImp()->DrawOrderFloat(), static_cast<float>(i + 1));
  }
  EXPECT_EQ(imp.getAppendAcDbEntityCount(), 6);
}
