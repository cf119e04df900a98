/*
 * Times operations on long polylines, at two sizes to show how they grow, and beside plain loops,
 * a sort and the clipping library as yardsticks. GROWTH registers an operation to run through
 * afresh, which calls modified before each round so that earlier results are not reused.
 * pointAtDistance and closestPoint leave that call out, so what the polyline has kept may serve
 * the later rounds. Their places come from nextPart, whose state runs on from one benchmark to the
 * next.
 */
#include <benchmark/benchmark.h>

#include <polyclipping/clipper.hpp>
#include <random>

#include "entities/curves/intersection.h"
#include "entities/curves/spline.h"
#include "entities/polylines/polyline_pieces.h"
#include "geometry/basics/turns.h"

// Long polylines. No operation should take more than 15 times as long for 100,000 vertices as for 10,000. At
// 100,000 a point at a distance and a closest point should be found 50 times as fast as by a loop, and a
// spline through 1,000 points be crossed in less than a second; two waves of 10,000 be crossed within 5
// sortings of 20,000 numbers; a rough ring be offset within twice the time of the clipping library at 1,000
// vertices, and no slower at 100,000, to the same area; a ring traced from pixels no slower, however far.

namespace {

using Polyline = std::unique_ptr<KyDbPolyline>;

// With widths and heights, and with an arc at every tenth vertex if it may have any.
Polyline wave(int64_t count, double phase = 0, double bulge = 0.2) {
  installEntityGeometry();
  auto polyline = std::make_unique<KyDbPolyline>();
  for (int64_t i = 0; i < count; ++i) {
    const double x = static_cast<double>(i);
    // The bulge goes to vertices 0, 10, 20 and so on, where i % 10 is 0. The phase also moves the
    // vertices sideways: 2 shifts them by 0.29, so they share no x with those of a wave of phase
    // 0.
    polyline->addVertexAt({x + phase / 7, 10 * std::sin(0.1 * x + phase), 0.01 * x}, i % 10 ? 0 : bulge, 0.1,
                          0.2);
  }
  return polyline;
}

// The array holds void pointers, which can't be deleted as such, so each is cast back first. This
// relies on every entity in it being a curve, and the array must not be used afterwards.
void deleteAll(const QvNewEntities& curves) {
  for (void* curve : curves) delete static_cast<KyDbCurve*>(curve);
}

// From 0 to 1, all over.
double nextPart() {
  // Adds a fixed step and drops the whole part: 0.618, 0.236, 0.854. Successive values lie far
  // apart, so a query can't profit from being close to the one before.
  static double part = 0;
  return part = std::fmod(part + 0.6180339887, 1);
}

// Each time on a polyline that has worked out nothing yet.
void afresh(benchmark::State& state, void (*operation)(const KyDbPolyline&)) {
  const Polyline polyline = wave(state.range());
  for (auto _ : state) {
    polyline->modified(nullptr);
    operation(*polyline);
  }
}
// The operation serves both as the name of the benchmark and as the function to call. Dividing its
// second time by its first gives the growth for ten times the vertices.
#define GROWTH(operation) \
  BENCHMARK_CAPTURE(afresh, operation, operation)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMicrosecond)

// Reads by index and appends at the end, so if either step cost more the longer the polyline is,
// the total would grow with the square.
void buildAndRead(const KyDbPolyline& source) {
  KyDbPolyline copy;
  KyGePoint3d point;
  for (uint32_t i = 0; i < source.numVerts(); ++i) {
    source.getPointAt(i, point);
    copy.addVertexAt(i, point);
  }
}
GROWTH(buildAndRead);

void thousandQueries(const KyDbPolyline& polyline) {
  KyGePoint3d point;
  double distance = 0;
  for (int i = 0; i < 500; ++i) {
    // x grows by 1 with each vertex and the wave adds to that, so the polyline is longer than its
    // number of vertices and the distance asked for lies on it. The point found is then moved off
    // the curve a little and asked for its distance.
    polyline.getPointAtDist(nextPart() * polyline.numVerts(), point);
    polyline.getDistAtPoint(point + KyGeVector3d(0.1, 0.2, 0), distance);
  }
}
GROWTH(thousandQueries);

void extents(const KyDbPolyline& polyline) {
  KyDbExtents box;
  polyline.getGeomExtents(box);
}
GROWTH(extents);

void area(const KyDbPolyline& polyline) {
  double area = 0;
  polyline.getArea(area);
}
GROWTH(area);

void split(const KyDbPolyline& polyline) {
  KyArray<double> params;
  // Gives 97, 194, 291 and so on, ascending and short of the end: 99 cuts for 10,000 vertices.
  for (uint32_t i = 100; i < polyline.numVerts(); i += 100) params.append(i * 0.97);
  QvNewEntities pieces;
  splitPolylineAtParams(*polyline.getKyDbPolylineImp(), params, pieces, true);
  deleteAll(pieces);
}
GROWTH(split);

