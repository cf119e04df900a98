/*
 * Checks plot settings and layouts: which values survive filing, cloning and undo, which setters
 * need an open for write, and how a layout gets its viewport. A layout must have a name before it
 * can enter the layout dictionary of a drawing. Its viewport is made only when someone asks for
 * it, and the layout manager can then make the layout current by name or by id.
 */
#include "database/layouts/layout.h"

#include <gtest/gtest.h>

#include "database/layouts/viewport_record.h"
#include "database/objects/dictionary.h"
#include "database/test_object.h"

TEST(PlotSettings, ValuesAreFiledAsTheyAreGiven) {
  KyDbPlotSettings settings;
  double width = 0, height = 0;
  settings.getPlotPaperSize(width, height);
  EXPECT_EQ(width, 500);
  EXPECT_EQ(height, 400);

  // The ten values are all different and run from 1 to 10, so the loop below finds a value that is
  // lost, swapped or filed in the wrong order.
  settings.setPlotPaperMargins(1, 2, 3, 4);
  settings.setPlotWindowArea(5, 6, 7, 8);
  settings.setCustomPrintScale(9, 10);
  settings.setPlotCfgName("printer");
  // Only the low 16 bits survive filing: 65537 is 65536 + 1 and comes back as 1.
  settings.setPlotRotation(KyDbPlotSettings::PlotRotation{65537});
  const std::unique_ptr<KyDbObject> clone(settings.clone());
  const auto& copy = static_cast<KyDbPlotSettings&>(*clone);
  double values[10];
  copy.getPlotPaperMargins(values[0], values[1], values[2], values[3]);
  copy.getPlotWindowArea(values[4], values[5], values[6], values[7]);
  copy.getCustomPrintScale(values[8], values[9]);
  for (int i = 0; i < 10; ++i) EXPECT_EQ(values[i], i + 1);
  const char* text = nullptr;
  EXPECT_EQ(copy.getPlotCfgName(text), Kyad::eOk);
  EXPECT_STREQ(text, "printer");
  EXPECT_EQ(copy.plotRotation(), 1);
  // A null name is stored as an empty string, so the getter still returns readable text.
  settings.setPlotCfgName(nullptr);
  settings.getPlotCfgName(text);
  EXPECT_STREQ(text, "");
}

TEST(PlotSettings, MissingEnumerationsReadAsZeroAndOtherValuesStay) {
  KyDbPlotSettings settings;
  EXPECT_TRUE(settings.setPlotCentered(true));
  // With nothing to read, the paper units become 0, while the centred flag keeps the value it had
  // before.
  KyDbDwgCopyFiler empty;
  settings.dwgIn(&empty);
  EXPECT_EQ(settings.plotPaperUnits(), 0);
  EXPECT_TRUE(settings.plotCentered());
}

TEST(Layout, ItsOwnPartTravelsInFilesAndUndo) {
  TestDrawing drawing;
  auto& layout = *new KyDbLayout;
  drawing.objects.add(&layout, nullptr);
  const KyDbObjectId block = drawing.addClosed();
  layout.setLayoutName("MODEL");
  layout.setTabOrder(3);
  layout.setLIMMAX({12, 9});
  layout.setBlockTableRecordId(block);
  EXPECT_TRUE(layout.IsModelSpace());

  QvFileRelpaceIdFilter file(KyDb::kCurrentEntityFileVersion);
  layout.dwgOut(&file);
  // The filer must be rewound, or reading would start behind the data just written.
  file.seek(0, 0);
  KyDbLayout read;
  read.dwgIn(&file);
  EXPECT_TRUE(read.IsModelSpace());
  EXPECT_EQ(read.getTabOrder(), 3);
  EXPECT_EQ(read.getLIMMAX(), KyGePoint2d(12, 9));
  // The block id does not come back through this filer, unlike the name, the tab order and the
  // limits.
  EXPECT_TRUE(read.getBlockTableRecordId().isNull());

  const std::unique_ptr<KyDbObject> copy(layout.clone());
  // A clone does not take over the layout's own part, so its name is no longer that of model
  // space.
  EXPECT_FALSE(static_cast<KyDbLayout&>(*copy).IsModelSpace());

  // Undo covers more than the file above: it brings back the block id as well as the name.
  changeAndUndo(layout, [&layout] {
    layout.setLayoutName("Sheet");
    layout.setBlockTableRecordId({});
  });
  EXPECT_TRUE(layout.IsModelSpace());
  EXPECT_EQ(layout.getBlockTableRecordId(), block);
}

