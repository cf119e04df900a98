#pragma once

#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "database/ids/id_list.h"
#include "database/objects/object_pointer.h"
#include "database/tables/block_boxes.h"
#include "database/tables/draw_order.h"
#include "database/tables/symbol_table.h"

class KyDbBlockTableRecordIterator;
class KyDbCloneIdMapping;
class KyDbEntity;
class KyDbEntityImp;

// What a block has had to do with dimensions since it was made or read. The picture of a dimension is a
// block, which is made anew when the dimension changes and isn't saved when nobody uses it any more. None of
// this is filed.
struct QvDimensionUse {
  bool holdsDimensions = false;
  bool wasNamed = false;       // a dimension has named it as its picture
  bool isShared = false;       // more than one dimension shows it, or somebody else may rely on it
  bool wasReferenced = false;  // a block reference has shown it
  bool isUnused = false;       // set while the drawing is saved, if the block is to be left out
  // While a dimension fills the block anew: whether somebody has looked at it before it was finished.
  enum : uint8_t { kFinished, kUnseen, kSeen } filling = kFinished;
};

// What a block lacks because only some layers of it were taken over from another drawing. Files don't say it.
struct QvPartialCopy {
  QvStringA name;  // what the block was called then
  std::vector<QvStringA> leftOut;
  // `KyDbDatabaseImp::editsSeenBy` when nothing was missing, also in the blocks that it shows.
  std::optional<uint32_t> wholeAt = {};
};

class KyDbBlockTableRecordImp : public KyDbSymbolTableRecordImp {
 public:
  // As the operations of `KyDbBlockTableRecord` that have the same names.
  Kyad::ErrorStatus appendAcDbEntity(KyDbEntity* entity);
  Kyad::ErrorStatus appendAcDbEntity(KyDbObjectId& id, KyDbEntity* entity);
  Kyad::ErrorStatus newIterator(KyDbBlockTableRecordIterator*& iterator, bool atBeginning,
                                bool skipErased) const;
  Kyad::ErrorStatus NewExternalReferenceIterator(KyDbBlockTableRecordIterator*& iterator, bool atBeginning,
                                                 bool skipErased, const char* blockName,
                                                 KyDbDatabase* database) const;
  Kyad::ErrorStatus getGeomExtents(KyDbExtents& extents, bool useCache) const {
    return boxes_.getGeomExtents(extents, useCache);
  }
  KgeBox2d wholeBox() const;
  QvBlockBoxes& boxes() const { return boxes_; }
  const KyGePoint3d& origin() const { return origin_; }
  void setOrigin(const KyGePoint3d& origin);
  const QvStringA& pathName() const { return pathName_; }
  Kyad::ErrorStatus pathName(const char*& path) const;
  Kyad::ErrorStatus pathName(char*& path) const { return Qv::kyutNewString(pathName_.c_str(), path); }
  Kyad::ErrorStatus setPathName(const char* path);

  // The text is valid until it changes.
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
  // Whether the block is drawn only once, and that drawing is shown for all its references. Otherwise each
  // reference draws the entities by itself.
  bool isInstanceworldDraw() const { return is(kInstance); }
  void setIsInstanceworldDraw(bool value) { put(kInstance, value); }

  // The newest entity, from which `next` leads to older ones; null for an empty block. Erased entities are
  // there too. To loop over the live ones take `QvLiveEntities`.
  const QvIdRecord* firstEntity() const { return entities_ ? entities_->first() : nullptr; }
  const QvIdRecord* lastEntity() const;
  QvIdList* entities() const { return entities_.get(); }
  // The number of live entities, and their ids, the newest first.
  int32_t Count() const;
  std::vector<KyDbObjectId> entityIds() const;

  // What lies on top. These are defined in draw_order.cpp.
  // The live entities, the ones behind first.
  std::vector<KyDbObjectId> getOrderDrawEntity() const;
  // Adds the live entities to the map, under the whole parts of their draw order numbers.
  Kyad::ErrorStatus getOrderDrawEntity(std::multimap<int32_t, KyDbObjectId>& order) const;
  // Gives all live entities new draw order numbers from 1 on, if the numbers have passed 10,241. Their order
  // stays. With a positive `count`, which must be the number of entities, older ones come first instead.
  Kyad::ErrorStatus reconstructionOrderDraw(int32_t count = 0);
  // The largest draw order number so far.
  int32_t getAppendAcDbEntityCount() const { return static_cast<int32_t>(drawOrders_); }
  // No entity has a larger draw order number.
  double highestNumber() const { return highest_; }
  // Entities that are added to the block, each with the number that it brought along.
  struct Arrivals {
    double highestBefore;  // `highestNumber` before the first came
    std::vector<std::pair<double, KyDbObjectId>> entities;
  };
  // Puts arrivals where another entity lies: over all that it covers, and under all that covers it. Among
  // each other they lie as their numbers say, and of equal ones the later in the list is on top. When the
  // other entity is in another block, they lie over everything.
  void putInPlaceOf(const KyDbEntity& replaced, Arrivals arrivals);
  // Puts the copies of some entities, which were just added to the block, over all that was there, whose
  // highest number is given. Among each other they lie as their sources do.
  void putCopiesOnTop(const std::vector<KyDbObjectId>& sources, const KyDbCloneIdMapping& mapping,
                      double highestBefore);
  // Null when it has been deleted since.
  KyDbEntity* entityAt(const QvStackPlace& place) const;
  // An entity has another draw order number than before.
  void noteNumber(const KyDbEntityImp& entity, double before);

