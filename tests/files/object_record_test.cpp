/*
 * Tests the record that a single object becomes in a file. Most tests write objects of `source`
 * into `out`, have startReading() begin at those bytes or at an altered copy, and look at what
 * arrives in `target`. A missing extension is imitated by overwriting its class name in the bytes,
 * which turns the object into a proxy on reading. References may point to records further on, so
 * tests that check them call finish() once the records are read.
 */
#include "files/records/object_record.h"

#include "database/objects/dictionary.h"
#include "database/objects/group.h"
#include "database/objects/xrecord.h"
#include "database/tables/layer_record.h"
#include "entities/extensions/proxy_entity.h"
#include "records.h"

namespace {

// An entity of an extension: it refers to another object, and shows two lines where its class is missing.
class TestExtension : public KyDbEntity {
 public:
  KY_RUNTIME_CLASS(TestExtension)
  TestExtension() {
    // The first object made registers the class, and the static keeps it at that. The 3 is the
    // class version, which dwgInFields() gets back from the filer.
    static const KyRxClass* const registered = Qv::newKyRxClass(
        "TestExtension", "KyDbEntity", &createRxObject<TestExtension>, nullptr, nullptr, false, 3);
    EXPECT_TRUE(registered);
  }

  // `nothing` stays null, so that a null reference is written and read as well as a real one.
  KyDbHardPointerId nothing, object;
  int32_t version = 0;

  Kyad::ErrorStatus explode(QvNewEntities& entities) const override {
    // One line at x = 1 and one at x = 2: the two pieces that the proxy is later expected to have.
    for (const double x : {1, 2}) entities.append(new KyDbLine({x, 0, 0}, {x, 1, 0}));
    return Kyad::eOk;
  }
  // Must read in the order in which dwgOutFields() writes: the base class, `nothing`, `object`.
  // Swapped, the two references would change places.
  Kyad::ErrorStatus dwgInFields(KyDbDwgFiler* filer) override {
    version = filer->getEntityVersion();
    KyDbEntity::dwgInFields(filer);
    filer->readHardPointerId(&nothing);
    return filer->readHardPointerId(&object);
  }
  Kyad::ErrorStatus dwgOutFields(KyDbDwgFiler* filer) const override {
    KyDbEntity::dwgOutFields(filer);
    filer->writeHardPointerId(nothing);
    return filer->writeHardPointerId(object);
  }
};

// An extension's object that is no entity, so it can't be put into a block and has nothing to
// show.
class TestNote : public KyDbObject {
 public:
  KY_RUNTIME_CLASS(TestNote)
  TestNote() {
    static const KyRxClass* const registered =
        Qv::newKyRxClass("TestNote", "KyDbObject", &createRxObject<TestNote>, nullptr, nullptr, false, 1);
    EXPECT_TRUE(registered);
  }
};

// Has a class of its own but is not passed to newKyRxClass(), so a file has no way to name it.
struct Unregistered : KyDbLine {
  KY_RUNTIME_CLASS(Unregistered)
};

// The callers pass names of equal length ("TestExtension" and "MissingClass!" have 13 characters,
// "TestNote" and "Missing!" 8), so that the lengths stored in the records still hold. `to` must
// not contain `from`, or the loop wouldn't end.
std::string replaced(std::string text, std::string_view from, std::string_view to) {
  for (size_t at = 0; (at = text.find(from, at)) != std::string::npos;) text.replace(at, from.size(), to);
  return text;
}

class ObjectRecord : public Records {
 protected:
  Kyad::ErrorStatus readEntity() {
    // Asks for entities, so a record of another kind is refused, and what is made goes into model
    // space.
    return QvFileKyDbObject::readNew(*read, KyDbEntity::desc(), toModelSpace);
  }
};

}  // namespace

TEST_F(ObjectRecord, StandsAsDocumentedInTheFile) {
  EXPECT_EQ(QvFileKyDbObject::write(write, KyDbXrecord()), Kyad::eOk);
  // Number and version of the class, word, flags, handle; fields; no documents, no extended data.
  EXPECT_EQ(out.bytes(),
            std::string("\x1D\0\1\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0", 21) + std::string("\0\0\0\0\0", 5));
  // The xrecord leaves no entry in the index, while the line below leaves one.
  EXPECT_TRUE(write.index.empty());
  const uint32_t start = out.tell();
  EXPECT_EQ(QvFileKyDbObject::write(write, *add(new KyDbLine({1, 2, 0}, {3, 4, 0}))), Kyad::eOk);
  // Fixes the size of the record, so that a change to the fields of a line doesn't go unnoticed.
  EXPECT_EQ(out.tell() - start, 161);
  EXPECT_EQ(write.index.size(), 1);
}

