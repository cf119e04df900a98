#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "database/ids/object_id.h"
#include "platform/object_memory.h"

// The numbers by which scripts name objects, in one table for the process. Numbers count upwards and are used
// again only when 32 bits are used up. So a number that a script keeps too long leads nowhere, and not to
// another object.
class KyDbIdIndexTable {
 public:
  static KyDbIdIndexTable& getInstance();

  // Gives the object a number and answers it; 0 when none is free.
  int32_t add(KyDbObjectId id);
  // The two steps of `add`: finding a free number, and giving a number to an object. `setIndex` answers false
  // for 0 and for a number that is taken.
  int32_t allocIndex();
  bool setIndex(int32_t index, KyDbObjectId id);
  // Null when the object is gone.
  KyDbObjectId findObjectId(int32_t index) const;
  // The number of an object, which must exist. Reads only this table, not the object.
  int32_t indexOf(QvKeptId object) const {
    const size_t page = object.slot() / kPageSize;
    return page < bySlot_.size() ? (*bySlot_[page])[object.slot() % kPageSize] : 0;
  }
  // The number leads to this id from now on: its object has moved to another record.
  void replace(int32_t index, KyDbObjectId id);

 private:
  static constexpr size_t kPageSize = 512;
  template <class Entry>
  struct Page : platform::InObjectMemory, std::array<Entry, kPageSize> {};

  QvKeptId& place(uint32_t index);
  void releaseDeadPages();
  void noteSlot(KyDbObjectId id, int32_t index);

  std::vector<std::unique_ptr<Page<QvKeptId>>> pages_;
  std::vector<std::unique_ptr<Page<int32_t>>> bySlot_;  // the numbers, by the slots of the objects' records
  std::vector<size_t> used_;                            // the places in `pages_` that have a page
  size_t lastChecked_ = 0;                              // the place in `used_` where `releaseDeadPages` is
  uint32_t last_ = 1;
};
