#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <vector>

#include "database/ids/handle.h"
#include "database/ids/object_id.h"
#include "platform/object_memory.h"

// Who has which handle in one drawing, and which handle comes next. Handles whose top byte is 0 are small and
// count upwards; others are only given out once a start was set for them.
class KyDbHandleTable {
 public:
  // Stands for "no handle of its own": anybody may have it, and nobody is found by it.
  static constexpr uint64_t kShared = 0x00FF'FFFF'FFFF'FFF0;

  // False for the null handle and for a taken one. An object that is in no file makes room for others.
  bool addHandle(KyDbHandle handle, KyDbObjectId id);
  // One that nobody has; it is taken once it is added.
  KyDbHandle allocHandle();
  // The same. Collisions are always looked for: that costs one read of a page.
  void allocHandle(KyDbHandle& handle, bool /*checkCollisions*/) { handle = allocHandle(); }
  KyDbObjectId findObjectId(KyDbHandle handle) const;
  void eraseHandle(KyDbHandle handle);

  // The last small handle given out. Setting it takes values from 300 up to the largest small handle.
  uint64_t getCurrentMaxHandle() const { return lastSmall_; }
  void setCurrentMaxHandle(uint64_t value);
  // Where large handles start; 0 turns them off. False, and nothing changed, for a small value.
  bool reInitCurLargeAllocHandle(uint64_t value);
  // The default drawing is complete: its handles stay below 301.
  void resetForDefaultDrawing();

 private:
  // Handles in a row share a page, so most objects pay eight bytes. Handles too far up stand in a map.
  static constexpr uint64_t kPageSize = 512;
  struct Page : platform::InObjectMemory, std::array<KyDbObjectId, kPageSize> {};

  bool isFree(uint64_t small) const;
  uint64_t highestSmall() const;
  uint64_t nextSmall();
  uint64_t nextLarge();

  std::vector<std::unique_ptr<Page>> pages_;
  std::map<uint64_t, KyDbObjectId> far_;
  uint64_t lastSmall_ = 1;
  uint64_t lastGap_ = 300;  // the last one found when there was no room above the highest
  uint64_t nextLarge_ = 0;  // 0: off
};

class KyDbDatabase;

namespace Qv {

// See `KyDbHandleTable::reInitCurLargeAllocHandle`.
bool reInitCurLargeAllocHandle(KyDbDatabase* database, uint64_t value);

}  // namespace Qv