TEST_F(ObjectRecord, EntitiesKeepTheirHandleAndProperties) {
  auto* layer = new KyDbLayerTableRecord;
  layer->setName("walls");
  {
    // The braces let go of the table before the layer is used and written.
    const KyDbSymbolTablePointer<KyDbLayerTable> layers(&source, KyDb::kForWrite);
    layers->add(layer);
  }
  KyDbLine* line = add(new KyDbLine({1, 2, 3}, {4, 5, 6}));
  line->setLayer(layer->objectId());
  line->setColorIndex(3);
  line->SetDrawOrder(17);
  // The layer goes before the line that lies on it. This test doesn't call finish(), so the line
  // has to find its layer at once.
  QvFileKyDbObject::write(write, *layer);
  QvFileKyDbObject::write(write, *line);

  startReading();
  KyDbObjectPointerBase<KyDbLayerTableRecord> walls(new KyDbLayerTableRecord);
  // Here the caller makes the object, and the function passed in puts it into the layer table of
  // `target`; readNew() makes the object itself.
  EXPECT_EQ(QvFileKyDbObject::read(*read, *walls,
                                   [this](KyDbObject& record) {
                                     const KyDbSymbolTablePointer<KyDbLayerTable> layers(&target,
                                                                                         KyDb::kForWrite);
                                     return layers->add(static_cast<KyDbLayerTableRecord*>(&record));
                                   }),
            Kyad::eOk);
  EXPECT_EQ(readEntity(), Kyad::eOk);
  // Bytes left over would mean that reading and writing disagree about the length of a record.
  EXPECT_EQ(in.left(), 0);
  const KyDbLine* found = newest<KyDbLine>();
  ASSERT_TRUE(found);
  EXPECT_TRUE(found->isClose());
  EXPECT_EQ(found->imp()->handle(), line->imp()->handle());
  EXPECT_EQ(found->startPoint(), line->startPoint());
  EXPECT_STREQ(found->layer(), "walls");
  EXPECT_EQ(found->colorIndex(), 3);
  EXPECT_EQ(found->DrawOrder(), 17);
}

TEST_F(ObjectRecord, ExtensionDictionariesComeAlong) {
  // Two lines with the same extension dictionary, one of them erased before saving, to show that
  // the second arrives without any.
  KyDbLine *line = add(new KyDbLine), *withErased = add(new KyDbLine);
  for (KyDbLine* owner : {line, withErased}) {
    owner->createExtensionDictionary();
    const KyDbObjectPointer<KyDbDictionary> dictionary(owner->extensionDictionary(), KyDb::kForWrite);
    auto* xrecord = new KyDbXrecord;
    KyDbObjectId id;
    dictionary->setAt("NOTES", xrecord, id);
    xrecord->SetInnerData(Qv::kyutBuildList(90, 7, 0));
    xrecord->close();
    if (owner == withErased) dictionary->erase();
    QvFileKyDbObject::write(write, *owner);
  }

  startReading();
  EXPECT_EQ(readEntity(), Kyad::eOk);
  const auto* dictionary = peekAs<KyDbDictionary>(newest<KyDbLine>()->extensionDictionary());
  ASSERT_TRUE(dictionary);
  // The dictionary isn't written by a call of its own. It comes within the line's record and keeps
  // its handle.
  EXPECT_EQ(dictionary->imp()->handle(), line->extensionDictionary().peek()->imp()->handle());
  KyDbObjectId id;
  dictionary->getAt("NOTES", id);
  ASSERT_TRUE(peekAs<KyDbXrecord>(id));
  EXPECT_EQ(peekAs<KyDbXrecord>(id)->GetInnerData()->value.longValue, 7);

  EXPECT_EQ(readEntity(), Kyad::eOk);
  // The erased dictionary leaves neither a reference nor stray bytes behind.
  EXPECT_TRUE(newest<KyDbLine>()->extensionDictionary().isNull());
  EXPECT_EQ(in.left(), 0);
}

