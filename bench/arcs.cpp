#include <benchmark/benchmark.h>

#include <cmath>
#include <numbers>

#include "geometry/curves/arc2d.h"
#include "geometry/curves/ellipse2d.h"
#include "geometry/curves/ellipse_intersection.h"

// Intersections, against the C library's sine and cosine of one angle. That of two circular arcs should take
// no longer than 20 of these, that of two ellipses no longer than 500.

static void sineAndCosine(benchmark::State& state) {
  double angle = 0;
  for (auto _ : state) {
    benchmark::DoNotOptimize(angle += 0.1);
    benchmark::DoNotOptimize(std::sin(angle) + std::cos(angle));
  }
}
BENCHMARK(sineAndCosine);

// Two unit arcs of the same sweep whose centers are `distance` apart. The first one starts `turn` later.
static void intersectArcs(benchmark::State& state, double distance, double sweep, double turn) {
  KyGeCircArc2d a({0, 0}, 1, 0.1 + turn, 0.1 + turn + sweep);
  const KyGeCircArc2d b({distance, 0}, 1, 0.2, 0.2 + sweep);
  for (auto _ : state) {
    int count;
    KyGePoint2d p1, p2;
    benchmark::DoNotOptimize(a);
    benchmark::DoNotOptimize(a.intersectWith(b, count, p1, p2));
    benchmark::DoNotOptimize(p1);
  }
}
BENCHMARK_CAPTURE(intersectArcs, meetTwice, 1.2, 6, 0);
BENCHMARK_CAPTURE(intersectArcs, meetOnce, 1.2, std::numbers::pi, 0);
BENCHMARK_CAPTURE(intersectArcs, endBefore, 1.2, 1, 2);
BENCHMARK_CAPTURE(intersectArcs, farApart, 3, 6, 0);

// Two ellipses of the same shape, the second one turned by `turn`.
static void intersectEllipses(benchmark::State& state, const KyGePoint2d& center, double turn) {
  const KyGeVector2d x = KyGeVector2d::kXAxis, y = KyGeVector2d::kYAxis;
  KyGeVector2d turned = x;
  turned.rotateBy(turn);
  const KyGeEllipArc2d a({0, 0}, x, y, 2, 1, 0, kgeTurn),
      b(center, turned, turned.perpVector(), 2, 1, 0, kgeTurn);
  KyArray<KyGePoint3d> points;
  for (auto _ : state) {
    points.setLogicalLength(0);
    benchmark::DoNotOptimize(KyGeUtils::intersectCurveCurve(&a, &b, points));
  }
}
BENCHMARK_CAPTURE(intersectEllipses, meetFourTimes, {0.1, 0.2}, 1.5);
BENCHMARK_CAPTURE(intersectEllipses, meetTwice, {1, 2}, 0.5);
BENCHMARK_CAPTURE(intersectEllipses, touch, {4, 0}, 0);
BENCHMARK_CAPTURE(intersectEllipses, apart, {2, 4}, 0.5);

BENCHMARK_MAIN();
