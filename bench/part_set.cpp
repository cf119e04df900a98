/*
 * Times writeQvCoFile and readQvCoFile against saveAs and readQvFile with a snappy pass over the
 * records added to each. addLines fills the drawing and returns the records, which are packed once
 * before the timing to give the opening side its input. Each round creates the folder, saves both
 * ways, opens both ways and removes the folder again.
 */
#include <benchmark/benchmark.h>
#include <snappy.h>
#include <unistd.h>

#include <ctime>
#include <filesystem>
#include <vector>

#include "database/tables/block_record.h"
#include "entities/curves/line.h"
#include "files/facade/engine.h"
#include "files/records/object_record.h"
#include "files/single/drawing_writer.h"
#include "platform/paths.h"

// Saving a set of parts under a new name and opening it, against the plain single file plus what snappy alone
// needs for the same records one by one. Each should take no longer than 1.5 of that, and ten times as many
// lines at most 15 times as long.

namespace {

template <class Work>
double secondsOf(Work work) {
  // Processor time of the whole process: waiting for the disk doesn't count, and the work of
  // several threads adds up.
  const std::clock_t start = std::clock();
  work();
  return static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
}

// Gives the record of each.
std::vector<std::string> addLines(KyDbDatabase& drawing, int64_t count) {
  const KyDbObjectPointer<KyDbBlockTableRecord> space(drawing.modelSpace(), KyDb::kForWrite);
  std::vector<std::string> records;
  QvFileWriteStreamMemory stream;
  QvFileWrite file(drawing, stream, QvFileWords::kHandles);
  for (int64_t i = 0; i < count; ++i) {
    const double x = 0.37 * static_cast<double>(i % 1000), y = 0.0011 * static_cast<double>(i);
    auto* line = new KyDbLine({x, y, 0}, {x + 1.3, y + 0.7, 0});
    space->appendAcDbEntity(line);
    // One stream serves all lines, so it goes back to its start before each, and the bytes are
    // copied into the list before the next line overwrites them.
    stream.rewind();
    QvFileKyDbObject::write(file, *line);
    records.emplace_back(stream.bytes());
    line->close();
  }
  return records;
}

void saveAndOpen(benchmark::State& state) {
  KyDbDatabase drawing;
  const std::vector<std::string> records = addLines(drawing, state.range());
  std::vector<std::string> packed(records.size());
  for (size_t i = 0; i < records.size(); ++i)
    snappy::Compress(records[i].data(), records[i].size(), &packed[i]);
  const std::string folder = platform::temporaryFolder() + "qv2d-bench-" + std::to_string(getpid());
  const std::string path = folder + "/plan.qvweb";
  const sutWriteFileParam plain{.compression = 0};

  double save = 0, open = 0, plainSave = 0, plainOpen = 0;
  bool good = true;
  for (auto _ : state) {
    std::filesystem::create_directory(folder);
    save += secondsOf([&] { good &= drawing.writeQvCoFile(path) == Kyad::eOk; });
    plainSave += secondsOf([&] {
      good &= QvFileOpt::saveAs(&drawing, path, nullptr, plain) == Kyad::eOk;
      // RawCompress may need 32 + n + n / 6 bytes for n, so a record must not exceed 851 bytes
      // here.
      char room[1024];
      size_t length;
      for (const std::string& record : records)
        snappy::RawCompress(record.data(), record.size(), room, &length);
    });
    KyDbDatabase opened;
    open += secondsOf([&] { good &= opened.readQvCoFile(path) == Kyad::eOk; });
    // Called between the two timings, so its cost falls on neither.
    opened.ReInit();
    plainOpen += secondsOf([&] {
      good &= opened.readQvFile(path) == Kyad::eOk;
      char room[1024];
      for (const std::string& chunk : packed) good &= snappy::RawUncompress(chunk.data(), chunk.size(), room);
    });
    std::filesystem::remove_all(folder);
  }
  if (!good) state.SkipWithError("a save or a read has failed");
  // The sum is divided by the number of rounds: 10 s in 5 rounds show as 2.
  state.counters["save_s"] = {save, benchmark::Counter::kAvgIterations};
  state.counters["open_s"] = {open, benchmark::Counter::kAvgIterations};
  state.counters["save_ratio"] = save / plainSave;
  state.counters["open_ratio"] = open / plainOpen;
}
BENCHMARK(saveAndOpen)->Arg(100'000)->Arg(1'000'000)->Iterations(5)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argc, char** argv) {
  // BENCHMARK_MAIN has no place for set-up, so main is written out: the engine has to be up before
  // the first benchmark and stay up until the last has returned.
  initDrawEngine();
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
  uninitDrawEngine();
}
