/*
 * Reads what stands at the start of a drawing file without going through its body. Three of the
 * functions share readHead and take lists out of the head they get. The hash has a shorter way of
 * its own, which copies a fixed block of bytes.
 */
#include "files/single/preloading_heads.h"

#include "files/bytes/head.h"

namespace {

Kyad::ErrorStatus readHead(const QvPathArgument& path, QvFileHead& head) {
  QvFileReadStream stream;
  return stream.open(path) ? head.read(stream) : Kyad::eFileNotOpened;
}

}  // namespace

Kyad::ErrorStatus QvFileOpt::readPreloading(const QvPathArgument& path, std::vector<QvStringA>& fonts,
                                            std::vector<QvStringA>& images,
                                            std::vector<QvStringA>& externalReferences, QvStringA& callerText,
                                            std::vector<QvStringA>& embeddedImages) {
  QvFileHead head;
  const Kyad::ErrorStatus status = readHead(path, head);
  // Must stay in front of the extract calls, because a failure may not change the caller's lists.
  if (status != Kyad::eOk) return status;
  head.extractFontList(fonts);
  head.extractImageList(images);
  head.extractExternalReferenceList(externalReferences);
  head.extractBase64ImageList(embeddedImages);
  head.extractCallerText(callerText);
  return Kyad::eOk;
}

Kyad::ErrorStatus QvFileOpt::readTheFontsUse(const QvPathArgument& path, std::vector<QvStringA>& fonts) {
  QvFileHead head;
  const Kyad::ErrorStatus status = readHead(path, head);
  if (status == Kyad::eOk) head.extractFontList(fonts);
  return status;
}

Kyad::ErrorStatus QvFileOpt::readTheImagesUse(const QvPathArgument& path, std::vector<QvStringA>& images) {
  QvFileHead head;
  const Kyad::ErrorStatus status = readHead(path, head);
  if (status == Kyad::eOk) head.extractImageList(images);
  return status;
}

Kyad::ErrorStatus QvFileOpt::readRabinHash(const QvPathArgument& path, int32_t& hash) {
  hash = 0;
  struct {
    char before[76];
    int32_t hash;
    char after[16];
  } head;
  // The hash stands at bytes 76 to 79. The struct has to match the file byte for byte, so padding
  // between its members would break the reading.
  static_assert(sizeof head == 96);
  QvFileReadStream stream;
  if (!stream.open(path) || stream.read(&head, sizeof head) != Kyad::eOk) return Kyad::eNoHash;
  hash = head.hash;
  return Kyad::eOk;
}
