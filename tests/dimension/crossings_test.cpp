#include "dimension/layout/crossings.h"

#include <gtest/gtest.h>

using namespace QvDim;

namespace {

Curve2d straight(CurveKind2d kind, double x1, double y1, double x2, double y2) {
  return {kind, {{x1, y1, 0}, {x2, y2, 0}}};
}
Curve2d segment(double x1, double y1, double x2, double y2) {
  return straight(CurveKind2d::kSegment, x1, y1, x2, y2);
}
Curve2d circle(double x, double radius) { return {CurveKind2d::kCircle, {}, {{x, 0, 0}, radius}}; }
Curve2d arc(double start, double end) { return {CurveKind2d::kArc, {}, {{}, 5, start, end}}; }

TEST(DimensionCrossings, CurvesMeetWhereBothHaveThePoint) {
  const struct {
    Curve2d a, b;
    std::vector<KyGePoint3d> points;
    double tolerance = 0;
  } cases[] = {
      {segment(0, 0, 2, 0), segment(1, -1, 1, 1), {{1, 0, 0}}},
      {segment(0, 0, 2, 0), segment(3, -1, 3, 1), {}},
      {straight(CurveKind2d::kRay, 0, 0, 2, 0), segment(3, -1, 3, 1), {{3, 0, 0}}},
      {straight(CurveKind2d::kRay, 2, 0, 0, 0), straight(CurveKind2d::kEndlessLine, 3, 5, 3, 6), {}},
      {segment(0, 0, 2, 0), segment(2, 0, 4, 0), {{2, 0, 0}}, 1e-9},
      {segment(-9, 0, 9, 0), circle(0, 5), {{5, 0, 0}, {-5, 0, 0}}},
      {arc(5.5, 1), segment(-9, 0, 9, 0), {{5, 0, 0}}},
      {segment(5, -1, 5, 1), circle(0, 5), {{5, 0, 0}}},
      {segment(5.001, -1, 5.001, 1), circle(0, 5), {{5.001, 0, 0}}, 0.01},
      {segment(0, 0, 4.999, 0), arc(0, 1), {{5, 0, 0}}, 0.01},
      {segment(0, 0, 4.999, 0), arc(0, 1), {}},
      {circle(6, 5), arc(0, 3), {{3, 4, 0}}},
      {circle(0, 4), circle(0, 5), {}},
  };
  for (const auto& each : cases)
    EXPECT_EQ(crossCurves2d(each.a, each.b, each.tolerance), each.points) << &each - cases;
}

TEST(DimensionCrossings, LinesSayWhichSegmentsHaveTheirCrossing) {
  KyGePoint3d point;
  EXPECT_EQ(intersectLines2d({{}, {2, 0, 0}}, {{3, -1, 0}, {3, 1, 4}}, point), kOnSecond);
  EXPECT_EQ(point, KyGePoint3d(3, 0, 2));
  EXPECT_FALSE(intersectLines({{}, {2, 0, 0}}, {{3, -1, 0}, {3, 1, 0}}, true));
  EXPECT_EQ(intersectLines2d({{}, {2, 0, 0}}, {{0, 1, 0}, {1, 1, 0}}, point), kParallel);
}

}  // namespace
