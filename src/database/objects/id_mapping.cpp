/*
 * Copies what a copied object refers to, and later makes the copies refer to each other.
 * `cloneReferences` gathers ids in `waiting_` and calls `deepClone` for those without an entry,
 * which leads back to `cloneReferences` until nothing is left. When the copies have their places,
 * `translate` replaces the ids in a copy's filed values, then those in its chains and in the
 * dictionaries below it. `KyDbIdMapping` keeps pairs for outside callers and shares only the step
 * for filed values, which its destructor runs.
 */
#include "database/objects/id_mapping.h"

#include <algorithm>
#include <utility>

#include "database/drawing/database.h"
#include "database/objects/dictionary.h"
#include "database/objects/entity.h"
#include "database/objects/writable.h"
#include "database/objects/xrecord.h"
#include "database/values/memory_filer.h"
#include "foundation/scoped.h"

namespace {

// Writes the object to a filer in memory, replaces the ids there and reads it back, so no
// knowledge of the object's class is needed. When `replaceId` answers false, the object isn't read
// back.
template <class Mapping>
bool translateReferences(KyDbObjectId copy, const Mapping& mapping) {
  const QvIdListDirectWriteObject directWrite(copy);
  KyDbObject* object = directWrite.GetObjectA();
  if (!object) return false;
  KyDbDeepCloneFiler filer;
  object->dwgOut(&filer);
  if (!filer.replaceId(mapping)) return false;
  // Reading has to begin at the first value, not behind the last one written.
  filer.seek(0, 0);
  object->dwgIn(&filer);
  return true;
}

// Calls `change` with each id of a chain, be it an entity name or an id under a group code.
template <class Change>
void eachId(const resbuf* chain, Change change) {
  for (auto* node = const_cast<resbuf*>(chain); node; node = node->next) {
    const QvNodeValue kind = qvNodeValue(node->type);
    KyDbObjectId id;
    if (kind == QvNodeValue::kName) Qv::kydbGetObjectId(id, node->value.name);
    if (kind == QvNodeValue::kId) id.setFromOldId(node->value.id.word);
    const KyDbObjectId before = id;
    if (!id.isNull()) change(id);
    // Only an id that `change` has altered is written back. A callback that takes its id by value
    // therefore leaves the chain as it was.
    if (id == before) continue;
    if (kind == QvNodeValue::kName) Qv::kydbGetAdsName(node->value.name, id);
    if (kind == QvNodeValue::kId) node->value.id = {id.asOldId(), 0};
  }
}

// Calls `change` with each id in the object's extended data, and with each one that an xrecord holds.
template <class Change>
void eachIdInChains(const KyDbObject& object, Change change) {
  if (const QvExtendedData* data = object.GetInnerExData()) {
    for (const auto& [application, chain] : *data) eachId(chain.get(), change);
  }
  if (const auto* xrecord = KyDbXrecord::cast(&object)) eachId(xrecord->GetInnerData(), change);
}

}  // namespace

KyDbCloneIdEntry* KyDbCloneIdMapping::find(KyDbObjectId source) const {
  const auto entry = index_.find(source);
  return entry == index_.end() ? nullptr : entry->second;
}

void KyDbCloneIdMapping::add(KyDbCloneIdEntry entry) {
  // The place in the index is taken first, so a second entry for the same source never gets into
  // `entries_`. The index holds pointers, which stay valid because a deque doesn't move its
  // elements when it grows at the end.
  const auto [place, isNew] = index_.try_emplace(entry.source);
  if (isNew) place->second = &entries_.emplace_back(std::move(entry));
}

void KyDbCloneIdMapping::reserve(size_t count) {
  if (count > index_.size()) index_.reserve(index_.size() + count);
}

KyDbCloneIdEntry* KyDbCloneIdMapping::cloneAnew(const KyDbObject& source) {
  // Without this, `add` would drop the new entry and `find` would answer the old one.
  forget(source.objectId());
  KyDbObject* copy = nullptr;
  // Naming the base class calls its version of `deepClone`, even where the class of the source
  // overrides it.
  source.KyDbObject::deepClone(copy, *this);
  return find(source.objectId());
}

bool KyDbCloneIdMapping::isForeign(const KyDbObject* object) const {
  // The destination can itself be the object, and then it isn't foreign. Null counts as foreign.
  return !object || (object != context.destination && object->database() != context.destination);
}