TEST_F(ObjectRecord, ReferencesLeadToObjectsThatComeLater) {
  const KyDbObjectId first = add(new KyDbLine)->objectId(), second = add(new KyDbLine)->objectId();
  auto* group = new KyDbGroup("pair");
  source.addKyDbObject(group);
  // The group is written before its lines, so both of its references point forward.
  group->append({second, first});
  QvFileKyDbObject::write(write, *group);
  QvFileKyDbObject::write(write, *first.peek());
  QvFileKyDbObject::write(write, *second.peek());

  startReading();
  KyDbObjectId id;
  // Keeps the id of what was placed, as the group isn't an entity that could be looked up in model
  // space.
  const QvFilePlace toDrawing = [&](KyDbObject& object) { return target.addKyDbObject(id, &object); };
  EXPECT_EQ(QvFileKyDbObject::readNew(*read, KyDbObject::desc(), toDrawing), Kyad::eOk);
  EXPECT_EQ(readEntity(), Kyad::eOk);
  EXPECT_EQ(readEntity(), Kyad::eOk);
  const auto* found = peekAs<KyDbGroup>(id);
  ASSERT_TRUE(found);
  // Before this the group may still have references waiting for their objects, so its contents are
  // checked afterwards.
  read->finish();
  EXPECT_EQ(found->numEntities(), 2);
  EXPECT_TRUE(found->has(newest<KyDbLine>()->objectId()));
  EXPECT_TRUE(found->isClose());
}

// A program without the extension keeps the record for one that has it.
TEST_F(ObjectRecord, ExtensionsSurviveProgramsThatDoNotKnowThem) {
  KyDbLine* line = add(new KyDbLine);
  auto* extension = add(new TestExtension);
  extension->object = line->objectId();
  // Before the line it refers to, so the proxy has to carry a reference to an object still to
  // come.
  QvFileKyDbObject::write(write, *extension);
  QvFileKyDbObject::write(write, *line);

  startReading(replaced(std::string(out.bytes()), "TestExtension", "MissingClass!"));
  EXPECT_EQ(readEntity(), Kyad::eOk);
  const auto* proxy = newest<KyDbProxyEntity>();
  ASSERT_TRUE(proxy);
  // The proxy shows the pieces that explode() gave when the extension was saved.
  EXPECT_EQ(proxy->getProxyEntityImp()->GetEnttityIds().size(), 2);
  // The extension was the second entity added, and keeps that number though it is read first.
  EXPECT_EQ(proxy->DrawOrder(), 2);
  EXPECT_EQ(readEntity(), Kyad::eOk);
  const KyDbLine* readLine = newest<KyDbLine>();
  read->finish();

  // These properties belong to the proxy and not to the kept fields, so the checks below show that
  // the extension takes them over while its own fields stay as they were.
  proxy->entityImp()->SetDrawOrderDouble(700.25);  // as a merge may do
  proxy->entityImp()->setColorIndex(1);
  proxy->entityImp()->setVisibility(KyDb::kInvisible);
  QvFileWriteStreamMemory again;
  QvFileWrite writeAgain(target, again);
  EXPECT_EQ(QvFileKyDbObject::write(writeAgain, *proxy), Kyad::eOk);
  EXPECT_EQ(QvFileKyDbObject::write(writeAgain, *readLine), Kyad::eOk);
  // Empties the drawing that the proxy and the line belong to, so both must have been written by
  // now. Otherwise the second reading would meet their handles again.
  target.ReInit();
  startReading(replaced(std::string(again.bytes()), "MissingClass!", "TestExtension"));
  EXPECT_EQ(readEntity(), Kyad::eOk);
  const auto* found = newest<TestExtension>();
  ASSERT_TRUE(found);
  // The class version went through the program that doesn't know the class.
  EXPECT_EQ(found->version, 3);
  EXPECT_EQ(found->entityImp()->DrawOrderDouble(), 700.25);
  EXPECT_EQ(found->colorIndex(), 1);
  EXPECT_EQ(found->visibility(), KyDb::kInvisible);
  EXPECT_EQ(readEntity(), Kyad::eOk);
  EXPECT_EQ(in.left(), 0);
  read->finish();
  EXPECT_TRUE(found->nothing.isNull());
  EXPECT_EQ(found->object, newest<KyDbLine>()->objectId());
}

