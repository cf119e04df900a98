/*
 * Draws block references and checks the units they leave on the display and what is picked at a
 * point or in a window. Blocks are mostly ladders of level lines, so the number of units tells
 * which rungs were drawn. The tests cover inherited colors and layers, dashes, depths, clips and
 * exploding. The last ones deal with drawing that has to be cut short: while dragging, with blocks
 * that contain themselves, with very deep nesting, and with too many lines.
 */
#include <numbers>

#include "database/drawing/guards.h"
#include "entities/curves/circle.h"
#include "entities/extensions/proxy_entity.h"
#include "support/shown_drawing.h"
#include "support/shown_units.h"
#include "view/space_building.h"

namespace {

class BlockDrawing : public testing::Test, public ShownDrawing {
 protected:
  std::vector<ShownUnit> shown(KyDbObjectId id) { return shownUnits(display(), id); }
  // Level lines from x = 0 to 10, at y = 0, 1, 2 ...
  KyDbObjectId addLadder(const char* name, int rungs) {
    const KyDbObjectId block = addBlock(name);
    for (int y = 0; y < rungs; ++y) addLine({0, 1.0 * y}, {10, 1.0 * y}, block);
    return block;
  }
  KyDbObjectId addColoredLayer(const char* name, const KyCmColor& color) {
    const KyDbObjectId layer = addLayer(name);
    edit<KyDbLayerTableRecord>(layer)->setColor(color);
    return layer;
  }
};

TEST_F(BlockDrawing, TraitsComeFromTheReferenceAndNotFromNeighbours) {
  const KyDbObjectId after = addLine({0, 50}, {10, 50}), block = addBlock("B");
  const KyDbObjectId blue = addColoredLayer("blue", {0, 0, 255}), own = addColoredLayer("own", {9, 9, 9});
  const struct {
    uint16_t colorIndex;
    KyDbObjectId layer;
  } parts[] = {{3, drawing.zeroLayerId()}, {0, own}, {256, own}, {256, drawing.zeroLayerId()}};
  for (const auto& part : parts) {
    // The index of the part is its height, so a pick at y = 3 asks for the fourth part.
    const double y = static_cast<double>(&part - parts);
    const auto line = edit(addLine({0, y}, {10, y}, block));
    line->setColorIndex(part.colorIndex);
    line->setLayer(part.layer);
  }
  edit(after)->setColorIndex(256);
  const KyDbObjectId reference = addReference(block);
  edit(reference)->setLayer(blue);
  const auto colors = [&] {
    std::vector<uint32_t> all;
    for (const ShownUnit& unit : shown(reference)) all.push_back(unit.rgb());
    return all;
  };
  edit(reference)->setColorIndex(256);
  // Index 3 keeps its green. Index 0 takes the color of the reference, here blue by its layer.
  // Index 256 takes that of its own layer, except on layer 0, where the reference decides again.
  EXPECT_EQ(colors(), (std::vector<uint32_t>{0x00FF00, 0x0000FF, 0x090909, 0x0000FF}));
  edit(reference)->setColorIndex(1);
  Qv::Regen();
  // Once the reference has a red of its own, the part by layer on layer 0 turns red too and not
  // blue like the layer.
  EXPECT_EQ(colors(), (std::vector<uint32_t>{0x00FF00, 0xFF0000, 0x090909, 0xFF0000}));
  EXPECT_EQ(shown(after).at(0).rgb(), 0xFFFFFFU);

  edit<KyDbLayerTableRecord>(blue)->setIsOff(true);
  EXPECT_EQ(at({5, 3}), Ids{}) << "layer 0 goes with the reference";
  // This part has a layer of its own, so it stays visible although the reference's layer is off.
  EXPECT_EQ(at({5, 2}), Ids{reference});
  EXPECT_EQ(window({-1, 0.5}, {11, 2.5}), Ids{reference});
  EXPECT_EQ(at({5, 50}), Ids{after});
}

TEST_F(BlockDrawing, ACircleKeepsItsGapsHoweverItIsScaled) {
  const KyDbObjectId block = addBlock("B"), reference = addReference(block);
  edit(add(new KyDbCircle(KyGePoint2d(), 50), block))->setLinetype(addLinetype("dashed", {20, -20}));
  for (const KyGeScale3d& scale : {KyGeScale3d(1, 1, 1), {-1, 1, 1}, {1, 1.01, 1}}) {
    edit<KyDbBlockReference>(reference)->setScaleFactors(scale);
    double length = 0;
    for (const auto& [start, end] : shown(reference).at(0).segments()) length += start.distanceTo(end);
    // Dashes and gaps are equally long, so half of the circumference of 100π is drawn. The
    // tolerance of 25 leaves room for one dash of 20 more or less. The scale of 1.01 makes the
    // circle an ellipse, which must not come out solid.
    EXPECT_NEAR(length, 50 * std::numbers::pi, 25) << scale.sx << ' ' << scale.sy;
  }
}

TEST_F(BlockDrawing, DepthsLieBetweenThoseOfTheSpace) {
  const KyDbObjectId block = addLadder("B", 5), reference = addReference(block);
  const KyDbObjectId after = addLine({0, 0}, {1, 1});
  edit(KyDbObjectId(peekAs<KyDbBlockTableRecord>(block)->blockImp()->firstEntity()))->SetDrawOrder(-1);
  edit<KyDbBlockReference>(reference)->setSortDrawEntity(true);
  const std::vector<ShownUnit> units = shown(reference);
  // Stops here on another count, as the lines below index up to 4.
  ASSERT_EQ(units.size(), 5U);
  // The entity with the lowered draw order comes first: the rung at y = 4.
  EXPECT_NEAR(units[0].box.y0, 4, 1e-6);
  for (size_t i = 1; i < 5; ++i) EXPECT_GT(units[i].parts[0].depth, units[i - 1].parts[0].depth);
  // The line was added after the reference, so even the topmost part of the block must stay below
  // it.
  EXPECT_LT(units[4].parts[0].depth, shown(after).at(0).parts[0].depth);
}

TEST_F(BlockDrawing, AClipHidesWhatLiesOutsideItsBox) {
  const KyDbObjectId reference = addReference(addLadder("B", 9), {100, 0});
  edit<KyDbBlockReference>(reference)->setScaleFactors({2, 2, 0});
  EXPECT_EQ(at({118, 16}), Ids{reference});
  // The box is in the block's coordinates: rungs 2, 3 and 4 remain, shown at y = 4, 6 and 8 with x
  // from 104 to 110.
  const KyDbObjectId filter = clip(reference, {{2, 1.5}, {5, 4.5}});
  EXPECT_EQ(shown(reference).size(), 3U);
  EXPECT_EQ(at({106, 4}), Ids{reference});
  EXPECT_EQ(at({118, 4}), Ids{});
  // The window holds just the visible part. The full rungs would reach from 100 to 120 and stick
  // out.
  EXPECT_EQ(window({103, 2}, {111, 10}), Ids{reference});

  variables().SetSysVar("XCLIPFRAME", 1);
  // Three rungs and the four sides of the frame, whose lower side is at 1.5 * 2 = 3.
  EXPECT_EQ(shown(reference).size(), 7U);
  EXPECT_EQ(at({106, 3}), Ids{reference});
  edit<KyDbSpatialFilter>(filter)->setEnable(false);
  // A disabled filter neither hides rungs nor shows its frame.
  EXPECT_EQ(shown(reference).size(), 9U);
}

TEST_F(BlockDrawing, ClipsInsideClips) {
  const KyDbObjectId outer = addBlock("outer"), inner = addReference(addLadder("inner", 9), {}, outer);
  const KyDbObjectId reference = addReference(outer);
  const struct {
    bool isInverted;
    double innerTop;
    // Rungs left over: 4 and 5 lie in both boxes; none does when the inner box ends at 2.5 and the
    // outer one begins at 3.5. Inverted, all nine remain, since rungs run from 0 to 10 and the
    // boxes hide just 1 to 9.
    size_t rungs;
  } cases[] = {{false, 5.5, 2}, {false, 2.5, 0}, {true, 2.5, 9}};
  for (const auto& c : cases) {
    clip(inner, {{1, 0.5}, {9, c.innerTop}}, c.isInverted);
    clip(reference, {{1, 3.5}, {9, 7.5}}, c.isInverted);
    const std::vector<ShownUnit> units = shown(reference);
    ASSERT_EQ(units.size(), c.rungs) << &c - cases;
    // Each unit carries the loops of both clips, not merely the innermost.
    for (const ShownUnit& unit : units) EXPECT_EQ(unit.unit->clip->loops().size(), 2U);
  }
}

TEST_F(BlockDrawing, ExplodingHeedsTheClipWhetherItWasDrawnOrNot) {
  const KyDbObjectId outer = addLadder("outer", 9);
  edit<KyDbBlockReference>(addReference(addLadder("inner", 9), {3, 3.25}, outer))
      ->setScaleFactors({0.5, 0.5, 0});
  const KyDbObjectId reference = addReference(outer, {100, 0});
  edit<KyDbBlockReference>(reference)->setRotation(std::numbers::pi / 2);
  // The matrix shifts the clip, which then spans x from 2 to 5 and y from 1.5 to 4.5 in the block.
  edit<KyDbSpatialFilter>(clip(reference, {{2, 0.5}, {5, 3.5}}))
      ->setInverseblockmat(KyGeMatrix3d::translation({0, 1, 0}));

  QvNewEntities pieces;
  peekAs<KyDbEntity>(reference)->explode(pieces);
  // Rungs 2, 3 and 4 and the nested reference, which begins at y = 3.25.
  EXPECT_EQ(pieces.length(), 4);
  // The exploded entities are handed over to the caller, who has to free them.
  for (void* piece : pieces) delete static_cast<KyDbEntity*>(piece);

  KyArray<KyDbObjectId> ids;
  edit<KyDbBlockReference>(reference)->addExplode(ids);
  edit(reference)->erase();
  ASSERT_EQ(ids.length(), 10);
  // A quarter turn takes (x, y) to (100 - y, x), so this is (4, 4.25) in the block, on a rung of
  // the nested reference. The next two picks are at y = 4.75 and x = 6, on rungs as well but
  // outside the clip, which outlives the erased reference.
  EXPECT_EQ(at({95.75, 4}), Ids{ids[0]});
  EXPECT_EQ(at({95.25, 4}), Ids{});
  EXPECT_EQ(at({95.75, 6}), Ids{});
}

TEST_F(BlockDrawing, ABlockThatIsMarkedForInstancesIsDrawnInFull) {
  const KyDbObjectId block = addLadder("B", 2), reference = addReference(block);
  edit<KyDbBlockTableRecord>(block)->setIsInstanceworldDraw(true);
  EXPECT_EQ(at({1, 1}), Ids{reference});
  EXPECT_EQ(unitsOf(reference).size(), 2U);
}

TEST_F(BlockDrawing, DraggingShowsAFewEntities) {
  const KyDbObjectId reference = addReference(addLadder("B", 600));
  QvDisplayHandle dragged({100, 100, 0});
  GraphUnitOptForSearchSpace options(dragged);
  EntityWorldDrawOption driver(&options, &drawing, false, {}, {}, 1, false, nullptr, kForDragging);
  {
    // The limit holds as long as this object lives, so the scope ends before the second drawing.
    const QvArxTmpGraphUnitCount limited;
    driver.WorldDraw(peekAs<KyDbEntity>(reference));
  }
  EXPECT_EQ(dragged.index.unitCount(), 500U);
  clip(reference, {{2, 1.5}, {5, 4.5}});
  driver.WorldDraw(peekAs<KyDbEntity>(reference));
  // Units add up on this display: the 500 from before and the three rungs inside the clip.
  EXPECT_EQ(dragged.index.unitCount(), 503U);
}

TEST_F(BlockDrawing, CirclesOfBlocksAndEndlessNestingComeToAnEnd) {
  const KyDbObjectId first = addLadder("first", 1), second = addLadder("second", 1);
  addReference(first, {0, 1}, second);
  addReference(second, {0, 1}, first);
  addReference(first, {0, 5}, first);
  // One rung of each block. A reference back to a block that is already being drawn is not
  // followed.
  EXPECT_EQ(shown(addReference(first)).size(), 2U);

  KyDbObjectId inner = first;
  for (int depth = 0; depth < 2000; ++depth) {
    const KyDbObjectId block = addLadder(QvStringA::format("%d", depth).c_str(), 1);
    // The new block refers to the previous one and then takes its place as the innermost for the
    // next round.
    addReference(std::exchange(inner, block), {0, 1}, block);
  }
  // One rung per level, so drawing stops after 256 of the 2000 levels.
  EXPECT_EQ(shown(addReference(inner, {100, 0})).size(), 256U);

  const KyDbObjectId proxy = add(new KyDbProxyEntity);
  // An entity that lists itself must not draw itself forever.
  edit(proxy)->SetInnerListId({proxy});
  EXPECT_EQ(shown(proxy).size(), 0U);
}

// Stands for a great many lines.
class Heavy : public KyDbLine {
 public:
  Heavy() : KyDbLine({0, 0, 0}, {1, 1, 0}) {}
  bool worldDraw(KyGiWorldDraw* draw) override {
    // Counts a hundredth of the limit each time, so a hundred of these use it up without a great
    // many real lines.
    addLineCount(GraphUnitCounts::kLineLimit / 100);
    return KyDbLine::worldDraw(draw);
  }
};

TEST_F(BlockDrawing, BeyondTheLimitReferencesShowTheirFrames) {
  KyDbObjectId inner = addBlock("heavy");
  add(new Heavy, inner);
  // Each level refers twice to the one below, which makes 2^40 lines in the end. Drawing them all
  // would never finish.
  for (int level = 0; level < 40; ++level) {
    const KyDbObjectId block = addBlock(QvStringA::format("%d", level));
    addReference(inner, {}, block);
    addReference(std::exchange(inner, block), {1, 0}, block);
  }
  const KyDbObjectId older = addLine({0, 9}, {1, 9}), doubling = addReference(inner);
  EXPECT_LT(shown(doubling).size(), 150U);
  // The shifts add up to 40 and the line is 1 wide, so the frame's right side is at x = 41. No
  // line passes there at half height, so this pick finds the frame.
  EXPECT_EQ(at({41, 0.5}), Ids{doubling});
  // Reaching the limit must not take away what was there before.
  EXPECT_EQ(at({0.5, 9}), Ids{older});
}

}  // namespace
