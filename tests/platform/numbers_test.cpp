/*
 * Checks that formatted texts come out whole at any tested length and that parsing tells where a
 * number ended.
 */
#include "platform/numbers.h"

#include <gtest/gtest.h>

namespace {

__attribute__((format(printf, 1, 2))) std::string format(const char* pattern, ...) {
  va_list arguments;
  va_start(arguments, pattern);
  std::string text = platform::formatText(pattern, arguments);
  va_end(arguments);
  return text;
}

}  // namespace

TEST(Numbers, TextsOfAnyLengthAreFormatted) {
  for (const int length : {0, 1, 255, 256, 5000}) {
    // Widths 0 and 1 add no padding; 256 gives 255 zeros and the 7.
    EXPECT_EQ(format("%0*d", length, 7), length < 2 ? "7" : std::string(length - 1, '0') + "7");
  }
  // 0.125 is exact in binary, so the tie goes to the even digit.
  EXPECT_EQ(format("%s|%.2f", "", 0.125), "|0.12");
}

TEST(Numbers, ReadingStopsWhereTheNumberEnds) {
  const char* text = " -1.5e3,7";
  const char* end = nullptr;
  EXPECT_EQ(platform::parseDouble(text, &end), -1500);
  EXPECT_STREQ(end, ",7");
  EXPECT_EQ(platform::parseDouble("x", &end), 0);
  EXPECT_STREQ(end, "x");
}
