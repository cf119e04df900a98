/*
 * Checks helpers that work on a drawing's layers and polylines. The first test follows one layer
 * as a text is put on it and then erased. The second gathers the results of several curve helpers
 * in one array, then checks their count and height together.
 */
#include "services/drawing_helpers.h"

#include <gtest/gtest.h>

#include "entities/polylines/polyline.h"
#include "files/drawings.h"

TEST(DrawingHelpers, ALayerIsUselessUntilALiveEntityAnywhereIsOnIt) {
  KyDbDatabase drawing;
  // Both layers are empty at first, but the second becomes the current one, which alone keeps it
  // from counting as useless.
  const KyDbObjectId layer = addRecord(drawing, "notes", new KyDbLayerTableRecord);
  drawing.setClayer(addRecord(drawing, "current", new KyDbLayerTableRecord));
  for (const char* name : {"0", "DEFPOINTS", "current"})
    EXPECT_FALSE(Qv::isUselessLayer(name, &drawing)) << name;
  // A name without a layer counts as useless too, just like an empty layer.
  EXPECT_TRUE(Qv::isUselessLayer("notes", &drawing) && Qv::isUselessLayer("missing", &drawing));

  // The text goes into a block of its own that nothing refers to, so the search has to look beyond
  // the model space.
  const KyDbObjectPointer<KyDbBlockTableRecord> block(addRecord(drawing, "block", new KyDbBlockTableRecord),
                                                      KyDb::kForWrite);
  const KyDbObjectPointerBase<KyDbMText> text(
      Qv::AddMText(block.object(), "note", {1, 2, 0}, 30, 4, 0.5, {}, 5, 1, 1.5, KyDb::kExactly));
  EXPECT_EQ(std::tuple(text->width(), text->textHeight(), text->rotation(), text->lineSpacingFactor()),
            std::tuple(30, 4, 0.5, 1.5));
  text->setLayer(layer);
  EXPECT_FALSE(Qv::isUselessLayer("notes", &drawing));
  text->erase();
  EXPECT_TRUE(Qv::isUselessLayer("notes", &drawing));
}

TEST(DrawingHelpers, WhatIsMadeOfAPolylineKeepsItsHeight) {
  KyDbPolyline polyline;
  for (const double x : {0, 4, 8}) polyline.addVertexAt(KyGePoint3d(x, x * x, 7), 0, 0, 0);
  QvNewEntities curves;
  EXPECT_EQ(Qv::getOffsetCurvesExSupportZValue(&polyline, 1, curves, {9, 0, 0}), Kyad::eOk);
  // The results add up in the same array: one offset curve, then two pieces from each split, 1 + 2
  // + 2 = 5. The point (2, 8) halves the first segment, from (0, 0) to (4, 16), so it cuts where
  // parameter 0.5 does. The null polyline adds nothing.
  EXPECT_EQ(Qv::getSplitCurvesSupportZValue(&polyline, KyArray<double>{0.5}, curves), Kyad::eOk);
  EXPECT_EQ(Qv::getSplitCurvesSupportZValue(&polyline, QvPointArray{{2, 8, 7}}, curves), Kyad::eOk);
  EXPECT_EQ(Qv::getSplitCurvesSupportZValue(nullptr, KyArray<double>{0.5}, curves), Kyad::eInvalidInput);
  EXPECT_EQ(curves.length(), 5);
  for (void* made : curves) {
    KyGePoint3d start;
    // The array holds untyped pointers that nobody else owns, so each is cast back and deleted at
    // the end of this statement.
    std::unique_ptr<KyDbPolyline>(static_cast<KyDbPolyline*>(made))->getPointAt(0, start);
    EXPECT_EQ(start.z, 7);
  }
}
