/*
 * Checks the conversion between code pages and UTF-16, first character by character on the table
 * object, then for whole strings with their escapes. Most tests load the real table file into the
 * one QvIconv instance, and the string functions then draw on that instance. The last test feeds
 * damaged copies of the file to a new instance and looks at which pages still work.
 */
#include "foundation/code_page.h"

#include <gtest/gtest.h>

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/temporary_folder.h"

namespace {

// The data files stand in the engine's folder, the test program beside that folder.
const std::string kTableFile = platform::engineFolder() + "engine/qviconv.data";

class CodePages : public testing::Test {
 protected:
  // The instance and the default page outlive a test, so both are put back here, even when an
  // ASSERT has left the test early.
  ~CodePages() override {
    QvIconv::releaseInstance();
    setDefaultCodePage(CodePage::kSimplifiedChinese);
  }
};

TEST_F(CodePages, MapEveryCodeBothWays) {
  const struct {
    int32_t page;
    // Singles are mapped codes from 128 to 255, doubles those above. One-way codes are mapped
    // codes whose character goes back to a different code, because two codes share that character.
    int singles, doubles, oneWay;
    uint16_t code;
    char16_t unit;
  } pages[] = {
      {28, 128, 0, 0, 0xB9, u'ą'},        {29, 128, 0, 0, 0xC6, u'Ж'},      {30, 128, 0, 0, 0x80, u'€'},
      {32, 125, 0, 0, 0xD9, u'Ω'},        {33, 128, 0, 0, 0xFD, u'ı'},      {34, 117, 0, 0, 0xE0, u'א'},
      {35, 128, 0, 0, 0xC8, u'ب'},        {36, 126, 0, 0, 0xE0, u'ą'},      {37, 120, 0, 0, 0xA1, u'ก'},
      {38, 64, 9604, 398, 0x82A0, u'あ'}, {39, 1, 21791, 0, 0xBABA, u'汉'}, {40, 1, 17048, 0, 0xB0A1, u'가'},
      {41, 1, 13911, 10, 0xBA7E, u'漢'},  {42, 4, 17049, 0, 0x8861, u'가'},
  };
  QvIconv& iconv = QvIconv::getInstance();
  ASSERT_TRUE(iconv.loadTableFile(kTableFile));
  for (const auto& expected : pages) {
    SCOPED_TRACE(expected.page);
    EXPECT_EQ(iconv.charToUnicode(expected.code, expected.page), expected.unit);
    int singles = 0, doubles = 0, oneWay = 0;
    for (int code = 128; code <= 0xFFFF; ++code) {
      const char16_t unit = iconv.charToUnicode(code, expected.page);
      // A unit of 0 means that the page has no such code, so it is not counted.
      if (unit == 0) continue;
      ++(code < 256 ? singles : doubles);
      // The high half of a double code is its lead byte: 0x82A0 becomes the bytes 82 A0.
      const std::string bytes = {char(code >> 8), char(code)};
      ASSERT_EQ(iconv.tableOf(expected.page).characterLength(bytes, 0), code < 256 ? 1 : 2) << code;
      const uint16_t back = iconv.unicodeToChar(unit, expected.page);
      oneWay += back != code;
      // A code may come back as another one, but that one must stand for the same character. Page
      // 38 has 398 such codes.
      ASSERT_EQ(iconv.charToUnicode(back, expected.page), unit) << std::hex << code;
    }
    EXPECT_EQ(singles, expected.singles);
    EXPECT_EQ(doubles, expected.doubles);
    EXPECT_EQ(oneWay, expected.oneWay);
  }
}

TEST_F(CodePages, SingleCharactersComeWithAStatus) {
  QvIconv& iconv = QvIconv::getInstance();
  ASSERT_TRUE(iconv.loadTableFile(kTableFile));
  EXPECT_EQ(iconv.getCodePage(99, true), nullptr);
  const struct {
    int32_t page;
    uint16_t code, unit;
    int status;
  } cases[] = {{99, 'a', 'a', 0}, {99, 0xE9, 0, -1},      {30, 0xE9, 0xE9, 0},
               {37, 0xFF, 0, 0},  {39, 0xBABA, u'汉', 0}, {39, 0xFEFE, 0, -1}};
  uint16_t out = 1;
  // A failed conversion also sets the output: after 'a' the second case must leave 0. A single
  // code that a known page lacks, such as 0xFF on page 37, gives 0 with status 0, whereas the
  // missing double code 0xFEFE on page 39 gives -1.
  for (const auto& [page, code, unit, status] : cases) {
    EXPECT_EQ(iconv.charToUnicode(code, page, out), status) << code;
    EXPECT_EQ(out, unit) << code;
  }
  EXPECT_EQ(iconv.unicodeToChar(u'汉', 30, out), -1);
  // Page 30 has no 汉, so the page in the last argument is asked and its code 0xBABA is the result.
  EXPECT_EQ(iconv.unicodeToChar(u'汉', 30, out, iconv.getCodePage(39, true)), 0);
  EXPECT_EQ(out, 0xBABA);
}

TEST_F(CodePages, TheCompiledInPageIsThatOfTheFile) {
  ASSERT_TRUE(QvIconv::getInstance().loadTableFile(kTableFile));
  const QvCodePageTable& page = QvIconv::getInstance().tableOf(CodePage::kSimplifiedChinese);
  // Two separate objects are needed here, or the loop would compare a table with itself.
  ASSERT_NE(&page, &drawingCodePage());
  for (int value = 0; value <= 0xFFFF; ++value) {
    ASSERT_EQ(page.toUnicode(value), drawingCodePage().toUnicode(value)) << value;
    ASSERT_EQ(page.fromUnicode(value), drawingCodePage().fromUnicode(value)) << value;
  }
}

TEST_F(CodePages, ConvertWithEscapes) {
  const struct {
    int32_t page;
    std::string bytes;
    std::u16string text;
    std::string back;  // where it differs from `bytes`
  } cases[] = {
      {30, "caf\xE9", u"café", ""},
      {30, "\\U+6C49", u"汉", ""},
      {30, "\\u+00e9 \\U+00G1", u"é \\U+00G1", "\xE9 \\U+00G1"},
      {38, "\x82\xA0\xB1", u"あｱ", ""},
      {22, "\x82\xA0", u"あ", ""},
      {30, "\\M+182A0", u"あ", "\\U+3042"},
      {30, "\\M+18140\\M+682A0", u"\u3000\\M+682A0", "\\U+3000\\M+682A0"},
      // Codes that the page lacks: doubles, a lead byte at the end, one before a quote.
      {39, "\xFE\xFE", u"\\M+5FEFE", "\\M+5FEFE"},
      {39, "a\x81", u"a\u0081", "a\\U+0081"},
      {39, "\x81\" \xBA\xBA", u"\u0081\" 汉", "\\U+0081\" \xBA\xBA"},
      {37, "\xFF", u"ÿ", "\\U+00FF"},
      {99, "\xE9", u"é", "\\U+00E9"},
      {45, "\xF0\x9F\x98\x80\xC3\xA9\xE6\xB1\x89\\U+0041", u"😀é汉\\U+0041", ""},
      {45, "\xC3\xA9\xE9\\U+0041", u"Ã©éA",
       "\xC3\x83\xC2\xA9\xC3\xA9"
       "A"},
      {0, "\xBA\xBA", u"汉", ""},
      {46, "\xBA\xBA", u"汉", ""},
  };
  ASSERT_TRUE(QvIconv::getInstance().loadTableFile(kTableFile));
  // In \M+182A0 the digit 1 selects the Japanese page and 82A0 is the code there. Page 30 lacks
  // that character, so it goes back as \U+3042. With the digit 6 the escape stays plain text. On
  // page 45 valid UTF-8 keeps its escapes as text; if one byte is invalid, each byte becomes a
  // character of its own and escapes are resolved.
  for (const auto& [page, bytes, text, back] : cases) {
    SCOPED_TRACE(bytes);
    EXPECT_EQ(codePageToWideString(bytes.c_str(), page), text);
    EXPECT_EQ(wideToCodePageString(text.c_str(), page).bytes(), back.empty() ? bytes : back);
  }

  std::u16string untouched = u"as before";
  // Empty input returns false and leaves the target as it was.
  EXPECT_FALSE(codePageToWide("", untouched, 39));
  EXPECT_EQ(untouched, u"as before");
  // The last argument turns the reading of escapes off.
  EXPECT_TRUE(codePageToWide("\\U+0041", untouched, 39, false));
  EXPECT_EQ(untouched, u"\\U+0041");
}

TEST_F(CodePages, TheDefaultPageStandsForZero) {
  ASSERT_TRUE(QvIconv::getInstance().loadTableFile(kTableFile));
  setDefaultCodePage(30);
  // Naming kDefault itself changes nothing: page 30 stays, as the byte E9 for é shows.
  setDefaultCodePage(CodePage::kDefault);
  EXPECT_EQ(codePageToWideString("\xE9", 0), u"é");
  EXPECT_EQ(wideToCodePageString(u"é", CodePage::kDefault).bytes(), "\xE9");
}

// Each case writes some bytes over the table file. Page 28 has the first block, page 29 the next.
TEST_F(CodePages, DamagedTableFilesHarmOnlyWhatIsDamaged) {
  const size_t block = 14;
  const struct {
    size_t position;
    std::string bytes;
    bool loads, keepsPage28;
  } cases[] = {
      {0, "\x02", false, false},                      // version
      {2, std::string(2, 0), false, false},           // page count
      {2, "\xFF\xFF", false, false},                  // a directory longer than the file
      {4 + 7, "X", false, false},                     // name
      {block + 8, "\xFF\xFF\xFF\xFF", true, false},   // lead-byte ranges
      {block + 12, "\xFF\xFF\xFF\xFF", true, false},  // code ranges
      {block + 16, "\xFF\xFF\xFF\xFF", true, false},  // UTF-16 values
      {block + 16, "\x01", true, true},               // more values than codes: no double codes
  };
  const TemporaryFolder folder;
  std::string original;
  ASSERT_EQ(platform::readWholeFile(kTableFile, original), platform::ReadFailure::none);
  for (const auto& [position, bytes, loads, keepsPage28] : cases) {
    SCOPED_TRACE(position);
    // As many bytes are replaced as are put in, so everything behind them keeps its position.
    folder.file("table", std::string(original).replace(position, bytes.size(), bytes));
    QvIconv::releaseInstance();
    EXPECT_EQ(QvIconv::getInstance().loadTableFile(folder / "table"), loads);
    // Without its table, page 28 passes the byte on as a unit of the same value: B9 becomes
    // U+00B9, which is ¹.
    EXPECT_EQ(codePageToWideString("\xB9", 28), keepsPage28 ? u"ą" : u"¹");
    EXPECT_EQ(codePageToWideString("\xC6", 29), loads ? u"Ж" : u"Æ");
    // Page 39 works even when the file is refused, because its table is also compiled in.
    EXPECT_EQ(codePageToWideString("\xBA\xBA", 39), u"汉");
  }
  QvIconv::releaseInstance();
  EXPECT_FALSE(QvIconv::getInstance().loadTableFile(folder / "missing"));
}

}  // namespace
