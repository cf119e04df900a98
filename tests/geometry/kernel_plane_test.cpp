/*
 * Tries the frame that a plane derives from its normal and distance. In the first case the origin
 * is (0, 0, 2) * 3, with the normal as given, while `normal()` has length 1. Without a normal,
 * everything is zero.
 */
#include "geometry/basics/kernel_plane.h"

#include <gtest/gtest.h>

TEST(KernelPlane, FrameOfANormal) {
  const struct {
    KyGePlane plane;
    KyGePoint3d origin;
    KyGeVector3d u, v, normal;
  } cases[] = {
      {{0, 0, 2, 3}, {0, 0, 6}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}},
      {{1, 0, 0, 0}, {0, 0, 0}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0}},
      {{0, 0, 0, 5}, {0, 0, 0}, {0, 0, 0}, {0, 0, 0}, {0, 0, 0}},
  };
  for (const auto& c : cases) {
    const KgePlane plane = c.plane.getKgePlane();
    EXPECT_EQ(plane.origin(), c.origin);
    EXPECT_EQ(plane.uAxis(), c.u);
    EXPECT_EQ(plane.vAxis(), c.v);
    EXPECT_EQ(plane.normal(), c.normal);
  }
  EXPECT_EQ(kgeZXPlane.typeCode(), KgeType::principalPlane);
  EXPECT_EQ(kgeZXPlane.normal(), KyGeVector3d::kYAxis);
}
