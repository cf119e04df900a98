/*
 * Checks the spline kernel against answers reached in another way: a plain evaluation from the
 * B-spline definition, differences between neighbouring points, dense sampling and sums of chords.
 * Helpers build curves with random control points and uneven, partly repeated knots, and each
 * generator has a fixed seed, so failures repeat. Other tests cover the state of a curve: it holds
 * a definition, fit data or both, a change to one can drop the other, and refused input must alter
 * neither. The last ones feed empty, overflowing and degenerate curves to the queries, which have
 * to return something usable.
 */
#include "geometry/kernel/nurbs_curve3d.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <random>

#include "geometry/nurbs/nurbs_evaluation.h"
#include "geometry/nurbs/nurbs_refinement.h"

namespace {

constexpr double kNan = std::numeric_limits<double>::quiet_NaN();
constexpr double kInfinity = std::numeric_limits<double>::infinity();

KgeNurbCurve3d makeCurve(int32_t degree, const KgeNurbsArrays& definition, bool isPeriodic = false) {
  KgeNurbCurve3d curve;
  // A refused definition is reported as a failure, but the test goes on with an empty curve.
  EXPECT_TRUE(curve.setDefinition(degree, definition, isPeriodic));
  return curve;
}

// Random control points, knots at uneven steps, some of them several times.
KgeNurbsArrays randomDefinition(std::mt19937& random, int32_t degree, int32_t count, bool isRational,
                                double size = 1, const KyGeVector3d& place = {}) {
  std::uniform_real_distribution<double> number(-1, 1);
  KgeNurbsArrays definition;
  for (int32_t i = 0; i < count; ++i) {
    definition.points.push_back(place.asPoint() + KyGeVector3d(number(random), number(random), 0) * size);
    // The exponential keeps weights between about 0.37 and 2.7, so they are positive, as a
    // definition requires.
    if (isRational) definition.weights.push_back(std::exp(number(random)));
  }
  double knot = 0;
  definition.knots.assign(degree + 1, knot);
  // Filling up to count and then adding degree + 1 end knots gives the required count + degree +
  // 1. With count = degree + 1 the loop never runs, and the curve is one piece over 0 to 1; some
  // tests rely on that range.
  while (static_cast<int32_t>(definition.knots.size()) < count) {
    knot += 1.1 + number(random);
    // An inner knot may be repeated up to degree times, but not past the number still missing.
    // With degree 3 and 9 points, 4 knots are there at first and 5 are missing, so the first group
    // has 1 or 3.
    const int32_t room = std::min(degree, count - static_cast<int32_t>(definition.knots.size()));
    definition.knots.insert(definition.knots.end(), number(random) > 0 ? room : 1, knot);
  }
  definition.knots.insert(definition.knots.end(), degree + 1, knot + 1);
  return definition;
}

// By the definition of a B-spline, straight from all control points.
KyGePoint3d pointByDefinition(const KgeNurbsArrays& definition, double param) {
  const std::vector<double>& knots = definition.knots;
  const size_t count = definition.points.size(), degree = knots.size() - count - 1;
  std::vector<double> shares(knots.size() - 1);
  // Moves to the last span that begins at or before param. The check against knots[count] keeps
  // the end of the range in the last span that has a width: for kCubic, param 2 stops at span 4,
  // from 1 to 2.
  size_t span = degree;
  while (knots[span + 1] < knots[count] && param >= knots[span + 1]) ++span;
  shares[span] = 1;
  // Repeated knots give spans of width 0, whose share counts as 0 by convention; dividing would
  // give 0 / 0.
  const auto part = [](double value, double width) { return width > 0 ? value / width : 0; };
  for (size_t level = 1; level <= degree; ++level) {
    // The shares are updated in place. Going upwards is essential, because shares[i + 1] must
    // still hold the value of the level below when shares[i] is computed.
    for (size_t i = 0; i + level < shares.size(); ++i) {
      shares[i] = shares[i] * part(param - knots[i], knots[i + level] - knots[i]) +
                  shares[i + 1] * part(knots[i + level + 1] - param, knots[i + level + 1] - knots[i + 1]);
    }
  }
  KyGeVector3d sum;
  double weights = 0;
  for (size_t i = 0; i < count; ++i) {
    const double share = shares[i] * (definition.weights.empty() ? 1 : definition.weights[i]);
    sum += definition.points[i].asVector() * share;
    weights += share;
  }
  // Without weights the shares add up to 1 within the range, so the division matters only for
  // rational curves.
  return (sum / weights).asPoint();
}

void expectSameShape(const KgeNurbCurve3d& curve, const KgeNurbsArrays& definition, double from, double to) {
  for (int i = 0; i <= 40; ++i) {
    const double param = from + (to - from) * i / 40;
    const KyGePoint3d truth = pointByDefinition(definition, param);
    EXPECT_LE((curve.evalPoint(param) - truth).length(), 1e-12) << "at " << param;
  }
}

// Degree 3 with five points and a single inner knot at 1, over the range 0 to 2. Several tests
// change copies of it.
const KgeNurbsArrays kCubic{
    {0, 0, 0, 0, 1, 2, 2, 2, 2}, {{0, 0, 0}, {1, 2, 0}, {2, -1, 0}, {3, 1, 0}, {4, 0, 0}}, {}};

}  // namespace

