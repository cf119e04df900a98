/*
 * Reads typed values from a JSON object by name. A getter returns false when the name is missing
 * or the type does not fit, and a text that is no complete object makes the whole holder invalid.
 */
#include "foundation/json_parameters.h"

#include <gtest/gtest.h>

TEST(JsonParameters, EachGetterTakesItsOwnType) {
  QvJsonParamValue options(
      R"({"on": true, "one": 1, "large": 18446744073709551615, "half": 0.5, "name": "a\u0000b"})");
  bool flag = false;
  int whole = 0;
  double number = 0;
  std::string text;
  EXPECT_FALSE(options.getBool("one", flag) || options.getBool("ON", flag) ||
               options.getInt("large", whole) || options.getInt("half", whole) ||
               options.getDouble("name", number) || options.getString("on", text));
  EXPECT_TRUE(options.getBool("on", flag) && options.getInt("one", whole) &&
              options.getDouble("large", number) && options.getString("name", text));
  // 18446744073709551615 is 2^64 - 1, and the nearest double is 2^64. The name has 3 characters,
  // counting the zero.
  EXPECT_EQ(std::tuple(flag, whole, number, text.size()), std::tuple(true, 1, 0x1p64, 3));
  options.setBool("on", false);
  options.setBool("on", true);
  // The first setBool outranks the parsed true, but the second does not outrank the first.
  EXPECT_TRUE(options.getBool("on", flag) && !flag);
}

TEST(JsonParameters, OnlyAnObjectHasValues) {
  EXPECT_TRUE(QvJsonParamValue("{}").isValid());
  const std::string deep(200'000, '[');
  for (const char* json :
       std::initializer_list<const char*>{nullptr, "", "[1]", R"({"a": 1)", deep.c_str()}) {
    int value;
    EXPECT_FALSE(QvJsonParamValue(json).isValid() || QvJsonParamValue(json).getInt("a", value));
  }
}
