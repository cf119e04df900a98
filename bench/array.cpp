/*
 * Times growing a container from empty to its full count of points, so the cost of reallocating on
 * the way is included. Two overloads of append give both containers one spelling, which lets a
 * single template run the same loop over either.
 */
#include "geometry/basics/array.h"

#include <benchmark/benchmark.h>

#include <vector>

#include "geometry/basics/values.h"

// Points appended one by one, against the standard library's vector.

static void append(KyArray<KyGePoint3d>& points, const KyGePoint3d& point) { points.append(point); }
static void append(std::vector<KyGePoint3d>& points, const KyGePoint3d& point) { points.push_back(point); }

template <class Array>
static void appendPoints(benchmark::State& state) {
  for (auto _ : state) {
    Array points;
    for (int64_t i = 0; i < state.range(0); ++i) append(points, KyGePoint3d(double(i), 1, 2));
    benchmark::DoNotOptimize(points);
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
// Range puts the powers of 100 between its ends, so the sizes are 10, 100, 10,000 and 1,000,000.
BENCHMARK(appendPoints<KyArray<KyGePoint3d>>)->Name("KyArray")->RangeMultiplier(100)->Range(10, 1000000);
BENCHMARK(appendPoints<std::vector<KyGePoint3d>>)
    ->Name("std::vector")
    ->RangeMultiplier(100)
    ->Range(10, 1000000);

BENCHMARK_MAIN();
