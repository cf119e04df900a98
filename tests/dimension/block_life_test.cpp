#include "database/drawing/drawing_copy.h"
#include "database/objects/dictionary_entry.h"
#include "database/objects/xrecord.h"
#include "database/runtime/class_list.h"
#include "database/tables/object_names.h"
#include "dimension/kinds/effective_variables.h"
#include "dimension/pictures.h"
#include "entities/extensions/custom_entity.h"
#include "files/single/drawing_writer.h"
#include "platform/temporary_folder.h"

namespace {

class BlockLife : public DimensionTest {
 protected:
  std::string save() {
    const sutWriteFileParam plain{.compression = 0};
    EXPECT_EQ(drawing->writeQvFile(path, &plain), Kyad::eOk);
    return contentOf(path);
  }
  void reopen() {
    save();
    ASSERT_EQ(drawing->readQvFile(path), Kyad::eOk);
  }
  // The newest one of model space, by its handle, or an older one.
  KyDbObjectId first(size_t skipped = 0) const {
    std::vector<KyDbEntity*> entities = entitiesOf(*drawing);
    std::ranges::sort(entities, std::greater(),
                      [](const KyDbEntity* each) { return each->imp()->handle().value(); });
    return entities.at(skipped)->objectId();
  }
  static void stretch(KyDbObjectId id, double length) {
    edit<KyDbAlignedDimension>(id, [=](KyDbAlignedDimension& each) { each.setXLine2Point({length, 0, 0}); });
  }
  // Blocks, and the entities in them; erased ones count.
  std::pair<size_t, size_t> amounts() const {
    const auto& entries = peekAs<KyDbBlockTable>(drawing->blockTableId())->getbSymbolTableImp()->entries();
    size_t entities = 0;
    for (const auto& [name, id] : entries) {
      for (const QvIdRecord* each = peekAs<KyDbBlockTableRecord>(id)->blockImp()->firstEntity(); each;
           each = each->next)
        ++entities;
    }
    return {entries.size(), entities};
  }

