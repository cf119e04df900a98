/*
 * Lets copies of one drawing exchange their changes as blobs and checks that they end up equal. A
 * Copy owns a document with its drawing; edits are recorded there, takeBlob turns them into bytes,
 * and applyBlob carries them out in a copy. Handles connect the same object across copies, while
 * ids belong to one drawing. The helpers at the top build and read blobs by hand and compare
 * copies by owner and fields. Single rules come first, then random edits by three users, and at
 * last the log.
 */
#include "services/sharing/collaboration.h"

#include <gtest/gtest.h>

#include <deque>
#include <map>
#include <random>
#include <regex>
#include <set>

#include "database/objects/writable.h"
#include "database/tables/dimension_style.h"
#include "database/tables/object_names.h"
#include "entities/curves/intersection.h"
#include "platform/temporary_folder.h"
#include "services/copies.h"
#include "services/new_records.h"
#include "services/selection/selection_set.h"
#include "services/sharing/change_filer.h"
#include "services/sharing/coordinate_log.h"
#include "services/undo/undo.h"
#include "services/zoom.h"
#include "view/document.h"

namespace {

using namespace std::string_literals;
using KrxDbgUtils::objIdToHandle;

// Takes the bytes as they lie in memory, so the expected blobs below hold on machines that store
// the low byte first.
template <class T>
std::string bytesOf(T value) {
  return {reinterpret_cast<const char*>(&value), sizeof value};
}
// The length leaves out the closing zero: "AB" becomes 2 0 0 0 A B 0. An empty text is its length
// alone, without a zero.
std::string textOf(const std::string& text) {
  return bytesOf<int32_t>(text.size()) + (text.empty() ? "" : text + '\0');
}
std::string bytesIn(const QvDataArchiveBase& archive) {
  return {reinterpret_cast<const char*>(archive.pointerAt(0)), archive.length()};
}

// Goes through the filer that sharing itself uses, so equal results mean that nothing which would
// be sent differs.
std::string fieldsOf(const KyDbObject& object) {
  QvDataArchiveBase archive(0, 20);
  QvCooperateDwgFiler filer(&archive, object.database());
  object.dwgOut(&filer);
  return bytesIn(archive);
}

// The layout of blobs, written apart from the engine's.
struct Record {
  bool added;
  std::string handle, className, owner, key, data;
};

// The count of records stands at byte 61 (8 + 8 + 34 + 8 + 3) and the first record at 65. Other
// tests rely on these places.
std::string blobOf(const std::vector<Record>& records, uint64_t user = 1) {
  std::string blob = bytesOf<uint64_t>(7) + bytesOf(user) + std::string(34, '\0') + bytesOf<uint64_t>(1) +
                     std::string(3, '\0') + bytesOf<int32_t>(records.size());
  for (const Record& record : records) {
    // The size counts the data alone, not the four texts before it.
    blob += bytesOf<int32_t>(record.data.size()) + char{record.added} + textOf(record.handle) +
            textOf(record.className) + textOf(record.owner) + textOf(record.key) + record.data;
  }
  return blob;
}

// Such as "+KyDbLine KyDbLine", for a new line and its edit.
std::string summaryOf(const std::string& blob) {
  QvDataArchiveBase archive(blob.data(), blob.size(), false);
  // Goes to the count of records, past the fixed part of the header.
  archive.skip(61);
  std::string summary;
  for (int count = archive.readInt32(); count > 0; --count) {
    const uint32_t size = archive.readUInt32();
    summary += (summary.empty() ? ""s : " "s) + (archive.readUInt8() ? "+" : "");
    archive.takeString();
    summary += archive.takeString();
    archive.takeString();
    archive.takeString();
    // The size was read before the texts, but it tells how far the next record is only from here.
    archive.skip(size);
  }
  return summary;
}

// One user's drawing with its view, its undo and its sharing. The document is declared before the
// reference to its drawing, which is initialized from it.
struct Copy {
  explicit Copy(uint64_t user) {
    document.CreateView(1700, 1200);
    drawing.undoController()->EnableRecordUndo(true);
    share(drawing, user);
  }

  // The same object in this copy.
  KyDbObjectId own(KyDbObjectId id) const { return QvCooperateDwgFiler::idOf(drawing, objIdToHandle(id)); }

  // With the erased ones, by handle.
  std::map<KyDbHandle, KyDbObject*> objects() const {
    std::map<KyDbHandle, KyDbObject*> all;
    // The list grows while it is walked: a block found in it adds the chain of its entities. So
    // the loop goes by index, as push_back may invalidate iterators.
    std::vector<const QvIdRecord*> lists{drawing.GetInteriorData()->GetIdList()->first()};
    for (size_t i = 0; i < lists.size(); ++i) {
      for (const QvIdRecord* each = lists[i]; each; each = each->next) {
        // Run-time objects are left out of the comparison, and so is the drawing, which stands in
        // its own list.
        if (each->has(QvIdRecord::kRunTime) || each->object == &drawing) continue;
        all[each->object->imp()->handle()] = each->object;
        if (auto* block = KyDbBlockTableRecord::cast(each->object))
          lists.push_back(block->blockImp()->firstEntity());
      }
    }
    return all;
  }

  std::set<uint64_t> selection(const KyGePoint3d& corner, const KyGePoint3d& opposite) {
    // The selection works on the active document, so the right one must be set before each use;
    // several copies live side by side here.
    Qv::SetActiveDoc(&document);
    KrxDbgSelSet selected;
    selected.windowSelect(corner, opposite);
    KyArray<KyDbObjectId> ids;
    selected.asArray(ids);
    // Ids can't be compared between drawings, so the answer is in handles.
    std::set<uint64_t> handles;
    for (const KyDbObjectId id : ids) handles.insert(objIdToHandle(id).value());
    return handles;
  }

  std::vector<double> bounds() const {
    const std::optional<KyDbExtents> box = Qv::GetKyDbDatabaseBound(&drawing, {}, true);
    // A drawing without a box gives an empty list, so two such copies still compare as equal.
    if (!box) return {};
    return {box->minPoint().x, box->minPoint().y, box->maxPoint().x, box->maxPoint().y};
  }

