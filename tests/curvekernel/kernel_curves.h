/*
 * Builds a fixed set of curves and lets a test run one check on them in different sizes and
 * places. inEverySetting hands out a size and a `put` that moves points into that setting;
 * curvesOfAllKinds builds the curves with both, and forEveryCurve passes them on one at a time.
 * Expected answers come from polygons of sampled points, so they do not lean on the kernel's own
 * queries. Random points are repeatable for a given seed.
 */
#pragma once

#include <functional>
#include <random>

#include "curvekernel/algorithms/fitting.h"
#include "curvekernel/curves/arc.h"
#include "curvekernel/curves/line.h"
#include "geometry/settings.h"

// Curves of every kind for the tests of the kernel, and the dense polygons that they are checked against.

using Put = std::function<KyGePoint2d(const KyGePoint2d&)>;
inline KyGePoint2d asItIs(const KyGePoint2d& p) { return p; }

// Goes on after a failure, because ASSERT cannot leave a function that returns a value. The caller
// then gets p as it was constructed.
inline KyGePoint3d pointOf(const QvBaseCurve& curve, double t) {
  KyGePoint3d p;
  EXPECT_EQ(curve.evalPoint(t, &p), kQvOk) << "at " << t;
  return p;
}
// std::lerp gives the exact bounds at 0 and 1, so a sample at an end never falls a rounding error
// outside the curve.
inline double paramAt(const QvBaseCurve& curve, double fraction) {
  return std::lerp(curve.startParam(), curve.endParam(), fraction);
}

inline std::vector<KyGePoint3d> densely(const QvBaseCurve& curve, int chords) {
  std::vector<KyGePoint3d> points;
  for (int i = 0; i <= chords; ++i) points.push_back(pointOf(curve, paramAt(curve, double(i) / chords)));
  return points;
}

// Clamping the foot to the chord makes the chord's ends count too. A chord of no length is
// measured from its start, which avoids a division by zero. With fewer than two points the answer
// is DBL_MAX.
inline double distanceFrom(const std::vector<KyGePoint3d>& polygon, const KyGePoint3d& q) {
  double least = DBL_MAX;
  for (size_t i = 1; i < polygon.size(); ++i) {
    const KyGeVector3d chord = polygon[i] - polygon[i - 1], v = q - polygon[i - 1];
    const double along = chord.lengthSqrd() == 0 ? 0 : v.dotProduct(chord) / chord.lengthSqrd();
    least = std::min(least, (v - chord * std::clamp(along, 0.0, 1.0)).length());
  }
  return least;
}

// Clamped, with knots at even steps.
inline QvNurbsPtr spline(int degree, const std::vector<KyGePoint2d>& points, const Put& put = asItIs,
                         std::vector<double> weights = {}, double knotStep = 1) {
  KgeNurbsArrays arrays{{}, {}, std::move(weights)};
  const int count = static_cast<int>(points.size());
  // Six points of degree 3 get the knots 0 0 0 0 1 2 3 3 3 3, times knotStep, so the parameters
  // run from 0 to (count - degree) * knotStep.
  for (int i = 0; i <= count + degree; ++i)
    arrays.knots.push_back(std::clamp(i - degree, 0, count - degree) * knotStep);
  for (const KyGePoint2d& p : points) arrays.points.push_back(put(p));
  int status;
  auto curve = std::make_unique<QvBaseNurbsCurve>(arrays, &status);
  EXPECT_EQ(status, kQvOk);
  return curve;
}

// With the lengths of the chords for parameters.
inline QvNurbsPtr closedSpline(const std::vector<KyGePoint2d>& points, const Put& put = asItIs) {
  const int count = static_cast<int>(points.size());
  QvBaseGeoKnots knots(3, count, nullptr);
  QvBaseGeoControlPoint fitPoints;
  double length = 0;
  // Index `count` wraps to the first point, so the last knot is the whole way round. The lengths
  // are taken after `put` and grow with the setting.
  for (int i = 0; i <= count; ++i) {
    fitPoints.append(put(points[i % count]));
    if (i > 0) length += fitPoints[i].distanceTo(fitPoints[i - 1]);
    knots.setKnotAt(i, length);
  }
  QvNurbsPtr curve;
  EXPECT_EQ(fitClosedCubic(knots, fitPoints, &curve), kQvOk);
  return curve;
}

