/*
 * Keeps a dictionary's entries in one map, sorted by case-folded key and arrival number, and
 * serves lookup, renaming, generated keys, undo and iteration from it. The public methods work on
 * the imp, whose `add`, `remove` and `removeAll` raise `changes` and keep the cached largest
 * number right. `keyOf` compares `changes` with its own mark to see whether its reverse map is
 * stale. Code that puts entries straight into the map, as reading a snapshot does, must see to
 * both caches itself. Iterators remember a place in the order instead of a map iterator, so they
 * survive changes between steps.
 */
#include "database/objects/dictionary.h"

#include <algorithm>
#include <unordered_set>

#include "database/drawing/database.h"
#include "database/objects/generated_name.h"
#include "database/tables/object_names.h"

namespace {

// A form of the key by which entries are found and sorted: letters in lower case, and characters outside
// ASCII before all others.
std::string folded(const QvStringA& key) {
  std::string bytes = key.bytes();
  for (size_t at = 0; at < bytes.size();) {
    // A character of several bytes may contain a byte with the value of a letter. Stepping by
    // whole characters leaves such bytes alone.
    const size_t length = drawingCharacterLength(key.bytes(), at);
    if (length == 1 && 'A' <= bytes[at] && bytes[at] <= 'Z') bytes[at] += 'a' - 'A';
    at += length;
  }
  // std::string compares bytes as unsigned, so flipping the top bit puts bytes from 0x80 up first:
  // 0xC4 becomes 0x44, while "a", 0x61, becomes 0xE1. Equal beginnings stay equal, which the
  // prefix search relies on.
  for (char& byte : bytes) byte ^= '\x80';
  return bytes;
}

using Entries = KyDbDictionaryImp::Entries;

Entries::const_iterator findObject(const Entries& entries, KyDbObjectId id) {
  return std::find_if(entries.begin(), entries.end(),
                      [id](const auto& entry) { return entry.second.id == id; });
}

int32_t numberAfter(const QvStringA& prefix, const QvStringA& key) {
  return key.bytes().starts_with(prefix.bytes()) ? leadingNumber(key.c_str() + prefix.length()) : 0;
}

}  // namespace

void KyDbDictionaryImp::add(const QvStringA& key, KyDbObjectId id) {
  ++changes;
  // The arrival number makes the map key unique, so a second entry of the same key goes behind the
  // first instead of being refused.
  entries.emplace(Entries::key_type(folded(key), nextNumber++), Entry{key, id});
  if (largest_) largest_->number = std::max(largest_->number, numberAfter(largest_->prefix, key));
}

void KyDbDictionaryImp::remove(Entries::const_iterator entry) {
  ++changes;
  // Once a numbered key goes, the next largest number is unknown, so the cached answer is dropped
  // and searched again on demand. The entry must be read before the erase ends it.
  if (largest_ && numberAfter(largest_->prefix, entry->second.key) > 0) largest_.reset();
  entries.erase(entry);
}

void KyDbDictionaryImp::removeAll() {
  ++changes;
  entries.clear();
  largest_.reset();
}

int32_t KyDbDictionaryImp::largestNumberAfter(const QvStringA& prefix) const {
  if (largest_ && largest_->prefix == prefix) return largest_->number;
  largest_ = {prefix, 0};
  // Keys that begin alike stand together.
  const std::string first = folded(prefix);
  // Text order isn't number order: "*U12" stands before "*U3", so the whole run of keys is read.
  // The run ignores letter case but `numberAfter` doesn't, so "*u40" counts as 0 for the prefix
  // "*U".
  for (auto entry = entries.lower_bound({first, 0}); entry != entries.end(); ++entry) {
    if (!entry->first.first.starts_with(first)) break;
    largest_->number = std::max(largest_->number, numberAfter(prefix, entry->second.key));
  }
  return largest_->number;
}

Entries::const_iterator KyDbDictionaryImp::find(const QvStringA& key, bool liveOnly) const {
  using KrxDbgUtils::objIdToHandle;
  const std::string wanted = folded(key);
  auto found = entries.end();
  // With `liveOnly` the whole run of equal keys is read, since the order of arrival says nothing
  // about the handles.
  for (auto entry = entries.lower_bound({wanted, 0}); entry != entries.end(); ++entry) {
    if (entry->first.first != wanted) break;
    if (!liveOnly) return entry;
    if (entry->second.id.isObjectEraseSataus()) continue;
    if (found == entries.end() || objIdToHandle(entry->second.id) < objIdToHandle(found->second.id)) {
      found = entry;
    }
  }
  return found;
}

