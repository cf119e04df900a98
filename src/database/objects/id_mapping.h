#pragma once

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

// What a copy between drawings is for.
enum DeepCloneType : int32_t { kNoClone = 0, kInsertClone = 6, kWblockClone = 7, kMergeClone = 12 };
enum DuplicateRecordCloning : int32_t { kDrcNotApplicable = 0 };

}  // namespace KyDb

// One copying operation between two drawings.
struct KyDbCloneContext {
  KyDbDatabase* destination = nullptr;
  KyDbDatabase* source = nullptr;
  KyDb::DeepCloneType type = KyDb::kNoClone;
  KyDbDatabaseInsertResult* result = nullptr;
};

struct KyDbCloneIdEntry {
  KyDbObjectId source;
  KyDbObjectId clone;  // null until the copy stands in a drawing; then references to the source go here
  KyDbObjectPointerBase<KyDbObject> object;  // the copy, while it stands in none
  bool isCopy = false;                       // `clone` was made for the source, and wasn't there before

  void placeAt(KyDbObjectId copy) {
    clone = copy;
    isCopy = !copy.isNull();
  }
  // The destination has an object that serves as well.
  void replaceBy(KyDbObjectId present) {
    object.reset();
    clone = present;
  }
};

// What was copied to where, while objects copy themselves and all that they refer to. Copies that never got
// into a drawing are deleted with it.
class KyDbCloneIdMapping {
 public:
  explicit KyDbCloneIdMapping(const KyDbCloneContext& context) : context(context) {}

  const KyDbCloneContext context;
  bool contains(KyDbObjectId source) const { return index_.contains(source); }
  KyDbCloneIdEntry* find(KyDbObjectId source) const;
  // In the order in which they came. They never move.
  std::deque<KyDbCloneIdEntry>& entries() { return entries_; }
  // Leaves an entry alone that is there already.
  void add(KyDbCloneIdEntry entry);
  // Room for so many more.
  void reserve(size_t count);
  // The source can be copied again. Its entry stays, but isn't found any more.
  void forget(KyDbObjectId source) { index_.erase(source); }
  // One more copy of any object, which waits in its entry; null for a class that makes none.
  KyDbCloneIdEntry* cloneAnew(const KyDbObject& source);

  // The last step of every `deepClone`: copies what the filed values and the extended data of an object refer
  // to and isn't copied yet; no entity, since those come with their block, and nothing erased. Only the
  // outermost call works, so that long chains of references need no deep recursion; the order is the same.
  void cloneReferences(const KyDbObject& object, KyDbDwgFilerImplement& filer);

  // What stands for an id in a copy: that of its copy, else null for one that leads out of the destination.
  KyDbObjectId translated(KyDbObjectId id) const;
  // Makes the references of a copy lead to other copies, those in its extended data and its extension
  // dictionary too. False when none changed.
  bool translate(KyDbObjectId copy) const;

  // Where copied entities go, open for write, and the block that they come from.
  KyDbBlockTableRecord* destinationBlock = nullptr;
  KyDbObjectId destinationBlockId;
  KyDbObjectId sourceOwnerId;
  // What the destination has already in place of a table's record, whose own references then don't count;
  // null for none.
  std::function<KyDbObjectId(const KyDbObject&)> namesakeOf = [](const KyDbObject&) {
    return KyDbObjectId();
  };
  // Blocks that were copied without their entities.
  std::set<KyDbObjectId> reachedBlocks;

 private:
  bool isForeign(const KyDbObject* object) const;

  std::deque<KyDbCloneIdEntry> entries_;
  std::unordered_map<KyDbObjectId, KyDbCloneIdEntry*> index_;
  std::vector<KyDbObjectId> waiting_;  // references, the next one last
  bool working_ = false;
};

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

// A map from objects to their copies for programs that copy by themselves. When it ends, the references of
// all copies are translated, provided that it was told the drawing they stand in.
class KyDbIdMapping : public KyRxObject {
 public:
  KY_RUNTIME_CLASS(KyDbIdMapping)
  KyDbIdMapping() = default;
  KyDbIdMapping(const KyDbIdMapping&) = delete;
  KyDbIdMapping& operator=(const KyDbIdMapping&) = delete;
  ~KyDbIdMapping() override;

  // eInvalidInput, and nothing changed, when the key is mapped already.
  virtual Kyad::ErrorStatus assign(const KyDbIdPair& pair);
  // Fills in the pair of the same key; false when there is none. So do `change`, which replaces it, and
  // `del`.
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
  KyDb::DuplicateRecordCloning duplicateRecordCloning() const { return KyDb::kDrcNotApplicable; }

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
