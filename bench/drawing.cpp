// A drawing of a million lines, arcs and circles on 50 layers, saved and opened in each coding, beside what
// the codecs alone need for the same bytes.
#include <benchmark/benchmark.h>
#include <unistd.h>

#include <chrono>
#include <fstream>

#include "codecs.h"
#include "database/drawing/guards.h"
#include "database/tables/block_record.h"
#include "database/tables/layer_record.h"
#include "entities/curves/arc.h"
#include "entities/curves/circle.h"
#include "entities/curves/line.h"
#include "files/single/drawing_reader.h"
#include "files/single/drawing_writer.h"
#include "foundation/configuration.h"
#include "foundation/file.h"
#include "foundation/random.h"

namespace {

// 20,000 entities on each layer. As 3 and 50 have no common divisor, lines, arcs and circles all
// turn up on each one.
constexpr int kEntities = 1'000'000, kLayers = 50;

double coordinate() { return qvRandom.next() / 7.0; }

// The caller gets a new entity and has to hand it to a drawing. The 1 added to a radius keeps a
// random zero from making an empty curve.
KyDbEntity* makeEntity(int number) {
  const KyGePoint3d point(coordinate(), coordinate(), 0);
  switch (number % 3) {
    case 0:
      return new KyDbLine(point, {coordinate(), coordinate(), 0});
    case 1:
      return new KyDbArc(point, coordinate() + 1, 0.5, 2.5);
    default:
      return new KyDbCircle(point, KyGeVector3d::kZAxis, coordinate() + 1);
  }
}

void fill(KyDbDatabase& drawing) {
  // Filled in by the table as the layers are added, then used to spread the entities over them.
  std::vector<KyDbObjectId> layers(kLayers);
  {
    // The inner block closes the table before the entities that refer to its layers are made.
    const KyDbSymbolTablePointer<KyDbLayerTable> table(&drawing, KyDb::kForWrite);
    for (int i = 0; i < kLayers; ++i) {
      auto* layer = new KyDbLayerTableRecord;
      layer->setName(QvStringA::format("layer %d", i));
      table->add(layers[i], layer);
      // Closed and not deleted, as the table owns the record once it is added. The same goes for
      // the entities below.
      layer->close();
    }
  }
  const KyDbObjectPointer<KyDbBlockTableRecord> space(drawing.modelSpace(), KyDb::kForWrite);
  for (int i = 0; i < kEntities; ++i) {
    KyDbEntity* entity = makeEntity(i);
    entity->setLayer(layers[i % kLayers]);
    space->appendAcDbEntity(entity);
    entity->close();
  }
}

KyDbDatabase& drawing() {
  // Held by a reference and never deleted, so the end of the program doesn't spend time on taking
  // down a million entities.
  static KyDbDatabase& drawing = *new KyDbDatabase;
  // A static is initialized once, so the first call fills the drawing and later ones just return
  // it. The comma gives the flag its value.
  static const bool isFilled = (fill(drawing), true);
  (void)isFilled;
  return drawing;
}

double secondsOf(const std::function<bool()>& work, benchmark::State& state) {
  const auto start = std::chrono::steady_clock::now();
  if (!work()) state.SkipWithError("it fails");
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// Memory of the process, in bytes.
double memory() {
  // The second number of statm is the resident size in pages: 1000 pages of 4096 bytes are
  // 4,096,000 bytes.
  double all = 0, resident = 0;
  std::ifstream("/proc/self/statm") >> all >> resident;
  return resident * static_cast<double>(sysconf(_SC_PAGESIZE));
}

// One path for all benchmarks here, so each save replaces the file of the one before.
const std::string& path() {
  static const std::string path = getTempFileName("qvweb");
  return path;
}

bool save(Coding coding) {
  QvInIData::Instance()->file_new_zip = coding == kSnappy;
  // Compression is on for both codecs, and the setting above decides between them. For kPlain it
  // is off.
  return QvFileOpt::saveAs(&drawing(), path(), nullptr, {.compression = coding != kPlain}) == Kyad::eOk;
}

// The first call saves the plain drawing to path(), over whatever is there, and keeps its bytes.
// Later calls don't touch the file.
const std::string& plainFile() {
  static const std::string plain = [] {
    std::string bytes;
    save(kPlain);
    readFileBytes(path(), bytes);
    return bytes;
  }();
  return plain;
}

// Ours by the codec's time and that of the plain file together.
void compare(benchmark::State& state, double ours, double codec, double& plainSeconds) {
  // With three rounds, 3 s of ours, 1.5 s of the codec and 0.5 s for one plain file, the ratio is
  // 3 / (1.5 + 0.5 * 3) = 1.
  const double rounds = static_cast<double>(state.iterations());
  // No codec time means that this is the plain run. Its mean is left in the caller's static for
  // the codings that follow, and its own ratio comes out as 1.
  if (codec == 0) plainSeconds = ours / rounds;
  state.counters["by_codec_and_plain"] = ours / (codec + plainSeconds * rounds);
  state.counters["MB/s"] = static_cast<double>(plainFile().size()) / 1e6 * rounds / ours;
}

void saving(benchmark::State& state, Coding coding) {
  // Outlives the call, so the plain run can pass its mean on to the other codings. Opening has one
  // of its own.
  static double plainSeconds = 0;
  double ours = 0, codec = 0;
  std::string packed;
  // Called for what it does the first time: filling the drawing and saving it plainly would
  // otherwise fall into the measured loop.
  plainFile();
  for (auto _ : state) {
    const double time = secondsOf([=] { return save(coding); }, state);
    state.SetIterationTime(time);
    ours += time;
    if (coding != kPlain)
      codec += secondsOf([&] { return libraryPacks(coding, plainFile(), packed); }, state);
  }
  compare(state, ours, codec, plainSeconds);
  std::string file;
  readFileBytes(path(), file);
  state.counters["file_MB"] = static_cast<double>(file.size()) / 1e6;
}

void opening(benchmark::State& state, Coding coding) {
  static double plainSeconds = 0;
  double ours = 0, codec = 0, bytes = 0;
  std::string packed;
  if (!save(coding) || (coding != kPlain && !libraryPacks(coding, plainFile(), packed)))
    state.SkipWithError("it fails");
  for (auto _ : state) {
    // Taken before the database exists, so that its whole growth is counted.
    const double before = memory();
    KyDbDatabase opened;
    const double time = secondsOf([&] { return QvFileOpt::readFile(path(), &opened) == Kyad::eOk; }, state);
    state.SetIterationTime(time);
    // Read while the drawing is still open. The largest growth counts, because later rounds can
    // reuse memory that the process kept and then seem to need less.
    bytes = std::max(bytes, memory() - before);
    ours += time;
    if (coding != kPlain)
      codec += secondsOf([&] { return libraryUnpacks(coding, packed, plainFile().size()); }, state);
  }
  compare(state, ours, codec, plainSeconds);
  state.counters["bytes_an_entity"] = bytes / kEntities;
}

}  // namespace

// The coding serves twice, as the name in the report and as the argument.
#define DRAWING_BENCH(Operation, coding) \
  BENCHMARK_CAPTURE(Operation, coding, coding)->UseManualTime()->Iterations(3)->Unit(benchmark::kMillisecond)
// The plain one comes first, since the others are compared with it.
DRAWING_BENCH(opening, kPlain);
DRAWING_BENCH(opening, kSnappy);
DRAWING_BENCH(opening, kLzma);
DRAWING_BENCH(saving, kPlain);
DRAWING_BENCH(saving, kSnappy);
DRAWING_BENCH(saving, kLzma);

BENCHMARK_MAIN();
