/*
 * Checks arcs and circles: the range of their angles, arcs through three points, lengths and
 * parameters, splitting, offsetting and object snaps. Most cases use a circle around the origin,
 * so an expected place follows directly from its angle. Much of it concerns the seam at angle
 * zero, where a whole turn must not collapse to nothing, and input that has to be refused without
 * a change.
 */
#include "entities/curves/circular_curve.h"

#include <gtest/gtest.h>

#include <numbers>

#include "entities/curves/arc.h"
#include "entities/curves/circle.h"
#include "entities/made_curves.h"

using std::numbers::pi;

namespace {

// Passes the same place as both reference points. The call has to succeed even when it finds no
// points, so an empty list is a valid answer.
std::vector<KyGePoint3d> snapPoints(const KyDbEntity& entity, KyDb::OsnapMode mode, const KyGePoint3d& from) {
  QvPointArray points;
  QvIntegerArray ids;
  EXPECT_EQ(entity.getOsnapPoints(mode, 0, from, from, {}, points, ids), Kyad::eOk);
  return {points.begin(), points.end()};
}

KyGePoint3d onUnitCircle(double angle) { return {std::cos(angle), std::sin(angle), 0}; }

// Angles are brought into one turn: -π/2 becomes 3π/2 and 7 becomes about 0.717. An end angle of
// exactly 2π stays and does not become 0, so that an arc can be a whole circle.
TEST(Arc, KeepsItsAnglesWithinATurn) {
  KyDbArc arc(KyGePoint2d(), 1, -pi / 2, 7);
  EXPECT_DOUBLE_EQ(arc.startAngle(), 1.5 * pi);
  EXPECT_DOUBLE_EQ(arc.endAngle(), 7 - 2 * pi);
  arc.setEndAngle(2 * pi);
  EXPECT_EQ(arc.endAngle(), 2 * pi);
  arc.setStartAngle(-1);
  EXPECT_DOUBLE_EQ(arc.startAngle(), 2 * pi - 1);
}

TEST(Arc, GoesThroughThreePointsEitherWay) {
  const KyGePoint3d right(1, 0, 0), top(0, 1, 0), left(-1, 0, 0);
  // Arcs run counterclockwise, so both orders of the points give the same arc from 0 to π.
  for (const auto& [start, end] : {std::pair(right, left), std::pair(left, right)}) {
    KyDbArc arc({5, 5, 5}, 7, 1, 2);
    ASSERT_EQ(arc.computeArc(start, top, end), Kyad::eOk);
    EXPECT_EQ(arc.center(), KyGePoint3d());
    EXPECT_NEAR(arc.radius(), 1, 1e-12);
    EXPECT_NEAR(arc.startAngle(), 0, 1e-12);
    EXPECT_NEAR(arc.endAngle(), pi, 1e-12);
  }
  // Repeated points, a start that is also the end, points on one line in three directions, and a
  // coordinate that is not a number.
  const KyGePoint3d refused[][3] = {{right, right, left},
                                    {right, top, right},
                                    {left, {}, right},
                                    {{0, -1, 0}, {}, top},
                                    {{1, 1, 0}, {2, 2, 0}, {3, 3, 0}},
                                    {right, {NAN, 0, 0}, left}};
  for (const auto& points : refused) {
    KyDbArc arc({5, 5, 5}, 7, 1, 2);
    EXPECT_EQ(arc.computeArc(points[0], points[1], points[2]), Kyad::eInvalidInput);
    // A refused call leaves the arc with its earlier center and radius.
    EXPECT_EQ(arc.center(), KyGePoint3d(5, 5, 5));
    EXPECT_EQ(arc.radius(), 7);
  }
}

TEST(Arc, StaysAWholeCircleWhenItTurns) {
  KyDbArc arc(KyGePoint2d(3, 4), 2, 0, 2 * pi);
  arc.transformBy(KyGeMatrix3d::rotation(1, KyGeVector3d::kZAxis));
  double end = 0, length = 0;
  arc.getEndParam(end);
  ASSERT_EQ(arc.getDistAtParam(end, length), Kyad::eOk);
  // Both angles grow by 1 in the turn, and the length must stay 2 * 2π rather than drop to 0 if
  // start and end fall together.
  EXPECT_NEAR(length, 4 * pi, 1e-12);
}

TEST(Arc, OfAWholeTurnBeginsAnywhere) {
  for (const double start : {-1.0, 0.0, 1.0, 2 * pi}) {
    const KyDbArc arc(KyGePoint2d(), 2, start, start + 2 * pi);
    double end = 0, length = 0;
    KyGePoint3d point;
    arc.getEndParam(end);
    arc.getStartPoint(point);
    ASSERT_EQ(arc.getDistAtParam(end, length), Kyad::eOk);
    EXPECT_NEAR(length, 4 * pi, 1e-12) << start;
    EXPECT_EQ(point, onUnitCircle(start) * 2) << start;
  }
}

TEST(Arc, HasNoPointsBeyondItsEnds) {
  // This arc passes angle zero, so its parameters run on from 1.5π to 2.5π instead of starting
  // again. Half a turn at radius 2 has the length 2π.
  const KyDbArc arc(KyGePoint2d(), 2, 1.5 * pi, pi / 2);
  double value = 0;
  EXPECT_EQ(arc.getDistAtParam(2.5 * pi, value), Kyad::eOk);
  EXPECT_NEAR(value, 2 * pi, 1e-12);
  for (const double param : {1.4 * pi, 2.6 * pi, double(NAN)})
    EXPECT_EQ(arc.getDistAtParam(param, value), Kyad::eInvalidInput) << param;
  for (const double distance : {-0.1, 2 * pi + 0.1, double(NAN)})
    EXPECT_EQ(arc.getParamAtDist(distance, value), Kyad::eInvalidInput) << distance;
}

TEST(Arc, FacingDownBecomesTheSameArcFromAbove) {
  KyDbArc arc({1, 2, 0}, 3, 0.5, 2);
  // Turning the normal over reverses the direction in which the arc runs. Seen from above again,
  // the same curve therefore begins at its old end.
  arc.setNormal(-KyGeVector3d::kZAxis);
  KyGePoint3d start, end, newStart, newEnd;
  arc.getStartPoint(start);
  arc.getEndPoint(end);
  ASSERT_EQ(arc.correctMirror(), Kyad::eOk);
  EXPECT_EQ(arc.normal(), KyGeVector3d::kZAxis);
  arc.getStartPoint(newStart);
  arc.getEndPoint(newEnd);
  EXPECT_EQ(newStart, end);
  EXPECT_EQ(newEnd, start);
}

TEST(Circle, IsSplitIntoArcsThatMakeItUp) {
  const struct {
    std::vector<double> cuts;                     // as points at these angles
    std::vector<std::pair<double, double>> arcs;  // in their order
  } cases[] = {
      {{pi / 2, 0}, {{0, pi / 2}, {pi / 2, 0}}},
      {{1}, {{1, 1}}},
      {{1, 1}, {{1, 1}}},
      {{3, 2, 1}, {{1, 2}, {2, 3}, {3, 1}}},
      {{1, 2, 3}, {{2, 3}, {3, 1}, {1, 2}}},
  };
  const KyDbCircle circle(KyGePoint2d(), 1);
  for (const auto& c : cases) {
    QvPointArray points;
    // The points lie slightly off the circle, so they have to be matched by their angle.
    for (const double cut : c.cuts) points.append(onUnitCircle(cut) * 1.001);
    MadeCurves pieces;
    ASSERT_EQ(circle.getSplitCurves(points, pieces.curves), Kyad::eOk);
    ASSERT_EQ(pieces.curves.length(), static_cast<int32_t>(c.arcs.size()));
    for (int32_t i = 0; i < pieces.curves.length(); ++i) {
      EXPECT_NEAR(pieces.at<KyDbArc>(i).startAngle(), c.arcs[i].first, 1e-12);
      EXPECT_NEAR(pieces.at<KyDbArc>(i).endAngle(), c.arcs[i].second, 1e-12);
    }
  }
  // Without a cut there is nothing to split, which is an error and not an unchanged circle.
  MadeCurves none;
  EXPECT_EQ(circle.getSplitCurves(QvPointArray(), none.curves), Kyad::eInvalidInput);
}

TEST(Circle, NeverShrinksToNothing) {
  const KyDbCircle circle(KyGePoint2d(), 5);
  const struct {
    double distance;
    KyGePoint3d side;
    double radius;
  } cases[] = {{2, {1, 0, 0}, 3}, {7, {1, 0, 0}, 5e-6}, {2, {9, 0, 0}, 7}, {-7, {9, 0, 0}, 5e-6}};
  for (const auto& c : cases) {
    MadeCurves made;
    ASSERT_EQ(circle.getOffsetCurvesEx(c.distance, made.curves, c.side), Kyad::eOk);
    EXPECT_DOUBLE_EQ(made.at<KyDbCircle>(0).radius(), c.radius);
  }
}

TEST(CircularCurve, SnapsToItsPoints) {
  const KyDbArc arc(KyGePoint2d(), 1, 0, pi / 2);
  // Equal angles count as a whole turn, which puts the middle at (-1, 0).
  const KyDbArc closedUp(KyGePoint2d(), 1, 0, 0);
  const KyDbCircle circle(KyGePoint2d(), 1);
  // Tangents from (2, 0) touch the unit circle where the cosine of the angle is 1/2, at π/3 and
  // -π/3.
  const KyGePoint3d right(2, 0, 0), below(0, -2, 0), up = onUnitCircle(pi / 3), down = onUnitCircle(-pi / 3);
  // A perpendicular foot beyond the arc is dropped, while the nearest point falls back to an end.
  // Tangent points are not limited to the arc, so the one at -π/3 is still found. From a place on
  // the circle both tangent points coincide and are listed twice; from inside there are none.
  const struct {
    const KyDbEntity& entity;
    KyDb::OsnapMode mode;
    KyGePoint3d from;
    std::vector<KyGePoint3d> points;
  } cases[] = {
      {arc, KyDb::kSnapEnd, right, {{1, 0, 0}, {0, 1, 0}}},
      {arc, KyDb::kSnapMiddle, right, {onUnitCircle(pi / 4)}},
      {closedUp, KyDb::kSnapMiddle, right, {{-1, 0, 0}}},
      {arc, KyDb::kSnapCenter, right, {{}}},
      {arc, KyDb::kSnapQuadrant, right, {}},
      {arc, KyDb::kSnapPerpendicular, {2, 2, 0}, {onUnitCircle(pi / 4)}},
      {arc, KyDb::kSnapPerpendicular, below, {}},
      {arc, KyDb::kSnapNearest, below, {{1, 0, 0}}},
      {arc, KyDb::kSnapTangent, right, {down, up}},
      {circle, KyDb::kSnapEnd, right, {}},
      {circle, KyDb::kSnapQuadrant, right, {{1, 0, 0}, {0, 1, 0}, {-1, 0, 0}, {0, -1, 0}}},
      {circle, KyDb::kSnapPerpendicular, below, {{0, -1, 0}}},
      {circle, KyDb::kSnapTangent, right, {down, up}},
      {circle, KyDb::kSnapTangent, {1, 0, 0}, {{1, 0, 0}, {1, 0, 0}}},
      {circle, KyDb::kSnapTangent, {0.5, 0, 0}, {}},
  };
  for (const auto& c : cases) EXPECT_EQ(snapPoints(c.entity, c.mode, c.from), c.points) << c.mode;
}

}  // namespace
