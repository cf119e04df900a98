/*
 * Checks how a drawing database notifies its reactors, lends out its current layer, answers group
 * lookups and gives handles and owners to new objects. Each test builds its own database, so no
 * settings or handles carry over between them. Listener turns the notifications into one string,
 * which lets a test compare their order as well as their number.
 */
#include "database/drawing/database.h"

#include <gtest/gtest.h>

#include <string>

#include "database/drawing/guards.h"
#include "database/objects/dictionary.h"
#include "database/objects/group.h"
#include "database/tables/layer_record.h"
#include "database/test_entity.h"

namespace {

// Writes "<" before a change and ">" after it. It registers itself and unregisters on destruction,
// so it must be declared after the database it listens to.
struct Listener : KyDbDatabaseReactor {
  explicit Listener(KyDbDatabase& database) : database(database) { database.addReactor(this); }
  ~Listener() override { database.removeReactor(this); }
  void headerSysVarWillChange(const char* name) override { heard += std::string("<") + name; }
  void headerSysVarChanged(const char* name, bool) override { heard += std::string(">") + name; }
  void databaseReInit() override { heard += "new"; }

  KyDbDatabase& database;
  std::string heard;
};

}  // namespace

// The settings differ in whether an old value counts as a change.
TEST(Database, TellsReactorsOfItsSettings) {
  KyDbDatabase database;
  Listener listener(database);
  // The constructor has registered it already. The single "<CLAYER>CLAYER" below shows that a
  // second registration must not double the calls.
  database.addReactor(&listener);
  // The setter runs while the argument is evaluated, so the body collects exactly what that call
  // caused and empties the string for the next one.
  const auto hear = [&listener](Kyad::ErrorStatus) { return std::exchange(listener.heard, {}); };
  EXPECT_EQ(hear(database.setClayer(database.clayer())), "<CLAYER>CLAYER");
  // A null layer id is turned away before any reactor is told.
  EXPECT_EQ(hear(database.setClayer({})), "");
  EXPECT_EQ(hear(database.setTextstyle(database.textstyle())), "<TEXTSTYLE>TEXTSTYLE");
  EXPECT_EQ(hear(database.setCeltype(database.celtype())), "");
  EXPECT_EQ(hear(database.setCecolor(database.cecolor())), "");
  EXPECT_EQ(hear(database.setInsbase({1, 2, 3})), "");
  EXPECT_EQ(hear(database.setUseri(1, -5)), "<USERI1>USERI1");
  EXPECT_EQ(database.useri(1), -5);
  database.setUsers(4, "text");
  EXPECT_EQ(database.users(4), "text");
  EXPECT_EQ(database.userr(4), 0);
  // An index past the five user reals reads as 0 instead of failing.
  EXPECT_EQ(database.userr(6), 0);
  listener.heard.clear();
  // Resetting USERI1 to 0 is not announced as a variable change; "new" stands for the whole reset.
  database.ReInit();
  EXPECT_EQ(listener.heard, "new");
  EXPECT_EQ(database.useri(1), 0);
}

TEST(Database, HasAnotherLayerForAWhile) {
  KyDbDatabase database;
  const KyDbObjectId zero = database.clayer(), layer = addRecord<KyDbLayerTableRecord>(database, "other");
  {
    const QvTmpSetCurrentLayer other(layer, &database);
    // The entity is given no layer of its own, so it shows which layer was current when it was
    // added.
    EXPECT_EQ(peekAs<KyDbEntity>(addEntity(database, new TestEntity))->layerId(), layer);
  }
  EXPECT_EQ(database.clayer(), zero);
  // No database is passed here; the guard merely has to survive being made and destroyed.
  const QvTmpSetCurrentLayer nothing(layer);
}

TEST(Database, FindsAllThatIsGroupedWithAnEntity) {
  KyDbDatabase database;
  const auto add = [&database] { return addEntity(database, new TestEntity); };
  const KyDbObjectId a = add(), b = add(), c = add(), alone = add();
  const auto group = [&database](const char* name, bool selectable,
                                 std::initializer_list<KyDbObjectId> members) {
    KyDbDictionary* groups = nullptr;
    EXPECT_EQ(database.getGroupDictionary(groups, KyDb::kForWrite), Kyad::eOk);
    auto* group = new KyDbGroup(name, selectable);
    KyDbObjectId id;
    groups->setAt(name, group, id);
    for (KyDbObjectId member : members) group->append(member);
    group->close();
    groups->close();
  };
  group("one", true, {a, b});
  group("two", false, {a, c});

  std::set<KyDbObjectId> ids;
  std::set<QvStringA> names;
  EXPECT_FALSE(database.getEntitiesInTheGroup(alone, ids, names, false));
  // The last argument limits the search to selectable groups. With true, a finds just "one" and so
  // {a, b}; with false, "two" counts as well and brings in c.
  EXPECT_TRUE(database.getEntitiesInTheGroup(a, ids, names, true));
  EXPECT_EQ(ids, std::set({a, b}));
  EXPECT_EQ(names, std::set<QvStringA>({"one"}));
  EXPECT_TRUE(database.getEntitiesInTheGroup(a, ids, names, false));
  EXPECT_EQ(ids, std::set({a, b, c}));
}

TEST(Database, TellsWhichHandleAnObjectGot) {
  KyDbDatabase database;
  for (const uint64_t expected : {5000, 5001}) {
    // The handle goes in as a wish and comes back as the one granted. Both rounds ask for 5000,
    // and the second gets 5001 because the first object holds it.
    KyDbHandle handle(uint64_t{5000});
    KyDbObjectId id, found;
    EXPECT_EQ(database.GetInteriorData()->addKyDbObject(id, new TestEntity, &handle), Kyad::eOk);
    EXPECT_EQ(handle.value(), expected);
    database.getAcDbObjectId(found, false, handle);
    EXPECT_EQ(found, id);
  }
}

TEST(Database, AddsAnObjectOnce) {
  KyDbDatabase database, other;
  auto* entity = new TestEntity;
  KyDbObjectId id;
  EXPECT_EQ(database.addKyDbObject(id, nullptr), Kyad::eInvalidInput);
  EXPECT_EQ(database.addKyDbObject(id, entity), Kyad::eOk);
  EXPECT_TRUE(entity->isWriteEnabled());
  EXPECT_EQ(entity->ownerId(), database.objectId());
  // A second database must refuse an entity that already has one, and leave its database and the
  // caller's id as they were.
  EXPECT_EQ(other.addKyDbObject(id, entity), Kyad::eInvalidInput);
  EXPECT_EQ(entity->database(), &database);
  EXPECT_EQ(id, entity->objectId());
}
