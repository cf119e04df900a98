/*
 * Holds planar curve entities against plain formulas of the same curves. A table pairs each entity
 * with its formula, for a line, three arcs and a circle at several places and sizes. The check
 * functions take one row each and compare one group of answers, mostly within the tolerance that
 * the row gives. The first test runs them in turn on row after row, and the second looks at the
 * conversion to geometry curves by itself.
 */
#include "entities/curves/planar_curve.h"

#include "entities/curves/arc.h"
#include "entities/curves/circle.h"
#include "entities/curves/line.h"
#include "entities/curves/ray.h"
#include "entities/made_curves.h"
#include "geometry/curve_checks.h"

// Every query of lines, arcs and circles, held against the formula of the curve.

namespace {

// A curve as the geometry tests know it, and the entity that is to answer like it.
struct Row : TestCurve {
  // Copies of a row point at the same entity, so a check that wants to move the curve has to clone
  // it first.
  std::shared_ptr<KyDbCurve> entity;
};

// The trailing arguments go to the entity's constructor. The geometry curve is taken from the
// entity at once, so a later change to the entity needs a new conversion.
template <class Entity, class... Args>
Row makeRow(const char* kind, double size, const KyGePoint2d& place, double from, double to,
            std::function<KyGeVector2d(double)> offsetAt, const Args&... args) {
  const auto entity = std::make_shared<Entity>(args...);
  return {{kind, KyDbEntityToGe::KyDbEntityToCurve2d(entity.get(), false), size, place, from, to,
           std::move(offsetAt)},
          entity};
}

// Three places by three sizes by five curves make 45 rows. The hardest mix is a size of 0.01 at
// 1e10 from the origin, where neighbouring doubles are about 1e-6 apart.
std::vector<Row> rows() {
  std::vector<Row> rows;
  for (const KyGePoint2d& place : {KyGePoint2d::kOrigin, KyGePoint2d(6e6, -8e6), KyGePoint2d(6e9, -8e9)}) {
    for (const double size : {1e-2, 1.0, 1e6}) {
      const KyGeVector2d step = KyGeVector2d(0.6, -0.5) * size;
      const auto circle = [size](double t) { return KyGeVector2d(std::cos(t), std::sin(t)) * size; };
      // With the normal turned to -z the curve's own x axis points to -x, so the cosine changes
      // its sign. The center is given in world coordinates and stays at the place.
      const auto fromBelow = [size](double t) { return KyGeVector2d(-std::cos(t), std::sin(t)) * size; };
      rows.push_back(makeRow<KyDbLine>(
          "line", size, place, 0, 1, [=](double t) { return step * t; }, place, place + step));
      rows.push_back(makeRow<KyDbArc>("arc", size, place, 0.3, 2.1, circle, place, size, 0.3, 2.1));
      // The entity gets 4 and 1 as its angles, but has to report an end above its start: 1 plus a
      // full turn, about 7.283.
      rows.push_back(
          makeRow<KyDbArc>("arc over 0", size, place, 4, 1 + kgeTurn, circle, place, size, 4.0, 1.0));
      rows.push_back(
          makeRow<KyDbArc>("arc from below", size, place, 4, 1 + kgeTurn, fromBelow, place, size, 4.0, 1.0));
      rows.back().entity->setNormal(-KyGeVector3d::kZAxis);
      // The curve that makeRow took still has the old normal, so it is taken again.
      rows.back().curve = KyDbEntityToGe::KyDbEntityToCurve2d(rows.back().entity.get(), false);
      rows.push_back(makeRow<KyDbCircle>("circle", size, place, 0, kgeTurn, circle, place, size));
    }
  }
  return rows;
}

// A z that the flat queries have to ignore in their input and leave alone in some of their
// results. It also marks a result that must stay unwritten.
constexpr double kHeight = 7;
KyGePoint3d high(const KyGePoint2d& point) { return {point.x, point.y, kHeight}; }

// Distances count from the start, so the distance at the end param is the whole length. EXPECT is
// used because ASSERT cannot return from a function that gives a value.
double lengthOf(const KyDbCurve& curve) {
  double end = 0, length = 0;
  EXPECT_EQ(curve.getEndParam(end), Kyad::eOk);
  EXPECT_EQ(curve.getDistAtParam(end, length), Kyad::eOk);
  return length;
}

double distanceTo(const KyDbCurve& curve, const KyGePoint2d& point) {
  KyGePoint3d closest;
  EXPECT_EQ(curve.getClosestPointTo(point, closest), Kyad::eOk);
  return point.distanceTo(closest.convertXYPlanar2d());
}

// Goes from param to point and back again, then compares the derivative with the slope of the
// formula.
void checkParams(const Row& row) {
  const KyDbCurve& curve = *row.entity;
  double from = 0, to = 0;
  curve.getStartParam(from);
  curve.getEndParam(to);
  EXPECT_DOUBLE_EQ(from, row.from) << row;
  EXPECT_DOUBLE_EQ(to, row.to) << row;
  KyGePoint3d start, end;
  curve.getStartPoint(start);
  curve.getEndPoint(end);
  expectSamePoint(row, start.convertXYPlanar2d(), row.pointAt(from));
  expectSamePoint(row, end.convertXYPlanar2d(), row.pointAt(to));

  for (const double t : paramsOf(row, 11)) {
    // Starts with a z of 1, so that the 0 expected below must have been written by the call.
    KyGePoint3d point(0, 0, 1);
    ASSERT_EQ(curve.getPointAtParam(t, point), Kyad::eOk);
    expectSamePoint(row, point.convertXYPlanar2d(), row.pointAt(t));
    EXPECT_EQ(point.z, 0);
    double param = 0;
    ASSERT_EQ(curve.getParamAtPoint(high(row.pointAt(t)), param), Kyad::eOk) << row << " at " << t;
    // Compares the points and not the params, since 0 and a full turn are the same point of a
    // circle.
    expectSamePoint(row, row.pointAt(param), row.pointAt(t));

    KyGeVector3d derivative(0, 0, kHeight);
    ASSERT_EQ(curve.getFirstDeriv(high(row.pointAt(t)), derivative), Kyad::eOk);
    // Uses offsets without the place. At size 0.01 the two points are at most about 2e-7 apart,
    // which would be lost in coordinates of 6e9. The derivative keeps its length, so it is the
    // change per unit of param and not a direction.
    const KyGeVector2d truth = (row.offsetAt(t + 1e-5) - row.offsetAt(t - 1e-5)) / 2e-5;
    EXPECT_LE(std::hypot(derivative.x - truth.x, derivative.y - truth.y), 1e-6 * row.size + row.tolerance())
        << row;
    EXPECT_EQ(derivative.z, kHeight);
  }
}

// Checks the distance at a param, then the way back from that distance to the point, then the
// distance asked for by the point.
void checkDistances(const Row& row) {
  for (const double t : paramsOf(row, 5)) {
    const double truth = trueLength(row, row.from, t);
    double distance = 0;
    ASSERT_EQ(row.entity->getDistAtParam(t, distance), Kyad::eOk);
    EXPECT_NEAR(distance, truth, row.tolerance()) << row << " at " << t;
    KyGePoint3d point;
    ASSERT_EQ(row.entity->getPointAtDist(distance, point), Kyad::eOk) << row << " at " << t;
    expectSamePoint(row, point.convertXYPlanar2d(), row.pointAt(t));
    // Both ends of a circle are one point.
    ASSERT_EQ(row.entity->getDistAtPoint(row.pointAt(t), distance), Kyad::eOk);
    const double turn = trueLength(row, row.from, row.to);
    // The remainder forgives a whole length. At the start of a circle of size 1 the truth is 0,
    // and an answer of 6.283 passes as well.
    EXPECT_NEAR(std::remainder(distance - truth, turn), 0, row.tolerance()) << row << " at " << t;
  }
}

void checkClosestPoints(const Row& row) {
  // What the curve goes on as beyond its ends.
  Row extended = row;
  // For a line the points below have their nearest places at params from about -1.15 to 1.46, so
  // -5 to 5 reaches far enough. An arc goes on as its full circle.
  extended.from = row.kind == "line" ? -5 : 0;
  extended.to = row.kind == "line" ? 5 : kgeTurn;
  for (const double t : paramsOf(row, 5)) {
    for (const KyGeVector2d& aside : {KyGeVector2d(0.3, -0.2), KyGeVector2d(-2, -1)}) {
      const KyGePoint2d point = row.pointAt(t) + aside * row.size;
      for (const bool extend : {false, true}) {
        const Row& truth = extend ? extended : row;
        KyGePoint3d closest(0, 0, kHeight);
        ASSERT_EQ(row.entity->getClosestPointTo(point, closest, extend), Kyad::eOk);
        EXPECT_EQ(closest.z, kHeight);
        const KyGePoint2d found = closest.convertXYPlanar2d();
        // Both checks are needed: a point off the curve can have the right distance, and a point
        // on the curve need not be the nearest.
        EXPECT_NEAR(found.distanceTo(point), trueDistance(truth, point), row.tolerance()) << row;
        EXPECT_LE(trueDistance(truth, found), row.tolerance()) << row;
      }
    }
  }
}

// A refused query must leave its results as they were, so these start with values that can be
// recognised afterwards. The point is off the curve, for a line by about 0.36 of the size.
void checkPointsBesideTheCurve(const Row& row) {
  const KyGePoint3d beside = row.pointAt(row.from) + KyGeVector2d(0.2, 0.3) * row.size;
  double param = kHeight;
  KyGeVector3d derivative(1, 2, 3);
  MadeCurves pieces;
  EXPECT_EQ(row.entity->getParamAtPoint(beside, param), Kyad::eInvalidInput) << row;
  EXPECT_EQ(row.entity->getFirstDeriv(beside, derivative), Kyad::eInvalidInput);
  // A circle takes the point's angle alone.
  if (!KyDbCircle::cast(&*row.entity)) {
    EXPECT_EQ(row.entity->getSplitCurves({row.pointAt(row.from), beside}, pieces.curves),
              Kyad::eInvalidInput);
  }
  // One bad param refuses the whole call, though the one before it is good, and no piece may be
  // left in the array.
  EXPECT_EQ(row.entity->getSplitCurves(KyArray<double>{row.from, NAN}, pieces.curves), Kyad::eInvalidInput);
  EXPECT_EQ(param, kHeight);
  EXPECT_EQ(derivative, KyGeVector3d(1, 2, 3));
  EXPECT_TRUE(pieces.curves.isEmpty());
}

void checkSamplesAndBox(const Row& row) {
  QvPointArray points;
  KyArray<double> params;
  ASSERT_EQ(row.entity->getSamplePoints(1e-3 * row.size, points, params), Kyad::eOk);
  ASSERT_EQ(points.length(), params.length());
  EXPECT_EQ(params[0], row.from);
  EXPECT_DOUBLE_EQ(params[params.length() - 1], row.to);
  for (int32_t i = 0; i < points.length(); ++i)
    expectSamePoint(row, points[i].convertXYPlanar2d(), row.pointAt(params[i]));

  KgeBox2d truth;
  // The box of many points on the formula stands for the true one. A point 1.6e-4 radians from the
  // top of a circle is only about 1e-8 of the radius too low.
  for (const double t : paramsOf(row, 20001)) truth.add(row.pointAt(t));
  // Asks without the cache and then with it, and both boxes must be the same.
  for (const bool useCache : {false, true}) {
    KyDbExtents box;
    ASSERT_EQ(row.entity->getGeomExtents(box, useCache), Kyad::eOk);
    expectSamePoint(row, box.minPoint().convertXYPlanar2d(), truth.min);
    expectSamePoint(row, box.maxPoint().convertXYPlanar2d(), truth.max);
  }
}

// Every piece lies on the curve, and together they are as long.
void checkPieces(const Row& row) {
  const double third = row.from + (row.to - row.from) / 3, middle = (row.from + row.to) / 2;
  // The cuts are out of order and one comes twice, so the split has to sort them and drop the
  // double. Two cuts are left, which make three pieces of an open curve but two of a circle.
  const QvPointArray cuts{row.pointAt(third), row.pointAt(middle), row.pointAt(third)};
  MadeCurves pieces;
  ASSERT_EQ(row.entity->getSplitCurves(cuts, pieces.curves), Kyad::eOk) << row;
  ASSERT_EQ(pieces.curves.length(), row.kind == "circle" ? 2 : 3) << row;
  double length = 0;
  for (int32_t i = 0; i < pieces.curves.length(); ++i) {
    const KyDbCurve& piece = pieces.at(i);
    length += lengthOf(piece);
    KyGePoint3d point;
    piece.getPointAtDist(lengthOf(piece) / 2, point);
    EXPECT_LE(trueDistance(row, point.convertXYPlanar2d()), row.tolerance()) << row;
  }
  // The middle of each piece was found on the curve, so a gap or an overlap would show in the sum.
  EXPECT_NEAR(length, trueLength(row, row.from, row.to), row.tolerance()) << row;
}

void checkOffsets(const Row& row) {
  const double distance = 0.2 * row.size;
  const KyGePoint2d middle = row.pointAt((row.from + row.to) / 2);
  // One point on either side of the curve, close to its middle, to choose the side of the offset.
  for (const KyGeVector2d& side : {KyGeVector2d(0.01, 0.02), KyGeVector2d(-0.01, -0.02)}) {
    const KyGePoint2d sidePoint = middle + side * row.size;
    MadeCurves made;
    ASSERT_EQ(row.entity->getOffsetCurvesEx(distance, made.curves, sidePoint), Kyad::eOk);
    ASSERT_EQ(made.curves.length(), 1);
    KyGePoint3d point;
    made.at(0).getPointAtDist(lengthOf(made.at(0)) / 3, point);
    EXPECT_NEAR(distanceTo(*row.entity, point.convertXYPlanar2d()), distance, row.tolerance()) << row;
    // For a line of size 1 the side point is 0.022 from the curve. An offset of 0.2 on its side
    // passes it at 0.178, one on the other side at 0.222.
    EXPECT_LT(distanceTo(made.at(0), sidePoint), distance) << row << ": on the wrong side";
  }
}

void checkMoves(const Row& row) {
  // Mirrored, then turned about another place.
  const KyGePoint2d a = row.place + KyGeVector2d(0.3, 0.1) * row.size,
                    b = row.place + KyGeVector2d(-0.4, 1) * row.size;
  const KyGeMatrix2d mirror = KyGeMatrix2d::mirroring(KyGeLine2d(a, b));
  const std::unique_ptr<KyRxObject> copy(row.entity->clone());
  KyDbCurve* moved = KyDbCurve::cast(copy.get());
  ASSERT_EQ(moved->Mirror(a, b), Kyad::eOk);
  ASSERT_EQ(moved->transformBy(KyGeMatrix3d::rotation(2, KyGeVector3d::kZAxis, b)), Kyad::eOk);
  // Two equal points give no axis. The call comes before the points are compared, so it would be
  // noticed if it moved the curve all the same.
  EXPECT_EQ(moved->Mirror(a, a), Kyad::eInvalidInput);
  const KyGeMatrix2d turn = KyGeMatrix2d::rotation(2, b);
  // Two moves round more than none, so the allowance is three times as wide.
  const double tolerance = 3 * row.tolerance();
  for (const double t : paramsOf(row, 7))
    EXPECT_LE(distanceTo(*moved, turn * (mirror * row.pointAt(t))), tolerance) << row << " at " << t;
  EXPECT_NEAR(lengthOf(*moved), trueLength(row, row.from, row.to), tolerance) << row;
}

// Moves one grip at a time, each on a fresh clone. The two arrays run side by side, and the base
// index tells what a grip does.
void checkGrips(const Row& row) {
  QvPointArray grips;
  QvIntegerArray bases;
  row.entity->gripPoints(grips);
  row.entity->getGripBasePointsIndex(bases);
  ASSERT_EQ(grips.length(), bases.length()) << row;
  const KyGeVector3d offset = KyGeVector3d(0.05, 0.04, 0) * row.size;
  for (int32_t i = 0; i < grips.length(); ++i) {
    const std::unique_ptr<KyRxObject> copy(row.entity->clone());
    KyDbCurve* moved = KyDbCurve::cast(copy.get());
    // No grips means no move. A shift made here would come on top of the next one and miss the
    // target.
    ASSERT_EQ(moved->moveGripPointsAt(QvIntegerArray(), offset), Kyad::eOk);
    ASSERT_EQ(moved->moveGripPointsAt({i}, offset), Kyad::eOk) << row << ", grip " << i;
    const KyGePoint2d target = (grips[i] + offset).convertXYPlanar2d();
    // A grip with a base reshapes the curve, which then only has to pass through the grip's new
    // place.
    if (bases[i] >= 0) {
      EXPECT_LE(distanceTo(*moved, target), row.tolerance()) << row << ", grip " << i;
      continue;
    }
    // A grip without a base takes the whole curve along.
    QvPointArray now;
    moved->gripPoints(now);
    expectSamePoint(row, now[i].convertXYPlanar2d(), target);
    EXPECT_NEAR(lengthOf(*moved), lengthOf(*row.entity), row.tolerance()) << row;
  }
}

TEST(PlanarCurve, EveryQueryHasTheTrueAnswer) {
  for (const Row& row : rows()) {
    checkParams(row);
    checkDistances(row);
    checkClosestPoints(row);
    checkPointsBesideTheCurve(row);
    checkSamplesAndBox(row);
    checkPieces(row);
    checkOffsets(row);
    checkMoves(row);
    checkGrips(row);
    // An ASSERT leaves only its own check, so the row is finished before the loop stops. Later
    // rows would mostly repeat the same failure.
    if (HasFailure()) break;
  }
}

TEST(EntityToGe, GivesLinesArcsAndCirclesAlone) {
  KyDbLine line({}, {1, 0, 0});
  KyDbArc arc;
  KyDbRay ray;
  EXPECT_EQ(KyDbEntityToGe::KyDbEntityToCurve2d(&line, true)->kernelCurve().typeCode(), KgeType::line);
  // A default arc has the radius 1 here, so the distance at a full turn is the turn itself.
  EXPECT_NEAR(KyDbEntityToGe::KyDbEntityToCurve2d(&arc, true)->distanceOfParam(kgeTurn), kgeTurn, 1e-12);
  EXPECT_EQ(KyDbEntityToGe::KyDbEntityToCurve2d(&ray, true), nullptr);
}

}  // namespace
