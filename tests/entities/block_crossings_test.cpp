/*
 * Compares the crossings that intersectWith finds on block references with crossings worked out in
 * another way. Curves are put into blocks, the blocks are placed by scaled, turned or nested
 * references, and the results are matched regardless of their order. The expected points come from
 * fine chords, from the same curves placed directly in the space, or from coordinates written out.
 * Clipped references and polylines seen from below are covered as well.
 */
#include <algorithm>

#include "entities/curves/arc.h"
#include "entities/curves/circle.h"
#include "entities/curves/ellipse.h"
#include "entities/curves/ray.h"
#include "entities/curves/xline.h"
#include "entities/polylines.h"
#include "geometry/figures/segments.h"
#include "support/shown_drawing.h"

// Where other curves meet block references: where they meet what the reference shows.

namespace {

using Places = std::vector<KyGePoint2d>;

// The status has to agree with the result: eOk exactly when there are points. Heights are dropped,
// so places are compared in the plane.
Places crossings(const KyDbEntity& a, const KyDbEntity& b) {
  QvPointArray points;
  const Kyad::ErrorStatus status = a.intersectWith(&b, KyDb::kExtendNeither, points);
  EXPECT_EQ(status == Kyad::eOk, !points.isEmpty());
  Places places;
  for (const KyGePoint3d& point : points) places.push_back(point.convertXYPlanar2d());
  return places;
}

// Order is ignored but number is not: a crossing reported twice fails against a single expected
// one. The message lists both sets, since a bare false would say little.
testing::AssertionResult areSame(const Places& found, const Places& expected, double tolerance = 1e-6) {
  const bool areAll =
      std::is_permutation(found.begin(), found.end(), expected.begin(), expected.end(),
                          [&](KyGePoint2d a, KyGePoint2d b) { return a.distanceTo(b) <= tolerance; });
  auto result = areAll ? testing::AssertionSuccess() : testing::AssertionFailure();
  for (const KyGePoint2d& point : found) result << " (" << point.x << ", " << point.y << ")";
  result << ", expected";
  for (const KyGePoint2d& point : expected) result << " (" << point.x << ", " << point.y << ")";
  return result;
}

class BlockCrossings : public testing::Test, protected ShownDrawing {
 protected:
  BlockCrossings() { installEntityGeometry(); }

