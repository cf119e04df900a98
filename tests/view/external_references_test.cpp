#include <gtest/gtest.h>

#include "database/globals.h"
#include "foundation/file_type.h"
#include "view/document.h"

namespace {

// Every file holds a drawing that refers to itself.
class Files : public FileModules {
 public:
  explicit Files(QvDocArx& document) : document_(document) {}
  Kyad::ErrorStatus readDrawing(KyDbDatabase& database, const std::string& path) override {
    read.push_back(path);
    EXPECT_EQ(references().readDatabase("House.qvweb"), &database);
    database.ReInit();
    return Kyad::eInvalidInput;
  }
  KyDbExternalReferencesDatabaseManager& references() { return document_.AppServices().externalReferences(); }

  std::vector<std::string> read;

 private:
  QvDocArx& document_;
};

TEST(ExternalReferences, AreReadOnceUntilTheDrawingStartsAnew) {
  QvDocArx document;
  Files files(document);
  const Scoped<FileModules*> installed(coreSeams().files, &files);
  const Scoped<FileNameMaps> names(getFileNameMaps(),
                                   {.exact = {}, .lowerCase = {{"house.qvweb", "/tmp/1"}}});
  KyDbExternalReferencesDatabaseManager& references = files.references();

  EXPECT_EQ(references.readDatabase(""), nullptr);
  EXPECT_EQ(references.readDatabase("garden.qvweb"), nullptr);
  KyDbDatabase* house = references.readDatabase("House.qvweb");
  ASSERT_TRUE(house);
  EXPECT_EQ(references.readDatabase("House.qvweb"), house);
  EXPECT_EQ(files.read, std::vector<std::string>{"/tmp/1"});

  document.DataBase()->ReInit();
  EXPECT_EQ(references.getDatabase("House.qvweb"), nullptr);
}

}  // namespace
