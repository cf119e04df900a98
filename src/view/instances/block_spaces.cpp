/*
 * Finds where the blocks of a layout are placed, and draws marked blocks once in displays of their
 * own, however often they are placed. `Rebuild` collects the references, walks down from those in
 * the layout to leave instances in the marked blocks, draws these blocks, and at last enters the
 * instances into a search display. The order matters: drawing skips blocks without instances
 * unless all are wanted, and the search needs the drawn extents. A change to one reference of the
 * layout repeats these steps for it alone. Collecting and walking share the count `placements_`,
 * which stops them beyond `mostPlacements`.
 */
#include "view/instances/block_spaces.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "database/drawing/drawing_copy.h"
#include "database/objects/writable.h"
#include "database/tables/block_record.h"
#include "database/tables/live_entities.h"
#include "database/tables/live_records.h"
#include "display/displays/space_stack.h"
#include "display/shapes/clip_filter.h"
#include "entities/blocks/block_reference.h"
#include "entities/blocks/spatial_filter.h"
#include "entities/sheets/viewport.h"
#include "entities/texts/attribute.h"
#include "foundation/constants.h"
#include "foundation/scoped.h"
#include "geometry/basics/plane_matrices.h"
#include "geometry/figures/point_runs.h"
#include "view/document.h"
#include "view/entity_refresh.h"
#include "view/regeneration.h"
#include "view/space_building.h"

using Space = QvDisplayBlockReocrdSpace;
using Spaces = QvDisplayBlockReocrdSpaces;
using Reference = QvDisplayBlockReference;

namespace {

constexpr uint32_t kWhite = 0xFFFFFFFF;

// An id that leads to no layer gives a shared entry that is switched off. Instances keep the
// pointer and not a copy.
const QvLayerDisplay* displayOfLayer(KyDbObjectId id) {
  static const QvLayerDisplay kNoLayer{.isOn = 0};
  const auto* layer = peekAs<KyDbLayerTableRecord>(id);
  return layer ? layer->getLayerTableRecordImp()->displayColorData() : &kNoLayer;
}

// Null unless it is a reference that shows its block.
const KyDbBlockReference* shownReference(const KyDbObject* object) {
  const auto* reference = KyDbBlockReference::cast(object);
  if (!reference || reference->isErased() || !reference->block()) return nullptr;
  // Only a frozen layer hides the reference here. One that is switched off doesn't, and a
  // reference whose layer isn't found counts as shown.
  const auto* layer = peekAs<KyDbLayerTableRecord>(reference->layerId());
  return reference->visibility() == KyDb::kVisible && !(layer && layer->isFrozen()) ? reference : nullptr;
}

std::vector<KyGePoint2d> mapped(std::vector<KyGePoint2d> points, const KyGeMatrix3d& matrix) {
  for (KyGePoint2d& point : points) point.transformBy(matrix.convertToLocalXYPlane());
  return points;
}

// Holds all that is drawn, but for lines without ends. Dimensions make their pictures for it.
template <class Measured>
std::optional<QvRect> boxOf(const Measured& measured) {
  const Scoped<bool> unheard = QvDrawingPass::unheard();
  // An infinite box, as a line without ends may give, is no use for zooming or clipping, so the
  // geometric extents are asked instead. If they fail too, there is no box.
  const KgeBox2d whole = measured.wholeBox();
  if (!whole.isEmpty() && std::isfinite(whole.longestSide())) return QvRect::between(whole.min, whole.max);
  KyDbExtents box;
  if (measured.getGeomExtents(box, true) != Kyad::eOk) return std::nullopt;
  return QvRect::between(box.minPoint().convertXYPlanar2d(), box.maxPoint().convertXYPlanar2d());
}

Reference recordOf(const KyDbBlockReference& reference, const QvLayerDisplay* layer, uint32_t colorMode) {
  Reference record;
  record.transform = reference.blockTransform(true);
  record.colorWord = instanceColourWord(reference.color(), colorMode);
  record.layerColor = layer;
  record.entity = reference.objectId();
  record.block = reference.blockTableRecord();
  record.layer = reference.layerId();
  const auto* filter = peekAs<KyDbSpatialFilter>(reference.getSpatialFilter());
  KyArray<KyGePoint2d> boundary;
  if (filter && filter->isEnabled()) reference.getKyDbSpatialFilterBoundary(boundary, record.isClipInverted);
  // Fewer than three points enclose no area. The clip then stays empty, which `clipOf` takes for a
  // reference without one.
  if (boundary.length() >= 3) record.ownClip.assign(boundary.begin(), boundary.end());
  record.extents = boxOf(reference);
  return record;
}

// `part` also serves where the answer isn't known, because the clip is then kept.
enum class Shown { nothing, part, all };

// How much of a box the clip shows. The box lies in the coordinates into which the matrix leads from the
// drawing's. The loops themselves are asked: their boxes are larger than what they show.
Shown shownThrough(const QvClipPoints& clip, const KyGeMatrix3d& intoBlock, const QvRect& box) {
  Shown shown = Shown::all;
  for (const auto& loop : clip.loops()) {
    // The loop is brought to the box and not the other way round, so the box stays upright and
    // doesn't grow under a turned reference.
    const std::vector<KyGePoint2d> ring = mapped({loop->outline().begin(), loop->outline().end()}, intoBlock);
    if (QvVertexShape{QvVertexShape::kRun, ring, {}}.crosses(box, nullptr)) {
      shown = Shown::part;
    } else if (isPointInPolygon(ring, box.x0, box.y0) == loop->isInverted) {
      return Shown::nothing;
    }
  }
  // A loop that only cuts the box doesn't end the search, since a later one may still hide all of
  // it. Where a loop doesn't cross the box, one corner answers for the whole: outside an ordinary
  // loop or inside an inverted one, nothing shows.
  return shown;
}

}  // namespace

