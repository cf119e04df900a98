#include "view/host_services.h"

#include "database/drawing/guards.h"

namespace {

KyDbDatabase makeDrawing() {
  const CSetEnableRecordUndo recordUndo;
  return KyDbDatabase();
}

}  // namespace

KyDbHostApplicationServices::KyDbHostApplicationServices() : database_(makeDrawing()) {}
