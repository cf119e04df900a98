/*
 * Builds small shape fonts byte by byte, writes them to a temporary folder and checks what the
 * reader and the font manager make of them. Tests of drawing put a program under 'a', load the
 * font and compare the strokes, a linked list with the last drawn first. The described fonts are
 * 10 high and their glyphs 20, so a step of 1 in a program is 2 in the expected points. Tests of
 * names, defaults and text go through the shared manager instead.
 */
#include "text/fonts/shx_font.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "text/fonts/font_folder.h"
#include "text/test_fonts.h"

namespace {

using Points = std::vector<KyGePoint2d>;

class ShapeFonts : public testing::Test, protected TestFonts {
 protected:
  // One font object serves every load of a test, so compare a glyph before the next load refills
  // it.
  QvShxFile& load(const std::string& bytes, const std::string& name = "test.shx") {
    EXPECT_TRUE(font_.Load(add(name, bytes)));
    return font_;
  }
  const QvShxFile::stuShxData* glyphOf(const std::vector<int>& program) {
    return load(shapeFile({{'a', "", program}, {'b', "", {0x10, 0x14}}})).glyph('a');
  }
  static std::vector<Points> strokesOf(const QvShxFile::stuShxData& glyph) {
    std::vector<Points> strokes;
    for (auto* stroke = glyph.strokes.get(); stroke; stroke = stroke->next.get())
      strokes.push_back(stroke->points);
    return strokes;
  }

  // Bases are built before members, so the module directory already points at the test's folder
  // when the manager is fetched.
  QvShxFilesManage& fonts = Qv::ShxFilesManager();

