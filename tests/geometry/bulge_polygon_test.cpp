/*
 * Checks the centroid of polygons whose edges may be arcs, and whether such a shape holds a point.
 * Both tests repeat their rows in the settings of inEverySetting, mapping the corners and the
 * expected points alike. The bulges stay as they are, being ratios without a length.
 */
#include "geometry/figures/bulge_polygon.h"

#include <numbers>

#include "geometry/settings.h"

using std::numbers::pi;

namespace {

TEST(BulgePolygon, Centroid) {
  // An edge without a bulge in the list is straight. The third row sweeps 4 * 3 * pi / 8 = 1.5 *
  // pi and so is three quarters of a disc. In the last one the arc is only 5e-4 high, and its
  // centroid lies at two fifths of that, 2e-4.
  const struct {
    std::vector<KyGePoint2d> vertices;
    std::vector<double> bulges;
    KyGePoint2d centroid;
  } cases[] = {
      {{{0, 0}, {1, 0}, {1, 1}, {0, 1}}, {}, {0.5, 0.5}},
      {{{-1, 0}, {1, 0}}, {1}, {0, -4 / (3 * pi)}},
      {{{1, 0}, {0, 1}, {0, 0}}, {-std::tan(3 * pi / 8)}, {-4 / (9 * pi), -4 / (9 * pi)}},
      {{{-1, 0}, {1, 0}}, {-5e-4}, {0, 2e-4}},
  };
  KyGePoint2d centroid;
  inEverySetting([&](double, const auto& place, double tolerance) {
    for (const auto& c : cases) {
      std::vector<KyGePoint2d> vertices;
      for (const KyGePoint2d& vertex : c.vertices) vertices.push_back(place(vertex));
      ASSERT_TRUE(bulgePolygonCentroid(vertices, c.bulges, centroid, KyGeTol())) << &c - cases;
      EXPECT_LE(centroid.distanceTo(place(c.centroid)), tolerance) << &c - cases;
    }
  });
  using Points = std::vector<KyGePoint2d>;
  // Nothing here has an area to divide by: no corners, equal corners, corners on one line, or a
  // NaN.
  for (const Points& vertices :
       {Points{}, Points{{1, 1}, {1, 1}}, Points{{0, 0}, {1, 1}, {2, 2}}, Points{{0, 0}, {1, 0}, {NAN, 1}}})
    EXPECT_FALSE(bulgePolygonCentroid(vertices, {}, centroid, KyGeTol()));
}

// A square with half a disc added below and one taken out above.
TEST(BulgePolygon, HoldsPointsByItsArcs) {
  const std::pair<KyGePoint2d, bool> cases[] = {{{1, -0.9}, true}, {{0.1, -0.9}, false}, {{1, 0}, true},
                                                {{1, 2}, false},   {{1, 1.1}, false},    {{1, 0.9}, true},
                                                {{3, 0}, false},   {{-1, 2}, false}};
  const auto holds = [](const std::vector<KyGePoint2d>& corners, const KyGePoint2d& point) {
    constexpr double bulges[] = {1, 0, -1, 0};
    int turns = 0;
    for (int i = 0; i < 4; ++i) turns += turnsAround({corners[i], corners[(i + 1) % 4], bulges[i]}, point);
    // The sign depends on the direction of the outline, so only zero means outside.
    return turns != 0;
  };
  inEverySetting([&](double, const auto& place, double) {
    const std::vector<KyGePoint2d> forth{place({0, 0}), place({2, 0}), place({2, 2}), place({0, 2})};
    // The same bulges fit the reversed corners. The first edge is now the top one, where 1 cuts
    // into the square, and the third is the bottom one, where -1 adds the half disc.
    const std::vector<KyGePoint2d> back(forth.rbegin(), forth.rend());
    for (const auto& [point, isInside] : cases) {
      EXPECT_EQ(holds(forth, place(point)), isInside) << point.x << ", " << point.y;
      EXPECT_EQ(holds(back, place(point)), isInside) << point.x << ", " << point.y;
    }
  });
}

}  // namespace
