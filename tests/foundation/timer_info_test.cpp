/*
 * Adds one record and checks that those at least as old as the window are dropped, with one
 * exactly that old.
 */
#include "foundation/timer_info.h"

#include <gtest/gtest.h>

TEST(TimerInfo, RecordsAsOldAsTheWindowGo) {
  const uint64_t now = platform::getTickMs();
  QvOnTimerInfo info;
  info.window = 100'000;
  info.records = {{now - 200'000, 1}, {now - 100'000, 2}, {now - 1, 3}};
  info.addRecord(4);
  ASSERT_EQ(info.records.size(), 2u);
  EXPECT_EQ(info.records.front().value, 3u);
  EXPECT_EQ(info.records.back().value, 4u);
}
