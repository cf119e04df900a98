/*
 * Checks how two segments, or a line and a plane, are brought to a crossing, and when none is
 * reported. Two arguments work together for segments: the mode names the segments that may be
 * lengthened, and the flags name the ends at which this may happen. Fixed cases cover that
 * interplay, equal points and coordinates that are no numbers, and random ones compare the
 * crossing with a point chosen beforehand. The last tests cover single points against a segment
 * and the foot of a perpendicular.
 */
#include "geometry/figures/line_intersection.h"

#include <gtest/gtest.h>

#include <random>

#include "geometry/settings.h"

using namespace CQvGeometry;

TEST(LineIntersection, GoesOnBeyondEndsAsAllowed) {
  // The first segment ends before the crossing at (2, 0), the second begins after it.
  const KyGePoint2d p1(0, 0), p2(1, 0), p3(2, 1), p4(2, 2);
  // To reach (2, 0) the first segment has to go on beyond its end and the second to before its
  // start. So the mode must be both, and the flags must hold at least beyondFirstEnd and
  // beyondSecondStart.
  const struct {
    Intersect mode;
    int32_t extend;
    bool meet;
  } cases[] = {
      {Intersect::neither, beyondAllEnds, false},
      {Intersect::first, beyondAllEnds, false},
      {Intersect::second, beyondAllEnds, false},
      {Intersect::both, beyondAllEnds, true},
      {Intersect::both, beyondFirstEnd | beyondSecondStart, true},
      {Intersect::both, beyondFirstEnd, false},
      {Intersect::both, beyondFirstStart | beyondSecondStart, false},
      {Intersect::both, 0, false},
  };
  for (const auto& c : cases) {
    KyGePoint2d crossing(7, 7);
    EXPECT_EQ(intersecLineAndLine(p1, p2, p3, p4, c.mode, crossing, c.extend), c.meet);
    // Without a crossing the output has to keep the value it had before the call.
    EXPECT_EQ(crossing, c.meet ? KyGePoint2d(2, 0) : KyGePoint2d(7, 7));
  }
  KyGePoint2d crossing;
  // The second segment now runs from (2, -1) to (2, 2) and holds the crossing itself, so only the
  // first needs lengthening, and only at its end.
  EXPECT_TRUE(intersecLineAndLine(p1, p2, {2, -1}, p4, Intersect::first, crossing, beyondFirstEnd));
  EXPECT_FALSE(intersecLineAndLine(p1, p2, {2, -1}, p4, Intersect::first, crossing, beyondFirstStart));
  EXPECT_TRUE(intersecLineAndLine({0, 0}, {3, 0}, p3, p4, Intersect::second, crossing, beyondSecondStart));
  EXPECT_FALSE(intersecLineAndLine({0, 0}, {3, 0}, p3, p4, Intersect::second, crossing, beyondSecondEnd));
}

TEST(LineIntersection, FindsTheCrossingWhateverSizeAndPlace) {
  std::mt19937 random(1);
  // The angle between the segments stays within 0.2 to 2.9 radians, clear of 0 and pi where they
  // would be parallel. Places from -1 to 2 put the crossing before, on and behind a segment.
  std::uniform_real_distribution<double> angle(0, 6.28), between(0.2, 2.9), part(-1, 2);
  inEverySetting([&](double size, const auto& at, double tolerance) {
    const KyGePoint2d expected = at({0, 0});
    for (int i = 0; i < 300; ++i) {
      KyGeVector2d a(size, 0);
      a.rotateBy(angle(random));
      KyGeVector2d b = a;
      b.rotateBy(between(random));
      // How far along each segment the crossing lies.
      const double onA = part(random), onB = part(random);
      const KyGePoint2d p1 = expected - a * onA, p3 = expected - b * onB;
      // This is the distance to the nearer of 0 and 1: 0.9995 gives 0.0005 and is skipped. So
      // close to an end, the tolerance and not the geometry would decide whether the crossing is
      // on the segment.
      const auto isNearEnd = [](double param) { return std::abs(std::abs(param - 0.5) - 0.5) < 1e-3; };
      if (isNearEnd(onA) || isNearEnd(onB)) continue;

      KyGePoint2d crossing;
      ASSERT_TRUE(intersecLineAndLine(p1, p1 + a, p3, p3 + b, Intersect::both, crossing, beyondAllEnds));
      EXPECT_LE(crossing.distanceTo(expected), tolerance);
      const bool isOnBoth = std::max(std::abs(onA - 0.5), std::abs(onB - 0.5)) < 0.5;
      EXPECT_EQ(intersecLineAndLine(p1, p1 + a, p3, p3 + b, Intersect::neither, crossing, 0), isOnBoth);
      // Both segments run along a here, so they are parallel and no lengthening helps.
      EXPECT_FALSE(intersecLineAndLine(p1, p1 + a, p3, p3 + a, Intersect::both, crossing, beyondAllEnds));
    }
  });
}

