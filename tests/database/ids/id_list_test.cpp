/*
 * Checks the life of object ids: what an id leads to while its object is open, erased, deleted or
 * restored, and which records are used again afterwards. An id is a 64-bit word that leads to a
 * record, and the record leads to the object. Plain ids, kept ids, index numbers and two-part
 * names are compared, since they differ in what they reach once a record has a new user. Loose
 * ids, made without an object, are tested apart from those of a drawing.
 */
#include "database/ids/id_list.h"

#include <gtest/gtest.h>

#include <vector>

#include "database/drawing/database.h"
#include "database/ids/handle_table.h"
#include "database/ids/id_index_table.h"
#include "database/test_object.h"

namespace {

// An object pointer must come back exactly when the status is eOk. The object is left open, so a
// caller that needs it closed must do that itself.
Kyad::ErrorStatus open(KyDbObjectId id, KyDb::OpenMode mode, bool openErased = false) {
  KyDbObject* object = nullptr;
  const Kyad::ErrorStatus status = Qv::kydbOpenKyDbObject(object, id, mode, openErased);
  EXPECT_EQ(object != nullptr, status == Kyad::eOk);
  return status;
}

KyDbObjectId idOf(uint64_t word) {
  KyDbObjectId id;
  id.setFromOldId(word);
  return id;
}

}  // namespace

TEST(ObjectId, WordsFromAnywhereReachNothing) {
  TestDrawing drawing;
  const uint64_t word = drawing.addClosed().asOldId();
  const uint64_t end = QvIdRange::begin + QvIdRange::count * QvIdRange::kRecordSize;
  // Besides zero and all ones, these are words next to a real id, both ends of the record range, a
  // place behind it and the address of an unrelated object. Any of them must be answered without
  // following it as a pointer.
  for (const uint64_t wrong :
       {uint64_t{0}, uint64_t{1}, word + 1, word + 8, word - 8, QvIdRange::begin, end,
        end + QvIdRange::kRecordSize, reinterpret_cast<uint64_t>(&drawing), ~uint64_t{0}}) {
    const KyDbObjectId id = idOf(wrong);
    EXPECT_FALSE(id.isValid()) << wrong;
    EXPECT_TRUE(id.isObjectEraseSataus()) << wrong;
    EXPECT_FALSE(id.peek()) << wrong;
    EXPECT_EQ(open(id, KyDb::kForWrite, true), Kyad::eNoObject) << wrong;
    EXPECT_FALSE(QvIdListInternal::IsValidId(wrong)) << wrong;
    // Freeing a wrong word must change nothing. The check after the loop shows that the real id
    // has survived every attempt.
    QvIdListInternal::FreeObjectId(wrong);
  }
  EXPECT_TRUE(QvIdListInternal::IsValidId(word));
}

TEST(ObjectId, OpensAreNotCounted) {
  TestDrawing drawing;
  const KyDbObjectId id = drawing.addClosed();
  EXPECT_EQ(open(id, KyDb::kForRead), Kyad::eOk);
  EXPECT_EQ(open(id, KyDb::kForRead), Kyad::eOk);
  // One close ends both opens for read, as no count is kept.
  EXPECT_EQ(id.peek()->close(), Kyad::eOk);
  EXPECT_TRUE(id.peek()->isClose());

  EXPECT_EQ(open(id, KyDb::kForRead), Kyad::eOk);
  EXPECT_EQ(id.peek()->upgradeOpen(), Kyad::eOk);
  EXPECT_EQ(id.peek()->upgradeOpen(), Kyad::eOpenForWrite);
  EXPECT_EQ(open(id, KyDb::kForRead), Kyad::eOpenForWrite);
  EXPECT_EQ(open(id, KyDb::kForWrite), Kyad::eOpenForWrite);
  // Closing a direct read must not end the open for write that was there before it.
  KyDbDirectRead(id).Close();
  EXPECT_TRUE(id.peek()->isWriteEnabled());

  EXPECT_EQ(id.peek()->erase(), Kyad::eOk);
  id.peek()->close();
  // The erased state outlasts the close. Only an open that accepts erased objects gets through,
  // and that is the way to take the erasure back.
  EXPECT_EQ(open(id, KyDb::kForRead), Kyad::eErased);
  EXPECT_EQ(id.peek()->upgradeOpen(), Kyad::eErased);
  EXPECT_EQ(open(id, static_cast<KyDb::OpenMode>(2), true), Kyad::eInvalidInput);
  EXPECT_EQ(open(id, KyDb::kForWrite, true), Kyad::eOk);
  EXPECT_EQ(id.peek()->erase(false), Kyad::eOk);
  id.peek()->close();
  EXPECT_EQ(open(id, KyDb::kForRead), Kyad::eOk);
}

