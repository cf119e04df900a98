/*
 * Checks how pictures travel with a drawing: as bytes inside the file, as links beside it, and as
 * replacements for OLE frames. The fixture opens a view, and define() enters picture definitions
 * into its database, with or without bytes of their own. The tests then save and reopen, write the
 * carried pictures into a folder, or read the list meant for a host. The last two tests cover how
 * definitions are shared between images that use the same file.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "database/objects/dictionary_entry.h"
#include "files/facade/engine.h"
#include "files/mixed_drawing.h"
#include "files/modules/module_interfaces.h"
#include "foundation/base64.h"
#include "foundation/configuration.h"
#include "foundation/kernel_data.h"
#include "foundation/scoped.h"
#include "platform/paths.h"
#include "platform/temporary_folder.h"
#include "services/new_records.h"
#include "services/resources.h"

namespace {

class Pictures : public testing::Test {
 protected:
  Pictures() {
    initDrawEngine();
    setModuleDirectory(platform::engineFolder() + "../stand_in/");
    drawing = &createDrawView(100, 100)->database();
    // Steps of 7 wrap around at 256 and pass through every byte value, so zeros and line ends are
    // among them. The bytes are no real picture, which is enough as long as they are only carried.
    for (int i = 0; i < 1000; ++i) bytes += static_cast<char>(i * 7);
  }
  ~Pictures() override {
    uninitDrawEngine();
    setModuleDirectory("");
  }

  KyDbObjectId define(const std::string& path, const std::string& picture = "") {
    auto definition = std::make_unique<KyDbRasterImageDef>();
    definition->setSourceFileName(utf8ToAnsi(path).c_str());
    // Without bytes the definition is a mere link to its file.
    if (!picture.empty())
      definition->setBase64String(utf8ToAnsi("data:image/png;base64," + base64Encode(picture)));
    return qvAddEntry(qvImageDictionary(*drawing, true), "", std::move(definition));
  }

  const TemporaryFolder folder;
  KyDbDatabase* drawing;
  std::string bytes;
};

TEST_F(Pictures, ComeBackFromEveryCoding) {
  // The second byte of this character is a backslash.
  define("C:\\pictures\\運.png", bytes);
  define("maps/linked.png");
  for (const auto& [compression, isSnappy] : {std::pair(0, false), {1, false}, {1, true}}) {
    // The setting is shared by the whole process, so it is put back at the end of each round.
    const Scoped packing(QvInIData::Instance()->file_new_zip, isSnappy);
    const TemporaryFolder out;
    sutWriteFileParam param;
    param.compression = compression;
    param.callerText = "md5";
    ASSERT_EQ(drawing->writeQvFile(out / "a.qvweb", &param), Kyad::eOk);
    KyDbDatabase opened;
    ASSERT_EQ(opened.readFile(out / "a.qvweb"), Kyad::eOk);
    Qv::WriteTheImageBase64ToFile(&opened, out.path(), false);
    EXPECT_EQ(contentOf(out / "運.png"), bytes);

    const std::string file = contentOf(out / "a.qvweb");
    // The bytes start with 0, 7 and 14, which is AAcO in base64. Links come first in the file,
    // then carried pictures, then the caller's text.
    const size_t carried = file.find("{type:4}" + utf8ToAnsi("運.pngdata:image/png;base64,AAcO").bytes());
    EXPECT_TRUE(file.find("{type:1}maps/linked.png") < carried && carried < file.find("{type:3}md5"));
    // A picture that is carried isn't listed as a link as well.
    EXPECT_EQ(file.find("{type:1}C:"), std::string::npos);
  }
}

TEST_F(Pictures, StayInTheirFolderAndHarmNothing) {
  const std::string out = folder / "out", outside = folder.file("outside.png", "old");
  std::filesystem::create_directories(out + "/folder.png");
  std::filesystem::create_symlink(outside, out + "/link.png");
  for (const char* name : {"linked.png", "broken.png", "there.png"})
    folder.file(std::string("out/") + name, "old");
  // Only the last component of a name counts, after either kind of slash, so the first picture
  // lands inside the folder. A link is not followed, a directory is left alone, and a name without
  // a file part yields nothing.
  for (const char* name : {"a/..\\outside.png", "link.png", "folder.png", "a/..", "", "there.png"})
    define(name, "new");
  define("linked.png");
  QvWritable<KyDbRasterImageDef>(define("broken.png"))->setBase64String("data:image/png;base64,???");

  // With true, files that already exist are kept; with false, they are overwritten.
  Qv::WriteTheImageBase64ToFile(drawing, out, true);
  EXPECT_EQ(contentOf(out + "/there.png"), "old");
  Qv::WriteTheImageBase64ToFile(drawing, out, false);
  for (const char* name : {"there.png", "outside.png"}) EXPECT_EQ(contentOf(out + "/" + name), "new");
  // A definition without bytes or with unreadable ones must not empty the file that is there.
  for (const char* name : {"linked.png", "broken.png", "../outside.png"})
    EXPECT_EQ(contentOf(out + "/" + name), "old");
  // Five entries were there before, and only outside.png is new.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(out), {}), 6);
}

TEST_F(Pictures, AreListedForAHostToFetch) {
  for (const char* name : {"b/2.png", "a/..\\1.png", "http://host/3.png", "4__qvole__.png",
                           "5__qvole__0001.png", "6__qvole__01.png"})
    define(name);
  define("7.png", bytes);
  ASSERT_TRUE(saveDrawingFile(folder / "a.qvweb", nullptr, nullptr, true));
  // Web addresses and pictures with bytes of their own are left out. The names are cut to their
  // last component but stand in the order of the full paths: 6__, then a/, then b/.
  EXPECT_EQ(
      contentOf(folder / "a.qvweb_preloading.json"),
      R"({"tz":false,"src_file_md5":"","images":["6__qvole__01.png","1.png","2.png"],"externalReference":[]})");
}

TEST_F(Pictures, TakeThePlaceOfOleFrames) {
  const Scoped carried(QvInIData::Instance()->ole_base64, true);
  const KyDbObjectId block = addRecord(*drawing, "sheet", new KyDbBlockTableRecord);
  const KyDbObjectId layer = addRecord(*drawing, "tables", new KyDbLayerTableRecord);
  std::filesystem::create_directory(folder / "more");
  const std::string picture = folder.file("ole.png", bytes), namesake = folder.file("more/ole.png", "other");
  // The same picture is used in a block and in model space, a different file shares its name, and
  // the last frame has no link.
  for (const auto& [path, owner] : {std::pair(picture, block), {picture, {}}, {namesake, {}}, {"", {}}}) {
    auto* frame = new KyDbOle2Frame;
    frame->setPosition({{1, 5, 0}, {4, 5, 0}, {1, 3, 0}, {4, 3, 0}});
    frame->setLinkPath(path.c_str());
    frame->setLayer(layer);
    addEntity(*drawing, frame, owner);
  }
  ASSERT_EQ(drawing->writeQvFile(folder / "a.dwg"), Kyad::eOk);

  // The file has a DWG name, so a module has to be loaded before it is opened.
  ASSERT_TRUE(IQvDwg::AtuoLoadOdbd());
  stuReadFileParam options;
  options.cacheImages = true;
  ASSERT_TRUE(QvDraw::ReadFile(folder / "a.dwg", nullptr, 0, false, &options, true));
  EXPECT_EQ(options.extractedImages, 5);
  const std::vector<KyDbEntity*> entities = entitiesOf(*drawing);
  ASSERT_EQ(entities.size(), 3);
  // The frame without a link has nothing to be replaced by and stays.
  EXPECT_TRUE(KyDbOle2Frame::cast(entities[2]));
  const auto* image = KyDbRasterImage::cast(entities[1]);
  ASSERT_TRUE(image);
  QvPointArray corners;
  image->gripPoints(corners);
  // The image covers the frame: grip 0 is its lower left corner and grip 2 its upper right.
  EXPECT_TRUE(corners[0] == KyGePoint3d(1, 3, 0) && corners[2] == KyGePoint3d(4, 5, 0));
  EXPECT_STREQ(image->layer(), "tables");
  std::vector<QvStringA> pictures;
  Qv::GetTheImageBase64Used({image->imageDefId()}, pictures);
  EXPECT_EQ(pictures.at(0).bytes(), "ole.png" + readFileAsDataUrlPng(picture));
  // Three frames were replaced, but two of them show the same file and share a definition; the
  // namesake has its own.
  EXPECT_EQ(peekAs<KyDbDictionary>(qvImageDictionary(*drawing, false))->getSize(), 2);
}

TEST_F(Pictures, AreDefinedOnceForEachFile) {
  const KyDbObjectId logo = KrxDbgUtils::addImageDefine("a/logo.png");
  EXPECT_NE(KrxDbgUtils::addImageDefine("b/logo.jpg"), logo);
  // A given name decides before the path does: "logo" is taken already, so the first definition is
  // returned.
  EXPECT_EQ(KrxDbgUtils::addImageDefine("c.png", "logo"), logo);
  // The dictionary is erased along with the definition, so both must come back for the next image.
  for (const KyDbObjectId id : {logo, KrxDbgUtils::getImageDict(nullptr, false)})
    QvWritable<KyDbObject>(id)->erase();
  EXPECT_TRUE(KrxDbgUtils::getImageDict(drawing, false).isNull());

  const auto* image =
      peekAs<KyDbRasterImage>(KrxDbgUtils::drawImage("a/logo.png", {5, 5, 0}, KyGePoint3d(1, 2, 0), 0));
  ASSERT_TRUE(image);
  // The erased definition is revived under its old id instead of being made a second time.
  EXPECT_TRUE(image->imageDefId() == logo && !logo.isObjectEraseSataus());
  QvPointArray corners;
  image->gripPoints(corners);
  // The corners were given as upper right and lower left; the image sorts them.
  EXPECT_TRUE(corners[0] == KyGePoint3d(1, 2, 0) && corners[2] == KyGePoint3d(5, 5, 0));
}

}  // namespace
