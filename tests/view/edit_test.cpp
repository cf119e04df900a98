/*
 * Checks how edits of viewports and blocks end: by finishing, by cancelling or because another
 * file is opened. The fixture starts the engine, opens a view and fills its drawing with a sheet,
 * a viewport, a block and a line in it. Its helpers put the document straight into the state of a
 * running edit, and the tests then end that edit and look at what is left. The last test follows
 * the extra display that is painted while it is active.
 */
#include "display/builders/unit_options.h"
#include "display/displays/rendering_manager.h"
#include "files/drawings.h"
#include "files/facade/engine.h"
#include "support/sheets.h"
#include "support/windowed_drawing.h"
#include "view/space_building.h"
#include "view/viewport_edit.h"

namespace {

class Edits : public testing::Test, protected WorkingWindows {
 protected:
  ~Edits() override { uninitDrawEngine(); }

  // The boundary becomes that from (100, 100) to (300, 200).
  QvDrawViewPortEdit& startViewportEdit(std::vector<KyGePoint2d> start) {
    QvDrawViewPortEdit& edit = *viewPortEditOf();
    // Replaces the whole state, so nothing of an earlier edit in the same test is carried over.
    edit = {true, &document, QvKeptId(viewport), std::move(start), {}, {}};
    for (const KyGePoint3d& corner : {KyGePoint3d(100, 100, 0), KyGePoint3d(300, 200, 0)}) {
      // The edited boundary is kept as pixels of the display, x and y in turn, so the corners have
      // to be converted.
      const KyGePoint3d pixel = document.DisplayHandle()->viewData.DToV(corner);
      edit.editedBoundary.insert(edit.editedBoundary.end(), {float(pixel.x), float(pixel.y)});
    }
    // A fifth number that has no partner. The result is expected to be the same as without it.
    edit.editedBoundary.push_back(7);
    return edit;
  }
  void startBlockEdit(KyDbObjectId returnLayout) {
    // The layout gets its block before it becomes the current one, so that the display made below
    // shows that block.
    KyDbObjectPointer<KyDbLayout>(editLayout, KyDb::kForWrite)->setBlockTableRecordId(block);
    document.AppServices().layoutManager().setCurrentLayoutId(editLayout, true);
    document.blockEdit.reset(new QvBlockEdit{QvKeptId(returnLayout), &drawing});
    document.GetViewArx()->blockEditMark.isEnabled = document.dynamicDisplay.isActive = true;
    upToDateDisplay(document);
    // Without this the later check that the units are gone would prove nothing.
    ASSERT_TRUE(peekAs<KyDbEntity>(line)->entityImp()->graphUnits());
  }
  // An ended edit leaves no mark on the view, no block in the edit layout, no display for that
  // layout and no units in the line.
  void expectBlockEditEnded() {
    EXPECT_FALSE(document.blockEdit || document.GetViewArx()->blockEditMark.isEnabled);
    EXPECT_TRUE(peekAs<KyDbLayout>(editLayout)->getBlockTableRecordId().isNull());
    EXPECT_FALSE(document.DispalyTable().FindDisplay(editLayout));
    EXPECT_FALSE(peekAs<KyDbEntity>(line)->entityImp()->graphUnits());
  }

