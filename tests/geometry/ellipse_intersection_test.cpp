/*
 * Tries the common points of an ellipse with lines, segments, rays, circles and other ellipses.
 * Known cases are moved and scaled into every setting, random ellipses are compared with a count
 * of side changes, and joints are tried at ever smaller kinks. Near misses, damaged curves and the
 * parameters that the kernel reports have tests of their own. `intersectCurveCurve` adds to the
 * array it is given and returns whether that array holds a point, so a test that reads the result
 * starts with an empty one.
 */
#include "geometry/curves/ellipse_intersection.h"

#include <gtest/gtest.h>

#include <limits>
#include <random>
#include <vector>

#include "geometry/curves/arc2d.h"
#include "geometry/curves/ellipse2d.h"
#include "geometry/curves/line2d.h"
#include "geometry/kernel/curves_intersect.h"
#include "geometry/settings.h"

using KyGeUtils::intersectCurveCurve;

constexpr KyGeVector2d kX = KyGeVector2d::kXAxis, kY = KyGeVector2d::kYAxis;

// Runs counter-clockwise from the right end of the x axis. The radii belong to x and y, so
// `xRadius` may be the smaller one.
static KyGeEllipArc2d ellipse(const KyGePoint2d& center, double xRadius, double yRadius, double start = 0,
                              double end = kgeTurn) {
  return {center, kX, kY, xRadius, yRadius, start, end};
}

TEST(EllipseIntersection, CommonPoints) {
  // `right` ends where x is 2 cos 1.2, about 0.72, and so keeps only the right-hand part of
  // `wide`.
  const KyGeEllipArc2d wide = ellipse({0, 0}, 2, 1), right = ellipse({0, 0}, 2, 1, -1.2, 1.2);
  // The point at t is (-2 sin t, -cos t): from the bottom of `wide` to a little past its left end.
  // The line x = -1 meets it at t = pi / 6, where y is -h / 2; the upper crossing lies beyond 1.6.
  const KyGeEllipArc2d clockwise({0, 0}, -kY, -kX, 1, 2, 0, 1.6);
  // The crossed ellipses have x * x = y * y there, so 1.25 * x * x = 1 and x is q. At height 0.5
  // the wide ellipse reaches to 2 * sqrt(0.75), which is h.
  const double q = std::sqrt(0.8), h = std::sqrt(3);
  const struct {
    const char* what;
    // The temporaries in the list live as long as the array, because braces bind them straight to
    // these references. With a constructor in between, or in a vector, they would be gone before
    // the loop.
    const KyGeCurve2d& a;
    const KyGeCurve2d& b;
    // Stays empty where the call has to return false. That includes two arcs of the same ellipse,
    // which share a whole stretch and no single points.
    std::vector<KyGePoint2d> points;
  } cases[] = {
      {"line", wide, KyGeLine2d(KyGePoint2d(5, 0), KyGePoint2d(4, 0)), {{2, 0}, {-2, 0}}},
      {"line from far away",
       wide,
       KyGeLine2d(KyGePoint2d(1e5, 0.5), KyGePoint2d(0, 0.5)),
       {{h, 0.5}, {-h, 0.5}}},
      {"touching line", KyGeLine2d(KyGePoint2d(3, -1), KyGePoint2d(4, -1)), wide, {{0, -1}}},
      {"line beside", wide, KyGeLine2d(KyGePoint2d(0, 1.001), KyGePoint2d(1, 1.001)), {}},
      {"line across an arc", right, KyGeLine2d(KyGePoint2d(5, 0), KyGePoint2d(4, 0)), {{2, 0}}},
      {"line across a clockwise arc",
       clockwise,
       KyGeLine2d(KyGePoint2d(-1, 5), KyGePoint2d(-1, 4)),
       {{-1, -h / 2}}},
      {"segment from inside", wide, KyGeLineSeg2d({0, 0}, {5, 0}), {{2, 0}}},
      {"segment inside", wide, KyGeLineSeg2d({0, 0}, {1.9, 0}), {}},
      {"ray towards", KyGeRay2d({5, 0}, {4, 0}), wide, {{2, 0}, {-2, 0}}},
      {"ray away", wide, KyGeRay2d({5, 0}, {6, 0}), {}},
      {"crossed ellipses", wide, ellipse({0, 0}, 1, 2), {{q, q}, {-q, q}, {-q, -q}, {q, -q}}},
      {"crossed arcs", right, ellipse({0, 0}, 1, 2, 0, 3), {{q, q}}},
      {"circle through the center",
       KyGeCircArc2d({1, 0}, 1),
       wide,
       {{2, 0}, {2.0 / 3, std::sqrt(8) / 3}, {2.0 / 3, -std::sqrt(8) / 3}}},
      {"circle that touches from inside", wide, KyGeCircArc2d({0, 0}, 1), {{0, 1}, {0, -1}}},
      {"circle that touches from outside", wide, KyGeCircArc2d({3, 0}, 1), {{2, 0}}},
      {"small circle on a large ellipse",
       ellipse({0, 0}, 1, 0.5),
       KyGeCircArc2d({1, 0}, 1e-4),
       {{1 - 2e-8, 1e-4}, {1 - 2e-8, -1e-4}}},
      {"circle inside", wide, KyGeCircArc2d({0.1, 0}, 0.5), {}},
      {"ellipses apart", wide, ellipse({0, 4}, 2, 1), {}},
      {"the same ellipse", wide, KyGeEllipArc2d({0, 0}, kY, -kX, 1, 2, 0, 1), {}},
      {"circle and line, which others answer", KyGeCircArc2d(), KyGeLine2d(), {}},
  };
  inEverySetting([&](double size, const auto& at, double tolerance) {
    // Takes the unit drawing of the cases to the place and size of the setting, with the same
    // scale on both axes, so circles stay circles.
    const KyGeMatrix2d place = KyGeMatrix2d().setCoordSystem(at({0, 0}), kX * size, kY * size);
    for (const auto& c : cases) {
      // The cases serve every setting, so only copies are moved.
      const auto a = c.a.clone(), b = c.b.clone();
      a->transformBy(place);
      b->transformBy(place);
      KyArray<KyGePoint3d> found;
      EXPECT_EQ(intersectCurveCurve(a.get(), b.get(), found), !c.points.empty()) << c.what;
      // The count rules out doubled points, above all where curves touch; the loop below then
      // looks for each expected point, in whatever order they were found.
      EXPECT_EQ(found.length(), static_cast<int32_t>(c.points.size())) << c.what;
      for (const KyGePoint2d& point : c.points) {
        const auto isThere = [&](const KyGePoint3d& p) { return p.distanceTo(at(point)) <= tolerance; };
        EXPECT_TRUE(std::any_of(found.begin(), found.end(), isThere)) << c.what << " " << point.x;
      }
    }
  });
}

