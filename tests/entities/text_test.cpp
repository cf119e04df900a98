/*
 * Checks how texts are aligned, measured, drawn, mirrored, edited and filed, using small test
 * fonts whose letters are single strokes. Most expected values are strings: words() rounds
 * numbers, boxOf() gives the extents or an error, strokesOf() what the display shows and said()
 * the fragments of a multiline text. A text is built first and then added to the drawing, which
 * aligns it and makes it visible. Later tests change texts and styles through undo, copies,
 * inserted drawings and saved files, to see that the laid out fragments keep up.
 */
#include "entities/texts/text.h"

#include <gtest/gtest.h>

#include <numbers>

#include "database/drawing/guards.h"
#include "display/lettering/font_bridge.h"
#include "display/lettering/text_style.h"
#include "entities/comparer.h"
#include "entities/texts/attribute.h"
#include "entities/texts/mtext.h"
#include "files/drawings.h"
#include "files/single/drawing_reader.h"
#include "files/single/drawing_writer.h"
#include "foundation/scoped.h"
#include "foundation/text.h"
#include "services/drawing_queries.h"
#include "services/undo/undo.h"
#include "support/shown_drawing.h"
#include "support/shown_units.h"
#include "text/test_fonts.h"

namespace {

constexpr double kQuarter = std::numbers::pi / 2;

// Rounds to thousandths, so a quarter turn reads "1.571". Adding 0.0 turns a negative zero into a
// plain one; otherwise -0.0001 would be printed as "-0".
std::string words(std::initializer_list<double> numbers) {
  std::string all;
  for (const double number : numbers)
    all += QvStringUtils::Format("%g ", std::round(number * 1000) / 1000 + 0.0);
  return trimRightChar(all, ' ');
}

// An error becomes part of the string, so that one comparison can expect either a box or a status.
std::string boxOf(const KyDbEntity& entity, bool quick = false) {
  KyDbExtents box;
  if (const Kyad::ErrorStatus status = entity.getGeomExtents(box, quick))
    return "status " + std::to_string(status);
  return words({box.minPoint().x, box.minPoint().y, box.maxPoint().x, box.maxPoint().y});
}

class Texts : public testing::Test, protected TestFonts, protected ShownDrawing {
 protected:
  using ShownDrawing::add;

