#include "platform/address_range.h"

#include <gtest/gtest.h>

TEST(AddressRange, GrowsInPlaceUpToItsEnd) {
  // Far more than a process may have, so it has to be content with less.
  platform::AddressRange range(uint64_t{1} << 60, uint64_t{4} << 20);
  ASSERT_NE(range.begin(), 0U);
  EXPECT_LT(range.size(), uint64_t{1} << 60);

  platform::AddressRange small(uint64_t{4} << 20, uint64_t{4} << 20);
  ASSERT_TRUE(small.use(1));
  auto* bytes = reinterpret_cast<uint8_t*>(small.begin());
  bytes[0] = 1;
  ASSERT_TRUE(small.use(small.size()));
  EXPECT_EQ(bytes[0], 1);
  EXPECT_EQ(bytes[small.size() - 1], 0);
  EXPECT_FALSE(small.use(small.size() + 1));

  platform::AddressRange none(uint64_t{1} << 60, uint64_t{1} << 59);
  EXPECT_EQ(none.size(), 0U);
  EXPECT_FALSE(none.use(1));
}
