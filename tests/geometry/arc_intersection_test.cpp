/*
 * Checks where a circular arc meets lines, rays, segments and other arcs. Rows of unit-sized
 * figures are scaled and moved by the callback of inEverySetting, built as curves and intersected,
 * and then the return value, the count and the points are compared in that order. A last test
 * probes how wide a gap still counts as a meeting.
 */
#include <gtest/gtest.h>

#include <memory>
#include <numbers>

#include "geometry/curves/arc2d.h"
#include "geometry/curves/line2d.h"
#include "geometry/settings.h"

using std::numbers::pi;

TEST(ArcIntersection, WithStraightCurves) {
  // farLine is built as a segment too, one that reaches 1e5 steps to both sides of its first
  // point. It tests the loss of digits when the given ends are far from the arc.
  enum Kind { line, ray, segment, farLine };
  const double h = std::sqrt(0.75);
  // The points stand in the order in which they must be found, as they are compared index by
  // index. A line that touches gives its point once.
  const struct {
    const char* what;
    double start, end;
    Kind kind;
    KyGePoint2d from, to;
    std::vector<KyGePoint2d> points;
  } cases[] = {
      {"through", 0, kgeTurn, line, {3, 0.5}, {2, 0.5}, {{-h, 0.5}, {h, 0.5}}},
      {"upright, from the top", 0, kgeTurn, line, {0.5, 3}, {0.5, 4}, {{0.5, h}, {0.5, -h}}},
      {"given far away", 0, kgeTurn, farLine, {0, 0.5}, {1, 0.5}, {{-h, 0.5}, {h, 0.5}}},
      {"touching", 0, kgeTurn, line, {3, -1}, {2, -1}, {{0, -1}}},
      {"passing", 0, kgeTurn, line, {3, 1.01}, {2, 1.01}, {}},
      {"one end inside", 0, kgeTurn, segment, {0, 0.5}, {3, 0.5}, {{h, 0.5}}},
      {"ending before", 0, kgeTurn, segment, {3, 0.5}, {2, 0.5}, {}},
      {"ray towards", 0, kgeTurn, ray, {3, 0.5}, {2, 0.5}, {{-h, 0.5}, {h, 0.5}}},
      {"ray away", 0, kgeTurn, ray, {2, 0.5}, {3, 0.5}, {}},
      {"one of two on the arc", 0, pi / 2, line, {3, 0.5}, {2, 0.5}, {{h, 0.5}}},
      {"none on the arc", -1, 0, line, {3, 0.5}, {2, 0.5}, {}},
      {"between common ends", 0, pi / 2, segment, {1, 0}, {0, 1}, {{0, 1}, {1, 0}}},
      {"goes on where the arc ends", 0, pi / 2, segment, {0, 1}, {-1, 1}, {{0, 1}}},
  };
  inEverySetting([&](double size, const auto& at, double tolerance) {
    for (const auto& c : cases) {
      // Taken from the mapped points, so the step grows with the size of the setting.
      const KyGeVector2d step = at(c.to) - at(c.from);
      std::unique_ptr<KyGeCurve2d> curve;
      if (c.kind == line) curve = std::make_unique<KyGeLine2d>(at(c.from), at(c.to));
      if (c.kind == ray) curve = std::make_unique<KyGeRay2d>(at(c.from), at(c.to));
      if (c.kind == segment) curve = std::make_unique<KyGeLineSeg2d>(at(c.from), at(c.to));
      if (c.kind == farLine)
        curve = std::make_unique<KyGeLineSeg2d>(at(c.from) - step * 1e5, at(c.from) + step * 1e5);
      const KyGeCircArc2d arc(at({0, 0}), size, c.start, c.end);
      // The -1 shows that the count is written even when nothing is found.
      int count = -1;
      KyGePoint2d found[2];
      EXPECT_EQ(arc.intersectWith(*curve, count, found[0], found[1]), !c.points.empty()) << c.what;
      // A wrong count has to stop here, since the loop below uses it as an index into both lists.
      ASSERT_EQ(count, static_cast<int>(c.points.size())) << c.what;
      for (int i = 0; i < count; ++i) EXPECT_LE(found[i].distanceTo(at(c.points[i])), tolerance) << c.what;
    }
  });
}

