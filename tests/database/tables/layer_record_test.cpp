/*
 * Checks that a layer record keeps the plain display data of its implementation object in step
 * with its setters, that a linetype reference survives a copy but not a file filer, and that a
 * colour resolves to a name and a value. The first test binds one reference to the display data
 * and rereads it after each change, so setters must update that data in place. The other two tests
 * take object ids from a TestDrawing, which needs no full database.
 */
#include "database/tables/layer_record.h"

#include <gtest/gtest.h>

#include "database/test_object.h"
#include "database/values/memory_filer.h"

TEST(Layer, TheDisplayFollowsEveryChange) {
  KyDbLayerTableRecord layer;
  const QvLayerDisplay& display = *layer.getLayerTableRecordImp()->displayColorData();
  EXPECT_EQ(layer.color().colorIndex(), 7);
  EXPECT_EQ(display.isOn, 1);
  EXPECT_EQ(display.alpha, 255);

  KyCmColor color(10, 20, 30);
  color.setN(128);
  layer.setColor(color);
  EXPECT_EQ(display.red, 10);
  EXPECT_EQ(display.green, 20);
  EXPECT_EQ(display.blue, 30);
  EXPECT_EQ(display.alpha, 128);
  // 0 and 256 mean ByBlock and ByLayer, which a layer cannot have as its own colour, so both come
  // back as 7 with a red byte of 255.
  for (uint16_t index : {0, 256}) {
    color.setColorIndex(index);
    layer.setColor(color);
    EXPECT_EQ(layer.color().colorIndex(), 7);
    EXPECT_EQ(display.red, 255);
  }

  layer.setLineWeight(static_cast<KyDb::LineWeight>(35));
  EXPECT_EQ(display.lineWeight, 35);
  // The record still reports the default weight as such; only the display data turns it into 0.
  layer.setLineWeight(KyDb::kDefaultWeight);
  EXPECT_EQ(display.lineWeight, 0);
  EXPECT_EQ(layer.lineWeight(), KyDb::kDefaultWeight);
  // Freezing does not touch isOn, which follows setIsOff alone here.
  layer.setIsFrozen(true);
  EXPECT_EQ(display.isOn, 1);
  layer.setIsOff(true);
  EXPECT_EQ(display.isOn, 0);
}

TEST(Layer, DrawingFilesKeepTheLinetypeElsewhere) {
  TestDrawing drawing;
  const KyDbObjectId linetype = drawing.addClosed();
  KyDbLayerTableRecord layer;
  layer.setName("walls");
  layer.setIsOff(true);
  layer.setLinetypeObjectId(linetype);
  for (const KyDb::FilerType type : {KyDb::kFileFiler, KyDb::kCopyFiler}) {
    KyDbLayerTableRecord read;
    QvFileRelpaceIdFilter file(KyDb::kCurrentEntityFileVersion);
    KyDbDwgCopyFiler copy;
    KyDbDwgFilerImplement& filer =
        type == KyDb::kFileFiler ? static_cast<KyDbDwgFilerImplement&>(file) : copy;
    layer.dwgOut(&filer);
    filer.seek(0, 0);
    read.dwgIn(&filer);
    EXPECT_EQ(read.name(), "walls");
    EXPECT_EQ(read.getLayerTableRecordImp()->displayColorData()->isOn, 0);
    // The file filer carries no linetype id, so the fresh record keeps its null one.
    EXPECT_EQ(read.linetypeObjectId(), type == KyDb::kFileFiler ? KyDbObjectId() : linetype);
  }
}

TEST(Layer, ColoursHaveNamesAndValues) {
  TestDrawing drawing;
  auto* layer = new KyDbLayerTableRecord;
  layer->setColor({255, 0, 0});
  drawing.objects.add(layer, nullptr);

  KyCmColor byLayer, byBlock, notSet;
  byLayer.setColorIndex(256);
  byBlock.setColorIndex(0);
  notSet.setColorMethod(KyCmColor::kNotSet);
  const struct {
    KyCmColor color;
    // The layer that ByLayer looks up: null gives white, the red layer gives 0x0000FF.
    KyDbObjectId layer;
    const char* name;
    // Red is the lowest byte, so (200, 10, 11) is 0x0B0AC8.
    uint32_t rgb;
  } rows[] = {
      {byLayer, {}, "ByLayer", 0xFFFFFF}, {byLayer, layer->objectId(), "ByLayer", 0x0000FF},
      {byBlock, {}, "ByBlock", 0xFFFFFF}, {{200, 10, 11}, {}, "200,10,11", 0x0B0AC8},
      {{255, 0, 0}, {}, "Red", 0x0000FF}, {{0, 0, 0}, {}, "White", 0},
      {{204, 0, 0}, {}, "12", 0x0000CC},  {notSet, {}, "\xD1\xA1\xD4\xF1\xD1\xD5\xC9\xAB...", 0xFFFFFF},
  };
  for (const auto& row : rows) {
    QvStringA name;
    uint32_t rgb = 0;
    EXPECT_TRUE(Qv::GetColorInformation(row.color, name, rgb, row.layer));
    EXPECT_EQ(name, row.name);
    EXPECT_EQ(rgb, row.rgb) << row.name;
  }
}
