#include <gtest/gtest.h>

#include <numbers>

#include "database/tables/text_style_record.h"
#include "entities/texts/mtext.h"
#include "entities/texts/text.h"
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
  KyGeMatrix3d refer(KyDbObjectId block, const Placement& placement, KyDbObjectId owner = {}) {
    reference = addReference(block, {7, -3}, owner);
    const auto opened = edit<KyDbBlockReference>(reference);
    opened->setScaleFactors(placement.scale);
    opened->setRotation(placement.rotation);
    if (placement.liesOver) opened->setNormal(-KyGeVector3d::kZAxis);
    return opened->blockTransform(false);
  }
  KyDbObjectId addPlaced(KyDbObjectId text, const std::vector<KyGeMatrix3d>& matrices) {
    auto* copy = static_cast<KyDbEntity*>(peekAs<KyDbEntity>(text)->clone());
    for (const KyGeMatrix3d& matrix : matrices) EXPECT_EQ(copy->placeBy(matrix), Kyad::eOk);
    return add(copy);
  }
  QvRect boxOf(KyDbObjectId id) {
    QvRect box = QvRect::nothing();
    for (const ShownUnit& unit : shownUnits(display(), id)) box.add(unit.box);
    return box;
  }
  std::vector<KyGePoint2d> strokesOf(KyDbObjectId id) {
    std::vector<KyGePoint2d> ends;
    for (const ShownUnit& unit : shownUnits(display(), id)) {
      for (const auto& [from, to] : unit.segments()) ends.insert(ends.end(), {from, to});
    }
    return ends;
  }

  KyDbObjectId reference;
};

TEST_F(TextPlacing, ALineOfTextHasTheStrokesThatItsReferenceShowed) {
  const KyDbObjectId styles[] = {addStyle(0), addStyle(2), addStyle(4), addStyle(6)};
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
    const KyGeMatrix3d inner = refer(block, kPlacements[i % 8], nest),
                       outer = refer(nest, kPlacements[i / 8 % 8]);

    const std::vector<KyGePoint2d> expected = strokesOf(reference),
                                   strokes = strokesOf(addPlaced(id, {inner, outer}));
    ASSERT_TRUE(!strokes.empty() && strokes.size() == expected.size());
    for (size_t j = 0; j < strokes.size(); ++j)
      EXPECT_LT(strokes[j].distanceTo(expected[j]), 1e-3) << i << " " << j;
  }
}

TEST_F(TextPlacing, AMultilineTextCoversTheBoxThatItsReferenceShowed) {
  const KyDbObjectId style = addStyle(0);
  for (int i = 0; i < 72; ++i) {
    const KyDbObjectId block = addBlock(QvStringA::format("block %d", i));
    auto* text = new KyDbMText;
    const std::string widths = "a{\\H3;b}\\H1.5x;c ab\\P\\pi2,l1,t9,17;b\\pxi1;\\Pa\\W1.5;b";
    text->setContents((i % 2 ? widths + "\tc" : widths).c_str());
    text->setTextStyle(style);
    text->setLocation({20, 10, 0});
    text->setTextHeight(2);
    text->setWidth(i % 2 ? 21 : 0);
    text->setRotation(i / 8 % 2 * std::numbers::pi / 2);
    text->setAttachment(static_cast<KyDbMText::AttachmentPoint>(1 + i / 8));
    if (i / 16 % 2) text->setNormal(-KyGeVector3d::kZAxis);
    const KyDbObjectId id = add(text, block);
    Placement placement = kPlacements[i % 8];
    placement.rotation = std::floor(placement.rotation) * std::numbers::pi / 2;
    const KyGeMatrix3d matrix = refer(block, placement);

    // Whether it has been laid out before or not.
    const KyDbObjectId early = addPlaced(id, {matrix});
    const QvRect expected = boxOf(reference);
    const KyDbObjectId late = addPlaced(id, {matrix});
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
    check(early, " early");
    check(late, " late");
    for (const KyDbObjectId placed : {early, late}) {
      edit<KyDbMText>(placed)->setTextHeight(peekAs<KyDbMText>(placed)->textHeight());
      check(placed, " edited");
    }
  }
}

}  // namespace
