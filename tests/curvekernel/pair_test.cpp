/*
 * Checks where two curves meet and where one meets itself. Crossings runs the search and keeps the
 * parameters on both curves, so that a test can evaluate both there and see that the points agree.
 * Expected counts come from edge crossings of dense polygons; touches, shared ends and overlaps,
 * which polygons cannot settle, have counts worked out by hand. The remaining tests cover views
 * along a direction, fillets, chains and the bounds of a line's parameters.
 */
#include "curvekernel/algorithms/pair.h"

#include "curvekernel/kernel_curves.h"

namespace {

struct Crossings {
  // The arrays must stay declared before `status`: members are set up in the order of declaration,
  // and the initializer of `status` already fills both.
  QvBaseDoubleArray onA, onB;
  int status;

  Crossings(const QvBaseCurve& a, const QvBaseCurve& b, double tol = 1e-9)
      : status(QvQxPair::intersectCurves(&a, &b, &onA, &onB, tol)) {}
};

// Where two polygons cross; of one with itself each place once.
int countCrossings(const std::vector<KyGePoint3d>& a, const std::vector<KyGePoint3d>& b) {
  // Tells the side of an edge's line by the sign of a cross product. The strict > puts a point on
  // the line on one fixed side, so passing exactly through a vertex is not counted twice.
  const auto side = [](const KyGePoint3d* edge, const KyGePoint3d& p) {
    return (edge[1].x - edge[0].x) * (p.y - edge[0].y) > (edge[1].y - edge[0].y) * (p.x - edge[0].x);
  };
  const KyGePoint3d *p = a.data(), *q = b.data();
  // Both polygons need at least one point, or size() - 1 wraps to a huge number.
  const size_t n = a.size() - 1, m = b.size() - 1;
  int count = 0;
  for (size_t i = 0; i < n; ++i) {
    const double low = std::min(p[i].x, p[i + 1].x), high = std::max(p[i].x, p[i + 1].x);
    // A polygon with itself is known by the shared data pointer. Starting two edges on leaves out
    // the edge itself and its neighbour, which share a point, and meets each pair once.
    for (size_t j = p == q ? i + 2 : 0; j < m; ++j) {
      // Edges wholly to the left or right cannot cross, and passing over them saves time.
      if ((q[j].x < low && q[j + 1].x < low) || (q[j].x > high && q[j + 1].x > high)) continue;
      count += side(p + i, q[j]) != side(p + i, q[j + 1]) && side(q + j, p[i]) != side(q + j, p[i + 1]);
    }
  }
  return count;
}

TEST(KernelPairs, CurvesOfAllKindsCrossAsTheirDensePolygonsDo) {
  const auto plain = curvesOfAllKinds(1, asItIs);
  // Counted once at size 1 and used in each setting, since moving and scaling do not change how
  // often curves cross. Only j < i is filled, in the order of curvesOfAllKinds.
  std::vector<std::vector<int>> expected(plain.size());
  for (size_t i = 0; i < plain.size(); ++i) {
    for (size_t j = 0; j < i; ++j)
      expected[i].push_back(countCrossings(densely(*plain[i].second, 300), densely(*plain[j].second, 300)));
  }
  inEverySetting([&](double size, const Put& put, double near) {
    const auto curves = curvesOfAllKinds(size, put);
    for (size_t i = 0; i < curves.size(); ++i) {
      for (size_t j = 0; j < i; ++j) {
        SCOPED_TRACE(std::string(curves[i].first) + " and " + curves[j].first);
        // In either order.
        const QvBaseCurve &a = *curves[j % 2 ? i : j].second, &b = *curves[j % 2 ? j : i].second;
        const Crossings found(a, b);
        ASSERT_EQ(found.status, kQvOk);
        EXPECT_EQ(found.onA.count(), expected[i][j]);
        for (int k = 0; k < found.onA.count(); ++k)
          EXPECT_AT(pointOf(a, found.onA[k]), pointOf(b, found.onB[k]), near);
      }
    }
  });
}

TEST(KernelPairs, RandomSplinesCrossAsTheirDensePolygonsDo) {
  Dice dice(7);
  int total = 0;
  inEverySetting([&](double size, const Put& put, double) {
    for (int round = 0; round < 3; ++round) {
      const std::vector<KyGePoint2d> first = dice.points(7), second = dice.points(6);
      const std::vector<KyGePoint3d> polygon = densely(*spline(3, first), 500);
      // The first round stretches the knots of `a` by the size. That changes its parameters but
      // not its shape, so the polygon made with steps of 1 still holds.
      const QvNurbsPtr a = spline(3, first, put, {}, round == 0 ? size : 1),
                       b = spline(2 + round, second, put);
      QvBaseDoubleArray own;
      ASSERT_EQ(a->selfIntersectParams(&own, 1e-4 * std::min(size, 1.0)), kQvOk);
      // A self crossing is found as two parameters, so four of them stand for (4 + 1) / 2 = 2
      // crossings.
      for (const auto& [found, truth] :
           {std::pair(Crossings(*a, *b).onA.count(),
                      countCrossings(polygon, densely(*spline(2 + round, second), 500))),
            {(own.count() + 1) / 2, countCrossings(polygon, polygon)}}) {
        EXPECT_EQ(found, truth);
        total += truth;
      }
    }
  });
  // Without enough crossings in total the comparisons above would prove little.
  EXPECT_GT(total, 100);
}

TEST(KernelPairs, TouchesAndEndsCountOnce) {
  inEverySetting([](double size, const Put& put, double near) {
    const auto ray = [&](KyGePoint2d base) {
      return std::make_unique<QvBaseGeoRay>(put(base), KyGeVector3d(0, 1, 0));
    };
    // A touch counts as one place: the line y = 1 at the top of the circle, or at the top of the
    // arch, whose control points (-1, 0), (0, 2), (1, 0) bring it up to y = 1. Two segments that
    // overlap on one line and circles about one center count as none.
    const struct {
      QvCurvePtr a, b;
      int count;
    } rows[] = {
        {segment(put({0, 0}), put({1, 0.3})), segment(put({1, 0.3}), put({0.7, 1})), 1},
        {segment(put({0, 0}), put({0.9, 0.3})), segment(put({0.1, 0.8}), put({0.3, 0.1})), 1},
        {segment(put({0, 0}), put({1, 0})), segment(put({0.5, 0}), put({2, 0})), 0},
        {segment(put({0, 0}), put({0, 1})), ray({0, 0.5}), 1},
        {segment(put({-1, 1}), put({1, 1})), circle(put({0, 0}), size), 1},
        {segment(put({-1, 1.1}), put({1, 1.1})), circle(put({0, 0}), size), 0},
        {circle(put({0, 0}), size), circle(put({0, 2}), size), 1},
        {circle(put({0, 0}), 2 * size), circle(put({0, 1}), size), 1},
        {circle(put({0, 0}), 2 * size), circle(put({0, 0}), size), 0},
        {ellipse(put({0, 0}), {2 * size, 0}, 0.5), circle(put({0, 2}), size), 1},
        {spline(2, {{-1, 0}, {0, 2}, {1, 0}}, put), segment(put({-2, 1}), put({2, 1})), 1},
        {spline(2, {{-1, 0}, {0, 2}, {1, 0}}, put), segment(put({-2, 0}), put({2, 0})), 2},
    };
    for (const auto& row : rows) {
      const Crossings found(*row.a, *row.b);
      ASSERT_EQ(found.onA.count(), row.count) << &row - rows;
      if (row.count > 0) {
        EXPECT_AT(pointOf(*row.a, found.onA[0]), pointOf(*row.b, found.onB[0]), near);
      }
    }
  });
}

TEST(KernelPairs, SmoothSplinesDoNotCrossThemselves) {
  inEverySetting([](double, const Put& put, double) {
    // The last spline starts and ends at one point, which must not be reported as a crossing.
    for (const QvNurbsPtr& curve : {spline(3, kWave, put), closedSpline(kBlob, put),
                                    spline(3, {{0, 0}, {1, 0}, {1, 1}, {0, 1}, {0, 0}}, put)}) {
      QvBaseDoubleArray own;
      EXPECT_EQ(curve->selfIntersectParams(&own, 1e-4), kQvOk);
      EXPECT_EQ(own.count(), 0);
    }
  });
}

TEST(KernelPairs, LongSplinesMeetUnlessTheyAreATangle) {
  std::vector<KyGePoint2d> up, down;
  for (int i = 0; i < 60; ++i) {
    // i / 2 % 2 runs 0 0 1 1, so `up` stays at -0.5 for two points and then at 0.5 for two, and
    // `down` mirrors it. They meet at each change of sign; 60 points make 30 pairs and so 29
    // changes.
    up.emplace_back(i, i / 2 % 2 - 0.5);
    down.emplace_back(i, 0.5 - i / 2 % 2);
  }
  EXPECT_EQ(Crossings(*spline(3, up), *spline(3, down)).onA.count(), 29);
  Dice dice(3);
  // With 500 random points each the search gives up, and it must not hand out part of a list.
  const Crossings tangle(*spline(3, dice.points(500)), *spline(3, dice.points(500)));
  EXPECT_EQ(tangle.status, kQvFailed);
  EXPECT_TRUE(tangle.onA.isEmpty());
}

TEST(KernelPairs, CurvesInSpaceMeetOrOnlyCoverEachOther) {
  // Two ellipses in the plane y = 0 with their half axes 2 and 1 swapped cross four times. The
  // first line below pierces that plane at (0, 0, 1), the second lies in it.
  const QvBaseEllipArc upright({}, {2, 0, 0}, {0, 0, 1}, 0.0, QvBase::kArcFullTurn);
  const QvBaseEllipArc tall({}, {1, 0, 0}, {0, 0, 2}, 0.0, QvBase::kArcFullTurn);
  EXPECT_EQ(Crossings(upright, tall).onA.count(), 4);
  EXPECT_EQ(Crossings(upright, QvBaseGeoLine({0, -1, 1}, {0, 1, 1})).onA.count(), 1);
  EXPECT_EQ(Crossings(upright, QvBaseGeoLine({1, 0, -3}, {1, 0, 3})).onA.count(), 2);

  // Passes over the circle without meeting it. Seen along z it runs from y = -3 to 1 and covers
  // the circle at y = -2, a quarter of its way and 270 degrees round; y = 2 lies beyond its end.
  const QvBaseGeoLine above({0, -3, 5}, {0, 1, 7});
  const QvCurvePtr round = circle({0, 0}, 2);
  QvBaseDoubleArray onLine, onCircle;
  EXPECT_EQ(Crossings(above, *round).onA.count(), 0);
  ASSERT_EQ(QvQxPair(&above, round.get()).apparentIntersect({0, 0, -1}, &onLine, &onCircle), kQvOk);
  ASSERT_EQ(onCircle.count(), 1);
  EXPECT_NEAR(onLine[0], 0.25, 1e-9);
  EXPECT_NEAR(onCircle[0], QvBase::k270PI, 1e-6);

  int status;
  // z rises steadily from 0 to 3, so the curve cannot meet itself in space. From above it is
  // symmetric about x = 0.5, so its loop closes at parameters s and 1 - s, which add up to 1.
  const QvBaseNurbsCurve coil({{0, 0, 0, 0, 1, 1, 1, 1}, {{0, 0, 0}, {3, 2, 1}, {-2, 2, 2}, {1, 0, 3}}, {}},
                              &status);
  QvBaseDoubleArray own;
  coil.selfIntersectParams(&own, 1e-4);
  EXPECT_EQ(own.count(), 0);
  ASSERT_EQ(coil.selfIntersectAlong(&own, 1e-4, {0, 0, 1}, nullptr), kQvOk);
  ASSERT_EQ(own.count(), 2);
  EXPECT_NEAR(own[0] + own[1], 1, 1e-8);
}

TEST(KernelPairs, FilletsTouchBothCurves) {
  const QvCurvePtr line = segment({-4, 0}, {0, 0}), up = segment({0, 0}, {0, 2});
  const QvBaseEllipArc arc(5, {-5, 0, 0}, 0, -1, nullptr);
  // A wish that does not fit is cut down: 9 becomes 2, the length of `up`. With the arc of radius
  // 5 about (-5, 0), the fillet's center lies at y = -1 and 5 - 1 = 4 from the arc's center, so x
  // = sqrt(16 - 1) - 5. Stretching that direction by 5 / 4 gives the touch on the arc.
  const struct {
    const QvBaseCurve* second;
    double wish, radius;
    KyGePoint3d onFirst, onSecond;
  } rows[] = {{up.get(), 1, 1, {-1, 0, 0}, {0, 1, 0}},
              {up.get(), 9, 2, {-2, 0, 0}, {0, 2, 0}},
              {&arc, 1, 1, {std::sqrt(15) - 5, 0, 0}, {1.25 * std::sqrt(15) - 5, -1.25, 0}}};
  for (const auto& row : rows) {
    std::unique_ptr<QvQxPair> pair;
    QvQxPair::create(line.get(), row.second, false, &pair);
    // `radius` goes in as the wish and comes back as the radius used.
    double radius = row.wish, s, t;
    ASSERT_EQ(pair->filletParams(1, 1, &radius, &s, &t), kQvOk);
    EXPECT_NEAR(radius, row.radius, 1e-12);
    EXPECT_AT(pointOf(*line, s), row.onFirst, 1e-8);
    EXPECT_AT(pointOf(*row.second, t), row.onSecond, 1e-8);
  }
}

TEST(KernelPairs, ChainsAnswerInTheirOwnParameter) {
  // A chain of two segments with its peak at (x + 2, 2). `offsets` holds only the start of the
  // second side, so t on that side is 1 + t in the chain.
  struct Roof : QvBaseCompositeCurve {
    QvBaseGeoObjectArray<QvBaseCurve> sides;
    QvBaseDoubleArray offsets{1};
    explicit Roof(double x) {
      sides.append(segment({x, 0}, {x + 2, 2}));
      sides.append(segment({x + 2, 2}, {x + 4, 0}));
    }
    QvCurvePtr clone() const override { return nullptr; }
    double startParam() const override { return 0; }
    double endParam() const override { return 2; }
    double period() const override { return 0; }
    const QvBaseGeoObjectArray<QvBaseCurve>& members() const override { return sides; }
    const QvBaseDoubleArray& memberOffsets() const override { return offsets; }
  };
  const Roof roof(0), next(1);
  const Crossings withLine(roof, *segment({0, 1}, {4, 1})), withRoof(roof, next);
  ASSERT_EQ(withLine.onA.count(), 2);
  EXPECT_NEAR(withLine.onA[1], 1.5, 1e-12);
  EXPECT_NEAR(withLine.onB[1], 0.75, 1e-12);
  ASSERT_EQ(withRoof.onA.count(), 1);
  // The falling side y = 4 - x meets the rising y = x - 1 at x = 2.5, a quarter down the second
  // side, so at 1 + 0.25.
  EXPECT_NEAR(withRoof.onA[0], 1.25, 1e-12);
  // For a chain, finding no meeting at all is reported as a failure.
  EXPECT_EQ(Crossings(roof, *segment({0, 5}, {4, 5})).status, kQvFailed);

  const QvBaseGeoLine above({3, -1, 9}, {3, 3, 9});
  QvBaseDoubleArray onLine, onRoof;
  ASSERT_EQ(QvQxCompositeCurve(&above, &roof).apparentIntersect({0, 0, 1}, &onLine, &onRoof), kQvOk);
  ASSERT_EQ(onRoof.count(), 1);
  EXPECT_NEAR(onRoof[0], 1.5, 1e-12);
}

TEST(KernelPairs, BoundTheParametersOfALine) {
  const QvBaseGeoXline line({0.5, 0, 0}, {1, 0, 0});
  for (const QvCurvePtr& curve :
       {circle({0, 0}, 1), QvCurvePtr(closedSpline({{1, 0}, {0, 1}, {-1, 0}, {0, -1}}))}) {
    // The bounds go in with starting values. The line meets both shapes at x = 1 and x = -1, which
    // is 0.5 and -1.5 counted from its base at x = 0.5, and `minNeg` is expected to stay 0.
    double minPos = 1e30, maxPos = -1e30, maxNeg = -1e30, minNeg = 0;
    ASSERT_EQ(curve->intersectionParamBounds(&line, true, &minPos, &maxPos, &maxNeg, &minNeg), kQvOk);
    EXPECT_NEAR(minPos, 0.5, 1e-8);
    EXPECT_NEAR(maxPos, 0.5, 1e-8);
    EXPECT_NEAR(maxNeg, -1.5, 1e-8);
    EXPECT_EQ(minNeg, 0);
  }
}

TEST(KernelPairs, SmallAlignedEllipsesMeet) {
  std::vector<KyGePoint3d> points;
  qvBaseAlignedEllipsesIntersect(&points, 1, 1, 0.02, 0.01, 1, 1, 0.01, 0.02);
  ASSERT_EQ(points.size(), 4u);
  // Ellipses with half axes a and b swapped meet at a * b / sqrt(a * a + b * b) from the center in
  // x, here 0.0002 / sqrt(0.0005) = 0.02 / sqrt(5).
  for (const KyGePoint3d& p : points) EXPECT_NEAR(std::abs(p.x - 1), 0.02 / std::sqrt(5), 1e-12);
}

}  // namespace
