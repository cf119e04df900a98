#pragma once

#include "database/objects/entity.h"
#include "database/tables/block_record.h"

// While it lives, no entity of the block is deleted. Whoever looks at an entity without an open, and
// meanwhile calls code that might delete it, holds one of these.
class QvBlockWalk {
 public:
  // Does nothing when `block` is null.
  explicit QvBlockWalk(const KyDbBlockTableRecordImp* block) : block_(block) {
    if (block_) block_->IncrementIteratorCount();
  }
  // For the block in which the entity is, if any.
  explicit QvBlockWalk(const KyDbEntity& entity) : QvBlockWalk(blockOf(entity)) {}
  ~QvBlockWalk() {
    if (block_) block_->DecrementIteratorCount();
  }
  QvBlockWalk(const QvBlockWalk&) = delete;
  QvBlockWalk& operator=(const QvBlockWalk&) = delete;

 private:
  static const KyDbBlockTableRecordImp* blockOf(const KyDbEntity& entity) {
    const auto* block = KyDbBlockTableRecord::cast(entity.ownerId().peek());
    return block ? block->blockImp() : nullptr;
  }

  const KyDbBlockTableRecordImp* const block_;
};

// The live entities of a block, for a loop that looks at them without an open: `for (KyDbEntity& entity :
// QvLiveEntities(block))`.
class QvLiveEntities {
 public:
  enum Order { kNewestFirst, kOldestFirst };

  class Iterator {
   public:
    Iterator(const QvIdRecord* record, Order order) : record_(record), order_(order) { skipErased(); }

    KyDbEntity& operator*() const { return *static_cast<KyDbEntity*>(record_->object); }
    void operator++() {
      step();
      skipErased();
    }
    bool operator==(const Iterator&) const = default;

   private:
    void step() { record_ = order_ == kNewestFirst ? record_->next : record_->previous(); }
    void skipErased() {
      while (record_ && record_->has(QvIdRecord::kErased)) step();
    }

    const QvIdRecord* record_;
    Order order_;
  };

  // Empty when `block` is null.
  explicit QvLiveEntities(const KyDbBlockTableRecord* block, Order order = kNewestFirst)
      : QvLiveEntities(block ? block->blockImp() : nullptr, order) {}
  explicit QvLiveEntities(const KyDbBlockTableRecordImp* block, Order order = kNewestFirst)
      : block_(block), order_(order), walk_(block) {}

  Iterator begin() const {
    if (!block_) return end();
    return {order_ == kNewestFirst ? block_->firstEntity() : block_->lastEntity(), order_};
  }
  Iterator end() const { return {nullptr, order_}; }

 private:
  const KyDbBlockTableRecordImp* block_;
  Order order_;
  QvBlockWalk walk_;
};
