/*
 * Checks the history of previous views that a viewport record keeps, and the two ways to change a
 * view. Opening the record for write saves the earlier view when the view changes, while SetData
 * writes to the closed record. The fixture adds the record to a drawing and closes it, so each
 * test starts from a closed record with width 100.
 */
#include <gtest/gtest.h>

#include "database/layouts/viewport_record.h"
#include "database/test_object.h"

namespace {

using View = KyDbAbstractViewTableRecordImp;

struct ViewRecord : testing::Test {
  ViewRecord() {
    drawing.objects.add(&record, nullptr);
    record.close();
  }
  void setWidth(double width) {
    // The temporary pointer closes the record at the end of the statement, so each call counts as
    // one open.
    KyDbObjectPointer<KyDbViewportTableRecord>(record.objectId(), KyDb::kForWrite)->setWidth(width);
  }

  TestDrawing drawing;
  KyDbViewportTableRecord& record = *new KyDbViewportTableRecord;
  // The view is taken from the record, so it must be declared after it.
  View& view = *record.getAbstractViewTableRecordImp();
};

}  // namespace

TEST_F(ViewRecord, EachOpenThatChangesTheViewCanBeTakenBack) {
  setWidth(200);
  setWidth(300);
  View::RecordPrvViweData(record.objectId(), false);
  // A change between the two RecordPrvViweData calls saves no view of its own. The first step back
  // from 400 therefore gives 200, not 300, and the third finds nothing left and stays at 100.
  setWidth(400);
  View::RecordPrvViweData(record.objectId(), true);
  for (const double width : {200, 100, 100}) {
    View::PrvView(record.objectId());
    EXPECT_EQ(record.width(), width);
    EXPECT_TRUE(record.isClose());
  }
  // An object that is no view must be passed over without harm.
  View::PrvView(drawing.addClosed());
}

TEST_F(ViewRecord, OnlyTheLastPreviousViewsAreKept) {
  const View::PrvDisplayDataType zoom{1};
  for (int i = 0; i < 12; ++i) {
    view.setWidth(i);
    EXPECT_TRUE(view.PushData(zoom, true));
  }
  KyGePoint2d center;
  double width = 0, height = 0, twist = 0;
  int count = 0;
  while (view.PopData(center, width, height, twist)) ++count;
  // Twelve views of widths 0 to 11 were pushed and eleven are kept. The oldest, of width 0, was
  // dropped, so the last one popped has width 1.
  EXPECT_EQ(count, 11);
  EXPECT_EQ(width, 1);

  // Begin saves the current view, and until End further saves are refused, even the one setWidth
  // would cause. One view is therefore left to pop.
  EXPECT_TRUE(view.BeginSavePrvData(zoom, false));
  EXPECT_FALSE(view.PushData(zoom, false));
  EXPECT_FALSE(view.BeginSavePrvData(zoom, true));
  setWidth(5);
  view.EndSavePrvData();
  EXPECT_TRUE(view.PopData(center, width, height, twist));
  EXPECT_FALSE(view.PopData(center, width, height, twist));
}

TEST_F(ViewRecord, TheDisplayWritesWithoutAnOpen) {
  const double twist = 0.5;
  View::SetData(record.objectId(), 20, 10, {1, 2}, &twist);
  // A null twist leaves the stored twist as it is.
  View::SetData(record.objectId(), 30, 15, {1, 2}, nullptr);
  EXPECT_EQ(record.width(), 30);
  EXPECT_EQ(record.viewTwist(), 0.5);
  record.setIsUpDisplay(true);
  EXPECT_THROW(record.setHeight(1), std::logic_error);
}

TEST_F(ViewRecord, DrawingAidsTravelInUndoAlone) {
  const KyDbObjectPointer<KyDbViewportTableRecord> open(record.objectId(), KyDb::kForWrite);
  open->setGridIncrements({5, 5});
  open->setUcs({1, 2, 3}, KyGeVector3d::kYAxis, KyGeVector3d::kXAxis);
  const std::unique_ptr<KyDbObject> clone(open->clone());
  const auto& copy = static_cast<KyDbViewportTableRecord&>(*clone);
  KyGePoint3d origin;
  KyGeVector3d xAxis, yAxis;
  copy.getUcs(origin, xAxis, yAxis);
  EXPECT_EQ(origin, KyGePoint3d(1, 2, 3));
  EXPECT_EQ(xAxis, KyGeVector3d::kYAxis);
  // The clone has the default increments of 10, since they are not copied with the rest, but undo
  // does bring them back.
  EXPECT_EQ(copy.gridIncrements(), KyGePoint2d(10, 10));

  changeAndUndo(*open, [&open] { open->setGridIncrements({1, 1}); });
  EXPECT_EQ(open->gridIncrements(), KyGePoint2d(5, 5));
}