void explode(const KyDbPolyline& polyline) {
  QvNewEntities parts;
  polyline.explode(parts);
  deleteAll(parts);
}
GROWTH(explode);

void crossItself(const KyDbPolyline& polyline) {
  QvPointArray points;
  polyline.intersectWith(&polyline, KyDb::kExtendNeither, points);
}
GROWTH(crossItself);

void crossAnother(benchmark::State& state) {
  const Polyline a = wave(state.range()), b = wave(state.range(), 2);
  for (auto _ : state) {
    // Both have to forget what they know, as results kept by either would make the later rounds
    // cheaper.
    a->modified(nullptr);
    b->modified(nullptr);
    QvPointArray points;
    a->intersectWith(b.get(), KyDb::kExtendNeither, points);
    state.counters["crossings"] = points.length();
  }
}
BENCHMARK(crossAnother)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMicrosecond);

// Through 1,000 points.
void crossSpline(benchmark::State& state) {
  const Polyline polyline = wave(state.range());
  QvPointArray points;
  // The points lie in turn 12 below and 12 above the axis, while the wave stays close to 10 at
  // most, so the spline has to cross it between any two neighbours. They are spread over the whole
  // wave: with 10,000 vertices they are 10 apart.
  for (int i = 0; i < 1000; ++i) points.append({i * state.range() / 1000.0, i % 2 ? 12.0 : -12.0, 0});
  KyDbSpline spline;
  spline.setFitData(points, 3, 0, {}, {});
  for (auto _ : state) {
    polyline->modified(nullptr);
    QvPointArray crossings;
    spline.intersectWith(polyline.get(), KyDb::kExtendNeither, crossings);
    state.counters["crossings"] = crossings.length();
  }
}
BENCHMARK(crossSpline)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMicrosecond);

