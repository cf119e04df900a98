#include <benchmark/benchmark.h>

#include <algorithm>
#include <random>

#include "curvekernel/algorithms/fragment.h"
#include "curvekernel/curves/line.h"

// The regions between the lines of a grid. That of 200 by 200 has four times as many as that of 100 by 100,
// and should take no more than 6 times as long. Sorting a number for each region shows what the machine makes
// of the same growth.

struct RegionCounter : QvBaseCurveVisitor {
  int64_t count = 0;

  int beginRegion() override { return kQvOk; }
  int beginLoop(int) override { return kQvOk; }
  int addCurve(QvCurvePtr, uint64_t) override { return kQvOk; }
  int endLoop() override { return kQvOk; }
  int endRegion(uint64_t, bool, int) override { return ++count, kQvOk; }
};

static void regionsOfGrid(benchmark::State& state) {
  const int64_t lines = state.range(0);
  for (auto _ : state) {
    RegionCounter counter;
    QvBaseExGeoFragment engine(1e-6, &counter);
    const auto add = [&](const KyGePoint2d& from, const KyGePoint2d& to) {
      engine.beginPath(0, 0, 0);
      engine.addCurve(std::make_unique<QvBaseGeoLine>(from, to), 0);
      engine.flushPath();
    };
    const double end = static_cast<double>(lines);
    for (double at = 0; at < end; ++at) {
      add({at, -1}, {at, end});
      add({-1, at}, {end, at});
    }
    if (engine.fragment(0) || engine.buildLoops() || counter.count != (lines - 1) * (lines - 1))
      return state.SkipWithError("regions are missing");
  }
}
BENCHMARK(regionsOfGrid)->Arg(100)->Arg(200)->Unit(benchmark::kMillisecond);

static void sortNumbers(benchmark::State& state) {
  std::vector<uint32_t> numbers(state.range(0) * state.range(0));
  std::mt19937 random;
  for (auto _ : state) {
    std::generate(numbers.begin(), numbers.end(), std::ref(random));
    std::sort(numbers.begin(), numbers.end());
  }
}
BENCHMARK(sortNumbers)->Arg(100)->Arg(200)->Unit(benchmark::kMillisecond);

BENCHMARK_MAIN();