void KyDbCloneIdMapping::cloneReferences(const KyDbObject& object, KyDbDwgFilerImplement& filer) {
  const size_t known = waiting_.size();
  for (KyDbObjectId id; filer.getNextDeepCloneObject(id);) {
    if (!id.isNull()) waiting_.push_back(id);
  }
  eachIdInChains(object, [this](KyDbObjectId id) { waiting_.push_back(id); });
  // The next id is taken from the back. If A waits and the object refers to B and C, the list
  // becomes A, C, B: B comes first with all it leads to, then C, then A.
  std::reverse(waiting_.begin() + known, waiting_.end());
  if (working_) return;

  const Scoped working(working_, true);
  while (!waiting_.empty()) {
    const KyDbObjectId id = waiting_.back();
    waiting_.pop_back();
    // An object that is reached twice, or through a circle of references, has its entry by then
    // and isn't copied again.
    const KyDbObject* source = contains(id) ? nullptr : peekLive<KyDbObject>(id);
    if (!source || KyDbEntity::cast(source)) continue;
    // Between two drawings, what is in the destination already needs no copy. Within one drawing
    // this test would leave out everything.
    if (context.source != context.destination && !isForeign(source)) continue;
    KyDbObject* clone = nullptr;
    source->deepClone(clone, *this);
    // Copied records wait in their entries, and for them this does nothing.
    if (clone) clone->close();
  }
}

KyDbObjectId KyDbCloneIdMapping::translated(KyDbObjectId id) const {
  // Filers can't tell an id from any other 64-bit number. Those that are no id stay as they are.
  if (!id.record()) return id;
  if (const KyDbCloneIdEntry* entry = find(id)) return entry->clone;
  // Within one drawing, an id without an entry stays, since the original can still be referred to.
  return context.source != context.destination && isForeign(id.peek()) ? KyDbObjectId() : id;
}

bool KyDbCloneIdMapping::translate(KyDbObjectId copy) const {
  bool changed = translateReferences(copy, *this);
  std::vector<KyDbObjectId> inDictionary;
  // `inDictionary` takes the place of recursion through nested dictionaries.
  for (const KyDbObject* object = copy.peek(); object;) {
    eachIdInChains(*object, [&](KyDbObjectId& id) {
      const KyDbObjectId before = std::exchange(id, translated(id));
      changed |= id != before;
    });
    if (object->extensionDictionary().isValid()) inDictionary.push_back(object->extensionDictionary());
    if (const auto* dictionary = KyDbDictionary::cast(object)) {
      for (KyDbDictionaryIterator entry(*dictionary); !entry.done(); entry.next())
        inDictionary.push_back(entry.objectId());
    }
    if (inDictionary.empty()) break;
    object = inDictionary.back().peek();
    inDictionary.pop_back();
  }
  return changed;
}

KyDbIdMapping::~KyDbIdMapping() {
  if (!imp_.destination) return;
  ChangeRecorder& recorder = imp_.destination->GetInteriorData()->recorder();
  // The translation stays out of the recorder, which afterwards gets its former state back.
  const bool recording = recorder.setRecording(false);
  for (const auto& [key, pair] : imp_.pairs) translateReferences(pair.value(), *this);
  recorder.setRecording(recording);
}

Kyad::ErrorStatus KyDbIdMapping::assign(const KyDbIdPair& pair) {
  return imp_.pairs.emplace(pair.key(), pair).second ? Kyad::eOk : Kyad::eInvalidInput;
}

bool KyDbIdMapping::compute(KyDbIdPair& pair) const {
  const auto found = imp_.pairs.find(pair.key());
  if (found == imp_.pairs.end()) return false;
  pair = found->second;
  return true;
}

bool KyDbIdMapping::change(const KyDbIdPair& pair) {
  const auto found = imp_.pairs.find(pair.key());
  if (found == imp_.pairs.end()) return false;
  found->second = pair;
  return true;
}

bool KyDbIdMapping::del(KyDbObjectId key) { return imp_.pairs.erase(key) > 0; }

KyDbObjectId KyDbIdMapping::getValue(KyDbObjectId key) const {
  const auto found = imp_.pairs.find(key);
  // Null also when the pair itself holds a null value; `compute` tells the two cases apart.
  return found == imp_.pairs.end() ? KyDbObjectId() : found->second.value();
}

Kyad::ErrorStatus KyDbIdMapping::destDb(KyDbDatabase*& database) const {
  database = imp_.destination;
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbIdMapping::setDestDb(KyDbDatabase* database) {
  imp_.destination = database;
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbIdMapping::origDb(KyDbDatabase*& database) const {
  database = imp_.source;
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbIdMapping::setOrigDb(KyDbDatabase* database) {
  imp_.source = database;
  return Kyad::eOk;
}

// The iterator stands in the mapping's own pairs, so the mapping must outlive it, and the pair at
// which it stands must not be removed.
bool KyDbIdMappingIter::getMap(KyDbIdPair& pair) const {
  if (done()) return false;
  pair = imp_.place->second;
  return true;
}

bool KyDbIdMappingIter::next() {
  if (!done()) ++imp_.place;
  // True at the end too, so a loop has to ask `done`.
  return true;
}
