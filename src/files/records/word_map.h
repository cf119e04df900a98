#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <unordered_map>
#include <vector>

#include "database/ids/object_id.h"
#include "platform/object_memory.h"

// Finds the objects of a drawing file by the words that stand for them there. The engine's own words are
// numbers in a row, so that most objects pay eight bytes. Those of other programs may be any numbers.
class QvWordMap {
 public:
  // The map takes no more memory than the file has bytes, whatever words the file has.
  explicit QvWordMap(uint32_t fileSize) : pages_(fileSize / kBytesForPage + kLeastPages) {}

  // The null id when the word stands for no object.
  KyDbObjectId find(uint64_t word) const;
  // Does nothing when the word is 0 or stands for an object already.
  void add(uint64_t word, KyDbObjectId id);

 private:
  static constexpr uint64_t kPageSize = 512;
  struct Page : platform::InObjectMemory, std::array<KyDbObjectId, kPageSize> {};
  static constexpr uint32_t kBytesForPage = 2 * sizeof(Page), kLeastPages = 16;

  std::vector<std::unique_ptr<Page>> pages_;
  uint64_t first_ = 0;  // the word at which the pages begin, set when the first object comes
  std::unordered_map<uint64_t, KyDbObjectId> far_;
};
