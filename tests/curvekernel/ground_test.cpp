/*
 * Checks the small tools of the kernel: sorted arrays, affine frames and inverses, planes, boxes,
 * polynomials and rational interpolation. Inputs are small enough to work the results out by hand,
 * and some tests also fix what a failed call leaves behind.
 */
#include "curvekernel/basics/plane.h"
#include "curvekernel/basics/polynomial.h"
#include "curvekernel/kernel_curves.h"

namespace {

std::vector<double> listOf(const QvBaseDoubleArray& array) { return {array.begin(), array.end()}; }

TEST(KernelArrays, SearchSortedAndWrapIndices) {
  QvBaseDoubleArray values{3, 1, 2};
  int index;
  // The array starts out of order, but the indices count in 1, 2, 3: 2.5 follows index 1, 2.95 is
  // within 0.1 of the 3 at index 2, and 0.5 comes before them all and gives -1.
  for (const auto& [value, at, matches] : {std::tuple(2.5, 1, false), {2.95, 2, true}, {0.5, -1, false}}) {
    EXPECT_EQ(values.findInterval(value, 0.1, &index), matches);
    EXPECT_EQ(index, at);
  }
  for (const double value : {2.00001, 2.5, 0.0}) values.insertSorted(value, 0.001);
  EXPECT_EQ(listOf(values), (std::vector<double>{0, 1, 2, 2.5, 3}));
  EXPECT_EQ(values.bisect(3, 0, 4), 3);
  // With five entries -6 = -2 * 5 + 4, so the call returns the turns, -2, and sets the index to 4.
  EXPECT_EQ(values.wrapIndex(index = -6), -2);
  EXPECT_EQ(index, 4);
  EXPECT_EQ(values.insertAt(7, -1), kQvFailed);
  EXPECT_EQ(values.removeRange(1, 2), 3);
  EXPECT_EQ(listOf(values), (std::vector<double>{0, 2.5, 3}));
  EXPECT_EQ(values.removeRange(2, 10), 0);

  QvBaseGeoControlPoint points{{0, 0, 1}, {1, 0, 1}, {2, 0, 1}, {2, 1, 1}, {0, 5, 1}};
  EXPECT_TRUE(points.isPlanar());
  points.setAt(-1, {0, 5, 1.01});
  EXPECT_FALSE(points.isPlanar());
  points.rotate(-1);
  EXPECT_EQ(points[0].y, 5);
}

TEST(KernelTransforms, FramesOfNormalsAndTheirInverses) {
  const struct {
    KyGeVector3d normal, x, y;
  } rows[] = {{{0, 0, 2}, {1, 0, 0}, {0, 1, 0}},
              {{0.003, 0, 1}, {1, 0, 0}, {0, 1, 0}},
              {{0, 0, -1}, {-1, 0, 0}, {0, 1, 0}},
              {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}},
              {{}, {1, 0, 0}, {0, 1, 0}}};
  for (const auto& row : rows) {
    // A normal just off Z is treated as Z itself, and a zero normal gives the world's axes.
    const QvBaseGeoAffine frame(row.normal);
    EXPECT_EQ(qvBaseTransformed(&frame, KyGeVector3d::kXAxis), row.x);
    EXPECT_EQ(qvBaseTransformed(&frame, KyGeVector3d::kYAxis), row.y);
  }
  QvBaseGeoAffine skew, back;
  // The nine coefficients go in row by row and the shift comes last, so x of (1, 2, 3) becomes 1 +
  // 4 + 9 + 7 = 21.
  skew.set(1, 2, 3, 0, 1, 4, 5, 6, 0, 7, 8, 9);
  ASSERT_EQ(back.setToInverse(skew), kQvOk);
  QvBasePointArray points{{1, 2, 3}}, none;
  skew.transformPoints(points);
  EXPECT_AT(points[0], KyGePoint3d(21, 22, 26), 0);
  EXPECT_EQ(skew.transformPoints(points, none), kQvBadArgument);
  skew.set(1, 0, 0, 0, 1, 0, 0, 0, 5e-10, 0, 0, 0);
  EXPECT_EQ(back.setToInverse(skew), kQvSingular);
  // The failed inversion leaves the earlier inverse in back.
  EXPECT_AT(qvBaseTransformed(&back, points[0]), KyGePoint3d(1, 2, 3), 1e-12);
}

