/*
 * Checks the objects that a new drawing starts with, each at a fixed handle, and what happens to
 * those handles later. expectDefaultDrawing() compares a database with the full table and is run
 * on a new drawing and again after ReInit(), which must give the same result. The other tests let
 * added entities compete for the default handles and put an extra background object among them.
 */
#include "database/drawing/database.h"

#include <gtest/gtest.h>

#include "database/ids/handle_table.h"
#include "database/layouts/layout.h"
#include "database/objects/dictionary.h"
#include "database/tables/layer_record.h"
#include "database/tables/text_style_record.h"
#include "database/test_entity.h"

namespace {

// Looks a handle up without creating an entry. The status is dropped, so a missing handle shows
// only in the id that is returned.
KyDbObjectId idOf(const KyDbDatabase& database, uint64_t handle) {
  KyDbObjectId id;
  database.getAcDbObjectId(id, false, KyDbHandle(handle));
  return id;
}

void expectDefaultDrawing(const KyDbDatabase& database) {
  // Each row ties a handle to the class, the record name and the id that the database reports for
  // that role. Rows 8 and 17 take their id from idOf() itself, so for them the comparison of ids
  // proves nothing, and the validity, class and name checks do the work.
  const struct {
    uint64_t handle;
    const char *className, *name;
    KyDbObjectId id;
  } objects[] = {
      {1, "KyDbTextStyleTable", "", database.textStyleTableId()},
      {2, "KyDbLinetypeTable", "", database.linetypeTableId()},
      {3, "KyDbLayerTable", "", database.layerTableId()},
      {4, "KyDbBlockTable", "", database.blockTableId()},
      {5, "KyDbViewportTable", "", database.viewportTableId()},
      {6, "KyDbRegAppTable", "", database.regAppTableId()},
      {7, "KyDbBlockTableRecord", "*Model_Space", database.modelSpace()},
      {8, "KyDbViewportTableRecord", "*Active", idOf(database, 8)},
      {9, "KyDbDictionary", "", database.layoutDictionaryId()},
      {10, "KyDbLayout", "", database.modelSpaceLayoutId()},
      {11, "KyDbDictionary", "", database.groupDictionaryId()},
      {12, "KyDbDictionary", "", database.mLStyleDictionaryId()},
      {13, "KyDbSysVarUndoObject", "", database.GetInteriorData()->sysVarUndoObjectId()},
      {14, "KyDbTextStyleTableRecord", "Standard", database.textstyle()},
      {15, "KyDbLinetypeTableRecord", "Continuous", database.GetInteriorData()->continuousLineTypeId()},
      {16, "KyDbLayerTableRecord", "0", database.clayer()},
      {17, "KyDbLinetypeTableRecord", "ByBlock", idOf(database, 17)},
      {21, "KyDbDimStyleTableRecord", "Standard", database.dimstyle()},
      {22, "KyDbDimStyleTable", "", database.dimStyleTableId()},
      {23, "KyDbDictionary", "", database.namedObjectsDictionaryId()},
      {24, "KyDbLayout", "", database.GetInteriorData()->getBlockEditLayoutId()},
      {25, "KyDbViewportTableRecord", "", database.getCurrentViewportId()},
      {32, "KyDbLinetypeTableRecord", "ByLayer", database.celtype()},
  };
  for (const auto& [handle, className, name, id] : objects) {
    SCOPED_TRACE(handle);
    // Asserts rather than expects, because the lines below go through id.peek(). A failure leaves
    // this function, but the calling test carries on.
    ASSERT_EQ(idOf(database, handle), id);
    ASSERT_TRUE(id.isValid());
    EXPECT_STREQ(id.peek()->isA()->name(), className);
    EXPECT_TRUE(id.peek()->isClose());
    // Tables, dictionaries and layouts are no symbol table records, so they yield null and count
    // as having an empty name. Row 25 is a record whose name really is empty.
    const auto* record = peekAs<KyDbSymbolTableRecord>(id);
    EXPECT_EQ(record ? record->name() : "", name);
  }
  EXPECT_EQ(database.zeroLayerId(), database.clayer());
  EXPECT_EQ(database.celweight(), KyDb::kWeightByLayer);
  EXPECT_TRUE(database.cecolor().isByLayer());
  EXPECT_TRUE(database.isCurrentModelSpace());
  EXPECT_EQ(peekAs<KyDbLayerTableRecord>(database.clayer())->linetypeObjectId(), idOf(database, 15));
  EXPECT_FALSE(database.isModifyed());
  EXPECT_FALSE(database.GetInteriorData()->isDirtyLayerState());
}

}  // namespace

TEST(DefaultDrawing, HasItsFixedHandles) {
  KyDbDatabase database;
  expectDefaultDrawing(database);
  const KyDbObjectId added = addEntity(database, new TestEntity);
  // New objects start at 301, well above the highest default handle, 32. ReInit() starts the count
  // again, so the same number is expected below.
  EXPECT_EQ(added.peek()->imp()->handle(), KyDbHandle(301));
  EXPECT_TRUE(database.isModifyed());

  database.ReInit();
  expectDefaultDrawing(database);
  EXPECT_EQ(addEntity(database, new TestEntity).peek()->imp()->handle(), KyDbHandle(301));
}

TEST(DefaultDrawing, GivesUpHandlesThatADrawingBrings) {
  KyDbDatabase database;
  const KyDbObjectId viewport = database.getCurrentViewportId();
  const auto addWithHandle = [&database](uint64_t handle) {
    auto* entity = new TestEntity;
    entity->imp()->setAcDbHandle(KyDbHandle(handle));
    return addEntity(database, entity);
  };
  // The order matters, as each clash uses up the next free handle. The viewport gives up 25 and
  // moves to 301; model space keeps 7, so the second entity gets 302 instead.
  const KyDbObjectId taker = addWithHandle(25), second = addWithHandle(7);
  EXPECT_EQ(idOf(database, 25), taker);
  EXPECT_EQ(idOf(database, 301), viewport);
  EXPECT_EQ(idOf(database, 302), second) << "model space keeps its own";
  // Only the handle moved: the viewport's id stays valid and is still the current one.
  EXPECT_EQ(database.getCurrentViewportId(), viewport);
}

TEST(DefaultDrawing, HasTheBackgroundThatItIsTold) {
  KyDbDatabase database;
  EXPECT_TRUE(database.getBackgroundObjectId().isNull());
  database.GetInteriorData()->initCreateBackgroundObject([] { return new TestEntity; });
  database.ReInit();
  // The background takes 24, which pushes the block edit layout from 24 to 25.
  EXPECT_EQ(database.getBackgroundObjectId(), idOf(database, 24));
  EXPECT_EQ(database.GetInteriorData()->getBlockEditLayoutId(), idOf(database, 25));
}
