/*
 * Checks splines against shapes whose answers can be worked out by hand: a circle, a straight run
 * of control points, and curves through fit points. The helpers build them from control points,
 * knots and weights, and several tests repeat their checks for each of kSettings, so that
 * tolerances follow size and place. Other tests find the limits past which a spline is no longer
 * intersected, and what filing keeps of a curve.
 */
#include "database/values/memory_filer.h"
#include "entities/curves/ellipse.h"
#include "entities/curves/line.h"
#include "entities/curves/nurbs_filing.h"
#include "entities/polylines.h"
#include "support/shown_drawing.h"

namespace {

const Corners kWave{{0, 0}, {0.25, 0.1}, {0.5, 0}, {0.8, -0.1}, {1, 0.05}};

// Of radius 1 around the origin of the setting.
std::unique_ptr<KyDbSpline> circle(const Setting& setting = {}) {
  // The cosine of 45 degrees. With this weight at the square's corners each quadratic piece is an
  // exact quarter circle; with 1 it would be a parabola.
  const double w = std::sqrt(0.5);
  QvPointArray points;
  for (const Corner& c :
       Corners{{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}, {1, 0}})
    points.append(setting.at(c.x, c.y));
  auto spline = std::make_unique<KyDbSpline>();
  // Nine points of degree 2 need 9 + 2 + 1 = 12 knots. The double knots at 1, 2 and 3 make the
  // curve pass through the middles of the square's sides.
  spline->setNurbsData(2, true, true, false, points, {0, 0, 0, 1, 1, 2, 2, 3, 3, 4, 4, 4},
                       {1, w, 1, w, 1, w, 1, w, 1});
  return spline;
}

// Along the X axis, one unit for each control point.
std::unique_ptr<KyDbSpline> straight(int32_t count, int32_t degree) {
  QvPointArray points;
  KyArray<double> knots;
  for (int32_t i = 0; i < count; ++i) points.append({double(i), 0, 0});
  // Clamping repeats each end knot degree + 1 times, so the curve starts and ends in its outer
  // control points. Four points of degree 3 get 3, 3, 3, 3, 4, 4, 4, 4.
  for (int32_t i = 0; i <= count + degree; ++i) knots.append(std::clamp(i, degree, count));
  auto spline = std::make_unique<KyDbSpline>();
  spline->setNurbsData(degree, false, false, false, points, knots, KyArray<double>());
  return spline;
}

double distanceTo(const KyDbCurve& curve, const KyGePoint2d& point) {
  KyGePoint3d closest;
  EXPECT_EQ(curve.getClosestPointTo(point, closest), Kyad::eOk);
  return closest.distanceTo(point);
}

TEST(Spline, MeasuresACircle) {
  for (const Setting& setting : kSettings) {
    SCOPED_TRACE(setting);
    const auto spline = circle(setting);
    const double tolerance = setting.tolerance(), length = kgeTurn * setting.size;
    double number = 0;
    KyGePoint3d point;
    for (const double angle : {0.0, 1.0, 4.0, kgeTurn}) {
      // The full turn uses the spline's own measured length, because the computed circumference
      // may lie a rounding error past the end, and distances past the end are refused.
      ASSERT_EQ(spline->getPointAtDist(angle == kgeTurn ? wholeLength(*spline) : angle * setting.size, point),
                Kyad::eOk);
      EXPECT_LE(point.distanceTo(setting.at(std::cos(angle), std::sin(angle))), tolerance);
    }
    EXPECT_EQ(spline->getPointAtDist(length * 1.001, point), Kyad::eInvalidInput);
    // This point is off the curve; the nearest one on it is (-1, 0), halfway round.
    ASSERT_EQ(spline->getDistAtPoint(setting.at(-3, 0), number), Kyad::eOk);
    EXPECT_NEAR(number, length / 2, tolerance);
    ASSERT_EQ(spline->getArea(number), Kyad::eOk);
    EXPECT_NEAR(number, length * setting.size / 2, tolerance * setting.size);
    EXPECT_TRUE(areAt(snapPoints(*spline, KyDb::kSnapCentroid), {setting.place}, tolerance));
    QvPointArray touch;
    QvIntegerArray ids;
    // Two tangents from (2, 0) touch the unit circle, both at x = 0.5. The pick near (0.3, 1)
    // selects the upper one.
    spline->getOsnapPoints(KyDb::kSnapTangent, 0, setting.at(0.3, 1), setting.at(2, 0), {}, touch, ids);
    EXPECT_TRUE(areAt(touch, {setting.at(0.5, std::sqrt(0.75))}, 1e-5 * setting.size));

    MadeCurves pieces;
    // The points are neither on the circle nor in its order. They fall at 6/8 and 1/8 of it, so
    // the pieces along the curve are 1/8, 5/8 and 2/8 long.
    ASSERT_EQ(spline->getSplitCurves(QvPointArray{setting.at(0, -2), setting.at(1, 1)}, pieces.curves),
              Kyad::eOk);
    ASSERT_EQ(pieces.curves.length(), 3);
    for (const int32_t i : {0, 1, 2})
      EXPECT_NEAR(wholeLength(pieces.at(i)), (length * std::array{1, 5, 2}[i] / 8), tolerance);
  }
}

TEST(Spline, RunsThroughItsFitPointsAlongItsTangents) {
  Dice dice(7);
  for (const Setting& setting : kSettings) {
    for (const int count : {2, 3, 4, 12}) {
      const auto spline = splineThrough(dice.tangle(count), setting);
      const QvPointArray points = gripsOf(*spline);
      ASSERT_EQ(points.length(), count);
      for (const bool withTangents : {false, true}) {
        // The pass with tangents has to come last, because the checks after the loop read the end
        // derivatives that it leaves.
        if (withTangents) spline->setFitData(points, 5, 0, {0, 1, 0}, {-1, 0, 0});
        for (const KyGePoint3d& point : points)
          EXPECT_LE(distanceTo(*spline, point.convertXYPlanar2d()), setting.tolerance())
              << setting << ", " << count;
      }
      KyGeVector3d first, last;
      double end = 0;
      spline->getEndParam(end);
      spline->getFirstDeriv(0, first);
      spline->getFirstDeriv(end, last);
      EXPECT_EQ(first, KyGeVector3d(0, 1, 0));
      EXPECT_EQ(last, KyGeVector3d(-1, 0, 0));
    }
  }
}

TEST(Spline, OffsetKeepsItsDistance) {
  for (const Setting& setting : kSettings) {
    for (const auto& spline : {splineThrough(kWave, setting), circle(setting)}) {
      // The larger distance is more than the wave's radius of curvature.
      for (const double distance : {0.02 * setting.size, 0.4 * setting.size}) {
        for (const double side : {-0.03, 0.03}) {
          SCOPED_TRACE(testing::Message() << setting << ", by " << distance << " to " << side);
          const std::vector<KyGePoint2d> along = pointsAlong(*spline, 20);
          // Lies beside sample 7, square to the chord from sample 6 to 8. At 0.03 of the size it
          // is beyond the small offset and short of the large one.
          const KyGePoint2d sidePoint =
              along[7] + (along[8] - along[6]).normal().perpVector() * (side * setting.size);
          MadeCurves made;
          ASSERT_EQ(spline->getOffsetCurvesEx(distance, made.curves, sidePoint), Kyad::eOk);
          ASSERT_EQ(made.curves.length(), 1);
          EXPECT_TRUE(distance > 0.1 * setting.size || KyDbSpline::cast(&made.at(0)));
          const double tolerance = 1e-3 * wholeLength(*spline);
          // Distances are taken from the offset back to the spline, so a loop left at a tight bend
          // would come too near and fail.
          for (const KyGePoint2d& point : pointsAlong(made.at(0), 40))
            EXPECT_NEAR(distanceTo(*spline, point), distance, tolerance);
          EXPECT_LT(distanceTo(made.at(0), sidePoint),
                    distanceTo(made.at(0), along[7] + (along[7] - sidePoint)));
        }
      }
    }
  }
}

TEST(Spline, BeyondTheLimitsMeetsNothingAndIsOffsetAsAPolyline) {
  installEntityGeometry();
  const KyDbLine line({5.3, -1, 0}, {5.3, 1, 0});
  // Each limit is tried at its last good value and one past it: 1640 and 1641 control points,
  // degrees 9 and 10.
  for (const auto& [count, degree] : {std::pair(1640, 3), {1641, 3}, {12, 9}, {12, 10}, {12, 1}}) {
    SCOPED_TRACE(testing::Message() << count << " of degree " << degree);
    const bool isBeyond = count > 1640 || degree > 9;
    const auto spline = straight(count, degree);
    QvPointArray points;
    MadeCurves pieces, offsets;
    EXPECT_NEAR(wholeLength(*spline), count - 1, 1e-7);
    EXPECT_EQ(spline->getSplitCurves(QvPointArray{{4, 0, 0}}, pieces.curves), Kyad::eOk);
    spline->intersectWith(&line, KyDb::kExtendNeither, points);
    EXPECT_EQ(points.length(), !isBeyond);
    if (!isBeyond) continue;
    ASSERT_EQ(spline->getOffsetCurvesEx(1, offsets.curves, {1, 1, 0}), Kyad::eOk);
    EXPECT_TRUE(KyDbPolyline::cast(&offsets.at(0)));
  }
}

TEST(Spline, GripsMoveFitPointsOrControlPoints) {
  const auto wave = splineThrough(kWave), ring = circle();
  KyDbExtents extents;
  wave->getGeomExtents(extents);
  EXPECT_EQ(wave->moveGripPointsAt({5}, {1, 1, 0}), Kyad::eUnsupported);
  EXPECT_EQ(wave->moveGripPointsAt({4}, {1, 1, 9}), Kyad::eOk);
  EXPECT_TRUE(areAt(snapPoints(*wave, KyDb::kSnapEnd), {{0, 0}, {2, 1.05}}));
  wave->getGeomExtents(extents);
  EXPECT_DOUBLE_EQ(extents.maxPoint().x, 2);

  // Nine control points give eight grips, as the first and last coincide. Moving grip 0 takes both
  // to (2, 0), and mirroring at the diagonal takes both to (0, 2), so the ring stays closed.
  EXPECT_EQ(gripsOf(*ring).length(), 8);
  EXPECT_EQ(ring->moveGripPointsAt({0}, {1, 0, 0}), Kyad::eOk);
  EXPECT_EQ(ring->Mirror({0, 0, 0}, {1, 1, 0}), Kyad::eOk);
  EXPECT_TRUE(areAt(snapPoints(*ring, KyDb::kSnapEnd), {{0, 2}, {0, 2}}));

  KyDbSpline empty;
  QvPointArray points;
  int32_t degree = 0;
  double tolerance = 0;
  bool flag = false;
  KyGeVector3d tangent;
  // Four points of degree 3 need eight knots but get five, so no curve is there to measure or
  // grip.
  empty.setNurbsData(3, false, false, false, {{}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}}, {0, 1, 2, 3, 4},
                     KyArray<double>());
  EXPECT_EQ(empty.getGeomExtents(extents), Kyad::eInvalidInput);
  EXPECT_EQ(empty.gripPoints(points), Kyad::eUnsupported);
  EXPECT_EQ(ring->getFitData(points, degree, tolerance, flag, tangent, tangent), Kyad::eNoSuchKey);
}

