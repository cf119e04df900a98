/*
 * Tries the common part of two intervals and the comparison of their bounds, with ends and
 * without.
 */
#include "geometry/basics/intervals.h"

#include <gtest/gtest.h>

// The upper bound comes first in the braces, and so does its flag.
static KyGeInterval between(double lower, double upper) { return {upper, lower, 1e-3, true, true}; }
// The 0 is no bound: the flag for the upper end is off.
static KyGeInterval from(double lower) { return {0, lower, 1e-3, false, true}; }

TEST(Intervals, CommonPart) {
  KyGeInterval common = between(7, 8);
  EXPECT_FALSE(intersectIntervals(between(0, 1), between(2, 3), common));
  // Both go on for ever from 1, but a common part without an upper end counts as none.
  EXPECT_FALSE(intersectIntervals(from(0), from(1), common));
  EXPECT_FALSE(intersectIntervals(KyGeInterval(), from(1), common));
  EXPECT_EQ(common.lower, 7) << "must stay when there is nothing in common";

  common = from(1);
  // The result goes into one of the two inputs, which must have been read by then.
  EXPECT_TRUE(intersectIntervals(between(0, 2), common, common));
  EXPECT_TRUE(intervalsEqual(common, between(1, 2)));
  EXPECT_EQ(common.tolerance, 1e-3);
}

TEST(Intervals, BoundsAreEqualWithinTheLargerTolerance) {
  KyGeInterval exact = between(0, 1), shifted = between(9e-4, 1.002);
  exact.tolerance = 0;
  // The bounds are 9e-4 apart and the upper ones 2e-3; the larger tolerance is 1e-3.
  EXPECT_TRUE(lowerBoundsEqual(exact, shifted));
  EXPECT_FALSE(upperBoundsEqual(exact, shifted));
  EXPECT_FALSE(upperBoundsEqual(exact, from(0)));
  EXPECT_TRUE(upperBoundsEqual(from(0), from(1)));
}
