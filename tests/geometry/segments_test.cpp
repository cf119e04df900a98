/*
 * Checks clipping against a rectangle by a table of exact results, and the crossing of two
 * segments by random points. The random test runs inside inEverySetting, which scales and shifts
 * the points and supplies a tolerance to match. The fixed seed repeats the same points in each
 * run.
 */
#include "geometry/figures/segments.h"

#include <gtest/gtest.h>

#include <limits>
#include <random>

#include "geometry/settings.h"

constexpr double kInfinity = std::numeric_limits<double>::infinity();

TEST(Segments, ClippedToTheUnitSquare) {
  // The segment from (-1, 0.5) to (0.5, 3) has bounds that overlap the square, yet at y = 1 its x
  // is -0.7, so it misses. Infinite or NaN ends are refused.
  const struct {
    KyGePoint2d start, end;
    bool isInside;
    KyGePoint2d clippedStart, clippedEnd;
  } cases[] = {
      {{0.2, 0.1}, {0.9, 0.8}, true, {0.2, 0.1}, {0.9, 0.8}},
      {{-1, 0.5}, {2, 0.5}, true, {0, 0.5}, {1, 0.5}},
      {{0.5, 3}, {0.5, 0.5}, true, {0.5, 1}, {0.5, 0.5}},
      {{-1e6, -1e6}, {1e6, 1e6}, true, {0, 0}, {1, 1}},
      {{1, 0}, {1, 1}, true, {1, 0}, {1, 1}},
      {{-2, 0}, {-1, 1}, false, {}, {}},
      {{-1, 0.5}, {0.5, 3}, false, {}, {}},
      {{0.5, 0.5}, {kInfinity, 0.5}, false, {}, {}},
      {{0.5, 0.5}, {0.5, std::nan("")}, false, {}, {}},
  };
  for (const auto& c : cases) {
    KyGePoint2d start, end;
    EXPECT_EQ(clipSegmentToRect(c.start, c.end, {0, 0}, {1, 1}, start, end), c.isInside);
    if (!c.isInside) continue;
    EXPECT_EQ(start, c.clippedStart);
    EXPECT_EQ(end, c.clippedEnd);
  }
  // A rectangle turned inside out holds nothing.
  KyGePoint2d start, end;
  EXPECT_FALSE(clipSegmentToRect({-9, -8}, {9, 8}, {1, 1}, {0, 0}, start, end));
}

TEST(Segments, MeetAtEndsWhateverTheirSizeAndPlace) {
  std::mt19937 random(1);
  std::uniform_real_distribution<double> coordinate(-1, 1);
  inEverySetting([&](double, const auto& at, double tolerance) {
    const auto point = [&] { return at({coordinate(random), coordinate(random)}); };
    for (int i = 0; i < 100; ++i) {
      const KyGePoint2d p1 = point(), p2 = point(), p3 = point(), middle = p1 + (p2 - p1) / 3;
      KyGePoint2d crossing;
      ASSERT_TRUE(segmentIntersect2d(p1, p2, p3, p2, crossing));
      EXPECT_LE(crossing.distanceTo(p2), tolerance);
      EXPECT_TRUE(segmentIntersect2d(p1, p2, p3, middle, crossing));
      // The second segment stops a thousandth of its length short of the first, and the tolerance
      // must not close that gap.
      EXPECT_FALSE(segmentIntersect2d(p1, p2, p3, middle + (p3 - middle) * 1e-3, crossing));
      EXPECT_FALSE(segmentIntersect2d(p1, p2, middle, p2, crossing)) << "on one line";
    }
  });
}
