#pragma once

// Copying objects together with all that they refer to, and making the copies refer to each other.
//
// `KyDbCloneIdMapping` accompanies one operation of the engine, see database/drawing/drawing_copy.h. It has
// an entry for each object that was reached. `deepClone` copies an object and enters it, and the mapping then
// does the same for all objects that the copied one refers to. An entry is in one of three states:
//
//   `object` is set  the copy exists but isn't in a drawing yet; the mapping owns it
//   `clone` is set   the copy is in the destination, or the destination had an object that serves as well
//   both are null    there is no copy, and references to the source become null
//
// When every copy has its place, `translate` replaces the ids in each of them.
//
// `KyDbIdMapping` is a plain map for outside programs that copy by themselves.

#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <set>
#include <unordered_map>
#include <vector>

#include "database/ids/object_id.h"
#include "database/objects/object_pointer.h"
#include "database/runtime/runtime_class.h"
#include "database/runtime/status.h"

class KyDbBlockTableRecord;
class KyDbDatabase;
class KyDbDwgFilerImplement;
struct KyDbDatabaseInsertResult;

namespace KyDb {

// Which operation copies: `insert`, `wblock` or `Marge` of `KyDbDatabase`.
enum DeepCloneType : int32_t { kNoClone = 0, kInsertClone = 6, kWblockClone = 7, kMergeClone = 12 };
enum DuplicateRecordCloning : int32_t { kNoMergeStyle = 0 };

}  // namespace KyDb

// One copying operation between two drawings.
struct KyDbCloneContext {
  KyDbDatabase* destination = nullptr;
  KyDbDatabase* source = nullptr;
  KyDb::DeepCloneType type = KyDb::kNoClone;
  KyDbDatabaseInsertResult* result = nullptr;
};

// One object that was reached, and what stands for it in the destination.
struct KyDbCloneIdEntry {
  KyDbObjectId source;
  KyDbObjectId clone;                        // where references to the source lead in copies
  KyDbObjectPointerBase<KyDbObject> object;  // the copy, until it gets a place in the destination
  bool isCopy = false;                       // whether `clone` is a copy of the source

  void placeAt(KyDbObjectId copy) {
    clone = copy;
    isCopy = !copy.isNull();
  }
  // Deletes the copy, because the destination has an object that serves as well.
  void replaceBy(KyDbObjectId present) {
    object.reset();
    clone = present;
  }
};

// The entries of one copying operation. Copies that have got no place by its end are deleted with it.
class KyDbCloneIdMapping {
 public:
  explicit KyDbCloneIdMapping(const KyDbCloneContext& context) : context(context) {}

  const KyDbCloneContext context;
  bool contains(KyDbObjectId source) const { return index_.contains(source); }
  KyDbCloneIdEntry* find(KyDbObjectId source) const;
  // All entries, in the order in which they came. Their addresses never change.
  std::deque<KyDbCloneIdEntry>& entries() { return entries_; }
  // Does nothing when the source has an entry already.
  void add(KyDbCloneIdEntry entry);
  // Makes room for so many more entries.
  void reserve(size_t count);
  // Lets the source be copied again. Its entry stays among `entries`, but `find` doesn't find it any more.
  void forget(KyDbObjectId source) { index_.erase(source); }
  // Copies an object even if it was copied before, and answers the new entry. Null for a class that makes no
  // objects.
  KyDbCloneIdEntry* cloneAnew(const KyDbObject& source);

  // The last step of every `deepClone`: copies what the object refers to, in the values that the filer holds
  // and in its extended data. Left out are objects that have an entry, erased ones, and entities, which come
  // with their block.
  //
  // A call from within another one only adds to a list, on which the outermost call works. So a long chain of
  // references needs no deep recursion. The order is the same as with recursion.
  void cloneReferences(const KyDbObject& object, KyDbDwgFilerImplement& filer);

  // The id that replaces `id` in a copy. Where it has an entry, that is `clone`. Otherwise an id of the
  // destination stays, and one of another drawing becomes null.
  KyDbObjectId translated(KyDbObjectId id) const;
  // Translates all ids in a copy, also those in its extended data and in its extension dictionary. False when
  // none changed.
  bool translate(KyDbObjectId copy) const;

  // The block to which copied entities go, which is open for write, and the one from which they come if it is
  // copied as a whole.
  KyDbBlockTableRecord* destinationBlock = nullptr;
  KyDbObjectId sourceOwnerId;
  // Finds the record of the destination that is to be used instead of a copy of the given one; null when it
  // has to be copied. What a record refers to that isn't copied doesn't count as reached.
  std::function<KyDbObjectId(const KyDbObject&)> namesakeOf = [](const KyDbObject&) {
    return KyDbObjectId();
  };
  // Blocks whose copies still lack their entities.
  std::set<KyDbObjectId> reachedBlocks;