TEST(Layout, TheLowerLimitNeedsNoOpenForWrite) {
  TestDrawing drawing;
  auto* layout = new KyDbLayout;
  drawing.objects.add(layout, nullptr);
  layout->close();
  layout->setLIMMIN({1, 2});
  EXPECT_EQ(layout->getLIMMIN(), KyGePoint2d(1, 2));
  // The upper limit, unlike the lower one, throws if the layout is not open for write.
  EXPECT_THROW(layout->setLIMMAX({1, 2}), std::logic_error);
}

TEST(Layout, HasNoViewportOutsideADrawing) {
  KyDbLayout layout;
  // True asks for a missing component to be made, but without a drawing there is nowhere to put
  // it, so the result is null.
  EXPECT_FALSE(layout.getLayoutImp()->GetViewprotComponent(true));
  EXPECT_TRUE(layout.activeViewportId().isNull());
  EXPECT_FALSE(KyDbLayoutImp::GetViewprotComponent(KyDbObjectId(), true));
  EXPECT_EQ(KyDbLayoutManager().setCurrentLayout("Model"), Kyad::eUnsupported);
  EXPECT_EQ(KyDbLayoutManager().setCurrentLayoutId({}, true), Kyad::eInvalidInput);
}

TEST(Layout, GetsItsViewportWhenSomeoneAsks) {
  KyDbDatabase drawing;
  const KyDbObjectId ofModel = drawing.getCurrentViewportId();
  auto& layout = *new KyDbLayout;
  EXPECT_EQ(layout.addToLayoutDict(&drawing, drawing.modelSpace()), Kyad::eInvalidInput) << "no name";
  layout.setLayoutName("Sheet");
  EXPECT_EQ(layout.addToLayoutDict(&drawing, drawing.modelSpace()), Kyad::eOk);
  EXPECT_EQ(layout.addToLayoutDict(&drawing, drawing.modelSpace()), Kyad::eAlreadyInDatabase);
  // Joining the dictionary does not make a viewport. This call only looks, while activeViewportId
  // below makes one, and asking again returns the same id.
  EXPECT_FALSE(layout.getLayoutImp()->GetViewprotComponent(false));

  const KyDbObjectId own = layout.activeViewportId();
  ASSERT_TRUE(peekAs<KyDbViewportTableRecord>(own));
  EXPECT_NE(own, ofModel);
  EXPECT_EQ(layout.activeViewportId(), own);
  const QvLayoutViewportComponent* component = layout.getLayoutImp()->GetViewprotComponent(false);
  EXPECT_EQ(component->GeLayoutId(), layout.objectId());
  EXPECT_EQ(component->getBlockTableRecordId(), drawing.modelSpace());
  layout.close();

  KyDbLayoutManager manager(&drawing);
  // Layout names are matched without letter case.
  EXPECT_EQ(manager.setCurrentLayout("SHEET"), Kyad::eOk);
  EXPECT_EQ(manager.setCurrentLayout("none"), Kyad::eInvalidInput);
  EXPECT_EQ(manager.setCurrentLayoutId(drawing.modelSpace(), true), Kyad::eInvalidInput) << "no layout";
  // The two failed calls before this must leave the current layout as it was.
  EXPECT_EQ(manager.currentLayoutId(), layout.objectId());
  EXPECT_EQ(Qv::FastGetCurrentViewportRecord(&drawing)->objectId(), own);
}
