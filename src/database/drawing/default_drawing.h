#pragma once

#include "database/drawing/database.h"

// Fills an empty drawing with what every drawing has: tables, dictionaries, model space with its layout,
// layer "0", three linetypes, and the standard text and dimension styles. All of it has the same handles in
// every drawing; the first one given out afterwards is 301. Ids are stored as soon as they are known, because
// one object asks the drawing for others.
void buildDefaultDrawing(KyDbDatabase& database, KyDbDatabaseImp::FixedIds& ids,
                         const std::function<KyDbEntity*()>& createBackground);