TEST(NurbsCurve, KnotsAreCompletedAndEndClamped) {
  const std::vector<KyGePoint3d> points{{0, 0, 0}, {1, 2, 0}, {3, 2, 0}, {4, 0, 0}, {5, 1, 0}, {7, 2, 0}};
  // Stored knots begin and end with degree + 1 equal values, and the points are recomputed to
  // match. The unclamped row of degree 3 is valid from knots[3] = 3 to knots[4] = 4, so just that
  // stretch is kept. Surplus end knots take their points with them, leaving 4 of 6. In the
  // periodic rows, 4 points and 5 knots for one turn become 6 points, or 5 if the turn starts at a
  // double knot.
  const struct {
    const char* what;
    int32_t degree;
    size_t count;
    std::vector<double> given;
    bool isPeriodic;
    std::vector<double> stored;
  } rows[] = {
      {"as many as the points", 3, 4, {0, 1, 2, 3}, false, {0, 0, 0, 0, 3, 3, 3, 3}},
      {"as many as the points, with inner ones", 2, 5, {0, 1, 2, 3, 4}, false, {0, 0, 0, 2, 3, 4, 4, 4}},
      {"unclamped", 3, 4, {0, 1, 2, 3, 4, 5, 6, 7}, false, {3, 3, 3, 3, 4, 4, 4, 4}},
      {"more than enough at the ends", 2, 6, {0, 0, 0, 0, 1, 2, 2, 2, 2}, false, {0, 0, 0, 1, 2, 2, 2}},
      {"one turn", 2, 4, {0, 1, 2, 3, 4}, true, {0, 0, 0, 1, 2, 3, 4, 4, 4}},
      {"one turn from a double knot",
       2,
       4,
       {0.2, 0.2, 0.5, 0.7, 0.9},
       true,
       {0.2, 0.2, 0.2, 0.5, 0.7, 0.9, 0.9, 0.9}},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.what);
    const KgeNurbsArrays given{row.given, {points.begin(), points.begin() + row.count}, {}};
    const KgeNurbCurve3d curve = makeCurve(row.degree, given, row.isPeriodic);
    EXPECT_EQ(curve.definition().knots, row.stored);
    EXPECT_EQ(curve.definition().points.size() + row.degree + 1, row.stored.size());
    EXPECT_EQ(curve.getInterval().lower, row.stored.front());
    EXPECT_EQ(curve.getInterval().upper, row.stored.back());
    EXPECT_EQ(curve.isClosed(kgeTol), row.isPeriodic);
    // The reference evaluation derives the degree from the counts, so it only works where the
    // given knots were complete.
    if (given.knots.size() == row.count + row.degree + 1)
      expectSameShape(curve, given, row.stored.front(), row.stored.back());
  }
}

TEST(NurbsCurve, RefusedDataChangesNothing) {
  // Each of these rows spoils one thing in a copy of kCubic, so the refusal can be put down to
  // that.
  const auto changed = [](const auto& change) {
    KgeNurbsArrays definition = kCubic;
    change(definition);
    return definition;
  };
  // Some rows consist of ordinary numbers and fail only in combination: -1e308 and 1e308 are both
  // finite, but their difference overflows to infinity.
  const struct {
    const char* what;
    int32_t degree;
    KgeNurbsArrays definition;
  } rows[] = {
      {"degree 0", 0, kCubic},
      {"a degree out of proportion", 2000000000, kCubic},
      {"a degree that doesn't fit the counts", 2, kCubic},
      {"a missing knot", 3, changed([](auto& d) { d.knots.pop_back(); })},
      {"no knots", 3, changed([](auto& d) { d.knots.clear(); })},
      {"decreasing knots", 3, changed([](auto& d) { d.knots[4] = 3; })},
      {"equal knots", 3, changed([](auto& d) { d.knots.assign(9, 1); })},
      {"knots that all but equal",
       3,
       {{0, 0, 0, 0, 1e-12, 1e-12, 1e-12, 1e-12}, {4, KyGePoint3d(1, 1, 0)}, {}}},
      {"a knot that is no number", 3, changed([](auto& d) { d.knots[4] = kNan; })},
      {"an infinite knot", 3, changed([](auto& d) { d.knots[8] = kInfinity; })},
      {"knots farther apart than any number", 3,
       changed([](auto& d) { d.knots = {-1e308, -1e308, -1e308, -1e308, 0, 1e308, 1e308, 1e308, 1e308}; })},
      {"an infinite point", 3, changed([](auto& d) { d.points[2].y = kInfinity; })},
      {"a missing weight", 3, changed([](auto& d) { d.weights.assign(4, 1); })},
      {"a weight of 0", 3, changed([](auto& d) {
         d.weights = {1, 1, 0, 1, 1};
       })},
      {"a weight that is no number", 3, changed([](auto& d) {
         d.weights = {1, 1, kNan, 1, 1};
       })},
      {"fewer points than one turn needs", 3, {{0, 1, 2}, {{0, 0, 0}, {1, 0, 0}}, {}}},
  };
  KgeNurbCurve3d curve = makeCurve(3, kCubic);
  // An accepted definition drops the fit data, so having some here shows that a refusal stops
  // before that step.
  ASSERT_TRUE(curve.setFitCore({{0, 0, 0}, {4, 0, 0}}, {}, {}, kgeTol, false));
  const KgeNurbCurve3d before = curve;
  for (const auto& row : rows) {
    SCOPED_TRACE(row.what);
    EXPECT_FALSE(curve.setDefinition(row.degree, row.definition, true));
    EXPECT_TRUE(curve.isEqualTo(before, kgeTol));
    EXPECT_TRUE(curve.hasFitData());
  }
}

