/*
 * Checks the angle, direction and normalising helpers for plain vectors, mostly at their edges:
 * zero vectors, opposite directions and lengths many orders of magnitude apart.
 */
#include "geometry/basics/kernel_vectors.h"

#include <gtest/gtest.h>

using std::numbers::pi;

TEST(KernelVectors, AngleOfAVector) {
  EXPECT_EQ(kgeVectorAngle2d({1, 0}), 0);
  EXPECT_EQ(kgeVectorAngle2d({0, 1}), pi / 2);
  EXPECT_EQ(kgeVectorAngle2d({-1, 0}), pi);
  EXPECT_EQ(kgeVectorAngle2d({0, -1}), 1.5 * pi);
  // A vector without length gets an answer too, the same as one pointing straight down.
  EXPECT_EQ(kgeVectorAngle2d({0, 0}), 1.5 * pi);
}

TEST(KernelVectors, DirectionsAreComparedWithinEqualVector) {
  const KyGeTol tol(1e-10);
  const KyGeVector3d x(1, 0, 0), back(-2, 0, 0), none;
  EXPECT_TRUE(kgeIsParallel3d(x, back, tol));
  EXPECT_FALSE(kgeIsParallelOrCodirectional3d(x, back, tol, false));
  EXPECT_FALSE(kgeIsParallel3d(x, none, tol));
  EXPECT_TRUE(kgeIsParallel3d(none, none, tol));
  EXPECT_TRUE(kgeIsPerpendicular3d(x, none, tol));
  EXPECT_EQ(kgeVectorAngleTo2d({1, 0}, {0, 0}), 0);
  EXPECT_NEAR(kgeVectorAngleTo2d({1e-5, 0}, {-1e200, 0}), pi, 1e-15);
}

TEST(KernelVectors, ShortVectorsKeepTheirLength) {
  KyGeVector2d v(3e-5, 4e-5);
  // The length is 5e-5, below the tolerance 1e-4, so 0 is returned and the vector stays unscaled.
  EXPECT_EQ(kgeNormalizeGetLength2d(v, 1e-4), 0);
  EXPECT_EQ(v.x, 3e-5);
  EXPECT_NEAR(kgeNormalizeGetLength2d(v, 1e-10), 5e-5, 1e-20);
  EXPECT_NEAR(v.length(), 1, 1e-15);
}