  QvDocArx document;
  KyDbDatabase& drawing = *document.DataBase();
};

// Owner and fields of each live object. Whether a text was laid out yet is no part of it.
std::map<std::string, std::string> contentOf(const Copy& copy) {
  std::map<std::string, std::string> content;
  for (const auto& [handle, object] : copy.objects()) {
    if (object->isErased()) continue;
    if (auto* text = KyDbMText::cast(object)) text->getKyDbMTextImp()->SetIsUpTextFragment(true);
    // The class is part of the key, so the same handle with another class counts as a difference
    // too.
    content[handle.getString().bytes() + " " + object->isA()->name()] =
        objIdToHandle(object->ownerId()).getString().bytes() + " " + fieldsOf(*object);
  }
  return content;
}

void expectEqual(const Copy& one, const Copy& other) {
  // Matched objects are taken out of the map one by one. What remains at the end exists in the
  // first copy but not in the other.
  auto wanted = contentOf(one);
  for (const auto& [name, fields] : contentOf(other)) {
    ASSERT_TRUE(wanted.contains(name)) << name;
    const std::string others = wanted.extract(name).mapped();
    // Compares with == and tells the first differing byte, since the fields are binary and would
    // be unreadable in a message.
    ASSERT_TRUE(fields == others) << name << " differs at "
                                  << std::ranges::mismatch(fields, others).in1 - fields.begin();
  }
  ASSERT_TRUE(wanted.empty()) << wanted.begin()->first;
}

// A live object that its owner doesn't know is lost with the next save.
void expectNoneIsLost(const Copy& copy) {
  // Where several copies gave an object a dictionary at the same time, all prefer one.
  std::map<KyDbObjectId, int> dictionaries;
  // Counts the dictionaries of each owner, the erased ones too, because a competing one may have
  // been erased meanwhile.
  for (const auto& [handle, object] : copy.objects())
    dictionaries[object->ownerId()] += KyDbDictionary::cast(object) != nullptr;
  for (const auto& [handle, object] : copy.objects()) {
    const KyDbObject* owner = object->ownerId().peek();
    if (object->isErased() || !owner || owner->isErased()) continue;
    // Owners that keep no list checked here, such as blocks, count as knowing their objects.
    bool isKnown = true;
    if (const auto* dictionary = KyDbDictionary::cast(owner)) {
      isKnown = dictionary->has(object->objectId());
    } else if (KyDbDictionary::cast(object) && owner != &copy.drawing &&
               dictionaries[owner->objectId()] == 1) {
      // Checked where the owner has a single dictionary. With two of them the owner can name just
      // one, and the other is no loss.
      isKnown = owner->extensionDictionary() == object->objectId();
    } else if (const auto* reference = KyDbBlockReference::cast(owner)) {
      // An attribute must be listed exactly once; twice would be as wrong as not at all. An
      // extension dictionary isn't in this list.
      isKnown = KyDbDictionary::cast(object) ||
                std::ranges::count(reference->GetInnerListId(), object->objectId()) == 1;
    }
    EXPECT_TRUE(isKnown) << object->isA()->name() << ' ' << handle.getString().c_str();
  }
}

class Collaboration : public testing::Test {
 protected:
  // Runs before the first fixture is built, so the services are in place when the copies are made.
  // RandomChanges inherits it and installs them again as a suite of its own.
  static void SetUpTestSuite() {
    installUndo();
    installCollaboration();
    installEntityGeometry();
    installDocuments();
  }

  KyDbObjectId addLine() { return addEntity(a.drawing, new KyDbLine({1, 2, 3}, {4, 5, 6})); }
  // The writable pointer lives until the end of the statement, so each call is an edit of its own.
  static void paint(KyDbObjectId id, uint16_t color) { QvWritable<KyDbEntity>(id)->setColorIndex(color); }
  static void erase(KyDbObjectId id, bool erasing = true) { QvWritable<KyDbObject>(id)->erase(erasing); }
  static void appendAttribute(KyDbObjectId reference) {
    const KyDbObjectPointerBase<KyDbAttribute> attribute(new KyDbAttribute({}, "7", "NO"));
    QvWritable<KyDbBlockReference>(reference)->appendAttribute(attribute.object());
  }
  // Answers what the blob held.
  std::string send(Copy& from) {
    // The sender gets its own blob back as well, just as the relay in RandomChanges hands a blob
    // to everyone.
    const std::string blob = takeBlob(from.drawing);
    applyBlob(a.drawing, blob);
    applyBlob(b.drawing, blob);
    return summaryOf(blob);
  }

