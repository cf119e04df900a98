/*
 * Checks lines, rays and construction lines on simple coordinates: heights, splitting, offsets,
 * snaps and copies. One template runs the same steps on both unbounded kinds, which differ only in
 * where they start and which snap points they offer.
 */
#include "entities/curves/straight_curve.h"

#include <gtest/gtest.h>

#include "entities/curves/line.h"
#include "entities/curves/ray.h"
#include "entities/curves/xline.h"
#include "entities/made_curves.h"

namespace {

TEST(Line, KeepsItsHeightWhereThePlaneDoesNotCount) {
  const KyDbLine line({0, 0, 5}, {10, 0, 5});
  KyGePoint3d point;
  // The parameter runs from 0 to 1 along the line, and the point comes back with Z 0, while the
  // start point keeps its 5.
  line.getPointAtParam(0.5, point);
  EXPECT_EQ(point, KyGePoint3d(5, 0, 0));
  line.getStartPoint(point);
  EXPECT_EQ(point, KyGePoint3d(0, 0, 5));
}

TEST(Line, IsSplitInItsOwnOrder) {
  MadeCurves pieces;
  // The parameters are out of order and 0.7 comes twice, yet the pieces follow the line and none
  // is empty.
  ASSERT_EQ(KyDbLine({}, {10, 0, 0}).getSplitCurves({0.7, 0.2, 0.7}, pieces.curves), Kyad::eOk);
  const double ends[] = {0, 2, 7, 10};
  ASSERT_EQ(pieces.curves.length(), 3);
  for (int32_t i = 0; i < 3; ++i) {
    EXPECT_EQ(pieces.at<KyDbLine>(i).startPoint(), KyGePoint3d(ends[i], 0, 0));
    EXPECT_EQ(pieces.at<KyDbLine>(i).endPoint(), KyGePoint3d(ends[i + 1], 0, 0));
  }
}

TEST(Line, MovesToTheSideWithoutChangingItsHeight) {
  // The second line is 5 long in plan, whatever its rise of 12. Two units square to (3, 4) are 2 *
  // (-4, 3) / 5 = (-1.6, 1.2).
  const struct {
    KyGePoint3d start, end, side, offset;
  } cases[] = {
      {{0, 0, 0}, {10, 0, 0}, {5, -1, 0}, {0, -2, 0}},
      {{0, 0, 0}, {3, 4, 12}, {-5, 1, 0}, {-1.6, 1.2, 0}},
  };
  for (const auto& c : cases) {
    MadeCurves made;
    ASSERT_EQ(KyDbLine(c.start, c.end).getOffsetCurvesEx(2, made.curves, c.side), Kyad::eOk);
    EXPECT_EQ(made.at<KyDbLine>(0).startPoint(), c.start + c.offset.asVector());
    EXPECT_EQ(made.at<KyDbLine>(0).endPoint(), c.end + c.offset.asVector());
  }
  MadeCurves none;
  // The second of these lines differs from the first just in height, so neither has a direction in
  // plan to be offset from.
  for (const KyGePoint3d& end : {KyGePoint3d(1, 1, 1), KyGePoint3d(1, 1, 9)})
    EXPECT_EQ(KyDbLine({1, 1, 1}, end).getOffsetCurvesEx(2, none.curves, {}), Kyad::eNoOffset);
  EXPECT_TRUE(none.curves.isEmpty());
}

template <class Curve>
void checkUnbounded(double startX, const std::vector<KyGePoint3d>& nearest,
                    const std::vector<KyGePoint3d>& feet) {
  Curve curve;
  curve.setBasePoint({1, 1, 0});
  curve.setUnitDir({2, 0, 0});
  double param = 0;
  KyGePoint3d point;
  ASSERT_EQ(curve.getStartPoint(point), Kyad::eOk);
  EXPECT_EQ(point, KyGePoint3d(startX, 1, 0));
  EXPECT_EQ(curve.getParamAtPoint({5001, 1, 0}, param), Kyad::eOk);
  curve.getPointAtParam(param, point);
  EXPECT_EQ(point, KyGePoint3d(5001, 1, 0));
  // The closest point may lie before the start of a ray at x = 1, unlike the nearest snap, which
  // stops at its base point.
  EXPECT_EQ(curve.getClosestPointTo({-7, 3, 0}, point), Kyad::eOk);
  EXPECT_EQ(point, KyGePoint3d(-7, 1, 0));

  KyDbExtents box;
  EXPECT_EQ(curve.getGeomExtents(box), Kyad::eInvalidInput);
  for (const auto& [mode, expected] :
       {std::pair(KyDb::kSnapNearest, nearest), std::pair(KyDb::kSnapPerpendicular, feet)}) {
    QvPointArray points;
    QvIntegerArray ids;
    curve.getOsnapPoints(mode, 0, {-7, 3, 0}, {-7, 3, 0}, {}, points, ids);
    EXPECT_EQ(std::vector(points.begin(), points.end()), expected);
  }

  MadeCurves made;
  ASSERT_EQ(curve.getOffsetCurvesEx(3, made.curves, {0, 9, 0}), Kyad::eOk);
  ASSERT_EQ(made.at(0).isA(), Curve::desc());
  EXPECT_EQ(made.at<Curve>(0).basePoint(), KyGePoint3d(1, 4, 0));
  EXPECT_EQ(made.at<Curve>(0).unitDir(), KyGeVector3d::kXAxis);
  // The offset curve still holds index 0, so the two pieces follow at 1 and 2.
  ASSERT_EQ(curve.getSplitCurves({KyGePoint3d(5, 1, 0)}, made.curves), Kyad::eOk);
  EXPECT_EQ(made.at<KyDbLine>(2).startPoint(), KyGePoint3d(5, 1, 0));

  curve.transformBy(KyGeMatrix3d::translation({1e7, 0, 0}));
  curve.Mirror({0, 0, 0}, {1, 1, 0});
  const std::unique_ptr<KyRxObject> copy(curve.clone());
  // The direction keeps its length of 2 through moving, mirroring and copying, whereas the offset
  // above has a unit direction.
  EXPECT_EQ(Curve::cast(copy.get())->basePoint(), KyGePoint3d(1, 1e7 + 1, 0));
  EXPECT_EQ(Curve::cast(copy.get())->unitDir(), KyGeVector3d(0, 2, 0));
}

TEST(UnboundedLine, AnswersLikeAVeryLongLine) {
  checkUnbounded<KyDbRay>(1, {{1, 1, 0}}, {});
  checkUnbounded<KyDbXline>(1 - 2e6, {{-7, 1, 0}}, {{-7, 1, 0}});
}

}  // namespace
