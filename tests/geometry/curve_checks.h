/*
 * Holds the queries of a curve against numbers worked out from the row's own formula by brute
 * force: short chords, dense samples and differences. `checkEveryQuery` takes the rows one by one
 * through all the checks, which share nothing but the row. Most results are compared within
 * `row.tolerance()`, which grows with the size and with the distance from the origin. Lengths,
 * distances and areas are summed from `offsetAt`, close to the origin, so that a far `place` costs
 * the truth no digits.
 */
#pragma once

#include <gtest/gtest.h>

#include <limits>

#include "geometry/curves.h"

// Every query of the public curves, held against the formula of the curve. A kind of curve is right when
// `checkEveryQuery` passes for each of its rows.

inline void expectSamePoint(const TestCurve& row, const KyGePoint2d& point, const KyGePoint2d& truth) {
  // A point that is not a number fails too, since no comparison with its distance holds.
  EXPECT_LE(point.distanceTo(truth), row.tolerance()) << row << ": " << point.x << ", " << point.y;
}

// `count` parameters from one end to the other.
inline std::vector<double> paramsOf(const TestCurve& row, int count) {
  std::vector<double> params;
  // `count` must be at least 2, as the range is cut into `count - 1` equal steps.
  for (int i = 0; i < count; ++i) params.push_back(row.from + (row.to - row.from) * i / (count - 1));
  return params;
}

// Along the formula, over many short chords.
inline double trueLength(const TestCurve& row, double from, double to) {
  // Chords are shorter than the curve: over a whole circle by about 2.6e-8 of its radius, which is
  // within the tolerance of 1e-7.
  constexpr int kChords = 20000;
  double length = 0;
  KyGeVector2d last = row.offsetAt(from);
  for (int i = 1; i <= kChords; ++i) {
    const KyGeVector2d next = row.offsetAt(from + (to - from) * i / kChords);
    length += (next - last).length();
    last = next;
  }
  return length;
}

// Asks only for the lower bound. A curve without one is treated as endless to both sides by the
// checks below, rays included.
inline bool hasEnds(const TestCurve& row) {
  KyGeInterval interval;
  row.curve->getInterval(interval);
  return interval.isLowerBounded;
}

// From `point` to the nearest of many points of the formula, then to the best one between its neighbours.
inline double trueDistance(const TestCurve& row, const KyGePoint2d& point) {
  constexpr int kPoints = 2000;
  const KyGeVector2d target = point - row.place;
  const auto distance = [&](double t) { return (row.offsetAt(t) - target).length(); };
  // The foot of a point can lie outside the piece that is asked for. Beside parameter 0 of a line
  // along (0.6, 0.5), the offset (-2, -1) leads to -1.7 / 0.61, about -2.8.
  const double beyond = hasEnds(row) ? 0 : 10;
  const double from = row.from - beyond, to = row.to + beyond, step = (to - from) / kPoints;
  double best = from;
  for (int i = 1; i <= kPoints; ++i) {
    if (distance(from + i * step) < distance(best)) best = from + i * step;
  }
  double low = std::max(from, best - step), high = std::min(to, best + step);
  // Each round drops the third next to the worse of two inner points. After 60 rounds about 3e-11
  // of the width is left.
  for (int i = 0; i < 60; ++i) {
    const double a = low + (high - low) / 3, b = high - (high - low) / 3;
    (distance(a) < distance(b) ? high : low) = distance(a) < distance(b) ? b : a;
  }
  // The best sample still counts, in case the distance has more than one dip between its
  // neighbours and the search ran into the wrong one.
  return std::min(distance(low), distance(best));
}

inline void checkEvaluation(const TestCurve& row) {
  constexpr double kStep = 1e-5;
  // None of these is an inner knot of a spline: there the difference to both sides is no derivative.
  for (const double t : paramsOf(row, 24)) {
    expectSamePoint(row, row.curve->evalPoint(t), row.pointAt(t));
    if (t == row.from || t == row.to) continue;
    // On a circle the step makes this wrong by about 2e-11 of the size, and rounding by about as
    // much, far below the 1e-6 allowed. Taking offsets matters: the digits lost at a far place
    // would be divided by the tiny step.
    const KyGeVector2d truth = (row.offsetAt(t + kStep) - row.offsetAt(t - kStep)) / (2 * kStep);
    EXPECT_LE((row.curve->getFirstDeriv(t) - truth).length(), 1e-6 * row.size) << row << " at " << t;
  }
}

inline void checkParamOf(const TestCurve& row) {
  // An odd count asks for the middle as well, which is an inner knot of two of the splines: 2 in
  // the cubic, 1 in the half circle.
  for (const double t : paramsOf(row, 23)) {
    bool ok = false;
    const double param = row.curve->paramOf(row.pointAt(t), KyGeContext::gTol, &ok);
    EXPECT_TRUE(ok);
    // Points are compared, not parameters: where a closed curve meets itself, both of its ends are
    // right answers.
    expectSamePoint(row, row.pointAt(param), row.pointAt(t));
  }
}