QvStringA KyDbDictionaryImp::keyOf(KyDbObjectId id) const {
  if (std::exchange(keysAt_, changes) != changes) {
    keys_.clear();
    // `emplace` keeps what is there, so of several keys for one object the first in sorted order
    // wins.
    for (const auto& [place, entry] : entries) keys_.emplace(entry.id, entry.key);
  }
  const auto found = keys_.find(id);
  return found == keys_.end() ? QvStringA() : found->second;
}

// When undo reads a snapshot, entries that came after it stay. For its own objects that does no harm, since
// undo erases these anyway. Those of collaborators must not lose their entries.
void KyDbDictionaryImp::fields(QvFields& f) {
  f.Bool(isTreatElementsAsHard);
  f.As<&QvFields::Int>(mergeStyle);
  auto count = static_cast<int32_t>(entries.size());
  // When reading, the snapshot's value replaces this one and parts the entries it could know from
  // later ones.
  uint64_t firstLater = nextNumber;
  f.Long(count);
  f.UInt64(firstLater);
  const auto fileEntry = [&f](Entry& entry, uint64_t number) {
    f.String(entry.key);
    f.ObjectId(entry.id);
    f.UInt64(number);
    return number;
  };
  if (!f.reading()) {
    for (auto& [place, entry] : entries) fileEntry(entry, place.second);
    return;
  }
  const Entries present = entries;
  // This also raises `changes` and drops the cached number, so neither cache misses the entries
  // that go straight into the map below.
  removeAll();
  std::unordered_set<KyDbObjectId> known;
  for (Entry entry; count > 0; --count) {
    const uint64_t number = fileEntry(entry, 0);
    entries.emplace(Entries::key_type(folded(entry.key), number), entry);
    known.insert(entry.id);
  }
  // If the snapshot was taken at number 5, later entries 5 and 6 stay. An object that `setName`
  // moved from number 2 to 7 is known from the snapshot, so its entry 7 goes and the old key is
  // back.
  for (const auto& [place, entry] : present) {
    if (place.second >= firstLater && !known.contains(entry.id)) entries.emplace(place, entry);
  }
  // The counter must not fall back, or a new entry could get the number of one that stayed.
  nextNumber = std::max(nextNumber, firstLater);
}

KyDbDictionary::KyDbDictionary() : KyDbObject(std::make_unique<KyDbDictionaryImp>()) {}

Kyad::ErrorStatus KyDbDictionary::getAt(const QvStringA& key, KyDbObjectId& id, bool openErased) const {
  const auto entry = getDictionaryImp()->find(key, !openErased);
  if (entry == getDictionaryImp()->entries.end()) return Kyad::eNoSuchKey;
  id = entry->second.id;
  return Kyad::eOk;
}

bool KyDbDictionary::has(const QvStringA& key, bool liveOnly) const {
  KyDbObjectId id;
  return getAt(key, id, !liveOnly) == Kyad::eOk;
}

bool KyDbDictionary::has(KyDbObjectId id, QvStringA* key) const {
  const auto entry = findObject(getDictionaryImp()->entries, id);
  if (entry == getDictionaryImp()->entries.end()) return false;
  if (key) *key = entry->second.key;
  return true;
}

int32_t KyDbDictionary::getSize() const {
  const Entries& entries = getDictionaryImp()->entries;
  return static_cast<int32_t>(std::count_if(entries.begin(), entries.end(), [](const auto& entry) {
    return !entry.second.id.isObjectEraseSataus();
  }));
}

KyDbDictionaryIterator* KyDbDictionary::newIterator() const { return new KyDbDictionaryIteratorImp(*this); }

Kyad::ErrorStatus KyDbDictionary::setAt(const QvStringA& key, KyDbObject* object, KyDbObjectId& id) {
  assertWriteEnabled();
  if (!object) return Kyad::eInvalidInput;
  if (!object->isNewObject()) return Kyad::eAlreadyInDatabase;
  if (!database()) return Kyad::eNoDatabase;
  // The drawing comes first because it gives the id that the entry needs. If it refuses, the
  // dictionary is unchanged.
  const Kyad::ErrorStatus status = database()->addKyDbObject(id, object);
  if (status != Kyad::eOk) return status;
  getDictionaryImp()->add(key.empty() ? createAnonymityName() : key, id);
  return object->imp()->setOwnerId(objectId(), database());
}

