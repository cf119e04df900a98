/*
 * Pins down what the text helpers do at their edges: empty and null input, negative lengths,
 * incomplete escapes and bytes beyond ASCII. Many of the tests run a table of inputs through one
 * helper and print the input that failed. Where a helper writes through a reference, the value is
 * also checked after failed calls, because it has to stay as it was. The tests share no variables.
 */
#include "foundation/text.h"

#include <gtest/gtest.h>

#include <cmath>
#include <set>

#include "foundation/tolerance.h"

using Pieces = std::vector<std::string>;

TEST(Tolerance, BoundsAreInclusiveAndNanIsNeverZero) {
  EXPECT_TRUE(QvT::IsZero(1e-10, 1e-10));
  EXPECT_TRUE(QvT::IsZero(-1e-10, 1e-10));
  EXPECT_FALSE(QvT::IsZero(1.0000001e-10, 1e-10));
  EXPECT_TRUE(QvT::IsZero(-0.0, 0));
  EXPECT_FALSE(QvT::IsZero(NAN, 1));
  // Infinity minus infinity is NaN, which lies within no tolerance.
  EXPECT_FALSE(QvT::IsEqual(INFINITY, INFINITY, 1));
}

TEST(Text, LeftAndRightTakeWhatIsThere) {
  EXPECT_EQ(QvT::left("abc", 2), "ab");
  EXPECT_EQ(QvT::left("abc", 4), "abc");
  // A negative length means the whole text here, but nothing at all for right().
  EXPECT_EQ(QvT::left("abc", -1), "abc");
  EXPECT_EQ(QvT::right("abc", 2), "bc");
  EXPECT_EQ(QvT::right("abc", 4), "abc");
  EXPECT_EQ(QvT::right("abc", -1), "");
  EXPECT_EQ(subString("abcdef", 4, 10), "ef");
  EXPECT_EQ(subString("abc", 3, 1), "");
  // The start is moved up to 0 and the length stays 2, so the result is "ab" and not empty.
  EXPECT_EQ(subString("abc", -2, 2), "ab");
  EXPECT_EQ(subString("abc", 1, -1), "bc");
}

TEST(Text, SplittingKeepsEmptyPiecesButNoneAtTheEnd) {
  const auto split = [](const char* text) {
    Pieces pieces;
    const bool any = QvT::splitString(text, ',', pieces);
    EXPECT_EQ(any, !pieces.empty());
    return pieces;
  };
  EXPECT_EQ(split("a,,b"), (Pieces{"a", "", "b"}));
  EXPECT_EQ(split("a,b,"), (Pieces{"a", "b"}));
  // The piece before the comma counts although it is empty; the one after it, at the end of the
  // text, does not.
  EXPECT_EQ(split(","), (Pieces{""}));
  EXPECT_EQ(split(""), Pieces());
  Pieces earlier{"x"};
  // The same empty text gave false above. With a piece already in the vector the answer is true,
  // so it speaks of the vector and not of this text.
  EXPECT_TRUE(QvT::splitString("", ',', earlier));
}

TEST(Text, ReplacedTextIsNotSearchedAgain) {
  const auto replaced = [](std::string text, const char* search, const char* replacement) {
    QvT::replaceAll(text, search, replacement);
    return text;
  };
  // Searching the replacement again would find a new "a" each time and never end.
  EXPECT_EQ(replaced("aa", "a", "aa"), "aaaa");
  EXPECT_EQ(replaced("xaxax", "ax", ""), "x");
  EXPECT_EQ(replaced("abc", "", "x"), "abc");
  EXPECT_EQ(replaced("abc", "d", "x"), "abc");
}

TEST(Text, WildcardsMatchTheWholeText) {
  // For "abcbcd" against "a*bcd" the star first tries to take nothing: "bc" fits, but then "b"
  // meets "d". The matcher has to go back and let the star take "bc". A star in the text, as in
  // the last row, is an ordinary character.
  static constexpr struct {
    const char *text, *pattern;
    bool matches;
  } kCases[] = {
      {"abc", "a*c", true},   {"abc", "a?c", true},  {"abc", "a*d", false},  {"", "*", true},
      {"x", "", false},       {"", "", true},        {"", "?", false},       {"abcbcd", "a*bcd", true},
      {"aXbXc", "*X*", true}, {"Abc", "abc", false}, {"abc", "abc**", true}, {"a*b*c", "a*c", true},
      {"*x", "*", true},
  };
  for (const auto& [text, pattern, matches] : kCases)
    EXPECT_EQ(QvT::wildcardMatch(text, pattern), matches) << text << " against " << pattern;
}

TEST(Text, NumbersHaveOnePointAndASignInFront) {
  // Blanks, a lone point and a lone minus pass, so a true result does not promise a digit.
  for (const char* text : {"  -12.5 ", "   ", "-.5", ".", "-", "007"})
    EXPECT_TRUE(isNumberText(text)) << text;
  for (const char* text : {"", "+5", "1e5", "5-", "1-2", "1.2.3", "--1", "1 2", "nan"})
    EXPECT_FALSE(isNumberText(text)) << text;
  EXPECT_FALSE(QvT::isNumber(nullptr));
}

TEST(Text, FoldingTouchesAsciiLettersAlone) {
  // The characters [ ` { are direct neighbours of the letter ranges in ASCII, so a bound that is
  // off by one shows up here.
  std::string text = "aZ[`{\xC3\xA9\xFF";
  EXPECT_EQ(stringToUpper(text), "AZ[`{\xC3\xA9\xFF");
  EXPECT_EQ(QvT::toLower(text), "az[`{\xC3\xA9\xFF");
}

