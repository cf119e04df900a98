#pragma once

#include <cstdint>

#include "database/ids/handle.h"
#include "database/ids/object_id.h"
#include "database/runtime/status.h"

class KyDbDatabase;
class KyDbObject;

// The names by which objects are known outside a drawing, and back: index numbers for scripts, entity names
// in result buffers, and handles as files hold them. Nothing is opened.
namespace KrxDbgUtils {

// Null, and 0, for objects that are gone.
KyDbObjectId IdIndexToObjId(int32_t index);
int32_t objIdToIdIndex(KyDbObjectId id);
KyDbDatabase* getObjectDatabase(KyDbObjectId id);
KyDbDatabase* getObjectDatabase(int32_t index);

Kyad::ErrorStatus enameToObjId(const int32_t (&name)[2], KyDbObjectId& id);
Kyad::ErrorStatus objIdToEname(KyDbObjectId id, int32_t (&name)[2]);

KyDbHandle objIdToHandle(KyDbObjectId id);
// In capital hexadecimal digits. False when the object is gone.
bool objIdToHandleStr(KyDbObjectId id, QvStringA& text);
bool objToHandleStr(const KyDbObject* object, QvStringA& text);
// eNotInList, and the null id, when no object has the handle.
Kyad::ErrorStatus handleToObjId(const KyDbDatabase* database, KyDbHandle handle, KyDbObjectId& id);
Kyad::ErrorStatus handleStrToObjId(const KyDbDatabase* database, const QvStringA& handle, KyDbObjectId& id);
int32_t handleToIdIndex(const KyDbDatabase* database, KyDbHandle handle);

// Of a layer, a block ...; empty for other objects, and for names that begin with "*" unless they are wanted.
QvStringA getSymbolTableRecordName(KyDbObjectId record, bool allowAnonymous);
// The live record of that name in a table; null when there is none.
KyDbObjectId getSymbolTableRecordId(KyDbObjectId table, const QvStringA& name);

}  // namespace KrxDbgUtils
