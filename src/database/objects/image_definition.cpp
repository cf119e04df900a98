/*
 * Names, files and looks up the image definitions of a drawing. `of` hands out one cache, which
 * `readAll` fills from the image dictionary, sorted by file name. Two counts tell whether the
 * cache still holds: that of the dictionary's entries and `changes`, which rises when a definition
 * in a drawing is modified or read anew. `find` and `add` change the drawing themselves, so they
 * take the state again afterwards; without that, the next `of` would read everything again.
 */
#include "database/objects/image_definition.h"

#include <utility>

#include "database/drawing/database.h"
#include "database/objects/dictionary_entry.h"
#include "foundation/file.h"

namespace {

constexpr const char* kPicture = "qv_image_base64";
constexpr const char* kImageDictionary = "ACAD_IMAGE_DICT";

// Rises with each change of a definition that is in a drawing.
uint64_t changes = 0;

QvStringA pictureOf(const KyDbRasterImageDef& definition) {
  QvStringA picture;
  definition.getBase64String(picture);
  return picture;
}

}  // namespace

// A definition outside a drawing isn't in the cache, so its changes don't count.
void KyDbRasterImageDef::modified(const KyDbObject* object) {
  QvWithFields::modified(object);
  if (!isNewObject()) ++changes;
}

void KyDbRasterImageDef::fields(QvFields& f) {
  // Undo and copying replace the file name through the filer. `modified` isn't called where write
  // checks are switched off, so reading counts by itself. Counting twice does no harm, since
  // states are only compared for equality.
  if (f.reading() && !isNewObject()) ++changes;
  f.String(data().sourceFileName);
}

bool KyDbRasterImageDef::getBase64String(QvStringA& text) const {
  return SegmentedReadStringxData(kPicture, text);
}

bool KyDbRasterImageDef::setBase64String(const QvStringA& text) {
  // `SegmentedWritingStringxData` leaves this check to its caller.
  assertWriteEnabled();
  return SegmentedWritingStringxData(kPicture, text);
}

bool KyDbRasterImageDef::carriesPicture() const {
  for (const resbuf* node = getConstXData(kPicture); node; node = node->next) {
    // One piece with text is enough, so a long picture needn't be put together here.
    if (node->type == kTextCode && node->value.string && *node->value.string) return true;
  }
  return false;
}

bool KyDbRasterImageDef::hasFile() const {
  const std::string path = ansiToUtf8(sourceFileName());
  // The literal is two backslashes, so `\\server\a.png` is answered without a look at the network,
  // and isn't noted as missing.
  if (path.starts_with("\\\\")) return false;
  const bool isThere = QvT::isFileExist(path);
  if (!isThere && database()) database()->GetInteriorData()->boxSources().noteMissing(objectId(), path);
  return isThere;
}

// Another file may change the boxes of the images that show this picture.
void KyDbRasterImageDef::OnObjectCloseEvent() {
  if (database()) database()->GetInteriorData()->noteEdit(objectId());
}

KyDbObjectId qvImageDictionary(const KyDbDatabase& drawing, bool create) {
  if (create) return qvFindOrAddEntry<KyDbDictionary>(drawing.namedObjectsDictionaryId(), kImageDictionary);
  const KyDbObjectId found = qvFindEntry(drawing.namedObjectsDictionaryId(), kImageDictionary);
  return peekLive<KyDbDictionary>(found) ? found : KyDbObjectId();
}

QvImageDefinitions& QvImageDefinitions::of(const KyDbDatabase& drawing) {
  static auto& last = *new QvImageDefinitions;
  const KyDbObjectId dictionary = qvImageDictionary(drawing, true);
  // The state includes the dictionary's id, so calls that alternate between two drawings read anew
  // each time.
  if (last.state_ != stateOf(dictionary)) last.readAll(dictionary);
  return last;
}

QvImageDefinitions::State QvImageDefinitions::stateOf(KyDbObjectId id) {
  const auto* dictionary = peekAs<KyDbDictionary>(id);
  return {QvKeptId(id), dictionary ? dictionary->getDictionaryImp()->changes : 0, changes};
}

void QvImageDefinitions::readAll(KyDbObjectId id) {
  *this = {};
  state_ = stateOf(id);
  const auto* dictionary = peekAs<KyDbDictionary>(id);
  if (!dictionary) return;
  // Erased definitions aren't sorted out here, because `find` looks at them in its second round.
  for (const auto& [place, entry] : dictionary->getDictionaryImp()->entries) {
    if (const auto* definition = peekAs<KyDbRasterImageDef>(entry.id))
      byFile_[definition->sourceFileName()].push_back({entry.key, entry.id});
  }
}

bool QvImageDefinitions::isSame(Known& known, const QvStringA& picture, size_t pictureHash) const {
  if (picture.empty()) return true;
  const auto& definition = *peekAs<KyDbRasterImageDef>(known.id);
  // The hash can be kept because a change to a definition raises `changes`, and `readAll` then
  // drops it.
  if (!known.pictureHash) known.pictureHash = std::hash<QvStringA>()(pictureOf(definition));
  // Different pictures can have equal hashes, so the texts decide.
  return known.pictureHash == pictureHash && pictureOf(definition) == picture;
}

// Looks among the live definitions first. An erased one is brought back only if that doesn't make two live
// entries with the same key.
KyDbObjectId QvImageDefinitions::find(const KyDbRasterImageDef& wanted) {
  const auto* dictionary = peekAs<KyDbDictionary>(state_.dictionary.id());
  const auto ofFile = byFile_.find(wanted.sourceFileName());
  if (!dictionary || ofFile == byFile_.end()) return {};
  const QvStringA picture = pictureOf(wanted);
  const size_t pictureHash = std::hash<QvStringA>()(picture);
  for (const bool isErased : {false, true}) {
    for (Known& known : ofFile->second) {
      // If the erased entry "a" has a live namesake "a", it stays erased and the search goes on.
      if (known.id.isObjectEraseSataus() != isErased || (isErased && dictionary->has(known.key))) continue;
      if (!isSame(known, picture, pictureHash)) continue;
      qvRevive(known.id);
      state_ = stateOf(dictionary->objectId());
      return known.id;
    }
  }
  return {};
}

KyDbObjectId QvImageDefinitions::add(const QvStringA& key, std::unique_ptr<KyDbRasterImageDef> definition) {
  const auto* dictionary = peekAs<KyDbDictionary>(state_.dictionary.id());
  if (!dictionary) return {};
  // The file name must be read before `definition` is moved away below.
  std::vector<Known>& ofFile = byFile_[definition->sourceFileName()];
  const QvStringA free =
      dictionary->createAnonymityName(nullptr, &nextNumber_, key.empty() ? nullptr : key.c_str());
  const KyDbObjectId id = qvAddEntry(dictionary->objectId(), free, std::move(definition));
  // After a failure the list may stay empty, which `find` treats as no match.
  if (!id.isNull()) ofFile.push_back({free, id});
  state_ = stateOf(dictionary->objectId());
  return id;
}

KyDbObjectId QvImageDefinitions::findOrAdd(const QvStringA& key,
                                           std::unique_ptr<KyDbRasterImageDef> definition) {
  const KyDbObjectId found = find(*definition);
  // When one is found, the definition passed in is destroyed on return.
  return found.isNull() ? add(key, std::move(definition)) : found;
}
