// Packing and unpacking drawing files of 57 MB, against the two libraries working in memory on the same
// bytes.
#include <benchmark/benchmark.h>

#include <chrono>
#include <functional>

#include "codecs.h"
#include "files/bytes/container.h"
#include "foundation/configuration.h"
#include "foundation/file.h"
#include "foundation/random.h"

namespace {

// Records of lines, as long as those of a drawing and as alike.
void writeLines(QvStream& stream, uint32_t count) {
  // The same 83 bytes in each record, with the closing zero, give the codecs long repeats to find.
  static constexpr char kCommon[] =
      "Fields that all lines of a layer have in common: colour, width, linetype and so on";
  for (uint32_t i = 0; i < count; ++i) {
    stream.put<int16_t>(17);
    stream.put<uint64_t>(i);
    stream.put<int8_t>(0x10);
    stream.put<uint64_t>(i + 100);
    stream.write(kCommon, sizeof kCommon);
    // Coordinates 2 and 5 are zero, as in a flat drawing. Dividing by 7 fills the low bits of the
    // others, which makes them hard to pack.
    for (int coordinate = 0; coordinate < 6; ++coordinate)
      stream.put(coordinate % 3 == 2 ? 0.0 : qvRandom.next() / 7.0);
  }
}

const std::string& plainFile() {
  // Made on the first call and kept. The first packing comes before the measured loop, so making
  // it isn't timed.
  static const std::string plain = [] {
    QvFileWriteStreamMemory stream;
    QvFileHead().write(stream);
    writeLines(stream, 360'000);
    return std::string(stream.bytes());
  }();
  return plain;
}

// Wall time rather than processor time, so waiting for the disk counts too. A failure marks the
// benchmark as skipped, but the time is still returned.
double secondsOf(const std::function<bool()>& work, benchmark::State& state) {
  const auto start = std::chrono::steady_clock::now();
  if (!work()) state.SkipWithError("it fails");
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

void containers(benchmark::State& state, Coding coding, bool packing) {
  // A setting of the whole process, so each benchmark sets it before its first packing.
  QvInIData::Instance()->file_new_zip = coding == kSnappy;
  const std::string path = getTempFileName("bench");
  std::string packed;
  QvFileReadStream stream;
  const auto pack = [&] {
    stream.attach(plainFile());
    return QvFileZip::encode(stream, path, {}, 1) == Kyad::eOk;
  };
  const auto unpack = [&] { return QvFileZip::decode(path, stream) == Kyad::eOk; };
  // Both packed forms are needed before the loop: unpack reads the file at path, and the library
  // unpacks the string. When packing, this is a trial run.
  if (!pack() || !libraryPacks(coding, plainFile(), packed)) state.SkipWithError("it fails");

  double ours = 0, theirs = 0;
  for (auto _ : state) {
    // The two lambdas have different types, so one is wrapped to give the conditional a common
    // one.
    const double time = secondsOf(packing ? std::function<bool()>(pack) : unpack, state);
    // Only our own time is reported for the iteration. The library's turn follows in the same loop
    // and enters just the ratio: 0.3 s of ours against 0.2 s of the library's gives 1.5.
    state.SetIterationTime(time);
    ours += time;
    theirs += secondsOf(
        [&] {
          return packing ? libraryPacks(coding, plainFile(), packed)
                         : libraryUnpacks(coding, packed, plainFile().size());
        },
        state);
  }
  state.counters["ours_by_library"] = ours / theirs;
  QvFileOpt::DeleteFileA(path);
}

void writingValues(benchmark::State& state) {
  for (auto _ : state) {
    QvFileWriteStream stream;
    if (!stream.openTemporary()) state.SkipWithError("no temporary file");
    writeLines(stream, 360'000);
    // SetBytesProcessed replaces the total, so the earlier bytes are added again.
    state.SetBytesProcessed(state.bytes_processed() + stream.tell());
  }
}

}  // namespace

// UseManualTime makes the report go by SetIterationTime, without the library's turn that runs in
// between.
BENCHMARK_CAPTURE(containers, packSnappy, kSnappy, true)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(containers, unpackSnappy, kSnappy, false)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(containers, packLzma, kLzma, true)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(containers, unpackLzma, kLzma, false)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK(writingValues)->Unit(benchmark::kMillisecond);

BENCHMARK_MAIN();
