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
// From now on the block is nobody's own. An id that is no block's does nothing.
void shareBlock(KyDbObjectId block);
// Null when the dimension has no block that it may refill.
KyDbBlockTableRecord* ownedBlock(const KyDbDimensionImp& dimension, bool orErased = false);
// Erases that block, or brings it back.
void eraseOwnedBlock(const KyDbDimensionImp& dimension, bool erasing);

// A new block, anonymous without a name. Null while someone holds the block table for write. No open of
// anybody ends, so write checks have to be off.
KyDbBlockTableRecord* addBlock(KyDbDatabase& database, const QvStringA& name = {});

// Lives while a dimension's block is emptied and filled anew. Meanwhile other code may run: a class that
// hears that its entity in the block is deleted may look at the drawing, or ask for the same block to be
// filled.
class Filling {
 public:
  // Deletes the block's entities for good where nobody can miss them, and erases the others.
  Filling(KyDbBlockTableRecord& block, KyDbDimension& dimension);
  // Tells the displays that the dimension has changed, but only when someone has looked at the block before
  // it was finished.
  ~Filling();
  Filling(const Filling&) = delete;
  Filling& operator=(const Filling&) = delete;

 private:
  KyDbBlockTableRecord& block_;
  KyDbDimension& dimension_;
};
// Whether a `Filling` of this block is under way; false for an id that is no block's.
bool isBeingFilled(KyDbObjectId block);
// Answers what `isBeingFilled` does, and notes that someone has looked at the unfinished block.
bool isSeenUnfinished(KyDbObjectId block);

// Lives as long as a save takes. Meanwhile all dimensions of the drawing have their pictures, and anonymous
// blocks that nothing shows any more are marked as unused, so that they aren't saved.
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
