#pragma once

#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "database/ids/id_list.h"
#include "database/objects/object_pointer.h"
#include "database/tables/symbol_table.h"
#include "database/values/extents.h"
#include "geometry/basics/kernel_box.h"

class KyDbBlockTableRecordIterator;
class KyDbEntity;
class KyDbEntityImp;

// What a block has had to do with dimensions since it was made or read. None of it is filed.
struct QvDimensionUse {
  bool holdsDimensions = false;
  bool wasNamed = false;       // as the picture of a dimension
  bool isShared = false;       // by more than one, or by hand
  bool wasReferenced = false;  // by a block reference
  bool isUnused = false;       // while the drawing is saved: nobody shows it any more
  // While a dimension makes its picture anew: whether someone has seen it half done.
  enum : uint8_t { kFinished, kUnseen, kSeen } filling = kFinished;
};

class KyDbBlockTableRecordImp : public KyDbSymbolTableRecordImp {
 public:
  // See the operations of the same names below.
  Kyad::ErrorStatus appendAcDbEntity(KyDbEntity* entity);
  Kyad::ErrorStatus appendAcDbEntity(KyDbObjectId& id, KyDbEntity* entity);
  Kyad::ErrorStatus newIterator(KyDbBlockTableRecordIterator*& iterator, bool atBeginning,
                                bool skipErased) const;
  Kyad::ErrorStatus NewExternalReferenceIterator(KyDbBlockTableRecordIterator*& iterator, bool atBeginning,
                                                 bool skipErased, const char* blockName,
                                                 KyDbDatabase* database) const;
  Kyad::ErrorStatus getGeomExtents(KyDbExtents& extents, bool useCache) const;
  KgeBox2d wholeBox() const;
  const KyGePoint3d& origin() const { return origin_; }
  void setOrigin(const KyGePoint3d& origin);
  const QvStringA& pathName() const { return pathName_; }
  Kyad::ErrorStatus pathName(const char*& path) const;
  Kyad::ErrorStatus pathName(char*& path) const { return Qv::kyutNewString(pathName_.c_str(), path); }
  Kyad::ErrorStatus setPathName(const char* path);

  // Valid until they change.
  Kyad::ErrorStatus comments(const char*& text) const;
  Kyad::ErrorStatus setComments(const char* text);
  bool isFromExternalReference() const { return is(kExternal); }
  void setIsFromExternalReference(bool value) { put(kExternal, value); }
  bool isFromOverlayReference() const { return is(kOverlay); }
  void setIsFromOverlayReference(bool value) { put(kOverlay, value); }
  bool explodable() const { return is(kExplodable); }
  Kyad::ErrorStatus setExplodable(bool value) { return put(kExplodable, value); }
  bool isUnloaded() const { return is(kUnloaded); }
  Kyad::ErrorStatus setIsUnloaded(bool value) { return put(kUnloaded, value); }
  // References share one drawing of the block instead of drawing its entities each by itself.
  bool isInstanceworldDraw() const { return is(kInstance); }
  void setIsInstanceworldDraw(bool value) { put(kInstance, value); }

  // The newest entity, and from there by `next` to the oldest; null for an empty block. Erased ones are among
  // them: see `QvLiveEntities`.
  const QvIdRecord* firstEntity() const { return entities_ ? entities_->first() : nullptr; }
  const QvIdRecord* lastEntity() const;
  QvIdList* entities() const { return entities_.get(); }
  // Both without the erased ones; the newest comes first.
  int32_t Count() const;
  std::vector<KyDbObjectId> entityIds() const;

  // The box as a drawing file has it; null when it is out of date.
  void setExtents(const KyDbExtents* extents) const;

  // The entities from back to front, without the erased ones.
  std::vector<KyDbObjectId> getOrderDrawEntity() const;
  // The same under the whole parts of their numbers, added to what the map holds.
  Kyad::ErrorStatus getOrderDrawEntity(std::multimap<int32_t, KyDbObjectId>& order) const;
  // Gives all entities new numbers from 1 on once the numbers have passed 10,241. With a positive
  // count, which tells how many there are, they are numbered by age.
  Kyad::ErrorStatus reconstructionOrderDraw(int32_t count = 0);
  // The largest number so far.
  int32_t getAppendAcDbEntityCount() const { return static_cast<int32_t>(drawOrders_); }