TEST(KernelPlanes, ProjectIntoTheWorldOrIntoThemselves) {
  const QvBaseGeoPlane xy({0, 0, 1}), yz({1, 0, 0}), zx({}, {0, 1, 0}, KyGeVector3d::kZAxis);
  EXPECT_EQ(xy.classify(), QvBaseGeoPlane::kXY);
  EXPECT_EQ(yz.classify(), QvBaseGeoPlane::kYZ);
  EXPECT_EQ(zx.classify(), QvBaseGeoPlane::kZX);
  KyGePoint3d p;
  // Five steps along the way bring z from 5 to 0 and x from 1 to 6. A way parallel to the plane
  // never gets there and fails.
  ASSERT_EQ(xy.projectAlong({1, 1, 5}, {1, 0, -1}, p, false), kQvOk);
  EXPECT_AT(p, KyGePoint3d(6, 1, 0), 0);
  EXPECT_EQ(xy.projectAlong({1, 1, 5}, {1, 0, 0}, p, false), kQvFailed);
  const QvBaseGeoControlPoint points{{1, 2, 3}};
  // True asks for the plane's own coordinates, z before x for this plane; false leaves the point
  // in the world.
  EXPECT_AT(points.projectToPlane(zx, nullptr, true)[0], KyGePoint3d(3, 1, 0), 0);
  EXPECT_AT(points.projectToPlane(yz, nullptr, false)[0], KyGePoint3d(0, 2, 3), 0);

  std::unique_ptr<QvBaseGeoPlane> raised;
  ASSERT_EQ(xy.transformedCopy(QvBaseGeoAffine({1, 0, 4}, {0, 1, 0}, {-1, 0, 0}), &raised), kQvOk);
  EXPECT_EQ(raised->classify(), QvBaseGeoPlane::kOther);
  EXPECT_FALSE(raised->isEqualTo(xy));
  EXPECT_TRUE(raised->isEqualTo(*raised->clone()));
  double u, v, height, distance;
  raised->paramOf({3, 5, 6}, p, &u, &v, &height);
  // From the origin (1, 0, 4) the point is (2, 5, 2) away. The plane's axes are Y and -X, hence 5,
  // -2 and height 2.
  EXPECT_AT(KyGePoint3d(u, v, height), KyGePoint3d(5, -2, 2), 1e-15);
  EXPECT_AT(p, KyGePoint3d(3, 5, 4), 1e-15);
  EXPECT_EQ(raised->signedDistance({3, 5, 6}), -2);
  ASSERT_TRUE(raised->intersectLine(QvBaseGeoLine({}, {0.3, 0, 0.4}), &distance));
  EXPECT_NEAR(distance, 5, 1e-14);
}

TEST(KernelExtents, PlacePointsAndBoxes) {
  QvBaseGeoExtents box;
  box.add(KyGePoint3d(1, 2, 3));
  // A box made from one point holds nothing yet, not even that point.
  EXPECT_FALSE(box.contains({1, 2, 3}, true));
  box.add(KyGePoint3d(3, 4, 5));
  EXPECT_TRUE(box.contains({2, 3, 9}, true));
  EXPECT_FALSE(box.contains({2, 3, 9}, false));
  EXPECT_TRUE(box.overlaps({3.0000005, 9, 0, 9, 0, 0}, true));
  EXPECT_FALSE(box.overlaps({3.00001, 9, 0, 9, 0, 0}, true));

  const KyGePoint3d corners[] = {{10, 0, 0}, {0, 0, 0}, {0, 5, 0}}, flat[] = {{}, {}, {0, 5, 0}};
  for (const auto& [p, place] : {std::pair(KyGePoint2d(5, 2), kInsideRect),
                                 {{5, 0.005}, kOnRectEdge},
                                 {{0.001, 4.999}, kAtRectCorner},
                                 {{11, 2}, kOutsideRect}})
    EXPECT_EQ(qvBaseClassifyPointInRect(p, corners, 0.01), place);
  EXPECT_EQ(qvBaseClassifyPointInRect({0.005, 2, 0}, flat, 0.01), kOnRectEdge);
}

