// Bodies of drawing files. Nearly every changed file would be refused for its end alone, so each input gets a
// good head and a good end.
#include <cstring>

#include "reopening.h"

extern "C" int LLVMFuzzerTestOneInput(const char* data, size_t size) {
  FuzzedHead head;
  if (size < sizeof head) return 0;
  std::memcpy(&head, data, sizeof head);
  const FuzzedDocument document;
  KyDbDatabase& drawing = document.drawing();
  if (readAround({data + sizeof head, size - sizeof head}, head, drawing) != Kyad::eOk) return 0;
  selectAcross();
  useUp(drawing);
  return 0;
}
