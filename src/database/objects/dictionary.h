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
  // By key without letter case, and equal keys in the order in which they came: each entry has a number.
  using Entries = std::map<std::pair<std::string, uint64_t>, Entry>;

  Entries entries;
  uint64_t nextNumber = 0;
  uint64_t changes = 0;  // how often entries came or went
  KyDb::DuplicateRecordCloning mergeStyle = KyDb::kDrcNotApplicable;
  bool isTreatElementsAsHard = false;

  void add(const QvStringA& key, KyDbObjectId id);
  void remove(Entries::const_iterator entry);
  void removeAll();
  // The largest number that follows the prefix in any key, or 0. Here letter case counts.
  int32_t largestNumberAfter(const QvStringA& prefix) const;
  Entries::const_iterator find(const QvStringA& key, bool liveOnly) const;
  // The first key that leads to the object; empty when none does. Made for many questions between two
  // changes.
  QvStringA keyOf(KyDbObjectId id) const;
  void fields(QvFields& f);

 private:
  // The last answer of `largestNumberAfter`, kept up to date.
  struct Largest {
    QvStringA prefix;
    int32_t number;
  };
  mutable std::optional<Largest> largest_;
  mutable std::unordered_map<KyDbObjectId, QvStringA> keys_;
  mutable uint64_t keysAt_ = 0;  // the number of changes when these were right
};

// Finds objects by text keys, in any letter case. Several entries may have one key: the first live one is
// found. An entry whose object is erased stays, and counts again when the object comes back.
class KyDbDictionary : public KyDbObject {
 public:
  KY_RUNTIME_CLASS(KyDbDictionary)
  KyDbDictionary();

  // eKeyNotFound, and the output untouched, when there is no such entry.
  Kyad::ErrorStatus getAt(const QvStringA& key, KyDbObjectId& id, bool openErased = false) const;
  // eKeyNotFound for every failure: also when the object can't be opened or is no T.
  template <class T>
  Kyad::ErrorStatus getAt(const QvStringA& key, T*& object, KyDb::OpenMode mode = KyDb::kForRead) const {
    KyDbObjectId id;
    getAt(key, id);
    return openAs(object, id, mode) == Kyad::eOk ? Kyad::eOk : Kyad::eKeyNotFound;
  }
  bool has(const QvStringA& key, bool liveOnly = true) const;
  // Erased objects too. Hands out the first key that leads to the object.
  bool has(KyDbObjectId id, QvStringA* key = nullptr) const;
  int32_t getSize() const;  // live entries
  // The caller deletes it.
  [[nodiscard]] KyDbDictionaryIterator* newIterator() const;

  // The drawing owns the object from then on and leaves it open for write. An entry that has the key already
  // stays, and is found first. Without a key one is generated. eAlreadyInDatabase for an object that stands
  // in a drawing, eNoDatabase when the dictionary doesn't.
  Kyad::ErrorStatus setAt(const QvStringA& key, KyDbObject* object, KyDbObjectId& id);
  // The object stays in the drawing. eInvalidInput when there is no such entry; by key it has to be live.
  Kyad::ErrorStatus remove(const QvStringA& key);
  Kyad::ErrorStatus remove(const QvStringA& key, KyDbObjectId& id);
  Kyad::ErrorStatus remove(KyDbObjectId id);
  void removeAll();
  // A new key that is empty or begins with "*" is replaced by a generated one. eInvalidInput when no live
  // entry has the old key.
  Kyad::ErrorStatus setName(const QvStringA& oldKey, const QvStringA& newKey);

  // `wanted` itself when it is given, free and not a bare prefix such as "*U". Otherwise the prefix, "*UQV"
  // when null, with a number that makes it free: the next one of the caller's counter, or one more than the
  // largest in use.
  QvStringA createAnonymityName(const char* prefix = nullptr, int32_t* counter = nullptr,
                                const char* wanted = nullptr) const;

  // Kept for those who ask; nothing here goes by them.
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
  // Entries are known to undo alone. Copies are empty, and files keep the objects with the keys.
  void familyFields(QvFields& f) override;
};

// Stands on one live entry, in the order of the keys. Entries may come and go meanwhile, and so may the
// dictionary itself.
class KyDbDictionaryIterator : public KyRxObject {
 public:
  KY_ABSTRACT_CLASS(KyDbDictionaryIterator)
  explicit KyDbDictionaryIterator(const KyDbDictionary& dictionary);

  bool done() const { return done_; }
  bool next();
  // The key, valid until the iterator moves; null at the end.
  const char* name() const { return done_ ? nullptr : entry_.key.c_str(); }
  KyDbObjectId objectId() const { return done_ ? KyDbObjectId() : entry_.id; }
  // eAtEnd, the status of the open, or eWrongClass.
  template <class T>
  Kyad::ErrorStatus getObject(T*& object, KyDb::OpenMode mode = KyDb::kForRead) const {
    return done_ ? Kyad::eAtEnd : openAs(object, entry_.id, mode);
  }
  // Also to an erased object. False, and the iterator done, when the dictionary doesn't hold it.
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

// What `newIterator` hands out.
class KyDbDictionaryIteratorImp final : public KyDbDictionaryIterator {
 public:
  KY_ABSTRACT_CLASS(KyDbDictionaryIteratorImp)
  using KyDbDictionaryIterator::KyDbDictionaryIterator;
};

namespace Qv {

// Entries of the target that the source lacks stay. False when nothing could be copied.
bool copyExtensionDictionary(const KyDbObject* source, KyDbObject* target);
bool copyExtensionDictionaryFun(const KyDbDictionary* source, KyDbDictionary* target);

}  // namespace Qv
