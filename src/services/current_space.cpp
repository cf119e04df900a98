/*
 * Appends an entity to the block that a drawing names as its current space; the closing form
 * builds on the plain one.
 */
#include "services/current_space.h"

#include "database/objects/entity.h"
#include "database/tables/block_record.h"

Kyad::ErrorStatus KrxDbgUtils::addToCurrentSpace(KyDbEntity* entity, KyDbDatabase* database) {
  if (!database) database = Qv::kydbCurDwg();
  if (!entity || !database) return Kyad::eInvalidInput;
  const KyDbObjectPointer<KyDbBlockTableRecord> space(database->currentSpaceId(), KyDb::kForWrite);
  return space ? space->appendAcDbEntity(entity) : Kyad::eInvalidInput;
}

Kyad::ErrorStatus KrxDbgUtils::addToCurrentSpaceAndClose(KyDbEntity* entity, KyDbDatabase* database) {
  const Kyad::ErrorStatus status = addToCurrentSpace(entity, database);
  // After a failure the entity isn't closed here, so the caller can still delete it.
  if (status == Kyad::eOk) entity->close();
  return status;
}
