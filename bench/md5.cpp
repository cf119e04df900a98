// The digest of a 1 GiB file, against `md5sum` on the same file.
#include <benchmark/benchmark.h>

#include <chrono>
#include <cstdlib>

#include "foundation/file.h"
#include "foundation/random.h"

namespace {

// Writes one random block of 1 MiB 1024 times, so that 1 GiB costs the making of a single block.
// The caller has to delete the file.
std::string makeLargeFile() {
  const std::string path = getTempFileName("bench");
  QvFile file;
  file.Open(path.c_str(), QvFile::create);
  std::string block(size_t{1} << 20, '\0');
  for (char& byte : block) byte = static_cast<char>(qvRandom.next());
  for (int i = 0; i < 1024; ++i) file.Write(block.data(), block.size());
  return path;
}

template <class Work>
double secondsOf(Work work) {
  // Wall time, as the processor time of this process would miss the work of the md5sum child.
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

void digestOfOneGibibyte(benchmark::State& state) {
  const std::string path = makeLargeFile();
  const std::string command = "md5sum " + path + " > /dev/null";
  double ours = 0, theirs = 0;
  for (auto _ : state) {
    const double time = secondsOf([&] { benchmark::DoNotOptimize(QvT::getFileMd5(path)); });
    // Reported as the time of the round, so md5sum, run in the same round, goes into the counter
    // alone.
    state.SetIterationTime(time);
    ours += time;
    theirs += secondsOf([&] {
      if (std::system(command.c_str()) != 0) state.SkipWithError("md5sum fails");
    });
  }
  // Above 1 if md5sum is slower: 3 s against 2 s give 1.5.
  state.counters["md5sum_by_ours"] = theirs / ours;
  QvFileOpt::DeleteFileA(path);
}

}  // namespace

BENCHMARK(digestOfOneGibibyte)->UseManualTime()->Iterations(5)->Unit(benchmark::kMillisecond);

BENCHMARK_MAIN();
