/*
 * Checks that a thread keeps its number and that another thread has a different one.
 */
#include "platform/process.h"

#include <gtest/gtest.h>

#include <thread>

TEST(Process, ThreadsHaveNumbersOfTheirOwn) {
  const uint32_t here = platform::threadId();
  uint32_t there = 0;
  std::thread([&] { there = platform::threadId(); }).join();
  EXPECT_EQ(here, platform::threadId());
  EXPECT_NE(here, there);
}