  Copy a{1}, b{2};
};

TEST(ChangeArchive, ReadsWhatWasWrittenAndNeverPassesItsEnd) {
  QvDataArchiveBase out(0, 20);
  out.writeString("");
  out.writeString("AB");
  // The answer is the place where the number was written: 4 bytes of the empty text and 7 of "AB"
  // come before it.
  EXPECT_EQ(out.writeInt16(-2), 11u);
  out.writeChunk("xyz", 3);
  // A length of 2 and two letters without the closing zero, made by hand for the failing read
  // below.
  out.writeInt32(2);
  out.write("AB", 2);
  const std::string bytes = bytesIn(out);
  EXPECT_EQ(bytes, "\0\0\0\0\2\0\0\0AB\0\xFE\xFF\3\0\0\0xyz\2\0\0\0AB"s);
  EXPECT_FALSE(out.skip(1));
  EXPECT_EQ(out.pointerAt(out.length()), nullptr);

  QvDataArchiveBase in(bytes.data(), bytes.size(), false);
  // An archive over given bytes takes no writes and answers 0.
  EXPECT_EQ(in.writeInt8(1), 0u);
  EXPECT_EQ(in.readString(), "");
  EXPECT_EQ(in.readString(), "AB");
  EXPECT_EQ(in.readShort(), -2);
  uint32_t count = 0;
  void* chunk = in.readChunk(count);
  EXPECT_EQ(std::string(static_cast<char*>(chunk), count), "xyz");
  // The chunk is memory of its own, which the caller has to free.
  std::free(chunk);
  EXPECT_FALSE(in.hasFailed());
  EXPECT_EQ(in.readString(), "");  // its zero is missing
  EXPECT_TRUE(in.hasFailed());
  // The failed text used up its length alone. The two letters that are left are too few for this
  // number, and skipping them reaches the end.
  EXPECT_EQ(in.readInt32(), 0);
  EXPECT_TRUE(in.skip(2));
  EXPECT_TRUE(in.isEnd());
}

TEST_F(Collaboration, ABlobByItsBytes) {
  auto* line = new KyDbLine({1, 2, 3}, {4, 5, 6});
  line->setColor(KyCmColor(1, 2, 3));
  line->setXData(
      QvResbufChain(Qv::kyutBuildList(1001, "APP", 1040, 0.5, kIdValue, a.drawing.zeroLayerId().asOldId(), 0))
          .get());
  addEntity(a.drawing, line);
  const auto reals = [](std::initializer_list<double> values) {
    std::string bytes;
    for (const double value : values) bytes += bytesOf(value);
    return bytes;
  };
  // Codes of extended data take two bytes, the low one first: 1001 is 0x03E9 and stands as E9 03,
  // 1040 is 0x0410 and stands as 10 04. The layer's id is written as the text of its handle, "10".
  const std::string object = "\0\1\0"s + textOf("APP") + bytesOf(3) + "\xE9\3\x0B" + textOf("APP") +
                             "\x10\4\x0D" + reals({0.5}) + "\xC0\xE0\x10" + textOf("10") + '\0';
  const std::string entity = "\3\2\1\3"s + textOf("10") + textOf("20") + reals({1}) + bytesOf(0) +
                             bytesOf(-1) + reals({0, 0, 1}) + textOf("") + bytesOf(1.0f) + '\xFF' +
                             reals({0});
  const std::string blob = takeBlob(a.drawing);
  EXPECT_EQ(
      blob,
      blobOf({{true, "10000000000012C", "KyDbLine", "7", "", object + entity + reals({1, 2, 3, 4, 5, 6})}}));
  // The answer is 1 where a blob changed something and 0 where it didn't. It is no count of
  // records: a blob with two lines gives 1 too.
  EXPECT_EQ(applyBlob(b.drawing, blob), 1);
  expectEqual(a, b);
  EXPECT_TRUE(b.drawing.isModifyed());
  // Applied changes aren't recorded as the receiver's own; otherwise blobs would go back and forth
  // without end.
  EXPECT_EQ(takeBlob(b.drawing), "");
}

TEST_F(Collaboration, RecordsOnlyWithBothIdsAndSendsFewRecords) {
  // With a user id of 0 nothing is recorded, so this line stays unknown to the other copy.
  controlOf(a.drawing).setUserId(0);
  addLine();
  EXPECT_TRUE(controlOf(a.drawing).IsEmpty());
  controlOf(a.drawing).setUserId(1);

  const KyDbObjectId line = addLine();
  for (uint16_t color = 1; color < 9; ++color) paint(line, color);
  // One creation and eight colours are sent as three records, not nine.
  EXPECT_EQ(send(a), "+KyDbLine KyDbLine KyDbLine");
  paint(line, 1);
  erase(line);
  // The new colour and the erasing go out as one record.
  EXPECT_EQ(send(a), "KyDbLine");
  EXPECT_TRUE(b.own(line).peek()->isErased());

  KyDbObjectPointer<KyDbEntity>(addLine(), KyDb::kForWrite).clear();
  // A header with a count of 0, which is not the same as the empty text that a copy without
  // recorded changes gives.
  EXPECT_EQ(takeBlob(a.drawing), blobOf({}));
}

TEST_F(Collaboration, APauseInSharingIsNoneForUndo) {
  QvUndo& undo = *a.drawing.undoController();
  undo.EnableRecordUndo(true);
  // Cleared so that the undo data found below can come from the new line alone.
  undo.Clear();
  {
    // Sharing pauses until this object goes out of scope, and the check after the block expects it
    // to be on again.
    const CTempNoRecordCoordinateObjectData unshared(&a.drawing);
    addLine();
  }
  EXPECT_TRUE(controlOf(a.drawing).IsEmpty() && controlOf(a.drawing).IsEnable());
  EXPECT_FALSE(undo.UndoDataIsEmpty());
}

TEST_F(Collaboration, WhatWasErasedUnsentWaitsUntilItIsRevivedOrNamed) {
  // Makes a chain: the line refers to the layer, and the layer to the linetype.
  const KyDbObjectId linetype = addRecord(a.drawing, "dots", new KyDbLinetypeTableRecord);
  auto* record = new KyDbLayerTableRecord;
  record->setLinetypeObjectId(linetype);
  const KyDbObjectId layer = addRecord(a.drawing, "walls", record), line = addLine();
  QvWritable<KyDbEntity>(line)->setLayer(layer);
  for (const KyDbObjectId id : {linetype, layer, line}) erase(id);
  // The three objects were made and erased before anything was sent, so they are held back. Their
  // tables have changed all the same and are sent.
  EXPECT_EQ(send(a), "KyDbLinetypeTable KyDbLayerTable");
  EXPECT_TRUE(controlOf(a.drawing).IsEmpty());

  erase(line, false);
  // Reviving the line brings what it refers to along, and before it: the linetype, then the layer
  // that uses it, then the line.
  EXPECT_EQ(send(a), "+KyDbLinetypeTableRecord +KyDbLayerTableRecord +KyDbLine KyDbLine");
  // The layer is sent because the line needs it, but it is still erased in the sender and so
  // arrives erased.
  EXPECT_TRUE(b.own(layer).peek()->isErased());
  expectEqual(a, b);
}

TEST_F(Collaboration, WhatComesBackArrivesWholeInACopyWithoutIt) {
  KyDbObjectId block, reference, dimension, toGenerated;
  {
    // All this is made and erased while sharing pauses, so the other copy has heard of none of it.
    // When it comes back, the blob must carry the contents too: lines in blocks, the attribute,
    // the extension dictionary and its entry.
    const CTempNoRecordCoordinateObjectData unshared(&a.drawing);
    const KyDbObjectId generated = addRecord(a.drawing, "*U1", new KyDbBlockTableRecord);
    addEntity(a.drawing, new KyDbLine, generated);
    toGenerated = addEntity(a.drawing, new KyDbBlockReference({}, generated));
    dimension = addEntity(a.drawing, new KyDbAlignedDimension({}, {4, 1, 0}, {2, 3, 0}));
    a.selection({-9, -9, 0}, {9, 9, 0});  // draws its picture
    block = addRecord(a.drawing, "door", new KyDbBlockTableRecord);
    addEntity(a.drawing, new KyDbLine, block);
    reference = addEntity(a.drawing, new KyDbBlockReference({}, block));
    appendAttribute(reference);
    QvWritable<KyDbObject>(reference)->createExtensionDictionary();
    setAt(reference.peek()->extensionDictionary(), "price", new KyDbXrecord);
    for (const KyDbObjectId id : {block, reference, dimension, toGenerated}) erase(id);
  }
  addEntity(a.drawing, new KyDbBlockReference({5, 5, 0}, block));
  send(a);  // the other copy doesn't know this block
  // The reference comes back before its block here, so a right result can't depend on blocks being
  // revived first.
  for (const KyDbObjectId id : {reference, block, dimension, toGenerated}) erase(id, false);
  send(a);
  expectEqual(a, b);
  expectNoneIsLost(b);
}

// One copy was opened while the layer was erased. The layer comes back while someone changes a line on it.
TEST_F(Collaboration, WhatOthersDoMeanwhileToWhatRefersToItStays) {
  Copy c(3);
  // Handles chosen by hand make the lines the same objects in three drawings that have exchanged
  // nothing so far.
  const KyDbHandle layer(0x500), untouched(0x501), painted(0x502);
  for (Copy* copy : {&a, &b, &c}) {
    const CTempNoRecordCoordinateObjectData unshared(&copy->drawing);
    KyDbObjectId walls;
    // The second copy never gets the layer, so its lines are given a null layer id, as if they had
    // been read without it.
    if (copy != &b) {
      auto* record = new KyDbLayerTableRecord;
      record->imp()->setAcDbHandle(layer);
      walls = addRecord(copy->drawing, "walls", record);
    }
    for (const KyDbHandle handle : {untouched, painted}) {
      auto* line = new KyDbLine;
      line->imp()->setAcDbHandle(handle);
      line->setLayer(walls);
      addEntity(copy->drawing, line);
    }
    if (copy != &b) erase(walls);
  }
  const auto in = [](const Copy& copy, KyDbHandle handle) {
    return QvCooperateDwgFiler::idOf(copy.drawing, handle);
  };
  paint(in(c, painted), 1);
  erase(in(a, layer), false);
  // The painted line arrives first, although the second copy doesn't know its layer yet. The layer
  // follows with the next blob.
  for (const std::string& blob : {takeBlob(c.drawing), takeBlob(a.drawing)}) {
    for (Copy* copy : {&a, &b, &c}) applyBlob(copy->drawing, blob);
  }
  // The revived layer must not bring back an older state of the line that was painted meanwhile.
  EXPECT_EQ(peekAs<KyDbEntity>(in(b, painted))->colorIndex(), 1);
  // Nobody edited this line, yet it must find its layer again once the layer arrives.
  EXPECT_EQ(peekAs<KyDbEntity>(in(b, untouched))->layerId(), in(b, layer));
  expectEqual(a, b);
  expectEqual(a, c);
}

TEST_F(Collaboration, ViewportsFollowTheNameOfALayerThatIsFrozenInThem) {
  const KyDbObjectId layer = addRecord(a.drawing, "walls", new KyDbLayerTableRecord);
  const KyDbObjectId viewport =
      addEntity(a.drawing, freezing("walls", new KyDbViewport), addSheet(a.drawing, "plan").block);
  // Sends first, so a rename, its undo and its redo each have to reach the other copy as changes
  // of their own.
  const auto expectFrozen = [&](const char* name) {
    send(a);
    for (const Copy* copy : {&a, &b}) {
      EXPECT_EQ(peekAs<KyDbSymbolTableRecord>(copy->own(layer))->name(), name);
      EXPECT_EQ(peekAs<KyDbViewport>(copy->own(viewport))->getViewportImp()->frozenLayers(),
                std::vector{copy->own(layer)});
    }
  };
  // Opens a command, so that UndoCmd takes back the rename and not the making of the layer.
  a.drawing.undoController()->InCmdFlag("RENAME", 0);
  QvWritable<KyDbLayerTableRecord>(layer)->setName("Walls");
  expectFrozen("Walls");
  a.drawing.undoController()->UndoCmd();
  expectFrozen("walls");
  a.drawing.undoController()->RedoCmd();
  expectFrozen("Walls");
}

TEST_F(Collaboration, AnObjectThatIsStillOpenFollowsOnceItIsClosed) {
  auto* line = new KyDbLine;
  QvWritable<KyDbBlockTableRecord>(a.drawing.modelSpace())->appendAcDbEntity(line);
  // The line is sent as new although it is open; the colour set after this blob needs a record of
  // its own.
  EXPECT_EQ(send(a), "+KyDbLine");
  line->setColorIndex(1);
  line->close();
  // The record has no plus: the object is known by now, and closing it adds just the edit.
  EXPECT_EQ(send(a), "KyDbLine");
  expectEqual(a, b);
}

TEST_F(Collaboration, ItsOwnBlobRestoresOnlyWhatAPeerOverwrote) {
  const KyDbObjectId line = addLine();
  send(a);
  paint(line, 1);
  paint(b.own(line), 2);
  const std::string own = takeBlob(a.drawing);
  // The line still has the colour that this blob brings, so there is nothing to do.
  EXPECT_EQ(applyBlob(a.drawing, own), 0);
  EXPECT_EQ(applyBlob(a.drawing, takeBlob(b.drawing)), 1);
  EXPECT_EQ(peekAs<KyDbEntity>(line)->colorIndex(), 2);
  // The relay returns blobs in one order for all copies. A blob of one's own that comes back after
  // a peer's must win here as it does at the peer, or the copies would differ.
  EXPECT_EQ(applyBlob(a.drawing, own), 1);
  EXPECT_EQ(peekAs<KyDbEntity>(line)->colorIndex(), 1);

  // It also brings back what a peer has erased. No blob follows by itself: that could undo what others do
  // meanwhile.
  applyBlob(b.drawing, own);
  erase(b.own(line));
  applyBlob(a.drawing, takeBlob(b.drawing));
  applyBlob(a.drawing, own);
  EXPECT_FALSE(line.isObjectEraseSataus());
  EXPECT_EQ(takeBlob(a.drawing), "");
}

TEST_F(Collaboration, DictionariesGroupsAndCopiedAttributesArrive) {
  fillDrawing(a.drawing);
  const KyDbObjectId original = addEntity(a.drawing, new KyDbBlockReference);
  appendAttribute(original);
  const KyDbObjectId copied = addEntity(a.drawing, qvCloneWithOwned(*peekAs<KyDbEntity>(original)).release());
  send(a);
  expectEqual(a, b);
  const KyDbObjectId dictionary = entitiesOf(b.drawing).back()->extensionDictionary();
  EXPECT_EQ(dictionary, b.own(entitiesOf(a.drawing).back()->extensionDictionary()));
  EXPECT_TRUE(peekAs<KyDbDictionary>(dictionary)->has("more"));

  // Undo leaves alone what the peer has given the same owners meanwhile.
  b.drawing.undoController()->InCmdFlag("CHANGE", 0);
  paint(b.own(copied), 1);
  setAt(dictionary, "mine", new KyDbXrecord);
  appendAttribute(copied);
  QvWritable<KyDbEntity>(copied)->createExtensionDictionary();
  setAt(a.own(dictionary), "theirs", new KyDbXrecord);
  send(a);
  b.drawing.undoController()->UndoCmd();
  // One attribute came with the copied reference, and the first copy added another. Restoring the
  // list as it was before the command would lose the second.
  EXPECT_EQ(peekAs<KyDbEntity>(b.own(copied))->GetInnerListId().size(), 2u);
  EXPECT_FALSE(b.own(copied).peek()->extensionDictionary().isNull());
  EXPECT_TRUE(peekAs<KyDbDictionary>(dictionary)->has("theirs"));
  EXPECT_FALSE(peekAs<KyDbDictionary>(dictionary)->has("mine"));
}

TEST_F(Collaboration, CopiesMeanTheSameByANameThatEachHasGiven) {
  for (const bool isFirstSentFirst : {true, false}) {
    // A second name lets the second round start without the layer and the entry of the first.
    const QvStringA name = isFirstSentFirst ? "walls" : "doors";
    std::vector<std::string> blobs;
    std::set<KyDbHandle> layers, entries;
    for (const Copy* copy : {&a, &b}) {
      const KyDbObjectPointerBase<KyDbLayerTableRecord> layer(new KyDbLayerTableRecord);
      layer->setName(name);
      KyDbSymbolTablePointer<KyDbLayerTable>(&copy->drawing, KyDb::kForWrite)->add(layer.object());
      layers.insert(layer->imp()->handle());
      entries.insert(
          objIdToHandle(setAt(copy->drawing.namedObjectsDictionaryId(), name.c_str(), new KyDbXrecord)));
    }
    // Both blobs are taken before either is applied, so neither copy knows of the other's layer
    // when it makes its own.
    for (const Copy* copy : {&a, &b}) blobs.push_back(takeBlob(copy->drawing));
    if (!isFirstSentFirst) std::swap(blobs[0], blobs[1]);
    for (const std::string& blob : blobs) {
      for (const Copy* copy : {&a, &b}) applyBlob(copy->drawing, blob);
    }
    for (const Copy* copy : {&a, &b}) {
      KyDbObjectId layer, entry;
      peekAs<KyDbLayerTable>(copy->drawing.layerTableId())->getAt(name, layer);
      peekAs<KyDbDictionary>(copy->drawing.namedObjectsDictionaryId())->getAt(name, entry);
      // The set is sorted, so its first element is the lower of the two handles. That one wins
      // whichever blob comes first, which lets the copies agree without asking each other.
      EXPECT_EQ(objIdToHandle(layer), *layers.begin());
      EXPECT_EQ(objIdToHandle(entry), *entries.begin());
    }
  }
}

// One copy makes it and takes that back, the other makes it once more.
TEST_F(Collaboration, WhatWasTakenBackCanBeMadeByAPeer) {
  a.drawing.undoController()->InCmdFlag("LINE", 0);
  const KyDbObjectId line = addLine();
  // A second command, so that undo takes back the picture and the dictionary but leaves the line.
  a.drawing.undoController()->InCmdFlag("ATTACH", 0);
  const KyDbObjectId picture = KrxDbgUtils::addImageDefine("logo.png", nullptr, &a.drawing);
  QvWritable<KyDbObject>(line)->createExtensionDictionary();
  const KyDbObjectId dictionary = line.peek()->extensionDictionary();
  send(a);
  a.drawing.undoController()->UndoCmd();
  EXPECT_TRUE(picture.isObjectEraseSataus() && dictionary.isObjectEraseSataus());
  send(a);
  // The peer gets the erased object back under its old handle, not a second one beside it.
  EXPECT_EQ(KrxDbgUtils::addImageDefine("logo.png", nullptr, &b.drawing), b.own(picture));
  EXPECT_EQ(QvWritable<KyDbObject>(b.own(line))->createExtensionDictionary(), Kyad::eOk);
  EXPECT_FALSE(b.own(line).peek()->extensionDictionary().isObjectEraseSataus());
  send(b);
  expectEqual(a, b);
  expectNoneIsLost(a);
  // The first copy sees its own object revived, so ids that it kept from before are valid again.
  EXPECT_EQ(line.peek()->extensionDictionary(), dictionary);
  EXPECT_FALSE(picture.isObjectEraseSataus());
}

TEST_F(Collaboration, InsertedDrawingsArriveWithTheirReferences) {
  KyDbDatabase source;
  fillDrawing(source);
  KyDbObjectId block;
  ASSERT_EQ(a.drawing.insert(block, "part", &source), Kyad::eOk);
  // The same drawing comes in twice, once as a block and once merged, so its names meet the ones
  // already there.
  ASSERT_EQ(a.drawing.Marge(&source), Kyad::eOk);
  send(a);
  expectEqual(a, b);
}

TEST_F(Collaboration, ABrokenFrameChangesNothing) {
  addLine();
  addLine();
  const std::string blob = takeBlob(a.drawing);
  // Tries the blob cut off after each of its bytes. The drawing must still be empty afterwards: a
  // blob whose frame is broken isn't applied in part.
  for (size_t size = 0; size < blob.size(); ++size) EXPECT_EQ(applyBlob(b.drawing, blob.substr(0, size)), 0);
  // Puts a huge number in place of the count of records (61), the size of the first record's data
  // (65) and the length of its handle (70, after 4 bytes of size and 1 for new or not).
  for (const size_t count : {61, 65, 70}) {
    EXPECT_EQ(applyBlob(b.drawing, std::string(blob).replace(count, 4, bytesOf(INT32_MAX))), 0);
  }
  EXPECT_TRUE(entitiesOf(b.drawing).empty());
  // Bytes behind the last record do no harm.
  EXPECT_EQ(applyBlob(b.drawing, blob + "more"), 1);
  expectEqual(a, b);
}

TEST_F(Collaboration, ARecordThatMakesNoSenseIsSkipped) {
  const KyDbObjectId id = addLine();
  send(a);
  // The colour isn't sent, so the fields taken below differ from those in the other copy. A record
  // that was wrongly applied would show.
  paint(id, 1);
  const std::string handle = objIdToHandle(id).getString().bytes(), line = fieldsOf(*id.peek());
  const std::string layer = fieldsOf(*a.drawing.zeroLayerId().peek());
  // The code is what the receiver reports for a skipped record: 73 where a new object's handle is
  // taken, 74 where the object to edit is missing. The other cases stay at 0 and must be skipped
  // without a report.
  const struct {
    Record record;
    uint32_t code = 0;
  } cases[] = {
      {{true, handle, "KyDbLine", "7", "", line}, 73},
      {{false, "ABC", "KyDbLine", "", "", line}, 74},
      {{false, handle, "KyDbLine", "", "", line.substr(0, line.size() - 1)}},
      {{false, handle, "KyDbRay", "", "", line}},
      {{false, "7", "KyDbBlockTableRecord", "", "",
        '\1' + fieldsOf(*a.drawing.modelSpace().peek()).substr(1)}},
      {{true, "AB0", "KyDbLine", "7", "", line.substr(0, line.size() - 1)}},
      {{true, "0", "KyDbLine", "7", "", line}},
      {{true, "ABG", "KyDbLine", "7", "", line}},
      {{true, "FFFFFFFFFFFFF0", "KyDbLine", "7", "", line}},
      {{true, "ABC", "KyDbLine", "999", "", line}},
      {{true, "ABC", "KyDbLine", handle, "", line}},
      {{true, "ABC", "Stranger", "7", "", line}},
      {{true, "ABC", "KyDbDatabase", "17", "key", line}},
      {{true, "ABC", "KyDbUndoFiler", "17", "key", line}},
      {{true, "ABC", "KyDbLayerTableRecord", "4", "", layer}},
      {{true, "ABC", "KyDbLayerTableRecord", "7", "", layer}},
  };
  const auto before = contentOf(b);
  for (const auto& [record, code] : cases) {
    SCOPED_TRACE(record.handle + " " + record.className);
    QvOnTimerInfo info;
    EXPECT_EQ(applyBlob(b.drawing, blobOf({record}), &info), 0);
    // The second call passes no info and must do the same. Adding its answer to the reported code
    // checks both at once: with 0 applied, 73 has to come out as 0 + 73.
    EXPECT_EQ(applyBlob(b.drawing, blobOf({record})) + (info.records.empty() ? 0 : info.records[0].value),
              0 + code);
    EXPECT_TRUE(contentOf(b) == before);
  }
  // A bad record doesn't stop the good one after it, and surplus bytes behind the fields of the
  // good one are ignored.
  EXPECT_EQ(
      applyBlob(b.drawing, blobOf({cases[2].record, {false, handle, "KyDbLine", "", "", line + "more"}})), 1);
  expectEqual(a, b);
}

// What only one kind of entity can do.
void editItsOwn(KyDbEntity& entity, int number) {
  const KyGePoint3d at(number, 1, 0);
  const std::string text = "text " + std::to_string(number);
  if (auto* custom = KyDbCustomEntity::cast(&entity)) {
    // The map is written directly and not through a setter of the entity, so the change has to be
    // announced first.
    custom->assertWrite();
    KyDbCustomEntityDwgFiler(custom->getMap()).SetPoint("at", at);
  }
  if (auto* line = KyDbLine::cast(&entity)) line->setEndPoint(at);
  // The number may be 0, and the added 1 keeps the radius above it.
  if (auto* circle = KyDbCircle::cast(&entity)) circle->setRadius(number + 1);
  if (auto* polyline = KyDbPolyline::cast(&entity)) polyline->addVertexAt(at, 0.5);
  if (auto* written = KyDbText::cast(&entity)) written->setTextString(text.c_str());
  if (auto* lines = KyDbMText::cast(&entity)) lines->setContents(text.c_str());
  if (auto* dimension = KyDbDimension::cast(&entity)) dimension->setDimensionText(text.c_str());
  if (auto* image = KyDbRasterImage::cast(&entity))
    image->setImageDefId(KrxDbgUtils::addImageDefine(text.c_str(), nullptr, entity.database()));
}

// Changes one copy at random.
class Editor {
 public:
  // The editors share one generator by reference, so a single seed decides the whole run.
  Editor(uint64_t user, std::mt19937& random) : copy(user), random_(random) {}

