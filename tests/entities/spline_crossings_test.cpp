/*
 * Compares the crossings that splines report with crossings found by plain means. In the first
 * test both curves are cut into thousands of chords, brought back to unit size, and the chords are
 * intersected pair by pair. Found and expected points must then match, except near places where
 * the curves almost run together, since there the chords themselves are no reliable judge. The
 * other tests know their answers beforehand: a curve that starts or ends on a spline meets it
 * there once, and a line through a circle meets it twice. All run far from the origin too, where
 * rounding is coarse.
 */
#include "entities/curves/arc.h"
#include "entities/curves/circle.h"
#include "entities/curves/ellipse.h"
#include "entities/curves/line.h"
#include "entities/polylines.h"
#include "geometry/figures/curve_boxes.h"

namespace {

using Curve = std::unique_ptr<KyDbCurve>;

QvPointArray crossings(const KyDbCurve& a, const KyDbCurve& b) {
  installEntityGeometry();
  QvPointArray points;
  a.intersectWith(&b, KyDb::kExtendNeither, points);
  return points;
}

// There must be as many knots as corners plus degree plus 1, for instance 4 + 3 + 1 = 8. The
// spline is rational only if weights are given, and the bulges of the corners go unused.
std::unique_ptr<KyDbSpline> splineOf(int32_t degree, const Corners& corners, const std::vector<double>& knots,
                                     const std::vector<double>& weights, const Setting& setting) {
  QvPointArray points;
  KyArray<double> allKnots, allWeights;
  for (const Corner& corner : corners) points.append(setting.at(corner.x, corner.y));
  for (const double knot : knots) allKnots.append(knot);
  for (const double weight : weights) allWeights.append(weight);
  auto spline = std::make_unique<KyDbSpline>();
  spline->setNurbsData(degree, !weights.empty(), false, false, points, allKnots, allWeights);
  return spline;
}

Curve anySpline(Dice& dice, int kind, const Setting& setting) {
  switch (kind % 5) {
    case 0:
      return splineOf(3, dice.tangle(4), {0, 0, 0, 0, 1, 1, 1, 1}, {}, setting);
    case 1:  // with a corner
      // The knot 1 comes three times, as often as the degree, so the curve passes through its
      // fourth corner and may bend sharply there.
      return splineOf(3, dice.tangle(7), {0, 0, 0, 0, 1, 1, 1, 2, 2, 2, 2}, {}, setting);
    case 2:
      return splineOf(1, dice.tangle(4), {0, 0, 1, 3, 4, 4}, {}, setting);
    case 3:
      return splineOf(2, dice.tangle(4), {0, 0, 0, 0.3, 1, 1, 1}, {1, 4, 0.3, 2}, setting);
    default:
      return splineThrough(dice.tangle(6), setting);
  }
}

Curve anyCurve(Dice& dice, int kind, const Setting& setting) {
  // These are drawn for every kind, even one that does not use them, so they are part of the fixed
  // sequence of numbers.
  const Corners two = dice.tangle(2);
  const KyGePoint2d first = setting.at(two[0].x, two[0].y), second = setting.at(two[1].x, two[1].y);
  const double radius = dice.between(0.1, 1) * setting.size, angle = dice.between(0, 6);
  switch (kind % 6) {
    case 0:
      return std::make_unique<KyDbLine>(first, second);
    case 1:
      return std::make_unique<KyDbArc>(first, radius, angle, 1);
    case 2:
      return std::make_unique<KyDbCircle>(first, radius);
    case 3:
      return std::make_unique<KyDbEllipse>(first, KyGeVector3d::kZAxis, second - first, 0.4);
    case 4:
      // Kinds 4 and 16 are closed, kind 10 is open.
      return polylineOf(dice.tangle(5), kind % 4 == 0, setting);
    default:
      return anySpline(dice, kind / 6, setting);
  }
}

// A curve as short chords, in the setting's own units.
struct Chords {
  std::vector<KyGePoint2d> points;
  QvCurveBoxes boxes;

