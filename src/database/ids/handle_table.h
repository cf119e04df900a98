#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <vector>

#include "database/ids/handle.h"
#include "database/ids/object_id.h"
#include "platform/object_memory.h"

// Finds the objects of one drawing by their handles, and gives out new handles. A handle is small when its
// top byte is 0, else large. New objects get small handles, which count upwards, until
// `reInitCurLargeAllocHandle` sets a start for large ones.
class KyDbHandleTable {
 public:
  // For objects without a handle of their own: any number of them may have this one, and none is found by it.
  static constexpr uint64_t kShared = 0x00FF'FFFF'FFFF'FFF0;

  // False for the null handle and for a taken one. When the object that has it is in no file (`kRunTime`),
  // that one gets another handle instead.
  bool addHandle(KyDbHandle handle, KyDbObjectId id);
  // A handle that nobody has. It counts as taken only after `addHandle`.
  KyDbHandle allocHandle();
  // The handle is always one that nobody has, whatever `checkCollisions` says.
  void allocHandle(KyDbHandle& handle, bool /*checkCollisions*/) { handle = allocHandle(); }
  KyDbObjectId findObjectId(KyDbHandle handle) const;
  void eraseHandle(KyDbHandle handle);

  // The latest small handle: new objects get the next free one above it. The setter ignores values below 300,
  // which are for the default drawing, and large ones.
  uint64_t getCurrentMaxHandle() const { return lastSmall_; }
  void setCurrentMaxHandle(uint64_t value);
  // New objects get large handles from this one on; with 0 they get small ones again. False, and nothing
  // changed, for other small values and for those above 0xFF00'0000'0000'0000.
  bool reInitCurLargeAllocHandle(uint64_t value);
  // To be called when the default drawing is complete: the next new object gets the handle 301.
  void resetForDefaultDrawing();

 private:
  // Handles in a row share a page, so that most objects pay eight bytes. Those from 10,000,000 on stand in a
  // map.
  static constexpr uint64_t kPageSize = 512;
  struct Page : platform::InObjectMemory, std::array<KyDbObjectId, kPageSize> {};

  bool isFree(uint64_t small) const;
  uint64_t highestSmall() const;
  uint64_t nextSmall();
  uint64_t nextLarge();

  std::vector<std::unique_ptr<Page>> pages_;
  std::map<uint64_t, KyDbObjectId> far_;
  uint64_t lastSmall_ = 1;
  uint64_t lastGap_ = 300;  // the search for gaps goes on here once the highest small handle is taken
  uint64_t nextLarge_ = 0;  // 0: off
};

class KyDbDatabase;

namespace Qv {

// See `KyDbHandleTable::reInitCurLargeAllocHandle`.
bool reInitCurLargeAllocHandle(KyDbDatabase* database, uint64_t value);

}  // namespace Qv
