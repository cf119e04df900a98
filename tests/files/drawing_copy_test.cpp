/*
 * Checks what happens when drawings are combined by insert, Marge, wblock and qvBringAlong, or
 * when a block is cloned. MixedDrawing fills drawings with objects that bear marks, and
 * Description turns an object into a text in which references appear as what they lead to, so an
 * original and its copy read alike although their ids differ. The first test compares whole
 * drawings this way for many seeds. The Combining tests after it use small drawings made by hand,
 * where a block is shown by the x of its points, and look at single rules: names, layers, erased
 * records, undo and lifetime.
 */
#include "database/drawing/drawing_copy.h"

#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <memory>
#include <sstream>

#include "database/ids/handle_table.h"
#include "database/objects/dictionary_entry.h"
#include "database/runtime/class_list.h"
#include "database/tables/object_names.h"
#include "files/mixed_drawing.h"
#include "files/single/drawing_reader.h"
#include "files/single/drawing_writer.h"
#include "foundation/json_parameters.h"
#include "foundation/scoped.h"
#include "platform/temporary_folder.h"
#include "services/undo/undo.h"
#include "support/sheets.h"

namespace {

// The other drawing counts its marks from 1, so a mark also tells which drawing an object came
// from.
constexpr int32_t kFirstOfSource = 1000;

// The live ones.
std::vector<const KyDbObject*> objectsOf(const KyDbDatabase& drawing) {
  std::vector<const KyDbObject*> objects;
  std::vector<const QvIdRecord*> lists{drawing.GetInteriorData()->GetIdList()->first()};
  // The lists grow while they are walked, as each block adds the list of its entities. An index
  // stays good when the vector moves its content, which an iterator would not.
  for (size_t i = 0; i < lists.size(); ++i) {
    for (const QvIdRecord* each = lists[i]; each; each = each->next) {
      // An erased block is left out before its entities are looked up, so they don't appear
      // either.
      if (each->has(QvIdRecord::kErased) || each->object == &drawing) continue;
      objects.push_back(each->object);
      if (const auto* block = KyDbBlockTableRecord::cast(each->object))
        lists.push_back(block->blockImp()->firstEntity());
    }
  }
  return objects;
}

std::vector<const KyDbObject*> ownedBy(const KyDbObject& object) {
  const auto* entity = KyDbEntity::cast(&object);
  std::vector<KyDbObjectId> ids = entity ? entity->GetInnerListId() : std::vector<KyDbObjectId>();
  if (const auto* proxy = KyDbProxyEntity::cast(entity)) {
    ids = proxy->getProxyEntityImp()->GetEnttityIds();
    for (const KyDbObjectId id : proxy->getProxyEntityImp()->ownedByRecord().ids()) ids.push_back(id);
  }
  if (const auto* reference = KyDbBlockReference::cast(entity)) ids.push_back(reference->getSpatialFilter());
  // Null ids, such as that of a reference without a spatial filter, are dropped before any id is
  // followed.
  std::erase(ids, KyDbObjectId());
  std::vector<const KyDbObject*> owned;
  for (const KyDbObjectId id : ids) owned.push_back(id.peek());
  return owned;
}

// Objects as texts, with references by what they lead to. All must lead into the object's own drawing.
struct Description {
  // The marks of entities that count as none.
  std::function<bool(int32_t)> isLeftBehind = [](int32_t) { return false; };

  std::string of(const KyDbObject& object) const {
    KyDbDeepCloneFiler filer;
    // Copies lie over what was there, and so may have other numbers.
    const auto* entity = KyDbEntity::cast(&object);
    // The order is set to 0 only while the fields are written out and then put back. The object
    // must end up unchanged, because the source's body is compared before and after copying.
    const float order = entity ? entity->entityImp()->DrawOrderFloat() : 0;
    if (entity) entity->entityImp()->SetDrawOrderDouble(0);
    object.dwgOut(&filer);
    if (entity) entity->entityImp()->SetDrawOrderDouble(order);
    const auto* record = KyDbSymbolTableRecord::cast(&object);
    const auto* proxy = KyDbProxyEntity::cast(&object);
    const auto* kept = proxy ? proxy->getProxyEntityImp()->GetQvCustomEntityData() : nullptr;
    std::ostringstream text;
    text << object.isA()->name() << ':';
    for (const resbuf* node = filer.GetData(); node; node = node->next) {
      // A copied record may get another name, as "*U1" becomes "*U2" when the first is taken, so a
      // record's own name stays out of its text.
      const bool isOwnName = record && node->type == 1000 && record->name() == node->value.string;
      if (!isOwnName) text << ' ' << valueOf(*node, object);
      if (kept && node->type == kExtendedDataEnd) break;  // files have its bytes in place of its fields
    }
    // Owned objects are described inside the text of their owner, to any depth. An owned entity
    // whose owner id names something else is marked astray, so a copy with a wrong owner differs
    // from its original.
    for (const KyDbObject* owned : ownedBy(object)) {
      text << " {" << of(*owned)
           << (KyDbEntity::cast(owned) && owned->ownerId() != object.objectId() ? " astray}" : "}");
    }
    if (kept) {
      text << proxy->getProxyEntityImp()->GetProxyClass().name.c_str() << kept->fields.size();
      for (const KyDbHandle handle : kept->handles) {
        // The handles are looked up in the object's own drawing and shown by their targets, since
        // a copy may have other handles for the same things.
        text << targetOf(object.database()->GetInteriorData()->getHandleTable()->findObjectId(handle),
                         object);
      }
    }
    return text.str();
  }

