/*
 * Checks what an entity files, what it takes from its drawing when it is added, and how it is
 * highlighted, cleared and cloned. The fixture gives each test a fresh database. Entities made on
 * the stack belong to no drawing, and calls that need one fail on them. Those passed to addEntity
 * are afterwards reached by id, either peeked at without opening or opened for write, and several
 * tests depend on that difference.
 */
#include "database/objects/entity.h"

#include <gtest/gtest.h>

#include "database/drawing/guards.h"
#include "database/objects/id_mapping.h"
#include "database/tables/layer_record.h"
#include "database/test_entity.h"
#include "database/values/memory_filer.h"

namespace {

struct Entity : testing::Test {
  KyDbDatabase database;
};

// Files of older versions lack the later values.
TEST_F(Entity, IsFiledAsEachVersionHasIt) {
  // Each value set here differs from what a new entity would show, so a value lost in filing is
  // noticed after reading.
  TestEntity entity;
  KyCmColor color(1, 2, 3);
  color.setN(100);
  entity.setColor(color);
  entity.setNormal({0, 1, 0});
  entity.setVisibility(KyDb::kInvisible);
  entity.entityImp()->SetDrawOrderDouble(2.75);

  // Each row gives a file version, the number of values it holds, and the alpha and draw order
  // that come back. Version 10 files no alpha, so the 100 set above reads as 255. Before version
  // 15 the order 2.75 comes back as 2, without its fraction.
  const struct {
    int32_t version, values;
    uint8_t alpha;
    float order;
  } cases[] = {{10, 6, 255, 2}, {12, 9, 100, 2}, {13, 11, 100, 2}, {15, 13, 100, 2.75}};
  for (const auto& [version, values, alpha, order] : cases) {
    SCOPED_TRACE(version);
    QvFileRelpaceIdFilter filer(version);
    // The qualified call files the KyDbEntity part alone, so nothing that TestEntity might add
    // disturbs the count of values.
    entity.KyDbEntity::dwgOutFields(&filer);
    EXPECT_EQ(filer.tell(), values);
    // The same filer is read from its start, so reader and writer work with the same version.
    filer.seek(0, 0);
    TestEntity read;
    read.KyDbEntity::dwgInFields(&filer);
    EXPECT_EQ(read.color().color(), color.color());
    EXPECT_EQ(read.color().getN(), alpha);
    EXPECT_EQ(read.normal(), KyGeVector3d(0, 1, 0));
    EXPECT_EQ(read.visibility(), KyDb::kInvisible);
    EXPECT_EQ(read.entityImp()->DrawOrderFloat(), order);
  }
}

}  // namespace

TEST_F(Entity, GetsTheCurrentSettingsWhenItIsAdded) {
  const KyCmColor red(255, 0, 0);
  database.setCecolor(red);
  const auto* plain = peekAs<KyDbEntity>(addEntity(database, new TestEntity));
  EXPECT_EQ(plain->layerId(), database.clayer());
  EXPECT_STREQ(plain->layer(), "0");
  EXPECT_EQ(plain->color(), red);

  // A colour set before the entity is added wins over the current colour, which is still red here.
  auto* blue = new TestEntity;
  blue->setColor(KyCmColor(0, 0, 255));
  addEntity(database, blue);
  EXPECT_EQ(blue->color(), KyCmColor(0, 0, 255));
  // The guard lasts to the end of the test. Under it the colour stays unset, but the current layer
  // is still assigned.
  const CDisableSetDefValForAddObject asTheyAre;
  const auto* kept = peekAs<KyDbEntity>(addEntity(database, new TestEntity));
  EXPECT_EQ(kept->color().colorMethod(), KyCmColor::kNotSet);
  EXPECT_EQ(kept->layerId(), database.clayer()) << "no entity is without a layer";
}

TEST_F(Entity, IsSetByNamesOfItsDrawing) {
  const KyDbObjectPointer<TestEntity> entity(addEntity(database, new TestEntity), KyDb::kForWrite);
  const KyDbObjectId layer = entity->layerId();
  EXPECT_EQ(entity->setLayer("none"), Kyad::eInvalidInput);
  EXPECT_EQ(entity->setLayer(static_cast<const char*>(nullptr)), Kyad::eInvalidInput);
  EXPECT_EQ(entity->setLayer("0"), Kyad::eOk);
  EXPECT_EQ(entity->layerId(), layer);
  EXPECT_EQ(entity->setLinetype("ByLayer"), Kyad::eOk);
  EXPECT_EQ(entity->setLinetype("none"), Kyad::eInvalidInput);
  // Even the name "0", accepted above, is refused here, because an entity outside a drawing has no
  // table to look names up in.
  EXPECT_EQ(TestEntity().setLayer("0"), Kyad::eInvalidInput);
}

