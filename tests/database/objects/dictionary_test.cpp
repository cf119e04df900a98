/*
 * Checks a dictionary that maps text keys to object ids, kept in key order without regard to
 * letter case. A key may occur more than once, and lookups return its first entry whose object is
 * not erased. Entries of erased objects are hidden, not removed, so they return when the erasure
 * is taken back. The tests also cover generated keys, renaming, walking while entries go, and
 * undo.
 */
#include "database/objects/dictionary.h"

#include <gtest/gtest.h>

#include <string>

#include "database/test_object.h"

namespace {

class Dictionary : public testing::Test {
 protected:
  Dictionary() { drawing.objects.add(&dictionary, nullptr); }

  KyDbObjectId add(const char* key) {
    const KyDbObjectId id = drawing.addClosed();
    // Goes past the checks of setAt, so the tests can enter the same key, or the same object,
    // twice.
    dictionary.getDictionaryImp()->add(key, id);
    return id;
  }
  static void erase(KyDbObjectId id, bool erasing = true) {
    // The object is opened even if it is erased, since the same helper also takes an erasure back.
    KyDbObjectPointer<KyDbObject>(id, KyDb::kForWrite, true)->erase(erasing);
  }
  KyDbObjectId find(const char* key) const {
    KyDbObjectId id;
    const Kyad::ErrorStatus status = dictionary.getAt(key, id);
    // The status must agree with the id on every lookup, so the tests compare ids alone.
    EXPECT_EQ(status, id.isNull() ? Kyad::eNoSuchKey : Kyad::eOk);
    return id;
  }
  std::string keys() const {
    std::string all;
    for (KyDbDictionaryIterator entry(dictionary); !entry.done(); entry.next())
      all += entry.name() + std::string(" ");
    return all;
  }

  TestDrawing drawing;
  KyDbDictionary& dictionary = *new KyDbDictionary;
};

}  // namespace

TEST_F(Dictionary, KeysAreFoundAndSortedWithoutLetterCase) {
  const KyDbObjectId layout = add("Layout1");
  // The second byte of a Chinese character may look like a letter.
  const KyDbObjectId upper = add("\xD6\x41"), lower = add("\xD6\x61");
  for (const char* key : {"b", "A", "_", "ab"}) add(key);
  EXPECT_EQ(find("LAYOUT1"), layout);
  // A key must match in full; the beginning of one is not enough.
  EXPECT_TRUE(find("layout").isNull());
  EXPECT_EQ(find("\xD6\x41"), upper);
  EXPECT_EQ(find("\xD6\x61"), lower);
  // Letters compare as lower case, which puts _ (0x5F) before a (0x61). The byte 0xD6 comes before
  // all ASCII keys, as a negative signed char would.
  EXPECT_EQ(keys(), "\xD6\x41 \xD6\x61 _ A ab b Layout1 ");
}

TEST_F(Dictionary, TheFirstLiveEntryOfAKeyIsFound) {
  const KyDbObjectId first = add("X"), second = add("x");
  EXPECT_EQ(dictionary.getSize(), 2);
  EXPECT_EQ(find("x"), first);
  erase(first);
  EXPECT_EQ(dictionary.getSize(), 1);
  EXPECT_EQ(find("X"), second);
  erase(second);
  EXPECT_TRUE(find("X").isNull());
  EXPECT_FALSE(dictionary.has("X"));
  // With false, entries of erased objects count too, so the key is still there although getAt does
  // not find it.
  EXPECT_TRUE(dictionary.has("X", false));
  KyDbObjectId id;
  EXPECT_EQ(dictionary.remove("X", id), Kyad::eInvalidInput);

  KyDbDictionaryIterator entry(dictionary);
  KyDbObject* object = nullptr;
  EXPECT_TRUE(entry.done());
  EXPECT_FALSE(entry.name());
  EXPECT_EQ(entry.getObject(object), Kyad::eAtEnd);
  // Walking skips erased objects, but setPosition can still stop at one. Its name can then be
  // read, while opening it gives eErased.
  EXPECT_TRUE(entry.setPosition(second));
  EXPECT_STREQ(entry.name(), "x");
  EXPECT_EQ(entry.getObject(object), Kyad::eErased);
  EXPECT_FALSE(entry.setPosition({}));
  EXPECT_TRUE(entry.done());

  erase(first, false);
  EXPECT_EQ(find("X"), first);
}

TEST_F(Dictionary, OpensObjectsOfTheWantedClassAlone) {
  const KyDbObjectId id = add("object");
  KyDbDictionary* other = nullptr;
  // The key exists, but its object is not a dictionary. Lookup by key reports that as a missing
  // key, the iterator as a wrong class.
  EXPECT_EQ(dictionary.getAt("object", other), Kyad::eNoSuchKey);
  EXPECT_EQ(KyDbDictionaryIterator(dictionary).getObject(other), Kyad::eWrongClass);
  TestObject* object = nullptr;
  EXPECT_EQ(dictionary.getAt("object", object), Kyad::eOk);
  EXPECT_EQ(object, id.peek());
  object->close();
}

