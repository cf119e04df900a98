/*
 * Makes random closed outlines, offsets them with getOffsetCurvesEx and holds the result against
 * what Clipper makes of the same outline. The makers fill an Outline with corners, a distance and
 * a direction. From these, judge() compares the total area and the number of outlines, and samples
 * the distance to the source. The first curve of an offset then goes through judge() again as a
 * source of its own.
 */
#include <polyclipping/clipper.hpp>

#include "entities/polylines.h"

// Offsets of closed outlines as people draw, trace and export them. A clipping library tells what they should
// be.

namespace {

using ClipperLib::Paths;

struct Outline {
  Corners corners;
  double distance;
  bool isInwards;

  void addPolar(double radius, double angle) {
    corners.push_back({radius * std::cos(angle), radius * std::sin(angle)});
  }
  // An arc as chords, without its last point.
  void addChords(const KyGePoint2d& center, double radius, double from, double to, int count) {
    for (int i = 0; i < count; ++i) {
      const double angle = std::lerp(from, to, double(i) / count);
      corners.push_back({center.x + radius * std::cos(angle), center.y + radius * std::sin(angle)});
    }
  }
  // Snaps the corners to a decimal grid: with 2 decimals the unit is 0.01, and 1.237 becomes 1.24.
  void round(int decimals) {
    const double unit = std::pow(10, -decimals);
    for (Corner& corner : corners)
      corner = {std::round(corner.x / unit) * unit, std::round(corner.y / unit) * unit};
  }
};

// Spreads values over orders of magnitude: exponents from 1 to 2.7 give 10 to about 500.
double power(Dice& dice, double low, double high) { return std::pow(10, dice.between(low, high)); }

// With one vertex more, 0.05 to 5 beside one of its corners.
Outline rectangle(Dice& dice, size_t place) {
  const double width = dice.between(3000, 20000), height = dice.between(3000, 20000);
  Outline outline{
      {{0, 0}, {width, 0}, {width, height}, {0, height}}, power(dice, 1, 2.7), dice.whole(0, 1) == 0};
  // A copy, because the insertion may move the corners. Place 4 wraps round to corner 0, while the
  // new vertex goes behind the last corner.
  const Corner at = outline.corners[place % 4];
  const KyGeVector2d aside = KyGeVector2d(power(dice, -1.3, 0.7), 0).rotateBy(dice.between(0, kgeTurn));
  outline.corners.insert(outline.corners.begin() + place, {at.x + aside.x, at.y + aside.y});
  outline.round(3);
  return outline;
}
Outline closedByHand(Dice& dice) { return rectangle(dice, 4); }
Outline withStrayVertex(Dice& dice) { return rectangle(dice, dice.whole(0, 3)); }

Outline star(Dice& dice) {
  const int teeth = dice.whole(10, 300);
  // No tip is so sharp that its corner would be rounded.
  const double radius = dice.between(20, 60), tooth = radius * dice.between(1, 12) / (teeth + 12);
  // Either 0, for a regular star, or 0.1, which makes notches up to 30 % shallower and shifts
  // vertices by up to a tenth of their spacing.
  const double rough = dice.whole(0, 1) * 0.1;
  Outline outline{{}, 0, dice.whole(0, 2) > 0};
  for (int i = 0; i < 2 * teeth; ++i)
    outline.addPolar(radius - i % 2 * tooth * (1 - dice.between(0, 3 * rough)),
                     kgeTurn / 2 * (i + dice.between(-rough, rough)) / teeth);
  // Inwards, the distance stays below the radius of the notches, so that something is left in the
  // middle.
  outline.distance = outline.isInwards ? (radius - tooth) * dice.between(0.05, 0.9) : dice.between(1, 90);
  outline.round(dice.whole(3, 9));
  return outline;
}

Outline gear(Dice& dice) {
  const int teeth = dice.whole(10, 300);
  const double radius = dice.between(40, 60), tooth = radius * dice.between(0.02, 0.3),
               step = kgeTurn / teeth, land = dice.between(0.2, 0.7);
  Outline outline{{}, 0, dice.whole(0, 2) > 0};
  for (int i = 0; i < teeth; ++i) {
    // Two corners at the tip, two at the root. As land is at most 0.7, the fractions 0, land, land
    // + 0.02 and 0.98 keep rising and the outline does not turn back.
    outline.addPolar(radius, i * step);
    outline.addPolar(radius, (i + land) * step);
    outline.addPolar(radius - tooth, (i + land + 0.02) * step);
    outline.addPolar(radius - tooth, (i + 0.98) * step);
  }
  outline.distance =
      outline.isInwards ? std::min(tooth * dice.between(1, 4), 0.95 * (radius - tooth)) : dice.between(1, 90);
  outline.round(dice.whole(2, 9));
  return outline;
}

// A circle, or a rectangle with rounded corners.
Outline chords(Dice& dice) {
  // A width of 0 puts the four centres on one spot, which makes a circle. Otherwise they span a
  // rectangle twice as high as wide.
  const double radius = dice.between(5, 100), width = dice.whole(0, 2) * radius, quarter = kgeTurn / 4;
  const int count = dice.whole(25, 500);
  // The distance comes close to the radius, where the rounded parts shrink to almost nothing. For
  // a circle it stops at 0.995, as a full radius would leave nothing.
  Outline outline{{}, radius * dice.between(0.9, width > 0 ? 1 : 0.995), true};
  const KyGePoint2d centers[] = {{width, 2 * width}, {0, 2 * width}, {0, 0}, {width, 0}};
  for (int i = 0; i < 4; ++i) outline.addChords(centers[i], radius, i * quarter, (i + 1) * quarter, count);
  outline.round(dice.whole(2, 6));
  return outline;
}

// Along the borders of the pixels of a blob, which may be noisy: then they touch each other.
Outline traced(Dice& dice) {
  const double radius = dice.whole(5, 50), waves = dice.whole(2, 6), depth = dice.between(0, 0.3),
               noise = dice.whole(0, 1) * dice.between(0, 0.2);
  // Depends on the position alone, so a pixel gives the same answer whenever the tracing comes
  // back to it.
  const auto isFilled = [=](double x, double y) {
    return std::hypot(x, y) < radius * (1 + depth * std::sin(waves * std::atan2(y, x)) +
                                        noise * std::sin(1e4 * std::sin(12 * x + 78 * y)));
  };
  Outline outline{{}, std::ceil(radius * power(dice, -2, 1)), dice.whole(0, 2) > 0};
  KyGePoint2d at;
  while (isFilled(at.x + 0.5, 0.5)) ++at.x;
  const KyGePoint2d start = at;
  KyGeVector2d ahead(0, 1);  // with the blob on the left
  do {
    at += ahead;
    // The centres of the two pixels ahead: at (5, 1), going up, they are (4.5, 1.5) and (5.5,
    // 1.5).
    const KyGePoint2d left = at + (ahead + ahead.perpVector()) / 2, right = left - ahead.perpVector();
    const bool isLeft = isFilled(left.x, left.y), isRight = isFilled(right.x, right.y);
    // Straight on, so no corner is needed. The loop's end test still runs after continue.
    if (isLeft && !isRight) continue;
    outline.corners.push_back({at.x, at.y});
    // Turns right if both pixels are filled, and left if the left one is empty, whatever the right
    // one is. Pixels that meet only at a corner thus count as apart, and the path may pass that
    // corner twice.
    ahead = ahead.perpVector() * (isLeft ? -1 : 1);
  } while (at.distanceTo(start) > 0);
  return outline;
}

// Clipper works on integers, so a length of 1 becomes 100000 steps. Areas have to be divided by
// this twice.
constexpr double kGrid = 1e5;

// In whole numbers, with chords for arcs.
ClipperLib::Path gridPathOf(const std::vector<TrueSegment>& segments) {
  ClipperLib::Path path;
  for (const TrueSegment& segment : segments) {
    // A straight segment has no sweep and gives only its start. A quarter circle gives 158 + 1 =
    // 159 points, without its end, which the next segment brings.
    const int count = std::ceil(std::abs(segment.sweep()) / 0.01) + 1;
    for (int i = 0; i < count; ++i) {
      const KyGePoint2d point = segment.at(double(i) / count);
      path.emplace_back(std::llround(point.x * kGrid), std::llround(point.y * kGrid));
    }
  }
  return path;
}

// All that is as far inside or outside. The corners of the offset are as sharp as the engine's.
Paths expectedOffset(const ClipperLib::Path& outline, double distance, bool isInwards) {
  Paths clean, offset;
  // Resolves crossings of the outline with itself, so that the offset starts from simple polygons.
  ClipperLib::SimplifyPolygon(outline, clean, ClipperLib::pftNonZero);
  ClipperLib::ClipperOffset maker(10, 1e-4 * distance * kGrid);
  maker.AddPaths(clean, ClipperLib::jtMiter, ClipperLib::etClosedPolygon);
  // What only touches counts as apart.
  maker.Execute(offset, (isInwards ? -1 : 1) * 1.00003 * distance * kGrid);
  return offset;
}

// Holes have areas of the opposite sign: they lower the sum, but count as outlines like the
// others.
struct Sum {
  double area = 0;
  int count = 0;  // of all but specks
  void add(double outline, double speck) {
    area += outline;
    count += std::abs(outline) > speck;
  }
};

void judge(const KyDbPolyline& source, double distance, bool isInwards, double tolerance, MadeCurves& made) {
  const std::vector<TrueSegment> segments = trueSegments(source);
  const ClipperLib::Path path = gridPathOf(segments);
  // Nearly equal lengths do not replace each other, so rounding has no say in which of several
  // equal sides is taken.
  const auto longest = std::max_element(
      segments.begin(), segments.end(),
      [](const TrueSegment& a, const TrueSegment& b) { return a.length() < 0.999 * b.length(); });
  // Orientation is true for a counterclockwise path, which has its inside on the left. Positive
  // means left: counterclockwise inwards or clockwise outwards.
  const double side = ClipperLib::Orientation(path) == isInwards ? 1e-3 : -1e-3;
  // The point only tells the side. It lies beside the middle of the longest segment, by a
  // thousandth of the distance or of that segment's length, whichever is smaller.
  source.getOffsetCurvesEx(distance, made.curves,
                           longest->at(0.5) + (longest->end - longest->start).normal().perpVector() *
                                                  (side * std::min(distance, longest->length())));

  const double speck = 1e-3 * distance * distance;
  // The area may be off by a thin strip along this length. A square of side 100 at distance 10 has
  // 400 + 62.8, which allows 2e-3 * 10 * 462.8, about 9.3, besides the speck and the tolerance.
  double length = kgeTurn * distance;
  for (const TrueSegment& segment : segments) length += segment.length();
  Sum expected, found;
  for (const ClipperLib::Path& outline : expectedOffset(path, distance, isInwards))
    expected.add(ClipperLib::Area(outline) / kGrid / kGrid, speck);
  for (int32_t i = 0; i < made.curves.length(); ++i) {
    const std::vector<TrueSegment> outline = trueSegments(made.at<KyDbPolyline>(i));
    EXPECT_EQ(outline.front().start, outline.back().end);
    // The factor is 1 for a counterclockwise source and -1 for a clockwise one, which brings the
    // signs in line with Clipper's positive outer outlines.
    found.add(ClipperLib::Area(gridPathOf(outline)) / kGrid / kGrid * ((side > 0) == isInwards ? 1 : -1),
              speck);
    // Takes at most 20 samples: 100 segments give steps of 6 and 17 samples.
    for (size_t k = 0; k < outline.size(); k += outline.size() / 20 + 1)
      EXPECT_GE(trueDistance(segments, outline[k].at(0.03)), 0.999 * distance);
  }
  EXPECT_NEAR(found.area, expected.area, tolerance + speck + 2e-3 * distance * length);
  EXPECT_EQ(found.count, expected.count);
}

TEST(PolylineOffset, DrawnOutlinesHaveAllOfTheirOffset) {
  constexpr struct {
    const char* name;
    Outline (*make)(Dice&);
    double spareCorners;  // A corner with dirt at it may come out as another one.
  } kKinds[] = {{"closed by hand", closedByHand, 8},
                {"stray vertex", withStrayVertex, 8},
                {"star", star, 0},
                {"gear", gear, 0},
                {"chords", chords, 0},
                {"traced", traced, 0}};
  for (const auto& kind : kKinds) {
    for (int seed = 0; seed < 25; ++seed) {
      SCOPED_TRACE(testing::Message() << kind.name << ", seed " << seed);
      Dice dice(seed);
      const Outline outline = kind.make(dice);
      // The area at a corner goes with the square of the distance, so 8 spare corners at a
      // distance of 100 allow 80000.
      const double spare = kind.spareCorners * outline.distance * outline.distance;
      MadeCurves offset, ofOffset;
      judge(*polylineOf(outline.corners, true), outline.distance, outline.isInwards, spare, offset);
      // An offset may leave no curve, and then there is nothing to offset again.
      if (offset.curves.length() > 0)
        judge(offset.at<KyDbPolyline>(0), outline.distance * dice.between(0.1, 0.8), dice.whole(0, 2) > 0,
              spare, ofOffset);
    }
  }
}

}  // namespace