TEST(NurbsCurve, EvaluationFollowsTheDefinition) {
  std::mt19937 random(1);
  for (const int32_t degree : {1, 2, 3, 5, 9}) {
    for (const bool isRational : {false, true}) {
      const KgeNurbsArrays definition = randomDefinition(random, degree, degree + 12, isRational);
      const KgeNurbCurve3d curve = makeCurve(degree, definition);
      expectSameShape(curve, definition, 0, definition.knots.back());
    }
  }
}

// Splines joined from pieces have more equal knots within than the degree.
TEST(NurbsCurve, NothingBehindAJointIsLost) {
  // Knot 1 appears three times at degree 2, so the first piece ends in the third control point and
  // the second starts in the fourth. Both are (2, 0, 0), yet neither may be merged away, or the
  // second piece would lose its shape.
  const KgeNurbsArrays joined{
      {0, 0, 0, 1, 1, 1, 2, 2, 2}, {{0, 0, 0}, {1, 1, 0}, {2, 0, 0}, {2, 0, 0}, {3, -1, 0}, {4, 0, 0}}, {}};
  const KgeNurbCurve3d curve = makeCurve(2, joined);
  EXPECT_EQ(curve.definition().points.size(), 6);
  expectSameShape(curve, joined, 0, 2);
  double param = 0;
  // The middle of the second piece is a quarter of (2, 0), half of (3, -1) and a quarter of (4,
  // 0), which is (3, -0.5) at parameter 1.5.
  EXPECT_TRUE(curve.isOnInRange({3, -0.5, 0}, param, nullptr, kgeTol));
  EXPECT_DOUBLE_EQ(param, 1.5);
}

TEST(NurbsCurve, DerivativesFollowTheCurve) {
  std::mt19937 random(2);
  for (const bool isRational : {false, true}) {
    // Six points of degree 5 make one piece over 0 to 1, so no knot near 0.4 can disturb the
    // differences.
    const KgeNurbCurve3d curve = makeCurve(5, randomDefinition(random, 5, 6, isRational));
    constexpr double kStep = 1e-4;
    // Element 0 is the point and the others are derivatives 1 to 7, which goes past the degree on
    // purpose.
    std::array<KyGeVector3d, 8> here, before, after;
    curve.evalPointAndDerivatives(0.4 - kStep, before);
    curve.evalPointAndDerivatives(0.4, here);
    curve.evalPointAndDerivatives(0.4 + kStep, after);
    EXPECT_LE((here[0].asPoint() - curve.evalPoint(0.4)).length(), 1e-15);
    for (size_t order = 1; order < here.size(); ++order) {
      // Each order is compared with the central difference of the order below it. For order 1 that
      // is the points at 0.4001 and 0.3999, divided by 2e-4.
      const KyGeVector3d truth = (after[order - 1] - before[order - 1]) / (2 * kStep);
      EXPECT_LE((here[order] - truth).length(), 1e-5 * (1 + truth.length())) << "order " << order;
    }
  }
}