TEST(Spline, IsShownWhereItRunsAndSoIsAnEllipse) {
  ShownDrawing shown;
  const KyDbObjectId block = shown.addBlock("ring");
  shown.add(circle({100, {}}).release(), block);
  const KyDbObjectId ring = shown.add(circle({100, {}}).release()),
                     moved = shown.addReference(block, {500, 0});
  // With its normal pointing down the ellipse runs clockwise. Where the cosine is 0.6 and the sine
  // 0.8, y is 500 - 50 * 0.8 = 460, so nothing is found at 540.
  const KyDbObjectId lower =
      shown.add(new KyDbEllipse({0, 500, 0}, -KyGeVector3d::kZAxis, {100, 0, 0}, 0.5, 0, 3));
  const auto around = [&shown](double x, double y) { return shown.crossing({x - 5, y - 5}, {x + 5, y + 5}); };
  EXPECT_EQ(around(60, 80), Ids{ring});
  EXPECT_EQ(around(560, 80), Ids{moved});
  EXPECT_EQ(around(60, 460), Ids{lower});
  EXPECT_EQ(around(60, 540), Ids{});
  EXPECT_EQ(around(50, 50), Ids{});
}

TEST(Spline, FilingLosesNothingThatCannotBeFittedOrCounted) {
  installEntityGeometry();
  KgeNurbCurve stored = straight(4, 3)->planeCurve().kernelCurve();
  KgeNurbCurve::Points points;
  for (int i = 0; i < 1639; ++i) points.emplace_back(i, 0);
  stored.setFitData(points, {}, {}, kgeTol, false);
  const std::unique_ptr<KyRxObject> copy(KyDbSpline(KyGeNurbCurve2d(stored)).clone());
  // The four control points come through beside the 1639 fit points, so copying does not fit the
  // curve anew.
  EXPECT_EQ(KyDbSpline::cast(copy.get())->planeCurve().numControlPoints(), 4);
  EXPECT_EQ(gripsOf(*KyDbSpline::cast(copy.get())).length(), 1639);

  // It has 32766 + 1 + 1 = 32768 knots, one more than a signed 16-bit number can count. Cloning
  // keeps the curve, while the file filer refuses it.
  const auto longOne = straight(32766, 1);
  const std::unique_ptr<KyRxObject> longCopy(longOne->clone());
  EXPECT_EQ(KyDbSpline::cast(longCopy.get())->planeCurve().numControlPoints(), 32766);
  KyDbDwgFilerImplement file(KyDb::kFileFiler);
  EXPECT_EQ(dwgOutNurbCurve2d(&file, longOne->planeCurve()), Kyad::eInvalidInput);

  // Nothing of the old curve stays where the new one is refused.
  KyGeNurbCurve2d curve = circle()->planeCurve();
  EXPECT_EQ(dwgInNurbCurve2d(&file, curve), Kyad::eOk);
  EXPECT_EQ(curve.numControlPoints(), 0);
}