// Packs red into the lowest byte and blue into the third, below a full top byte: red 255, green
// 128, blue 0 gives 0xFF0080FF. Mode 0 turns pure black into white, and mode 1 turns pure white
// into 0xFF010101; neighbouring shades stay as they are.
uint32_t instanceColourWord(const KyCmColor& color, uint32_t mode) {
  if (color.isByBlock()) return kInstanceColourByBlock;
  if (color.isByLayer()) return kInstanceColourByLayer;
  const uint32_t word = 0xFF000000 | color.red() | color.green() << 8 | color.blue() << 16;
  if (mode == 0 && word == 0xFF000000) return kWhite;
  return mode == 1 && word == kWhite ? 0xFF010101 : word;
}

// An unmarked block, or one from an external reference, gets neither instances nor geometry here,
// but the references in it are still followed.
Space::QvDisplayBlockReocrdSpace(KyDbObjectId block)
    : block(block), isDrawnByInstance([block] {
        const auto* record = peekLive<KyDbBlockTableRecord>(block);
        return record && record->isInstanceworldDraw() && !record->isFromExternalReference();
      }()) {}

// A second call for the same entity returns the first record as it was. A changed reference must
// therefore be removed before it is added again, as `OnReferenceModified` does.
Reference* Space::AddReference(const KyDbBlockReference& reference, const QvLayerDisplay* layer) {
  auto found = references.find(reference.objectId());
  if (found == references.end())
    found = references.emplace(reference.objectId(), recordOf(reference, layer, 0));
  return &found->second;
}

// Adds a record on every call, because one model reference can show through several viewports of
// the sheet. Transform and extents are carried on to paper, while the clip is expected in the
// coordinates of the block.
Reference* Space::AddViewportReference(const KyDbBlockReference& reference, const QvLayerDisplay* layer,
                                       uint32_t colorMode, const KyGeMatrix3d& toPaper,
                                       std::vector<KyGePoint2d> clip) {
  Reference record = recordOf(reference, layer, colorMode);
  if (record.colorWord == kInstanceColourByLayer && layer)
    record.colorWord = instanceColourWord({layer->red, layer->green, layer->blue}, colorMode);
  record.transform = kgeMatrixProduct3d(toPaper, record.transform);
  record.viewportClip = std::move(clip);
  if (record.extents) record.extents = record.extents->mapped(toPaper.convertToLocalXYPlane());
  return &references.emplace(reference.objectId(), std::move(record))->second;
}

