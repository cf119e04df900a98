#pragma once

#include <set>
#include <vector>

#include "database/ids/object_id.h"

class KyDbDatabase;
class KyDbEntity;

// Copying between drawings: `insert`, `Marge` and `wblock` of KyDbDatabase, and the functions below. The
// source is never changed, and no copy keeps an id of it. Layers, styles, linetypes and blocks that the
// destination has under the same name are used in place of the source's, unless a program made the name up.

// What `insert` did, and what it is to do.
struct KyDbDatabaseInsertResult {
  std::vector<KyDbObjectId> imageDefinitions;  // those that it added
  bool isInstanceWorldDraw = false;            // one of the blocks is drawn once for all its references
  bool rebuildsDisplay = false;                // whether it then has the display rebuilt
};

// Adds the blocks of all layouts. False for a drawing without a dictionary of layouts.
bool collectLayoutBlockRecords(const KyDbDatabase* database, std::set<KyDbObjectId>& blocks);
// Those, and model space.
std::set<KyDbObjectId> qvSpacesOf(const KyDbDatabase& drawing);

// For an entity that has just joined a drawing and is still open: what it refers to in other drawings is
// brought along. If it is a clone of `original`, it also gets all that this one owns, except attributes.
void qvBringAlong(KyDbEntity& entity, const KyDbEntity* original = nullptr);

namespace KrxDbgUtils {

// Another block of the same drawing with copies of the entities; an anonymous one without a name. Null when
// the id is no block or the name is taken.
KyDbObjectId cloneBlockRecord(KyDbObjectId record, const char* name);

}  // namespace KrxDbgUtils
