/*
 * Checks what the engine shows and keeps once a drawing has been opened. The fixture starts the
 * engine with a view of 1700 by 1200 pixels and holds plain pointers to its document and database.
 * A test fills that database, saves it to a temporary file and opens the file into the same
 * database, where the outcome is read. This covers the view after opening, adding to an open
 * drawing, a read that breaks off halfway, and the JSON description written beside a file.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "database/ids/handle_table.h"
#include "database/layouts/view_record.h"
#include "drawings.h"
#include "files/facade/engine.h"
#include "files/modules/module_interfaces.h"
#include "platform/temporary_folder.h"
#include "services/zoom.h"

namespace {

class Opening : public testing::Test {
 protected:
  Opening() {
    initDrawEngine();
    document = &createDrawView(1700, 1200)->document();
    drawing = document->DataBase();
  }
  ~Opening() override { uninitDrawEngine(); }

  // Saves a drawing that was last seen like this, and opens it.
  void reopenWithView(const KyGePoint2d& center, double width, stuReadFileParam options = {}) {
    // The height follows the shape of the view in pixels, so that the stored view fills it
    // exactly: a width of 340 gives a height of 240.
    const double height = width * 1200 / 1700;
    KyDbAbstractViewTableRecordImp::SetData(drawing->getCurrentViewportId(), width, height, center, nullptr);
    ASSERT_TRUE(saveDrawingFile(path));
    ASSERT_TRUE(QvDraw::ReadFile(path, nullptr, KyDbDatabase::kUsualContent, false, &options));
  }
  void expectShown(const KyGePoint3d& center, double width) {
    ASSERT_TRUE(document->DisplayHandle());
    const QvViewData& view = document->DisplayHandle()->viewData;
    EXPECT_NEAR(view.VlongToDlong(1700), width, 1e-6 * width);
    EXPECT_TRUE(view.VToD({850, 600, 0}).isEqualTo(center, KyGeTol(1e-6, 1e-6)));
  }

  QvDocArx* document;
  KyDbDatabase* drawing;
  const TemporaryFolder folder;
  const std::string path = folder / "drawing.qvweb";
};

TEST_F(Opening, ShowsWhatTheDrawingShowedOrWhatIsAskedFor) {
  addEntity(*drawing, new KyDbLine({0, 0, 0}, {1700, 1200, 0}));
  reopenWithView({100, 50}, 340);
  expectShown({100, 50, 0}, 340);

  stuReadFileParam options;
  // The window is 170 by 120 units and has the shape of the view, so it is shown without a margin,
  // 170 wide around (1085, 1060).
  options.window = {{1000, 1000, 0}, {1170, 1120, 0}};
  reopenWithView({100, 50}, 340, options);
  expectShown({1085, 1060, 0}, 170);
  // A window whose corners coincide has no extent and counts as none, so the stored view is used
  // again.
  options.window->second = options.window->first;
  reopenWithView({100, 50}, 340, options);
  expectShown({100, 50, 0}, 340);

  // A centre that is no number makes the stored view unusable; the extents of the line are shown
  // instead.
  reopenWithView({std::nan(""), 50}, 340);
  expectShown({850, 600, 0}, 1700);
}

TEST_F(Opening, ShowsAViewThatWasStoredWithTheDrawing) {
  stuReadFileParam options;
  options.window = {{1000, 1000, 0}, {1170, 1120, 0}};
  reopenWithView({100, 50}, 340, options);
  ASSERT_TRUE(saveDrawingFile(path, nullptr, nullptr, false, true));
  // No window is passed here, so the view can only come from the file.
  ASSERT_TRUE(QvDraw::ReadFile(path));
  expectShown({1085, 1060, 0}, 170);
}

TEST_F(Opening, MayAddToWhatIsThere) {
  addEntity(*drawing, new KyDbLine({0, 0, 0}, {10, 10, 0}));
  ASSERT_TRUE(saveDrawingFile(path));
  ASSERT_TRUE(QvDraw::ReadFile(path, nullptr, KyDbDatabase::kUsualContent, false, nullptr, false, false));
  EXPECT_EQ(entitiesOf(*drawing).size(), 2);
  // A file that can't be read must not cost the drawing the two lines it already has.
  EXPECT_FALSE(QvDraw::ReadFile(folder.file("damaged.qvweb", "x"), nullptr, KyDbDatabase::kUsualContent,
                                false, nullptr, false, false));
  EXPECT_EQ(entitiesOf(*drawing).size(), 2);
}

TEST_F(Opening, WhatIsAddedLowersNeitherBoundsNorHandles) {
  addEntity(*drawing, new KyDbLine({0, 0, 0}, {1, 1, 0}));
  ASSERT_TRUE(saveDrawingFile(path));
  // These lines take handles beyond those in the file and reach further than its one line, so
  // taking over the file's values would lower both.
  for (int i = 0; i < 5; ++i) addEntity(*drawing, new KyDbLine({0, 0, 0}, {200, 200, 0}));
  const KyDbHandleTable& handles = *drawing->GetInteriorData()->getHandleTable();
  const uint64_t before = handles.getCurrentMaxHandle();
  ASSERT_EQ(drawing->readFile(path, KyDbDatabase::kUsualContent, false), Kyad::eOk);
  EXPECT_EQ(Qv::GetKyDbDatabaseBound(drawing)->maxPoint(), KyGePoint3d(200, 200, 0));
  EXPECT_GE(handles.getCurrentMaxHandle(), before);
}

TEST_F(Opening, WhatDoesNotFitIntoMemoryIsNotHalfThere) {
  // This reader gets as far as one line before memory runs out, so there is something to clear
  // away.
  struct TooLarge : IQvFile {
    Kyad::ErrorStatus Read(KyDbDatabase* database, const char*, const char*, void*) override {
      addEntity(*database, new KyDbLine({0, 0, 0}, {10, 10, 0}));
      throw std::bad_alloc();
    }
  } tooLarge;
  ASSERT_TRUE(saveDrawingFile(path));
  IQvFile* const usual = std::exchange(getArxData().file, &tooLarge);
  EXPECT_FALSE(QvDraw::ReadFile(path));
  // The usual reader must be back before the test ends, because tooLarge lives on its stack.
  IQvFile::Init(usual);
  EXPECT_TRUE(entitiesOf(*drawing).empty());
  // Even with the usual reader back, the drawing that failed to open is not saved.
  EXPECT_FALSE(saveDrawingFile(path));
}

TEST_F(Opening, ADescriptionTellsWhatTheDrawingNeeds) {
  for (const char* name : {"c.dwg", "folder/a.dwg", "___qv___tz___.dwg"}) {
    auto* block = new KyDbBlockTableRecord;
    block->setPathName(name);
    block->blockImp()->setIsFromExternalReference(true);
    addRecord(*drawing, name, block);
  }
  const std::set<QvStringA> named = {"b.dwg", "a.dwg"};
  sutWriteFileParam param;
  param.callerText = utf8ToAnsi("一");
  ASSERT_TRUE(saveDrawingFile(path, nullptr, &param, true));
  EXPECT_EQ(contentOf(path + "_preloading.json"),
            R"({"tz":false,"src_file_md5":"一","images":[],"externalReference":["a.dwg","c.dwg"]})");
  // Names from the caller are merged with those of the blocks: a.dwg occurs in both and is listed
  // once.
  param.externalReferences = &named;
  ASSERT_TRUE(saveDrawingFile(path, nullptr, &param, true));
  EXPECT_EQ(contentOf(path + "_preloading.json"),
            R"({"tz":false,"src_file_md5":"一","images":[],"externalReference":["a.dwg","b.dwg","c.dwg"]})");
}

}  // namespace