// Draws what the block itself holds. `hasGeometry` stays false when nothing was drawn, and
// searching and hit tests then pass over the block.
void Space::BuildGeometry(QvDocArx* document, const Cancel& cancel, bool includeAll) {
  constexpr double kCoarseness = 0.3;
  constexpr uint32_t kRadiusClasses = 300;
  constexpr int kEntitiesBetweenQuestions = 31;
  hasGeometry = false;
  const auto* record = peekLive<KyDbBlockTableRecord>(block);
  if (!record || !isDrawnByInstance || (!includeAll && instances.empty())) return;
  display = &document->DispalyTable().GetOrCreateDisplay(block, document->GetView()->surface());
  QvDisplay::ReSetSpaceData(display);
  areBuffersDirty = true;
  const std::optional<QvRect> box = boxOf(*record);
  if (!box) return;
  extents = *box;
  bool changed = false;
  // The view is fitted to the block before its matrix is read, since `smallToDocument` must match
  // the coordinates in which the entities are drawn below.
  display->viewData.ZoomW(extents.min(), extents.max(), changed);
  display->viewData.ReCalcData();
  smallToDocument = display->viewData.getSmallCoordinatesToDoc();

  const QvTempSetRegneBlockInstance coarser(kCoarseness);
  const GraphUnitOptTempSetDisperseCircleMaxRadius fewerChords(kRadiusClasses);
  QvDrawingPass pass(*display, *record->database(),
                     {-1, false, &document->GetView()->textures(), document->getDrawOrderPoroc()}, false);
  pass.traits().setBlockInstanceMode(true);
  // This display lives as long as that of the layout, which must know what was read for it.
  const Spaces* spaces = document->GetViewArx()->blockRecordSpaces();
  const QvDisplayHandle* layout = spaces ? drawnDisplayOf(*document, spaces->spaceId()) : nullptr;
  if (layout) pass.traits().setSources(layout->state.sources.get());
  const QvSpaceStack stack(*record);
  int count = 0;
  for (KyDbEntity& entity : QvLiveEntities(record)) {
    // Nested references are left out because `InstantiateReference` gives their blocks instances
    // of their own; drawn here too, they would appear twice.
    if (!KyDbBlockReference::cast(&entity) && !KyDbAttributeDefinition::cast(&entity))
      hasGeometry |= pass.drawIfShown(entity, stack.depthsOf(entity), true);
    // A cancelled block stays partly drawn. `Rebuild` asks again before it declares the spaces
    // ready.
    if (++count % kEntitiesBetweenQuestions == 0 && cancel()) break;
  }
}

// Enters a diagonal line for an instance, which stands for its box in the search display. A null
// reference means all instances of the block.
void Space::AddSearchUnits(SearchSpace& search, KyDbObjectId reference) {
  if (!hasGeometry || !search.display) return;
  CDisplayParam plain;
  plain.record = &plain.ownRecord;
  GraphUnitOptForSearchSpace options(*search.display);
  options.displayParam = &plain;
  auto [each, end] =
      reference.isNull() ? std::pair(instances.begin(), instances.end()) : instances.equal_range(reference);
  for (; each != end; ++each) {
    Instance& instance = each->second;
    const QvRect box = extents.mapped(instance.transform.convertToLocalXYPlane());
    // The diagonal of the placed box: extents of 4 by 3 at scale 2, not turned, give 10.
    instance.size = box.min().distanceTo(box.max());
    options.ownerId = options.entityId = each->first;
    // Cleared first, so that an instance whose line makes no unit doesn't get the unit of the one
    // before.
    options.lastUnit = nullptr;
    options.AddSelectLine(box.min(), box.max());
    instance.searchUnit = options.lastUnit;
    if (instance.searchUnit) instance.searchUnit->data = &instance;
  }
}

