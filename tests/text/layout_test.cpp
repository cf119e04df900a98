/*
 * Tests the path from coded text to placed fragments: characters are decoded, contents are cut
 * into fragments with properties, and these are laid out in lines, paragraphs and columns. Tokens
 * runs the first steps alone and writes the result as one string. The Layout fixture runs the
 * whole, with units of a fixed width, so that the places expected can be worked out by hand. The
 * last tests check rules on random, long or awkward contents instead of fixed places.
 */
#include "text/layout/layout.h"

#include <gtest/gtest.h>

#include <ctime>
#include <numbers>
#include <random>

#include "foundation/code_page.h"
#include "foundation/text.h"
#include "text/layout/tokeniser.h"

using namespace QvMText;

namespace {

// Without fonts: every unit is 0.6 text heights wide.
class PlainCall : public IQvTextCall {
 public:
  // Registers itself for as long as it lives. As the first member of the fixture it is there
  // before the layout data and goes after them.
  PlainCall() { Init(this); }
  ~PlainCall() override { Init(nullptr); }
  IQvFontFile* createFontFile(const QvString&, bool) override { return nullptr; }
  IQvTtfFontFile* createTtfFontFile(const QvString&) override { return nullptr; }
};

struct Tokens {
  explicit Tokens(const char16_t* contents, bool fieldSpans = false) : reader(contents, nullptr, nullptr) {
    // Size 2 is the start for relative codes and for distances that count in text heights.
    properties.back().setTextSize(2);
    reader.takeFontsOf(properties.back());
    reader.fieldSpans = fieldSpans;
    // Leaves the state after the last code at the back of properties, where the tests look for it.
    parseFragments(reader, fragments, properties, paragraphs);
  }

  // "|" between fragments, and "+" where they may be joined.
  std::string text() const {
    std::u16string all;
    for (const TextProps& f : fragments) {
      // The mark before a fragment comes from that fragment's own flag. A "|" at the very end thus
      // stands before an empty last fragment.
      if (&f != &fragments.front()) all += f.noMerge ? '|' : '+';
      if (f.isStacked) all.append(f.topSlice()).append({'(', f.stackType, ')'}).append(f.bottomSlice());
      all.append(f.isTab         ? u"<tab>"
                 : f.isLineBreak ? u"<break>"
                 : f.isField     ? u"<field>"
                                 : u"")
          .append(f.slice());
    }
    return wideToUtf8(all);
  }

  MTextIterator reader;
  std::deque<TextProps> properties{1};
  FragmentList fragments;
  ParagraphList paragraphs;
};

class Layout : public testing::Test {
 protected:
  // Lines are 5 apart, and a unit is 1 wide.
  Layout() {
    // A unit is 0.6 * 3 = 1.8 wide, which this scale brings to 1.
    data.textHeight = 3;
    base.setXScale(1 / 1.8);
  }

  // The answer refers to out, which the next call empties. Copy it to compare two layouts.
  const std::vector<MTextFragmentData>& layOut(const QvString& contents) {
    data.contents = contents;
    out.clear();
    MTextRenderer::explodeFragments(data, columns, &base, &out);
    return out;
  }
  // Each fragment that shows something, with its place.
  std::string placed(const QvString& contents) {
    std::string all;
    for (const MTextFragmentData& f : layOut(contents)) {
      // Adding 0.0 turns a negative zero into a plain one, which would otherwise print as "-0".
      const auto rounded = [](double value) { return std::round(value * 1000) / 1000 + 0.0; };
      if (f.text.isEmpty()) continue;
      all += QvStringUtils::Format("[%s]%g,%g ", wideToUtf8(f.text.view()).c_str(), rounded(f.position.x),
                                   rounded(f.position.y));
    }
    return trimRightChar(all, ' ');
  }

