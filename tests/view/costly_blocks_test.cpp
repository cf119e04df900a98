/*
 * Checks that a build of nested blocks stops after a bounded amount of work, even when the costly
 * entity shows little or nothing. drawingsOf puts a counting Probe beside the entity in a block
 * that is shown 2 to the power of 40 times, so the build can't finish and the count tells what one
 * drawing of the entity costs. The other tests read the log as well, to see that a limit is
 * reported.
 */
#include <gtest/gtest.h>

#include "entities/curves/spline.h"
#include "entities/hatches/hatch.h"
#include "entities/texts/text.h"
#include "support/logged.h"
#include "support/shown_drawing.h"

namespace {

// Counts how often it is drawn. The first time it takes all but a little of what a build may draw.
class Probe : public KyDbLine {
 public:
  // What remains for the entity under test. One that counts for more than 50 lines each time is
  // stopped before 100 drawings, while a plain line gets well past 1000.
  static constexpr uint32_t kLeft = 5000;
  bool worldDraw(KyGiWorldDraw*) override {
    if (drawings++ == 0) addLineCount(GraphUnitCounts::kLineLimit - kLeft);
    return true;
  }
  int drawings = 0;
};

// Takes all that the strokes of texts may take.
struct Filler : KyDbLine {
  bool worldDraw(KyGiWorldDraw*) override {
    addStrokeCount(GraphUnitCounts::kStrokeLimit);
    return true;
  }
};

KyDbEntity* straightSpline() {
  KyArray<KyGePoint2d> points;
  KyArray<double> knots{0};
  for (int i = 0; i < 1000; ++i) {
    points.append({1.0 * i, 0});
    knots.append(i);
  }
  // Degree 1 needs two knots more than points: 1000 points and 1002 knots, with both end knots
  // doubled.
  knots.append(999);
  KyGeNurbCurve2d curve;
  EXPECT_TRUE(curve.set(1, knots, points, KyArray<double>(), false));
  return new KyDbSpline(curve);
}

// A solid one without lines. The ring runs to and fro between the two heights.
KyDbEntity* zigzagHatch(int vertices, double height,
                        const std::vector<QvCodeHatch::HatchPatternLine>& lines) {
  auto* hatch = new KyDbHatch;
  KyArray<KyGePoint2d> ring;
  // A height of 0 puts the whole ring on one line, so it has many edges but no area.
  for (int i = 0; i < vertices; ++i) ring.append({1.0 * i, i % 2 * height});
  hatch->appendLoop(0, ring, KyArray<double>());
  hatch->setPattern(KyDbHatch::kPreDefined, lines.empty() ? "SOLID" : "LINES");
  // Emptied so that the lines given here are the only ones, whatever the pattern name stands for.
  hatch->clearPatternDefinition();
  for (const auto& line : lines) hatch->getKyDbHatchImp()->patternLines.push_back({line});
  return hatch;
}

// Forty levels of blocks, each of which shows the next twice. Answers how often the innermost was drawn.
int drawingsOf(KyDbEntity* entity) {
  ShownDrawing shown;
  KyDbObjectId inner = shown.addBlock("costly");
  auto* probe = new Probe;
  shown.add(probe, inner);
  shown.add(entity, inner);
  for (int level = 0; level < 40; ++level) {
    const KyDbObjectId block = shown.addBlock(QvStringA::format("%d", level));
    shown.addReference(inner, {}, block);
    // Adds the second reference to the old inner block and makes the new block the inner one for
    // the next level.
    shown.addReference(std::exchange(inner, block), {}, block);
  }
  shown.addReference(inner);
  shown.display();
  return probe->drawings;
}

TEST(CostlyBlocks, CountTheWorkOfWhatShowsLittleOrNothing) {
  EXPECT_GT(drawingsOf(new KyDbLine), 1000);
  EXPECT_LT(drawingsOf(straightSpline()), 100);
  EXPECT_LT(drawingsOf(zigzagHatch(1000, 0, {})), 100) << "no area";
  // Rows 0.002 apart across a height of 10 come to about 5000, each of them work although no dash
  // is visible.
  EXPECT_LT(drawingsOf(zigzagHatch(3, 10, {{0, {}, {0, 0.002}, {-1, -1}}})), 100) << "nothing but gaps";
}

TEST(CostlyBlocks, AHatchThatIsTooDenseIsTriedOnce) {
  const std::string log = logOf([] {
    EXPECT_GT(drawingsOf(zigzagHatch(3, 10, {{0, {}, {0, 1e-6}, {}}})), 1000);
  });
  EXPECT_NE(log.find("too dense"), std::string::npos);
  // The first and the last find are the same place, so the message came once for more than 1000
  // drawings.
  EXPECT_EQ(log.find("too dense"), log.rfind("too dense"));
}

TEST(CostlyBlocks, ShowBoxesForTextsWhenThereAreTooManyStrokes) {
  const std::string log = logOf([&] {
    ShownDrawing shown;
    const KyDbObjectId block = shown.addBlock("labelled");
    auto* text = new KyDbText;
    text->setHeight(10);
    text->setTextString("T");
    shown.add(text, block);
    shown.addLine({0, 20}, {5, 20}, block);
    shown.add(new Filler, block);
    const KyDbObjectId late = shown.addReference(block), early = shown.addReference(block, {100, 0});
    const KyGePoint2d besideStem(0.4, 0.4);
    // The reference added second still has the real strokes of its T, so a point beside the stem
    // misses it. The strokes are used up by the time the other is built, and its text is a box
    // that the same point hits.
    EXPECT_EQ(shown.at(besideStem + KyGeVector2d(100, 0)), Ids{});
    EXPECT_EQ(shown.at(besideStem), Ids{late});
    EXPECT_EQ(shown.at({102, 20}), Ids{early});
    EXPECT_EQ(shown.at({2, 20}), Ids{late}) << "all else stays exact";
  });
  EXPECT_NE(log.find("too many letters"), std::string::npos);
}

}  // namespace
