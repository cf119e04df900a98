/*
 * Checks polygon containment, point extents, spike trimming and the conversion of a matrix to
 * floats against small hand-made inputs. Boxes and arrays come back through reference arguments,
 * so they are compared along with the returned flag.
 */
#include "geometry/figures/point_runs.h"

#include <gtest/gtest.h>

#include <vector>

#include "geometry/basics/renderer_matrix.h"

TEST(PointRuns, PolygonHoldsItsInnerPoints) {
  const std::vector<KyGePoint2d> hook{{0, 0}, {4, 0}, {4, 4}, {3, 4}, {3, 1}, {0, 1}};
  const struct {
    double x, y;
    // The hook is a bar one high with an upright at its right end, so (1, 3) is within its bounds
    // but outside it. (1, 1), on the bar's top edge, counts as outside.
    bool isInside;
  } cases[] = {{1, 0.5, true},  {3.5, 3, true}, {1, 3, false},  {-1, 0.5, false},
               {5, 0.5, false}, {1, 1, false},  {3.5, 1, true}, {3.5, std::nan(""), false}};
  for (const auto& c : cases) EXPECT_EQ(isPointInPolygon(hook, c.x, c.y), c.isInside) << c.x << ", " << c.y;
  EXPECT_FALSE(isPointInPolygon(std::span(hook).first(2), 1, 0));
}

TEST(PointRuns, BoxOfReadyMadePieces) {
  std::vector<KyGePoint3d> line;
  for (int i = 0; i < 50; ++i) line.push_back({1.0 * i, -2.0 * i, 1e9});
  KgeBox2d box;
  EXPECT_FALSE(getPointsExtents({}, {}, box));
  EXPECT_TRUE(box.isEmpty());
  // With the last argument true, just the first ten of the 50 points count: i = 9 gives x 9 and y
  // -18.
  EXPECT_TRUE(getPointsExtents({}, line, box, true));
  EXPECT_EQ(box.max, KyGePoint2d(9, 0));
  EXPECT_EQ(box.min, KyGePoint2d(0, -18));

  const KyGePoint2dFloat triangle[] = {{0, 0}, {0.25, 0}, {0, 0.5}};
  KgeBox2d far;
  // 1e9 + 0.25 does not fit in a float, so the offset must be added in double.
  EXPECT_TRUE(getPointsExtentsF({1e9, -1e9}, triangle, {}, far));
  EXPECT_EQ(far.max, KyGePoint2d(1e9 + 0.25, -1e9 + 0.5));
}

TEST(PointRuns, SpikeIsTakenOffEitherEnd) {
  const KyArray<double> fourParams{0, 1, 2, 3};
  const struct {
    const char* what;
    KyArray<KyGePoint2d> points;
    bool atStart, atEnd;
  } cases[] = {
      {"spike at the start", {{50, 30}, {0, 0}, {1, 0}, {2, 0.01}}, true, false},
      {"spike at the end", {{-2, 0.01}, {-1, 0}, {0, 0}, {50, 30}}, false, true},
      {"on one line", {{0, 0}, {30.1, 10}, {30.4, 10 + 0.3 / 3.01}, {90.3, 30}}, false, false},
      {"equal points", {{50, 30}, {0, 0}, {0, 0}, {2, 0}}, false, false},
  };
  for (const auto& c : cases) {
    KyArray<KyGePoint2d> points = c.points;
    KyArray<double> params = fourParams;
    EXPECT_FALSE(trimSampleEndSpike(1, points, params)) << "too few points";
    // From index 0 only a spike at the front goes, and its parameter with it: 0, 1, 2, 3 becomes
    // 1, 2, 3. The refused call above must leave both arrays as they were.
    EXPECT_EQ(trimSampleEndSpike(0, points, params), c.atStart) << c.what;
    if (c.atStart) {
      EXPECT_EQ(points[0], c.points[1]);
      EXPECT_EQ(params[0], 1);
      EXPECT_EQ(params.length(), 3);
    }
    // The same samples as the end of a longer run.
    points = c.points;
    params = fourParams;
    points.insertAt(0, c.points[0] - KyGeVector2d(1, 1));
    params.insertAt(0, -1);
    EXPECT_EQ(trimSampleEndSpike(1, points, params), c.atEnd) << c.what;
    EXPECT_EQ(params.length(), c.atEnd ? 4 : 5) << c.what;
    EXPECT_EQ(points.length(), params.length());
  }
}

TEST(RendererMatrix, TranslationComesLast) {
  const std::array<float, 16> floats = matrixToFloat(KyGeMatrix3d::translation({1, 2, 3}));
  EXPECT_EQ(floats, (std::array<float, 16>{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 1, 2, 3, 1}));
}
