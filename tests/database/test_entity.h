/*
 * Provides an entity for tests whose extents are either a fixed box or those of a block it refers
 * to, with helpers that put entities and named records into a database. The block reference goes
 * through the filer but the box does not, so an entity read back has a default box. The helpers
 * return ids of closed objects, ready to be opened by the test.
 */
#pragma once

#include <gtest/gtest.h>

#include "database/objects/tessellated_data.h"
#include "database/runtime/class_list.h"
#include "database/tables/block_record.h"

// A box, or whatever the block shows that it refers to.
class TestEntity : public KyDbEntity {
 public:
  KY_RUNTIME_CLASS(TestEntity)
  TestEntity() : KyDbEntity(std::make_unique<KyDbEntityImpODDrawing>()) {
    // The static registers the class once, when the first entity is made.
    static const KyRxClass* const registered =
        Qv::newKyRxClass("TestEntity", "KyDbEntity", &createRxObject<TestEntity>, nullptr, nullptr, false, 1);
    EXPECT_TRUE(registered);
  }
  // A box one unit wide from x to x + 1, flat at z = 1.
  explicit TestEntity(double x) : TestEntity() { box = KyDbExtents({x, 0, 1}, {x + 1, 1, 1}); }
  explicit TestEntity(KyDbObjectId shown) : TestEntity() { block = shown; }

  KyDbExtents box;
  KyDbObjectId block;
  // Counts the calls over all entities and is not reset here, so tests compare it before and after
  // to see whether extents were measured again.
  static inline int measured = 0;

  Kyad::ErrorStatus getGeomExtents(KyDbExtents& extents, bool useCache) const override {
    ++measured;
    if (const auto* shown = peekAs<KyDbBlockTableRecord>(block))
      return shown->getGeomExtents(extents, useCache);
    extents = box;
    return Kyad::eOk;
  }
  Kyad::ErrorStatus dwgInFields(KyDbDwgFiler* filer) override {
    // Fields are read in the order in which dwgOutFields() writes them.
    KyDbEntity::dwgInFields(filer);
    KyDbHardPointerId read;
    filer->readHardPointerId(&read);
    block = read;
    return dwgInFieldsForExDrawingEntity(filer, 1);
  }
  Kyad::ErrorStatus dwgOutFields(KyDbDwgFiler* filer) const override {
    KyDbEntity::dwgOutFields(filer);
    filer->writeHardPointerId(block);
    return dwgOutFieldsForExDrawingEntity(filer, 1);
  }
};

// Closed. In model space unless another block is given.
inline KyDbObjectId addEntity(KyDbDatabase& database, KyDbEntity* entity, KyDbObjectId block = {}) {
  // Keeps the block open for write until the function returns.
  const KyDbObjectPointer<KyDbBlockTableRecord> owner(block.isNull() ? database.modelSpace() : block,
                                                      KyDb::kForWrite);
  EXPECT_EQ(owner->appendAcDbEntity(entity), Kyad::eOk);
  entity->close();
  return entity->objectId();
}

// Closed.
template <class Record>
KyDbObjectId addRecord(KyDbDatabase& database, const char* name) {
  auto* record = new Record;
  record->setName(name);
  // The table is open only for this statement. The record type names its table type as
  // Record::Table.
  KyDbSymbolTablePointer<typename Record::Table>(&database, KyDb::kForWrite)->add(record);
  record->close();
  return record->objectId();
}
inline KyDbObjectId addBlock(KyDbDatabase& database, const char* name) {
  return addRecord<KyDbBlockTableRecord>(database, name);
}