// Groups, selections and copies order objects by id, so the order must not depend on what the process did
// before.
TEST(IdList, IdsRiseInTheOrderOfCreationWhateverIsFree) {
  TestDrawing other;
  {
    TestDrawing gone;
    // Two objects in three go to the drawing that ends, 133 of 200, so the 100 objects made later
    // fit into records that are free and the range need not grow.
    for (int i = 0; i < 200; ++i) (i % 3 ? gone : other).addClosed();
  }
  const uint64_t peak = QvIdRange::count;
  TestDrawing drawing;
  KyDbObjectId last;
  for (int i = 0; i < 100; ++i) {
    const KyDbObjectId id = drawing.addClosed();
    EXPECT_GT(id, last);
    last = id;
  }
  EXPECT_EQ(QvIdRange::count, peak) << "records of the drawing that is gone are used again";
}

TEST(IdList, WhatIsKeptOfObjectsThatAreGoneLeadsNowhere) {
  // Holds one object in four forms: the plain id, the kept id, the index number and the two-part
  // name.
  struct Kept {
    KyDbObjectId id;
    QvKeptId kept;
    int32_t index;
    int32_t name[2];
  };
  std::vector<Kept> all;
  for (int round = 0; round < 2000; ++round) {
    TestDrawing drawing;
    for (int i = 0; i < 20; ++i) {
      const KyDbObjectId id = drawing.addClosed(i);
      Kept kept{id, QvKeptId(id), id.peek()->getIndexId(), {}};
      Qv::kydbGetAdsName(kept.name, id);
      // Keeps one object a round, each time at the next position: the first in round 0, the second
      // in round 1, and the first again in round 20. All 2000 objects are gone when the loop ends.
      if (i == round % 20) all.push_back(kept);
      KyDbObjectId found;
      Qv::kydbGetObjectId(found, kept.name);
      ASSERT_EQ(found, id);
      ASSERT_EQ(KyDbIdIndexTable::getInstance().findObjectId(kept.index), id);
    }
  }
  // New objects may now sit in the old records, so a stale reference that checked only whether a
  // record is busy would find the wrong object.
  TestDrawing drawing;
  for (int i = 0; i < 100; ++i) drawing.addClosed();
  for (const Kept& kept : all) {
    EXPECT_TRUE(kept.kept.id().isNull());
    EXPECT_TRUE(KyDbIdIndexTable::getInstance().findObjectId(kept.index).isNull());
    KyDbObjectId found;
    Qv::kydbGetObjectId(found, kept.name);
    EXPECT_TRUE(found.isNull());
    // A plain id may lead to a new object, but never to memory that is none.
    const KyDbObject* object = kept.id.peek();
    EXPECT_TRUE(!object || object->objectId() == kept.id);
  }
}

