/*
 * A Node module that times hatching for a script. Each timed function turns the points into its
 * own form before it starts the clock, and answers NaN when the result shows that the work wasn't
 * done.
 */
#include <malloc.h>

#include <ctime>

#include "../../tests/files/drawings.h"
#include "../../tests/hatch/plain_hatching.h"
#include "bindings/class_table.h"
#include "entities/hatches/hatch.h"
#include "services/selection/selection_set.h"
#include "view/document.h"

// The engine's side of hatch_fill.js. Both take x and y of a ring and answer processor time in milliseconds.
namespace js {
namespace {

double since(std::clock_t start) {
  return 1000.0 * static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
}

double fill(std::vector<KyGePoint3d> points) {
  hatching::Rings rings(1);
  for (const KyGePoint3d& point : points) rings[0].push_back({point.x, point.y});
  const std::clock_t start = std::clock();
  QvCodeHatch::HatchGLData triangles;
  hatching::fillOf(rings).evaluateShellForGL(triangles);
  // Fewer triangles than points mean an incomplete fill, which mustn't pass for a fast one.
  return triangles.triangleCount() >= points.size() ? since(start) : NAN;
}

double appendDrawAndSelect(std::vector<KyGePoint3d> points) {
  KyArray<KyGePoint2d> vertices;
  for (const KyGePoint3d& point : points) vertices.append(point.convertXYPlanar2d());
  const std::clock_t start = std::clock();
  auto* hatch = new KyDbHatch;
  hatch->appendLoop(0, vertices, KyArray<double>());
  const KyDbObjectId id = addEntity(*Qv::ActiveArxDoc()->DataBase(), hatch);
  KrxDbgSelSet selection;
  // The ring has to cross this small square, and nothing else in the drawing may, since exactly
  // one hit is expected.
  selection.crossingSelect({500, 0, 0}, {501, 1, 0});
  const double time = selection.length() == 1 ? since(start) : NAN;
  // Erased after the clock is read, so that the next call finds its own hatch alone.
  KyDbObjectPointer<KyDbEntity>(id, KyDb::kForWrite)->erase();
  return time;
}

void keepFreedMemory() {
  // Blocks below 32 MB come from the heap, and the heap keeps up to 1 GB free at its top. Repeated
  // runs then reuse memory instead of getting new pages from the system.
  mallopt(M_MMAP_THRESHOLD, 32 << 20);
  mallopt(M_TRIM_THRESHOLD, 1 << 30);
}

constexpr MethodRow functions[] = {{"keepFreedMemory", function<keepFreedMemory>},
                                   {"fill", function<fill>},
                                   {"appendDrawAndSelect", function<appendDrawAndSelect>}};

void registerModule(v8::Local<v8::Object> exports, v8::Local<v8::Value>, void*) {
  exportFunctions(exports, functions);
}

}  // namespace
}  // namespace js

NODE_MODULE(hatch_fill, js::registerModule)