 private:
  bool isForeign(const KyDbObject* object) const;

  std::deque<KyDbCloneIdEntry> entries_;
  std::unordered_map<KyDbObjectId, KyDbCloneIdEntry*> index_;
  std::vector<KyDbObjectId> waiting_;  // ids that `cloneReferences` still has to copy, the next one last
  bool working_ = false;               // whether a call of `cloneReferences` is at work on them
};

// An object and its copy, as `KyDbIdMapping` keeps them. The engine doesn't go by the switches.
class KyDbIdPair {
 public:
  KyDbIdPair() = default;
  KyDbIdPair(KyDbObjectId key, KyDbObjectId value, bool isCloned, bool isPrimary, bool isOwnerXlated)
      : key_(key), value_(value), cloned_(isCloned), primary_(isPrimary), ownerTranslated_(isOwnerXlated) {}

  KyDbObjectId key() const { return key_; }
  void setKey(KyDbObjectId key) { key_ = key; }
  KyDbObjectId value() const { return value_; }
  void setValue(KyDbObjectId value) { value_ = value; }
  bool isCloned() const { return cloned_; }
  void setIsCloned(bool cloned) { cloned_ = cloned; }
  bool isPrimary() const { return primary_; }
  void setIsPrimary(bool primary) { primary_ = primary; }
  bool isOwnerXlated() const { return ownerTranslated_; }
  void setIsOwnerXlated(bool translated) { ownerTranslated_ = translated; }

 private:
  KyDbObjectId key_, value_;
  bool cloned_ = true, primary_ = true, ownerTranslated_ = true;
};

struct KyDbImpIdMapping {
  using Pairs = std::map<KyDbObjectId, KyDbIdPair>;
  Pairs pairs;
  KyDbDatabase* destination = nullptr;
  KyDbDatabase* source = nullptr;
  std::set<KyDbObjectId> needLastReplace;
};

struct KyDbImpIdMappingIter {
  const KyDbImpIdMapping::Pairs& pairs;
  KyDbImpIdMapping::Pairs::const_iterator place = pairs.begin();
};

// A map from objects to their copies, for outside programs that copy by themselves. Its destructor translates
// the references of all copies, if `setDestDb` has said in which drawing they are.
class KyDbIdMapping : public KyRxObject {
 public:
  KY_RUNTIME_CLASS(KyDbIdMapping)
  KyDbIdMapping() = default;
  KyDbIdMapping(const KyDbIdMapping&) = delete;
  KyDbIdMapping& operator=(const KyDbIdMapping&) = delete;
  ~KyDbIdMapping() override;

  // eInvalidInput, and nothing changed, when the key is mapped already.
  virtual Kyad::ErrorStatus assign(const KyDbIdPair& pair);
  // `compute` completes a pair that has only its key, `change` replaces the pair with the same key, and `del`
  // removes one. False when there is none.
  virtual bool compute(KyDbIdPair& pair) const;
  virtual bool change(const KyDbIdPair& pair);
  virtual bool del(KyDbObjectId key);
  virtual KyDbObjectId getValue(KyDbObjectId key) const;
  virtual Kyad::ErrorStatus copyFrom(const KyRxObject*) { return Kyad::eUnsupported; }

  Kyad::ErrorStatus destDb(KyDbDatabase*& database) const;
  Kyad::ErrorStatus setDestDb(KyDbDatabase* database);
  Kyad::ErrorStatus origDb(KyDbDatabase*& database) const;
  Kyad::ErrorStatus setOrigDb(KyDbDatabase* database);
  bool isSameDatabse() const { return imp_.destination == imp_.source; }
  KyDb::DeepCloneType deepCloneContext() const { return KyDb::kNoClone; }
  KyDb::DuplicateRecordCloning duplicateRecordCloning() const { return KyDb::kNoMergeStyle; }

  void addNeedLastReplaceId(KyDbObjectId id) { imp_.needLastReplace.insert(id); }
  const std::set<KyDbObjectId>& getNeedLastReplaceId() const { return imp_.needLastReplace; }

 private:
  friend class KyDbIdMappingIter;
  KyDbImpIdMapping imp_;
};

// Walks a mapping in the order of its keys.
class KyDbIdMappingIter : public KyRxObject {
 public:
  explicit KyDbIdMappingIter(const KyDbIdMapping& mapping) : imp_{mapping.imp_.pairs} {}

  virtual Kyad::ErrorStatus iterateOn(const KyDbIdMapping&) { return Kyad::eUnsupported; }
  virtual void start() { imp_.place = imp_.pairs.begin(); }
  // False at the end.
  virtual bool getMap(KyDbIdPair& pair) const;
  virtual bool next();
  virtual bool done() const { return imp_.place == imp_.pairs.end(); }

 private:
  KyDbImpIdMappingIter imp_;
};
