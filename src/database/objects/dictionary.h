#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <utility>

#include "database/objects/id_mapping.h"
#include "database/objects/object_pointer.h"

class KyDbDictionaryIterator;

struct KyDbDictionaryImp : KyDbObjectImp {
  struct Entry {
    QvStringA key;
    KyDbObjectId id;
  };
  // Sorted by the keys without letter case, and then by a number that each entry gets when it comes. So equal
  // keys stand in the order in which they came.
  using Entries = std::map<std::pair<std::string, uint64_t>, Entry>;

  Entries entries;
  uint64_t nextNumber = 0;
  uint64_t changes = 0;  // rises whenever an entry comes or goes
  KyDb::DuplicateRecordCloning mergeStyle = KyDb::kNoMergeStyle;
  bool isTreatElementsAsHard = false;

  void add(const QvStringA& key, KyDbObjectId id);
  void remove(Entries::const_iterator entry);
  void removeAll();
  // The largest number that follows the prefix in any key, or 0. Unlike elsewhere, letter case counts.
  int32_t largestNumberAfter(const QvStringA& prefix) const;
  // The first entry of that key, or with `liveOnly` that of the live object with the lowest handle: all
  // copies of a shared drawing must mean the same one, also when each has made its own.
  Entries::const_iterator find(const QvStringA& key, bool liveOnly) const;
  // The first key that leads to the object; empty when none does. The first call after a change reads all
  // entries, later ones are fast.
  QvStringA keyOf(KyDbObjectId id) const;
  void fields(QvFields& f);

 private:
  // The last answer of `largestNumberAfter`. Entries that come and go keep it right.
  struct Largest {
    QvStringA prefix;
    int32_t number;
  };
  mutable std::optional<Largest> largest_;
  mutable std::unordered_map<KyDbObjectId, QvStringA> keys_;
  mutable uint64_t keysAt_ = 0;  // the value of `changes` when `keys_` was made
};

// Finds objects by text keys, in any letter case. Several entries may have one key: the first live one is
// found. An entry whose object is erased stays, and counts again when the object comes back.
class KyDbDictionary : public KyDbObject {
 public:
  KY_RUNTIME_CLASS(KyDbDictionary)
  KyDbDictionary();

  // eNoSuchKey, and the output untouched, when there is no such entry.
  Kyad::ErrorStatus getAt(const QvStringA& key, KyDbObjectId& id, bool openErased = false) const;
  // Opens the object. Every failure gives eNoSuchKey, also when the object can't be opened or is no T.
  template <class T>
  Kyad::ErrorStatus getAt(const QvStringA& key, T*& object, KyDb::OpenMode mode = KyDb::kForRead) const {
    KyDbObjectId id;
    getAt(key, id);
    return openAs(object, id, mode) == Kyad::eOk ? Kyad::eOk : Kyad::eNoSuchKey;
  }
  bool has(const QvStringA& key, bool liveOnly = true) const;
  // Whether an entry leads to the object, erased or not. `key` becomes the first such key.
  bool has(KyDbObjectId id, QvStringA* key = nullptr) const;
  int32_t getSize() const;  // live entries
  // The caller deletes it.
  [[nodiscard]] KyDbDictionaryIterator* newIterator() const;

  // Adds an object to the dictionary and to its drawing, which owns it from then on and leaves it open for
  // write. An empty key is replaced by a generated one. If an entry has the key already, it stays and is
  // found first. eAlreadyInDatabase for an object that is in a drawing, eNoDatabase when the dictionary
  // isn't.
  Kyad::ErrorStatus setAt(const QvStringA& key, KyDbObject* object, KyDbObjectId& id);
  // Remove an entry. Its object stays in the drawing. eInvalidInput when there is no such entry. By key only
  // entries of live objects are found.
  Kyad::ErrorStatus remove(const QvStringA& key);
  Kyad::ErrorStatus remove(const QvStringA& key, KyDbObjectId& id);
  Kyad::ErrorStatus remove(KyDbObjectId id);
  void removeAll();
  // Gives an entry a new key. One that is empty or begins with "*" is replaced by a generated key.
  // eInvalidInput when no live entry has the old key.
  Kyad::ErrorStatus setName(const QvStringA& oldKey, const QvStringA& newKey);

  // A key that is free. That is `wanted` if it is given and free, and more than a bare prefix such as "*U".
  // Otherwise it is the prefix ("*UQV" by default) and a number: the next free one of the caller's counter,
  // or without a counter one more than the largest in use.
  QvStringA createAnonymityName(const char* prefix = nullptr, int32_t* counter = nullptr,
                                const char* wanted = nullptr) const;

  // Two settings that are only kept: nothing in the engine goes by them.
  bool isTreatElementsAsHard() const { return getDictionaryImp()->isTreatElementsAsHard; }
  Kyad::ErrorStatus setTreatElementsAsHard(bool hard) {
    return store(getDictionaryImp()->isTreatElementsAsHard, hard);
  }
  KyDb::DuplicateRecordCloning mergeStyle() const { return getDictionaryImp()->mergeStyle; }
  Kyad::ErrorStatus setMergeStyle(KyDb::DuplicateRecordCloning style) {
    return store(getDictionaryImp()->mergeStyle, style);
  }

  KyDbDictionaryImp* getDictionaryImp() const { return static_cast<KyDbDictionaryImp*>(imp()); }

 protected:
  // Files the entries for undo only. A copy of a dictionary is empty, and drawing files store keys and
  // objects apart from the fields.
  void familyFields(QvFields& f) override;
};

// Walks the live entries in the order of their keys. Meanwhile entries may come and go, and even the
// dictionary may be deleted.
class KyDbDictionaryIterator : public KyRxObject {
 public:
  KY_ABSTRACT_CLASS(KyDbDictionaryIterator)
  explicit KyDbDictionaryIterator(const KyDbDictionary& dictionary);

  bool done() const { return done_; }
  bool next();
  // The key, valid until the iterator moves; null at the end.
  const char* name() const { return done_ ? nullptr : entry_.key.c_str(); }
  KyDbObjectId objectId() const { return done_ ? KyDbObjectId() : entry_.id; }
  // Opens the object of the entry. After the last entry the status is eAtEnd.
  template <class T>
  Kyad::ErrorStatus getObject(T*& object, KyDb::OpenMode mode = KyDb::kForRead) const {
    return done_ ? Kyad::eAtEnd : openAs(object, entry_.id, mode);
  }
  // Goes to the entry of an object, erased or not. False, and the iterator done, when the dictionary has
  // none.
  bool setPosition(KyDbObjectId id);

 private:
  using Entries = KyDbDictionaryImp::Entries;
  const Entries& entries() const;  // none when the dictionary is gone
  void standOn(Entries::const_iterator entry, bool liveOnly);

  QvKeptId dictionary_;
  Entries::key_type place_;
  KyDbDictionaryImp::Entry entry_;
  bool done_;
};

// The class of the iterators that `newIterator` makes.
class KyDbDictionaryIteratorImp final : public KyDbDictionaryIterator {
 public:
  KY_ABSTRACT_CLASS(KyDbDictionaryIteratorImp)
  using KyDbDictionaryIterator::KyDbDictionaryIterator;
};

namespace Qv {

// Copy the entries of an extension dictionary, or of any dictionary, to another. Entries of the target that
// the source lacks stay. False when nothing could be copied.
bool copyExtensionDictionary(const KyDbObject* source, KyDbObject* target);
bool copyExtensionDictionaryFun(const KyDbDictionary* source, KyDbDictionary* target);

}  // namespace Qv
