/*
 * Checks circular and elliptical arcs, flat and in space, from their construction to their answers
 * for useless numbers. Most tests hold a table of arcs with results worked out by hand and loop
 * over its rows. Arcs built from points are also scaled and moved, so that rounding shows far from
 * the origin. The last parts feed zero, negative, infinite and NaN values and look for bounded
 * work and defined fallbacks.
 */
#include <limits>
#include <numbers>

#include "geometry/curve_checks.h"
#include "geometry/curves/arc3d.h"

using std::numbers::pi;

constexpr double kInfinity = std::numeric_limits<double>::infinity();

TEST(Arcs, CircularArcsAnswerEveryQuery) { checkEveryQuery(circularArcs()); }
TEST(Arcs, EllipticalArcsAnswerEveryQuery) { checkEveryQuery(ellipticalArcs()); }

// The size and place of an arc in a table of unit arcs.
struct Setting {
  double size;
  KyGeVector2d place;

  // The point is scaled before it is moved, so the place means the same at each size.
  KyGePoint2d operator()(const KyGePoint2d& point) const { return point * size + place; }
  // The first part follows the size, the second the rounding of large coordinates. At size 1 and a
  // place 1e7 away this gives 1e-7 + 1e-7.
  double tolerance() const { return 1e-7 * size + 1e-14 * place.length(); }
};
static const Setting kSettings[] = {{1e-2, {}},          {1, {}},          {1e6, {}},
                                    {1e-2, {6e6, -8e6}}, {1, {6e6, -8e6}}, {1e6, {6e6, -8e6}}};

TEST(Arcs, AreBuiltFromPointsAndBulges) {
  const struct {
    const char* what;
    // A plain function pointer is enough as the lambdas capture nothing; they get the setting as
    // their argument. The middle is the point at the mean of the start and end angles, which tells
    // an arc from the other one with the same ends.
    KyGeCircArc2d (*make)(const Setting& at);
    KyGePoint2d center, start, middle, end;
  } cases[] = {
      {"three points, counter-clockwise",
       [](const Setting& at) {
         return KyGeCircArc2d(at({1, 0}), at({0, 1}), at({-1, 0}));
       },
       {0, 0},
       {1, 0},
       {0, 1},
       {-1, 0}},
      {"three points, clockwise",
       [](const Setting& at) {
         // The way through (0, -1) is the long one, 270 degrees clockwise. Half of it, 135
         // degrees, leads to (-0.707, -0.707).
         return KyGeCircArc2d(at({1, 0}), at({0, -1}), at({0, 1}));
       },
       {0, 0},
       {1, 0},
       {-std::sqrt(0.5), -std::sqrt(0.5)},
       {0, 1}},
      {"points on one line",
       [](const Setting& at) {
         // No circle passes through these points, so the result is a half circle over the first
         // and the last, the same as for a bulge of 1.
         return KyGeCircArc2d(at({0, 0}), at({1, 0}), at({2, 0}));
       },
       {1, 0},
       {0, 0},
       {1, -1},
       {2, 0}},
      {"positive bulge",
       [](const Setting& at) {
         // A bulge is the tangent of a quarter of the swept angle, so 1 means a half circle. It is
         // positive for counter-clockwise, which puts the arc to the right of the way from start
         // to end.
         return KyGeCircArc2d(at({-1, 0}), at({1, 0}), 1);
       },
       {0, 0},
       {-1, 0},
       {0, -1},
       {1, 0}},
      {"negative bulge",
       [](const Setting& at) {
         // The arc rises by 0.5 times half the chord, 0.5. The radius is (1 + 0.25) / (2 * 0.5) =
         // 1.25, and the center lies at 0.5 - 1.25 = -0.75.
         return KyGeCircArc2d(at({-1, 0}), at({1, 0}), -0.5);
       },
       {0, -0.75},
       {-1, 0},
       {0, 0.5},
       {1, 0}},
      {"height",
       [](const Setting& at) {
         // With the last argument true the number is a height, not a ratio, so it has to scale
         // with the setting. Half a chord of 2 and a height of 1 give a radius of (4 + 1) / 2 =
         // 2.5.
         return KyGeCircArc2d(at({-2, 0}), at({2, 0}), at.size, true);
       },
       {0, 1.5},
       {-2, 0},
       {0, -1},
       {2, 0}},
  };
  for (const Setting& at : kSettings) {
    for (const auto& c : cases) {
      const KyGeCircArc2d arc = c.make(at);
      const auto expectAt = [&](const KyGePoint2d& point, const KyGePoint2d& truth) {
        EXPECT_LE(point.distanceTo(at(truth)), at.tolerance()) << c.what << " size " << at.size;
      };
      expectAt(arc.center(), c.center);
      expectAt(arc.startPoint(), c.start);
      expectAt(arc.evalPoint((arc.startAng() + arc.endAng()) / 2), c.middle);
      expectAt(arc.endPoint(), c.end);
    }
  }
}