  // While an iterator lives, no entity leaves the block for good.
  int32_t GetIteratorCount() const { return iterators_; }
  void IncrementIteratorCount() const { ++iterators_; }
  void DecrementIteratorCount() const { --iterators_; }

  QvDimensionUse dimensionUse;

  void fields(QvFields& f) override;

 private:
  enum Property : uint8_t {
    kExternal = 0x01,
    kOverlay = 0x02,
    kExplodable = 0x04,
    kUnloaded = 0x08,
    kInstance = 0x10,
  };
  bool is(Property property) const { return (properties_ & property) != 0; }
  Kyad::ErrorStatus put(Property property, bool on) {
    properties_ = static_cast<uint8_t>(on ? properties_ | property : properties_ & ~property);
    return Kyad::eOk;
  }
  void numberDrawOrder(KyDbEntityImp& entity);

  template <class Box>
  struct Kept {
    Box box;
    std::optional<uint32_t> keptAt;  // see `editsSeenBy`; none for a box cut short
    uint64_t measurement = 0;        // the one that found it
    bool isBeingMeasured = false;

    void forget() {
      keptAt.reset();
      measurement = 0;
    }
  };
  // Null while it is being measured already.
  template <class Box, class Measure>
  const Box* bringUpToDate(Kept<Box>& kept, bool useCache, const Measure& measure) const;
  std::optional<KyDbExtents> measure(bool useCache) const;
  KgeBox2d measureWhole() const;
  uint32_t blockEdits() const;

  std::unique_ptr<QvIdList> entities_;  // from the first entity on
  KyGePoint3d origin_;
  QvStringA comments_, pathName_;
  mutable Kept<std::optional<KyDbExtents>> box_;  // none when nothing is shown
  mutable Kept<KgeBox2d> wholeBox_;
  uint8_t properties_ = kExplodable;
  uint32_t drawOrders_ = 0;  // the largest one so far
  mutable int32_t iterators_ = 0;
};

// A block: entities under one name. Model space and the paper spaces are blocks too.
class KyDbBlockTableRecord : public KyDbSymbolTableRecord {
 public:
  KY_RUNTIME_CLASS(KyDbBlockTableRecord)
  using Table = KyDbBlockTable;
  KyDbBlockTableRecord();

  // The drawing owns the entity from then on and leaves it open for write. eNoDatabase for a block in no
  // drawing. After a failure the entity is still the caller's.
  Kyad::ErrorStatus appendAcDbEntity(KyDbEntity* entity);
  Kyad::ErrorStatus appendAcDbEntity(KyDbObjectId& id, KyDbEntity* entity);
  // The caller deletes the iterator. It starts at the newest entity and goes forward to the oldest.
  Kyad::ErrorStatus newIterator(KyDbBlockTableRecordIterator*& iterator, bool atBeginning = true,
                                bool skipErased = true) const {
    return blockImp()->newIterator(iterator, atBeginning, skipErased);
  }
  // The same over a block of the drawing that this one stands for, model space when `blockName` is null.
  // eUnsupported, and no iterator, when that drawing can't be had. The document of `database`, by default of
  // the block's own, reads it.
  Kyad::ErrorStatus NewExternalReferenceIterator(KyDbBlockTableRecordIterator*& iterator, bool atBeginning,
                                                 bool skipErased, const char* blockName = nullptr,
                                                 KyDbDatabase* database = nullptr) const {
    return blockImp()->NewExternalReferenceIterator(iterator, atBeginning, skipErased, blockName, database);
  }

  // Of all that is shown: neither invisible entities nor those on layers that are frozen or off count, nor
  // attribute definitions. eUnsupported when there is nothing. A box from the cache lies at height 0.
  Kyad::ErrorStatus getGeomExtents(KyDbExtents& extents, bool useCache = true) const;
  // Around all that its entities may draw, whatever their layers; see `KyDbEntity`.
  KgeBox2d wholeBox() const { return blockImp()->wholeBox(); }
  // Of the entities and of 0.
  Kyad::ErrorStatus getMinMaxDrawOrder(double& min, double& max) const;

