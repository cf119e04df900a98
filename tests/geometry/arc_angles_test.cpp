/*
 * Checks how arc angles are brought into one turn, how circles and arcs cross, and how ellipse
 * angles turn into parameters and back. Most checks run rows of a table through one function and
 * compare within a tolerance. The crossing points themselves and the bits that tell which arc
 * holds them are tested apart.
 */
#include "geometry/figures/arc_angles.h"

#include <gtest/gtest.h>

#include <numbers>

#include "geometry/figures/ellipse_angles.h"

using std::numbers::pi;

// This is 2e-11 less than 2 * pi. Over the 1e5 turns of one row below that adds up to 2e-6, so the
// row holds within 1e-9 only if the tested function uses the same rounded turn.
constexpr double kTurn = 6.28318530716;

TEST(ArcAngles, AreBroughtIntoTheFirstTurn) {
  // An end below its start goes up by a turn: 6 to 0.5 becomes 6 to 0.5 + kTurn. A start just
  // under zero stays there instead of jumping to the end of the turn. NaN, infinite and huge
  // angles become 0.
  const struct {
    double start, end, newStart, newEnd;
  } cases[] = {
      {-0.5, 1, kTurn - 0.5, kTurn + 1},
      {7, 1, 7 - kTurn, 1},
      {6, 0.5, 6, 0.5 + kTurn},
      {0, kTurn, 0, kTurn},
      {-5e-11, kTurn + 5e-11, -5e-11, kTurn + 5e-11},
      {1 + 1e5 * kTurn, 2 - 1e5 * kTurn, 1, 2},
      {std::nan(""), 9, 0, 9},
      {2e6, 9, 0, 9},
      {1, HUGE_VAL, 1, 0},
  };
  for (const auto& c : cases) {
    double start = c.start, end = c.end;
    QvT::normalizeArcAngles(start, &end);
    EXPECT_NEAR(start, c.newStart, 1e-9) << c.start;
    EXPECT_NEAR(end, c.newEnd, 1e-9) << c.start << ", " << c.end;
  }
}

TEST(ArcAngles, OfTextsKeepAllTheirDigits) {
  double start = 1e5 * 2 * pi + 1.5 * pi, end = pi / 2 - 8 * pi;
  QvT::normalizeAngle(start, &end);
  // Doubles near 6.3e5 lie about 1e-10 apart, so the start cannot be held to more than this. The
  // end is only four turns away, and its 1e-13 would fail with the rounded kTurn.
  EXPECT_NEAR(start, 1.5 * pi, 1e-9);
  EXPECT_NEAR(end, 2.5 * pi, 1e-13);
}

TEST(ArcAngles, CrossingsTellWhichArcTheyLieOn) {
  const QvT::Arc circle{{0, 0}, 1, 0, kTurn}, right{{1, 0}, 1, 0, kTurn};
  // Half a circle counter-clockwise from the given angle, which is the lower half for upper(pi).
  const auto upper = [](double from) { return QvT::Arc{{0, 0}, 1, from, from + pi}; };
  // The result is -1 without a crossing, else a sum of bits. The crossing at (0.5, 0.866) adds 1
  // if it is on a and 2 if on b, the one at (0.5, -0.866) adds 4 and 8. The upper half against a
  // whole circle thus gives 1 + 2 + 8.
  const struct {
    QvT::Arc a, b;
    int32_t result;
  } cases[] = {
      {circle, right, 15},
      {circle, {{1, 0}, -1, 0, kTurn}, 15},
      {circle, {{3, 0}, 1, 0, kTurn}, -1},
      {circle, {{0, 0}, 2, 0, kTurn}, -1},
      {circle, {{0.5, 0}, 0.1, 0, kTurn}, -1},
      {circle, {{1, 0}, 0, 0, kTurn}, -1},
      {circle, {{std::nan(""), 0}, 1, 0, kTurn}, -1},
      {upper(0), right, 1 + 2 + 8},
      {upper(pi), right, 2 + 4 + 8},
      {upper(-6 * pi), {{1, 0}, 1, pi, 1.5 * pi}, 1 + 8},
      // A whole circle keeps all its points when it starts elsewhere or is a little too long or too short.
      {upper(0), {{1, 0}, 1, 2.5, 2.5 + kTurn}, 1 + 2 + 8},
      {upper(0), {{1, 0}, 1, -1e-7, kTurn + 1e-7}, 1 + 2 + 8},
      // An end on the other arc is on both.
      {{{0, 0}, 1, pi / 3, 2}, {{1, 0}, 1, 1, 2 * pi / 3}, 1 + 2},
  };
  for (const auto& c : cases) {
    KyGePoint2d p1, p2;
    EXPECT_EQ(QvT::intersectArcArc(c.a, c.b, p1, p2), c.result)
        << c.a.start << " to " << c.a.end << " with " << c.b.start << " to " << c.b.end;
  }
}

TEST(ArcAngles, CirclesCrossOrTouch) {
  const struct {
    KyGePoint2d b;
    double bRadius;
    KyGePoint2d p1, p2;
  } cases[] = {
      {{1, 0}, 1, {0.5, std::sqrt(0.75)}, {0.5, -std::sqrt(0.75)}},
      {{2, 0}, 1, {1, 0}, {1, 0}},
      {{0, 0.5}, 0.5, {0, 1}, {0, 1}},
      {{0, 3}, 4, {0, -1}, {0, -1}},
      {{0, 2 + 5e-9}, 1, {0, 1}, {0, 1}},
  };
  for (const KyGeVector2d& place : {KyGeVector2d(), KyGeVector2d(6e6, -8e6)}) {
    for (const double size : {1e-2, 1.0, 1e6}) {
      for (const auto& c : cases) {
        const auto at = [&](const KyGePoint2d& p) { return p * size + place; };
        // The second part allows for rounding far from the origin: the place is 1e7 away, which
        // adds 1e-7.
        const double tolerance = 1e-7 * size + 1e-14 * place.length();
        KyGePoint2d p1, p2;
        // The gap of 5e-9 in the last row is below the 1e-8 passed here, so the circles count as
        // touching and give one point twice.
        ASSERT_TRUE(QvT::intersectCircles(at({0, 0}), size, at(c.b), c.bRadius * size, 1e-8 * size, p1, p2));
        EXPECT_LE(p1.distanceTo(at(c.p1)), tolerance) << c.b.x << ", " << c.b.y << " size " << size;
        EXPECT_LE(p2.distanceTo(at(c.p2)), tolerance) << c.b.x << ", " << c.b.y << " size " << size;
      }
    }
  }
}

TEST(EllipseAngles, BothWaysInTheFirstTurn) {
  for (double angle = 0.1; angle < 2 * pi; angle += 0.3) {
    double param, back;
    // The angle goes in a turn too low, and the parameter must still come out in the first turn.
    QvT::ellipseAngleToParam(angle - kTurn, param, 2, 1, 0);
    EXPECT_NEAR(param, KyGeTools::angleToParam(angle, 0.5), 1e-10);
    QvT::ellipseParamToAngle(param, back, 2, 1, 1);
    EXPECT_NEAR(back, angle, 1e-10);
  }
}