TEST(Arcs, DegenerateBulgesStayWhereTheyAre) {
  for (const KyGePoint2d& start : {KyGePoint2d(3, 4), KyGePoint2d(-2e7, 3e9)}) {
    for (const KyGePoint2d& end : {start, start + KyGeVector2d(30, 0)}) {
      // As a bulge, 1e-12 gives the chord of 30 a radius of 15 / 2e-12 = 7.5e12. The other values
      // describe no arc at all, yet the ends must stay in place.
      for (const double bulge : {0.0, 1e-12, std::nan(""), kInfinity}) {
        for (const bool isHeight : {false, true}) {
          const KyGeCircArc2d arc(start, end, bulge, isHeight);
          // A flat arc has a center so far away that its points are exact to a millionth of the chord only.
          EXPECT_LE(arc.startPoint().distanceTo(start), 1e-5) << bulge << isHeight;
          EXPECT_LE(arc.endPoint().distanceTo(end), 1e-5) << bulge << isHeight;
        }
      }
    }
  }
}

TEST(Arcs, MiddleOfABulge) {
  KyGePoint2d middle;
  EXPECT_TRUE(getBulgeArcMidPoint({-1, 0}, {1, 0}, -0.5, middle));
  EXPECT_EQ(middle, KyGePoint2d(0, 0.5));
  // Equal ends leave no chord to bulge from, so the point itself is the middle, whatever the
  // bulge.
  EXPECT_TRUE(getBulgeArcMidPoint({1, 2}, {1, 2}, 5, middle));
  EXPECT_EQ(middle, KyGePoint2d(1, 2));
}

TEST(Arcs, AnglesAsEntitiesStoreThem) {
  const KyGeVector2d up(0, 1);
  // The result always runs counter-clockwise from the x axis, so a clockwise arc swaps its ends:
  // 0.5 to 1 from the upward axis becomes pi / 2 - 1 to pi / 2 - 0.5. An end below its start goes
  // up by a turn, and a whole circle becomes 0 to a turn.
  const struct {
    KyGeCircArc2d arc;
    double start, end;
  } cases[] = {
      {{{0, 0}, 1, 0.5, 1, up, false}, pi / 2 + 0.5, pi / 2 + 1},
      {{{0, 0}, 1, 0.5, 1, up, true}, pi / 2 - 1, pi / 2 - 0.5},
      {{{0, 0}, 1, 5, 1}, 5, 1 + kgeTurn},
      {{{0, 0}, 1, -1, 1, up, true}, pi / 2 - 1, pi / 2 + 1},
      {{{0, 0}, 1, 2, 1, up, true}, pi / 2 - 1, pi / 2 - 2 + kgeTurn},
      {{{0, 0}, 1, 1, 1 + kgeTurn, up, true}, 0, kgeTurn},
  };
  for (const auto& c : cases) {
    double start, end;
    c.arc.getAbsoluteAngles(start, end);
    EXPECT_NEAR(start, c.start, 1e-14);
    EXPECT_NEAR(end, c.end, 1e-14);
  }
}

TEST(Arcs, TangentsFromAPoint) {
  // From (5, 0) the tangents touch the circle of radius 3 at x = 9 / 5 = 1.8 and y = 2.4 or -2.4.
  // A point on the circle is its own single answer, and one inside has none. The arc used is a
  // part from 2 to about 3.57, and points off it count as well, such as (1.8, 2.4) at 0.93.
  const struct {
    KyGePoint2d point;
    int count;
    KyGePoint2d p1, p2;
  } cases[] = {
      {{5, 0}, 2, {1.8, 2.4}, {1.8, -2.4}},
      {{0, -5}, 2, {2.4, -1.8}, {-2.4, -1.8}},
      {{0, 3}, 1, {0, 3}, {}},
      {{1, 1}, 0, {}, {}},
      {{std::nan(""), 9}, 0, {}, {}},
  };
  // A quarter of the circle only.
  const KyGeCircArc2d arc({0, 0}, 3, 2, 2 + pi / 2);
  for (const auto& c : cases) {
    int count = -1;
    KyGePoint2d p1, p2;
    EXPECT_EQ(arc.getTangentPoint(c.point, count, p1, p2), c.count > 0);
    EXPECT_EQ(count, c.count);
    EXPECT_EQ(p1, c.p1);
    EXPECT_EQ(p2, c.p2);
  }
}

