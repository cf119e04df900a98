/*
 * Checks that undo and redo lead a drawing exactly through the states it had before. Changes to a
 * database are recorded as they happen, and marks from InCmdFlag split them into commands, so
 * UndoCmd goes back to the nearest mark that counts and RedoCmd goes forward again. The broadest
 * test turns the whole drawing into text after each of many commands and compares these states on
 * the way back and forth. The others look at single rules: merged commands, transactions, pauses,
 * limits on what is kept, and when redo data is dropped.
 */
#include "services/undo/undo.h"

#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "database/drawing/guards.h"
#include "database/drawing/system_variables.h"
#include "database/drawing/variable_access.h"
#include "database/layouts/layout.h"
#include "database/objects/dictionary.h"
#include "database/objects/group.h"
#include "database/objects/xrecord.h"
#include "database/tables/layer_record.h"
#include "database/test_entity.h"
#include "view/document.h"

namespace {

class Undo : public testing::Test {
 protected:
  static void SetUpTestSuite() { installUndo(); }

  Undo() {
    // Both the application's flag and the guard have to be set before the database is made. The
    // flag is global, so the destructor turns it off again for other tests.
    getArxData().enableUndo = true;
    const CSetEnableRecordUndo recorded;
    database = std::make_unique<KyDbDatabase>();
    undo = database->undoController();
  }
  ~Undo() override { getArxData().enableUndo = false; }

  // Sets a mark first, so the new entity is the first change of its own command.
  KyDbObjectId addEntityIn(const char* command, uint32_t flags = 0) {
    undo->InCmdFlag(command, flags);
    return addEntity(*database, new TestEntity);
  }

  std::unique_ptr<KyDbDatabase> database;
  QvUndo* undo;
};

// The last argument of the pointer also admits erased objects, which is how an entity can be
// revived. The object is closed on return, so the change is finished before the next step. If it
// can't be opened, the assertion leaves this function without calling change.
template <class T, class Change>
void edit(KyDbObjectId id, Change change) {
  const KyDbObjectPointer<T> object(id, KyDb::kForWrite, true);
  ASSERT_TRUE(object);
  change(*object);
}

// Deletes the object itself, where erase would merely flag it. The pointer has to let go of it
// first, or it would close an object that is gone.
void deleteForGood(KyDbObjectId entity) {
  EXPECT_EQ(KyDbObjectPointer<KyDbEntity>(entity, KyDb::kForWrite).release()->clear(), Kyad::eOk);
}

// The new object is closed while the dictionary is still open, after setAt has given it an id.
KyDbObjectId put(KyDbObjectId dictionary, const char* key, KyDbObject* object) {
  KyDbObjectId id;
  edit<KyDbDictionary>(dictionary, [&](KyDbDictionary& entries) {
    EXPECT_EQ(entries.setAt(key, object, id), Kyad::eOk);
    object->close();
  });
  return id;
}

// Strings are added by their characters, since their addresses differ from one filing to the next.
// Other values go in as the raw bytes of the whole union, so bytes that a smaller value leaves
// unused count too.
std::string textOf(KyDbDwgFilerImplement& filer) {
  std::string all;
  for (const resbuf* node = filer.GetData(); node; node = node->next) {
    all += "\n" + std::to_string(node->type) + " ";
    if (qvNodeValue(node->type) == QvNodeValue::kString) {
      all += node->value.string;
    } else {
      all.append(reinterpret_cast<const char*>(&node->value), sizeof(node->value));
    }
  }
  return all;
}

// A dictionary's entries with erased objects count for nothing.
std::string fieldsOf(const KyDbObject& object) {
  KyDbUndoFiler all;
  KyDbDwgCopyFiler withoutEntries;
  const auto* dictionary = KyDbDictionary::cast(&object);
  // A dictionary is filed without its entries, which are added below by name and id. The cast
  // gives both branches one type, as the conditional operator needs.
  KyDbDwgFilerImplement& filer = dictionary ? static_cast<KyDbDwgFilerImplement&>(withoutEntries) : all;
  object.dwgOut(&filer);
  std::string text = textOf(filer);
  if (!dictionary) return text;
  for (KyDbDictionaryIterator entry(*dictionary); !entry.done(); entry.next()) {
    text += std::string("\n") + entry.name() + " " + std::to_string(entry.objectId().asOldId());
  }
  return text;
}

// Everything that a drawing would file: its live objects, and its variables under the null id.
using State = std::map<KyDbObjectId, std::string>;

// Walks the live records, and from each block on into the list of its entities, and keeps one text
// per id. Two states are equal when the same objects are live with the same values, so erased
// objects that undo leaves behind make no difference.
State stateOf(const KyDbDatabase& database) {
  const KyDbDatabaseImp& drawing = *database.GetInteriorData();
  State state;
  // A std::function, because the walk has to call itself for the entities of a block.
  const std::function<void(const QvIdRecord*)> fileList = [&](const QvIdRecord* record) {
    for (; record; record = record->next) {
      // The database stands in its own list and is left out.
      if (record->has(QvIdRecord::kErased) || record->object == &database) continue;
      state[KyDbObjectId(record)] = fieldsOf(*record->object);
      if (const auto* block = KyDbBlockTableRecord::cast(record->object)) {
        fileList(block->blockImp()->firstEntity());
      }
      // A record has to be found by its name.
      if (const auto* table = KyDbSymbolTable::cast(record->object)) {
        // The names under which the table finds its records are added to the table's text. A
        // rename undone in the record but not in the table would show up here.
        for (const auto& [name, id] : table->getbSymbolTableImp()->entries()) {
          if (!id.isObjectEraseSataus()) state[KyDbObjectId(record)] += name.bytes();
        }
      }
    }
  };
  fileList(drawing.GetIdList()->first());
  KyDbUndoFiler filer;
  drawing.SysVar()->dwgOutFields(&filer);
  // The variables come in two parts, the fixed fields and a chain of named ones. The first has to
  // be turned into text before SetData puts the second in its place.
  resbuf* named = drawing.SysVar()->GetInnerExData();
  state[{}] = textOf(filer);
  filer.SetData(named);
  state[{}] += textOf(filer);
  return state;
}

}  // namespace