  // How many iterators walk the block. As long as there is one, entities refuse to be deleted by `clear`.
  int32_t GetIteratorCount() const { return iterators_; }
  void IncrementIteratorCount() const { ++iterators_; }
  void DecrementIteratorCount() const { --iterators_; }

  QvDimensionUse dimensionUse;
  QvPartialCopy partialCopy;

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
  QvStack& stack();
  void setNumber(KyDbEntity& entity, double number);
  void putOnTop(const std::vector<KyDbEntity*>& entities, double highestBefore);

  std::unique_ptr<QvIdList> entities_;  // null until the first entity comes
  KyGePoint3d origin_;
  QvStringA comments_, pathName_;
  mutable QvBlockBoxes boxes_{*this};
  uint8_t properties_ = kExplodable;
  uint32_t drawOrders_ = 0;  // the last whole draw order number that was given
  double highest_ = std::numeric_limits<double>::lowest();
  std::unique_ptr<QvStack> stack_;  // null until an entity is put between others
  mutable int32_t iterators_ = 0;
};

// A block: entities under one name. Model space and the paper spaces are blocks too.
class KyDbBlockTableRecord : public KyDbSymbolTableRecord {
 public:
  KY_RUNTIME_CLASS(KyDbBlockTableRecord)
  using Table = KyDbBlockTable;
  KyDbBlockTableRecord();

  // Adds an entity to the block and its drawing, which owns it from then on and leaves it open for write.
  // eNoDatabase when the block isn't in a drawing. After a failure the entity is still the caller's.
  Kyad::ErrorStatus appendAcDbEntity(KyDbEntity* entity);
  Kyad::ErrorStatus appendAcDbEntity(KyDbObjectId& id, KyDbEntity* entity);
  // The caller deletes the iterator. It starts at the newest entity and goes forward to the oldest.
  Kyad::ErrorStatus newIterator(KyDbBlockTableRecordIterator*& iterator, bool atBeginning = true,
                                bool skipErased = true) const {
    return blockImp()->newIterator(iterator, atBeginning, skipErased);
  }
  // For a block that stands for another drawing: an iterator over a block of that drawing, or over its model
  // space when `blockName` is null. The document of `database` reads the drawing, by default that of this
  // block. eUnsupported, and no iterator, when it can't be read.
  Kyad::ErrorStatus NewExternalReferenceIterator(KyDbBlockTableRecordIterator*& iterator, bool atBeginning,
                                                 bool skipErased, const char* blockName = nullptr,
                                                 KyDbDatabase* database = nullptr) const {
    return blockImp()->NewExternalReferenceIterator(iterator, atBeginning, skipErased, blockName, database);
  }

  // The box around all that the block shows. Invisible entities, those on layers that are frozen or off, and
  // attribute definitions don't count. eUnsupported when nothing is shown. A box from the cache lies at
  // height 0.
  Kyad::ErrorStatus getGeomExtents(KyDbExtents& extents, bool useCache = true) const;
  // The box around all that the entities may draw, whatever their layers; see `KyDbEntity::wholeBox`.
  KgeBox2d wholeBox() const { return blockImp()->wholeBox(); }
  // The range of all draw order numbers, and 0.
  Kyad::ErrorStatus getMinMaxDrawOrder(double& min, double& max) const;

  KyGePoint3d origin() const { return blockImp()->origin(); }
  Kyad::ErrorStatus setOrigin(const KyGePoint3d& origin);
  // The file of the drawing that the block stands for; empty for an ordinary block.
  Kyad::ErrorStatus pathName(const char*& path) const { return blockImp()->pathName(path); }
  // Gives a copy, which the caller releases with `Qv::kyutDelString`.
  Kyad::ErrorStatus pathName(char*& path) const { return blockImp()->pathName(path); }
  Kyad::ErrorStatus setPathName(const char* path);
  bool isFromExternalReference() const { return blockImp()->isFromExternalReference(); }
  bool isFromOverlayReference() const { return blockImp()->isFromOverlayReference(); }
  bool isInstanceworldDraw() const { return blockImp()->isInstanceworldDraw(); }
  void setIsInstanceworldDraw(bool value) { blockImp()->setIsInstanceworldDraw(value); }
  // Always false. Whether the name is generated tells `isAnonymity`.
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

// Stands on one entity of a block. When the block or that entity is gone, the iterator is done.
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
  // Goes to the next older entity, or with `forward` off to the next newer one.
  void step(bool forward = true, bool skipErased = true) { imp_.step(forward, skipErased); }
  bool done() const { return imp_.done(); }
  // The id of the entity, and the entity itself, which is opened. eAtEnd when the iterator is done.
  Kyad::ErrorStatus getEntityId(KyDbObjectId& id) const { return imp_.getEntityId(id); }
  Kyad::ErrorStatus getEntity(KyDbEntity*& entity, KyDb::OpenMode mode = KyDb::kForRead,
                              bool openErased = false) const {
    return imp_.getEntity(entity, mode, openErased);
  }
  // Goes to an entity, erased or not. When the block doesn't have it, the iterator is done.
  Kyad::ErrorStatus seek(KyDbObjectId id) { return imp_.seek(id); }
  Kyad::ErrorStatus seek(const KyDbEntity* entity) { return imp_.seek(entity); }
  // The block; null when it is gone.
  const KyDbBlockTableRecord* blockTableRecord() const { return imp_.block(); }

 private:
  KyDbBlockTableRecordIteratorImp imp_;
};
