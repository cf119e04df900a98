/*
 * Derives the path of a drawing's copy from the drawing's own path, and writes the active document
 * there.
 */
#include "files/facade/fast_read.h"

#include <cstdint>

#include "foundation/kernel_data.h"
#include "foundation/text.h"
#include "platform/files.h"
#include "view/document.h"

namespace {

std::string bufferFolder() { return getDataDirectory() + "/qvbuf"; }

}  // namespace

std::string QvFastRead::GetBufferFileName(const std::string& path) {
  uint32_t hash = 0x811C9DC5;
  // The cast keeps bytes above 0x7F from being sign-extended where `char` is signed, which would
  // change the names.
  for (const char byte : path) hash = (hash ^ static_cast<uint8_t>(byte)) * 0x01000193;
  const std::string name = path.substr(path.find_last_of("/\\") + 1);
  return bufferFolder() + "/" + name.substr(0, name.rfind('.')) +
         QvStringUtils::Format(".%08x.3.qvbuf", hash);
}

bool QvFastRead::WriteBufferFile(const std::string& path, bool) {
  // `path` only names the copy; what is written is whatever document is active.
  QvDocArx* document = Qv::ActiveArxDoc();
  if (!document) return false;
  platform::makeFolder(bufferFolder());
  return document->DataBase()->writeQvFile(GetBufferFileName(path)) == Kyad::eOk;
}
