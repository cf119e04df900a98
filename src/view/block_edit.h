#pragma once

#include "database/ids/object_id.h"

class KyDbDatabase;

// The user works inside a block, which the drawing's layout for that purpose shows meanwhile. Whoever starts
// it fills this in.
struct QvBlockEdit {
  QvKeptId returnLayout;
  KyDbDatabase* database = nullptr;  // null once it has ended
};

// Both take the block from that layout, and are false when the edit has ended already. The first goes back to
// the layout from before, and is false too when it can't; the second leaves the empty one current.
bool finishBlockEdit(QvBlockEdit* edit);
bool cancelBlockEdit(QvBlockEdit* edit);

// The entities of the block forget their units.
void resetBlockGraphUnits(QvBlockEdit* edit, KyDbObjectId block);