  // The insertion point is off the origin, so a placement that forgets the shift cannot pass.
  // Without a block in the last argument the reference is not nested in one made here.
  KyDbObjectId place(KyDbObjectId block, const KyGeScale3d& scale, double turn, KyDbObjectId in = {}) {
    const KyDbObjectId reference = addReference(block, {7, -3}, in);
    edit<KyDbBlockReference>(reference)->setScaleFactors(scale);
    edit<KyDbBlockReference>(reference)->setRotation(turn);
    return reference;
  }
  static const KyDbBlockReference& look(KyDbObjectId reference) {
    return *peekAs<KyDbBlockReference>(reference);
  }
  static std::unique_ptr<KyDbSpline> zigzag() {
    return splineThrough({{0, 0}, {1, 5}, {2, 0}, {3, 5}, {4, 0}, {5, 5}, {6, 0}, {7, 5}, {8, 0}});
  }
};

// Of its chords with a line, once the matrix has placed them.
Places crossingsOfChords(const KyDbCurve& curve, const KyGeMatrix2d& matrix, const KyDbLine& line) {
  // The matrix is applied to the points and not to the curve, so the expected places do not depend
  // on how curves are scaled unevenly or mirrored.
  const std::vector<KyGePoint2d> along = pointsAlong(curve, 20'000);
  Places found;
  for (size_t i = 1; i < along.size(); ++i) {
    KyGePoint2d point;
    if (segmentIntersect2d(matrix * along[i - 1], matrix * along[i], line.startPoint().convertXYPlanar2d(),
                           line.endPoint().convertXYPlanar2d(), point))
      found.push_back(point);
  }
  return found;
}

TEST_F(BlockCrossings, AreThoseOfWhatTheReferenceShows) {
  // The arc starts at 5 and ends at 3 radians, so it runs through angle 0. The polyline has bulges
  // of both signs, and a bulge of 1 is a half circle.
  const std::unique_ptr<KyDbCurve> curves[] = {
      std::make_unique<KyDbLine>(KyGePoint3d(-4, -3, 0), KyGePoint3d(5, 4, 0)),
      std::make_unique<KyDbCircle>(KyGePoint2d(1, 0), 5),
      std::make_unique<KyDbArc>(KyGePoint2d(0, 1), 4, 5, 3),
      std::make_unique<KyDbEllipse>(KyGePoint3d(1, 1, 0), KyGeVector3d::kZAxis, KyGeVector3d(5, 2, 0), 0.4, 1,
                                    6),
      polylineOf({{-5, 0, 1}, {5, 0}, {5, 5}, {-3, 4, -0.4}}, true),
      zigzag()};
  // Plain, mirrored, and evenly scaled with a mirror; the last three stretch unevenly, so that
  // circles and arcs come out elliptical.
  const std::pair<KyGeScale3d, double> placements[] = {{{1, 1, 1}, 0}, {{-1, 1, 1}, 0.5}, {{2, -2, 1}, 2},
                                                       {{3, 1, 1}, 0}, {{3, 1, 1}, 0.4},  {{-0.5, 2, 1}, -2}};
  size_t met = 0;
  for (const auto& curve : curves) {
    const KyDbObjectId block = addBlock(QvStringA::format("%d", static_cast<int>(&curve - curves)));
    // The block gets a clone, as the original is still needed below for the expected points.
    add(static_cast<KyDbEntity*>(curve->clone()), block);
    for (const auto& [scale, turn] : placements) {
      // Turned once more, what is stretched unevenly has no right angles left.
      const KyDbObjectId outer = addBlock(QvStringA::format("%d %d", static_cast<int>(&curve - curves),
                                                            static_cast<int>(scale.sx * 10 + turn * 100)));
      // This reference sits inside the outer block; those of the next loop are the ones tested,
      // one direct and one through the outer block.
      place(block, scale, turn, outer);
      for (const KyDbObjectId id : {place(block, scale, turn), place(outer, {1, 2, 1}, 0.3)}) {
        const KyDbBlockReference& reference = look(id);
        const bool isNested = reference.blockTableRecord() == outer;
        KyGeMatrix3d placement = reference.blockTransform(false);
        // For the nested case the inner matrix is read from a like reference to the same block and
        // applied first, that of the outer reference after it.
        if (isNested)
          placement = kgeMatrixProduct3d(placement, look(place(block, scale, turn)).blockTransform(false));
        const KyGeMatrix2d matrix = placement.convertToLocalXYPlane();
        for (const double height : {-1.0, 0.5, 3.0}) {
          SCOPED_TRACE(testing::Message() << curve->isA()->name() << " by " << scale.sx << ", " << scale.sy
                                          << (isNested ? ", nested" : "") << ", at " << height);
          // The middle is taken in the block's own coordinates and then placed, so the knife
          // passes through the curve's neighborhood under each placement. It reaches 40 to either
          // side, slightly slanted.
          const KyGePoint2d middle = matrix * KyGePoint2d(1, height);
          const KyDbLine knife((middle - KyGeVector2d(40, 3)).Point3d(),
                               (middle + KyGeVector2d(40, 3)).Point3d());
          const Places expected = crossingsOfChords(*curve, matrix, knife);
          // Chords cut the corners of a curve a little, hence a tolerance wider than the usual
          // 1e-6.
          EXPECT_TRUE(areSame(crossings(reference, knife), expected, 1e-3));
          met += expected.size();
        }
      }
    }
  }
  // Two empty lists also count as the same. With 6 curves, 6 placements, 2 references and 3
  // heights there are 216 knives, and this makes sure that they meet something.
  EXPECT_GT(met, 400);
}

TEST_F(BlockCrossings, AreTheSameFromBothSidesForEveryKindOfCurve) {
  const KyDbObjectId block = addBlock("B");
  add(new KyDbCircle(KyGePoint2d(), 5), block);
  addLine({-9, 1}, {9, 2}, block);
  const KyDbBlockReference& reference = look(place(block, {1, 1, 1}, 0));
  KyDbRay ray;
  KyDbXline xline;
  ray.setBasePoint({7, -3, 0}), ray.setUnitDir({0.1, 1, 0});
  xline.setBasePoint({8, 0, 0}), xline.setUnitDir({0.1, 1, 0});
  const KyDbLine line({7, -10, 0}, {8, 10, 0});
  const KyDbCircle circle({9, -3}, 4);
  const KyDbArc arc(KyGePoint2d(9, -3), 4, 1, 6);
  const KyDbEllipse ellipse({7, -3, 0}, KyGeVector3d::kZAxis, {8, 0, 0}, 0.3);
  const auto polyline = polylineOf({{7, -10}, {8, 10, 1}, {12, -9}}, false);
  const auto spline = splineThrough({{7, -10}, {9, 0}, {3, -2}, {12, 4}});
  // The block's circle and line as the reference at (7, -3) shows them: (-9, 1) becomes (-2, -2)
  // and (9, 2) becomes (16, -1).
  const KyDbCircle shownCircle({7, -3}, 5);
  const KyDbLine shownLine({-2, -2, 0}, {16, -1, 0});
  for (const KyDbCurve* curve : std::initializer_list<const KyDbCurve*>{
           &line, &circle, &arc, &ellipse, polyline.get(), spline.get(), &ray, &xline}) {
    SCOPED_TRACE(curve->isA()->name());
    Places expected = crossings(shownCircle, *curve);
    for (const KyGePoint2d& point : crossings(shownLine, *curve)) expected.push_back(point);
    // Guards against a comparison of two empty lists.
    EXPECT_GT(expected.size(), 1);
    EXPECT_TRUE(areSame(crossings(reference, *curve), expected));
    // The reference is now the argument instead of the caller, which must not change the places.
    EXPECT_TRUE(areSame(crossings(*curve, reference), expected));
  }

  // Where a circle is farthest out, only a second one beside it goes by rounding.
  const auto ending = polylineOf({{12, -3}, {16, -7}, {20, -3}}, false);
  EXPECT_TRUE(areSame(crossings(reference, *ending), crossings(shownCircle, *ending)));
  // The polyline starts at (12, -3), the circle's rightmost point at 7 + 5, and leads away from
  // it. That one touch must be neither lost nor doubled.
  EXPECT_EQ(crossings(reference, *ending).size(), 1);

  // Construction lines in a block meet others too.
  const KyDbObjectId endless = addBlock("endless");
  // Placed by (7, -3), the line passes through (15, -3). At y = 97 it is 100 higher and, with a
  // slope of 0.1, 10 further right: x = 25.
  add(static_cast<KyDbEntity*>(xline.clone()), endless);
  EXPECT_TRUE(
      areSame(crossings(look(place(endless, {1, 1, 1}, 0)), KyDbLine({0, 97, 0}, {50, 97, 0})), {{25, 97}}));
}

TEST_F(BlockCrossings, LeaveOutWhatIsClipped) {
  const KyDbObjectId inner = addBlock("inner"), outer = addBlock("outer");
  for (const double x : {1, 5, 9, 50}) addLine({x, -20}, {x, 20}, inner);
  addLine({0, 3}, {60, 3}, inner);
  const KyDbObjectId nested = addReference(inner, {}, outer), reference = addReference(outer);
  const KyDbLine level({-100, 4, 0}, {100, 4, 0}), upright({20, -50, 0}, {20, 50, 0});
  EXPECT_TRUE(areSame(crossings(look(reference), level), {{1, 4}, {5, 4}, {9, 4}, {50, 4}}));
  EXPECT_TRUE(areSame(crossings(look(reference), upright), {{20, 3}}));

  clip(nested, {{0, 0}, {10, 10}});
  // The line at x = 50 lies beyond the inner box, which ends at 10.
  EXPECT_TRUE(areSame(crossings(look(reference), level), {{1, 4}, {5, 4}, {9, 4}}));
  EXPECT_TRUE(areSame(crossings(look(reference), upright), {})) << "that part of the line is hidden";
  clip(reference, {{4, -10}, {30, 10}});
  // Both clips hold together: x = 1 is inside the inner box but left of 4, where the outer one
  // begins.
  EXPECT_TRUE(areSame(crossings(look(reference), level), {{5, 4}, {9, 4}}));
  // Inverted, the inner clip hides what is inside its box. That takes away x = 1, 5 and 9, while
  // 50 is still cut off by the outer box ending at 30. The point (20, 3) is outside the one and
  // inside the other, so it comes back.
  clip(nested, {{0, 0}, {10, 10}}, true);
  EXPECT_TRUE(areSame(crossings(look(reference), level), {}));
  EXPECT_TRUE(areSame(crossings(look(reference), upright), {{20, 3}}));
}

TEST_F(BlockCrossings, APolylineFromBelowIsMetExplodedAndMirroredWhereItIsShown) {
  const auto below = polylineOf({{-1, 0, 0.6}, {-6, 0}, {-6, 4, -0.4}, {-1, 7}}, true);
  const auto shown = polylineOf({{1, 0, -0.6}, {6, 0}, {6, 4, 0.4}, {1, 7}}, true);
  // With the normal pointing down, the plane's x axis runs the other way. So x = -6 is shown at 6,
  // and the bulges have the opposite sign from those of the other polyline.
  below->setNormal({0, 0, -1});
  const KyDbLine line({-9, 2, 0}, {9, 3, 0});
  const KyDbCircle circle({6, 3}, 2);
  const KyDbEllipse ellipse({6, 3, 0}, KyGeVector3d::kZAxis, {3, 0, 0}, 0.5);
  const auto polyline = polylineOf({{0, 1}, {9, 2, 1}, {0, 6}}, false),
             crossed = polylineOf({{-3, -5}, {-4, 9}}, false);
  crossed->setNormal({0, 0, -1});
  const auto spline = splineThrough({{0, 1}, {4, 3}, {9, 2}, {3, 9}});
  for (const KyDbCurve* curve : std::initializer_list<const KyDbCurve*>{
           &line, &circle, &ellipse, polyline.get(), crossed.get(), spline.get()}) {
    SCOPED_TRACE(curve->isA()->name());
    const Places expected = crossings(*shown, *curve);
    EXPECT_FALSE(expected.empty());
    EXPECT_TRUE(areSame(crossings(*below, *curve), expected));
    EXPECT_TRUE(areSame(crossings(*curve, *below), expected));
  }
  QvNewEntities pieces;
  EXPECT_EQ(below->explode(pieces), Kyad::eOk);
  Places ofPieces;
  for (void* each : pieces) {
    // The pieces belong to the caller, and each is freed at the end of its turn.
    const std::unique_ptr<KyDbEntity> piece(static_cast<KyDbEntity*>(each));
    for (const KyGePoint2d& point : crossings(*piece, line)) ofPieces.push_back(point);
  }
  EXPECT_TRUE(areSame(ofPieces, crossings(*shown, line)));

  // Both are mirrored alike, so they must still coincide, whatever happens to the normal of the
  // one seen from below.
  for (KyDbPolyline* each : {below.get(), shown.get()}) each->Mirror({0, 1, 0}, {5, 3, 0});
  EXPECT_FALSE(crossings(*shown, line).empty());
  EXPECT_TRUE(areSame(crossings(*below, line), crossings(*shown, line)));
}

}  // namespace
