/*
 * Times a million products of a matrix and a point, once with the twelve coefficients written out
 * over flat doubles and once through the operators of the matrix classes, in the plane and in
 * space. The arrays are allocated before the timed loop, so the arithmetic and the memory traffic
 * are what counts.
 */
#include <benchmark/benchmark.h>

#include <vector>

#include "geometry/basics/values.h"

// A matrix times a million points, against the plain formula over arrays of doubles. It should take no more
// than twice as long.

constexpr size_t kPoints = 1000000;

static void plainFormula(benchmark::State& state) {
  const KyGeMatrix3d turn = KyGeMatrix3d::rotation(1, {1, 2, 3});
  double m[12];
  // Reads the upper three rows one after the other: i = 7 takes turn(1, 3), the shift in y.
  for (int i = 0; i < 12; ++i) m[i] = turn(i / 4, i % 4);
  std::vector<double> from(3 * kPoints, 1), to(3 * kPoints);
  for (auto _ : state) {
    benchmark::DoNotOptimize(from.data());
    for (size_t i = 0; i < 3 * kPoints; i += 3) {
      const double x = from[i], y = from[i + 1], z = from[i + 2];
      to[i] = m[0] * x + m[1] * y + m[2] * z + m[3];
      to[i + 1] = m[4] * x + m[5] * y + m[6] * z + m[7];
      to[i + 2] = m[8] * x + m[9] * y + m[10] * z + m[11];
    }
    // The compiler must assume that the points have changed, so it can't reuse the products of the
    // last round.
    benchmark::ClobberMemory();
  }
}
BENCHMARK(plainFormula)->Unit(benchmark::kMillisecond);

template <class Matrix, class Point>
static void matrixTimesPoint(benchmark::State& state, const Matrix& matrix, const Point& point) {
  std::vector<Point> from(kPoints, point), to(kPoints);
  for (auto _ : state) {
    benchmark::DoNotOptimize(from.data());
    for (size_t i = 0; i < kPoints; ++i) to[i] = matrix * from[i];
    benchmark::ClobberMemory();
  }
}
BENCHMARK_CAPTURE(matrixTimesPoint, inPlane, KyGeMatrix2d::rotation(1), KyGePoint2d(1, 2))
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(matrixTimesPoint, inSpace, KyGeMatrix3d::rotation(1, {1, 2, 3}), KyGePoint3d(1, 2, 3))
    ->Unit(benchmark::kMillisecond);

BENCHMARK_MAIN();
