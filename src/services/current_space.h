#pragma once

#include "database/runtime/status.h"

class KyDbDatabase;
class KyDbEntity;

namespace KrxDbgUtils {

// Adds an entity to the space that is current in a drawing, by default the working one. It stays open for
// write, or is closed; after a failure it is still the caller's. eInvalidInput without an entity or a space.
Kyad::ErrorStatus addToCurrentSpace(KyDbEntity* entity, KyDbDatabase* database = nullptr);
Kyad::ErrorStatus addToCurrentSpaceAndClose(KyDbEntity* entity, KyDbDatabase* database = nullptr);

}  // namespace KrxDbgUtils
