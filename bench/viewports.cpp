// A model of a million lines, arcs and circles, and sheets whose viewport shows a part of it. One that shows
// a hundredth should be drawn in a twentieth of the time of the model, at most.
#include <benchmark/benchmark.h>

#include <cmath>
#include <ctime>

#include "../tests/files/drawings.h"
#include "../tests/support/sheets.h"
#include "database/drawing/system_variables.h"
#include "files/facade/engine.h"
#include "view/entity_refresh.h"
#include "view/regeneration.h"

namespace {

constexpr int kInARow = 1000;
constexpr double kSpacing = 10, kSide = kInARow * kSpacing;

KyDbEntity* makeEntity(int number) {
  const KyGePoint3d point(number % kInARow * kSpacing, number / kInARow * kSpacing, 0);
  if (number % 3 == 0) return new KyDbLine(point, point + KyGeVector3d(5, 3, 0));
  if (number % 3 == 1) return new KyDbArc(point, 3, 0.5, 2.5);
  return new KyDbCircle(point, KyGeVector3d::kZAxis, 3);
}

QvDocArx& document() {
  static QvDocArx& filled = []() -> QvDocArx& {
    initDrawEngine();
    QvOcxObject& control = *createDrawView(1700, 1200);
    for (int i = 0; i < kInARow * kInARow; ++i) addEntity(control.database(), makeEntity(i));
    return control.document();
  }();
  return filled;
}

// Of the processor, until the display has answered a first question.
double secondsToDraw(KyDbObjectId layout) {
  document().DataBase()->GetInteriorData()->SysVar()->SetCurLayoutId(layout);
  makeStale(*upToDateDisplay(document()));
  const std::clock_t start = std::clock();
  std::vector<KyDbObjectId> found;
  QvDisplay::GetFastSelect(found, 0, 0, 1, 1, upToDateDisplay(document()), SpaceData::kCrossing, false);
  return static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
}

// The argument is how many thousandths are shown.
void drawSheet(benchmark::State& state) {
  KyDbDatabase& drawing = *document().DataBase();
  const Sheet sheet = addSheet(drawing, QvStringA::format("%d", static_cast<int>(state.range(0))));
  const double shown = kSide * std::sqrt(static_cast<double>(state.range(0)) / 1000);
  addEntity(drawing, newViewport({0, 0}, 200, {kSide / 2, kSide / 2}, 200 / shown), sheet.block);
  double ofModel = 0, ofSheet = 0;
  for (auto _ : state) {
    ofModel += secondsToDraw(drawing.modelSpaceLayoutId());
    const double seconds = secondsToDraw(sheet.layout);
    state.SetIterationTime(seconds);
    ofSheet += seconds;
  }
  state.counters["by_model"] = ofSheet / ofModel;
  state.counters["units"] = static_cast<double>(document().DisplayHandle()->index.unitCount());
}

}  // namespace

BENCHMARK(drawSheet)->Arg(1)->Arg(10)->Arg(100)->UseManualTime()->Iterations(3)->Unit(
    benchmark::kMillisecond);

BENCHMARK_MAIN();
