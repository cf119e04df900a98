/*
 * Creates a document's drawing, hands it the store of external references, and finds these
 * services through the active document.
 */
#include "view/host_services.h"

#include "database/drawing/guards.h"
#include "view/document.h"

namespace {

KyDbDatabase makeDrawing() {
  // Still in force while the returned drawing is constructed.
  const CSetEnableRecordUndo recordUndo;
  return KyDbDatabase();
}

}  // namespace

KyDbHostApplicationServices::KyDbHostApplicationServices() : database_(makeDrawing()) {
  database_.GetInteriorData()->InitKyDbExternalReferencesDatabaseManager(&externalReferences_);
}

KyDbHostApplicationServices* Qv::kydbHostApplicationServices() {
  QvDocArx* document = ActiveArxDoc();
  return document ? &document->AppServices() : nullptr;
}