TEST(Text, HttpAddressesInAnyLetterCase) {
  for (const char* url : {"http://a", "HTTPS://a", "Http://"}) EXPECT_TRUE(QvT::isHttpUrl(url)) << url;
  for (const char* url : {"http:/a", "https:/a", "httpx://", "ftp://a", "", " http://"})
    EXPECT_FALSE(QvT::isHttpUrl(url)) << url;
}

TEST(Text, ParametersThatAreMissingLeaveTheValue) {
  const QvT::Parameters parameters{{"a", "true"}, {"b", "True"}, {"c", "1"}};
  int32_t number = 7;
  // Keys are compared with their letter case: there is an "a" but no "A".
  EXPECT_FALSE(QvT::getBoolParam(&parameters, "A", number));
  EXPECT_FALSE(QvT::getBoolParam(nullptr, "a", number));
  EXPECT_EQ(number, 7);
  EXPECT_TRUE(QvT::getBoolParam(&parameters, "a", number));
  EXPECT_EQ(number, 1);
  bool flag = true;
  // The result tells that the key exists, not what it holds. "True" is not the exact word "true",
  // so the flag becomes false.
  EXPECT_TRUE(QvT::getBoolParam(&parameters, "b", flag));
  EXPECT_FALSE(flag);
  std::string text = "x";
  EXPECT_FALSE(QvT::getStringParam(&parameters, "d", text));
  EXPECT_EQ(text, "x");
  EXPECT_TRUE(QvT::getStringParam(&parameters, "c", text));
  EXPECT_EQ(text, "1");
}

TEST(Text, EscapesNeedAllTheirDigits) {
  uint16_t code = 7;
  // Four digits are taken and the "x" after them is left alone.
  EXPECT_TRUE(parseUnicodeEscape("\\u+00e9x", code));
  EXPECT_EQ(code, 0xE9);
  for (const char* text : {"\\U+00E", "\\U+00G1", "U+00E9", "\\U00E9", "\\", ""})
    EXPECT_FALSE(parseUnicodeEscape(text, code)) << text;
  EXPECT_EQ(code, 0xE9);
  // What lies after the end of the text is not part of it.
  EXPECT_FALSE(parseUnicodeEscape(std::string_view("\\U+1234").substr(0, 6), code));

  uint32_t page = 0;
  // The digit after the plus sign selects the page, here 2 for 41, and the four after it are the
  // code. 0 and 6 select none and are refused below.
  EXPECT_TRUE(parseMultiByteEscape("\\M+28140", code, page));
  EXPECT_EQ(code, 0x8140);
  EXPECT_EQ(page, 41u);
  for (const char* text : {"\\M+08140", "\\M+68140", "\\M+1814", "\\M+", "\\U+8140"})
    EXPECT_FALSE(parseMultiByteEscape(text, code, page)) << text;
  EXPECT_EQ(page, 41u);
}

TEST(Text, HexadecimalTextAndBack) {
  EXPECT_EQ(QvStringUtils::strToHex("A b\xFF"), "%41%20%62%FF");
  EXPECT_EQ(QvStringUtils::hexToStr("%41%20%62%ff"), "A b\xFF");
  EXPECT_EQ(QvStringUtils::hexToStr("ab%4"), "ab");
  // Both "%00" and the unreadable "%zz" become a zero byte. The length 4 is needed because the
  // literal would otherwise end at its first zero.
  EXPECT_EQ(QvStringUtils::hexToStr("a%00%zzb"), std::string("a\0\0b", 4));
  EXPECT_EQ(QvStringUtils::stringToHex("AB"), "4142");
  EXPECT_EQ(QvStringUtils::hexToString("4142"), "AB");
  EXPECT_EQ(QvStringUtils::hexToString("414"), "");
  // The pairs are "41", "-1" and "42"; conversion ends at the second, so the "B" is lost too.
  EXPECT_EQ(QvStringUtils::hexToString("41-142"), "A");  // a sign turns the pair into more than a byte
}

TEST(Text, BlankStart) {
  EXPECT_TRUE(QvStringUtils::strIsEmpty(nullptr, 3));
  // Only the first two characters are looked at, which leaves out the "x".
  EXPECT_TRUE(QvStringUtils::strIsEmpty("  x", 2));
  EXPECT_TRUE(QvStringUtils::strIsEmpty("x", 0));
  EXPECT_FALSE(QvStringUtils::strIsEmpty("  x", 3));
}

TEST(Text, Trimming) {
  std::string text = "  a b  ";
  EXPECT_EQ(trimLeftSpaces(text), "a b  ");
  // Works on what the call before left in the text; without that the two leading spaces would
  // still be there.
  EXPECT_EQ(trimRightChar(text, ' '), "a b");
  text = "xxx";
  EXPECT_EQ(trimLeftChar(text, 'x'), "");
  EXPECT_EQ(trimRightChar(text, 'x'), "");
}

TEST(Text, NewNamesDifferAndAreDecimal) {
  std::set<std::string> names;
  for (int i = 0; i < 1000; ++i) names.insert(QvT::CreateGUID());
  // A set drops repeated names, so a full count means that no two were equal.
  EXPECT_EQ(names.size(), 1000u);
  EXPECT_EQ(names.begin()->find_first_not_of("0123456789."), std::string::npos);
}
