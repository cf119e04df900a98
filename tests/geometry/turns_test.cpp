/*
 * Checks how angles are folded, raised and wrapped by whole turns, and the conversion between an
 * ellipse's parameter and its polar angle. Inputs range from ordinary angles to infinities and
 * NaN.
 */
#include "geometry/basics/turns.h"

#include <gtest/gtest.h>

#include <limits>
#include <numbers>

#include "geometry/figures/ellipse_angles.h"

using std::numbers::pi;

constexpr double kInfinity = std::numeric_limits<double>::infinity();

TEST(Turns, ParameterIsFoldedToTheNearerEnd) {
  // A parameter outside the range goes to the end it is nearer to: 2 lies 0.43 past pi / 2, but
  // with a turn taken off it would lie 4.28 before the start, so it stays 2.
  const struct {
    double param, start, end, folded;
  } cases[] = {
      {1, 0, pi / 2, 1},
      {1 + 3 * kgeTurn, 0, pi / 2, 1},
      {1 - 3 * kgeTurn, 0, pi / 2, 1},
      {-0.1, 0, pi / 2, -0.1},
      {2, 0, pi / 2, 2},
      {kgeTurn, 0, kgeTurn, kgeTurn},
      {0, 0, kgeTurn, 0},
      {0.5, 5, 7, 0.5 + kgeTurn},
  };
  for (const auto& c : cases) {
    EXPECT_NEAR(foldParam(c.param, c.start, c.end), c.folded, 1e-14)
        << c.param << " in " << c.start << ", " << c.end;
  }
}

TEST(Turns, EndIsRaisedUntilItIsNotBelowTheStart) {
  EXPECT_EQ(raiseEnd(1, 2), 2);
  EXPECT_EQ(raiseEnd(5, 1), 1 + kgeTurn);
  EXPECT_EQ(raiseEnd(kgeTurn, 0), kgeTurn);
  for (int i = 0; i < 1000; ++i) {
    const double start = 0.1 * i, raised = raiseEnd(start, start - 3 * kgeTurn);
    EXPECT_GE(raised, start);
    EXPECT_LT(raised, start + 2 * kgeTurn);
  }
}

TEST(Turns, AngleIsWrappedAroundACenter) {
  EXPECT_EQ(wrapAngle(7 * pi, 0), -pi);
  EXPECT_EQ(wrapAngle(1.5 * pi, 0), -pi / 2);
  EXPECT_EQ(wrapAngle(1, 1 + 3), 1);
}

TEST(Turns, HostileAnglesEndAtOnce) {
  // Near 1e17 neighbouring doubles lie 16 apart, so adding a turn of 6.28 changes nothing and a
  // loop of such steps would not end. The calls without a check have just to return.
  for (const double angle : {1e17, -1e300, kInfinity, -kInfinity, std::nan("")}) {
    foldParam(angle, 0, 1);
    foldParam(0, angle, angle);
    raiseEnd(angle, 0);
    raiseEnd(0, angle);
    wrapAngle(angle, 0);
    wrapAngle(0, angle);
  }
  EXPECT_EQ(raiseEnd(0, -kInfinity), -kInfinity);
  EXPECT_EQ(foldParam(kInfinity, 0, 1), kInfinity);
}

TEST(EllipseAngles, ParameterAndPolarAngleAreInversesInEveryTurn) {
  // The tangent of the angle is divided by the ratio: 1 / 0.5 = 2.
  EXPECT_NEAR(KyGeTools::angleToParam(pi / 4, 0.5), std::atan(2), 1e-15);
  EXPECT_EQ(KyGeTools::angleToParam(kgeTurn - 5e-11, 0.3), kgeTurn);
  EXPECT_EQ(KyGeTools::angleToParam(1e-11, 0.3), 0);
  for (double angle = -20; angle < 20; angle += 0.37) {
    const double param = KyGeTools::angleToParam(angle, 0.3);
    EXPECT_LT(std::abs(param - angle), pi / 2);
    EXPECT_NEAR(KyGeTools::paramToAngle(param, 0.3), angle, 1e-13);
  }
}
