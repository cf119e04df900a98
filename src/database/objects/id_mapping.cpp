#include "database/objects/id_mapping.h"

#include <algorithm>
#include <utility>

#include "database/drawing/database.h"
#include "database/runtime/globals.h"
#include "database/values/memory_filer.h"

namespace {

template <class Mapping>
bool translateReferences(KyDbObjectId copy, const Mapping& mapping) {
  const QvIdListDirectWriteObject directWrite(copy);
  KyDbObject* object = directWrite.GetObjectA();
  if (!object) return false;
  KyDbDeepCloneFiler filer;
  object->dwgOut(&filer);
  if (!filer.replaceId(mapping)) return false;
  filer.seek(0, 0);
  object->dwgIn(&filer);
  return true;
}

}  // namespace

const KyDbCloneIdEntry* KyDbCloneIdMapping::find(KyDbObjectId source) const {
  const auto entry = entries_.find(source);
  return entry == entries_.end() ? nullptr : &entry->second;
}

void KyDbCloneIdMapping::add(KyDbCloneIdEntry entry) {
  const KyDbObjectId source = entry.source;
  entries_.try_emplace(source, std::move(entry));
}

void KyDbCloneIdMapping::cloneReferences(KyDbDwgFilerImplement& filer) {
  const size_t known = waiting_.size();
  for (KyDbObjectId id; filer.getNextDeepCloneObject(id);) waiting_.push_back(id);
  std::reverse(waiting_.begin() + known, waiting_.end());
  if (working_) return;

  const Scoped working(working_, true);
  while (!waiting_.empty()) {
    const KyDbObjectId id = waiting_.back();
    waiting_.pop_back();
    if (contains(id)) continue;
    const KyDbObjectPointer<KyDbObject> source(id);
    if (!source) continue;
    KyDbObject* clone = nullptr;
    source->deepClone(clone, *this);
    // One that stands in no drawing yet stays in its entry.
    if (clone) clone->close();
  }
}

bool KyDbCloneIdMapping::translate(KyDbObjectId copy) const { return translateReferences(copy, *this); }

KyDbIdMapping::~KyDbIdMapping() {
  if (!destination_) return;
  ChangeRecorder& recorder = destination_->GetInteriorData()->recorder();
  const bool recording = recorder.setRecording(false);
  for (const auto& [key, pair] : pairs_) translateReferences(pair.value(), *this);
  recorder.setRecording(recording);
}

Kyad::ErrorStatus KyDbIdMapping::assign(const KyDbIdPair& pair) {
  return pairs_.emplace(pair.key(), pair).second ? Kyad::eOk : Kyad::eInvalidInput;
}

bool KyDbIdMapping::compute(KyDbIdPair& pair) const {
  const auto found = pairs_.find(pair.key());
  if (found == pairs_.end()) return false;
  pair = found->second;
  return true;
}

bool KyDbIdMapping::change(const KyDbIdPair& pair) {
  const auto found = pairs_.find(pair.key());
  if (found == pairs_.end()) return false;
  found->second = pair;
  return true;
}

bool KyDbIdMapping::del(KyDbObjectId key) { return pairs_.erase(key) > 0; }

KyDbObjectId KyDbIdMapping::getValue(KyDbObjectId key) const {
  const auto found = pairs_.find(key);
  return found == pairs_.end() ? KyDbObjectId() : found->second.value();
}

Kyad::ErrorStatus KyDbIdMapping::destDb(KyDbDatabase*& database) const {
  database = destination_;
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbIdMapping::setDestDb(KyDbDatabase* database) {
  destination_ = database;
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbIdMapping::origDb(KyDbDatabase*& database) const {
  database = source_;
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbIdMapping::setOrigDb(KyDbDatabase* database) {
  source_ = database;
  return Kyad::eOk;
}

bool KyDbIdMappingIter::getMap(KyDbIdPair& pair) const {
  if (done()) return false;
  pair = place_->second;
  return true;
}

bool KyDbIdMappingIter::next() {
  if (!done()) ++place_;
  return true;
}
