#include <benchmark/benchmark.h>

#include <cmath>

#include "geometry/kernel/nurbs_curve3d.h"
#include "geometry/nurbs/nurbs_evaluation.h"

// Queries of a cubic with 100 control points, against the formula of its points in a plain loop over flat
// arrays. A point should take no longer than two of the formula; the nearest point and the length, than 1000.

namespace {

// A wave.
KgeNurbsArrays makeDefinition() {
  KgeNurbsArrays definition;
  for (int i = 0; i < 100; ++i) definition.points.push_back({double(i), 3 * std::sin(0.7 * i), 0});
  for (int i = 0; i < 104; ++i) definition.knots.push_back(std::clamp(i - 3, 0, 97));
  return definition;
}
const KgeNurbsArrays definition = makeDefinition();

KgeNurbCurve3d makeCurve() {
  KgeNurbCurve3d curve;
  curve.setDefinition(3, definition, false);
  return curve;
}
const KgeNurbCurve3d curve = makeCurve();

// From the start to the end, in a thousand steps, and again.
double nextParam() {
  static int step = 0;
  step = (step + 1) % 1000;
  return 97.0 * step / 1000;
}

void formula(benchmark::State& state) {
  std::vector<double> x, y;
  for (const KyGePoint3d& point : definition.points) {
    x.push_back(point.x);
    y.push_back(point.y);
  }
  const std::vector<double>& knots = definition.knots;
  int span = 3;
  for (auto _ : state) {
    const double param = nextParam();
    if (param < knots[span]) span = 3;
    while (param >= knots[span + 1]) ++span;
    double shares[4] = {1};
    for (int level = 1; level <= 3; ++level) {
      double next = 0;
      for (int i = 0; i < level; ++i) {
        const double low = knots[span + i + 1 - level], high = knots[span + i + 1];
        const double share = shares[i] / (high - low);
        shares[i] = next + (high - param) * share;
        next = (param - low) * share;
      }
      shares[level] = next;
    }
    double pointX = 0, pointY = 0;
    for (int i = 0; i < 4; ++i) {
      pointX += shares[i] * x[span - 3 + i];
      pointY += shares[i] * y[span - 3 + i];
    }
    benchmark::DoNotOptimize(pointX);
    benchmark::DoNotOptimize(pointY);
  }
}
BENCHMARK(formula);

void point(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(curve.evalPoint(nextParam()));
}
BENCHMARK(point);

void pointsAlongTheCurve(benchmark::State& state) {
  KgeNurbsEvaluator evaluator(definition);
  for (auto _ : state) benchmark::DoNotOptimize(evaluator.pointAt(nextParam()));
}
BENCHMARK(pointsAlongTheCurve);

// For places all over the box of the curve.
void nearestPoint(benchmark::State& state) {
  for (auto _ : state) {
    const double x = nextParam(), y = std::remainder(7.3 * x, 8);
    double param;
    benchmark::DoNotOptimize(curve.closestParam({x, y, 0}, param, nullptr));
    benchmark::DoNotOptimize(param);
  }
}
BENCHMARK(nearestPoint);

void length(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(curve.length());
}
BENCHMARK(length);

}  // namespace

BENCHMARK_MAIN();
