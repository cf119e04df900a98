#pragma once

#include "database/objects/entity.h"
#include "database/tables/block_record.h"

// The entities of a block that aren't erased, for a loop that looks at them without an open. The entity that
// the loop stands on must stay in the block.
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

  // None without a block.
  explicit QvLiveEntities(const KyDbBlockTableRecord* block, Order order = kNewestFirst)
      : block_(block ? block->blockImp() : nullptr), order_(order) {}
  explicit QvLiveEntities(const KyDbBlockTableRecordImp* block, Order order = kNewestFirst)
      : block_(block), order_(order) {}

  Iterator begin() const {
    if (!block_) return end();
    return {order_ == kNewestFirst ? block_->firstEntity() : block_->lastEntity(), order_};
  }
  Iterator end() const { return {nullptr, order_}; }

 private:
  const KyDbBlockTableRecordImp* block_;
  Order order_;
};
