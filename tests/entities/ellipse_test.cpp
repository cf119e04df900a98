/*
 * Checks the ellipse entity against a polar formula that is worked out here, without calling the
 * entity. A Row makes the entity and also gives the points of the arc it should draw, so lengths,
 * areas, boxes, pieces, offsets and moved copies can be compared with sums over many short chords.
 * One test runs these checks for each setting and kind of arc. The others use small ellipses whose
 * results can be worked out by hand: splitting a whole one, its grips and snaps, and reading an
 * old file layout.
 */
#include "entities/curves/ellipse.h"

#include <numbers>

#include "database/values/memory_filer.h"
#include "entities/polylines.h"

using std::numbers::pi;

namespace {

const KyGeVector3d kUp = KyGeVector3d::kZAxis;

// Radii 1 and 0.4, with many points of the arc that is drawn.
struct Row {
  Setting setting;
  // Angles in radians, measured from the major axis about the normal. An end below the start means
  // that the arc runs on through zero.
  double start, end;
  bool isFromBelow;

  // The major axis (0.6, 0.8) has length 1 before scaling, so the major radius is the setting's
  // size and the minor one 0.4 of it.
  std::unique_ptr<KyDbEllipse> make() const {
    return std::make_unique<KyDbEllipse>(setting.place, isFromBelow ? -kUp : kUp,
                                         KyGeVector3d(0.6, 0.8, 0) * setting.size, 0.4, start, end);
  }
  // Gives the point at a share of the sweep, 0 to 1, counter-clockwise as seen from above. From
  // below the angles count the other way, so an arc from 0.3 to 2.1 is run through from -2.1 to
  // -0.3 and begins at its end angle.
  KyGePoint2d at(double part) const {
    const double sweep = raiseEnd(start, end) - start, angle = (isFromBelow ? -end : start) + sweep * part;
    // The polar form takes the angle as a direction from the center, not as the ellipse's
    // parameter: direction 0 gives 0.4 / 0.4 = 1, a quarter turn 0.4 / 1 = 0.4.
    const double radius = 0.4 / std::hypot(0.4 * std::cos(angle), std::sin(angle));
    return setting.place + KyGeVector2d(0.6, 0.8).rotateBy(angle) * (radius * setting.size);
  }
};

double distanceTo(const KyDbCurve& curve, const KyGePoint2d& point) {
  KyGePoint3d closest;
  curve.getClosestPointTo(point, closest);
  return closest.distanceTo(point);
}

void checkMeasures(const Row& row, const KyDbEllipse& ellipse) {
  constexpr int kSteps = 10000;
  const double tolerance = 10 * row.setting.tolerance();
  double length = 0, area = 0, number = 0;
  KgeBox2d box;
  const KyGePoint2d start = row.at(0);
  KyGePoint2d last = start;
  box.add(start);
  for (int i = 1; i <= kSteps; ++i) {
    const KyGePoint2d point = row.at(double(i) / kSteps);
    length += point.distanceTo(last);
    // Triangles fanned out from the start point add up to the area between the arc and the chord
    // that closes it. Length and area both need the previous point, so last may only move on after
    // them.
    area += (last - start).crossProduct(point - last) / 2;
    box.add(last = point);
    // The costlier queries are compared at steps 3000, 6000 and 9000 only, against the length
    // summed so far.
    if (i % 3000 != 0) continue;
    KyGePoint3d found;
    ASSERT_EQ(ellipse.getPointAtDist(length, found), Kyad::eOk);
    EXPECT_LE(found.distanceTo(point), tolerance);
    ASSERT_EQ(ellipse.getDistAtPoint(point, number), Kyad::eOk);
    EXPECT_NEAR(number, length, tolerance);
  }
  KyGePoint3d first, second;
  ellipse.getStartPoint(first);
  ellipse.getEndPoint(second);
  EXPECT_TRUE(areAt({first, second}, {start, last}, tolerance));
  EXPECT_NEAR(wholeLength(ellipse), length, tolerance);
  ellipse.getArea(number);
  EXPECT_NEAR(number, area, tolerance * row.setting.size);
  KyDbExtents extents;
  ellipse.getGeomExtents(extents);
  EXPECT_TRUE(areAt({extents.minPoint(), extents.maxPoint()}, {box.min, box.max}, tolerance));
  // The center is not on the curve, so it has no distance along it.
  EXPECT_EQ(ellipse.getDistAtPoint(row.setting.place, number), Kyad::eInvalidInput);
}

void checkPiecesAndOffsets(const Row& row, const KyDbEllipse& ellipse) {
  const double tolerance = row.setting.tolerance();
  MadeCurves pieces, offsets;
  // The places are out of order and one is given twice; neither may add a piece. Two cuts leave
  // three pieces of an open arc but two of a closed one, where the piece over the start stays
  // whole.
  ASSERT_EQ(ellipse.getSplitCurves({row.at(0.7), row.at(0.2), row.at(0.7)}, pieces.curves), Kyad::eOk);
  ASSERT_EQ(pieces.curves.length(), ellipse.isClosed() ? 2 : 3);
  double length = 0;
  for (int32_t i = 0; i < pieces.curves.length(); ++i) {
    length += wholeLength(pieces.at(i));
    for (const KyGePoint2d& point : pointsAlong(pieces.at(i), 3))
      EXPECT_LE(distanceTo(ellipse, point), tolerance);
  }
  EXPECT_NEAR(length, wholeLength(ellipse), tolerance);

  // Of a concentric ellipse, the ends lie in the same directions.
  const KyGePoint2d center = row.setting.place;
  // The side point lies outside, so both radii grow by 0.1: 1 becomes 1.1 and 0.4 becomes 0.5,
  // hence the ratio 0.5 / 1.1.
  ASSERT_EQ(ellipse.getOffsetCurvesEx(0.1 * row.setting.size, offsets.curves,
                                      center + (row.at(0.5) - center) * 1.1),
            Kyad::eOk);
  EXPECT_NEAR(offsets.at<KyDbEllipse>(0).radiusRatio(), 0.5 / 1.1, 1e-12);
  EXPECT_NEAR((pointsAlong(offsets.at(0), 1)[0] - center).angleTo(row.at(0) - center), 0, 1e-6);
  // Going inward by 0.4 would leave a minor radius of nothing, which is refused.
  EXPECT_EQ(ellipse.getOffsetCurvesEx(0.4 * row.setting.size, offsets.curves,
                                      center + (row.at(0.5) - center) * 0.9),
            Kyad::eNoOffset);
}

void checkMoves(const Row& row) {
  const KyGePoint3d a = row.setting.at(0.3, 0.1), b = row.setting.at(-1, 2);
  // Uneven scaling doesn't keep the axes at right angles: (3, 0.5) takes (0.6, 0.8) to (1.8, 0.4)
  // and the minor (-0.32, 0.24) to (-0.96, 0.12), so new axes have to be found. Negative factors
  // and the mirroring also reverse the sense of the arc.
  for (const KyGeMatrix3d& matrix : {KyGeMatrix3d::rotation(2, kUp, a), KyGeMatrix3d::scaling(-1, 1, 1, a),
                                     KyGeMatrix3d::scaling(3, 0.5, 1, a),
                                     KyGeMatrix3d::scaling(0.2, -2, 1, a), KyGeMatrix3d::mirroring(a, b)}) {
    const auto moved = row.make();
    // Mirror and transformBy are separate entries that must give the same image.
    matrix == KyGeMatrix3d::mirroring(a, b) ? moved->Mirror(a, b) : moved->transformBy(matrix);
    const auto image = [&](double part) { return (matrix * row.at(part).Point3d()).convertXYPlanar2d(); };
    double length = 0;
    for (int i = 1; i <= 400; ++i) length += image(i / 400.0).distanceTo(image((i - 1) / 400.0));
    EXPECT_NEAR(wholeLength(*moved), length, 1e-3 * length);
    for (const double part : {0.0, 0.4, 1.0})
      EXPECT_LE(distanceTo(*moved, image(part)), row.setting.tolerance());
  }
}

TEST(Ellipse, EveryQueryIsAboutTheArcThatIsDrawn) {
  for (const Setting& setting : kSettings) {
    // These are a plain arc, one over the zero angle (4 to 1 sweeps about 3.28), one seen from
    // below, and two closed ones, of which the first begins off the axes.
    for (const Row& row :
         {Row{setting, 0.3, 2.1, false}, Row{setting, 4, 1, false}, Row{setting, 0.3, 2.1, true},
          Row{setting, 1, 1 + kgeTurn, false}, Row{setting, 0, kgeTurn, true}}) {
      SCOPED_TRACE(testing::Message()
                   << setting << " from " << row.start << (row.isFromBelow ? ", from below" : ""));
      checkMeasures(row, *row.make());
      checkPiecesAndOffsets(row, *row.make());
      checkMoves(row);
    }
  }
}

TEST(Ellipse, WholeOneNeedsAPlaceToBeSplit) {
  const KyDbEllipse ellipse({}, kUp, {4, 0, 0}, 0.5);
  MadeCurves pieces;
  EXPECT_EQ(ellipse.getSplitCurves(KyArray<double>(), pieces.curves), Kyad::eInvalidInput);
  EXPECT_EQ(ellipse.getSplitCurves(KyArray<double>{1, NAN}, pieces.curves), Kyad::eInvalidInput);
  ASSERT_EQ(ellipse.getSplitCurves(KyArray<double>{pi / 2}, pieces.curves), Kyad::eOk);
  // Both ends of the full turn are the same place, so this makes one closed piece. It is added
  // behind the piece of the call before, which makes two in the array.
  ASSERT_EQ(ellipse.getSplitCurves(KyArray<double>{0, kgeTurn}, pieces.curves), Kyad::eOk);
  ASSERT_EQ(pieces.curves.length(), 2);
  EXPECT_TRUE(pieces.at<KyDbEllipse>(0).isClosed());
  EXPECT_EQ(pointsAlong(pieces.at(0), 1)[0], KyGePoint2d(0, 2));
}

TEST(Ellipse, GripsAndSnaps) {
  KyDbEllipse whole({}, kUp, {4, 0, 0}, 0.5);
  // Grip 1 is the end of the major axis and grip 4 the far end of the minor one. The major radius
  // becomes 4 + 2 = 6 while the minor stays 2, then that becomes 3. There is no grip 5, and asking
  // for it changes nothing.
  whole.moveGripPointsAt({1}, {2, 0, 0});
  whole.moveGripPointsAt({4}, {0, -1, 0});
  whole.moveGripPointsAt({5}, {1, 1, 0});
  EXPECT_TRUE(areAt(gripsOf(whole), {{0, 0}, {6, 0}, {-6, 0}, {0, 3}, {0, -3}}));
  EXPECT_TRUE(snapPoints(whole, KyDb::kSnapEnd).isEmpty());
  EXPECT_TRUE(snapPoints(whole, KyDb::kSnapPerpendicular, {9, 0, 0}).isEmpty());
  EXPECT_TRUE(snapPoints(whole, KyDb::kSnapTangent, {1, 1, 0}).isEmpty());
  // The points of contact from (6, 3) lie on x / 6 + y / 3 = 1, which meets the ellipse at (6, 0)
  // and (0, 3). From (-10, 0) they lie at x = -36 / 10 = -3.6, with y = 3 * 0.8 = 2.4 to either
  // side.
  EXPECT_TRUE(areAt(snapPoints(whole, KyDb::kSnapTangent, {6, 3, 0}), {{6, 0}, {0, 3}}));
  EXPECT_TRUE(areAt(snapPoints(whole, KyDb::kSnapTangent, {-10, 0, 0}), {{-3.6, 2.4}, {-3.6, -2.4}}));

  KyDbEllipse lower({}, -kUp, {4, 0, 0}, 0.5, 0, pi);
  EXPECT_TRUE(areAt(snapPoints(lower, KyDb::kSnapMiddle), {{0, -2}}));
  // The start grip at (-4, 0) is dragged to (0, -5). Only its direction from the center counts, so
  // the arc now starts at (0, -2) on the unchanged ellipse.
  lower.moveGripPointsAt({1}, {4, -5, 0});
  EXPECT_TRUE(areAt(gripsOf(lower), {{0, 0}, {0, -2}, {4, 0}}));
}

TEST(Ellipse, OldFilesHoldTheAngleOfTheAxis) {
  // The fields are written by hand in the order of version 8: the base class, the center, the
  // angle of the major axis, then the two radii 4 and 2. A quarter turn puts the major axis on +y
  // and the minor one on -x.
  KyDbDwgFilerImplement filer(KyDb::kCopyFiler, 8);
  KyDbCurve().dwgOutFields(&filer);
  filer.writePoint3d({1, 2, 0});
  for (const double value : {pi / 2, 4.0, 2.0, 0.0, 1.0}) filer.writeReal(value);
  filer.seek(0, 0);
  KyDbEllipse ellipse;
  ASSERT_EQ(ellipse.dwgInFields(&filer), Kyad::eOk);
  EXPECT_EQ(ellipse.majorAxis(), KyGeVector3d(0, 4, 0));
  EXPECT_EQ(ellipse.minorAxis(), KyGeVector3d(-2, 0, 0));
}

}  // namespace
