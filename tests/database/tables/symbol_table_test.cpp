/*
 * Checks a symbol table through a fixture that puts a table of registered applications into a
 * TestDrawing: order of iteration, lookup among live and erased records, renames, undo, iterator
 * lifetime and generated names. The helpers add records under chosen names and leave them closed,
 * so a test can open them again by id. Entries are compared byte by byte, and a record erased from
 * the drawing keeps its entry, which lookups and iterators skip or show as asked. An iterator
 * holds state in the table: while it lives, a second one is refused.
 */
#include "database/tables/symbol_table.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "database/objects/id_mapping.h"
#include "database/tables/registered_application.h"
#include "database/tables/text_style_record.h"
#include "database/test_object.h"
#include "database/values/memory_filer.h"

namespace {

class SymbolTable : public testing::Test {
 protected:
  SymbolTable() {
    drawing.objects.add(&table, nullptr);
    table.close();
  }

  // Closed.
  template <class Record = KyDbRegAppTableRecord>
  KyDbObjectId add(const char* name) {
    auto* record = new Record;
    record->setName(name);
    drawing.objects.add(record, nullptr);
    // Enters the record through the implementation object, which lets tests create duplicate names
    // and records of another class.
    table.getbSymbolTableImp()->enter(*record->recordImp());
    record->close();
    return record->objectId();
  }
  // The temporary pointer closes the record again at the end of the statement.
  static void erase(KyDbObjectId id) { KyDbObjectPointer<KyDbObject>(id, KyDb::kForWrite)->erase(); }
  static Kyad::ErrorStatus rename(KyDbObjectId id, const char* name) {
    // The last argument lets an erased record be opened too, so that setName() itself gives the
    // answer.
    return KyDbObjectPointer<KyDbSymbolTableRecord>(id, KyDb::kForWrite, true)->setName(name);
  }
  static std::string nameOf(KyDbObjectId id) { return peekAs<KyDbSymbolTableRecord>(id)->name().bytes(); }

  KyDbObjectId find(const char* name, bool openErased = false) const {
    KyDbObjectId id;
    table.getAt(name, id, openErased);
    return id;
  }
  std::unique_ptr<KyDbSymbolTableIterator> iterate(bool atBeginning = true, bool skipErased = true) const {
    KyDbSymbolTableIterator* iterator = nullptr;
    EXPECT_EQ(table.newIterator(iterator, atBeginning, skipErased), Kyad::eOk);
    return std::unique_ptr<KyDbSymbolTableIterator>(iterator);
  }
  std::string names(bool forward = true, bool skipErased = true) const {
    std::string all;
    // The direction decides both the end at which the iterator starts and the way it steps.
    for (const auto iterator = iterate(forward, skipErased); !iterator->done();
         iterator->step(forward, skipErased)) {
      KyDbObjectId id;
      iterator->getRecordId(id);
      all += nameOf(id) + " ";
    }
    return all;
  }

  TestDrawing drawing;
  // Not deleted here: the constructor hands it to the drawing's list. It is declared after the
  // drawing, which therefore exists first.
  KyDbRegAppTable& table = *new KyDbRegAppTable;
};

}  // namespace

TEST_F(SymbolTable, IteratesInTheOrderOfBytes) {
  EXPECT_EQ(names(), "");
  for (const char* name : {"b", "\xD6\xD0", "B", "a", "A", "ab"}) add(name);
  // Capitals sort before small letters, "a" before the longer "ab", and bytes from 0x80 up come
  // last, so they must compare as unsigned.
  EXPECT_EQ(names(), "A B a ab b \xD6\xD0 ");
  EXPECT_EQ(names(false), "\xD6\xD0 b ab a B A ");
  // One erased entry is the first and one is in the middle, so starting, stepping and finding the
  // end must each skip them.
  erase(find("A"));
  erase(find("ab"));
  EXPECT_EQ(names(), "B a b \xD6\xD0 ");
  EXPECT_EQ(names(false), "\xD6\xD0 b a B ");
  EXPECT_EQ(names(true, false), "A B a ab b \xD6\xD0 ");
}

