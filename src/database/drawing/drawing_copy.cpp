#include "database/drawing/drawing_copy.h"

#include <algorithm>
#include <deque>
#include <optional>
#include <string>
#include <unordered_set>

#include "database/drawing/database.h"
#include "database/drawing/guards.h"
#include "database/layouts/layout.h"
#include "database/objects/dictionary_entry.h"
#include "database/objects/generated_name.h"
#include "database/objects/image_definition.h"
#include "database/objects/multiline_style.h"
#include "database/objects/owned_entities.h"
#include "database/tables/block_record.h"
#include "database/tables/dimension_style.h"
#include "database/tables/layer_record.h"
#include "database/tables/linetype_record.h"
#include "database/tables/live_entities.h"
#include "database/tables/live_records.h"
#include "database/tables/object_names.h"
#include "database/tables/text_style_record.h"
#include "database/values/memory_filer.h"
#include "foundation/json_parameters.h"
#include "foundation/log.h"
#include "foundation/scoped.h"
#include "foundation/text.h"

using Kyad::ErrorStatus;

namespace {

using Block = KyDbBlockTableRecord;

// The record of that name: the live one if there is one, else an erased one. So when the caller fills an
// erased record anew, there are never two live ones of a name.
KyDbObjectId findRecord(KyDbObjectId table, const QvStringA& name) {
  KyDbObjectId id;
  const auto& records = *peekAs<KyDbSymbolTable>(table);
  if (records.getAt(name, id) != Kyad::eOk) records.getAt(name, id, true);
  return id;
}

KyDbObjectId addRecord(KyDbObjectId table, KyDbObjectPointerBase<KyDbObject> record) {
  KyDbObjectId id;
  QvWritable<KyDbSymbolTable>(table)->add(id, KyDbSymbolTableRecord::cast(record.object()));
  return id;
}

// The table of `drawing` where a copy of the record belongs. Null for objects that are no records, and for
// records of other kinds: blocks are placed by `placeBlock`, and the rest is never copied.
KyDbObjectId tableFor(const KyDbObject& record, const KyDbDatabase& drawing) {
  if (record.isA() == KyDbLayerTableRecord::desc()) return drawing.layerTableId();
  if (record.isA() == KyDbTextStyleTableRecord::desc()) return drawing.textStyleTableId();
  if (record.isA() == KyDbLinetypeTableRecord::desc()) return drawing.linetypeTableId();
  if (record.isA() == KyDbDimStyleTableRecord::desc()) return drawing.dimStyleTableId();
  return {};
}

// Whether a block is anonymous.
bool isMadeUp(const QvStringA& name) { return name.bytes().starts_with('*'); }

// A text style without a name of its own, such as one that only tells where a linetype has its shapes from.
// Null for any other record.
const KyDbTextStyleTableRecord* asNameless(const KyDbObject& record) {
  const auto* style = KyDbTextStyleTableRecord::cast(&record);
  return style && style->name().bytes().starts_with(kGeneratedPrefix) ? style : nullptr;
}

bool isReference(const KyDbEntity& entity) {
  static QvLaterClass blockReference("KyDbBlockReference");
  return blockReference.includes(entity);
}

bool isDimension(const KyDbEntity& entity) {
  static QvLaterClass dimension("KyDbDimension");
  return dimension.includes(entity);
}

// Whether some layers of a block are still to come. Renamed, it is a block of its own.
bool isPartial(const Block& block) {
  const QvPartialCopy& copy = block.blockImp()->partialCopy;
  return !copy.leftOut.empty() && copy.name == block.name();
}

bool isEmpty(const Block& block) {
  const QvLiveEntities entities(&block);
  return entities.begin() == entities.end();
}

// Whether the name of a block is free: the block is erased or holds nothing. One that stands for another
// drawing needs no entities.
bool isFree(KyDbObjectId id) {
  const auto* block = peekLive<Block>(id);
  return !block || (isEmpty(*block) && !block->isFromExternalReference());
}

// Whether layers are still to come for a live block or one that it shows, or such a one was erased. All that
// is found whole stays so until some block changes.
bool lacksContent(const Block& block) {
  const KyDbDatabaseImp& drawing = *block.database()->GetInteriorData();
  std::vector<const Block*> shown{&block};
  std::unordered_set<const Block*> known{&block};
  for (size_t i = 0; i < shown.size(); ++i) {
    if (shown[i]->blockImp()->partialCopy.wholeAt == drawing.editsSeenBy({})) continue;
    if (shown[i]->isErased() || isPartial(*shown[i])) return true;
    for (const KyDbEntity& entity : QvLiveEntities(shown[i])) {
      const auto* nested = isReference(entity) ? peekAs<Block>(entity.GetInnerId()) : nullptr;
      if (nested && !isMadeUp(nested->name()) && known.insert(nested).second) shown.push_back(nested);
    }
  }
  for (const Block* whole : shown) whole->blockImp()->partialCopy.wholeAt = drawing.editsSeenBy({});
  return false;
}

bool takesEntities(KyDbObjectId space) {
  const auto* block = peekLive<Block>(space);
  return block && !block->isWriteEnabled();
}

// One copying operation. First `copyEntities` copies entities, and the mapping collects copies of what they
// refer to. Then `finish` finds a place for all of these. Nothing here fails, so no copy is left half done.
class DrawingCopy {
 public:
  struct Options {
    bool redefinesBlocks = false, copiesDictionaries = false;
    std::unordered_set<KyDbObjectId> layers = {};  // of the source; all when it is empty
  };

