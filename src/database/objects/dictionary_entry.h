#pragma once

#include <memory>

#include "database/objects/dictionary.h"
#include "database/objects/writable.h"

// Finding and adding single entries of a dictionary, given by its id.

// The object of that key: the live one if there is one, else an erased one. Null when there is none, or no
// such dictionary.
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

// Adds an object to a dictionary and answers its id. If the dictionary doesn't take the object, it is
// deleted, and the answer is null.
inline KyDbObjectId qvAddEntry(KyDbObjectId dictionary, const QvStringA& key,
                               std::unique_ptr<KyDbObject> object) {
  const QvWritable<KyDbDictionary> entries(dictionary);
  const KyDbObjectPointerBase<KyDbObject> held(object.release());
  KyDbObjectId id;
  if (entries) entries->setAt(key, held.object(), id);
  return id;
}

// The T of that key, brought back if it was erased. Without an entry of that key a new T is added. Null when
// there is an object of another class.
template <class T>
KyDbObjectId qvFindOrAddEntry(KyDbObjectId dictionary, const QvStringA& key) {
  const KyDbObjectId found = qvFindEntry(dictionary, key);
  if (found.isNull()) return qvAddEntry(dictionary, key, std::make_unique<T>());
  return peekAs<T>(found) ? qvRevive(found) : KyDbObjectId();
}
