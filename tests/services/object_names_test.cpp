/*
 * Converts an object id to an index, an entity name and a handle and back again, first while the
 * database lives and then after it is gone. The second test carries the id, index and name out of
 * the scope that destroys the database, and expects empty answers from them rather than a failure.
 * The last one reads names of table records.
 */
#include "database/tables/object_names.h"

#include <gtest/gtest.h>

#include "database/test_entity.h"
#include "services/current_space.h"

using namespace KrxDbgUtils;

TEST(ObjectNames, LeadToTheObjectAndBack) {
  KyDbDatabase database;
  auto* entity = new TestEntity;
  EXPECT_EQ(addToCurrentSpace(nullptr, &database), Kyad::eInvalidInput);
  EXPECT_EQ(addToCurrentSpaceAndClose(entity, &database), Kyad::eOk);
  const KyDbObjectId id = entity->objectId();
  EXPECT_EQ(id.peek()->ownerId(), database.modelSpace());
  EXPECT_TRUE(entity->isClose());

  EXPECT_EQ(IdIndexToObjId(objIdToIdIndex(id)), id);
  EXPECT_EQ(getObjectDatabase(id), &database);
  KyDbObjectId found;
  int32_t name[2];
  objIdToEname(id, name);
  enameToObjId(name, found);
  EXPECT_EQ(found, id);
  QvStringA handle;
  EXPECT_TRUE(objIdToHandleStr(id, handle));
  EXPECT_EQ(handle, "12D");
  // Handles are written with capital digits but read in either case.
  EXPECT_EQ(handleStrToObjId(&database, "12d", found), Kyad::eOk);
  EXPECT_EQ(found, id);
  EXPECT_EQ(handleToIdIndex(&database, objIdToHandle(id)), objIdToIdIndex(id));
}

TEST(ObjectNames, LeadNowhereWhenTheObjectIsGone) {
  KyDbObjectId id;
  int32_t index, name[2];
  {
    KyDbDatabase database;
    id = addEntity(database, new TestEntity);
    index = objIdToIdIndex(id);
    objIdToEname(id, name);
    // Starts as a valid id, so that the failed lookup has to clear it and not merely leave it
    // alone. found below starts from the stale id for the same reason.
    KyDbObjectId none = id;
    EXPECT_EQ(handleStrToObjId(&database, "FFFF", none), Kyad::eNotInList);
    EXPECT_TRUE(none.isNull());
    EXPECT_EQ(handleToIdIndex(&database, KyDbHandle(0xFFFF)), 0);
  }
  // An id whose database has gone must answer just like a null id.
  for (const KyDbObjectId gone : {id, KyDbObjectId()}) {
    EXPECT_EQ(objIdToIdIndex(gone), 0);
    EXPECT_FALSE(getObjectDatabase(gone));
    EXPECT_TRUE(objIdToHandle(gone).isNull());
    QvStringA text;
    EXPECT_FALSE(objIdToHandleStr(gone, text));
    EXPECT_EQ(getSymbolTableRecordName(gone, true), "");
  }
  EXPECT_TRUE(IdIndexToObjId(index).isNull());
  EXPECT_FALSE(getObjectDatabase(index));
  KyDbObjectId found = id;
  enameToObjId(name, found);
  EXPECT_TRUE(found.isNull());
}

TEST(ObjectNames, OfTableRecords) {
  KyDbDatabase database;
  EXPECT_EQ(getSymbolTableRecordName(database.clayer(), false), "0");
  // The flag decides whether the name of the model space is given or left empty. A table's own id,
  // as in the last check, yields no name even with true.
  EXPECT_EQ(getSymbolTableRecordName(database.modelSpace(), false), "");
  EXPECT_EQ(getSymbolTableRecordName(database.modelSpace(), true), "*Model_Space");
  EXPECT_EQ(getSymbolTableRecordName(database.layerTableId(), true), "");
}