  DrawingCopy(const KyDbCloneContext& context, Options options)
      : mapping_(context),
        destination_(*context.destination),
        options_(std::move(options)),
        reservedBlocks_(qvSpacesOf(destination_)) {
    mapping_.namesakeOf = [this](const KyDbObject& record) { return useNamesake(record); };
  }

  const KyDbCloneIdMapping& mapping() const { return mapping_; }

  // In copies, references to `source` will lead to `target`, which is in the destination, or to nothing if it
  // is null.
  void lead(KyDbObjectId source, KyDbObjectId target) { mapping_.add({source, target, {}}); }

  // Copies all blocks of the source, whether or not something refers to them. Anonymous ones come only with
  // what shows them, and so do all if layers were chosen. Paper spaces stay behind, and references to the
  // source's model space will lead to `target`.
  void reachAllBlocks(KyDbObjectId target) {
    const KyDbDatabase& source = *mapping_.context.source;
    lead(source.modelSpace(), target);
    std::set<KyDbObjectId> layouts;
    collectLayoutBlockRecords(&source, layouts);
    for (const KyDbObjectId block : layouts) lead(block, {});
    if (!options_.layers.empty()) return;
    for (const Block& block : QvLiveRecords<Block>(source.blockTableId())) {
      KyDbObject* copy = nullptr;
      if (!isGeneratedBlockName(block.name())) block.deepClone(copy, mapping_);
    }
  }

  // Makes a block with the fields of `source`, but without its entities; see `settle`. References to `source`
  // will lead to it.
  KyDbObjectId makeBlockLike(const Block& source, const QvStringA& name, KyDbObjectId namesake) {
    KyDbCloneIdEntry& entry = *mapping_.cloneAnew(source);
    static_cast<Block&>(*entry.object).setName(name);
    settle(entry, destination_.blockTableId(), namesake);
    return entry.clone;
  }

  void empty(KyDbObjectId id) {
    const QvWritable<Block> block(id);
    block->assertWriteEnabled();
    block->blockImp()->partialCopy = {};
    for (const KyDbObjectId entity : block->blockImp()->entityIds()) QvWritable<KyDbObject>(entity)->erase();
  }

  void copyBlock(const Block& source, KyDbObjectId target) {
    copyEntities(source.blockImp()->entityIds(), target, source.objectId());
  }

