/*
 * Checks points, vectors and matrices, mostly by tables of inputs and expected results. The matrix
 * tests often compare a product with the identity, or the image of a point with its known place,
 * through the two same() helpers. Coordinates around 1e6 make a small error of scale or center
 * show up. The tolerances in KyGeContext::gTol are global state, changed here just through
 * KyGeTolTmpSet objects that restore them when their scope ends.
 */
#include "geometry/basics/values.h"

#include <gtest/gtest.h>

#include <limits>
#include <numbers>

#include "geometry/basics/kernel_vectors.h"

namespace {

constexpr double pi = std::numbers::pi;
constexpr double notANumber = std::numeric_limits<double>::quiet_NaN();

template <class Matrix>
bool same(const Matrix& a, const Matrix& b, double tolerance = 1e-12) {
  return a.isEqualTo(b, KyGeTol(tolerance));
}
bool same(const KyGePoint3d& a, const KyGePoint3d& b, double tolerance = 1e-12) {
  return a.distanceTo(b) <= tolerance;
}

// The four vectors are the columns, the last one the translation. Its 1e6 enlarges small errors: a
// factor of 1 + 5e-8 moves it by 0.05.
KyGeMatrix3d shiftedSlanted() { return KyGeMatrix3d({2, 1, 0}, {-1, 3, 0.5}, {0, 0.25, -4}, {1e6, -20, 3}); }

}  // namespace

TEST(Values, PointsAreEqualByDistanceAndVectorsByItsSquare) {
  // For points the distance is held against the tolerance, for vectors its square: at 1e-7 a
  // difference of 1e-4 parts two points, but its square, 1e-8, still passes. A tolerance of zero
  // is not strict, as 5e-11 in the first row shows. NaN equals nothing.
  const struct {
    double difference, tolerance;
    bool points, vectors;
  } cases[] = {
      {5e-11, 0, true, true},      {1e-8, 1e-7, true, true},          {1e-8, 1e-9, false, true},
      {1e-4, 1e-7, false, true},   {1e-3, 1e-7, false, false},        {1e-7, 1e-7, true, true},
      {2e-10, 1e-12, false, true}, {notANumber, 1e300, false, false},
  };
  for (const auto& [difference, tolerance, points, vectors] : cases) {
    SCOPED_TRACE(difference);
    const KyGeTolTmpSet scope(-1, tolerance);
    const KyGeTol tol(0, tolerance);
    EXPECT_EQ(KyGePoint2d(0, difference).isEqualTo({}, tol), points);
    EXPECT_EQ(KyGePoint3d(0, 0, difference).isEqualTo({}, tol), points);
    EXPECT_EQ(KyGeVector2d(0, difference).isEqualTo({}, tol), vectors);
    EXPECT_EQ(KyGeVector3d(0, 0, difference).isEqualTo({}, tol), vectors);
    if (tolerance > 0) {
      EXPECT_EQ(KyGePoint3d(0, 0, difference) == KyGePoint3d(), points);
      EXPECT_EQ(KyGeVector2d(0, difference) != KyGeVector2d(), !vectors);
    }
  }
}

TEST(Values, ATemporaryToleranceEndsWithItsScope) {
  {
    // Zero as the first argument leaves the vector tolerance at 1e-7. The second sets the one for
    // points, which a new KyGeInterval picks up.
    const KyGeTolTmpSet outer(0, 1e-4);
    EXPECT_EQ(KyGeContext::gTol.equalVector(), 1e-7);
    EXPECT_EQ(KyGeInterval().tolerance, 1e-4);
    {
      const KyGeTolTmpSet inner(1e-2, 1e-3);
      EXPECT_EQ(KyGeContext::gTol.equalVector(), 1e-2);
    }
    EXPECT_EQ(KyGeContext::gTol.equalVector(), 1e-7);
    EXPECT_EQ(KyGeContext::gTol.equalPoint(), 1e-4);
  }
  EXPECT_EQ(KyGeContext::gTol.equalPoint(), 1e-7);
}

