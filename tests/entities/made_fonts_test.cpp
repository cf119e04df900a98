#include <gtest/gtest.h>

#include "display/appearance/linetype_glyphs.h"
#include "foundation/code_page.h"
#include "text/fonts/font_folder.h"
#include "text/fonts/shx_registry.h"

namespace {

// A text is measured up to its last letter's start plus the width of that letter's strokes.
TEST(MadeFonts, HaveNoEmptyGlyphsAndNoneThatLeavesItsText) {
  QvShxFile text, big;
  ASSERT_TRUE(text.Load(findFontFile("txt.shx")) && big.Load(findFontFile("hztxt.shx")));
  for (const char16_t character :
       std::u16string_view(u"A℃℉ⅤⅩǚ⌀•∆\u2126½¼¾®©™¥€£¿¡‘’“”„«»–′″§№·・áčđęğįłőşťůžəþẞĲẅŊŧǥǯŀḃǿαώІїўґѝ")) {
    ASSERT_TRUE(text.hasCharacter(character)) << wideToUtf8({&character, 1});
    EXPECT_TRUE(text.glyph(character)->strokes) << wideToUtf8({&character, 1});
  }
  // What JavaScript writes into numbers: minus signs, a hyphen, blanks, and marks without any width.
  for (const char16_t sign : std::u16string_view(u"\u2212\u2011")) EXPECT_TRUE(text.glyph(sign)->strokes);
  for (const char16_t blank : std::u16string_view(u"\u00A0\u2000\u2007\u2009\u200A\u202F")) {
    EXPECT_EQ(text.glyph(blank)->advance, text.glyph(' ')->advance);
  }
  EXPECT_EQ(text.glyph(0x200E)->advance, 0);
  EXPECT_TRUE(big.hasCharacter(0xA1E6)) << "and so it has ℃";
  std::u16string leaving;
  for (int code = 0x8140; code <= 0xFEFE; ++code) {
    const QvShxFile::stuShxData* glyph = big.glyph(static_cast<uint16_t>(code));
    if (!glyph || code == QvShxFilesManage::kDrawingWideSpace) continue;
    ASSERT_TRUE(glyph->strokes) << std::hex << code;
    if (glyph->left <= 1e-9) continue;
    leaving +=
        QvIconv::getInstance().charToUnicode(static_cast<uint16_t>(code), CodePage::kSimplifiedChinese);
  }
  EXPECT_EQ(wideToUtf8(leaving), "〔〈《「『〖【（［｛〝") << "only what opens something";
}

// The code page of drawings has many of these letters. In linetypes they come from the text font even so.
TEST(MadeFonts, LinetypesHaveTheLettersOfTextFonts) {
  QvShxFilesManage& fonts = Qv::ShxFilesManager();
  QvShxFile& text = *fonts.findOrLoad("txt.shx", false, false);
  const uint64_t font = linetypeFontId("txt.shx", false);
  for (const uint64_t bigFont : {linetypeFontId("hztxt.shx", true), linetypeSampleFontId()}) {
    for (const std::u16string_view word : {u"Kühlwasser", u"60°C", u"Eau usée", u"Газ", u"“Øl”"}) {
      const std::vector<QvLinetypeGlyph> glyphs = linetypeGlyphs(wideToAnsi(word), 0, font, bigFont);
      ASSERT_EQ(glyphs.size(), word.size()) << wideToUtf8(word);
      for (size_t i = 0; i < word.size(); ++i) {
        const QvShxFile::stuShxPline* stroke = text.glyph(word[i])->strokes.get();
        for (const auto& points : glyphs[i].strokes) {
          ASSERT_TRUE(stroke && stroke->points == points) << wideToUtf8(word) << " at " << i;
          stroke = stroke->next.get();
        }
        EXPECT_FALSE(stroke) << wideToUtf8(word) << " at " << i;
      }
    }
    EXPECT_EQ(linetypeGlyphs(wideToAnsi(u"\uFEFFGas\u00AD"), 0, font, bigFont).size(), 3);
  }
}

}  // namespace