TEST(IdList, AnObjectDeletedAtItsCloseKeepsItsRecordBusyUntilTheDrawingEnds) {
  TestDrawing drawing;
  const KyDbObjectId id = drawing.addClosed();
  const QvKeptId kept(id);
  // Deletion at close needs three things together: the object is erased, its record is marked
  // kCleared, and a list is passed to close. The first two calls each lack one of them, so the id
  // stays valid.
  const auto eraseAndClose = [&](QvIdList* list) {
    ASSERT_EQ(open(id, KyDb::kForWrite, true), Kyad::eOk);
    id.peek()->erase();
    id.peek()->imp()->close(list);
  };
  eraseAndClose(&drawing.objects);
  ASSERT_TRUE(id.isValid()) << "erased, but not cleared";
  id.record()->set(QvIdRecord::kCleared, true);
  eraseAndClose(nullptr);
  ASSERT_TRUE(id.isValid()) << "cleared, but nobody asked to delete it";
  eraseAndClose(&drawing.objects);

  EXPECT_FALSE(id.isValid());
  EXPECT_TRUE(id.isObjectEraseSataus());
  EXPECT_TRUE(kept.isGoneForGood());
  TestDrawing other;
  // The object is gone, but its record is given neither to this drawing nor to another one while
  // the drawing lives.
  for (int i = 0; i < 100; ++i) {
    EXPECT_NE(drawing.addClosed(), id);
    EXPECT_NE(other.addClosed(), id);
  }
}

TEST(IdList, ARecordKeptForUndoTakesItsObjectBack) {
  TestDrawing drawing;
  const KyDbObjectId id = drawing.addClosed(1);
  const QvKeptId kept(id);
  QvIdRecord* record = id.record();
  // Destroying deletes the object and leaves its record in the list. The kept id therefore reads
  // as null but is not gone for good, and it works again once restore puts another object into the
  // record.
  drawing.objects.destroy(record);
  EXPECT_TRUE(kept.id().isNull());
  EXPECT_FALSE(kept.isGoneForGood());

  auto* object = new TestObject(2);
  drawing.objects.restore(record, object, nullptr, {});
  object->close();
  EXPECT_EQ(kept.id(), id);
  EXPECT_EQ(id.peek(), object);
  EXPECT_EQ(drawing.objects.first(), record);
}

TEST(IdList, DestructorsFindLiveObjectsOrNone) {
  // Looks up other objects from its destructor, which runs while the drawing is being torn down.
  struct Follower : TestObject {
    KyDbObjectId followed[2];
    int* seen;
    ~Follower() override {
      for (const KyDbObjectId id : followed) {
        if (const KyDbObject* object = id.peek()) *seen += static_cast<const TestObject*>(object)->value;
      }
      // The object's own id must already lead nowhere here. If it did not, the large negative
      // value would spoil the sum.
      if (objectId().peek()) *seen = -1000;
    }
  };
  int seen = 0;
  {
    TestDrawing drawing;
    const KyDbObjectId older = drawing.addClosed(1);
    auto* follower = new Follower;
    drawing.objects.add(follower, nullptr);
    const KyDbObjectId newer = drawing.addClosed(10);
    follower->followed[0] = older;
    follower->followed[1] = newer;
    follower->seen = &seen;
  }
  // Only the older object adds its 1. The newer one, worth 10, is deleted before the follower, so
  // its id gives null instead of a dangling pointer.
  EXPECT_EQ(seen, 1);
}

TEST(IdList, AnObjectIsAddedOnce) {
  TestDrawing drawing;
  EXPECT_EQ(drawing.objects.add(nullptr, nullptr), Kyad::eInvalidInput);
  TestObject* object = drawing.add();
  const KyDbObjectId id = object->objectId();
  // A second add is refused and must not give the object another id, which would leave two records
  // for one object.
  EXPECT_EQ(drawing.objects.add(object, nullptr), Kyad::eInvalidInput);
  EXPECT_EQ(object->objectId(), id);
}