TEST_F(Dictionary, AnObjectEnteredTwiceLeavesOneEntryAtATime) {
  const KyDbObjectId id = add("b");
  dictionary.getDictionaryImp()->add("a", id);
  QvStringA key;
  EXPECT_TRUE(dictionary.has(id, &key));
  // The object has the keys a and b, and the first in key order is reported. Each remove takes one
  // entry, a before b, so the third call finds none.
  EXPECT_EQ(key, "a");
  EXPECT_EQ(dictionary.remove(id), Kyad::eOk);
  EXPECT_EQ(keys(), "b ");
  EXPECT_EQ(dictionary.remove(id), Kyad::eOk);
  EXPECT_EQ(dictionary.remove(id), Kyad::eInvalidInput);
}

TEST_F(Dictionary, GeneratedKeysFollowTheLargestNumber) {
  EXPECT_EQ(dictionary.createAnonymityName(), "*UQV1");
  const struct {
    const char *added, *generated;
  } rows[] = {
      {"*UQV1", "*UQV2"},      {"*UQV7", "*UQV8"},    {"*uqv9", "*UQV8"},           {"*uqv8", "*UQV10"},
      {"*UQV12abc", "*UQV13"}, {"*UQVabc", "*UQV13"}, {"*UQV99999999999", "*UQV2"},
  };
  // Keys pile up from row to row. *uqv9 does not raise the number because of its small letters,
  // but it still blocks *UQV9, so after *uqv8 the next free key is *UQV10. Digits before other
  // text count, as in 12abc. The last number does not fit in 32 bits, so the search starts low
  // again, and with 1 taken it gives 2.
  for (const auto& row : rows) {
    add(row.added);
    EXPECT_EQ(dictionary.createAnonymityName(), row.generated) << row.added;
  }

  add("*A3");
  int32_t counter = 3;
  // The search starts at the counter: 3 is taken, 4 is free, and the counter is left at 5 for the
  // next call.
  EXPECT_EQ(dictionary.createAnonymityName("*A", &counter), "*A4");
  EXPECT_EQ(counter, 5);
  // A wanted name is used if it is free. A taken one, such as *a3, or one that starts with a star
  // gives way to a generated key.
  EXPECT_EQ(dictionary.createAnonymityName("*A", nullptr, "own"), "own");
  EXPECT_EQ(dictionary.createAnonymityName("*A", nullptr, "*a3"), "*A4");
  EXPECT_EQ(dictionary.createAnonymityName("*A", nullptr, "*U"), "*A4");
}

TEST_F(Dictionary, ARenamedEntryComesLastOfItsKey) {
  const KyDbObjectId first = add("a"), second = add("b");
  // The renamed entry goes behind the one that already has this key, so lookups still find the
  // older object until that one is renamed too.
  EXPECT_EQ(dictionary.setName("B", "A"), Kyad::eOk);
  EXPECT_EQ(find("a"), first);
  // A new name with a leading star is replaced by a generated key.
  EXPECT_EQ(dictionary.setName("a", "*own"), Kyad::eOk);
  EXPECT_EQ(find("*UQV1"), first);
  EXPECT_EQ(find("a"), second);
  EXPECT_EQ(dictionary.setName("b", "c"), Kyad::eInvalidInput);
}

TEST_F(Dictionary, EntriesMayGoWhileTheyAreWalked) {
  for (const char* key : {"a", "b", "b", "c"}) add(key);
  KyDbDictionaryIterator entry(dictionary);
  std::string walked;
  for (; !entry.done(); entry.next()) {
    walked += entry.name();
    // The current entry is removed before the step to the next. The walk must neither skip nor
    // repeat one, even with two equal keys in a row.
    dictionary.remove(entry.objectId());
  }
  EXPECT_EQ(walked, "abbc");

  add("a");
  add("b");
  entry = KyDbDictionaryIterator(dictionary);
  // The iterator outlives its dictionary here and must notice that, ending the walk instead of
  // reading deleted memory.
  drawing.objects.destroy(dictionary.objectId().record());
  entry.next();
  EXPECT_TRUE(entry.done());
}

TEST_F(Dictionary, RefusesWhatItCannotAdd) {
  KyDbObjectId id;
  EXPECT_EQ(dictionary.setAt("key", nullptr, id), Kyad::eInvalidInput);
  EXPECT_EQ(dictionary.setAt("key", drawing.addClosed().peek(), id), Kyad::eAlreadyInDatabase);
  TestObject free;
  // This object is in no drawing yet, but the dictionary's drawing has no database to add it to.
  // It lives on the stack, so a refused call must not take ownership of it.
  EXPECT_EQ(dictionary.setAt("key", &free, id), Kyad::eNoDatabase);
  EXPECT_EQ(dictionary.getSize(), 0);
}

TEST_F(Dictionary, UndoBringsEntriesBackButCopiesAreEmpty) {
  const KyDbObjectId first = add("b"), second = add("B");
  add("a");
  const std::unique_ptr<KyDbObject> copy(dictionary.clone());
  EXPECT_EQ(static_cast<KyDbDictionary&>(*copy).getSize(), 0);
  KyDbObjectId later;
  changeAndUndo(dictionary, [&] {
    dictionary.removeAll();
    later = add("new");
  });
  // Undo erases the object by itself, and a peer may bring it back.
  EXPECT_EQ(keys(), "a b B new ");
  // Stands in for the part of undo that erases the added object. Its entry then disappears from
  // the keys without being removed.
  erase(later);
  EXPECT_EQ(keys(), "a b B ");
  // Undo must also restore the order among equal keys: first is found before second, which shows
  // only after one is removed.
  EXPECT_EQ(find("b"), first);
  dictionary.remove("b");
  EXPECT_EQ(find("b"), second);
}
