/*
 * Keeps displays in step with their drawing by redrawing single entities where that gives the same
 * picture, and by making the whole display stale where it might not. A write or deletion removes
 * the units of what it touches and puts those entities on the drawing's waiting list, which
 * `drawWaitingEntities` later works off for each display. The state that all of this turns on is a
 * display's `sources`: they tell what it was drawn from, and without them it counts as not drawn.
 * Nothing is followed while a drawing pass runs.
 */
#include "view/entity_refresh.h"

#include <algorithm>
#include <bit>

#include "database/layouts/view_record.h"
#include "database/objects/owned_entities.h"
#include "database/tables/layer_record.h"
#include "dimension/kinds/dimension.h"
#include "dimension/layout/block_ownership.h"
#include "display/displays/space_stack.h"
#include "entities/blocks/block_reference.h"
#include "entities/sheets/viewport.h"
#include "view/app_functions.h"
#include "view/document.h"
#include "view/document_manager.h"
#include "view/space_building.h"

namespace {

QvGraphUnit* unitsOf(const KyDbEntity& entity) {
  return static_cast<QvGraphUnit*>(entity.entityImp()->graphUnits());
}

// Null also while entities are being drawn.
QvDisplayHandle* displayShowing(const KyDbEntity& entity) {
  const DrawingWindow* window = entity.database() ? entity.database()->GetInteriorData()->window() : nullptr;
  if (!window || !window->isDrawn() || QvDrawingPass::isRunning()) return nullptr;
  // A window implies a document here, since the constructor of `QvDocArx` sets both.
  return drawnDisplayOf(*documentOf(*entity.database()), entity.ownerId());
}

// Null unless the entity is a reference that has instances there.
QvViewArx* viewWithInstances(const QvDisplayHandle* display, const KyDbEntity& entity) {
  QvDocArx* document =
      display && drawsInstances(*display) && KyDbBlockReference::cast(&entity) && entity.database()
          ? documentOf(*entity.database())
          : nullptr;
  return document ? document->GetViewArx() : nullptr;
}

void drawAnew(QvDisplayHandle& display, KyDbDatabase& database, std::span<KyDbEntity* const> entities) {
  // Holds until the function returns, and so covers the whole pass below.
  const QvTmpSetSpaceBuildMode mode(display.state.sources->space());
  // The settings of the last regeneration are used again, so that the new units match those
  // already there.
  QvDrawingPass pass(display, database, display.state.regeneration.value_or(QvBuildSettings()), true);
  for (KyDbEntity* entity : entities) {
    // The old units have to go first, or the entity would be in the display twice.
    entity->entityImp()->ClearGraphUnit(&display);
    // With the flag cleared, `closed` does not set the highlight once more on the units drawn
    // here.
    entity->imp()->record()->set(QvIdRecord::kHighlightChanged, false);
    pass.drawIfShown(*entity, display.state.stack->depthsOf(*entity));
  }
}

// Whether an entity shows others. What those are drawn as depends on how much the display holds already.
bool showsOthers(const KyDbEntity* entity) {
  return KyDbBlockReference::cast(entity) || KyDbDimension::cast(entity) || !entity->GetInnerListId().empty();
}

// Draws the given entities anew, or gives up and leaves the whole display to be drawn later.
// `makeStale` drops the sources, so each such case must return at once.
void redraw(QvDisplayHandle& display, KyDbDatabase& database, std::vector<KyDbEntity*> entities) {
  if (!display.state.sources->hasSettingsOf(database, display.viewData)) return makeStale(display);
  if (!display.state.stack->takeIn(entities)) return makeStale(display);
  // Viewports need the model drawn first, and share one limit.
  const auto isViewport = [](const KyDbEntity* entity) { return KyDbViewport::cast(entity); };
  if (display.viewData.isPaperSpace() && std::any_of(entities.begin(), entities.end(), isViewport))
    return makeStale(display);
  // Noted before drawing, since `drawAnew` itself can fill the display.
  const bool wasFull = display.held.isFull;
  // What is left out must not depend on the order of the edits.
  if (wasFull && std::any_of(entities.begin(), entities.end(), showsOthers)) return makeStale(display);
  drawAnew(display, database, entities);
  // The display became full just now, so what got left out depended on this edit; a complete
  // drawing has to decide it.
  if (display.held.isFull && !wasFull) return makeStale(display);
  for (const KyDbEntity* entity : entities) {
    QvViewArx* view = viewWithInstances(&display, *entity);
    if (view && !view->OnReferenceModified(entity)) return makeStale(display);
  }
}

void enqueue(const KyDbEntity& entity) {
  const QvIdRecord* record = entity.imp()->record();
  // An entity without a record can't wait, as the list goes by id.
  if (record && !record->has(QvIdRecord::kUpdateDisabled)) {
    getAppCallbacks()->addWaitingEntity(entity.objectId(), entity.database());
  }
}

template <class Visit>
void forEachDrawnDisplay(QvDocArx& document, Visit visit) {
  document.DispalyTable().forEachDisplay([&](KyDbObjectId, QvDisplayHandle& display) {
    // Displays without sources are skipped: they will be drawn whole anyway, and visitors may rely
    // on `sources` not being null.
    if (display.state.sources) visit(display);
  });
}

// After a change of something that a display may have been drawn by. The view's own displays of blocks can't
// be drawn anew in parts.
void renewReaders(QvDisplayHandle& display, KyDbObjectId changed, KyDbDatabase& drawing) {
  // The sources can be gone already, because `followWrite` calls this twice in a row and the first
  // call may have made the display stale.
  if (!display.state.sources || !display.state.sources->has(changed)) return;
  const auto readers = drawsInstances(display) ? std::nullopt : display.state.sources->takeReaders(changed);
  if (!readers) return makeStale(display);
  for (const KyDbObjectId id : *readers) {
    auto* reader = peekAs<KyDbEntity>(id);
    // A reader may meanwhile be missing or belong to another space, and then it is not this
    // display's to draw.
    if (!reader || reader->ownerId() != display.state.sources->space()) continue;
    // The units go now and the entity waits, so it is drawn once even if several things that it
    // reads change before that.
    coreSeams().display->removeUnits(*reader, &display);
    getAppCallbacks()->addWaitingEntity(id, &drawing);
  }
}

// Viewports pick from what is seen of the model at that moment, and the boxes of instances are those of the
// layers that are on. `whole` is null for what is no entity.
bool changesWhatIsPicked(const KyDbObject& object, const KyDbEntity* whole, const QvDisplayHandle& display,
                         KyDbDatabase& drawing) {
  // For a display that doesn't draw on the model, only a layer matters, and only if there are
  // instances. Otherwise an entity counts when it lies outside the display's own space, as its own
  // entities are redrawn singly. Other objects count too, except the space itself, view records
  // and the object that `sysVarUndoObjectId` names.
  const QvDisplaySources& sources = *display.state.sources;
  if (!sources.has(drawing.modelSpace()))
    return drawsInstances(display) && KyDbLayerTableRecord::cast(&object);
  if (whole) return whole->ownerId() != sources.space();
  return object.objectId() != sources.space() && !KyDbAbstractViewTableRecord::cast(&object) &&
         object.objectId() != drawing.GetInteriorData()->sysVarUndoObjectId();
}

// The references of a block keep their depths in the display while the block grows, until it has doubled.
bool outgrowsItsDepths(QvDisplaySources& sources, const KyDbEntity& arrival) {
  // Each arrival is counted, but sizes are compared only at 1, 2, 4, 8 and so on. With 8 arrivals
  // in a block of 18, 16 > 18 fails; with 16 in a block of 26, 32 > 26 holds, and the display is
  // drawn whole.
  const size_t arrivals = sources.countArrival(arrival.ownerId());
  const auto* block = peekAs<KyDbBlockTableRecord>(arrival.ownerId());
  return std::has_single_bit(arrivals) && block &&
         2 * arrivals > static_cast<size_t>(block->blockImp()->Count());
}

// Whoever sees a dimension's picture hears of the dimension.
bool isNoNews(const KyDbObject& object) {
  return QvDrawingPass::isRunning() || QvDim::isBeingFilled(object.ownerId());
}

class Refresh final : public EntityDisplay {
 public:
  // The entity waits to be drawn from now on, since someone may ask the display before it is closed.
  void changed(KyDbEntity& entity) override {
    if (QvDrawingPass::isRunning()) return;
    // The units are removed even if no display shows the entity, so that it doesn't keep outdated
    // ones.
    removeUnits(entity, nullptr);
    if (displayShowing(entity)) enqueue(entity);
  }

