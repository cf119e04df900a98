#pragma once

#include "display/units/spatial_index.h"

// Where an index keeps its units: in blocks that never move. Only the files of `SpaceData` include this.

struct SpaceData::Block : platform::InObjectMemory {
  static constexpr size_t kUnits = 32;
  stuGraphUnit units[kUnits];
};

// Visits the units that have a kind, until the visitor answers false. Answers whether it never did.
template <class Visit>
bool SpaceData::forEachUnit(const Visit& visit) const {
  for (const auto& block : blocks_) {
    for (stuGraphUnit& unit : block->units) {
      if (unit.kind() && !visit(unit)) return false;
    }
  }
  return true;
}