TEST_F(SymbolTable, TheOldestLiveRecordOfANameIsFound) {
  const KyDbObjectId first = add("N"), second = add("N");
  EXPECT_EQ(find("N"), first);
  erase(first);
  EXPECT_EQ(find("N"), second);
  // With erased records allowed, age alone decides, although the second record is still alive.
  EXPECT_EQ(find("N", true), first);
  erase(second);
  EXPECT_TRUE(find("N").isNull());
  // By name, has() counts erased records unless told otherwise; the letter case must match.
  EXPECT_TRUE(table.has("N"));
  EXPECT_FALSE(table.has("N", false));
  EXPECT_TRUE(table.has(first));
  EXPECT_FALSE(table.has("n"));

  KyDbSymbolTableRecord* record = nullptr;
  EXPECT_EQ(table.getAt("N", record), Kyad::eNoSuchKey);
  // The record stays open for write after this, and has() by id denies it in that state.
  EXPECT_EQ(table.getAt("N", record, KyDb::kForWrite, true), Kyad::eOk);
  EXPECT_FALSE(table.has(first)) << "open for write";
  record->close();
}

TEST_F(SymbolTable, OpensOnlyRecordsOfTheKind) {
  add<KyDbTextStyleTableRecord>("style");
  KyDbRegAppTableRecord* record = nullptr;
  EXPECT_EQ(table.getAt("style", record), Kyad::eWrongClass);
  EXPECT_EQ(iterate()->getRecord(record), Kyad::eWrongClass);
  EXPECT_FALSE(record);
  // A refused open must leave the record closed, or later opens would find it in use.
  EXPECT_TRUE(peekAs<KyDbObject>(find("style"))->isClose());
}

TEST_F(SymbolTable, ARenameMovesTheEntryOfTheRecordItself) {
  const KyDbObjectId first = add("N"), second = add("N"), other = add("other");
  // Both records are called "N", so the entry to move has to be found by record and not by name.
  EXPECT_EQ(rename(second, "second"), Kyad::eOk);
  EXPECT_EQ(find("second"), second);
  EXPECT_EQ(find("N"), first);
  EXPECT_EQ(rename(second, "SECOND"), Kyad::eOk);
  EXPECT_EQ(find("SECOND"), second);
  EXPECT_TRUE(find("second").isNull());
  // A change of case alone is no way round the check: another record already has this exact name.
  EXPECT_EQ(rename(add("Second"), "SECOND"), Kyad::eInvalidInput);

  EXPECT_EQ(rename(first, "other"), Kyad::eInvalidInput);
  EXPECT_EQ(nameOf(first), "N");
  // Erasing frees the name for others, but the erased record itself can no longer be renamed.
  erase(other);
  EXPECT_EQ(rename(other, "erased"), Kyad::eInvalidInput);
  EXPECT_EQ(rename(first, "other"), Kyad::eOk);
  EXPECT_EQ(find("other"), first);
  // An empty name asks the table for a generated one. A record in no table, as below, may take
  // such a name directly but refuses null.
  EXPECT_EQ(rename(first, ""), Kyad::eOk);
  EXPECT_EQ(nameOf(first), "*UQV0");

  KyDbRegAppTableRecord free;
  EXPECT_EQ(free.setName(nullptr), Kyad::eInvalidInput);
  EXPECT_EQ(free.setName("*UQV0"), Kyad::eOk);
  EXPECT_TRUE(free.isAnonymity());
}

// Two records changed names, and undo restores one after the other.
TEST_F(SymbolTable, UndoBringsBackExchangedNames) {
  const KyDbObjectId ids[] = {add("one"), add("two")};
  KyDbUndoFiler snapshots[2];
  for (int i = 0; i < 2; ++i) ids[i].peek()->dwgOut(&snapshots[i]);
  // Moves the first record out of the way, since "one" must be free before the second can take it.
  rename(ids[0], "");
  rename(ids[1], "one");
  rename(ids[0], "two");
  for (int i = 0; i < 2; ++i) {
    snapshots[i].seek(0, 0);
    // After the first round both records are called "one"; the second round brings "two" back.
    // Restoring must accept this passing duplicate and move the right entry each time.
    KyDbObjectPointer<KyDbObject>(ids[i], KyDb::kForWrite)->dwgIn(&snapshots[i]);
  }
  EXPECT_EQ(find("one"), ids[0]);
  EXPECT_EQ(find("two"), ids[1]);
}

TEST_F(SymbolTable, HasOneIteratorAtATime) {
  const KyDbObjectId id = add("a");
  auto iterator = iterate();
  KyDbSymbolTableIterator* refused = nullptr;
  EXPECT_EQ(table.newIterator(refused), Kyad::eIteratorAlive);
  EXPECT_FALSE(refused);
  EXPECT_EQ(rename(id, "b"), Kyad::eInvalidInput);

  KyDbObjectId found;
  EXPECT_EQ(iterator->seek(KyDbObjectId()), Kyad::eNoObject);
  EXPECT_EQ(iterator->seek(id), Kyad::eOk);
  // The table's own id is no entry, so the seek fails and leaves the iterator at the end.
  EXPECT_EQ(iterator->seek(table.objectId()), Kyad::eInvalidInput);
  EXPECT_TRUE(iterator->done());
  EXPECT_EQ(iterator->getRecordId(found), Kyad::eAtEnd);
  // Once the iterator is gone, the rename refused above succeeds.
  iterator.reset();
  EXPECT_EQ(rename(id, "b"), Kyad::eOk);
}

