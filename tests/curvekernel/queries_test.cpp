/*
 * Checks what a curve answers about itself and what its editing methods make of it. The broad
 * tests go through forEveryCurve and compare with a dense polygon, or with the curve as it was
 * before the change; the others use lines, arcs and circles whose answers can be worked out by
 * hand. Refusals are tested like results, and statuses such as kQvNothing and kQvFailed are told
 * apart. Towards the end the iterations are run directly from given start parameters, and offsets
 * are evaluated on both sides of a circle's center.
 */
#include "curvekernel/algorithms/iterations.h"
#include "curvekernel/basics/plane.h"
#include "curvekernel/curves/visitor.h"
#include "curvekernel/curves/wrapped_curves.h"
#include "curvekernel/kernel_curves.h"

namespace {

TEST(KernelCurves, MeasureAsTheirDensePolygonsDo) {
  forEveryCurve([](const QvCurvePtr& curve, double size, const Put&, double near) {
    const std::vector<KyGePoint3d> polygon = densely(*curve, 1000);
    double length = 0, area = 0, third = 0;
    QvBaseGeoExtents box, extents;
    for (size_t i = 0; i < polygon.size(); ++i) {
      box.add(polygon[i]);
      if (i == 0) continue;
      length += polygon[i].distanceTo(polygon[i - 1]);
      // Sums a fan of triangles from the first point, with their signs, so parts that turn the
      // other way count against the rest.
      area += qvBaseVecTriple(polygon[i - 1] - polygon[0], polygon[i] - polygon[0]);
      // Point 300 of 1000 stands at fraction 0.3, and the length up to it is the reference below.
      if (i == 300) third = length;
    }
    // The chords are slightly shorter than the curve, by an amount that grows with the size.
    const double close = 3e-5 * size + near;
    double measured, t;
    ASSERT_EQ(curve->length(&measured), kQvOk);
    EXPECT_NEAR(measured, length, close);
    EXPECT_NEAR(curve->distanceOfParam(paramAt(*curve, 0.3), nullptr), third, close);
    KyGePoint3d p;
    ASSERT_EQ(curve->pointAtDist(third, &t, &p), kQvOk);
    EXPECT_AT(p, polygon[300], close + 1e-6);
    // Past the end the call has to fail and not settle for the end point.
    EXPECT_EQ(curve->pointAtDist(measured * 1.001, &t, &p), kQvFailed);

    QvCurvePtr byLength;
    ASSERT_EQ(curve->reparamByLength(curve->startParam(), curve->endParam(), &byLength), kQvOk);
    // The parameter of the new curve is the length walked, so it ends at the length, and `third`
    // leads to point 300.
    EXPECT_NEAR(byLength->endParam(), length, 2 * close);
    EXPECT_AT(pointOf(*byLength, third), polygon[300], 1e-2 * size);

    curve->getExtents(&extents);
    EXPECT_AT(KyGePoint3d(extents.xmin, extents.ymin, 0), KyGePoint3d(box.xmin, box.ymin, 0), close);
    EXPECT_AT(KyGePoint3d(extents.xmax, extents.ymax, 0), KyGePoint3d(box.xmax, box.ymax, 0), close);

    // The box follows a move.
    curve->translate(-polygon[0].asVector());
    EXPECT_NEAR(curve->getExtents(&extents)->xmin, box.xmin - polygon[0].x, close);
    // addSignedArea adds to what is there, so `measured` must be 0 first. The curve now starts at
    // the origin, the common corner of the triangles above after the move, so the areas agree even
    // for an open curve.
    measured = 0;
    ASSERT_EQ(curve->addSignedArea(&measured), kQvOk);
    EXPECT_NEAR(measured, area, 2 * close * size);
  });
}

TEST(KernelCurves, FindTheNearestPoint) {
  forEveryCurve([](const QvCurvePtr& curve, double size, const Put& put, double near) {
    const std::vector<KyGePoint3d> polygon = densely(*curve, 600);
    Dice dice(1);
    for (int i = 0; i < 12; ++i) {
      // Spreads the points over -0.3 to 1.3 in both directions, among the curves and around them.
      const KyGePoint3d q = put(dice.point() * 1.6 - KyGeVector2d(0.3, 0.3));
      KyGePoint3d p;
      double t, distance;
      ASSERT_EQ(curve->closestPointTo(q, &p, &t, &distance), kQvOk);
      EXPECT_NEAR(distance, distanceFrom(polygon, q), 1e-4 * size + near) << i;
      EXPECT_AT(p, pointOf(*curve, t), near);
      // The nearest point is `distance` away, so half of that must not reach the curve.
      EXPECT_FALSE(curve->isOn(q, distance / 2));
    }
    for (const int i : {0, 77, 431, 600}) EXPECT_TRUE(curve->isOn(polygon[i], near)) << i;
  });
}

TEST(KernelCurves, FindFeetAndTangents) {
  forEveryCurve([](const QvCurvePtr& curve, double size, const Put&, double near) {
    const double there = paramAt(*curve, 0.37);
    KyGePoint3d p, foot;
    KyGeVector3d tangent;
    double curvature, t;
    ASSERT_EQ(curve->evalTangentAndCurvature(there, &p, &tangent, &curvature), kQvOk);
    // A point slightly to the left of p has its foot at p. The hint lies a little further along
    // and chooses among the feet that a curve may have.
    const KyGePoint3d beside = p + qvBaseLeftOf(tangent) * (0.01 * size),
                      hint = pointOf(*curve, paramAt(*curve, 0.38));
    ASSERT_EQ(curve->perpendicularFoot(beside, &hint, &foot, &t), kQvOk);
    EXPECT_AT(foot, p, near);
    EXPECT_AT(pointOf(*curve, t), p, near);
    // p is pushed away along (1, 2, 3) and projected back along the same direction, so the answer
    // must be p again.
    ASSERT_TRUE(curve->projectedParamOf(p + KyGeVector3d(1, 2, 3) * size, {1, 2, 3}, near, &t));
    EXPECT_AT(pointOf(*curve, t), p, 3 * near);
    // A straight line has no single point of tangency, so the check ends here for lines.
    if (qvBaseAsLine(curve.get())) return;
    // The search starts at 0.372, close to the expected 0.37, since more than one tangent may pass
    // through the point.
    ASSERT_EQ(curve->tangentParam(p + tangent * size, paramAt(*curve, 0.372), &t), kQvOk);
    EXPECT_AT(pointOf(*curve, t), p, 100 * near);
  });
}

TEST(KernelCurves, SampleWithinTheTolerance) {
  forEveryCurve([](const QvCurvePtr& curve, double size, const Put&, double near) {
    // As a curve of no known kind too.
    const QvBaseTransformeCurve unknown(curve.get(), nullptr, nullptr);
    for (const QvBaseCurve* sampled : std::vector<const QvBaseCurve*>{&unknown, curve.get()}) {
      KyArray<KyGePoint3d> points;
      KyArray<double> params;
      const double tol = 5e-3 * size;
      ASSERT_EQ(sampled->getSamplePoints(tol, points, params), kQvOk);
      EXPECT_LT(points.length(), 300);
      // The end parameters must be exact and not merely close.
      EXPECT_EQ(params[0], curve->startParam());
      EXPECT_EQ(params[params.length() - 1], curve->endParam());
      for (int i = 0; i < points.length(); ++i) EXPECT_AT(points[i], pointOf(*curve, params[i]), near);
      const std::vector<KyGePoint3d> polygon(points.begin(), points.end());
      for (const KyGePoint3d& p : densely(*curve, 50)) EXPECT_LE(distanceFrom(polygon, p), 1.5 * tol);
    }
  });
}

TEST(KernelCurves, KeepTheirPointsWhenChanged) {
  forEveryCurve([](const QvCurvePtr& curve, double, const Put&, double near) {
    QvBaseGeoAffine shearAndMirror;
    // -1 * 1.5 - 0.7 * 0.2 = -1.64 is negative, so the map mirrors as well as shears.
    shearAndMirror.set(-1, 0.7, 0, 0.2, 1.5, 0, 0, 0, 1, 3, 4, 0);
    QvCurvePtr reversed = curve->clone(), piece = curve->clone(), image, seen;
    ASSERT_EQ(reversed->reverse(), kQvOk);
    ASSERT_EQ(curve->transformedCopy(&shearAndMirror, &image), kQvOk);
    // The curve is its own target here, so the result must be finished before the old curve is
    // replaced.
    ASSERT_EQ(piece->trimmedTo(paramAt(*curve, 0.25), paramAt(*curve, 0.75), piece), kQvOk);
    ASSERT_EQ(reversed->trimmedTo(paramAt(*reversed, 0.1), reversed->endParam(), reversed), kQvOk);
    const QvBaseGeoPlane plane({0, 0, 1}, {0, 0, 1}, nullptr);
    // From z = 0 to the plane z = 1 along this direction a point moves by exactly (1, 0, 1).
    const QvBaseGeoVector slant(1, 0, 1);
    ASSERT_TRUE(seen = curve->projectOntoPlane(plane, &slant, false));
    for (const double fraction : {0.0, 0.3, 1.0}) {
      const auto at = [](const QvCurvePtr& c, double f) { return pointOf(*c, paramAt(*c, f)); };
      // The first tenth was cut off the reversed curve. That is the last tenth of the original, so
      // the reversed one starts at 0.9 there and ends at 0.
      EXPECT_AT(at(reversed, fraction), at(curve, 0.9 * (1 - fraction)), near);
      EXPECT_AT(at(piece, fraction), at(curve, 0.25 + fraction / 2), near);
      EXPECT_AT(at(image, fraction), qvBaseTransformed(&shearAndMirror, at(curve, fraction)), near);
      EXPECT_AT(at(seen, fraction), at(curve, fraction) + slant, near);
    }
    EXPECT_FALSE(piece->isClosed());
    // Bounds in the wrong order are refused, and the target keeps the curve it had.
    EXPECT_NE(piece->trimmedTo(paramAt(*piece, 0.6), paramAt(*piece, 0.4), piece), kQvOk);
    EXPECT_TRUE(piece);
  });
}

TEST(KernelCurves, OffsetToTheLeft) {
  forEveryCurve([](const QvCurvePtr& curve, double size, const Put&, double near) {
    for (const double distance : {0.01 * size, -0.01 * size}) {
      QvCurvePtr offset;
      EXPECT_EQ(curve->offsetDistanceCheck(distance, 0, nullptr), kQvOk);
      ASSERT_EQ(curve->offsetCurve(distance, &offset), kQvOk);
      KyGePoint3d p, moved;
      KyGeVector3d deriv, movedDeriv;
      double t = paramAt(*curve, 0.6), curvature;
      curve->evalPointAndDeriv(t, &p, &deriv);
      curve->curvatureAt(t, &curvature);
      ASSERT_EQ(offset->evalPointAndDeriv(t, &moved, &movedDeriv), kQvOk);
      EXPECT_AT(moved, p + qvBaseLeftOf(deriv.normal()) * distance, near);
      // The offset keeps the parameter, and its derivative is scaled by 1 - curvature * distance.
      // On a counterclockwise circle of radius 2, a shift of 0.5 to the left gives 1 - 0.5 * 0.5 =
      // 0.75.
      EXPECT_LE((movedDeriv - deriv * (1 - curvature * distance)).length(), 1e-4 * deriv.length());
      // A line has curvature 0, by which the next check would divide.
      if (qvBaseAsLine(curve.get())) continue;
      // This distance goes past the center of curvature, and its sign follows the side on which
      // the center lies.
      EXPECT_EQ(curve->offsetDistanceCheck(1.1 / curvature, 0, nullptr), kQvOffsetTooLarge);
    }
  });
}

TEST(KernelCurves, DivideIntoEqualSteps) {
  QvBasePointArray points;
  QvBaseDoubleArray params;
  // 4 is the number of parts and not their length. On the closed circle the start is left out and
  // the end is counted, so the points stand at 90, 180, 270 and 360 degrees.
  ASSERT_EQ(circle({0, 0}, 2)->divideByLength(4, &points, &params), kQvOk);
  ASSERT_EQ(points.count(), 4);
  EXPECT_AT(points[0], KyGePoint3d(0, 2, 0), 1e-6);
  EXPECT_EQ(params[3], QvBase::kArcFullTurn);
  ASSERT_EQ(segment({0, 0}, {8, 0})->divideByParam(4, &points, nullptr), kQvOk);
  // An open curve gives only the inner points, at x = 2, 4 and 6, and the array is refilled and
  // not added to.
  ASSERT_EQ(points.count(), 3);
  EXPECT_EQ(points[2].x, 6);
  EXPECT_EQ(QvBaseGeoRay({}, {1, 0, 0}).divideByLength(4, &points, nullptr), kQvFailed);
}

TEST(KernelCurves, RefuseParametersThatAreNone) {
  for (auto& [name, curve] : curvesOfAllKinds(1, asItIs)) {
    SCOPED_TRACE(name);
    for (double bad : {double(NAN), double(INFINITY), -1e300}) {
      KyGePoint3d p;
      double t, distance;
      EXPECT_FALSE(curve->normalizeParam(bad));
      EXPECT_NE(curve->pointAtDist(bad, &t, &p), kQvOk);
      // -1e300 is no usable parameter but a finite coordinate, so only NAN and INFINITY are tried
      // in a point.
      if (std::isfinite(bad)) continue;
      EXPECT_NE(curve->closestPointTo({bad, 0, 0}, &p, &t, &distance), kQvOk);
    }
  }
}

TEST(KernelCurves, SampleNoMoreThanTheLimitAndReachTheEnd) {
  const QvCurvePtr round = circle({0, 0}, 1e6);
  const QvBaseGeoOffsetCurve unknown(round.get(), 1);
  for (const QvBaseCurve* curve : std::vector<const QvBaseCurve*>{&unknown, round.get()}) {
    KyArray<KyGePoint3d> points;
    KyArray<double> params;
    // A chord within 1e-3 of a circle of radius 1e6 spans about sqrt(8e-9) = 9e-5, so 3 radians
    // would take more than 33000 points. The count stops at 4096, and the last sample must still
    // be the end.
    ASSERT_EQ(curve->getSamplePoints(0, 3, 1e-3, points, params), kQvOk);
    ASSERT_EQ(points.length(), 4096);
    EXPECT_EQ(params[4095], 3);
    // The next curve of a chain leaves its start out.
    ASSERT_EQ(curve->getSamplePoints(3, 3.00001, 1, points, params), kQvOk);
    // The second call adds to the arrays: 4096 points and one more for the new end.
    EXPECT_EQ(points.length(), 4097);
  }
}

TEST(KernelCurves, HandTheirSamplesOverInABlock) {
  int count;
  KyGePoint3d* block = nullptr;
  const QvBaseGeoRay ray({}, {-1, 0.5, 0});
  ASSERT_EQ(qvBaseSamplePointsToBlock(&ray, 1, &count, &block), kQvOk);
  ASSERT_EQ(count, 2);
  // The endless ray is cut off at parameter 32768.
  EXPECT_AT(block[1], KyGePoint3d(-32768, 16384, 0), 0);
  const QvBaseNurbsCurve empty(KgeNurbsArrays(), nullptr);
  EXPECT_NE(qvBaseSamplePointsToBlock(&empty, 1, &count, &block), kQvOk);
  // `block` and `count` still held the answer for the ray, so the failed call has to clear both.
  EXPECT_EQ(block, nullptr);
  EXPECT_EQ(count, 0);
}

TEST(KernelLines, KnowOnlyFeetAndKeepTheirEnds) {
  QvCurvePtr line = segment({0, 0}, {2, 0}), piece;
  KyGePoint3d p;
  double t, distance;
  // The foot of (3, 1) would lie past the end at x = 2, and an end is not taken for a foot. In the
  // next call the only foot, at 0.5, is excluded.
  EXPECT_EQ(line->closestParam({3, 1, 0}, &p, &t, &distance), kQvNothing);
  EXPECT_EQ(line->closestParam({1, 1, 0}, &p, &t, &distance, 0, 0.5), kQvNothing);
  EXPECT_EQ(line->pointAtDist(2, &t, &p), kQvFailed);
  // A parameter 5e-12 past the end is taken for the end.
  EXPECT_EQ(line->distanceOfParam(1 + 5e-12, nullptr), 2);
  // This is the distance along the line to the foot of the point, not the distance to the point.
  EXPECT_EQ(line->distanceTo({1.5, 7}, nullptr), 1.5);
  // The other line must begin where this one ends and run the same way. The second call makes
  // `line` 3 long, which the checks below rely on.
  EXPECT_FALSE(line->joinCollinear(segment({3, 0}, {2, 0}).get()));
  EXPECT_TRUE(line->joinCollinear(segment({2, 0}, {3, 0}).get()));
  EXPECT_TRUE(line->isAxisParallel(true, 0));
  EXPECT_TRUE(segment({4, 0}, {4, 1})->isAxisParallel(false, 4));
  EXPECT_FALSE(segment({4, 0}, {4, 1})->isAxisParallel(false, 5));

  int index = 0;
  // A line is one simple piece, so kQvNothing tells that no rest remains, and `line` is emptied.
  ASSERT_EQ(line->nextSimpleCurve(&index, line, &piece), kQvNothing);
  EXPECT_FALSE(line);
  ASSERT_EQ(piece->curveType(), kQvXline);
  // Moving the start keeps the parameters of the line, so 1 is still the end at x = 3.
  piece->moveStartTo(0.5);
  EXPECT_AT(pointOf(*piece, 1), KyGePoint3d(3, 0, 0), 0);

  QvCurvePtr ray = std::make_unique<QvBaseGeoRay>(KyGePoint3d(), KyGeVector3d(1, 0, 0));
  EXPECT_EQ(ray->evalPoint(1e30, &p), kQvBadArgument);
  EXPECT_EQ(ray->endPoint(&p), kQvNothing);
  EXPECT_EQ(ray->moveEndTo(5), kQvFailed);
  // A ray cannot be given an end, so 5 is refused, while 1e30 stands for no end. After the cut the
  // ray begins at x = 1 and its parameter counts from there, so 2 is at x = 3.
  EXPECT_EQ(ray->trimmedTo(1, 5, ray), kQvFailed);
  EXPECT_EQ(ray->trimmedTo(1, 1e30, ray), kQvOk);
  EXPECT_AT(pointOf(*ray, 2), KyGePoint3d(3, 0, 0), 0);
}

TEST(KernelArcs, AreMadeFromBulgesSweepsAndTangents) {
  const KyGeVector3d east(1, 0, 0);
  const KyGePoint3d origin;
  // A bulge is the tangent of a quarter of the sweep, negative for clockwise. Bulge 0.5 over a
  // chord of 2 rises 0.5, so the radius is (1 + 0.25) / (2 * 0.5) = 1.25 and the center is at 0.5
  // - 1.25 = -0.75. The last two arcs leave the origin eastwards and turn to the side of their
  // target: (0, 7) only gives a direction, and (-1, -1) is reached after 270 degrees clockwise,
  // hence the tangent of 67.5 degrees.
  const struct {
    QvBaseEllipArc arc;
    KyGePoint3d center, start, end;
    double bulge;
  } rows[] = {
      {{KyGePoint3d(1, 0, 0), {-1, 0, 0}, 0.5, nullptr}, {0, -0.75, 0}, {1, 0, 0}, {-1, 0, 0}, 0.5},
      {{KyGePoint3d(1, 0, 0), {-1, 0, 0}, -1.0, nullptr}, {}, {1, 0, 0}, {-1, 0, 0}, -1},
      {{2, origin, 0, -QvBase::kPI, nullptr}, {}, {2, 0, 0}, {-2, 0, 0}, -1},
      {{origin, east, KyGePoint3d(0, 7, 0), 1, nullptr}, {0, 1, 0}, {}, {0, 2, 0}, 1},
      {{origin, east, KyGePoint3d(-1, -1, 0), 1, nullptr},
       {0, -1, 0},
       {},
       {-1, -1, 0},
       -std::tan(0.375 * QvBase::kPI)},
  };
  for (const auto& row : rows) {
    KyGePoint3d points[2];
    double bulges[2];
    int count;
    ASSERT_EQ(row.arc.getBulgeVertices(points, bulges, &count), kQvOk);
    EXPECT_EQ(count, 1);
    EXPECT_NEAR(bulges[0], row.bulge, 1e-12);
    EXPECT_AT(points[0], row.start, 1e-12);
    EXPECT_AT(row.arc.center(), row.center, 1e-12);
    EXPECT_AT(pointOf(row.arc, row.arc.endParam()), row.end, 1e-12);
  }
  int status;
  // Straight ahead there is no side to turn to. In the next case the target is the center itself,
  // which gives no direction for the end.
  EXPECT_EQ((QvBaseEllipArc(origin, east, KyGePoint3d(5, 0, 0), 1, &status), status), kQvNothing);
  EXPECT_EQ((QvBaseEllipArc(origin, east, KyGePoint3d(0, 1, 0), 1, &status), status), kQvFailed);
  EXPECT_EQ((QvBaseEllipArc(1e-6, origin, 0, 1, &status), status), kQvSingular);
  EXPECT_EQ((QvBaseEllipArc(origin, 1e-6, &status), status), kQvFailed);
}

TEST(KernelArcs, HaveDerivativesOfAnyOrderAndASegmentForAnEdge) {
  QvBaseEllipArc arc({1, 1, 0}, {2, 0, 0}, {0, 1, 0}, 0.5, 4);
  KyGeVector3d derivs[7];
  ASSERT_EQ(arc.evalDerivs(1, 6, derivs), kQvOk);
  // Sine and cosine come back after four derivatives, so the fourth is the point less the center,
  // and the fifth equals the first.
  EXPECT_AT(derivs[4].asPoint(), pointOf(arc, 1) - KyGeVector3d(1, 1, 0), 1e-15);
  EXPECT_AT(derivs[5].asPoint(), KyGePoint3d(-2 * std::sin(1), std::cos(1), 0), 1e-15);
  EXPECT_EQ(arc.evalDerivs(1000.5, 0, derivs), kQvFailed);

  QvBaseDoubleArray found;
  // The tangent (-2 sin t, cos t) is perpendicular to x at 0 and pi, and only pi lies between 0.5
  // and 4.
  ASSERT_EQ(arc.findTangentPerpendicular(0.5, 4, {1, 0, 0}, 0, &found), kQvOk);
  EXPECT_NEAR(found[0], QvBase::kPI, 1e-3);
  // Seen edge on, the arc becomes a segment. It must reach x = -1, where the arc turns back at pi,
  // and not stop at the arc's own end.
  const QvCurvePtr edge = arc.projectOntoPlane(QvBaseGeoPlane({0, 1, 0}), nullptr, false);
  ASSERT_EQ(edge->curveType(), kQvSegment);
  EXPECT_AT(pointOf(*edge, 0), KyGePoint3d(1 + 2 * std::cos(0.5), 0, 0), 1e-12);
  EXPECT_AT(pointOf(*edge, 1), KyGePoint3d(-1, 0, 0), 1e-12);

  const KyGePoint3d start = pointOf(arc, 0.5);
  // The parameters may change with the axes, but the start must stay in its place.
  arc.swapAxes();
  EXPECT_AT(pointOf(arc, arc.startParam()), start, 1e-12);
}

TEST(KernelCurves, CountRayCrossingsAndDoubtTouchesAndEnds) {
  const QvCurvePtr line = segment({0, -1}, {0, 1}), round = circle({0, 0}, 1);
  const QvCurvePtr hill = spline(2, {{-1, 0}, {0, 2}, {1, 0}});
  // A ray is in doubt when it passes through an end, runs parallel to a segment or only touches.
  // The circle begins and ends at (1, 0), so the ray from its center through that point is in
  // doubt, while the one straight up counts 1.
  const struct {
    const QvBaseCurve& curve;
    KyGePoint2d base;
    KyGeVector2d direction;
    int count;  // -1 for doubt
  } rows[] = {
      {*line, {-1, 0}, {1, 0}, 1},   {*line, {1, 0}, {1, 0}, 0},    {*line, {-1, 1}, {1, 0}, -1},
      {*line, {-1, 0}, {0, 1}, -1},  {*round, {0, 0}, {0, 1}, 1},   {*round, {0, 0}, {1, 0}, -1},
      {*round, {-3, 1}, {1, 0}, -1}, {*hill, {-3, 0.5}, {1, 0}, 2}, {*hill, {0, -1}, {0, 1}, 1},
      {*hill, {0, 0.5}, {1, 0}, 1},  {*hill, {1, 5}, {0, -1}, -1},
  };
  for (const auto& row : rows) {
    int count = 0;
    const int status = row.curve.rayCrossings(QvBaseGeoRay(row.base, row.direction), &count);
    EXPECT_EQ(status == kQvNothing ? -1 : count, row.count) << &row - rows;
  }
}

TEST(KernelCurves, ShowThemselvesToAVisitorByKind) {
  // Each method returns its own letter, which comes back as the status of the accept call and so
  // tells which method was chosen.
  struct Kinds : QvBaseCurveVisitor {
    int visitCurve(const QvBaseCurve&) override { return 'c'; }
    int visitFreeCurve(const QvBaseNurbsCurve&) override { return 'f'; }
    int visitSegment(const QvBaseGeoLine&) override { return 's'; }
    int visitUnboundedLine(const QvBaseGeoLine&) override { return 'u'; }
    int visitArc(const QvBaseEllipArc&) override { return 'a'; }
    int visitEllipse(const QvBaseEllip&) override { return 'e'; }
    int visitNurbs(const QvBaseNurbsCurve&) override { return 'n'; }
  } kinds;
  auto curves = curvesOfAllKinds(1, asItIs);
  curves.emplace_back("", std::make_unique<QvBaseGeoXline>(KyGePoint3d(), KyGeVector3d::kXAxis));
  curves.emplace_back("", std::make_unique<QvBaseGeoRay>(KyGePoint3d(), KyGeVector3d::kXAxis));
  std::string general, stored;
  const auto letter = [](int status) {
    return status == kQvOk ? '.' : status == kQvFailed ? '!' : char(status);
  };
  for (auto& [name, curve] : curves) {
    general += letter(curve->acceptGeneral(kinds));
    stored += letter(curve->acceptStore(kinds));
  }
  // The letters follow the order of the curves, with a dot for kQvOk and ! for kQvFailed. The
  // window, a line with bounds, is stored as a segment, while the same kind without bounds is
  // stored as an unbounded line.
  EXPECT_EQ(general, "cc.c.cffff.!");
  EXPECT_EQ(stored, "sseaeannnnu!");
}

TEST(KernelCurves, WriteBinaryRecords) {
  const auto record = [](const QvBaseCurve& curve) {
    std::vector<unsigned char> bytes(curve.binarySize());
    unsigned char* cursor = bytes.data();
    EXPECT_EQ(curve.writeBinary(&cursor), kQvOk);
    // binarySize must agree to the byte with what is written, since the caller allocates by it.
    EXPECT_EQ(cursor, bytes.data() + bytes.size());
    return bytes;
  };
  // `value` only gives the type to read. The numbers may lie at unaligned offsets such as 12, so
  // they are copied out and not read through a cast pointer.
  const auto read = []<class Value>(const std::vector<unsigned char>& bytes, int offset, Value value) {
    std::memcpy(&value, &bytes[offset], sizeof value);
    return value;
  };
  // A line takes 4 bytes and six coordinates, 4 + 6 * 8 = 52, with the y of its end at 4 + 4 * 8 =
  // 36. The cubic closes with six points of 24 bytes, so the last one starts at 216 and its y is
  // at 224.
  const auto line = record(*segment({1, 2}, {3, 4})), cubic = record(*spline(3, kWave));
  ASSERT_EQ(line.size(), 52u);
  ASSERT_EQ(cubic.size(), 240u);
  for (const auto& [offset, value] : {std::pair(0, 5), {28, 6}, {32, 3}, {92, 6}})
    EXPECT_EQ(read(cubic, offset, 0), value);
  for (const auto& [offset, value] : {std::pair(12, 3.0), {20, 0}, {36, 3}, {84, 2}, {224, 0.3}})
    EXPECT_EQ(read(cubic, offset, 0.0), value);
  EXPECT_EQ(read(line, 0, 1), 0);
  EXPECT_EQ(read(line, 36, 0.0), 4);
}

TEST(KernelIterations, EndAtTheNearestPlacesOrWhereNoStepHelps) {
  const QvCurvePtr left = circle({0, 0}, 1), right = circle({4, 0}, 1), around = circle({0, 0}, 3);
  QvBase2dCurveComputeDist apart(left.get(), right.get(), 1e-9), concentric(left.get(), around.get(), 1e-9);
  ASSERT_EQ(apart.run(1, 1), kQvOk);
  EXPECT_NEAR(apart.distSq, 4, 1e-12);
  EXPECT_AT(apart.points[1], KyGePoint3d(3, 0, 0), 1e-9);
  // isCoincident does not mean that the points agree: it holds here at a distance of 2 and fails
  // below where the lines meet. The tangents are parallel here and perpendicular there.
  EXPECT_TRUE(apart.isCoincident());
  // Circles about one center have no single nearest pair, and the run has to end all the same.
  concentric.run(1, 2);
  EXPECT_TRUE(concentric.done);

  const QvBaseGeoLine low({0, 0, 0}, {4, 0, 0}), high({1, -1, 5}, {1, 3, 5});
  // z is left out: seen from above the lines cross at (1, 0), a quarter along `low`, though they
  // are 5 apart in space.
  QvBase2dCurveComputeXYDist fromAbove(&low, &high, 1e-9);
  ASSERT_EQ(fromAbove.run(0.9, 0.9), kQvOk);
  EXPECT_NEAR(fromAbove.s, 0.25, 1e-12);
  EXPECT_LT(fromAbove.distSq, 1e-18);
  EXPECT_FALSE(fromAbove.isCoincident());

  QvBaseCurveComputePushBack atCenter(left.get(), {}, 0), beyond(&low, {9, 1, 0}, 0);
  // From the center the whole circle is equally near, so no step helps and t stays at its start.
  // For (9, 1) the foot would lie past the end of `low` at x = 4.
  EXPECT_EQ(atCenter.run(2), kQvOk);
  EXPECT_TRUE(atCenter.done);
  EXPECT_EQ(atCenter.t, 2);
  EXPECT_EQ(beyond.run(0), kQvNothing);
}

TEST(KernelOffsetCurve, RunsBackwardsBeyondTheCenter) {
  const QvCurvePtr round = circle({0, 0}, 1);
  // At parameter 0 of the unit circle, left is toward the center. The factor 1 - distance is 2, 0
  // and -1 in these rows: its size is the speed, a negative sign turns the tangent round, and the
  // curvature is 1 divided by it, with -1e30 where it is 0.
  const struct {
    double distance, curvature, speed, tangentY;
  } rows[] = {{-1, 0.5, 2, 1}, {1, -1e30, 0, 1}, {2, -1, 1, -1}};
  for (const auto& row : rows) {
    KyGePoint3d p;
    KyGeVector3d tangent;
    double curvature, speed;
    QvBaseGeoOffsetCurve(round.get(), row.distance)
        .evalTangentAndCurvature(0, &p, &tangent, &curvature, &speed);
    EXPECT_EQ(p.x, 1 - row.distance);
    EXPECT_EQ(curvature, row.curvature);
    EXPECT_EQ(speed, row.speed);
    EXPECT_EQ(tangent.y, row.tangentY);
  }
  KyGePoint3d p;
  // A segment of no length has no direction and so no left side.
  EXPECT_EQ(QvBaseGeoOffsetCurve(segment({1, 1}, {1, 1}).get(), 1).evalPoint(0, &p), kQvNoDirection);
  EXPECT_EQ(QvBaseGeoOffsetCurve(round.get(), 1).setInterval(0.7, 0.2), kQvBadArgument);
}

}  // namespace