TEST(NurbsCurve, RefiningAndCuttingKeepTheShape) {
  std::mt19937 random(3);
  for (const int32_t degree : {1, 2, 3, 6}) {
    for (const bool isRational : {false, true}) {
      const KgeNurbsArrays definition = randomDefinition(random, degree, degree + 9, isRational);
      const double end = definition.knots.back(), knot = definition.knots[degree + 3];

      KgeNurbsArrays refined = definition;
      // The two requests for 0.3 add up to two knots. The 99 for an existing knot stops at the
      // degree, the start is already there degree + 1 times and gets no more, and the value behind
      // the end is ignored.
      refineKnots(refined,
                  std::array<KgeKnotRequest, 5>{{{0.3, 1}, {knot, 99}, {0.3, 1}, {0, 5}, {end + 1, 1}}});
      const auto timesIn = [&](double value) {
        return std::count(refined.knots.begin(), refined.knots.end(), value);
      };
      EXPECT_EQ(timesIn(0.3), 2);
      EXPECT_EQ(timesIn(knot), degree);
      EXPECT_EQ(timesIn(0), degree + 1);
      EXPECT_EQ(refined.knots.size() - refined.points.size(), degree + 1);
      expectSameShape(makeCurve(degree, refined), definition, 0, end);

      // Only two of these cut: 0.7 * end and the knot. The second value near 0.7 * end repeats a
      // cut, 1e-12 is too close to the start, and the rest are outside or no number. That leaves
      // three pieces, whatever the order of the cuts.
      const std::array<double, 7> cuts{0.7 * end, knot, 0.7 * end + 1e-12, -1, kNan, end + 1, 1e-12};
      const std::vector<KgeNurbCurve3d> pieces = makeCurve(degree, definition).splitAtParams(cuts);
      ASSERT_EQ(pieces.size(), 3);
      double start = 0;
      for (const KgeNurbCurve3d& piece : pieces) {
        // Each piece must begin exactly where the one before it ended, so the pieces cover the
        // range without a gap.
        EXPECT_EQ(piece.getInterval().lower, start);
        start = piece.getInterval().upper;
        expectSameShape(piece, definition, piece.getInterval().lower, start);
      }
      EXPECT_EQ(start, end);
    }
  }
}

TEST(NurbsCurve, ParametersFindTheirSpans) {
  const KgeKnotVector knots({0, 0, 0, 0, 1, 1, 2, 2, 2, 2});
  // Span 3 runs from 0 to 1 and span 5 from 1 to 2; span 4 between the two knots at 1 is empty.
  // findSpan compares exactly and gives -1 outside the range. findSpanMult snaps to a knot within
  // the tolerance, so 1 - 5e-10 counts as 1 with span 5 and multiplicity 2, and outside values go
  // to the nearest end span.
  const struct {
    double param;
    int32_t exactSpan, span, multiplicity;
  } rows[] = {{-1, -1, 3, 0}, {0, 3, 3, 4},         {0.5, 3, 3, 0},   {1 - 5e-10, 3, 5, 2},
              {1, 5, 5, 2},   {2 + 1e-11, 5, 5, 4}, {2.001, -1, 5, 0}};
  for (const auto& row : rows) {
    int32_t span = 0, multiplicity = 0;
    findSpanMult(row.param, 3, knots.knots(), span, multiplicity, knots.tolerance());
    EXPECT_EQ(std::pair(span, multiplicity), std::pair(row.span, row.multiplicity)) << row.param;
    EXPECT_EQ(findSpan(row.param, knots, 3), row.exactSpan) << row.param;
  }
}

TEST(NurbsCurve, TrimmingAndNewKnotsKeepTheShape) {
  KgeNurbsArrays trimmed = kCubic;
  // Ends in the wrong order and an end behind the range are refused, and the same arrays must
  // still be usable for the third call.
  EXPECT_FALSE(trimToParams(trimmed, 1.5, 0.5, kgeKnotTol));
  EXPECT_FALSE(trimToParams(trimmed, 0.5, 2.5, kgeKnotTol));
  ASSERT_TRUE(trimToParams(trimmed, 0.5, 1.5, kgeKnotTol));
  KgeNurbCurve3d curve;
  ASSERT_TRUE(curve.setDefinitionChecked(3, KgeKnotVector(trimmed.knots, 0.01), trimmed.points, {}, false));
  // Only 0.75 is inserted. 1.005 lies within the tolerance 0.01 of the knot 1, which therefore
  // counts as present, and 3.0 is outside the range.
  for (const double param : {0.75, 1.005, 3.0}) curve.insertKnotIfAbsent(param);
  EXPECT_EQ(curve.definition().knots, (std::vector<double>{0.5, 0.5, 0.5, 0.5, 0.75, 1, 1.5, 1.5, 1.5, 1.5}));
  expectSameShape(curve, kCubic, 0.5, 1.5);
}

TEST(NurbsCurve, ControlPointsAreAddedAndTakenAway) {
  KgeNurbCurve3d curve = makeCurve(3, kCubic);
  // The ends of the range can't take a new point, nor can a coordinate that is no number get in.
  EXPECT_FALSE(curve.addControlPointAt(0, {9, 9, 0}, 1));
  EXPECT_FALSE(curve.addControlPointAt(0.5, {9, kNan, 0}, 1));
  EXPECT_TRUE(curve.addControlPointAt(0.5, {9, 9, 0}, 1));
  EXPECT_EQ(curve.definition().knots, (std::vector<double>{0, 0, 0, 0, 0.5, 1, 2, 2, 2, 2}));
  EXPECT_EQ(curve.getControlPointAt(2), KyGePoint3d(9, 9, 0));

  // One knot more often than the degree would tear the curve.
  EXPECT_TRUE(curve.addControlPointAt(1, {9, 9, 0}, 1));
  EXPECT_TRUE(curve.addControlPointAt(1, {9, 9, 0}, 1));
  EXPECT_FALSE(curve.addControlPointAt(1, {9, 9, 0}, 1));

  while (curve.removeControlPointAt(0)) EXPECT_TRUE(curve.isDefined());
  // Removal stops at degree + 1 points, the fewest that a cubic can have.
  EXPECT_EQ(curve.numControlPoints(), 4);
  EXPECT_FALSE(curve.removeControlPointAt(4));
  EXPECT_FALSE(curve.setControlPointAt(4, {}));
  EXPECT_FALSE(curve.setControlPointAt(0, {kInfinity, 0, 0}));
  EXPECT_FALSE(curve.setWeightAt(0, 0));
  // The refused weight must not turn the curve rational. The first accepted one does, and gives
  // the other points weight 1.
  EXPECT_TRUE(curve.definition().weights.empty());
  EXPECT_TRUE(curve.setWeightAt(1, 5));
  EXPECT_EQ(curve.definition().weights, (std::vector<double>{1, 5, 1, 1}));
}

