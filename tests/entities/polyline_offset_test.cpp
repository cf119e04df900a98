/*
 * Tests getOffsetCurvesEx on closed and open polylines. A test builds its source with polylineOf
 * from corners, whose optional third number is a bulge (the tangent of a quarter of the arc's
 * sweep), names the side by a point and collects the result in a MadeCurves. The result is held
 * against known areas, lengths or vertices, or goes through expectKeepsDistance, which measures on
 * TrueSegment lists. Shapes are written in plain units and many tests repeat them for kSettings,
 * so distances are multiplied by setting.size and areas divided by its square before they are
 * compared.
 */
#include <numbers>
#include <random>

#include "entities/polylines.h"
#include "entities/polylines/polyline_pieces.h"

using std::numbers::pi;

namespace {

// Compares the places exactly, without a tolerance. The polyline must have a vertex, as front and
// back of an empty list are undefined.
bool endsAtItsStart(const KyDbPolyline& polyline) {
  const auto vertices = polyline.getKyDbPolylineImp()->vertices();
  return vertices.front().place() == vertices.back().place();
}

// A hair beside the middle of the first segment.
KyGePoint2d besideFirst(const KyDbPolyline& polyline, bool isLeft) {
  // The chord of an arc is parallel to the arc's tangent at its middle, so the same step sideways
  // serves lines and arcs. perpVector keeps the chord's length: beside a segment of length 10 the
  // point lies 0.001 away.
  const TrueSegment first = trueSegments(polyline).front();
  return first.at(0.5) + (first.end - first.start).perpVector() * (isLeft ? 1e-4 : -1e-4);
}

std::vector<TrueSegment> segmentsOf(const MadeCurves& made) {
  std::vector<TrueSegment> all;
  for (int32_t i = 0; i < made.curves.length(); ++i) {
    for (const TrueSegment& segment : trueSegments(made.at<KyDbPolyline>(i))) all.push_back(segment);
  }
  return all;
}

// Measures both ways, because nine samples on an offset segment can miss a source corner that
// comes too near between two of them. The starts of the source segments are therefore measured
// against the offset as well.
void expectKeepsDistance(const KyDbPolyline& source, const MadeCurves& offsets, double distance) {
  const std::vector<TrueSegment> segments = trueSegments(source);
  // Stays infinite if there are no curves, and the check then passes. Callers that need a curve
  // have to check the count themselves.
  double least = INFINITY;
  for (int32_t i = 0; i < offsets.curves.length(); ++i) {
    const KyDbPolyline& offset = offsets.at<KyDbPolyline>(i);
    // A closed source gives outlines that repeat their first vertex at the end. Vertex counts in
    // the tests are therefore one more than the corners, 5 for a square.
    EXPECT_TRUE(!source.isClosed() || endsAtItsStart(offset));
    const std::vector<TrueSegment> found = trueSegments(offset);
    for (const TrueSegment& segment : found) {
      for (int step = 0; step <= 8; ++step)
        least = std::min(least, trueDistance(segments, segment.at(step / 8.0)));
    }
    // The far end of an open source is no segment's start, so only the samples above can notice an
    // offset that comes too near to it.
    for (const TrueSegment& segment : segments) least = std::min(least, trueDistance(found, segment.start));
  }
  EXPECT_GE(least, 0.999 * distance);
}

// The corners run counterclockwise, so the left of the first segment is the inside. Each case runs
// once as written and once turned by 0.7 and reversed, which must change neither the areas nor the
// status.
TEST(PolylineOffset, SimpleShapesHaveTheirExactAreas) {
  const Corners square{{0, 0}, {10, 0}, {10, 10}, {0, 10}};
  const Corners el{{0, 0}, {10, 0}, {10, 2}, {6, 2}, {6, 10}, {0, 10}};
  const Corners u{{0, 0}, {10, 0}, {10, 10}, {6, 10}, {6, 3}, {4, 3}, {4, 10}, {0, 10}};
  const Corners dumbBell{{0, 0},  {6, 0},  {6, 2},  {10, 2}, {10, 0}, {16, 0},
                         {16, 6}, {10, 6}, {10, 4}, {6, 4},  {6, 6},  {0, 6}};
  const Corners hollow{{0, 0}, {10, 0}, {10, 10}, {5.5, 10}, {5.5, 8},  {8, 8},
                       {8, 2}, {2, 2},  {2, 8},   {4.5, 8},  {4.5, 10}, {0, 10}};
  // The vertex at (5, 0) lies on a straight side and must vanish. Inwards by 2 the short wall
  // moves from x = 5 to 7, which leaves 5 by 5.5 and 1 by 6, so 27.5 + 6 = 33.5. Six corners and
  // the closing vertex make 7.
  const Corners stepped{{0, 0}, {5, 0}, {10, 0}, {10, 10}, {5, 10}, {5, 9.5}, {0, 9.5}};
  // The bulge of a quarter circle: its sweep is pi / 2, and a quarter of that is pi / 8. Inwards
  // by 1, the radius of these corners, the arcs shrink to points and a square of 8 by 8 is left.
  const double quarter = std::tan(pi / 8);
  const Corners rounded{{1, 0},  {9, 0, quarter},  {10, 1}, {10, 9, quarter},
                        {9, 10}, {1, 10, quarter}, {0, 9},  {0, 1, quarter}};
  const Corners circle{{0, 0, 1}, {10, 0, 1}};
  // Outside, the tip gets an arc of radius 1 while the other two corners stay pointed: 900 for the
  // triangle, 218.808 along its sides, 2.188 at the two corners and 1.481 for the sector add up to
  // 1122.477. The two ends of the arc, two corners and the closing vertex make 5.
  const Corners needle{{0, 0}, {100, 9}, {0, 18}};  // its tip would lie 11 distances farther out
  const struct {
    const Corners& corners;
    // Negative values go outwards. The sign only picks the side point, as the call gets the
    // absolute value.
    double inwards;
    std::vector<double> areas;
    // Where a case with two outlines has a count, both are squares, so it doesn't matter which
    // comes first. For hollow at -0.5 the slot of width 1 just closes, which leaves 11 by 11
    // outside and 5 by 5 in the room.
    uint32_t vertices = 0;  // of the first outline, where they are to be checked
  } cases[] = {
      {square, 1, {64}, 5},
      {square, -1, {144}, 5},
      {square, 0, {100}, 5},
      {square, 5, {}},
      {square, 6, {}},
      {el, 0.5, {49}, 7},
      {el, 1, {32}},
      {el, 1.5, {21}, 5},
      {el, 3, {}},
      {el, -5, {368}},
      {u, 0.5, {60}, 9},
      {u, 1.5, {7, 7}},
      {u, 1.75, {3.25, 3.25}},
      {u, -0.5, {114}, 9},
      {u, -1, {144}, 5},
      {u, -2, {196}, 5},
      {dumbBell, 0.5, {55}, 13},
      {dumbBell, 1, {16, 16}},
      {dumbBell, 2, {4, 4}},
      {dumbBell, -2, {200}, 5},
      {dumbBell, -3, {264}, 5},
      {hollow, -0.5, {121, 25}, 5},
      {hollow, -1, {144, 16}, 5},
      {hollow, -3, {256}, 5},
      {stepped, 2, {34.5 - 1}, 7},
      {rounded, 0.5, {80 + pi / 4}, 9},
      {rounded, 1, {64}, 5},
      {rounded, 2, {36}, 5},
      {rounded, -1, {128 + 4 * pi}, 9},
      {circle, 2, {9 * pi}, 3},
      {circle, 5, {}},
      {circle, 6, {}},
      {needle, -1, {1122.477488}, 5},
  };
  for (Setting setting : kSettings) {
    // The shapes are mostly 10 units wide, so a unit of a tenth gives them the extent of a shape
    // one unit wide.
    setting.size /= 10;
    for (const auto& c : cases) {
      for (const bool isReversed : {false, true}) {
        SCOPED_TRACE(testing::Message()
                     << setting << ", case " << &c - cases << (isReversed ? ", reversed" : ""));
        const auto source = polylineOf(c.corners, true, setting);
        source->transformBy(
            KyGeMatrix3d::rotation(isReversed ? 0.7 : 0, KyGeVector3d::kZAxis, setting.place));
        // Must be taken before the reversal, which swaps left and right and puts another segment
        // first. Both runs thus name the same side.
        const KyGePoint2d side = besideFirst(*source, c.inwards > 0);
        if (isReversed) source->reverse();
        MadeCurves made;
        const double distance = std::abs(c.inwards) * setting.size;
        // An offset that leaves nothing is reported as invalid input, as for the square at 5, half
        // its width.
        EXPECT_EQ(source->getOffsetCurvesEx(distance, made.curves, side),
                  c.areas.empty() ? Kyad::eInvalidInput : Kyad::eOk);
        std::vector<double> areas(made.curves.length());
        for (int32_t i = 0; i < made.curves.length(); ++i) made.at(i).getArea(areas[i]);
        // The order of the outlines isn't part of the promise, so they are compared from the
        // largest down, as the table lists them.
        std::sort(areas.rbegin(), areas.rend());
        EXPECT_EQ(areas.size(), c.areas.size());
        // A wrong count was only noted above and the test goes on, so the loop stops at the
        // shorter list.
        for (size_t i = 0; i < std::min(areas.size(), c.areas.size()); ++i)
          EXPECT_NEAR(areas[i] / setting.size / setting.size, c.areas[i], 1e-5);
        if (c.vertices && !isReversed && !areas.empty()) {
          EXPECT_EQ(made.at<KyDbPolyline>(0).numVerts(), c.vertices);
        }
        expectKeepsDistance(*source, made, distance);
      }
    }
  }
}

// Whatever is nearest to the point: spikes, loops, or the other lobe.
TEST(PolylineOffset, SideIsThatOfTheWholeOutline) {
  const Corners overdrawn{{0, 0}, {10.01, 0}, {10, 0}, {10, 10}, {0, 10}};
  // The spike gets a round end. Outside by 1 the square gives 144, the two sides of the spike
  // 140.228 less the 2.003 that lie in the square's own border, and the half disc at its tip
  // 1.571, together 283.796.
  const Corners stub{{0, 0}, {5, 0}, {9, -70}, {5, 0}, {10, 0}, {10, 10}, {0, 10}};
  const Corners looped{{0, 0}, {10, 0}, {10, 5}, {11, 4}, {11, 6}, {10, 5}, {10, 10}, {0, 10}};
  // The lines cross at (4, 3) and leave two lobes with sides 6, 5 and 5, an area of 12 and an
  // inscribed radius of 1.5. Inwards by 0.5 each shrinks to two thirds, so its area is 12 * 4 / 9
  // = 16 / 3. A point in one lobe brings the offsets of both.
  const Corners bowTie{{0, 0}, {8, 6}, {8, 0}, {0, 6}};
  const Corners halves{{-5, 0, 1}, {5, 0, 1}};
  // One arc that is a full circle but for a gap of 1e-6. Its radius is about chord * bulge / 4 =
  // 1e-6 * 2e7 / 4 = 5, so the offset inwards by 1 has the area 16 * pi.
  const Corners nearlyWhole{{5, 5e-7, 2e7}, {5, -5e-7}};
  const struct {
    const Corners& corners;
    double distance;
    KyGePoint2d side;
    std::vector<double> areas;
  } cases[] = {
      {overdrawn, 0.3, {13, -1}, {112.361}},
      {overdrawn, 0.3, {9.9, 0.01}, {88.36}},
      {stub, 1, {5, 1}, {64}},
      {stub, 1, {9, -72}, {283.7959}},
      {looped, 1, {11.5, 5}, {149.8284}},
      {looped, 1, {9.9, 5}, {64}},
      {bowTie, 0.5, {1, 3}, {16.0 / 3, 16.0 / 3}},
      {bowTie, 0.5, {4, 9}, {41.1786}},
      {halves, 1, {0, 0}, {16 * pi}},
      {halves, 1, {9e6, 1}, {36 * pi}},
      {nearlyWhole, 1, {0, 0}, {16 * pi}},
  };
  for (const auto& c : cases) {
    for (const bool isReversed : {false, true}) {
      SCOPED_TRACE(testing::Message() << "case " << &c - cases << (isReversed ? ", reversed" : ""));
      const auto source = polylineOf(c.corners, true);
      if (isReversed) source->reverse();
      MadeCurves made;
      source->getOffsetCurvesEx(c.distance, made.curves, c.side);
      // Ends the test on a wrong count, because the loop below reads as many curves as there are
      // areas.
      ASSERT_EQ(made.curves.length(), static_cast<int32_t>(c.areas.size()));
      for (size_t i = 0; i < c.areas.size(); ++i) {
        double area = 0;
        made.at(i).getArea(area);
        EXPECT_NEAR(area, c.areas[i], 0.001);
      }
      expectKeepsDistance(*source, made, c.distance);
    }
  }
}

// The arcs between them reach over the gaps, where the offset is one circle.
TEST(PolylineOffset, NotchesAndEarsLeaveWholeCircles) {
  for (const Setting& setting : kSettings) {
    for (const auto& [count, distance] : {std::pair(1, 0.3), {2, 0.3}, {12, 0.3}, {72, 0.49}, {300, 0.3}}) {
      for (const double depth : {-0.1, 0.1}) {
        SCOPED_TRACE(testing::Message() << setting << ", " << count << " gaps, " << depth);
        // The gap takes at most half of a step, so an arc is left between two gaps even with 300
        // of them.
        const double step = kgeTurn / count, gap = std::min(step / 2, 0.2);
        Corners corners;
        for (int i = 0; i < count; ++i) {
          // Four corners go up or down at the start of the gap, across it and back to the radius
          // 1. The last one carries the arc to the next gap, which sweeps step - gap.
          const double angles[] = {i * step, i * step, i * step + gap, i * step + gap};
          const double radii[] = {1, 1 + depth, 1 + depth, 1};
          for (int k = 0; k < 4; ++k)
            corners.push_back({radii[k] * std::cos(angles[k]), radii[k] * std::sin(angles[k])});
          corners.back().bulge = std::tan((step - gap) / 4);
        }
        const auto source = polylineOf(corners, true, setting);
        MadeCurves made;
        // The first arc runs from gap to step, so middle is its middle. Ears are looked at from
        // inside and notches from outside, so that they always point away from the side of the
        // offset.
        const double middle = (step + gap) / 2, beside = depth > 0 ? 0.95 : 1.05;
        source->getOffsetCurvesEx(distance * setting.size, made.curves,
                                  setting.at(beside * std::cos(middle), beside * std::sin(middle)));
        ASSERT_EQ(made.curves.length(), 1);
        // A whole circle comes as two arcs and the closing vertex, with nothing left of the places
        // where the arcs were joined.
        EXPECT_EQ(made.at<KyDbPolyline>(0).numVerts(), 3u);
        double area = 0;
        made.at(0).getArea(area);
        const double radius = depth > 0 ? 1 - distance : 1 + distance;
        EXPECT_NEAR(area / setting.size / setting.size, pi * radius * radius, 1e-4);
      }
    }
  }
}

// As outlines have them whose lines and arcs don't quite meet: a second vertex beside one, in any direction.
TEST(PolylineOffset, StepsAtCornersMoveItByTheirSizeAtMost) {
  const Corners el{{0, 0}, {10, 0}, {10, 4}, {4, 4}, {4, 10}, {0, 10}};
  for (const Setting& setting : kSettings) {
    for (const double step : {1e-4, 1e-3, 0.01}) {  // in distances
      // Twelve directions for each of the six corners. Direction 27 belongs to corner 2, is odd
      // and so goes in after the corner, and points 90 degrees plus 0.1 radians round. The 0.1
      // keeps the steps off the axes.
      for (int direction = 0; direction < 72; ++direction) {
        SCOPED_TRACE(testing::Message() << setting << ", step " << step << ", direction " << direction);
        Corners stepped = el;
        const KyGeVector2d aside = KyGeVector2d(step, 0).rotateBy(kgeTurn * direction / 12 + 0.1);
        const Corner& corner = el[direction / 12];
        stepped.insert(stepped.begin() + direction / 12 + direction % 2,
                       {corner.x + aside.x, corner.y + aside.y});
        for (const bool isInwards : {false, true}) {
          const auto source = polylineOf(stepped, true, setting);
          MadeCurves made;
          source->getOffsetCurvesEx(setting.size, made.curves,
                                    isInwards ? setting.at(2, 2) : setting.at(-9, -9));
          ASSERT_EQ(made.curves.length(), 1);
          double area = 0;
          made.at(0).getArea(area);
          // Inwards by 1 the L leaves 8 by 2 and 2 by 6, so 28. Outwards it fills 12 by 12 less a
          // corner of 6 by 6, so 108.
          EXPECT_NEAR(area / setting.size / setting.size, isInwards ? 28 : 108, 10 * step + 0.01);
          expectKeepsDistance(*source, made, setting.size);
        }
      }
    }
  }
}

// Half a disc whose arc comes in two pieces. Their circles also cross on the far side.
TEST(PolylineOffset, ArcsRunOnThoughTheirPiecesDontQuiteMeet) {
  const double radius = 10;
  for (const Setting& setting : kSettings) {
    for (const double step : {1e-3, 0.01, 0.04}) {  // in distances
      for (int direction = 0; direction < 24; ++direction) {
        SCOPED_TRACE(testing::Message() << setting << ", step " << step << ", direction " << direction);
        // The cut lies at 30, 60, 90, 120 or 150 degrees. As 5 and 24 have no common factor, the
        // cuts and the directions of the step don't stay paired.
        const double angle = pi * (direction % 5 + 1) / 6;
        const KyGePoint2d cut(radius * std::cos(angle), radius * std::sin(angle));
        // A straight step joins cut and beside. The second arc starts at beside with the bulge it
        // would have at cut, so its circle is slightly off the first one.
        const KyGePoint2d beside = cut + KyGeVector2d(step, 0).rotateBy(kgeTurn * direction / 24);
        const auto half = polylineOf({{-radius, 0},
                                      {radius, 0, std::tan(angle / 4)},
                                      {cut.x, cut.y},
                                      {beside.x, beside.y, std::tan((pi - angle) / 4)}},
                                     true, setting);
        for (const int aside : {-1, 1}) {
          const KyGePoint2d side = setting.at(0, aside > 0 ? 4 : -40);
          MadeCurves once, twice;
          half->getOffsetCurvesEx(setting.size, once.curves, side);
          ASSERT_EQ(once.curves.length(), 1);
          // The step may cost as much of the distance as it is long.
          expectKeepsDistance(*half, once, setting.size * (1 - step));
          // Offsets the result once more to the same side, so what the first pass leaves at the
          // joint must not grow into a fault in the second.
          once.at<KyDbPolyline>(0).getOffsetCurvesEx(setting.size, twice.curves, side);
          ASSERT_EQ(twice.curves.length(), 1);
          for (const MadeCurves* made : {&once, &twice}) {
            // The flat side moves to height and the arc shrinks to reach, so the area is that of a
            // circle cut by a line. Once inwards these are 1 and 9, which gives 81 * acos(1 / 9) -
            // sqrt(80) = 109.27. Outwards height is negative and reach grows.
            const double height = aside * (made == &once ? 1 : 2), reach = radius - height;
            double area = 0;
            made->at(0).getArea(area);
            EXPECT_NEAR(area / setting.size / setting.size,
                        reach * reach * std::acos(height / reach) -
                            height * std::sqrt(reach * reach - height * height),
                        50 * step + 0.01);
          }
        }
      }
    }
  }
}

// They turn the other way than the corner, which was cut off.
TEST(PolylineOffset, TinyArcsAtCornersLeaveThemWhole) {
  const auto source = polylineOf(
      {{23.551, 0, 0.218}, {7.648, 23.539}, {-8.598, 26.463, -0.187}, {-8.596, 26.462}, {-6.925, -21.314}},
      true);
  MadeCurves made;
  source->getOffsetCurvesEx(0.94, made.curves, Setting().at(100, 1));
  ASSERT_EQ(made.curves.length(), 1);
  // The slack is about the length of the tiny arc, which spans 0.002 by 0.001.
  expectKeepsDistance(*source, made, 0.94 - 0.002);
}

// A wedge whose tip is an arc of 0.1 between lines with two decimals.
TEST(PolylineOffset, FinelyRoundedTipsStayRound) {
  // The arc's chord is 0.1842 long and its bulge 0.6629, so it rises 0.0611 above the chord and
  // ends at x = 0.104. An offset by 5 that stays round reaches 5.104. A pointed corner between the
  // two lines would reach farther.
  const auto source = polylineOf(
      {{-20, -8.56}, {0.04, -0.09}, {0.0429, -0.0891, 0.6629}, {0.0429, 0.0951}, {0.04, 0.09}, {-20, 8.56}},
      true);
  MadeCurves made;
  source->getOffsetCurvesEx(5, made.curves, KyGePoint2d(9, 0));
  ASSERT_EQ(made.curves.length(), 1);
  KyDbExtents box;
  made.at(0).getGeomExtents(box);
  EXPECT_NEAR(box.maxPoint().x, 5.1, 0.01);
}

TEST(PolylineOffset, RandomOutlinesKeepTheirDistance) {
  Dice dice(3);
  for (int round = 0; round < 240; ++round) {
    const Setting& setting = kSettings[round % 4];
    // The four settings, open or closed, left or right, and a tangle in one block of three repeat
    // after 4 * 2 * 2 * 3 = 48 rounds, so 240 rounds meet each combination five times, with new
    // shapes.
    const bool isClosed = round / 4 % 2, isLeft = round / 8 % 2, isTangle = round / 16 % 3 == 0;
    SCOPED_TRACE(testing::Message() << "round " << round);
    const auto source = polylineOf(isTangle ? dice.tangle(6) : dice.star(12), isClosed, setting);
    // From 0.01 to about 0.5 of the setting's size, spread evenly over the magnitudes rather than
    // the values.
    const double distance = std::pow(10, dice.between(-2, -0.3)) * setting.size;
    MadeCurves made;
    source->getOffsetCurvesEx(distance, made.curves, besideFirst(*source, isLeft));
    expectKeepsDistance(*source, made, distance);

    // What is parallel to a segment and clear of all others must be there, wherever that makes an outline.
    QvPointArray crossings;
    installEntityGeometry();
    // Sources that meet themselves end here. For them only the distance is checked, not that the
    // offset is complete.
    if (source->intersectWith(source.get(), KyDb::kExtendNeither, crossings) == Kyad::eOk) continue;
    const std::vector<TrueSegment> segments = trueSegments(*source);
    const std::vector<TrueSegment> found = segmentsOf(made);
    // Whole numbers: with 11 clear segments 1 + 11 / 4 = 3 may be missing.
    int clear = 0, missing = 0;
    for (const TrueSegment& segment : segments) {
      const KyGePoint2d point = segment.at(0.5) + (segment.end - segment.start).normal().perpVector() *
                                                      (isLeft ? distance : -distance);
      // Another part of the source comes nearer than the distance, so the offset has no right to
      // be here.
      if (trueDistance(segments, point) < distance * (1 - 1e-6)) continue;
      ++clear;
      missing += trueDistance(found, point) > 1e-4 * distance;
    }
    // A sharp corner may cover some.
    EXPECT_LE(missing, 1 + clear / 4) << "of " << clear;
  }
}

// On a grid curves touch and run together where they would else cross.
TEST(PolylineOffset, ExactTouchesLoseNothingAndCutWhatTheyMust) {
  const double quarter = std::tan(pi / 8);
  const struct {
    Corners corners;
    bool isClosed;
    double distance;  // to the left
    KyGePoint2d onOffset;
  } cases[] = {
      // The offsets of a line and an arc meet in a cusp.
      {{{3, 1}, {3, 3}, {-3, 3}, {-1, -5}, {3, -3}, {2, 0, -quarter}}, true, -0.5, {0, 3.5}},
      // The path ends in a corridor of no width, or goes through one into a room.
      {{{3, 1}, {-2, 1}, {-2, -2}, {0, -2}, {0, -5}, {2, -5}, {2, -1}}, false, 1, {0, 0}},
      {{{3, 1}, {-2, 1}, {-2, -2}, {0, -2}, {0, -7}, {5, -7}, {5, -3}, {2, -3}, {2, -1}}, false, 1, {0, 0}},
      // An arc touches the two borders of a corner that sticks out of it.
      {{{-1, 2}, {-1, 3, 1}, {-3, 3}, {-3, 4}, {-2, 4}, {-2, 1}}, false, -1, {0, 2.5}},
      // An arc runs into a spike.
      {{{-3, -1}, {-1, -1}, {-1, -2, 1}, {1, -2}, {1, -4}, {1, -2}, {3, -2}}, false, 0.5, {-2, -0.5}},
  };
  for (Setting setting : kSettings) {
    setting.size /= 5;
    for (const auto& c : cases) {
      SCOPED_TRACE(testing::Message() << setting << ", case " << &c - cases);
      const auto source = polylineOf(c.corners, c.isClosed, setting);
      MadeCurves made;
      // The side follows the sign of the distance, positive for left of the first segment.
      source->getOffsetCurvesEx(c.distance * setting.size, made.curves, besideFirst(*source, c.distance > 0));
      expectKeepsDistance(*source, made, std::abs(c.distance) * setting.size);
      // Keeping the distance isn't enough, as an offset that lost a part would do so too. One
      // point of the part at risk must lie on the result.
      EXPECT_LE(trueDistance(segmentsOf(made), setting.at(c.onOffset.x, c.onOffset.y)), setting.tolerance());
    }
  }
}

TEST(PolylineOffset, RoughRingStaysOneOutline) {
  constexpr int kCount = 2000;
  Dice dice(4);
  Corners corners;
  for (int i = 0; i < kCount; ++i) {
    // Neighbouring points are about 0.06 apart and up to 0.015 out of line, while the offset is 5.
    // Left alone, the roughness would give countless small loops.
    const double angle = kgeTurn * i / kCount, radius = 20 + 3 * std::sin(7 * angle) + dice.between(0, 0.015);
    corners.push_back({radius * std::cos(angle), radius * std::sin(angle)});
  }
  for (const bool isClosed : {true, false}) {
    MadeCurves made;
    ASSERT_EQ(polylineOf(corners, isClosed)->getOffsetCurvesEx(5, made.curves, {0, 0, 0}), Kyad::eOk);
    EXPECT_EQ(made.curves.length(), 1);
    // The closed ring has to come first, since this cuts the list to 1500 points for the open one.
    corners.resize(kCount * 3 / 4);
  }
}

// A ledge and a last step, each just as long as one that is left out may be, a niche whose sides go a little
// too far and back, and a short wall that crosses itself.
TEST(PolylineOffset, RoundSizesCountAlikeInAllDirections) {
  // The offset is 1. The step of 0.01 at the end of the second wall is left out, so its length
  // stays 4. The bump of the third adds 0.5 up and 0.5 down to its 4, and the overshoots of 0.001
  // hardly count.
  const struct {
    Corners wall;
    KyGePoint3d side;
    double length;
  } cases[] = {
      {{{0, 0}, {4, 0}, {4, -0.05}, {4.3, -0.05}}, {2, 1, 0}, 4.31781},
      {{{0, 0}, {4, 0}, {4, 0.01}}, {2, -1, 0}, 4},
      {{{0, 0},
        {1.501, 0},
        {1.5, 0},
        {1.5, 0.501},
        {1.5, 0.5},
        {2.001, 0.5},
        {2, 0.5},
        {2, -0.001},
        {2, 0},
        {4, 0}},
       {1.75, 1.5, 0},
       5.00003},
      {{{0.6, -0.5}, {-0.3, 0}, {0.9, -0.5}, {0.8, -0.5}, {0.8, 0.1}, {0.8, 0}, {-0.5, 0}, {-0.5, -1.5}},
       {-1, -0.75, 0},
       6.55004},
  };
  for (const auto& c : cases) {
    for (int direction = 0; direction < 24; ++direction) {
      // Wall and side turn together, so the length must stay the same. A size limit taken along
      // the axes would show as a jump at some of the 24 angles.
      const KyGeMatrix3d turn = KyGeMatrix3d::rotation(kgeTurn * direction / 24, KyGeVector3d::kZAxis);
      const auto source = polylineOf(c.wall, false);
      source->transformBy(turn);
      MadeCurves made;
      source->getOffsetCurvesEx(1, made.curves, turn * c.side);
      ASSERT_EQ(made.curves.length(), 1);
      EXPECT_NEAR(wholeLength(made.at(0)), c.length, 1e-5) << direction;
    }
  }
}

// A log goes on while its receiver stands still, before, on and after the way.
TEST(PolylineOffset, IsOneLineBesideALogThatHalts) {
  std::mt19937 random(5);
  for (const double noise : {0.002, 0.01, 0.05, 0.2}) {
    for (const int readings : {12, 60, 20000}) {
      SCOPED_TRACE(testing::Message() << readings << " readings within " << noise);
      std::uniform_real_distribution<double> scatter(-noise, noise);
      Corners log;
      // Scattered readings at 0, 20 and 40, with 19 exact points in between. With 20000 readings
      // the log has 3 * 20000 + 2 * 19 = 60038 vertices.
      for (int place = 0; place <= 40; place += 20) {
        for (int i = 0; i < readings; ++i) log.push_back({place + scatter(random), scatter(random)});
        for (int step = 1; step < 20 && place < 40; ++step) log.push_back({place + 1.0 * step, 0});
      }
      const auto source = polylineOf(log, false);
      for (const double side : {1, -1}) {
        MadeCurves made;
        source->getOffsetCurvesEx(1, made.curves, {20, 1.5 * side, 0});
        ASSERT_EQ(made.curves.length(), 1);
        KgeBox2d box;
        for (const TrueSegment& segment : segmentsOf(made)) {
          // The middles count as well, because an arc can reach beyond its two ends.
          for (const double at : {0.0, 0.5, 1.0}) box.add(segment.at(at));
        }
        // For the side below, the box is read upside down, so both sides share the same limits.
        EXPECT_GT(side > 0 ? box.min.y : -box.max.y, 0.9);
        EXPECT_LT(side > 0 ? box.max.y : -box.min.y, 1.01 + noise);
        EXPECT_NEAR(box.max.x - box.min.x, 40, 1.5);
        if (readings < 100) expectKeepsDistance(*source, made, 1);
      }
    }
  }
}

TEST(PolylineOffset, OpenPolylinesSidesAndHeights) {
  const auto verticesOf = [](const MadeCurves& made) {
    QvPointArray points;
    for (const QvPolylineVertex& vertex : made.at<KyDbPolyline>(0).getKyDbPolylineImp()->vertices())
      points.append(vertex.point);
    return points;
  };
  // The point decides the side, not the sign: -2 with a point above the line still gives an offset
  // above it. An open line gives nothing for a point 2e5 away. An empty list of vertices means
  // that no curve may come back.
  const struct {
    Corners corners;
    double distance;
    KyGePoint2d side;
    std::vector<KyGePoint2d> vertices;
  } cases[] = {
      {{{0, 0}, {2, 0}, {4, 0}}, 2, {1, -1}, {{0, -2}, {4, -2}}},
      {{{0, 0}, {4, 0}}, -2, {9, 1}, {{0, 2}, {4, 2}}},
      {{{0, 0}, {4, 0}}, 2, {1, 2e5}, {}},
      // Beyond a sharp corner the point lies left of the first segment, and outside all the same.
      {{{0, 0}, {4, 0}, {0, 3}}, 1, {5, 0.1}, {{0, -1}, {7, -1}, {0.6, 3.8}}},
      {{{0, 0}, {4, 0}, {2, 0}}, 1, {1, 1}, {{0, 1}, {4, 1}, {4, -1}, {2, -1}}},
      // A log goes on for some readings where its receiver stood still.
      {{{0, 0}, {4, 0}, {4, -0.02}, {3.98, -0.01}, {4.01, -0.01}, {3.99, -0.02}, {4, 0}, {8, 0}},
       1,
       {1, 1},
       {{0, 1}, {8, 1}}},
      {{{0, 0}, {4, 0}, {3.98, 0}, {8, 0}}, 1, {4, -0.5}, {{0, -1}, {8, -1}}},
      {{{0.01, -0.02}, {-0.01, -0.01}, {0.01, 0}, {0, 0}, {4, 0}, {3.99, -0.02}, {4.01, -0.01}},
       1,
       {1, 1},
       {{0, 1}, {4, 1}}},
      // A short slanted side is no halt, and the way after a knot counts.
      {{{0, 0}, {50, 0}, {48.8, 1.6}, {8.8, 31.6}},
       10,
       {25, -5},
       {{0, -10}, {70, -10}, {58 - 14.4 / 7, 6 + 19.2 / 7}, {14.8, 39.6}}},
      {{{0, 0}, {10, 0}, {9, 1}, {9, 0}, {10, 1}, {10, 0}, {12.5, 0}}, 1, {3, -1}, {{0, -1}, {12.5, -1}}},
      {{{-3, 0}, {0, 0}, {2, 2}, {0, 2}, {2, 0}, {4, 2}, {2, 2}, {4, 0}, {6, 2}, {4, 2}, {6, 0}, {16, 0}},
       2,
       {-1, 9},
       {{-3, 2}, {-2, 2}, {0, 4}, {6, 4}, {8, 2}, {16, 2}}},
      // A last point that was put down twice, nearly at the same place. What goes on straight before it
      // counts, and so does a short return.
      {{{0, 0}, {4, 0}, {3.996, 0.004}}, 1, {1, -1}, {{0, -1}, {4, -1}}},
      {{{0, 0.006}, {0, 0}, {4, 0}, {4.02, 0}, {4.02, 0.004}}, 1, {1, -1}, {{0, -1}, {4.02, -1}}},
      {{{0, 0}, {4, 0}, {4, 0.02}}, 1, {1, -1}, {{0, -1}, {5, -1}, {5, 0.02}}},
      // The corner of a ledge would reach past the end.
      {{{0, 0}, {4, 0}, {4, -0.02}, {4.5, -0.02}},
       1,
       {1, 1},
       {{0, 1}, {4, 1}, {4 + std::sqrt(0.0396), 0.98}, {4.5, 0.98}}},
      {{{0, 0, 1}, {2, 0}}, 3, {1, -0.5}, {}},
      {{{0, 0, 1}, {2, 0}}, 3, {0, 0}, {{-3, 0}, {5, 0}}},
  };
  for (const auto& c : cases) {
    MadeCurves made;
    polylineOf(c.corners, false)->getOffsetCurvesEx(c.distance, made.curves, c.side);
    // The comparison stands for 0 or 1 curves.
    ASSERT_EQ(made.curves.length(), !c.vertices.empty()) << &c - cases;
    if (c.vertices.empty()) continue;
    EXPECT_TRUE(areAt(verticesOf(made), c.vertices)) << &c - cases;
  }

  KyDbPolyline slope;
  for (const KyGePoint3d& point : {KyGePoint3d(0, 0, 0), {10, 0, 10}, {10, 10, 20}}) slope.addVertexAt(point);
  MadeCurves made;
  // The point (5, -5) lies to the right of the first segment, yet with these two flags the result
  // must lie on the left.
  ASSERT_EQ(offsetPolyline(*slope.getKyDbPolylineImp(), 1, made.curves, {5, -5, 0}, true, true), Kyad::eOk);
  // The height comes from the first segment, which climbs by 1 per unit and has 9 at x = 9. The
  // second would give 11 at y = 1.
  EXPECT_EQ(verticesOf(made)[1], KyGePoint3d(9, 1, 9));
  EXPECT_EQ(verticesOf(made)[2], KyGePoint3d(9, 10, 20));
}

}  // namespace