inline QvCurvePtr segment(const KyGePoint2d& from, const KyGePoint2d& to) {
  return std::make_unique<QvBaseGeoLine>(from, to);
}
inline QvCurvePtr circle(const KyGePoint2d& center, double radius) {
  return std::make_unique<QvBaseEllip>(center, radius, nullptr);
}
inline QvCurvePtr ellipse(const KyGePoint2d& center, const KyGeVector2d& major, double ratio, double from = 0,
                          double to = QvBase::kArcFullTurn) {
  return std::make_unique<QvBaseEllipArc>(center, major, major.perpVector() * ratio, from, to);
}

// x rises from point to point, so a clamped spline on these cannot cross itself.
inline const std::vector<KyGePoint2d> kWave{{0, 0},     {0.2, 0.5}, {0.4, -0.3},
                                            {0.6, 0.6}, {0.8, 0.1}, {1, 0.3}};
inline const std::vector<KyGePoint2d> kBlob{{0, 0}, {0.8, -0.1}, {1, 0.6}, {0.5, 0.9}, {-0.1, 0.5}};

// The order of the curves matters: tests find them by index and compare one letter for each. Only
// points go through `put`, while radii and vectors are multiplied by `size`, so `put` has to scale
// by that size without turning, or the shapes would no longer match.
inline std::vector<std::pair<const char*, QvCurvePtr>> curvesOfAllKinds(double size, const Put& put) {
  std::vector<std::pair<const char*, QvCurvePtr>> curves;
  const auto add = [&](const char* name, QvCurvePtr curve) { curves.emplace_back(name, std::move(curve)); };
  add("segment", segment(put({0.1, 0.2}), put({0.9, 0.7})));
  add("window",
      std::make_unique<QvBaseGeoXline>(put({0.4, 0.4}), KyGeVector3d(-0.1, 0.3, 0) * size, -2, 1.5));
  add("circle", circle(put({0.5, 0.4}), 0.45 * size));
  add("clockwise arc", std::make_unique<QvBaseEllipArc>(put({0, 0.1}), put({0.8, 0.2}), -0.7, nullptr));
  add("ellipse", ellipse(put({0.4, 0.3}), KyGeVector2d(0.5, 0.2) * size, 0.5));
  add("arc of a tall ellipse", ellipse(put({0.6, 0.3}), KyGeVector2d(0.2, 0.05) * size, 3, 5, 9.5));
  add("cubic", spline(3, kWave, put));
  add("rational", spline(2, {{0, 0.7}, {0.3, -0.2}, {0.6, 0.9}, {1, 0}}, put, {1, 2, 0.7, 1.2}, 0.5));
  add("periodic", closedSpline(kBlob, put));
  add("trimmed", spline(4, {{0.9, 0}, {0, 0.1}, {0.9, 0.4}, {0.1, 0.5}, {0.2, 1}, {0.7, 0.8}}, put));
  // back() is the spline just added, whose knots run from 0 to 2, so both new ends lie inside.
  curves.back().second->setInterval(0.2, 1.7);
  return curves;
}

// Calls `check` with each curve in each setting, its size, what puts a point beside it, and the precision.
template <class Check>
void forEveryCurve(const Check& check) {
  inEverySetting([&](double size, const Put& put, double near) {
    // The curves are built anew for each setting, so a check may change the one it gets. A failed
    // ASSERT leaves only that call of `check`, and the next curve is still tested.
    for (auto& [name, curve] : curvesOfAllKinds(size, put)) {
      SCOPED_TRACE(name);
      check(curve, size, put, near);
    }
  });
}

// The same numbers on every machine.
class Dice {
 public:
  explicit Dice(unsigned seed) : engine_(seed) {}
  // The engine gives 32 bits, so dividing by 2^32 yields a fraction below 1. The standard fixes
  // the numbers of mt19937 but not those of its distributions, hence the sum by hand.
  double between(double low, double high) { return low + (high - low) * (engine_() / 4294967296.0); }
  KyGePoint2d point() {
    const double x = between(0, 1);
    return {x, between(0, 1)};
  }
  std::vector<KyGePoint2d> points(int count) {
    std::vector<KyGePoint2d> all;
    while (count-- > 0) all.push_back(point());
    return all;
  }

 private:
  std::mt19937 engine_;
};

// A distance of NaN fails as well, as it is not <= near. Being a macro, it reports the line of the
// caller.
#define EXPECT_AT(p, q, near) EXPECT_LE(KyGePoint3d(p).distanceTo(q), near)