TEST(KernelPolynomials, HaveTheRootsOfTheirFactors) {
  const struct {
    std::vector<double> roots;
    QvBaseMultinomial rest;
  } rows[] = {{{-1, 1}, {1, 0, 0}},
              {{1, 2, 3}, {2, 0, 0}},
              {{0}, {1, 0, 1}},
              {{2}, {1, 1, 1}},
              {{-2, -1, 1, 2}, {1, 0, 0}},
              {{-3, 0, 1, 2}, {1, 0, 0}},
              {{-1, 0.5, 2, 3}, {3, 0, 0}},
              {{-1, 3}, {2, 1, 1}},
              {{}, {1, 0, 0, 0, 1}}};
  for (const auto& row : rows) {
    QvBaseMultinomial polynomial = row.rest;
    // Coefficients rise in power, so this factor is x - root. The rests have no real roots of
    // their own, which leaves just the listed ones.
    for (const double root : row.roots) polynomial.multiply(QvBaseMultinomial(std::vector{-root, 1.0}));
    std::vector<double> solved, bracketed;
    EXPECT_EQ(polynomial.solve(solved), !row.roots.empty());
    std::sort(solved.begin(), solved.end());
    polynomial.rootsInInterval(bracketed, -5, 5);
    for (const std::vector<double>& found : {solved, bracketed}) {
      ASSERT_EQ(found.size(), row.roots.size()) << &row - rows;
      for (size_t i = 0; i < found.size(); ++i) EXPECT_NEAR(found[i], row.roots[i], 2e-6);
    }
  }
  std::vector<double> roots;
  EXPECT_FALSE(QvBaseMultinomial(3, 2, 1e-7).solve(roots));
  QvBaseMultinomial(1, 2, 1).solveQuadratic(roots);
  QvBaseMultinomial(2, 4, 0).solveQuadratic(roots);
  // The double root -1 is added once, and 2 + 4x = 0, without a square term, adds -0.5 to the same
  // list.
  EXPECT_EQ(roots, (std::vector<double>{-1, -0.5}));
}

TEST(KernelIntervals, RunThroughTheirValuesAndFindRoots) {
  int status;
  const QvBaseDoubleArray t{0, 1, 3}, f{5, 4, 0}, slopes{-0.5, -2, -1};
  const QvBaseRationalInterval falling(t, f, slopes, &status);
  ASSERT_EQ(status, kQvOk);
  double value, slope, root;
  for (int i = 0; i < 3; ++i) {
    ASSERT_EQ(falling.clone()->evalWithDeriv(t[i], &value, &slope), kQvOk);
    EXPECT_NEAR(value, f[i], 1e-14);
    EXPECT_NEAR(slope, slopes[i], 1e-14);
  }
  // Left of the first t the value stays at the 5 of the start.
  falling.eval(-9, &value);
  EXPECT_EQ(value, 5);
  // A slope of 1 does not fit the flat stretch from 1 to 1. The comma makes sure the status is
  // read after the constructor has set it.
  EXPECT_EQ((QvBaseRationalInterval(t, {0, 1, 1}, {1, 1, 1}, &status), status), kQvBadArgument);

  EXPECT_EQ(QvXxHs(0, 10, -2, 3).findRoot(9, &root), kQvOk);
  EXPECT_NEAR(root, 4, 1e-14);
  EXPECT_EQ(QvXxHs(0, 10, -4, -2).findRoot(5, &root), kQvNothing);
  // The search writes root even when it finds nothing.
  EXPECT_EQ(root, 10);
  EXPECT_EQ(QvXxHs(1, 1, 2, 4).eval(1, &value), kQvFailed);
}

}  // namespace
