/*
 * A cloned dimension style must keep its arrowhead block and its arrowhead name side by side,
 * neither setter overwriting the other.
 */
#include "database/tables/dimension_style.h"

#include <gtest/gtest.h>

#include <memory>

#include "database/test_object.h"

TEST(DimensionStyle, AnArrowheadHasAnIdAndAName) {
  TestDrawing drawing;
  const KyDbObjectId block = drawing.addClosed();
  KyDbDimStyleTableRecord style;
  style.setName("ISO");
  style.setDimblk(block);
  style.setDimblk("_Dot");
  style.setDimpost(nullptr);
  // Code 71 is dimtol, so the clone must show that flag set.
  style.SetDimVarInt(71, 1);

  const std::unique_ptr<KyDbObject> object(style.clone());
  const auto& copy = *KyDbDimStyleTableRecord::cast(object.get());
  EXPECT_EQ(copy.name(), "ISO");
  EXPECT_EQ(copy.dimblk(), block);
  EXPECT_STREQ(copy.getDimblk(), "_Dot");
  EXPECT_TRUE(copy.dimtol());
}