TEST(ArcIntersection, WithArcs) {
  struct Arc {
    KyGePoint2d center;
    double radius, start, end;
    bool isClockwise = false;
  };
  const double h = std::sqrt(0.75);
  // Unlike a line, a circle that touches another gives its point twice, with a count of 2. Circles
  // that coincide give none. In "a corner" the whole circles cross at (0, 1) and (-1, 0), but only
  // the first is on both arcs. For the small circle of radius r = 1e-4 about (-1, 0), the
  // crossings lie at x = -1 + r * r / 2 = -1 + 5e-9.
  const struct {
    const char* what;
    Arc a, b;
    std::vector<KyGePoint2d> points;
  } cases[] = {
      {"circles", {{0, 0}, 1, 0, kgeTurn}, {{1, 0}, 1, 0, kgeTurn, true}, {{0.5, h}, {0.5, -h}}},
      {"circles that touch", {{0, 0}, 1, 1, 1 + kgeTurn}, {{2, 0}, 1, 0, kgeTurn}, {{1, 0}, {1, 0}}},
      {"a circle inside", {{0, 0}, 1, 0, kgeTurn}, {{0.3, 0}, 0.5, 0, kgeTurn}, {}},
      {"the same center", {{0, 0}, 1, 0, kgeTurn}, {{0, 0}, 1, 0, kgeTurn}, {}},
      {"one point on both", {{0, 0}, 1, 0, pi}, {{1, 0}, 1, 0, kgeTurn}, {{0.5, h}}},
      {"a point on each", {{0, 0}, 1, 0, pi}, {{1, 0}, 1, pi, kgeTurn}, {}},
      {"a corner", {{0, 0}, 1, 0, pi / 2}, {{-1, 1}, 1, 0, pi / 2}, {{0, 1}}},
      {"one goes on in the other", {{0, 0}, 1, 0, pi / 2}, {{0, 3}, 2, 1.5 * pi, kgeTurn}, {{0, 1}, {0, 1}}},
      {"a small circle on a large one",
       {{0, 0}, 1, 0, kgeTurn},
       {{-1, 0}, 1e-4, 0, kgeTurn},
       {{-1 + 5e-9, -1e-4}, {-1 + 5e-9, 1e-4}}},
  };
  inEverySetting([&](double size, const auto& at, double tolerance) {
    for (const auto& c : cases) {
      const auto make = [&](const Arc& arc) {
        return KyGeCircArc2d(at(arc.center), arc.radius * size, arc.start, arc.end, KyGeVector2d::kXAxis,
                             arc.isClockwise);
      };
      int count = -1;
      KyGePoint2d found[2];
      EXPECT_EQ(make(c.a).intersectWith(make(c.b), count, found[0], found[1]), !c.points.empty()) << c.what;
      ASSERT_EQ(count, static_cast<int>(c.points.size())) << c.what;
      for (int i = 0; i < count; ++i) EXPECT_LE(found[i].distanceTo(at(c.points[i])), tolerance) << c.what;
    }
  });
}

TEST(ArcIntersection, NearMissesWithinTheToleranceMeet) {
  const KyGeCircArc2d circle({0, 0}, 1);
  int count = -1;
  KyGePoint2d p1, p2;
  // The default tolerance lies between the two gaps tried: 5e-8 is bridged, and 5e-7 two lines
  // below is not.
  EXPECT_TRUE(circle.intersectWith(KyGeCircArc2d({2 + 5e-8, 0}, 1), count, p1, p2));
  EXPECT_EQ(p1, KyGePoint2d(1, 0));
  EXPECT_FALSE(circle.intersectWith(KyGeCircArc2d({2 + 5e-7, 0}, 1), count, p1, p2));
  EXPECT_TRUE(circle.intersectWith(KyGeLine2d({0, 1 + 5e-8}, {1, 1 + 5e-8}), count, p1, p2));
  EXPECT_EQ(p1, KyGePoint2d(0, 1));
  // The ends of a segment and an arc that stop just short of the other curve.
  EXPECT_TRUE(circle.intersectWith(KyGeLineSeg2d({3, 0}, {1 + 5e-8, 0}), count, p1, p2));
  // The arc begins at an angle of 5e-8, so on a radius of 1 its start stays 5e-8 away from the
  // line.
  EXPECT_TRUE(KyGeCircArc2d({0, 0}, 1, 5e-8, 2).intersectWith(KyGeLine2d({3, 0}, {2, 0}), count, p1, p2));
  EXPECT_EQ(p1, KyGePoint2d(1, 0));

  count = 7;
  // The cast picks the overload for general curves instead of the one for arcs. That one handles
  // straight curves, and for others it returns false and leaves the count as it was.
  EXPECT_FALSE(circle.intersectWith(static_cast<const KyGeCurve2d&>(circle), count, p1, p2));
  EXPECT_EQ(count, 7) << "no straight curve";
}
