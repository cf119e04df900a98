#pragma once

#include <memory>

#include "database/objects/dictionary.h"
#include "database/objects/writable.h"

// Single entries of dictionaries that are known by their ids.

// A live entry goes before an erased one. Null when there is none, or no such dictionary.
inline KyDbObjectId qvFindEntry(KyDbObjectId dictionary, const QvStringA& key) {
  KyDbObjectId id;
  const auto* entries = peekAs<KyDbDictionary>(dictionary);
  if (entries && entries->getAt(key, id) != Kyad::eOk) entries->getAt(key, id, true);
  return id;
}

// The key of an object in the dictionary that owns it; empty when none does.
inline QvStringA qvKeyOf(const KyDbObject& object) {
  const auto* owner = peekAs<KyDbDictionary>(object.ownerId());
  return owner ? owner->getDictionaryImp()->keyOf(object.objectId()) : QvStringA();
}

// Null, and the object deleted, when the dictionary doesn't take it.
inline KyDbObjectId qvAddEntry(KyDbObjectId dictionary, const QvStringA& key,
                               std::unique_ptr<KyDbObject> object) {
  const QvWritable<KyDbDictionary> entries(dictionary);
  const KyDbObjectPointerBase<KyDbObject> held(object.release());
  KyDbObjectId id;
  if (entries) entries->setAt(key, held.object(), id);
  return id;
}

// The entry of that key, brought back if it was erased, or else a new T. Null when it is of another class.
template <class T>
KyDbObjectId qvFindOrAddEntry(KyDbObjectId dictionary, const QvStringA& key) {
  const KyDbObjectId found = qvFindEntry(dictionary, key);
  if (found.isNull()) return qvAddEntry(dictionary, key, std::make_unique<T>());
  return peekAs<T>(found) ? qvRevive(found) : KyDbObjectId();
}
