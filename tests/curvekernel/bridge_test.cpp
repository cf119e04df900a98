/*
 * Checks the bridge between the KyGe curves and the kernel, its spline building and fitting, and
 * the bulge polylines. Curves are wrapped, sampled, changed and exported, and the results are
 * compared with the source curve or with values worked out by hand. Refusals are tested beside the
 * successes.
 */
#include "curvekernel/bridge/bridge.h"

#include <gtest/gtest.h>

#include <numbers>

#include "curvekernel/polylines/polyline_offset.h"
#include "geometry/curves/arc2d.h"
#include "geometry/curves/ellipse2d.h"
#include "geometry/curves/line2d.h"

using Bridge = QvBaseExQvGeo;
using std::numbers::pi;

namespace {

const KyArray<double> kNoWeights;

std::vector<double> listOf(const KyArray<double>& numbers) { return {numbers.begin(), numbers.end()}; }

TEST(Bridge, CurvesKeepTheirPoints) {
  const KyGeLineSeg2d segment(KyGePoint2d(1, 1), {4, 5});
  const KyGeCircArc2d clockwise({1, 1}, 2, 0, pi / 2, {1, 0}, true),
      turned({0, 0}, 2, 1, 1 + kgeTurn, {0, 1}, true);
  const KyGeEllipArc2d ellipse({1, 1}, {0, 1}, {-1, 0}, 3, 1, 0.5, 4);
  KyGeNurbCurve2d quadratic;
  quadratic.set(2, {0, 0, 0, 1, 1, 1}, {{0, 0}, {1, 2}, {3, 0}}, {2, 2, 2}, false);
  for (const KyGeCurve2d* curve :
       std::initializer_list<const KyGeCurve2d*>{&segment, &clockwise, &turned, &ellipse, &quadratic}) {
    const Bridge::Wrapped wrapped = Bridge::NromalKyGeCurve2dToKoGe(curve);
    ASSERT_TRUE(wrapped);
    // The point (9, 9) lies on none of the curves, so the checks below fail if the sampler appends
    // to the list instead of replacing it.
    Bridge::Points2d points{{9, 9}};
    KyArray<double> params;
    ASSERT_TRUE(Bridge::GetCurveSample(wrapped.get(), 1e-4, points, params));
    double length = 0;
    for (int32_t i = 0; i < points.length(); ++i) {
      EXPECT_TRUE(curve->isOn(points[i]));
      length += points[i].distanceTo(points[std::max(i - 1, 0)]);
    }
    EXPECT_NEAR(length, curve->kernelCurve().length(), 1e-2);
  }
  const KyGeLine2d line;
  EXPECT_FALSE(Bridge::KyGeCurve2dToKoGe(&line));
  EXPECT_FALSE(Bridge::KyGeCurve2dToKoGe(&quadratic));
  EXPECT_FALSE(Bridge::KyGeNurbCurve2dToKoGe(&segment));
}

TEST(Bridge, WrapperAnswersWithAndWithoutACurve) {
  bool ok = true;
  KyGeInterval interval;
  KyGePoint2d start, end;
  const KoGeCurve2d none(nullptr, true);
  EXPECT_EQ(none.evalPoint(1, ok), KyGePoint2d::kOrigin);
  EXPECT_FALSE(ok || none.hasStartPoint(start));
  none.getInterval(interval);
  EXPECT_EQ(interval.upper, 1);

  const KyGeLineSeg2d segment(KyGePoint2d(0, 0), {5, 0});
  const Bridge::Wrapped owner = Bridge::KyGeCurve2dToKoGe(&segment);
  // The change goes through a copy of the wrapper, yet the end read from owner is then at (10, 0):
  // both refer to one curve.
  KoGeCurve2d(*owner).transformBy(KyGeMatrix2d::scaling(2));
  EXPECT_DOUBLE_EQ(owner->distanceTo({5, 3}, ok), 5);
  EXPECT_EQ(owner->closestPointTo({12, 3}, ok), KyGePoint2d(10, 0));
  owner->getInterval(interval, start, end);
  EXPECT_EQ(end, KyGePoint2d(10, 0));
}

TEST(Bridge, SplinesOverControlPolygons) {
  const struct {
    Bridge::Points2d points;
    std::vector<double> knots;
  } cases[] = {
      {{{0, 0}, {1, 0}}, {}},
      {{{0, 0}, {1, 0}, {1, 1}}, {0, 0, 0, 1, 1, 1, 2}},
      {{{0, 0}, {1, 0}, {1, 1}, {0, 0}}, {0, 1, 2, 3, 4, 5, 6}},
      {{{0, 0}, {1, 0}, {1, 1}, {2, 1}, {3, 0}}, {0, 0, 0, 0, 1, 2, 2, 2, 2}},
  };
  for (const auto& c : cases) {
    Bridge::Points3d controlPoints;
    KyArray<double> knots;
    // Two points give no spline and leave the knots empty. Five open points make a cubic with 5 +
    // 3 + 1 = 9 knots, clamped at both ends, and the closed polygon gets evenly spaced ones.
    EXPECT_EQ(Bridge::GetBezierSpline(c.points, controlPoints, knots), !c.knots.empty());
    EXPECT_EQ(listOf(knots), c.knots);
  }

  const KyGePoint3d ring[] = {{0, 0, 0}, {4, 0, 0}, {5, 3, 0}, {1, 4, 0}, {-1, 2, 0}, {0, 0, 0}};
  QvNurbsPtr periodic;
  ASSERT_EQ(qvBaseBuildControlPolygonSpline(6, ring, 8, &periodic), kQvOk);
  const auto exported = Bridge::KoGeToKyGeNurbCurve2d(periodic.get());
  for (const double t : {0.0, 0.7, 3.2, 5.0})
    EXPECT_EQ(exported->evalPoint(t), periodic->evalPoint(t, static_cast<bool*>(nullptr)));
}

TEST(Bridge, DefinitionsAreBuiltSampledAndRefused) {
  const Bridge::Points3d points{{0, 0, 0}, {0, 4, 0}, {4, 4, 0}, {4, 0, 0}};
  const KyArray<double> knots{0, 0, 0, 0, 1, 1, 1, 1};
  KyGePoint2d min, max;
  ASSERT_TRUE(Bridge::GetNurbSampleExtents(3, points, knots, kNoWeights, min, max));
  // Here y = 12t(1 - t), which peaks at 3 for t = 0.5, so the box must follow the curve and not
  // the control points, which reach 4.
  EXPECT_EQ(max, KyGePoint2d(4, 3));
  Bridge::Points2d samples;
  KyArray<double> params;
  ASSERT_TRUE(Bridge::GetNurbSamplePoints(3, false, points, knots, kNoWeights, 0.01, samples, params));
  ASSERT_EQ(samples.length(), params.length());
  for (int32_t i = 0; i < samples.length(); ++i)
    EXPECT_NEAR(samples[i].y, 12 * params[i] * (1 - params[i]), 1e-9);

  QvNurbsPtr curve;
  EXPECT_FALSE(Bridge::CreateNurbs(1, points, {0, 0, 1, 2, 3, 3}, kNoWeights));
  EXPECT_EQ(splineToQvBaseNurbs(10, knots, points, kNoWeights, &curve), kQvBadArgument);
  EXPECT_EQ(splineToQvBaseNurbs(3, knots, points, {1, 2}, &curve), kQvBadArgument);
}

TEST(Bridge, Fitting) {
  Bridge::Points3d controlPoints;
  KyArray<double> knots;
  const auto fit = [&](const Bridge::Points3d& points, bool isPeriodic = false) {
    return Bridge::GetFittingSpline(7, points, 0.01, {}, {}, isPeriodic, controlPoints, knots);
  };
  // The second point is within the tolerance 0.01 of the first and is dropped. The line that
  // remains has its length 3 as the last knot and control points at its thirds.
  ASSERT_TRUE(fit({{0, 0, 0}, {0.001, 0, 0}, {3, 0, 0}}));
  EXPECT_EQ(listOf(knots), (std::vector<double>{0, 0, 0, 0, 3, 3, 3, 3}));
  EXPECT_EQ(controlPoints[2], KyGePoint3d(2, 0, 0));
  // Here dropping leaves a single point, so the fit fails and clears the control points of the fit
  // before.
  EXPECT_FALSE(fit({{0, 0, 0}, {0.001, 0, 0}}));
  EXPECT_TRUE(controlPoints.isEmpty());

  ASSERT_TRUE(fit({{1, 0, 0}, {0, 1, 0}, {-1, 0, 0}, {0, -1, 0}, {1, 0, 0}}, true));
  // By symmetry the neighbours' tangents cancel in the spline equation, which leaves 4m = 3 * 2
  // and m = 1.5. A third of that puts the control point at y = 0.5, and its partner before the
  // seam at -0.5.
  EXPECT_EQ(controlPoints[1], KyGePoint3d(1, 0.5, 0));
  EXPECT_EQ(controlPoints[5], KyGePoint3d(1, -0.5, 0));

  Bridge::Points3d many;
  while (many.length() < 1638) many.append({double(many.length()), 0, 0});
  EXPECT_TRUE(fit(many));
  many.append({2000, 0, 0});
  EXPECT_FALSE(fit(many));
}

TEST(Bridge, SegmentAndCircle) {
  Bridge::Points3d points;
  EXPECT_FALSE(intersectLineSegWithCircle({-2, 2}, {2, 2}, {0, 0}, 1, points));
  ASSERT_TRUE(intersectLineSegWithCircle({0, 0}, {2, 0}, {0, 0}, 1, points));
  ASSERT_EQ(points.length(), 1);
  EXPECT_EQ(points[0], KyGePoint3d(1, 0, 0));
}

// The entities that stand on it try it far more.
TEST(BulgePolyline, ParametersPiecesAndOffsets) {
  const KyGePolyline2d polyline(KyGeKnotVector({0.5, 0, -1}, 1e-9), {{0, 0}, {0, 0}, {2, 0}, {4, 0}});
  bool ok = false;
  // A straight piece takes 1 of the parameter and an arc its angle in radians, so the pieces start
  // at 0, 1 and 2. The first has no length and still takes its 1.
  EXPECT_DOUBLE_EQ(polyline.kernelCurve().endParam(), 2 + pi);
  EXPECT_EQ(polyline.evalPoint(2 + pi / 2), KyGePoint2d(3, 1));
  EXPECT_EQ(polyline.getFirstDeriv(2), KyGeVector2d(2, 0));
  EXPECT_DOUBLE_EQ(polyline.distanceTo({1, 7e-3}), 1);
  EXPECT_EQ(polyline.closestPointTo({4, -3}, KyGeContext::gTol, &ok), KyGePoint2d(4, 0));
  EXPECT_TRUE(ok);
  const KoGePolyline2dCurveSeg arc = *polyline.kernelCurve().segmentAt(2);
  EXPECT_DOUBLE_EQ(arc.distAtParam(arc.closestParam({3, 5})), pi / 2);
  EXPECT_EQ(arc.evalPoint(arc.paramAtDist(pi)), KyGePoint2d(4, 0));
  KyGePoint2d point;
  EXPECT_FALSE(KyGePolyline2d({KyGePoint2d(1, 1)}).hasStartPoint(point));
  EXPECT_EQ(Bridge::KyGeCurve2dToKoGe(&polyline)->evalPoint(1.5, ok), KyGePoint2d(1, 0));

  std::vector<KyGePolyline2d*> made;
  EXPECT_FALSE(polyline.GetSplitCurves({1, 9}, made));
  // Order and repeats do not matter: cuts at 1.5 and 2 + pi / 2 make three pieces. No cuts give
  // one copy, the offset adds one and getPieceBetween() the last, so made ends with 6 and the
  // refused split added nothing.
  ASSERT_TRUE(polyline.GetSplitCurves({2 + pi / 2, 1.5, 1.5}, made));
  ASSERT_TRUE(polyline.GetSplitCurves(KyArray<double>(), made));
  ASSERT_TRUE(polyline.GetOffsetCurves(0.5, {1, 1, 0}, made, true));
  EXPECT_FALSE(polyline.kernelCurve().getPieceBetween(2, 1.5, made.emplace_back()));
  ASSERT_TRUE(polyline.kernelCurve().getPieceBetween(1.5, 2 + pi / 2, made.back()));
  const std::vector<std::unique_ptr<KyGePolyline2d>> owned(made.begin(), made.end());
  ASSERT_EQ(made.size(), 6);
  // Half of the line of length 2 and a quarter turn of radius 1 give 1 + pi / 2.
  EXPECT_DOUBLE_EQ(made[5]->distanceOfParam(made[5]->kernelCurve().endParam()), 1 + pi / 2);
  KyArray<KyGePoint2d> vertices;
  KyArray<double> bulges;
  made[2]->GetData(vertices, bulges);
  // A bulge is the tangent of a quarter of the turn; here a clockwise quarter circle is left.
  EXPECT_DOUBLE_EQ(bulges[0], -std::tan(pi / 8));
  EXPECT_EQ(made[4]->evalPoint(0), KyGePoint2d(0, -0.5));

  std::vector<QvBulgePath> outlines;
  // The outline runs through the given point at y = -3, so the distance 9 has no say here.
  ASSERT_EQ(offsetPathCore({{{0, 0}, {2, 0}}}, 9, {1, -3, 0}, kQvOffsetThroughPoint, outlines, false), kQvOk);
  EXPECT_EQ(outlines[0][0].end, KyGePoint2d(2, -3));
  EXPECT_EQ(offsetPathCore({}, 1, {}, kQvOffsetByDistance, outlines, false), kQvCannotOffset);
}

}  // namespace
