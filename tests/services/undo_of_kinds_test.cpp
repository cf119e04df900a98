/*
 * Checks undo for objects whose data plain entities lack, by deleting or editing them in a drawing
 * that records and then comparing the filed body or the changed value. Marks set by InCmdFlag
 * decide how far one UndoCmd goes back.
 */
#include <gtest/gtest.h>

#include "services/copies.h"
#include "services/undo/undo.h"

// Undo of what only single kinds of objects have.

namespace {

class UndoOfKinds : public testing::Test {
 protected:
  UndoOfKinds() {
    installUndo();
    getArxData().enableUndo = true;
    // The guard has to be in place while the database is made, so that the drawing records.
    const CSetEnableRecordUndo recorded;
    drawing = std::make_unique<KyDbDatabase>();
    undo = drawing->undoController();
  }
  ~UndoOfKinds() override { getArxData().enableUndo = false; }

  std::unique_ptr<KyDbDatabase> drawing;
  QvUndo* undo;
};

// A proxy that carries handles and raw bytes of a class unknown here, which undo has to bring back
// unchanged.
KyDbEntity* newKeptRecord() {
  auto* proxy = new KyDbProxyEntity;
  proxy->getProxyEntityImp()->SetProxyClass({"Stranger", -2, 7, true});
  proxy->getProxyEntityImp()->SetQvCustomEntityData({{KyDbHandle(1), KyDbHandle(9)}, {1, 2, 3}}, {});
  return proxy;
}

TEST_F(UndoOfKinds, DeletedEntitiesComeBackWhole) {
  std::vector<KyDbEntity*> entities{newKeptRecord()};
  for (const auto make : kEntityMakers) entities.push_back(make({1, 2, 0}));
  for (KyDbEntity* entity : entities) {
    SCOPED_TRACE(entity->isA()->name());
    const KyDbObjectId id = addEntity(*drawing, entity);
    const std::string before = bodyOf(*drawing);
    ASSERT_FALSE(before.empty());
    // The entity was added before this mark, so undo takes back the deletion alone.
    undo->InCmdFlag("delete", 0);
    EXPECT_EQ(KyDbObjectPointer<KyDbEntity>(id, KyDb::kForWrite).clear(), Kyad::eOk);
    EXPECT_FALSE(id.isValid());
    undo->UndoCmd();
    EXPECT_TRUE(bodyOf(*drawing) == before);
  }
}

TEST_F(UndoOfKinds, ACustomEntityIsCheckedAtEachEdit) {
  const KyDbObjectId id = addEntity(*drawing, new KyDbCustomEntity);
  auto& entity = *peekAs<KyDbCustomEntity>(id);
  drawing->GetInteriorData()->getEntityUpDisplayManager()->add(id);
  drawing->setModifyed(false);
  // Asking for write access to an entity that isn't open throws.
  EXPECT_THROW(entity.assertWrite(), std::logic_error);
  // The pointer closes the entity at the end of each turn, so the two names belong to separate
  // commands and one undo leads back to "first".
  for (const char* name : {"first", "second"}) {
    undo->InCmdFlag(name, 0);
    const KyDbObjectPointer<KyDbCustomEntity> open(id, KyDb::kForWrite);
    open->assertWrite();
    open->setTypeName(name);
  }
  EXPECT_TRUE(drawing->isModifyed());
  undo->UndoCmd();
  EXPECT_STREQ(entity.getTypeName(), "first");
}

}  // namespace
