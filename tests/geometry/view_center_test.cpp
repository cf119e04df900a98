/*
 * Checks where a view's line of sight meets a given elevation, and frames built from two vectors.
 */
#include "geometry/basics/view_center.h"

#include <gtest/gtest.h>

#include <numbers>

namespace {

TEST(ViewCenter, LiesWhereTheSightMeetsTheElevation) {
  // In the slanted case, 2 up the view is sqrt2 in both y and z; rising the other 3 - sqrt2 along
  // (0, -1, 1) gives y = 17 + 2 sqrt2. A level sight never meets the elevation, and y stays 20.
  const struct {
    KyGeVector3d direction;
    double twist, elevation;
    KyGePoint2d found;
  } cases[] = {
      {{0, 0, 1}, 0, 0, {11, 22}},
      {{0, 0, 0}, 0, 5, {11, 22}},
      {{0, 0, -3}, 0, 0, {9, 22}},
      {{0, 0, 1}, std::numbers::pi / 2, 0, {8, 21}},
      {{0, -1, 1}, 0, 3, {11, 17 + 2 * std::numbers::sqrt2}},
      {{0, -1, 0}, 0, 3, {11, 20}},
  };
  for (const auto& c : cases)
    EXPECT_EQ(Qv::TOLVOKComputeViewCenterPoint_Do({1, 2}, c.direction, c.twist, {10, 20, 0}, c.elevation),
              c.found)
        << &c - cases;

  KyGeVector3d y, z;
  orthonormalFrameFromAxes(nullptr, nullptr, &y, &z, {}, {0, 2, 0}, {0, 1, 5});
  EXPECT_EQ(y, KyGeVector3d::kZAxis);
  EXPECT_EQ(z, KyGeVector3d::kXAxis);
  orthonormalFrameFromAxes(nullptr, nullptr, &y, &z, {}, {0, 2, 0}, {0, 1, 0});
  EXPECT_EQ(y, KyGeVector3d::kYAxis);
}

}  // namespace
