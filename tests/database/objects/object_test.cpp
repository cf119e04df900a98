/*
 * Checks the life of a single object: when it may be changed, whom it tells, what undo records,
 * and how it is copied, cloned and read. Most tests use a TestDrawing, where add() gives an open
 * object and addClosed() the id of a closed one. TestObject carries a value and a reference, which
 * is enough to follow contents and links. The last test covers the iterator over a list of ids.
 */
#include "database/objects/object.h"

#include <gtest/gtest.h>

#include <memory>
#include <stdexcept>
#include <string>

#include "database/drawing/database.h"
#include "database/drawing/guards.h"
#include "database/ids/object_iterator.h"
#include "database/objects/id_mapping.h"
#include "database/test_object.h"
#include "database/values/memory_filer.h"
#include "foundation/scoped.h"

namespace {

// Counts what it is told of itself.
struct Listener : TestObject {
  int closes = 0, changes = 0, erasures = 0, revivals = 0;
  void objectClose(const KyDbObject*) override { ++closes; }
  void modified(const KyDbObject*) override {
    ++changes;
    assertWriteEnabled();  // must not come back here
  }
  // One callback reports both directions, and the flag decides which counter goes up.
  void erased(const KyDbObject*, bool erasing) override { ++(erasing ? erasures : revivals); }
};

}  // namespace

TEST(Object, ChangesNeedAnOpenForWrite) {
  TestDrawing drawing;
  const KyDbObjectId id = drawing.addClosed();
  auto& object = static_cast<TestObject&>(*id.peek());
  // Tries a real change and reports whether it threw. When it is allowed, the value does go up by
  // one.
  const auto isRefused = [&object] {
    try {
      object.setValue(object.value + 1);
      return false;
    } catch (const std::logic_error&) {
      return true;
    }
  };
  EXPECT_TRUE(isRefused());
  {
    // Opening for read does not permit changes either.
    const KyDbObjectPointer<TestObject> reading(id);
    EXPECT_TRUE(isRefused());
  }
  {
    // The guards may be nested, and the end of the inner one must not take away the write access
    // of the outer one.
    const QvIdListDirectWriteObject outer(id);
    { const QvIdListDirectWriteObject inner(id); }
    EXPECT_FALSE(isRefused());
  }
  EXPECT_TRUE(isRefused());
  {
    // Switches off the check itself, so even a closed object can be changed while the guard lives.
    const CDisableAssertWrite anyway;
    EXPECT_FALSE(isRefused());
  }
  const KyDbObjectPointer<TestObject> writing(id, KyDb::kForWrite);
  EXPECT_FALSE(isRefused());
  EXPECT_FALSE(id.record()->has(QvIdRecord::kErased));
  // The change is noted in the id's record, where it can be seen without opening the object.
  EXPECT_TRUE(id.record()->has(QvIdRecord::kModified));
}

TEST(Object, IsToldOfItsChanges) {
  TestDrawing drawing;
  auto* object = new Listener;
  EXPECT_EQ(object->erase(), Kyad::eOk) << "an object in no drawing counts as erased";
  object->setValue(1);
  EXPECT_EQ(object->changes, 1);

  drawing.objects.add(object, nullptr);
  object->setValue(2);
  EXPECT_EQ(object->changes, 2);
  object->erase();
  // Erasing an erased object tells nobody, so one erasure and one revival are counted.
  object->erase();
  object->erase(false);
  EXPECT_EQ(object->erasures, 1);
  EXPECT_EQ(object->revivals, 1);
  object->close();
  // The object is already closed, so the second call is not reported.
  object->close();
  EXPECT_EQ(object->closes, 1);
}

