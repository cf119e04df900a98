// Sets of part files.
#include "joined_parts.h"
#include "reopening.h"

extern "C" int LLVMFuzzerTestOneInput(const char* data, size_t size) {
  const TemporaryFolder folder;
  splitParts({data, size}, folder);
  const FuzzedDocument document;
  KyDbDatabase& drawing = document.drawing();
  if (drawing.readQvCoFile(folder / "set") != Kyad::eOk) return 0;
  selectAcross();
  const bool isSaved = drawing.writeQvCoFile(folder / "again") == Kyad::eOk;
  // A failed save is let pass, but a set that was saved and cannot be read back ends the process,
  // which the fuzzer reports as a crash.
  if (isSaved && KyDbDatabase().readQvCoFile(folder / "again") != Kyad::eOk) std::abort();
  useUp(drawing);
  return 0;
}
