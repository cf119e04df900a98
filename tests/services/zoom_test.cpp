/*
 * Checks the zoom calls by reading back the bounds of a document's view in drawing coordinates.
 * Each case zooms, pans or measures, and expectView then reduces those bounds to a centre and a
 * shorter side. Calls that name no document depend on Qv::SetActiveDoc having run before them.
 */
#include "services/zoom.h"

#include <gtest/gtest.h>

#include "database/test_entity.h"
#include "view/document.h"

namespace {

class Zoom : public testing::Test {
 protected:
  static void SetUpTestSuite() { installDocuments(); }

  // The middle of the view and its smaller side.
  void expectView(double x, double y, double size) {
    KyGePoint3d min, max;
    document.DisplayHandle()->viewData.GetViewDocBound(min, max);
    EXPECT_NEAR((min.x + max.x) / 2, x, 1e-6);
    EXPECT_NEAR((min.y + max.y) / 2, y, 1e-6);
    EXPECT_NEAR(std::min(max.x - min.x, max.y - min.y), size, 1e-6);
  }

  QvDocArx document;
  KyDbDatabase& drawing = *document.DataBase();
};

}  // namespace

TEST_F(Zoom, ShowsAWindowOrEverything) {
  EXPECT_FALSE(Qv::ZoomW({0, 0, 0}, {10, 10, 0})) << "no document is active";
  Qv::SetActiveDoc(&document);
  bool changed = false;
  EXPECT_TRUE(Qv::ZoomW({1e6, 0, 0}, {1e6 + 10, 10, 0}, nullptr, &changed));
  EXPECT_TRUE(changed);
  expectView(1e6 + 5, 5, 10);
  EXPECT_FALSE(Qv::ZoomE(nullptr, changed, true, true)) << "the drawing is empty";
  EXPECT_FALSE(changed);

  auto* point = new TestEntity;
  point->box = KyDbExtents({3, 4, 5}, {3, 4, 5});
  addEntity(drawing, point);
  EXPECT_TRUE(Qv::ZoomE(document.KyApDoc()));
  // A lone point has no extent, so the view keeps a tiny side instead of shrinking to zero.
  expectView(3, 4, 0.0002);
  addEntity(drawing, new TestEntity(9.0));
  EXPECT_TRUE(Qv::ZoomE());
  // The point at x = 3 is the left edge, so a centre of 6.5 puts the right one at 10, and this
  // width of 7 sets the size.
  expectView(6.5, 2, 7);
}

TEST_F(Zoom, MeasuresABlockOrTheCurrentSpace) {
  EXPECT_FALSE(Qv::GetKyDbDatabaseBound(nullptr));
  EXPECT_FALSE(Qv::GetKyDbDatabaseBound(&drawing));
  addEntity(drawing, new TestEntity(1.0));
  const KyDbObjectId block = addBlock(drawing, "block");
  addEntity(drawing, new TestEntity(7.0), block);
  ASSERT_TRUE(Qv::GetKyDbDatabaseBound(&drawing));
  EXPECT_EQ(Qv::GetKyDbDatabaseBound(&drawing)->minPoint().x, 1);
  EXPECT_EQ(Qv::GetKyDbDatabaseBound(nullptr, block)->minPoint().x, 7);
}

TEST_F(Zoom, PansAndScales) {
  document.CreateView(1000, 1000);
  Qv::SetActiveDoc(&document);
  EXPECT_TRUE(Qv::ZoomW(0, 0, 0, 100, 100, 0));
  EXPECT_TRUE(Qv::ZoomCenter(500, 20));
  expectView(500, 20, 100);
  EXPECT_TRUE(Qv::ZoomOffset(100, 0));
  // 100 units across 1000 pixels make 0.1 a pixel, so 100 pixels move the centre by 10.
  expectView(510, 20, 100);
  EXPECT_TRUE(Qv::ZoomScale(4));
  EXPECT_FALSE(Qv::ZoomScale(0.000009));
  // Factor 4 turns 100 into 25, and the refused factor leaves that alone.
  expectView(510, 20, 25);
}
