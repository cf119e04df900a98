/*
 * Checks the two kinds of mapping that cloning works with. KyDbCloneIdMapping records which copy
 * stands for which source and rewrites the references inside copies. It clears those that would
 * lead back to the source drawing, and it owns copies that reached no drawing. KyDbIdMapping is a
 * plain sorted list of pairs with flags, which is looked up, changed and iterated by key.
 */
#include "database/objects/id_mapping.h"

#include <gtest/gtest.h>

#include <vector>

#include "database/test_object.h"

namespace {

// Makes an id from a bare number with no object behind it, so it may be compared but not opened.
KyDbObjectId idOf(uint64_t word) {
  KyDbObjectId id;
  id.setFromOldId(word);
  return id;
}

// The cast is unchecked, so the id must belong to a live TestObject.
KyDbObjectId referenceOf(KyDbObjectId id) { return static_cast<TestObject*>(id.peek())->reference; }

TEST(CloneIdMapping, CopiesReferToCopies) {
  TestDrawing drawing;
  const KyDbObjectId source = drawing.addClosed(), copy = drawing.addClosed(), dropped = drawing.addClosed();
  KyDbCloneIdMapping mapping{KyDbCloneContext()};
  mapping.add({source, copy, {}});
  mapping.add({source, {}, {}});  // the first entry stays
  // An entry without a copy means that references to its source are cleared.
  mapping.add({dropped, {}, {}});

  // A mapped source becomes its copy, a dropped one becomes null, and an id that is no key stays
  // as it is.
  const struct {
    KyDbObjectId before, after;
    bool changes;
  } cases[] = {{source, copy, true}, {dropped, {}, true}, {copy, copy, false}, {{}, {}, false}};
  for (const auto& row : cases) {
    TestObject* object = drawing.add(7);
    object->reference = row.before;
    object->close();
    // Works on a closed object, returns whether a reference changed, and leaves the object closed
    // with its other values intact.
    EXPECT_EQ(mapping.translate(object->objectId()), row.changes);
    EXPECT_EQ(object->reference, row.after);
    EXPECT_EQ(object->value, 7);
    EXPECT_TRUE(object->isClose());
  }
  EXPECT_FALSE(mapping.translate({}));
}

TEST(CloneIdMapping, NoReferenceLeadsBackToTheSourceDrawing) {
  // Only compared, never looked into.
  alignas(8) char places[2][8];
  auto* const source = reinterpret_cast<KyDbDatabase*>(places[0]);
  auto* const destination = reinterpret_cast<KyDbDatabase*>(places[1]);
  TestDrawing drawing;
  const KyDbObjectId foreign = drawing.addClosed(), own = drawing.addClosed(), erased = drawing.addClosed();
  KyDbObjectPointer<KyDbObject>(erased, KyDb::kForWrite)->erase();
  const KyDbObjectId first = drawing.addClosed();
  // The objects really live in one test drawing. Setting the database pointer by hand makes them
  // look as if they came from two.
  foreign.peek()->imp()->SetDatabase(source);
  erased.peek()->imp()->SetDatabase(source);
  own.peek()->imp()->SetDatabase(destination);

  // The mapping has no entries, so the decision rests on the drawing that the referenced object
  // belongs to.
  const KyDbCloneIdMapping mapping({destination, source, KyDb::kWblockClone});
  for (KyDbObjectId id : {foreign, erased, own}) {
    static_cast<TestObject*>(first.peek())->reference = id;
    // The references to foreign and erased are cleared, even though the latter's object is erased,
    // while own is kept.
    EXPECT_EQ(mapping.translate(first), id != own);
    EXPECT_EQ(referenceOf(first), id == own ? own : KyDbObjectId());
  }
  // The made-up pointers are taken back before the drawing is destroyed, because there is no
  // database behind them to follow.
  for (KyDbObjectId id : {foreign, erased, own}) id.peek()->imp()->SetDatabase(nullptr);
}

TEST(CloneIdMapping, DeletesCopiesThatReachedNoDrawing) {
  TestDrawing drawing;
  const KyDbObjectId source = drawing.addClosed();
  KyDbObject* lost = nullptr;
  // Declared after the drawing, so the mapping is destroyed first and deletes the lost copy while
  // its source still exists.
  KyDbCloneIdMapping mapping{KyDbCloneContext()};
  source.peek()->deepClone(lost, mapping);
  EXPECT_TRUE(lost->isNewObject());  // a leak would be reported
}

TEST(IdMapping, KeepsPairsInOrderOfTheirKeys) {
  KyDbIdMapping mapping;
  for (uint64_t key : {3, 1, 2}) {
    EXPECT_EQ(mapping.assign({idOf(key), idOf(key * 10), false, true, false}), Kyad::eOk);
  }
  // A key that is already present is refused, and its pair keeps the value 30.
  EXPECT_EQ(mapping.assign({idOf(3), idOf(99), true, true, true}), Kyad::eInvalidInput);
  EXPECT_EQ(mapping.getValue(idOf(3)), idOf(30));

  KyDbIdPair pair;
  // A new pair starts with all flags set, so the cleared one below shows that compute() fills in
  // the flags as well as the value.
  EXPECT_TRUE(pair.isCloned() && pair.isPrimary() && pair.isOwnerXlated());
  pair.setKey(idOf(2));
  EXPECT_TRUE(mapping.compute(pair));
  EXPECT_EQ(pair.value(), idOf(20));
  EXPECT_FALSE(pair.isCloned());
  pair.setValue(idOf(21));
  EXPECT_TRUE(mapping.change(pair));
  EXPECT_TRUE(mapping.del(idOf(1)));
  EXPECT_FALSE(mapping.del(idOf(1)));
  pair.setKey(idOf(1));
  // The key was deleted just above, and change() does not add it again.
  EXPECT_FALSE(mapping.change(pair));
  EXPECT_FALSE(mapping.compute(pair));

  std::vector<uint64_t> values;
  for (KyDbIdMappingIter each(mapping); !each.done(); each.next()) {
    EXPECT_TRUE(each.getMap(pair));
    values.push_back(pair.value().asOldId());
  }
  // Key 1 is gone, key 2 was changed from 20 to 21, and key 3 still has 30, although it was
  // assigned first.
  EXPECT_EQ(values, (std::vector<uint64_t>{21, 30}));
  EXPECT_FALSE(KyDbIdMappingIter(KyDbIdMapping()).getMap(pair));
}

}  // namespace