  void change() {
    // In three of four changes the lists stay as they are, so they also hold objects that a peer
    // has erased or changed since.
    if (below(4) == 0) gather();
    drawing_.undoController()->InCmdFlag("CHANGE", 0);
    // Of 26 values, 0 to 3 add an entity, 4 to 9 edit one, 10 and 11 erase or revive. The values
    // 23 to 25 have no case and undo.
    const int choice = below(26);
    if (choice < 4) return addAnEntity();
    if (choice < 10) return editEntity();
    if (choice < 12) return eraseOrRevive();
    switch (choice) {
      case 12:
        return addARecord();
      case 13:
        // An empty list gives a null id, and the condition then skips the change.
        if (QvWritable<KyDbSymbolTableRecord> record{anyOf(records_)}) record->setName(name().c_str());
        return;
      case 14:
        if (QvWritable<KyDbLayerTableRecord> layer{any<KyDbLayerTableRecord>()})
          layer->setIsFrozen(below(4) == 0);
        if (QvWritable<KyDbBlockTableRecord> block{any<KyDbBlockTableRecord>()}) block->setOrigin(point());
        return;
      case 15:
        return addReference();
      case 16:
        return addAttribute();
      case 17:
        return setExtendedData();
      case 18:
      case 19:
        if (const QvWritable<KyDbEntity> entity{anyOf(entities_)}) editItsOwn(*entity, below(20));
        return;
      case 20:
      case 21:
        return addEntry();
      case 22:
        return combine();
      default:
        drawing_.undoController()->UndoCmd();
        if (below(3) == 0) drawing_.undoController()->RedoCmd();
    }
  }

