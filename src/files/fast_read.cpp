/*
 * Derives the path of a drawing's buffer file from the drawing's path.
 */
#include "files/fast_read.h"

#include <cstdint>

#include "foundation/kernel_data.h"
#include "foundation/text.h"

std::string QvFastRead::GetBufferFileName(const std::string& path) {
  uint32_t hash = 0x811C9DC5;
  for (const char byte : path) hash = (hash ^ static_cast<uint8_t>(byte)) * 0x01000193;
  // Without a separator, `npos + 1` is 0 and the whole path is the name.
  const std::string name = path.substr(path.find_last_of("/\\") + 1);
  return getDataDirectory() + "/qvbuf/" + name.substr(0, name.rfind('.')) +
         QvStringUtils::Format(".%08x.3.qvbuf", hash);
}
