/*
 * Saves drawings to a temporary file, reads them back and compares the two, for plain, Snappy and
 * LZMA files. The fixture holds one drawing to fill and one to reopen into: a test changes the
 * first, calls reopen() and then looks into the second with find(). Tests that need several rounds
 * or a different target call save() and readFile themselves with databases of their own. The rest
 * covers what can be read from a path without a database, and saves that must fail.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "database/ids/handle_table.h"
#include "database/layouts/viewport_record.h"
#include "drawings.h"
#include "files/single/drawing_reader.h"
#include "files/single/drawing_writer.h"
#include "files/single/preloading_heads.h"
#include "foundation/configuration.h"
#include "foundation/log.h"
#include "foundation/scoped.h"
#include "platform/temporary_folder.h"
#include "support/sheets.h"

namespace {

enum Coding { kPlain, kSnappy, kLzma };

class Drawing : public testing::Test {
 protected:
  // Must stay above path, which is built from it: members are initialised in the order they are
  // declared.
  TemporaryFolder folder;
  const std::string path = folder / "drawing.qvweb";
  KyDbDatabase drawing, reopened;

  // Two settings choose the coding: kPlain has compression and the switch off, kSnappy has both
  // on, and kLzma has compression on with the switch off. The switch has to be set before saveAs
  // runs.
  static Kyad::ErrorStatus save(KyDbDatabase& database, const std::string& path, Coding coding = kPlain) {
    const Scoped packing(QvInIData::Instance()->file_new_zip, coding == kSnappy);
    return QvFileOpt::saveAs(&database, path, nullptr,
                             {.compression = coding != kPlain, .callerText = "mine"});
  }
  // An ASSERT here leaves only this function. After a failed save or read the test is marked as
  // failed, but its body goes on after the call.
  void reopen(Coding coding = kPlain) {
    ASSERT_EQ(save(drawing, path, coding), Kyad::eOk);
    ASSERT_EQ(QvFileOpt::readFile(path, &reopened), Kyad::eOk);
  }

  // Looks only in reopened, so reopen() has to come first.
  template <class Record>
  const Record* find(const char* name) {
    return KyDbSymbolTableRecordPointer<Record>(name, &reopened).object();
  }
};

}  // namespace

// Entities stand newest first in a file and are added in that order, so every second file has the old one.
TEST_F(Drawing, IsTheSameAfterTwoFiles) {
  fillDrawing(drawing);
  for (const Coding coding : {kPlain, kSnappy, kLzma}) {
    // New databases for each coding, so that nothing read in the round before can hide a loss.
    KyDbDatabase once, twice;
    ASSERT_EQ(save(drawing, path, coding), Kyad::eOk);
    ASSERT_EQ(QvFileOpt::readFile(path, &once), Kyad::eOk);
    ASSERT_EQ(save(once, path, coding), Kyad::eOk);
    ASSERT_EQ(QvFileOpt::readFile(path, &twice), Kyad::eOk);
    EXPECT_TRUE(bodyOf(twice) == bodyOf(drawing)) << coding;
    // By now it has been read and saved, and neither may leave it marked as changed.
    EXPECT_FALSE(once.isModifyed());
  }
}

TEST_F(Drawing, ReferencesLeadToTheNewObjects) {
  fillDrawing(drawing);
  reopen();
  const auto* layer = find<KyDbLayerTableRecord>("pipes");
  const auto* linetype = find<KyDbLinetypeTableRecord>("pipe");
  ASSERT_TRUE(layer && linetype);
  EXPECT_TRUE(layer->isLocked());
  EXPECT_EQ(layer->linetypeObjectId(), linetype->objectId());
  // Dash 1 is the one to which fillDrawing gave a text and a style. Its id must lead to the style
  // in the reopened drawing.
  EXPECT_EQ(linetype->shapeStyleAt(1), find<KyDbTextStyleTableRecord>("notes")->objectId());

  const std::vector<KyDbEntity*> entities = entitiesOf(reopened);
  // The line and the arc. The circle is in the block "valve" and is counted further down.
  ASSERT_EQ(entities.size(), 2);
  const auto* line = KyDbLine::cast(entities.front());  // the older one
  ASSERT_TRUE(line);
  EXPECT_EQ(line->layerId(), layer->objectId());
  EXPECT_EQ(entitiesOf(reopened, find<KyDbBlockTableRecord>("valve")->objectId()).size(), 1);

  const auto at = [](KyDbObjectId dictionary, const char* key) {
    KyDbObjectId id;
    peekAs<KyDbDictionary>(dictionary)->getAt(key, id);
    return id;
  };
  const auto* group = peekAs<KyDbGroup>(at(reopened.groupDictionaryId(), "both"));
  ASSERT_TRUE(group);
  EXPECT_TRUE(group->has(entities[0]->objectId()) && group->has(entities[1]->objectId()));
  // Read from the inside out: named objects, then "plans", then "deep", and there the entry
  // "links".
  const auto* links =
      peekAs<KyDbXrecord>(at(at(at(reopened.namedObjectsDictionaryId(), "plans"), "deep"), "links"));
  // The chain begins with the text "see", so the reference is in the second buffer.
  ASSERT_TRUE(links && links->GetInnerData()->next);
  KyDbObjectId linked;
  Qv::kydbGetObjectId(linked, links->GetInnerData()->next->value.name);
  EXPECT_EQ(linked, line->objectId());
}

TEST_F(Drawing, NewObjectsGetHandlesAboveThoseOfTheFile) {
  const KyDbObjectId old = addEntity(drawing, new KyDbLine);
  const uint64_t last = old.peek()->imp()->handle().value();
  addEntity(drawing, new KyDbLine);
  reopen();
  // The first line has the handle last and the second last + 1, so the first object added after
  // reading has to get last + 2.
  EXPECT_EQ(addEntity(reopened, new KyDbLine).peek()->imp()->handle().value(), last + 2);
}

// One is erased, another gets its name, and the first one comes back.
TEST_F(Drawing, TwoRecordsOfOneNameStayTwo) {
  for (const bool locked : {false, true}) {
    auto* layer = new KyDbLayerTableRecord;
    layer->setIsLocked(locked);
    addRecord(drawing, "walls", layer);
  }
  // The expected list has "0" twice: this record and the one the drawing has without it.
  addRecord(drawing, "0", new KyDbLayerTableRecord);
  reopen();
  std::vector<std::string> names;
  // Walks the entries themselves, since a lookup by name could give only one of two records that
  // share it.
  for (const auto& [name, id] :
       peekAs<KyDbLayerTable>(reopened.layerTableId())->getbSymbolTableImp()->entries()) {
    names.push_back(name.bytes() + (peekAs<KyDbLayerTableRecord>(id)->isLocked() ? " locked" : ""));
  }
  EXPECT_EQ(names, (std::vector<std::string>{"0", "0", "walls", "walls locked"}));
}

TEST_F(Drawing, AnotherBlockMayHaveTheNameOfModelSpace) {
  addEntity(drawing, new KyDbLine);
  // The pointer is a temporary, so the block is closed again at the end of the statement, before
  // the name it gave up goes to another one.
  KyDbObjectPointer<KyDbBlockTableRecord>(drawing.modelSpace(), KyDb::kForWrite)->setName("plan");
  addRecord(drawing, "*Model_Space", new KyDbBlockTableRecord);
  reopen();
  // Were model space sought by its name after reading, the empty block "*Model_Space" would be
  // taken for it, and the line would be missing from the count below.
  EXPECT_EQ(peekAs<KyDbBlockTableRecord>(reopened.modelSpace())->name(), "plan");
  EXPECT_EQ(entitiesOf(reopened).size(), 1);
  EXPECT_TRUE(find<KyDbBlockTableRecord>("*Model_Space"));
}

TEST_F(Drawing, OpensWithTheViewItWasSavedWith) {
  {
    // The braces end the write access before reopen() saves the drawing.
    const KyDbObjectPointer<KyDbViewportTableRecord> view(drawing.getCurrentViewportId(), KyDb::kForWrite);
    view->setWidth(0);
    view->setHeight(50);
    view->setCenterPoint({1000, -20});
    view->setTarget({300, 40, 0});
    view->setViewTwist(0.5);
  }
  reopen();
  const auto* view = peekAs<KyDbViewportTableRecord>(reopened.getCurrentViewportId());
  ASSERT_TRUE(view);
  // A width of 0 doesn't come back as it was: the view opens with 0.001. Height and twist must be
  // exact, while the centre may be off by 1e-9.
  EXPECT_EQ(view->width(), 0.001);
  EXPECT_EQ(view->height(), 50);
  EXPECT_NEAR(view->centerPoint().x, 1000, 1e-9);
  EXPECT_NEAR(view->centerPoint().y, -20, 1e-9);
  EXPECT_EQ(view->viewTwist(), 0.5);
}

// A file may have the box of the sheet that was current, while after opening model space is.
TEST_F(Drawing, ModelSpaceTakesNoBoxOfASheet) {
  addEntity(drawing, new KyDbLine({1000, 2000, 0}, {5000, 6000, 0}));
  const KyDbObjectId sheet = addSheet(drawing, "Plan").block;
  const KyDbExtents stored({0, 0, 0}, {297, 210, 0});
  // In the first round the stored box is taken for model space, so x is 297 although the line
  // reaches 5000. The line added to the sheet at the end of that round fills just the stored box,
  // so in the second round model space's own line counts and x is 5000.
  for (const double expected : {297, 5000}) {
    ASSERT_EQ(QvFileOpt::saveAs(&drawing, path, &stored), Kyad::eOk);
    KyDbDatabase opened;
    ASSERT_EQ(QvFileOpt::readFile(path, &opened), Kyad::eOk);
    KyDbExtents box;
    peekAs<KyDbBlockTableRecord>(opened.modelSpace())->getGeomExtents(box, true);
    EXPECT_EQ(box.maxPoint().x, expected);
    addEntity(drawing, new KyDbLine({}, {297, 210, 0}), sheet);
  }
}

TEST_F(Drawing, HeadsTellWhatItNeeds) {
  fillDrawing(drawing);
  for (const Coding coding : {kPlain, kSnappy, kLzma}) {
    ASSERT_EQ(save(drawing, path, coding), Kyad::eOk);
    std::vector<QvStringA> fonts, images, references, embedded;
    QvStringA text;
    ASSERT_EQ(QvFileOpt::readPreloading(path, fonts, images, references, text, embedded), Kyad::eOk);
    // Only simplex.shx is set by fillDrawing; the other two names are there without it.
    EXPECT_EQ(fonts, (std::vector<QvStringA>{"simplex.shx", "txt.shx", "{big}hztxt.shx"}));
    EXPECT_EQ(text, "mine");
    EXPECT_TRUE(images.empty() && references.empty() && embedded.empty());
    // fonts isn't emptied in between, so this call starts with the three names already in it.
    EXPECT_EQ(QvFileOpt::readTheFontsUse(path, fonts), Kyad::eOk);
    EXPECT_EQ(fonts.size(), 6);
  }
  int32_t hash = 1;
  // The last argument is the hash to keep in the file, which the next call gets back.
  QvFileOpt::saveAs(&drawing, path, nullptr, {}, 77);
  EXPECT_EQ(QvFileOpt::readRabinHash(path, hash), Kyad::eOk);
  EXPECT_EQ(hash, 77);
  // 95 bytes are too few to hold a hash. The call fails and also sets hash to 0, rather than
  // leaving the 77 of the call before.
  EXPECT_EQ(QvFileOpt::readRabinHash(folder.file("short", std::string(95, 'x')), hash), Kyad::eNoHash);
  EXPECT_EQ(hash, 0);
}

// What no reader takes must not cost the old file.
TEST_F(Drawing, RefusesToSaveWhatCouldNotBeOpened) {
  const auto putText = [](KyDbDatabase& database) {
    resbuf node{};
    node.type = 1000;
    std::string text(32767, 'x');
    node.value.string = text.data();
    auto* xrecord = new KyDbXrecord;
    xrecord->setFromRbChain(node);
    setAt(database.namedObjectsDictionaryId(), "long", xrecord);
  };
  const auto nest = [](KyDbDatabase& database) {
    KyDbObjectId inner = database.namedObjectsDictionaryId();
    // Each turn goes on in the dictionary it has just made, so the result is a chain 300 deep, not
    // 300 entries side by side.
    for (int i = 0; i < 300; ++i) inner = setAt(inner, "x", new KyDbDictionary);
  };
  const auto replaceGroups = [](KyDbDatabase& database) {
    // The key stays and only the class behind it changes, from a dictionary to an xrecord.
    KyDbObjectPointer<KyDbDictionary>(database.namedObjectsDictionaryId(), KyDb::kForWrite)
        ->remove("ACAD_GROUP");
    setAt(database.namedObjectsDictionaryId(), "ACAD_GROUP", new KyDbXrecord);
  };
  const struct {
    const char* name;
    // A plain function pointer, which the lambdas above convert to because they capture nothing.
    // This is why they get the database as an argument.
    void (*spoil)(KyDbDatabase&);
    Kyad::ErrorStatus status;
  } cases[] = {{"text", putText, Kyad::eInvalidInput},
               {"nesting", nest, Kyad::eDataShort},
               {"group dictionary", replaceGroups, Kyad::eOtherEntryClass}};
  for (const auto& [name, spoil, status] : cases) {
    // The save is aimed at a file that already exists with the content "old". After both codings
    // have failed, that content must still be there.
    const std::string old = folder.file(name, "old");
    KyDbDatabase spoilt;
    spoil(spoilt);
    for (const Coding coding : {kPlain, kSnappy}) EXPECT_EQ(save(spoilt, old, coding), status) << name;
    EXPECT_EQ(contentOf(old), "old") << name;
  }
}

TEST_F(Drawing, SaysWhereAFileCantBeWritten) {
  // The folder "no" is never made, so no file can be created in it. The status tells which way of
  // writing failed.
  EXPECT_EQ(save(drawing, folder / "no/drawing.qvweb", kPlain), Kyad::eTargetNotWritten);
  EXPECT_EQ(save(drawing, folder / "no/drawing.qvweb", kSnappy), Kyad::eSnappyFileNotWritten);
  EXPECT_EQ(save(drawing, folder / "no/drawing.qvweb", kLzma), Kyad::eLzmaFileNotMade);
}