TEST(Arcs, EllipseHoldsItsInnerPoints) {
  // Being within both radii is not enough: (1.5, 0.9) gives 0.5625 + 0.81, which is more than 1.
  // With a minor radius of 0 only the major axis is left, up to the tolerance.
  const struct {
    double majorRadius, minorRadius, x, y;
    bool isIn;
  } cases[] = {
      {2, 1, 1.9, 0, true},    {2, 1, 0, 1 + 5e-8, true}, {2, 1, 0, 1.1, false},
      {2, 1, 1.5, 0.9, false}, {1, 3, 2, 0, false},       {2, 0, 1, 0, true},
      {2, 0, 1, 1e-3, false},  {0, 0, 0, 0, true},        {2, 1, std::nan(""), 0, false},
  };
  for (const auto& c : cases) {
    // The arc covers only 0 to 1, but the whole ellipse decides: (0, 1) lies at pi / 2 and still
    // counts.
    const KyGeEllipArc2d ellipse({0, 0}, {1, 0}, {0, 1}, c.majorRadius, c.minorRadius, 0, 1);
    EXPECT_EQ(ellipse.isIn({c.x, c.y}), c.isIn) << c.majorRadius << ", " << c.minorRadius << ": " << c.x;
  }
}

TEST(Arcs, BoxOfAPartOfTheRange) {
  const KgeCircArc quarter({0, 0}, 1, 0, pi / 2, KyGeVector2d::kXAxis, false), circle({0, 0}, 1);
  // A range with its ends reversed counts as no range, which means the whole arc. The third range
  // lies a turn too high; it is brought back and cut to the quarter, which leaves pi / 4 to pi /
  // 2. The last one runs across the start of the circle.
  const struct {
    const KgeCircArc& arc;
    KyGeInterval range;
    KyGePoint2d min, max;
  } cases[] = {
      {quarter, kgeNoRange, {0, 0}, {1, 1}},
      {quarter, kgeRange(7, -3), {0, 0}, {1, 1}},
      {quarter, kgeRange(pi / 4 + kgeTurn, 3 + kgeTurn), {0, std::sqrt(0.5)}, {std::sqrt(0.5), 1}},
      {circle, kgeRange(1.5 * pi, 2.5 * pi), {0, -1}, {1, 1}},
  };
  for (const auto& c : cases) {
    const KgeBox2d box = c.arc.boundBlock(c.range);
    EXPECT_EQ(box.min, c.min) << c.range.lower;
    EXPECT_EQ(box.max, c.max) << c.range.lower;
  }
  // A range that misses the arc gives an empty box, not the box of the whole arc.
  EXPECT_TRUE(quarter.boundBlock(kgeRange(pi, 1.5 * pi)).isEmpty());
}

// An ellipse that is pressed or sheared is an ellipse again, with other axes.
TEST(Arcs, EllipseStaysOneUnderAnyFactors) {
  const KyGeMatrix2d matrix(3, 1, 5, -0.5, 1, 7);
  const KyGeEllipArc2d before({1, 2}, {0.6, 0.8}, {0.8, -0.6}, 2, 1, 0.3, 4);
  KyGeEllipArc2d after = before;
  after.transformBy(matrix);
  EXPECT_EQ(after.startPoint(), matrix * before.startPoint());
  EXPECT_EQ(after.endPoint(), matrix * before.endPoint());
  // The matrix takes the old half axes to (5.2, 1) and (1.8, -1), whose product is 8.36, so they
  // cannot serve as axes. The arc has to find a new perpendicular pair.
  EXPECT_NEAR(after.majorAxis().dotProduct(after.minorAxis()), 0, 1e-15);
  // Points are tested by their place, as the new axes also shift the parameters.
  for (double t = 0.3; t < 4; t += 0.1) EXPECT_TRUE(after.isOn(matrix * before.evalPoint(t))) << t;
}

TEST(Arcs, CircleStaysOneUnderAnyFactors) {
  KyGeCircArc2d circle({1, 0}, 2);
  circle.transformBy({3, 0, 0, 0, 0.5, 0});
  EXPECT_EQ(circle.center(), KyGePoint2d(3, 0));
  // Uneven factors would make an ellipse, but the type can only hold a circle. Here 2 * 0.5 = 1 is
  // kept, while the circle in space below takes the mean of its factors 2 and 1.
  EXPECT_EQ(circle.radius(), 1);

  KgeCircArc3d inSpace({}, KyGeVector3d::kZAxis, 1);
  inSpace.transformBy(KyGeMatrix3d::scaling(2, 1, 1));
  EXPECT_EQ(inSpace.radius(), 1.5);
}