TEST(Values, AnglesInThePlane) {
  // A whole turn is not a valid answer. For (1, -1e-300), 2 pi less the tiny angle would round to
  // 2 pi, so the result has to be 0. Zero and NaN vectors give 0 as well.
  const struct {
    KyGeVector2d vector;
    double angle;
  } cases[] = {
      {{1, 0}, 0},   {{3, 3}, pi / 4}, {{0, 2}, pi / 2},    {{-1, 1}, 3 * pi / 4},
      {{-1, 0}, pi}, {{-1, -0.0}, pi}, {{0, -1}, 1.5 * pi}, {{1, -1}, 1.75 * pi},
      {{0, 0}, 0},   {{-0.0, 0}, 0},   {{1, -1e-300}, 0},   {{notANumber, 1}, 0},
  };
  for (const auto& [vector, angle] : cases) {
    EXPECT_NEAR(vector.angle(), angle, 1e-15) << vector.x << ' ' << vector.y;
    EXPECT_FALSE(std::signbit(vector.angle()));
    if (vector.lengthSqrd() > 0) {
      EXPECT_NEAR(KyGeVector3d(vector).angleOnPlane(KyGePlane::kXYPlane), angle, 1e-15);
      EXPECT_NEAR(KyGeMatrix3d::rotation(angle, KyGeVector3d::kZAxis).angleXYPlane(), angle, 1e-15);
    }
  }
  EXPECT_EQ(KyGeVector2d::kXAxis.angleTo({0, 0}), pi / 2);
  EXPECT_EQ(KyGeVector2d::kXAxis.angleTo({-5, 0}), pi);
}

TEST(Values, AnglesInSpace) {
  const KyGeVector3d x = KyGeVector3d::kXAxis, y = KyGeVector3d::kYAxis, z = KyGeVector3d::kZAxis;
  EXPECT_EQ(x.angleTo(KyGeVector3d()), 0);
  // The second argument is the side to look from, so turning z over makes pi / 2 into 1.5 pi.
  EXPECT_EQ(x.angleTo(y, z), pi / 2);
  EXPECT_EQ(x.angleTo(y, -z), 1.5 * pi);
  EXPECT_EQ((x * 1e200).angleTo(y * -1e-5), pi / 2);
  // So close that the rest of the turn rounds to a whole one.
  EXPECT_EQ((x * 1e9).angleTo({1e9, -1e-8, 0}, z), 0);
}

TEST(Values, OppositeVectorsAreNotParallelAndLongOnesHardlyPerpendicular) {
  EXPECT_TRUE(KyGeVector2d(1, 0).isParallelTo({5, 0}));
  EXPECT_FALSE(KyGeVector2d(1, 0).isParallelTo({-1, 0}));
  EXPECT_TRUE(KyGeVector2d(1, 0).isPerpendicularTo({1e-8, 1}));
  // The dot product is 1e-4 although the cosine is just 1e-10. It is not divided by the lengths,
  // so long vectors are judged more strictly.
  EXPECT_FALSE(KyGeVector2d(1000, 0).isPerpendicularTo({1e-7, 1000}));
}

TEST(Values, LengthsSurviveExtremesAndShortVectorsVanish) {
  EXPECT_DOUBLE_EQ(KyGeVector3d(1e200, 1e200, 0).length(), std::sqrt(2) * 1e200);
  EXPECT_DOUBLE_EQ(kgeLength2d({-1e200, 0}), 1e200);
  EXPECT_EQ(kgeScaledLength3d({}), 0);

  KyGeVector3d shortOne(1e-11, 0, 0);
  // normal() answers with a zero vector for a length of 1e-11. The first normalizeGetLength must
  // leave shortOne as it is, because the second still measures 1e-11.
  EXPECT_EQ(shortOne.normal().x, 0);
  EXPECT_EQ(shortOne.normalizeGetLength(1e-10), 0);
  EXPECT_EQ(shortOne.normalizeGetLength(1e-12), 1e-11);
  EXPECT_EQ(shortOne.x, 1);
  EXPECT_EQ(KyGeVector3d().setLength(3).y, 0);
  EXPECT_EQ(KyGeVector3d(0, -2, 0).setLength(3).y, -3);
}

