#pragma once

#include "database/tables/symbol_table.h"

// The name of an application that keeps data of its own in the drawing.
class KyDbRegAppTableRecord : public KyDbSymbolTableRecord {
 public:
  KY_RUNTIME_CLASS(KyDbRegAppTableRecord)
  using Table = KyDbRegAppTable;
};

class KyDbRegAppTable : public KyDbSymbolTable {
 public:
  KY_RUNTIME_CLASS(KyDbRegAppTable)
};
using KyDbRegAppTableIterator = KyDbSymbolTableIterator;