// The kept bytes mean nothing in a file that codes its objects in another way.
TEST_F(ObjectRecord, ExtensionsKeepTheirCodingOrStayWhereTheyAre) {
  constexpr int32_t kNow = KyDb::kCurrentEntityFileVersion;
  const struct {
    int32_t version;
    bool wasFlat, isFlat;
    // The record can be kept when the version is the current one and both files code points alike.
    // The third and fourth rows differ in the points, the last two in the version.
    Kyad::ErrorStatus status;
  } cases[] = {{kNow, false, false, Kyad::eOk},
               {kNow, true, true, Kyad::eOk},
               {kNow, true, false, Kyad::eOtherCoding},
               {kNow, false, true, Kyad::eOtherCoding},
               {kNow - 1, false, false, Kyad::eOtherCoding},
               {10, false, false, Kyad::eOtherCoding}};
  // Written once for all cases. The loop changes how these bytes are to be read, not the bytes.
  QvFileKyDbObject::write(write, TestNote());
  for (const auto& [version, wasFlat, isFlat, status] : cases) {
    SCOPED_TRACE(testing::Message() << version << ' ' << wasFlat << isFlat);
    head.entityFileVersion = version;
    out.pointsAs2d = wasFlat;
    startReading(replaced(std::string(out.bytes()), "TestNote", "Missing!"));
    KyDbObjectId id;
    const QvFilePlace toDrawing = [&](KyDbObject& object) { return target.addKyDbObject(id, &object); };
    ASSERT_EQ(QvFileKyDbObject::readNew(*read, KyDbObject::desc(), toDrawing), Kyad::eOk);
    QvFileWriteStreamMemory again;
    again.pointsAs2d = isFlat;
    QvFileWrite writeAgain(target, again);
    EXPECT_EQ(QvFileKyDbObject::write(writeAgain, *id.peek()), status);
    // The message names the class exactly when the save is refused.
    EXPECT_EQ(writeAgain.failure().find("\"Missing!\"") != std::string::npos, status != Kyad::eOk);
  }
}

TEST_F(ObjectRecord, AnObjectOfNoRegisteredClassCannotBeSaved) {
  EXPECT_EQ(QvFileKyDbObject::write(write, *add(new Unregistered)), Kyad::eNoSuchClass);
  EXPECT_NE(write.failure().find("its class isn't registered"), std::string::npos);
}

TEST_F(ObjectRecord, ExtensionsNeedNotBeEntities) {
  QvFileKyDbObject::write(write, TestNote());
  startReading(replaced(std::string(out.bytes()), "TestNote", "Missing!"));
  const KyDbProxyEntity* proxy = nullptr;
  // Catches the proxy on its way into the drawing, since it isn't in model space, where newest()
  // could find it.
  const QvFilePlace toDrawing = [&](KyDbObject& object) {
    proxy = KyDbProxyEntity::cast(&object);
    return target.addKyDbObject(&object);
  };
  EXPECT_EQ(QvFileKyDbObject::readNew(*read, KyDbObject::desc(), toDrawing), Kyad::eOk);
  ASSERT_TRUE(proxy);
  QvFileWriteStreamMemory again;
  QvFileWrite writeAgain(target, again);
  QvFileKyDbObject::write(writeAgain, *proxy);
  TestNote note;
  // Reads into an object that exists already, so the class in the record must match it, which
  // takes the old name.
  EXPECT_EQ(QvFileKyDbObject::read(startReading(replaced(std::string(again.bytes()), "Missing!", "TestNote")),
                                   note),
            Kyad::eOk);
  EXPECT_EQ(in.left(), 0);
}

