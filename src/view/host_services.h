#pragma once

#include "database/database.h"
#include "database/layout.h"

// The drawing of a document, with what lives beside it.
class KyDbHostApplicationServices {
 public:
  // The drawing records undo when the engine's undo switch is on.
  KyDbHostApplicationServices();

  KyDbDatabase& database() { return database_; }
  KyDbLayoutManager& layoutManager() { return layouts_; }

 private:
  KyDbDatabase database_;
  KyDbLayoutManager layouts_{&database_};
};