TEST_F(Undo, LeadsThroughEveryStateOfADrawingAndBack) {
  KyDbDatabase& db = *database;
  KyDbObjectId entity, second, layer, group, record, layout, dictionary;
  const auto editLayer = [&](auto change) { edit<KyDbLayerTableRecord>(layer, change); };
  // The commands share the ids above by reference. An earlier one fills them in for the later
  // ones, so the order of the list matters.
  const std::vector<std::pair<const char*, std::function<void()>>> commands = {
      {"add entities",
       [&] {
         entity = addEntity(db, new TestEntity(1.0));
         second = addEntity(db, new TestEntity(2.0));
         // One entity is erased and another deleted in the very command that added them. Neither
         // is in the state after it, and undo and redo have to get past both.
         edit<KyDbEntity>(addEntity(db, new TestEntity), [](KyDbEntity& e) { e.erase(); });
         deleteForGood(addEntity(db, new TestEntity));
       }},
      {"edit them, one twice",
       [&] {
         // The two edits of this entity are parted by an edit of another, yet all three have to be
         // undone in one step.
         edit<KyDbEntity>(entity, [](KyDbEntity& e) { e.setColorIndex(1); });
         edit<KyDbEntity>(second, [](KyDbEntity& e) { e.setColorIndex(2); });
         edit<KyDbEntity>(entity, [](KyDbEntity& e) { e.setVisibility(KyDb::kInvisible); });
       }},
      {"erase", [&] { edit<KyDbEntity>(entity, [](KyDbEntity& e) { e.erase(); }); }},
      {"revive and edit",
       [&] {
         edit<KyDbEntity>(entity, [](KyDbEntity& e) {
           // Reviving and coloring are one command, so undo has to restore the old color and erase
           // the entity again.
           e.erase(false);
           e.setColorIndex(3);
         });
       }},
      {"add a layer",
       [&] {
         const KyDbSymbolTablePointer<KyDbLayerTable> layers(&db, KyDb::kForWrite);
         auto* added = new KyDbLayerTableRecord;
         added->setName("first");
         layers->add(layer, added);
         added->close();
         db.setClayer(layer);
       }},
      {"rename it, and give another its name",
       [&] {
         // The old name is free after this and goes to a new layer. Undo has to take that layer
         // away before the first one gets its name back, which holds as long as changes are undone
         // newest first.
         editLayer([](KyDbLayerTableRecord& l) { l.setName("Second"); });
         const KyDbSymbolTablePointer<KyDbLayerTable> layers(&db, KyDb::kForWrite);
         auto* added = new KyDbLayerTableRecord;
         added->setName("first");
         layers->add(added);
         added->close();
       }},
      {"erase it", [&] { editLayer([](KyDbLayerTableRecord& l) { l.erase(); }); }},
      {"variables",
       [&] {
         db.setClayer(db.zeroLayerId());  // from one that can't be found by name
         db.setLtscale(3);
         db.setUseri(1, 7);
         // The second value within one command. Undo has to lead back past 3 to the value before
         // the command, and redo to 4.
         db.setLtscale(4);
         KrxDbgUtils::setSysVar("DIMPOST", "mm", &db);
         db.setCecolor(KyCmColor(1, 2, 3));
         db.setUcsMatrix(KyGeMatrix3d::translation({5, 6, 7}));
       }},
      {"an application's data",
       [&] {
         edit<KyDbEntity>(second, [](KyDbEntity& e) {
           e.setXData(QvResbufChain(Qv::kyutBuildList(1001, "app", 1070, 5, 0)).get());
           // Makes a further object, the extension dictionary, that has to go and come back along
           // with the data.
           e.createExtensionDictionary();
         });
       }},
      {"group",
       [&] {
         auto* added = new KyDbGroup("g");
         added->append(entity);
         group = put(db.groupDictionaryId(), "g", added);
       }},
      {"edit the group",
       [&] {
         edit<KyDbGroup>(group, [&](KyDbGroup& g) {
           g.append(second);
           g.setDescription("both");
         });
       }},
      {"xrecord",
       [&] {
         dictionary = put(db.namedObjectsDictionaryId(), "mine", new KyDbDictionary);
         record = put(dictionary, "r", new KyDbXrecord);
       }},
      {"edit the xrecord",
       [&] {
         // The built chain is handed over to the record, and nothing here frees it.
         edit<KyDbXrecord>(record,
                           [](KyDbXrecord& x) { x.SetInnerData(Qv::kyutBuildList(40, 2.5, 1, "t", 0)); });
       }},
      {"entries of a dictionary",
       [&] {
         // Within one command the entry "s" is added and removed again while "r" gets another key,
         // so undo meets an entry that is no longer there.
         put(dictionary, "s", new KyDbXrecord);
         edit<KyDbDictionary>(dictionary, [](KyDbDictionary& d) {
           d.setName("r", "q");
           d.remove("s");
         });
       }},
      {"layout",
       [&] {
         auto* added = new KyDbLayout;
         added->setLayoutName("Sheet");
         added->addToLayoutDict(&db, addBlock(db, "*Paper_Space"));
         layout = added->objectId();
         added->close();
       }},
      {"edit the layout",
       [&] {
         edit<KyDbLayout>(layout, [](KyDbLayout& l) {
           l.setTabOrder(4);
           l.setLayoutName("Plan");
           l.setPlotCentered(true);
         });
       }},
      {"delete for good",
       [&] {
         // The color changes just before the entity is deleted, so undo has to make the object
         // again before it can restore its color.
         edit<KyDbEntity>(entity, [](KyDbEntity& e) { e.setColorIndex(8); });
         deleteForGood(entity);
         deleteForGood(second);
       }},
  };

  // Holds the state before any command at index 0, so the state after command i is at i + 1.
  std::vector<State> states = {stateOf(db)};
  for (const auto& [name, change] : commands) {
    SCOPED_TRACE(name);
    undo->InCmdFlag(name, 0);
    change();
    states.push_back(stateOf(db));
    // Each command has to change the state. Otherwise the comparisons below would pass even if
    // undo did nothing.
    EXPECT_NE(states.back(), states.end()[-2]);
  }
  // Going back and forth three times shows that undo and redo leave the data for each other
  // intact. Undoing command i has to lead to states[i], and redoing it to states[i + 1].
  for (int round = 0; round < 3; ++round) {
    for (size_t i = commands.size(); i-- > 0;) {
      SCOPED_TRACE(commands[i].first);
      undo->InCmdFlag("undo", 0);
      undo->UndoCmd();
      EXPECT_EQ(stateOf(db), states[i]);
    }
    EXPECT_TRUE(undo->UndoDataIsEmpty());
    for (size_t i = 0; i < commands.size(); ++i) {
      SCOPED_TRACE(commands[i].first);
      // The second round redoes without setting a mark, and must reach the same states. Where a
      // mark is set but no change follows, it mustn't become a step of its own.
      if (round != 1) undo->InCmdFlag("redo", 0);
      undo->RedoCmd();
      EXPECT_EQ(stateOf(db), states[i + 1]);
    }
    EXPECT_TRUE(undo->RedoDataIsEmpty());
  }
}

