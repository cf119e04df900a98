/*
 * Checks typed access to single extended data values, addressed by application, group code and a
 * place counted from 0 among the values of that code. SetxData creates or extends a group and
 * refuses values that do not fit the code. GetxData returns the last place in use, or -1 if there
 * is none, and changes its output only when the place exists.
 */
#include "database/objects/extended_data_values.h"

#include <gtest/gtest.h>

#include "database/tables/symbol_table.h"

namespace {

using Names = std::vector<QvStringA>;

// Returns the given default when nothing is found, because GetxData leaves the value untouched
// then.
template <class T>
T valueAt(const KyDbObject& object, const char* application, int16_t code, int32_t index, T missing) {
  T value = missing;
  object.GetxData(application, value, code, index);
  return value;
}

}  // namespace

TEST(ExtendedDataValues, AreFoundByApplicationCodeAndPlace) {
  KyDbSymbolTableRecord object;
  int32_t number = 5;
  EXPECT_EQ(object.GetxData("app", number, 1071, 0), -1);
  // Nothing is stored yet, so writing at place 2 also creates places 0 and 1, filled with zeros.
  EXPECT_TRUE(object.SetxData("App", 7, 1071, 2));
  EXPECT_TRUE(object.SetxData("APP", "text", 1000, 0));
  EXPECT_TRUE(object.SetxData("other", 2.5, 1040, 0));
  EXPECT_TRUE(object.SetxData("other", KyGePoint3d(1, 2, 3), 1010, 0));
  EXPECT_TRUE(object.SetxData("other", 9, 1070, 0));

  // Place 5 does not exist. The result is still 2, the last place, so a caller must compare it
  // with the place it asked for.
  EXPECT_EQ(object.GetxData("app", number, 1071, 5), 2);
  EXPECT_EQ(number, 5);
  EXPECT_EQ(object.GetxData("app", number, 1071, 2), 2);
  EXPECT_EQ(number, 7);
  EXPECT_EQ(valueAt(object, "app", 1071, 1, 5), 0) << "missing ones before it are zeros";
  EXPECT_EQ(valueAt<QvStringA>(object, "app", 1000, 0, ""), "text");
  EXPECT_EQ(valueAt(object, "", 1040, 0, 0.0), 2.5) << "without a name all data counts";
  EXPECT_EQ(valueAt(object, "other", 1010, 0, KyGePoint3d()), KyGePoint3d(1, 2, 3));
  EXPECT_EQ(valueAt(object, "other", 1070, 0, 0), 9);
}

TEST(ExtendedDataValues, RefuseCodesThatHoldSomethingElse) {
  KyDbSymbolTableRecord object;
  EXPECT_TRUE(object.SetxData("app", "text", 1000, 0));
  // Code 1000 holds text and 1071 a number, so both mismatched calls are refused.
  EXPECT_FALSE(object.SetxData("app", 7, 1000, 0));
  EXPECT_FALSE(object.SetxData("app", "text", 1071, 0));
  EXPECT_FALSE(object.SetxData("app", 7, 1071, -1));
  // A huge place is refused instead of being filled up with two billion zeros.
  EXPECT_FALSE(object.SetxData("app", 7, 1071, 2'000'000'000));
  int32_t number = 5;
  EXPECT_EQ(object.GetxData("app", number, 1000, 0), -1);
  EXPECT_EQ(number, 5);
  const QvResbufChain data(object.xData());
  // After all the refusals the chain still has just two nodes, the name and its one text.
  EXPECT_FALSE(data->next->next);

  KyDbSymbolTableRecord empty;
  // Reading works without a name, but writing needs one.
  EXPECT_FALSE(empty.SetxData("", 7, 1071, 0));
}

TEST(ExtendedDataValues, AreRemovedByApplication) {
  KyDbSymbolTableRecord object;
  for (const char* name : {"First", "Second", "Third"}) object.SetxData(name, 1, 1071, 0);
  Names names;
  EXPECT_EQ(object.GetAllAppName(names), 3);
  EXPECT_EQ(names, Names({"First", "Second", "Third"}));
  // The list receives the names removed by this call, as they were stored. Its old contents are
  // dropped, so a call that finds nothing leaves it empty.
  object.DeleteXData("SECOND", names);
  EXPECT_EQ(names, Names({"Second"}));
  object.DeleteXData("Second", names);
  EXPECT_EQ(names, Names());
  // A null name removes all applications that are left.
  object.DeleteXData(nullptr, names);
  EXPECT_EQ(names, Names({"First", "Third"}));
  EXPECT_EQ(object.GetAllAppName(names), 0);
}