  // Of height 10, at (100, 50).
  static KyDbText* newText(const char* utf8, int horizontal = 0, int vertical = 0) {
    auto* text = new KyDbText({100, 50, 0}, utf8ToAnsi(utf8).c_str(), {}, 10);
    text->setHorizontalMode(static_cast<KyDb::TextHorzMode>(horizontal));
    text->setVerticalMode(static_cast<KyDb::TextVertMode>(vertical));
    return text;
  }
  static KyDbMText* newMText(const std::string& utf8, double width = 0) {
    auto* text = new KyDbMText;
    text->setContents(utf8ToAnsi(utf8));
    text->setTextHeight(3);
    text->setWidth(width);
    return text;
  }
  template <class T>
  const T& added(T* entity) {
    add(entity);
    return *entity;
  }
  // The three names joined are the name of the style, so each combination can be added once to a
  // drawing.
  KyDbObjectId addStyle(const char* font, const char* bigFont = "", const char* typeface = "") {
    const KyDbObjectId id = addNamed<KyDbTextStyleTableRecord>(QvStringA(font) + bigFont + typeface);
    const auto style = edit<KyDbTextStyleTableRecord>(id);
    style->setFileName(font);
    style->setBigFontFileName(bigFont);
    style->setFont(typeface, false, false, 0, 0);
    return id;
  }
  std::string strokesOf(KyDbObjectId id) {
    std::string all;
    for (const ShownUnit& unit : shownUnits(display(), id)) {
      for (const auto& [from, to] : unit.segments()) all += '[' + words({from.x, from.y, to.x, to.y}) + ']';
    }
    return all;
  }
  // Asking for the pieces also brings the fragments up to date; later tests use it for that
  // effect.
  static std::string said(const KyDbEntity* text) {
    std::vector<QvStringA> pieces;
    KyDbMText::cast(text)->getAllText(pieces);
    std::string all;
    for (const QvStringA& piece : pieces) all += '[' + ansiToUtf8(piece) + ']';
    return all;
  }
};

// The position is found with the full advance, the box with the drawn width. "ab" advances 20 and
// draws 18, so when right-aligned at 100 it starts at 80 and its box spans 82 to 100.
TEST_F(Texts, TheCloseFindsThePositionAndTheBoxStaysAtTheAnchor) {
  const struct {
    int horizontal, vertical;
    const char *position, *box;
  } cases[] = {{0, 0, "100 50", "100 50 118 60"}, {1, 0, "90 50", "91 50 109 60"},
               {2, 0, "80 50", "82 50 100 60"},   {4, 0, "90 45", "91 45 109 55"},
               {0, 1, "100 52", "100 50 118 60"}, {1, 2, "90 45", "91 45 109 55"},
               {2, 3, "80 40", "82 40 100 50"}};
  for (const auto& c : cases) {
    const KyDbText& text = added(newText("ab", c.horizontal, c.vertical));
    EXPECT_EQ(words({text.position().x, text.position().y}), c.position);
    EXPECT_EQ(boxOf(text), c.box);
    // The quick box ignores the alignment: it reaches one text height, 10, from the anchor to each
    // side.
    EXPECT_EQ(boxOf(text, true), "90 40 110 60");
  }
  KyDbText* turned = newText("ab ", 2);
  turned->setRotation(kQuarter);
  // The trailing space counts: the start lies 35 below the anchor, where "ab" alone would take 20.
  EXPECT_NEAR(added(turned).position().y, 50 - 25 - 10, 1e-5);

  // While this object lives, adding a text leaves its position alone; otherwise this one would
  // move to 80.
  const QvSetCallReadOpt reading;
  EXPECT_EQ(added(newText("ab", 2)).position().x, 100);
  EXPECT_EQ(KyDbText().adjustAlignment(), Kyad::eInvalidInput);
}

TEST_F(Texts, AlignedAndFitTextsFillTheirWayHoweverOftenTheyAreRealigned) {
  // The way from (100, 50) to (100, 90) is 40 long and "ab" takes 20. Aligned text doubles its
  // height, fitted text its width factor. The second alignment has to find the same values instead
  // of doubling them again.
  for (const int mode : {KyDb::kTextAligned, KyDb::kTextFitted}) {
    KyDbText* text = newText("ab", mode);
    text->setAlignmentPoint({100, 90, 0});
    const KyDbObjectId id = add(text);
    edit<KyDbText>(id)->recordGraphicsModified();
    EXPECT_EQ(words({text->height(), text->widthFactor(), text->rotation()}),
              mode == KyDb::kTextAligned ? "20 1 1.571" : "10 2 1.571");
  }
}

TEST_F(Texts, GlyphsAreDrawnWhereTheBoxIs) {
  // The codes %%d and \U+00B0 draw the same sign, 4 apart. Underlines and overlines lie 2 outside
  // the letters and span the full advance of 10, not the drawn 8. The unknown %%x and the %% at
  // the end draw nothing.
  const std::pair<const char*, const char*> cases[] = {
      {"é Ω", "[100 50 104 60][111 50 116 60]"},
      {"%%d\\U+00B0中\u3000\\M+5CEC4", "[100 50 102 60][104 50 106 60][108 50 116 60][128 50 136 60]"},
      {"%%ua%%u%%x%%o%%098%%", "[100 50 108 60][100 48 110 48][110 50 118 60][110 62 120 62]"},
      {"  ", ""}};
  for (const auto& [string, strokes] : cases) EXPECT_EQ(strokesOf(add(newText(string))), strokes) << string;
  // The first letter is raised and at 0.4 of the size, 3.2 wide and 4 high, and so advances 4.
  // After %%141 the next one has full size again.
  EXPECT_EQ(strokesOf(add(newText("%%140a%%141b"))), "[100 65 103.2 69][104 50 112 60]");

  for (int i = 0; i < 24; ++i) {
    KyDbText* text = newText("é Ω°中a\U0001D11E", i % 6, i / 6);
    if (i % 6 == 1 && i / 6 == 1) text->setVerticalMode(KyDb::kTextTop);
    text->setAlignmentPoint({130, 60, 0});
    text->setRotation(i);
    text->setOblique(i % 3 * 0.2);
    text->mirrorInX(i % 5 == 1);
    text->mirrorInY(i % 7 == 1);
    const KyDbObjectId id = add(text);
    const QvRect box = shownUnits(display(), id).at(0).box;
    KyDbExtents own;
    ASSERT_EQ(text->getGeomExtents(own, false), Kyad::eOk);
    // The text computes its own box apart from the display, and both must agree for each mode,
    // turn, slant and mirroring tried.
    EXPECT_LT(own.minPoint().distanceTo(box.min()) + own.maxPoint().distanceTo(box.max()), 0.01) << i;
  }
}

TEST_F(Texts, TypefacesShowChineseAndVerticalTextRunsDownwards) {
  KyDbText* line = newText("中a");
  line->setTextStyle(addStyle("", "", "face"));
  EXPECT_EQ(strokesOf(add(line)), "[100 50 108 60][110 50 118 60]");

  KyDbMText* columns = newMText("ab\\Pc");
  columns->setFlowDirection(KyDbMText::kTopToBottom);
  // Letters run down a column in steps of the height, 3. The next paragraph starts a new column 5
  // to the right.
  EXPECT_EQ(strokesOf(add(columns)), "[0 0 3 -2.4][0 -3 3 -5.4][5 0 8 -2.4]");
  EXPECT_EQ(boxOf(*columns), "0 -5.4 8 0");
}

TEST_F(Texts, OldFontsGetTheirOwnCodes) {
  TestFonts::add("old.shx",
                 shapeFile({letter(127, 3), letter(128, 4), letter(258, 5), letter('x'), letter(0xA8A6, 6)}));
  // The style's name is in capitals and the font's isn't, yet the font is found.
  const KyDbObjectId style = addStyle("OLD");
  // Different spellings of a sign lead to one letter of the font: the three degree signs are 3
  // wide each and make 9, the two plus-minus signs 4 each and make 8. The letter é is found by its
  // two-byte code, 0xA8A6.
  const std::pair<const char*, double> widths[] = {
      {"%%d°%%256", 9}, {"%%p±", 8}, {"%%cØ", 10}, {"%%x", 10}, {"é", 6}};
  for (const auto& [string, width] : widths) {
    KyDbExtents box;
    ASSERT_TRUE(KrxDbgUtils::getTextBox(utf8ToAnsi(string).c_str(), 10, 2, style, box));
    // The width factor passed above is 2, so the widths double.
    EXPECT_NEAR(box.maxPoint().x, 2 * width, 1e-9) << string;
  }
  // The extents end where the drawing ends. The degree sign advances 3 but draws 1, so this is 10
  // + 1 and not 13.
  EXPECT_TRUE(KyGiTextStyle("old", nullptr, 10, 0, 0, 1, 0, 0, 0, 0, 0).extents("x%%d") ==
              KyGePoint2d(11, 10));
}

TEST_F(Texts, ATypefaceMeasuresByUnicodeAndWithoutAFontAsNothing) {
  QvTTF::QvTrueTypeFont& font = *QvTTF::trueTypeFonts().GetFont("face");
  // Taken from the font before forget() is called below. The underline code adds no width.
  const double width =
      (font.glyphSize(u'中')->advance.x + font.glyphSize(u'°')->advance.x) / font.referenceHeight();
  KyDbText* text = newText("%%u中%%d");
  text->setTextStyle(addStyle("txt", "", "face"));
  EXPECT_EQ(boxOf(added(text)), words({100, 50, 100 + 10 * width, 60}));
  // With a default font that can't be read, the box keeps its height but has no width.
  TestFonts::add(getKernelData().defaultTrueTypeFile, "no font");
  forget();
  EXPECT_EQ(boxOf(*text), "100 50 100 60");
}

TEST_F(Texts, WhatShowsNothingHasNoExtents) {
  EXPECT_EQ(boxOf(added(newText("  "))), "status 69");
  // A height or rotation that isn't a number must leave nothing to draw and no box, quick or not.
  for (const auto spoil : {&KyDbText::setHeight, &KyDbText::setRotation}) {
    KyDbText* text = newText("a", 1);
    (text->*spoil)(NAN);
    EXPECT_EQ(strokesOf(add(text)), "");
    EXPECT_EQ(boxOf(*text) + boxOf(*text, true), "status 69status 69");
  }
  // The second height multiplies the first, and 1e600 is more than a double can hold.
  KyDbMText* huge = newMText("\\H1e300;\\H1e300x;a");
  EXPECT_EQ(strokesOf(add(huge)), "");
  EXPECT_EQ(boxOf(*huge), "status 69");
  const std::unique_ptr<KyDbMText> loose(newMText("a"));
  // The status tells two cases apart: 68 without a style, and 69 for a text that has a style but
  // shows nothing.
  EXPECT_EQ(boxOf(*loose), "status 68");
  loose->setTextStyle(drawing.textstyle());
  EXPECT_EQ(boxOf(*loose) + boxOf(*loose, true) + said(loose.get()), "status 69status 69");
  // No toggle calls the reader again.
  std::string toggles;
  while (toggles.size() < 32760) toggles += "%%u";
  // The 10,920 toggles take up no width, so the letter still starts at 100.
  EXPECT_EQ(boxOf(added(newText((toggles + "a").c_str()))), "100 50 108 60");
}

TEST_F(Texts, MirroredTextsStayReadable) {
  const KyDbObjectId line = add(newText("ab")), block = add(newMText("ab"));
  for (const KyDbObjectId id : {line, block}) {
    // Equal points give no axis to mirror at. The refused call must leave the text unchanged, as
    // the boxes below count just two mirrorings.
    EXPECT_EQ(edit(id)->Mirror({1, 1, 0}, {1, 1, 0}), Kyad::eInvalidInput);
    edit(id)->Mirror({0, 0, 0}, {0, 1, 0});
    edit(id)->Mirror({0, 0, 0}, {1, 0, 0});
  }
  // Mirroring at both axes is a half turn, so 100 to 118 becomes -118 to -100.
  EXPECT_EQ(boxOf(*edit(line)), "-118 -60 -100 -50");
  // The attachment moves from top left to bottom right instead of the letters being reversed.
  // Aligned at the right by its advance of 6, the text draws from -6 to -0.6.
  EXPECT_EQ(boxOf(*edit(block)), "-6 0 -0.6 3");
  EXPECT_EQ(edit<KyDbMText>(block)->attachment(), KyDbMText::kBottomRight);
}

TEST_F(Texts, GripsAndTransformsMoveTheRightPoints) {
  // Grip 0 goes to (105, 50) and grip 1 to (100, 55). The matrix scales before it turns: (105, 50)
  // becomes (210, 100) and then (-100, 210). The text is in no drawing and isn't realigned, so its
  // rotation is just the quarter turn.
  const std::unique_ptr<KyDbText> text(newText("a", KyDb::kTextFitted));
  text->moveGripPointsAt({0}, {5, 0, 0});
  text->moveGripPointsAt({1}, {0, 5, 0});
  text->transformBy(KyGeMatrix3d::rotation(kQuarter, KyGeVector3d::kZAxis) * KyGeMatrix3d::scaling(2));
  QvPointArray grips;
  text->gripPoints(grips);
  ASSERT_EQ(grips.length(), 2);
  EXPECT_EQ(words({grips[0].x, grips[0].y, grips[1].x, grips[1].y, text->height(), text->rotation()}),
            "-100 210 -110 200 20 1.571");
}

TEST_F(Texts, DefinitionsShowTheirTagAndBlocksPlaceTheirTexts) {
  auto* definition = new KyDbAttributeDefinition;
  definition->setTag("T");
  definition->setTextString("value");
  // A single stroke, so the one-letter tag is drawn and not the value.
  EXPECT_EQ(strokesOf(add(definition)), "[0 0 0.8 1]");
  const KyDbObjectId block = addBlock("block");
  add(newMText("\\La"), block);
  const KyDbObjectId reference = addReference(block, {10, 0});
  edit<KyDbBlockReference>(reference)->setScaleFactors({-2, 2, 1});
  // The negative scale carries the letter left from x = 10. It draws 2.4 * 2 = 4.8 wide, while its
  // underline takes the whole advance, 3 * 2 = 6.
  EXPECT_EQ(strokesOf(reference), "[10 -6 5.2 0][10 -7.2 4 -7.2]");
}

TEST_F(Texts, ALineOfTextEndsAtFourMillionPoints) {
  constexpr size_t kSteps = 4000, kPoints = kSteps + 1;
  TestFonts::add("heavy.shx", unicodeFile({{'a', "", std::vector<int>(kSteps, 0x10)}}));
  KyDbText* text = newText(std::string(1100, 'a').c_str());
  text->setTextStyle(addStyle("heavy"));
  const KyDbObjectId id = add(text);
  size_t points = 0;
  for (const ShownUnit& unit : shownUnits(display(), id)) {
    for (const ShownPart& part : unit.parts) points += part.vertices.size();
  }
  // Letters are drawn whole or not at all. Of the 1100, 999 fit, as 4,000,000 / 4001 is 999.75,
  // which makes 3,996,999 points.
  EXPECT_EQ(points, 4'000'000 / kPoints * kPoints);
}

TEST_F(Texts, LinetypesShowTheirTextsAndShapes) {
  TestFonts::add("signs.shx", shapeFile({{130, "TICK", {0x14}}}));
  // Parsed just to learn the number that the name "tick" stands for in the shape file; it is
  // copied into the first dash below.
  const std::unique_ptr<KyDbLinetypeTableRecord> parsed(
      Qv::CreateLinetypeRecord("1,[tick,signs.shx],-1", &drawing));
  const KyDbObjectId linetype = addLinetype("marked", {200, -100, 200, -300});
  for (const int dash : {0, 2}) {
    const KyDbObjectId style = addStyle(dash == 0 ? "signs" : "txt");
    const auto record = edit<KyDbLinetypeTableRecord>(linetype);
    record->setShapeStyleAt(dash, style);
    record->setShapeScaleAt(dash, 100);
    if (dash == 0) record->setShapeNumberAt(dash, parsed->shapeNumberAt(0));
    if (dash == 2) record->setTextAt(dash, "\xD6\xD0");
    record->getLinetypeTableRecordImp()->pattern.dashes[dash].kind =
        dash == 0 ? QvLinetypeDash::kShape : QvLinetypeDash::kText;
  }
  TestFonts::add("simplex.shx", unicodeFile({letter(u'中')}));
  auto* line = new KyDbLine(KyGePoint3d(0, 0, 0), KyGePoint3d(4000, 0, 0));
  line->setLinetype(linetype);
  const std::string strokes = strokesOf(add(line));
  // The shape stands at the end of the first dash, x = 200, and the text after 200 + 100 + 200 =
  // 500. Both are scaled by 100. The string holds the dashes as well, so these strokes are
  // searched for.
  for (const char* stroke : {"[200 0 200 100]", "[500 0 580 100]"})
    EXPECT_NE(strokes.find(stroke), strokes.npos) << strokes;
}

TEST_F(Texts, FragmentsHaveTheirColoursFontsAndPlaces) {
  KyDbMText* text = newMText("a{\\C1;b}\\P{\\Ftxt,BigFont;c}\\Fisocp,ubrovan;d", 99);
  text->setColorIndex(256);
  text->setRotation(kQuarter);
  const KyDbObjectId id = add(text);
  // Turned by a quarter, lines run upwards and the second one lies 5 further right, at x = 8
  // instead of 3.
  EXPECT_EQ(strokesOf(id), "[3 0 0 2.4][3 3 0 5.4][8 0 4.4 2.88][8 3 5 5.64]");
  EXPECT_EQ(boxOf(*text), "0 0 8 5.64");
  // A reference into the text itself, so the checks after the style changes below see the new
  // fragments.
  const std::vector<KyDbMTextFragment>& fragments = text->getKyDbMTextImp()->fragments;
  // The first fragment has the text's own colour, 256, which means by layer; the second has the
  // red of its code.
  EXPECT_TRUE(fragments[0].color.isByLayer() && fragments[1].color == KyCmColor(255, 0, 0));

  QvNewEntities pieces;
  ASSERT_EQ(text->explode(pieces), Kyad::eOk);
  std::string exploded;
  for (void* piece : pieces) exploded += '[' + boxOf(added(static_cast<KyDbText*>(piece))) + ']';
  EXPECT_TRUE(exploded.starts_with("[0 0.6 3 2.94][0 3.6 3 5.94][5 0.6 8 2.94]")) << exploded;

  // A typeface and a typeface file lead to the same kind of fragment. The call of said() lays the
  // text out again before the names are read.
  for (const KyDbObjectId style : {addStyle("txt", "", "Face"), addStyle("Face.ttc")}) {
    edit(id)->setTextStyle(style);
    said(text);
    EXPECT_TRUE(fragments[0].typeface.bytes().starts_with("Face") &&
                fragments[0].typeface == fragments[0].fontFileName);
  }
}

TEST_F(Texts, AMultilineTextSaysTheSameWhereverItGoes) {
  installUndo();
  const Scoped undoes(getArxData().enableUndo, true);
  const CSetEnableRecordUndo recorded;
  // Runs once with fragments that are out of date when the text is copied, inserted, moved, saved
  // or undone, and once with fragments laid out just before.
  for (const bool isDrawnSinceChange : {false, true}) {
    KyDbDatabase source, inserted, opened;
    const KyDbObjectId id = addEntity(source, newMText("old"));
    const auto* text = peekAs<KyDbMText>(id);
    EXPECT_EQ(said(text), "[old]");
    source.undoController()->UndoMark(0);
    const auto change = [&] {
      edit<KyDbMText>(id)->setContents("new \\Lwords");
      if (isDrawnSinceChange) said(text);
    };
    const auto check = [](const KyDbEntity* each, const char* way) {
      EXPECT_EQ(said(each), "[new ][words]") << way;
    };

    change();
    check(peekAs<KyDbMText>(addEntity(opened, static_cast<KyDbEntity*>(text->clone()))), "copied");
    change();
    KyDbObjectId block;
    ASSERT_EQ(inserted.insert(block, "block", &source), Kyad::eOk);
    check(entitiesOf(inserted, block).at(0), "inserted");
    change();
    edit(id)->transformBy(KyGeMatrix3d::translation({1, 2, 0}));
    // The flag is true while the fragments are out of date. Moving the text neither lays them out
    // nor makes current ones stale.
    EXPECT_EQ(text->getKyDbMTextImp()->isUpTextFragment(), !isDrawnSinceChange);
    EXPECT_EQ(boxOf(*text), "1 -1 25.9 2");
    change();
    ASSERT_EQ(QvFileOpt::saveAs(&source, folder() / "a.qvweb"), Kyad::eOk);
    ASSERT_EQ(QvFileOpt::readFile(folder() / "a.qvweb", &opened), Kyad::eOk);
    const KyDbMText* read = KyDbMText::cast(entitiesOf(opened).at(0));
    EXPECT_FALSE(read->getKyDbMTextImp()->isUpTextFragment());
    EXPECT_EQ(read->getKyDbMTextImp()->fragments.at(1).linePoints.size(), 4);
    EXPECT_EQ(compareEntitiesById(id, read->objectId()), kNoDifference);
    // Goes back to the mark set before the first change, so one command undoes all of the edits
    // and the move.
    source.undoController()->UndoCmd();
    EXPECT_EQ(said(text), "[old]");
    source.undoController()->RedoCmd();
    check(text, "redone");
  }
}

TEST_F(Texts, FragmentsThatDontFitAFileAreLaidOutAgain) {
  std::string signs;
  while (signs.size() < 30000) signs += "%%c";
  // Ten thousand signs. The text must say the same after reading, though its fragments are too
  // long to be stored.
  const std::string before = said(&added(newMText(signs)));
  ASSERT_EQ(QvFileOpt::saveAs(&drawing, folder() / "a.qvweb"), Kyad::eOk);
  KyDbDatabase opened;
  ASSERT_EQ(QvFileOpt::readFile(folder() / "a.qvweb", &opened), Kyad::eOk);
  EXPECT_TRUE(said(entitiesOf(opened).at(0)) == before);
}

TEST_F(Texts, TheComparerReadsEscapesAndIgnoresSpacesAroundFragments) {
  const KyDbObjectId chinese = add(newText("中")), block = add(newMText("a b", 1));
  // The sign is U+4E2D, so the lower-case code means the same and U+4F2D is another character.
  EXPECT_EQ(compareEntitiesById(chinese, add(newText("\\U+4e2d"))), kNoDifference);
  EXPECT_EQ(compareEntitiesById(chinese, add(newText("\\U+4F2D"))), kOtherText);
  // At a width of 1 the text breaks at its space, which compares as equal to a paragraph break
  // there.
  EXPECT_EQ(compareEntitiesById(block, add(newMText(" a\\Pb ", 1))), kNoDifference);
  EXPECT_EQ(compareEntitiesById(block, add(newMText("a c", 1))), kOtherText);
}

TEST_F(Texts, AMirroredLineOfTextHasItsBoxWhereItsImageIs) {
  for (int i = 0; i < 96; ++i) {
    KyDbText* text = newText("ab", i % 6, i / 6 % 4);
    text->setAlignmentPoint({130, 50, 0});
    text->mirrorInX(i / 24 % 2);
    text->mirrorInY(i / 48);
    if (i % 5 == 1) text->setNormal(-KyGeVector3d::kZAxis);
    const KyDbObjectId id = add(text);
    const QvRect before = shownUnits(display(), id).at(0).box;
    const double angle = text->rotation();
    // Across x = 10 or y = 10.
    const bool isSteep = i % 7 < 4;
    edit(id)->Mirror({10, 10, 0}, isSteep ? KyGePoint3d(10, 20, 0) : KyGePoint3d(20, 10, 0));
    const auto image = [isSteep](const KyGePoint2d& p) {
      return isSteep ? KyGePoint2d(20 - p.x, p.y) : KyGePoint2d(p.x, 20 - p.y);
    };
    const QvRect expected = QvRect::between(image(before.min()), image(before.max())),
                 box = shownUnits(display(), id).at(0).box;
    EXPECT_LT(box.min().distanceTo(expected.min()) + box.max().distanceTo(expected.max()), 0.01) << i;
    // The cosine stays, so a rotation may change its sign but never turns the text to read from
    // the other side.
    EXPECT_NEAR(std::cos(text->rotation()), std::cos(angle), 1e-5) << i;
  }
  // What shows nothing yet moves all the same.
  const KyDbObjectId blank = add(new KyDbAttribute({3, 4, 0}, "", "TAG"));
  edit(blank)->Mirror({10, 10, 0}, {10, 20, 0});
  EXPECT_EQ(edit<KyDbText>(blank)->alignmentPoint(), KyGePoint3d(17, 4, 0));
  // A multiline text that faces down does the same.
  KyDbMText* facingDown = newMText("ab");
  facingDown->setNormal(-KyGeVector3d::kZAxis);
  const KyDbObjectId block = add(facingDown);
  // Mirroring at x = 10 maps x to 20 - x, so the old right edge becomes the new left one, while
  // heights stay.
  const KgeBox2d before = peekAs<KyDbEntity>(block)->wholeBox();
  edit(block)->Mirror({10, 10, 0}, {10, 20, 0});
  const KgeBox2d after = peekAs<KyDbEntity>(block)->wholeBox();
  EXPECT_NEAR(after.min.x, 20 - before.max.x, 0.01);
  EXPECT_NEAR(after.max.y, before.max.y, 0.01);
}

TEST_F(Texts, ManySmallTurnsMakeOneTurn) {
  // 3600 steps of a 900th of a quarter make one full turn. The sine is zero at 0 and at a full
  // turn alike, so either angle passes. The line alternates between transformBy and placeBy, which
  // must add up together.
  const KyGeMatrix3d turn = KyGeMatrix3d::rotation(-kQuarter / 900, KyGeVector3d::kZAxis);
  KyDbMText block;
  KyDbText line;
  for (int i = 0; i < 3600; ++i) {
    block.transformBy(turn);
    i % 2 ? line.transformBy(turn) : line.placeBy(turn);
  }
  EXPECT_NEAR(std::sin(line.rotation()), 0, 1e-3);
  EXPECT_NEAR(std::sin(block.rotation()), 0, 1e-3);
}

TEST_F(Texts, AStyleChangesItsTextsWhoeverLookedBefore) {
  installUndo();
  const Scoped undoes(getArxData().enableUndo, true);
  const CSetEnableRecordUndo recorded;
  KyDbDatabase source, other, opened;
  // One text is measured before the style changes and the other isn't. Both must follow the change
  // and its undoing.
  const KyDbObjectId id = source.textstyle(), seen = addEntity(source, newMText("ab")),
                     unseen = addEntity(source, newMText("ab"));
  const auto boxes = [&] { return boxOf(*edit(seen)) + ", " + boxOf(*edit(unseen)); };
  const std::string narrow = "0 -3 5.4 0", wide = "0 -3 10.8 0";
  EXPECT_EQ(boxOf(*edit(seen)), narrow);
  source.undoController()->UndoMark(0);
  edit<KyDbTextStyleTableRecord>(id)->setXScale(2);
  EXPECT_EQ(boxes(), wide + ", " + wide);
  source.undoController()->UndoCmd();
  EXPECT_EQ(boxes(), narrow + ", " + narrow);

  // Other drawings have their own style of this name.
  edit<KyDbTextStyleTableRecord>(other.textstyle())->setXScale(2);
  KyDbObjectId block;
  ASSERT_EQ(other.insert(block, "block", &source), Kyad::eOk);
  // The inserted text takes the style of the drawing it arrives in, where the width is doubled,
  // although it was narrow in its source.
  EXPECT_EQ(boxOf(*entitiesOf(other, block).at(0)), wide);

  ASSERT_EQ(QvFileOpt::saveAs(&source, folder() / "a.qvweb"), Kyad::eOk);
  ASSERT_EQ(QvFileOpt::readFile(folder() / "a.qvweb", &opened), Kyad::eOk);
  // The text comes from the file with current fragments, so the change of style below has to make
  // them outdated by itself.
  EXPECT_FALSE(KyDbMText::cast(entitiesOf(opened).at(0))->getKyDbMTextImp()->isUpTextFragment());
  edit<KyDbTextStyleTableRecord>(opened.textstyle())->setXScale(2);
  EXPECT_EQ(boxOf(*entitiesOf(opened).at(0)), wide);
}

TEST(MultilineText, ColourCodesAreTakenOut) {
  // Codes go with their value and semicolon. A lone \C at the end is cut off as well, but the
  // result is still false. After the byte 0x81 the backslash is the second half of a character and
  // stays. Empty input doesn't write to the output.
  const std::tuple<const char*, const char*, bool> cases[] = {{"\\C1;a\\c16711680;\\C-2.5b", "ab", true},
                                                              {"abc\\C", "abc", false},
                                                              {"\x81\\C1;", "\x81\\C1;", false},
                                                              {"", "untouched", false}};
  for (const auto& [in, expected, hasRemoved] : cases) {
    QvStringA out = "untouched";
    EXPECT_EQ(KyDbMTextImp::ModifyMtextColor(in, out), hasRemoved);
    EXPECT_STREQ(out.c_str(), expected);
  }
}

}  // namespace
