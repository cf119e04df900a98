/*
 * Compares two ways of carrying a text out of a block: showing it through a reference, and cloning
 * it and placing the clone by the matrix of that reference. Both must give the same strokes or
 * boxes on the display, for mirrored, stretched, turned and flipped references. The fixture's
 * refer() makes the reference, remembers it and returns its matrix, which addPlaced() then applies
 * to the clone. Further tests cover turning texts upright and scaling the lengths in format codes.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "database/tables/text_style_record.h"
#include "entities/texts/format_lengths.h"
#include "entities/texts/mtext.h"
#include "entities/texts/text.h"
#include "foundation/kernel_data.h"
#include "foundation/scoped.h"
#include "support/shown_drawing.h"
#include "support/shown_units.h"
#include "text/test_fonts.h"

namespace {

struct Placement {
  KyGeScale3d scale;
  double rotation = 0;
  bool liesOver = false;
};

constexpr Placement kPlacements[] = {{{1, 1, 1}, 0.4},     {{-1, 1, 1}},         {{1, -1, 1}, 2},
                                     {{-3, -3, 1}},        {{1, 3, 1}},          {{-2, 1, 1}, 1},
                                     {{1, 1, 1}, 4, true}, {{2, -2, 1}, 5, true}};

// The larger gap between matching corners, so a small result means that both boxes agree in place
// and size.
double distance(const QvRect& a, const QvRect& b) {
  return std::max(a.min().distanceTo(b.min()), a.max().distanceTo(b.max()));
}

// What references show of the texts of a block, and the same texts carried there by the references' matrices.
class TextPlacing : public testing::Test, protected TestFonts, protected ShownDrawing {
 protected:
  using ShownDrawing::add;
  // Of a letter that leans to the right, a space, and a wide letter.
  static constexpr const char* kWords = "a b\xD6\xD0";

  KyDbObjectId addStyle(int flags) {
    const KyDbObjectId id = addNamed<KyDbTextStyleTableRecord>(QvStringA::format("style %d", flags));
    const auto style = edit<KyDbTextStyleTableRecord>(id);
    style->setFileName("txt");
    style->getTextStyleTableRecordImp()->flagBits = static_cast<uint8_t>(flags);
    return id;
  }
  // Besides returning the matrix, this sets the member reference, which the tests read afterwards.
  // The matrix is taken last, when scale, rotation and normal are all set.
  KyGeMatrix3d refer(KyDbObjectId block, const Placement& placement, KyDbObjectId owner = {}) {
    reference = addReference(block, {7, -3}, owner);
    const auto opened = edit<KyDbBlockReference>(reference);
    opened->setScaleFactors(placement.scale);
    opened->setRotation(placement.rotation);
    if (placement.liesOver) opened->setNormal(-KyGeVector3d::kZAxis);
    return opened->blockTransform(false);
  }
  // The matrices apply in the order given, innermost block first. With isStale the text has to be
  // a multiline one, and its fragments are marked as out of date before they are placed.
  KyDbObjectId addPlaced(KyDbObjectId text, const std::vector<KyGeMatrix3d>& matrices, bool isStale = false) {
    auto* copy = static_cast<KyDbEntity*>(peekAs<KyDbEntity>(text)->clone());
    if (isStale) KyDbMText::cast(copy)->getKyDbMTextImp()->SetIsUpTextFragment(true);
    for (const KyGeMatrix3d& matrix : matrices) EXPECT_EQ(copy->placeBy(matrix), Kyad::eOk);
    return add(copy);
  }
  QvRect boxOf(KyDbObjectId id) {
    QvRect box = QvRect::nothing();
    for (const ShownUnit& unit : shownUnits(display(), id)) box.add(unit.box);
    return box;
  }
  // Two points for each stroke, in display order. Callers compare by index, so both texts have to
  // be drawn in the same order.
  std::vector<KyGePoint2d> strokesOf(KyDbObjectId id) {
    std::vector<KyGePoint2d> ends;
    for (const ShownUnit& unit : shownUnits(display(), id)) {
      for (const auto& [from, to] : unit.segments()) ends.insert(ends.end(), {from, to});
    }
    return ends;
  }

  KyDbObjectId reference;
  int blocks = 0;
};

TEST_F(TextPlacing, ALineOfTextHasTheStrokesThatItsReferenceShowed) {
  const KyDbObjectId styles[] = {addStyle(0), addStyle(2), addStyle(4), addStyle(6)};
  // The 96 rounds go through each combination of 6 horizontal modes, 4 vertical modes and 2 * 2
  // mirrorings once. Round 31, for example, has modes 1 and 1 and is mirrored in X but not in Y.
  // Styles and normals change at other steps, 7 and 5.
  for (int i = 0; i < 96; ++i) {
    const KyDbObjectId block = addBlock(QvStringA::format("block %d", i)),
                       nest = addBlock(QvStringA::format("nest %d", i));
    auto* text = new KyDbText({20, 10, 0}, kWords, styles[i / 7 % 4], 2, i % 3);
    text->setAlignmentPoint({30, 12, 0});
    text->setHorizontalMode(static_cast<KyDb::TextHorzMode>(i % 6));
    text->setVerticalMode(static_cast<KyDb::TextVertMode>(i / 6 % 4));
    text->setWidthFactor(1.5);
    text->setOblique(i % 5 * 0.1);
    text->mirrorInX(i / 24 % 2);
    text->mirrorInY(i / 48);
    if (i / 5 % 2) text->setNormal(-KyGeVector3d::kZAxis);
    const KyDbObjectId id = add(text, block);
    // The nest is referred to second, so the member reference ends up as the outer one, which
    // shows both placements.
    const KyGeMatrix3d inner = refer(block, kPlacements[i % 8], nest),
                       outer = refer(nest, kPlacements[i / 8 % 8]);

    const std::vector<KyGePoint2d> expected = strokesOf(reference),
                                   strokes = strokesOf(addPlaced(id, {inner, outer}));
    // Without the check for emptiness, two texts that show nothing would pass as equal.
    ASSERT_TRUE(!strokes.empty() && strokes.size() == expected.size());
    for (size_t j = 0; j < strokes.size(); ++j)
      EXPECT_LT(strokes[j].distanceTo(expected[j]), 1e-3) << i << " " << j;
  }
}

TEST_F(TextPlacing, ATextThatLiesOverTurnsAsItIsShown) {
  auto* text = new KyDbText({20, 10, 0}, kWords, drawing.textstyle());
  text->setNormal(-KyGeVector3d::kZAxis);
  const KyDbObjectId id = add(text);
  // The text's own rotation runs clockwise when seen from above, as its normal points down. Adding
  // the turn to it unchanged would move the strokes the wrong way.
  const KyGeMatrix3d turn = KyGeMatrix3d::rotation(1, KyGeVector3d::kZAxis);
  const std::vector<KyGePoint2d> before = strokesOf(id);
  edit(id)->transformBy(turn);
  const std::vector<KyGePoint2d> after = strokesOf(id);
  ASSERT_EQ(before.size(), after.size());
  for (size_t i = 0; i < after.size(); ++i)
    EXPECT_LT(after[i].distanceTo(turn.convertToLocalXYPlane() * before[i]), 1e-3);
}

TEST_F(TextPlacing, AMultilineTextCoversTheBoxThatItsReferenceShowed) {
  const KyDbObjectId style = addStyle(0);
  // Eight placements times nine attachment points make 72 rounds. Odd rounds have a width of 21
  // and a tab at the end, even ones no width.
  for (int i = 0; i < 72; ++i) {
    const KyDbObjectId block = addBlock(QvStringA::format("block %d", i));
    auto* text = new KyDbMText;
    const std::string contents = "a{\\H3;b}\\H1.5x;c ab\\P\\pi2,l1,t9,17;b\\pxi1;\\Pa\\W1.5;b";
    text->setContents((i % 2 ? contents + "\tc" : contents).c_str());
    text->setTextStyle(style);
    text->setLocation({20, 10, 0});
    text->setTextHeight(2);
    text->setWidth(i % 2 ? 21 : 0);
    text->setRotation(i / 8 % 2 * std::numbers::pi / 2);
    text->setAttachment(static_cast<KyDbMText::AttachmentPoint>(1 + i / 8));
    if (i / 16 % 2) text->setNormal(-KyGeVector3d::kZAxis);
    const KyDbObjectId id = add(text, block);
    Placement placement = kPlacements[i % 8];
    // Boxes can be compared only if the text stays parallel to the axes, so the angle becomes a
    // number of quarter turns: 0.4 gives none and 2 gives a half turn.
    placement.rotation = std::floor(placement.rotation) * std::numbers::pi / 2;
    const KyGeMatrix3d matrix = refer(block, placement);

    const QvRect expected = boxOf(reference);
    const auto check = [&](KyDbObjectId placed, const char* when) {
      const QvRect box = boxOf(placed);
      KyDbExtents own;
      EXPECT_EQ(peekAs<KyDbEntity>(placed)->getGeomExtents(own, false), Kyad::eOk);
      EXPECT_LT(distance(box, expected), 1e-3) << i << when;
      EXPECT_LT(distance(box, QvRect::between(own.minPoint().convertXYPlanar2d(),
                                              own.maxPoint().convertXYPlanar2d())),
                1e-3)
          << i << when;
    };
    for (const bool isStale : {false, true}) {
      const KyDbObjectId placed = addPlaced(id, {matrix}, isStale);
      check(placed, isStale ? " when stale" : " when laid out");
      // Setting the height to its present value changes nothing to see, so the box after this edit
      // must still be the same.
      edit<KyDbMText>(placed)->setTextHeight(peekAs<KyDbMText>(placed)->textHeight());
      check(placed, " when edited");

      QvNewEntities lines;
      edit(placed)->explode(lines);
      QvRect box = QvRect::nothing();
      for (void* line : lines) {
        const KyDbObjectId piece = add(static_cast<KyDbText*>(line));
        if (!isBlankText(peekAs<KyDbText>(piece)->textStringConst())) box.add(boxOf(piece));
      }
      // They are a little narrower, and a little to the right.
      EXPECT_LT(distance(box, expected), 4) << i;
    }
  }
}

// In the same box, whatever turned it, and all fragments at once.
TEST_F(TextPlacing, HostsCanHaveTextsTurnedThatStandUpsideDown) {
  const KyDbObjectId style = addStyle(0);
  // The rotations of text and reference add up: 0.4 + 3 points left and is turned, while 3 + 3 = 6
  // is nearly a full circle and stays. The mirrored text in the last case is left alone too.
  const struct {
    double rotation;
    Placement placement;
    bool isTurned;
  } cases[] = {{0.4, {}, false},
               {3, {}, true},
               {std::numbers::pi / 2, {}, false},
               {0.4, {{1, 1, 1}, 3}, true},
               {3, {{1, 1, 1}, 3}, false},
               {0.4, {{-1, 1, 1}}, false}};
  for (const auto& [rotation, placement, isTurned] : cases) {
    auto* line = new KyDbText({20, 10, 0}, kWords, style, 2, rotation);
    line->setOblique(0.3);
    auto* text = new KyDbMText;
    text->setContents("a {\\H3;b}c\\Pa");
    text->setTextStyle(style);
    text->setRotation(rotation);
    for (KyDbEntity* entity : {static_cast<KyDbEntity*>(line), static_cast<KyDbEntity*>(text)}) {
      const KyDbObjectId block = addBlock(QvStringA::format("block %d", ++blocks));
      add(entity, block);
      refer(block, placement);
      const std::vector<KyGePoint2d> before = strokesOf(reference);
      const QvRect box = boxOf(reference);
      const Scoped upright(getKernelData().uprightText, true);
      edit(reference)->setColorIndex(1);
      const std::vector<KyGePoint2d> after = strokesOf(reference);
      ASSERT_TRUE(!before.empty() && before.size() == after.size());
      // Under a half turn a point and its image lie opposite each other, so halfway between them
      // is the centre of the turn. One pair finds it, and the other strokes are then checked
      // against the same centre.
      const KyGePoint2d middle = before[0] + (after[0] - before[0]) / 2;
      EXPECT_TRUE(!isTurned || middle.distanceTo(box.min() + (box.max() - box.min()) / 2) < 0.5);
      for (size_t i = 0; i < after.size(); ++i) {
        const KyGePoint2d expected = isTurned ? middle + (middle - before[i]) : before[i];
        EXPECT_LT(after[i].distanceTo(expected), 1e-3) << rotation << ' ' << i;
      }
    }
  }
}

TEST_F(TextPlacing, LinesStayAtTheSideThatAMirroringGaveThem) {
  const KyDbObjectId block = addBlock("block"), style = addStyle(0);
  auto* text = new KyDbMText;
  // Lines of different length, so that the short one shows at which side they are aligned.
  text->setContents("abcd\\Pe");
  text->setTextStyle(style);
  const KyDbObjectId id = add(text, block);
  const KyDbObjectId placed = addPlaced(id, {refer(block, {{-2, 1, 1}, 0.5})});
  const std::vector<ShownUnit> expected = shownUnits(display(), reference),
                               lines = shownUnits(display(), placed);
  ASSERT_EQ(lines.size(), 2);
  for (const int i : {0, 1}) EXPECT_LT(distance(lines[i].box, expected.at(i).box), 1e-3);
}

TEST(FormatLengths, GrowWithTheirText) {
  const QvTextGrowth taller{3, 3}, wider{1, 2};
  // A growth holds a height factor and a length factor. \H takes the first, tabs and indents the
  // second, and \W the second over the first: 3 / 3 keeps \W2, 2 / 1 makes it \W4. After an x in a
  // paragraph code its lengths take that ratio too, so taller leaves i1 as it is. Contents that
  // don't start with a \W get one in front if the ratio isn't 1.
  const struct {
    const char *contents, *taller, *wider;
  } cases[] = {{"a\\H2;b\\h.5x;c\\W2;d", "a\\H6;b\\h.5x;c\\W2;d", "\\W2;a\\H2;b\\h.5x;c\\W4;d"},
               {"\\W.5;\\pi-3,l3,t4,5.5;x", "\\W0.5;\\pi-9,l9,t12,16.5;x", "\\W1;\\pi-6,l6,t8,11;x"},
               {"\\pxi1,b2,tc3,D.4;\\P\\pl1,qr;", "\\pxi1,b2,tc3,D.4;\\P\\pl1,qr;",
                "\\W2;\\pxi2,b2,tc6,D.8;\\P\\pl2,qr;"},
               // Nothing of this is a height.
               {"\\\\H2;\\fH2|b0;\\SH2\\;\\H2^1;\xC1\\H2", "\\\\H2;\\fH2|b0;\\SH2\\;\\H2^1;\xC1\\H2",
                "\\W2;\\\\H2;\\fH2|b0;\\SH2\\;\\H2^1;\xC1\\H2"},
               {"\\H", "\\H", "\\W2;\\H"}};
  for (const auto& c : cases) {
    EXPECT_STREQ(grownContents(c.contents, taller, 1).c_str(), c.taller);
    EXPECT_STREQ(grownContents(c.contents, wider, 1).c_str(), c.wider);
  }
}

}  // namespace