  TemporaryFolder folder;
  const std::string path = folder / "part.qvweb";
};

TEST_F(BlockLife, ASaveBuildsWhatNobodyHasDrawn) {
  const KyDbObjectId block = addRecord(*drawing, "part", new KyDbBlockTableRecord);
  add(new KyDbRadialDimension({}, {3, 4, 0}, 1), block);
  stretch(addAligned(), 11);
  EXPECT_EQ(amounts().first, 2u);
  reopen();
  EXPECT_EQ(Picture(dimension(first())).contents(), "\\A1;11,00");
  EXPECT_EQ(dimension(first()).dimensionStyle(), drawing->dimstyle());
  const KyDbSymbolTableRecordPointer<KyDbBlockTableRecord> part("part", drawing.get());
  EXPECT_EQ(Picture(*KyDbDimension::cast(entitiesOf(*drawing, part->objectId())[0])).contents(),
            "\\A1;R5,00");
}

TEST_F(BlockLife, ABlockFromAFileStaysUntilItsDimensionChanges) {
  addAligned();
  reopen();
  const KyDbObjectId block = dimension(first()).dimBlockId();
  add(new KyDbLine({}, {7, 7, 0}), block);
  reopen();
  EXPECT_TRUE(shown(first()).hasLine({}, {7, 7, 0}));
  const KyDbObjectId own = dimension(first()).dimBlockId();
  stretch(first(), 12);
  EXPECT_FALSE(shown(first()).hasLine({}, {7, 7, 0}));
  EXPECT_EQ(dimension(first()).dimBlockId(), own);
}

TEST_F(BlockLife, ARebuildLeavesAloneWhatOthersShow) {
  const KyDbObjectId id = addAligned();
  shown(id);
  const KyDbObjectId copy = add(KyDbEntity::cast(dimension(id).clone())),
                     third = add(KyDbEntity::cast(dimension(id).clone()));
  shown(copy);
  EXPECT_EQ(dimension(copy).dimBlockId(), dimension(id).dimBlockId());
  stretch(id, 11);
  EXPECT_EQ(shown(id).contents(), "\\A1;11,00");
  EXPECT_EQ(shown(third).contents(), "\\A1;10,00");

  // The file says nothing of who shares what: two dimensions, and a reference with the third.
  add(new KyDbBlockReference({}, dimension(id).dimBlockId()));
  reopen();
  stretch(first(1), 12);
  stretch(first(3), 13);
  EXPECT_EQ(shown(first(1)).contents(), "\\A1;12,00");
  EXPECT_EQ(shown(first(2)).contents(), "\\A1;10,00");
  EXPECT_NE(shown(first(3)).text->ownerId(), peekAs<KyDbBlockReference>(first())->blockTableRecord());
  reopen();
  EXPECT_GT(peekAs<KyDbBlockReference>(first())->block()->blockImp()->Count(), 0);

  edit(first(2), [](KyDbDimension& each) {
    const KyDbObjectId before = each.dimBlockId();
    EXPECT_EQ(each.recomputeDimBlock(false, true), Kyad::eOk);
    const KyDbObjectId own = each.dimBlockId();
    EXPECT_EQ(Picture(each).contents(), "\\A1;10,00");
    each.recomputeDimBlock();
    EXPECT_TRUE(own != before && own == each.dimBlockId());
  });
  EXPECT_EQ(KyDbAlignedDimension().recomputeDimBlock(false, true), Kyad::eInvalidInput);
}

TEST_F(BlockLife, APieceOfABlockKeepsItsPictureUntilItChanges) {
  const KyDbObjectId block = addRecord(*drawing, "part", new KyDbBlockTableRecord);
  const KyDbObjectId inner = add(new KyDbAlignedDimension({}, {10, 0, 0}, {5, 2, 0}), block);
  shown(inner);
  auto* reference = new KyDbBlockReference({1, 1, 0}, block);
  reference->setScaleFactors({-2, 2, 2});
  add(reference);
  QvNewEntities pieces;
  reference->explode(pieces);
  const KyDbObjectId piece = add(static_cast<KyDbEntity*>(pieces[0]));
  const KyGePoint3d tip = shown(piece).arrows[1].tip;
  EXPECT_LT((dimension(piece).blockTransform() * tip).distanceTo({-19, 5, 0}), 1e-5);
  EXPECT_EQ(dimension(piece).dimBlockId(), dimension(inner).dimBlockId());
  EXPECT_EQ(dimension(piece).dimscale(), 2);
  edit(piece, [](KyDbDimension& each) { each.setColorIndex(1); });
  EXPECT_EQ(shown(piece).contents(), "\\A1;20,00");
  EXPECT_EQ(shown(inner).contents(), "\\A1;10,00");
}

TEST_F(BlockLife, IdsMayNameAnything) {
  const KyDbObjectId holder = addRecord(*drawing, "*D1", new KyDbBlockTableRecord),
                     erased = addRecord(*drawing, "*D2", new KyDbBlockTableRecord);
  const KyDbObjectId line = add(new KyDbLine),
                     id = add(new KyDbAlignedDimension({}, {10, 0, 0}, {5, 2, 0}), holder);
  edit<KyDbObject>(erased, [](KyDbObject& each) { each.erase(); });
  KyDbDatabase other;
  addEntity(other, new KyDbLine);
  for (const KyDbObjectId named :
       {drawing->modelSpace(), holder, erased, line, other.modelSpace(), other.dimstyle()}) {
    edit(id, [&](KyDbDimension& each) {
      each.SetInnerFileListId({named, named});
      KyDbExtents box;
      each.getGeomExtents(box);
      EXPECT_EQ(each.recomputeDimBlock(), Kyad::eOk);
      EXPECT_NE(each.dimBlockId(), named);
      EXPECT_EQ(Picture(each).text->textStyle(), drawing->textstyle());
    });
  }
  EXPECT_EQ(entitiesOf(other).size() + entitiesOf(*drawing, holder).size(), 2u);
  reopen();
  EXPECT_EQ(entitiesOf(*drawing).size(), 1u);
}

TEST_F(BlockLife, ARebuildEndsNobodysOpen) {
  const KyDbObjectId id = addAligned();
  edit(id, [&](KyDbDimension& each) {
    each.setDimBlockPosition({1, 2, 3});
    const KyDbSymbolTablePointer<KyDbBlockTable> table(drawing.get(), KyDb::kForWrite);
    EXPECT_EQ(each.recomputeDimBlock(), Kyad::eUnsupported);
    EXPECT_TRUE(table->isWriteEnabled() && each.getKyDbDimensionImp()->isPending);
    EXPECT_EQ(each.dimBlockPosition(), KyGePoint3d(1, 2, 3));
  });
  drawing->setModifyed(false);
  const KyDbSymbolTablePointer<KyDbBlockTable> table(drawing.get());
  const KyDbObjectPointer<KyDbMText> text(shown(id).text->objectId());
  const KyDbObjectPointer<KyDbBlockTableRecord> block(dimension(id).dimBlockId());
  dimension(id).SetUpDimBlock(true);
  EXPECT_NE(shown(id).text, text.object());
  EXPECT_FALSE(table->isClose() || block->isClose() || text->isClose() || drawing->isModifyed());
}

TEST_F(BlockLife, OutsideADrawingTheBlockIsPrivate) {
  auto* made = new KyDbAlignedDimension({}, {10, 0, 0}, {5, 2, 0});
  made->recomputeDimBlock();
  EXPECT_EQ(Picture(*made).contents(), "\\A1;10,00");
  EXPECT_TRUE(made->dimensionStyle().isNull());
  EXPECT_TRUE(std::unique_ptr<KyDbDimension>(KyDbDimension::cast(made->clone()))->dimBlockId().isNull());
  EXPECT_EQ(shown(add(made)).text->database(), drawing.get());
  EXPECT_FALSE(made->getKyDbDimensionImp()->privateDatabase);
}

TEST_F(BlockLife, ACopyInAnotherDrawingHasBlockStyleAndArrowheads) {
  auto* own = new KyDbDimStyleTableRecord;
  own->setDimpost("mm");
  const KyDbObjectId id = addAligned(), arrow = addRecord(*drawing, "Pointer", new KyDbBlockTableRecord),
                     styleId = addRecord(*drawing, "fine", own);
  edit(id, [&](KyDbDimension& each) { each.setDimensionStyle(styleId), each.setDimblk(arrow); });
  shown(id);
  const std::function<void(KyDbDatabase*)> ways[] = {
      [&](KyDbDatabase* target) { drawing->wblock(target, {id}, KyGePoint3d()); },
      [&](KyDbDatabase* target) { target->Marge(drawing.get(), nullptr, nullptr); },
      [&](KyDbDatabase* target) {
        edit(addEntity(*target, KyDbEntity::cast(dimension(id).clone())),
             [&](KyDbDimension& each) { qvBringAlong(each, &dimension(id)); });
      }};
  for (const auto& copyInto : ways) {
    KyDbDatabase target;
    for (int i = 0; i < 20; ++i) addRecord(target, "", new KyDbBlockTableRecord);
    copyInto(&target);
    KyDbDimension& copy = *KyDbDimension::cast(entitiesOf(target).at(0));
    EXPECT_FALSE(copy.getKyDbDimensionImp()->needsBlock(&target));
    EXPECT_EQ(Picture(copy).contents(), "\\A1;10,0000mm");
    EXPECT_EQ(copy.dimensionStyle().peek()->database(), &target);
    EXPECT_EQ(QvDim::blockNameFromId(copy.dimblk()), "Pointer");
    stretch(copy.objectId(), 11);
    EXPECT_EQ(shown(copy.objectId()).references.at(0)->blockTableRecord(), copy.dimblk());
  }
}

TEST_F(BlockLife, ThePictureOfAnErasedDimensionIsNotSavedAfterAMerge) {
  KyDbDatabase part;
  edit(addEntity(part, new KyDbAlignedDimension({}, {1, 0, 0}, {0, 1, 0})), [](KyDbDimension& each) {
    each.recomputeDimBlock();
    each.erase();
  });
  drawing->Marge(&part, nullptr, nullptr);
  reopen();
  EXPECT_EQ(amounts().first, 1u);
}

// What another module's class shows, only that class knows.
class Marker : public QvWithFields<KyDbEntity> {
 public:
  KY_RUNTIME_CLASS(Marker)
  KyDbObjectId block;

