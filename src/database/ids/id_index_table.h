#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "database/ids/object_id.h"

// The numbers by which scripts name objects, one table for the process. A number is never given out twice
// before 32 bits are used up, so one that was kept too long leads nowhere instead of to another object.
class KyDbIdIndexTable {
 public:
  static KyDbIdIndexTable& getInstance();

  // The number of the object from now on; 0 when none is free.
  int32_t add(KyDbObjectId id);
  // Null when the object is gone.
  KyDbObjectId findObjectId(int32_t index) const;
  // For an object that moved to another record.
  void replace(int32_t index, KyDbObjectId id);

 private:
  using Page = std::array<QvKeptId, 4096>;

  QvKeptId& place(uint32_t index);
  void releaseDeadPages();

  std::vector<std::unique_ptr<Page>> pages_;
  std::vector<size_t> used_;  // which pages there are
  size_t lastChecked_ = 0;    // in `used_`
  uint32_t last_ = 1;
};