  Copy copy;

 private:
  // The limit must not be 0, which is why anyOf asks for an empty list first.
  int below(size_t limit) { return static_cast<int>(random_() % limit); }
  // Quarters from 0 to 99.75 are exact in binary, so the coordinates start without rounding.
  KyGePoint3d point() { return {below(400) / 4.0, below(400) / 4.0, 0}; }
  // Twelve names for three users, so that they often give the same one.
  std::string name() { return "N" + std::to_string(below(12)); }

  // Half of the changes meet the same few objects.
  KyDbObjectId anyOf(const std::vector<KyDbObjectId>& ids) {
    return ids.empty() ? KyDbObjectId() : ids[below(below(2) ? ids.size() : std::min<size_t>(ids.size(), 4))];
  }
  template <class T>
  KyDbObjectId any(const std::vector<KyDbObjectId>* among = nullptr) {
    std::vector<KyDbObjectId> ids;
    // The pointer that peekAs gives serves as the condition: it is null for objects of another
    // class.
    std::ranges::copy_if(among ? *among : records_, std::back_inserter(ids), peekAs<T>);
    return anyOf(ids);
  }

  // The blocks of dimensions are the engine's own.
  void gather() {
    entities_.clear();
    records_.clear();
    const auto isOurs = [](const KyDbObject* object) {
      const auto* record = KyDbSymbolTableRecord::cast(object);
      // Tells the editors' own records by the first letter that name() gives them.
      return record && record->name().bytes().starts_with('N');
    };
    for (const auto& [handle, object] : copy.objects()) {
      const KyDbObjectId owner = object->ownerId();
      if (isOurs(object)) records_.push_back(object->objectId());
      // Attributes belong to a reference and not to a block, so they need a condition of their
      // own.
      if (owner == drawing_.modelSpace() || isOurs(owner.peek()) || KyDbAttribute::cast(object)) {
        entities_.push_back(object->objectId());
      }
    }
  }

