#pragma once

#include <vector>

#include "database/tables/block_record.h"

class KyDbDimension;
class KyDbDimensionImp;

// Whose a dimension's block is. A rebuild refills only a block that nobody else can be showing, and a save
// leaves out those that nobody shows any more.
namespace QvDim {

// The dimension's block becomes its own, or a shared one when another dimension has named it before.
void claimBlock(KyDbDimensionImp& dimension);
// From now on it is nobody's own. Any id will do.
void shareBlock(KyDbObjectId block);
// Null when the dimension has no block that it may refill.
KyDbBlockTableRecord* ownedBlock(const KyDbDimensionImp& dimension);

// A new block, anonymous without a name. Null while someone holds the block table for write. No open of
// anybody ends, so write checks have to be off.
KyDbBlockTableRecord* addBlock(KyDbDatabase& database, const QvStringA& name = {});

// While a dimension's block is emptied and filled anew. A class that hears of the end of its entity there may
// look at the drawing, or want the same block filled.
class Filling {
 public:
  // Deletes the block's entities for good where nobody can miss them, and erases the others.
  Filling(KyDbBlockTableRecord& block, KyDbDimension& dimension);
  // The displays hear of the dimension alone, and only if one was drawn meanwhile.
  ~Filling();
  Filling(const Filling&) = delete;
  Filling& operator=(const Filling&) = delete;

 private:
  KyDbBlockTableRecord& block_;
  KyDbDimension& dimension_;
};
// Any id will do for both. The second is for whoever looks at the block.
bool isBeingFilled(KyDbObjectId block);
bool isSeenUnfinished(KyDbObjectId block);

// For the length of a save: all dimensions of the drawing have their pictures, and the blocks that only
// erased or changed ones have shown are marked as unused.
class ReadyForSaving {
 public:
  explicit ReadyForSaving(KyDbDatabase& database);
  ~ReadyForSaving();
  ReadyForSaving(const ReadyForSaving&) = delete;
  ReadyForSaving& operator=(const ReadyForSaving&) = delete;

 private:
  std::vector<KyDbObjectId> marked_;
};

}  // namespace QvDim