TEST_F(Undo, StopsAtTheMarksOfCommands) {
  // The merged moves join the first one, and the mark of the transaction is no stop either. The
  // five entities therefore make two steps: the line, and the four after it.
  const KyDbObjectId line = addEntityIn("line"), first = addEntityIn("move"),
                     second = addEntityIn("move", QvUndoUnit::kMerged),
                     third = addEntityIn("move", QvUndoUnit::kMerged),
                     marked = addEntityIn("", QvUndoUnit::kTransaction);
  // The flags stand in the order of creation: line, first, second, third, marked.
  const auto expectErased = [&](std::vector<bool> expected) {
    std::vector<bool> erased;
    for (KyDbObjectId id : {line, first, second, third, marked}) erased.push_back(id.isObjectEraseSataus());
    EXPECT_EQ(erased, expected);
  };
  undo->UndoCmd();
  expectErased({false, true, true, true, true});
  undo->RedoCmd();
  expectErased({false, false, false, false, false});
  undo->UndoCmd();
  expectErased({false, true, true, true, true});
  undo->UndoCmd();
  expectErased({true, true, true, true, true});
  // Brings back the line alone, since redo stops at the same marks as undo.
  undo->RedoCmd();
  expectErased({false, true, true, true, true});
}

TEST_F(Undo, TransactionsAreUndoneAsAWhole) {
  QvTransactionProcess& transactions = *database->GetInteriorData()->TransactionProcess();
  const KyDbObjectId before = addEntity(*database, new TestEntity);
  // True takes back what the transaction did. With none begun, it must not reach for changes made
  // earlier.
  transactions.EndTransaction(true);
  EXPECT_FALSE(before.isObjectEraseSataus()) << "none has begun";

  transactions.BeginTransaction();
  const KyDbObjectId outer = addEntity(*database, new TestEntity);
  transactions.BeginTransaction();
  const KyDbObjectId inner = addEntity(*database, new TestEntity);
  // A command begins inside the inner transaction. Its mark mustn't stop the way back, so both
  // inner and last are taken away while outer stays.
  undo->InCmdFlag("within", QvUndoUnit::kPassed);
  const KyDbObjectId last = addEntity(*database, new TestEntity);
  transactions.EndTransaction(true);
  EXPECT_TRUE(inner.isObjectEraseSataus());
  EXPECT_TRUE(last.isObjectEraseSataus());
  EXPECT_FALSE(outer.isObjectEraseSataus());
  // False keeps the changes of the transaction.
  transactions.EndTransaction(false);
  EXPECT_FALSE(outer.isObjectEraseSataus());
}