  // Copies into a block that is no space what it lacks of the source's. If it holds something already, that
  // is only what an earlier copy has left out, and the same goes for the blocks that it shows.
  void fillBlock(const Block& source, KyDbObjectId target) {
    const QvWritable<Block> block(target);
    const bool completes = !isEmpty(*block);
    if (options_.layers.empty() && !completes && !isPartial(source)) return copyBlock(source, target);

    using Layers = std::vector<QvStringA>;
    const auto has = [](const Layers& layers, const QvStringA& layer) {
      return std::find(layers.begin(), layers.end(), layer) != layers.end();
    };
    const Layers missing = isPartial(*block) ? block->blockImp()->partialCopy.leftOut : Layers();
    Layers leftOut = isPartial(source) ? source.blockImp()->partialCopy.leftOut : Layers();
    if (completes) std::erase_if(leftOut, [&](const QvStringA& layer) { return !has(missing, layer); });
    std::vector<KyDbObjectId> ids;
    for (const KyDbEntity& entity : QvLiveEntities(&source)) {
      const QvStringA layer = entity.layer();
      if (completes && !has(missing, layer)) {
        reachBlockOf(entity);
      } else if (passesFilter(entity)) {
        ids.push_back(entity.objectId());
      } else if (!has(leftOut, layer)) {
        leftOut.push_back(layer);
      }
    }
    block->assertWriteEnabled();
    block->blockImp()->partialCopy = {block->name(), std::move(leftOut)};
    copyEntities(completes ? qvFromTheBack(ids) : ids, target, source.objectId(), !completes);
  }

  // Copies single entities, or with `wholeBlock` all that are wanted of that block. The copies lie over all
  // that was there, or among it as their numbers say: what completes a block takes its place between the
  // parts that came earlier.
  void copyEntities(const std::vector<KyDbObjectId>& ids, KyDbObjectId target, KyDbObjectId wholeBlock = {},
                    bool onTop = true) {
    const QvWritable<Block> block(target);
    if (!block) return;
    reservedBlocks_.insert(target);
    walks_.emplace_back(block->blockImp());
    isInstanceDrawn_ |= block->isInstanceworldDraw();
    const Scoped destination(mapping_.destinationBlock, &*block);
    const Scoped source(mapping_.sourceOwnerId, wholeBlock);
    mapping_.reserve(ids.size());
    const double highestBefore = block->blockImp()->highestNumber();
    for (const KyDbObjectId id : ids) {
      const auto* entity = peekLive<KyDbEntity>(id);
      if (entity && passesFilter(*entity)) copyEntity(*entity);
    }
    if (onTop) block->blockImp()->putCopiesOnTop(ids, mapping_, highestBefore);
  }

  // As if this operation had copied the entity: somebody else has put it into the destination. `original` is
  // its source, or null.
  void adopt(KyDbEntity& entity, const KyDbEntity* original) {
    // Whoever has put it there may have given it a colour or a layer. That makes the picture of a dimension
    // out of date, but from another drawing it comes as it is.
    if (original && isDimension(entity) && isForeign(entity.GetInnerFileListId().front())) {
      entity.finishCopy(*original, &mapping_);
    }
    KyDbDeepCloneFiler filer;
    entity.dwgOut(&filer);
    mapping_.cloneReferences(entity, filer);
    mapping_.add({original ? original->objectId() : KyDbObjectId(), entity.objectId(), {}, true});
    mapping_.forget({});
    if (original && !isReference(*original)) qvCopyOwned(*original, entity, destination_, &mapping_);
  }

  // Gives everything that was reached its place, and translates the ids in all copies. Only then may the
  // copied entities be closed: whoever hears of one by its close must not find an id of the source in it.
  void finish() {
    while (!mapping_.reachedBlocks.empty()) {
      placeBlock(*mapping_.find(mapping_.reachedBlocks.extract(mapping_.reachedBlocks.begin()).value()));
    }
    for (KyDbCloneIdEntry& entry : mapping_.entries()) {
      if (entry.object) place(entry);
    }
    for (const KyDbCloneIdEntry& entry : mapping_.entries()) {
      if (!entry.isCopy) continue;
      translate(entry);
      destination_.GetInteriorData()->noteEdit(entry.clone);
    }
  }

