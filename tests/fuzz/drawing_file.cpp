// Whole drawing files, packed ones too.
#include "foundation/file.h"
#include "reopening.h"

extern "C" int LLVMFuzzerTestOneInput(const char* data, size_t size) {
  static const std::string path = getTempFileName("qvweb");
  if (!writeTextFile(path, {data, size})) std::abort();
  KyDbDatabase drawing;
  if (QvFileOpt::readFile(path, drawing) == Kyad::eOk) saveAndReopen(drawing);
  return 0;
}
