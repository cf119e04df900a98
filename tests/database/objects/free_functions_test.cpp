
/*
 * Checks three helpers that stand outside any class: the test for bare anonymous prefixes, the
 * swap of extend bits and the copying of extended data to several objects.
 */
#include <gtest/gtest.h>

#include "database/objects/entity.h"
#include "database/objects/generated_name.h"
#include "database/objects/object.h"

TEST(FreeFunctions, OnlyTheBarePrefixesAreFixedAnonymousNames) {
  for (const char* name : {"*U", "*D"}) EXPECT_TRUE(Qv::IsFixAnonymityRecordName(name)) << name;
  for (const char* name : {"*U1", "*u", "*X", "U", ""})
    EXPECT_FALSE(Qv::IsFixAnonymityRecordName(name)) << name;
}

TEST(FreeFunctions, ExtendBitsChangeSides) {
  // The two lower bits trade places with the two above them. So 6, which is 2 + 4, becomes 8 + 1 =
  // 9, and 16 lies outside the four bits and is dropped.
  const struct { int32_t bits, reversed; } rows[] = {{1, 4}, {2, 8}, {6, 9}, {15, 15}, {16, 0}};
  for (const auto& row : rows) {
    EXPECT_EQ(Qv::ReverseExtendDirection(row.bits), row.reversed);
    EXPECT_EQ(Qv::ReverseExtendDirection(row.reversed), row.bits & 15);
  }
}

TEST(FreeFunctions, AllExtendedDataGoesToEachObject) {
  KyDbObject source, first, second;
  const QvResbufChain data(Qv::kyutBuildList(1001, "ONE", 1070, 1, 1001, "TWO", 1000, "text", 0));
  // The null entry must be passed over without stopping the copy to the object behind it.
  KyArray<void*> targets{&first, nullptr, &second};
  Qv::copEntityxData(&source, targets);
  EXPECT_FALSE(first.isHaveExData(nullptr));
  source.setXData(data.get());
  Qv::copEntityxData(&source, targets);
  for (const KyDbObject* object : {&first, &second}) {
    ASSERT_TRUE(object->isHaveExData("one"));
    EXPECT_STREQ(object->getConstXData("two")->next->value.string, "text");
  }
}
