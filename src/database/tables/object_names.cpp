/*
 * Answers questions about an object from its id without opening it: each lookup peeks at the
 * object and falls back to a null, zero or empty answer. The functions that start from an index or
 * a handle first get an id and then go on with the function for ids, so a failed lookup travels on
 * as the null id.
 */
#include "database/tables/object_names.h"

#include "database/ids/id_index_table.h"
#include "database/objects/writable.h"
#include "database/tables/symbol_table.h"

KyDbObjectId KrxDbgUtils::IdIndexToObjId(int32_t index) {
  return KyDbIdIndexTable::getInstance().findObjectId(index);
}

int32_t KrxDbgUtils::objIdToIdIndex(KyDbObjectId id) {
  const KyDbObject* object = id.peek();
  return object ? object->getIndexId() : 0;
}

KyDbDatabase* KrxDbgUtils::getObjectDatabase(KyDbObjectId id) {
  const KyDbObject* object = id.peek();
  return object ? object->database() : nullptr;
}

KyDbDatabase* KrxDbgUtils::getObjectDatabase(int32_t index) {
  return getObjectDatabase(IdIndexToObjId(index));
}

Kyad::ErrorStatus KrxDbgUtils::enameToObjId(const int32_t (&name)[2], KyDbObjectId& id) {
  return Qv::kydbGetObjectId(id, name);
}

Kyad::ErrorStatus KrxDbgUtils::objIdToEname(KyDbObjectId id, int32_t (&name)[2]) {
  return Qv::kydbGetAdsName(name, id);
}

KyDbHandle KrxDbgUtils::objIdToHandle(KyDbObjectId id) {
  const KyDbObject* object = id.peek();
  return object ? object->imp()->handle() : KyDbHandle();
}

// The erase check comes first and ends the call, so `text` keeps its old content when the answer
// is false.
bool KrxDbgUtils::objIdToHandleStr(KyDbObjectId id, QvStringA& text) {
  return !id.isObjectEraseSataus() && objToHandleStr(id.peek(), text);
}

// `object` must not be null, since it is used without a check.
bool KrxDbgUtils::objToHandleStr(const KyDbObject* object, QvStringA& text) {
  text = object->imp()->handle().getString();
  return true;
}

Kyad::ErrorStatus KrxDbgUtils::handleToObjId(const KyDbDatabase* database, KyDbHandle handle,
                                             KyDbObjectId& id) {
  return database->getAcDbObjectId(id, false, handle);
}

Kyad::ErrorStatus KrxDbgUtils::handleStrToObjId(const KyDbDatabase* database, const QvStringA& handle,
                                                KyDbObjectId& id) {
  return handleToObjId(database, KyDbHandle(handle), id);
}

int32_t KrxDbgUtils::handleToIdIndex(const KyDbDatabase* database, KyDbHandle handle) {
  KyDbObjectId id;
  // The status isn't needed: after a failure the id is null, which gives index 0.
  handleToObjId(database, handle, id);
  return objIdToIdIndex(id);
}

QvStringA KrxDbgUtils::getSymbolTableRecordName(KyDbObjectId record, bool allowAnonymous) {
  const auto* named = peekLive<KyDbSymbolTableRecord>(record);
  // `isAnonymity` also covers the reserved names, not only those with "*".
  const bool isWanted = named && (allowAnonymous || !named->isAnonymity());
  return isWanted ? named->name() : QvStringA();
}

KyDbObjectId KrxDbgUtils::getSymbolTableRecordId(KyDbObjectId table, const QvStringA& name) {
  KyDbObjectId record;
  // Erased records aren't found here, because `getAt` leaves them out by default. `record` stays
  // null after a failure.
  if (const auto* records = peekAs<KyDbSymbolTable>(table)) records->getAt(name, record);
  return record;
}
