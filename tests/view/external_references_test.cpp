#include <gtest/gtest.h>

#include "database/runtime/globals.h"
#include "files/facade/engine.h"
#include "foundation/file_type.h"
#include "platform/temporary_folder.h"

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

}  // namespace
