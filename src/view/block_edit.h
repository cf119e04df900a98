#pragma once

#include "database/ids/object_id.h"

class KyDbDatabase;

// The user works inside a block, which the drawing's layout for that purpose shows meanwhile. Whoever starts
// it fills this in.
struct QvBlockEdit {
  QvKeptId returnLayout;
  KyDbDatabase* database = nullptr;  // null once it has ended
};

// Ends the edit: takes the block from that layout, and goes back to the layout from before. False when the
// edit has ended already, and when it can't go back.
bool finishBlockEdit(QvBlockEdit* edit);
// Takes the block from that layout too, but leaves the layout current, without a block. False when the edit
// has ended already.
bool cancelBlockEdit(QvBlockEdit* edit);

// Has the entities of the block forget their graph units.
void resetBlockGraphUnits(QvBlockEdit* edit, KyDbObjectId block);