TEST_F(SymbolTable, AnIteratorOutlivesEntriesAndTable) {
  for (const char* name : {"A", "B", "C", "D", "E"}) add(name);
  const auto iterator = iterate();
  const auto current = [&iterator] {
    KyDbObjectId id;
    iterator->getRecordId(id);
    return nameOf(id);
  };
  // A change of case alone goes through although an iterator is alive. The order is now B C D E a,
  // yet the next step goes on to "B" from the old place.
  rename(find("A"), "a");  // now the last one
  EXPECT_EQ(current(), "a");
  iterator->step();
  EXPECT_EQ(current(), "B");
  EXPECT_TRUE(table.remove("B"));
  EXPECT_TRUE(table.remove(find("C")));
  // A removed entry stays current until the iterator moves; the step then passes over "C", removed
  // as well.
  EXPECT_EQ(current(), "B");
  iterator->step();
  EXPECT_EQ(current(), "D");
  table.remove("D");
  // Nothing is left before "D": "B" and "C" are removed and the renamed record sorts last.
  iterator->step(false);
  EXPECT_TRUE(iterator->done());

  auto other = std::make_unique<KyDbRegAppTable>();
  KyDbSymbolTableIterator* left = nullptr;
  other->newIterator(left);
  // The table goes first; its iterator must then simply count as done.
  other.reset();
  left->start();
  left->step();
  EXPECT_TRUE(left->done());
  delete left;
}

TEST_F(SymbolTable, GeneratedNamesAreFree) {
  EXPECT_EQ(table.createAnonymityName(nullptr, nullptr, "name"), "name");
  // An erased record still occupies its name, so the wish is refused and a number is used.
  erase(add("name"));
  EXPECT_EQ(table.createAnonymityName(nullptr, nullptr, "name"), "*UQV0");
  EXPECT_EQ(table.createAnonymityName("*U", nullptr, "*U"), "*U1") << "the table's counter goes on";

  add("*UQV7");
  // 7 is taken, so 8 is used and the counter is left at 9, the next to try. The table goes on from
  // there, though it had itself used only 0 and 1.
  int32_t counter = 7;
  EXPECT_EQ(table.createAnonymityName(nullptr, &counter), "*UQV8");
  EXPECT_EQ(counter, 9);
  EXPECT_EQ(table.createAnonymityName(), "*UQV9");
}

TEST_F(SymbolTable, NumbersGoOnAboveTheLargestOrFromOne) {
  const KyDbSymbolTableImp& imp = *table.getbSymbolTableImp();
  EXPECT_EQ(imp.nextAnonymityNumber("P"), 1);
  for (const char* name : {"P", "P3", "P12", "Pa", "P99x", "Q50"}) add(name);
  // "P12" has the largest number. "Pa" and "P99x" do not end in a plain number, and "Q50" has
  // another prefix.
  EXPECT_EQ(imp.nextAnonymityNumber("P"), 13);
  add("P99999999999999999999");
  // A number too large to hold makes the count start at 1 again.
  EXPECT_EQ(imp.nextAnonymityNumber("P"), 1);

  const auto takeAll = [this](const char* prefix) {
    for (int i = 0; i < 101; ++i) add((prefix + std::to_string(i)).c_str());
  };
  takeAll("X");
  add("X500");
  // X0 to X100 are taken. The answer is not the free X101 but one above the largest number.
  EXPECT_EQ(table.createAnonymityName("X"), "X501");
}

TEST_F(SymbolTable, CopiesWithinADrawingUseTheSameRecord) {
  KyDbCloneIdMapping mapping{KyDbCloneContext()};
  const KyDbObjectId id = add("name");
  KyDbObject* copy = nullptr;
  EXPECT_EQ(id.peek()->deepClone(copy, mapping), Kyad::eOk);
  EXPECT_FALSE(copy);
  // The mapping pairs the record with itself, so references in copied objects keep pointing to it.
  EXPECT_EQ(mapping.find(id)->clone, id);
}

TEST_F(SymbolTable, ATableInNoDrawingTakesNothing) {
  KyDbRegAppTableRecord record;
  EXPECT_EQ(KyDbRegAppTable().add(&record), Kyad::eNoDatabase);
  EXPECT_EQ(record.name(), "");
}
