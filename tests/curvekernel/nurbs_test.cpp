/*
 * Checks the splines of the kernel from their knots upwards: which knots and weights are accepted,
 * how a span is found, and whether evaluation agrees with a second evaluator. Later tests split,
 * refine, offset and approximate curves and compare points at equal parameters, which works
 * because these operations keep the parameters of the source. The last test solves one linear
 * system with matrices that are stored differently.
 */
#include "curvekernel/curves/wrapped_curves.h"
#include "curvekernel/kernel_curves.h"
#include "geometry/nurbs/nurbs_evaluation.h"

namespace {

// The last value is not counted as a knot but set as the end, at index `count`: 0 0 0 0 1 2 3
// makes six knots ending at 3, which fit six control points.
QvBaseGeoKnots knotsOf(int degree, std::initializer_list<double> valuesAndEnd) {
  QvBaseGeoKnots knots(degree, static_cast<int>(valuesAndEnd.size()) - 1, nullptr);
  int index = 0;
  for (const double value : valuesAndEnd) knots.setKnotAt(index++, value);
  return knots;
}

TEST(KernelKnots, AreValidated) {
  EXPECT_EQ(knotsOf(3, {0, 0, 0, 0, 1, 2, 3}).validate(), kQvOk);
  // In turn: five equal knots where degree 3 allows four, a falling pair, a last knot equal to the
  // end, a knot that is no number, an infinite end, and too few knots.
  for (QvBaseGeoKnots bad : {knotsOf(3, {0, 0, 0, 0, 0, 1, 3}), knotsOf(3, {0, 0, 0, 0, 2, 1, 3}),
                             knotsOf(3, {0, 0, 0, 0, 1, 3, 3}), knotsOf(3, {0, 0, 0, 0, NAN, 2, 3}),
                             knotsOf(3, {0, 0, 0, 0, INFINITY}), knotsOf(3, {0, 1, 2})})
    EXPECT_EQ(bad.validate(), kQvBadKnots);
  QvBaseGeoKnots near = knotsOf(3, {0, 0, 0, 0, 1, 1 + 5e-10, 3});
  // validate also changes the knots: one that is only 5e-10 above its neighbour is set equal to
  // it.
  EXPECT_EQ(near.validate(), kQvOk);
  EXPECT_EQ(near[5], 1);
  int status;
  // The comma operator builds the object first and then reads the status that it has written.
  for (const auto& [degree, count] : {std::pair(0, 4), {10, 20}, {3, 1641}})
    EXPECT_EQ((QvBaseGeoKnots(degree, count, &status), status), kQvBadKnots);
  // Six knots and 1635 more would make 1641, the count that the constructor has just refused.
  EXPECT_EQ(near.insertKnots(2, 6, 1635), kQvTooManyKnots);
}

TEST(KernelKnots, FindSpansWhateverWasAskedBefore) {
  const QvBaseGeoKnots open = knotsOf(3, {0, 0, 0, 0, 1, 2, 3}),
                       periodic = knotsOf(2, {0, 0.25, 0.5, 0.75, 1});
  // The parameters jump to and fro on the same two objects, so a span kept from an earlier call
  // would show. Open knots clamp a parameter outside them, as -7 gives span 3. Periodic ones add 4
  // spans for each turn: 3.5 is three turns and span 2, so 3 * 4 + 2 = 14. The end 1 still belongs
  // to span 3.
  const struct {
    const QvBaseGeoKnots& knots;
    double t;
    int span;
  } rows[] = {{open, 2.5, 5}, {open, 0, 3},        {open, 2, 5},     {open, -7, 3},       {open, 9, 5},
              {open, 1, 4},   {periodic, 3.5, 14}, {periodic, 1, 3}, {periodic, -0.1, -1}};
  int span;
  for (const auto& row : rows) {
    ASSERT_EQ(row.knots.findSpan(row.t, &span), kQvOk);
    EXPECT_EQ(span, row.span) << row.t;
  }
  EXPECT_EQ(periodic.findSpan(10.5, &span), kQvFailed);
  EXPECT_EQ(open.knotAt(9), 3);
  // Index -5 is knot 3 two turns back: 0.75 - 2 = -1.25.
  EXPECT_EQ(periodic.knotAt(-5), -1.25);

  QvBaseDoubleArray found;
  // Matches are appended and the result is the length of the array, so the second call answers 4
  // for two new values.
  EXPECT_EQ(open.knotsOfMultiplicity(1, found), 2);
  EXPECT_EQ(open.knotsOfMultiplicity(4, found), 4);
  EXPECT_EQ(std::vector(found.begin(), found.end()), (std::vector<double>{1, 2, 0, 3}));
  QvBaseGeoKnots fewer = periodic;
  // Two knots go from index -1 on, which wraps round: 0.75 and then 0. That leaves 0.25 as the
  // first.
  EXPECT_EQ(fewer.removeRange(-1, 2), 2);
  EXPECT_EQ(fewer[0], 0.25);
}

TEST(KernelNurbs, EvaluatesAsTheFirstKernelDoes) {
  Dice dice(5);
  for (int degree = 1; degree <= 9; ++degree) {
    // Not clamped, and with a double knot.
    KgeNurbsArrays arrays;
    for (int i = 0; i < degree + 4; ++i) {
      arrays.points.push_back(dice.point());
      if (degree % 2 == 0) arrays.weights.push_back(dice.between(0.5, 2));
    }
    // Doubles the value degree + 1: degree 3 gets 0 1 2 3 4 4 6 and so on. The curve runs from
    // `degree` to degree + 4, hence the parameter given to the other evaluator below. The
    // fractions miss the double knot, where derivatives may jump.
    for (int i = 0; i <= 2 * degree + 4; ++i) arrays.knots.push_back(i - (i == degree + 2));
    int status;
    const QvBaseNurbsCurve curve(arrays, &status);
    ASSERT_EQ(status, kQvOk);
    for (const double fraction : {0.0, 0.1, 0.6, 1.0}) {
      KyGeVector3d mine[3], theirs[3];
      ASSERT_EQ(curve.evalDerivs(paramAt(curve, fraction), 2, mine), kQvOk);
      KgeNurbsEvaluator(arrays).derivativesAt(degree + 4 * fraction, theirs);
      for (int k = 0; k < 3; ++k) EXPECT_LE((mine[k] - theirs[k]).length(), 1e-11) << degree << " " << k;
    }
  }
}

TEST(KernelNurbs, ChecksWhatItIsMadeOf) {
  const QvBaseGeoControlPoint points{{0, 0, 0}, {2, 2, 0}, {4, 2, 0}, {6, 0, 0}};
  const QvBaseGeoKnots knots = knotsOf(3, {0, 0, 0, 0, 1});
  int status;
  // Control points come already multiplied by their weights: (6, 0, 0) with weight 2 is the point
  // (3, 0, 0). Equal weights cancel out, so the curve is not rational.
  const QvBaseNurbsCurve even(knots, points, {2, 2, 2, 2}, &status);
  EXPECT_FALSE(even.isRational());
  EXPECT_AT(pointOf(even, 1), KyGePoint3d(3, 0, 0), 1e-15);

  QvBaseNurbsCurve weighted(knots, points, {1, 1, 1, 2}, &status);
  // setEndPoint takes a plain point and has to allow for the weight 2 itself.
  weighted.setEndPoint(1, {0, 0, 0});
  EXPECT_TRUE(weighted.isClosed());
  weighted.setEndPoint(1, {5, 5, 0});
  EXPECT_AT(pointOf(weighted, 1), KyGePoint3d(5, 5, 0), 1e-14);

  for (const QvBaseDoubleArray& weights : {QvBaseDoubleArray{1, 1e-10, 1, 1}, {1, NAN, 1, 1}, {1, 2, 1}}) {
    // A refused curve may still be called, and its methods have to answer with an error.
    const QvBaseNurbsCurve refused(knots, points, weights, &status);
    EXPECT_EQ(status, kQvBadKnots);
    KyGePoint3d p;
    double t, distance;
    EXPECT_NE(refused.closestPointTo({}, &p, &t, &distance), kQvOk);
    EXPECT_NE(refused.clone()->reverse(), kQvOk);
  }
  EXPECT_EQ((QvBaseNurbsCurve(knotsOf(3, {0, 0, 0, 0, 1, 2}), points, &status), status), kQvBadKnots);
  EXPECT_EQ((QvBaseNurbsCurve({}, points, &status), status), kQvBadArgument);
}

TEST(KernelNurbs, KeepsItsShapeThroughSplitsAndNewKnots) {
  forEveryCurve([](const QvCurvePtr& any, double, const Put&, double near) {
    const QvBaseNurbsCurve* curve = qvBaseAsNurbs(any.get());
    if (!curve) return;
    const double cut = paramAt(*curve, 0.4);
    QvNurbsPtr before, after;
    // Both pieces keep the parameters of the whole, so the points below are compared at the same
    // t.
    ASSERT_EQ(curve->splitAt(cut, QvBaseNurbsCurve::kBothSides, &before, &after), kQvOk);
    EXPECT_NEAR(before->endParam(), cut, 1e-9);
    EXPECT_EQ(after->startParam(), cut);

    QvBaseNurbsCurve refined = *curve;
    for (double t : {cut, curve->knots().knotAt(curve->controlPointCount() - 1), curve->knots()[0]}) {
      int index, inserted;
      ASSERT_EQ(refined.insertKnotRefit(&t, 0, &index, &inserted), kQvOk);
      // The same knot again must add nothing, since the first call has already raised it as far as
      // it goes.
      ASSERT_EQ(refined.insertKnotRefit(&t, 0, &index, &inserted), kQvOk);
      EXPECT_EQ(inserted, 0);
    }
    EXPECT_GT(refined.controlPointCount(), curve->controlPointCount() + curve->degree());
    for (int i = 0; i <= 20; ++i) {
      const double t = paramAt(*curve, i / 20.);
      EXPECT_AT(pointOf(t < cut ? *before : *after, t), pointOf(*curve, t), near);
      EXPECT_AT(pointOf(refined, t), pointOf(*curve, t), near);
    }
    // So close to a start at 0 there is no first piece. `before` still holds one from the split
    // above, so the call must also empty it.
    ASSERT_EQ(curve->splitAt(5e-7, QvBaseNurbsCurve::kBothSides, &before, &after), kQvOk);
    EXPECT_TRUE(!before && after);
    EXPECT_EQ(curve->getSubCurve(curve->startParam() - 2e-9, curve->endParam(), &after), kQvFailed);
  });
}

TEST(KernelNurbs, FallsApartAtCorners) {
  QvCurvePtr curve = spline(1, {{0, 0}, {1, 0}, {2, 0}, {2, 1}, {3, 5}});
  QvBaseDoubleArray breaks;
  curve->getBreakParams(1, &breaks);
  // Degree 1 may bend at any knot, so 0, 1, 2, 3 and 4 are all breaks, although the curve runs
  // straight on at 1.
  EXPECT_EQ(breaks.count(), 5);
  std::vector<double> ends;
  int index = 0;
  // Each call cuts the first piece off `curve` and leaves the rest there, null after the last. The
  // joint at 1 is no corner, so the pieces end at 2, 3 and 4.
  for (QvCurvePtr piece; curve; ends.push_back(piece->endParam()))
    curve->nextSimpleCurve(&index, curve, &piece);
  EXPECT_EQ(ends, (std::vector<double>{2, 3, 4}));
  EXPECT_EQ(index, 3);
}

TEST(KernelNurbs, FindsTheNextBestPointWhenOneIsExcluded) {
  // This is the parabola y = x * x from -2 to 2. From (0.1, 3) its right side is slightly nearer;
  // with that parameter excluded, the left side must be found and not a neighbour of the first
  // answer.
  const QvNurbsPtr valley = spline(2, {{-2, 4}, {0, -4}, {2, 4}});
  KyGePoint3d p;
  double nearest, other, distance;
  ASSERT_EQ(valley->closestParam({0.1, 3, 0}, &p, &nearest, &distance), kQvOk);
  EXPECT_GT(p.x, 1);
  ASSERT_EQ(valley->closestParam({0.1, 3, 0}, &p, &other, &distance, 1e-9, nearest), kQvOk);
  EXPECT_LT(p.x, -1);
}

TEST(KernelFitting, AClosedFitRunsThroughItsPoints) {
  inEverySetting([](double, const Put& put, double near) {
    for (const auto& points : {kBlob, {{0, 0}, {1, 0}, {0, 1}}}) {
      const QvNurbsPtr curve = closedSpline(points, put);
      EXPECT_TRUE(curve->isClosed());
      // The loop goes one index past the last point, where the curve is back at the first.
      for (int i = 0; i <= int(points.size()); ++i)
        EXPECT_AT(pointOf(*curve, curve->knots().knotAt(i)), put(points[i % points.size()]), near);
    }
  });
}

TEST(KernelFitting, AnOffsetKeepsItsDistance) {
  forEveryCurve([](const QvCurvePtr& any, double size, const Put&, double) {
    const QvBaseNurbsCurve* curve = qvBaseAsNurbs(any.get());
    if (!curve) return;
    KyGePoint3d p, nearest;
    KyGeVector3d deriv;
    curve->evalPointAndDeriv(paramAt(*curve, 0.5), &p, &deriv);
    const double distance = 0.012 * size, tol = 1e-3 * size;
    // The side is chosen by a point and not by the sign of the distance.
    const KyGePoint3d right = p - qvBaseLeftOf(deriv.normal()) * distance;
    QvNurbsPtr offset;
    ASSERT_EQ(curve->offsetToSide(distance, right, tol, &offset), kQvOk);
    EXPECT_LT(offset->controlPointCount(), 150);
    EXPECT_AT(pointOf(*offset, paramAt(*curve, 0.5)), right, tol);
    for (const KyGePoint3d& q : densely(*offset, 30)) {
      double t, away;
      curve->closestPointTo(q, &nearest, &t, &away);
      EXPECT_NEAR(away, distance, tol);
    }
    EXPECT_EQ(curve->offsetToSide(distance, right, 0, &offset), kQvBadArgument);
    if (curve->period() == 0) {
      EXPECT_EQ(curve->offsetToSide(size, right, tol, &offset), kQvOffsetTooLarge);
    }
    // The refused calls must leave `offset` empty, although the good call had filled it.
    EXPECT_FALSE(offset);
  });
}

TEST(KernelFitting, AnyBoundedCurveIsApproximated) {
  for (auto& [name, curve] : curvesOfAllKinds(1, asItIs)) {
    SCOPED_TRACE(name);
    int status;
    const QvBaseNurbsCurve cubic(*curve, 1e-3, &status);
    ASSERT_EQ(status, kQvOk);
    // Only a periodic spline stays periodic; a full circle becomes a cubic without a period.
    EXPECT_EQ(cubic.period() != 0, curve->curveType() == kQvNurbs && curve->period() != 0);
    if (qvBaseAsLine(curve.get())) {
      EXPECT_EQ(cubic.controlPointCount(), 4);
    }
    for (int i = 0; i <= 50; ++i)
      EXPECT_AT(pointOf(cubic, paramAt(*curve, i / 50.)), pointOf(*curve, paramAt(*curve, i / 50.)), 1e-3);
  }
  int status;
  EXPECT_EQ((QvBaseNurbsCurve(QvBaseGeoRay({}, {1, 0, 0}), 1, &status), status), kQvBadArgument);
  // The same spline passes above with a tolerance of 1e-3, but 1e-8 is too fine.
  EXPECT_EQ((QvBaseNurbsCurve(*spline(3, kWave), 1e-8, &status), status), kQvSingular);
}

TEST(KernelLinearSystems, BandBorderAndDenseAgree) {
  QvDzSz band(5, 1);
  QvCsSz bordered(&band, 2);
  QvQbSqSz dense(7);
  for (QvSxSqXz* system : std::vector<QvSxSqXz*>{&bordered, &dense}) {
    QvBaseDoubleArray values;
    for (int i = 0; i < 7; ++i) {
      // Rows 0 and 6 reach columns -1 and 7, which wrap to 6 and 0. The right side is made so that
      // the solution is x[i] = i: row 0 gives 1 * 6 + 5 * 0 + 2 * 1 = 8.
      system->entry(i, i - 1) = 1;
      system->entry(i, i) = 5 + i;
      system->entry(i, i + 1) = 2;
      values.append((i + 6) % 7 + (5 + i) * i + 2 * ((i + 1) % 7));
    }
    ASSERT_EQ(system->factorize(), kQvOk);
    // Factorizing again must succeed and not spoil the factors, which the solution below would
    // show.
    ASSERT_EQ(system->factorize(), kQvOk);
    system->solveValues(values);
    for (int i = 0; i < 7; ++i) EXPECT_NEAR(values[i], i, 1e-13);
  }
  QvDzSz singular(1, 2);
  singular.entry(0, 0) = 1e-9;
  EXPECT_EQ(singular.factorize(), kQvFailed);
}

}  // namespace
