/*
 * Checks how images, wipeouts and regions answer to grips and what box they report. Most tests
 * build one entity in memory, change it and read back its grips, clip or box. Those about files
 * put an image definition into the drawing's dictionary and link the image to it by id, since the
 * box depends on the definition's file being there. Two of them ask the model space instead, to
 * see what it keeps and what it measures again.
 */
#include "entities/pictures/raster_image.h"

#include <gtest/gtest.h>

#include "files/mixed_drawing.h"
#include "platform/temporary_folder.h"

namespace {

using Points = std::vector<KyGePoint3d>;

Points gripsOf(const KyDbEntity& entity) {
  QvPointArray points;
  entity.gripPoints(points);
  return {points.begin(), points.end()};
}

TEST(RasterImage, ItsCornersMoveScaleAndStretchIt) {
  // Grips 0 to 3 are the corners, counted from the lower left by way of the lower right. A single
  // side corner changes just the width or the height, while the upper right scales: of the offset
  // (10, 0) the part along the diagonal (200, 100) is 10 * 200 / 50000 = 0.04, hence (208, 104).
  // Grip 4 and an empty list change nothing.
  const struct {
    QvIntegerArray grip;
    KyGeVector3d offset;
    KyGePoint3d lowerLeft, upperRight;
  } rows[] = {
      {{0, 1}, {5, 7, 0}, {5, 7, 0}, {205, 107, 0}}, {{1}, {5, 7, 0}, {}, {205, 100, 0}},
      {{2}, {10, 0, 0}, {}, {208, 104, 0}},          {{3}, {5, 7, 0}, {}, {200, 107, 0}},
      {{4}, {5, 7, 0}, {}, {200, 100, 0}},           {QvIntegerArray(), {5, 7, 0}, {}, {200, 100, 0}},
  };
  const KyGeMatrix3d turn = KyGeMatrix3d::rotation(2, KyGeVector3d::kZAxis, {30, 40, 0});
  for (const auto& row : rows) {
    KyDbRasterImage image;
    image.setOrientation({}, {200, 0, 0}, {0, 100, 0});
    image.transformBy(turn);
    // Offsets and expected corners are turned like the image, so the grips must work along its own
    // sides and not along the axes.
    image.moveGripPointsAt(row.grip, turn * row.offset);
    EXPECT_EQ(gripsOf(image)[0], turn * row.lowerLeft);
    EXPECT_EQ(gripsOf(image)[2], turn * row.upperRight);
  }
}

TEST(RasterImage, ItsClipIsInPixelsFromTheUpperLeft) {
  for (const double size : {1e-3, 1.0, 1e6}) {
    KyDbRasterImage image;
    image.setOrientation({}, {200 * size, 0, 0}, {0, 100 * size, 0});
    image.setImageSize({200, 100});
    // A pixel is one size wide here and its center has whole coordinates, with rows counted
    // downwards: x = 199.5 gives column 199, y = 0.5 gives row 100 - 0.5 - 0.5 = 99. Scaling the
    // image afterwards leaves these numbers alone.
    image.setClipBoundary(KyDbRasterImage::kRect, {{0.5 * size, 99.5 * size}, {199.5 * size, 0.5 * size}},
                          true);
    image.transformBy(KyGeMatrix3d::scaling(3));
    EXPECT_EQ(Points(image.clipBoundary().begin(), image.clipBoundary().end()),
              Points({{0, 0, 0}, {199, 99, 0}}));
  }
}

TEST(RasterImage, HasABoxOnlyWithItsFile) {
  const TemporaryFolder folder;
  KyDbDatabase drawing;
  auto* definition = new KyDbRasterImageDef;
  definition->setSourceFileName(utf8ToAnsi(folder / "图.png").c_str());
  KyDbRasterImage image;
  image.setOrientation({1, 1, 0}, {2, 2, 0}, {-1, 1, 0});
  image.setImageDefId(setAt(qvImageDictionary(drawing, true), "a", definition));
  KyDbExtents box;
  EXPECT_EQ(image.getGeomExtents(box), Kyad::eInvalidInput);
  // An empty file will do, as it is the presence that counts. The same image is asked again, so
  // its earlier failure must not stick.
  folder.file("图.png", "");
  EXPECT_EQ(image.getGeomExtents(box), Kyad::eOk);
  EXPECT_EQ(Points({box.minPoint(), box.maxPoint()}), Points({{0, 1, 0}, {3, 4, 0}}));
}

TEST(RasterImage, TheBoxOfItsBlockFollowsItsDefinition) {
  const TemporaryFolder folder;
  folder.file("a.png", "");
  KyDbDatabase drawing;
  const KyDbObjectId definition = setAt(qvImageDictionary(drawing, true), "a", new KyDbRasterImageDef);
  auto* image = new KyDbRasterImage;
  image->setOrientation({1, 1, 0}, {2, 0, 0}, {0, 1, 0});
  image->setImageDefId(definition);
  addEntity(drawing, image);
  const auto* space = peekAs<KyDbBlockTableRecord>(drawing.modelSpace());
  KyDbExtents box;
  EXPECT_EQ(space->getGeomExtents(box), Kyad::eUnsupported);
  // Neither the image nor the space is touched, yet the space has to answer anew.
  QvWritable<KyDbRasterImageDef>(definition)->setSourceFileName(utf8ToAnsi(folder / "a.png").c_str());
  ASSERT_EQ(space->getGeomExtents(box), Kyad::eOk);
  EXPECT_EQ(box.maxPoint(), KyGePoint3d(3, 2, 0));
}

TEST(RasterImage, AMissingFileHasNothingMeasuredAnew) {
  struct Counted : KyDbBlockReference {
    using KyDbBlockReference::KyDbBlockReference;
    Kyad::ErrorStatus getGeomExtents(KyDbExtents& extents, bool useCache) const override {
      ++measured;
      return KyDbBlockReference::getGeomExtents(extents, useCache);
    }
    mutable int measured = 0;
  };
  const TemporaryFolder folder;
  KyDbDatabase drawing;
  auto* definition = new KyDbRasterImageDef;
  definition->setSourceFileName(utf8ToAnsi(folder / "late.png").c_str());
  auto* image = new KyDbRasterImage;
  image->setImageDefId(setAt(qvImageDictionary(drawing, true), "a", definition));
  const KyDbObjectId block = addRecord(drawing, "symbol", new KyDbBlockTableRecord);
  addEntity(drawing, image, block);
  addEntity(drawing, new KyDbLine({}, {1, 0, 0}), block);
  auto* reference = new Counted(KyGePoint2d(), block);
  addEntity(drawing, reference);
  KyDbExtents box;
  for (int question = 0; question < 3; ++question)
    EXPECT_EQ(peekAs<KyDbBlockTableRecord>(drawing.modelSpace())->getGeomExtents(box), Kyad::eOk);
  // Three questions reach the reference once, so the answer is kept even though the image in its
  // block has no file.
  EXPECT_EQ(reference->measured, 1);
}

TEST(Wipeout, HasGripsForUpToFiftyVertices) {
  KyDbWipeout wipeout;
  KyDbExtents box;
  EXPECT_EQ(wipeout.getGeomExtents(box), Kyad::eNoVertices);
  for (const int count : {50, 51}) {
    wipeout.setVertices(QvPointArray().setLogicalLength(count));
    // Of these just 49 is a grip, and only with 50 vertices. It moves one vertex from the origin
    // to x = 1, while with 51 all stay at 0.
    for (const int grip : {49, 50, -1}) wipeout.moveGripPointsAt({grip}, {1, 0, 0});
    wipeout.getGeomExtents(box);
    EXPECT_EQ(box.maxPoint().x, count == 50);
    EXPECT_EQ(gripsOf(wipeout).size(), count == 50 ? 50 : 0);
  }
}

TEST(Region, IsThePointsOfItsContours) {
  KyDbQvRegion region;
  KyDbExtents box;
  region.addContour(QvPointArray());
  EXPECT_EQ(region.getGeomExtents(box), Kyad::eInvalidInput);
  KyGeRegion::Contour line{{0, 0, 0}, {1, 0, 0}}, triangle{{2, 0, 0}, {3, 0, 0}, {3, 1, 4}};
  region.setRegionData({&line, &triangle});
  // Grips are numbered on through the contours: 0 and 1 are the line, 2 to 4 the triangle. So 3
  // moves (3, 0, 0) to (4, 0, 0), and 5 is past the end.
  for (const int grip : {3, 5}) region.moveGripPointsAt({grip}, {1, 0, 0});
  region.getGeomExtents(box);
  EXPECT_EQ(box.maxPoint(), KyGePoint3d(4, 1, 4));
  QvNewEntities pieces;
  region.explode(pieces);
  ASSERT_EQ(pieces.length(), 2);
  // The caller owns the exploded pieces; the first is held just to be deleted.
  const std::unique_ptr<KyDbPolyline> first(static_cast<KyDbPolyline*>(pieces[0])),
      second(static_cast<KyDbPolyline*>(pieces[1]));
  EXPECT_TRUE(second->isClosed() && second->numVerts() == 3);
}

}  // namespace
