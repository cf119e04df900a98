// Whole drawing files, packed ones too.
#include <fstream>

#include "foundation/file.h"
#include "reopening.h"

extern "C" int LLVMFuzzerTestOneInput(const char* data, size_t size) {
  // Made once for the process, so each input overwrites the file of the one before.
  static const std::string path = getTempFileName("qvweb");
  // The unnamed stream closes at the end of this statement, before readFile opens the path.
  std::ofstream(path, std::ios::binary).write(data, static_cast<std::streamsize>(size));
  const FuzzedDocument document;
  KyDbDatabase& drawing = document.drawing();
  if (QvFileOpt::readFile(path, &drawing) != Kyad::eOk) return 0;
  selectAcross();
  useUp(drawing);
  return 0;
}