TEST(Values, Projections) {
  const KyGeVector3d v(1, 2, 3);
  EXPECT_TRUE(same(v.orthoProject({0, 0, 9}).asPoint(), {1, 2, 0}));
  EXPECT_TRUE(same(v.orthoProject({}).asPoint(), {1, 2, 3}));
  // Sliding (1, 2, 3) along (1, 0, -1) until z is 0 takes three steps and ends at (4, 2, 0). A
  // direction within the plane never gets there, and the result is a zero vector.
  EXPECT_TRUE(same(v.project({0, 0, 9}, {1, 0, -1}).asPoint(), {4, 2, 0}));
  EXPECT_TRUE(same(v.project({0, 0, 9}, {1, 0, 0}).asPoint(), {0, 0, 0}));
  EXPECT_EQ(v.convert2d(KyGePlane::kZXPlane), KyGeVector2d(3, 1));
  EXPECT_EQ(v.asPoint().convert2d(KyGePlane::kYZPlane), KyGePoint2d(2, 3));
  EXPECT_EQ(v.convert2d({0, 0, 1, 0}), KyGeVector2d(1, 2));
}

TEST(Values, OnlyOneTransformKnowsPerspective) {
  KyGeMatrix3d halving;
  halving(3, 3) = 2;
  KyGePoint3d point(2, 4, 6);
  EXPECT_TRUE(same(point.transformBy(halving), {2, 4, 6}));
  // Divides by the fourth coordinate, here 2, which transformBy leaves out. The result is written
  // into point, so the shift below starts from (1, 2, 3).
  EXPECT_TRUE(same(point.transformBy_new(halving), {1, 2, 3}));
  const KyGeMatrix3d shift = KyGeMatrix3d::translation({5, 0, 0});
  EXPECT_TRUE(same(shift * point, {6, 2, 3}));
  EXPECT_EQ(shift * KyGeVector3d::kXAxis, KyGeVector3d::kXAxis);
}

TEST(Matrices, ProductsLeaveOutWhatIsNearlyTheIdentity) {
  const KyGeMatrix3d m = shiftedSlanted();
  for (const auto& [difference, isLeftOut] : {std::pair(5e-8, true), std::pair(5e-7, false)}) {
    const KyGeMatrix3d near = KyGeMatrix3d::scaling(1 + difference);
    // operator* takes a factor 5e-8 away from the identity for the identity itself, so the 1e6
    // stays exact. kgeMatrixProduct3d multiplies in full and gives 1e6 + 0.05.
    const double left = (near * m)(0, 3), right = (m * near)(0, 0);
    EXPECT_EQ(left == 1e6, isLeftOut);
    EXPECT_EQ(right == 2, isLeftOut);
    EXPECT_NEAR(kgeMatrixProduct3d(near, m)(0, 3), 1e6 * (1 + difference), 1e-9);
  }
  // The right factor acts first.
  const KyGeMatrix2d turn = KyGeMatrix2d::rotation(pi / 2), shift = KyGeMatrix2d::translation({1, 0});
  EXPECT_EQ(turn * shift * KyGePoint2d(1, 0), KyGePoint2d(0, 2));
  EXPECT_EQ(KyGeMatrix2d(turn).preMultBy(shift) * KyGePoint2d(1, 0), KyGePoint2d(1, 1));
}

