#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <unordered_map>
#include <vector>

#include "database/ids/object_id.h"
#include "platform/object_memory.h"

// Finds the objects of a drawing file by the words that stand for them there. Our own words are numbers in a
// row, so that most objects pay eight bytes; other programs' may be anything.
class QvWordMap {
 public:
  // Takes no more memory than the file does, whatever its words are.
  explicit QvWordMap(uint32_t fileSize) : pages_(fileSize / kBytesForPage + kLeastPages) {}

  // The null id when the word stands for nothing.
  KyDbObjectId find(uint64_t word) const;
  // Does nothing when the word is 0 or stands for an object already.
  void add(uint64_t word, KyDbObjectId id);

 private:
  static constexpr uint64_t kPageSize = 512;
  struct Page : platform::InObjectMemory, std::array<KyDbObjectId, kPageSize> {};
  static constexpr uint32_t kBytesForPage = 2 * sizeof(Page), kLeastPages = 16;

  std::vector<std::unique_ptr<Page>> pages_;
  uint64_t first_ = 0;  // the word in front of all pages, known with the first object
  std::unordered_map<uint64_t, KyDbObjectId> far_;
};
