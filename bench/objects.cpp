/*
 * Measures a drawing database that holds a million lines: filling it, opening and changing its
 * lines, and finding their ids by handle, next to a hash map with the same keys. newDrawing and
 * fill make the data, and FullDrawing adds ids and handles in one shuffled order. The benchmarks
 * that walk these lists run exactly kObjects times, since nothing else stops their index at the
 * end.
 */
#include <benchmark/benchmark.h>

#include <algorithm>
#include <fstream>
#include <memory>
#include <random>
#include <unordered_map>
#include <vector>

#include "database/drawing/guards.h"
#include "database/tables/block_record.h"
#include "entities/curves/line.h"
#include "services/undo/undo.h"

// A million lines in one block: added, changed and found, against looking their handles up in a table of the
// standard library in the same shuffled order. Then whole drawings.

namespace {

constexpr int kObjects = 1'000'000;

// The second number of statm is the resident memory in pages, and the first is read just to get
// past it. The factor takes pages of 4096 bytes: 1000 pages give 4,096,000.
size_t memoryInUse() {
  size_t all = 0, resident = 0;
  std::ifstream("/proc/self/statm") >> all >> resident;
  return resident * 4096;
}

std::unique_ptr<KyDbDatabase> newDrawing(bool withUndo) {
  installUndo();
  getArxData().enableUndo = withUndo;
  const CSetEnableRecordUndo record;
  return std::make_unique<KyDbDatabase>();
}

void fill(KyDbDatabase& database) {
  const KyDbObjectPointer<KyDbBlockTableRecord> space(database.modelSpace(), KyDb::kForWrite);
  for (int i = 0; i < kObjects; ++i) {
    auto* line = new KyDbLine({i * 1.0, 0, 0}, {i * 1.0, 1, 0});
    space->appendAcDbEntity(line);
    line->close();
  }
}

// Bytes count the lines themselves too.
void add(benchmark::State& state) {
  const auto database = newDrawing(false);
  const size_t before = memoryInUse();
  for (auto _ : state) fill(*database);
  state.counters["bytesEach"] = static_cast<double>(memoryInUse() - before) / kObjects;
}
// A second round would fill the same database again and count the bytes of two million lines as
// those of one.
BENCHMARK(add)->Iterations(1)->Unit(benchmark::kMillisecond);

struct FullDrawing {
  explicit FullDrawing(bool withUndo) : database(newDrawing(withUndo)) {
    fill(*database);
    ids = idsByAge();
    // The seed is fixed, so that runs can be compared. The handles are collected after this, so
    // handles[i] belongs to ids[i].
    std::shuffle(ids.begin(), ids.end(), std::mt19937(1));
    for (KyDbObjectId id : ids) handles.push_back(id.peek()->imp()->handle());
  }
  std::vector<KyDbObjectId> idsByAge() const {
    std::vector<KyDbObjectId> all;
    const auto& space = *peekAs<KyDbBlockTableRecord>(database->modelSpace());
    for (const QvIdRecord* record = space.blockImp()->firstEntity(); record; record = record->next) {
      all.emplace_back(record);
    }
    return all;
  }

  std::unique_ptr<KyDbDatabase> database;
  std::vector<KyDbObjectId> ids;
  std::vector<KyDbHandle> handles;
};

void openChangeClose(benchmark::State& state) {
  const FullDrawing drawing(state.range(0));
  size_t i = 0;
  for (auto _ : state) {
    const KyDbObjectPointer<KyDbLine> line(drawing.ids[i++], KyDb::kForWrite);
    line->setEndPoint({1, 2, 3});
  }
}
// The argument becomes withUndo, and each line is changed once.
BENCHMARK(openChangeClose)->ArgName("undo")->Arg(0)->Arg(1)->Iterations(kObjects);

void findByHandle(benchmark::State& state) {
  const FullDrawing drawing(false);
  size_t i = 0;
  for (auto _ : state) {
    KyDbObjectId id;
    benchmark::DoNotOptimize(drawing.database->getAcDbObjectId(id, false, drawing.handles[i++]));
  }
}
BENCHMARK(findByHandle)->Iterations(kObjects);

void findInMap(benchmark::State& state) {
  const FullDrawing drawing(false);
  std::unordered_map<KyDbHandle, KyDbObjectId> map;
  // Filled in the order of the block's chain, while the lookups below come shuffled.
  for (KyDbObjectId id : drawing.idsByAge()) map.emplace(id.peek()->imp()->handle(), id);
  size_t i = 0;
  for (auto _ : state) benchmark::DoNotOptimize(map.find(drawing.handles[i++]));
}
BENCHMARK(findInMap)->Name("std::unordered_map")->Iterations(kObjects);

void defaultDrawing(benchmark::State& state) {
  // The database ends with the round, so its destruction is timed too.
  for (auto _ : state) KyDbDatabase database;
}
BENCHMARK(defaultDrawing)->Iterations(10'000);

}  // namespace

BENCHMARK_MAIN();
