/*
 * Checks the extents of a region and who holds its contours after setData and useData.
 */
#include "geometry/figures/region.h"

#include <gtest/gtest.h>

TEST(Region, ExtentsOfAllContours) {
  KyGeRegion region;
  KyGePoint3d min(1, 2, 3), max;
  region.addContour(KyGeRegion::Contour());
  EXPECT_FALSE(region.isEmpty());
  EXPECT_FALSE(region.getExtents(min, max));
  EXPECT_EQ(min, KyGePoint3d(1, 2, 3));

  region.addContour({{0, 0, 5}, {2, -1, 9}});
  region.addContour({{-3, 4, 1}});
  ASSERT_TRUE(region.getExtents(min, max));
  // Z comes from the first point, 5; the 9 and 1 of later points do not widen it.
  EXPECT_EQ(min, KyGePoint3d(-3, -1, 5));
  EXPECT_EQ(max, KyGePoint3d(2, 4, 5));
}

TEST(Region, TakesOrCopiesContours) {
  std::vector contours{new KyGeRegion::Contour{{1, 1, 1}}, new KyGeRegion::Contour{{2, 2, 2}}};
  KyGeRegion region;
  // setData copies, so the 7 written next does not reach the region until useData takes the
  // pointers over and empties the vector.
  region.setData(contours);
  (*contours[0])[0].x = 7;
  EXPECT_EQ((*region.atData(0))[0].x, 1);
  region.useData(contours);
  EXPECT_TRUE(contours.empty());
  EXPECT_EQ((*region.atData(0))[0].x, 7);
  EXPECT_EQ(region.atData(-1), nullptr);
  EXPECT_EQ(region.atData(2), nullptr);
}