TEST(NurbsCurve, MakeOpenTakesPointsOffTheEnd) {
  KgeNurbCurve3d curve =
      makeCurve(2, {{0, 1, 2, 3, 4, 5}, {{0, 0, 0}, {1, 2, 0}, {3, 2, 0}, {4, 0, 0}, {2, -3, 0}}, {}}, true);
  ASSERT_TRUE(curve.isClosed(kgeTol));
  curve.makeOpen();
  EXPECT_FALSE(curve.isClosed(kgeTol));
  EXPECT_FALSE(curve.isPeriodic());
  // Five points and one turn of knots are stored as seven points at degree 2, so opening the curve
  // has taken away one.
  EXPECT_EQ(curve.numControlPoints(), 6);
}

TEST(NurbsCurve, FitDataAndDefinitionGiveWayToEachOther) {
  const KgeNurbCurve3d::Points fit{{0, 0, 0}, {1, 1, 0}, {1, 1, 0}, {2, 0, 0}};
  KgeNurbCurve3d curve = makeCurve(3, kCubic);
  EXPECT_FALSE(curve.setFitTolerance(kgeTol)) << "there is no fit data";
  EXPECT_FALSE(curve.setFitCore({{0, 0, 0}, {kNan, 1, 0}}, {}, {}, kgeTol, true));
  EXPECT_TRUE(curve.isDefined());

  EXPECT_TRUE(curve.setFitCore(fit, {}, {}, KyGeTol(1e-3), false));
  EXPECT_TRUE(curve.isDefined());
  EXPECT_EQ(curve.numFitPoints(), 3) << "equal neighbours are one point";
  // The new point equals the last one, so the call succeeds without adding anything. Only a real
  // change, as with (3, 3, 0) below, makes the definition outdated and removes it.
  EXPECT_TRUE(curve.insertFitPointAt(3, {2, 0, 0}));
  EXPECT_TRUE(curve.setFitPointAt(1, {1, 1, 0}));
  EXPECT_TRUE(curve.isDefined()) << "nothing has changed";
  EXPECT_TRUE(curve.insertFitPointAt(3, {3, 3, 0}));
  EXPECT_FALSE(curve.isDefined());
  EXPECT_EQ(curve.numFitPoints(), 4);

  EXPECT_TRUE(curve.setDefinition(3, kCubic, false));
  KyGeTol tol;
  // The call returns false because there are no fit points, but it still fills in the tolerance.
  EXPECT_FALSE(curve.getFitTolerance(tol));
  EXPECT_EQ(tol.equalPoint(), 1e-3) << "it outlasts the points";

  // Nine knots are refused for these fit points, and the refusal keeps the definition; the ten
  // below are accepted.
  EXPECT_FALSE(curve.setFitData(KgeKnotVector({0, 0, 0, 0, 1, 2, 2, 2, 2}), fit, {}, {}, kgeTol, false));
  EXPECT_TRUE(curve.isDefined());
  EXPECT_TRUE(curve.setFitData(KgeKnotVector({0, 0, 0, 0, 1, 1, 2, 2, 2, 2}), fit, {}, {}, kgeTol, false));
  KyGeVector3d start, end;
  EXPECT_FALSE(curve.getFitTangents(start, end));
  // New tangents make the fitted shape outdated. One tangent may be given alone, and the longer
  // getFitTangents tells which of the two it is.
  EXPECT_TRUE(curve.setFitTangents({1, 0, 0}, {}));
  bool isStartGiven = false, isEndGiven = true;
  EXPECT_TRUE(curve.getFitTangents(start, end, isStartGiven, isEndGiven));
  EXPECT_TRUE(isStartGiven && !isEndGiven);
  EXPECT_FALSE(curve.isDefined());
  // A curve that isn't defined can still hold knots, so isDefined() has to be asked and not
  // whether the knots are empty. The double knot 1 is single now.
  EXPECT_EQ(curve.definition().knots, (std::vector<double>{0, 0, 0, 0, 1, 2, 2, 2, 2}))
      << "these knots belong to the fit points";
}

