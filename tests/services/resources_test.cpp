/*
 * Fills a database with text styles or block records and checks the lists of fonts and external
 * drawings gathered from it. addRecord puts a new record into its table before it lets the caller
 * fill it in, and listOf joins the gathered names into one string. Folders and repeated names must
 * not show up in that string.
 */
#include "services/resources.h"

#include <gtest/gtest.h>

#include <string>

#include "database/tables/block_record.h"
#include "database/tables/text_style_record.h"

namespace {

using Names = std::vector<QvStringA>;

template <class Record, class Fill>
void addRecord(KyDbDatabase& database, Fill fill) {
  const KyDbSymbolTablePointer<typename Record::Table> table(&database, KyDb::kForWrite);
  auto* record = new Record;
  EXPECT_EQ(table->add(record), Kyad::eOk);
  fill(*record);
  record->close();
}

std::string listOf(void (*resources)(const KyDbDatabase*, Names&), const KyDbDatabase* database) {
  // The entry put in beforehand shows that the functions append to the list and leave it untouched
  // for a null database. A blank follows each name, hence the one at the end of the expected
  // strings.
  Names names = {"before"};
  resources(database, names);
  std::string all;
  for (const QvStringA& name : names) all += name.bytes() + " ";
  return all;
}

}  // namespace

TEST(Resources, ListFontsOnceInOrder) {
  KyDbDatabase database;
  const struct Style {
    const char *font, *bigFont, *typeface;
    bool isErased;
  } styles[] = {{"fonts\\ROMANS.SHX", "gbcbig.shx", "", false},
                {"/usr/share/romans.shx", "", "Arial", false},
                {"arial.ttf", "other.SHX", "", false},
                {"simplex", "", "", false},
                {"erased.shx", "", "", true}};
  for (const Style& from : styles) {
    addRecord<KyDbTextStyleTableRecord>(database, [&from](KyDbTextStyleTableRecord& style) {
      style.setFileName(from.font);
      style.setBigFontFileName(from.bigFont);
      style.setFont(from.typeface, false, false, 0, 0);
      style.erase(from.isErased);
    });
  }
  // Font files lose their folder and capitals, so both romans entries become one. "{" sorts after
  // the letters in ASCII, which puts the prefixed names last. arial.ttf and the erased style are
  // absent; txt.shx and hztxt.shx appear though no style above names them.
  EXPECT_EQ(listOf(Qv::GetTheFontUsed, &database),
            "before romans.shx simplex txt.shx {big}gbcbig.shx {big}hztxt.shx {big}other.shx {font}Arial ");
  EXPECT_EQ(listOf(Qv::GetTheFontUsed, nullptr), "before ");
}

TEST(Resources, ListExternalDrawingsWithoutTheirFolders) {
  KyDbDatabase database;
  // In the last path the byte 0x5C equals a backslash but is the second half of a double-byte
  // character, so the name must not be cut there. Capitals are kept here, unlike in fonts.
  for (const char* path : {"a/Plan.dwg", "C:\\b\\Plan.dwg", "", "\xCD\x5C.dwg"}) {
    addRecord<KyDbBlockTableRecord>(database, [path](KyDbBlockTableRecord& block) {
      block.setPathName(path);
      block.blockImp()->setIsFromExternalReference(true);
    });
  }
  addRecord<KyDbBlockTableRecord>(database, [](KyDbBlockTableRecord& block) { block.setPathName("no.dwg"); });
  EXPECT_EQ(listOf(Qv::GetTheFromExternalReferenceUsed, &database), "before Plan.dwg \xCD\x5C.dwg ");
  EXPECT_EQ(listOf(Qv::GetTheFromExternalReferenceUsed, nullptr), "before ");
}