TEST_F(ObjectRecord, UnknownObjectsArePassedOver) {
  add(new KyDbLine);
  for (int i = 0; i < 2; ++i) QvFileKyDbObject::write(write, *add(new KyDbLine({1, 0, 0}, {2, 0, 0})));
  std::string later(out.bytes());
  // Overwrites the class number of the first record with 0x03E7, low byte first: 3 * 256 + 231 =
  // 999, which no class has.
  later.replace(0, 2, "\xE7\3");
  startReading(later);
  EXPECT_EQ(readEntity(), Kyad::eOk);
  const KyDbObjectId unknown = newest<KyDbProxyEntity>()->objectId();
  // The second line is found only if the first record was passed over by its exact length.
  EXPECT_EQ(readEntity(), Kyad::eOk);
  EXPECT_EQ(newest<KyDbLine>()->startPoint().x, 1);
  read->finish();
  // The proxy merely holds the place while reading; finish() erases it.
  EXPECT_TRUE(unknown.isObjectEraseSataus());

  startReading(later);
  // The index is what tells the length of a record whose class is unknown. Without it there is no
  // way to the next record.
  read->readIndex = nullptr;
  EXPECT_EQ(readEntity(), Kyad::eNoSuchClass);
}

TEST_F(ObjectRecord, LaterVersionsMayAppendFields) {
  QvFileKyDbObject::write(write, *add(new KyDbProxyEntity));
  const std::string now(out.bytes());
  // The head of a record takes 21 bytes, as in the first test, and the length in the index counts
  // the fields behind it. The new bytes go to the end of the fields, before what follows them.
  const uint32_t behindHead = 21, length = write.index[0].length;
  std::string later = now;
  later.insert(behindHead + length, "new");
  // Makes the file look as if a later program had saved it.
  head.entityFileVersion = KyDb::kCurrentEntityFileVersion + 1;
  struct {
    // A reference, so `now` and `later` have to live as long as the cases.
    const std::string& bytes;
    uint32_t length;
    Kyad::ErrorStatus status;
  } const cases[] = {
      {now, length, Kyad::eOk}, {later, length + 3, Kyad::eOk}, {now, length - 1, Kyad::eRecordTooShort}};
  for (const auto& [bytes, indexed, status] : cases) {
    write.index[0].length = indexed;
    startReading(bytes);
    EXPECT_EQ(readEntity(), status);
    EXPECT_TRUE(status != Kyad::eOk || in.left() == 0);
  }
}

TEST_F(ObjectRecord, OnlyObjectsOfTheRightClassAreMade) {
  const std::string record = [this] {
    QvFileKyDbObject::write(write, KyDbXrecord());
    return std::string(out.bytes());
  }();
  // The class number takes the first two bytes of the record and the flags the byte at 12.
  // Everything else stays valid, so a refusal is due to these.
  const auto ofClass = [&](int16_t number, char flags = 0) {
    std::string forged = record;
    std::memcpy(forged.data(), &number, sizeof number);
    forged[12] = flags;
    return forged;
  };
  // The record is an xrecord, class 29. It passes as an object but not as an entity; the third
  // case keeps the number, so the flag alone makes it fail.
  struct {
    std::string bytes;
    const KyRxClass* base;
    Kyad::ErrorStatus status;
  } const cases[] = {
      {record, KyDbObject::desc(), Kyad::eOk},
      {record, KyDbEntity::desc(), Kyad::eOtherClassNumber},
      {ofClass(29, 0x10), KyDbObject::desc(), Kyad::eOtherClassNumber},
      {ofClass(19), KyDbObject::desc(), Kyad::eNoSuchClass},  // no object of a drawing
      {ofClass(67), KyDbObject::desc(), Kyad::eNoSuchClass},  // a whole drawing
      {ofClass(25), KyDbObject::desc(), Kyad::eNoSuchClass},  // nothing is just an object
  };
  for (const auto& [bytes, base, status] : cases) {
    startReading(bytes);
    // Without a place to put it, the object goes into no drawing.
    EXPECT_EQ(QvFileKyDbObject::readNew(*read, base, nullptr), status);
    EXPECT_EQ(read->failure().empty(), status == Kyad::eOk);
  }
  KyDbGroup group;
  // An object that exists already must be of the record's class: the group is refused, the xrecord
  // filled.
  EXPECT_EQ(QvFileKyDbObject::read(startReading(record), group), Kyad::eOtherClassNumber);
  KyDbXrecord xrecord;
  EXPECT_EQ(QvFileKyDbObject::read(startReading(record), xrecord), Kyad::eOk);
}