TEST_F(Undo, TransactionsNestAndLeaveCommandsApart) {
  QvTransactionProcess& transactions = *database->GetInteriorData()->TransactionProcess();
  const KyDbObjectId first = addEntityIn("a");
  transactions.BeginTransaction();
  const KyDbObjectId outer = addEntity(*database, new TestEntity);
  // An inner transaction without changes is begun and kept. The end of the outer one still has to
  // find its own beginning and take away the entity made before the inner one.
  transactions.BeginTransaction();
  transactions.EndTransaction(false);
  transactions.EndTransaction(true);
  EXPECT_TRUE(outer.isObjectEraseSataus());

  // An empty transaction must not leave a step behind. Otherwise one undo after the next command
  // would be used up by it, or would run on into the command before.
  transactions.BeginTransaction();
  transactions.EndTransaction(false);
  const KyDbObjectId second = addEntityIn("b");
  undo->UndoCmd();
  undo->RedoCmd();
  undo->UndoCmd();
  EXPECT_TRUE(second.isObjectEraseSataus());
  EXPECT_FALSE(first.isObjectEraseSataus());
}

TEST_F(Undo, TakesAwayWhatWasErasedBeforeItsFirstClose) {
  undo->InCmdFlag("a", 0);
  KyDbObjectPointerBase<KyDbXrecord> record(new KyDbXrecord);
  KyDbObjectId id;
  database->addKyDbObject(id, record.object());
  // The object is erased while still open from its creation and revived later in the same command.
  // Undo has to end with it erased, not with the state in between.
  record->erase();
  record.reset();
  edit<KyDbObject>(id, [](KyDbObject& object) { object.erase(false); });
  undo->UndoCmd();
  EXPECT_TRUE(id.isObjectEraseSataus());
}