TEST(Object, UndoGetsOneSnapshotForEachMark) {
  struct Recorder : ChangeRecorder {
    std::string told;
    Recorder() : ChangeRecorder(true) {}
    // Starts a new undo step. An object's state is recorded once within each step.
    void nextMark() { ++mark_; }
    void InAdd(KyDbObjectId) override { told += "added "; }
    // Receives the filed values from before the change. Reading them into a fresh object shows
    // which state was saved.
    void edited(KyDbObjectId, QvFiledValues&& values) override {
      KyDbUndoFiler filer(std::move(values));
      TestObject before;
      before.dwgIn(&filer);
      told += std::to_string(before.value) + " ";
    }
  };
  Recorder* recorder = nullptr;
  // The factory must be replaced before the database below is created, since that is when it is
  // called. The database gets the recorder, and the raw pointer merely lets the test look at it.
  const Scoped recorders(coreSeams().makeRecorder, {[&](KyDbDatabase&, bool) {
                           auto made = std::make_unique<Recorder>();
                           recorder = made.get();
                           return made;
                         }});
  KyDbDatabase database;
  // Drops whatever was told while the database set itself up.
  recorder->told.clear();

  KyDbObjectId id;
  auto* object = new TestObject(1);
  database.addKyDbObject(id, object);
  object->setValue(2);
  object->close();
  // Makes two changes in one opening, so edit(3) ends at 4.
  const auto edit = [id](int32_t value) {
    const KyDbObjectPointer<TestObject> opened(id, KyDb::kForWrite);
    opened->setValue(value);
    opened->setValue(value + 1);
  };
  edit(3);
  // The object was added in this same step, so undoing removes it whole and no snapshot is needed.
  EXPECT_EQ(recorder->told, "added ");
  recorder->nextMark();
  edit(5);
  edit(7);
  recorder->nextMark();
  edit(9);
  // In the second step edit(5) saves 4 and edit(7) saves nothing more, leaving 8. In the third,
  // edit(9) saves that 8.
  EXPECT_EQ(recorder->told, "added 4 8 ");
}

TEST(Object, CopiesHaveTheContentsButNoIdentity) {
  TestDrawing drawing;
  TestObject* object = drawing.add(7);
  object->reference = drawing.addClosed();
  object->SegmentedWritingStringxData("app", "text");

  // The clone is in no drawing, so it has to be deleted by its holder.
  const std::unique_ptr<KyDbObject> copy(object->clone());
  ASSERT_TRUE(TestObject::cast(copy.get()));
  EXPECT_EQ(TestObject::cast(copy.get())->value, 7);
  EXPECT_EQ(TestObject::cast(copy.get())->reference, object->reference);
  EXPECT_TRUE(copy->isHaveExData("APP"));
  EXPECT_TRUE(copy->isNewObject());

  // What comes from an object in no drawing must not erase the one that takes it.
  TestObject* other = drawing.add(1);
  EXPECT_EQ(other->copyFrom(copy.get()), Kyad::eOk);
  EXPECT_EQ(other->value, 7);
  EXPECT_FALSE(other->isErased());
  // Between objects of a drawing the erased state is copied along with the contents.
  object->erase();
  EXPECT_EQ(other->copyFrom(object), Kyad::eOk);
  EXPECT_TRUE(other->isErased());
  EXPECT_EQ(other->copyFrom(nullptr), Kyad::eInvalidInput);
  // The source must be of a fitting class, and being some object is not enough.
  const KyRxObject noObject;
  EXPECT_EQ(other->copyFrom(&noObject), Kyad::eInvalidInput);
}

