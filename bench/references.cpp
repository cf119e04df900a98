/*
 * Times the box of a space full of block references against a loop that turns the corners of one
 * fixed box. Both put reference i at (i % 300, i / 300) and turn it by i * 0.001, so they cover
 * the same places. measureSpace builds its drawing once and moves the origin of the block before
 * each measuring.
 */
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "database/tables/block_record.h"
#include "entities/blocks/block_reference.h"
#include "entities/curves/line.h"

// The box of a space with 100,000 turned references to a block of 1,000 lines should take at most 20 times as
// long as a plain loop that turns four corners for each.

constexpr int kReferences = 100'000;

static void turnCorners(benchmark::State& state) {
  struct Placed {
    double x, y, rotation;
  };
  std::vector<Placed> all;
  for (int i = 0; i < kReferences; ++i) all.push_back({i % 300 * 1.0, i / 300.0, i * 0.001});
  for (auto _ : state) {
    // Starting at 0 is right because the whole box holds the origin: the references make some 16
    // turns, and their far ends reach about 1000 units out from places within 334 of the axes.
    double left = 0, right = 0, bottom = 0, top = 0;
    for (const Placed& placed : all) {
      const double cos = std::cos(placed.rotation), sin = std::sin(placed.rotation);
      // The box of the block in measureSpace: its lines run from (i + 1, 1) to (i + 2, 2) for i up
      // to 999.
      for (const double x : {1, 1001}) {
        for (const double y : {1, 2}) {
          const double turnedX = placed.x + x * cos - y * sin, turnedY = placed.y + x * sin + y * cos;
          left = std::min(left, turnedX), right = std::max(right, turnedX);
          bottom = std::min(bottom, turnedY), top = std::max(top, turnedY);
        }
      }
    }
    benchmark::DoNotOptimize(left + right + bottom + top);
  }
}
BENCHMARK(turnCorners);

static void measureSpace(benchmark::State& state) {
  KyDbDatabase drawing;
  const KyDbObjectPointerBase<KyDbBlockTableRecord> block(new KyDbBlockTableRecord);
  // The block enters the table before the references are made, as they refer to it by its
  // objectId.
  KyDbSymbolTablePointer<KyDbBlockTable>(&drawing, KyDb::kForWrite)->add(block.object());
  for (int i = 0; i < 1000; ++i) {
    const KyDbObjectPointerBase<KyDbLine> line(new KyDbLine({i + 1.0, 1, 0}, {i + 2.0, 2, 0}));
    block->appendAcDbEntity(line.object());
  }
  const KyDbObjectPointer<KyDbBlockTableRecord> space(drawing.modelSpace(), KyDb::kForWrite);
  for (int i = 0; i < kReferences; ++i) {
    const KyDbObjectPointerBase<KyDbBlockReference> reference(
        new KyDbBlockReference({i % 300 * 1.0, i / 300.0, 0}, block->objectId()));
    reference->setRotation(i * 0.001);
    space->appendAcDbEntity(reference.object());
  }
  double moved = 0;
  for (auto _ : state) {
    KyDbExtents box;
    block->setOrigin({moved += 1, 0, 0});  // a box that was measured is kept until something changes
    benchmark::DoNotOptimize(space->getGeomExtents(box, false));
  }
}
BENCHMARK(measureSpace);

BENCHMARK_MAIN();
