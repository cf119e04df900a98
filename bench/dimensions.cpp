#include <benchmark/benchmark.h>
#include <malloc.h>

#include <cstdio>
#include <ctime>

#include "database/tables/block_record.h"
#include "dimension/kinds/linear.h"
#include "dimension/text/dimension_text.h"
#include "files/facade/engine.h"
#include "files/single/drawing_writer.h"
#include "foundation/file.h"

// Dimensions, against the C library printing the same lengths with two decimals. Their text should take no
// longer than 4 of those, a whole rebuild no longer than 300. Ten times as many should take at most 15 times
// as long to add, to build, to save and to open.

namespace {

double lengthOf(int number) { return 1 + 0.37 * (number % 1000); }

template <class Work>
double secondsOf(int times, Work work) {
  const std::clock_t start = std::clock();
  for (int number = 0; number < times; ++number) work(number);
  return static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
}

template <class Work>
void againstPrinting(benchmark::State& state, int times, Work work) {
  constexpr int kPrints = 200000;
  double ours = 0, theirs = 0;
  for (auto _ : state) {
    ours += secondsOf(times, work) / times;
    theirs +=
        secondsOf(kPrints,
                  [](int number) {
                    char text[32];
                    benchmark::DoNotOptimize(std::snprintf(text, sizeof text, "%.2f", lengthOf(number)));
                  }) /
        kPrints;
  }
  state.counters["prints"] = ours / theirs;
}

KyDbDimension* addAligned(KyDbDatabase& drawing, int number) {
  const KyDbObjectPointer<KyDbBlockTableRecord> space(drawing.modelSpace(), KyDb::kForWrite);
  const KyDbObjectPointerBase<KyDbDimension> dimension(
      new KyDbAlignedDimension({}, {lengthOf(number), 1, 0}, {0, 3, 0}));
  space->appendAcDbEntity(dimension.object());
  return dimension.object();
}

void text(benchmark::State& state) {
  const KyDbDatabase drawing;
  const auto variables = QvDim::readDimStyleOverrides(KyDbDimension(), {drawing.dimstyle()}, &drawing);
  againstPrinting(state, 200000, [&](int number) {
    benchmark::DoNotOptimize(
        QvDim::formatDimensionText(lengthOf(number), QvDim::Measured::kLength, {}, variables, &drawing));
  });
}

void rebuild(benchmark::State& state) {
  KyDbDatabase drawing;
  const KyDbObjectPointer<KyDbAlignedDimension> dimension(addAligned(drawing, 0)->objectId(),
                                                          KyDb::kForWrite);
  againstPrinting(state, 5000, [&](int number) {
    dimension->setXLine2Point({lengthOf(number), 1, 0});
    dimension->recomputeDimBlock(false);
  });
}

// Seconds to add, build, save and open.
std::array<double, 4> lifeOf(int count) {
  const std::string path = getTempFileName("bench");
  KyDbDatabase drawing, opened;
  std::vector<KyDbObjectId> ids;
  const std::array<double, 4> seconds = {
      secondsOf(count, [&](int number) { ids.push_back(addAligned(drawing, number)->objectId()); }),
      secondsOf(count,
                [&](int number) {
                  KyDbObjectPointer<KyDbDimension>(ids[number], KyDb::kForWrite)->recomputeDimBlock(false);
                }),
      secondsOf(1, [&](int) { drawing.writeQvFile(path); }),
      secondsOf(1, [&](int) { opened.readQvFile(path); })};
  QvFileOpt::DeleteFileA(path);
  return seconds;
}

void tenTimesAsMany(benchmark::State& state) {
  constexpr const char* kSteps[] = {"add", "build", "save", "open"};
  // Memory that is touched for the first time costs more than all the rest. Objects get used memory at both
  // sizes, and the buffers of files get new memory at both.
  mallopt(M_MMAP_THRESHOLD, 1 << 20);
  lifeOf(100000);
  std::array<double, 4> few{}, many{};
  for (auto _ : state) {
    for (auto [sum, count] : {std::pair(&many, 100000), {&few, 10000}}) {
      const std::array<double, 4> seconds = lifeOf(count);
      for (size_t step = 0; step < seconds.size(); ++step) (*sum)[step] += seconds[step];
    }
  }
  for (size_t step = 0; step < few.size(); ++step) state.counters[kSteps[step]] = many[step] / few[step];
}

BENCHMARK(text)->Iterations(5)->Unit(benchmark::kMillisecond);
BENCHMARK(rebuild)->Iterations(5)->Unit(benchmark::kMillisecond);
BENCHMARK(tenTimesAsMany)->Iterations(3)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argc, char** argv) {
  initDrawEngine();
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
  uninitDrawEngine();
}