TEST(NurbsCurve, FitDataSurvivesOnlyWhatKeepsItsAngles) {
  KgeNurbCurve3d curve = makeCurve(3, kCubic);
  ASSERT_TRUE(curve.setFitCore({{0, 0, 0}, {4, 0, 0}}, {0, 3, 0}, {}, kgeTol, false));
  // Even scaling moves the fit points, from 4 to 8, but the tangent keeps its length 3. Scaling
  // only y changes angles and drops the fit data, while the control points still follow.
  curve.transformBy(KyGeMatrix3d::scaling(2));
  KgeNurbCurve3d::Points points;
  KyGeTol tol;
  KyGeVector3d start, end;
  bool tangentsGiven = false;
  ASSERT_TRUE(curve.getFitData(points, tol, tangentsGiven, start, end));
  EXPECT_EQ(points[1], KyGePoint3d(8, 0, 0));
  EXPECT_EQ(start, KyGeVector3d(0, 3, 0));
  EXPECT_EQ(curve.getControlPointAt(1), KyGePoint3d(2, 4, 0));
  curve.transformBy(KyGeMatrix3d::scaling(1, 2, 1));
  EXPECT_FALSE(curve.hasFitData());
  EXPECT_EQ(curve.getControlPointAt(1), KyGePoint3d(2, 8, 0));
}

TEST(NurbsCurve, NearestPointIsTheNearest) {
  std::mt19937 random(4);
  std::uniform_real_distribution<double> number(-1.3, 1.3);
  for (const double size : {1e-2, 1.0, 1e6}) {
    for (const KyGeVector3d& place : {KyGeVector3d(), KyGeVector3d(6e6, -8e6, 0)}) {
      for (const int32_t degree : {1, 2, 3, 5}) {
        for (const int32_t count : {6, 30, 100}) {
          const KgeNurbsArrays definition = randomDefinition(random, degree, count, count == 30, size, place);
          const KgeNurbCurve3d curve = makeCurve(degree, definition);
          // Targets reach 1.3 times the size, so some lie outside the box of the control points.
          const KyGePoint3d target = place.asPoint() + KyGeVector3d(number(random), number(random), 0) * size;
          double param = 0;
          ASSERT_TRUE(curve.closestParam(target, param, nullptr));
          const double distance = (curve.evalPoint(param) - target).length();
          KgeNurbsEvaluator evaluator(definition);
          // The reference is a plain walk in 200 steps for each control point. The answer may not
          // be farther away than any of these samples, which catches a search that settles in the
          // wrong bend.
          const int steps = 200 * count;
          for (int i = 0; i <= steps; ++i) {
            const double other = (evaluator.pointAt(definition.knots.back() * i / steps) - target).length();
            // The second term covers rounding far from the origin: the place (6e6, -8e6) has
            // length 1e7 and allows 1e-7.
            ASSERT_LE(distance, other + 1e-9 * size + 1e-14 * place.length())
                << "degree " << degree << ", " << count << " points of size " << size;
          }
        }
      }
    }
  }
}

TEST(NurbsCurve, SearchKeepsToItsRange) {
  // A closed square with the corners at whole parameters.
  const KgeNurbCurve3d square =
      makeCurve(1, {{0, 0, 1, 2, 3, 4, 4}, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {0, 0, 0}}, {}});
  // A range without an upper end can't be searched: the call returns false and param keeps its 7.
  KyGeInterval openRange = kgeRange(0, 1);
  openRange.isUpperBounded = false;
  // One turn of the square is 4 long, and the answer is moved by whole turns into the given range:
  // (0.5, 0) is at 0.5, but at 4.5 within 3.25 to 4.75. A range given as 3.25 to 0.5 runs across
  // the seam, so 3.75 is returned as -0.25. If no point of the range is on the curve, param is
  // still the nearest one, as 0.75 in the second row.
  const struct {
    const char* what;
    KyGePoint3d point;
    KyGeInterval range;
    bool isOn;
    double param;
  } rows[] = {
      {"within", {0.5, 0, 0}, kgeRange(0.25, 3), true, 0.5},
      {"at the end of the range", {0.5, -1, 0}, kgeRange(0.75, 3), false, 0.75},
      {"before the seam", {0, 0.5, 0}, kgeRange(3.25, 4.75), true, 3.5},
      {"behind the seam", {0.5, 0, 0}, kgeRange(3.25, 4.75), true, 4.5},
      {"with the upper end given first", {0, 0.25, 0}, kgeRange(3.25, 0.5), true, -0.25},
      {"many turns on", {0.5, 0, 0}, kgeRange(4e6, 4e6 + 4), true, 4e6 + 0.5},
      {"more turns than can be counted", {0.5, 0, 0}, kgeRange(-1e300, 1e300), true, 0.5},
      {"without an end", {0.5, 0, 0}, openRange, false, 7},
  };
  for (const auto& row : rows) {
    double param = 7;
    EXPECT_EQ(square.isOnInRange(row.point, param, &row.range, kgeTol), row.isOn) << row.what;
    EXPECT_NEAR(param, row.param, 1e-12) << row.what;
  }
}

