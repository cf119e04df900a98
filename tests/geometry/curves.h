#pragma once

#include <array>
#include <cmath>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "geometry/curves/arc2d.h"
#include "geometry/curves/ellipse2d.h"
#include "geometry/curves/line2d.h"
#include "geometry/curves/nurbs_curve2d.h"

// The curves that every query is tried on: each kind small, ordinary and large, at the origin and far from
// it. Each comes with its formula as the truth to compare with.
struct TestCurve {
  std::string kind;
  std::shared_ptr<KyGeCurve2d> curve;
  double size;
  KyGePoint2d place;
  // The parameters to ask for: the whole range, or a piece of a curve without ends.
  double from, to;
  // Where the curve's point lies, seen from `place`. Defined beyond the range too.
  std::function<KyGeVector2d(double param)> offsetAt;

  KyGePoint2d pointAt(double param) const { return place + offsetAt(param); }
  // Two lengths or points no farther apart than this are the same.
  double tolerance() const { return 1e-7 * size + 1e-14 * std::max(std::abs(place.x), std::abs(place.y)); }
};

inline std::ostream& operator<<(std::ostream& out, const TestCurve& row) {
  return out << row.kind << " of size " << row.size << " at " << row.place.x << ", " << row.place.y;
}

// One curve for each size and place.
template <class Make>
void addEverywhere(std::vector<TestCurve>& rows, const Make& make) {
  for (const KyGePoint2d& place : {KyGePoint2d::kOrigin, KyGePoint2d(6e6, -8e6)}) {
    for (const double size : {1e-2, 1.0, 1e6}) rows.push_back(make(size, place));
  }
}

inline std::vector<TestCurve> straightCurves() {
  std::vector<TestCurve> rows;
  const auto add = [&rows]<class Curve>(const char* kind, std::type_identity<Curve>, double to) {
    addEverywhere(rows, [=](double size, const KyGePoint2d& place) {
      const KyGeVector2d step = KyGeVector2d(0.6, 0.5) * size;
      return TestCurve{kind,
                       std::make_shared<Curve>(place, place + step),
                       size,
                       place,
                       0,
                       to,
                       [=](double t) { return step * t; }};
    });
  };
  add("line", std::type_identity<KyGeLine2d>(), 3);
  add("segment", std::type_identity<KyGeLineSeg2d>(), 1);
  add("ray", std::type_identity<KyGeRay2d>(), 3);
  return rows;
}

// The same three arcs of an ellipse whose minor radius is `ratio` times the major one, its axes turned.
// `make` gives the curve for (center, major axis, minor axis, major radius, start, end).
template <class Make>
std::vector<TestCurve> turningArcs(const std::string& kind, double ratio, const Make& make) {
  const struct {
    const char* sense;
    double start, end, turn;
  } arcs[] = {
      {"counter-clockwise ", 0.3, 2.1, 1}, {"clockwise ", 0.4, 5, -1}, {"whole ", 1.8, 1.8 + kgeTurn, 1}};
  const KyGeVector2d x(-0.8, 0.6);
  std::vector<TestCurve> rows;
  for (const auto& arc : arcs) {
    const KyGeVector2d y = x.perpVector() * arc.turn;
    addEverywhere(rows, [&](double size, const KyGePoint2d& place) {
      return TestCurve{arc.sense + kind,
                       make(place, x, y, size, arc.start, arc.end),
                       size,
                       place,
                       arc.start,
                       arc.end,
                       [=](double t) { return (x * std::cos(t) + y * (ratio * std::sin(t))) * size; }};
    });
  }
  return rows;
}

inline std::vector<TestCurve> circularArcs() {
  return turningArcs(
      "circular arc", 1, [](auto& center, auto& x, auto& y, double radius, double start, double end) {
        return std::make_shared<KyGeCircArc2d>(center, radius, start, end, x, x.crossProduct(y) < 0);
      });
}

inline std::vector<TestCurve> ellipticalArcs() {
  return turningArcs("elliptical arc", 0.25,
                     [](auto& center, auto& x, auto& y, double radius, double start, double end) {
                       return std::make_shared<KyGeEllipArc2d>(center, x, y, radius, radius / 4, start, end);
                     });
}

// A spline of size 1 at the origin.
struct TestSpline {
  const char* kind;
  int32_t degree;
  std::vector<double> knots;
  std::vector<KyGeVector2d> points;
  std::vector<double> weights;

  // By repeated cuts of the control polygon, for degrees up to 3.
  KyGeVector2d pointAt(double t) const {
    size_t span = degree;
    while (span + 1 < points.size() && t >= knots[span + 1]) ++span;
    std::array<std::array<double, 3>, 4> cut;
    for (int32_t i = 0; i <= degree; ++i) {
      const size_t point = span - degree + i;
      const double weight = weights.empty() ? 1 : weights[point];
      cut[i] = {points[point].x * weight, points[point].y * weight, weight};
    }
    for (int32_t level = 1; level <= degree; ++level) {
      for (int32_t i = degree; i >= level; --i) {
        const double low = knots[span - degree + i], high = knots[span + 1 + i - level];
        const double part = (t - low) / (high - low);
        for (int axis = 0; axis < 3; ++axis)
          cut[i][axis] = cut[i - 1][axis] * (1 - part) + cut[i][axis] * part;
      }
    }
    return KyGeVector2d(cut[degree][0], cut[degree][1]) / cut[degree][2];
  }
};

inline std::vector<TestCurve> splines() {
  const double w = std::sqrt(0.5);
  const TestSpline shapes[] = {
      {"cubic",
       3,
       {0, 0, 0, 0, 1, 2, 2, 4, 4, 4, 4},
       {{0, 0}, {0.2, 0.7}, {0.5, -0.4}, {0.7, 0.3}, {0.9, 0.1}, {0.6, 0.8}, {1, 1}},
       {}},
      {"rational half circle",
       2,
       {0, 0, 0, 1, 1, 2, 2, 2},
       {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}},
       {1, w, 1, w, 1}},
      {"closed cubic",
       3,
       {0, 0, 0, 0, 1, 2, 3, 3, 3, 3},
       {{1, 0}, {0.9, 0.8}, {-0.7, 1}, {-1, -0.5}, {0.8, -0.9}, {1, 0}},
       {}},
  };
  std::vector<TestCurve> rows;
  for (const TestSpline& shape : shapes) {
    addEverywhere(rows, [&](double size, const KyGePoint2d& place) {
      KyArray<double> knots, weights;
      KyArray<KyGePoint2d> points;
      for (const double knot : shape.knots) knots.append(knot);
      for (const double weight : shape.weights) weights.append(weight);
      for (const KyGeVector2d& point : shape.points) points.append(place + point * size);
      auto curve = std::make_shared<KyGeNurbCurve2d>();
      curve->set(shape.degree, knots, points, weights, false);
      return TestCurve{
          shape.kind, std::move(curve), size, place, shape.knots.front(), shape.knots.back(), [=](double t) {
            return shape.pointAt(t) * size;
          }};
    });
  }
  return rows;
}
