#pragma once

#include "display/units/spatial_index.h"

// Where an index keeps its units, for the files of `SpaceData` alone.

struct SpaceData::Block : platform::InObjectMemory {
  static constexpr size_t kUnits = 32;
  stuGraphUnit units[kUnits];
};

// Until the visitor answers false, which is then the answer.
template <class Visit>
bool SpaceData::forEachUnit(const Visit& visit) const {
  for (const auto& block : blocks_) {
    for (stuGraphUnit& unit : block->units) {
      if (unit.kind() && !visit(unit)) return false;
    }
  }
  return true;
}
