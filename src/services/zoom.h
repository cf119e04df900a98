#pragma once

#include <optional>

#include "database/ids/object_id.h"
#include "database/values/extents.h"

class KyApDocument;
class KyDbDatabase;

// What a document shows of its current layout. Without a document the active one is meant.
namespace Qv {

// Shows the rectangle between two corners. False when the layout isn't displayed, or the view would not be
// finite. `changed`, which may be null, tells whether the display must be drawn anew.
bool ZoomW(const KyGePoint3d& corner, const KyGePoint3d& opposite, KyApDocument* document = nullptr,
           bool* changed = nullptr);
// Shows all that there is. False also when there is nothing.
bool ZoomE(KyApDocument* document = nullptr, bool* changed = nullptr);

// The box of all that a block shows, by default the drawing's current space. `useCache` gives a kept box.
std::optional<KyDbExtents> GetKyDbDatabaseBound(const KyDbDatabase* database, KyDbObjectId block = {},
                                                bool useCache = true);

}  // namespace Qv