TEST(Arcs, LengthOfFlatEllipses) {
  for (const double ratio : {0.5, 1e-2, 1e-5, 0.0}) {
    const KyGeEllipArc2d ellipse({}, {1, 0}, {0, 1}, 1, ratio, -1, 5);
    // The same ellipse as a bare formula, which gives a length to compare with that does not come
    // from the arc class.
    const TestCurve row{"ellipse", nullptr, 1, {}, -1, 5, [ratio](double t) {
                          return KyGeVector2d(std::cos(t), ratio * std::sin(t));
                        }};
    for (const double t : {0.0, 1.5, 4.0, 5.0}) {
      const double length = ellipse.distanceOfParam(t);
      EXPECT_NEAR(length, trueLength(row, -1, t), 1e-7) << ratio;
      // The points are compared, not the parameters. Near t = 0 a flat ellipse hardly moves, so
      // quite different parameters there have almost the same length.
      EXPECT_LE(ellipse.evalPoint(ellipse.paramOfDis(length)).distanceTo(ellipse.evalPoint(t)), 1e-12)
          << ratio;
    }
    // A distance beyond the length stops at the end parameter.
    EXPECT_EQ(ellipse.paramOfDis(100), 5);
  }
}

TEST(Arcs, InSpace) {
  // Normal and reference count by direction only, so lengths of 4 and 3 change nothing. A negative
  // radius starts opposite the reference. Without a normal the arc shrinks to its center.
  const struct {
    const char* what;
    KgeCircArc3d arc;
    KyGePoint3d start, quarter;
  } cases[] = {
      {"flat", {{0, 0, 0}, {0, 0, 1}, 2}, {2, 0, 0}, {0, 2, 0}},
      {"upright", {{0, 0, 5}, {1, 0, 0}, 2}, {0, 2, 5}, {0, 0, 7}},
      {"own reference", {{0, 0, 0}, {0, 0, 4}, {0, 3, 0}, 2, 0, 1}, {0, 2, 0}, {-2, 0, 0}},
      {"negative radius", {{0, 0, 0}, {0, 0, 1}, {0, 1, 0}, -2, 0, 1}, {0, -2, 0}, {2, 0, 0}},
      {"no normal", {{1, 2, 3}, {0, 0, 0}, 2}, {1, 2, 3}, {1, 2, 3}},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(c.arc.evalPoint(0), c.start) << c.what;
    EXPECT_EQ(c.arc.evalPoint(pi / 2), c.quarter) << c.what;
    double param = 9;
    const KyGeVector3d above = c.arc.normal() * 5;
    // The point is lifted off the plane along the normal, and its parameter is still found. An arc
    // shrunk to a point has no direction to measure, so it must fail.
    EXPECT_EQ(c.arc.paramOf(c.quarter + above, param), c.start != c.quarter) << c.what;
    EXPECT_FALSE(c.arc.paramOf(c.arc.center() + above, param)) << c.what;
    // The center lies in no direction from itself; the failed call sets 0 rather than leaving the
    // earlier value.
    EXPECT_EQ(param, 0);
  }

  const KgeEllipArc3d ellipse({0, 0, 1}, {1, 0, 0}, {0, 0, 1}, 2, 1, 0, pi / 2);
  EXPECT_EQ(ellipse.boundBlock().min, KyGePoint3d(0, 0, 1));
  EXPECT_EQ(ellipse.boundBlock().max, KyGePoint3d(2, 0, 2));

  KyArray<KyGePoint3d> points;
  EXPECT_TRUE(KyGeTool::circularArcProc({1, 0, 0}, 1, {0, 0, 1}, {-1, 0, 0}, pi, 0.01, points));
  // Twelve steps of 15 degrees leave a gap of 1 - cos(7.5 degrees) = 0.0086 between chord and arc.
  // Eleven would leave 0.0102, more than the 0.01 allowed.
  ASSERT_EQ(points.length(), 13);
  EXPECT_EQ(points[0], KyGePoint3d(0, 0, 0));
  EXPECT_EQ(points[6], KyGePoint3d(1, -1, 0));
  EXPECT_EQ(points[12], KyGePoint3d(2, 0, 0));
}

