/*
 * Checks that polygons are split into triangles that cover them exactly, or are refused. Each ring
 * goes through expectFilled, which compares the number of triangles and their summed area with the
 * ring itself. The rings come from the named generators, from random points on a small grid and
 * from hand-made bad cases. The last test checks the exact orientation sign on its own.
 */
#include "display/shapes/triangulation.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "display/rings.h"
#include "geometry/basics/orientation.h"

namespace {

// Positive for a counterclockwise ring. Corners are subtracted first, so a ring far from the
// origin keeps its digits.
double areaOf(const Ring& ring) {
  double twice = 0;
  for (size_t i = 1; i + 1 < ring.size(); ++i)
    twice += (ring[i] - ring[0]).crossProduct(ring[i + 1] - ring[0]);
  return twice / 2;
}

void expectFilled(const Ring& ring) {
  const auto result = triangulatePolygon(ring);
  ASSERT_TRUE(result);
  ASSERT_EQ(result->indices.size(), 3 * (ring.size() - 2));
  double area = 0;
  for (size_t i = 0; i < result->indices.size(); i += 3) {
    const auto corner = [&](size_t k) { return result->vertices.at(result->indices[i + k]); };
    // Absolute areas cannot cancel each other, so overlapping or protruding triangles would raise
    // the sum above the ring's area.
    area += std::abs(areaOf({corner(0), corner(1), corner(2)}));
  }
  EXPECT_NEAR(area, std::abs(areaOf(ring)), 1e-9 * area);
  EXPECT_GT(areaOf(result->vertices), 0);
}

TEST(Triangulation, FillsRingsOfBothSensesFarFromTheOrigin) {
  for (const auto& [name, make] : kRings) {
    for (const int count : {4, 8, 12, 1000}) {
      for (const KyGeMatrix2d& turn :
           {KyGeMatrix2d(), KyGeMatrix2d(0, 1, 0, 1, 0, 0), KyGeMatrix2d::rotation(0.3)}) {
        SCOPED_TRACE(std::string(name) + std::to_string(count));
        Ring ring = make(count);
        for (KyGePoint2d& point : ring) point = turn * point + KyGeVector2d(5e8, 5e8);
        expectFilled(ring);
        std::reverse(ring.begin(), ring.end());
        expectFilled(ring);
      }
    }
  }
}

// On a small grid many points lie level or in line.
TEST(Triangulation, FillsEverySimpleRingAndSurvivesTheOthers) {
  std::mt19937 random(3);
  int simpleOnes = 0;
  for (int round = 0; round < 6000; ++round) {
    Ring ring(4 + round % 11);
    for (KyGePoint2d& point : ring) point = {random() % 7 - 3.0, random() % 7 - 3.0};
    // The pole lies off the grid, so no point coincides with it.
    const auto angleOf = [](const KyGePoint2d& p) { return (p - KyGePoint2d(0.31, 0.173)).angle(); };
    if (round % 3)
      std::sort(ring.begin(), ring.end(), [&](auto& a, auto& b) { return angleOf(a) < angleOf(b); });
    removeDuplicatePolygonPoints(ring);
    const size_t n = ring.size();
    bool isSimple = n >= 3;
    for (size_t i = 0; i < n; ++i) {
      const KyGePoint2d a = ring[i], b = ring[(i + 1) % n];
      for (size_t k = 0; k < n; ++k) {
        const KyGePoint2d c = ring[k], d = ring[(k + 1) % n];
        // Rejects a corner lying strictly inside an edge; the next line rejects two edges that
        // cross.
        isSimple &= !(orient2d(a, b, c) == 0 && (a - c).dotProduct(b - c) < 0);
        isSimple &= !(orient2d(a, b, c) * orient2d(a, b, d) < 0 && orient2d(c, d, a) * orient2d(c, d, b) < 0);
      }
    }
    simpleOnes += isSimple;
    SCOPED_TRACE(round);
    // A ring that is not simple may be refused, but if it is accepted the result has to fill it.
    if (isSimple || triangulatePolygon(ring)) expectFilled(ring);
    if (HasFailure()) return;
  }
  EXPECT_GT(simpleOnes, 2000);
}

TEST(Triangulation, RefusesWhatItCannotFill) {
  // Too few points, a spike, a crossing, a NaN, points in one line, and too many points.
  const Ring refused[] = {
      {{0, 0}, {1, 1}},           {{0, 0}, {1, 0}, {1, 1}, {1, 0}}, {{0, 0}, {1, 0}, {0, 1}, {1, 1}},
      {{0, 0}, {1, 0}, {NAN, 1}}, {{0, 0}, {1, 1}, {2, 2}},         band(65538)};
  for (const Ring& ring : refused) EXPECT_FALSE(triangulatePolygon(ring)) << &ring - refused;
  expectFilled(band(65536));
  EXPECT_EQ(triangulateFillPolygon({{0, 0}, {1, 0}, {1e-16, 0}, {0, 1}, {0, 1e-14}})->vertices.size(), 4u);
}

TEST(Triangulation, KnowsTheSideOfAPointThatRoundingWouldLose) {
  for (int i = -4; i <= 4; ++i) {
    // Neighbouring points differ by 2^-53, and the exact result is -12 * i * 2^-53. Plain rounding
    // could turn it into zero or the wrong sign.
    const double turn = orient2d({0.5 + i * 0x1p-53, 0.5}, {12, 12}, {24, 24});
    EXPECT_EQ((turn < 0) - (turn > 0), (i > 0) - (i < 0)) << i;
  }
}

}  // namespace
