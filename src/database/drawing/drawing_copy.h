#pragma once

// Copying between drawings: `insert`, `Marge` and `wblock` of `KyDbDatabase`, and the functions below.
//
// What always holds: the source is never changed, and no copy keeps an id of the source. What an entity
// refers to comes along. But where the destination has a layer, style, linetype or block of the same name,
// the copies use that one. Only anonymous blocks (their names begin with "*") are copied each time.
//
// The name of an erased record is free, and so is that of a block without entities. The copy takes the place
// of what is there, so whoever still refers to it shows what was copied. A block that came with only some
// layers gets the others as soon as a copy needs them.
//
// A copy runs in three steps, all in `DrawingCopy` of the .cpp file. Entities are copied into their block,
// and `KyDbCloneIdMapping` collects copies of all that they refer to. Each of these gets its place in the
// destination, or is replaced by its namesake there. At last the ids in all copies are translated.

#include <set>
#include <vector>

#include "database/ids/object_id.h"

class KyDbDatabase;
class KyDbEntity;

// What `insert` tells its caller, and one wish of the caller.
struct KyDbDatabaseInsertResult {
  std::vector<KyDbObjectId> imageDefinitions;  // those that were added
  bool isInstanceWorldDraw = false;            // whether some block is drawn once for all its references
  bool rebuildsDisplay = false;                // the wish: if there is such a block, rebuild the display
};

// Adds the blocks of all layouts to the set. False for a drawing without a dictionary of layouts.
bool collectLayoutBlockRecords(const KyDbDatabase* database, std::set<KyDbObjectId>& blocks);
// The blocks of all layouts, and model space even if no layout shows it.
std::set<KyDbObjectId> qvSpacesOf(const KyDbDatabase& drawing);

// Whether `insert` would fill the block of that name: there is none, its name is free, or it lacks layers.
bool qvTakesContent(KyDbObjectId block);

// Copies into an entity's drawing what the entity refers to in other drawings. To be called when it has just
// joined the drawing and is still open. If it is a clone of `original`, it also gets copies of what that one
// owns, unless that is a block reference: attributes stay behind.
void qvBringAlong(KyDbEntity& entity, const KyDbEntity* original = nullptr);

namespace KrxDbgUtils {

// Makes another block of the same drawing, with copies of the entities. Without a name the new block gets a
// generated one. Null when the id is no block or the name is taken.
KyDbObjectId cloneBlockRecord(KyDbObjectId record, const char* name);

}  // namespace KrxDbgUtils
