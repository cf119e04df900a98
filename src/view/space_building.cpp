/*
 * Draws the entities of a block into a display and handles the switches such drawing depends on.
 * `Do` and `SortDo` pack their arguments for `buildSpace`, which first brings model space up to
 * date for a sheet, then empties the target and sends the entities through one `QvDrawingPass`.
 * `DoEntitys` runs a pass of its own over a given list. The helpers for block marks and frozen
 * layers come in pairs: the answer of the first call is what the second needs to undo it.
 */
#include "view/space_building.h"

#include "database/objects/writable.h"
#include "database/tables/block_record.h"
#include "database/tables/layer_record.h"
#include "database/tables/live_entities.h"
#include "database/tables/live_records.h"
#include "display/displays/space_stack.h"
#include "entities/blocks/block_reference.h"
#include "entities/sheets/viewport.h"
#include "entities/texts/attribute.h"
#include "foundation/scoped.h"
#include "view/document.h"
#include "view/document_manager.h"
#include "view/entity_refresh.h"
#include "view/regeneration.h"

namespace {

const QvSpaceBuildPolicy* spaceBuildPolicy = nullptr;

bool isViewport(const KyDbEntity& entity) { return KyDbViewport::cast(&entity); }

QvLiveRecords<KyDbBlockTableRecord> blocksOf(const KyDbDatabase& database) {
  return QvLiveRecords<KyDbBlockTableRecord>(database.blockTableId());
}

void drawBackgrounds(QvDrawingPass& pass, const QvBulidSpaceDataOpt::Ids& backgrounds) {
  for (KyDbObjectId id : backgrounds) {
    pass.traits().noteRead(id);
    if (auto* background = peekLive<KyDbEntity>(id)) pass.driver().WorldDrawForBackground(background);
  }
}

// An entity has one link, so one display at most holds the linked units of a block.
void empty(QvDisplayHandle& display, const KyDbBlockTableRecord& block, bool linksUnits) {
  QvDocArx* document = documentOf(*block.database());
  // Only a linking build takes the links away from the display that has them now; without
  // `linksUnits` another display keeps its units.
  QvDisplayHandle* showing = linksUnits && document ? drawnDisplayOf(*document, block.objectId()) : nullptr;
  if (showing) makeStale(*showing);
  makeStale(display);
}

// Viewports pick from what model space shows, and one pass can't begin inside another.
void drawModelFor(const KyDbBlockTableRecord& sheet) {
  QvDocArx* document = documentOf(*sheet.database());
  if (!document || sheet.objectId() == sheet.database()->modelSpace()) return;
  bool showsModel = false;
  for (const KyDbEntity& entity : QvLiveEntities(&sheet)) {
    const auto* viewport = KyDbViewport::cast(&entity);
    showsModel |= viewport && viewport->isOn();
  }
  // Called for its effect: when `worldDraw` of a viewport asks for the model display during the
  // pass, it finds it current and needs no pass of its own. A sheet without a viewport that is on
  // skips this.
  if (showsModel) upToDateModelDisplay(*document);
}

}  // namespace

void setSpaceBuildPolicy(const QvSpaceBuildPolicy* policy) { spaceBuildPolicy = policy; }
bool isSpaceBuiltIn3d() { return spaceBuildPolicy && spaceBuildPolicy->is3d(); }

QvTmpSetSpaceBuildMode::QvTmpSetSpaceBuildMode(KyDbObjectId)
    : Scoped(unitInsertionMode,
             isSpaceBuiltIn3d() ? QvUnitInsertion::kStaticOnly : QvUnitInsertion::kByPlace) {}

// Members are made in the order of their declaration, and `driver_` takes the address of
// `options_`, so `options_` must stay declared before it. The sources are handed over as a plain
// pointer: replacing `display.state.sources` during a pass would leave the traits with a dead one.
QvDrawingPass::QvDrawingPass(QvDisplayHandle& display, KyDbDatabase& database,
                             const QvBuildSettings& settings, bool linksUnits, double linetypeScale)
    : counted_(display.held),
      byInstance_(KyDbBlockReference::drawsBlockInstances, settings.drawsInstances),
      options_(display),
      driver_(&options_, &database, linksUnits, {}, {}, linetypeScale, false, settings.textures) {
  traits().setSources(display.state.sources.get());
  traits().setDrawOrderMode(settings.drawOrderMode);
  traits().setViewScale(settings.viewScale);
}

// Half a display would pass for a whole one.
QvDrawingPass::~QvDrawingPass() {
  // Compared with the count at the start, not with zero, so a pass made while another exception is
  // unwinding can still end well: 1 before and 1 now keeps the display, 1 before and 2 now makes
  // it stale.
  if (std::uncaught_exceptions() > exceptionsBefore_) makeStale(options_.display);
}