TEST(LineIntersection, ALineMeetsWhatBeginsOnItAtCoordinatesInMillimetres) {
  std::mt19937 random(1);
  std::uniform_real_distribution<double> place(0, 50000), part(0, 1);
  // Near 5.5e9 neighbouring doubles are about 1e-6 apart, so the point computed on the line is
  // rounded slightly off it. The line must still meet a segment that begins there.
  const auto point = [&] { return KyGePoint2d(5e8 + place(random), 5.5e9 + place(random)); };
  for (int i = 0; i < 1000; ++i) {
    const KyGePoint2d start = point(), end = point(), on = start + (end - start) * part(random);
    KyGePoint2d crossing;
    EXPECT_TRUE(intersecLineAndLine(start, end, on, point(), Intersect::first, crossing, beyondAllEnds));
  }
}

TEST(LineIntersection, EndsAndPoints) {
  const KyGePoint3d a(0, 0, 1), b(4, 0, 2), on(1, 0, 3), off(1, 1, 4);
  KyGePoint3d crossing;
  // A shared end or a point on the segment needs no lengthening, so the answer is the same in each
  // mode.
  for (const Intersect mode : {Intersect::neither, Intersect::first, Intersect::second, Intersect::both}) {
    ASSERT_TRUE(intersecLineAndLine(a, b, b, off, mode, crossing, 0));
    EXPECT_EQ(crossing, b);
    ASSERT_TRUE(intersecLineAndLine(a, b, on, on, mode, crossing, 0));
    // The crossing is found in x and y only. A shared end is returned with its height, but a point
    // within the segment comes back with z = 0, though its own height is 3.
    EXPECT_EQ(crossing, KyGePoint3d(1, 0, 0));
    EXPECT_FALSE(intersecLineAndLine(a, b, off, off, mode, crossing, 0));
    EXPECT_FALSE(intersecLineAndLine(on, on, off, off, mode, crossing, 0));
    EXPECT_FALSE(intersecLineAndLine(a, b, {1, std::nan(""), 0}, off, mode, crossing, beyondAllEnds));
  }
}

TEST(LineIntersection, PointKeptForASegment) {
  const KyGePoint2d start(0, 0), end(1, 0);
  const auto isKept = [&](double x, int32_t extend) {
    return IsAddIntersectPoint(start, end, {x, 0}, extend);
  };
  // A point 5e-8 behind the end still counts as on the segment.
  EXPECT_TRUE(isKept(1 + 5e-8, 0));
  EXPECT_FALSE(isKept(2, beyondFirstStart));
  EXPECT_TRUE(isKept(2, beyondFirstEnd));
  EXPECT_TRUE(isKept(-1, beyondFirstStart));
  EXPECT_FALSE(isKept(-1, beyondFirstEnd | beyondSecondEnd));
  // Flags of the second segment count as well: beyondSecondStart lets a point before the start
  // pass, while the two end flags above don't.
  EXPECT_TRUE(isKept(-1, beyondSecondStart | beyondSecondEnd));
}

TEST(LineIntersection, LineAndPlane) {
  const KyGePoint3d origin;
  const KyGeVector3d up(0, 0, 1);
  const auto meets = [&](const KyGePoint3d& point, const KyGeVector3d& direction, bool& onPlane,
                         KyGePoint3d& result) {
    return KyGeUtils::intersectLinePlane(origin, up, point, direction, onPlane, result, KyGeTol());
  };
  KyGePoint3d result;
  bool onPlane = true;
  EXPECT_TRUE(meets({1, 2, 5}, {0, 0, -1}, onPlane, result));
  EXPECT_FALSE(onPlane);
  EXPECT_EQ(result, KyGePoint3d(1, 2, 0));
  EXPECT_FALSE(meets({1, 2, 5}, {1, 0, 0}, onPlane, result));
  EXPECT_FALSE(onPlane);
  // A line lying in the plane counts as meeting it and sets onPlane, but there is no single point,
  // so result keeps (1, 2, 0) from the first call.
  EXPECT_TRUE(meets({7, 7, 0}, {1, 0, 0}, onPlane, result));
  EXPECT_TRUE(onPlane);
  EXPECT_FALSE(meets({7, 7, std::nan("")}, {0, 0, 1}, onPlane, result));
  EXPECT_EQ(result, KyGePoint3d(1, 2, 0)) << "touched without an answer";
}

TEST(LineIntersection, FootOfThePerpendicular) {
  const struct {
    double x2, px, py, footX;
  } cases[] = {{10, 5, 5, 5}, {10, 20, 3, 20}, {1e-4, 2e-4, 1, 2e-4}, {0, 5, 5, 0}};
  // The line has no ends, so the foot may lie at x = 20 although the points given are 0 and 10.
  // When both points are equal, that point is the foot.
  for (const auto& c : cases) {
    double x = 7, y = 7;
    ClosestPointOnLine(0, 0, c.x2, 0, c.px, c.py, x, y);
    EXPECT_NEAR(x, c.footX, 1e-12);
    EXPECT_EQ(y, 0);
  }
}