TEST_F(Undo, KeepsTheOrderOfNamesakesAndTheAlphaOfTheCurrentColor) {
  KyDbObjectId layers[2], found;
  // Both layers get the same name, and the table answers with the one added first.
  for (KyDbObjectId& id : layers) {
    const KyDbObjectPointerBase<KyDbLayerTableRecord> layer(new KyDbLayerTableRecord);
    layer->setName("A");
    edit<KyDbLayerTable>(database->layerTableId(), [&](auto& table) { table.add(id, layer.object()); });
  }
  KyCmColor pale(1, 2, 3);
  // Gives the color a part beyond its three components, which has to survive undo as well.
  pale.setN(9);
  database->setCecolor(pale);
  undo->InCmdFlag("change", 0);
  edit<KyDbLayerTableRecord>(layers[0], [](auto& layer) { layer.setName("B"); });
  database->setCecolor({4, 5, 6});
  undo->UndoCmd();
  peekAs<KyDbLayerTable>(database->layerTableId())->getAt("A", found);
  // If the renamed layer went behind its namesake on its return, the name would lead to the second
  // layer.
  EXPECT_EQ(found, layers[0]);
  EXPECT_EQ(database->cecolor(), pale);
}

TEST_F(Undo, BringsBackAnObjectFromAChainOfItsValues) {
  addEntityIn("add");
  // This entity never enters the drawing. Just its filed values and its class are handed to the
  // undo data, so undo has to make a new object from them.
  TestEntity gone;
  gone.setColorIndex(3);
  KyDbUndoFiler filer;
  gone.dwgOut(&filer);
  const KyDbBlockTableRecordImp& space = *peekAs<KyDbBlockTableRecord>(database->modelSpace())->blockImp();
  undo->InCmdFlag("delete", 0);
  undo->InAllErase(space.entities(), filer.ReleaseData(), gone.isA());
  // A change that belongs to no object must not stop the undo of the deletion recorded before it.
  undo->InEdit({}, Qv::kyutBuildList(1071, 1, 0));  // of no object
  undo->UndoCmd();
  // One entity is from the command above and one is made from the chain. The restored one, with
  // color 3, stands first.
  ASSERT_EQ(space.Count(), 2);
  EXPECT_EQ(KyDbEntity::cast(space.firstEntity()->object)->colorIndex(), 3);
}

