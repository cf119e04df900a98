/*
 * Checks hatch patterns along two routes, the evaluator that displays them and the function that
 * explodes them into segments. Random and corner-heavy shapes are compared with a plain clipping
 * of each line, while special cases are pinned by counts, lengths and end points worked out by
 * hand. The last test runs the floods under a small budget and checks that each ends with the
 * expected outcome and a bounded output.
 */
#include "hatch/flood_cases.h"
#include "hatch/plain_clipping.h"
#include "hatch/strokes.h"

using namespace hatching;

namespace {

// Takes the evaluator by value, so a test can change one setting on its own evaluator and ask
// again. The density flag must agree with the result, also when the evaluation succeeds.
Segments displayedOf(DashedHatchEvaluator evaluator, HatchResult expected = kHatchSuccess) {
  DashList list;
  EXPECT_EQ(evaluator.evaluate(list), expected);
  EXPECT_EQ(evaluator.isHatchTooDense(), expected == kHatchTooDense);
  return list.dashes;
}

void expectPlain(const Rings& rings, const HatchPatternLine& line, double tolerance) {
  EXPECT_TRUE(areClippedPlainly(displayedOf(patternOf(rings, {line})), rings, line, tolerance))
      << "displayed";
  EXPECT_TRUE(areClippedPlainly(explodedOf(rings, {line}), rings, line, tolerance)) << "exploded";
}

// An unbroken line, a dash with a gap, and a list that starts with a gap and ends with a dot.
const std::vector<double> kDashLists[] = {{}, {0.5, -0.25}, {-0.25, 1, -0.25, 0}};
// Lines at y = 0.5, 1.5 and so on, which keep clear of corners and edges at whole numbers.
const HatchPatternLine kLevel{0, {0, 0.5}, {0, 1}, {}};

TEST(Pattern, LinesAreThoseOfPlainClipping) {
  std::mt19937 random(3);
  std::uniform_real_distribution<double> any(-1, 1);
  for (int i = 0; i < 240 && !HasFailure(); ++i) {
    SCOPED_TRACE(i);
    // Five kinds of case take turns: tiny, huge, far from the origin, and two of ordinary size.
    // Odd values of i also round the corners to whole numbers, which brings coinciding points and
    // level edges.
    const double scale = i % 5 == 0 ? 1e-2 : i % 5 == 1 ? 1e6 : 1, far = i % 5 == 2 ? 1e5 : 0;
    Rings rings{scattered(random, 3 + random() % 12, 8, i % 2), scattered(random, 4, 8, i % 2)};
    for (Ring& ring : rings) {
      for (HatchPoint2d& p : ring) p = {p.x * scale + far, p.y * scale - far};
    }
    // Every fourth offset is negative, so the lines are also numbered towards the other side.
    HatchPatternLine line{
        0, {any(random) * scale, any(random) * scale}, {any(random), i % 4 ? 0.4 : -0.7}, kDashLists[i % 3]};
    rotatePatternLine(line, 7 * any(random), scale, {});
    // The tolerance follows the size of the shape: 1e-9 at a scale of 1e-2, but 0.1 at 1e6, where
    // the coordinates have fewer digits left for fractions.
    expectPlain(rings, line, 1e-7 * scale);
  }
}

TEST(Pattern, NoLineThroughACornerIsLostOrDoubled) {
  std::mt19937 random(4);
  for (int i = 0; i < 900 && !HasFailure(); ++i) {
    SCOPED_TRACE(i);
    // Yields from to from + 3. So w and h are 7 to 10 while x and y are 3 to 6, which keeps the
    // notch, the hole and the inner triangle inside the outer shape.
    const auto whole = [&](int from) { return static_cast<double>(from + random() % 4); };
    const double w = whole(7), h = whole(7), x = whole(3), y = whole(3);
    const Rings shapes[] = {{{{0, 0}, {w, 0}, {w, y}, {x, y}, {x, h}, {0, h}}},
                            {box(0, 0, w, h), box(1, 2, x, y)},
                            {{{x, 0}, {w, y}, {x, h}, {0, y}}, {{x, y - 1}, {x + 1, y}, {x, y + 1}}}};
    const double spacing = std::array{1.0, 0.5, 0.25, 2.0}[random() % 4];
    const HatchPatternLine lines[] = {{0, {}, {0, spacing}, kDashLists[random() % 3]},
                                      {kPi / 4, {}, {0, spacing}, kDashLists[random() % 3]},
                                      {kPi / 2, {}, {spacing, 0}, kDashLists[random() % 3]}};
    // The shape changes with each i and the direction with every third, so the 900 runs give each
    // of the nine pairings 100 times.
    expectPlain(shapes[i % 3], lines[i / 3 % 3], 1e-9);
  }
}

TEST(Pattern, LinesAtTheExtremesAreDroppedOnBothSidesOrOne) {
  const Rings square{box(0, 0, 10, 10)};
  Segments strokes;
  HatchBudget budget;
  collectPatternStrokes(segmentsOf(square), {0, 0, 0, 0}, {0}, EqualStepHatchStrokes(0, 2), kIslandNormal,
                        strokes, {}, budget);
  EXPECT_EQ(strokes.size(), 6u);

  const HatchPatternLine line{0, {}, {0, 2}, {}};
  DashedHatchEvaluator evaluator = patternOf(square, {line});
  EXPECT_EQ(displayedOf(evaluator).size(), 4u);
  evaluator.setIsDBRO(true);
  EXPECT_EQ(displayedOf(evaluator).size(), 6u);
  EXPECT_EQ(explodedOf(square, {line}).size(), 5u);
}

TEST(Pattern, DashListsAndBrokenFamilies) {
  const double nan = std::nan("");
  // The box is 2 wide and holds one line of each family. In the first row the period is 1, so it
  // shows dashes at 0 and 1 and dots at 0.75 and 1.75. A list without gaps stays 4 dashes of 0.5
  // on display but explodes into 1 line.
  const struct {
    HatchPatternLine line;
    size_t displayed, exploded;
  } cases[] = {
      {{0, {0, 0.5}, {0, 1}, {0.5, -0.25, 0, -0.25}}, 4, 4},
      {{0, {0, 0.5}, {0, 1}, {0, -1}}, 2, 2},  // a dot at the start, but none at the end
      {{0, {0, 0.5}, {0, 1}, {0.5}}, 4, 1},
      {{0, {0, 0.5}, {0, 1}, {0, 0}}, 1, 0},
      {{kPi / 2, {0.5, 0}, {0, 1}, {}}, 0, 0},
      {{0, {0, 0.5}, {0, 0}, {}}, 0, 0},
      {{nan, {0, 0.5}, {0, 1}, {}}, 0, 0},
      {{0, {INFINITY, 0.5}, {0, 1}, {}}, 0, 0},
      {{0, {0, 0.5}, {0, 1}, {1, nan}}, 0, 0},
  };
  const Rings rings{box(0, 0, 2, 1)};
  // The level line goes along with each family and adds the 1, which shows that a broken family
  // doesn't take the rest of the pattern with it.
  for (const auto& each : cases) {
    EXPECT_EQ(displayedOf(patternOf(rings, {each.line, kLevel})).size(), each.displayed + 1) << &each - cases;
    EXPECT_EQ(explodedOf(rings, {each.line, kLevel}).size(), each.exploded + 1) << &each - cases;
  }
  // The loops with a NaN corner and with a side of 2e15 must leave the good loop between them its
  // one line.
  EXPECT_EQ(displayedOf(patternOf({box(0, 0, nan, 9), rings[0], box(0, 0, 9, 2e15)}, {kLevel})).size(), 1u);
}

TEST(Pattern, TextBoxesOnlyTakeAway) {
  const Rings rings{box(0, 0, 10, 10), box(5, 2, 7, 8)},
      boxes{box(4, 4, 12, 6), box(3, 5, 6, 7), box(20, 0, 22, 9)};
  // Ten lines of 10 give 100. The inner loop takes 2 from six lines, the first text box 4 more
  // from two lines, and the second a further 1 at y = 5.5 and 2 at y = 6.5. The third box lies
  // outside, which leaves 77.
  const double length = 100 - 12 - 8 - 3;
  EXPECT_DOUBLE_EQ(lengthOf(explodedOf(rings, {kLevel}, nullptr, boxes)), length);
  EXPECT_DOUBLE_EQ(
      lengthOf(displayedOf(patternOf({rings[0], rings[1], boxes[0], boxes[1], boxes[2]}, {kLevel},
                                     {0, 0, kLoopTextBox, kLoopTextBox, kLoopTextBox}))),
      length);
}

TEST(Pattern, IsTurnedAgainstTheView) {
  const Rings rings{box(1, 1, 9, 5)};
  DashedHatchEvaluator evaluator = patternOf(rings, {{0, {0.25, 0.5}, {0, 1}, {1, -1}}});
  evaluator.setViewRotation(kPi / 2);
  // A view turned by a quarter turns the family back by as much: (x, y) becomes (y, -x), so the
  // base (0.25, 0.5) is expected at (0.5, -0.25).
  EXPECT_TRUE(
      areClippedPlainly(displayedOf(evaluator), rings, {-kPi / 2, {0.5, -0.25}, {1, 0}, {1, -1}}, 1e-9));
}

TEST(Pattern, LimitsOfTheDisplay) {
  const auto limited = [](int loops, std::vector<double> dashes, uint32_t density) {
    DashedHatchEvaluator evaluator = patternOf(Rings(loops, box(0, 0, 10, 10)), {{0, {}, {0, 1}, dashes}});
    evaluator.setMaxHatchDensity(density);
    return evaluator;
  };
  displayedOf(limited(1, {}, 5));
  displayedOf(limited(1, {}, 4), kHatchTooDense);
  displayedOf(limited(11, {}, 54), kHatchLimitExceeded);
  displayedOf(limited(1, {0.5, -0.5}, 9), kHatchTooDense);
  displayedOf(patternOf({}, {kLevel}), kHatchLimitExceeded);

  DashedHatchEvaluator evaluator = limited(1, {}, 4);
  // The density of 4 that was refused above passes once the fill is solid, but the limit on points
  // still holds.
  evaluator.setSolidFill(true);
  displayedOf(evaluator);
  evaluator.setMaxPointsToDraw(3);
  displayedOf(evaluator, kHatchLimitExceeded);
  evaluator.setEvaluateHatchArea(true);

  struct Refusing : DashTaker {
    int calls = 0;
    bool takeDash(const HatchPoint2d&, const HatchPoint2d&) override { return ++calls < 1; }
  } taker;
  // This can't go through displayedOf, as the flag for density is set here although the result is
  // another. A single call shows that the evaluator stops at the first refusal.
  EXPECT_EQ(evaluator.evaluate(taker), kHatchStopped);
  EXPECT_TRUE(evaluator.isHatchTooDense());
  EXPECT_EQ(taker.calls, 1);
}

TEST(Pattern, ExplodeKeepsTrueLinesWhenItCannotKeepAll) {
  HatchExplodeLimits limits;
  const Segments thinned = explodedOf({box(0, 0, 1, 120000)}, {kLevel}, &limits);
  EXPECT_TRUE(limits.isCutShort);
  // Of 120,000 lines every third is kept, so the last is at 0.5 + 3 × 39,999 = 119,997.5.
  ASSERT_EQ(thinned.size(), 40000u);
  EXPECT_EQ(thinned.back().start.y, 119997.5);

  // Without the reset, isCutShort would still be true from the first run and the check below would
  // prove nothing.
  limits = {};
  EXPECT_EQ(explodedOf({box(0, 0, 1000, 100)}, {{0, {}, {0, 1}, {0.5, -0.5}}, kLevel}, &limits).size(),
            80001u);
  EXPECT_TRUE(limits.isCutShort);
}

TEST(Pattern, ExplodeCrossesAndPlacesItsLines) {
  const KyGeMatrix3d slanted({1, 0, 0}, {0, 1, 0}, {1, 0, 0}, {});
  Segments segments;
  // The third axis of the matrix leans along x, so the elevation of 7 moves each point by 7: the
  // level line ends at 1 + 7 = 8, and the crossing one at 0.25 + 7 = 7.25.
  ASSERT_TRUE(generateHatchPatternLines({{}}, {{{0, 0}, {1, 0}, {1, 1}, {0, 1}, {0, 0}}}, {}, 0, 0, 1, 1,
                                        {{{0, {0.25, 0.5}, {0, 1}, {}}}}, segments, &slanted, true, 7));
  ASSERT_EQ(segments.size(), 2u);
  EXPECT_TRUE(segments[0].end.isWithin(1e-12, {8, 0.5}));
  EXPECT_TRUE(segments[1].end.isWithin(1e-12, {7.25, 1}));
}

// The bench runs the same cases at full size.
TEST(Budget, EndsEveryFlood) {
  const HatchBudget budget{{1e4}, {2e5}, {2e3}, {3e5}};
  for (const Flood& flood : floods(0.02)) {
    SCOPED_TRACE(flood.name);
    HatchEvaluator fill = fillOf(flood.rings);
    fill.setBudget(budget);
    HatchGLData gl;
    EXPECT_EQ(fill.evaluateShellForGL(gl) == kHatchTooDense, flood.isFillRefused);
    // A refused fill must leave no partial data behind.
    EXPECT_TRUE(gl.isValid() && (gl.empty() || !flood.isFillRefused));

    DashedHatchEvaluator pattern = patternOf(flood.rings, flood.pattern);
    pattern.setBudget(budget);
    // Solid fill passes over the density limit, so the second round leaves the budget to end the
    // flood.
    for (const bool withoutEstimate : {false, true}) {
      pattern.setSolidFill(withoutEstimate);
      DashList list;
      EXPECT_EQ(pattern.evaluate(list) != kHatchSuccess, flood.isPatternRefused) << withoutEstimate;
      EXPECT_LE(list.dashes.size(), budget.pieces.left);
    }
    HatchExplodeLimits limits{budget};
    EXPECT_LE(explodedOf(flood.rings, flood.pattern, &limits).size(), 80001u);
  }
}

}  // namespace
