#pragma once

#include <memory>
#include <vector>

#include "database/objects/entity.h"

// Simple entities that show an entity of a module's class, for programs without that module. They are those
// into which it explodes, and look as it does. Pieces that are of a module's class too are taken apart in
// their turn.
std::vector<std::unique_ptr<KyDbEntity>> previewOf(const KyDbEntity& entity);
