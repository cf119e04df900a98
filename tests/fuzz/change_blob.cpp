// Change blobs. Each is applied twice: the second time its edits meet objects that are drawn and measured.
#include "reopening.h"
#include "services/copies.h"

extern "C" int LLVMFuzzerTestOneInput(const char* data, size_t size) {
  const FuzzedDocument document;
  KyDbDatabase& drawing = document.drawing();
  share(drawing, 2);
  if (!applyBlob(drawing, {data, size})) return 0;
  selectAcross();
  Qv::GetKyDbDatabaseBound(&drawing);
  applyBlob(drawing, {data, size});
  selectAcross();
  // Drawing may have made the blocks of dimensions.
  applyBlob(drawing, takeBlob(drawing));
  useUp(drawing);
  return 0;
}