  // Members are initialised in this order, and each step needs those before it: the engine, then
  // the view with its document, then the drawing and its contents.
  const bool isStarted = initDrawEngine();
  COcxDoc& document = createDrawView(1000, 1000, "plan")->document();
  KyDbDatabase& drawing = *document.DataBase();
  const Sheet sheet = addSheet(drawing, "A");
  const KyDbObjectId viewport = addEntity(drawing, newViewport({0, 0}, 10, {0, 0}, 1, 0.5), sheet.block),
                     block = addRecord(drawing, "B", new KyDbBlockTableRecord),
                     line = addEntity(drawing, new KyDbLine({0, 0, 0}, {1, 1, 0}), block),
                     editLayout = drawing.GetInteriorData()->getBlockEditLayoutId();
};

TEST_F(Edits, AViewportShowsItsNewBoundaryUnlessCancelledOrUnmoved) {
  const KyDbViewport& edited = *peekAs<KyDbViewport>(viewport);
  // No edit has been started, so there is none to end.
  EXPECT_FALSE(endViewPortEdit(viewPortEditOf(), false));
  EXPECT_TRUE(endViewPortEdit(&startViewportEdit({}), true));
  // The start differs from the result by 0.0005, which still counts as unmoved.
  EXPECT_TRUE(endViewPortEdit(&startViewportEdit({{100, 100.0005}, {300, 200}}), false));
  QvDrawViewPortEdit& flat = startViewportEdit({});
  // Gives the second corner the y of the first, so the boundary has no height and can't become a
  // view.
  flat.editedBoundary[3] = flat.editedBoundary[1];
  EXPECT_TRUE(endViewPortEdit(&flat, false));
  EXPECT_EQ(edited.viewHeight(), 10);

  // One corner at the start against two now counts as a change.
  startViewportEdit({{100, 100}});
  document.endViewPortEdit(false);
  EXPECT_FALSE(viewPortEditOf()->isEditing);
  // The middle between (100, 100) and (300, 200). The height of the view becomes 200 - 100 = 100,
  // while the viewport itself is 10 high.
  EXPECT_EQ(edited.viewTarget(), KyGePoint3d(200, 150, 0));
  EXPECT_TRUE(edited.viewHeight() == 100 && edited.twistAngle() == 0 && edited.height() == 10);
}

TEST_F(Edits, ABlockEditEndsWithThatOfAViewport) {
  EXPECT_FALSE(document.endBlockEdit(false));
  startBlockEdit(sheet.layout);
  startViewportEdit({});
  // Refused while a viewport is being edited. Ending that edit then ends the one of the block too,
  // without another call.
  EXPECT_FALSE(document.endBlockEdit(false));
  document.endViewPortEdit(false);
  expectBlockEditEnded();
  EXPECT_EQ(drawing.currentLayoutId(), sheet.layout);
  EXPECT_FALSE(document.dynamicDisplay.isActive);

  startBlockEdit(sheet.layout);
  EXPECT_TRUE(document.endBlockEdit(true));
  expectBlockEditEnded();
  // With true the edit ends but the edit layout stays the current one; with false, above, the
  // drawing went back to the sheet.
  EXPECT_EQ(drawing.currentLayoutId(), editLayout);

  startBlockEdit({});
  EXPECT_FALSE(finishBlockEdit(document.blockEdit.get())) << "there is no layout to go back to";
  EXPECT_FALSE(cancelBlockEdit(document.blockEdit.get()));
}

TEST_F(Edits, OpeningAFileLeavesAllOfTheDrawingBefore) {
  startBlockEdit(sheet.layout);
  startViewportEdit({});
  document.GetView()->renderers().objects[1] = std::make_unique<QvViewRenderers::Renderer>();
  EXPECT_FALSE(QvDraw::ReadFile("picture.bmp"));
  expectBlockEditEnded();
  EXPECT_FALSE(viewPortEditOf()->isEditing);
  // The view height from before shows that the viewport's edit was cancelled and not applied. This
  // happens although the file can't be read.
  EXPECT_EQ(peekAs<KyDbViewport>(viewport)->viewHeight(), 10);
  EXPECT_TRUE(document.GetView()->renderers().objects.empty());

  EXPECT_TRUE(document.dynamicDisplay.isActive);
  QvDraw::ReadFile("");
  EXPECT_FALSE(document.dynamicDisplay.isActive);
}

TEST_F(Edits, TheDynamicDisplayIsPaintedWhileItIsActive) {
  EXPECT_EQ(WorkingWindows::lastName, "plan");
  // A display of its own, filled with the line alone, so a stamp in its pool can come from
  // painting this display and from nothing else.
  document.dynamicDisplay.display = std::make_unique<QvDisplayHandle>(document.GetView()->surface());
  QvDisplayHandle& display = *document.dynamicDisplay.display;
  QvBulidSpaceDataOpt::DoEntitys(&display, {line}, block, block, false, 1, -1);
  const QvVBO::QvGLVBOMemPool& pool = *display.index.pools().sets().at(0)->bucket(0).at(0);
  document.onPaintEvent();
  // Painting stamps a pool with the number of the frame, so 0 means that it was passed over.
  EXPECT_EQ(pool.frameStamps[0], 0);
  document.dynamicDisplay.isActive = true;
  document.onPaintEvent();
  EXPECT_EQ(pool.frameStamps[0], document.GetView()->renderingManager()->frameNumber());
}

}  // namespace
