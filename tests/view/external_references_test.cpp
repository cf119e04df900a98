/*
 * Checks how a drawing finds, reads and shows the other drawings that its blocks name. Global maps
 * turn names into paths, and each test fills them with files in a temporary folder. The first test
 * asks the manager for databases directly. The second shows files that refer to each other and
 * picks points on the result.
 */
#include <gtest/gtest.h>

#include "files/facade/engine.h"
#include "foundation/file_type.h"
#include "foundation/scoped.h"
#include "platform/temporary_folder.h"
#include "support/shown_drawing.h"

namespace {

TEST(ExternalReferences, AreReadOnceUntilTheDrawingStartsAnew) {
  initDrawEngine();
  QvOcxObject& control = *createDrawView(100, 100);
  const TemporaryFolder folder;
  control.database().setLtscale(7);
  ASSERT_TRUE(saveDrawingFile(folder / "1.qvweb"));
  const Scoped<FileNameMaps> names(
      getFileNameMaps(),
      {.exact = {}, .lowerCase = {{"house.qvweb", folder / "1.qvweb"}, {"shed.qvweb", folder / "2.qvweb"}}});

  KyDbExternalReferencesDatabaseManager& references = control.document().AppServices().externalReferences();
  EXPECT_EQ(references.readDatabase(""), nullptr);
  EXPECT_EQ(references.readDatabase("garden.qvweb"), nullptr);
  // Only 1.qvweb was saved, with a scale of 7. The shed leads to 2.qvweb, which nobody wrote, and
  // still yields a database, with scale 1. "House.qvweb" is found under its lower-case key.
  for (const auto& [path, scale] : {std::pair("House.qvweb", 7.0), std::pair("shed.qvweb", 1.0)}) {
    KyDbDatabase* drawing = references.readDatabase(path);
    ASSERT_TRUE(drawing);
    EXPECT_EQ(drawing->ltscale(), scale) << path;
    EXPECT_EQ(references.readDatabase(path), drawing);
  }

  control.database().ReInit();
  EXPECT_EQ(references.getDatabase("House.qvweb"), nullptr);
  uninitDrawEngine();
}

TEST(ExternalReferences, ShowTheDrawingsThatTheyReferToInTurn) {
  initDrawEngine();
  const TemporaryFolder folder;
  const auto referTo = [](ShownDrawing& from, const char* name, const KyGePoint2d& position) {
    const KyDbObjectId block = from.addBlock(name);
    from.edit<KyDbBlockTableRecord>(block)->setPathName(name);
    from.edit<KyDbBlockTableRecord>(block)->blockImp()->setIsFromExternalReference(true);
    return from.addReference(block, position);
  };
  // The house and its door refer to each other.
  for (const auto& [name, other] : {std::pair("house", "door"), std::pair("door", "house")}) {
    ShownDrawing part;
    part.addLine({0, 0}, {1, 0});
    referTo(part, other, {0, 10});
    ASSERT_EQ(part.drawing.writeQvFile(folder / name + ".qvweb"), Kyad::eOk);
  }
  const Scoped<FileNameMaps> names(getFileNameMaps(), {.exact = {},
                                                       .lowerCase = {{"house.qvweb", folder / "house.qvweb"},
                                                                     {"door.qvweb", folder / "door.qvweb"}}});
  {
    ShownDrawing street;
    const KyDbObjectId house = referTo(street, "house", {100, 0});
    // The line of the house runs from x 100 to 101 at y 0, and the door stands 10 higher. The
    // house inside that door would be at y 20, where nothing may be found: the round of references
    // is cut there.
    EXPECT_EQ(street.at({100.5, 0}), Ids{house});
    EXPECT_EQ(street.at({100.5, 10}), Ids{house});
    EXPECT_EQ(street.at({100.5, 20}), Ids{});
  }
  uninitDrawEngine();
}

}  // namespace
