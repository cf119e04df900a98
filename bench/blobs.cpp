/*
 * Times the trip of new lines from one drawing to another: the sender's control makes a blob and
 * the receiver's applies it. Each iteration starts with a fresh pair of drawings, built while the
 * timer is paused. The JSON benchmark runs over the same counts of lines and is timed as a whole,
 * with writing and parsing together.
 */
#include <benchmark/benchmark.h>
#include <rapidjson/document.h>
#include <rapidjson/writer.h>

#include <cstdlib>
#include <memory>

#include "database/ids/handle_table.h"
#include "database/tables/block_record.h"
#include "entities/curves/line.h"
#include "services/sharing/collaboration.h"

// One blob of new lines, made and applied, against RapidJSON writing and parsing the same fields.

namespace {

struct Copy {
  explicit Copy(uint64_t user) {
    // The user's number goes into the top byte, 1 << 56 for the sender and 2 << 56 for the
    // receiver, so the two drawings start from different values.
    Qv::reInitCurLargeAllocHandle(&drawing, user << 56);
    control.setWrokId(1);
    control.setUserId(user);
    control.setEnable(true);
  }
  KyDbDatabase drawing;
  // Has to stay below drawing, since members are initialized in the order of their declaration and
  // this one is taken from it.
  QvCoordinateControl& control = *drawing.GetInteriorData()->CoordinateControl();
};

// A grid 1000 points wide. Index 1001 is (1.37, 2.11), so a line from i to i + 1001 runs one
// column and one row on, except at the end of a row: 999 leads to 2000, which is back at x = 0.
KyGePoint3d pointOf(int64_t index) { return {index % 1000 * 1.37, index / 1000 * 2.11, 0}; }

void addLines(KyDbDatabase& drawing, int64_t count) {
  const KyDbObjectPointer<KyDbBlockTableRecord> space(drawing.modelSpace(), KyDb::kForWrite);
  for (int64_t i = 0; i < count; ++i) {
    const KyDbObjectPointerBase<KyDbLine> line(new KyDbLine(pointOf(i), pointOf(i + 1001)));
    space->appendAcDbEntity(line.object());
  }
}

void makeAndApply(benchmark::State& state) {
  installCollaboration();
  // Kept outside the loop so that the previous pair is destroyed where the new one replaces it,
  // with the timer paused.
  std::unique_ptr<Copy> sender, receiver;
  for (auto _ : state) {
    state.PauseTiming();
    sender = std::make_unique<Copy>(1);
    receiver = std::make_unique<Copy>(2);
    addLines(sender->drawing, state.range());
    state.ResumeTiming();
    void* data = nullptr;
    unsigned size = 0;
    if (!sender->control.getBinData(data, size) || !receiver->control.setBinData(data, size)) {
      state.SkipWithError("the blob didn't arrive");
    }
    // The caller owns the buffer. If none was made the pointer is still null, which free accepts.
    std::free(data);
  }
}

void writeLine(rapidjson::Writer<rapidjson::StringBuffer>& json, int64_t index) {
  json.StartArray();
  json.Bool(true);
  json.String(KyDbHandle((1ull << 56) + 300 + index).getString().c_str());
  for (const char* text : {"KyDbLine", "7", "", "10", "20", "E"}) json.String(text);
  for (const int number : {0, 0, 0x01000000, 0, -1, 255}) json.Int(number);
  for (const double real : {1.0, 0.0, 0.0, 1.0, static_cast<double>(index % 10240), 0.0}) json.Double(real);
  for (const KyGePoint3d& point : {pointOf(index), pointOf(index + 1001)}) {
    for (const double coordinate : {point.x, point.y, point.z}) json.Double(coordinate);
  }
  json.EndArray();
}

void writeAndParse(benchmark::State& state) {
  for (auto _ : state) {
    rapidjson::StringBuffer text;
    rapidjson::Writer json(text);
    json.StartArray();
    for (int64_t i = 0; i < state.range(); ++i) writeLine(json, i);
    json.EndArray();
    rapidjson::Document parsed;
    if (parsed.Parse(text.GetString()).HasParseError()) state.SkipWithError("no JSON");
  }
}

void sizes(benchmark::internal::Benchmark* bench) {
  // The count is fixed because the library would otherwise choose it by the timed part alone,
  // however long the untimed building takes.
  bench->Arg(100'000)->Arg(1'000'000)->Iterations(3)->Unit(benchmark::kMillisecond);
}
BENCHMARK(makeAndApply)->Apply(sizes);
BENCHMARK(writeAndParse)->Name("RapidJSON")->Apply(sizes);

}  // namespace

BENCHMARK_MAIN();