  void addAnEntity() {
    // Goes through the kinds in turn from a random start, so that none is left out for long.
    KyDbEntity* entity = kEntityMakers[nextKind_++ % kEntityMakers.size()](point());
    const KyDbObjectId block = below(4) ? KyDbObjectId() : any<KyDbBlockTableRecord>();
    // An erased block isn't filled; its place is taken by the null id that three of four draws
    // give anyway.
    entities_.push_back(addEntity(drawing_, entity, block.isObjectEraseSataus() ? KyDbObjectId() : block));
  }

  void addReference() {
    entities_.push_back(addEntity(drawing_, new KyDbBlockReference(point(), any<KyDbBlockTableRecord>())));
  }

  void addAttribute() {
    const QvWritable<KyDbBlockReference> reference(any<KyDbBlockReference>(&entities_));
    const KyDbObjectPointerBase<KyDbAttribute> attribute(new KyDbAttribute(point(), "7", "NO"));
    attribute->setInvisible(false);
    if (reference) reference->appendAttribute(attribute.object());
  }

  template <class T>
  KyDbObjectId addNamed() {
    return addRecord(drawing_, name().c_str(), new T);
  }
  void addARecord() {
    // One instance of addNamed for each kind of record, all with the same signature, so that a
    // random index can choose among them.
    constexpr KyDbObjectId (Editor::*kAdders[])() = {
        &Editor::addNamed<KyDbLayerTableRecord>,    &Editor::addNamed<KyDbBlockTableRecord>,
        &Editor::addNamed<KyDbLinetypeTableRecord>, &Editor::addNamed<KyDbTextStyleTableRecord>,
        &Editor::addNamed<KyDbDimStyleTableRecord>, &Editor::addNamed<KyDbRegAppTableRecord>};
    records_.push_back((this->*kAdders[below(std::size(kAdders))])());
  }