void Space::RemoveReferenceInstances(KyDbObjectId reference, SearchSpace& search) {
  const auto [first, end] = instances.equal_range(reference);
  if (first != end) {
    onLayer.Reset();
    offLayer.Reset();
  }
  // The units point at the instances, so they leave the search display before the instances are
  // erased.
  for (auto each = first; search.display && each != end; ++each)
    QvDisplay::RemoveSpaceData(each->second.searchUnit, search.display.get());
  instances.erase(first, end);
  references.erase(reference);
}

// What a block hands on to the references in it.
struct Spaces::Placing {
  KyDbObjectId top;  // the reference that stands in the layout
  // From the coordinates of the block to those of the layout.
  KyGeMatrix3d transform;
  uint32_t colorWord;
  const QvLayerDisplay* layerColor;
  KyDbObjectId layer;
  QvDepths depths;
  // Null where nothing is cut off. The record belongs to `clips_`.
  QvClipPoints* clip;
};

void Spaces::Clear() {
  isReady_ = false;
  // Goes before the spaces, because its units point at instances in them.
  search_.display.reset();
  // The document may be on its way out, and then has seen to it that nothing is left here.
  if (!spaces_.empty()) document_.DispalyTable().ClearMap();
  spaces_.clear();
  clips_.clear();
  spaceId_.setNull();
  placements_ = 0;
}

bool Spaces::Rebuild(KyDbObjectId space, const Cancel& cancel, bool includeAll) {
  Clear();
  spaceId_ = space;
  const auto* layout = peekLive<KyDbBlockTableRecord>(space);
  if (!layout) return false;
  CollectReferences(space);
  // Adds the blocks to which nothing in this layout leads. The blocks of the layouts themselves
  // are left out.
  if (includeAll) {
    std::set<KyDbObjectId> layouts;
    collectLayoutBlockRecords(layout->database(), layouts);
    for (const auto& block : QvLiveRecords<KyDbBlockTableRecord>(layout->database()->blockTableId())) {
      if (!layouts.contains(block.objectId())) CollectReferences(block.objectId());
    }
  }
  if (cancel() || !InstantiateSpace(*GetOrCreateSpace(space))) return false;
  for (auto& [id, each] : spaces_) {
    if (cancel()) return false;
    each.BuildGeometry(&document_, cancel, includeAll);
  }
  if (cancel()) return false;
  BuildSearchSpace();
  return isReady_ = true;
}

// Collects the references in a block, and in all blocks that it leads to, each once.
void Spaces::CollectReferences(KyDbObjectId first) {
  for (std::vector<KyDbObjectId> waiting{first}; !waiting.empty();) {
    Space& space = *GetOrCreateSpace(waiting.back());
    waiting.pop_back();
    // Marked before its entities are read, so that blocks that lead back to each other don't keep
    // the loop going.
    if (std::exchange(space.isCollected, true)) continue;
    const auto* block = peekLive<KyDbBlockTableRecord>(space.block);
    if (!block) continue;
    const QvSpaceStack stack(*block);
    for (const KyDbEntity& entity : QvLiveEntities(block)) {
      if (const KyDbBlockReference* reference = shownReference(&entity)) {
        space.AddReference(*reference, displayOfLayer(entity.layerId()))->depths =
            space.block == spaceId_ ? depthsInLayout(entity) : stack.shareOf(entity);
      } else if (space.block == spaceId_ && KyDbViewport::cast(&entity)) {
        collectThrough(entity, space);
      }
      // Only viewports raise the count here. The collection is then incomplete, but the walk fails
      // at its first reference, so it isn't used.
      if (placements_ > mostPlacements) break;
    }
    // Goes through the records and not the entities, so that blocks seen only through a viewport
    // are followed too.
    for (const auto& [id, reference] : space.references) waiting.push_back(reference.block);
  }
}

QvDepths Spaces::depthsInLayout(const KyDbEntity& entity) const {
  const QvDisplayHandle* layout = drawnDisplayOf(document_, spaceId_);
  return layout ? layout->state.stack->depthsOf(entity) : QvDepths();
}

