/*
 * Checks guard objects that change some state while they live and put it back when they are
 * destroyed. The cases cover nesting, repeated use, null ids and state that was already set.
 */
#include "database/drawing/guards.h"

#include <gtest/gtest.h>

#include "database/drawing/database.h"
#include "database/ids/id_list.h"
#include "database/objects/xrecord.h"

TEST(Guards, SwitchesComeBackWhenTheBlockEnds) {
  {
    // The inner guard ends first and must not switch the assertion back on while the outer one
    // lives.
    const CDisableAssertWrite outer;
    { const CDisableAssertWrite inner; }
    EXPECT_FALSE(getArxData().assertWrite);
  }
  EXPECT_TRUE(getArxData().assertWrite);
}

TEST(Guards, ReadingEndsWithTheInnerReadButTextsAlignAfterTheOuterOne) {
  {
    const QvSetCallReadOpt outer;
    { const QvSetCallReadOpt inner; }
    EXPECT_FALSE(getArxData().readingFile);
    EXPECT_FALSE(getArxData().alignTexts);
  }
  EXPECT_TRUE(getArxData().alignTexts);
}

TEST(Guards, DragImagesShowALimitedNumberOfEntities) {
  const auto fill = [] {
    int count = 0;
    // The bound of 1000 ends the loop when no guard is counting and nothing sets a limit.
    while (count < 1000 && QvArxTmpGraphUnitCount::IsBlockReferenceForDragDisplayEntityNum()) {
      QvArxTmpGraphUnitCount::AddBlockReferenceForDragDisplayEntityNum();
      ++count;
    }
    return count;
  };
  // The second round shows that each new guard starts counting from zero.
  for (int round = 0; round < 2; ++round) {
    const QvArxTmpGraphUnitCount counting;
    EXPECT_EQ(fill(), 500);
  }
  EXPECT_EQ(fill(), 1000);
}

TEST(Guards, RedrawingOnCloseStaysWhereItWasAsked) {
  const uint64_t word = QvIdListInternal::NewObjectId();
  KyDbObjectId id;
  id.setFromOldId(word);
  // Runs with the flag clear and set beforehand, since the guard must restore the old value, not
  // just clear it.
  for (const bool asked : {false, true}) {
    id.record()->set(QvIdRecord::kUpdateOnClose, asked);
    {
      const CTempOnCloseImpUpdateGraphics redraw(id);
      EXPECT_TRUE(id.record()->has(QvIdRecord::kUpdateOnClose));
    }
    EXPECT_EQ(id.record()->has(QvIdRecord::kUpdateOnClose), asked);
  }
  QvIdListInternal::FreeObjectId(word);
  const CTempOnCloseImpUpdateGraphics nothing{KyDbObjectId()};
}

TEST(Guards, OneObjectGetsAFixedHandle) {
  KyDbDatabase database;
  auto *chosen = new KyDbXrecord, *other = new KyDbXrecord;
  const KyDbSetHandle fixed(chosen, KyDbHandle(0x5000), &database);
  // The other object is added first to show that the handle waits for the chosen one.
  database.addKyDbObject(other);
  database.addKyDbObject(chosen);
  EXPECT_EQ(other->imp()->handle(), KyDbHandle(301));
  EXPECT_EQ(chosen->imp()->handle(), KyDbHandle(0x5000));
}
