/*
 * Offsets polylines and splines with getOffsetCurvesEx and measures the results against their
 * sources. In the random test a maker such as plate or road draws an outline, place turns and
 * rounds it, doubleVertices may add tiny steps, and then points are sampled on source and offset
 * to check the distance both ways. Spikes marks the areas at sharp corners where a larger distance
 * is allowed. The other polyline tests compare areas and lengths with known numbers or limit the
 * processor time. One Dice object runs through all random rounds, so a draw added or removed
 * changes the outlines after it.
 */
#include <ctime>

#include "entities/polylines.h"

// Offsets of outlines as real drawings have them: with fillets, turned, with rounded coordinates and nearly
// doubled vertices. Nothing may be missing, too near or too far.

namespace {

struct Outline {
  Corners corners;
  bool isClosed;
  double radius;  // of a fillet, or another distance at which much vanishes
};

// Chains of lines in a grid, with fillets of one radius or none.
Outline plate(Dice& dice) {
  // A square, an L, a U and a T, each counter-clockwise, in cells that are later stretched to
  // width by height. No side is shorter than one cell.
  const Corners shapes[] = {{{0, 0}, {3, 0}, {3, 3}, {0, 3}},
                            {{0, 0}, {3, 0}, {3, 1}, {1, 1}, {1, 3}, {0, 3}},
                            {{0, 0}, {3, 0}, {3, 3}, {2, 3}, {2, 1}, {1, 1}, {1, 3}, {0, 3}},
                            {{0, 0}, {3, 0}, {3, 1}, {2, 1}, {2, 3}, {1, 3}, {1, 1}, {0, 1}}};
  const Corners& shape = shapes[dice.whole(0, 3)];
  const double width = dice.whole(2, 15), height = dice.whole(2, 15);
  // The radius is at most half of the shorter cell side, so the fillets at both ends of a side
  // never overlap; at 10 / 20 they just meet. A bulge is the tangent of a quarter of the arc's
  // angle, here a quarter turn, hence kgeTurn / 16.
  const double radius = std::min(width, height) * dice.whole(1, 10) / 20, bulge = std::tan(kgeTurn / 16);
  // The share of corners left without a fillet is drawn once for each plate, so some plates are
  // nearly all round and others nearly all sharp.
  const double sharp = dice.between(0, 1);
  const auto at = [&](size_t i) {
    const Corner& corner = shape[i % shape.size()];
    return KyGePoint2d(corner.x * width, corner.y * height);
  };
  Outline outline{{}, true, radius};
  for (size_t i = 0; i < shape.size(); ++i) {
    const KyGePoint2d corner = at(i);
    // Adding the size before subtracting 1 keeps the unsigned index from going below zero at the
    // first corner; at() wraps it round.
    const KyGeVector2d in = (corner - at(i + shape.size() - 1)).normal(), out = (at(i + 1) - corner).normal();
    if (dice.between(0, 1) < sharp) {
      outline.corners.push_back({corner.x, corner.y});
      continue;
    }
    const KyGePoint2d from = corner - in * radius, to = corner + out * radius;
    // A left turn gets a counter-clockwise arc, which has a positive bulge, and a right turn a
    // negative one.
    outline.corners.push_back({from.x, from.y, in.crossProduct(out) > 0 ? bulge : -bulge});
    outline.corners.push_back({to.x, to.y});
  }
  return outline;
}

// Lines and arcs that go on smoothly.
Outline road(Dice& dice) {
  Outline outline{{{0, 0}}, false, 5};
  double heading = 0;
  for (int count = dice.whole(2, 7); count > 0; --count) {
    const double length = dice.between(5, 60), most = dice.whole(0, 2) * 0.5;
    // Each piece turns back against the heading so far, which keeps the heading between -1 and 1
    // radian, so the road never curls back over itself.
    const double turn = heading > 0 ? -dice.between(0, most) : dice.between(0, most);
    // The radius is length / turn and the chord is twice the radius times the sine of half the
    // turn. With length 10 and turn 1 that is 20 * sin(0.5) = 9.59. The chord points halfway
    // between the old and the new heading.
    const double chord = turn == 0 ? length : length / turn * 2 * std::sin(turn / 2);
    if (turn != 0) outline.radius = std::min(std::abs(length / turn), 200.0);
    Corner& last = outline.corners.back();
    // The reference points into the vector, so it must be used up before push_back may move the
    // corners.
    last.bulge = std::tan(turn / 4);
    outline.corners.push_back(
        {last.x + chord * std::cos(heading + turn / 2), last.y + chord * std::sin(heading + turn / 2)});
    heading += turn;
  }
  return outline;
}

// A regular polygon of 4 to 120 sides. Its radius is also offered as the distance, at which the
// inner offset shrinks to nothing.
Outline polygon(Dice& dice) {
  const int sides = dice.whole(4, 12) * dice.whole(1, 10);
  const double radius = dice.whole(1, 20);
  Outline outline{{}, true, radius};
  for (int i = 0; i < sides; ++i)
    outline.corners.push_back(
        {radius * std::cos(kgeTurn * i / sides), radius * std::sin(kgeTurn * i / sides)});
  return outline;
}

// An arc that touches the sides where it ends.
Outline horns(Dice& dice) {
  const double size = dice.whole(5, 20);
  // The arc is centered at (size, size) and bends in towards the origin. It meets both sides at an
  // angle of zero, which leaves two cusps.
  return {{{0, 0}, {size, 0, -std::tan(kgeTurn / 16)}, {0, size}}, true, size};
}

// Turned, mirrored and moved, to 3 decimals or more.
void place(Corners& corners, Dice& dice) {
  const double angle = dice.whole(0, 1) * dice.between(0, kgeTurn), unit = std::pow(10, -dice.whole(3, 7));
  const double mirror = dice.whole(0, 1) ? 1 : -1;
  // One outline in four is moved far from the origin, where doubles have fewer digits left for the
  // fraction.
  const KyGeVector2d shift = KyGeVector2d(5e5, 4e6) * (dice.whole(0, 3) == 0) + KyGeVector2d(3.3, 7.7);
  for (Corner& corner : corners) {
    const KyGeVector2d moved = KyGeVector2d(corner.x, corner.y * mirror).rotateBy(angle) + shift;
    // Mirroring turns the arcs the other way, so the bulge changes its sign. The rounding also
    // leaves fillets that no longer touch their sides exactly.
    corner = {std::round(moved.x / unit) * unit, std::round(moved.y / unit) * unit, corner.bulge * mirror};
  }
}

// A few vertices get one or two more beside them, before or after.
void doubleVertices(Outline& outline, Dice& dice, double farthest) {
  Corners doubled;
  for (const Corner& corner : outline.corners) {
    // The whole-number division gives 1 only for 4 and 5, so about a third of the vertices get
    // copies.
    for (int copies = dice.whole(0, 5) / 4 * dice.whole(1, 2); copies > 0; --copies) {
      const KyGeVector2d aside =
          KyGeVector2d(farthest * std::pow(10, dice.between(-3, 0)), 0).rotateBy(dice.between(0, kgeTurn));
      // The copy goes in before the vertex and has no bulge, so an arc that starts at the vertex
      // keeps its start and its bulge.
      doubled.push_back({corner.x + aside.x, corner.y + aside.y});
    }
    doubled.push_back(corner);
  }
  // A closed outline may then begin anywhere, also in the middle of a doubled vertex. An open one
  // must keep its ends.
  if (outline.isClosed)
    std::rotate(doubled.begin(), doubled.begin() + dice.whole(0, doubled.size() - 1), doubled.end());
  outline.corners = doubled;
}

// The sharp corners that stick out on the side of the offset. Where they cover it, nothing is to be seen.
class Spikes {
 public:
  Spikes(const std::vector<TrueSegment>& source, bool isClosed, double side, double distance)
      : side_(side), distance_(distance) {
    // In an open outline the last segment has no next one, so the loop stops one earlier.
    for (size_t i = 0; i + !isClosed < source.size(); ++i) {
      const TrueSegment &a = source[i], &b = source[(i + 1) % source.size()];
      // The direction at the end of an arc is that of its chord turned by half the sweep, and at
      // the start of one it is turned back by half.
      const KyGeVector2d in = (a.end - a.start).normal().rotateBy(a.sweep() / 2);
      const KyGeVector2d out = (b.end - b.start).normal().rotateBy(-b.sweep() / 2);
      // With side 1, the left, a right turn has its outer angle on the offset's side. Only such
      // corners are kept.
      if (side * in.crossProduct(out) < 0) corners_.push_back({a.end, in, out});
    }
  }
  // Tells whether a point lies in the area between the two offset lines and the perpendiculars at
  // a corner. For a right angle at (0, 0) with in (1, 0), out (0, -1), side 1 and distance 1 this
  // is the square up to (1, 1), whose tip is 1.414 away from the corner.
  bool hold(const KyGePoint2d& point) const {
    const double tolerance = 0.002 * distance_ + 0.001, most = distance_ + tolerance;
    return std::any_of(corners_.begin(), corners_.end(), [&](const SharpCorner& corner) {
      const KyGeVector2d seen = point - corner.at;
      return side_ * corner.in.crossProduct(seen) <= most && side_ * corner.out.crossProduct(seen) <= most &&
             seen.dotProduct(corner.in) >= -tolerance && seen.dotProduct(corner.out) <= tolerance;
    });
  }

