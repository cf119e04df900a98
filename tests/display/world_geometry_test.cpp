/*
 * Checks how geometry calls and entity traits turn into display units and display parameters, and
 * how a clip filter judges entities. The fixture ties a world draw to the display of its drawing,
 * so that a shape drawn through the geometry leaves a unit there. The drawn() helper reads that
 * unit and empties the display, so one shape has to be drawn before each reading. Pattern and
 * color tests read the display parameters of the traits instead. The clip filter needs neither
 * drawing nor fixture.
 */
#include "display/world/world_geometry.h"

#include <numbers>

#include "database/tables/text_style_record.h"
#include "display/shapes/clip_filter.h"
#include "entities/curves/circle.h"
#include "support/shown_drawing.h"
#include "support/shown_units.h"
#include "view/space_building.h"

namespace {

constexpr double kPi = std::numbers::pi;

KyCmColor ofIndex(uint16_t index) {
  KyCmColor color;
  color.setColorIndex(index);
  return color;
}

// A world draw of its own, into the drawing's display.
class WorldGeometry : public testing::Test, public ShownDrawing {
 protected:
  // Asked of the draw anew each time, because a coordinate system on the stack can put another
  // geometry in place.
  KyGiWorldGeometryImp& geometry() { return *KyGiWorldGeometryImp::cast(&draw.geometry()); }
  // The only unit since the last call.
  ShownUnit drawn() {
    const std::vector<ShownUnit> units = shownUnits(shown);
    EXPECT_EQ(units.size(), 1U);
    shown.index.resetIndex();
    driver.InitTempWordDraw();
    // EXPECT_EQ does not stop the test, so an empty list still gets here and must not be indexed.
    return units.empty() ? ShownUnit() : units[0];
  }
  void expectBox(const QvRect& expected, double tolerance = 1e-5) {
    const QvRect box = drawn().box;
    EXPECT_LT(box.min().distanceTo(expected.min()) + box.max().distanceTo(expected.max()), tolerance)
        << box.x0 << ' ' << box.y0 << ' ' << box.x1 << ' ' << box.y1;
  }
  const CDisplayParam& patternOf(KyDbObjectId linetype, double scale = 1) {
    traits.setLinetype(linetype);
    traits.setLinetypeScale(scale);
    traits.updateLinetypePattern();
    return *traits.getDisplayParam();
  }

