/*
 * Converts between UTF-16, UTF-8 and the byte strings of drawings, in which a character outside
 * the code page becomes a \U+ escape. The tests look for loss on the way there and back, above all
 * where the second byte of a Chinese character looks like a letter or a backslash.
 */
#include "foundation/drawing_text.h"

#include <gtest/gtest.h>

#include <random>

#include "foundation/code_page.h"

namespace {

TEST(DrawingText, HoldsWhatJavaScriptCanHold) {
  const struct {
    std::u16string text;
    std::string bytes;
  } cases[] = {
      {u"abc 汉字€", "abc \xBA\xBA\xD7\xD6\x80"},
      {u"ñ😀", "\\U+00F1\\U+D83D\\U+DE00"},
      {{0xDE00, u'a', 0xD83D}, "\\U+DE00a\\U+D83D"},
      {{u'a', 0, u'b'}, {"a\0b", 3}},
      // Escapes that the engine would not write are plain text.
      {u"\\U+6C49 \\u+00f1 \\U+00f1 \\U+0041 \\U+0000 \\M+5BABA \\U+12",
       "\\U+6C49 \\u+00f1 \\U+00f1 \\U+0041 \\U+0000 \\M+5BABA \\U+12"},
      // The second byte of 乗 is a backslash.
      {u"乗U+00F1", "\x81\\U+00F1"},
  };
  for (const auto& [text, bytes] : cases) {
    const QvStringA ansi = wideToAnsi(text);
    EXPECT_EQ(ansi.bytes(), bytes);
    EXPECT_EQ(ansiToWide(ansi), text) << bytes;
  }
}

TEST(DrawingText, ReturnsAnyUnitsAsTheyCame) {
  std::mt19937 random(1);
  std::u16string text;
  // A quarter of the units come from the four characters of an escape's beginning, so that whole
  // and broken beginnings turn up often. The fixed seed repeats the same text in each run.
  for (int i = 0; i < 200'000; ++i) text += random() % 4 ? char16_t(random()) : u"\\U+?"[random() % 4];
  EXPECT_EQ(ansiToWide(wideToAnsi(text)), text);
  EXPECT_EQ(ansiToUtf8(utf8ToAnsi(wideToUtf8(text))), wideToUtf8(text));
}

TEST(DrawingText, StepsOverSecondBytesThatLookLikeLetters) {
  // The second byte of 乤 is "a", that of 丄 is "A".
  const QvStringA name = utf8ToAnsi("Layer 乤x");
  EXPECT_EQ(ansiToUtf8(foldDrawingText(name)), "LAYER 乤X");
  EXPECT_TRUE(equalDrawingNames(name, utf8ToAnsi("lAYER 乤X")));
  // Folding byte by byte would turn "a" into "A" and make these two equal.
  EXPECT_FALSE(equalDrawingNames(utf8ToAnsi("乤"), utf8ToAnsi("丄")));
  EXPECT_FALSE(equalDrawingNames(name, "Layer"));
}

TEST(DrawingText, FormatsLikePrintf) {
  // The double nearest to 1.005 lies slightly below it, hence 1.00.
  EXPECT_EQ(QvStringA::format("%s %.2f %d%%", "a", 1.005, 7).bytes(), "a 1.00 7%");
}

}  // namespace

TEST(DrawingText, AZeroBehindAChineseCharacterStays) {
  // Three bytes for 图, the zero and the "A" make 5; without the length the string would end at the
  // zero.
  const std::string text("图\0A", 5);
  EXPECT_EQ(ansiToUtf8(utf8ToAnsi(text)), text);
}