Kyad::ErrorStatus KyDbDictionary::remove(const QvStringA& key) {
  KyDbObjectId id;
  return remove(key, id);
}

Kyad::ErrorStatus KyDbDictionary::remove(const QvStringA& key, KyDbObjectId& id) {
  assertWriteEnabled();
  const auto entry = getDictionaryImp()->find(key, true);
  if (entry == getDictionaryImp()->entries.end()) return Kyad::eInvalidInput;
  id = entry->second.id;
  getDictionaryImp()->remove(entry);
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbDictionary::remove(KyDbObjectId id) {
  assertWriteEnabled();
  // Entries of erased objects are found too. If several keys lead to the object, one call removes
  // the first of them.
  const auto entry = findObject(getDictionaryImp()->entries, id);
  if (entry == getDictionaryImp()->entries.end()) return Kyad::eInvalidInput;
  getDictionaryImp()->remove(entry);
  return Kyad::eOk;
}

void KyDbDictionary::removeAll() {
  assertWriteEnabled();
  getDictionaryImp()->removeAll();
}

Kyad::ErrorStatus KyDbDictionary::setName(const QvStringA& oldKey, const QvStringA& newKey) {
  const bool isOwnName = !newKey.empty() && !newKey.bytes().starts_with('*');
  // The key is generated while the old entry still stands, so it can't equal the old key. The
  // renamed entry gets a new arrival number and goes behind others of the same key.
  const QvStringA key = isOwnName ? newKey : createAnonymityName();
  KyDbObjectId id;
  const Kyad::ErrorStatus status = remove(oldKey, id);
  if (status == Kyad::eOk) getDictionaryImp()->add(key, id);
  return status;
}

QvStringA KyDbDictionary::createAnonymityName(const char* prefix, int32_t* counter,
                                              const char* wanted) const {
  // Keys of erased objects count as taken, since these objects may come back.
  const auto isTaken = [this](const QvStringA& key) { return has(key, false); };
  if (wanted && !Qv::IsFixAnonymityRecordName(wanted) && !isTaken(wanted)) return wanted;

  const QvStringA start = prefix ? prefix : kGeneratedPrefix;
  if (counter) {
    // With the counter at 3 and the numbers 3 and 4 taken, the answer has 5 and the counter
    // becomes 6.
    auto number = static_cast<uint32_t>(*counter);
    while (isTaken(numberedName(start, number))) ++number;
    *counter = static_cast<int32_t>(number + 1);
    return numberedName(start, number);
  }

  // The largest number goes by exact letter case, while `isTaken` ignores case. Beside "*UQV12"
  // there may be a "*uqv13", so the number after the largest still has to be tested.
  const int32_t largest = getDictionaryImp()->largestNumberAfter(start);
  return numberedName(start, firstFreeNumber(start, static_cast<uint32_t>(largest), isTaken));
}

void KyDbDictionary::familyFields(QvFields& f) {
  if (f.filer().filerType() == KyDb::kUndoFiler) getDictionaryImp()->fields(f);
}

KyDbDictionaryIterator::KyDbDictionaryIterator(const KyDbDictionary& dictionary)
    : dictionary_(dictionary.objectId()) {
  standOn(entries().begin(), true);
}

const Entries& KyDbDictionaryIterator::entries() const {
  static const Entries none;
  const KyDbDictionary* dictionary = peekAs<KyDbDictionary>(dictionary_.id());
  return dictionary ? dictionary->getDictionaryImp()->entries : none;
}

void KyDbDictionaryIterator::standOn(Entries::const_iterator entry, bool liveOnly) {
  const auto end = entries().end();
  while (liveOnly && entry != end && entry->second.id.isObjectEraseSataus()) ++entry;
  done_ = entry == end;
  if (done_) return;
  // Copies are kept because the entry may be gone before the next step.
  place_ = entry->first;
  entry_ = entry->second;
}

bool KyDbDictionaryIterator::next() {
  // `upper_bound` finds what follows the old place even if the entry there was removed. The result
  // is true at the end as well, so loops must ask `done`.
  if (!done_) standOn(entries().upper_bound(place_), true);
  return true;
}

bool KyDbDictionaryIterator::setPosition(KyDbObjectId id) {
  standOn(findObject(entries(), id), false);
  return !done_;
}