  // Units that are in a display which doesn't follow the drawing stay there.
  void removeUnits(KyDbEntity& entity, QvDisplayHandle* display) override {
    // A null display means the one that shows the entity; there may be none, and then only the
    // entity's own units are reset.
    if (!display) display = displayShowing(entity);
    if (display && unitsOf(entity)) getAppFunction()->RemoveSpaceData(unitsOf(entity), display);
    if (QvViewArx* view = viewWithInstances(display, entity))
      getAppCallbacks()->removeInstances(view, &entity);
    // Has to come last, since `RemoveSpaceData` above still needs the chain that the entity holds.
    entity.entityImp()->ResetGraphUnit();
  }

  void closed(KyDbEntity& entity) override {
    const QvDisplayHandle* display = displayShowing(entity);
    if (!display) return;
    QvIdRecord& record = *entity.imp()->record();
    // Units that are still there mean that the picture is valid, so at most the highlight has to
    // follow. Without units the entity is drawn at once or put on the list.
    if (QvGraphUnit* units = unitsOf(entity)) {
      if (!record.has(QvIdRecord::kHighlightChanged)) return;
      record.set(QvIdRecord::kHighlightChanged, false);
      QvDisplay::SetEntityDisplayDataVirtualFalg(units, record.has(QvIdRecord::kHighlighted));
      if (QvViewArx* view = viewWithInstances(display, entity))
        view->OnReferenceVirtualFlag(&entity, record.has(QvIdRecord::kHighlighted));
    } else if (!record.has(QvIdRecord::kErased | QvIdRecord::kUpdateDisabled) &&
               entity.database()->GetInteriorData()->IsAutoUpdateGraphics()) {
      if (record.has(QvIdRecord::kUpdateOnClose)) {
        refresh(entity);
      } else {
        enqueue(entity);
      }
    }
  }