TEST(NurbsCurve, BoxHoldsThePiece) {
  const KgeNurbCurve3d curve = makeCurve(3, kCubic);
  EXPECT_TRUE(curve.boundBlockInRange(kgeRange(3, 4)).isEmpty());
  // The box is built from the control points: y = 2 belongs to the second one, which the curve
  // itself doesn't reach.
  EXPECT_EQ(curve.boundBlock().max, KyGePoint3d(4, 2, 0));
  // A short piece is nearly straight, and its box little more than that of its ends.
  KgeBox3d box = curve.boundBlockInRange(kgeRange(0.5, 0.51));
  const double size = (box.max - box.min).length();
  EXPECT_NEAR(size, (curve.evalPoint(0.51) - curve.evalPoint(0.5)).length(), 1e-3);
  box.add(curve.evalPoint(0.505));
  // Adding a point from the middle of the piece must not enlarge the box.
  EXPECT_EQ((box.max - box.min).length(), size);
}

TEST(NurbsCurve, LengthIsThatOfThePieceBetween) {
  const KgeNurbCurve3d line =
      makeCurve(3, {{1, 1, 1, 1, 2, 2, 2, 2}, {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}}, {}});
  // The line is 3 long and evenly run through between the parameters 1 and 2, so each step of 0.25
  // is worth 0.75. The order of the ends doesn't matter and they are cut to the range: 0 to 1.5
  // counts from 1, and 0 to 0.5 has nothing left.
  const struct {
    double from, to, length;
  } rows[] = {{1, 2, 3},   {1.25, 1.5, 0.75},          {1.5, 1.25, 0.75}, {0, 1.5, 1.5},
              {0, 0.5, 0}, {-kInfinity, kInfinity, 3}, {1.5, 1.5, 0}};
  for (const auto& row : rows) EXPECT_NEAR(line.length(row.from, row.to), row.length, 1e-12) << row.from;

  // The flag gives the direction: 0.75 forward from 1.25 ends at 1.5, and backward from 1.5 at
  // 1.25. A length that the curve doesn't have stops at the end of the range.
  EXPECT_NEAR(line.paramAtLength(1.25, 0.75, true), 1.5, 1e-12);
  EXPECT_NEAR(line.paramAtLength(1.5, 0.75, false), 1.25, 1e-12);
  EXPECT_EQ(line.paramAtLength(1.25, 5, true), 2);
  EXPECT_EQ(line.paramAtLength(1.25, 5, false), 1);
}

// Few control points in any order make sharp turns, and uneven weights make the point jump ahead.
TEST(NurbsCurve, LengthIsRightInSharpTurns) {
  std::mt19937 random(6);
  for (const bool isRational : {false, true}) {
    for (int i = 0; i < 100; ++i) {
      const KgeNurbCurve3d curve = makeCurve(3, randomDefinition(random, 3, 4, isRational));
      // Four points of degree 3 span 0 to 1, so the chord number divided by the count is the
      // parameter itself.
      constexpr int kChords = 20000;
      double truth = 0;
      for (int chord = 0; chord < kChords; ++chord)
        truth +=
            (curve.evalPoint((chord + 1.0) / kChords) - curve.evalPoint(double(chord) / kChords)).length();
      EXPECT_NEAR(curve.length(), truth, 1e-7);
    }
  }
}

TEST(NurbsCurve, SamplesShowEveryBend) {
  // Straight, but for one control point far from the places that a first look would try.
  KgeNurbsArrays bay;
  for (int i = 0; i < 60; ++i) {
    bay.points.push_back({double(i), i == 7 ? 1.0 : 0.0, 0});
    bay.knots.push_back(i);
  }
  bay.knots.insert(bay.knots.end(), {60, 61, 62, 63});
  const KgeNurbCurve3d curve = makeCurve(3, bay);
  KyArray<KyGePoint3d> points;
  // The knots are evenly spaced and unclamped, so the curve is valid from 3 to 60. The raised
  // control point lifts it by at most 2/3, near parameter 9, so a sample above 0.6 must come from
  // close to the top.
  curve.getSamplePoints(3, 60, 1e-3, points, nullptr);
  EXPECT_GT(std::max_element(points.begin(), points.end(), [](auto& p, auto& q) { return p.y < q.y; })->y,
            0.6);
}

TEST(NurbsCurve, SamplesGoOnAcrossTheSeam) {
  std::mt19937 random(5);
  KgeNurbsArrays definition = randomDefinition(random, 3, 9, false);
  // The curve is closed only because its ends coincide; it isn't marked as periodic.
  definition.points.back() = definition.points.front();
  const KgeNurbCurve3d curve = makeCurve(3, definition);
  const double end = curve.endParam();
  KyArray<KyGePoint3d> points;
  KyArray<double> params;
  // The start lies behind the end, so the samples run across the seam. Their parameters go on
  // rising to 1.25 * end without jumping back to 0, and evalPoint has to accept these values
  // beyond the range.
  curve.getSamplePoints(0.75 * end, 0.25 * end, 1e-3, points, &params);
  EXPECT_DOUBLE_EQ(params[0], 0.75 * end);
  EXPECT_DOUBLE_EQ(params[params.length() - 1], 1.25 * end);
  for (int32_t i = 0; i < points.length(); ++i) {
    EXPECT_LE((points[i] - curve.evalPoint(params[i])).length(), 1e-12);
    EXPECT_TRUE(i == 0 || params[i] > params[i - 1]);
  }
}