void sorting(benchmark::State& state) {
  std::mt19937 random(1);
  std::vector<double> numbers(20'000);
  for (double& number : numbers) number = random();
  for (auto _ : state) {
    // Each round needs the numbers unsorted again, so the copy is part of the time.
    std::vector<double> sorted = numbers;
    std::sort(sorted.begin(), sorted.end());
    benchmark::DoNotOptimize(sorted.data());
  }
}
BENCHMARK(sorting)->Name("std::sort")->Unit(benchmark::kMicrosecond);

constexpr int kLong = 100'000;

// Half a unit above the sine, without a phase: it is near the polyline only if that was made by
// wave with phase 0.
KyGePoint2d nearTheWave() {
  const double x = nextPart() * kLong;
  return {x, 10 * std::sin(0.1 * x) + 0.5};
}

// Keeps the places of the vertices and drops the bulges, so arcs would turn into their chords. The
// polylines passed in here have none.
std::vector<KyGePoint2d> pointsOf(const KyDbPolyline& polyline) {
  std::vector<KyGePoint2d> points;
  for (const QvPolylineVertex& vertex : polyline.getKyDbPolylineImp()->vertices())
    points.push_back(vertex.place());
  return points;
}

void pointAtDistance(benchmark::State& state) {
  const Polyline polyline = wave(kLong, 0, 0);
  KyGePoint3d point;
  for (auto _ : state) polyline->getPointAtDist(nextPart() * kLong, point);
}
BENCHMARK(pointAtDistance);

void pointAtDistanceByLoop(benchmark::State& state) {
  const std::vector<KyGePoint2d> points = pointsOf(*wave(kLong, 0, 0));
  for (auto _ : state) {
    // The rest falls to zero or below on the segment that holds the distance, and the point is
    // then found by going back from the end of that segment. With segments of 2 and a distance of
    // 3 the rest is 1, then -1: one unit before the end of the second. The loop doesn't look for
    // the last vertex, so the distance must be less than the length.
    double rest = nextPart() * kLong;
    size_t i = 1;
    while ((rest -= points[i].distanceTo(points[i - 1])) > 0) ++i;
    benchmark::DoNotOptimize(points[i] + (points[i] - points[i - 1]).normal() * rest);
  }
}
BENCHMARK(pointAtDistanceByLoop);

void closestPoint(benchmark::State& state) {
  const Polyline polyline = wave(kLong, 0, 0);
  KyGePoint3d point;
  for (auto _ : state) polyline->getClosestPointTo(nearTheWave(), point);
}
BENCHMARK(closestPoint);

void closestPointByLoop(benchmark::State& state) {
  const std::vector<KyGePoint2d> points = pointsOf(*wave(kLong, 0, 0));
  for (auto _ : state) {
    const KyGePoint2d given = nearTheWave();
    double least = INFINITY;
    for (size_t i = 1; i < points.size(); ++i) {
      // Projects the point onto the segment and clamps the share to 0 to 1, so that the foot stays
      // between the ends. For a step of (2, 0) and a point seen at (3, 1) the share 1.5 becomes 1,
      // which leaves (1, 1) and a squared distance of 2. A step must not be zero, as its squared
      // length is the divisor.
      const KyGeVector2d step = points[i] - points[i - 1], seen = given - points[i - 1];
      least = std::min(
          least,
          (seen - step * std::clamp(seen.dotProduct(step) / step.lengthSqrd(), 0.0, 1.0)).lengthSqrd());
    }
    benchmark::DoNotOptimize(least);
  }
}
BENCHMARK(closestPointByLoop);

Polyline roughRing(int64_t count) {
  std::mt19937 random(1);
  auto ring = std::make_unique<KyDbPolyline>();
  for (int64_t i = 0; i < count; ++i) {
    const double angle = kgeTurn * i / count;
    // The noise shrinks with the steps, so the ring is equally rough at any size: up to 1.5 on
    // steps of about 6 for 1,000 vertices, up to 0.015 on steps of about 0.06 for 100,000.
    const double radius = 1000 + 150 * std::sin(7 * angle) + 1500.0 / count * (random() / 0x1p32);
    ring->addVertexAt({radius * std::cos(angle), radius * std::sin(angle), 0});
  }
  ring->setClosed(true);
  return ring;
}

// As the border of its pixels, with some noise.
Polyline tracedRing(int64_t count) {
  std::mt19937 random(1);
  auto ring = std::make_unique<KyDbPolyline>();
  KyGePoint3d at;
  for (int64_t i = 0; i < count / 2; ++i) {
    const double angle = kgeTurn * i / (count / 2);
    const double radius = count / 3 * (1 + 0.15 * std::sin(7 * angle)) + 3 * (random() / 0x1p32);
    // Changes x first and y after it, so the sides run along the axes: from (5, 3) to (7, 4) by
    // way of (7, 3). In the first round y is 0 both times, so the ring begins with two equal
    // vertices.
    at.x = std::round(radius * std::cos(angle));
    ring->addVertexAt(at);
    at.y = std::round(radius * std::sin(angle));
    ring->addVertexAt(at);
  }
  ring->setClosed(true);
  return ring;
}

// By a number of vertices and a distance, which is negative inwards.
void offset(benchmark::State& state, Polyline (*make)(int64_t)) {
  const Polyline ring = make(state.range(0));
  const double distance = state.range(1);
  for (auto _ : state) {
    ring->modified(nullptr);
    QvNewEntities outlines;
    // The sign is turned into a point that picks the side: the origin is inside the ring, and x =
    // 5000 lies beyond both kinds of ring at the sizes used, the traced one reaching about 3,840.
    ring->getOffsetCurvesEx(std::abs(distance), outlines, {distance < 0 ? 0.0 : 5000.0, 0, 0});
    double area = 0;
    // If the offset falls into several outlines or vanishes, the label shows an area of 0.
    if (outlines.length() == 1) static_cast<KyDbCurve*>(outlines[0])->getArea(area);
    state.SetLabel("area " + std::to_string(area));
    deleteAll(outlines);
  }
}
void roughCases(benchmark::internal::Benchmark* bench) { bench->Args({1'000, 5})->Args({100'000, 5}); }
void tracedCases(benchmark::internal::Benchmark* bench) {
  bench->Args({10'000, 10})->Args({10'000, 1'000})->Args({10'000, -1'000});
}
BENCHMARK_CAPTURE(offset, rough, roughRing)->Apply(roughCases)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(offset, traced, tracedRing)->Apply(tracedCases)->Unit(benchmark::kMicrosecond);

// In whole numbers, with sharp corners too.
void offsetByLibrary(benchmark::State& state, Polyline (*make)(int64_t)) {
  // The library takes integers, so places and distance are multiplied by this and rounded, 1.23456
  // becoming 123456. An area carries the factor twice and is divided by it twice.
  constexpr double kScale = 1e5;
  ClipperLib::Path ring;
  for (const KyGePoint2d& point : pointsOf(*make(state.range(0))))
    ring.emplace_back(std::llround(point.x * kScale), std::llround(point.y * kScale));
  for (auto _ : state) {
    // The miter limit: a corner may reach out to 1000 times the distance before it is cut off.
    ClipperLib::ClipperOffset offset(1000);
    offset.AddPath(ring, ClipperLib::jtMiter, ClipperLib::etClosedPolygon);
    ClipperLib::Paths outlines;
    offset.Execute(outlines, state.range(1) * kScale);
    double area = 0;
    // The sign of Area follows the direction of the outline, so holes are taken off the sum.
    for (const ClipperLib::Path& outline : outlines) area += ClipperLib::Area(outline) / kScale / kScale;
    state.SetLabel("area " + std::to_string(area));
  }
}
BENCHMARK_CAPTURE(offsetByLibrary, rough, roughRing)->Apply(roughCases)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(offsetByLibrary, traced, tracedRing)->Apply(tracedCases)->Unit(benchmark::kMicrosecond);

}  // namespace

BENCHMARK_MAIN();