bool QvDrawingPass::isShown(const KyDbEntity& entity, bool isLayerZeroThawed) {
  const KyDbEntityImp& imp = *entity.entityImp();
  if (imp.record()->has(QvIdRecord::kErased)) return false;
  // The exemption is for layer zero alone: with it, an entity on a frozen layer zero counts as
  // thawed, while one on another frozen layer stays hidden.
  const bool isThawed = (isLayerZeroThawed && imp.layerId() == entity.database()->zeroLayerId()) ||
                        !traits().isLayerFrozen(imp.layerId());
  return (isThawed && imp.visibility() == KyDb::kVisible) || isViewport(entity);
}

void QvDrawingPass::draw(KyDbEntity& entity, const QvDepths& depths) {
  traits().setDepths(depths);
  double order = depths.order;
  driver_.WorldDraw_DrawOrder(&entity, {}, order);
  const QvIdRecord* record = entity.imp()->record();
  // The record keeps the highlight, so a redraw has to put it on the new units again. This must
  // follow the world draw, which makes them.
  if (record && record->has(QvIdRecord::kHighlighted)) {
    QvDisplay::SetEntityDisplayDataVirtualFalg(options_.lastUnit, true);
  }
}

bool QvDrawingPass::drawIfShown(KyDbEntity& entity, const QvDepths& depths, bool isLayerZeroThawed) {
  // Opened before the test, so that what the test looks up is read on behalf of this entity even
  // if it turns out to be hidden.
  const Scoped reading = traits().readingFor(entity);
  if (!isShown(entity, isLayerZeroThawed)) return false;
  draw(entity, depths);
  return true;
}

bool buildSpace(QvDisplayHandle& display, const QvSpaceBuild& build) {
  const KyDbBlockTableRecord* block = peekLive<KyDbBlockTableRecord>(build.block);
  if (!block) return false;
  KyDbDatabase& database = *block->database();
  if (display.viewData.isPaperSpace()) drawModelFor(*block);
  empty(display, *block, build.linksUnits);
  const bool isOwnSpace = build.block == build.space;
  // The new sources must be in place before the pass is made, since it takes their pointer. A
  // build without links, or on behalf of another space, makes none.
  if (build.linksUnits && isOwnSpace) {
    display.state.sources = std::make_unique<QvDisplaySources>(build.block, database, display.viewData);
    if (QvDocArx* document = documentOf(database)) document->noteDrawn();
  }

  QvDrawingPass pass(display, database, build.settings, build.linksUnits);
  pass.traits().SetBlockContext(build.context);
  pass.traits().setColorCallback(build.colorCallback);
  const auto stack = std::make_shared<QvSpaceStack>(*block);
  // The display shares the stack and keeps it after the build: viewports take the depths of model
  // space entities from there.
  display.state.stack = stack;
  const auto draw = [&](KyDbEntity& entity) {
    // Comes before both tests below, so that an attribute definition or a hidden entity, which
    // gets no new unit, keeps no link to one from before.
    if (build.linksUnits) entity.entityImp()->ResetGraphUnit();
    if (!isOwnSpace && KyDbAttributeDefinition::cast(&entity)) return;
    pass.drawIfShown(entity, stack->depthsOf(entity), !isOwnSpace);
  };
  if (build.isSorted) {
    const QvBlockWalk stays(block->blockImp());
    for (KyDbObjectId id : block->blockImp()->getOrderDrawEntity()) draw(*peekAs<KyDbEntity>(id));
  } else {
    for (KyDbEntity& entity : QvLiveEntities(block)) draw(entity);
  }
  if (build.backgrounds) drawBackgrounds(pass, *build.backgrounds);
  return true;
}

bool QvBulidSpaceDataOpt::Do(QvDisplayHandle* display, KyDbObjectId block, KyDbObjectId space, bool linkUnits,
                             CDisplayParam* context, bool, double viewScale, QvDrawTextureManager* textures,
                             int32_t drawOrderMode, const Ids* backgrounds, ColorCallback colorCallback,
                             bool unsorted, bool) {
  const QvBuildSettings settings{viewScale, false, textures, drawOrderMode};
  // The fields are filled by position, so this list must follow their order in `QvSpaceBuild`. Two
  // ids and two flags stand side by side, where a swap would still compile. `!unsorted` lands in
  // `isSorted`.
  return buildSpace(*display,
                    {block, space, settings, linkUnits, !unsorted, context, backgrounds, colorCallback});
}

