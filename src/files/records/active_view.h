#pragma once

#include "database/ids/object_id.h"

class KyDbDatabase;

// A drawing opens as it was last seen. Its file keeps that view as the viewport record "*Active".

// Null when the drawing has none.
KyDbObjectId activeViewRecord(const KyDbDatabase& database);
// Brings the record up to date.
void syncActiveView(KyDbDatabase& database);
// Shows in the current viewport what the record says.
void takeActiveView(KyDbDatabase& database);