 protected:
  void fields(QvFields& f) override { f.HardPointerId(block); }
};

TEST_F(BlockLife, ASaveLeavesOutOnlyBlocksThatNothingNames) {
  Qv::newKyRxClass("Marker", "KyDbEntity", &createRxObject<Marker>, "", "", false, 1);
  const std::function<void(KyDbObjectId)> namings[] = {
      [](KyDbObjectId) {},
      [&](KyDbObjectId block) {
        edit(addAligned(), [=](KyDbDimension& each) { each.setDimblk1(block); });  // shown only with DIMSAH
      },
      [&](KyDbObjectId block) { style().dimldrblk = block; },
      [&](KyDbObjectId block) {
        edit<KyDbEntity>(add(new KyDbLine({}, {1, 1, 0})), [=](KyDbEntity& each) {
          const QvStringA handle = KrxDbgUtils::objIdToHandle(block).getString();
          each.setXData(
              QvResbufChain(Qv::kyutBuildList(1001, "MODULE", kHandleInDataCode, handle.c_str(), 0)).get());
        });
      },
      [&](KyDbObjectId block) {
        int32_t name[2];
        Qv::kydbGetAdsName(name, block);
        auto record = std::make_unique<KyDbXrecord>();
        record->SetInnerData(Qv::kyutBuildList(340, name, 0));
        qvAddEntry(drawing->namedObjectsDictionaryId(), "module", std::move(record));
      },
      [&](KyDbObjectId block) {
        auto* marker = new Marker;
        marker->block = block;
        add(marker);
      },
  };
  for (const auto& name : namings) {
    const KyDbObjectId block = addRecord(*drawing, "*U", new KyDbBlockTableRecord);
    add(new KyDbLine({}, {7, 7, 0}), block);
    edit<KyDbEntity>(add(new KyDbBlockReference({}, block)), [](KyDbEntity& each) { each.erase(); });
    name(block);
  }
  reopen();
  // Model space, the picture of the dimension, and all but the first.
  EXPECT_EQ(amounts().first, 2 + std::size(namings) - 1);
}

TEST_F(BlockLife, UndoBringsThePictureBack) {
  QvUndo& undo = *drawing->undoController();
  const KyDbObjectId id = addAligned(), ordinate = add(new KyDbOrdinateDimension);
  const KyDbObjectId given = addRecord(*drawing, "*D1", new KyDbBlockTableRecord);
  edit(ordinate, [&](KyDbDimension& each) { each.setDimBlockId(given); });
  addRecord(*drawing, "*U7", new KyDbBlockTableRecord);
  shown(id);
  undo.InCmdFlag("erase", 0);
  for (const KyDbObjectId each : {id, ordinate}) edit(each, [](KyDbDimension& erased) { erased.erase(); });
  save();
  KyDbDatabase without;
  without.readQvFile(path);
  EXPECT_EQ(peekAs<KyDbBlockTable>(without.blockTableId())->getbSymbolTableImp()->entries().size(), 2u);

  undo.UndoCmd();
  EXPECT_EQ(dimension(ordinate).dimBlockId(), given);
  reopen();
  EXPECT_EQ(amounts().first, 4u);
  EXPECT_EQ(Picture(dimension(first(1))).contents(), "\\A1;10,00");

  // The block that came with a file is the dimension's own, and goes with it.
  const KyDbObjectId read = first(), block = dimension(read).dimBlockId();
  drawing->undoController()->InCmdFlag("erase", 0);
  edit(read, [](KyDbDimension& erased) { erased.erase(); });
  EXPECT_TRUE(block.isObjectEraseSataus());
  drawing->undoController()->UndoCmd();
  EXPECT_TRUE(block.isValid() && dimension(read).dimBlockId() == block);
}

TEST_F(BlockLife, NothingPilesUp) {
  addAligned();
  const auto command = [this](int round) {
    drawing->undoController()->InCmdFlag("stretch", 0);
    stretch(first(), 11 + round % 9);
    shown(first());
  };
  const std::function<void(int)> rounds[] = {command,
                                             [&](int) {
                                               drawing->undoController()->UndoCmd();
                                               shown(first());
                                               drawing->undoController()->RedoCmd();
                                               shown(first());
                                             },
                                             [&](int round) { command(round), reopen(); }};
  for (const auto& play : rounds) {
    play(0);
    const auto before = std::pair(amounts(), save().size());
    for (int round = 0; round < (&play == &rounds[2] ? 100 : 1000); ++round) play(round);
    EXPECT_EQ(std::pair(amounts(), save().size()), before);
  }
}

// Stands in a dimension's block, and looks at the drawing when it hears of its end.
class Onlooker : public KyDbLine {
 public:
  explicit Onlooker(std::function<void()> look) : look_(std::move(look)) {}
  void modified(const KyDbObject*) override {
    if (isClose() || isNewObject() || !look_) return;
    std::exchange(look_, nullptr)();
  }

