#include "database/objects/image_definition.h"

#include <utility>

#include "database/drawing/database.h"
#include "database/objects/dictionary_entry.h"

namespace {

constexpr const char* kPicture = "qv_image_base64";
constexpr const char* kImageDictionary = "ACAD_IMAGE_DICT";

QvStringA pictureOf(const KyDbRasterImageDef& definition) {
  QvStringA picture;
  definition.getBase64String(picture);
  return picture;
}

}  // namespace

bool KyDbRasterImageDef::getBase64String(QvStringA& text) const {
  return SegmentedReadStringxData(kPicture, text);
}

bool KyDbRasterImageDef::setBase64String(const QvStringA& text) {
  assertWriteEnabled();
  return SegmentedWritingStringxData(kPicture, text);
}

bool KyDbRasterImageDef::carriesPicture() const {
  constexpr int16_t kText = 1000;
  for (const resbuf* node = getConstXData(kPicture); node; node = node->next) {
    if (node->type == kText && node->value.string && *node->value.string) return true;
  }
  return false;
}

// Whether its images have a box depends on the file.
void KyDbRasterImageDef::OnObjectCloseEvent() {
  if (database()) database()->GetInteriorData()->noteEdit();
}

KyDbObjectId qvImageDictionary(const KyDbDatabase& drawing, bool create) {
  if (create) return qvFindOrAddEntry<KyDbDictionary>(drawing.namedObjectsDictionaryId(), kImageDictionary);
  const KyDbObjectId found = qvFindEntry(drawing.namedObjectsDictionaryId(), kImageDictionary);
  return peekLive<KyDbDictionary>(found) ? found : KyDbObjectId();
}

QvImageDefinitions::QvImageDefinitions(const KyDbDatabase& drawing)
    : dictionary_(qvImageDictionary(drawing, true)) {
  const auto* dictionary = peekAs<KyDbDictionary>(dictionary_);
  if (!dictionary) return;
  for (const bool isErased : {false, true}) {
    for (const auto& [place, entry] : dictionary->getDictionaryImp()->entries) {
      const auto* definition = peekAs<KyDbRasterImageDef>(entry.id);
      if (!definition || definition->isErased() != isErased) continue;
      // Bringing one back must not make two of a key.
      if (!isErased || !dictionary->has(entry.key))
        byFile_[definition->sourceFileName()].push_back({entry.id});
    }
  }
}

KyDbObjectId QvImageDefinitions::find(const KyDbRasterImageDef& wanted) {
  const QvStringA picture = pictureOf(wanted);
  const std::hash<QvStringA> hash;
  const size_t wantedHash = hash(picture);
  for (Known& known : byFile_[wanted.sourceFileName()]) {
    if (picture.empty()) return qvRevive(known.id);
    const auto& definition = *peekAs<KyDbRasterImageDef>(known.id);
    if (!known.pictureHash) known.pictureHash = hash(pictureOf(definition));
    if (known.pictureHash == wantedHash && pictureOf(definition) == picture) return qvRevive(known.id);
  }
  return {};
}

KyDbObjectId QvImageDefinitions::add(const QvStringA& key, std::unique_ptr<KyDbRasterImageDef> definition) {
  const auto* dictionary = peekAs<KyDbDictionary>(dictionary_);
  if (!dictionary) return {};
  std::vector<Known>& ofFile = byFile_[definition->sourceFileName()];
  const QvStringA free =
      dictionary->createAnonymityName(nullptr, &nextNumber_, key.empty() ? nullptr : key.c_str());
  const KyDbObjectId id = qvAddEntry(dictionary_, free, std::move(definition));
  if (!id.isNull()) ofFile.push_back({id});
  return id;
}

KyDbObjectId QvImageDefinitions::findOrAdd(const QvStringA& key,
                                           std::unique_ptr<KyDbRasterImageDef> definition) {
  const KyDbObjectId found = find(*definition);
  return found.isNull() ? add(key, std::move(definition)) : found;
}
