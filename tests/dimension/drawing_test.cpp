#include <map>

#include "database/drawing/variable_access.h"
#include "dimension/pictures.h"
#include "entities/figures/point.h"
#include "support/display_picture.h"

namespace {

// In a document, whose display draws them.
class DrawnDimensions : public DimensionTest {
 protected:
  ~DrawnDimensions() override { removeDrawView(control); }

  // Around the arrowheads, which are all that is filled.
  static QvRect arrowsOf(KyDbObjectId id) {
    QvRect box = QvRect::nothing();
    for (const ShownUnit& unit : shownUnits()) {
      if (unit.unit->entityId() == id && unit.filledArea() > 0.004) box.add(QvRect::around(unit.vertices()));
    }
    return box;
  }

  QvOcxObject* control = createDrawView(800, 600);
  KyDbDatabase& shownDrawing = control->database();
};

TEST_F(DrawnDimensions, TheDisplayFollowsEveryChange) {
  const KyDbObjectId id = addEntity(shownDrawing, new KyDbAlignedDimension({}, {10, 0, 0}, {5, 2, 0}));
  EXPECT_TRUE(dimension(id).dimBlockId().isNull());
  shownDrawing.setModifyed(false);
  EXPECT_NEAR(arrowsOf(id).x1, 10, 1e-6);
  EXPECT_FALSE(shownDrawing.isModifyed());

  const KyDbObjectId block = dimension(id).dimBlockId();
  edit<KyDbAlignedDimension>(id, [](KyDbAlignedDimension& each) { each.setXLine2Point({12, 0, 0}); });
  EXPECT_NEAR(arrowsOf(id).x1, 12, 1e-6);
  edit(id, [](KyDbDimension& each) { each.transformBy(KyGeMatrix3d::scaling(2)); });
  EXPECT_NEAR(arrowsOf(id).x1, 24, 1e-6);

  const auto setArrowSize = [this](double size) {
    edit<KyDbDimStyleTableRecord>(shownDrawing.dimstyle(), [size](auto& each) { each.setDimasz(size); });
  };
  setArrowSize(0.6);
  EXPECT_NEAR(arrowsOf(id).y1, 4.1, 1e-6);

  // A rebuild on demand leaves the rest of the display alone, and what it made stays.
  const KyDbObjectId other = addEntity(shownDrawing, new KyDbLine({}, {1, 1, 0}));
  shownUnits();
  const void* units = peekAs<KyDbEntity>(other)->entityImp()->graphUnits();
  edit(id, [](KyDbDimension& each) { each.recomputeDimBlock(); });
  EXPECT_EQ(shownDrawing.GetInteriorData()->getEntityUpDisplayManager()->count(), 1u);
  EXPECT_TRUE(units && peekAs<KyDbEntity>(other)->entityImp()->graphUnits() == units);
  setArrowSize(0.9);
  EXPECT_NEAR(arrowsOf(id).y1, 4.1, 1e-6);
  EXPECT_EQ(dimension(id).dimBlockId(), block);
}

TEST_F(DrawnDimensions, WhatTheyMeasureGetsNoSignOfAPoint) {
  const KyDbObjectId block = addRecord(shownDrawing, "measured", new KyDbBlockTableRecord);
  const auto addPoint = [this] { return addEntity(shownDrawing, new KyDbPoint({5, 5, 0})); };
  const KyDbObjectId below = addPoint();
  for (const KyDbObjectId owner : {block, shownDrawing.modelSpace()})
    addEntity(shownDrawing, new KyDbAlignedDimension({}, {10, 0, 0}, {5, 2, 0}), owner);
  addEntity(shownDrawing, new KyDbBlockReference(KyGePoint2d(0, 20), block));
  const KyDbObjectId above = addPoint();
  const auto countVertices = [&] {
    std::map<KyDbObjectId, size_t> counts;  // one for all dimensions
    for (const ShownUnit& unit : shownUnits()) {
      const KyDbObjectId id = unit.unit->entityId();
      counts[id == below || id == above ? id : KyDbObjectId()] += unit.vertices().size();
    }
    return counts;
  };
  std::map<KyDbObjectId, size_t> withDots = countVertices();
  KrxDbgUtils::setSysVar("PDSIZE", 2.0, &shownDrawing);
  KrxDbgUtils::setSysVar("PDMODE", 34, &shownDrawing);
  std::map<KyDbObjectId, size_t> withSigns = countVertices();
  EXPECT_EQ(withSigns[{}], withDots[{}]);
  for (const KyDbObjectId point : {below, above}) EXPECT_GT(withSigns[point], withDots[point]);
}

TEST_F(DrawnDimensions, ABlockThatHoldsTheDimensionIsDrawnOnce) {
  const KyDbObjectId block = addRecord(shownDrawing, "*D1", new KyDbBlockTableRecord);
  addEntity(shownDrawing, new KyDbLine({}, {1, 1, 0}), block);
  for (const KyDbObjectId owner : {block, shownDrawing.modelSpace()}) {
    for (const KyDbObjectId named : {block, shownDrawing.modelSpace()}) {
      auto* made = new KyDbArcDimension;
      made->setDimBlockId(named);
      addEntity(shownDrawing, made, owner);
    }
  }
  const size_t units = shownUnits().size();
  EXPECT_TRUE(0 < units && units < 10) << units;
}

}  // namespace
