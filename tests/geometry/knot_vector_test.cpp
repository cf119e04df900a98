/*
 * Appending to a knot vector returns its new length, not an index.
 */
#include "geometry/nurbs/knot_vector.h"

#include <gtest/gtest.h>

TEST(KnotVector, AppendAnswersTheNewLength) {
  KyGeKnotVector bulges;
  EXPECT_EQ(bulges.append(0.5), 1);
  EXPECT_EQ(bulges.append(-1), 2);
  EXPECT_EQ(bulges[1], -1);
}