  Chords(const KyDbCurve& curve, const Setting& setting) {
    constexpr int kSteps = 3000;
    // Taking the place away and dividing by the size lets one set of tolerances serve all
    // settings.
    for (const KyGePoint2d& p : pointsAlong(curve, kSteps))
      points.push_back(KyGePoint2d() + (p - setting.place) / setting.size);
    std::vector<KgeBox2d> all;
    // Box i - 1 covers points i - 1 and i, so the index a visit hands out is also that of the
    // chord in at().
    for (size_t i = 1; i < points.size(); ++i) all.emplace_back(std::span(points).subspan(i - 1, 2));
    boxes = QvCurveBoxes(std::move(all), QvCurveBoxes::kChain);
  }
  KyGeVector2d at(int32_t i) const { return points[i + 1] - points[i]; }
};

struct Crossing {
  KyGePoint2d point;
  double sine;
};

std::vector<Crossing> crossingsOf(const Chords& a, const Chords& b) {
  std::vector<Crossing> found;
  a.boxes.visitOverlappingPairs(b.boxes, [&](int32_t i, int32_t k) {
    const KyGeVector2d u = a.at(i), v = b.at(k), between = b.points[k] - a.points[i];
    // Solves a + u * x = b + v * y by cross products. Parallel chords have area 0, which makes x
    // and y infinite or NaN, and these fail the test below. The ranges leave out 1, so a crossing
    // at the joint of two chords counts for the later one only.
    const double area = u.crossProduct(v), x = between.crossProduct(v) / area,
                 y = between.crossProduct(u) / area;
    if (x >= 0 && x < 1 && y >= 0 && y < 1)
      found.push_back({a.points[i] + u * x, std::abs(area) / u.length() / v.length()});
  });
  return found;
}

// Whether the curves run nearly alike somewhere around a point.
bool isNearTouch(const Chords& a, const Chords& b, const KyGePoint2d& point) {
  const KgeBox2d around = grownBy(KgeBox2d(std::array{point}), 0.01);
  bool isNear = false;
  a.boxes.visitOverlapping(around, [&](int32_t i) {
    b.boxes.visitOverlapping(around, [&](int32_t k) {
      const double lengths = a.at(i).length() * b.at(k).length();
      // The product over the lengths is the sine of the angle between the chords, so 0.1 means
      // within about 6 degrees, whichever way each runs.
      isNear |= std::abs(a.at(i).crossProduct(b.at(k))) <= 0.1 * lengths;
    });
  });
  return isNear;
}

TEST(SplineCrossings, AreThoseOfTheirChordsWhateverTheKind) {
  Dice dice(22);
  size_t all = 0;
  for (const Setting& setting :
       {Setting{1e-2, {}}, {1, {}}, {1e6, {}}, {1, {6e6, -8e6}}, {5e3, {5e8, 4e9}}}) {
    for (int round = 0; round < 90; ++round) {
      // The first curve goes through the 5 spline kinds while the second stays for 5 rounds, so 90
      // rounds pair each spline kind with kinds 0 to 17.
      const Curve a = anySpline(dice, round, setting), b = anyCurve(dice, round / 5, setting);
      SCOPED_TRACE(testing::Message() << setting << ", round " << round);
      const Chords chordsOfA(*a, setting), chordsOfB(*b, setting);
      const std::vector<Crossing> truth = crossingsOf(chordsOfA, chordsOfB);
      all += truth.size();
      for (const QvPointArray& points : {crossings(*a, *b), crossings(*b, *a)}) {
        std::vector<Crossing> left = truth;
        for (const KyGePoint3d& found : points) {
          const KyGePoint2d point =
              KyGePoint2d() + (found.convertXYPlanar2d() - setting.place) / setting.size;
          const bool isTrue = std::erase_if(left, [&, isTaken = false](const Crossing& crossing) mutable {
            if (isTaken || crossing.point.distanceTo(point) > 2e-3) return false;
            return isTaken = true;
          });
          EXPECT_TRUE(isTrue || isNearTouch(chordsOfA, chordsOfB, point)) << point.x << ", " << point.y;
        }
        // What is left was not reported, which is accepted only near a touch.
        for (const Crossing& missed : left)
          EXPECT_TRUE(isNearTouch(chordsOfA, chordsOfB, missed.point))
              << missed.point.x << ", " << missed.point.y;
      }
    }
  }
  // Without enough crossings the checks above would pass with little to compare.
  EXPECT_GT(all, 500);
}

// Where a curve begins that ends on a spline, or on another curve, rounding must not part them.
TEST(SplineCrossings, CountEndsThatLieOnTheOtherCurve) {
  Dice dice(23);
  for (const Setting& setting : {Setting{1e-2, {}}, {1, {}}, {1, {5e5, 4e6}}, {5e3, {5e8, 4e9}}}) {
    for (int round = 0; round < 200; ++round) {
      SCOPED_TRACE(testing::Message() << setting << ", round " << round);
      const Curve spline = anySpline(dice, round, setting);
      const std::vector<KyGePoint2d> places = pointsAlong(*spline, 7);
      // One of 8 places, both ends of the spline included. As 5 kinds and 8 places share no
      // factor, 200 rounds try each pair 5 times.
      const KyGePoint2d end = places[round % 8],
                        away = end + KyGeVector2d(0.1, 0.03).rotateBy(round) * setting.size;
      const KyDbLine line(away, end);
      KyDbPolyline arc;
      arc.addVertexAt(end, 0.3);
      arc.addVertexAt(away);
      for (const KyDbCurve* other : std::initializer_list<const KyDbCurve*>{&line, &arc}) {
        for (const QvPointArray& points : {crossings(*spline, *other), crossings(*other, *spline)}) {
          const auto isAtEnd = [&](const KyGePoint3d& point) {
            return point.distanceTo(end) <= 1e-6 * setting.size + 1e-13 * std::abs(setting.place.y);
          };
          // Exactly one: none means the end was lost to rounding, two that it was reported twice.
          EXPECT_EQ(std::count_if(points.begin(), points.end(), isAtEnd), 1) << other->isA()->name();
        }
      }
    }
  }
}

TEST(SplineCrossings, CirclesMeetEveryLineOfANationalGrid) {
  const KyGePoint2d center(5e8, 4e9);
  const KyDbCircle circle(center, 5000);
  KyDbPolyline ring;
  for (const double x : {-5000, 5000}) ring.addVertexAt(center + KyGeVector2d(x, 0), 1);
  ring.setClosed(true);
  for (int i = 1; i <= 100; ++i) {
    // The line's distance from the center grows from 45 to 4500, always less than the radius of
    // 5000, and it reaches 9000 to either side. So it has to cut the circle twice at every step.
    const KyGeVector2d along = KyGeVector2d(9000, 0).rotateBy(i), aside = along.perpVector() * (0.005 * i);
    const KyDbLine line(center + aside - along, center + aside + along);
    EXPECT_EQ(crossings(circle, line).length(), 2) << i;
    EXPECT_EQ(crossings(line, ring).length(), 2) << i;
  }
}

}  // namespace