 private:
  std::function<void()> look_;
};

TEST_F(BlockLife, ABlockIsNotFilledWhileItIsFilled) {
  const KyDbObjectId id = addAligned();
  edit(id, [](KyDbDimension& each) { each.recomputeDimBlock(); });
  int looks = 0;
  for (const bool recomputes : {false, true}) {
    add(new Onlooker([&] {
          KyDbExtents box;
          dimension(id).getGeomExtents(box);
          if (recomputes) {
            EXPECT_EQ(
                dimension(id).getKyDbDimensionImp()->updateDimBlock(drawing.get(), &dimension(id), true),
                Kyad::eUnsupported);
          }
          ++looks;
        }),
        dimension(id).dimBlockId());
    stretch(id, 11 + recomputes);
    EXPECT_EQ(shown(id).contents(), recomputes ? "\\A1;12,00" : "\\A1;11,00");
  }
  EXPECT_EQ(looks, 2);
}

TEST_F(BlockLife, ASaveKeepsThePicturesOfWhatEntitiesOwn) {
  const KyDbObjectId custom = add(new KyDbCustomEntity);
  const KyDbObjectId given = addRecord(*drawing, "*D1", new KyDbBlockTableRecord);
  add(new KyDbLine({}, {7, 7, 0}), given);
  std::vector<KyDbObjectId> owned;
  for (KyDbDimension* made : std::initializer_list<KyDbDimension*>{
           new KyDbOrdinateDimension, new KyDbAlignedDimension({}, {10, 0, 0}, {5, 2, 0})}) {
    drawing->addKyDbObject(made);
    if (owned.empty()) made->setDimBlockId(given);
    made->close();
    owned.push_back(made->objectId());
  }
  edit<KyDbCustomEntity>(custom, [&](KyDbCustomEntity& each) { each.SetInnerListId(owned); });
  reopen();
  owned = peekAs<KyDbCustomEntity>(first())->GetInnerListId();
  ASSERT_EQ(owned.size(), 2u);
  EXPECT_TRUE(Picture(dimension(owned[0])).hasLine({}, {7, 7, 0}));
  EXPECT_EQ(Picture(dimension(owned[1])).contents(), "\\A1;10,00");
}

TEST_F(BlockLife, ASaveKeepsThePictureOfALookUnlessTheDimensionHasToLearnFromIt) {
  const KyGePoint3d given{4, 5, 0};
  for (const auto& [text, chord] : {std::pair(KyGePoint3d(), given), {{1, -9, 0}, {1, -4, 0}}}) {
    auto* radial = new KyDbRadialDimension({1, 1, 0}, given, 2);
    radial->setTextPosition(text);
    add(radial);
    radial->updatePicture();
    const auto newest = [&] { return entitiesOf(*drawing, radial->dimBlockId())[0]->objectId(); };
    const KyDbObjectId seen = newest();
    EXPECT_EQ(radial->chordPoint(), given);
    save();
    EXPECT_EQ(radial->chordPoint(), chord);
    EXPECT_EQ(newest() == seen, chord == given);
  }
}

}  // namespace