TEST_F(Undo, ANewChangeForgetsWhatWasUndone) {
  // Counts how often the drawing reports a change of REDOSTATUS, which is due when redo becomes
  // possible or impossible and not at every step.
  struct Listener : KyDbDatabaseReactor {
    int changes = 0;
    void headerSysVarChanged(const char* name, bool) override { changes += QvStringA(name) == "REDOSTATUS"; }
  } listener;
  database->addReactor(&listener);
  const KyDbObjectId entity = addEntity(*database, new TestEntity);
  const auto paint = [entity](uint16_t color) {
    edit<KyDbEntity>(entity, [color](KyDbEntity& e) { e.setColorIndex(color); });
  };
  const auto color = [entity] { return peekAs<KyDbEntity>(entity)->colorIndex(); };
  const uint16_t kFirst = color();
  undo->InCmdFlag("a", 0);
  paint(1);
  undo->InCmdFlag("b", 0);
  paint(2);
  EXPECT_EQ(listener.changes, 0);
  undo->UndoCmd();
  undo->UndoCmd();
  // Two undos give one report, because redo was already possible after the first.
  EXPECT_EQ(listener.changes, 1);
  // A mark alone is no change, so what was undone can still be redone.
  undo->InCmdFlag("c", 0);
  EXPECT_FALSE(undo->RedoDataIsEmpty());

  // What was redone or undone can change again without a mark.
  undo->RedoCmd();
  EXPECT_EQ(color(), 1);
  // One command is still waiting to be redone, so the status stays as it is.
  EXPECT_EQ(listener.changes, 1);
  // The first real change after an undo drops what was left to redo, which is the second report.
  paint(3);
  EXPECT_TRUE(undo->RedoDataIsEmpty());
  EXPECT_EQ(listener.changes, 2);
  // No mark lies between the redone command and the change after it. Undo takes both back at once,
  // from 3 past 1 to the first color.
  undo->UndoCmd();
  EXPECT_EQ(color(), kFirst);
  EXPECT_FALSE(undo->RedoDataIsEmpty());
  // The same holds right after an undo: the change drops the redo data without a new mark.
  paint(4);
  EXPECT_TRUE(undo->RedoDataIsEmpty());
  database->removeReactor(&listener);
}

