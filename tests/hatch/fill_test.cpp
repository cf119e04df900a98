/*
 * Checks filled hatches, the sweep line and the pairing of edges into intervals. A Fill runs an
 * evaluator in its constructor and keeps the triangles, whose area, visible outline and cover of a
 * point are then summed up. Those sums are held against separate answers: ring areas and lengths,
 * a ray count, or areas worked out by hand. The random tests use fixed seeds, so a failing case
 * number can be run again.
 */
#include <gtest/gtest.h>

#include "hatch/inside_intervals.h"
#include "hatch/plain_hatching.h"

using namespace hatching;

namespace {

struct Fill : HatchShellData {
  HatchResult result;

  // The base that holds the shell data is built before result, so the evaluator can fill *this
  // from the initializer.
  explicit Fill(HatchEvaluator evaluator) : result(evaluator.evaluateShell(*this)) {}

  template <class Visit>
  double sum(Visit visit) const {
    double total = 0;
    for (size_t i = 0; i < triangleCount(); ++i) {
      HatchPoint3d p[3];
      getTrianglePoints(i, p[0], p[1], p[2]);
      total += visit(i, p);
    }
    return total;
  }
  // A triangle that runs the wrong way counts against it.
  double area() const {
    return sum([](size_t, const HatchPoint3d* p) { return -turnOf(p[0], p[1], p[2]) / 2; });
  }
  double visibleLength() const {
    return sum([&](size_t i, const HatchPoint3d* p) {
      double length = 0;
      for (int k = 0; k < 3; ++k) {
        if (getEdgeVisibility(i, k))
          length += std::hypot(p[k].x - p[(k + 1) % 3].x, p[k].y - p[(k + 1) % 3].y);
      }
      return length;
    });
  }
  // Counts the triangles strictly around the point. Compared with a bool, the sum must be exactly
  // 1 inside, so overlapping triangles fail as well as gaps.
  double trianglesAt(const HatchPoint2d& point) const {
    return sum([&](size_t, const HatchPoint3d* p) {
      return turnOf(p[0], p[1], point) < 0 && turnOf(p[1], p[2], point) < 0 && turnOf(p[2], p[0], point) < 0;
    });
  }
};

bool isInside(const Segments& edges, const HatchPoint2d& point) {
  bool isOdd = false;
  // A ray to the right flips the answer at each edge it crosses. The one-sided test of y counts a
  // corner once where the ring passes through its height, and skips level edges, which would
  // divide by zero.
  for (const auto& [a, b] : edges) {
    if ((a.y > point.y) != (b.y > point.y))
      isOdd ^= a.x + (b.x - a.x) * (point.y - a.y) / (b.y - a.y) > point.x;
  }
  return isOdd;
}

// Three rings, each within the one before.
Rings nestedStars(std::mt19937& random, bool isWhole, double scale, double far) {
  Rings rings;
  // Points are drawn between 0.7 and 1 times the radius: those of the outer ring stay at least
  // 44.8 out while the next reaches 32, and that one stays at 22.4 against 14.
  for (const double radius : {64, 32, 14}) {
    std::uniform_real_distribution<double> within(0.7 * radius, radius);
    rings.push_back(
        star({}, 8 + random() % static_cast<int>(radius), [&](double) { return within(random); }));
    for (HatchPoint2d& p : rings.back()) {
      if (isWhole) p = {std::round(p.x), std::round(p.y)};
      p = {p.x * scale + far, p.y * scale - far};
    }
  }
  return rings;
}

TEST(Fill, CoversNestedIslandsAndShowsTheirOutlineInEveryStyle) {
  std::mt19937 random(1);
  const std::pair<double, double> frames[] = {{1, 0}, {1e-2, 0}, {1e6, 0}, {1, 1e5}};
  for (int i = 0; i < 160; ++i) {
    const Rings rings = nestedStars(random, i % 2, frames[i / 2 % 4].first, frames[i / 2 % 4].second);
    for (const IslandStyle style : {kIslandNormal, kIslandOuter, kIslandIgnore}) {
      HatchEvaluator evaluator = fillOf(rings, {kLoopExternal, kLoopOutermost, 0});
      evaluator.setIslandStyle(style);
      const Fill fill(evaluator);
      // The style's own number is how many rings drop out, innermost first, so the values of the
      // enumerators matter here. The rings that are left add and subtract in turn.
      const Rings counted(rings.begin(), rings.end() - style);
      double area = 0;
      for (size_t k = 0; k < counted.size(); ++k) area += k % 2 ? -areaOf(rings[k]) : areaOf(rings[k]);
      const double outline = lengthOf(segmentsOf(counted));
      ASSERT_TRUE(fill.isValid());
      ASSERT_NEAR(fill.area(), area, 1e-9 * area) << i << " in style " << style;
      ASSERT_NEAR(fill.visibleLength(), outline, 1e-9 * outline) << i << " in style " << style;
    }
  }
}

TEST(Fill, CoversOnceWhatARayFindsInsideLoopsThatCrossAndOverlap) {
  std::mt19937 random(2);
  for (int i = 0; i < 600; ++i) {
    Rings rings;
    for (int k = 0; k <= i % 3; ++k) rings.push_back(scattered(random, 3 + random() % 12, 6, i % 2));
    // Copies of the first ring cancel in pairs: with one copy added it encloses nothing, with two
    // it counts once.
    if (i % 7 == 0) rings.insert(rings.end(), 1 + random() % 8, rings[0]);
    // Turned, what was vertical or shared is only nearly so.
    const double turn = i % 5 == 0 ? kPi / 2 : i % 5 == 1 ? 0.3 : 0;
    Ring samples = scattered(random, 25, 6, false);
    const auto turnAll = [&](Ring& ring) {
      for (auto& p : ring)
        p = {p.x * std::cos(turn) - p.y * std::sin(turn), p.x * std::sin(turn) + p.y * std::cos(turn)};
    };
    std::for_each(rings.begin(), rings.end(), turnAll);
    turnAll(samples);

    const Fill fill(fillOf(rings));
    const Segments edges = segmentsOf(rings);
    for (const HatchPoint2d& point : samples) ASSERT_EQ(fill.trianglesAt(point), isInside(edges, point)) << i;
  }
}

TEST(Fill, MakesFewTrianglesAndSplitsThemWhereTheOutlineEnds) {
  const Fill rectangle(fillOf({box(0, 0, 4, 3)}));
  // A face is its number of corners, 3, and then their indices. Both triangles have the edge
  // between 1 and 2, whose flag is 0 each time.
  EXPECT_EQ(rectangle.faces, (std::vector<int32_t>{3, 0, 1, 2, 3, 2, 1, 3}));
  EXPECT_EQ(rectangle.edgeVisibility, (std::vector<uint32_t>{1, 0, 1, 0, 1, 1}));

  const Fill triangle(fillOf({{{0, 0}, {10, 0}, {5, 5}}}));
  EXPECT_EQ(triangle.vertexCount(), 6u);
  EXPECT_EQ(triangle.triangleCount(), 2u);

  // Four trapezoids, and two cuts in the sides that face the island.
  const Fill island(fillOf({box(0, 0, 10, 10), box(3, 3, 6, 6)}));
  EXPECT_EQ(island.vertexCount(), 16u + 4);
  EXPECT_EQ(island.triangleCount(), 8u + 4);
  EXPECT_DOUBLE_EQ(island.visibleLength(), 52);
}

TEST(Fill, LoopsCountByTheirFlags) {
  // The second box has 12 of its 16 inside the first, and the island covers 12 as well, 4 of them
  // shared. So 88 can mean that either one was taken out, and 100 - 12 - 8 that both were. As a
  // plain loop the second box adds back its 4 outside and the 4 shared.
  const Ring outer = box(0, 0, 10, 10), across = box(4, 4, 12, 6), island = box(5, 2, 7, 8);
  const struct {
    IslandStyle style;
    int flagsAcross;
    double area;
  } cases[] = {
      {kIslandNormal, kLoopTextBox, 100 - 12 - 8},  // takes away, and adds nothing outside or in the island
      {kIslandNormal, 0, 100 - 12 - 8 + 4 + 4},
      {kIslandNormal, kLoopNotClosed, 88},
      {kIslandNormal, kLoopDuplicate, 88},
      {kIslandNormal, kLoopUnfilled, 88},
      {kIslandNormal, kLoopTextBox | kLoopTextIsland, 88},
      {kIslandOuter, kLoopTextBox, 100},
      {kIslandOuter, kLoopTextBox | kLoopOutermost, 88},
      {kIslandIgnore, kLoopTextBox | kLoopExternal, 88},
      {kIslandIgnore, kLoopTextBox | kLoopExternal | kLoopOutermost, 100},
      {kIslandIgnore, kLoopExternal | kLoopOutermost, 92},
      {static_cast<IslandStyle>(5), 0, 0},
  };
  for (const auto& each : cases) {
    HatchEvaluator evaluator = fillOf({outer, across, island}, {kLoopExternal, each.flagsAcross, 0});
    evaluator.setIslandStyle(each.style);
    EXPECT_DOUBLE_EQ(Fill(evaluator).area(), each.area) << each.style << " " << each.flagsAcross;
  }
}

TEST(Fill, PreparesItsLoops) {
  // The half circle of radius 1 becomes 36 chords of 5 degrees, whose triangles add up to 36 *
  // sin(pi / 36) / 2.
  const double halfCircle = 18 * std::sin(kPi / 36);
  const struct {
    HatchLoop loop;
    // In the second row the points 1e-11 apart become one, and the bulge 1 of the long edge is the
    // one that counts. With a deviation of 0.5, the bump in the fourth row, worth 0.002, goes, but
    // the corner in the last, worth 0.02, stays.
    double deviation, area;
  } cases[] = {
      {{{{0, 0}, {2, 0}, {1, 1}}, {1}}, 0, 1 + halfCircle},
      {{{{0, 0}, {1e-11, 0}, {2, 0}, {1, 1}, {0, 0}}, {5, 1, 1e-11, 0, 7}}, 0, 1 + halfCircle},
      {{{{2, 0}, {1, 1}, {0, 0}, {2, 0}}, {0, 0, 1, 0}}, 0, 1 + halfCircle},
      {{{{0, 0}, {0.04, -0.04}, {0.1, 0}, {1, 0}, {0, 1}}, {}, kLoopPolyline}, 0.5, 0.5},
      {{{{0, 0}, {0.04, -0.04}, {1, 0}, {0, 1}}, {}, kLoopPolyline}, 0.5, 0.52},
  };
  for (const auto& each : cases) {
    HatchEvaluator evaluator;
    evaluator.addLoop(each.loop);
    evaluator.setDeviation(each.deviation);
    EXPECT_NEAR(Fill(evaluator).area(), each.area, 1e-12) << &each - cases;
  }
}

TEST(Fill, SaysWhyItMadeNothing) {
  EXPECT_EQ(Fill(fillOf({})).result, kHatchSuccess);
  const double nan = std::nan("");
  for (const Ring& ring :
       Rings{{{1, 1}}, {{1, 1}, {2, 2}}, Ring(5, {1, 1}), box(0, 0, 1, nan), box(0, 0, 2e15, 1)}) {
    EXPECT_EQ(Fill(fillOf({ring})).result, kHatchTooFewSegments);
    // A refused ring does not spoil the others: the 2 by 2 box beside it still gives 4.
    EXPECT_EQ(Fill(fillOf({ring, box(3, 3, 5, 5)})).area(), 4);
  }
  // The limit holds for the loops together: one box of four corners would fit, but three have 12
  // against 5 and two have 8 against 7.
  for (const auto& [loops, limit] : {std::pair{3, 5}, {2, 7}}) {
    HatchEvaluator evaluator = fillOf(Rings(loops, box(0, 0, 1, 1)));
    evaluator.setMaxPoints(limit);
    EXPECT_EQ(Fill(evaluator).result, kHatchTooDense);
  }
}

TEST(Fill, GivesItsTrianglesAndMeasuresToARenderer) {
  HatchEvaluator evaluator = fillOf({box(0, 0, 300, 200)});
  HatchGLData gl;
  ASSERT_EQ(evaluator.evaluateShellForGL(gl), kHatchSuccess);
  EXPECT_EQ(gl.indices, (std::vector<uint32_t>{0, 1, 2, 2, 1, 3}));
  EXPECT_EQ(gl.vertexData()[3 * 3 + 1], 200);
  EXPECT_TRUE(gl.isValid());
  EXPECT_EQ(evaluator.getExtents().maxX, 300);
  EXPECT_DOUBLE_EQ(evaluator.getEffectiveTolerance().equalPoint(), 5e-10);

  evaluator.setMaxPoints(1);
  EXPECT_EQ(evaluator.evaluateShellForGL(gl), kHatchTooDense);
  EXPECT_EQ(gl.vertexData(), nullptr);
}

TEST(Fill, FindsLoopsThatCrossOrTouchThemselves) {
  const HatchEvaluator evaluator;
  EXPECT_FALSE(evaluator.hasSelfIntersections(box(0, 0, 1, 1)));
  EXPECT_TRUE(evaluator.hasSelfIntersections({{0, 0}, {1, 1}, {1, 0}, {0, 1}}));
  // (2, 0) only touches the edge from (0, 0) to (4, 0), and that counts.
  EXPECT_TRUE(evaluator.hasSelfIntersections({{0, 0}, {4, 0}, {4, 4}, {2, 0}, {0, 4}}));
}

TEST(Sweep, ReportsEachPointOnceWithTheOrderLeftOfIt) {
  struct Log : SwLnEventCatcher {
    std::vector<std::tuple<double, double, size_t, SwLnStatus>> events;
    bool onSweepEvent(const HatchPoint2d& point, const SwLnStatus& status, const SwLnEvent& event,
                      const SwLnEventQueue&) override {
      events.emplace_back(point.x, point.y, event.entries.size(), status);
      return true;
    }
  } log;
  // The third edge brings no event, and the start at 1e-12 is reported at x = 0. The order runs
  // from below: edge 0 lies under edge 1 until they cross at (2, 2). At (4, 4) edge 1 is still
  // listed though it ended at (4, 0), because the order is the one left of x = 4.
  std::vector<SwLnEdge> edges{{0, 0, 4, 4, 1}, {1e-12, 4, 4, 0, -1}, {1, 0, 1, 9, INFINITY}, {4, 4, 5, 4, 0}};
  HatchBudget budget;
  ASSERT_TRUE(runSweepLine(log, edges, {}, budget));
  EXPECT_EQ(log.events, (decltype(log.events){{0, 0, 1, {}},
                                              {0, 4, 1, {}},
                                              {2, 2, 2, {0, 1}},
                                              {4, 0, 1, {1, 0}},
                                              {4, 4, 2, {1, 0}},
                                              {5, 4, 1, {3}}}));
}

TEST(InsideIntervals, AnOddEdgeIsTheMiddleOneForLinesAndTheLastForFills) {
  const std::vector<int> loops{0, 0, 0};
  std::vector<InsideInterval> intervals;
  for (const bool skipOpen : {false, true}) {
    // Three edges cannot pair off. Without skipOpen the outer two make the interval; with it 0 and
    // 1 do, and the last is left over. collect replaces what intervals held from the round before.
    InsideIntervals(loops, {0}, kIslandNormal, skipOpen).collect({0, 1, 2}, intervals);
    EXPECT_EQ(intervals, (std::vector<InsideInterval>{{0, skipOpen ? 1 : 2}}));
  }
}

}  // namespace