  void refresh(KyDbEntity& entity) override {
    // A part has no picture of its own to renew, so the entity that it belongs to is drawn.
    KyDbEntity* whole = &qvWholeOf(entity);
    if (QvDisplayHandle* display = displayShowing(*whole)) redraw(*display, *whole->database(), {whole});
  }

  bool drawTessellated(const QvTessellatedData& data, KyGiWorldDraw& draw, int32_t mode,
                       double deviation) override {
    auto* geometry = KyGiWorldGeometryImp::cast(&draw.geometry());
    if (!geometry) return false;
    const KyGiSubEntityTraitsImp* traits = draw.getSubEntityTraitsImp();
    if (traits && traits->hasColorOverride()) mode = 0;
    if (const auto* full = std::get_if<QvTessellatedData::Pieces>(&data.pieces)) {
      return geometry->drawExDrawingEntity(*full, mode, deviation);
    }
    return geometry->drawExDrawingEntity_SimplifyData2d(
        std::get<QvTessellatedData::SimplePieces>(data.pieces), mode, deviation);
  }
};

}  // namespace

void drawWaitingEntities(QvDocArx& document) {
  KyDbDatabase& database = *document.DataBase();
  QvEntityUpDisplayManager& waiting = *database.GetInteriorData()->getEntityUpDisplayManager();
  // During a pass the list is left as it is, to be worked off by a later call.
  if (!waiting.hasWaiting() || QvDrawingPass::isRunning()) return;
  std::vector<KyDbEntity*> entities;
  for (KyDbObjectId id : waiting.takeAll()) {
    // Ids that no longer lead to an entity are dropped here.
    if (auto* entity = KyDbEntity::cast(id.peek())) entities.push_back(entity);
  }
  document.DispalyTable().forEachDisplay([&](KyDbObjectId, QvDisplayHandle& display) {
    if (!display.state.sources) return;
    // All entities of one space go to `redraw` together, so its checks are made once for the whole
    // group.
    std::vector<KyDbEntity*> own;
    std::copy_if(entities.begin(), entities.end(), std::back_inserter(own), [&](const KyDbEntity* entity) {
      return entity->ownerId() == display.state.sources->space();
    });
    if (!own.empty()) redraw(display, database, own);
  });
}

void makeStale(QvDisplayHandle& display) {
  // From here on `drawnDisplayOf` and `forEachDrawnDisplay` pass over this display, until a
  // drawing gives it sources again.
  display.state.sources.reset();
  QvDisplay::ReSetSpaceData(&display);
}

bool drawsInstances(const QvDisplayHandle& display) {
  return display.state.regeneration && display.state.regeneration->drawsInstances;
}

QvDisplayHandle* drawnDisplayOf(QvDocArx& document, KyDbObjectId space) {
  QvDisplayHandle* found = nullptr;
  document.DispalyTable().forEachDisplay([&](KyDbObjectId, QvDisplayHandle& display) {
    if (display.state.sources && display.state.sources->space() == space) found = &display;
  });
  return found;
}

void followWrite(QvDocArx& document, KyDbObject& object, bool withEvents) {
  if (isNoNews(object)) return;
  auto* entity = KyDbEntity::cast(&object);
  KyDbEntity* whole = entity ? &qvWholeOf(*entity) : nullptr;
  // Only an entity that stands for itself counts as an arrival; a new part is a change of its
  // whole.
  const bool isArrival = whole == entity && entity && object.imp()->record()->has(QvIdRecord::kNew);
  KyDbDatabase& drawing = *document.DataBase();
  forEachDrawnDisplay(document, [&](QvDisplayHandle& display) {
    QvDisplaySources& sources = *display.state.sources;
    if (changesWhatIsPicked(object, whole, display, drawing) ||
        (isArrival && outgrowsItsDepths(sources, *entity)))
      return makeStale(display);
    // First come the readers of the object itself, then those of the space or block that holds the
    // entity.
    if (sources.isChangedBy(object)) renewReaders(display, object.objectId(), drawing);
    if (whole) renewReaders(display, whole->ownerId(), drawing);
  });
  // A whole is told when only a part of it was written. The written entity itself is told here
  // only if the write comes without events.
  if (whole && (whole != entity || !withEvents)) coreSeams().display->changed(*whole);
}

void followDeletion(QvDocArx& document, KyDbObject& object) {
  if (isNoNews(object)) return;
  // Treated as a write first, which removes the units and renews whoever shows the owner. Displays
  // that this makes stale are no longer visited below.
  followWrite(document, object, false);
  forEachDrawnDisplay(document, [&](QvDisplayHandle& display) {
    if (display.state.sources->space() == object.objectId()) return makeStale(display);
    renewReaders(display, object.objectId(), *document.DataBase());
  });
}

void installEntityDisplay() {
  // The core keeps this address, so the object has to live as long as the process.
  static Refresh refresh;
  coreSeams().display = &refresh;
}
