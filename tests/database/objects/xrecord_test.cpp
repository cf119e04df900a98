/*
 * These tests follow an xrecord's values, a resbuf chain, through undo, cloning and the copying of
 * extension dictionaries. Two small helpers write and read a single number, which stands for the
 * whole chain. The copying is tried both on dictionaries placed by hand in one drawing and between
 * the model spaces of two databases.
 */
#include "database/objects/xrecord.h"

#include <gtest/gtest.h>

#include "database/drawing/database.h"
#include "database/objects/dictionary.h"
#include "database/test_object.h"

namespace {

void setNumber(KyDbXrecord& record, int32_t number) {
  record.setFromRbChain(*QvResbufChain(Qv::kyutBuildList(90, number, 0)));
}

// 0 for an empty record.
int32_t numberIn(const KyDbXrecord& record) {
  // An empty record also answers eOk and leaves the chain null, so the status alone does not tell
  // whether there are values.
  resbuf* chain = nullptr;
  EXPECT_EQ(record.rbChain(&chain), Kyad::eOk);
  const QvResbufChain copy(chain);
  return copy ? copy->value.longValue : 0;
}

}  // namespace

TEST(Xrecord, ValuesTravelInUndoAlone) {
  KyDbXrecord record;
  EXPECT_EQ(numberIn(record), 0);
  setNumber(record, 7);
  // Handing a record its own chain, through either setter, must not lose the values, as would
  // happen if the old chain were freed before the new one was taken.
  record.SetInnerData(const_cast<resbuf*>(record.GetInnerData()));
  record.setFromRbChain(*record.GetInnerData());
  EXPECT_EQ(numberIn(record), 7);
  // A clone comes out empty, while the undo below does bring values back.
  const std::unique_ptr<KyDbObject> copy(record.clone());
  EXPECT_EQ(numberIn(static_cast<KyDbXrecord&>(*copy)), 0);

  changeAndUndo(record, [&record] { record.SetInnerData(nullptr); });
  EXPECT_EQ(numberIn(record), 7);
  // The opposite direction: undoing the first values leaves a null chain again.
  KyDbXrecord empty;
  changeAndUndo(empty, [&empty] { setNumber(empty, 7); });
  EXPECT_FALSE(empty.GetInnerData());
}

TEST(ExtensionDictionary, CopiedValuesReviveErasedOnes) {
  TestDrawing drawing;
  // The object joins the drawing first, because the dictionary entry needs its id.
  const auto add = [&drawing](KyDbDictionary& dictionary, const char* key, auto* object) {
    drawing.objects.add(object, nullptr);
    dictionary.getDictionaryImp()->add(key, object->objectId());
    return object;
  };
  auto &source = *new KyDbDictionary, &target = *new KyDbDictionary;
  drawing.objects.add(&source, nullptr);
  drawing.objects.add(&target, nullptr);
  // The keys differ in case and still have to meet, or the 7 would never reach the record under
  // INNER.
  auto *inner = add(source, "inner", new KyDbDictionary),
       *innerCopy = add(target, "INNER", new KyDbDictionary);
  auto* original = add(*inner, "number", new KyDbXrecord);
  setNumber(*original, 7);
  original->close();
  inner->close();
  auto* copy = add(*innerCopy, "number", new KyDbXrecord);
  auto* kept = add(*innerCopy, "kept", new KyDbXrecord);
  setNumber(*kept, 1);
  // One key with an xrecord on one side and a dictionary on the other. The copying still succeeds
  // as a whole.
  add(source, "mismatch", new KyDbXrecord)->close();
  add(target, "mismatch", new KyDbDictionary)->close();
  // The entry stays in the dictionary while its record is erased, so copying has to revive this
  // record and fill it.
  copy->erase();
  copy->close();
  innerCopy->close();

  EXPECT_TRUE(Qv::copyExtensionDictionaryFun(&source, &target));
  EXPECT_FALSE(copy->isErased());
  EXPECT_EQ(numberIn(*copy), 7);
  // A record without a counterpart in the source keeps its value.
  EXPECT_EQ(numberIn(*kept), 1);
  EXPECT_TRUE(innerCopy->isClose());
  EXPECT_FALSE(Qv::copyExtensionDictionaryFun(nullptr, &target));

  auto* part = add(target, "part", new KyDbDictionary);
  // The target is copied into a dictionary that is one of its own entries. Taking that entry along
  // would put the dictionary inside itself.
  EXPECT_TRUE(Qv::copyExtensionDictionaryFun(&target, part));
  EXPECT_FALSE(part->has("part"));
}

TEST(ExtensionDictionary, UndoTakesBackTheLinkToIt) {
  TestDrawing drawing;
  TestObject* object = drawing.add();
  const KyDbObjectId dictionary = drawing.addClosed();
  changeAndUndo(*object, [&] { object->imp()->setExtensionDictionary(dictionary); });
  EXPECT_TRUE(object->extensionDictionary().isNull());
  // Set without undo, as the starting point for undoing the removal of a link.
  object->imp()->setExtensionDictionary(dictionary);
  changeAndUndo(*object, [&] { object->imp()->setExtensionDictionary({}); });
  EXPECT_EQ(object->extensionDictionary(), dictionary);
}

TEST(ExtensionDictionary, CopiesValuesIntoAnotherDrawing) {
  KyDbDatabase from, to;
  const KyDbObjectPointer<KyDbObject> source(from.modelSpace(), KyDb::kForWrite);
  const KyDbObjectPointer<KyDbObject> target(to.modelSpace(), KyDb::kForWrite);
  // The source has no extension dictionary yet, so there is nothing to copy.
  EXPECT_FALSE(Qv::copyExtensionDictionary(source.object(), target.object()));

  KyDbObjectId id;
  source->createExtensionDictionary();
  const KyDbObjectPointer<KyDbDictionary> entries(source->extensionDictionary(), KyDb::kForWrite);
  {
    const KyDbObjectPointerBase<KyDbDictionary> inner(new KyDbDictionary);
    const KyDbObjectPointerBase<KyDbXrecord> record(new KyDbXrecord);
    const KyDbObjectPointerBase<TestObject> other(new TestObject);
    EXPECT_EQ(entries->setAt("inner", inner.object(), id), Kyad::eOk);
    EXPECT_EQ(entries->setAt("other", other.object(), id), Kyad::eOk);
    EXPECT_EQ(inner->setAt("", record.object(), id), Kyad::eOk);
    EXPECT_EQ(record->ownerId(), inner->objectId());
    setNumber(*record, 7);
  }

  EXPECT_TRUE(Qv::copyExtensionDictionary(source.object(), target.object()));
  const auto* copy = peekAs<KyDbDictionary>(target->extensionDictionary());
  // The plain TestObject under "other" stays behind; the dictionary with its record arrives.
  EXPECT_EQ(copy->getSize(), 1);
  EXPECT_EQ(copy->getAt("inner", id), Kyad::eOk);
  // The id names the inner dictionary when the call starts and the record afterwards, so the two
  // checks below concern the record.
  EXPECT_EQ(peekAs<KyDbDictionary>(id)->getAt("*UQV1", id), Kyad::eOk);
  EXPECT_EQ(id.peek()->database(), &to);
  EXPECT_EQ(numberIn(*peekAs<KyDbXrecord>(id)), 7);
}
