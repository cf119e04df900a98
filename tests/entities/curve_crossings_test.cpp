/*
 * Checks the points that intersectWith finds against three kinds of truth: the same search done
 * segment by segment, points worked out by hand, and the crossings of fine chords. Random shapes
 * are repeated in settings of different place and size, with tolerances that follow the setting.
 * The tests collect points through crossings(), which also chooses what may be extended. Polylines
 * come first, then splines and ellipses.
 */
#include <numbers>

#include "entities/curves/arc.h"
#include "entities/curves/circle.h"
#include "entities/curves/ellipse.h"
#include "entities/curves/line.h"
#include "entities/curves/ray.h"
#include "entities/curves/xline.h"
#include "entities/polylines.h"
#include "geometry/figures/segments.h"

using std::numbers::pi;

namespace {

// The type says which curve may be extended: 0 neither, 1 a, 2 b, 3 both. The flags narrow this to
// single ends: 1 and 2 are the start and end of a, 4 and 8 those of b, so 15 permits all four.
QvPointArray crossings(const KyDbEntity& a, const KyDbEntity& b, int type = 0, int32_t flags = 15) {
  installEntityGeometry();
  QvPointArray points;
  a.intersectWith(&b, static_cast<KyDb::Intersect>(type), points, 0, 0, flags);
  return points;
}

// The lines and arcs that two polylines explode into, each with each; no two that follow each other in one.
std::vector<std::vector<KyGePoint2d>> crossingsOfEachPair(const KyDbPolyline& a, const KyDbPolyline& b) {
  MadeCurves first, second;
  a.explode(first.curves);
  b.explode(second.curves);
  const std::vector<TrueSegment> segments = trueSegments(a);
  std::vector<std::vector<KyGePoint2d>> pairs;
  for (int32_t i = 0; i < first.curves.length(); ++i) {
    for (int32_t k = 0; k < second.curves.length(); ++k) {
      // A pair without points gets an empty list too, which keeps the order of i, then k.
      pairs.emplace_back();
      for (const KyGePoint3d& found : crossings(first.at(i), second.at(k))) {
        const KyGePoint2d point = found.convertXYPlanar2d();
        // Where a polyline meets itself, joints are no crossings, so points within 1e-6 * (1 +
        // length) of an end of segment i are dropped; for a length of 9 that is 1e-5. A real
        // crossing stays twice, as (i, k) and as (k, i).
        const double toEnd = std::min(point.distanceTo(segments[i].start), point.distanceTo(segments[i].end));
        if (&a != &b || (i != k && toEnd > 1e-6 * (1 + segments[i].length()))) pairs.back().push_back(point);
      }
    }
  }
  return pairs;
}

TEST(PolylineCrossings, AreThoseOfAllPairsOfSegmentsInTheirOrder) {
  Dice dice(5);
  for (const Setting& setting : kSettings) {
    const auto a = polylineOf(dice.tangle(25), false, setting),
               b = polylineOf(dice.tangle(20), true, setting);
    for (const KyDbPolyline* other : {b.get(), a.get()}) {
      const QvPointArray points = crossings(*a, *other);
      const KyGePoint3d* next = points.begin();
      for (const std::vector<KyGePoint2d>& pair : crossingsOfEachPair(*a, *other)) {
        // Has to stop the test: is_permutation and the step below would otherwise run past the end
        // of the points.
        ASSERT_LE(pair.size(), points.end() - next) << setting;
        const auto isNear = [&](const KyGePoint3d& p, const KyGePoint3d& q) {
          return p.distanceTo(q) <= 10 * setting.tolerance();
        };
        const std::vector<KyGePoint3d> expected(pair.begin(), pair.end());
        // The points of one pair may come in any order, but the pairs must follow each other as
        // listed.
        ASSERT_TRUE(std::is_permutation(expected.begin(), expected.end(), next, isNear)) << setting;
        next += pair.size();
      }
      EXPECT_EQ(next, points.end()) << setting;
      EXPECT_GT(points.length(), 50);
    }
  }
}

// An extended line or arc looks only at some of the sides.
TEST(PolylineCrossings, OfExtendedCurvesAreThoseOfAllSides) {
  Dice dice(8);
  for (const Setting& setting : kSettings) {
    const auto outline = polylineOf(dice.star(200), true, setting);
    MadeCurves sides;
    outline->explode(sides.curves);
    for (int i = 0; i < 50; ++i) {
      const KyGePoint2d from = setting.at(dice.between(-9, 9), 3 + i),
                        to = setting.at(dice.between(-0.3, 0.3), dice.between(-0.3, 0.3));
      // Covers the first tenth of the way to a point near the centre of the setting, and its
      // extension does the rest. The arc is centred on the same start, with the radius that leads
      // it through that point.
      const KyDbLine line(from, from + (to - from) / 10);
      const KyDbArc arc(from, from.distanceTo(to), 0, 0.1);
      for (const KyDbCurve* curve : std::initializer_list<const KyDbCurve*>{&line, &arc}) {
        int32_t expected = 0;
        for (int32_t k = 0; k < sides.curves.length(); ++k)
          expected += crossings(sides.at(k), *curve, KyDb::kExtendOther).length();
        EXPECT_EQ(crossings(*outline, *curve, KyDb::kExtendOther).length(), expected) << setting << ", " << i;
        // A curve led through the inside of a closed outline has to cross it at least twice.
        EXPECT_GT(expected, 1);
      }
    }
  }
}

TEST(PolylineCrossings, SmoothJointsAreNone) {
  // A bulge is the tangent of a quarter of the sweep, so tan(pi / 8) turns by pi / 2 and 1 by pi.
  // The outline leaves (3, 0) along X, climbs to (5, 2), bends back along X at (6, 3) and closes
  // with half circles that end at (6, 9) and (0, 0). Neighbours thus share a tangent at each
  // joint.
  const double quarter = std::tan(pi / 8);
  for (const Setting& setting : kSettings) {
    const auto outline =
        polylineOf({{0, 0}, {3, 0, quarter}, {5, 2, -quarter}, {6, 3, 1}, {6, 9}, {0, 9, 1}}, true, setting);
    outline->transformBy(KyGeMatrix3d::rotation(1, KyGeVector3d::kZAxis, setting.place));
    EXPECT_TRUE(areAt(crossings(*outline, *outline), {})) << setting;
  }
}

TEST(PolylineCrossings, OnlyEndsAreExtended) {
  // The open one ends going upwards, so its extension follows the line x = 2 above (2, 2). The
  // closed one has no end to extend.
  const auto open = polylineOf({{0, 0}, {2, 0}, {2, 2}}, false),
             closed = polylineOf({{0, 0}, {2, 0}, {2, 2}}, true);
  // The bulge of 1 ends hook in a half circle about (1, 0), through (1, -1); extended, it comes
  // round through (1, 1). In flat, a bulge of 1e-6 over a chord of 10 sinks the middle by 1e-6 *
  // 10 / 2 = 5e-6.
  const auto hook = polylineOf({{-4, 0}, {0, 0, 1}, {2, 0}}, false),
             flat = polylineOf({{0, 0, 1e-6}, {10, 0}}, false);
  const auto roof = polylineOf({{5, 9}, {5, 3}, {4, 3}}, false);
  const KyDbLine above({1, 3, 0}, {3, 3, 0}), aside({4, 1, 0}, {3, 1, 0}), corner({1, 1, 0}, {3, -1, 0});
  // overFlat begins at -2e-6, above the sunken middle of flat, and misses it, while underFlat
  // comes from below and has crossed it by then. With a straight chord in place of the arc, both
  // results would turn round.
  const KyDbLine over({1, 0.5, 0}, {1, 3, 0}), beyondFlat({10.1, -1, 0}, {10.1, 1, 0}),
      acrossFlat({5, -1, 0}, {5, 1, 0}), overFlat({5, -2e-6, 0}, {5, 1, 0}),
      underFlat({5, -1, 0}, {5, -2e-6, 0});
  const KyDbCircle around({2, -1}, 1), high({2, 5}, 1);
  const KyDbArc upper(KyGePoint2d(1, 0), 0.5, 1, 2);
  const KyDbEllipse ellipse({2, 5, 0}, KyGeVector3d::kZAxis, {2, 0, 0}, 0.5);
  // Just the right part of the ellipse, which reaches x = 10.1, a little past the end of flat.
  const KyDbEllipse behindFlat({9.1, 0, 0}, KyGeVector3d::kZAxis, {1, 0, 0}, 0.5, -1, 1);
  const auto upright = splineThrough({{1, 0.5}, {1, 6}});
  KyDbRay ray;
  ray.setBasePoint({3, 5, 0}), ray.setUnitDir({1, 0, 0});
  KyDbXline xline;
  xline.setBasePoint({3, 5, 0}), xline.setUnitDir({1, 0, 0});
  // A crossing at the joint (2, 0) belongs to both segments and is expected twice, as with corner,
  // but the circle that touches there gives one point.
  const struct {
    const KyDbEntity &a, &b;
    int type;
    int32_t flags;
    std::vector<KyGePoint2d> points;
  } cases[] = {
      {*open, corner, 0, 15, {{2, 0}, {2, 0}}},
      {*open, around, 0, 15, {{2, 0}}},
      {*open, corner, 5, 15, {}},
      {*open, above, 0, 15, {}},
      {*open, above, 1, 1, {}},
      {*open, above, 1, 2, {{2, 3}}},
      {*closed, above, 1, 15, {}},
      {*open, aside, 2, 4, {}},
      {*open, aside, 2, 8, {{2, 1}}},
      {*open, high, 1, 2, {{2, 6}, {2, 4}}},
      {*open, upper, 2, 15, {{0.5, 0}, {1.5, 0}}},
      {*hook, over, 1, 1, {}},
      {*hook, over, 1, 2, {{1, 1}}},
      {*hook, over, 2, 4, {{1, -1}}},
      {*open, *roof, 1, 15, {}},
      {*open, *roof, 3, 2 | 8, {{2, 3}}},
      {*flat, beyondFlat, 0, 15, {}},
      {*flat, behindFlat, 0, 15, {}},
      {*flat, acrossFlat, 0, 15, {{5, -5e-6}}},
      {*flat, overFlat, 0, 15, {}},
      {*flat, underFlat, 0, 15, {{5, -5e-6}}},
      {*open, ellipse, 1, 1, {}},
      {*open, ellipse, 1, 2, {{2, 4}, {2, 6}}},
      {*closed, ellipse, 1, 15, {}},
      {*hook, *upright, 0, 15, {}},
      {*hook, *upright, 1, 15, {{1, 1}}},
      {ray, ellipse, 2, 15, {{4, 5}}},
      {ray, ellipse, 1, 15, {{0, 5}, {4, 5}}},
      {ray, *upright, 0, 15, {}},
      {ray, *upright, 1, 15, {{1, 5}}},
      {xline, ellipse, 0, 15, {{0, 5}, {4, 5}}},
      {xline, *upright, 0, 15, {{1, 5}}},
  };
  for (const auto& c : cases) {
    EXPECT_TRUE(areAt(crossings(c.a, c.b, c.type, c.flags), c.points, 1e-8)) << &c - cases;
    // Swapping the curves has to swap the extension as well: type 1 becomes 2, and flags 1 and 2
    // become 4 and 8. Only the number of points is compared, not their order.
    const int swapped = Qv::ReverseIntersectType(static_cast<KyDb::Intersect>(c.type));
    EXPECT_EQ(crossings(c.b, c.a, swapped, Qv::ReverseExtendDirection(c.flags)).length(), c.points.size())
        << &c - cases;
  }

  QvPointArray points;
  // A bare KyDbCurve is refused as input, whereas two curves that merely miss each other give eOk,
  // here with an array that already holds a point.
  const KyDbCurve unknown;
  EXPECT_EQ(open->intersectWith(&unknown, KyDb::kExtendNeither, points), Kyad::eInvalidInput);
  points.append({});
  EXPECT_EQ(open->intersectWith(&above, KyDb::kExtendNeither, points), Kyad::eOk);
}

// Of chords, in the setting's own units. Those of one curve count twice.
std::vector<KyGePoint2d> crossingsOfChords(const KyDbCurve& a, const KyDbCurve& b, const Setting& setting) {
  const auto chordsOf = [&](const KyDbCurve& curve) {
    QvPointArray samples;
    KyArray<double> params;
    curve.getSamplePoints(1e-4 * setting.size, samples, params);
    std::vector<KyGePoint2d> points;
    for (const KyGePoint3d& p : samples)
      points.push_back(KyGePoint2d() + (p.convertXYPlanar2d() - setting.place) / setting.size);
    return points;
  };
  const std::vector<KyGePoint2d> p = chordsOf(a), q = chordsOf(b);
  std::vector<KyGePoint2d> found;
  for (size_t i = 1; i < p.size(); ++i) {
    // The x range lets the inner loop pass over chords that lie wholly to the left or right.
    const double left = std::min(p[i - 1].x, p[i].x), right = std::max(p[i - 1].x, p[i].x);
    const KyGePoint2d* others = q.data();
    for (size_t k = 1, count = q.size(); k < count; ++k) {
      const KyGePoint2d &from = others[k - 1], &to = others[k];
      // On one and the same curve, neighbouring chords share an end, so for i = 4 the chords 3, 4
      // and 5 are left out. The test adds instead of subtracting because the indexes are unsigned.
      if ((from.x < left && to.x < left) || (from.x > right && to.x > right) ||
          (&a == &b && i + 1 >= k && k + 1 >= i))
        continue;
      if (KyGePoint2d point; segmentIntersect2d(p[i - 1], p[i], from, to, point)) found.push_back(point);
    }
  }
  return found;
}

TEST(CurveCrossings, OfSplinesAndEllipsesAreThoseOfTheirChords) {
  Dice dice(6);
  // No invented point is accepted, but one true crossing in a hundred may be missed: 250 of them
  // allow 2.
  size_t all = 0, missed = 0;
  for (const Setting& setting : kSettings) {
    const auto spline = splineThrough(dice.tangle(8), setting),
               other = splineThrough(dice.tangle(6), setting);
    const auto polyline = polylineOf(dice.tangle(8), false, setting);
    const KyGeVector3d axis = KyGeVector3d(0.7, 0.3, 0) * setting.size;
    const KyDbEllipse ellipse(setting.at(0.1, 0), KyGeVector3d::kZAxis, axis, 0.5);
    const KyDbEllipse fromBelow(setting.at(0, 0.1), -KyGeVector3d::kZAxis, axis.perpVector(), 0.3, 1, 5.5);
    const KyDbLine line(setting.at(-1, -0.2), setting.at(1, 0.3));
    const KyDbCircle circle(setting.at(0.1, 0.1), 0.5 * setting.size);
    const KyDbArc arc(setting.at(0, 0), 0.6 * setting.size, 4, 2);
    const KyDbCurve* curves[] = {spline.get(),   &ellipse, other.get(), &fromBelow,
                                 polyline.get(), &line,    &circle,     &arc};
    for (const KyDbCurve* a : {curves[0], curves[1]}) {
      // By reference, because the address of b gives its index for the message.
      for (const KyDbCurve* const& b : curves) {
        // The ellipse is closed, so its first and last chords share an end without being
        // neighbours by index, and could count as a crossing.
        if (a == &ellipse && b == a) continue;
        SCOPED_TRACE(testing::Message()
                     << setting << ", " << a->isA()->name() << " with curve " << &b - curves);
        std::vector<KyGePoint2d> truth = crossingsOfChords(*a, *b, setting);
        const QvPointArray points = crossings(*a, *b);
        EXPECT_EQ(crossings(*b, *a).length(), points.length());
        all += truth.size();
        for (const KyGePoint3d& point : points) {
          const auto match = std::find_if(truth.begin(), truth.end(), [&](const KyGePoint2d& p) {
            return point.distanceTo(setting.at(p.x, p.y)) < 5e-3 * setting.size;
          });
          ASSERT_NE(match, truth.end()) << "invented";
          // A true point answers for one found point only, so a crossing that is reported too
          // often runs out of matches.
          truth.erase(match);
        }
        missed += truth.size();
      }
    }
  }
  EXPECT_GT(all, 200);
  EXPECT_LE(missed, all / 100);
}

TEST(CurveCrossings, ASplineMeetsTheLineThatGoesOnFromIt) {
  Dice dice(3);
  const auto point = [&dice] { return KyGePoint3d(dice.between(-1, 1), dice.between(-1, 1), 0); };
  for (int i = 0; i < 100; ++i) {
    const KyGePoint3d end = point();
    // A unit vector that turns with i. As the end tangent of the spline it makes the line go on
    // smoothly, or run back along the tangent for -0.1.
    const KyGeVector3d way(std::cos(i), std::sin(i), 0);
    KyDbSpline spline;
    spline.setFitData(KyArray<KyGePoint3d>{point(), point(), end}, 3, 0, {}, way);
    for (const double length : {0.1, -0.1}) {
      const QvPointArray points = crossings(spline, KyDbLine(end, end + way * length));
      // Curves that share a tangent part slowly, which leaves the exact spot vague, hence the wide
      // 1e-2.
      const auto isAtEnd = [&end](const KyGePoint3d& point) { return point.distanceTo(end) < 1e-2; };
      EXPECT_TRUE(std::any_of(points.begin(), points.end(), isAtEnd)) << i;
    }
  }
}

TEST(CurveCrossings, ExtendedArgumentsAndLongSplines) {
  // With a ratio of 1 this is a quarter of the unit circle. At y = 0.5 it has x = sqrt(0.75), and
  // extending it adds the mirrored point on the left.
  const KyDbEllipse quarter({}, KyGeVector3d::kZAxis, {1, 0, 0}, 1, 0, pi / 2);
  const KyDbLine level({-2, 0.5, 0}, {2, 0.5, 0}), farAway({50, 0, 0}, {51, 0, 0});
  EXPECT_TRUE(areAt(crossings(quarter, level), {{std::sqrt(0.75), 0.5}}));
  EXPECT_EQ(crossings(quarter, level, KyDb::kExtendThis).length(), 2);

  // The 101 corners alternate between -0.5 and 0.5, so each of the 100 spans crosses the X axis
  // once, and meets its mirrored twin there.
  Corners wave, opposite;
  for (int i = 0; i <= 100; ++i) {
    wave.push_back({i * 0.1, i % 2 - 0.5});
    opposite.push_back({i * 0.1, 0.5 - i % 2});
  }
  const auto spline = splineThrough(wave);
  EXPECT_EQ(crossings(*spline, farAway).length(), 0);
  EXPECT_EQ(crossings(*spline, farAway, KyDb::kExtendOther).length(), 100);
  EXPECT_EQ(crossings(*spline, *splineThrough(opposite)).length(), 100);
  spline->transformBy(KyGeMatrix3d::translation({0, 5, 0}));
  EXPECT_EQ(crossings(*spline, *splineThrough(opposite)).length(), 0);
  QvPointArray points;
  // True tells that the search worked, not that it found something.
  EXPECT_TRUE(KyDbEntityToGe::KyDbEntitySefIntersectWith(spline.get(), points));
  EXPECT_TRUE(points.isEmpty());
}

}  // namespace