TEST_F(Entity, HighlightingIsNoChange) {
  const KyDbObjectId id = addEntity(database, new TestEntity);
  // Adding the entity is itself a change, so the flag is reset before highlighting.
  database.setModifyed(false);
  // The temporary pointer closes the entity at the end of this statement, so the checks below also
  // cover what closing does.
  KyDbObjectPointer<TestEntity>(id, KyDb::kForWrite)->highlight();
  EXPECT_TRUE(id.record()->has(QvIdRecord::kHighlighted));
  EXPECT_FALSE(database.isModifyed());
  // Peeking does not open the entity, and highlighting one that is not open for write throws.
  EXPECT_THROW(peekAs<KyDbEntity>(id)->highlight(), std::logic_error);
}

TEST_F(Entity, IsClearedWhenNobodyWalksItsBlock) {
  const KyDbObjectId id = addEntity(database, new TestEntity);
  const KyDbHandle handle = id.peek()->imp()->handle();
  const KyDbBlockTableRecord& space = *peekAs<KyDbBlockTableRecord>(database.modelSpace());
  KyDbObject* entity = nullptr;
  // Opened through a raw pointer, because a successful clear() leaves no object behind that a
  // smart pointer could close.
  Qv::kydbOpenKyDbObject(entity, id, KyDb::kForWrite);
  {
    // While this iterator lives, clear() is refused. The inner scope ends it, and the same call
    // then succeeds.
    const KyDbBlockTableRecordIterator iterator(space);
    EXPECT_EQ(entity->clear(), Kyad::eUnsupported);
  }
  EXPECT_EQ(entity->clear(), Kyad::eOk);
  // After clearing, neither the id, the block's chain of entities nor the handle leads to the
  // entity.
  EXPECT_FALSE(id.peek());
  EXPECT_FALSE(space.blockImp()->firstEntity());
  KyDbObjectId found;
  EXPECT_EQ(database.getAcDbObjectId(found, false, handle), Kyad::eNotInList);
  EXPECT_EQ(TestEntity().clear(), Kyad::eNoDatabase);
}

TEST_F(Entity, ClonesIntoAnotherDrawingWithAllItRefersTo) {
  const KyDbObjectId shown = addBlock(database, "shown");
  const KyDbObjectId id = addEntity(database, new TestEntity(shown));
  KyDbDatabase destination;
  // The context names both drawings but no destination block yet, so the first deepClone fails. It
  // leaves no entry behind, since the second attempt succeeds with the same mapping.
  KyDbCloneIdMapping mapping({&destination, &database, KyDb::kWblockClone});
  KyDbObject* clone = nullptr;
  EXPECT_EQ(id.peek()->deepClone(clone, mapping), Kyad::eInvalidInput) << "no block to go to";

  const KyDbObjectPointer<KyDbBlockTableRecord> space(destination.modelSpace(), KyDb::kForWrite);
  mapping.destinationBlock = space.object();
  EXPECT_EQ(id.peek()->deepClone(clone, mapping), Kyad::eOk);
  ASSERT_TRUE(clone);
  // The clone is handed back open and has to be closed by the caller.
  clone->close();
  EXPECT_EQ(clone->database(), &destination);
  EXPECT_EQ(clone->ownerId(), destination.modelSpace());
  EXPECT_EQ(mapping.find(id)->clone, clone->objectId());
  // The block that the entity shows is noted by its id in the source drawing, and the source layer
  // gets an entry in the mapping too.
  EXPECT_EQ(mapping.reachedBlocks, std::set({shown}));
  EXPECT_TRUE(mapping.contains(database.clayer()));
  EXPECT_EQ(id.peek()->deepClone(clone, mapping), Kyad::eAlreadyCloned);
}

TEST_F(Entity, RemembersAPropertiesWindowOfItsOwn) {
  TestEntity entity;
  // Each value is set twice in a row, so repeating a setting must neither toggle nor lose it.
  for (bool custom : {true, true, false, false}) {
    entity.setPropertiesWindowCustom(custom);
    EXPECT_EQ(entity.isPropertiesWindowCustom(), custom);
  }
}
