/*
 * Runs the shared curve checks on straight curves, then looks at crossings between lines, rays and
 * segments and at mirroring in a line.
 */
#include "geometry/curves/line2d.h"

#include "geometry/curve_checks.h"

TEST(Line2d, EveryQuery) { checkEveryQuery(straightCurves()); }

TEST(Line2d, CrossingOfStraightCurvesOnly) {
  const KyGeLine2d line(KyGePoint2d(0, 0), KyGePoint2d(1, 0));
  const KyGeLineSeg2d segment({0, 3}, {0, 1});
  KyGePoint2d point(7, 7);
  EXPECT_FALSE(line.intersectWith(KyGeCircArc2d(), point));
  EXPECT_FALSE(line.isParallelTo(KyGeCircArc2d()));
  EXPECT_FALSE(line.intersectWith(KyGeLine2d(KyGePoint2d(0, 1), KyGePoint2d(-1, 1)), point));
  EXPECT_EQ(point, KyGePoint2d(7, 7));
  // Parallel segments don't meet either, but here the point is reset to the origin, while parallel
  // lines left it at (7, 7).
  EXPECT_FALSE(segment.intersectWith(KyGeLineSeg2d({1, 3}, {1, 1}), point));
  EXPECT_EQ(point, KyGePoint2d::kOrigin);
  EXPECT_TRUE(KyGeRay2d({-1, 2}, {1, 2}).intersectWith(segment, point));
  EXPECT_EQ(point, segment.midPoint());
}

TEST(Line2d, MirroredInALine) {
  const struct {
    KyGePoint2d p1, p2, point, mirrored;
  } cases[] = {
      {{0, 1}, {1, 2}, {0, 0}, {-1, 1}},
      {{5, 3}, {6, 3}, {0, 0}, {0, 6}},
      {{5, 3}, {5, 3}, {0, 0}, {0, 6}},
      {{1e7, 0}, {1e7, -1e-3}, {1e7 - 2, 5}, {1e7 + 2, 5}},
  };
  // The row with two equal points mirrors as if the line were horizontal: (0, 0) goes to (0, 6)
  // across y = 3.
  for (const auto& c : cases) {
    EXPECT_EQ(KyGeMatrix2d::mirroring({c.p1, c.p2}) * c.point, c.mirrored) << c.p1.x << ", " << c.p1.y;
  }
}