TEST(NurbsCurve, EveryQueryAnswersAnything) {
  const KgeNurbCurve3d empty;
  const KgeNurbCurve3d huge =
      makeCurve(3, {kCubic.knots,
                    {{0, 0, 0}, {1e300, -1e300, 0}, {-1e300, 1e300, 0}, {1e300, 1e300, 0}, {1e308, 0, 0}},
                    {1, 1e-300, 1e300, 1, 1e9}});
  // At 1e17 neighbouring doubles are 16 apart, so there is no number between the two ends of this
  // range. A search that halves the interval until it is small enough would never finish.
  const KgeNurbCurve3d narrow =
      makeCurve(3, {{1e17, 1e17, 1e17, 1e17, 1e17 + 16, 1e17 + 16, 1e17 + 16, 1e17 + 16},
                    {{0, 0, 0}, {1, 2, 0}, {2, -1, 0}, {3, 1, 0}},
                    {}});
  const KgeNurbCurve3d point = makeCurve(2, {{0, 0, 0, 1, 1, 1}, {{5, 5, 0}, {5, 5, 0}, {5, 5, 0}}, {}});
  for (const KgeNurbCurve3d* curve : {&empty, &huge, &narrow, &point}) {
    for (const double value : {0.0, 0.5, -1e300, 1e17, kInfinity, kNan}) {
      double param = 0;
      // Many results in this loop are not looked at: the calls only have to come back. Lengths
      // must be finite, though, splitting must give at least one piece, and the number of samples
      // is limited even for a tolerance of 0 or one that is no number.
      curve->evalPoint(value);
      curve->evalDerivative(value, 3);
      curve->closestParam({value, 0, 0}, param, nullptr);
      const KyGeInterval range = kgeRange(value, 1);
      curve->closestParam({0, 0, 0}, param, &range);
      curve->boundBlockInRange(range);
      curve->paramAtLength(value, 1, true);
      curve->paramAtLength(0, value, false);
      EXPECT_TRUE(std::isfinite(curve->length(value, 1)));
      EXPECT_GE(curve->splitAtParams(std::array{value, 0.5}).size(), 1);
      KyArray<KyGePoint3d> points;
      curve->getSamplePoints(value, 1, 0, points, nullptr);
      curve->getSamplePoints(0, 1, value, points, nullptr);
      EXPECT_LT(points.length(), 100000);
    }
  }
  EXPECT_EQ(empty.evalPoint(1), KyGePoint3d::kOrigin);
  EXPECT_TRUE(empty.boundBlock().isEmpty());
  EXPECT_EQ(empty.length(), 0);
  KyArray<KyGePoint3d> points;
  empty.getSamplePoints(0, 1, 0, points, nullptr);
  EXPECT_TRUE(points.isEmpty());
  point.getSamplePoints(0, 1, 0, points, nullptr);
  // A curve that stays in one point still gives a start and an end sample.
  EXPECT_EQ(points.length(), 2);
}

TEST(NurbsCurve3d, SplitsOnceAndHasABoxInAFrame) {
  KgeNurbCurve3d curve;
  ASSERT_TRUE(curve.setDefinition(1, {{0, 0, 1, 1}, {{0, 0, 0}, {2, 2, 0}}, {}}, false));
  // A split at an end gives the whole curve on the other side and nothing on this one. A parameter
  // outside the range gives neither.
  for (const auto& [param, hasLeft, hasRight] :
       {std::tuple(0.0, false, true), {0.25, true, true}, {1, true, false}, {2, false, false}}) {
    std::unique_ptr<KgeNurbCurve3d> left, right;
    curve.split(param, left, right);
    EXPECT_EQ(std::pair(left != nullptr, right != nullptr), std::pair(hasLeft, hasRight)) << param;
    if (left && right) {
      EXPECT_EQ(left->endPoint(), KyGePoint3d(0.5, 0.5, 0));
    }
  }
  ASSERT_TRUE(curve.setFitCore({{0, 0, 0}, {2, 2, 0}}, {}, {}, kgeTol, false));
  std::unique_ptr<KgeNurbCurve3d> none, whole;
  curve.split(0, none, whole);
  // Even when the split returns the whole curve, its fit data isn't carried over.
  EXPECT_FALSE(whole->hasFitData());

  const KyGeMatrix3d alongIt = KyGeMatrix3d::rotation(std::atan(1.0), KyGeVector3d::kZAxis);
  // The line runs at 45°, the same angle as the frame, so the box measured in it has the line's
  // length sqrt(8) along x and no height.
  EXPECT_EQ(curve.boundBlockInRange(kgeRange(0, 1), &alongIt).max, KyGePoint3d(std::sqrt(8), 0, 0));
}
