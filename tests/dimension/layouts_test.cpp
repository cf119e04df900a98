/*
 * Lays out dimensions in a drawing and checks the resulting pictures: measured text, arrowheads,
 * lines and arcs. Many tests loop over numbers that seed() turns into a repeatable dimension
 * together with the value and points its picture must show; others use tables with coordinates
 * worked out by hand. The usual path is to set style(), build a dimension, add it and read the
 * Picture that shown() returns, so style changes must come before shown(). Such changes last until
 * the test sets them again, except where a helper restores them. The later tests feed in unusable
 * or extreme numbers and search for lines that cross the text.
 */
#include <cmath>
#include <limits>
#include <random>

#include "dimension/layout/crossings.h"
#include "dimension/pictures.h"
#include "dimension/text/text_box.h"
#include "foundation/scoped.h"

using namespace QvDim;

namespace {

// A dimension of one of the six kinds, with what its picture has to show.
struct Seed {
  // A plain pointer that nothing here deletes; the tests hand it to add().
  KyDbDimension* dimension;
  double value;  // a length, or degrees
  bool isAngle = false;
  std::vector<KyGePoint3d> tips = {};  // empty where the text decides
  // Those that must be found in the picture. Radial and diametric seeds list none, so other lines
  // go unchecked.
  std::vector<Segment> extensionLines = {};
};

class Layouts : public DimensionTest {
 protected:
  // Dividing by 2^32 gives a fraction below 1. The standard's distributions may differ between
  // libraries, this formula doesn't.
  double between(double low, double high) {
    return low + (high - low) * static_cast<double>(random_()) / 4294967296.0;
  }

