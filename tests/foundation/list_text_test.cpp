/*
 * Splits the text of a list into its items and reads single items as numbers or strings. Nested
 * lists stay one item with their parentheses, and reading stops at the first thing that is no
 * item, keeping what came before.
 */
#include "foundation/list_text.h"

#include <gtest/gtest.h>

using Items = std::vector<QvStringA>;

Items itemsOf(const char* text, bool unquote = true) {
  Items items;
  CStrList(text).getItems(items, unquote);
  return items;
}

TEST(ListText, Items) {
  // The raw strings marked with a dash contain a parenthesis followed by a quote, which would end
  // a plain raw string.
  const struct {
    const char* text;
    Items items;
  } cases[] = {
      {R"-((1.5, "ab", (2 "x)" 3), nil))-", {"1.5", "ab", R"-((2 "x)" 3))-", "Nil"}},
      {".5 -.25 +3 +.5", {"0.5", "-0.25", "3", "0.5"}},
      {"1\"a\"2-3", {"1", "a", "2", "-3"}},
      {"  ( 1 , 2 ) ", {"1", "2"}},
      {"(1 2 ; 3)", {"1", "2"}},
      {"1,,2", {"1"}},
      {"(1 \"open", {"1"}},
      {"(", {}},
      {"()", {}},
      {"", {}},
      // Only parentheses around the whole list are dropped.
      {"(1 2) (3 4)", {"(1 2)", "(3 4)"}},
      {"(1 2),3", {"(1 2)", "3"}},
      {"(10 20", {"10", "20"}},
      {"((1 2) 3)", {"(1 2)", "3"}},
      // Quotes inside a text, also in a nested list, which is read once more.
      {R"("a\"b" "6\"")", {"a\"b", "6\""}},
      {R"((("T=6\"" 1) 2))", {R"(("T=6\"" 1))", "2"}},
      // Characters whose second byte looks like a backslash.
      {"(\"\x95\x5C\" 1)", {"\x95\x5C", "1"}},
      {"\"\xB1\x5C\" 2", {"\xB1\x5C", "2"}},
  };
  // In 1"a"2-3 a quote or a sign is enough to begin a new item. An empty place, a semicolon or an
  // open quote ends the reading, so "1,,2" gives only "1".
  for (const auto& [text, items] : cases) EXPECT_EQ(itemsOf(text), items) << text;
  EXPECT_EQ(itemsOf(R"("a\"b" 1)", false), (Items{"\"a\"b\"", "1"}));
}

TEST(ListText, ItemsByIndex) {
  const CStrList list("(12 \"7\" abc \"x\")");
  // The bare word abc ends the list, so "x" behind it is not reached and index 2 is already out of
  // range.
  EXPECT_EQ(list.getCount(), 2u);
  EXPECT_EQ(list.getDouble(0), 12);
  EXPECT_EQ(list.getDouble(1), 7);
  EXPECT_EQ(list.getDouble(2), CStrList::kNoNumber);
  EXPECT_EQ(list.getDouble(-1), CStrList::kNoNumber);
  EXPECT_EQ(list.getString(2), "");
  EXPECT_EQ(CStrList("\"abc\"").getDouble(0), CStrList::kNoNumber);
}

TEST(ListText, TextAsNumber) {
  EXPECT_EQ(CStrList::toDouble("12abc", false), 12);
  EXPECT_EQ(CStrList::toDouble("12abc", true), CStrList::kNoNumber);
  EXPECT_EQ(CStrList::toDouble("", false), CStrList::kNoNumber);
  // Without the strict flag a text with no digits counts as 0, while an empty one is no number at
  // all.
  EXPECT_EQ(CStrList::toDouble("abc", false), 0);
}