TEST(LooseIds, TheLastOneFreedComesFirstAndOnlyOnce) {
  const uint64_t first = QvIdListInternal::NewObjectId();
  const uint64_t second = QvIdListInternal::NewObjectId();
  const QvKeptId kept(idOf(second));
  QvIdListInternal::FreeObjectId(first);
  QvIdListInternal::FreeObjectId(second);
  // The repeated call must be ignored. Otherwise the same word would be handed out twice below.
  QvIdListInternal::FreeObjectId(second);
  TestDrawing drawing;
  const KyDbObjectId listed = drawing.addClosed();
  EXPECT_NE(listed.asOldId(), first);
  EXPECT_NE(listed.asOldId(), second);
  // An id that belongs to a drawing cannot be freed this way, and its object stays reachable.
  QvIdListInternal::FreeObjectId(listed.asOldId());
  EXPECT_TRUE(listed.isValid());

  // Freed words come back in reverse order, second before first. Once second is in use again, the
  // id kept from its earlier use is gone for good.
  EXPECT_EQ(QvIdListInternal::NewObjectId(), second);
  EXPECT_TRUE(kept.isGoneForGood());
  EXPECT_EQ(QvIdListInternal::NewObjectId(), first);
  const uint64_t third = QvIdListInternal::NewObjectId();
  EXPECT_TRUE(third != first && third != second);
  for (const uint64_t word : {first, second, third}) QvIdListInternal::FreeObjectId(word);
}

TEST(LooseIds, AnObjectMovesToAnIdThatWasMadeBefore) {
  KyDbDatabase database;
  const uint64_t word = QvIdListInternal::NewObjectId();
  KyDbObjectId older, id, newer;
  for (KyDbObjectId* added : {&older, &id, &newer}) {
    auto* object = new TestObject;
    ASSERT_EQ(database.addKyDbObject(*added, object), Kyad::eOk);
    object->close();
  }
  const KyDbObjectId before = id;
  KyDbObject* object = id.peek();
  // Refused are zero, a word that is not the start of a record, and the id of another object.
  // Giving an object the id it already has succeeds and changes nothing.
  for (const uint64_t refused : {uint64_t{0}, word + 8, older.asOldId()}) {
    EXPECT_FALSE(QvIdListInternal::ReplaceIdValue(id, refused)) << refused;
  }
  EXPECT_TRUE(QvIdListInternal::ReplaceIdValue(id, id.asOldId()));
  EXPECT_EQ(id, before);

  EXPECT_TRUE(QvIdListInternal::ReplaceIdValue(id, word));
  EXPECT_EQ(id.asOldId(), word);
  EXPECT_EQ(id.peek(), object);
  EXPECT_EQ(object->objectId(), id);
  // Everything that refers to the object must follow the move: the object itself, the index table,
  // the handle table and the list. The list runs from newest to oldest, so the new record must
  // stand between newer and older, as the old one did.
  EXPECT_EQ(KyDbIdIndexTable::getInstance().findObjectId(object->getIndexId()), id);
  EXPECT_EQ(database.GetInteriorData()->getHandleTable()->findObjectId(object->imp()->handle()), id);
  EXPECT_EQ(newer.record()->next, id.record());
  EXPECT_EQ(id.record()->next, older.record());
  EXPECT_FALSE(before.isValid());
  EXPECT_FALSE(QvIdListInternal::ReplaceIdValue(older, word)) << "taken";
}

TEST(IdIndexTable, AnIndexIsTakenOnceItIsSet) {
  TestDrawing drawing;
  const KyDbObjectId first = drawing.addClosed(), second = drawing.addClosed();
  KyDbIdIndexTable table;
  EXPECT_EQ(table.allocIndex(), 2);
  // Allocating only proposes a number. Nothing is entered until setIndex, which refuses 0 and any
  // number in use. Later proposals go on above the largest number set, here 9000.
  EXPECT_TRUE(table.findObjectId(2).isNull());
  EXPECT_FALSE(table.setIndex(0, first));
  EXPECT_TRUE(table.setIndex(9000, first));
  EXPECT_FALSE(table.setIndex(9000, second));
  EXPECT_EQ(table.findObjectId(9000), first);
  EXPECT_EQ(table.allocIndex(), 9001);
}