TEST(Object, DeepClonesFollowReferencesOfAnyDepth) {
  TestDrawing drawing;
  // Long enough that a clone calling itself for each reference would need 100,000 nested calls and
  // could exhaust the stack.
  constexpr int kCount = 100'000;
  KyDbObjectId last, first;
  for (int i = 0; i < kCount; ++i) {
    TestObject* object = drawing.add(i);
    // Each object refers to the one made before it, so cloning the last one reaches all the
    // others.
    object->reference = last;
    object->close();
    last = object->objectId();
    if (i == 0) first = last;
  }
  // Closes the chain into a ring, so cloning must also notice objects it has already met.
  static_cast<TestObject*>(first.peek())->reference = last;

  KyDbCloneIdMapping mapping{KyDbCloneContext()};
  KyDbObject* copy = nullptr;
  EXPECT_EQ(last.peek()->deepClone(copy, mapping), Kyad::eOk);
  ASSERT_TRUE(TestObject::cast(copy));
  EXPECT_EQ(TestObject::cast(copy)->value, kCount - 1);
  // One entry for each object shows that the ring was walked exactly once.
  EXPECT_EQ(mapping.entries().size(), size_t{kCount});
  EXPECT_EQ(last.peek()->deepClone(copy, mapping), Kyad::eAlreadyCloned);
  // The failed call also clears the output, which still pointed to the first copy.
  EXPECT_FALSE(copy);
}

TEST(Object, FieldsOfLaterVersionsArePassedOver) {
  QvFileRelpaceIdFilter filer(KyDb::kCurrentEntityFileVersion);
  // Each unknown field is its length followed by that many bytes, and a length of 0 ends the list.
  // The reader must skip 5 and 31 bytes to find the 42 behind them.
  for (const uint8_t length : {5, 31, 0}) {
    filer.writeUInt8(length);
    for (int i = 0; i < length; ++i) filer.writeUInt8(200);
  }
  filer.writeLong(42);
  filer.seek(0, 0);
  TestObject object;
  object.dwgIn(&filer);
  EXPECT_EQ(object.value, 42);

  QvFileRelpaceIdFilter endless(KyDb::kCurrentEntityFileVersion);
  // Read as fields, these are 500 pairs of length 1 and one byte, with no 0 to end them. Reading
  // has to stop when the data runs out.
  for (int i = 0; i < 1000; ++i) endless.writeUInt8(1);
  endless.seek(0, 0);
  EXPECT_EQ(object.dwgIn(&endless), Kyad::eOk);
}

TEST(Object, OwnersInACircleHaveNoDrawing) {
  TestDrawing drawing;
  TestObject* a = drawing.add();
  TestObject* b = drawing.add();
  a->setOwnerId(b->objectId());
  b->setOwnerId(a->objectId());
  // Setting the same owner again, with the circle already closed, must return and not follow the
  // owners forever.
  EXPECT_EQ(a->setOwnerId(b->objectId()), Kyad::eOk);
  // The drawing is looked for through the owners, and a circle leads to none.
  EXPECT_FALSE(a->database());
  EXPECT_EQ(a->ownerId(), b->objectId());
}

TEST(ObjectIterator, StepsBothWaysAndPassesOverErasedOnes) {
  TestDrawing drawing;
  const KyDbObjectId first = drawing.addClosed(), second = drawing.addClosed(), last = drawing.addClosed();
  second.record()->set(QvIdRecord::kErased, true);
  KyDbObjectIterator ids({first, second, last});
  // The first argument asks for steps backwards and the second for passing over erased ids.
  // Starting at first, this goes forward over the erased second to last.
  ids.step(false, true);
  EXPECT_EQ(ids.objectId(), last);
  ids.step(false, true);
  EXPECT_TRUE(ids.done());
  // Starts at the far end, from where one step back without passing over anything gives the erased
  // second.
  ids.start(true);
  ids.step(true);
  EXPECT_EQ(ids.objectId(), second);
  // A null id leaves the position as it was, whereas an id that is not in the list, as further
  // below, ends the iteration.
  ids.setPosition(KyDbObjectId());
  EXPECT_EQ(ids.objectId(), second);
  ids.setPosition(first);
  ids.step(true, true);
  EXPECT_TRUE(ids.done());
  // Places outside the list give a null id, on either side.
  EXPECT_TRUE(ids.at(3).isNull() && ids.at(-1).isNull());
  ids.setPosition(drawing.addClosed());
  EXPECT_TRUE(ids.done());
}
