/*
 * Checks the text form of handles and how a handle table enters, finds, erases and gives out
 * handles. The fixture's helpers enter each number for one and the same object, so most tests need
 * to look at the numbers alone. next() allocates a handle and enters it at once, because later
 * results depend on which handles are already taken.
 */
#include "database/ids/handle_table.h"

#include <gtest/gtest.h>

#include "database/test_object.h"

TEST(Handle, TextForm) {
  EXPECT_EQ(KyDbHandle(0x1A2B).getString(), "1A2B");
  EXPECT_EQ(KyDbHandle().getString(), "0");
  EXPECT_EQ(KyDbHandle(~uint64_t{0}).getString(), "FFFFFFFFFFFFFFFF");
  // Leading spaces and 0x are skipped, and reading stops at the first character that is no
  // hexadecimal digit, here the x after 2b.
  EXPECT_EQ(KyDbHandle("  0x1a2bxyz").value(), 0x1A2BU);
  EXPECT_EQ(KyDbHandle(u"  0x1a2b\u4e2d").value(), 0x1A2BU);
  EXPECT_TRUE(KyDbHandle("no").isNull());
  // Twenty hexadecimal digits do not fit in 64 bits, so the value stays at the maximum instead of
  // wrapping.
  EXPECT_EQ(KyDbHandle("12345678901234567890").value(), ~uint64_t{0});
}

namespace {

struct HandleTable : testing::Test {
  TestDrawing drawing;
  KyDbHandleTable table;
  KyDbObjectId id = drawing.addClosed();

  bool add(uint64_t value) { return table.addHandle(KyDbHandle(value), id); }
  KyDbObjectId find(uint64_t value) const { return table.findObjectId(KyDbHandle(value)); }
  uint64_t next() {
    const KyDbHandle handle = table.allocHandle();
    EXPECT_TRUE(table.addHandle(handle, id)) << handle.value();
    return handle.value();
  }
};

constexpr uint64_t kLargestGivenOut = 0x00FF'FFFF'FFFF'FFEF;

}  // namespace

TEST_F(HandleTable, FindsWhatWasAdded) {
  for (const uint64_t value :
       {uint64_t{1}, uint64_t{9'999'999}, uint64_t{10'000'000}, uint64_t{0x0200'0000'0000'0001}}) {
    EXPECT_TRUE(find(value).isNull());
    EXPECT_TRUE(add(value));
    EXPECT_FALSE(add(value));
    EXPECT_EQ(find(value), id);
    table.eraseHandle(KyDbHandle(value));
    EXPECT_TRUE(find(value).isNull());
  }
  EXPECT_FALSE(add(0));
  // From this value on the result says nothing about storage: adding it twice succeeds, yet
  // nothing can be found under it.
  EXPECT_TRUE(add(0x00FF'FFFF'FFFF'FFF0));
  EXPECT_TRUE(add(0x00FF'FFFF'FFFF'FFF0));
  EXPECT_TRUE(find(0x00FF'FFFF'FFFF'FFF0).isNull());
}

TEST_F(HandleTable, SmallHandlesFollowTheHighestAndNeverCollide) {
  table.resetForDefaultDrawing();
  EXPECT_EQ(next(), 301U);
  add(5000);
  add(20'000'000);
  EXPECT_EQ(next(), 5001U);
  // A maximum of 299 does not pull the numbers back, but 4998 does. After 4999 the next number,
  // 5000, is taken, and the table then goes above its highest handle, 20'000'000, instead of
  // trying 5001.
  table.setCurrentMaxHandle(299);
  EXPECT_EQ(next(), 5002U);
  table.setCurrentMaxHandle(4998);
  EXPECT_EQ(next(), 4999U);
  EXPECT_EQ(next(), 20'000'001U) << "5000 is taken";
  EXPECT_EQ(next(), 20'000'002U);

  add(kLargestGivenOut);
  table.setCurrentMaxHandle(kLargestGivenOut);
  EXPECT_EQ(next(), 302U) << "no room above the highest";
  table.setCurrentMaxHandle(kLargestGivenOut);
  EXPECT_EQ(next(), 303U);
}

TEST_F(HandleTable, LargeHandlesFillGapsFromTheirStart) {
  constexpr uint64_t kStart = 0x0200'0000'0000'0000;
  // A start is refused if its top byte is 0 or 0xFF.
  for (const uint64_t refused :
       {uint64_t{1}, uint64_t{0x00FF'FFFF'FFFF'FFFF}, uint64_t{0xFF00'0000'0000'0001}}) {
    EXPECT_FALSE(table.reInitCurLargeAllocHandle(refused));
  }
  EXPECT_TRUE(table.reInitCurLargeAllocHandle(kStart));
  EXPECT_EQ(next(), kStart + 300);
  add(kStart + 301);
  add(kStart + 302);
  EXPECT_EQ(next(), kStart + 303);

  // This is the last number under top byte 2. The search then wraps to the low end, where 300 to
  // 303 are taken, which leaves 304.
  EXPECT_TRUE(table.reInitCurLargeAllocHandle(kStart + 0x00FF'FFFF'FFFF'FFFF));
  EXPECT_EQ(next(), kStart + 0x00FF'FFFF'FFFF'FFFF);
  EXPECT_EQ(next(), kStart + 304) << "the numbers under this top byte start again";
  EXPECT_TRUE(table.reInitCurLargeAllocHandle(0));
  EXPECT_EQ(next(), 2U);
}

TEST_F(HandleTable, ObjectsOfNoFileMakeRoom) {
  const KyDbObjectId runTime = drawing.addClosed();
  // An object marked kRunTime gives up its handle to a newcomer and is entered again under a new
  // one.
  runTime.record()->set(QvIdRecord::kRunTime, true);
  runTime.peek()->imp()->setAcDbHandle(KyDbHandle(24));
  ASSERT_TRUE(table.addHandle(KyDbHandle(24), runTime));
  EXPECT_TRUE(add(24));
  EXPECT_EQ(find(24), id);
  KyDbHandle moved;
  runTime.peek()->getAcDbHandle(moved);
  EXPECT_NE(moved.value(), 24U);
  EXPECT_EQ(table.findObjectId(moved), runTime);
}

TEST_F(HandleTable, AWantedHandleThatIsTakenIsReplaced) {
  TestObject* first = new TestObject;
  drawing.objects.add(first, &table, KyDbHandle(40));
  TestObject* second = new TestObject;
  drawing.objects.add(second, &table, KyDbHandle(40));
  EXPECT_EQ(first->imp()->handle().value(), 40U);
  EXPECT_EQ(second->imp()->handle().value(), 41U);
  EXPECT_EQ(find(40), first->objectId());
  EXPECT_EQ(find(41), second->objectId());
}