  // Places the copies in a block by a matrix. To be called after `finish`.
  void transformCopies(KyDbObjectId block, const KyGeMatrix3d& transform) {
    size_t refused = 0;
    for (const auto& copy : copies_) {
      if (copy->ownerId() == block && qvPlaceCopy(*copy, transform) != Kyad::eOk) ++refused;
    }
    if (refused == 0) return;
    Qv::writeLog(
        "Marge: " + std::to_string(refused) + " entities can't be transformed and stay where they were",
        Qv::kLogError);
  }

  void showInstances() {
    KyDbDatabaseInsertResult* result = mapping_.context.result;
    DrawingWindow* window = destination_.GetInteriorData()->window();
    copies_.clear();
    if (!isInstanceDrawn_) return;
    if (result) result->isInstanceWorldDraw = true;
    if (window && (!result || result->rebuildsDisplay)) window->RebuildBlockRecordSpaces();
  }

 private:
  bool isForeign(KyDbObjectId id) const {
    const KyDbDatabase* drawing = KrxDbgUtils::getObjectDatabase(id);
    return drawing && drawing != &destination_;
  }

  // Whatever a dimension's picture shows comes with it, on any layer.
  void keepPictureWhole(const KyDbEntity& dimension) {
    std::vector<KyDbObjectId> shown = dimension.GetInnerFileListId();
    for (const KyDbObjectId id : dimension.furtherReferences()) shown.push_back(id);
    while (!shown.empty()) {
      const auto* block = peekLive<Block>(shown.back());
      shown.pop_back();
      if (!block || !wholeBlocks_.insert(block->objectId()).second) continue;
      for (const KyDbEntity& entity : QvLiveEntities(block)) shown.push_back(entity.GetInnerId());
    }
  }

  // Whether the entity is on one of the chosen layers. What a block holds on layer "0" counts too, since it
  // shows on the layer of the reference.
  bool passesFilter(const KyDbEntity& entity) const {
    if (options_.layers.empty() || options_.layers.contains(entity.layerId())) return true;
    if (wholeBlocks_.contains(entity.ownerId())) return true;
    const KyDbDatabase& source = *entity.database();
    return entity.ownerId() != source.modelSpace() && entity.layerId() == source.zeroLayerId();
  }

  // The destination has the reference already, but its block may lack something.
  void reachBlockOf(const KyDbEntity& entity) {
    const auto* block = isReference(entity) ? peekLive<Block>(entity.GetInnerId()) : nullptr;
    if (!block || isMadeUp(block->name())) return;
    if (findRecord(destination_.blockTableId(), block->name()).isNull()) return;
    KyDbObject* copy = nullptr;
    block->deepClone(copy, mapping_);
  }

  void copyEntity(const KyDbEntity& entity) {
    const QvBlockWalk stays(entity);
    if (!options_.layers.empty() && isDimension(entity)) keepPictureWhole(entity);
    // While a whole block is copied: an entity that was copied before, by itself, is copied again as a part
    // of the block.
    if (!mapping_.sourceOwnerId.isNull()) mapping_.forget(entity.objectId());
    KyDbObject* copy = nullptr;
    entity.deepClone(copy, mapping_);
    if (!copy || (copy->isNewObject() && !appendWaiting(*mapping_.find(entity.objectId())))) return;
    copies_.emplace_back(static_cast<KyDbEntity*>(copy));
    qvCopyOwned(entity, *copies_.back(), destination_, &mapping_);
    if (options_.copiesDictionaries) copyReferencesIn(entity.extensionDictionary());
  }

  // Copies what the xrecords of a dictionary refer to, also of those in its dictionaries.
  void copyReferencesIn(KyDbObjectId dictionary) {
    std::vector<KyDbObjectId> all{dictionary};
    std::set<KyDbObjectId> known{dictionary};
    for (size_t i = 0; i < all.size(); ++i) {
      const auto* entries = peekLive<KyDbDictionary>(all[i]);
      if (!entries) continue;
      for (KyDbDictionaryIterator entry(*entries); !entry.done(); entry.next()) {
        KyDbDeepCloneFiler noFields;
        mapping_.cloneReferences(*entry.objectId().peek(), noFields);
        if (known.insert(entry.objectId()).second) all.push_back(entry.objectId());
      }
    }
  }