TEST(EllipseIntersection, NearMissesWithinTheToleranceMeet) {
  const KyGeEllipArc2d wide = ellipse({0, 0}, 2, 1);
  // The ellipse comes second here, while most of the cases above have it first.
  const auto count = [&wide](const KyGeCurve2d& other) {
    KyArray<KyGePoint3d> points;
    intersectCurveCurve(&other, &wide, points);
    return points.length();
  };
  EXPECT_EQ(count(KyGeLine2d(KyGePoint2d(0, 1 + 5e-8), KyGePoint2d(1, 1 + 5e-8))), 1);
  EXPECT_EQ(count(KyGeLineSeg2d({5, 0}, {2 + 5e-8, 0})), 1);
  EXPECT_EQ(count(KyGeCircArc2d({3 + 5e-8, 0}, 1)), 1);
  EXPECT_EQ(count(KyGeCircArc2d({3 + 5e-7, 0}, 1)), 0);
}

// Against the changes of side of one ellipse along the other.
TEST(EllipseIntersection, FindsEveryCrossingOfEllipses) {
  std::mt19937 random(1);
  std::uniform_real_distribution<double> number(0, 1);
  inEverySetting([&](double size, const auto& at, double) {
    for (int i = 0; i < 100; ++i) {
      // Between 1 and a thousandth, spread evenly over the powers of ten, so tiny ellipses come up
      // as often as those of similar size.
      const double smaller = std::pow(10, -3 * number(random));
      const auto make = [&](const KyGePoint2d& center, double radius) {
        const double angle = kgeTurn * number(random);
        const KyGeVector2d axis(std::cos(angle), std::sin(angle));
        // The second radius is 0.1 to 1.1 times the first, so the so-called minor axis is at times
        // the longer one.
        return KyGeEllipArc2d(center, axis, axis.perpVector(), radius, radius * (0.1 + number(random)), 0,
                              kgeTurn);
      };
      const KyGeEllipArc2d a = make(at({0, 0}), size);
      const KyGeVector2d aside(number(random) - 0.5, number(random) - 0.5);
      // The center lies within half its size, on each axis, of a point on `a`, so that many of the
      // pairs really cross.
      const KyGeEllipArc2d b = make(a.evalPoint(number(random)) + aside * (size * smaller), size * smaller);

      constexpr int kSamples = 1000;
      const auto isInside = [&](int sample) {
        const KyGeVector2d v = b.evalPoint(kgeTurn * sample / kSamples) - a.center();
        // Measured along the axes of `a` in units of its radii, the ellipse becomes the unit
        // circle.
        return std::hypot(v.dotProduct(a.majorAxis()) / a.majorRadius(),
                          v.dotProduct(a.minorAxis()) / a.minorRadius()) < 1;
      };
      int32_t crossings = 0;
      // The last sample is a whole turn and falls on the first again, so the piece that closes the
      // ring is counted too.
      for (int sample = 0; sample < kSamples; ++sample) crossings += isInside(sample) != isInside(sample + 1);
      KyArray<KyGePoint3d> points;
      intersectCurveCurve(&a, &b, points);
      EXPECT_EQ(points.length(), crossings) << "the smaller one is " << smaller;
      for (const KyGePoint3d& point : points) {
        EXPECT_TRUE(a.isOn(point.convertXYPlanar2d()) && b.isOn(point.convertXYPlanar2d()));
      }
    }
  });
}

