#pragma once

#include "database/ids/object_id.h"

class KyDbDatabase;

// The view in which a drawing opens again. Its file keeps that as the viewport record "*Active".

// That record; null when the drawing has none.
KyDbObjectId activeViewRecord(const KyDbDatabase& database);
// Before saving: gives the record the view that model space shows at the moment.
void syncActiveView(KyDbDatabase& database);
// After reading: gives the current viewport the view of the record. Without a record it shows the whole
// drawing.
void takeActiveView(KyDbDatabase& database);