  // Appends a copy to the block that waits for an owner: an attribute's copy does so, but this attribute
  // stands in the block by itself.
  bool appendWaiting(KyDbCloneIdEntry& entry) {
    KyDbObjectId id;
    if (mapping_.destinationBlock->appendAcDbEntity(id, KyDbEntity::cast(entry.object.object())) != Kyad::eOk)
      return false;
    entry.object.release();
    entry.placeAt(id);
    return true;
  }

  // Whether the block is model space or a sheet of its drawing. These never come along as blocks, even if
  // something refers to them.
  bool isForeignSpace(KyDbObjectId block) {
    const KyDbDatabase* drawing = block.peek()->database();
    if (drawing != spacesFrom_) foreignSpaces_ = qvSpacesOf(*(spacesFrom_ = drawing));
    return foreignSpaces_.contains(block);
  }

  void placeBlock(KyDbCloneIdEntry& entry) {
    if (!entry.object) return;
    if (isForeignSpace(entry.source)) return entry.object.reset();
    auto& copy = static_cast<Block&>(*entry.object);
    const KyDbObjectId table = destination_.blockTableId(), namesake = findRecord(table, copy.name());
    if (namesake.isNull() || isMadeUp(copy.name()) || reservedBlocks_.contains(namesake)) {
      if (!namesake.isNull()) copy.setName(freshBlockName(copy.name()));
      settle(entry, table, {});
    } else if (namesake.isObjectEraseSataus()) {
      settle(entry, table, namesake);
    } else {
      entry.replaceBy(namesake);
      isInstanceDrawn_ |= peekAs<Block>(namesake)->isInstanceworldDraw();
      if (options_.redefinesBlocks || isFree(namesake)) {
        empty(namesake);
        QvWritable<Block>(namesake)->setOrigin(peekAs<Block>(entry.source)->origin());
      } else if (!lacksContent(*peekAs<Block>(namesake))) {
        return;
      }
    }
    fillBlock(*peekAs<Block>(entry.source), entry.clone);
  }

  // Gives a copy its place in a table: one of its own, or that of a namesake whose name is free. Then whoever
  // still refers to that one gets what the copy holds.
  void settle(KyDbCloneIdEntry& entry, KyDbObjectId table, KyDbObjectId namesake) {
    if (namesake.isNull()) return entry.placeAt(addRecord(table, std::move(entry.object)));
    if (peekAs<Block>(namesake)) empty(namesake);
    QvWritable<KyDbObject>(namesake)->copyFrom(entry.object.object());
    entry.object.reset();
    entry.placeAt(namesake);
  }

  QvStringA freshBlockName(const QvStringA& taken) {
    auto& table = *peekAs<KyDbSymbolTable>(destination_.blockTableId());
    if (!isMadeUp(taken)) return table.createAnonymityName();
    if (!nextAnonymous_) nextAnonymous_ = table.getbSymbolTableImp()->nextAnonymityNumber(kAnonymousPrefix);
    return table.createAnonymityName(kAnonymousPrefix, &*nextAnonymous_);
  }

  // The live record of the destination that has the same name or, where that is generated, the same letters.
  // Null when there is none, so that the record must be copied.
  KyDbObjectId useNamesake(const KyDbObject& object) const {
    const KyDbObjectId table = tableFor(object, destination_);
    if (table.isNull()) return {};
    if (const auto* nameless = asNameless(object)) {
      for (const auto& each : QvLiveRecords<KyDbTextStyleTableRecord>(table)) {
        const bool isAlike =
            each.getTextStyleTableRecordImp()->givesSameLettersAs(*nameless->getTextStyleTableRecordImp());
        if (isAlike && asNameless(each)) return each.objectId();
      }
      return {};
    }
    const KyDbObjectId namesake = findRecord(table, static_cast<const KyDbSymbolTableRecord&>(object).name());
    return namesake.isObjectEraseSataus() ? KyDbObjectId() : namesake;
  }