  std::string valueOf(const resbuf& node, const KyDbObject& holder) const {
    KyDbObjectId id;
    switch (qvNodeValue(node.type)) {
      case QvNodeValue::kName:
        Qv::kydbGetObjectId(id, node.value.name);
        return targetOf(id, holder);
      case QvNodeValue::kId:
        id.setFromOldId(node.value.id.word);
        return targetOf(id, holder);
      case QvNodeValue::kString:
        return node.value.string;
      case QvNodeValue::kChunk:
        // Built from two pointers, so that zero bytes inside the chunk are kept.
        return {node.value.chunk.bytes, node.value.chunk.bytes + node.value.chunk.length};
      case QvNodeValue::kPoint:
        return testing::PrintToString(node.value.point);
      case QvNodeValue::kReal:
        return testing::PrintToString(node.value.real);
      default:
        return std::to_string(qvNodeValue(node.type) == QvNodeValue::kShort ? node.value.shortValue
                                                                            : node.value.longValue);
    }
  }

  std::string targetOf(KyDbObjectId id, const KyDbObject& holder) const {
    if (!id.record()) return "none";
    const KyDbObject* target = id.peek();
    // An id that leads to nothing or into another drawing is the very tie that copying must not
    // leave, so it fails the test at once, whoever asked for the text.
    if (!target || target->database() != holder.database()) {
      ADD_FAILURE() << "a " << holder.isA()->name() << " leads out of its drawing";
      return {};
    }
    const int32_t mark = MixedDrawing::markOf(*target);
    // A style with a generated name serves for all that have the same letters.
    const auto* letters = KyDbTextStyleTableRecord::cast(target);
    if (letters && letters->isAnonymity()) return letters->getTextStyleTableRecordImp()->fileName.bytes();
    if (const auto* record = KyDbSymbolTableRecord::cast(target)) {
      // Names tell records apart, except where a name is generated or is "part", which both
      // drawings may use for different blocks. There the mark decides.
      return record->isAnonymity() || record->name() == "part" ? std::to_string(mark)
                                                               : record->name().bytes();
    }
    if (const auto* style = KyDbMlineStyle::cast(target)) return style->name();
    // An image definition is told by its whole content in place of a mark.
    if (KyDbRasterImageDef::cast(target)) return of(*target);
    // A reference to something that was not copied reads as "none", which is what the copy is
    // expected to hold in its place.
    return isLeftBehind(mark) ? "none" : std::to_string(mark);
  }
};

std::multiset<int32_t> marksIn(const KyDbDatabase& drawing, KyDbObjectId block) {
  std::multiset<int32_t> marks;
  for (const KyDbEntity* entity : entitiesOf(drawing, block)) marks.insert(MixedDrawing::markOf(*entity));
  return marks;
}

// What bears a mark, and for a block the marks of its entities.
std::map<int32_t, std::string> marked(const KyDbDatabase& drawing, const Description& description = {}) {
  std::map<int32_t, std::string> texts;
  for (const KyDbObject* object : objectsOf(drawing)) {
    std::string text = description.of(*object);
    if (KyDbBlockTableRecord::cast(object))
      text += testing::PrintToString(marksIn(drawing, object->objectId()));
    // Objects without a mark get no entry of their own. They show only through the texts of those
    // that refer to them or own them.
    if (const int32_t mark = MixedDrawing::markOf(*object)) texts[mark] = text;
  }
  return texts;
}

void expectSame(std::map<int32_t, std::string> found, const std::map<int32_t, std::string>& expected) {
  EXPECT_EQ(found.size(), expected.size());
  // The map is taken by value because looking up a missing mark adds an empty text to it. The
  // sizes are compared before that can happen, so marks that nobody expected are noticed too.
  for (const auto& [mark, text] : expected) ASSERT_EQ(found[mark], text);
}

KyArray<KyDbObjectId> idsOf(const KyDbDatabase& drawing, KyDbObjectId block = {}) {
  KyArray<KyDbObjectId> ids;
  for (const KyDbEntity* entity : entitiesOf(drawing, block)) ids.append(entity->objectId());
  return ids;
}

KyDbObjectId blockNamed(const KyDbDatabase& drawing, const char* name) {
  return KrxDbgUtils::getSymbolTableRecordId(drawing.blockTableId(), name);
}

// The order matters: the first test picks a way by seed % 4, so seed 6 means kWriteEntities.
enum Way { kInsert, kMerge, kWriteEntities, kWriteBlock };

// Answers the block in which the source's model space has arrived.
KyDbObjectId combine(Way way, KyDbDatabase& source, KyDbDatabase& drawing) {
  KyDbDatabase* target = &drawing;
  // Only insert replaces this id, with that of the new block. The other three ways bring the
  // content into the model space and leave it as it is.
  KyDbObjectId block = drawing.modelSpace();
  const Kyad::ErrorStatus status = way == kInsert          ? drawing.insert(block, "inserted", &source)
                                   : way == kMerge         ? drawing.Marge(&source)
                                   : way == kWriteEntities ? source.wblock(target, idsOf(source), {}, true)
                                                           : source.wblock(target, source.modelSpace());
  EXPECT_EQ(status, Kyad::eOk);
  return block;
}

TEST(DrawingCopy, LosesNothingAndIsTiedToNothing) {
  const TemporaryFolder folder;
  // Sixteen seeds take each of the four ways four times, each time with other content.
  for (uint32_t seed = 0; seed < 16; ++seed) {
    SCOPED_TRACE(seed);
    auto source = std::make_unique<KyDbDatabase>();
    KyDbDatabase drawing;
    MixedDrawing(*source, seed, kFirstOfSource);
    MixedDrawing(drawing, seed + 100, 1, 3);
    // The one block that both may call so is told by its mark.
    if (const KyDbObjectId own = blockNamed(drawing, "part"); !own.isNull())
      QvWritable<KyDbBlockTableRecord>(own)->setName("own");
    // An empty one would get the source's content.
    for (const char* name : {"door", "window"}) {
      const KyDbObjectId own = blockNamed(drawing, name);
      if (!own.isNull()) addEntity(drawing, new KyDbPoint, own);
    }
    drawing.setCelweight(KyDb::LineWeight{50});
    const std::string sourceBefore = bodyOf(*source);
    std::map<int32_t, std::string> expected = marked(drawing);
    std::multiset<int32_t> arrived = marksIn(*source, {});
    // An inserted block holds the source's entities alone. In the other ways they join those
    // already in the model space, so both sets of marks are expected there.
    if (seed % 4 != kInsert) arrived.merge(marksIn(drawing, {}));

    const KyDbObjectId block = combine(static_cast<Way>(seed % 4), *source, drawing);
    // Copying must leave the source as it was, to the last byte of its body.
    EXPECT_EQ(bodyOf(*source), sourceBefore);
    EXPECT_EQ(marksIn(drawing, block), arrived);
    const std::map<int32_t, std::string> found = marked(drawing);
    // Marks that did not arrive count as left behind, so references to them are expected as
    // "none". For those that did arrive, the source's text is what the copy must match, and the
    // drawing's own objects keep the text they had before.
    for (const auto& [mark, text] : marked(*source, {[&](int32_t mark) { return !found.contains(mark); }})) {
      if (found.contains(mark)) expected[mark] = text;
    }
    expectSame(found, expected);

    // With the source gone and another drawing filled, perhaps in the same memory, a pointer that
    // still led into the source would show in the next comparison.
    source.reset();
    KyDbDatabase stranger, opened;
    fillDrawing(stranger);
    expectSame(marked(drawing), expected);
    // Saving and reading once more shows that the combined drawing is also whole as a file.
    ASSERT_EQ(QvFileOpt::saveAs(&drawing, folder / "both.qvweb", nullptr, {}), Kyad::eOk);
    ASSERT_EQ(QvFileOpt::readFile(folder / "both.qvweb", &opened), Kyad::eOk);
    expectSame(marked(opened), expected);
  }
}

// Holds a source and a drawing to combine it with, and shows blocks as short texts. The pointer
// target exists because wblock takes a reference to a pointer, through which it can also hand back
// a drawing that it made.
class Combining : public testing::Test {
 protected:
  static KyDbObjectId addBlock(KyDbDatabase& to, const char* name, double x) {
    const KyDbObjectId block = addRecord(to, name, new KyDbBlockTableRecord);
    addEntity(to, new KyDbPoint({x, 0, 0}), block);
    return block;
  }
  // The x of each point of a block, with references in brackets.
  static std::string pointsIn(KyDbObjectId block) {
    if (block.isNull()) return "none";
    // Sorted, so the order of the entities doesn't matter. A bracket sorts before digits: a point
    // at 2 and a reference to a block with a point at 1 give "(1)2".
    std::multiset<std::string> parts;
    for (const KyDbEntity* entity : entitiesOf(*block.peek()->database(), block)) {
      if (const auto* point = KyDbPoint::cast(entity))
        parts.insert(std::to_string(static_cast<int>(point->position().x)));
      if (const auto* nested = KyDbBlockReference::cast(entity))
        parts.insert("(" + pointsIn(nested->blockTableRecord()) + ")");
    }
    std::string text;
    for (const std::string& part : parts) text += part;
    return text;
  }
  // Puts a reference to the block into the source. A block that nothing refers to would not come
  // along when chosen entities are written.
  void show(KyDbObjectId block) { addEntity(source, new KyDbBlockReference({}, block)); }

