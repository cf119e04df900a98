/*
 * Tries lines, rays and segments of the kernel: where two of them meet, when they count as
 * parallel, and how parameters behave past the ends. Curves without length or with damaged numbers
 * have to give a definite answer as well.
 */
#include "geometry/kernel/kernel_line.h"

#include <gtest/gtest.h>

#include <limits>

#include "geometry/settings.h"

constexpr double kInfinity = std::numeric_limits<double>::infinity();

TEST(KernelLine, CurvesMeetWhereBothReach) {
  inEverySetting([](double, const auto& at, double tolerance) {
    const KgeLineSeg across(at({2, -1}), at({2, 1}));
    const auto meets = [&](const KgeLinear& curve) {
      KyGePoint2d point;
      const bool meet = intersectLines(curve, across, point, KyGeTol());
      // Holds for those that do not meet too: the point is where the endless lines cross. The
      // segment that stops at 1.9 returns false and still gives (2, 0).
      EXPECT_LE(point.distanceTo(at({2, 0})), tolerance);
      EXPECT_EQ(intersectLines(across, curve, point, KyGeTol()), meet);
      return meet;
    };
    // Ends that fall short by this much still reach, those that miss by 0.1 do not.
    const KyGeVector2d justOff(5e-8, 0);
    EXPECT_TRUE(meets(KgeLine(at({0, 0}), at({1, 0}))));
    EXPECT_TRUE(meets(KgeLineSeg(at({1, 0}), at({3, 0}))));
    EXPECT_TRUE(meets(KgeLineSeg(at({1, 0}), at({2, 0}) - justOff)));
    EXPECT_FALSE(meets(KgeLineSeg(at({0, 0}), at({1.9, 0}))));
    EXPECT_TRUE(meets(KgeRay(at({0, 0}), at({1, 0}))));
    EXPECT_TRUE(meets(KgeRay(at({2, 0}) + justOff, at({3, 0}))));
    EXPECT_FALSE(meets(KgeRay(at({2.1, 0}), at({3, 0}))));
  });
}

TEST(KernelLine, ParallelCurvesDoNotMeet) {
  const KgeLine line(KyGePoint2d(0, 0), KyGePoint2d(1, 0));
  KyGePoint2d point(7, 7);
  // A slope of 1e-11 is within the tolerance, so these are parallel although they cross far away.
  // Unlike above, the point must then stay untouched.
  EXPECT_FALSE(intersectLines(line, KgeLine({0, 1}, KyGeVector2d(-1, 1e-11)), point, kgeTol));
  EXPECT_FALSE(intersectLines(line, KgeLineSeg({0, 0}, {0, 0}), point, kgeTol));
  EXPECT_FALSE(intersectLines(line, KgeRay({0, kInfinity}, {1, 1}), point, kgeTol));
  EXPECT_FALSE(intersectLines(line, KgeLine({0, std::nan("")}, KyGeVector2d(1, 1)), point, kgeTol));
  EXPECT_EQ(point, KyGePoint2d(7, 7));

  // Opposite directions are parallel too, but a segment without length is parallel to nothing.
  EXPECT_TRUE(line.isParallelTo(KgeLineSeg({0, 5}, {-3, 5}), kgeTol));
  EXPECT_FALSE(line.isParallelTo(KgeLineSeg({0, 5}, {0, 5}), kgeTol));
  KgeRay across;
  line.getPerpLine({4, 4}, across);
  EXPECT_TRUE(line.isPerpendicularTo(across, kgeTol));
  EXPECT_EQ(across.direction(), KyGeVector2d(0, -1));
}

TEST(KernelLine, ParametersBeyondTheEnds) {
  const KgeLineSeg segment({0, 0}, {2, 0});
  const KgeRay ray({0, 0}, {2, 0});
  double param = 0;
  EXPECT_TRUE(segment.closestParam({3, 1}, param, nullptr));
  // A segment stops at its end, where the line through it would give 1.5. The ray below is not cut
  // off at its start and gives -3 / 2.
  EXPECT_EQ(param, 1);
  EXPECT_TRUE(ray.closestParam({-3, 1}, param, nullptr));
  EXPECT_EQ(param, -1.5);
  EXPECT_FALSE(ray.isOn({-3, 0}, KyGeTol()));
  EXPECT_TRUE(ray.isOn({-5e-8, 0}, KyGeTol()));
  // Going backwards makes the length negative.
  EXPECT_EQ(segment.length(1, 0), -2);
  // One unit back from the start of a segment of length 2, so the parameter may leave the range.
  EXPECT_EQ(segment.paramAtLength(0, 1, false), -0.5);
}

TEST(KernelLine, SegmentBetweenEqualPointsIsAPoint) {
  const KgeLineSeg segment({3, 4}, {3, 4});
  double param = 7;
  EXPECT_FALSE(segment.paramOf({0, 0}, param));
  // Set to 0 even though the call fails.
  EXPECT_EQ(param, 0);
  // There is no length to divide by, so the parameter it started from comes back.
  EXPECT_EQ(segment.paramAtLength(0.25, 1, true), 0.25);
  EXPECT_EQ(segment.closestPointTo({0, 0}), KyGePoint2d(3, 4));
  EXPECT_TRUE(segment.isOn({3, 4}, KyGeTol()));
  EXPECT_FALSE(segment.isOn({3, 5}, KyGeTol()));
}