  // Adds the copy of an object to the destination, or replaces it by an object that is there. A copy for
  // which neither can be done is deleted with the mapping.
  void place(KyDbCloneIdEntry& entry) {
    if (entry.object->isA() == KyDbRasterImageDef::desc()) return placeImageDefinition(entry);
    if (entry.object->isA() == KyDbMlineStyle::desc()) return placeMultilineStyle(entry);
    const KyDbObjectId table = tableFor(*entry.object, destination_);
    if (table.isNull()) return;
    // Looks for a namesake once more: the source may have had two records of this name, and the first is
    // there now.
    if (const KyDbObjectId live = useNamesake(*entry.object); !live.isNull()) return entry.replaceBy(live);
    auto& record = static_cast<KyDbSymbolTableRecord&>(*entry.object);
    KyDbObjectId namesake = findRecord(table, record.name());
    if (!namesake.isNull() && asNameless(record)) {
      record.setName(peekAs<KyDbSymbolTable>(table)->createAnonymityName());
      namesake.setNull();
    }
    settle(entry, table, namesake);
  }

  void placeImageDefinition(KyDbCloneIdEntry& entry) {
    std::unique_ptr<KyDbRasterImageDef> copy(static_cast<KyDbRasterImageDef*>(entry.object.release()));
    QvImageDefinitions& images = QvImageDefinitions::of(destination_);
    const KyDbObjectId same = images.find(*copy);
    if (!same.isNull()) return entry.replaceBy(same);
    entry.placeAt(images.add(qvKeyOf(*entry.source.peek()), std::move(copy)));
    if (entry.isCopy && mapping_.context.result)
      mapping_.context.result->imageDefinitions.push_back(entry.clone);
  }

  void placeMultilineStyle(KyDbCloneIdEntry& entry) {
    QvStringA key = qvKeyOf(*entry.source.peek());
    if (key.empty()) key = static_cast<KyDbMlineStyle&>(*entry.object).name();
    const KyDbObjectId styles = qvRevive(destination_.mLStyleDictionaryId());
    const KyDbObjectId namesake = qvFindEntry(styles, key);
    if (peekLive<KyDbMlineStyle>(namesake)) return entry.replaceBy(namesake);
    if (peekAs<KyDbMlineStyle>(namesake)) return settle(entry, styles, namesake);
    entry.placeAt(qvAddEntry(styles, namesake.isNull() ? key : QvStringA(),
                             std::unique_ptr<KyDbObject>(entry.object.release())));
  }

  void translate(const KyDbCloneIdEntry& entry) {
    auto* entity = peekAs<KyDbEntity>(entry.clone);
    const auto* source = entity ? peekAs<KyDbEntity>(entry.source) : nullptr;
    if (source) {
      const QvIdListDirectWriteObject writable(entry.clone);
      if (options_.copiesDictionaries) entity->imp()->copyDictionary(*source->imp());
      entity->finishCopy(*source, &mapping_);
    }
    ChangeShare& share = destination_.GetInteriorData()->share();
    if (mapping_.translate(entry.clone) && share.enabled()) share.edited(entry.clone);
    if (entity && entity->layerId().isNull()) entity->entityImp()->setLayer(destination_.clayer());
    if (source) entity->keepLooks(*source, mapping_);
  }

