#include "platform/object_memory.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <vector>

TEST(ObjectMemory, BlocksNeverOverlapThroughReuse) {
  struct Block {
    uint8_t* bytes;
    size_t size;
    uint8_t mark;
  };
  std::vector<Block> blocks;
  uint8_t mark = 0;
  for (int round = 0; round < 3; ++round) {
    for (int i = 0; i < 20'000; ++i) {
      const size_t size = size_t(i) * 7919 % 1100 + 1;  // on both sides of the largest size that is kept
      auto* bytes = static_cast<uint8_t*>(platform::allocateObject(size));
      ASSERT_EQ(reinterpret_cast<uintptr_t>(bytes) % 16, 0u);
      std::fill_n(bytes, size, ++mark);
      blocks.push_back({bytes, size, mark});
    }
    // Every other one goes, so that the next round mixes old and new memory.
    bool keep = false;
    std::erase_if(blocks, [&](const Block& block) {
      EXPECT_EQ(std::count(block.bytes, block.bytes + block.size, block.mark), ptrdiff_t(block.size));
      keep = !keep;
      if (!keep) platform::freeObject(block.bytes, block.size);
      return !keep;
    });
  }
  for (const Block& block : blocks) platform::freeObject(block.bytes, block.size);
}