void Spaces::collectThrough(const KyDbEntity& viewport, Space& sheet) {
  KyGeMatrix3d toPaper;
  std::vector<KyDbObjectId> seen;
  std::vector<KyGePoint2d> corners;
  KyDbViewport::cast(&viewport)->getViewportImp()->prepareInstanceDrawingData(toPaper, seen, corners);
  // Counts all that the viewport sees, before it is known which of it are references.
  placements_ += seen.size();
  const QvDisplayHandle* model = upToDateModelDisplay(document_);
  for (KyDbObjectId id : seen) {
    const KyDbBlockReference* reference = shownReference(id.peek());
    if (!reference) continue;
    // The corners lie on paper, but `clipOf` expects a boundary in the coordinates of the block
    // and maps it out again with the full transform.
    const KyGeMatrix3d intoBlock =
        inverseInPlane(kgeMatrixProduct3d(toPaper, reference->blockTransform(true)));
    Reference& record = *sheet.AddViewportReference(*reference, displayOfLayer(reference->layerId()), 0,
                                                    toPaper, mapped(corners, intoBlock));
    if (model && model->state.stack)
      record.depths = depthsInLayout(viewport).within(model->state.stack->shareOf(*reference));
  }
}

bool Spaces::InstantiateSpace(const Space& layout) {
  return std::all_of(layout.references.begin(), layout.references.end(),
                     [this](const auto& entry) { return instantiateInLayout(entry.second); });
}

bool Spaces::instantiateInLayout(const Reference& reference) {
  // Nothing hands on a colour at this level, so a colour by block ends as white. The layer is left
  // null, which makes the reference keep its own layer, even layer zero.
  return InstantiateReference(reference,
                              {reference.entity, {}, kWhite, reference.layerColor, {}, {}, nullptr});
}

// False when there are too many.
bool Spaces::InstantiateReference(const Reference& reference, const Placing& outer) {
  if (++placements_ > mostPlacements) return false;
  const auto* block = peekLive<KyDbBlockTableRecord>(reference.block);
  if (!block) return true;
  // Holds until this call returns, and so during the nested ones. Where it is refused, this branch
  // ends without failing the rest.
  const QvDescent descent(*block);
  if (!descent) return true;

  Placing own = outer;
  // The inner transform acts first: with an inner shift by 10 and an outer scale of 2, x = 1 lands
  // at 22.
  own.transform = kgeMatrixProduct3d(outer.transform, reference.transform);
  if (reference.colorWord != kInstanceColourByBlock) {
    own.colorWord = reference.colorWord;
    own.layerColor = reference.layerColor;
  }
  // A nested reference on layer zero takes the layer of the one around it. Any other layer
  // replaces what was handed down.
  if (outer.layer.isNull() || reference.layer != block->database()->zeroLayerId())
    own.layer = reference.layer;
  own.depths = outer.depths.within(reference.depths);
  own.clip = clipOf(reference, own.transform, outer.clip);

  Space& space = *GetOrCreateSpace(reference.block);
  if (space.isDrawnByInstance) {
    // Filed under the reference in the layout and not the nested one, so that all that hangs on it
    // can be found and removed by one key.
    Space::Instance& instance = space.instances.emplace(own.top, Space::Instance())->second;
    instance.transform = own.transform;
    instance.colorWord = own.colorWord;
    instance.inheritedLayer = own.layerColor ? own.layerColor : displayOfLayer({});
    instance.layer = displayOfLayer(instance.layerId = own.layer);
    instance.clip = own.clip;
    instance.space = &space;
    instance.depth = static_cast<float>(own.depths.order);
    instance.isVirtual = own.top.record()->has(QvIdRecord::kHighlighted);
  }

  QvClipPoints* const clip = own.clip;
  // Nothing inside can show through an empty clip, so the references below aren't followed.
  if (clip && clip->isEmpty) return true;
  const KyGeMatrix3d intoBlock = clip ? inverseInPlane(own.transform) : KyGeMatrix3d();
  size_t clipPoints = 0;
  for (size_t i = 0; clip && i < clip->loops().size(); ++i) clipPoints += clip->loops()[i]->points.size();
  for (const auto& [id, inner] : space.references) {
    // What a viewport shows is no part of the sheet's block.
    if (!inner.viewportClip.empty()) continue;
    const Shown shown = clip && inner.extents ? shownThrough(*clip, intoBlock, *inner.extents) : Shown::part;
    // Clipping costs time too, so it counts: 40 clip points add 5 for an inner reference, fewer
    // than 8 add nothing. A hidden reference adds one here, as it doesn't reach the count in the
    // nested call.
    placements_ += clipPoints / 8 + (shown == Shown::nothing);
    // An inner reference that lies wholly within the clip goes on without it, which spares
    // everything below it the tests. `own` serves all turns of the loop, so the clip is set anew
    // in each.
    own.clip = shown == Shown::all ? nullptr : clip;
    if (shown == Shown::nothing ? placements_ > mostPlacements : !InstantiateReference(inner, own))
      return false;
  }
  return true;
}

