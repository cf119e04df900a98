/*
 * Tests the polyline itself: how it keeps its vertices, bulges and widths, reads them from a
 * filer, and answers as a curve. Vertices are read back through valuesOf and compared as plain
 * numbers. Answers about the curve are compared with TrueSegment lists and sums made from them, at
 * the places and sizes of kSettings. Other tests check which status comes back for bad input, that
 * a change is seen by the next query, and what splitting, exploding, mirroring, grips and snaps
 * give.
 */
#include <deque>
#include <numbers>

#include "database/drawing/guards.h"
#include "database/values/memory_filer.h"
#include "entities/curves/arc.h"
#include "entities/curves/line.h"
#include "entities/polylines.h"
#include "entities/polylines/polyline_pieces.h"
#include "foundation/scoped.h"

using std::numbers::pi;

namespace {

// x, bulge and the two widths of each vertex.
using Values = std::vector<std::array<double, 4>>;

// Leaves out y and z, so tests that use it tell their vertices apart by x.
Values valuesOf(const KyDbPolyline& polyline) {
  std::vector<KyGePoint3d> points;
  std::vector<double> bulges, starts, ends;
  polyline.getAllData(points, bulges, starts, ends);
  Values values;
  for (size_t i = 0; i < points.size(); ++i) values.push_back({points[i].x, bulges[i], starts[i], ends[i]});
  return values;
}

// Lines, arcs to both sides, one of more than half a circle (bulge 2) and one that is almost
// straight. The last bulge belongs to the closing segment and counts only when the polyline is
// closed.
const Corners kShape{{0, 0}, {1, 0, 0.7}, {1, 0.5, -0.3}, {0.4, 0.7}, {0.3, 0.5, 2}, {0.1, 0.5, 1e-4}};

TEST(Polyline, KeepsItsVerticesInOrderWhereverTheyComeAndGo) {
  KyDbPolyline polyline;
  std::deque<double> truth;
  Dice dice(1);
  for (int step = 0; step < 600; ++step) {
    // An empty list must get a vertex. Otherwise the list mostly grows for 300 steps and then
    // mostly shrinks.
    const bool adds = truth.empty() || dice.between(0, 1) < (step < 300 ? 0.7 : 0.3);
    // The highest index allowed: the size when adding, which appends, and one less when removing.
    const double last = static_cast<double>(truth.size()) - !adds;
    // Clamping sends about a third of the steps to each end. With last = 10 the dice span -10 to
    // 21, and what falls below 0 or above 10 becomes the first or last index.
    const auto index = static_cast<uint32_t>(std::clamp(dice.between(-last, 2 * last + 1), 0.0, last));
    ASSERT_EQ(adds ? polyline.addVertexAt(index, KyGePoint2d(step, 0)) : polyline.removeVertexAt(index),
              Kyad::eOk);
    adds ? truth.insert(truth.begin() + index, step) : truth.erase(truth.begin() + index);
    const Values values = valuesOf(polyline);
    ASSERT_TRUE(std::equal(truth.begin(), truth.end(), values.begin(), values.end(),
                           [](double x, const auto& vertex) { return x == vertex[0]; }));
  }

  // Adding at this index would be a valid append, so the first call goes one further.
  const uint32_t beyond = polyline.numVerts();
  KyGePoint3d point;
  double number = 0;
  for (const auto status :
       {polyline.addVertexAt(beyond + 1, point), polyline.removeVertexAt(beyond),
        polyline.getPointAt(beyond, point), polyline.setPointAt(beyond, point),
        polyline.setBulgeAt(beyond, 1), KyDbPolylineCompute(&polyline).setWidthsAt(-1, 1, 1)})
    EXPECT_EQ(status, Kyad::eNoSuchIndex);
  // These two getters answer with another status than the calls above.
  EXPECT_EQ(polyline.getBulgeAt(beyond, number), Kyad::eInvalidInput);
  EXPECT_EQ(polyline.getWidthsAt(beyond, number, number), Kyad::eInvalidInput);
}

TEST(Polyline, WidthsAndBulges) {
  KyDbPolyline polyline;
  // A bulge of 1e-11 and a width of 2e-6 are taken as 0, and so is the negative width of the next
  // vertex.
  polyline.addVertexAt({0, 0, 0}, 1e-11, 2e-6, 0);
  polyline.addVertexAt({1, 0, 0}, 0.5, -3, 1);
  polyline.addVertexAt({2, 0, 0}, 0.25);
  EXPECT_EQ(valuesOf(polyline), (Values{{0, 0, 0, 0}, {1, 0.5, 0, 1}, {2, 0.25, 0, 0}}));
  polyline.reverse();
  // Bulge and widths belong to the segment after a vertex. The one from x = 1 to 2 now starts at
  // 2, with its bulge negated and its widths swapped. The bulge of the closing segment moves to
  // the vertex that is now last.
  EXPECT_EQ(valuesOf(polyline), (Values{{2, -0.5, 1, 0}, {1, 0, 0, 0}, {0, -0.25, 0, 0}}));

  polyline.setConstantWidth(2);
  // With a constant width of 2 set, the negative start width takes that value, while setWidthsAt
  // turns negative widths into 0. Doubling then gives 4 and 8 here.
  polyline.addVertexAt({3, 0, 0}, 0, -1, 4);
  polyline.setWidthsAt(1, -1, -1);
  EXPECT_EQ(polyline.sclaeWidth(0), Kyad::eInvalidInput);
  EXPECT_EQ(polyline.sclaeWidth(2), Kyad::eOk);
  const Values wide{{2, -0.5, 4, 4}, {1, 0, 0, 0}, {0, -0.25, 4, 4}, {3, 0, 4, 8}};
  EXPECT_EQ(valuesOf(polyline), wide);
  const std::unique_ptr<KyRxObject> copy(polyline.clone());
  EXPECT_EQ(valuesOf(*KyDbPolyline::cast(copy.get())), wide);
  polyline.setConstantWidth(0);
  EXPECT_EQ(valuesOf(polyline), (Values{{2, -0.5, 0, 0}, {1, 0, 0, 0}, {0, -0.25, 0, 0}, {3, 0, 0, 0}}));
}

TEST(Polyline, ReadsWhatOtherWritersLeave) {
  // The fields carry no names, so they must be written in the order in which dwgInFields reads
  // them.
  KyDbDwgFilerImplement filer(KyDb::kCopyFiler, 6);
  KyDbCurve().dwgOutFields(&filer);
  filer.writeInt8(2);
  filer.writeReal(1.5);
  filer.writeReal(0);
  // A kind that doesn't exist, and a vertex without widths.
  for (const int8_t kind : {9, 1}) {
    filer.writeInt8(kind);
    for (int axis = 0; axis < 3; ++axis) filer.writeReal(kind);
  }
  filer.writeInt8(0);
  filer.writeInt(3);
  filer.seek(0, 0);
  // Starts closed and with six vertices, so anything that reading fails to replace would show.
  const auto polyline = polylineOf(kShape, true);
  ASSERT_EQ(polyline->dwgInFields(&filer), Kyad::eOk);
  // The entry of kind 9 is skipped with its three numbers. The vertex without widths gets the 1.5
  // written before the vertices.
  EXPECT_EQ(valuesOf(*polyline), (Values{{1, 0, 1.5, 1.5}}));
  EXPECT_FALSE(polyline->isClosed());
  EXPECT_EQ(polyline->getType(), 0);
}

TEST(Polyline, EveryQueryHasTheTrueAnswer) {
  for (const Setting& setting : kSettings) {
    for (const bool isClosed : {false, true}) {
      SCOPED_TRACE(testing::Message() << setting << (isClosed ? ", closed" : ""));
      const auto polyline = polylineOf(kShape, isClosed, setting);
      const std::vector<TrueSegment> segments = trueSegments(*polyline);
      const double tolerance = setting.tolerance();
      double param = 0, length = 0, area = 0, number = 0;
      KgeBox2d box;
      KyGePoint3d point;
      for (const TrueSegment& segment : segments) {
        // A line takes 1 of the parameter and an arc its sweep in radians. The arc with bulge 0.7
        // sweeps 4 * atan(0.7) = 2.443 and so runs from 1 to 3.443.
        const double span = segment.bulge == 0 ? 1 : std::abs(segment.sweep());
        for (const double part : {0.3, 0.9, 1.0}) {
          const double t = param + span * part, distance = length + segment.length() * part;
          ASSERT_EQ(polyline->getPointAtParam(t, point), Kyad::eOk);
          EXPECT_LE(point.distanceTo(segment.at(part)), tolerance);
          ASSERT_EQ(polyline->getPointAtDist(distance, point), Kyad::eOk);
          EXPECT_LE(point.distanceTo(segment.at(part)), tolerance);
          // At a joint the direction may jump, and the last end of a closed polyline is also its
          // start, so neither query has one plain answer there.
          if (part == 1) continue;
          ASSERT_EQ(polyline->getDistAtPoint(segment.at(part), number), Kyad::eOk);
          EXPECT_NEAR(number, distance, tolerance);
          KyGeVector3d derivative;
          ASSERT_EQ(polyline->getFirstDeriv(segment.at(part), derivative), Kyad::eOk);
          // The slope between two points close by on either side. The points are 2e-3 of the
          // segment apart, and span turns that into the curve's parameter.
          const KyGeVector3d step = (segment.at(part + 1e-3) - segment.at(part - 1e-3)) / (2e-3 * span);
          EXPECT_LE((derivative - step).length(), 1e-4 * step.length());
        }
        constexpr int kSteps = 4000;
        for (int i = 0; i < kSteps; ++i) {
          const KyGePoint2d a = segment.at(double(i) / kSteps), b = segment.at(double(i + 1) / kSteps);
          // Trapezoids between the curve and the height of setting.place. Taking that height off
          // first keeps the digits when the place is far from the origin. The sign depends on the
          // direction of travel, hence the abs below.
          area += (a.y - setting.place.y + (b.y - setting.place.y)) / 2 * (b.x - a.x);
          box.add(a);
          box.add(b);
        }
        param += span;
        length += segment.length();
      }

      EXPECT_NEAR(wholeLength(*polyline), length, tolerance);
      polyline->getArea(number);
      EXPECT_NEAR(number, std::abs(area), tolerance * setting.size);
      KyDbExtents extents;
      polyline->getGeomExtents(extents);
      EXPECT_TRUE(areAt({extents.minPoint(), extents.maxPoint()}, {box.min, box.max}, tolerance));
      // Beyond the ends nothing is clamped or wrapped round, not even when the polyline is closed.
      EXPECT_EQ(polyline->getPointAtParam(param + 1e-6, point), Kyad::eInvalidInput);
      EXPECT_EQ(polyline->getDistAtParam(-0.5, number), Kyad::eInvalidInput);
      EXPECT_EQ(polyline->getPointAtDist(length * 1.001, point), Kyad::eInvalidInput);

      Dice dice(2);
      for (int i = 0; i < 50; ++i) {
        const KyGePoint2d given = setting.at(dice.between(-1, 2), dice.between(-1, 2));
        ASSERT_EQ(polyline->getClosestPointTo(given, point), Kyad::eOk);
        // Two checks are needed: the point must be as near as the nearest one, and it must lie on
        // the polyline.
        EXPECT_NEAR(point.distanceTo(given), trueDistance(segments, given), tolerance);
        EXPECT_LE(trueDistance(segments, point.convertXYPlanar2d()), tolerance);
      }

      QvPointArray samples;
      KyArray<double> none;
      ASSERT_EQ(polyline->getSamplePoints(1e-3 * setting.size, samples, none), Kyad::eOk);
      for (int32_t i = 1; i < samples.length(); ++i) {
        // A chord strays most from an arc near its middle, so one point per chord is enough.
        const KyGePoint3d middle = samples[i] + (samples[i - 1] - samples[i]) / 2;
        EXPECT_LE(trueDistance(segments, middle.convertXYPlanar2d()), 1e-3 * setting.size);
      }
    }
  }
}

TEST(Polyline, PointsBesideItAndBeyondItsEnds) {
  const auto polyline = polylineOf({{0, 0}, {4, 0}, {4, 0}, {4, 4, 1}, {2, 4}}, false);
  double param = 0;
  ASSERT_EQ(polyline->getParamAtPoint({5, -1, 0}, param), Kyad::eOk);
  // The point lies beyond the corner at (4, 0), where no segment has a foot for it, and the corner
  // itself is the answer. That vertex is there twice, and the first one's parameter counts.
  EXPECT_EQ(param, 1);
  ASSERT_EQ(polyline->getParamAtPoint({0, -1, 0}, param), Kyad::eOk);
  EXPECT_EQ(param, 0);
  // Before the start there is no such corner, so 1e-3 outside is already refused.
  EXPECT_EQ(polyline->getParamAtPoint({-1e-3, -1, 0}, param), Kyad::eInvalidInput);

  // The last arc has its centre at (3, 4) and the radius 1. Extended to a full circle it reaches
  // down to (3, 3), only 0.2 from the given point, while the line at x = 4 is 1 away.
  const struct {
    KyGePoint2d given;
    bool extend;
    KyGePoint2d closest;
  } cases[] = {{{-3, 1}, false, {0, 0}},
               {{-3, 1}, true, {-3, 0}},
               {{3, 2.8}, false, {4, 2.8}},
               {{3, 2.8}, true, {3, 3}}};
  for (const auto& c : cases) {
    // The height put in here must come back unchanged.
    KyGePoint3d closest(0, 0, 5);
    ASSERT_EQ(polyline->getClosestPointTo(c.given, closest, c.extend), Kyad::eOk);
    EXPECT_EQ(closest, KyGePoint3d(c.closest.x, c.closest.y, 5));
  }
}

TEST(Polyline, ForgetsItsCurveAtEveryChange) {
  const Scoped unchecked(getArxData().assertWrite, false);
  const auto polyline = polylineOf({{0, 0}, {3, 0}, {3, 4}}, false);
  // Asks for the extents and the length after each change, so that a curve has been worked out
  // before the next change and would be found stale.
  const auto expect = [&](double length, double right) {
    KyDbExtents extents;
    polyline->getGeomExtents(extents);
    EXPECT_DOUBLE_EQ(wholeLength(*polyline), length);
    EXPECT_DOUBLE_EQ(extents.maxPoint().x, right);
  };
  expect(7, 3);
  polyline->setClosed(true);
  expect(12, 3);
  polyline->transformBy(KyGeMatrix3d::scaling(2));
  expect(24, 6);
  polyline->setBulgeAt(1, 1);
  // The side of 8 from (6, 0) to (6, 8) becomes a half circle of radius 4, so 24 - 8 + 4 * pi, and
  // it reaches out to x = 6 + 4.
  expect(16 + 4 * pi, 10);
  polyline->removeVertexAt(1);
  expect(20, 6);
  KyDbPolylineCompute(polyline.get()).setPointAt(1, {1, 0, 0});
  expect(2, 1);
}

TEST(Polyline, WithoutACurveAnswersNothing) {
  installEntityGeometry();
  const KyDbLine line({0.5, -1, 0}, {0.5, 1, 0});
  // No vertex, a single one, one that is no number, an infinite bulge, and a coordinate too large
  // to calculate with.
  for (const Corners& corners :
       {Corners{}, Corners{{1, 1}}, Corners{{0, 0}, {1, 0}, {NAN, 0}},
        Corners{{0, 0}, {1, 0, INFINITY}, {2, 0}}, Corners{{0, 0}, {1, 0}, {1e300, 0}}}) {
    const auto polyline = polylineOf(corners, true);
    double number = 0;
    KyGePoint3d point;
    KyDbExtents extents;
    QvPointArray points;
    MadeCurves made;
    for (const auto status : {polyline->getEndParam(number), polyline->getPointAtDist(0, point),
                              polyline->getClosestPointTo({}, point), polyline->getGeomExtents(extents),
                              polyline->getOffsetCurvesEx(1, made.curves, {}),
                              polyline->getSplitCurves(KyArray<double>{0.5}, made.curves),
                              line.intersectWith(polyline.get(), KyDb::kExtendNeither, points)})
      EXPECT_EQ(status, Kyad::eInvalidInput) << corners.size();
    // Only success is ruled out here, so which status getArea gives is left open.
    EXPECT_NE(polyline->getArea(number), Kyad::eOk);
  }

  const auto polyline = polylineOf(kShape, false);
  for (const double bad : {NAN, INFINITY, -INFINITY}) {
    KyGePoint3d point;
    double param = 0;
    MadeCurves made;
    for (const auto status :
         {polyline->getPointAtParam(bad, point), polyline->getPointAtDist(bad, point),
          polyline->getDistAtParam(bad, param), polyline->getParamAtPoint({bad, 0, 0}, param),
          polyline->getOffsetCurvesEx(bad, made.curves, {}),
          polyline->getOffsetCurvesEx(1, made.curves, {bad, 0, 0}),
          polyline->getSplitCurves(KyArray<double>{1, bad}, made.curves)})
      EXPECT_EQ(status, Kyad::eInvalidInput) << bad;
  }
}

// Widths and heights grow with the distance, so each vertex of a piece tells where it should be. The polyline
// comes back to its second vertex, where a search by place would go astray.
TEST(Polyline, PiecesAddUpInLengthWidthsAndHeights) {
  for (const Setting& setting : kSettings) {
    SCOPED_TRACE(setting);
    const auto polyline =
        polylineOf({{0, 0}, {1, 0, 0.7}, {2, 1, 1e-6}, {1, 1, -2}, {1, 0}, {1, -1, 0.3}}, true, setting);
    std::vector<double> reached{0};
    // The segments are taken before the loop changes heights and widths. Both then equal the
    // distance from the start, the widths with 1 added, so a piece cut anywhere shows whether it
    // was interpolated rightly.
    for (const TrueSegment& segment : trueSegments(*polyline)) {
      const auto index = static_cast<uint32_t>(reached.size() - 1);
      reached.push_back(reached.back() + segment.length());
      polyline->setPointAt(index, {segment.start.x, segment.start.y, reached[index]});
      polyline->setWidthsAt(index, 1 + reached[index], 1 + reached.back());
    }
    // The parameter 1 is the second vertex. It is given twice but makes one cut, so with the seven
    // below there are eight cuts and nine pieces. The order is mixed on purpose, as the pieces
    // must still come in the order of the curve.
    KyArray<double> params{1, 1};
    for (const double part : {0.97, 0.05, 0.2, 0.25, 0.35, 0.6, 0.9})
      polyline->getParamAtDist(part * reached.back(), params[params.append(0)]);

    MadeCurves pieces;
    ASSERT_EQ(splitPolylineAtParams(*polyline->getKyDbPolylineImp(), params, pieces.curves, true), Kyad::eOk);
    ASSERT_EQ(pieces.curves.length(), 9);
    double distance = 0;
    for (int32_t i = 0; i < pieces.curves.length(); ++i) {
      const KyDbPolyline& piece = pieces.at<KyDbPolyline>(i);
      uint32_t index = 0;
      for (const TrueSegment& segment : trueSegments(piece)) {
        const QvPolylineVertex& vertex = piece.getKyDbPolylineImp()->vertices()[index++];
        KyGePoint3d middle;
        polyline->getPointAtDist(distance + segment.length() / 2, middle);
        EXPECT_LE(middle.distanceTo(segment.at(0.5)), setting.tolerance());
        // Heights rise up to the last vertex. The closing segment keeps that height instead of
        // going back to the first vertex's.
        EXPECT_NEAR(vertex.point.z, std::min(distance, reached[5]), setting.tolerance());
        EXPECT_NEAR(vertex.startWidth, 1 + distance, setting.tolerance());
        distance += segment.length();
        EXPECT_NEAR(vertex.endWidth, 1 + distance, setting.tolerance());
      }
    }
    EXPECT_NEAR(distance, reached.back(), setting.tolerance());
  }
}

TEST(Polyline, SplitsAtItsEndsAndAtPoints) {
  const auto polyline = polylineOf({{0, 0}, {2, 0, 1}, {4, 0}}, false);
  MadeCurves pieces;
  // One point off the polyline refuses the whole call. The count of 4 below also shows that no
  // piece was left behind in the list.
  EXPECT_EQ(polyline->getSplitCurves(QvPointArray{{1, 0, 0}, {-1, 0, 0}}, pieces.curves),
            Kyad::eInvalidInput);
  ASSERT_EQ(polyline->getSplitCurves(QvPointArray{{2, 0, 0}, {4, 0, 0}, {0, 0, 0}}, pieces.curves),
            Kyad::eOk);
  // A cut at either end gives a piece of no length, here the first and the last, each with its
  // vertex twice.
  const std::vector<Values> expected{{{0}, {0}}, {{0}, {2}}, {{2, 1}, {4}}, {{4}, {4}}};
  ASSERT_EQ(pieces.curves.length(), 4);
  for (int32_t i = 0; i < 4; ++i) EXPECT_EQ(valuesOf(pieces.at<KyDbPolyline>(i)), expected[i]) << i;
}

TEST(Polyline, ExplodesAndMirrors) {
  for (const Setting& setting : kSettings) {
    const auto polyline = polylineOf(kShape, true, setting);
    // Taken before Mirror changes the polyline, as the exploded parts are compared with the old
    // shape and the mirrored one is worked out from it.
    const std::vector<TrueSegment> segments = trueSegments(*polyline);
    MadeCurves parts;
    ASSERT_EQ(polyline->explode(parts.curves), Kyad::eOk);
    ASSERT_EQ(parts.curves.length(), 6);
    const KyGePoint2d a = setting.at(0.2, 0.1), b = setting.at(-1, 3);
    EXPECT_EQ(polyline->Mirror(a, a), Kyad::eInvalidInput);
    ASSERT_EQ(polyline->Mirror(a, b), Kyad::eOk);
    for (int32_t i = 0; i < 6; ++i) {
      const KyGePoint2d middle = segments[i].at(0.5);
      // Even the arc with bulge 1e-4 has to come out as an arc.
      EXPECT_EQ(parts.at(i).isA(), segments[i].bulge == 0 ? KyDbLine::desc() : KyDbArc::desc());
      EXPECT_NEAR(wholeLength(parts.at(i)), segments[i].length(), setting.tolerance()) << setting;
      EXPECT_LE(pointsAlong(parts.at(i), 2)[1].distanceTo(middle), setting.tolerance()) << setting;
      const KyGePoint2d mirrored = KyGeMatrix2d::mirroring(KyGeLine2d(a, b)) * middle;
      EXPECT_LE(trueSegments(*polyline)[i].at(0.5).distanceTo(mirrored), setting.tolerance()) << setting;
    }
  }
}

TEST(Polyline, GripsAndSnaps) {
  const auto polyline = polylineOf({{0, 0, 1}, {2, 0}, {2, 2, 1}, {0, 2}}, true);
  // The vertices and the middles of the two arcs, in the order of the curve. Straight segments
  // have no grip of their own.
  EXPECT_TRUE(areAt(gripsOf(*polyline), {{0, 0}, {1, -1}, {2, 0}, {2, 2}, {1, 3}, {0, 2}}));
  QvIntegerArray bases;
  polyline->getGripBasePointsIndex(bases);
  EXPECT_EQ(std::vector(bases.begin(), bases.end()), (std::vector{2, 1, 0, 2, 4, 3}));

  EXPECT_EQ(snapPoints(*polyline, KyDb::kSnapEnd).length(), 4);
  EXPECT_TRUE(areAt(snapPoints(*polyline, KyDb::kSnapMiddle), {{1, -1}, {2, 1}, {1, 3}, {0, 1}}));
  EXPECT_TRUE(areAt(snapPoints(*polyline, KyDb::kSnapCenter, {1, 2.5, 0}), {{1, 2}}));
  EXPECT_TRUE(areAt(snapPoints(*polyline, KyDb::kSnapPerpendicular, {3, 0.5, 0}), {{2, 0.5}}));
  EXPECT_TRUE(areAt(snapPoints(*polyline, KyDb::kSnapNearest, {1, -4, 0}), {{1, -1}}));
  EXPECT_EQ(snapPoints(*polyline, KyDb::kSnapTangent, {1, 0.5, 0}).length(), 2);
  EXPECT_TRUE(areAt(snapPoints(*polyline, KyDb::kSnapCentroid), {{1, 1}}));
  const auto hook = polylineOf({{0, 0}, {1, 0}, {1, 1}}, false);
  EXPECT_TRUE(snapPoints(*hook, KyDb::kSnapCentroid).isEmpty());
  // The feet on both lines, (2, 0) and (1, -1), lie beyond the segments' ends, and a corner
  // doesn't count as a foot.
  EXPECT_TRUE(snapPoints(*hook, KyDb::kSnapPerpendicular, {2, -1, 0}).isEmpty());

  // Only grip 0 goes to (-1, 0.5), while grip 2 is still at (2, 0) in the end. The arc between
  // them must go on passing through its old middle.
  polyline->moveGripPointsAt({0, 2}, {-1, 0.5, 7});
  EXPECT_NEAR(trueDistance(trueSegments(*polyline), {1, -1}), 0, 1e-12);
  // Pulls the middle of the upper arc from (1, 3) down to (1, 2), onto its chord. The arc becomes
  // a line and loses its grip, which leaves five. Index 5 in the next call is then out of range
  // and must change nothing.
  polyline->moveGripPointsAt({4}, {0, -1, 0});
  polyline->moveGripPointsAt({5}, {1, 1, 0});
  const QvPointArray grips = gripsOf(*polyline);
  ASSERT_EQ(grips.length(), 5);
  EXPECT_TRUE(areAt({grips[0], grips[2], grips[3], grips[4]}, {{-1, 0.5}, {2, 0}, {2, 2}, {0, 2}}));
}

}  // namespace
