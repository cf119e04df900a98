/*
 * Passes the fields of an entity through three carriers: a copy filer, an undo filer and a string
 * stream. One template, Fields::file, lists the fields for writing and for reading, and the
 * archive it is given decides the direction. Line calls it from the object's filing methods, while
 * the stream benchmark calls it directly. The copy and the stream make the whole trip into a
 * second set of fields; the snapshots are just written and kept.
 */
#include <benchmark/benchmark.h>

#include <sstream>
#include <vector>

#include "database/objects/object.h"
#include "database/values/memory_filer.h"

// Objects with the fields of a simple entity, copied to another object and kept as undo snapshots, against
// the same values passed through a stream of the standard library.

namespace {

struct Fields {
  KyCmColor color;
  KyDbObjectId layer, linetype, textStyle;
  double linetypeScale = 1, thickness = 0;
  int32_t visibility = 0, lineWeight = -1;
  float drawOrder = 0;
  KyGeVector3d normal;
  KyGePoint3d start, end;

  // Values carry no names, so reading has to follow the order of writing. One list for both keeps
  // them in step when a field is added or moved.
  template <class Archive>
  void file(Archive&& archive) {
    archive.Color(color);
    archive.HardPointerId(layer);
    archive.HardPointerId(linetype);
    archive.Real(linetypeScale);
    archive.Long(visibility);
    archive.Long(lineWeight);
    archive.Vector3d(normal);
    archive.HardPointerId(textStyle);
    archive.Float(drawOrder);
    archive.Real(thickness);
    archive.Point3d(start);
    archive.Point3d(end);
  }
};

struct Line : KyDbObject {
  // Mutable because dwgOutFields is const, while file takes references through which it could also
  // read.
  mutable Fields fields;

  Kyad::ErrorStatus dwgOutFields(KyDbDwgFiler* filer) const override {
    KyDbObject::dwgOutFields(filer);
    fields.file(QvFields(*filer, QvFields::kWrite));
    return Kyad::eOk;
  }
  Kyad::ErrorStatus dwgInFields(KyDbDwgFiler* filer) override {
    // The base's part was written first and so has to be read first.
    KyDbObject::dwgInFields(filer);
    fields.file(QvFields(*filer, QvFields::kRead));
    return Kyad::eOk;
  }
};

void copy(benchmark::State& state) {
  const Line source;
  Line target;
  for (auto _ : state) {
    KyDbDwgCopyFiler filer;
    source.dwgOutFields(&filer);
    // Back to the start, since writing left the filer at its end.
    filer.seek(0, 0);
    target.dwgInFields(&filer);
  }
}
BENCHMARK(copy);

void keepSnapshots(benchmark::State& state) {
  const Line source;
  std::vector<QvFiledValues> kept;
  for (auto _ : state) {
    KyDbUndoFiler filer;
    source.dwgOut(&filer);
    kept.push_back(filer.releaseValues());
    // Up to a million snapshots stay alive, as in a long undo history, so the cost of fresh memory
    // is included. Freeing them isn't timed, and the vector keeps its capacity through clear.
    if (kept.size() < 1'000'000) continue;
    state.PauseTiming();
    kept.clear();
    state.ResumeTiming();
  }
}
BENCHMARK(keepSnapshots);

// Only the bare values, without the object's own part.
struct Stream {
  // A reference, so that the writing and the reading Stream, both temporary, work on the same
  // buffer.
  std::stringstream& stream;
  bool reading;
  template <class T>
  void file(T& value) {
    // Bytes go as they lie in memory, without any formatting, which suffices for reading them back
    // in the same process.
    auto* bytes = reinterpret_cast<char*>(&value);
    if (reading) {
      stream.read(bytes, sizeof(T));
    } else {
      stream.write(bytes, sizeof(T));
    }
  }
// Makes one method for each name that Fields::file calls. A field of a new kind needs a line here
// as well.
#define FILE_VALUE(Name, Type) \
  void Name(Type& value) { file(value); }
  FILE_VALUE(Color, KyCmColor)
  FILE_VALUE(HardPointerId, KyDbObjectId)
  FILE_VALUE(Real, double)
  FILE_VALUE(Long, int32_t)
  FILE_VALUE(Float, float)
  FILE_VALUE(Vector3d, KyGeVector3d)
  FILE_VALUE(Point3d, KyGePoint3d)
#undef FILE_VALUE
};

void throughStringstream(benchmark::State& state) {
  Fields source, target;
  for (auto _ : state) {
    std::stringstream stream;
    source.file(Stream{stream, false});
    target.file(Stream{stream, true});
    benchmark::DoNotOptimize(target);
  }
}
BENCHMARK(throughStringstream)->Name("std::stringstream");

}  // namespace

BENCHMARK_MAIN();