 private:
  QvShxFile font_;
};

TEST_F(ShapeFonts, ProgramsDrawTheirStrokesNewestFirst) {
  // The high half of a step is its length, the low half its direction: 0x2F goes 2 right and 1
  // down, doubled to (4, -2). Dividing by 0 with command 3 changes nothing, nor does a second 6
  // after a single 5. Command 14 skips the next command with all its operands, so only the final
  // 0x10 of that program draws. Calling 'b' starts a new stroke at the pen, and the unknown 'x'
  // draws nothing.
  const struct {
    std::vector<int> program;
    std::vector<Points> strokes;
    double advance;
  } cases[] = {
      {{0x14, 0x2F}, {{{0, 0}, {0, 2}, {4, 0}}}, 4},
      {{2, 0x8C, 1, 0x44}, {{{0, -16}, {0, -8}}}, 0},
      {{3, 2, 0x10, 4, 4, 3, 0, 8, 1, -1}, {{{0, 0}, {1, 0}, {5, -4}}}, 5},
      {{5, 0x10, 6, 6, 0x14}, {{{0, 0}, {0, 2}}, {{0, 0}, {2, 0}}}, 0},
      {{9, 1, 0, 0, 1, 0, 0, 15, 12, 1, 0, 0}, {{{0, 0}, {2, 0}, {2, 2}, {4, 2}}}, 4},
      {{14, 0x44, 14, 9, 1, 1, 0, 0, 14, 13, 1, 1, 9, 0, 0, 14, 7, 'b', 14, 12, 1, 1, 9, 0x10},
       {{{0, 0}, {2, 0}}},
       2},
      {{0x10, 7, 'b', 7, 'x', 0x10}, {{{4, 2}, {6, 2}}, {{2, 0}, {4, 0}, {4, 2}}, {{0, 0}, {2, 0}}}, 6},
      {{12, 0, 0, 50, 10, 0, 0}, {}, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::PrintToString(c.program));
    const QvShxFile::stuShxData& glyph = *glyphOf(c.program);
    EXPECT_EQ(strokesOf(glyph), c.strokes);
    EXPECT_EQ(glyph.advance, c.advance);
    EXPECT_EQ(glyph.height, 20);
  }
}

TEST_F(ShapeFonts, ArcsLieOnTheirCirclesAndEndWhereTheyShould) {
  const auto at = [](double degrees) {
    return KyGeVector2d(10, 0).rotateBy(degrees * std::numbers::pi / 180);
  };
  // Half the chord is 8, and a bulge of 40 out of 127 lifts the arc by that share of it, about
  // 2.52, which gives a radius of about 13.96.
  const double height = 8 * 40.0 / 127, radius = (height * height + 64) / (2 * height);
  // In the arc byte the top bit means clockwise, then come the first octant and the number of
  // octants, 0 for a full circle: 0xA3 runs from 90 degrees back by 135 to -45. Command 11 adds
  // offsets in 256ths of an octant: 128 moves the start from 45 to 67.5, and 64 puts the end 11.25
  // into the last octant, at 101.25.
  const struct {
    std::vector<int> program;
    KyGeVector2d center, end;
    double degrees;
  } cases[] = {
      {{10, 5, 0x00}, -at(0), {0, 0}, 360},
      {{10, 5, 0x12}, -at(45), at(135) - at(45), 90},
      {{10, 5, 0xA3}, -at(90), at(-45) - at(90), 135},
      {{11, 128, 64, 0, 5, 0x12}, -at(67.5), at(101.25) - at(67.5), 33.75},
      {{11, 128, 0, 0, 5, 0x92}, -at(22.5), at(-45) - at(22.5), 67.5},
      {{12, 0, 8, 127}, {0, 8}, {0, 16}, 180},
      {{13, 8, 0, -40, 0, 0},
       {8, height - radius},
       {16, 0},
       4 * std::atan(40.0 / 127) * 180 / std::numbers::pi},
  };
  for (auto c : cases) {
    SCOPED_TRACE(testing::PrintToString(c.program));
    c.program.push_back(0x10);
    // The added line is the newest stroke and starts where the pen left the arc, which shows the
    // arc's end whichever way its own points run.
    const QvShxFile::stuShxPline &after = *glyphOf(c.program)->strokes, &arc = *after.next;
    const KyGePoint2d start, center = start + c.center, end = start + c.end;
    EXPECT_TRUE(arc.isArc && arc.center == center && after.points.front() == end);
    EXPECT_TRUE((arc.points.front() == start && arc.points.back() == end) ||
                (arc.points.front() == end && arc.points.back() == start));
    double swept = 0;
    for (size_t i = 1; i < arc.points.size(); ++i) {
      EXPECT_NEAR(arc.points[i].distanceTo(center), c.center.length(), 1e-9);
      const double step =
          (arc.points[i] - center).angleTo(arc.points[i - 1] - center) * 180 / std::numbers::pi;
      EXPECT_LE(step, 5 + 1e-6);
      // The sum tells an arc from the rest of its circle, which has the same ends and centre.
      swept += step;
    }
    EXPECT_NEAR(swept, c.degrees, 1e-6);
  }
}

TEST_F(ShapeFonts, HostileProgramsEnd) {
  // Shape 1 draws a line and calls itself; the 16 strokes expected below are the depth at which
  // that stops.
  std::vector<Shape> shapes{{1, "", {0x10, 7, 1}}, {2, "", {}}, {3, "", std::vector(4100, 0x10)}};
  // 255 to the power of 200 is beyond the range of a double, so the last step has no finite
  // length.
  for (int i = 0; i < 200; ++i) shapes[1].program.insert(shapes[1].program.end(), {4, 255});
  shapes[1].program.push_back(0x10);
  // Each shape calls the next 100 times, so shape 19 would run 100^9 times. Drawing has to stop by
  // 8192 points and keep what it has.
  for (uint16_t level = 10; level < 20; ++level) {
    Shape& shape = shapes.emplace_back(Shape{level, "", std::vector(300, 0x10)});
    for (int i = 0; i < 100; ++i) shape.program.insert(shape.program.end(), {7, level + 1});
  }
  QvShxFile& font = load(shapeFile(shapes));
  EXPECT_EQ(strokesOf(*font.glyph(1)).size(), 16);
  EXPECT_EQ(font.glyph(2), nullptr);
  EXPECT_EQ(font.glyph(3), nullptr);
  size_t points = 0;
  for (const Points& stroke : strokesOf(*font.glyph(10))) points += stroke.size();
  EXPECT_TRUE(points > 8000 && points <= 8192) << points;
}

TEST_F(ShapeFonts, EachKindOfFileIsReadAndNoPieceOfOneDoesHarm) {
  const Shape called{0x8141, "", {0x10}};
  // The number of a called shape is low byte first in the 1.0 file, high byte first in the Unicode
  // one, and high byte first after a 0 in the big one.
  const struct {
    std::string bytes;
    QvShxFile::ShxFileVersion version;
    uint32_t type;
    double advance;
  } kinds[] = {{shapeFile({{'a', "", {7, 0, 0x81}}, {0x8100, "", {0x10}}}), QvShxFile::kVersion10, 4, 2},
               {shapeFile({{'a', "", {0x10}}}, '1'), QvShxFile::kVersion11, 264, 2},
               {unicodeFile({called, {'a', "", {7, 0x81, 0x41}}}), QvShxFile::kVersionUnicode, 2, 2},
               {bigFile({called, {'a', "", {7, 0, 0x81, 0x41}}}), QvShxFile::kVersionBig, 1, 20}};
  for (const auto& kind : kinds) {
    QvShxFile& font = load(kind.bytes);
    EXPECT_EQ(std::tuple(font.version(), font.fontType(), font.above(), font.below()),
              std::tuple(kind.version, kind.type, 10, 2));
    EXPECT_EQ(std::pair(font.glyph('a')->advance, font.glyph('a')->width), std::pair(kind.advance, 2.0));
    EXPECT_EQ(font.inCodeRanges(0x81), kind.type == 1);
    EXPECT_FALSE(font.hasGlyph(0) || font.hasGlyph('b'));
    // Each file ends with a shape that 'a' needs, its own or the called one, so losing even the
    // closing 0 must leave 'a' without strokes.
    for (size_t length = 0; length < kind.bytes.size(); ++length) {
      const bool isLoaded = font.Load(add("cut.shx", kind.bytes.substr(0, length)));
      EXPECT_FALSE(isLoaded && font.glyph('a') && font.glyph('a')->strokes) << length;
    }
  }
}

TEST_F(ShapeFonts, ShapesAreFoundByNameUnlessThereAreTooMany) {
  std::vector<Shape> shapes{{1, "Box", {0x14, 0x10}}, {2, "box", {0x10}}};
  uint16_t code;
  QvShxFile& font = load(shapeFile(shapes, '0', false));
  // Case doesn't count, and of two matching names the first wins.
  EXPECT_TRUE(font.GetCodeForShapeName("bOX", code) && code == 1 && font.above() == 1);
  while (shapes.size() <= 300) shapes.push_back({static_cast<uint16_t>(shapes.size() + 1), "MORE", {0x10}});
  // With 301 shapes the names are given up, but the glyphs are still there.
  load(shapeFile(shapes, '0', false));
  EXPECT_TRUE(!font.GetCodeForShapeName("BOX", code) && code == 0 && font.glyph(1) && font.glyph(301));

  // These bytes have neither header nor index, so it is the file's name that makes "box" shape 132
  // and the height 50.
  load(std::string(77, 'x') + std::string{0, 0x30, 0x14, 0x18, 0, 0}, "LTYPESHP.shx");
  EXPECT_TRUE(font.GetCodeForShapeName("box", code) && code == 132 && font.above() == 50);
  EXPECT_EQ(font.glyph(132)->advance, 6);
}

TEST_F(ShapeFonts, SomeAreKnownByTheirNames) {
  QvShxFile& text = fonts.defaultText();
  // The txt.shx of the tests has no character 140 or 141; they come with its name. The first
  // scales by 0.4 and raises, 10 * 0.4 + 30 = 34, and the second undoes it with 2.5.
  EXPECT_TRUE(text.GetCharMat(140) * KyGePoint2d(10, 10) == KyGePoint2d(4, 34));
  EXPECT_TRUE(text.GetCharMat(141) * text.GetCharMat(140) == KyGeMatrix2d());
  EXPECT_EQ(std::pair(fonts.GetScale(nullptr, nullptr, 141), text.glyph(140)->advance),
            std::pair(2.5, 0.00001));
  add("gbcbig.shx", bigFile({letter(0xB0A1)}));
  QvShxFile& big = *fonts.LoadShxFile("GBCBIG", true, true);
  EXPECT_EQ(std::tuple(big.above(), big.glyph(0xB0A1)->advance, big.spaceWidth(), big.codePage()),
            std::tuple(92, 134, 0.95, 39));
}

TEST_F(ShapeFonts, NamesLeadToOneFontAndNeverOutOfTheFolder) {
  add("Romans.SHX", shapeFile({letter('a')}));
  const QvShxFontId romans = fonts.findOrLoad("romans", false, false);
  EXPECT_EQ(fonts.GetShxFileName(romans), "romans.shx");
  for (const char* name : {"ROMANS.shx", "./fonts/romans", "a/..\\romans.shx", "a\\../romans"}) {
    EXPECT_EQ(fonts.LoadShxFile(name, false, true), romans) << name;
  }
  // The second byte of this character is a backslash.
  add("乗.shx", shapeFile({letter('b')}));
  EXPECT_TRUE(fonts.findOrLoad(utf8ToAnsi("乗"), false, false)->hasGlyph('b'));

  folder().file("outside.shx", shapeFile({letter('a')}));
  std::filesystem::create_directory(folder() / "fonts/folder.shx");
  // The first file exists but lies above the fonts folder, and folder.shx lies inside it but is a
  // directory, so neither may be found.
  for (const char* name : {"../outside.shx", "a/..\\outside.shx", "folder.shx", "..", "a/"}) {
    EXPECT_EQ(findFontFile(fontKey(name)), "") << name;
  }
}

TEST_F(ShapeFonts, DefaultsStandInForFilesThatAreMissingOrDamaged) {
  add("damaged.shx", "no font");
  char* message = nullptr;
  EXPECT_EQ(fonts.LoadShxFile("ABC", false, true, &message), &fonts.defaultText());
  EXPECT_STREQ(message, "\n replace [abc.shx] with [txt.shx]");
  std::free(message);
  EXPECT_EQ(fonts.findOrLoad("damaged", true, false), &fonts.defaultBigText());
  // With false as the last argument no default stands in: the font has no glyphs, and empty.shx
  // isn't among the failures below.
  EXPECT_FALSE(fonts.LoadShxFile("empty", false, false)->hasGlyph('a'));
  EXPECT_EQ(fonts.LoadShxFile("", false, true), nullptr);
  EXPECT_EQ(fonts.findOrLoad("face.ttf", false, false), nullptr);
  EXPECT_EQ(fonts.GetIdForShxFileName("", nullptr, true, true), &fonts.defaultBigText());
  std::vector<QvStringA> failed;
  fonts.GetLoadFailedShxFile(failed);
  EXPECT_EQ(failed, (std::vector<QvStringA>{"abc.shx", "damaged.shx"}));

  fonts.GetDefSamplexTxtShx();
  // The default font can still be asked for after this, but stays empty until Init reads it again.
  fonts.Clear();
  EXPECT_FALSE(fonts.defaultText().hasGlyph('a'));
  EXPECT_TRUE(fonts.Init() && fonts.defaultText().hasGlyph('a'));
}

TEST_F(ShapeFonts, BytesAreReadAsCharacters) {
  const struct {
    const char* text;
    QvShxFile::ShxFileVersion version;
    // The code, the bytes it took and whether it is double-byte. At most three digits count after
    // %%, so "%%1304" is 130 and leaves the 4. A malformed escape gives its backslash alone, and a
    // lead byte before a space stands for itself.
    std::tuple<int, int, bool> read;
  } cases[] = {{"", {}, {-1, 1, false}},
               {"%%1304", {}, {130, 5, false}},
               {"%%1a", {}, {1, 3, false}},
               {"%%%", {}, {'%', 3, false}},
               {"%%", {}, {'%', 1, false}},
               {"%%U", {}, {-3, 3, false}},
               {"%%p", QvShxFile::kVersion10, {128, 3, false}},
               {"%%p", QvShxFile::kVersion11, {257, 3, false}},
               {"%%C", QvShxFile::kVersionUnicode, {0x2205, 3, false}},
               {"\\U+00b0", QvShxFile::kVersion10, {127, 7, false}},
               {"\\U+00B0", QvShxFile::kVersionBig, {176, 7, false}},
               {"\\U+4e2g", {}, {'\\', 1, false}},
               {"\\M+1C4E3", {}, {0xC4E3, 8, true}},
               {"\\M+9C4E3", {}, {'\\', 1, false}},
               {"\xA2\x4B", {}, {131, 2, false}},
               {"\xD6\xD0", {}, {0xD6D0, 2, true}},
               {"\xB0 ", {}, {176, 1, false}}};
  int used;
  bool isDoubleByte;
  for (const auto& c : cases) {
    const int code = fonts.GetCharCode(c.text, c.version, used, isDoubleByte, false);
    EXPECT_EQ(std::tuple(code, used, isDoubleByte), c.read) << c.text;
  }
  EXPECT_EQ(fonts.GetCharCode("\xD6\xD0", {}, used, isDoubleByte, true), u'中');
  // The byte 0x81 leads a pair and takes the next backslash with it, so the last escape stays as
  // text.
  EXPECT_EQ(fonts.ProcUnicode("\\U+00D7\\U+008C\\U+201C\x81\\U+00D7"), ">\xA1\xB0\x81\\U+00D7");
}

TEST_F(ShapeFonts, BytesAreMeasured) {
  // Widths are in text heights: a letter is 1, a space 0.5, and the tight width drops the last gap
  // of 0.2. The final text starts with two characters that the default fonts lack, together 20/12.
  // Its literal is split because "\x7Fa" would be a single escape.
  const std::tuple<const char*, double, double> cases[] = {{"", 0, 0},
                                                           {"a%%ub%%u", 2, 1.8},
                                                           {"  a", 2, 1.8},
                                                           {"\xD6\xD0\xA1\xA1\xCE\xC4", 3, 2.8},
                                                           {"\xB0\xA1\x7F"
                                                            "a",
                                                            20.0 / 12 + 1, 20.0 / 12 + 0.8}};
  for (const auto& [text, width, tight] : cases) {
    EXPECT_NEAR(fonts.ComputeShxTextWidth(text, nullptr, nullptr, 2, 3, false), 6 * width, 1e-9) << text;
    EXPECT_NEAR(fonts.ComputeShxTextWidth(text, nullptr, nullptr, 2, 3, true), 6 * tight, 1e-9) << text;
  }
  // A question mark of a hook and a dot.
  const std::vector<Points> missing = strokesOf(fonts.glyphOrStandIn(fonts.defaultText(), 200));
  ASSERT_EQ(missing.size(), 2);
  // The dot was drawn last and so comes first, with two points; the hook has seven.
  EXPECT_EQ(std::pair(missing[0].size(), missing[1].size()), std::pair(size_t{2}, size_t{7}));
}

}  // namespace