inline void checkClosestPoint(const TestCurve& row) {
  for (const double t : paramsOf(row, 9)) {
    for (const KyGeVector2d& aside :
         {KyGeVector2d(0.3, -0.2), KyGeVector2d(-0.05, 0.1), KyGeVector2d(-2, -1)}) {
      const KyGePoint2d point = row.pointAt(t) + aside * row.size;
      const KyGePoint2d closest = row.curve->closestPointTo(point);
      // Only the distance has to agree, because two points of the curve can be equally near. That
      // the answer lies on the curve is checked apart.
      EXPECT_NEAR(closest.distanceTo(point), trueDistance(row, point), row.tolerance())
          << row << " beside " << t;
      EXPECT_LE(trueDistance(row, closest), row.tolerance()) << row << " beside " << t;
    }
  }
}

inline void checkLengths(const TestCurve& row) {
  const KgeType type = row.curve->kernelCurve().typeCode();
  // `paramOfDis` measures from parameter 0 on these kinds, while `distanceOfParam` measures from
  // the start of the curve. On a circular arc of radius 1 from 0.3 to 2.1, the end is at distance
  // 1.8 for the one that takes a parameter, but is found from distance 2.1 by the other.
  const bool countsFromZero = type != KgeType::ellipArc && type != KgeType::nurbCurve;
  for (const double t : paramsOf(row, 6)) {
    EXPECT_NEAR(row.curve->distanceOfParam(t), trueLength(row, row.from, t), row.tolerance())
        << row << " to " << t;
    const double distance = trueLength(row, countsFromZero ? 0 : row.from, t);
    expectSamePoint(row, row.pointAt(row.curve->paramOfDis(distance)), row.pointAt(t));
  }
  bool ok = false;
  const double middle = (row.from + row.to) / 2;
  const double distance = row.curve->distanceTo(row.pointAt(middle), KyGeContext::gTol, &ok);
  EXPECT_EQ(ok, row.curve->kernelCurve().getInterval().isLowerBounded) << row;
  // Without a start to measure from, the answer is 0 and `ok` is false.
  EXPECT_NEAR(distance, ok ? trueLength(row, row.from, middle) : 0, row.tolerance()) << row;
}

inline void checkSamples(const TestCurve& row) {
  const double approximation = 1e-3 * row.size;
  // Both arrays begin with one foreign entry, so the samples start at index 1 in each.
  KyArray<KyGePoint2d> points{KyGePoint2d(1, 2)};
  KyArray<double> params{3};
  row.curve->getSamplePoints(row.from, row.to, approximation, points, &params);
  // The loop below reads both arrays with one index, so a difference in length has to end the
  // check here.
  ASSERT_EQ(points.length(), params.length());
  ASSERT_GE(points.length(), 3) << row;
  EXPECT_EQ(params[0], 3) << "what was in the array must stay";
  EXPECT_EQ(params[1], row.from);
  EXPECT_NEAR(params[params.length() - 1], row.to, 1e-14 * (1 + std::abs(row.to)));
  for (int32_t i = 1; i < points.length(); ++i) {
    expectSamePoint(row, points[i], row.pointAt(params[i]));
    if (i == 1) continue;
    EXPECT_GT(params[i], params[i - 1]);
    const KyGePoint2d between = row.pointAt((params[i] + params[i - 1]) / 2);
    const KyGePoint2d middle = points[i] + (points[i - 1] - points[i]) / 2;
    // Halfway between two samples an arc is farthest from its chord. On a circle, 1e-3 of the
    // radius allows a piece to turn by about 0.09, so an arc of 1.8 needs 21 pieces.
    EXPECT_LE(between.distanceTo(middle), 1.01 * approximation) << row << " at " << params[i];
  }
  std::vector<KyGePoint2d> wholeCurve;
  row.curve->getSamplePoints(approximation, wholeCurve);
  // One less, for the foreign point at the front. A curve without ends is given by two points.
  EXPECT_EQ(wholeCurve.size(), hasEnds(row) ? static_cast<size_t>(points.length() - 1) : 2);
}

inline void checkEnds(const TestCurve& row) {
  KyGePoint2d start(1, 1), end(1, 1);
  EXPECT_EQ(row.curve->hasStartPoint(start), hasEnds(row));
  EXPECT_EQ(row.curve->hasEndPoint(end), hasEnds(row));
  if (!hasEnds(row)) return;
  KyGeInterval interval;
  row.curve->getInterval(interval);
  // Clockwise arcs count upwards as well, here from 0.4 to 5: their sense lies in the axes, not in
  // the parameters.
  EXPECT_DOUBLE_EQ(interval.lower, row.from);
  EXPECT_DOUBLE_EQ(interval.upper, row.to);
  expectSamePoint(row, start, row.pointAt(row.from));
  expectSamePoint(row, end, row.pointAt(row.to));
}