// The clip record for what the reference shows; the outer one where the reference has no clip.
QvClipPoints* Spaces::clipOf(const Reference& reference, const KyGeMatrix3d& transform, QvClipPoints* outer) {
  if (reference.ownClip.empty() && reference.viewportClip.empty()) return outer;
  const KyGeMatrix3d intoBlock = inverseInPlane(transform);
  const auto bound = [&](QvClipPoints& clip, const std::vector<KyGePoint2d>& boundary, bool isInverted) {
    const std::vector<KyGePoint2d> inDrawing = mapped(boundary, transform);
    placements_ += boundary.size() / 8;
    clip.pushDrawInstanceLevel(inDrawing, isInverted);
    clip.SetClipBoundary(inDrawing, intoBlock, isInverted);
  };
  // Always a new record, as the outer one may still serve other references.
  QvClipPoints& clip = *NewClipRecord();
  const auto narrow = [&](const QvClipPoints& by) {
    clip.copyClipBoundaries(by);
    clip.narrowBy(by, intoBlock);
  };
  if (!reference.ownClip.empty()) bound(clip, reference.ownClip, reference.isClipInverted);
  if (!reference.viewportClip.empty()) {
    // Built apart and then used to narrow the record, so that a clip of the reference itself stays
    // in force. The id 0 isn't among those that `NewClipRecord` gives.
    QvClipPoints viewport(0);
    bound(viewport, reference.viewportClip, false);
    narrow(viewport);
  }
  if (outer) narrow(*outer);
  return &clip;
}

// Ids run from 1 to 65536 and then start again, so the 65537th record has id 1 once more. The list
// holds pointers, so records stay in place while it grows.
QvClipPoints* Spaces::NewClipRecord() {
  constexpr size_t kLastId = 65536;
  return clips_.emplace_back(new QvClipPoints(static_cast<uint32_t>(clips_.size() % kLastId + 1))).get();
}

void Spaces::BuildSearchSpace() {
  search_.display = std::make_unique<QvDisplayHandle>(document_.GetView()->surface());
  // Takes over the view of the shown display before any line is added, so that both work in the
  // same coordinates.
  if (const QvDisplayHandle* shown = document_.DisplayHandle())
    shown->viewData.copyTo(&search_.display->viewData);
  for (auto& [id, space] : spaces_) space.AddSearchUnits(search_);
}

// True only for references that stand directly in the layout. Those inside blocks, or seen in the
// model through a viewport, are refused, and so is everything before the spaces are ready.
bool Spaces::isOwnReference(const KyDbEntity* entity) const {
  return isReady_ && KyDbBlockReference::cast(entity) && entity->ownerId() == spaceId_;
}

// Removes all that the reference placed and places it anew. False means that the change wasn't
// followed here.
bool Spaces::OnReferenceModified(const KyDbEntity* entity) {
  if (!OnReferenceRemoved(entity)) return false;
  const KyDbBlockReference* reference = shownReference(entity);
  if (!reference) return true;
  // Its block may be one that the layout hasn't shown so far.
  Reference& record =
      *GetOrCreateSpace(spaceId_)->AddReference(*reference, displayOfLayer(entity->layerId()));
  record.depths = depthsInLayout(*reference);
  CollectReferences(record.block);
  // The count goes on from earlier placements, removed ones included, so this can fail after many
  // changes. Instances are then incomplete, and the spaces stay unready until the next `Rebuild`.
  if (!instantiateInLayout(record)) return isReady_ = false;
  for (auto& [id, space] : spaces_) {
    // Blocks that already have a display keep it, since only the placing changed. One that just
    // got its first instance is drawn now, and must be before its search units are added.
    if (!space.display) space.BuildGeometry(&document_, never, false);
    space.AddSearchUnits(search_, record.entity);
  }
  return true;
}

