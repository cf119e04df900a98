/*
 * These tests check dimension variables set by group code and filed as a sequence of values. A
 * code works just with accessors of its own kind; others read a default and write nothing.
 */
#include "database/tables/dimension_variables.h"

#include <gtest/gtest.h>

#include "database/values/memory_filer.h"

// Ints, flags, the separator, colours and lineweights; then codes of other families.
TEST(DimensionVariables, ByGroupCodeAWholeNumberSetsWhatIsKeptAsOne) {
  // A value too large for 16 bits is ignored, so 70000 leaves 0. The separator keeps one signed
  // byte instead: 300 becomes 44 and 200 becomes -56.
  const struct {
    int code;
    int32_t first, set, then;
  } rows[] = {
      {179, 0, 70000, 0},  {71, 0, 1, 1},      {172, 1, 2, 0},     {278, 44, 300, 44},
      {278, 44, 200, -56}, {176, 7, 256, 256}, {177, 7, 65536, 7}, {371, 0, -1, -1},
      {40, 0, 5, 0},       {342, 0, 5, 0},     {3, 0, 5, 0},       {0, 0, 5, 0},
  };
  for (const auto& row : rows) {
    QvDimensionVariables variables;
    EXPECT_EQ(variables.GetDimVarInt(row.code), row.first) << row.code;
    variables.SetDimVarInt(row.code, row.set);
    EXPECT_EQ(variables.GetDimVarInt(row.code), row.then) << row.code;
  }
}

TEST(DimensionVariables, EachFamilyOfCodesKeepsToItself) {
  QvDimensionVariables variables;
  KyDbObjectId block;
  block.setFromOldId(40);
  // Every setter meets every code, so a value landing in the wrong family would show below.
  for (const int code : {41, 71, 342, 3, 0}) {
    variables.SetDimVarDouble(code, 2.5);
    variables.SetDimVarObjectId(code, block);
    variables.SetDimVarString(code, "<> mm");
  }
  EXPECT_EQ(variables.dimasz, 2.5);
  EXPECT_EQ(variables.dimblk, block);
  EXPECT_EQ(variables.GetDimVarString(3), "<> mm");
  EXPECT_EQ(variables.GetDimVarDouble(71), 0);
  EXPECT_EQ(variables.GetDimVarObjectId(3), KyDbObjectId());
  EXPECT_EQ(variables.GetDimVarString(342), "");
  EXPECT_EQ(variables.GetDimVarString(0), "");  // nor do the block names have a code
}

TEST(DimensionVariables, InAFileAlternateUnitsAreOnForAnyNumberButOtherFlagsForOneAlone) {
  QvDimensionVariables variables;
  variables.dimarcsym = 2;  // the last of all
  KyDbDwgCopyFiler filer;
  QvFields written(filer, QvFields::kWrite);
  variables.fields(written);
  EXPECT_EQ(filer.tell(), 76);

  resbuf* chain = filer.ReleaseData();
  int place = 0;
  for (resbuf* node = chain; node; node = node->next, ++place) {
    // Counted from 0 in the order of filing.
    if (place == 1 || place == 32) node->value.shortValue = 2;  // DIMALT and DIMLIM
  }
  filer.SetData(chain);
  QvDimensionVariables copy;
  // Starts as true, so the false below must come from reading the 2.
  copy.dimlim = true;
  QvFields read(filer, QvFields::kRead);
  copy.fields(read);
  EXPECT_TRUE(copy.dimalt);
  EXPECT_FALSE(copy.dimlim);
  // The last value arriving intact shows that reading kept step with writing.
  EXPECT_EQ(copy.dimarcsym, 2);
}