 private:
  struct SharpCorner {
    KyGePoint2d at;
    KyGeVector2d in, out;
  };
  const double side_, distance_;
  std::vector<SharpCorner> corners_;
};

// A unit vector to the left of the segment at the given part of its length. On an arc the
// perpendicular of the chord is turned by up to half the sweep to either side.
KyGeVector2d leftOf(const TrueSegment& segment, double part) {
  return (segment.end - segment.start).normal().perpVector().rotateBy((part - 0.5) * segment.sweep());
}

// Leaves out the tiny steps of doubled vertices. The copies lie at most 0.004 from their vertex,
// so a step between two of them is at most 0.008 long, well below the limit of 0.02.
std::vector<TrueSegment> longSegments(const Outline& outline) {
  std::vector<TrueSegment> segments = trueSegments(*polylineOf(outline.corners, outline.isClosed));
  std::erase_if(segments,
                [](const TrueSegment& segment) { return segment.start.distanceTo(segment.end) < 0.02; });
  return segments;
}

TEST(PolylineOffset, RealOutlinesLoseNothing) {
  Dice dice(5);
  for (int round = 0; round < 3000; ++round) {
    constexpr Outline (*kMakers[])(Dice&) = {plate, road, plate, polygon, road, horns};
    Outline outline = kMakers[round % 6](dice);
    place(outline.corners, dice);
    // Half of the rounds use the very distance at which fillets shrink to a point. The others take
    // 0.1 to 10, spread evenly over the exponent.
    const double distance = dice.whole(0, 1) ? outline.radius : std::pow(10, dice.between(-1, 1));
    const double side = dice.whole(0, 1) ? 1 : -1;
    // Taken before the vertices are doubled, so that the small steps add no corners of their own.
    const Spikes spikes(longSegments(outline), outline.isClosed, side, distance);
    if (dice.whole(0, 1)) doubleVertices(outline, dice, 0.4 * std::min(0.01, 5e-4 * distance));
    SCOPED_TRACE(testing::Message() << "round " << round << ", distance " << distance * side);

    const auto source = polylineOf(outline.corners, outline.isClosed);
    const std::vector<TrueSegment> all = trueSegments(*source), clean = longSegments(outline);
    const TrueSegment& first = clean.front();
    MadeCurves made;
    // The point only has to tell the side, so it lies a thousandth off the middle of the first
    // long segment.
    source->getOffsetCurvesEx(distance, made.curves, first.at(0.5) + leftOf(first, 0.5) * (0.001 * side));
    std::vector<TrueSegment> found;
    for (int32_t i = 0; i < made.curves.length(); ++i) {
      for (const TrueSegment& segment : trueSegments(made.at<KyDbPolyline>(i))) found.push_back(segment);
    }

    // Wherever there is still room after it.
    const double behind = 1.002 * distance + 0.002;
    for (const TrueSegment& segment : clean) {
      for (const double part : {0.01, 0.2, 0.5, 0.8, 0.99}) {
        const KyGePoint2d from = segment.at(part), point = from + leftOf(segment, part) * (side * distance);
        // Where another part of the source is nearer than this to a point slightly beyond the
        // offset, the offset may rightly be cut away, so nothing is expected there. The factor
        // keeps the segment's own distance from counting as nearer through rounding.
        if (trueDistance(all, from + leftOf(segment, part) * (side * behind)) < behind * (1 - 1e-7)) continue;
        if (!spikes.hold(point)) {
          EXPECT_LE(trueDistance(found, point), 0.002 * distance + 0.001);
        }
      }
    }
    // The other way round: nothing of the offset may come too near to the source, and outside the
    // spikes nothing may stray too far from it.
    for (const TrueSegment& segment : found) {
      for (const double part : {0.0, 0.1, 0.5, 0.9}) {
        const KyGePoint2d point = segment.at(part);
        EXPECT_GE(trueDistance(all, point), 0.999 * distance);
        if (!spikes.hold(point)) {
          EXPECT_LE(trueDistance(all, point), behind);
        }
      }
    }
    // One broken round is enough to look into, and the later ones would only bury its messages.
    if (HasFailure()) break;
  }
}

// Each by the area or the length of its one outline.
TEST(PolylineOffset, DoubledVerticesFilletsAndCusps) {
  const Corners box{{0, 0}, {100, 0}, {100, 50}, {0, 50}},
      horns{{0, 0}, {10, 0, -std::tan(kgeTurn / 16)}, {0, 10}};
  // Returns 0 when there isn't exactly one outline, so the comparison of the caller fails as well
  // instead of reading a curve that doesn't exist.
  const auto onlyOutline = [](const Corners& corners, bool isClosed, double distance, const KyGePoint2d& side,
                              const auto& measure) {
    MadeCurves made;
    EXPECT_EQ(polylineOf(corners, isClosed)->getOffsetCurvesEx(distance, made.curves, side), Kyad::eOk);
    EXPECT_EQ(made.curves.length(), 1);
    return made.curves.length() == 1 ? measure(made.at(0)) : 0;
  };
  const auto areaOf = [](const KyDbCurve& curve) {
    double area = 0;
    curve.getArea(area);
    return area;
  };
  // The box gets a last vertex 1e-5 away from its first, in steps of 15 degrees all round, so the
  // tiny closing side points in each of these directions once.
  for (int direction = 0; direction < 24; ++direction) {
    SCOPED_TRACE(direction);
    const KyGeVector2d aside = KyGeVector2d(1e-5, 0).rotateBy(kgeTurn * direction / 24);
    Corners doubled = box;
    doubled.push_back({aside.x, aside.y});
    // The corners stay sharp: 110 * 60 = 6600 outside. Rounded ones would take off about 21, far
    // more than the tolerance.
    EXPECT_NEAR(onlyOutline(doubled, true, 5, {50, -9}, areaOf), 110 * 60, 0.01);
    EXPECT_NEAR(onlyOutline(doubled, true, 5, {50, 9}, areaOf), 90 * 40, 0.01);
  }
  // Some more steps to and fro at a corner.
  Corners strayed = box;
  // Both new vertices lie about 0.05 from the corner (100, 0). They shift the sides beside it a
  // little, so this area has a wider tolerance.
  strayed.insert(strayed.begin() + 1, {{100.0165, -0.0487}, {99.9803, 0.0467}});
  EXPECT_NEAR(onlyOutline(strayed, true, 5, {50, -9}, areaOf), 110 * 60, 10);
  // Closed by hand: the last side crosses the first.
  Corners crossed = box;
  crossed.push_back({4, -9});
  EXPECT_NEAR(onlyOutline(crossed, true, 20, {50, 59}, areaOf), 12708.354, 0.01);
  const Corners steep{{0, 0}, {13.1, 0}, {13.1, 12.8}, {0, 12.8}, {0.5, -1.94}};
  EXPECT_NEAR(onlyOutline(steep, true, 3, {6, 2}, areaOf), 46.792, 0.01);

  const double fillet = std::tan(kgeTurn / 16);
  const Corners notched{{0, 40, -fillet}, {40, 0},         {50, 0},   {50, 3},   {53, 3},
                        {53, 0},          {63, 0, fillet}, {103, 40}, {103, 90}, {0, 90}};
  EXPECT_NEAR(onlyOutline(notched, true, 28, {51, 60}, areaOf), 827.3525, 0.01);

  const Corners road{{0, 0}, {49.738141, 0, 0.013091}, {50.261499, 0.013705}, {99.931477, 2.616798}};
  // The arc turns by 4 * atan(0.013091) = 0.0524 with a radius of 10, which is also the distance,
  // so it shrinks to a point. Of the length of 100 this takes 10 * 0.0524, which leaves 99.48.
  EXPECT_NEAR(onlyOutline(road, false, 10, {1, 1}, wholeLength), 99.48, 0.01);
  // The square from (-1, -1) to (10, 10) has 121. The arc, now of radius 9, takes 63.62 off, and
  // half circles of radius 1 round the two cusps add 3.14: 60.52.
  EXPECT_NEAR(onlyOutline(horns, true, 1, {15, 10}, areaOf), 60.52, 0.01);
  // A wall that ends in a small curve of equal steps.
  Corners curled{{-500, 0}};
  for (int i = 0; i <= 9; ++i) {
    const double angle = kgeTurn / 36 * i;
    curled.push_back(
        {std::round(2000 * std::sin(angle)) / 1000, std::round(2000 * (1 - std::cos(angle))) / 1000});
  }
  // The wall has 500 and the nine steps 3.14. The sharp outer corners, one of 5 degrees and eight
  // of 10, add 200 * (tan 2.5° + 8 * tan 5°) = 148.7, together 651.9.
  EXPECT_NEAR(onlyOutline(curled, false, 100, {-250, -1}, wholeLength), 651.9, 1);
  // The bulge of -20 makes an arc of nearly a full circle, 348 degrees, and 1e-9 one that is all
  // but straight.
  const Corners flat{{1, 0.02, -20}, {-1.3, 2.24, 1}, {-1.33, 2.26, 1e-9}, {-1.96, 6.68, 1}};
  // The area isn't compared. What counts is that the call succeeds with a single outline, which
  // onlyOutline checks.
  onlyOutline(flat, true, 3, {70, -72}, areaOf);

  // A circle of an arc and many short steps.
  Corners circle;
  for (int i = 0; i <= 200; ++i)
    circle.push_back({10 * std::cos(kgeTurn * i / 3600), 10 * std::sin(kgeTurn * i / 3600)});
  // The short steps of 0.1 degrees cover the first 20, and the closing arc the other 340, which is
  // 17 / 18 of a turn.
  circle.back().bulge = std::tan(kgeTurn / 4 * 17 / 18);
  for (const double distance : {0.5, 5.0}) {
    const double inner = 10 - distance, outer = 10 + distance;
    EXPECT_NEAR(onlyOutline(circle, true, distance, {0, 0}, areaOf), kgeTurn / 2 * inner * inner, 0.01);
    EXPECT_NEAR(onlyOutline(circle, true, distance, {20, 0}, areaOf), kgeTurn / 2 * outer * outer, 0.01);
  }

  // Of a wheel with four teeth the arcs between them are left, which run on nearly the same circle.
  Corners wheel;
  const double bulge = -std::tan(kgeTurn / 32);
  for (int tooth = 0; tooth < 4; ++tooth) {
    for (const Corner& corner : {Corner{19.217332, -5.540229, bulge},
                                 {9.671172, -17.50624},
                                 {10.616904, -19.218152, bulge},
                                 {-6.082001, -21.096571}}) {
      const KyGeVector2d turned = KyGeVector2d(corner.x, corner.y).rotateBy(-kgeTurn / 4 * tooth);
      wheel.push_back({turned.x, turned.y, corner.bulge});
    }
  }
  // The arcs between the teeth have a radius of 20 and the teeth reach out to 21.96. What is
  // expected is a plain circle of 20 - 7 = 13.
  EXPECT_NEAR(onlyOutline(wheel, true, 7, {0, 0}, areaOf), kgeTurn / 2 * 13 * 13, 0.01);
}

// All its curves run through the middle.
TEST(PolylineOffset, ManySidesByTheRadiusVanishAtOnce) {
  Corners corners;
  for (int i = 0; i < 1000; ++i)
    corners.push_back({10 * std::cos(kgeTurn * i / 1000), 10 * std::sin(kgeTurn * i / 1000)});
  const std::clock_t start = std::clock();
  MadeCurves made;
  // The sides are 9.99995 from the middle, slightly less than the distance, so nothing is left
  // inside.
  EXPECT_EQ(polylineOf(corners, true)->getOffsetCurvesEx(10, made.curves, {0.1, 0.1, 0}),
            Kyad::eInvalidInput);
  // clock() counts processor time, so waiting for other programs hardly matters.
  EXPECT_LT(std::clock() - start, 5 * CLOCKS_PER_SEC);
}

// By half its pitch all its turns meet.
TEST(PolylineOffset, CoilsAreOffsetMidwayAtOnce) {
  Corners coil;
  // Half circles that swing between the two sides of the x axis: -100, 105, -110, 115 and so on.
  // On each side the turns are 10 apart.
  for (int i = 0; i <= 160; ++i) coil.push_back({(i % 2 ? 1 : -1) * (100 + 5.0 * i), 0, 1});
  const std::clock_t start = std::clock();
  MadeCurves made;
  EXPECT_EQ(polylineOf(coil, false)->getOffsetCurvesEx(5, made.curves, {0, 0, 0}), Kyad::eOk);
  EXPECT_EQ(made.curves.length(), 1);
  EXPECT_LT(std::clock() - start, 5 * CLOCKS_PER_SEC);
}

TEST(PolylineOffset, HugeArcsTakeFewChords) {
  Corners corners;
  // Each arc has a chord of 10000 and a radius of 6250, while the distance is only 0.1. Chords as
  // fine as the distance asks for would be very many.
  for (int i = 0; i <= 300; ++i) corners.push_back({1e4 * i, 0, i % 2 ? 0.5 : -0.5});
  const std::clock_t start = std::clock();
  MadeCurves made;
  EXPECT_EQ(polylineOf(corners, false)->getOffsetCurvesEx(0.1, made.curves, {5000, 9000, 0}), Kyad::eOk);
  EXPECT_EQ(made.curves.length(), 1);
  EXPECT_LT(std::clock() - start, 5 * CLOCKS_PER_SEC);
}

// With corners and without, by a distance that is small or large for them.
TEST(SplineOffset, KeepsItsDistanceToAHundredth) {
  installEntityGeometry();
  const auto straight = std::make_unique<KyDbSpline>(), square = std::make_unique<KyDbSpline>();
  // Of degree 1, so the spline is two straight lines with a corner at (10, 0).
  straight->setNurbsData(1, false, false, false, {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}}, {0, 0, 1, 2, 2},
                         KyArray<double>());
  square->setFitData({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}}, 3, 1e-9, {}, {}, false, true);
  Corners waves;
  for (int i = 0; i < 100; ++i) waves.push_back({double(i), 3 * std::sin(0.7 * i)});
  const auto wave = splineThrough(waves);
  const auto hairpins = splineThrough({{5, -1}, {9, -8}, {3, 6}, {9, -5}});
  const struct {
    const KyDbSpline& spline;
    double distance;
    KyGePoint2d side;
  } cases[] = {{*straight, 1, {5, 1}},
               {*square, 1, {5, 5}},
               {*square, 1, {5, -50}},
               {*wave, 0.1, {0, 0.1}},
               {*hairpins, 1, {6, -1}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    MadeCurves made;
    ASSERT_EQ(c.spline.getOffsetCurvesEx(c.distance, made.curves, c.side), Kyad::eOk);
    ASSERT_EQ(made.curves.length(), 1);
    for (const KyGePoint2d& point : pointsAlong(made.at(0), 1000)) {
      KyGePoint3d closest;
      ASSERT_EQ(c.spline.getClosestPointTo(point, closest), Kyad::eOk);
      // Measures from the offset back to the spline. Together with the single curve asked for
      // above, this finds parts that are too near or too far.
      ASSERT_NEAR(closest.distanceTo(point), c.distance, 0.01 * c.distance);
    }
  }
}

