// The fields of one hatch, as a file holds them. What they make is exploded, mirrored and drawn.
#include "entities/hatches/hatch.h"
#include "files/records/filer.h"
#include "reopening.h"

extern "C" int LLVMFuzzerTestOneInput(const char* data, size_t size) {
  const FuzzedDocument document;
  KyDbDatabase& drawing = document.drawing();
  QvFileReadStream stream;
  stream.attach({data, size});
  QvFileHead head;
  QvFileRead file(drawing, stream, head);
  QvFileFiler filer(file, 1, nullptr);
  auto hatch = std::make_unique<KyDbHatch>();
  if (hatch->dwgInFields(&filer) != Kyad::eOk) return 0;

  KyDbExtents extents;
  hatch->getGeomExtents(extents);
  QvNewEntities pieces;
  hatch->explode(pieces);
  for (void* piece : pieces) delete static_cast<KyDbEntity*>(piece);
  hatch->Mirror({0, 0, 0}, {1, 1, 0});
  addEntity(drawing, hatch.release());
  selectAcross();
  return 0;
}
