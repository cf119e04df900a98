#pragma once

#include "database/runtime/status.h"

class KyDbDatabase;
class KyDbEntity;

namespace KrxDbgUtils {

// Add an entity to the current space of a drawing, by default of the working one. The first form leaves it
// open for write. After a failure the entity is still the caller's. eInvalidInput when there is no entity or
// no space.
Kyad::ErrorStatus addToCurrentSpace(KyDbEntity* entity, KyDbDatabase* database = nullptr);
Kyad::ErrorStatus addToCurrentSpaceAndClose(KyDbEntity* entity, KyDbDatabase* database = nullptr);

}  // namespace KrxDbgUtils