bool QvBulidSpaceDataOpt::SortDo(QvDisplayHandle* display, KyDbObjectId block, KyDbObjectId space,
                                 bool linkUnits, CDisplayParam* context, bool, double viewScale,
                                 QvDrawTextureManager* textures, int32_t drawOrderMode,
                                 const Ids* backgrounds, ColorCallback colorCallback, bool) {
  const QvBuildSettings settings{viewScale, false, textures, drawOrderMode};
  return buildSpace(*display, {block, space, settings, linkUnits, true, context, backgrounds, colorCallback});
}

bool QvBulidSpaceDataOpt::DoEntitys(QvDisplayHandle* display, Ids entities, const KyDbObjectId& blockId,
                                    const KyDbObjectId&, bool linkUnits, double linetypeScale,
                                    double viewportLinetypeScale) {
  const KyDbBlockTableRecord* block = peekLive<KyDbBlockTableRecord>(blockId);
  if (!block) return false;
  // The entities may be of any space.
  DrawingWindow* window = block->database()->GetInteriorData()->window();
  if (window && linkUnits) window->makeStale();
  makeStale(*display);
  QvDrawingPass pass(*display, *block->database(), {}, linkUnits, linetypeScale);
  // Declared after the pass, so that it ends first, while the traits it points to still exist.
  const QvSetViewPortLinetypeSclae scaled(&pass.traits(), viewportLinetypeScale);
  const QvSpaceStack stack(*block);
  for (KyDbObjectId id : entities) {
    auto* entity = peekAs<KyDbEntity>(id);
    // The list decides what is drawn: unlike `drawIfShown`, this asks about the layer but not
    // about visibility.
    if (entity && !pass.traits().isLayerFrozen(entity->layerId()))
      pass.draw(*entity, stack.depthsOf(*entity));
  }
  return true;
}

bool QvBulidSpaceDataOpt::DoRebuildSearchSpace(QvDisplayHandle* display, const KyGeMatrix2d& matrix) {
  QvDisplay::RebuildSearchSpace(display, matrix);
  return true;
}

bool QvBulidSpaceDataOpt::ReconstructionOrderDraw(KyDbDatabase* database) {
  if (!database || !peekAs<KyDbBlockTable>(database->blockTableId())) return false;
  for (KyDbBlockTableRecord& block : blocksOf(*database)) block.blockImp()->reconstructionOrderDraw();
  return true;
}

bool QvBulidSpaceDataOpt::IsViewportHaveFreezeLaye(const KyDbObjectId& id) {
  for (const KyDbEntity& entity : QvLiveEntities(peekLive<KyDbBlockTableRecord>(id))) {
    const auto* viewport = KyDbViewport::cast(&entity);
    if (viewport && !viewport->getViewportImp()->frozenLayerNames().empty()) return true;
  }
  return false;
}

std::vector<KyDbObjectId> collectInstanceBlockRecords(const KyDbDatabase* database) {
  std::vector<KyDbObjectId> blocks;
  for (KyDbBlockTableRecord& block : blocksOf(*database)) {
    if (!block.isInstanceworldDraw()) continue;
    // Since the mark goes while collecting, a second call before `markBlockRecordsInstanceDraw`
    // finds none of these blocks. The caller must keep the first answer to mark them again.
    block.setIsInstanceworldDraw(false);
    blocks.push_back(block.objectId());
  }
  return blocks;
}

void markBlockRecordsInstanceDraw(const std::vector<KyDbObjectId>& blocks) {
  for (KyDbObjectId id : blocks) {
    if (auto* block = peekAs<KyDbBlockTableRecord>(id)) block->setIsInstanceworldDraw(true);
  }
}

QvFrozenLayers applyViewportFrozenLayers(const std::vector<KyDbObjectId>& layers) {
  QvFrozenLayers before;
  for (KyDbObjectId id : layers) {
    auto* layer = peekAs<KyDbLayerTableRecord>(id);
    if (!layer) continue;
    // Read before the freeze, once for each mention. A thawed layer named twice gives false, then
    // true. Undone backwards, true is set first and false last, so it ends thawed; forwards it
    // would stay frozen.
    before.emplace_back(id, layer->isFrozen());
    layer->getLayerTableRecordImp()->setIsFrozen(true);
  }
  return before;
}

// Backwards, since a layer may be named twice.
void restoreViewportFrozenLayers(const QvFrozenLayers& before) {
  for (auto each = before.rbegin(); each != before.rend(); ++each) {
    auto* layer = peekAs<KyDbLayerTableRecord>(each->first);
    if (layer) layer->getLayerTableRecordImp()->setIsFrozen(each->second);
  }
}

// The display must remember the layers as they really are.
QvTmpFreezeViewportLayers::QvTmpFreezeViewportLayers(const std::vector<KyDbObjectId>& layers,
                                                     KyGiSubEntityTraitsImp& traits) {
  for (KyDbObjectId layer : layers) traits.noteRead(layer);
  before_ = applyViewportFrozenLayers(layers);
}
