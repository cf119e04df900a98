/*
 * Puts dimensions through what a drawing does to its entities: dragging grips, snapping,
 * transforming, mirroring, exploding and comparing. Some tests read the points of free-standing
 * dimensions through their getters. Others add one to the fixture's drawing and change it inside
 * edit(), where recomputeDimBlock() brings the block up to date before Picture reads it. The order
 * matters there: a transform carries a finished block along, while a change made before it still
 * asks for a new one.
 */
#include "dimension/pictures.h"
#include "entities/comparer.h"

namespace {

using Dimensions = DimensionTest;
using Points = std::vector<KyGePoint3d>;

Points gripsOf(const KyDbDimension& dimension) {
  QvPointArray points;
  dimension.gripPoints(points);
  return {points.begin(), points.end()};
}

TEST_F(Dimensions, GripsMoveWhatTheyStandFor) {
  // setTextPosition() alone doesn't count as placing the text, so rows without isTextSet still
  // expect the default position.
  const auto withText = [this](KyDbDimension* made, const KyGePoint3d& text) {
    made->setTextPosition(text);
    made->setDimensionStyle(drawing->dimstyle());
    return std::shared_ptr<KyDbDimension>(made);
  };
  const auto aligned = [&] {
    return withText(new KyDbAlignedDimension({}, {10, 0, 0}, {5, 3, 0}), {1, 1, 0});
  };
  const auto rotated = [&] {
    return withText(new KyDbRotatedDimension(0, {}, {10, 0, 0}, {5, 3, 0}), {1, 1, 0});
  };
  const auto angle = [&] {
    return withText(new KyDb2LineAngularDimension({}, {1, 0, 0}, {}, {0, 1, 0}, {2, 2, 0}), {2, 2, 0});
  };
  const auto radial = [&] { return withText(new KyDbRadialDimension({}, {10, 0, 0}, 1), {14, 0, 0}); };
  const auto diametric = [&] {
    return withText(new KyDbDiametricDimension({10, 0, 0}, {-10, 0, 0}, 1), {14, 0, 0});
  };
  // Moving the aligned dimension's second origin from 10 to 20 takes the line point to the new
  // middle, (10, 3). With textMoves 1 the rotated one has its text as grip 2 and its line point as
  // grip 3; grip 4 doesn't exist and changes nothing. Radial text stays 4 beyond the chord point:
  // with the centre dragged to 20 and the chord point at 10, it lands on 6.
  const struct {
    std::shared_ptr<KyDbDimension> dimension;
    int32_t textMoves, grip;
    KyGeVector3d offset;
    Points grips;
    KyGePoint3d text;
    bool isTextSet = false;
  } cases[] = {
      {aligned(), 0, 1, {10, 0, 0}, {{}, {20, 0, 0}, {10, 3, 0}}, {1, 1, 0}},
      {aligned(), 0, 1, {-10, 0, 0}, {{}, {}, {5, 3, 0}}, {1, 1, 0}},
      {aligned(), 1, 2, {0, 1, 0}, {{}, {10, 0, 0}, {5, 4, 0}}, {5, 4, 0}, true},
      {rotated(), 0, 0, {0, 1, 0}, {{0, 1, 0}, {10, 0, 0}, {5, 3, 0}}, {1, 1, 0}},
      {rotated(), 1, 2, {0, 1, 0}, {{}, {10, 0, 0}, {1, 2, 0}, {5, 3, 0}}, {1, 2, 0}, true},
      {rotated(), 1, 3, {0, 1, 0}, {{}, {10, 0, 0}, {5, 4, 0}}, {5, 4, 0}, true},
      {rotated(), 0, 4, {0, 1, 0}, {{}, {10, 0, 0}, {5, 3, 0}}, {1, 1, 0}},
      {angle(), 0, 0, {1, 1, 0}, {{3, 3, 0}}, {3, 3, 0}},
      {angle(), 1, 0, {1, 1, 0}, {{3, 3, 0}, {2, 2, 0}}, {3, 3, 0}},
      {radial(), 0, 1, {-10, 10, 0}, {{}, {0, 10, 0}}, {0, 14, 0}},
      {radial(), 0, 0, {20, 0, 0}, {{20, 0, 0}, {10, 0, 0}}, {6, 0, 0}},
      {diametric(), 0, 1, {20, -5, 0}, {{10, 0, 0}, {10, -5, 0}, {10, 4, 0}}, {10, 4, 0}},
      {diametric(), 0, 2, {1, 1, 0}, {{10, 0, 0}, {-10, 0, 0}, {15, 1, 0}}, {15, 1, 0}},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(&each - cases);
    style().dimtmove = each.textMoves;
    // An empty list must move nothing, or the offset would show up twice below.
    each.dimension->moveGripPointsAt(QvIntegerArray(), each.offset);
    // The 0 behind the grip has no effect: in the rows for grip 1 the first origin stays where it
    // was.
    each.dimension->moveGripPointsAt({each.grip, 0}, each.offset);
    EXPECT_EQ(gripsOf(*each.dimension), each.grips);
    EXPECT_EQ(each.dimension->textPosition(), each.text);
    EXPECT_EQ(each.dimension->isUsingDefaultTextPosition(), !each.isTextSet);
  }

  QvPointArray points;
  QvIntegerArray ids;
  // The three calls share one array, so the five points expected at the end also show that the
  // first two left nothing in it.
  EXPECT_EQ(angle()->getOsnapPoints(KyDb::kSnapMiddle, 0, {}, {}, {}, points, ids), Kyad::eOk);
  EXPECT_EQ(KyDb3PointAngularDimension().getOsnapPoints(KyDb::kSnapEnd, 0, {}, {}, {}, points, ids),
            Kyad::eInvalidInput);
  angle()->getOsnapPoints(KyDb::kSnapEnd, 0, {}, {}, {}, points, ids);
  EXPECT_EQ(Points(points.begin(), points.end()), (Points{{2, 2, 0}, {}, {1, 0, 0}, {}, {0, 1, 0}}));
}

TEST_F(Dimensions, ATransformMovesTheBlockAsItIs) {
  const KyDbObjectId id = add(new KyDbRotatedDimension(0, {}, {10, 3, 0}, {5, 6, 0}));
  const KyGeMatrix3d transform =
      KyGeMatrix3d::rotation(QvDim::kQuarterTurn, KyGeVector3d::kZAxis, {1, 2, 0}) * KyGeMatrix3d::scaling(2);
  // The block has to be finished before the transform, otherwise there would be nothing to carry
  // along.
  shown(id);
  edit<KyDbRotatedDimension>(id, [&](KyDbRotatedDimension& each) {
    each.transformBy(transform);
    EXPECT_TRUE(each.blockTransform().isEqualTo(transform, KyGeTol(1e-6)));
    EXPECT_NEAR(each.rotation(), QvDim::kQuarterTurn, 1e-12);
    each.recomputeDimBlock(false);
    // The length is 20 by now, but the text still says 10 because the block was only transformed,
    // not laid out again.
    EXPECT_EQ(Picture(each).contents(), "\\A1;10,00");
    // What was out of date stays so.
    each.setDimensionText("<>!");
    each.transformBy(KyGeMatrix3d::translation({1, 0, 0}));
    each.recomputeDimBlock(false);
    EXPECT_EQ(Picture(each).contents(), "\\A1;20,00!");
    // A new layout starts from the current points, so the transform kept for the old block is
    // dropped.
    EXPECT_EQ(each.blockTransform(), KyGeMatrix3d::kIdentity);
  });
}

TEST_F(Dimensions, KindsWithoutALayoutKeepTheirBlockAndMirrorIt) {
  const KyDbObjectId block = addRecord(*drawing, "*D1", new KyDbBlockTableRecord);
  add(new KyDbLine({1, 0, 0}, {3, 1, 0}), block);
  const KyGeMatrix3d turn = KyGeMatrix3d::rotation(0.3, KyGeVector3d::kZAxis, {1, 1, 0});
  // The product reads the same in both directions and matches the three steps applied to the
  // dimension below.
  const KyGeMatrix3d transform = turn * KyGeMatrix3d::mirroring({0, 1, 0}, {1, 3, 0}) * turn;
  for (KyDbDimension* made : std::initializer_list<KyDbDimension*>{
           new KyDbArcDimension, new KyDbOrdinateDimension, new KyDbRadialDimensionLarge}) {
    edit(add(made), [&](KyDbDimension& each) {
      KyDbExtents box;
      QvNewEntities pieces;
      EXPECT_EQ(each.getGeomExtents(box), Kyad::eInvalidInput);
      EXPECT_EQ(each.explode(pieces), Kyad::eOk);
      EXPECT_EQ(each.recomputeDimBlock(), Kyad::eOk);
      EXPECT_TRUE(each.dimBlockId().isValid() && Picture(each).points.empty());

      each.setDimBlockId(block);
      each.transformBy(turn);
      each.Mirror({0, 1, 0}, {1, 3, 0});
      each.transformBy(turn);
      // Even a change that has nothing to do with the shape must not make the recompute replace
      // the block given by hand.
      each.setColorIndex(1);
      each.recomputeDimBlock();
      each.explode(pieces);
      ASSERT_EQ(pieces.length(), 1);
      const std::unique_ptr<KyDbLine> line(static_cast<KyDbLine*>(pieces[0]));
      // The product of the three steps is met within 1e-5, but the exploded line has to follow the
      // dimension's own block transform to 1e-9.
      EXPECT_LT(line->endPoint().distanceTo(transform * KyGePoint3d(3, 1, 0)), 1e-5);
      EXPECT_LT(line->endPoint().distanceTo(each.blockTransform() * KyGePoint3d(3, 1, 0)), 1e-9);
    });
  }
}

TEST_F(Dimensions, APickOnACurveMakesARadiusOrADiameter) {
  KyDbArc arc(KyGePoint3d(1, 1, 0), 2, 5, 1);
  KyDbRadialDimension radial;
  ASSERT_TRUE(KrxDbgUtils::calculationRadialDimension(&radial, &arc, {3, 1, 0}));
  EXPECT_EQ((Points{radial.center(), radial.chordPoint(), radial.textPosition()}),
            (Points{{1, 1, 0}, {3, 1, 0}, {3.1, 1, 0}}));
  // The arc runs from 5 across zero to 1, and its end is kept above its start by adding a full
  // turn.
  EXPECT_FLOAT_EQ(radial.extArcEndAngle(), 1 + kgeTurn);
  radial.Mirror({}, {0, 1, 0});
  // Mirroring at the Y axis turns an angle a into half a turn minus a and swaps the ends: the old
  // end 1 gives the new start, the old start 5 the new end. The sweep stays the same.
  EXPECT_NEAR(radial.extArcStartAngle(), QvDim::kHalfTurn - 1, 1e-6);
  EXPECT_NEAR(radial.extArcEndAngle(), 3 * QvDim::kHalfTurn - 5, 1e-6);

  KyDbCircle circle({1, 1}, 2);
  KyDbDiametricDimension diametric;
  KyDbLine line;
  EXPECT_FALSE(KrxDbgUtils::calculationDiametricDimension(&diametric, &line, {}));
  ASSERT_TRUE(KrxDbgUtils::calculationDiametricDimension(&diametric, &circle, {1, 3, 0}));
  EXPECT_EQ(gripsOf(diametric), (Points{{1, 3, 0}, {1, -1, 0}, {1, 3.2, 0}}));
}

TEST_F(Dimensions, AnOriginThatWasOnlyCopiedIsNoPlaceForAText) {
  KyDbRadialDimension copy({5, 5, 0}, {9, 5, 0}, 1);
  // The default position comes from a dimension that never had a text. Neither the translation nor
  // the grip move may turn it into a chosen place; that takes useSetTextPosition().
  copy.putTextAt(KyDbRadialDimension().textPosition());
  copy.transformBy(KyGeMatrix3d::translation({10, 0, 0}));
  copy.moveGripPointsAt({1, 0}, {0, 1, 0});
  EXPECT_FALSE(copy.getKyDbDimensionImp()->isTextPlaced());
  copy.useSetTextPosition();
  EXPECT_TRUE(copy.getKyDbDimensionImp()->isTextPlaced());
}

TEST_F(Dimensions, AreComparedByPointsAndText) {
  const KyDbObjectId id = addAligned(), other = addAligned();
  EXPECT_EQ(compareEntitiesById(id, other), kNoDifference);
  EXPECT_EQ(compareEntitiesById(id, addAligned(11)), kOtherGeometry);
  // A different text is reported with the same result as different points.
  edit(other, [](KyDbDimension& each) { each.setDimensionText("x"); });
  EXPECT_EQ(compareEntitiesById(id, other), kOtherGeometry);
}

}  // namespace