TEST(Matrices, InversesUndoAndSingularOnesDoNothing) {
  const KyGeMatrix3d m = shiftedSlanted();
  EXPECT_TRUE(same(m * m.inverse(), KyGeMatrix3d(), 1e-9));
  KyGeMatrix3d half;
  EXPECT_TRUE(m.inverse_new(half));
  EXPECT_NEAR(half(1, 1), m.inverse()(1, 1), 1e-7);
  KyGeMatrix3d projective = KyGeMatrix3d::translation({1, 2, 3});
  projective(3, 0) = 0.5;
  EXPECT_TRUE(same(projective * projective.inverse_new(), KyGeMatrix3d(), 1e-6));

  // Scaling by zero has no inverse, and the calls answer differently: inverse with an output
  // returns false and leaves it alone, the plain inverse gives the identity, and inverse_new puts
  // the matrix itself into the output.
  const KyGeMatrix3d flat = KyGeMatrix3d::scaling(0, {7, 7, 7});
  KyGeMatrix3d out = m;
  EXPECT_FALSE(flat.inverse(out, 1e-300));
  EXPECT_TRUE(same(out, m, 0));
  EXPECT_TRUE(same(flat.inverse(), KyGeMatrix3d(), 0));
  EXPECT_FALSE(flat.inverse_new(out));
  EXPECT_TRUE(same(out, flat, 0));

  const KyGeMatrix2d skew = KyGeMatrix2d::shear(0.5, -2, {3, 4}) * KyGeMatrix2d::scaling(1e-3, {1e6, 5});
  EXPECT_TRUE(same(skew * skew.inverse(), KyGeMatrix2d(), 1e-6));
  EXPECT_TRUE(same(KyGeMatrix2d::scaling(0, {7, 7}).inverse(), KyGeMatrix2d(), 0));
}

TEST(Matrices, RotationsKeepToTheirAxisHoweverFarOut) {
  const KyGePoint3d center(1e6, -2e6, 5);
  // (0.0003, 0, 1) is almost the Z axis, but a point 1e6 along it lies 300 to the side, so taking
  // it for Z would move that point.
  for (const KyGeVector3d& axis : {KyGeVector3d(0, 0, 2), KyGeVector3d(0, -1, 0), KyGeVector3d(3, 0, 0),
                                   KyGeVector3d(0.0003, 0, 1), KyGeVector3d(1, 2, -3)}) {
    SCOPED_TRACE(axis.x);
    const KyGeMatrix3d turn = KyGeMatrix3d::rotation(0.7, axis, center);
    EXPECT_TRUE(same(turn * (center + axis * 1e6), center + axis * 1e6, 1e-8));
    // An arm at a right angle turns by the angle, seen from the tip of the axis.
    const KyGeVector3d arm = kgePerpVector3d(axis);
    const KyGeVector3d turned = turn * (center + arm) - center;
    EXPECT_NEAR(arm.angleTo(turned, axis), 0.7, 1e-8);
    EXPECT_NEAR(turned.length(), arm.length(), 1e-8);
  }
  EXPECT_TRUE(same(KyGeMatrix3d::rotation(pi / 2, {0, 0, 2}),
                   KyGeMatrix3d({0, 1, 0}, {-1, 0, 0}, {0, 0, 1}, {}), 1e-16));

  // Nothing to turn about, or by.
  EXPECT_TRUE(same(KyGeMatrix2d::rotation(notANumber, {1, 2}), KyGeMatrix2d(), 0));
  // Whatever defines no turn gives the identity: a zero or NaN axis, a NaN angle, one as small as
  // 1e-17 or as large as 1e11.
  for (const auto& [angle, axis] :
       {std::pair(1.0, KyGeVector3d()), std::pair(notANumber, KyGeVector3d::kZAxis),
        std::pair(1e11, KyGeVector3d::kZAxis), std::pair(1e-17, KyGeVector3d::kZAxis),
        std::pair(1.0, KyGeVector3d(notANumber, 0, 1))}) {
    EXPECT_TRUE(same(KyGeMatrix3d::rotation(angle, axis, center), KyGeMatrix3d(), 0));
  }
}