// It ends where it began, but in another direction.
TEST(SplineOffset, ClosesWithItsSpline) {
  Corners cam;
  for (int i = 0; i <= 60; ++i) {
    // The remainder makes the last point exactly the same as the first, without a rounding
    // difference between an angle of 0 and a full turn.
    const double angle = kgeTurn * (i % 60) / 60,
                 radius = 40 + 10 * std::cos(angle) + 2 * std::sin(2 * angle);
    cam.push_back({radius * std::cos(angle), radius * std::sin(angle)});
  }
  const auto spline = splineThrough(cam);
  for (const KyGePoint2d& side : {KyGePoint2d(0, 0), KyGePoint2d(99, 0)}) {
    MadeCurves made;
    ASSERT_EQ(spline->getOffsetCurvesEx(5, made.curves, side), Kyad::eOk);
    ASSERT_EQ(made.curves.length(), 1);
    KyGePoint3d start, end;
    made.at(0).getStartPoint(start);
    made.at(0).getEndPoint(end);
    EXPECT_LE(start.distanceTo(end), 1e-6);
  }
}

// With a corner where it closes, so that its chords are what moves.
TEST(SplineOffset, PointsCloseToTheCurveTellItsSide) {
  Corners corners;
  for (int i = 0; i <= 12; ++i)
    corners.push_back({10 * std::cos(kgeTurn * (i % 12) / 12), 10 * std::sin(kgeTurn * (i % 12) / 12)});
  const auto ring = splineThrough(corners);
  for (const KyGePoint2d& point : pointsAlong(*ring, 100)) {
    for (const double side : {-1.0, 1.0}) {
      MadeCurves made;
      // Just 1e-4 from the curve, once towards the middle and once away from it.
      const KyGePoint2d close = point + (point - KyGePoint2d()).normal() * (side * 1e-4);
      ASSERT_EQ(ring->getOffsetCurvesEx(1, made.curves, close), Kyad::eOk);
      KyGePoint3d start;
      made.at(0).getStartPoint(start);
      // The offset starts about 9 or 11 from the middle, so a tolerance of 0.5 can't confuse the
      // two sides.
      ASSERT_NEAR(start.distanceTo({}), 10 + side, 0.5);
    }
  }
}

}  // namespace
