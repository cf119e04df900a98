/*
 * Checks how a document, its drawing, its layouts and its view keep in step, and how the objects
 * of renderers are called. The fixture holds one document; show switches the layout, setView
 * writes a view record whose closing moves the display, and middle reads back what the display
 * shows. The last two tests use no document and look at the registry that calls renderer objects,
 * above all at objects that end while it is at work.
 */
#include "view/document.h"

#include <gtest/gtest.h>

#include <cmath>

#include "database/layouts/viewport_record.h"
#include "database/tables/block_record.h"
#include "foundation/kernel_data.h"
#include "view/document_manager.h"
#include "view/regeneration.h"
#include "view/rendering/renderer_objects.h"

namespace {

class Document : public testing::Test {
 protected:
  // Runs once before the first test of the fixture, not before each.
  static void SetUpTestSuite() { installDocuments(); }

  KyDbObjectId addPaperLayout(const char* name) {
    auto* block = new KyDbBlockTableRecord;
    KyDbBlockTable* blocks = nullptr;
    drawing.getSymbolTable(blocks, KyDb::kForWrite);
    KyDbObjectId blockId;
    blocks->add(blockId, block);
    // Block and table are closed before the layout is added, which refers to the block by its id
    // alone.
    block->close();
    blocks->close();
    auto* layout = new KyDbLayout;
    layout->setLayoutName(name);
    layout->addToLayoutDict(&drawing, blockId);
    layout->close();
    return layout->objectId();
  }
  void show(KyDbObjectId layout) {
    // A failed assertion leaves this helper but not the test that called it.
    ASSERT_EQ(document.AppServices().layoutManager().setCurrentLayoutId(layout, true), Kyad::eOk);
  }
  // What the middle of the view shows.
  KyGePoint3d middle() {
    const QvViewData& view = document.DisplayHandle()->viewData;
    return view.VToD({view.GetVxlong() / 2, view.GetVylong() / 2, 0});
  }
  // Closes the current viewport record, which then shows itself.
  void setView(const KyGePoint2d& center, double width, double height, double twist = 0) {
    const KyDbObjectPointer<KyDbViewportTableRecord> record(drawing.getCurrentViewportId(), KyDb::kForWrite);
    record->setCenterPoint(center);
    record->setWidth(width);
    record->setHeight(height);
    record->setViewTwist(twist);
    record->setIsUpDisplay(true);
  }

