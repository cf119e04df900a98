#pragma once

#include <cstdint>

#include "database/ids/handle.h"
#include "database/ids/object_id.h"
#include "database/runtime/status.h"

class KyDbDatabase;
class KyDbObject;

// Objects by the names that they have outside a drawing: index numbers in scripts, entity names in result
// buffers, and handles in files. No object is opened for this.
namespace KrxDbgUtils {

// For an object that is gone these answer the null id, 0, or null.
KyDbObjectId IdIndexToObjId(int32_t index);
int32_t objIdToIdIndex(KyDbObjectId id);
KyDbDatabase* getObjectDatabase(KyDbObjectId id);
KyDbDatabase* getObjectDatabase(int32_t index);

Kyad::ErrorStatus enameToObjId(const int32_t (&name)[2], KyDbObjectId& id);
Kyad::ErrorStatus objIdToEname(KyDbObjectId id, int32_t (&name)[2]);

KyDbHandle objIdToHandle(KyDbObjectId id);
// Give the handle as capital hexadecimal digits. False when the object is gone.
bool objIdToHandleStr(KyDbObjectId id, QvStringA& text);
bool objToHandleStr(const KyDbObject* object, QvStringA& text);
// eNotInList, and the null id, when no object has the handle.
Kyad::ErrorStatus handleToObjId(const KyDbDatabase* database, KyDbHandle handle, KyDbObjectId& id);
Kyad::ErrorStatus handleStrToObjId(const KyDbDatabase* database, const QvStringA& handle, KyDbObjectId& id);
int32_t handleToIdIndex(const KyDbDatabase* database, KyDbHandle handle);

// The name of a layer, a block or another record of a table. Empty for other objects, and for a name that
// begins with "*" unless `allowAnonymous` is set.
QvStringA getSymbolTableRecordName(KyDbObjectId record, bool allowAnonymous);
// The live record of that name in a table; null when there is none.
KyDbObjectId getSymbolTableRecordId(KyDbObjectId table, const QvStringA& name);

}  // namespace KrxDbgUtils
