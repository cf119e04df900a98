/*
 * Checks the plane spline: area and centroid, reading and refusing definitions, fitting, and
 * distances counted along a curve. Fitting goes through the global curveAlgorithms, which a test
 * can replace for the length of a scope. Getters append to the arrays they are given, so several
 * tests start with a filler element to tell appending from overwriting. Failed calls are expected
 * to leave the curve, and in the centroid's case the output, as they were.
 */
#include "geometry/curves/nurbs_curve2d.h"

#include <gtest/gtest.h>

#include "geometry/curve_checks.h"
#include "geometry/seams.h"

namespace {

const KyArray<double> kNoWeights;

// Takes the place of the curve algorithms for one test.
class TestAlgorithms : public CurveAlgorithms {
 public:
  // The object registers itself for as long as it lives. Its destructor puts back
  // noCurveAlgorithms and not whatever was set before, so two of these must not be nested.
  TestAlgorithms() { curveAlgorithms = this; }
  ~TestAlgorithms() { curveAlgorithms = &noCurveAlgorithms; }

  // The first and the last point get a straight cubic between them.
  bool fitSpline(const KyArray<KyGePoint3d>& points, double, const KyGeVector3d&, const KyGeVector3d&,
                 KyArray<KyGePoint3d>& controlPoints, KyArray<double>& knots) override {
    if (points.length() < 2) return false;
    const KyGePoint3d start = points[0];
    // Control points at thirds of the way make the cubic run evenly along the straight line. Four
    // knots of 0 and four of 1 clamp it at both ends. Tolerance and tangents are ignored.
    const KyGeVector3d step = (points[points.length() - 1] - start) / 3;
    for (int i = 0; i < 4; ++i) {
      controlPoints.append(start + step * i);
      knots.append(0);
    }
    for (int i = 0; i < 4; ++i) knots.append(1);
    return true;
  }
};

KyGeNurbCurve2d circle(const KyGePoint2d& center, double radius) {
  // A quadratic piece with middle weight cos 45° is an exact quarter circle. The nine points
  // alternate between the circle and the corners of the square around it, and the double knots 1,
  // 2 and 3 join the four quarters. Nine points and degree 2 need 12 knots.
  const double w = std::sqrt(0.5);
  const KyGeVector2d corners[] = {{1, 0},   {1, 1},  {0, 1},  {-1, 1}, {-1, 0},
                                  {-1, -1}, {0, -1}, {1, -1}, {1, 0}};
  KyArray<KyGePoint2d> points;
  for (const KyGeVector2d& corner : corners) points.append(center + corner * radius);
  KyGeNurbCurve2d curve;
  curve.set(2, {0, 0, 0, 1, 1, 2, 2, 3, 3, 4, 4, 4}, points, {1, w, 1, w, 1, w, 1, w, 1}, false);
  return curve;
}

TEST(NurbsCurve2d, AnswersEveryQuery) { checkEveryQuery(splines()); }

TEST(NurbsCurve2d, AreaAndCentroidOfClosedCurves) {
  double area = -1;
  KyGePoint2d centroid(1, 2);
  for (const double radius : {1e-2, 1.0, 1e6}) {
    for (const KyGePoint2d& center : {KyGePoint2d(0, 0), KyGePoint2d(6e6, -8e6)}) {
      const KyGeNurbCurve2d curve = circle(center, radius);
      // The first part grows with the radius. The second, 8e-8, allows for rounding in coordinates
      // of millions, which would otherwise outweigh the tiny circle of radius 1e-2.
      const double tolerance = 1e-7 * radius + 1e-14 * 8e6;
      ASSERT_TRUE(curve.area(area) && curve.centroid(centroid)) << radius;
      EXPECT_NEAR(area, std::numbers::pi * radius * radius, tolerance * radius);
      EXPECT_LE(centroid.distanceTo(center), tolerance);
    }
  }

  // A corner at every knot, and the area of a square.
  KyGeNurbCurve2d square;
  square.set(1, {0, 0, 1, 2, 3, 4, 4}, {{1, 1}, {3, 1}, {3, 3}, {1, 3}, {1, 1}}, kNoWeights, false);
  ASSERT_TRUE(square.area(area) && square.centroid(centroid));
  EXPECT_NEAR(area, 4, 1e-12);
  EXPECT_LE(centroid.distanceTo({2, 2}), 1e-12);

  // Open, without area, and with more control points than are looked at.
  KyGeNurbCurve2d open, flat, large;
  open.set(1, {0, 0, 1, 2, 2}, {{0, 0}, {1, 0}, {1, 1}}, kNoWeights, false);
  // This one goes out to (1, 0) and back again: it is closed with area 0, so it has no centroid,
  // though its area is answered.
  flat.set(1, {0, 0, 1, 2, 2}, {{0, 0}, {1, 0}, {0, 0}}, kNoWeights, false);
  KyArray<double> knots{0};
  KyArray<KyGePoint2d> points;
  // A polygon of 1000 sides with 1001 control points: centroid refuses it, area doesn't. Its area
  // is about 2e-5 less than pi, hence the tolerance 1e-4 below.
  for (int i = 0; i <= 1000; ++i) {
    knots.append(i);
    points.append({std::cos(i * kgeTurn / 1000), std::sin(i * kgeTurn / 1000)});
  }
  knots.append(1000);
  large.set(1, knots, points, kNoWeights, false);
  EXPECT_FALSE(open.area(area));
  EXPECT_FALSE(open.centroid(centroid) || flat.centroid(centroid) || large.centroid(centroid));
  EXPECT_LE(centroid.distanceTo({2, 2}), 1e-12) << "stays as it was";
  ASSERT_TRUE(flat.area(area));
  EXPECT_EQ(area, 0);
  ASSERT_TRUE(large.area(area));
  EXPECT_NEAR(area, std::numbers::pi, 1e-4);

  // Both 0 stand for the whole curve.
  const KyGeNurbCurve2d unit = circle({0, 0}, 1);
  ASSERT_TRUE(unit.area(0, 0, area));
  EXPECT_NEAR(area, std::numbers::pi, 1e-7);
  // Parameters 2 and 0 belong to the opposite points (-1, 0) and (1, 0). The chord between them
  // passes through the centre, which leaves half of the circle.
  ASSERT_TRUE(unit.area(2, 0, area));
  EXPECT_NEAR(area, std::numbers::pi / 2, 1e-7);
  EXPECT_FALSE(unit.area(-1, 1, area) || unit.area(std::nan(""), 1, area));
}

TEST(NurbsCurve2d, DefinitionIsAppendedAndKeptWhenRefused) {
  KyGeNurbCurve2d curve;
  int32_t degree = 9;
  bool isRational = true, isPeriodic = true;
  double knotTol = 0;
  KyArray<double> knots{5}, weights{5};
  KyArray<KyGePoint2d> points{{5, 5}};
  const auto read = [&] {
    curve.getDefinitionData(degree, isRational, isPeriodic, knots, points, weights, knotTol);
  };
  read();
  EXPECT_EQ(degree, 0);
  EXPECT_FALSE(isRational || isPeriodic);

  ASSERT_TRUE(curve.set(1, {0, 0, 1, 1}, {{1, 2}, {3, 4}}, kNoWeights, false));
  // Three knots are one too few for two points of degree 1, and there is one weight for two
  // points. The definition set above must survive this.
  EXPECT_FALSE(curve.set(1, {0, 0, 1}, {{1, 2}, {3, 4}}, {1}, false));
  read();
  EXPECT_EQ(degree, 1);
  EXPECT_EQ(knotTol, 1e-9);
  // One filler and four knots. The read of the empty curve added nothing, and the weights below
  // stay at their filler because the curve has none.
  EXPECT_EQ(knots.length(), 5);
  ASSERT_EQ(points.length(), 3);
  EXPECT_EQ(points[0], KyGePoint2d(5, 5));
  EXPECT_EQ(points[2], KyGePoint2d(3, 4));
  EXPECT_EQ(weights.length(), 1);
}

TEST(NurbsCurve2d, FitsThroughTheCurveAlgorithms) {
  const KyArray<KyGePoint2d> fitPoints{{0, 0}, {1, 1}, {3, 0}};
  const KyGeVector2d up(0, 1);
  KyGeNurbCurve2d curve;
  curve.set(1, {0, 0, 1, 1}, {{1, 2}, {3, 4}}, kNoWeights, false);
  // No algorithms are registered yet, so the fit data is dropped and the curve keeps ending at (3,
  // 4).
  curve.setFitData(fitPoints, up, {}, KyGeTol(1e-3), false, true);
  EXPECT_FALSE(curve.hasFitData()) << "nobody fits";
  EXPECT_EQ(curve.endPoint(), KyGePoint2d(3, 4));

  {
    TestAlgorithms algorithms;
    curve.setFitData(fitPoints, up, {}, KyGeTol(1e-3), false, true);
    EXPECT_TRUE(curve.hasFitData());
    EXPECT_EQ(curve.numControlPoints(), 4);
    EXPECT_EQ(curve.endPoint(), KyGePoint2d(3, 0));
  }

  // The test algorithms are gone by now, but the fit data they accepted stays with the curve. The
  // filler makes four points out of three.
  KyArray<KyGePoint2d> points{{5, 5}};
  KyGeTol tol;
  bool tangentsGiven = false;
  KyGeVector2d start, end;
  EXPECT_TRUE(curve.getFitData(points, tol, tangentsGiven, start, end));
  EXPECT_TRUE(tangentsGiven);
  EXPECT_EQ(points.length(), 4);
  EXPECT_EQ(points[3], KyGePoint2d(3, 0));
  EXPECT_EQ(tol.equalPoint(), 1e-3);
  EXPECT_EQ(start, up);

  // Turns keep it, scaling drops it.
  curve.transformBy(KyGeMatrix2d::rotation(1));
  EXPECT_TRUE(curve.hasFitData());
  curve.transformBy(KyGeMatrix2d::scaling(2));
  EXPECT_FALSE(curve.hasFitData());

  // With the last argument false the fit data is stored even though nobody can fit it, and the old
  // control points go.
  curve.setFitData(fitPoints, up, {}, KyGeTol(1e-3), false, false);
  EXPECT_TRUE(curve.hasFitData());
  EXPECT_EQ(curve.numControlPoints(), 0);
}

TEST(NurbsCurve2d, DistanceToAPointIsCountedAlongTheCurve) {
  bool ok = false;
  // The nearest point to (0, 2) is (0, 1), a quarter of the way round from the start at (1, 0).
  // The result is that arc length, not the gap of 1 between point and curve.
  EXPECT_NEAR(circle({0, 0}, 1).distanceTo({0, 2}, KyGeContext::gTol, &ok), kgeTurn / 4, 1e-7);
  EXPECT_TRUE(ok);
  // Clockwise from (2, 0) to (0, -2) is a quarter of a circle with radius 2, so its length is pi.
  EXPECT_NEAR(KyGeCircArc2d({0, 0}, 2, 0, 3, {1, 0}, true).distanceTo({0, -5}), kgeTurn / 2, 1e-12);
  // A line gives 0 with ok cleared, so 0 alone doesn't tell a failure from a point at the start.
  EXPECT_EQ(KyGeLine2d(KyGePoint2d(0, 0), {1, 0}).distanceTo({2, 0}, KyGeContext::gTol, &ok), 0);
  EXPECT_FALSE(ok);
}

}  // namespace