bool Spaces::OnReferenceRemoved(const KyDbEntity* entity) {
  if (!isOwnReference(entity)) return false;
  // One reference in the layout can have instances in many blocks, so all spaces are asked.
  for (auto& [id, space] : spaces_) space.RemoveReferenceInstances(entity->objectId(), search_);
  return true;
}

bool Spaces::OnReferenceVirtualFlag(const KyDbEntity* entity, bool isVirtual) {
  if (!isOwnReference(entity)) return false;
  for (auto& [id, space] : spaces_) {
    for (auto [each, end] = space.instances.equal_range(entity->objectId()); each != end; ++each)
      each->second.isVirtual = isVirtual;
  }
  return true;
}

// Null before the spaces are ready, and for a block with nothing drawn of its own, even if blocks
// nested in it have something.
const Space* Spaces::geometryOf(KyDbObjectId id) const {
  const auto* reference = isReady_ ? peekAs<KyDbBlockReference>(id) : nullptr;
  const auto found = reference ? spaces_.find(reference->blockTableRecord()) : spaces_.end();
  return found != spaces_.end() && found->second.hasGeometry ? &found->second : nullptr;
}

// Moves the rectangle into the block instead of moving the geometry out, so one display answers
// for all placements. `result` is filled only for a window selection.
bool Spaces::IsBlockReferenceInRect(KyDbObjectId reference, const KyGeMatrix3d& transform, double x1,
                                    double y1, double x2, double y2, SpaceData::GetFlag kind,
                                    QvWindowsSelectResult* result) const {
  const Space* space = geometryOf(reference);
  if (!space) return false;
  const KyGeMatrix2d intoBlock = inverseInPlane(transform).convertToLocalXYPlane();
  const QvDisplayHandle* shown = document_.DisplayHandle();
  // The direction of the screen's x axis as the block sees it. For a reference turned by 90
  // degrees in an unturned view it is (0, -1), an angle of -90 degrees, and the two corners alone
  // wouldn't tell that.
  const KyGeVector2d side = intoBlock * KyGeVector2d(1, 0).rotateBy(shown ? shown->viewData.GetViewAng() : 0);
  const KyGePoint2d a = intoBlock * KyGePoint2d(x1, y1), b = intoBlock * KyGePoint2d(x2, y2);
  const double angle = std::atan2(side.y, side.x);
  if (kind == SpaceData::kWindow)
    return QvDisplay::IsAllInRect(a.x, a.y, b.x, b.y, space->display, result, angle);
  return QvDisplay::GetFastSelectData(a.x, a.y, b.x, b.y, space->display, kind, false, 0, angle) != nullptr;
}

bool Spaces::isBlockReferenceInPolygon(double x1, double y1, double x2, double y2, KyDbObjectId reference,
                                       const KyGeMatrix2d& matrix, const KyArray<KyGePoint3d>& fence) const {
  const Space* space = geometryOf(reference);
  if (!space) return false;
  const QvRect box = QvRect::between({x1, y1}, {x2, y2}).widened(space->display->viewData.LlongToDlong(2));
  // A coarse choice by extents, so that the exact test against the fence runs only for units near
  // the box.
  const auto near = QvDisplay::GetSubEntityData(box.x0, box.y0, box.x1, box.y1, space->display,
                                                SpaceData::kExtents, false, 0);
  // Units hold the display's small coordinates, which must become those of the block before
  // `matrix` applies.
  const KyGeMatrix2d toFence = kgeMatrixProduct2d(matrix, space->smallToDocument.convertToLocalXYPlane());
  return near && std::any_of(near->units.begin(), near->units.end(), [&](const QvGraphUnit* unit) {
           return SpaceData::HitTestUnitWithPolygon(*unit, &toFence, fence);
         });
}