TEST_F(Undo, KeepsAHundredCommands) {
  // Makes 101 commands, one more than are kept apart. The oldest mark is dropped but its change
  // stays, so it still takes a step to undo.
  for (int i = 0; i <= 100; ++i) addEntityIn("add");
  int steps = 0;
  for (; !undo->UndoDataIsEmpty(); ++steps) undo->UndoCmd();
  EXPECT_EQ(steps, 101) << "the oldest has lost its mark, not its change";
  for (steps = 0; !undo->RedoDataIsEmpty(); ++steps) undo->RedoCmd();
  EXPECT_EQ(steps, 101);

  // A command that is too large goes with all before it.
  QvUndoData store;
  // The mark is pushed behind the changes of each round. Of 10, 149,000 and 2,000 changes, the
  // last 2,000 and the mark after them are left, which makes 2,001.
  for (const int size : {10, 149'000, 2'000}) {
    for (int i = 0; i < size; ++i) store.push({.kind = QvUndoUnit::kAdded});
    store.push({});
    store.forgetOldest();
  }
  size_t left = 0;
  for (; !store.isEmpty(); ++left) store.takeNewest();
  EXPECT_EQ(left, 2'001);
}

TEST_F(Undo, DeletedObjectsKeepTheirRecordWhileTheyMayComeBack) {
  const KyDbObjectId entity = addEntityIn("add");
  // Keeps hold of the entity's id across deletions, and can tell whether the entity may still
  // return.
  const QvKeptId kept(entity);
  const auto deleteIt = [&] {
    undo->InCmdFlag("delete", 0);
    deleteForGood(entity);
    EXPECT_FALSE(entity.isValid());
  };
  deleteIt();
  undo->UndoCmd();
  // The entity returns under the same id, so references to it hold again.
  EXPECT_EQ(kept.id(), entity);
  undo->RedoCmd();
  EXPECT_FALSE(entity.isValid());
  undo->UndoCmd();
  EXPECT_FALSE(entity.isObjectEraseSataus());
  deleteIt();
  // The undo data could still bring the entity back. Clearing that data ends this, and just then
  // the entity is gone for good.
  EXPECT_FALSE(kept.isGoneForGood());
  undo->Clear();
  EXPECT_TRUE(kept.isGoneForGood());
}

TEST_F(Undo, AppliesChangesThatAClassFiledItself) {
  // Stands for a class that files changes in a form of its own. Undo hands it a filer placed at
  // its values and the class that wrote them, and it has to read exactly as much as it wrote, here
  // one number.
  struct Parts : TestEntity {
    std::vector<int32_t> values;
    Kyad::ErrorStatus applyPartialUndo(KyDbDwgFiler* filer, const KyRxClass* itsClass) override {
      EXPECT_EQ(itsClass, KyDbEntity::desc());
      assertWriteEnabled();
      filer->readLong(&values.emplace_back());
      return Kyad::eOk;
    }
  };
  auto* parts = new Parts;
  const KyDbObjectId id = addEntity(*database, parts);
  undo->InCmdFlag("part", 0);
  const int number = KyDbEntity::desc()->GetFileId();
  // Two changes in one chain, each led by the number of the class: the first brings 8 and the
  // second 9. They are applied in the order they were filed, not backwards.
  undo->InPartialEdit(id, Qv::kyutBuildList(1071, number, 1071, 8, 1071, number, 1071, 9, 0));
  undo->UndoCmd();
  EXPECT_EQ(parts->values, (std::vector<int32_t>{8, 9}));
  EXPECT_FALSE(undo->RedoDataIsEmpty());
}

TEST_F(Undo, Pauses) {
  const KyDbObjectId entity = addEntityIn("add");
  {
    // The two pauses overlap, and recording must not start again before both have ended. The erase
    // made meanwhile leaves no record.
    const QvDisableUndo outer(database.get());
    const CNoRecordUndoManager inner(undo);
    undo->UndoCmd();
    edit<KyDbEntity>(entity, [](KyDbEntity& e) { e.erase(); });
  }
  EXPECT_TRUE(undo->IsRecordUndo());
  // Drops the newest record, so the undo that follows finds no change and leaves nothing to redo.
  undo->PopData();
  undo->UndoCmd();
  EXPECT_TRUE(undo->UndoDataIsEmpty());
  EXPECT_TRUE(undo->RedoDataIsEmpty()) << "nothing was there to be undone";
  { const CNoRecordUndoManager clearing(undo, true); }
  // With recording off, neither the mark nor the entity is kept.
  undo->EnableRecordUndo(false);
  addEntityIn("add");
  EXPECT_TRUE(undo->UndoDataIsEmpty());
}

TEST_F(Undo, CommandsThatStartInADocumentLeaveMarks) {
  QvDocArx document;
  // The document has its own database and recorder, so the one of the fixture isn't used.
  QvUndo& recorder = *document.DataBase()->undoController();
  const auto start = [&document](uint32_t flags) {
    // Reports the start of a command the way the application would. The mark has to come from the
    // document's reactor, as nothing here calls InCmdFlag.
    systemEventReactors().tell(&QvSystemEventReactor::command, document.KyApDoc(),
                               QvCommandEvent{flags, "line"});
    return addEntity(*document.DataBase(), new TestEntity);
  };
  // The third command asks for no mark and so joins the second. One undo takes both away and stops
  // before the first.
  const KyDbObjectId first = start(0), second = start(0), third = start(QvCommandEvent::kNoUndoMark);
  recorder.UndoCmd();
  EXPECT_TRUE(third.isObjectEraseSataus());
  EXPECT_TRUE(second.isObjectEraseSataus());
  EXPECT_FALSE(first.isObjectEraseSataus());
}