  void editEntity() {
    const QvWritable<KyDbEntity> entity(anyOf(entities_));
    const int choice = below(4);
    if (!entity) return;
    if (choice == 0) entity->setColorIndex(static_cast<uint16_t>(below(256)));
    if (choice == 1) entity->setLayer(any<KyDbLayerTableRecord>());
    if (choice >= 2) entity->transformBy(KyGeMatrix3d::rotation(below(7), KyGeVector3d::kZAxis, {50, 50, 0}));
  }

  void eraseOrRevive() {
    if (QvWritable<KyDbObject> object{anyOf(below(3) ? entities_ : records_)})
      object->erase(!object->isErased());
  }

  // In one of the drawing's dictionaries, or in one of an object's own.
  void addEntry() {
    if (below(2)) {
      KrxDbgUtils::addImageDefine((name() + ".png").c_str(), nullptr, &drawing_);
    } else if (QvWritable<KyDbObject> object{anyOf(entities_)}) {
      object->createExtensionDictionary();
      setAt(object->extensionDictionary(), name().c_str(), new KyDbXrecord);
    }
  }

  // With another drawing, whose names are of the same stock.
  void combine() {
    KyDbDatabase other;
    // The names come from the same twelve, so combining has to settle layers and blocks that both
    // drawings have.
    const KyDbObjectId block = addRecord(other, name().c_str(), new KyDbBlockTableRecord);
    other.setClayer(addRecord(other, name().c_str(), new KyDbLayerTableRecord));
    addEntity(other, new KyDbLine(point(), point()), block);
    addEntity(other, new KyDbBlockReference(point(), block));
    KyDbObjectId inserted;
    below(2) ? drawing_.Marge(&other) : drawing_.insert(inserted, name().c_str(), &other, below(2));
  }

  void setExtendedData() {
    // The data holds the id of some entity, so references in extended data have to survive the way
    // to the others too.
    const QvResbufChain data(
        Qv::kyutBuildList(1001, name().c_str(), 1071, below(99), kIdValue, anyOf(entities_).asOldId(), 0));
    if (QvWritable<KyDbObject> object{anyOf(below(3) ? entities_ : records_)}) object->setXData(data.get());
  }