  const CDisableSetDefValForAddObject asTheyAre_;
  const QvTempForbiddenAutoKyDbTextAdjustAlignment whereTheyAre_;
  KyDbCloneIdMapping mapping_;
  KyDbDatabase& destination_;
  const Options options_;
  std::vector<KyDbObjectPointerBase<KyDbEntity>> copies_;
  // Blocks of the destination that don't count as namesakes of a source's block: those of layouts, and those
  // that have been filled by this operation.
  std::set<KyDbObjectId> reservedBlocks_;
  std::set<KyDbObjectId> wholeBlocks_;  // those of the source that come with all layers
  std::optional<int32_t> nextAnonymous_;
  std::deque<QvBlockWalk> walks_;  // keep the copies in their blocks while `copies_` holds them open
  const KyDbDatabase* spacesFrom_ = nullptr;
  std::set<KyDbObjectId> foreignSpaces_;  // the spaces of `spacesFrom_`
  bool isInstanceDrawn_ = false;
};

// Copying into a drawing can't be undone, and it forgets what could be undone before: that would take away
// records that the copies use. Collaborators still hear of the copies.
CNoRecordUndoManager endHistory(const KyDbDatabase& drawing) {
  return CNoRecordUndoManager(&drawing.GetInteriorData()->recorder(), true);
}

ErrorStatus writeBlock(KyDbDatabase& source, KyDbDatabase& target, const std::vector<KyDbObjectId>& ids,
                       KyDbObjectId block, bool copiesDictionaries) {
  if (&source == &target || !takesEntities(target.modelSpace())) return Kyad::eInvalidInput;
  const CNoRecordUndoManager unrecorded = endHistory(target);
  DrawingCopy copy({&target, &source, KyDb::kWblockClone}, {.copiesDictionaries = copiesDictionaries});
  if (!block.isNull()) copy.lead(block, {});
  copy.copyEntities(ids, target.modelSpace());
  copy.finish();
  return Kyad::eOk;
}

bool clonesDictionaries(const QvJsonParamValue* options) {
  bool clones = false;
  return options && options->getBool("clone_object_dictionary", clones) && clones;
}

}  // namespace

bool collectLayoutBlockRecords(const KyDbDatabase* database, std::set<KyDbObjectId>& blocks) {
  const auto* layouts = database ? peekLive<KyDbDictionary>(database->layoutDictionaryId()) : nullptr;
  if (!layouts) return false;
  for (const auto& [place, entry] : layouts->getDictionaryImp()->entries) {
    const auto* layout = peekLive<KyDbLayout>(entry.id);
    if (layout && !layout->getBlockTableRecordId().isNull()) blocks.insert(layout->getBlockTableRecordId());
  }
  return true;
}

std::set<KyDbObjectId> qvSpacesOf(const KyDbDatabase& drawing) {
  std::set<KyDbObjectId> spaces{drawing.modelSpace()};
  collectLayoutBlockRecords(&drawing, spaces);
  return spaces;
}

bool qvTakesContent(KyDbObjectId block) {
  const auto* record = peekAs<Block>(block);
  if (!record) return true;
  return (isFree(block) || lacksContent(*record)) && !qvSpacesOf(*record->database()).contains(block);
}

ErrorStatus KyDbDatabase::insert(KyDbObjectId& blockId, const char* blockName, KyDbDatabase* source,
                                 bool redefine, KyDbDatabaseInsertResult* result) {
  if (!source || source == this) return Kyad::eInvalidInput;
  const bool isNamed = blockName && *blockName;
  const QvStringA name = isNamed ? QvStringA(blockName) : utf8ToAnsi(QvT::CreateGUID());
  KyDbObjectId block = findRecord(blockTableId(), name);
  if (!redefine && !qvTakesContent(block)) {
    blockId = block;
    return Kyad::eOk;
  }

  std::set<KyDbObjectId> layouts{modelSpace()}, sourceLayouts;
  const auto* model = peekLive<Block>(source->modelSpace());
  const bool isReady =
      collectLayoutBlockRecords(this, layouts) && collectLayoutBlockRecords(source, sourceLayouts);
  if (!isReady || !model || layouts.contains(block)) return Kyad::eInvalidInput;

  const CNoRecordUndoManager unrecorded = endHistory(*this);
  DrawingCopy copy({this, source, KyDb::kInsertClone, result}, {.redefinesBlocks = redefine && isNamed});
  const bool isNew = redefine || isFree(block);
  if (block.isObjectEraseSataus()) {
    block = copy.makeBlockLike(*model, name, block);
    if (block.isNull()) return Kyad::eInvalidInput;
  } else if (isNew) {
    copy.empty(block);
  }
  if (isNew) QvWritable<Block>(block)->setOrigin(source->insbase());
  copy.reachAllBlocks(block);
  copy.fillBlock(*model, block);
  copy.finish();
  copy.showInstances();
  blockId = block;
  return Kyad::eOk;
}

