/*
 * Feeds the reader files that are old, foreign, cut short, overwritten or nested too deeply, and
 * checks the status it answers. Most input comes from HandmadeFile, whose fields are changed
 * before its bytes are taken. The cutting test starts from a drawing that was really saved. Both
 * kinds go through open(), which reads from a string in memory, and only the log test needs a file
 * on disk, because its message names the path.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "drawings.h"
#include "files/single/drawing_reader.h"
#include "files/single/drawing_writer.h"
#include "foundation/log.h"
#include "handmade_file.h"
#include "platform/temporary_folder.h"

namespace {

Kyad::ErrorStatus open(const std::string& file, KyDbDatabase& drawing) {
  QvFileReadStream stream;
  stream.attach(file);
  return QvFileOpt::readFile(stream, "file", &drawing);
}
Kyad::ErrorStatus open(const std::string& file) {
  KyDbDatabase drawing;
  return open(file, drawing);
}

std::string wholeFile() {
  const TemporaryFolder folder;
  KyDbDatabase drawing;
  fillDrawing(drawing);
  // Uncompressed, so that section names can be searched for in the bytes and cuts and changes hit
  // the content itself.
  EXPECT_EQ(QvFileOpt::saveAs(&drawing, folder / "drawing", nullptr, {.compression = 0}), Kyad::eOk);
  return contentOf(folder / "drawing");
}

}  // namespace

TEST(OldDrawings, OpenWhateverTheirAge) {
  const struct {
    int formatRevision, entityFileVersion;
  } ages[] = {{1, 1}, {2, 2}, {3, 10}, {4, 11}, {5, 13}, {6, 14}, {6, 15}};
  // The expectations below depend on the two numbers separately. With {3, 10} the notes are there
  // but color and thickness still have their old values, with {4, 11} the color is 127, and with
  // {5, 13} the thickness is 1.5 as well.
  for (const auto& [formatRevision, entityFileVersion] : ages) {
    SCOPED_TRACE(testing::Message() << formatRevision << '.' << entityFileVersion);
    HandmadeFile file;
    file.formatRevision = formatRevision;
    file.entityFileVersion = entityFileVersion;
    KyDbDatabase drawing;
    ASSERT_EQ(open(file.bytes(), drawing), Kyad::eOk);

    const KyDbSymbolTableRecordPointer<KyDbLayerTableRecord> layer("walls", &drawing);
    ASSERT_TRUE(layer);
    EXPECT_TRUE(layer->isLocked() && layer->linetypeObjectId().isNull());
    EXPECT_EQ(layer->color().red(), 255);
    EXPECT_EQ(drawing.clayer(), layer->objectId());
    EXPECT_EQ(drawing.insbase(), KyGePoint3d(7, 8, 9));

    ASSERT_EQ(entitiesOf(drawing).size(), 1);
    const auto* line = KyDbLine::cast(entitiesOf(drawing).front());
    ASSERT_TRUE(line);
    EXPECT_EQ(line->endPoint(), KyGePoint3d(4, 5, 6));
    EXPECT_EQ(line->layerId(), layer->objectId());
    EXPECT_EQ(line->color().getN(), entityFileVersion >= 11 ? 127 : 255);
    EXPECT_EQ(line->thickness(), entityFileVersion >= 13 ? 1.5 : 0);
    // Before entity version 14 the order arrives without its fraction, 17 in place of 17.5.
    EXPECT_EQ(line->entityImp()->DrawOrderFloat(), entityFileVersion >= 14 ? 17.5f : 17.0f);

    KyDbObjectId notes;
    peekAs<KyDbDictionary>(drawing.namedObjectsDictionaryId())->getAt("notes", notes);
    // Ages {1, 1} and {2, 2} have no notes, so the loop goes on before the text is looked at.
    ASSERT_EQ(notes.isNull(), formatRevision < 3);
    if (notes.isNull()) continue;
    EXPECT_STREQ(peekAs<KyDbXrecord>(notes)->GetInnerData()->value.string, "old");
  }
}

TEST(DamagedDrawings, HeadsOfOtherPrograms) {
  const auto statusOf = [](void (*change)(HandmadeFile&)) {
    HandmadeFile file;
    change(file);
    return open(file.bytes());
  };
  EXPECT_EQ(statusOf([](HandmadeFile&) {}), Kyad::eOk);
  // An entity version above the newest one in the table of ages still opens, whereas a format
  // revision beyond the last, 7, is refused.
  EXPECT_EQ(statusOf([](HandmadeFile& file) { file.entityFileVersion = 16; }), Kyad::eOk);
  EXPECT_EQ(statusOf([](HandmadeFile& file) { file.formatRevision = 0; }), Kyad::eOtherFormat);
  EXPECT_EQ(statusOf([](HandmadeFile& file) { file.formatRevision = 7; }), Kyad::eOtherFormat);
  EXPECT_EQ(statusOf([](HandmadeFile& file) { file.subRevision = 3; }), Kyad::eOtherSubFormat);
  EXPECT_EQ(statusOf([](HandmadeFile& file) { file.maxHandle = 0; }), Kyad::eNoMaxHandle);
}

TEST(DamagedDrawings, CutOrChangedAnywhere) {
  const std::string good = wholeFile();
  // The last occurrence counts. A cut anywhere before it must fail, and nothing is claimed here
  // about cuts behind it.
  const size_t variables = good.rfind("SysVar");
  for (size_t length = 0; length < variables; length += 11) {
    EXPECT_NE(open(good.substr(0, length)), Kyad::eOk) << length;
    // With a proper end put back, the reader has to notice the gap itself and can't rely on a
    // missing end.
    EXPECT_NE(open(good.substr(0, length) + HandmadeFile::end()), Kyad::eOk) << length;
  }
  for (size_t place = 0; place < good.size(); place += 7) {
    for (const size_t length : {1, 4}) {
      std::string changed = good;
      // Near the end fewer than four bytes are left to replace, yet four are put in, so the file
      // may grow: at the last byte by three.
      changed.replace(place, length, length, '\xFF');
      // The status is left open, since a changed byte may be harmless. What counts is that reading
      // comes back at all.
      open(changed);
    }
  }
  EXPECT_EQ(open(good), Kyad::eOk);
}

TEST(DamagedDrawings, DictionariesInDictionaries) {
  const HandmadeFile file;
  const std::string innermost = file.dictionary(0, {});
  // What stands in front of a dictionary inside another one.
  const std::string outer = file.dictionary(0, {file.dictionaryEntry("x", "")});
  std::string deep;
  // A reader that called itself for each level without a limit would run out of stack at this
  // depth.
  for (int i = 0; i < 100'000; ++i) deep += outer;
  std::string body = file.body();
  const size_t named = body.find("Diction");
  // Everything from the dictionary section up to the block records gives way to the nested
  // dictionaries, while the sections around it stay whole.
  body.replace(named, body.find("BlkRecs") - named, deep + innermost);
  EXPECT_EQ(open(file.head() + body + HandmadeFile::end()), Kyad::eDataShort);
}

TEST(DamagedDrawings, LeaveALineThatSaysWhatIsWrong) {
  const TemporaryFolder folder;
  std::string bytes = HandmadeFile().bytes();
  const size_t place = bytes.find("TablRec");
  // The name takes seven bytes, so this is the second byte after it. The message expected below
  // names a place four bytes further on, place + 12.
  bytes[place + 8] = 99;
  const std::string path = folder.file("broken.qvweb", bytes);

  setLogPath(folder / "log", "");
  startLogWriter();
  KyDbDatabase drawing;
  EXPECT_EQ(QvFileOpt::readFile(path, &drawing), Kyad::eOtherRecordClass);
  // The writer is stopped before its folder is read, so that the line has been written. The path
  // is then reset because the folder goes away with this test.
  stopLogWriter();
  setLogPath("", "");
  std::string log;
  for (const auto& file : std::filesystem::directory_iterator(folder / "log")) log += contentOf(file.path());
  EXPECT_NE(log.find("code:3274, \"" + path + "\", layers, byte " + std::to_string(place + 12) +
                     ": no KyDbLayerTableRecord stands here"),
            std::string::npos)
      << log;
}