// The box of a spline is that of five points; lines and rays have none.
inline void checkBox(const TestCurve& row) {
  KyGePoint2d min, max;
  row.curve->orthoBoundBlock().getMinMaxPoints(min, max);
  if (!hasEnds(row)) {
    EXPECT_EQ(min, KyGePoint2d::kOrigin);
    EXPECT_EQ(max, KyGePoint2d::kOrigin);
    return;
  }
  const bool isSpline = row.curve->kernelCurve().typeCode() == KgeType::nurbCurve;
  KgeBox2d truth;
  // For a spline over 0 to 2 these are the points at 0, 0.5, 1, 1.5 and 2. For arcs the samples
  // miss an extreme by at most about 1e-8 of the size.
  for (const double t : paramsOf(row, isSpline ? 5 : 20001)) truth.add(row.pointAt(t));
  expectSamePoint(row, min, truth.min);
  expectSamePoint(row, max, truth.max);
}

inline void checkArea(const TestCurve& row) {
  const KgeType type = row.curve->kernelCurve().typeCode();
  const bool hasArea = type == KgeType::circArc || type == KgeType::ellipArc || type == KgeType::nurbCurve;
  double area = 0;
  ASSERT_EQ(row.curve->area(row.from, row.to, area), hasArea) << row;
  if (!hasArea) return;
  // The triangles below fan out from the start, so the chord that closes the shape adds nothing.
  // The half circle of radius 1 comes to half of pi.
  const KyGeVector2d start = row.offsetAt(row.from);
  KyGeVector2d last;
  double truth = 0;
  for (const double t : paramsOf(row, 20001)) {
    const KyGeVector2d next = row.offsetAt(t) - start;
    truth += last.crossProduct(next) / 2;
    last = next;
  }
  // The sum is negative for a curve that runs clockwise, but the query answers without a sign.
  EXPECT_NEAR(area, std::abs(truth), row.tolerance() * row.size) << row;
}

inline void checkTransform(const TestCurve& row) {
  // Mirrored, turned and enlarged about its place.
  const KyGeMatrix2d turn(0.9, 1.2, 0, 1.2, -0.9, 0);
  // Read from the right: the place goes to the origin, is turned there and goes back. `turn` has
  // the determinant -2.25, which mirrors and enlarges 1.5 times.
  const KyGeMatrix2d matrix =
      kgeMatrixProduct2d(kgeMatrixProduct2d(row.place.asVector(), turn), -row.place.asVector());
  const std::unique_ptr<KyGeCurve2d> moved = row.curve->clone();
  moved->transformBy(matrix);
  for (const double t : paramsOf(row, 9)) {
    // The same parameter must lead to the moved point, even though mirroring reverses the sense of
    // an arc.
    expectSamePoint(row, moved->evalPoint(t), row.place + turn * row.offsetAt(t));
    // The clone must not share its shape with the curve it came from.
    expectSamePoint(row, row.curve->evalPoint(t), row.pointAt(t));
  }
}

// What files and scripts can hold. Every query comes back at once, and what it finds lies on the curve.
inline void checkHostileNumbers(const TestCurve& row) {
  constexpr double kInfinity = std::numeric_limits<double>::infinity();
  const KyGeCurve2d& curve = *row.curve;
  for (const double value : {1e17, -1e300, kInfinity, -kInfinity, std::nan("")}) {
    for (const KyGePoint2d& point : {KyGePoint2d(value, 0), KyGePoint2d(value, value)}) {
      const KyGePoint2d closest = curve.closestPointTo(point);
      EXPECT_TRUE(std::isfinite(closest.x + closest.y)) << row << " from " << value;
      EXPECT_TRUE(std::isfinite(curve.paramOf(point))) << row << " at " << value;
      // None of these points is on a curve, not even on the endless ones: those run along (0.6,
      // 0.5), the points along (1, 0) and (1, 1).
      EXPECT_FALSE(curve.isOn(point)) << row << " at " << value;
    }
    // The results do not matter here, only that the calls return.
    curve.evalPoint(value);
    curve.getFirstDeriv(value);
    curve.paramOfDis(value);
    curve.distanceOfParam(value);
    double area;
    curve.area(row.from, value, area);
    KyArray<KyGePoint2d> points;
    curve.getSamplePoints(row.from, value, row.size, points);
    curve.getSamplePoints(row.from, row.to, value, points);
    // The array is not emptied between the two calls, so the limit holds for both together.
    EXPECT_LT(points.length(), 30000) << row << " at " << value;
  }
}

// A failed ASSERT leaves only the check it stands in; the others still run for that row.
inline void checkEveryQuery(const std::vector<TestCurve>& rows) {
  for (const TestCurve& row : rows) {
    checkEvaluation(row);
    checkParamOf(row);
    checkClosestPoint(row);
    checkLengths(row);
    checkSamples(row);
    checkEnds(row);
    checkBox(row);
    checkArea(row);
    checkTransform(row);
    checkHostileNumbers(row);
  }
}