  KyDbDatabase source, drawing;
  KyDbDatabase* target = &drawing;
  KyDbObjectId inserted;
};

TEST_F(Combining, NamesDecideWhichBlockIsUsed) {
  for (const char* name : {"door", "*U1", "plan", "Site", "twice"}) show(addBlock(source, name, 1));
  // A second block with a name the source already has. References go by id, so the two must stay
  // apart when they are first copied.
  show(addBlock(source, "twice", 3));
  source.setInsbase({5, 6, 7});
  // An erased block doesn't answer to its name: the later "door" with a point at 2 is the one
  // found below.
  QvWritable<KyDbObject>(addBlock(drawing, "door", 9))->erase();
  for (const char* name : {"door", "*U1"}) addBlock(drawing, name, 2);
  QvWritable<KyDbBlockTableRecord>(drawing.modelSpace())->setName("Site");

  ASSERT_EQ(drawing.insert(inserted, "plan", &source), Kyad::eOk);
  // The (2) is the drawing's own "door", used in place of the source's. "*U1" is copied under a
  // free name, and "plan", "Site" and the first "twice" show the source's 1, the second "twice"
  // its 3.
  EXPECT_EQ(pointsIn(inserted), "(1)(1)(1)(1)(2)(3)");
  EXPECT_EQ(peekAs<KyDbBlockTableRecord>(inserted)->origin(), KyGePoint3d(5, 6, 7));
  EXPECT_EQ(pointsIn(blockNamed(drawing, "*U2")), "1");
  EXPECT_EQ(pointsIn(blockNamed(source, "plan")), "1");

  // Nothing is copied once more, unless the block was erased, or is to be redefined.
  addEntity(source, new KyDbPoint({4, 0, 0}));
  // The block exists already, so the call succeeds and hands back what is there, without the new
  // point at 4.
  EXPECT_EQ(drawing.insert(inserted, "plan", &source), Kyad::eOk);
  EXPECT_EQ(pointsIn(inserted), "(1)(1)(1)(1)(2)(3)");
  QvWritable<KyDbObject>(inserted)->erase();
  KyDbObjectId again;
  EXPECT_EQ(drawing.insert(again, "plan", &source), Kyad::eOk);
  EXPECT_EQ(again, inserted);
  // The content is fresh, hence the 4, but both references to "twice" now find the block of that
  // name left by the first insert, so its 3 has become a fifth 1.
  EXPECT_EQ(pointsIn(blockNamed(drawing, "plan")), "(1)(1)(1)(1)(1)(2)4");
  EXPECT_EQ(drawing.insert(again, "plan", &source, true), Kyad::eOk);
  EXPECT_EQ(again, inserted);
  // Redefining reaches the nested blocks too: "door" changes from 2 to the source's 1, and the
  // second "twice" shows 3 again.
  EXPECT_EQ(pointsIn(inserted), "(1)(1)(1)(1)(1)(3)4");
  // Generated names are no match for each other, so even redefining leaves the drawing's "*U1"
  // alone.
  EXPECT_EQ(pointsIn(blockNamed(drawing, "*U1")), "2");

  // The drawing's model space bears this name, and it can't be redefined.
  EXPECT_EQ(drawing.insert(again, "Site", &source, true), Kyad::eInvalidInput);
  EXPECT_EQ(drawing.insert(again, "", &source), Kyad::eOk);
  EXPECT_NE(again, inserted);
  // Insert only makes blocks. Placing a reference to them is up to the caller.
  EXPECT_EQ(pointsIn(drawing.modelSpace()), "");
}

TEST_F(Combining, WhatCantBeDoneChangesNothing) {
  addEntity(source, new KyDbPoint);
  const std::string before = bodyOf(drawing);
  KyDbDatabase* itself = &source;
  const std::vector<QvStringA> noSuchLayer{"nowhere"};
  // A layer that the source lacks is no error. It just chooses nothing.
  EXPECT_EQ(drawing.Marge(&source, nullptr, &noSuchLayer), Kyad::eOk);
  EXPECT_EQ(source.Marge(&source), Kyad::eInvalidInput);
  EXPECT_EQ(source.insert(inserted, "a", &source), Kyad::eInvalidInput);
  EXPECT_EQ(source.wblock(itself, source.modelSpace()), Kyad::eInvalidInput);
  EXPECT_EQ(source.wblock(target, addRecord(source, "empty", new KyDbBlockTableRecord)), Kyad::eInvalidInput);
  {
    // While the model space is open for writing, nothing can be merged into it. The braces close
    // it again before the bodies are compared.
    const KyDbObjectPointer<KyDbObject> busy(drawing.modelSpace(), KyDb::kForWrite);
    EXPECT_EQ(drawing.Marge(&source), Kyad::eInvalidInput);
  }
  EXPECT_EQ(bodyOf(drawing), before);
}

TEST_F(Combining, MergesByLayerAndMovesOnlyModelSpace) {
  const KyDbObjectId doors = addRecord(source, "DOORS", new KyDbLayerTableRecord),
                     door = addBlock(source, "door", 1);
  addEntity(source, new KyDbPoint({2, 0, 0}));
  // New entities take the current layer, so the calls to setClayer in between decide which layer
  // each entity below is on.
  source.setClayer(addRecord(source, "NOTES", new KyDbLayerTableRecord));
  addEntity(source, new KyDbPoint({3, 0, 0}), door);
  source.setClayer(doors);
  // This point and the reference stay open for writing during the merge, and must be copied all
  // the same. The check of isClose at the end shows that the copy did not take that state over.
  const KyDbObjectPointer<KyDbPoint> open(addEntity(source, new KyDbPoint({4, 0, 0})), KyDb::kForWrite);
  addEntity(source, new KyDbOle2Frame);
  const KyDbObjectPointer<KyDbBlockReference> reference(addEntity(source, new KyDbBlockReference({}, door)),
                                                        KyDb::kForWrite);
  reference->appendAttribute(
      KyDbObjectPointerBase<KyDbAttribute>(new KyDbAttribute({1, 1, 0}, "a", "A")).object());

  const KyGeMatrix3d shift = KyGeMatrix3d::translation({5, 0, 0});
  const std::vector<QvStringA> layers{"DOORS", "nowhere"};
  ASSERT_EQ(drawing.Marge(&source, &shift, &layers), Kyad::eOk);
  // The point at 4 moves by 5 to 9, and the one at 2 stays out because its layer isn't chosen.
  // Inside the block nothing moves: its point at 1 comes along although it is on the same layer as
  // the one at 2, while the point at 3 on "NOTES" is left out.
  EXPECT_EQ(pointsIn(drawing.modelSpace()), "(1)9");
  // The third is the OLE frame, which pointsIn doesn't show.
  ASSERT_EQ(entitiesOf(drawing).size(), 3);
  const auto& copy = *KyDbBlockReference::cast(entitiesOf(drawing).back());
  // Attributes move with their reference: 1, 1, 0 becomes 6, 1, 0.
  EXPECT_EQ(peekAs<KyDbAttribute>(copy.attributes().ids().at(0))->alignmentPoint(), KyGePoint3d(6, 1, 0));
  EXPECT_TRUE(copy.isClose() && drawing.isModifyed());
}

TEST_F(Combining, WritesWhatIsChosenAndWhatItNeeds) {
  addBlock(source, "unused", 1);
  const KyDbObjectId door = addBlock(source, "door", 2),
                     gone = addRecord(source, "gone", new KyDbLayerTableRecord),
                     linked = addRecord(source, "linked", new KyDbLayerTableRecord);
  // The reference is made on a layer that is erased right after, so that it has no live layer by
  // the time it is written.
  source.setClayer(gone);
  show(door);
  QvWritable<KyDbObject>(gone)->erase();
  const KyDbObjectId reference = idsOf(source)[0], part = idsOf(source, door)[0];
  QvWritable<KyDbObject>(reference)->createExtensionDictionary();
  auto* link = new KyDbXrecord;
  // Three links, each with its own outcome: the reference itself, a table, and a layer that
  // nothing else uses. The 0 ends the list.
  link->SetInnerData(Qv::kyutBuildList(kIdValue, reference.asOldId(), kIdValue,
                                       source.layerTableId().asOldId(), kIdValue, linked.asOldId(), 0));
  setAt(reference.peek()->extensionDictionary(), "link", link);

  for (const bool withDictionaries : {false, true}) {
    // With a null target, wblock makes a new drawing and the caller has to delete it.
    target = nullptr;
    const QvJsonParamValue options(withDictionaries ? R"({"clone_object_dictionary": true})" : "{}");
    // The reference is named twice but copied once, and the layer, being no entity, is passed
    // over. What is left is the reference, (2), and the point taken out of its block, 2.
    ASSERT_EQ(source.wblock(target, {part, reference, reference, gone}, {1, 2, 3}, &options), Kyad::eOk);
    const std::unique_ptr<KyDbDatabase> made(target);
    EXPECT_EQ(pointsIn(made->modelSpace()), "(2)2");
    EXPECT_EQ(made->insbase(), KyGePoint3d(1, 2, 3));
    EXPECT_TRUE(blockNamed(*made, "unused").isNull());
    const KyDbEntity& copy = *entitiesOf(*made).front();
    // The layer of the original was erased, so the copy is on the current layer of the new
    // drawing.
    EXPECT_EQ(copy.layerId(), made->clayer());
    const auto* xrecord = peekAs<KyDbXrecord>(qvFindEntry(copy.extensionDictionary(), "link"));
    ASSERT_EQ(xrecord != nullptr, withDictionaries);
    if (!xrecord) continue;
    // A link to the original now leads to the copy, one to the table has become null, and one to a
    // layer has brought that layer along.
    EXPECT_EQ(xrecord->GetInnerData()->value.id.word, copy.objectId().asOldId());
    EXPECT_EQ(xrecord->GetInnerData()->next->value.id.word, 0);
    EXPECT_EQ(xrecord->GetInnerData()->next->next->value.id.word,
              KrxDbgUtils::getSymbolTableRecordId(made->layerTableId(), "linked").asOldId());
  }
}

TEST_F(Combining, SaysWhatWasInserted) {
  MixedDrawing(source, 1, 1);
  peekAs<KyDbBlockTableRecord>(blockNamed(source, "door"))->setIsInstanceworldDraw(true);
  KyDbDatabaseInsertResult first, second;
  drawing.insert(inserted, "one", &source, false, &first);
  drawing.insert(inserted, "two", &source, false, &second);
  ASSERT_EQ(first.imageDefinitions.size(), 1);
  EXPECT_EQ(first.imageDefinitions[0], qvFindEntry(qvImageDictionary(drawing, false), "logo"));
  // The second insert finds the image already there and so reports none, whereas the flag for
  // drawing in the world is reported by both.
  EXPECT_TRUE(second.imageDefinitions.empty());
  EXPECT_TRUE(first.isInstanceWorldDraw && second.isInstanceWorldDraw);
}

TEST_F(Combining, ClonesABlockInItsDrawing) {
  MixedDrawing(source, 2, 1);
  const KyDbObjectId copy = KrxDbgUtils::cloneBlockRecord(source.modelSpace(), nullptr);
  ASSERT_TRUE(peekAs<KyDbBlockTableRecord>(copy)->isAnonymity());
  const std::vector<KyDbEntity*> originals = entitiesOf(source), copies = entitiesOf(source, copy);
  ASSERT_EQ(copies.size(), originals.size());
  // The copies stand in the reverse order of the originals, so the first copy is compared with the
  // last original.
  for (size_t i = 0; i < copies.size(); ++i)
    EXPECT_EQ(Description().of(*copies[i]), Description().of(*originals.rbegin()[i]));
  EXPECT_TRUE(KrxDbgUtils::cloneBlockRecord(copy, "door").isNull());
  // The id of a layer is no block, so nothing is cloned.
  EXPECT_TRUE(KrxDbgUtils::cloneBlockRecord(source.clayer(), "new").isNull());
}

// Each copy of a layer that is there already must not bring its linetype's shapes once more.
TEST_F(Combining, RecordsThatAreReplacedBringNothing) {
  MixedDrawing(source, 3, 1);
  addEntity(source, new KyDbPoint);
  const KyArray<KyDbObjectId> ids = idsOf(source);
  ASSERT_EQ(source.wblock(target, ids, {}), Kyad::eOk);
  const auto count = [this] {
    // Shapes bring text styles along, so styles that were copied once too often show in this
    // count.
    return peekAs<KyDbSymbolTable>(drawing.textStyleTableId())->getbSymbolTableImp()->entries().size();
  };
  // Counted after the first writing, when layer "A" has already arrived, so the three writings
  // below must leave the number as it is.
  const size_t styles = count();
  const KyDbObjectId layer = KrxDbgUtils::getSymbolTableRecordId(source.layerTableId(), "A");
  KyDbObjectId line = addEntity(source, new KyDbLine);
  QvWritable<KyDbEntity>(line)->setLayer(layer);
  QvWritable<KyDbEntity>(line)->setLinetype(peekAs<KyDbLayerTableRecord>(layer)->linetypeObjectId());
  for (int i = 0; i < 3; ++i) EXPECT_EQ(source.wblock(target, {line}, KyGePoint3d()), Kyad::eOk);
  EXPECT_EQ(count(), styles);
  EXPECT_EQ(entitiesOf(drawing).front()->layerId(),
            KrxDbgUtils::getSymbolTableRecordId(drawing.layerTableId(), "A"));
}

TEST_F(Combining, ARecordComesBackWithWhatItRefersTo) {
  KyDbObjectId layer, linetype;
  // The drawing comes second, so after the loop both ids are those of its own records.
  for (KyDbDatabase* each : {&source, &drawing}) {
    linetype = addRecord(*each, "pipe", new KyDbLinetypeTableRecord);
    layer = addRecord(*each, "WALL", new KyDbLayerTableRecord);
    QvWritable<KyDbLayerTableRecord>(layer)->setLinetypeObjectId(linetype);
    if (each == &source) QvWritable<KyDbEntity>(addEntity(source, new KyDbLine))->setLayer(layer);
  }
  // The merge must bring these same records back under their old ids. The layer is needed by the
  // copied line, and the linetype only because the layer refers to it.
  for (const KyDbObjectId id : {layer, linetype}) QvWritable<KyDbObject>(id)->erase();
  ASSERT_EQ(drawing.Marge(&source), Kyad::eOk);
  EXPECT_EQ(entitiesOf(drawing).front()->layerId(), layer);
  EXPECT_FALSE(layer.isObjectEraseSataus());
  EXPECT_FALSE(linetype.isObjectEraseSataus());
}

TEST_F(Combining, NoSpaceComesAlongAsABlock) {
  const KyDbObjectId sheet = addSheet(source, "Plan").block, line = addEntity(source, new KyDbLine);
  addEntity(source, new KyDbPoint);
  addEntity(source, new KyDbPoint, sheet);
  QvWritable<KyDbEntity>(line)->setXData(
      QvResbufChain(Qv::kyutBuildList(1001, "SPACES", kIdValue, source.modelSpace().asOldId(), kIdValue,
                                      sheet.asOldId(), 0))
          .get());
  const auto expectNoBlock = [this](const KyDbEntity& copy) {
    // A link to a model space or sheet becomes null, as following it would copy the whole space as
    // a block.
    EXPECT_EQ(copy.getConstXData("SPACES")->next->value.id.word, 0);
    EXPECT_EQ(copy.getConstXData("SPACES")->next->next->value.id.word, 0);
    // The one entry is the drawing's own model space.
    EXPECT_EQ(peekAs<KyDbBlockTable>(drawing.blockTableId())->getbSymbolTableImp()->entries().size(), 1);
  };
  ASSERT_EQ(source.wblock(target, {line}, KyGePoint3d()), Kyad::eOk);
  expectNoBlock(*entitiesOf(drawing).front());

  // The same again for a single clone. It is put into the drawing first, and then qvBringAlong
  // fetches what the original refers to.
  const KyDbObjectPointerBase<KyDbEntity> copy(static_cast<KyDbEntity*>(line.peek()->clone()));
  QvWritable<KyDbBlockTableRecord>(drawing.modelSpace())->appendAcDbEntity(copy.object());
  qvBringAlong(*copy, peekAs<KyDbEntity>(line));
  expectNoBlock(*copy);
}

// What came before would take away the layers and blocks that the copies use.
TEST_F(Combining, EndsTheHistoryOfTheDrawing) {
  installUndo();
  const Scoped undoing(getArxData().enableUndo, true);
  addEntity(source, new KyDbBlockReference({}, addBlock(source, "door", 1)));
  const KyDbObjectId line = addEntity(source, new KyDbLine);
  QvWritable<KyDbEntity>(line)->setLayer(addRecord(source, "WALL", new KyDbLayerTableRecord));
  KyDbObjectId block;
  // Each way takes the drawing as a parameter, which hides the fixture's, because every round
  // needs a fresh one with its own history.
  const std::function<Kyad::ErrorStatus(KyDbDatabase&)> ways[] = {
      [&](KyDbDatabase& drawing) { return drawing.Marge(&source); },
      [&](KyDbDatabase& drawing) { return drawing.insert(block, "door", &source, true); },
      [&](KyDbDatabase& drawing) {
        KyDbDatabase* into = &drawing;
        return source.wblock(into, {line}, KyGePoint3d());
      },
  };
  for (const auto& combine : ways) {
    const CSetEnableRecordUndo recorded;
    KyDbDatabase drawing;
    QvUndo& undo = *drawing.undoController();
    const KyDbObjectId wall = addRecord(drawing, "WALL", new KyDbLayerTableRecord);
    const auto freeze = [wall](bool isFrozen) {
      QvWritable<KyDbLayerTableRecord>(wall)->setIsFrozen(isFrozen);
    };
    addBlock(drawing, "door", 2);
    undo.InCmdFlag("freeze", 0);
    freeze(true);
    EXPECT_EQ(drawing.Marge(&drawing), Kyad::eInvalidInput);
    // A merge that is refused must leave the history alone. Only one that succeeds ends it.
    EXPECT_FALSE(undo.UndoDataIsEmpty()) << "nothing was merged";
    ASSERT_EQ(combine(drawing), Kyad::eOk);
    const std::string before = bodyOf(drawing);
    // The freezing came before the combining, so this undo finds nothing to take back.
    undo.UndoCmd();
    EXPECT_EQ(bodyOf(drawing), before);
    // The command goes on.
    freeze(false);
    addEntity(drawing, new KyDbPoint);
    undo.UndoCmd();
    EXPECT_EQ(bodyOf(drawing), before);
  }
}

TEST_F(Combining, UndoTakesBackWhatAnEntityBroughtIntoBlocks) {
  installUndo();
  const Scoped undoing(getArxData().enableUndo, true);
  const CSetEnableRecordUndo recorded;
  KyDbDatabase drawing;
  QvUndo& undo = *drawing.undoController();
  const KyDbObjectId walls = addRecord(source, "WALLS", new KyDbLayerTableRecord),
                     door = addBlock(source, "door", 1);
  source.setClayer(walls);
  addEntity(source, new KyDbPoint({2, 0, 0}), door);
  show(door);
  source.setClayer(addRecord(source, "DOORS", new KyDbLayerTableRecord));
  show(door);
  const std::vector<QvStringA> doors{"DOORS"};
  // The id is kept through all rounds, since the block that comes in must take over this erased
  // one and undo must give it back.
  const KyDbObjectId erased = addBlock(drawing, "door", 9);
  QvWritable<KyDbObject>(erased)->erase();
  const auto expectBrought = [&](const std::string& before) {
    // Noted first, because the block is erased in the first round but alive in the later ones.
    const bool wasErased = erased.isObjectEraseSataus();
    undo.InCmdFlag("add", 0);
    {
      const auto* original = entitiesOf(source).front();
      const KyDbObjectPointerBase<KyDbEntity> copy(static_cast<KyDbEntity*>(original->clone()));
      // As with any clone, the copy joins the drawing before what it needs is brought along. The
      // braces close it before the undo.
      QvWritable<KyDbBlockTableRecord>(drawing.modelSpace())->appendAcDbEntity(copy.object());
      qvBringAlong(*copy, original);
    }
    // The source's points at 1 and 2 replace whatever the block held before.
    EXPECT_EQ(pointsIn(erased), "12");
    undo.UndoCmd();
    EXPECT_EQ(pointsIn(erased), before);
    EXPECT_EQ(erased.isObjectEraseSataus(), wasErased);
    undo.RedoCmd();
    EXPECT_EQ(pointsIn(erased), "12");
    undo.UndoCmd();
  };
  expectBrought("9");
  ASSERT_EQ(drawing.Marge(&source, nullptr, &doors), Kyad::eOk);
  // Merging by "DOORS" has left the block with 1 alone, since its point at 2 is on "WALLS".
  // Bringing the entity along completes it, and undo takes it back to 1. The second call shows
  // that this can be repeated.
  expectBrought("1");
  expectBrought("1");
}

// A copy whose class deletes the original, as soon as it has the original's fields.
struct Usurper : KyDbPoint {
  KY_RUNTIME_CLASS(Usurper)
  static inline KyDbObjectId original;
  static void registerClass() {
    // Registered with a way to create objects, so that a copy is a Usurper too and its dwgInFields
    // runs.
    Qv::newKyRxClass("Usurper", "KyDbPoint", &createRxObject<Usurper>, "", "", false, 1);
  }
  Kyad::ErrorStatus dwgInFields(KyDbDwgFiler* filer) override {
    const Kyad::ErrorStatus status = KyDbPoint::dwgInFields(filer);
    // Only a copy still being made does this. An object that already belongs to a drawing may read
    // its fields without deleting anything.
    if (isNewObject()) KyDbObjectPointer<KyDbEntity>(original, KyDb::kForWrite).clear();
    return status;
  }
};

// Goes through each way of copying while the original is deleted in the middle of it. The original
// must stay valid until the copying is over, and then go as soon as it is deleted again.
TEST_F(Combining, AnOriginalOutlivesItsCopying) {
  Usurper::registerClass();
  const KyDbObjectId block = addBlock(source, "door", 1);
  show(block);
  const KyDbObjectId reference = entitiesOf(source).front()->objectId();
  const auto explode = [](KyDbObjectId id, int count) {
    QvNewEntities pieces;
    peekAs<KyDbEntity>(id)->explode(pieces);
    EXPECT_EQ(pieces.length(), count);
    // The pieces belong to no drawing, so whoever exploded the entity has to delete them.
    for (void* piece : pieces) delete static_cast<KyDbEntity*>(piece);
  };
  const std::function<void()> ways[] = {
      [&] { EXPECT_EQ(source.wblock(target, {Usurper::original}, KyGePoint3d()), Kyad::eOk); },
      [&] { EXPECT_EQ(source.wblock(target, block), Kyad::eOk); },
      [&] { EXPECT_EQ(drawing.Marge(&source), Kyad::eOk); },
      [&] { explode(reference, 2); },
      [&] { explode(Usurper::original = reference, 2); },
      [&] {
        auto* owned = new Usurper;
        // The owned object is added to the source and closed first, so that it has an id to give
        // to the proxy.
        source.addKyDbObject(owned);
        owned->close();
        const KyDbObjectId proxy = addEntity(source, new KyDbProxyEntity);
        QvWritable<KyDbProxyEntity>(proxy)->SetInnerListId({owned->objectId()});
        explode(Usurper::original = proxy, 1);
      },
  };
  for (const auto& copy : ways) {
    // A new one for each way, as the one before was deleted at the end of its round.
    Usurper::original = addEntity(source, new Usurper, block);
    copy();
    EXPECT_TRUE(Usurper::original.isValid());
    KyDbObjectPointer<KyDbEntity>(Usurper::original, KyDb::kForWrite, true).clear();
    EXPECT_FALSE(Usurper::original.isValid()) << "once nobody looks at it any more";
  }
}

// Each of them stands twice in the next one.
TEST_F(Combining, CopiesALongChainOfBlocksOnceEach) {
  constexpr int kBlocks = 3000;
  KyDbObjectId block = addBlock(source, "0", 1);
  for (int i = 1; i < kBlocks; ++i) {
    const KyDbObjectId outer = addRecord(source, std::to_string(i).c_str(), new KyDbBlockTableRecord);
    // Written out in full, the contents double with each block, far too much for any memory.
    // Copying can only finish if each block is copied once and shared by its references.
    for (int twice = 0; twice < 2; ++twice) addEntity(source, new KyDbBlockReference({}, block), outer);
    block = outer;
  }
  ASSERT_EQ(source.wblock(target, block), Kyad::eOk);
  // The content of the outermost block goes into the model space, so the other 2999 blocks and the
  // model space itself make 3000 entries.
  EXPECT_EQ(peekAs<KyDbBlockTable>(drawing.blockTableId())->getbSymbolTableImp()->entries().size(), kBlocks);
  // Block "0" is 1, block "1" is (1)(1), and block "2" holds that twice, each time in brackets.
  EXPECT_EQ(pointsIn(blockNamed(drawing, "2")), "((1)(1))((1)(1))");
}

}  // namespace
