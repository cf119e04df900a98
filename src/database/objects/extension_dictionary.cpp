/*
 * Makes, empties and copies the dictionary that an object has as its extension dictionary.
 * `copyDictionary` and `copyExtensionDictionary` both peek at the source's entries, see to it that
 * the target has a dictionary, and pass the two to `copyExtensionDictionaryFun`. That one walks
 * the entries, and `copyEntry` calls it again for a nested dictionary, so a tree is copied depth
 * first. `copyDictionary` empties the target before, while `copyExtensionDictionary` adds to what
 * is there.
 */
#include "database/drawing/database.h"
#include "database/objects/dictionary.h"
#include "database/objects/writable.h"
#include "database/objects/xrecord.h"
#include "database/runtime/class_list.h"

namespace {

// Copies an entry of an extension dictionary, if it is an xrecord, a dictionary or a clipping boundary. All
// others are left out.
void copyEntry(const QvStringA& key, const KyDbObject& source, KyDbDictionary& target) {
  const KyRxClass* itsClass = source.isA();
  const bool isRecord = itsClass == KyDbXrecord::desc();
  const bool isDictionary = itsClass == KyDbDictionary::desc();
  if (!isRecord && !isDictionary && itsClass != Qv::ClassDictionaryAt("KyDbSpatialFilter")) return;

  KyDbObjectId id;
  KyDbObjectPointerBase<KyDbObject> copy;
  // An entry that the target has under this key keeps its id and only gets new contents. If it is
  // of another class, it stays untouched. A clipping boundary that is there already isn't copied
  // again.
  if (target.getAt(key, id, true) != Kyad::eOk) {
    copy = KyDbObjectPointerBase<KyDbObject>(source.clone());
    if (target.setAt(key, copy.object(), id) != Kyad::eOk) return;
  } else if (isRecord || isDictionary) {
    copy = KyDbObjectPointer<KyDbObject>(id, KyDb::kForWrite, true);
    if (!copy || copy->isA() != itsClass) return;
    copy->erase(false);
  }

  // `clone` copies neither the values of an xrecord nor the entries of a dictionary.
  if (isRecord) {
    // The chain is duplicated, so that the two records don't share nodes.
    const resbuf* values = static_cast<const KyDbXrecord&>(source).GetInnerData();
    static_cast<KyDbXrecord&>(*copy).SetInnerData(Qv::DuplicateResBuf(values));
  }
  if (isDictionary) {
    Qv::copyExtensionDictionaryFun(&static_cast<const KyDbDictionary&>(source),
                                   &static_cast<KyDbDictionary&>(*copy));
  }
}

// The extension dictionary of an object, for looking only; null when there is none or it was erased.
const KyDbDictionary* peekDictionary(const KyDbObjectImp& object) {
  const KyDbObjectId id = object.extensionDictionary();
  return peekLive<KyDbDictionary>(id);
}

// The target must have its extension dictionary by now, so both callers run
// `createExtensionDictionary` first.
bool copyEntries(const KyDbDictionary& source, const KyDbObjectImp& target) {
  const KyDbObjectPointer<KyDbDictionary> copy(target.extensionDictionary(), KyDb::kForWrite);
  return Qv::copyExtensionDictionaryFun(&source, copy.object());
}

}  // namespace

KyDbObjectId KyDbObject::extensionDictionary() const { return imp_->extensionDictionary(); }

Kyad::ErrorStatus KyDbObject::createExtensionDictionary() {
  assertWriteEnabled();
  return imp_->createExtensionDictionary();
}

Kyad::ErrorStatus KyDbObjectImp::createExtensionDictionary(KyDbHandle* handle) {
  if (extensionDictionary().isValid()) {
    qvRevive(extensionDictionary());
    return Kyad::eOk;
  }
  // Only a database can give the new dictionary its id.
  if (!database_) return Kyad::eNoDatabase;
  const KyDbObjectPointerBase<KyDbDictionary> dictionary(new KyDbDictionary);
  KyDbObjectId id;
  const Kyad::ErrorStatus status =
      database_->GetInteriorData()->addKyDbObject(id, dictionary.object(), handle);
  if (status != Kyad::eOk) return status;
  // Set only after the database has taken the dictionary, so a failure before leaves the object
  // without one.
  setExtensionDictionary(id);
  return dictionary->setOwnerId(objectId(), database_);
}

bool KyDbObjectImp::clearDictionary() {
  if (!has(kExtensionDictionary)) return true;
  const KyDbObjectPointer<KyDbDictionary> dictionary(extensionDictionary(), KyDb::kForWrite, true);
  if (!dictionary) return false;
  dictionary->removeAll();
  return true;
}

bool KyDbObjectImp::copyDictionary(const KyDbObjectImp& source) {
  if (&source == this) return true;
  const KyDbDictionary* entries = peekDictionary(source);
  // An erased dictionary counts as an empty one: the target is emptied and the answer is true.
  // When the source has none at all, the target stays as it is.
  if (!entries && !source.extensionDictionary().isObjectEraseSataus()) return false;
  if (!clearDictionary()) return false;
  // Leaves before `createExtensionDictionary`, so an empty source doesn't cause a new dictionary
  // in the target.
  if (!entries || entries->getSize() == 0) return true;
  return createExtensionDictionary() == Kyad::eOk && copyEntries(*entries, *this);
}

bool Qv::copyExtensionDictionary(const KyDbObject* source, KyDbObject* target) {
  if (!source || !target || source == target || !source->database() || !target->database()) return false;
  const KyDbDictionary* entries = peekDictionary(*source->imp());
  return entries && target->createExtensionDictionary() == Kyad::eOk && copyEntries(*entries, *target->imp());
}

bool Qv::copyExtensionDictionaryFun(const KyDbDictionary* source, KyDbDictionary* target) {
  if (!source || !target) return false;
  for (KyDbDictionaryIterator entry(*source); !entry.done(); entry.next()) {
    // Only the target and copies that are being filled are open for write. Those must not be copied into
    // themselves.
    const KyDbObject& object = *entry.objectId().peek();
    if (!object.isWriteEnabled()) copyEntry(entry.name(), object, *target);
  }
  // True even if `copyEntry` has left some entries out.
  return true;
}