  // Every fourth one runs along an axis, every third one is cramped. Lengths are times `scale`.
  Seed seed(int number, double scale = 1, const KyGeVector3d& shift = {}) {
    // Starting afresh from the number makes a case independent of the ones before it. Scale and
    // shift never influence how many numbers are drawn, so the same number gives the same shape at
    // every scale.
    random_.seed(number);
    // The remainder picks the kind and the quotient the variation. Number 27 is kind 3 in round 4:
    // it points along the Y axis, since 4 / 4 is one quarter turn, and isn't cramped, since 4 % 3
    // isn't 0.
    const int round = number / 6;
    const double direction = round % 4 == 0 ? round / 4 * kQuarterTurn : between(0, kgeTurn);
    const double length = scale * (round % 3 == 0 ? between(0.05, 0.9) : between(2, 30));
    const KyGePoint3d origin = KyGePoint3d(between(-50, 50), between(-50, 50), 0) * scale + shift;
    const KyGeVector3d along = directionOf(direction), across = along.perpVector() * (round % 2 ? 1 : -1);
    const KyGePoint3d end = origin + along * length;
    const double height = scale * between(1, 5),
                 sweep = round % 3 == 0 ? between(0.02, 0.3) : between(0.4, 3);
    // Angles count from the seed's direction, not from the X axis.
    const auto ray = [&](double angle, double distance) {
      return polarPoint(origin, direction + angle, distance);
    };
    // The line starts 0.0625 from the measured point and ends 0.18 past the tip, both times the
    // scale. Taking the direction from the two points lets it run inwards too, as for an angle's
    // side that is drawn farther out than the arc.
    const auto extension = [&](const KyGePoint3d& from, const KyGePoint3d& tip) {
      const KyGeVector3d towards = (tip - from).normal() * scale;
      return Segment{from + towards * 0.0625, tip + towards * 0.18};
    };

    if (number % 6 < 2) {
      // Shifting the second origin across the direction leaves the rotated dimension's value
      // alone, because that one measures along its own angle. The aligned one would measure the
      // slanted distance, so it gets the unshifted end.
      const KyGePoint3d second = number % 6 == 0 ? end : end + across * (scale * between(-6, 9));
      const KyGePoint3d first = origin + across * height, last = end + across * height;
      const KyGePoint3d onLine = first + along * (length * between(0.1, 0.9));
      KyDbDimension* made = new KyDbAlignedDimension(origin, second, onLine);
      // Half a turn more, in every fifth round, must change neither the value nor the tips.
      if (number % 6 == 1)
        delete std::exchange(
            made, new KyDbRotatedDimension(direction + (round % 5 ? 0 : kHalfTurn), origin, second, onLine));
      return {made, length, false, {first, last}, {extension(origin, first), extension(second, last)}};
    }
    if (number % 6 == 2) {
      // A point on the far side of the vertex selects the larger angle. With a sweep of 0.3 it
      // sits at 0.1 plus half a turn, outside the range 0 to 0.3, so the value is a full turn less
      // 0.3.
      const bool isReflex = round % 2;
      const KyGePoint3d first = ray(0, height / 2), second = ray(sweep, height * 2),
                        tips[] = {ray(0, height), ray(sweep, height)};
      return {new KyDb3PointAngularDimension(origin, first, second,
                                             ray(sweep / 3 + (isReflex ? kHalfTurn : 0), height)),
              (isReflex ? kgeTurn - sweep : sweep) * 180 / kHalfTurn,
              true,
              {tips[0], tips[1]},
              {extension(first, tips[0]), extension(second, tips[1])}};
    }
    if (number % 6 == 3) {
      // Two crossing lines make four sectors, and sector points at the lower bound of the chosen
      // one. In round 9 that is index 3, from half a turn plus the sweep up to the full turn. The
      // point two thirds of the way through the sector tells the dimension which one is meant.
      const double sides[] = {0, sweep, kHalfTurn, kHalfTurn + sweep, kgeTurn},
                   *sector = sides + round / 3 % 4;
      Seed made{new KyDb2LineAngularDimension(ray(0, height / 4), ray(0, height / 2), ray(sweep, height * 2),
                                              ray(sweep, -height * 2),
                                              ray((sector[0] + 2 * sector[1]) / 3, height)),
                (sector[1] - sector[0]) * 180 / kHalfTurn,
                true,
                {ray(sector[0], height), ray(sector[1], height)}};
      // In the first sector the first line ends at half the height and needs an extension to reach
      // the arc, while the second line already goes to twice the height.
      if (round / 3 % 4 == 0) made.extensionLines = {extension(ray(0, height / 2), ray(0, height))};
      return made;
    }
    Seed made{nullptr, length, false, {end}};
    if (number % 6 == 4) made.dimension = new KyDbRadialDimension(origin, end, 1);
    // The length is the radius here, so the value doubles.
    if (number % 6 == 5)
      made.dimension = new KyDbDiametricDimension(end, origin - along * length, 1), made.value *= 2;
    if (round % 2) made.dimension->setTextPosition(end + along * height);
    // A diametric dimension shows its second arrowhead only with the text set outside the circle,
    // which happens in odd rounds.
    if (round % 2 && number % 6 == 5) made.tips.push_back(origin - along * length);
    return made;
  }

  static double numberIn(const Picture& picture) {
    // The first four characters are the alignment code "\A1;", whose own digit would otherwise be
    // taken for the number. Looking for the next digit skips a prefix such as the one for a
    // radius. std::stod stops at a comma, so tests that need decimals set dimdsep to a point
    // first.
    const std::string text = picture.contents().substr(4);
    return std::stod(text.substr(text.find_first_of("0123456789")));
  }

  // Some line or arc goes on behind its base, unless there is no room between it and the next thing.
  static bool liesOnItsLine(const Picture::Arrow& arrow, const Picture& picture) {
    KyGePoint3d foot;
    const auto isOnArc = [&](const KyDbArc* arc) {
      return arc->getClosestPointTo(arrow.base, foot) == Kyad::eOk && foot.distanceTo(arrow.base) < 1e-6;
    };
    const auto isOnLine = [&](const Segment& line) {
      // Touching the base isn't enough. The tip must lie on the same straight line, or a line
      // leaving the base at an angle would pass.
      const bool touches = line.start.distanceTo(arrow.base) < 1e-6 || line.end.distanceTo(arrow.base) < 1e-6;
      return touches && projectPointOnLine(arrow.tip, line).distance < 1e-6;
    };
    return std::ranges::any_of(picture.arcs, isOnArc) || std::ranges::any_of(picture.lines, isOnLine);
  }