TEST(Matrices, PlaneFrames) {
  const struct {
    KyGeVector3d normal, x, y;
  } cases[] = {
      {{0, 0, 5}, {1, 0, 0}, {0, 1, 0}},          {{0, 0, -1}, {-1, 0, 0}, {0, 1, 0}},
      {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}},          {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}},
      {{notANumber, 0, 0}, {1, 0, 0}, {0, 1, 0}},
  };
  for (const auto& [normal, x, y] : cases) {
    const KyGeMatrix3d frame = KyGeMatrix3d::planeToWorld(normal);
    EXPECT_TRUE(same(frame, KyGeMatrix3d(x, y, x.crossProduct(y), {})));
    EXPECT_TRUE(same(KyGeMatrix3d::worldToPlane(normal), frame.transpose()));
  }
  // Either side of 1/64 the X axis comes from another main axis.
  EXPECT_NEAR(KyGeMatrix3d::planeToWorld({0.0156, 0, 1})(0, 0), 1, 1e-3);
  // At 0.0156 the frame's X is near world X, at 0.0157 it is near world Y, so a tiny tilt of the
  // normal can swing the frame by a quarter turn.
  EXPECT_NEAR(KyGeMatrix3d::planeToWorld({0.0157, 0, 1})(1, 0), 1, 1e-3);
}

TEST(Matrices, MirroringIsHalfATurnAboutTheLine) {
  // The line runs at 45 degrees, so 3 along X becomes 3 along Y, and the half turn also flips z
  // from 2 to -2. Points 5e-7 apart define no line and give the identity.
  const KyGeMatrix3d mirror = KyGeMatrix3d::mirroring({1e6, 0, 0}, {1e6 + 1, 1, 0});
  EXPECT_TRUE(same(mirror * KyGePoint3d(1e6 + 5, 5, 0), {1e6 + 5, 5, 0}, 1e-9));
  EXPECT_TRUE(same(mirror * KyGePoint3d(1e6 + 3, 0, 2), {1e6, 3, -2}, 1e-9));
  EXPECT_TRUE(same(KyGeMatrix3d::mirroring({5, 5, 5}, {5 + 5e-7, 5, 5}), KyGeMatrix3d(), 0));
}

TEST(Matrices, AlignmentTakesBothPointsAlong) {
  const struct {
    KyGePoint3d p1, p2, q1, q2;
  } cases[] = {
      {{0, 0, 0}, {1, 0, 0}, {10, 10, 0}, {10, 12, 0}},
      {{5, 5, 0}, {5, 9, 0}, {-1e6, 0, 0}, {-1e6 - 3, 0, 0}},
      {{1, 2, 3}, {4, 6, 3}, {0, 0, 0}, {6, 8, 0}},
  };
  for (const auto& [p1, p2, q1, q2] : cases) {
    const KyGeMatrix3d align = KyGeMatrix3d::alignCoordSys(p1, p2, q1, q2);
    EXPECT_TRUE(same(align * p1, q1));
    EXPECT_TRUE(same(align * p2, q2, 1e-9));
  }
}

TEST(Matrices, BetweenThePlaneAndSpace) {
  const KyGeMatrix2d quarter = KyGeMatrix2d::rotation(pi / 2, {4, 0}) * KyGeMatrix2d::scaling(3);
  KyGeMatrix3d lifted;
  lifted.copyFrom(quarter);
  EXPECT_TRUE(same(lifted.convertToLocalXYPlane(), quarter, 0));
  // (1, 0) is scaled to (3, 0), one left of the center (4, 0), and turned to (4, -1). Z is scaled
  // by 3 too, hence the determinant 27.
  EXPECT_TRUE(same(lifted * KyGePoint3d(1, 0, 1), {4, -1, 3}));
  EXPECT_DOUBLE_EQ(lifted.scale(), 3);
  EXPECT_DOUBLE_EQ(lifted.det(), 27);
  EXPECT_DOUBLE_EQ(KyGeMatrix2d::getMatrixScale(quarter), 3);
  EXPECT_DOUBLE_EQ(KyGeMatrix2d::getMatrixAngle(quarter), pi / 2);
  EXPECT_DOUBLE_EQ(quarter.scale(), 3);
  EXPECT_EQ(KyGeMatrix2d::shear(0.5, -2, {3, 4}) * KyGePoint2d(4, 6), KyGePoint2d(5, 4));
}