  // The order matters: drawing is taken from document, and model from drawing.
  QvDocArx document;
  KyDbDatabase& drawing = *document.DataBase();
  const KyDbObjectId model = drawing.modelSpaceLayoutId();
};

TEST_F(Document, ItsDrawingLeadsBackToIt) {
  ASSERT_TRUE(drawing.GetDocument());
  EXPECT_EQ(drawing.GetDocument()->docObject(), &document);
  EXPECT_EQ(drawing.GetDocument()->database(), &drawing);
  EXPECT_EQ(document.GetCurLayoutBlockTableRecordId(), drawing.modelSpace());
  EXPECT_TRUE(document.IsModelSpace());
}

TEST_F(Document, TheDisplayComesWithTheViewAndGoesWithTheDrawing) {
  EXPECT_EQ(document.CreateView(1700, 1200), 0);
  ASSERT_TRUE(document.DisplayHandle());
  EXPECT_EQ(document.DisplayHandle()->viewData.GetVxlong(), 1700);
  EXPECT_EQ(document.GetModelSpaceViewprotComponent()->DisplayHandle(), document.DisplayHandle());

  setView({100, 100}, 17, 12);
  // The display has to survive this while its view starts afresh, so the middle moves from 100
  // back to 0.
  drawing.ReInit();
  ASSERT_TRUE(document.DisplayHandle());
  EXPECT_NEAR(middle().x, 0, 1e-9) << "the new drawing has the old one's view";
}

TEST_F(Document, EachLayoutHasItsView) {
  show(model);
  setView({100, 200}, 1000, 1000);
  const KyDbObjectId paper = addPaperLayout("A3");
  show(paper);
  EXPECT_FALSE(document.IsModelSpace());
  EXPECT_TRUE(document.DisplayHandle()->viewData.isPaperSpace());
  EXPECT_NEAR(middle().x, 250, 1e-6) << "the middle of the paper";

  // The size belongs to the window and not to a layout, so model space, hidden at this moment, has
  // to show it later as well.
  document.GetView()->SetViewPosition(500, 700);
  EXPECT_EQ(document.DisplayHandle()->viewData.GetVxlong(), 500);
  show(model);
  EXPECT_EQ(document.DisplayHandle()->viewData.GetVxlong(), 500);
  EXPECT_NEAR(middle().x, 100, 1e-6);
  EXPECT_NEAR(middle().y, 200, 1e-6);
  // A smaller window shows less at the same scale: still one unit for each pixel, around the same
  // middle.
  EXPECT_NEAR(document.DisplayHandle()->viewData.VlongToDlong(1), 1, 1e-9);

  QvLayoutViewportComponent& hidden = *KyDbLayoutImp::GetViewprotComponent(paper, false);
  // A layout that isn't shown can get a display of its own without replacing the one in use.
  hidden.ReCreateDisplayHandle();
  EXPECT_TRUE(hidden.DisplayHandle());
  EXPECT_NE(hidden.DisplayHandle(), document.DisplayHandle());
}

TEST_F(Document, AViewRecordShowsItselfWhenClosed) {
  show(model);
  setView({500, 50}, 100, 100);
  const auto* record = peekAs<KyDbViewportTableRecord>(drawing.getCurrentViewportId());
  EXPECT_NEAR(middle().x, 500, 1e-9);
  // 100 units across 1000 pixels.
  EXPECT_NEAR(document.DisplayHandle()->viewData.VlongToDlong(1), 0.1, 1e-12);

  document.GetView()->SetViewPosition(2000, 1000);
  setView({500, 50}, 100, 100);
  // The window asked for is fitted into 2000 by 1000 pixels. Its height decides, at 100 / 1000 =
  // 0.1 units for each pixel, so the width seen is 2000 * 0.1 = 200.
  EXPECT_NEAR(record->width(), 200, 1e-9) << "the record learns what is really seen";
  EXPECT_NEAR(record->height(), 100, 1e-9);

  const double quarter = std::acos(0);
  setView({500, 50}, 100, 20, quarter);
  // Turned by a quarter, 100 by 20 becomes 20 by 100. The height decides again, at 0.1, and 100
  // units are seen. The display itself isn't turned, so the record gets a twist of 0.
  EXPECT_NEAR(record->height(), 100, 1e-9) << "the window is turned before the zoom";
  EXPECT_EQ(record->viewTwist(), 0);
  document.DisplayHandle()->viewData.SetViewAng(quarter);
  setView({500, 50}, 100, 20, quarter);
  // Now the window stays 100 by 20. The width decides, at 100 / 2000 = 0.05, and 1000 pixels show
  // 50 units.
  EXPECT_NEAR(record->height(), 50, 1e-9) << "the display is turned as far already";
  EXPECT_DOUBLE_EQ(record->viewTwist(), quarter);

  // A centre that isn't a number is ignored and the view stays where it was.
  setView({std::nan(""), 50}, 100, 100);
  EXPECT_NEAR(middle().x, 500, 1e-9);
}

TEST_F(Document, OnlyTheActiveOneHasTheWorkingDrawing) {
  const auto working = [] { return Qv::kydbCurDwg(); };
  // The document of the fixture exists already, but existing doesn't make it the active one.
  EXPECT_EQ(working(), nullptr);
  {
    QvDocArx active;
    setActiveDocBase(&active);
    EXPECT_EQ(working(), active.DataBase());
    EXPECT_EQ(KyApDocManager::kyDocManager()->curDocument(), active.KyApDoc());
    Qv::Regen();
    EXPECT_TRUE(active.DisplayHandle());
  }
  // The end of the active document clears the working drawing, and a regeneration without one must
  // do no harm.
  EXPECT_EQ(working(), nullptr);
  Qv::Regen();
}

TEST_F(Document, AnotherSizeIsToldToThoseWhoDraw) {
  show(model);
  QvDocArx other;
  int calls = 0, callsForOther = 0;
  const RendererObject all(RendererObject::kViewResized, [&](const QvDocBase*) { ++calls; });
  const RendererObject others(
      RendererObject::kViewResized, [&](const QvDocBase*) { ++callsForOther; }, &other);

  QvViewBase& view = *document.GetView();
  // The same size again is no change, so nobody is called.
  view.SetViewPosition(view.width(), view.height());
  EXPECT_EQ(calls, 0);
  // Sizes below 10 are raised to 10. Both sides change, yet there is one call.
  view.SetViewPosition(0, -5);
  EXPECT_EQ(view.width(), 10);
  EXPECT_EQ(view.height(), 10);
  EXPECT_EQ(calls, 1);
  EXPECT_EQ(callsForOther, 0);
}

TEST(RendererObjects, MayEndThemselvesAndOthersWhenCalled) {
  int calls = 0;
  std::unique_ptr<RendererObject> first, second;
  first = std::make_unique<RendererObject>(RendererObject::kEngineStopping, [&](const QvDocBase*) {
    ++calls;
    // The function ends the object that owns it and then goes on to the second, so it depends on
    // the registry keeping it alive during the call. The second must not be called any more in the
    // same round, which keeps the count at 1.
    first.reset();
    second.reset();
  });
  second =
      std::make_unique<RendererObject>(RendererObject::kEngineStopping, [&](const QvDocBase*) { ++calls; });
  rendererObjectRegistry().FireSlot(RendererObject::kEngineStarted);
  EXPECT_EQ(calls, 0);
  rendererObjectRegistry().FireSlot(RendererObject::kEngineStopping);
  EXPECT_EQ(calls, 1);
}

TEST(RendererObjects, HearNothingAndHoldNothingOnceReleased) {
  const auto calls = std::make_shared<int>();
  // Each function holds its own share of the counter, so use_count shows whether the functions
  // still exist.
  const auto count = [&calls] { return [calls](const QvDocBase*) { ++*calls; }; };
  RendererObject first(RendererObject::kViewResized, count()), second(RendererObject::kViewResized, count());
  releaseRendererObject(&first);
  rendererObjectRegistry().FireSlot(RendererObject::kViewResized);
  releaseRendererObjectRegistry();
  rendererObjectRegistry().FireSlot(RendererObject::kViewResized);
  EXPECT_EQ(*calls, 1);
  // Both objects are still in scope here, so it was the release that dropped their functions and
  // not their destructors.
  EXPECT_EQ(calls.use_count(), 1);
}

}  // namespace
