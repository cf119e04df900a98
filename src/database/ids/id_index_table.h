#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "database/ids/object_id.h"
#include "platform/object_memory.h"

// The numbers by which scripts name objects, one table for the process. A number is never given out twice
// before 32 bits are used up, so one that was kept too long leads nowhere instead of to another object.
class KyDbIdIndexTable {
 public:
  static KyDbIdIndexTable& getInstance();

  // The number of the object from now on; 0 when none is free.
  int32_t add(KyDbObjectId id);
  // Its two steps. `setIndex` answers false for 0 and for a number that is taken.
  int32_t allocIndex();
  bool setIndex(int32_t index, KyDbObjectId id);
  // Null when the object is gone.
  KyDbObjectId findObjectId(int32_t index) const;
  // The other way, without a look at the object, which must be there.
  int32_t indexOf(QvKeptId object) const {
    const size_t page = object.slot() / kPageSize;
    return page < bySlot_.size() ? (*bySlot_[page])[object.slot() % kPageSize] : 0;
  }
  // For an object that moved to another record.
  void replace(int32_t index, KyDbObjectId id);

 private:
  static constexpr size_t kPageSize = 512;
  template <class Entry>
  struct Page : platform::InObjectMemory, std::array<Entry, kPageSize> {};

  QvKeptId& place(uint32_t index);
  void releaseDeadPages();
  void noteSlot(KyDbObjectId id, int32_t index);

  std::vector<std::unique_ptr<Page<QvKeptId>>> pages_;
  std::vector<std::unique_ptr<Page<int32_t>>> bySlot_;  // of the records
  std::vector<size_t> used_;                            // which of `pages_` there are
  size_t lastChecked_ = 0;                              // in `used_`
  uint32_t last_ = 1;
};
