/*
 * Checks when drawing happens flat and when in space, and the JSON text that each mode gives for
 * the state of a view. The mode is one setting shared by the whole program, chosen by hand or from
 * the active viewport of a drawing, and it becomes 3d only while Qv3d::supports3d is set. The
 * state text stays empty until the document has been regenerated, so the tests that compare it
 * call Qv::Regen first.
 */
#include "files/facade/draw_mode.h"

#include <gtest/gtest.h>

#include "database/layouts/viewport_record.h"
#include "foundation/scoped.h"
#include "view/document.h"
#include "view/regeneration.h"

namespace {

class DrawMode : public testing::Test {
 protected:
  static void SetUpTestSuite() { installDocuments(); }
  // The mode outlives the document, so it is set back here for the next test to start flat.
  ~DrawMode() override { selectDrawMode(false); }

  template <class Change>
  void changeActiveViewport(Change change) {
    const KyDbSymbolTableRecordPointer<KyDbViewportTableRecord> record("*Active", document.DataBase(),
                                                                       KyDb::kForWrite);
    ASSERT_TRUE(record);
    change(*record);
  }
  std::string stateText(bool kept = false) {
    return currentDrawMode().viewStateText(*document.KyApDoc(), kept);
  }

  QvDocArx document;
};

TEST_F(DrawMode, IsFlatUntilAHostSupportsMore) {
  // A view direction that isn't straight down makes the drawing itself ask for the mode in space.
  changeActiveViewport([](KyDbViewportTableRecord& record) { record.setViewDirection({1, 1, 1}); });
  for (const bool supported : {false, true}) {
    const Scoped<bool> support(Qv3d::supports3d, supported);
    selectDrawMode(true);
    EXPECT_EQ(currentDrawMode().is3d(), supported);
    selectDrawMode(false);
    EXPECT_FALSE(currentDrawMode().is3d());
    selectDrawModeFromDrawing(*document.DataBase());
    EXPECT_EQ(currentDrawMode().is3d(), supported);
  }
  const Scoped<bool> support(Qv3d::supports3d, true);
  // With no active viewport to go by, the choice falls back to flat even though the host supports
  // more.
  changeActiveViewport([](KyDbViewportTableRecord& record) { record.erase(true); });
  selectDrawModeFromDrawing(*document.DataBase());
  EXPECT_FALSE(currentDrawMode().is3d());
}

TEST_F(DrawMode, TheFlatViewIsItsRectangle) {
  EXPECT_EQ(stateText(), "");
  document.CreateView(200, 100);
  Qv::Regen(document.KyApDoc());
  // A view of 200 by 100 shows the rectangle from 0, 0 to 200, 100, and the matrix moves by its
  // middle, 100, 50.
  const char* whole =
      R"({"pt1x":0.0,"pt1y":0.0,"pt2x":200.0,"pt2y":100.0,"viewangle":0.0,"is3d":false,)"
      R"("DToSMat":"[1.000000,0.000000,0.000000,0.000000,0.000000,1.000000,0.000000,0.000000,)"
      R"(0.000000,0.000000,1.000000,0.000000,100.000000,50.000000,0.000000,1.000000]","layout":"[]"})";
  EXPECT_EQ(stateText(), whole);
  EXPECT_EQ(stateText(true), whole) << "none was kept";

  QvViewData& view = document.DisplayHandle()->viewData;
  // The bounds are kept before zooming, so the kept text still shows the whole view afterwards.
  view.BakViewDocBound();
  view.ZoomScale(100, 50, 2);
  EXPECT_EQ(stateText(true), whole);
  // Zooming by 2 around 100, 50 halves both sides: 100 wide from 50 to 150, and 50 high from 25 to
  // 75.
  EXPECT_EQ(stateText().substr(0, 52), R"({"pt1x":50.0,"pt1y":25.0,"pt2x":150.0,"pt2y":75.0,"v)");
}

TEST_F(DrawMode, TheViewInSpaceIsACamera) {
  const Scoped<bool> support(Qv3d::supports3d, true);
  selectDrawMode(true);
  EXPECT_EQ(stateText(), "");
  Qv::Regen(document.KyApDoc());
  changeActiveViewport([](KyDbViewportTableRecord& record) {
    record.setTarget({1, 2, 3});
    // JSON has no way to write a number that is none, so the width must come out as null.
    record.setWidth(std::nan(""));
    record.setFrontClipEnabled(true);
    record.setFrontClipDistance(7);
  });
  const std::string camera =
      R"({"vecDirectionx":0.0,"vecDirectiony":0.0,"vecDirectionz":1.0,"vecUpx":0.0,"vecUpy":1.0,"vecUpz":0.0,)"
      R"("targetx":1.0,"targety":2.0,"targetz":3.0,"height":100.0,"width":null,)"
      R"("backClip":-100000000000000000000.0,"frontClip":7.0,"is3d":true,"DToSMat":"[1.0)";
  EXPECT_EQ(stateText().substr(0, camera.size()), camera);
}

}  // namespace