TEST(KernelVectors, PerpendicularsAndScaledFrames) {
  for (const KyGeVector3d& v : {KyGeVector3d(0, 0, 2), KyGeVector3d(1, 0, 0), KyGeVector3d(0.02, 0, 7)}) {
    EXPECT_TRUE(kgeIsPerpendicular3d(kgePerpVector3d(v), v, KyGeTol(1e-12)));
  }
  EXPECT_EQ(kgePerpVector3d({0, 0, 2}), KyGeVector3d::kXAxis);
  EXPECT_TRUE(kgeIsPerpendicular3d({}, {1, 2, 3}, KyGeTol()));
  EXPECT_FALSE(kgeIsPerpendicular3d({1, 0, 0}, {1, 9, 0}, KyGeTol()));

  const KyGeMatrix3d turn = KyGeMatrix3d::rotation(1, {1, 2, 3}, {4, 5, 6});
  EXPECT_TRUE(kgeIsUniScaledOrtho3d(KyGeMatrix3d::scaling(3) * turn, 1e-10));
  EXPECT_FALSE(kgeIsUniScaledOrtho3d(KyGeMatrix3d::scaling(3, 3, 4) * turn, 1e-10));
  // These columns have length one, but the first two have a dot product of 0.6, so equal lengths
  // alone are not enough.
  EXPECT_FALSE(kgeIsUniScaledOrtho3d(KyGeMatrix3d({1, 0, 0}, {0.6, 0.8, 0}, {0, 0, 1}, {}), 1e-10));
  EXPECT_FALSE(kgeHasPerspective3d(turn, 1e-10));
}

TEST(Matrix, MirrorsAndProjectsByPlanes) {
  // This is the plane z = 2. Mirroring takes z from 5 to 2 * 2 - 5 = -1, and projecting along (2,
  // 0, 2) goes back 3 in both x and z.
  const KyGePlane raised(0, 0, 1, 2);
  const KyGePoint3d p(1, 2, 5);
  // A direction within the plane leaves a point where it is, whereas a vector projected so becomes
  // zero. For alignCoordSys, (3, 2, 5) less the origin (1, 0, 0) is one X axis of length 2, two Y
  // and five Z, rebuilt on the new axes as (-2, 1, 6). In space mirror takes the normal of a
  // plane, in 2D the direction of a line.
  const std::pair<KyGePoint3d, KyGePoint3d> cases[] = {
      {KyGePoint3d(p).mirror(raised), {1, 2, -1}},
      {KyGePoint3d(p).mirror(KyGePlane::kYZPlane), {-1, 2, 5}},
      {p.orthoProject(KyGePlane::kZXPlane), {1, 0, 5}},
      {p.project(raised, {2, 0, 2}), {-2, 2, 2}},
      {p.project(raised, {1, 0, 0}), p},
      {KyGeMatrix3d::worldToPlane(raised) * p, {1, 2, 3}},
      {KyGeMatrix3d::alignCoordSys({1, 0, 0}, {2, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, 1}, {0, 1, 0},
                                   {-1, 0, 0}, {0, 0, 1}) *
           KyGePoint3d(3, 2, 5),
       {-2, 1, 6}},
      {KyGeVector3d(1, 2, 3).mirror({0, 5, 0}).asPoint(), {1, -2, 3}},
      {KyGeVector3d(KyGeVector2d(1, 0).mirror({3, 3})).asPoint(), {0, 1, 0}},
  };
  for (const auto& [found, wanted] : cases)
    EXPECT_LT(found.distanceTo(wanted), 1e-12) << &found - &cases[0].first;
}