TEST_F(ObjectRecord, NestingHasAnEnd) {
  KyDbProxyEntity *outermost = add(new KyDbProxyEntity), *outer = outermost;
  auto* inner = new KyDbLine;
  outer->getProxyEntityImp()->AddEnt(inner);
  QvFileKyDbObject::write(write, *inner);
  const std::string line(out.bytes());
  // The line is written by itself first and then again inside the proxy, so its bytes can be found
  // in the proxy's record, which is what follows the first copy.
  QvFileKyDbObject::write(write, *outer);
  const std::string one(out.bytes().substr(line.size()));
  const size_t at = one.find(line);
  ASSERT_NE(at, std::string::npos);
  // Splits the proxy's record around the line and repeats both parts. Depth 2 gives front, front,
  // line, back, back: a proxy in a proxy with the line in the middle.
  const auto nested = [&](int depth) {
    std::string bytes;
    for (int i = 0; i < depth; ++i) bytes += one.substr(0, at);
    bytes += line;
    for (int i = 0; i < depth; ++i) bytes += one.substr(at + line.size());
    return bytes;
  };
  startReading(nested(255));
  EXPECT_EQ(readEntity(), Kyad::eOk);
  EXPECT_EQ(in.left(), 0);
  // Has to be refused with an error before the recursion uses up the stack.
  startReading(nested(100'000));
  EXPECT_EQ(readEntity(), Kyad::eDataShort);

  // Hangs one proxy into the next, starting at the outermost, which makes 257 of them. Writing has
  // to stop at such a depth too.
  for (int i = 0; i < 256; ++i) {
    auto* next = new KyDbProxyEntity;
    outer->getProxyEntityImp()->AddEnt(next);
    outer = next;
  }
  EXPECT_EQ(QvFileKyDbObject::write(write, *outermost), Kyad::eDataShort)
      << "what can't be read isn't written";
}

// Whatever a file holds, reading it ends soon and touches nothing but the new drawing.
TEST_F(ObjectRecord, AnyByteMayBeDamaged) {
  // The objects together use many parts of a record: kept pieces, references, nested entities,
  // extended data, an extension dictionary and a group.
  auto* extension = add(new TestExtension);
  extension->object = add(new KyDbLine)->objectId();
  auto* proxy = add(new KyDbProxyEntity);
  proxy->getProxyEntityImp()->AddEnt(new KyDbLine);
  QvExtendedData data;
  data["APP"] = QvResbufChain(Qv::kyutBuildList(1000, "text", kIdValue, proxy->objectId().asOldId(), 0));
  proxy->SetInnerExData(std::move(data));
  proxy->createExtensionDictionary();
  auto* group = new KyDbGroup("all");
  source.addKyDbObject(group);
  group->append({proxy->objectId(), extension->objectId()});
  // The group comes first and the line last, so that references to later records are open when the
  // damage is met. The casts give the list one element type.
  for (const KyDbObject* object : {static_cast<KyDbObject*>(group), static_cast<KyDbObject*>(extension),
                                   static_cast<KyDbObject*>(proxy), extension->object.peek()}) {
    ASSERT_EQ(QvFileKyDbObject::write(write, *object), Kyad::eOk);
  }

  const auto readAll = [this](std::string from) {
    // Each round starts with an empty drawing, or the handles of the round before would still be
    // taken.
    target.ReInit();
    startReading(std::move(from));
    const QvFilePlace toDrawing = [this](KyDbObject& object) { return target.addKyDbObject(&object); };
    // Stops at the first record that fails. With damaged bytes it ends because a record that is
    // read moves the stream forward.
    while (in.left() > 0 && QvFileKyDbObject::readNew(*read, KyDbObject::desc(), toDrawing) == Kyad::eOk) {
    }
    // Called after a failure too, since references may then wait for objects that never came.
    read->finish();
    return read->status();
  };
  const std::string whole(out.bytes());
  // The undamaged bytes have to be read without an error, or the rounds below would show nothing.
  EXPECT_EQ(readAll(whole), Kyad::eOk);
  for (size_t at = 0; at < whole.size(); ++at) {
    // The status is not checked, since some damage still leaves a valid file. What counts is that
    // the call returns.
    readAll(whole.substr(0, at));
    // Flips the lowest bit, the highest bit or all bits of the byte. With the cut above that makes
    // four readings for each byte, so the time grows with the square of the size.
    for (const int change : {0x01, 0x80, 0xFF}) {
      std::string damaged = whole;
      damaged[at] = static_cast<char>(damaged[at] ^ change);
      readAll(damaged);
    }
  }
}
