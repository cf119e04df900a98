/*
 * Checks how lines, polylines, circles and curves become dashes, linetype texts and chords. The
 * fixture's tests set the pattern in param, add a unit through next() and measure the segments
 * that only() returns; the others call the pattern and chord functions directly. Counters in the
 * kernel data limit texts and dashes across units, so tests that use them first put a count of
 * their own in place.
 */
#include "display/unit_fixture.h"

namespace {

using Lengths = std::vector<double>;

// The x of both ends of each piece.
Lengths endsOf(const LinetypeSegments& pieces) {
  // Rounding to six decimals lets the lists be compared exactly. The y is dropped, so this suits
  // only pieces along the x axis.
  Lengths ends;
  for (const LinetypeSegment& piece : pieces)
    ends.insert(ends.end(), {std::round(piece.start.x * 1e6) / 1e6, std::round(piece.end.x * 1e6) / 1e6});
  return ends;
}

struct LineUnits : testing::Test, DrawnUnits {
  // Positive lengths draw and negative ones are gaps. The longest gap is passed separately, so a
  // case can set it on its own.
  void setDashes(const Lengths& dashes, double longestGap = 1) {
    param.dashes = dashes;
    param.longestGap = longestGap;
  }
  Lengths shownEnds() {
    LinetypeSegments pieces;
    for (const auto& [start, end] : only().segments()) pieces.push_back({start, end});
    return endsOf(pieces);
  }
  double shownLength() {
    double length = 0;
    for (const auto& [start, end] : only().segments()) length += start.distanceTo(end);
    return length;
  }
};

TEST_F(LineUnits, LayDashesFromTheLeftWhereTheyCanBeSeen) {
  // The line is drawn from right to left, yet its dashes start at x = 0. A longest gap of 0.95, or
  // a line of that length, leaves one solid piece in the drawn direction; tiny or NAN dashes leave
  // one from the left.
  const struct {
    Lengths dashes;
    double longestGap, length;
    Lengths ends;
  } cases[] = {{{1, -1}, 1, 6, {0, 1, 2, 3, 4, 5, 6, 6}},
               {{2, -1}, 1, 4, {0, 2, 3, 4}},
               {{-1, 1}, 1, 2.5, {0, 1, 1, 2, 2.5, 2.5}},
               {{1, -1}, 0.95, 6, {6, 0}},
               {{0.1, -0.1}, 1, 0.95, {0.95, 0}},
               {{5e-4, -5e-4}, 1, 10, {0, 10}},
               {{NAN, -1}, 1, 10, {0, 10}}};
  for (const auto& c : cases) {
    setDashes(c.dashes, c.longestGap);
    next().AddLine({c.length, 0, 0}, {0, 0, 0});
    EXPECT_EQ(shownEnds(), c.ends) << &c - cases;
  }
  // Unit 1 is the first case, with a gap from 3 to 4.
  EXPECT_EQ(crossing({3.2, -1, 3.8, 1}).count(1), 0u) << "a gap is a gap";
}

TEST_F(LineUnits, RunOnOrBeginAnewAtVerticesAnywhere) {
  setDashes({2, -1});
  for (const double x : {0.0, -4e6}) {
    const Points run{{x, 0}, {x + 2.5, 0}, {x + 7, 0}};
    const auto from = [x](Lengths ends) {
      for (double& end : ends) end += x;
      return ends;
    };
    next().AddLines(run, true, false);
    // The pattern starts again at the vertex 2.5, with a dash to 4.5. Below, it runs on as if the
    // vertex were not there.
    EXPECT_EQ(shownEnds(), from({0, 2, 2.5, 2.5, 2.5, 4.5, 5.5, 7}));
    next().AddLines(run, true, true);
    EXPECT_EQ(shownEnds(), from({0, 2, 3, 5, 6, 7}));
  }
  next().AddCircle({0, 0, 0}, 300 / (2 * kPi));
  // The circumference is 300, and two thirds of each repeat is dash.
  EXPECT_NEAR(shownLength(), 200, 0.5);
  next().AddArc({}, 10, 0, 0.29, 0);
  EXPECT_NEAR(shownLength(), 2.9, 0.01) << "an arc shows the gap that it ends in";
}

TEST_F(LineUnits, PutTextsIntoTheirGapsWhereThereIsRoom) {
  using Element = LinetypePatternElement;
  const auto element = [](Element::Kind kind, double length, const char* text = "") {
    Element made;
    made.kind = kind;
    made.length = length;
    made.text = text;
    return made;
  };
  param.elements = {element(Element::kPlain, 4), element(Element::kSpacer, -2),
                    element(Element::kText, 0, "I"), element(Element::kPlain, -4)};
  param.longestGap = 4;
  const auto expectTexts = [this](uint32_t texts, double top) {
    // Reads the counter and clears it for the next unit.
    EXPECT_EQ(std::exchange(getKernelData().graphUnits.linetypeUnits, 0), texts);
    EXPECT_NEAR(only().box.y1, top, 0.01) << "the box holds them";
    EXPECT_EQ(crossing({4.2, -1, 5.5, 1}), Numbers{});
  };
  GraphUnitCounts held;
  const QvTmpGraphUnitCount counting(held);
  next().AddLine({0, 0, 0}, {27, 0, 0});
  expectTexts(2, 1);
  Points chords;
  for (double x = 0; x <= 27; x += 0.75) chords.push_back({x, 0});
  next().AddLines(chords, true, true);
  expectTexts(3, 1);
  // At the limit no text is added: the count stays and the box has no height above the line.
  getKernelData().graphUnits.linetypeUnits = GraphUnitCounts::kLinetypeUnitLimit;
  next().AddLine({0, 0, 0}, {27, 0, 0});
  expectTexts(GraphUnitCounts::kLinetypeUnitLimit, 0);

  getKernelData().graphUnits.linetypeUnits = 0;
  param.elements[2].offset = {1, 0.5};
  param.elements[2].isRelative = true;
  for (const KyGePoint3d& end : {KyGePoint3d(27, 0, 0), {20, 15, 0}, {3, -27, 0}}) {
    next().AddLine({0, 0, 0}, end);
    // The texts must come out alike whichever end the line starts from.
    const auto drawnToTheRight = only().segments();
    next().AddLine(end, {0, 0, 0});
    EXPECT_EQ(only().segments(), drawnToTheRight);
  }
}

TEST_F(LineUnits, AreSolidOnceABuildHasTooManyDashes) {
  GraphUnitCounts held;
  const QvTmpGraphUnitCount counting(held);
  setDashes({1, -1});
  // Leaves room for two more. The next line is still dashed, drawing 3 of its 5 units, and uses up
  // the room, so the one after it is solid.
  addDashCount(GraphUnitCounts::kDashLimit - 2);
  next().AddLine({0, 0, 0}, {5, 0, 0});
  EXPECT_EQ(shownLength(), 3);
  next().AddLine({0, 0, 0}, {5, 0, 0});
  EXPECT_EQ(shownLength(), 5);

  param.subEntityIds = {idNumbered(9)};
  next().AddLines(Points(8000), true, false);
  EXPECT_EQ(getKernelData().graphUnits.lines, 1000u) << "what is large counts for more inside a block";
}

TEST(LinetypePatterns, CarryTheirStateAlongAPath) {
  const Lengths dashes{2, -1};
  LinetypeSegments pieces;
  LinetypeState state;
  // Only the pieces are cleared; the state goes on from call to call, so the order of the calls
  // matters.
  const auto lay = [&](double from, double to, bool isLast = false, double scale = 1) {
    pieces.clear();
    applyLinetypeDashesToLine({from, 0}, {to, 0}, dashes, pieces, state, isLast, scale);
    return endsOf(pieces);
  };
  EXPECT_EQ(lay(0, 5), (Lengths{0, 2, 3, 5}));
  EXPECT_EQ(lay(5, 5.5), (Lengths{5, 5}));
  EXPECT_EQ(lay(5.5, 5.75), Lengths{});
  // The gap begun at 5 ends at 6. Being last, the line also draws the gap it ends in, from 8 to
  // 8.5.
  EXPECT_EQ(lay(5.75, 8.5, true), (Lengths{6, 8, 8, 8.5}));
  EXPECT_EQ(lay(0, 5e-5), (Lengths{0, 5e-5}));
  // A scale of 2 makes dashes of 4 and gaps of 2: from 9 to 5, then from 3 to 2.
  EXPECT_EQ(lay(9, 2, false, 2), (Lengths{9, 5, 3, 2}));
  // The previous line stopped inside a dash, which would otherwise continue here.
  state = {};
  const Lengths many = lay(0, 8000);
  // The dash from 4500 to 4502 is number 1501; after it the pattern is given up.
  EXPECT_EQ(Lengths(many.end() - 2, many.end()), (Lengths{4502, 8000})) << "the rest is one piece";
}

TEST(LinetypePatterns, MarkTheEndsOfASegmentOfTheirOwn) {
  // With end marks, a line that ends in a gap gets a short piece there, as from 6.96 to 7. A
  // pattern without any dash is drawn solid.
  const struct {
    Lengths dashes;
    double length;
    bool endMarks;
    Lengths ends;
  } cases[] = {{{2, -2}, 7, false, {0, 2, 4, 6}},
               {{2, -2}, 7, true, {0, 2, 4, 6, 6.96, 7}},
               {{-2, 2}, 3, true, {1.97, 2, 2, 3}},
               {{5, -1}, 4, true, {0, 4}},
               {{-1, -1}, 4, false, {0, 4}}};
  for (const auto& c : cases) {
    LinetypeSegments pieces;
    applyLinetypeDashesToSegmentPath({0, 0}, {c.length, 0}, c.dashes, pieces, c.endMarks, 1);
    EXPECT_EQ(endsOf(pieces), c.ends) << &c - cases;
  }
}

TEST(LinetypePatterns, MoveThePenAlongTheLineHoweverGlyphsAreTurned) {
  const QvLinetypeGlyph stem{QvLinetypeGlyph::kStrokes, 5, 10, {{{0, 0}, {0, 10}}, {{1, 1}}}};
  const QvLinetypeGlyph text[] = {stem, {QvLinetypeGlyph::kToggleUnderline, 0, 0, {}}, stem};
  // The stem of 10 comes out 2 long, a factor of 0.2, so its advance of 5 moves the second stem up
  // by 1. The underline lies 0.4 below that stem's foot, and the stroke of one point leaves
  // nothing.
  EXPECT_EQ(strokeGlyphs(text, {100, 0}, {1, 3}, 2, true, 0, 1, {0, 7}),
            (StrokeRuns{{{97, 1}, {97, 3}}, {{97, 2}, {97, 4}}, {{97, 1.6}, {98, 1.6}}}));
}

TEST(Chords, EndOnMultiplesOfTheirStep) {
  const auto degreesOf = [](double start, double end, double step, QvChords kind) {
    Points points;
    appendChords(QvDisplayArc::between({}, 1, start * kDegree, end * kDegree), step, kind, points);
    Lengths degrees;
    for (const KyGePoint2d& p : points)
      degrees.push_back(std::fmod(std::round(p.asVector().angle() / kDegree), 360));
    return degrees;
  };
  // Plain chords use 9 degrees although 30 were asked for; dispersed ones keep the 30. The first
  // and last chord are cut short to reach the exact ends.
  EXPECT_EQ(degreesOf(10, 100, 30, QvChords::kPlain),
            (Lengths{10, 18, 27, 36, 45, 54, 63, 72, 81, 90, 99, 100}));
  EXPECT_EQ(degreesOf(10, 100, 30, QvChords::kDispersed), (Lengths{10, 30, 60, 90, 100}));
  EXPECT_EQ(degreesOf(-10, 10, 2, QvChords::kPlain), (Lengths{350, 352, 354, 356, 358, 0, 2, 4, 6, 8, 10}));
  // An absurd end angle is held to one full turn.
  EXPECT_EQ(degreesOf(90, 1e300, 90, QvChords::kDispersed), (Lengths{90, 180, 270, 0, 90}));
  EXPECT_EQ(degreesOf(NAN, 1, 1, QvChords::kPlain), Lengths{});
  Points points;
  appendChords(QvDisplayArc::circle({}, 1), 1, QvChords::kPlain, points);
  EXPECT_EQ(std::tuple(points.size(), points[1].x, points[1].y), std::tuple(361, 0.999848, 0.017452));
}

TEST_F(LineUnits, ShowCirclesAsFinelyAsTheViewAsksButTestThemExactly) {
  for (const auto& [radius, vertices] : {std::pair(10.0, 9u), {2000, 41u}, {20000, 361u}}) {
    next().AddCircle({0, 0, 0}, radius);
    EXPECT_EQ(only().vertices().size(), vertices);
  }
  const GraphUnitOptTempSetDisperseCircleMaxRadius coarser(300);
  EXPECT_EQ(options.CalcRadiusClass(20000), 299);
  // At 0.4 radians the true circle is about 0.76 away from the nearest of its eight chords, so a
  // box this small finds only the exact curve.
  const KyGePoint2d onCircle(10 * std::cos(0.4), 10 * std::sin(0.4));
  EXPECT_EQ(crossing(QvRect::between(onCircle, onCircle).widened(1e-6)), Numbers{1});
}

TEST_F(LineUnits, SampleCurvesToAFiveHundredthOfTheirSize) {
  for (const double radius : {1e-2, 1.0, 1e6}) {
    const KyGePoint2d center(5e5, 4e6);
    const auto expectClose = [&](std::span<const KyGePoint2d> points) {
      ASSERT_GT(points.size(), 10u);
      // A chord strays furthest from its arc at its middle, so testing the middles is enough.
      for (size_t i = 0; i + 1 < points.size(); ++i)
        ASSERT_NEAR(center.distanceTo(points[i] + (points[i + 1] - points[i]) / 2), radius, radius / 500);
    };
    KyArray<KyGePoint2d> points;
    KyGePoint2d min, max;
    const KyGeCircArc2d clockwise(center, radius, 0.5, 3, {0, 1}, true);
    options.DisperseArc(clockwise, points, min, max);
    expectClose({points.begin(), points.end()});
    EXPECT_EQ(points[0], clockwise.startPoint());
    // The arc passes the rightmost point of its circle, which the box must reach even if no sample
    // falls there.
    EXPECT_EQ(max.x, center.x + radius);
    Points samples;
    options.SampleEllipseArc({center, {1, 0}, {0, 1}, radius, radius, 0, 6}, samples, 0);
    expectClose(samples);
  }
}

}  // namespace