  static void expectSame(const Picture& picture, const Picture& model, const KyGeMatrix3d& transform) {
    // Points are compared by index, so both pictures must hold the same number in the same order.
    ASSERT_EQ(picture.points.size(), model.points.size());
    for (size_t i = 0; i < model.points.size(); ++i) {
      EXPECT_LT(picture.points[i].distanceTo(transform * model.points[i]), 1e-5 * transform.scale())
          << "point " << i;
    }
  }

 private:
  std::mt19937 random_;
};

TEST_F(Layouts, TheTextIsTheMeasurementAfterEveryTransform) {
  style().dimdec = style().dimadec = 6, style().dimdsep = '.';
  // They add up: each one is applied to the result of those before it.
  const KyGeMatrix3d transforms[] = {
      KyGeMatrix3d::translation({1e6, -1e6, 3}), KyGeMatrix3d::rotation(kQuarterTurn, KyGeVector3d::kZAxis),
      KyGeMatrix3d::scaling(0.5, {3, 4, 0}), KyGeMatrix3d::mirroring({}, {1, 2, 0}),
      KyGeMatrix3d::rotation(-0.7, KyGeVector3d::kZAxis)};
  for (int number = 0; number < 144; ++number) {
    Seed made = seed(number);
    SCOPED_TRACE(number);
    edit(add(made.dimension), [&](KyDbDimension& each) {
      each.recomputeDimBlock();
      EXPECT_NEAR(numberIn(Picture(each)), made.value, 1e-6);
      for (const KyGeMatrix3d& transform : transforms) {
        each.transformBy(transform);
        each.recomputeDimBlock();
        // Scaling by 0.5 halves a length but leaves an angle as it is.
        if (!made.isAngle) made.value *= transform.scale();
        EXPECT_NEAR(numberIn(Picture(each)), made.value, 2e-6);
      }
    });
  }
}

TEST_F(Layouts, ThePictureFitsThePoints) {
  for (int number = 0; number < 576; ++number) {
    SCOPED_TRACE(number);
    // The first half has the standard style.
    if (number >= 288) {
      // The divisors 4, 5, 7 and 2 let the settings drift against each other from round to round,
      // so they meet in changing combinations.
      const int variant = number / 6;
      style().dimtad = variant % 4, style().dimtih = variant % 5 == 0, style().dimtoh = variant % 7 < 3;
      style().dimblkName = variant % 2 ? "_OPEN" : "";
    }
    const Seed made = seed(number);
    const Picture picture = shown(add(made.dimension));
    ASSERT_EQ(picture.arrows.size(), made.tips.size());
    for (const Picture::Arrow& arrow : picture.arrows) {
      EXPECT_EQ(std::ranges::count(made.tips, arrow.tip), 1);
      EXPECT_NEAR(arrow.tip.distanceTo(arrow.base), 0.18, 1e-6);
      EXPECT_TRUE(liesOnItsLine(arrow, picture));
    }
    for (const Segment& line : made.extensionLines) EXPECT_TRUE(picture.hasLine(line.start, line.end));
    // The text is never upside down. The margin lets vertical text through, whose cosine may come
    // out slightly below zero.
    EXPECT_GT(std::cos(picture.text->rotation()), -1e-6);
  }
}

TEST_F(Layouts, MovedAndScaledDimensionsGiveTheMovedAndScaledPicture) {
  for (int number = 0; number < 144; ++number) {
    SCOPED_TRACE(number);
    const auto pictureAt = [&](double scale, const KyGeVector3d& shift) {
      KyDbDimension* made = seed(number, scale, shift).dimension;
      // A fixed text keeps its width in step with the scale; the measured number would change and
      // need different room.
      made->setDimensionText("12.5");
      made->setDimscale(scale);
      return shown(add(made));
    };
    const Picture model = pictureAt(1, {});
    expectSame(pictureAt(1, {4e5, -7e5, 12}), model, KyGeMatrix3d::translation({4e5, -7e5, 12}));
    expectSame(pictureAt(40, {}), model, KyGeMatrix3d::scaling(40));
  }
}

TEST_F(Layouts, LinearTextAndArrowheadsGoWhereTheyFit) {
  using V = QvDimensionVariables;
  const auto pictureOf = [this](double length, const std::function<void(V&)>& change) {
    // Puts the style back when the lambda returns, after the picture has been taken, so one row's
    // change can't leak into the next.
    const Scoped<V> restored(style(), style());
    change(style());
    return shown(add(new KyDbAlignedDimension({}, {length, 0, 0}, {0, 2, 0}, "HHHH")));
  };
  // A negative gap draws a frame. The eight lines are two extension lines, two halves of the
  // dimension line and four sides of the frame, two of which give the size of the text with its
  // gap.
  const Picture framed = pictureOf(10, [](V& v) { v.dimgap = -0.05, v.dimtad = 0; });
  ASSERT_EQ(framed.lines.size(), 8u);
  const double width = framed.lines[4].start.distanceTo(framed.lines[4].end),
               height = framed.lines[5].start.distanceTo(framed.lines[5].end);
  ASSERT_GT(width, 0.3);
  EXPECT_TRUE(framed.hasLine({0.18, 2, 0}, {5 - width / 2, 2, 0}) &&
              framed.hasLine({9.82, 2, 0}, {5 + width / 2, 2, 0}));

  // The text's centre lies half its height above the line at y = 2. A tight line holds the text
  // but not the two arrowheads of 0.18 beside it, as 0.2 is less than 0.36; the row with 0.361 has
  // just enough room.
  const double above = 2 + height / 2, tight = width + 0.2;
  const struct {
    double length;
    std::function<void(V&)> change;
    KyGePoint2d text;
    // The first tip is at x = 0, so 0.18 means a head between the extension lines and -0.18 one
    // outside them.
    double firstBase;  // of the first arrowhead
    size_t lines;      // beside the two extension lines
  } cases[] = {
      {10, [](V&) {}, {5, above}, 0.18, 1},
      {width + 0.361, [](V&) {}, {width / 2 + 0.1805, above}, 0.18, 1},
      {tight, [](V&) {}, {tight / 2, above}, -0.18, 3},
      {tight, [](V& v) { v.dimtofl = false; }, {tight / 2, above}, -0.18, 2},
      {tight, [](V& v) { v.dimtih = true, v.dimatfit = 2; }, {tight + 0.18 + width / 2, above}, 0.18, 2},
      {0.2, [](V& v) { v.dimtix = true; }, {0.56 + width / 2, above}, -0.18, 3},
      {10, [](V& v) { v.dimjust = 1; }, {0.225 + width / 2, above}, 0.18, 1},
      {10, [](V& v) { v.dimjust = 2; }, {9.775 - width / 2, above}, 0.18, 1},
      {10, [](V& v) { v.dimjust = 4; }, {10, 2.18 + width / 2}, 0.18, 1},
      {10, [](V& v) { v.dimtad = 0, v.dimtvp = 0.5; }, {5, above + 0.5}, 0.18, 1},
      {10, [](V& v) { v.dimsd2 = v.dimse2 = true; }, {5, above}, 0.18, 0},
      {10, [](V& v) { v.dimupt = true; }, {10.18 + width / 2, above}, 0.18, 2},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(&each - cases);
    const Picture picture = pictureOf(each.length, each.change);
    EXPECT_EQ(picture.text->location(), each.text.Point3d());
    EXPECT_NEAR(picture.arrows[0].base.x, each.firstBase, 1e-9);
    EXPECT_EQ(picture.lines.size(), each.lines + 2);
  }
  EXPECT_TRUE(pictureOf(tight, [](V& v) { v.dimsoxd = true; }).arrows.empty());
}

TEST_F(Layouts, ObliqueLinesLeanAndMirrorWithTheDimension) {
  auto* made = new KyDbRotatedDimension(0, {}, {10, 1, 0}, {5, 3, 0});
  // At 45 degrees the tips move sideways by their height above the origins: (0, 0) goes to (3, 3)
  // and (10, 1) to (12, 3). The gap of 0.0625 and the overshoot of 0.18 are measured at right
  // angles to the dimension line. The text stays at 10, the distance of the origins, although the
  // tips are 9 apart.
  made->setOblique(kHalfTurn / 4);
  const KyDbObjectId id = add(made);
  EXPECT_TRUE(shown(id).hasLine({10.0625, 1.0625, 0}, {12.18, 3.18, 0}));
  EXPECT_EQ(shown(id).arrows[0].tip, KyGePoint3d(3, 3, 0));
  EXPECT_EQ(shown(id).arrows[1].tip, KyGePoint3d(12, 3, 0));
  edit(id, [](KyDbDimension& each) { each.Mirror({}, {0, 1, 0}); });
  EXPECT_TRUE(shown(id).hasLine({-10.0625, 1.0625, 0}, {-12.18, 3.18, 0}));
  EXPECT_EQ(shown(id).contents(), "\\A1;10,00");
}

TEST_F(Layouts, ALinePointBesideTheOriginsTurnsOnlyARotatedDimension) {
  // The point is beyond x = 10 and its height 2 lies between the origins' 0 and 4, so the
  // dimension measures upwards and gets 4 instead of 10.
  KyDbRotatedDimension rotated(0, {}, {10, 4, 0}, {12, 2, 0});
  rotated.recomputeDimBlock();
  EXPECT_EQ(Picture(rotated).contents(), "\\A1;4,00");
  // Outside a drawing it learns what was settled.
  EXPECT_EQ(rotated.rotation(), kQuarterTurn);
  EXPECT_EQ(rotated.textPosition(), Picture(rotated).text->location());
  EXPECT_EQ(shown(add(new KyDbAlignedDimension({}, {10, 0, 0}, {12, 0, 0}))).contents(), "\\A1;10,00");
}

TEST_F(Layouts, DraggedTextTakesTheLineAlongOrGetsALeader) {
  const auto pictureAt = [this](KyDbDimension* made, int32_t mode, int32_t withLine) {
    made->setTextPosition({6, 8, 0});
    // Has to live until shown() has made the picture.
    const CSetDimDragStatus dragging(mode, withLine);
    return shown(add(made));
  };
  // With the line taken along, it passes through the text's height, y = 8. The arc below gets the
  // radius 10, the distance of (6, 8) from the vertex.
  EXPECT_EQ(pictureAt(new KyDbAlignedDimension({}, {10, 0, 0}, {0, 2, 0}), 2, 1).arrows[0].tip,
            KyGePoint3d(0, 8, 0));
  EXPECT_EQ(
      pictureAt(new KyDb3PointAngularDimension({}, {1, 0, 0}, {0, 1, 0}, {2, 2, 0}), 2, 1).arrows[0].tip,
      KyGePoint3d(10, 0, 0));
  style().dimtmove = 1;
  const Picture led = pictureAt(new KyDbAlignedDimension({}, {10, 0, 0}, {0, 2, 0}), 0, 0);
  EXPECT_EQ(led.text->location(), KyGePoint3d(6, 8, 0));
  ASSERT_EQ(led.lines.size(), 5u);
  // Two extension lines and the dimension line come first, then the leader, starting at the middle
  // of the dimension line.
  EXPECT_EQ(led.lines[3].start, KyGePoint3d(5, 2, 0));
}

TEST_F(Layouts, TheChordPointFollowsTheTextWithinItsArc) {
  // The circle has its centre at (1, 1) and radius 5, and equal angles put no limit on the chord
  // point. Text at the origin counts as not placed and leaves it alone. Text below an arc from 1
  // to 2 is out of reach, but the opposite direction, about 1.57, is inside, giving (1, 6). If
  // neither side is inside, the nearer end is taken, angle 1 in the last row.
  const struct {
    double start, end;
    KyGePoint3d text, chord;
  } cases[] = {
      {0, 0, {}, {4, 5, 0}},
      {0, 0, {1, -9, 0}, {1, -4, 0}},
      {6, 7, {9, 1, 0}, {6, 1, 0}},
      {1, 2, {1, -9, 0}, {1, 6, 0}},
      {0, 1, {1, 9, 0}, polarPoint({1, 1, 0}, 1, 5)},
  };
  for (const int32_t fit : {0, 3}) {
    style().dimatfit = fit;
    for (const auto& each : cases) {
      auto* made = new KyDbRadialDimension({1, 1, 0}, {4, 5, 0}, 2);
      made->setExtArcStartAngle(each.start), made->setExtArcEndAngle(each.end),
          made->setTextPosition(each.text);
      EXPECT_EQ(shown(add(made)).arrows[0].tip, each.chord);
      // The layout writes the new chord point back into the dimension but leaves text position and
      // leader length untouched.
      EXPECT_EQ(std::tuple(made->chordPoint(), made->textPosition(), made->leaderLength()),
                std::tuple(each.chord, each.text, 2));
    }
  }

  style().dimtofl = false;
  // With the dimension line switched off, what is left belongs to the centre: two lines for the
  // mark and four more for a negative size. Those start at twice the size, 0.18, and end at 1.09,
  // just past the circle. For -0.6 they would start at 1.2, already outside the radius 1, so the
  // mark stands alone.
  for (const auto& [size, lines] : {std::pair(0.09, 2u), {-0.09, 6u}, {-0.6, 2u}, {0, 0u}}) {
    style().dimcen = size, style().dimsd1 = style().dimsd2 = true;
    auto* made = new KyDbRadialDimension({}, {1, 0, 0}, 2);
    made->setTextPosition({3, 3, 0});
    const Picture picture = shown(add(made));
    EXPECT_EQ(picture.lines.size(), lines);
    EXPECT_EQ(picture.hasLine({0, 0.18, 0}, {0, 1.09, 0}), lines == 6);
  }
}

TEST_F(Layouts, ANarrowAngleGetsNoArcAroundTheCircle) {
  style().dimtad = 0;
  for (const double sweep : {0.0001, 0.05, 0.1, 0.2, 0.5}) {
    const auto at = [](double angle) { return polarPoint({0, 0, 7}, angle, 3); };
    const Picture picture =
        shown(add(new KyDb3PointAngularDimension({0, 0, 7}, at(-sweep / 2), at(sweep / 2), at(0))));
    for (const KyDbArc* arc : picture.arcs)
      EXPECT_LT(foldAngle(arc->endAngle() - arc->startAngle()), 0.25) << sweep;
  }
}

TEST_F(Layouts, TheArcOfANarrowAngleEndsBeforeItsText) {
  for (int variant = 0; variant < 64; ++variant) {
    SCOPED_TRACE(variant);
    // The low three bits are the flags and the rest is the direction in steps of 45 degrees: 13
    // sets dimtad and dimtoh and points to 45 degrees.
    style().dimtad = variant & 1, style().dimtih = variant & 2, style().dimtoh = variant & 4;
    const double start = variant / 8 * kHalfTurn / 4;
    const auto at = [](double angle) { return polarPoint({}, angle, 3); };
    const Picture picture =
        shown(add(new KyDb3PointAngularDimension({}, at(start), at(start + 0.1), at(start + 0.05))));
    const KyDbMText& text = *picture.text;
    const TextBox box{measureText(text.contents(), text.textHeight(), text.textStyle(), 0), text.location(),
                      text.rotation()};
    ASSERT_EQ(picture.arcs.size(), 3u) << "behind one arrowhead, between both, and towards the text";
    for (const KyDbArc* arc : picture.arcs) {
      const double sweep = foldAngle(arc->endAngle() - arc->startAngle());
      // Nine points along each arc, both ends included, must stay out of the text's box.
      for (int i = 0; i <= 8; ++i) EXPECT_FALSE(box.contains(at(arc->startAngle() + sweep * i / 8)));
    }
  }
}

TEST_F(Layouts, UnusableNumbersLeaveAnEmptyBlockUntilTheNextChange) {
  constexpr double kNoNumber = std::numeric_limits<double>::quiet_NaN();
  const std::function<void(KyDbRotatedDimension&)> changes[] = {
      [](auto& each) {
        each.setXLine1Point({0, 0, kNoNumber});
      },
      [](auto& each) {
        // Beyond the accepted range, whereas the test with odd input below goes up to 1e15.
        each.setDimLinePoint({2e15, 0, 0});
      },
      [](auto& each) { each.setRotation(1e300); }, [](auto& each) { each.setTextRotation(1e300); },
      [](auto& each) { each.setDimasz(kNoNumber); }};
  for (const auto& change : changes) {
    edit<KyDbRotatedDimension>(add(new KyDbRotatedDimension(0, {}, {1, 0, 0}, {0, 1, 0})),
                               [&](KyDbRotatedDimension& each) {
                                 each.recomputeDimBlock();
                                 change(each);
                                 EXPECT_EQ(each.recomputeDimBlock(false), Kyad::eInvalidInput);
                                 EXPECT_TRUE(Picture(each).points.empty());
                                 // The failure is reported once. After that nothing is out of
                                 // date, so the empty block counts as finished until the next
                                 // change.
                                 EXPECT_EQ(each.recomputeDimBlock(false), Kyad::eOk);
                               });
  }
}

TEST_F(Layouts, OddInputGivesFiniteCoordinates) {
  // A generator of its own, because seed() restarts the fixture's one with every number.
  std::mt19937 random(1);
  // Zero stands twice to make coinciding points frequent.
  const double values[] = {0, 0, 1, -1, 1e-12, 0.1, kHalfTurn, 1e15, -1e15};
  const auto any = [&] { return values[random() % std::size(values)]; };
  const QvDimensionVariables standard = style();
  for (int number = 0; number < 1200; ++number) {
    KyDbDimension* made = seed(number).dimension;
    for (KyGePoint3d* point : made->getKyDbDimensionImp()->points()) *point = {any(), any(), 0};
    if (auto* aligned = KyDbAlignedDimension::cast(made)) aligned->setOblique(any());
    if (random() % 2) made->setTextPosition({any(), any(), 0}), made->useSetTextPosition();
    // Resets the style left by the previous number and then names it v, so the changes below go
    // straight into the drawing's style.
    QvDimensionVariables& v = style() = standard;
    for (double* real : {&v.dimasz, &v.dimscale, &v.dimgap, &v.dimtxt, &v.dimtsz, &v.dimrnd, &v.dimtvp})
      *real = random() % 3 ? *real : any();
    for (int32_t* whole :
         {&v.dimtad, &v.dimjust, &v.dimatfit, &v.dimtmove, &v.dimlunit, &v.dimdec, &v.dimaunit})
      *whole = static_cast<int32_t>(random() % 8) - 1;
    for (bool* flag : {&v.dimtih, &v.dimtoh, &v.dimtix, &v.dimupt, &v.dimtol, &v.dimalt})
      *flag = random() % 2;
    const CSetDimDragStatus dragging(random() % 6, random() % 2);
    const Picture picture = shown(add(made));
    for (const KyGePoint3d& point : picture.points) ASSERT_TRUE(std::isfinite(point.lengthSqrd())) << number;
    // Only parallel lines have nothing to say.
    EXPECT_TRUE(picture.text || KyDb2LineAngularDimension::cast(made)) << number;
  }
}

TEST_F(Layouts, OnlyALinePointClearlyBesideTheOriginsAndBetweenTheirHeightsMeasuresAcross) {
  style().dimdsep = '.';
  const struct {
    KyGePoint3d line;
    double value;
  } cases[] = {{{12, -3, 0}, 5}, {{-2, -3, 0}, 5},  {{5, -3, 0}, 10},  {{10, -3, 0}, 10},
               {{0, -3, 0}, 10}, {{10, -5, 0}, 10}, {{12, -5, 0}, 10}, {{-2, 0, 0}, 10},
               {{12, 3, 0}, 10}, {{0, 3, 0}, 10},   {{10, -7, 0}, 10}, {{-2, -7, 0}, 10}};
  // Far from zero the coordinates carry fewer decimals, and the borderline points must still fall
  // on the same side.
  for (const KyGePoint3d& place : {KyGePoint3d(), KyGePoint3d(5e5, 5e6, 0)}) {
    for (int degrees = 0; degrees < 360; degrees += 5) {
      const double turn = degrees * kHalfTurn / 180;
      const auto at = [&](KyGePoint3d point) {
        return place + point.rotateBy(turn, KyGeVector3d::kZAxis).asVector();
      };
      KyGePoint3d first = at({}), second = at({10, -5, 0});
      if (degrees % 2) std::swap(first, second);
      for (const auto& each : cases) {
        const Picture picture = shown(add(new KyDbRotatedDimension(turn, first, second, at(each.line))));
        ASSERT_EQ(numberIn(picture), each.value) << degrees << " degrees, case " << &each - cases;
      }
    }
  }
}

TEST_F(Layouts, NoLineRunsThroughARadialText) {
  for (int variant = 0; variant < 96; ++variant) {
    // The variant is split into independent settings, 2 * 2 * 2 * 3 * 2 * 2 = 96 in all. Variant
    // 37 sets dimtih and dimtad, dimtmove 1 and dimatfit 3, with dimtoh and dimtol off.
    style().dimtih = variant % 2, style().dimtoh = variant / 2 % 2, style().dimtad = variant / 4 % 2;
    style().dimtmove = variant / 8 % 3, style().dimatfit = variant / 24 % 2 * 3;
    style().dimtol = variant / 48, style().dimtp = 0.5;
    for (int placement = 0; placement < 64; ++placement) {
      SCOPED_TRACE(testing::Message() << "variant " << variant << ", placement " << placement);
      // Sixteen directions, turned by 0.07 so that none lies on an axis. The text is then in line
      // with the chord point or turned away by 0.6, and inside the circle at 0.8 or outside at 3.
      const double direction = placement % 16 * kHalfTurn / 8 + 0.07, turn = placement / 16 % 2 * 0.6;
      KyDbDimension* made = new KyDbRadialDimension({}, polarPoint({}, direction, 2), 0);
      if (placement % 3 == 0) {
        delete std::exchange(
            made, new KyDbDiametricDimension(polarPoint({}, direction, 2), polarPoint({}, direction, -2), 0));
      }
      made->setTextPosition(polarPoint({}, direction + turn, placement < 32 ? 0.8 : 3));
      const Picture picture = shown(add(made));
      TextBox letters{
          measureText(picture.text->contents(), picture.text->textHeight(), drawing->textstyle(), 0),
          picture.text->location(), picture.text->rotation()};
      // Lines may touch the edge of the text's box, so only its inner nine tenths count.
      letters.size.width *= 0.9, letters.size.height *= 0.9;
      for (const Segment& line : picture.lines) {
        // 1 / 128 is exact in binary, so the last step lands on the line's end.
        for (double part = 0; part <= 1; part += 1.0 / 128)
          ASSERT_FALSE(letters.contains(line.start + (line.end - line.start) * part));
      }
    }
  }
}

}  // namespace