  KyGePoint3d origin() const { return blockImp()->origin(); }
  Kyad::ErrorStatus setOrigin(const KyGePoint3d& origin);
  // The drawing that the block stands for, if any.
  Kyad::ErrorStatus pathName(const char*& path) const { return blockImp()->pathName(path); }
  // A copy for `Qv::kyutDelString`.
  Kyad::ErrorStatus pathName(char*& path) const { return blockImp()->pathName(path); }
  Kyad::ErrorStatus setPathName(const char* path);
  bool isFromExternalReference() const { return blockImp()->isFromExternalReference(); }
  bool isFromOverlayReference() const { return blockImp()->isFromOverlayReference(); }
  bool isInstanceworldDraw() const { return blockImp()->isInstanceworldDraw(); }
  void setIsInstanceworldDraw(bool value) { blockImp()->setIsInstanceworldDraw(value); }
  // Blocks have no such mark; see `isAnonymity`.
  bool isAnonymous() const { return false; }

  Kyad::ErrorStatus deepClone(KyDbObject*& clone, KyDbCloneIdMapping& mapping) const override;
  void erased(const KyDbObject* object, bool erasing) override;

  KyDbBlockTableRecordImp* blockImp() const { return static_cast<KyDbBlockTableRecordImp*>(imp()); }
};

class KyDbBlockTable : public KyDbSymbolTable {
 public:
  KY_RUNTIME_CLASS(KyDbBlockTable)
};
using KyDbBlockTableIterator = KyDbSymbolTableIterator;

// Stands on one entity of a block. When the block or the entity is gone, it is done.
class KyDbBlockTableRecordIteratorImp {
 public:
  explicit KyDbBlockTableRecordIteratorImp(const KyDbBlockTableRecord& block);
  ~KyDbBlockTableRecordIteratorImp();
  KyDbBlockTableRecordIteratorImp(const KyDbBlockTableRecordIteratorImp&) = delete;
  KyDbBlockTableRecordIteratorImp& operator=(const KyDbBlockTableRecordIteratorImp&) = delete;

  void start(bool atBeginning, bool skipErased);
  void step(bool forward, bool skipErased);
  bool done() const { return entity_.id().isNull(); }
  Kyad::ErrorStatus getEntityId(KyDbObjectId& id) const;
  Kyad::ErrorStatus getEntity(KyDbEntity*& entity, KyDb::OpenMode mode, bool openErased) const;
  Kyad::ErrorStatus seek(KyDbObjectId id);
  Kyad::ErrorStatus seek(const KyDbEntity* entity);
  const KyDbBlockTableRecord* block() const;

 private:
  QvKeptId block_, entity_;
};

class KyDbBlockTableRecordIterator {
 public:
  explicit KyDbBlockTableRecordIterator(const KyDbBlockTableRecord& block) : imp_(block) {}

  void start(bool atBeginning = true, bool skipErased = true) { imp_.start(atBeginning, skipErased); }
  // Forward is towards older entities.
  void step(bool forward = true, bool skipErased = true) { imp_.step(forward, skipErased); }
  bool done() const { return imp_.done(); }
  // Both answer eAtEnd when the iterator is done.
  Kyad::ErrorStatus getEntityId(KyDbObjectId& id) const { return imp_.getEntityId(id); }
  Kyad::ErrorStatus getEntity(KyDbEntity*& entity, KyDb::OpenMode mode = KyDb::kForRead,
                              bool openErased = false) const {
    return imp_.getEntity(entity, mode, openErased);
  }
  // Erased entities are found too. Done when the block doesn't hold the entity.
  Kyad::ErrorStatus seek(KyDbObjectId id) { return imp_.seek(id); }
  Kyad::ErrorStatus seek(const KyDbEntity* entity) { return imp_.seek(entity); }
  // Null when it is gone.
  const KyDbBlockTableRecord* blockTableRecord() const { return imp_.block(); }

 private:
  KyDbBlockTableRecordIteratorImp imp_;
};