  // Initialized from the copy, which therefore has to be declared above it. In the same way
  // nextKind_ needs random_ before it.
  KyDbDatabase& drawing_ = copy.drawing;
  std::mt19937& random_;
  std::vector<KyDbObjectId> entities_, records_;
  size_t nextKind_ = random_();
};

class RandomChanges : public Collaboration, public testing::WithParamInterface<int> {};

TEST_P(RandomChanges, LeaveThreeCopiesEqual) {
  std::mt19937 random(GetParam());
  Editor editors[] = {{1, random}, {2, random}, {3, random}};
  // Blobs wait in two places: in one queue for each sender until the relay takes them, and in one
  // for each receiver until they are applied. Delays in both let edits cross on their way.
  std::deque<std::string> toRelay[3], fromRelay[3];
  // Each step answers whether it had something to do.
  const auto take = [&](int who) {
    if (controlOf(editors[who].copy.drawing).IsEmpty()) return false;
    toRelay[who].push_back(takeBlob(editors[who].copy.drawing));
    return true;
  };
  const auto relay = [&](int who) {
    if (toRelay[who].empty()) return false;
    // A blob enters the three queues at the same moment, the sender's included. So all copies
    // apply the same blobs in the same order, however late each of them is.
    for (auto& queue : fromRelay) queue.push_back(toRelay[who].front());
    toRelay[who].pop_front();
    return true;
  };
  const auto deliver = [&](int who) {
    if (fromRelay[who].empty()) return false;
    QvOnTimerInfo skipped;
    applyBlob(editors[who].copy.drawing, fromRelay[who].front(), &skipped);
    // Edits that cross may conflict, but none of their records may be left out as senseless.
    EXPECT_TRUE(skipped.records.empty());
    fromRelay[who].pop_front();
    return true;
  };
  const KyGePoint3d corner(5, 5, 0), opposite(80, 90, 0);

  // Deliveries are tried more often than blobs are taken, so the queues stay short but are seldom
  // in step.
  for (int step = 0; step < 700; ++step) {
    editors[random() % 3].change();
    if (random() % 4 == 0) take(random() % 3);
    if (random() % 3 == 0) relay(random() % 3);
    if (random() % 10 != 0) deliver(random() % 3);
    // So that there are boxes and displays to grow stale.
    if (random() % 40 == 0) editors[random() % 3].copy.selection(corner, opposite);
    if (random() % 20 == 0) editors[random() % 3].copy.bounds();
  }
  // Drains the queues: exchange clears the flag before each round, and the loop ends after one in
  // which nobody had anything to take, relay or deliver.
  for (bool isBusy = true; std::exchange(isBusy, false);) {
    for (int who = 0; who < 3; ++who) {
      while (take(who) || relay(who) || deliver(who)) isBusy = true;
    }
  }

  Copy& first = editors[0].copy;
  // Makes sure that the comparison below isn't one of empty selections.
  EXPECT_GT(first.selection(corner, opposite).size(), 5u);
  for (Copy* other : {&editors[1].copy, &editors[2].copy}) {
    EXPECT_EQ(first.selection(corner, opposite), other->selection(corner, opposite));
    EXPECT_EQ(first.bounds(), other->bounds());
  }
  expectEqual(first, editors[1].copy);
  expectEqual(first, editors[2].copy);
  for (const Editor& editor : editors) expectNoneIsLost(editor.copy);
}
// The end is not included, so the seeds are 1 to 20.
INSTANTIATE_TEST_SUITE_P(Seeds, RandomChanges, testing::Range(1, 21));

TEST_F(Collaboration, TheLogWritesOnlyWhileItIsEnabled) {
  const TemporaryFolder folder;
  // The log is one object for the whole process, so the test has to switch it off and clear its
  // folder at the end.
  QvCoordinateLog& log = QvCoordinateLog::Instance();
  log.setLogDir(folder.path());
  log.setSourceTag("desk");
  log.setWorkId(7);
  log.setUserId(2);
  addLine();
  testing::internal::CaptureStdout();
  // Taken before the log is enabled, so it must leave no line in the expected text.
  const std::string blob = takeBlob(a.drawing);
  log.setEnable(true);
  // Cut short, the blob fails and gives the error line, still with the tag and with work 7 and
  // user 2.
  applyBlob(b.drawing, blob.substr(0, 99));
  // The same folder with a slash at its end must lead to the same file. After the reset, the lines
  // carry 0 for work and user.
  log.setLogDir(folder.path() + "/");
  log.setSourceTag("");
  log.reset();
  applyBlob(b.drawing, blob);
  const std::string space = objIdToHandle(b.drawing.modelSpace()).getString().bytes();
  // The owner is real and the class unknown, so the class is the reason for the message.
  applyBlob(b.drawing, blobOf({{true, "777", "Marker", space, "", ""}}));
  // This line goes to the file alone, without a time; the last check adds it to the printed text.
  log.appendLine("ready");
  log.setEnable(false);
  log.setLogDir("");
  const std::string printed = testing::internal::GetCapturedStdout();

  const std::string time = R"(\[\d{4}-\d\d-\d\d \d\d:\d\d:\d\d\.\d{3}\])";
  // A dot doesn't match a line break in these expressions, so each part covers exactly one line.
  const std::regex lines(
      R"(\[desk\] )" + time + R"(\[ERROR\]\[work:7,user:2\] Qv: setBinData.*\n)" + time +
      R"(\[INFO\]\[work:0,user:0\] addNewObject: handle 10000000000012C, class KyDbLine\n)" + time +
      R"(\[ERROR\]\[work:0,user:0\] Qv: setBinData: .* Marker is left out: this copy lacks the class\n)");
  EXPECT_TRUE(std::regex_match(printed, lines)) << printed;
  const std::filesystem::path file = *std::filesystem::directory_iterator(folder.path());
  EXPECT_TRUE(std::regex_match(file.filename().string(), std::regex(R"(coordinate_\d{8}\.log)")));
  // The qualified name picks the function that reads a file; the one in this namespace takes a
  // Copy and hides it.
  EXPECT_EQ(::contentOf(file), printed + "ready\n");
}

}  // namespace