TEST(EllipseIntersection, JointsAreFoundAtAnyKink) {
  std::mt19937 random(5);
  std::uniform_real_distribution<double> number(0, 1);
  inEverySetting([&](double size, const auto& at, double near) {
    for (int i = 0; i < 200; ++i) {
      // The kink goes from 1 down to 1e-9 radians, to the left and to the right in turn. At the
      // small end the two curves leave the joint almost in one line.
      const double end = kgeTurn * number(random),
                   kink = (i % 2 ? 1 : -1) * std::pow(10, -9 * number(random));
      const KyGeEllipArc2d arc = ellipse(at({0, 0}), 2 * size, size, end - 1, end);
      const KyGePoint2d joint = arc.evalPoint(end);
      const KyGeVector2d onwards = arc.getFirstDeriv(end).normal().rotateBy(kink);
      const KyGeLineSeg2d segment(joint, joint + onwards * size);
      // The arc runs counter-clockwise, so its outer side is on the right of the direction of
      // travel.
      const KyGeVector2d outwards = -onwards.perpVector();
      // Starts at the joint, since the center is one radius outwards and the arc begins on the
      // opposite side. Running clockwise, it sets off along `onwards` and then bends away from the
      // ellipse.
      const KyGeCircArc2d bend(joint + outwards * size, size, 0, 1, -outwards, true);
      for (const KyGeCurve2d* next : std::initializer_list<const KyGeCurve2d*>{&segment, &bend}) {
        KyArray<KyGePoint3d> points;
        intersectCurveCurve(&arc, next, points);
        ASSERT_GE(points.length(), 1) << "kink " << kink << (next == &bend ? ", arc" : ", segment");
        // With a small kink the curves stay close for a while, so the point may be found a little
        // off the joint. The bend may also give several such points, the segment only one.
        for (const KyGePoint3d& point : points) EXPECT_LE(point.distanceTo(joint), 4 * near);
        if (next == &segment) {
          EXPECT_EQ(points.length(), 1);
        }
      }
    }
  });
}

TEST(EllipseIntersection, DamagedCurvesHaveNoCommonPoints) {
  const KyGeEllipArc2d wide = ellipse({0, 0}, 2, 1);
  // Shared by all the calls: a single point added by one of them would make the later ones return
  // true.
  KyArray<KyGePoint3d> points;
  for (const double bad : {std::nan(""), std::numeric_limits<double>::infinity()}) {
    const KyGeLine2d line(KyGePoint2d(0, 0), KyGePoint2d(1, bad));
    const KyGeEllipArc2d moved = ellipse({bad, 0}, 2, 1), large = ellipse({0, 0}, bad, 1),
                         endless = ellipse({0, 0}, 1, 2, bad, 1);
    for (const KyGeCurve2d* damaged :
         std::initializer_list<const KyGeCurve2d*>{&line, &moved, &large, &endless}) {
      EXPECT_FALSE(intersectCurveCurve(&wide, damaged, points));
      EXPECT_FALSE(intersectCurveCurve(damaged, &wide, points));
    }
  }
  // An ellipse without height and a segment without length count as damaged too, although the
  // segment lies right on the end of `wide`.
  const KyGeEllipArc2d flat = ellipse({0, 0}, 2, 0);
  const KyGeLineSeg2d segment({2, 0}, {2, 0});
  EXPECT_FALSE(intersectCurveCurve(&wide, &flat, points));
  EXPECT_FALSE(intersectCurveCurve(&wide, &segment, points));
  EXPECT_FALSE(intersectCurveCurve(&wide, nullptr, points));
  points.append({1, 2, 3});
  EXPECT_TRUE(intersectCurveCurve(&wide, &segment, points)) << "the array holds a point";
}

TEST(EllipseIntersection, KernelTellsTheParametersOnBothCurves) {
  const KgeLineSeg segment({0, 0}, {0, 4});
  const KgeEllipArcReal ellipse({}, {1, 0}, {0, 1}, 2, 1, 0, kgeTurn);
  KgeCurvesIntersect intersector;
  intersector.setCurve(0, &segment);
  // One curve alone is no error; it just meets nothing.
  EXPECT_FALSE(intersector.intersect());
  intersector.setCurve(1, &ellipse);
  ASSERT_TRUE(intersector.intersect());
  ASSERT_EQ(intersector.points().size(), 1);
  // The segment is 4 long and leaves the ellipse at height 1, a quarter of the way. On the ellipse
  // that is the top, a quarter turn from the start.
  EXPECT_NEAR(intersector.paramOn(0, 0), 0.25, 1e-12);
  EXPECT_NEAR(intersector.paramOn(1, 0), kgeTurn / 4, 1e-12);
}