  PlainCall call;
  MTextRendererData data;
  ColumnsData columns;
  TextProps base;
  std::vector<MTextFragmentData> out;
};

TEST(WideString, CopiesPartWhenOneChanges) {
  QvString text(u"a-b-c \t"), copy = text;
  // Compares addresses: both strings share one buffer until one of them changes.
  EXPECT_EQ(copy.c_str(), text.c_str());
  EXPECT_EQ(copy.trimRight().replace(u"-", u"--"), 2);
  EXPECT_TRUE(text == u"a-b-c \t" && copy.makeUpper() + u'!' == u"A--B--C!");
  // Lengths beyond the text are cut to it, negative ones give nothing, and a null pointer is empty
  // whatever length comes with it.
  EXPECT_TRUE(text.left(99) == text && text.right(-1).isEmpty() && QvString(nullptr, 5).isEmpty());
  // findOneOf looks for the earliest place in the text, so "b" at 2 wins over "c" at 4, although
  // "c" is asked first.
  EXPECT_EQ(std::tuple(text.find(u'x'), text.findOneOf(u"cb"), text.iCompare(u"A-C")), std::tuple(-1, 2, -1));
}

TEST(Characters, EscapesAndSymbolsAreReadForTheFont) {
  QvFont old, unicode;
  unicode.setFlags(QvFont::kByTypeface);
  // The same sign reads differently by font: a degree sign stays for one set by typeface, becomes
  // 0x7F for the other, and 0x100 without a font. An escape takes exactly four hexadecimal digits,
  // so the fifth in "4E2D5" is text and "00B" is no escape.
  const std::tuple<const char16_t*, QvFont*, std::u16string_view> cases[] = {
      {u"\\u+00b0±Ø\uE531", &unicode, u"°±Ø\x83"},
      {u"°\uF8FD\u2205", &old, u"\x7F\uF8FD\x81"},
      {u"°±Ø", nullptr, u"\x100\x101\x102"},
      {u"\\U+4E2D5\\U+00B", nullptr, u"中5\\U+00B"},
      {u"\\M+500B0\\M+6B0A1", nullptr, u"°\\M+6B0A1"}};
  for (const auto& [text, font, codes] : cases) {
    TextIterator reader(text, font, nullptr);
    std::u16string read;
    while (!reader.atEnd) read += reader.nextChar();
    EXPECT_EQ(read, codes);
    // Reading past the end is allowed and goes on giving 0.
    EXPECT_EQ(reader.nextChar(), 0);
  }
}

TEST(Tokeniser, CutsContentsIntoFragments) {
  // Setting the same colour again leaves fragments joinable, while a change parts them. Chinese
  // characters stand alone except that a comma stays with the one before it, and a no-break space
  // holds its neighbours together. An escaped slash within a stack is text, not its divider.
  const std::pair<const char16_t*, const char*> cases[] = {
      {u"", ""},
      {u"  one  two", "  +one  +two"},
      {u"a\\Lb\\lc{d}}e", "a|b|c|d|e"},
      {u"\\C1;a\\C1;b\\C2;c", "a+b|c"},
      {u"中文，字a\u00A0中", "中+文，+字+a\u00A0中"},
      {u"a\tb\nc\\Pd\r\u200Ee", "a|<tab>|b+<break>+c+<break>+d+e"},
      {u"1%%d%%C2%%x%%", "1°∅2%%x%%"},
      {u"\\{\\\\a\\~\\z\\%b\\", "{|\\|a|\\~|\\z+\\+%b|\\"},
      {u"\\A1x\\G12;y\\H", "x|y|"},
      {u"\\S1/2;\\S1\\/2#3;\\S%%d;\\Sa^b~.c", "1(/)2|1/2(#)3|°(^)|ab(^)c|"},
      {u"a\\U+00B0b%<c>%", "a\\U+00B0b%<c>%"},
  };
  for (const auto& [contents, fragments] : cases) EXPECT_EQ(Tokens(contents).text(), fragments);
  // Of two openings before one end, the first stays as text and the second starts the field.
  EXPECT_EQ(Tokens(u"a%<\\b\\c>%d%<e%<f>%", true).text(), "a|<field>b\\c|d%<e|<field>f|");
}

TEST(Tokeniser, CodesSetProperties) {
  // Copies the properties, as the Tokens they belong to are gone when the call returns.
  const auto after = [](const char16_t* codes) { return TextProps(Tokens(codes).properties.back()); };
  // Sizes start from 2, so ".5X" gives 1. Negative, missing, overflowing and hexadecimal sizes
  // change nothing, and a closing brace brings the old size back. Widths multiply, 3 * 2 = 6, and
  // are held between 0.1 and 10.
  const std::tuple<const char16_t*, double (TextProps::*)() const, double> numbers[] = {
      {u"\\H2.5;", &TextProps::textSize, 2.5},
      {u"\\h .5X;", &TextProps::textSize, 1},
      {u"\\H-1;\\H;", &TextProps::textSize, 2},
      {u"\\H1e999;\\H0x9;", &TextProps::textSize, 2},
      {u"{\\H9;}", &TextProps::textSize, 2},
      {u"\\W;", &TextProps::xScale, 0.1},
      {u"\\W3;\\W2x;", &TextProps::xScale, 6},
      {u"\\W20;", &TextProps::xScale, 10},
      {u"\\T1.5;", &TextProps::trackingPercent, 1.5},
      {u"\\Q-90;", &TextProps::obliquingAngle, -std::numbers::pi / 2}};
  for (const auto& [codes, get, value] : numbers)
    EXPECT_EQ((after(codes).*get)(), value) << wideToUtf8(codes);
  // 66051 is 0x010203, and the lowest byte comes first: 3, 2, 1.
  EXPECT_EQ(after(u"\\c66051;").color, (TextColor{TextColor::kByComponents, 3, 2, 1, 7}));
  // More digits than any integer holds end at the upper limit instead of wrapping around.
  EXPECT_EQ(after(u"\\C99999999999999999999;").color.index, 0xFFFF);
  EXPECT_EQ(after(u"\\A2;\\A-3;").verticalAlignment, 0);

  // The later code for italics wins over "i0", and the empty font code after it changes nothing.
  // In the second text the last code lacks its semicolon, so the shape font before it stays.
  const TextProps face = after(u"\\farial|b1|i0|c134|p2;\\I\\F;"),
                  shapes = after(u"\\fface;\\fa.SHX,big;\\Fb");
  const QvTtfDescriptor& options = face.ttfdescriptor();
  EXPECT_TRUE(face.isTtfFont() && options.typeface() == u"arial" && options.isBold() && options.isItalic());
  EXPECT_EQ(std::pair(options.charSet(), options.pitchAndFamily()), std::pair(134, 2));
  EXPECT_TRUE(shapes.isShxFont() && shapes.fileName() == u"a.SHX" && shapes.bigFontFileName() == u"big");
  EXPECT_TRUE(face.getFont()->fileName() == u"arial" && after(u"\\Fa.shx;\\f|b1;").fileName() == u"a.shx");
  // Longer names are cut to 255 characters.
  EXPECT_EQ(after((u"\\F" + std::u16string(999, 'n') + u";").c_str()).fileName().getLength(), 255);

  const ParagraphList paragraphs =
      Tokens(u"\\pi-2,l3,t4,8;\\P\\pxi1.5,l2,qc,b1,a0,sa1.2,tc10,D,20;").paragraphs;
  const auto stops = [](const TextIndent& p) {
    return std::tuple(p.getTabulations().at(0).position, p.getTabulations().at(1).position,
                      p.getTabulations()[1].type);
  };
  // The first line stands at -2 + 3 = 1, and the stops are taken as they are.
  EXPECT_EQ(std::pair(paragraphs[0].firstLineIndentation(), stops(paragraphs[0])),
            std::pair(1.0, std::tuple(4.0, 8.0, 0)));
  const TextIndent& second = paragraphs[1];
  // With "x" distances count in text heights of 2: (1.5 + 2) * 2 = 7, and the stops go from 10 and
  // 20 to 20 and 40.
  EXPECT_EQ(std::pair(second.firstLineIndentation(), stops(second)),
            std::pair(7.0, std::tuple(20.0, 40.0, 4)));
  // "b1" gives 1 * 2 = 2, but "a0" still leaves a quarter of the text height, 0.5.
  EXPECT_EQ(std::tuple(second.spaceBefore(), second.spaceAfter(), second.lineSpacing()),
            std::tuple(2, 0.5, 1.2));
  EXPECT_TRUE(second.isAligned(TextIndent::kCenter) && second.lineSpacingType() == TextIndent::kAtLeast);
}

TEST_F(Layout, PlacesLinesAndWords) {
  // The first baseline is one text height, 3, below the top. Width 0 means no wrapping, and so
  // does 0.2. A word longer than the line gets one of its own and sticks out. With mixed sizes,
  // the middle alignment puts "a", 3 high, beside "b", 9 high: b reaches from 0 to -9, so a stands
  // at -6 with the same middle, -4.5.
  const std::tuple<double, const char16_t*, const char*> cases[] = {
      {0, u"\\pi2;aa bb  \\P\\Pc\nd", "[aa bb]0,-3 [c]0,-13 [d]0,-18"},
      {0.2, u"aa bb", "[aa bb]0,-3"},
      {5, u"aa bb cc overlong  d", "[aa bb]0,-3 [cc]0,-8 [overlong]0,-13 [d]0,-18"},
      {5, u"overlong\na", "[overlong]0,-3 [a]0,-8"},
      {3, u"中文中，文", "[中文]0,-3 [中，文]0,-8"},
      {4, u"a\\\\~b\\~c d", "[a\u00A0b\u00A0c]0,-3 [d]0,-8"},
      {9, u"a{\\H2x;b}c\\Pd", "[a]0,-6 [b]1,-6 [c]3,-6 [d]0,-12"},
      {9, u"\\A1;a{\\H3x;b}\\A2;c", "[a]0,-6 [b]1,-9 [c]4,-3"},
      // Indentations and tabs.
      {9, u"\\pxi0.5,l1,r1;a b cc", "[a]4.5,-3 [b]3,-8 [cc]3,-13"},
      {30, u"\\pi-2,l2;a\tb\tc", "[a]0,-3 [b]2,-3 [c]12,-3"},
      {40, u"\\pxtc2,r5,D.8;\taa\tb c\t12.5", "[aa]5,-3 [b c]12,-3 [12.5]22,-3"},
      {0, u"\ta\tb", "[a]0,-3 [b]12,-3"},
      {20, u"a\tb\tc", "[a]0,-3 [b]12,-3 [c]12,-8"},
      // Alignments.
      {10, u"\\pqc;aa\\P\\pqr;b\\P\\pq*;c", "[aa]4,-3 [b]9,-8 [c]0,-13"},
      {9, u"\\pqj;a b c dddd e", "[a ]0,-3 [b ]4,-3 [c]8,-3 [dddd e]0,-8"},
      {20, u"\\pqj;a a\tb c dddddd", "[a ]0,-3 [a]2,-3 [b ]12,-3 [c]19,-3 [dddddd]0,-8"},
      {9, u"\\pqd;abc\\Pd", "[a]0,-3 [b]4,-3 [c]8,-3 [d]4,-8"},
      {9, u"\\pqd;a\\U+0062", "[a]0,-3 [\\U+0062]2,-3"},
      {9, u"\\pqd;a%%176b", "[a]0,-3 [%%176]2,-3 [b]8,-3"},
      {9, u"\\pqd;a😀b", "[a]0,-3 [😀]3.5,-3 [b]8,-3"},
      {9, u"\\pqd;a%%ub%%%", "[a]0,-3 [%%ub]1.5,-3 [%%%]6,-3"},
      // Spacing.
      {0, u"\\pxb1,a0;a\\Pb", "[a]0,-6 [b]0,-14.75"},
      {0, u"\\pxsm2;a\\Pb", "[a]0,-3 [b]0,-13"},
      {0, u"\\pxse2;a\\Pb", "[a]0,-6 [b]0,-16"},
      {0, u"\\pxsa2;a\\Pb", "[a]0,-7 [b]0,-17"},
      // Stacks.
      {0, u"a\\S12/3;\\C7; b", "[a]0,-7 [12]1,-3 [3]1.5,-7 [ b]3,-7"},
      {0, u"\\S1#2;a", "[1]0,-3 [2]2,-6 [a]3,-6"},
      {0, u"\\S10.5~.2.25;a", "[10.5]0,-3 [2.25]1,-7 [a]5,-7"},
      {0, u"\\S1^;a", "[1]0,-3 [a]1,-4"},
      {0, u"\\C1;\\S1^2;\\C1; a", "[1]0,-3 [2]0,-7 [ a]1,-7"},
  };
  // Some cases by their numbers. Default tabs are 4 * 3 = 12 apart, so in width 20 the stop at 24
  // sends "c" to the next line. Justifying "a b c" to 9 shares 4 free units between two gaps,
  // which puts b at 4 and c at 8. Spreading letters keeps a code such as "%%176" whole: 7 of 9
  // units are used, so each gap gets 1. Under "b1,a0" the second line lies 5 + 3 + 0.75 lower, at
  // -14.75.
  for (const auto& [width, contents, places] : cases) {
    data.width = width;
    EXPECT_EQ(placed(contents), places) << wideToUtf8(contents);
  }
  // Even empty contents give a fragment, and a paragraph mark at the end adds none.
  EXPECT_EQ(layOut(u"").size(), 1);
  EXPECT_EQ(layOut(u"a\\P").size(), 1);
}

TEST_F(Layout, AttachesTheBlockAndTellsItsSize) {
  // The block is 4 wide and 3 + 5 = 8 high. Each column of attachments moves it left by 2, and
  // each row moves it up by 4. The number 10 lies outside the nine and acts as 1.
  const char* places[] = {"0,-3", "-2,-3", "-4,-3", "0,1", "-2,1", "-4,1", "0,5", "-2,5", "-4,5", "0,-3"};
  for (data.attachment = 1; data.attachment <= 10; ++data.attachment) {
    EXPECT_TRUE(placed(u"aaaa \\Pb").starts_with(std::string("[aaaa]") + places[data.attachment - 1] + ' '));
    EXPECT_NEAR(data.actualWidth, 4, 1e-9);
    EXPECT_NEAR(data.actualHeight, 8, 1e-9);
  }
  data.lineSpacingStyle = MTextRendererData::kExactly;
  data.lineSpacingFactor = 2;
  data.keepTrailingSpaces = true;
  // Exact spacing gives 2 * 5 = 10 between the lines, although "b" is three times as high.
  EXPECT_EQ(placed(u"a \\P\\H3x;b"), "[a ]0,-3 [b]0,-13");
}

TEST_F(Layout, DecoratesTextButNotItsTrailingSpaces) {
  const auto lineOf = [](const GePoint3d& start, const GePoint3d& end) {
    return QvStringUtils::Format("%g,%g %g,%g", start.x, start.y, end.x, end.y);
  };
  layOut(u"a\\Lbb {cc }\\l\\O\\Kd  \\P\\o\\k\\Le \\l \\P\\S12/3;");
  ASSERT_EQ(out.size(), 7);
  // The line lies a fifth of the text height below the baseline: -3 - 0.6. It covers the blank
  // before "d", as that one is not at the end of the line.
  EXPECT_EQ(lineOf(out[1].underlineStart, out[1].underlineEnd), "1,-3.6 7,-3.6");
  EXPECT_EQ(lineOf(out[2].overlineStart, out[2].overlineEnd), "7,0.6 8,0.6");
  EXPECT_EQ(lineOf(out[2].strikeStart, out[2].strikeEnd), "7,-1.5 8,-1.5");
  EXPECT_EQ(lineOf(out[3].underlineStart, out[3].underlineEnd), "0,-8.6 1,-8.6");
  // The bar of a fraction is told as an underline of its upper part, and has that part's width.
  EXPECT_EQ(lineOf(out[5].underlineStart, out[5].underlineEnd), "0,-13.5 2,-13.5");
  EXPECT_TRUE(!out[0].hasUnderline && out[1].hasUnderline && !out[2].hasUnderline && out[5].hasUnderline);
  // A slanted typeface is wider by its slant.
  EXPECT_EQ(placed(u"\\fface;\\Q45;a\\Q0;b"), "[a]0,-3 [b]4,-3");
}

TEST_F(Layout, SplitsLongWordsWhenAsked) {
  data.splitLongWords = true;
  data.width = 4;
  // The long word starts a new line before it is cut, and its rest shares a line with what
  // follows.
  EXPECT_EQ(placed(u"a bcdefghij k"), "[a]0,-3 [bcde]0,-8 [fghi]0,-13 [j k]0,-18");
  // A stack is never cut: with 3 units it doesn't fit beside "ef" and moves down whole.
  EXPECT_EQ(placed(u"abc\\C1;def\\S123/4;"), "[abc]0,-3 [d]3,-3 [ef]0,-8 [123]0,-13 [4]1,-17");
  // A letter is 18 wide here. Each line must still take one, or the layout would never end.
  EXPECT_EQ(placed(u"\\W10;ab"), "[a]0,-3 [b]0,-8");
}

TEST_F(Layout, FlowsThroughColumns) {
  columns.type = ColumnsData::kStatic;
  columns.count = 2, columns.width = 10, columns.gutter = 1;
  data.height = -1;
  // The second column starts at 10 + 1 = 11. A break in the last column has nowhere to go, so "c"
  // continues below.
  EXPECT_EQ(placed(u"a\\~a\\Nb\\Nc"), "[a\u00A0a]0,-3 [b]11,-3 [c]11,-8");
  EXPECT_EQ(std::pair(data.columnsUsed, data.actualWidth), std::pair(1, 21.0));
  data.height = 9, data.attachment = 2;
  // Both columns and the gutter make 21, which the centred attachment moves left by 10.5. A third
  // line would reach 13, beyond the height of 9, so "c" opens the second column.
  EXPECT_EQ(placed(u"\\pql;a\nb\nc"), "[a]-10.5,-3 [b]-10.5,-8 [c]0.5,-3");

  columns.type = ColumnsData::kDynamic;
  columns.count = 0, columns.heights = {5, 9};
  data.attachment = 7;
  // A height of 5 takes one line and 9 takes two. The heights then run out, and a third column
  // takes all the rest. Attached at the bottom, each column rises by its own height: "b" stands at
  // -3 + 8 = 5, "d" at -3 + 13 = 10.
  EXPECT_EQ(placed(u"a\\Pb\\Pc\\Pd\\Pe\\Pf"), "[a]0,0 [b]11,5 [c]11,0 [d]22,10 [e]22,5 [f]22,0");
  EXPECT_EQ(columns.count, 3);
  EXPECT_EQ(columns.usedHeights, (std::vector<double>{3, 8, 13}));
}

TEST_F(Layout, RunsDownwards) {
  base.setXScale(1);
  data.flowDirection = 3;
  data.lineSpacingStyle = MTextRendererData::kExactly;
  data.width = 4;
  // Letters advance downwards by 0.6 * 3 = 1.8, and the rows of them stand 6 apart from left to
  // right, whatever "sm9" asks.
  EXPECT_EQ(placed(u"\\pxsm9;a\\C1;b c\\Pd"), "[a]0,0 [b]0,-1.8 [c]6,0 [d]12,0");
  data.attachment = 9;
  EXPECT_EQ(placed(u"a\\Pb"), "[a]-7.8,3 [b]-1.8,3");
  data.flowDirection = 5;
  base.setVertical(false);
  EXPECT_EQ(placed(u"a"), "[a]-1.8,1");
}

TEST_F(Layout, RandomParagraphsKeepTheirWordsFillTheirLinesAndTurnAsAWhole) {
  // The fixed seed makes each run test the same texts.
  std::mt19937 random(12);
  for (int round = 0; round < 200; ++round) {
    std::u16string contents, letters;
    for (int word = 0; word < 30; ++word) {
      for (unsigned length = 1 + random() % 9; length > 0; --length) {
        // Colour codes cut words into several fragments, which must not let a line break inside a
        // word.
        if (random() % 9 == 0) contents += u"\\C" + std::u16string(1, u'1' + random() % 2) + u";";
        letters += static_cast<char16_t>('a' + random() % 26);
        contents += letters.back();
      }
      contents += ' ';
    }
    // The half keeps a line from filling the width exactly, where rounding could decide the
    // wrapping. Units are 1 wide, so lengths below compare with widths directly.
    data.width = 4.5 + random() % 30;
    data.attachment = 1 + random() % 9;
    data.location = {5, 7, 0};
    data.direction = {1, 0, 0};
    const std::vector<MTextFragmentData> level = layOut(contents);
    std::vector<std::u16string> lines(1);
    for (const MTextFragmentData& f : level) {
      lines.back() += f.text.view();
      if (f.isLineBreak) lines.emplace_back();
    }
    std::u16string shown;
    for (size_t i = 0; i < lines.size(); ++i) {
      const std::u16string line(withoutTrailing(lines[i], u" "));
      // A line of a single word may be longer than the width, as words are not split here.
      if (line.find(' ') != line.npos) {
        EXPECT_LE(line.size(), data.width);
      }
      if (i + 1 < lines.size()) {
        // The first word of the next line, with a blank before it, must not have fitted.
        EXPECT_GT(line.size() + 1 + lines[i + 1].substr(0, lines[i + 1].find(' ')).size(), data.width);
      }
      shown += line;
    }
    std::erase(shown, ' ');
    EXPECT_EQ(shown, letters);

    // Turns the text by as many radians as the round counts. Breaks must stay the same, and each
    // place must match the level one turned about the location.
    data.direction = {std::cos(round), std::sin(round), 0};
    ASSERT_EQ(layOut(contents).size(), level.size());
    const auto turn = QvCodeGe::GeMatrix3d::rotation(round, {0, 0, 1}, data.location);
    for (size_t i = 0; i < level.size(); ++i) EXPECT_TRUE(out[i].position == turn * level[i].position);
  }
}

// Against plain words of the same length, so that the speed of the machine doesn't count.
TEST_F(Layout, NoContentsTakeLong) {
  // Adds whole pieces only, so the result may end just short of the length but never beyond it.
  const auto filledWith = [](std::u16string text, std::u16string_view piece, size_t length = 32766) {
    while (text.size() + piece.size() <= length) text += piece;
    return text;
  };
  // Measures processor time, so that waiting for other programs doesn't count.
  const auto secondsFor = [this](const std::u16string& contents) {
    const std::clock_t start = std::clock();
    layOut(contents);
    return static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
  };
  data.width = 9000;
  data.splitLongWords = true;
  const double usual = secondsFor(filledWith({}, u"a "));
  // Each text repeats what could cost more with every repetition: open groups, one endless word,
  // field openings without an end, and some 8000 tab stops met by thousands of tabs.
  for (const std::u16string& contents :
       {filledWith({}, u"{"), filledWith({}, u"w"), filledWith({}, u"w\r"), filledWith({}, u"%<"),
        filledWith(filledWith(u"\\pt", u"1,", 16000) + u";", u"\t\\P"), filledWith(u"\\H9000;", u"w")}) {
    // The tenth of a second absorbs the coarse clock when the plain text takes next to no time.
    EXPECT_LT(secondsFor(contents), 12 * usual + 0.1) << wideToUtf8(contents.substr(0, 9));
  }
}

TEST_F(Layout, EveryTabGoesOnToTheNextStop) {
  for (int i = 1; i <= 1000; ++i) {
    data.width = 1e9;
    // Heights from hundredths to tens of thousands, none of them round, bring out errors of
    // rounding at the stops.
    data.textHeight = std::pow(10, i % 7 - 2) * (1 + i / 137.0);
    std::string codes = "\\pxt";
    double last = 0;
    for (const double stop : {3.1, 5.7, 11.9, 16.3, 23.2}) {
      last = stop + i % 11 / 9.0;
      // The rounds take turns with right, centred and left stops.
      codes += QvStringUtils::Format("%s%.15g,", i % 3 == 1 ? "r" : i % 3 == 2 ? "c" : "", last);
    }
    codes.back() = ';';
    // Five tabs for five stops, so "X" has to reach the last one. A tab that stuck at its stop
    // would leave it short.
    codes += "b\t\ta\t\t\tX";
    layOut(std::u16string(codes.begin(), codes.end()));
    ASSERT_TRUE(out.back().text == u"X");
    // At right and centred stops "X" begins before the stop, by at most its own width, which the
    // tolerance covers.
    EXPECT_NEAR(out.back().position.x / data.textHeight, last, 0.61) << codes;
    // What ends at the edge stays in its line.
    if (i % 3 != 1) continue;
    // The edge now lies right at the last stop, where "X" ends, so the smallest error in the sum
    // would push it to a second line.
    data.width = last * data.textHeight;
    layOut(std::u16string(codes.begin(), codes.end()));
    EXPECT_EQ(out.back().position.y, out.front().position.y) << codes;
  }
}

}  // namespace
