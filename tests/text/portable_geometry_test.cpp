/*
 * Checks vector and matrix arithmetic in space where it could break down: vectors too short to
 * have a direction, matrices without an inverse and points that would need a division by zero.
 */
#include "text/layout/portable_geometry.h"

#include <gtest/gtest.h>

#include <numbers>

using namespace QvCodeGe;

TEST(PortableGeometry, VectorsWithoutLengthAreLeftAlone) {
  GeVector3d tiny(0, 0, 1e-11);
  EXPECT_EQ(tiny.normalizeIt().setLength(5).z, 1e-11);
  EXPECT_TRUE(tiny.perpVector() == GeVector3d::kYAxis &&
              GeVector3d(0, 0, 2).perpVector() == -GeVector3d::kYAxis);
  EXPECT_EQ(tiny.angleTo(GeVector3d::kXAxis), 0);
  EXPECT_EQ(GeVector3d(2, 0, 0).angleTo({-1, 0, 0}), std::numbers::pi);
  // These stand at right angles, yet count as parallel: their cross product is only 1e-12 long.
  EXPECT_TRUE(GeVector3d(1e-6, 0, 0).isParallelTo({0, 1e-6, 0}));
  EXPECT_FALSE(tiny.isParallelTo(tiny) || tiny.isPerpendicularTo({1, 0, 0}) || tiny.isCodirectionalTo(tiny));
  EXPECT_TRUE(GeVector3d(3, 4, 0).isCodirectionalTo({6, 8, 0}) &&
              GeVector3d(3, 4, 0).normalize().isUnitLength());
}

TEST(PortableGeometry, MatricesTransformAndInvert) {
  const GeMatrix3d turn = GeMatrix3d::rotation(std::numbers::pi / 2, {0, 0, 5}, {1, 0, 0});
  // The point lies 1 away from the axis through (1, 0, 0), so it turns to (1, 1, 0); the vector
  // below ignores that centre.
  EXPECT_TRUE(turn * GePoint3d(2, 0, 0) == GePoint3d(1, 1, 0));
  EXPECT_TRUE(GeVector3d(2, 0, 0).transformBy(turn) == GeVector3d(0, 2, 0));
  GeMatrix3d whole = GeMatrix3d::scaling(2, {1, 2, 3}).preMultBy(GeMatrix3d::rotation(1, {1, 2, 3}));
  EXPECT_NEAR(whole.det(), 8, 1e-12);
  // The fourth coordinate of (4, 5, 6) becomes 0.5 * 4 + 1 = 3, so the inverse has to undo a
  // division too.
  whole(3, 0) = 0.5;
  EXPECT_TRUE((whole * whole.inverse()).isIdentity());
  EXPECT_TRUE(whole.inverse() * (whole * GePoint3d(4, 5, 6)) == GePoint3d(4, 5, 6));
  EXPECT_TRUE(GeMatrix3d::scaling(0).isSingular() &&
              GeMatrix3d::scaling(0).inverse() == GeMatrix3d::kIdentity);

  GeMatrix3d flat;
  flat[3][3] = 0;
  EXPECT_TRUE(flat * GePoint3d(1, 2, 3) == GePoint3d(1, 2, 3));
  EXPECT_TRUE(GeMatrix3d::planeToWorld({0, 0, 1}).getCsXAxis() == GeVector3d(0, -1, 0));
  EXPECT_TRUE(GeMatrix3d::worldToPlane({1, 0, 0}) * GeVector3d(0, 0, -1) == GeVector3d::kXAxis);
}