std::unique_ptr<KyDbSpline> anySpline(Dice& dice, const Setting& setting) {
  const int32_t degree = static_cast<int32_t>(dice.between(1, 6)),
                count = degree + 1 + static_cast<int32_t>(dice.between(0, 9));
  QvPointArray points;
  KyArray<double> knots, weights;
  for (int32_t i = 0; i < count; ++i) {
    points.append(setting.at(dice.between(-1, 1), dice.between(-1, 1)));
    weights.append(dice.between(0.3, 3));
  }
  for (int32_t i = 0; i <= count + degree; ++i) knots.append(std::clamp(i, degree, count));
  auto spline = std::make_unique<KyDbSpline>();
  spline->setNurbsData(degree, true, false, false, points, knots, weights);
  return spline;
}

TEST(Spline, ItsBoxHoldsItAndIsTight) {
  Dice dice(11);
  for (const Setting& setting : kSettings) {
    for (int round = 0; round < 100; ++round) {
      SCOPED_TRACE(testing::Message() << setting << ", round " << round);
      // Even rounds take random control points and weights, odd rounds a fit through 4 to 22
      // points.
      const auto spline =
          round % 2 ? splineThrough(dice.tangle(3 + round % 20), setting) : anySpline(dice, setting);
      const std::vector<KyGePoint2d> along = pointsAlong(*spline, 20'000);
      const KgeBox2d seen(along);
      KyDbExtents box;
      ASSERT_EQ(spline->getGeomExtents(box), Kyad::eOk);
      const double rounding = 1e-14 * (setting.size + setting.place.distanceTo({}));
      for (int axis = 0; axis < 2; ++axis) {
        const double size = seen.longestSide();
        EXPECT_LE(box.minPoint()[axis], seen.min[axis] + rounding);
        EXPECT_GE(box.maxPoint()[axis], seen.max[axis] - rounding);
        // Samples can miss an extreme slightly, hence a thousandth as tolerance. It follows the
        // longer side on both axes, so that flat curves stay testable.
        EXPECT_NEAR(box.minPoint()[axis], seen.min[axis], size / 1000);
        EXPECT_NEAR(box.maxPoint()[axis], seen.max[axis], size / 1000);
      }
    }
  }
}

}  // namespace