  // The order of these members counts, as they are initialized in it: the options take the
  // display, the driver takes the options and the textures, and the last two refer into the
  // driver.
  QvDisplayHandle& shown = display();
  QvDrawTextureManager textures;
  GraphUnitOptForSearchSpace options{shown};
  EntityWorldDrawOption driver{&options, &drawing, false, {}, {}, 1, false, &textures};
  KyGiWorldDraw& draw = *driver.GetWorldDraw();
  KyGiSubEntityTraitsImp& traits = *driver.GetEntityTraitsImp();
};

TEST_F(WorldGeometry, CoordinateSystemsStack) {
  const QvWorldDrawInEcs moved(&draw, KyGeMatrix3d::translation({100, 0, 0}));
  {
    const QvWorldDrawInEcs mirrored(&draw, KyGeMatrix3d::scaling(-2, 2, 1), true, -2);
    // The factor handed in is -2 because of the mirroring, but its size is what is read back.
    EXPECT_EQ(geometry().getScaleValue(), 2);
    // The quarter arc spans x from 1 to 2 and y from 0 to 1. Times (-2, 2) and moved by 100, that
    // is 96 to 98 and 0 to 2, so both systems apply, the inner one first.
    geometry().Arc({1, 0, 0}, 1, 0, kPi / 2);
    expectBox({96, 0, 98, 2});
    geometry().Arc({1, 0, 0}, 1, 1, 1 + 2 * kPi);
    expectBox({96, -2, 100, 2});
    // Turned by a right angle, the image of 3 by 2 covers x from -1 to 1 and y from 1 to 4, which
    // lands on 98 to 102 and 2 to 8.
    geometry().DrawImage({1, 1}, 3, 2, kPi / 2, "plan.png");
    expectBox({98, 2, 102, 8});
    // The clip frame comes out where it was given, untouched by the systems on the stack.
    geometry().lineXCLIPFRAME({0, 0}, {1, 1});
    expectBox({0, 0, 1, 1});
  }
  {
    // It claims to keep circles, as the plane of an entity does.
    const QvWorldDrawInitOCS tilted({0, -0.6, 0.8}, &draw, {0, 5, 0});
    geometry().circle({0, 5, 0}, 1, KyGeVector3d::kZAxis);
    // The origin of the plane stays at y = 5, and the tilt shortens the circle's half height to
    // 0.8, the z part of the normal.
    expectBox({99, 4.2, 101, 5.8}, 0.01);
  }
  const KyGiWorldGeometry* before = &draw.geometry();
  const QvWorldDrawInitOCS upright({0, 0, 1.0000005}, &draw, {});
  // A normal this close to the z axis counts as upright, so no other geometry is put in place.
  EXPECT_EQ(&draw.geometry(), before);
}

TEST_F(WorldGeometry, EllipsesGoByTheAnglesOfTheirEnds) {
  geometry().Ellipse({}, 4, 2, 0, 1, 1 + 2 * kPi);
  expectBox({-4, -2, 4, 2}, 0.02);
  geometry().Ellipse({}, 4, 2, kPi / 2, -kPi / 2, kPi / 2);
  expectBox({-2, 0, 2, 4}, 0.02);
  geometry().Ellipse({}, 4, 2, 0, 0, kPi / 4);
  // The end lies in the direction of 45 degrees, where x = y: x²/16 + x²/4 = 1 gives 4/√5. Taken
  // as the ellipse's parameter, the angle would end at (2.83, 1.41) instead.
  expectBox({4 / std::sqrt(5), 0, 4, 4 / std::sqrt(5)});
  geometry().Ellipse({3, 3, 0}, 0, 0, 0, 0, 1);
  expectBox({3, 3, 3, 3});
}

TEST_F(WorldGeometry, OwnDashesLastForOneRun) {
  const std::vector<double> dashes{30, -20}, tooFew{3};
  geometry().lines({{0, 0}, {120, 0}}, &dashes);
  // Dashes at 0 to 30, 50 to 80 and 100 to 120, the last one cut off by the end of the line.
  EXPECT_EQ(drawn().segments().size(), 3U);
  geometry().lines({{0, 0}, {120, 0}}, &tooFew);
  // A single dash makes no pattern, and that of the call before is not used again: the line is
  // drawn whole.
  EXPECT_EQ(drawn().segments().size(), 1U);
}

TEST_F(WorldGeometry, PatternsAreScaledAndBeginWithADash) {
  drawing.setLtscale(2);
  const KyDbObjectId gapFirst = addLinetype("gap first", {-2, 5}), dotted = addLinetype("dotted", {0, -1});
  // Drawing scale 2 times own scale 3 gives 6, so 5 becomes 30 and -2 becomes -12. The leading gap
  // moves behind the dash.
  EXPECT_EQ(patternOf(gapFirst, 3).dashes, (std::vector<double>{30, -12}));
  EXPECT_EQ(patternOf(gapFirst).longestGap, 4);
  EXPECT_TRUE(patternOf(dotted).hasTinyDashes);
  EXPECT_EQ(patternOf(gapFirst, 5e-6).dashes[0], traits.getMinLinetypeLen());
  {
    const QvSetViewPortLinetypeSclae inViewport(&traits, 10);
    // While the guard lives its 10 takes the place of the drawing's scale 2: 5 * 10, not 5 * 2 *
    // 10.
    EXPECT_EQ(patternOf(gapFirst).dashes[0], 50);
  }
  traits.setDashPattern({1, -1});
  // Updating the pattern from a linetype replaces dashes set by hand, and the drawing's scale
  // holds again: 5 * 2.
  EXPECT_EQ(patternOf(gapFirst).dashes[0], 10);
  EXPECT_FALSE(patternOf({}).hasPattern());

  const KyDbObjectId lettered = addLinetype("lettered", {5, -1, 0});
  for (const int index : {1, 2}) {
    const auto linetype = edit<KyDbLinetypeTableRecord>(lettered);
    linetype->setTextAt(index, "GAS");
    linetype->setShapeStyleAt(index, drawing.textstyle());
  }
  using Element = LinetypePatternElement;
  std::vector<std::pair<Element::Kind, long>> elements;
  for (const Element& each : patternOf(lettered).elements)
    elements.emplace_back(each.kind, std::lround(each.length));
  // Three dashes give four elements: the gap with a text becomes a spacer and a text without
  // length, while the dash of zero length leaves just its text.
  EXPECT_EQ(elements,
            (decltype(elements){
                {Element::kPlain, 10}, {Element::kSpacer, -2}, {Element::kText, 0}, {Element::kText, 0}}));
  EXPECT_EQ(patternOf(lettered).shapeGap, 2);
}

TEST_F(WorldGeometry, WhoDecidesOnTheColor) {
  const auto color = [this] { return *traits.getDisplayParam()->record->colorSource; };
  const KyDbObjectId layer = addLayer("blue");
  edit<KyDbLayerTableRecord>(layer)->setColor(ofIndex(5));
  traits.setLayer(layer);
  traits.setColorIndex(256);
  EXPECT_EQ(color(), 0xFF0000FF);
  traits.setColorIndex(7);
  EXPECT_EQ(color(), 0xFFFFFFFF);
  const KyCmColor red = ofIndex(1), green = ofIndex(3);
  traits.setColorOverride(&red);
  traits.setColorOverride(&green);
  // The first override stays in force; a second one does not replace it.
  EXPECT_EQ(color(), 0xFFFF0000);

  KyDbLine line;
  traits.setColorCallback([](const KyDbEntity*, KyCmColor* chosen, int64_t, bool isBackground) -> int {
    chosen->setRGB(1, 2, 3);
    // The chosen color counts when the result is nonzero, here for the background alone, and then
    // it even beats the override.
    return isBackground;
  });
  driver.WorldDrawForBackground(&line);
  EXPECT_EQ(color(), 0xFF010203);
  driver.WorldDraw(&line);
  EXPECT_EQ(color(), 0xFFFF0000);

  traits.setColorOverride(nullptr);
  traits.setBlockInstanceMode(true);
  const auto typeOf = [this](uint16_t index, KyDbObjectId on) {
    traits.setColorIndex(index);
    traits.setLayer(on);
    return traits.getDisplayParam()->colorType;
  };
  // Inside a block, "by layer" on layer 0 is left to the layer of the reference; on another layer
  // it is settled at once.
  EXPECT_EQ(typeOf(256, drawing.zeroLayerId()), CDisplayParam::kInsertingLayerColor);
  EXPECT_EQ(typeOf(256, layer), CDisplayParam::kLayerColor);
  EXPECT_EQ(typeOf(0, layer), CDisplayParam::kReferenceColor);
}

TEST(ClipFilter, TestsByBoxesAndShowsALargerBoundary) {
  const QvFilter filter({0, 0}, {10, 10}, {}, {{0, 0}, {10, 0}, {10, 10}, {0, 10}}, false, nullptr);
  KyArray<KyGePoint2d> points;
  ASSERT_TRUE(filter.GetClipBoundary(points, true));
  ASSERT_EQ(points.length(), 7);
  // Points 4 and 6 are opposite corners of the box widened by 0.005 on each side.
  EXPECT_EQ(points[4], KyGePoint2d(-0.005, -0.005));
  EXPECT_EQ(points[6], KyGePoint2d(10.005, 10.005));

  const KyDbCircle within(KyGePoint2d(3, 3), 1), across(KyGePoint2d(10, 10), 1),
      outside(KyGePoint2d(12, 3), 1);
  const KyDbLine leaving({9, 5, 0}, {20, 5, 0});
  const KyGeMatrix3d same, turned = KyGeMatrix3d::rotation(kPi / 4, KyGeVector3d::kZAxis, {11.2, 3, 0});
  EXPECT_TRUE(filter.TestEntity(&within, same, true));
  EXPECT_FALSE(filter.TestEntity(&across, same, true));
  EXPECT_TRUE(filter.TestEntity(&across, same, false));
  EXPECT_FALSE(filter.TestEntity(&outside, same, false));
  EXPECT_TRUE(filter.TestEntity(&leaving, same, true));
  const KyDbCircle near(KyGePoint2d(11.2, 3), 1);
  // The box of the circle begins at x = 10.2, outside the filter. Turned by 45 degrees about its
  // center, its corners reach 11.2 - 1.414 = 9.79, which is inside. Two opposite corners alone
  // could both land on x = 11.2 and miss that.
  EXPECT_TRUE(filter.TestEntity(&near, turned, false)) << "by all four corners of its box";
}

}  // namespace
