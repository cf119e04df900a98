#include "files/single/preloading_heads.h"

#include "files/bytes/head.h"

namespace {

Kyad::ErrorStatus readHead(const std::string& path, QvFileHead& head) {
  QvFileReadStream stream;
  return stream.open(path) ? head.read(stream) : Kyad::eFileNotOpened;
}

void append(std::vector<QvStringA>& values, const QvFileHead& head, QvFileHead::List list) {
  const std::vector<QvStringA> found = head.valuesOf(list);
  values.insert(values.end(), found.begin(), found.end());
}

}  // namespace

Kyad::ErrorStatus QvFileOpt::readPreloading(const std::string& path, std::vector<QvStringA>& fonts,
                                            std::vector<QvStringA>& images,
                                            std::vector<QvStringA>& externalReferences, QvStringA& callerText,
                                            std::vector<QvStringA>& embeddedImages) {
  QvFileHead head;
  const Kyad::ErrorStatus status = readHead(path, head);
  if (status != Kyad::eOk) return status;
  append(fonts, head, QvFileHead::kFonts);
  append(images, head, QvFileHead::kImages);
  append(externalReferences, head, QvFileHead::kExternalReferences);
  append(embeddedImages, head, QvFileHead::kEmbeddedImages);
  const std::vector<QvStringA> texts = head.valuesOf(QvFileHead::kCallerText);
  if (!texts.empty()) callerText = texts.front();
  return Kyad::eOk;
}

Kyad::ErrorStatus QvFileOpt::readTheFontsUse(const std::string& path, std::vector<QvStringA>& fonts) {
  QvFileHead head;
  const Kyad::ErrorStatus status = readHead(path, head);
  if (status == Kyad::eOk) append(fonts, head, QvFileHead::kFonts);
  return status;
}

Kyad::ErrorStatus QvFileOpt::readTheImagesUse(const std::string& path, std::vector<QvStringA>& images) {
  QvFileHead head;
  const Kyad::ErrorStatus status = readHead(path, head);
  if (status == Kyad::eOk) append(images, head, QvFileHead::kImages);
  return status;
}

Kyad::ErrorStatus QvFileOpt::readRabinHash(const std::string& path, int32_t& hash) {
  hash = 0;
  struct {
    char before[76];
    int32_t hash;
    char behind[16];
  } head;
  static_assert(sizeof head == 96);
  QvFileReadStream stream;
  if (!stream.open(path) || stream.read(&head, sizeof head) != Kyad::eOk) return Kyad::eNoHash;
  hash = head.hash;
  return Kyad::eOk;
}
