/*
 * Checks units that cover an area: solids, wipeouts, images, wide segments and ready-made
 * triangles. Tests add a unit through next() and inspect it through only(), or search with
 * crossing, fence and window, which answer with the numbers of the units found. Outlines that
 * cannot be filled must still be drawn as lines, with a filled area of 0.
 */
#include "database/objects/tessellated_data.h"
#include "display/appearance/image_registry.h"
#include "display/unit_fixture.h"

namespace {

struct AreaUnits : testing::Test, DrawnUnits {
  // Both have the same corners, but the order in crossed makes two of its sides meet at (5, 5).
  const Points square{{0, 0}, {10, 0}, {10, 10}, {0, 10}}, crossed{{0, 0}, {10, 0}, {0, 10}, {10, 10}};
};

TEST_F(AreaUnits, AreFoundAnywhereInsideTheirFill) {
  next().AddSolid(std::vector<FillLoopRecord>{{square}}, {}, {10, 10});
  EXPECT_EQ(std::pair(only().filledArea(), only().segments().size()), std::pair(100.0, size_t{4}));
  next().AddWipeout(square, {}, {10, 10}, 0x03010101, false);
  EXPECT_EQ(std::pair(only().colorWord(), only().parts.size()), std::pair(0xFF010101u, size_t{1}));
  next().AddImage({}, 10, 10, 0, 7);
  next().AddWideQuad(square, 10, {0, 5}, {10, 5}, {}, {10, 10}, true);
  // This small box touches neither a side nor a diagonal of the square, so only the fill can be
  // hit.
  EXPECT_EQ(crossing({1, 3, 1.1, 3.1}), (Numbers{1, 2, 3, 4}));
  EXPECT_EQ(fence({{1, 3}, {1.1, 3.1}}), (Numbers{1, 2, 3, 4}));
  // A window must hold a unit whole; this one ends at y = 9, below the upper side.
  EXPECT_EQ(window({-1, -1, 11, 9}), Numbers{});
}

TEST_F(AreaUnits, KeepTheirOutlineWhereTheyCannotBeFilled) {
  const auto expectOutline = [this](size_t sides) {
    EXPECT_EQ(std::pair(only().filledArea(), only().segments().size()), std::pair(0.0, sides));
  };
  next().AddSolid(std::vector<FillLoopRecord>{{crossed}, {square, 2}}, {}, {10, 10});
  expectOutline(4);
  next().AddSolid(std::vector<FillLoopRecord>{{square}, {{{1, 1}, {2, 1}, {1, 2}}, FillLoopRecord::kHole}},
                  {}, {10, 10});
  // Four sides of the square and three of the hole.
  expectOutline(7);
  next().AddWipeout(crossed, {}, {10, 10}, 0, false);
  expectOutline(4);
  next().AddWideArcSegment({}, 1, 0, 1, crossed, 1, {}, {10, 10}, false);
  expectOutline(4);
}

TEST_F(AreaUnits, FrameAWipeoutAboveItsFill) {
  display.record.color = 0xFFFF0000;
  param.drawOrder = 5;
  next().AddWipeout(square, {}, {10, 10}, 0x010101, true);
  const ShownPart frame = only().parts.at(1);
  // The frame takes the entity's colour rather than the wipeout's, and lies half a step above draw
  // order 5.
  EXPECT_EQ(std::pair(frame.rgb, frame.depth), std::pair(0xFF0000u, 5.5f));
  EXPECT_EQ(frame.indices, (std::vector<uint16_t>{0, 1, 1, 2, 2, 3, 3, 0}));
}

TEST_F(AreaUnits, NameAnImageByItsNumber) {
  QvDrawTextureManager images;
  // An unknown name gives 0 unless it may be added; numbers start at 1 and stay with their name.
  EXPECT_EQ((std::array{images.imageNameToId("a", false), images.imageNameToId("a", true),
                        images.imageNameToId("b", true), images.imageNameToId("a", true)}),
            (std::array{0u, 1u, 2u, 1u}));
  next().AddImage({10, 20}, 4, 2, kPi / 2, 2);
  // After a quarter turn the width of 4 runs upwards and the height of 2 to the left.
  EXPECT_EQ(only().vertices(), (Points{{10, 20}, {10, 24}, {8, 24}, {8, 20}}));
  EXPECT_EQ(only().colorWord(), 0x3000002u);
  const float* second = only().parts[0].container->range()->vertices().othersOf(1);
  EXPECT_EQ(std::pair(second[1], second[2]), std::pair(1.0f, 0.0f));
}

TEST_F(AreaUnits, HoldAllDashesAndStrokesOfAWideSegmentInTheirBox) {
  const WideDashQuad dash{{{2, 1}, {2, -1}, {0, -1}, {0, 1}}, {0, -1}, {2, 1}, {0, 0}, {2, 0}};
  next().AddWideLineSegment({&dash, 1}, {0, -1}, {5, 1}, 2, {{{3, 0}, {3, 9}}});
  EXPECT_NEAR(only().filledArea(), 4, 1e-9);
  // The stroke rises to y = 9, far above the box passed in, so the unit's box must have grown to
  // include it.
  EXPECT_EQ(crossing({2, 8, 4, 10}), Numbers{1});
  EXPECT_EQ(crossing({2.2, -1, 2.8, 1}), Numbers{});
}

TEST_F(AreaUnits, DrawReadyMadeDataUnderAMatrixInItsColours) {
  const KyGeMatrix3d turn = KyGeMatrix3d::rotation(kPi / 4, KyGeVector3d::kZAxis);
  const QvTessellation piece{
      {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}, {0, 1, 2, 0, 1, 9}, std::vector<KyGePoint3d>(1500), 0x00FF00};
  next().AddExDrawing(std::vector(3, piece), &turn, 0, 0);
  // The second triangle names vertex 9 of three and is left out, so each piece adds half a unit.
  EXPECT_NEAR(only().filledArea(), 1.5, 1e-9);
  EXPECT_EQ(only().parts.size(), 5u) << "the lines of the first two share a container";
  EXPECT_NEAR(only().box.x1, std::sqrt(0.5), 1e-6);
  next().AddExDrawing({&piece, 1}, nullptr, 1, 0);
  EXPECT_EQ(only().colorWord(), 0x300FF00u);

  const QvSimpleTessellation fill{{5, 5}, {{0, 0}, {1, 0}, {1, 1}}, {0, 1, 2}, {}, 0xFF};
  const QvSimpleTessellation lines{
      {5, 5}, {}, {}, {{0, 0}, {1, 1}, {2, 2}, {2, 2}}, kPieceHasOwnColor | 0xFF00};
  // Mode 0 ignores the colours of pieces and mode 1 uses only a flagged one. In mode 3 the plain
  // fill shows its colour too, but only in the case that has a flagged piece beside it.
  const struct {
    std::vector<QvSimpleTessellation> pieces;
    int32_t mode;
    std::vector<uint32_t> colors;
  } cases[] = {{{fill, lines}, 0, {0, 0, 0}},
               {{fill, lines}, 1, {0, 0xFF00}},
               {{fill, lines}, 3, {0xFF, 0xFF00}},
               {{fill, fill}, 3, {0, 0}}};
  for (const auto& c : cases) {
    next().AddExDrawingSimplify(c.pieces, nullptr, c.mode, -2);
    const ShownUnit unit = only();
    std::vector<uint32_t> colors;
    for (const ShownPart& part : unit.parts) colors.push_back(part.rgb);
    EXPECT_EQ(colors, c.colors) << &c - cases;
    EXPECT_EQ(unit.parts[0].container->GetStrokeWidth(), -2);
    // Later parts must lie above earlier ones.
    EXPECT_GT(unit.parts[1].depth, unit.parts[0].depth);
  }
}

}  // namespace