ErrorStatus KyDbDatabase::Marge(KyDbDatabase* source, const KyGeMatrix3d* transform,
                                const std::vector<QvStringA>* layerNames) {
  if (!source || source == this) return Kyad::eInvalidInput;
  DrawingCopy::Options options;
  if (layerNames && !layerNames->empty()) {
    for (const QvStringA& name : *layerNames) {
      const KyDbObjectId layer = findRecord(source->layerTableId(), name);
      if (!layer.isObjectEraseSataus()) options.layers.insert(layer);
    }
    if (options.layers.empty()) {
      Qv::writeLog("get marge layer empty", Qv::kLogInfo);
      return Kyad::eOk;
    }
  }
  std::set<KyDbObjectId> layouts;
  if (!collectLayoutBlockRecords(this, layouts) || !collectLayoutBlockRecords(source, layouts)) {
    Qv::writeLog("GetAllLayoutBlockRecordId failed", Qv::kLogError);
    return Kyad::eInvalidInput;
  }
  const auto* model = peekLive<Block>(source->modelSpace());
  if (!model || !takesEntities(modelSpace())) return Kyad::eInvalidInput;

  const CNoRecordUndoManager unrecorded = endHistory(*this);
  DrawingCopy copy({this, source, KyDb::kMergeClone}, std::move(options));
  copy.reachAllBlocks(modelSpace());
  copy.copyBlock(*model, modelSpace());
  copy.finish();
  if (transform) copy.transformCopies(modelSpace(), *transform);
  copy.showInstances();
  return Kyad::eOk;
}

ErrorStatus KyDbDatabase::wblock(KyDbDatabase*& target, const KyArray<KyDbObjectId>& ids,
                                 const KyGePoint3d& base, bool cloneObjectDictionary) {
  if (!target) target = new KyDbDatabase;
  if (target != this) target->setInsbase(base);
  return writeBlock(*this, *target, {ids.begin(), ids.end()}, {}, cloneObjectDictionary);
}

ErrorStatus KyDbDatabase::wblock(KyDbDatabase*& target, KyDbObjectId blockId, bool cloneObjectDictionary) {
  if (!target) target = new KyDbDatabase;
  const auto* block = peekLive<Block>(blockId);
  const std::vector<KyDbObjectId> ids = block ? block->blockImp()->entityIds() : std::vector<KyDbObjectId>();
  return ids.empty() ? Kyad::eInvalidInput : writeBlock(*this, *target, ids, blockId, cloneObjectDictionary);
}

ErrorStatus KyDbDatabase::wblock(KyDbDatabase*& target, const KyArray<KyDbObjectId>& ids,
                                 const KyGePoint3d& base, const QvJsonParamValue* options) {
  return wblock(target, ids, base, clonesDictionaries(options));
}

ErrorStatus KyDbDatabase::wblock(KyDbDatabase*& target, KyDbObjectId blockId,
                                 const QvJsonParamValue* options) {
  return wblock(target, blockId, clonesDictionaries(options));
}

// The null source means that everything outside the destination counts as foreign and is copied.
void qvBringAlong(KyDbEntity& entity, const KyDbEntity* original) {
  if (!entity.database()) return;
  DrawingCopy copy({entity.database(), nullptr, KyDb::kWblockClone}, {});
  copy.adopt(entity, original);
  copy.finish();
  // An original that stands in no drawing has no id by which `finish` could find it.
  if (original && original->isNewObject()) entity.keepLooks(*original, copy.mapping());
}

KyDbObjectId KrxDbgUtils::cloneBlockRecord(KyDbObjectId record, const char* name) {
  const auto* source = peekLive<Block>(record);
  KyDbDatabase* drawing = source ? source->database() : nullptr;
  if (!drawing) return {};
  const QvStringA wanted = name && *name ? name : "*U";
  if (!findRecord(drawing->blockTableId(), wanted).isObjectEraseSataus()) return {};

  KyDbObjectPointerBase<KyDbObject> fields(source->clone());
  static_cast<Block&>(*fields).setName(wanted);
  const KyDbObjectId block = addRecord(drawing->blockTableId(), std::move(fields));
  DrawingCopy copy({drawing, nullptr, KyDb::kWblockClone}, {});
  copy.copyBlock(*source, block);
  copy.finish();
  return block;
}