TEST(Arcs, SampleCount) {
  const KyGeCircArc2d circle({}, 2), point({}, 0);
  // For radius 2 and a gap of 0.01 a step spans 2 * acos(0.995) = 0.2. A turn takes 31.4 of them,
  // rounded up to 32, which makes 33 points. A negative or very large gap falls back to 10 points.
  for (const auto& [approximation, count] :
       std::initializer_list<std::pair<double, int>>{{0, 34}, {0.01, 33}, {-1, 10}, {100, 10}}) {
    std::vector<KyGePoint2d> points;
    circle.getSamplePoints(approximation, points);
    EXPECT_EQ(points.size(), count) << approximation;
  }
  KyArray<KyGePoint2d> points;
  circle.getSamplePoints(0, 1e9, 0, points);
  // The range would take billions of points at that step, so the count is capped.
  EXPECT_EQ(points.length(), 1501);
}

// What files and scripts can hold. Every query must come back, whatever it answers.
TEST(Arcs, HostileNumbersEndAtOnce) {
  const double hostile[] = {0, -1, 1e17, 1e300, kInfinity, std::nan("")};
  for (const double radius : hostile) {
    for (const double angle : hostile) {
      // The same few values serve as radius, center, start and end, and below as parameter,
      // distance and sampling gap, so that they meet in many combinations.
      const KyGeCircArc2d circle({1, 1}, radius, 0, angle), turned({1, radius}, 1, angle, 0, {0, 0}, true);
      const KyGeEllipArc2d ellipse({1, 1}, {1, 0}, {0, 1}, radius, 1, angle, 1),
          flat({1, 1}, {1, 0}, {0, 0}, 0, radius, 1, angle);
      for (const KyGeCurve2d* curve :
           std::initializer_list<const KyGeCurve2d*>{&circle, &turned, &ellipse, &flat}) {
        for (const double param : hostile) {
          const KyGePoint2d point(param, 1);
          curve->evalPoint(param);
          curve->paramOf(point);
          curve->closestPointTo(point);
          curve->paramOfDis(param);
          curve->distanceOfParam(param);
          KyArray<KyGePoint2d> points;
          curve->getSamplePoints(0, param, radius, points);
          EXPECT_LE(points.length(), 1501);
          int count = 0;
          KyGePoint2d p1, p2;
          circle.intersectWith(KyGeLineSeg2d(point, {angle, 0}), count, p1, p2);
        }
        curve->orthoBoundBlock();
      }
      int count = 0;
      KyGePoint2d p1, p2;
      circle.intersectWith(turned, count, p1, p2);
    }
  }
  const KyGeCircArc2d none({3, 4}, 0);
  const KyGeEllipArc2d noEllipse({3, 4}, {1, 0}, {0, 1}, 0, 0, 1, 2);
  EXPECT_EQ(none.closestPointTo({9, 9}), KyGePoint2d(3, 4));
  // Even without a radius, the direction from the center to the point gives the parameter, here
  // straight up.
  EXPECT_EQ(none.paramOf({3, 9}), pi / 2);
  EXPECT_EQ(none.paramOfDis(7), 0);
  EXPECT_EQ(noEllipse.paramOf(noEllipse.closestPointTo({9, 9})), 0);
  // With no length to walk along, the answer is the start parameter, 1 for this ellipse and 0 for
  // the circle above.
  EXPECT_EQ(noEllipse.paramOfDis(7), 1);
}

TEST(KernelArc, KnowsItsPointsAndItsCenter) {
  // A height of 2 over a chord of 4 makes the lower half of the circle of radius 2 about the
  // origin. So (0, 2) is off it, while (2, 5e-11) passes the end by less than the tolerance.
  const KgeCircArc arc({-2, 0}, {2, 0}, 2, true);
  const struct {
    KyGePoint2d point;
    bool isOn;
  } rows[] = {{{0, -2}, true}, {{0, 2}, false}, {{2, 5e-11}, true}, {{0, -2.001}, false}, {{0, 0}, false}};
  for (const auto& row : rows)
    EXPECT_EQ(arc.isOn(row.point, kgeTol), row.isOn) << row.point.x << ' ' << row.point.y;

  double param = 1;
  KyGePoint2d closest;
  EXPECT_TRUE(arc.closestPointTo(arc.center(), param, nullptr, closest));
  // From the center each point of the arc is equally near, and the start is chosen.
  EXPECT_EQ(closest, KyGePoint2d(-2, 0));
  EXPECT_EQ(arc.evalDerivative(1, 0), KyGeVector2d());
  EXPECT_EQ(KgeCircArc3d().evalDerivative(0, 0), KyGeVector3d::kXAxis);
}
