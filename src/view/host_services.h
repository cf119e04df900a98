#pragma once

#include "database/layouts/layout.h"
#include "view/external_references.h"

// The drawing of a document, with what lives beside it.
class KyDbHostApplicationServices {
 public:
  // The drawing records undo when the engine's undo switch is on.
  KyDbHostApplicationServices();

  KyDbDatabase* workingDatabase() { return &database_; }
  KyDbLayoutManager& layoutManager() { return layouts_; }
  KyDbExternalReferencesDatabaseManager& externalReferences() { return externalReferences_; }

 private:
  KyDbExternalReferencesDatabaseManager externalReferences_;  // cleared when the drawing ends
  KyDbDatabase database_;
  KyDbLayoutManager layouts_{&database_};
};

namespace Qv {

// The services of the active document; null when there is none.
KyDbHostApplicationServices* kydbHostApplicationServices();

}  // namespace Qv
