#include <algorithm>
#include <optional>

#include "database/drawing/guards.h"
#include "database/objects/dictionary_entry.h"
#include "database/tables/block_record.h"
#include "database/tables/live_entities.h"
#include "dimension/kinds/dimension.h"
#include "display/appearance/build_limits.h"
#include "display/builders/unit_options.h"
#include "display/shapes/clip_filter.h"
#include "display/world/traits.h"
#include "display/world/world_geometry.h"
#include "entities/blocks/block_reference.h"
#include "entities/blocks/spatial_filter.h"
#include "entities/figures/point.h"
#include "entities/sheets/viewport.h"
#include "entities/texts/attribute.h"
#include "entities/texts/mtext.h"
#include "foundation/log.h"
#include "foundation/scoped.h"
#include "geometry/basics/plane_matrices.h"

// How a block reference draws its block:
//   1. What the reference itself looks like becomes the context of the traits. Entities take from there what
//      they leave to their block.
//   2. The geometry moves into the coordinates of the block, and the clip is put in force.
//   3. The entities of the block are drawn, from back to front, and then the attributes, which stand outside
//      those coordinates.
//   4. With XCLIPFRAME the clip gets its frame.
// Once the display holds all that blocks may give it, a reference shows a mere frame.

namespace {

// Instances are made where references and viewports alone lead: not in dimensions, nor in other drawings.
bool canHaveInstance(const KyDbBlockReference& reference, const KyGiSubEntityTraitsImp& traits) {
  const auto leadsOn = [](KyDbObjectId id) {
    return peekAs<KyDbBlockReference>(id) || peekAs<KyDbViewport>(id);
  };
  return reference.database() == traits.database() && peekAs<KyDbBlockTableRecord>(reference.ownerId()) &&
         std::all_of(traits.subEntityIds().begin(), traits.subEntityIds().end(), leadsOn);
}

}  // namespace

// One drawing of a reference. All that it does to the traits ends with it.
class KyDbBlockReference::Drawing {
 public:
  Drawing(KyDbBlockReference& reference, KyGiWorldDrawImp& draw, bool isDragged)
      : reference_(reference),
        draw_(draw),
        traits_(*draw.subEntityTraitsImp()),
        options_(*draw.GetGeometry()->GetGraphUnitOpt()),
        isDragged_(isDragged),
        context_(*traits_.getDisplayParam()),
        outerContext_(traits_.SetBlockContext(&context_)),
        entityId_(options_.entityId, options_.entityId),
        inPath_(&traits_, reference.objectId()),
        path_(&traits_, options_.NewSubEntityPath(traits_.subEntityIds())) {}
  ~Drawing() { traits_.SetBlockContext(outerContext_); }

  void draw(const KyGeMatrix3d& transform, bool isInstance) {
    const KyGeScale3d scale = reference_.scaleFactors();
    std::optional<QvWorldDrawInEcs> inBlock(std::in_place, &draw_, transform,
                                            KyGe::isSameNumber(std::abs(scale.sx), std::abs(scale.sy)),
                                            std::max(std::abs(scale.sx), std::abs(scale.sy)));
    placement_ = draw_.geometry().getTransformMatrix();
    noteClip();
    const std::unique_ptr<QvFilter> filter = reference_.InitFilter(placement_);
    {
      const FilterPush filtered(traits_, filter.get());
      const QvSetClipPoints clipped(&traits_, clipRecord(filter.get()));
      drawBlock(isInstance);
      inBlock.reset();
      reference_.attributes().each(
          [this](KyDbEntity& entity) { drawAttribute(static_cast<KyDbAttribute&>(entity)); });
    }
    drawClipFrame();
  }

 private:
  struct FilterPush {
    FilterPush(KyGiSubEntityTraitsImp& traits, const QvFilter* filter) : traits(traits) {
      traits.PushFilter(filter);
    }
    ~FilterPush() { traits.PopFilter(); }
    KyGiSubEntityTraitsImp& traits;
  };

  // A clip can come or go with any of the objects on the way to it.
  void noteClip() {
    const KyDbObjectId dictionary = reference_.extensionDictionary();
    if (dictionary.isNull()) return;
    const KyDbObjectId filters = qvFindEntry(dictionary, kFilters);
    for (KyDbObjectId id : {dictionary, filters, qvFindEntry(filters, kSpatial)}) traits_.noteRead(id);
  }

  // The clip record for what this reference shows; the enclosing one where it has no clip.
  QvShared<QvClipPoints> clipRecord(const QvFilter* filter) {
    QvClipPoints* outer = traits_.currentClipPoints();
    const bool isClipped = filter && filter->hasClipPolygon() && reference_.objectId().isValid();
    QvShared<QvClipPoints> clip = isClipped ? options_.NewClipPoints() : nullptr;
    if (!clip) return outer;
    KyArray<KyGePoint2d> loop;
    filter->GetClipBoundary(loop, true);
    const std::span<const KyGePoint2d> points(loop.begin(), loop.end());
    clip->AddClipBoundary(points, filter->isInverted());
    if (traits_.getXclipframe() != 0) frame_.assign(points.begin(), points.end() - 2);
    if (outer) clip->copyClipBoundaries(*outer);
    // Clips inside blocks are multiplied like entities.
    if (outerContext_) addLineCount(clip->loops().size() / 2 + points.size() / 8);
    if (isDragged_) return clip;

    const KyGeMatrix3d intoBlock = inverseInPlane(placement_);
    clip->SetClipBoundary(points, intoBlock, filter->isInverted());
    filter->GetFrontBackClip(clip->isFrontClipOn, clip->isBackClipOn, clip->frontDistance,
                             clip->backDistance);
    if (!outer) return clip;
    clip->narrowBy(*outer, intoBlock);
    clip->MergeFrontBackClip(*outer);
    return clip;
  }

  // For an external reference the block of the other drawing. The drawing that is shown reads it: one that is
  // referred to itself has no document to ask.
  const KyDbBlockTableRecord* contents(const KyDbBlockTableRecord& block) const {
    if (!block.isFromExternalReference()) return &block;
    if (isDragged_) return nullptr;
    const QvStringA name = reference_.getTzBlockName();
    KyDbBlockTableRecordIterator* iterator = nullptr;
    block.NewExternalReferenceIterator(iterator, true, true, name.empty() ? nullptr : name.c_str(),
                                       traits_.database());
    const std::unique_ptr<KyDbBlockTableRecordIterator> held(iterator);
    return held ? held->blockTableRecord() : nullptr;
  }

  void drawBlock(bool isInstance) {
    const KyDbBlockTableRecord* block = reference_.block();
    const KyDbBlockTableRecord* shown = block ? contents(*block) : nullptr;
    if (!shown) return;
    const QvDescent descent(*shown);
    if (!descent) return;
    if (!canAddLine() || !canAddTextUnit()) return drawFrameOf(*shown);
    if (isDragged_) return drawDragged(*shown);

    if (traits_.currentClipPoints()) blockClip_ = traits_.CloneClipPoints(inverseInPlane(placement_));
    const QvBlockWalk stays(shown->blockImp());
    const std::vector<KyDbObjectId> entities = shown->blockImp()->getOrderDrawEntity();
    layers_ += entities.size();
    for (KyDbObjectId id : entities) {
      auto& entity = *peekAs<KyDbEntity>(id);
      const QvDepths depths = nextLayer();
      if (!isInstance || entity.isA() == KyDbBlockReference::desc()) drawEntity(entity, depths);
    }
  }

  // Entities and attributes lie on each other in the room that the reference has.
  QvDepths nextLayer() { return context_.depths().part(layer_++, layers_); }

  bool isShown(const KyDbEntity& entity) {
    return entity.isA() != KyDbAttributeDefinition::desc() && entity.visibility() == KyDb::kVisible &&
           &entity != &reference_ && !traits_.isLayerFrozen(entity.layerId());
  }

  // Three kinds always pass. The box of a reference leaves out its attributes and layers that are off, so its
  // entities answer for it. The box of a dimension is out of date until it is drawn. The size of a point's
  // symbol can depend on the view.
  bool passesClip(const KyDbEntity& entity, bool& needsClip) {
    if (!blockClip_ || KyDbBlockReference::cast(&entity) || KyDbDimension::cast(&entity)) return true;
    if (traits_.getPdmode() != 0 && !(traits_.getPdsize() > 0) && KyDbPoint::cast(&entity)) return true;
    traits_.noteRead(entity.textStyle());
    traits_.noteRead(entity.GetInnerId());
    return KyGiSubEntityTraitsImp::clipTestEntityExtents(blockClip_.get(), &entity, needsClip);
  }

  void drawEntity(KyDbEntity& entity, const QvDepths& depths) {
    bool needsClip = true;
    if (!isShown(entity) || !passesClip(entity, needsClip)) return addLineCount(1);
    std::optional<QvSetClipPoints> unclipped;
    if (!needsClip) unclipped.emplace(&traits_, nullptr);
    if (KyDbText::cast(&entity) || KyDbMText::cast(&entity)) countTextUnit();
    traits_.setFromEntity(&entity, true, false);
    traits_.setDepths(depths);
    options_.entityId = entity.objectId();
    entity.worldDraw(&draw_);
  }

  void drawDragged(const KyDbBlockTableRecord& block) {
    using Budget = QvArxTmpGraphUnitCount;
    if (reference_.ownerId() == block.objectId()) return;
    for (KyDbEntity& entity : QvLiveEntities(&block)) {
      if (!Budget::IsBlockReferenceForDragDisplayEntityNum()) return;
      if (!isShown(entity) || !traits_.RunFilters(&entity, placement_)) continue;
      traits_.setFromEntity(&entity, true, false);
      entity.worldDraw(&draw_);
      Budget::AddBlockReferenceForDragDisplayEntityNum();
    }
  }

  void drawFrameOf(const KyDbBlockTableRecord& block) {
    if (traits_.isFirstOverflow()) {
      Qv::writeLog(
          "the blocks of this drawing hold too much to be drawn: further references show their frames",
          Qv::kLogError);
    }
    KyDbExtents box;
    if (block.getGeomExtents(box) != Kyad::eOk) return;
    const KyGePoint3d min = box.minPoint(), max = box.maxPoint();
    const KyGePoint3d corners[] = {min, {max.x, min.y, 0}, max, {min.x, max.y, 0}, min};
    asReference([&] { draw_.geometry().polyline(std::size(corners), corners); });
  }

  void drawAttribute(KyDbAttribute& attribute) {
    const QvDepths depths = nextLayer();
    if (attribute.isInvisible() || attribute.visibility() != KyDb::kVisible) return;
    if (!isDragged_ && traits_.isLayerFrozen(attribute.layerId())) return;
    if (outerContext_) {
      if (!canAddTextUnit()) return;
      countTextUnit();
    }
    traits_.setFromEntity(&attribute, true, false);
    traits_.setDepths(depths);
    if (!isDragged_) options_.entityId = attribute.objectId();
    attribute.worldDraw(&draw_);
  }

  void drawClipFrame() {
    if (frame_.empty()) return;
    asReference([this] {
      for (size_t index = 1; index < frame_.size(); ++index) {
        draw_.geometry().lineXCLIPFRAME(frame_[index - 1], frame_[index]);
      }
    });
  }

  // Draws what belongs to the reference and not to its block, with the reference's own traits.
  template <class Draw>
  void asReference(Draw draw) {
    traits_.SetBlockContext(outerContext_);
    traits_.setFromEntity(&reference_, true, false);
    traits_.setDrawOrder(context_.drawOrder);
    options_.entityId = reference_.objectId();
    draw();
    traits_.SetBlockContext(&context_);
  }

  KyDbBlockReference& reference_;
  KyGiWorldDrawImp& draw_;
  KyGiSubEntityTraitsImp& traits_;
  GraphUnitOpt& options_;
  const bool isDragged_;
  CDisplayParam context_;
  CDisplayParam* const outerContext_;
  const Scoped<KyDbObjectId> entityId_;
  const QvSubEntityIdPush inPath_;
  const QvSetSubEntitys path_;

  size_t layer_ = 0, layers_ = reference_.attributes().ids().size();
  KyGeMatrix3d placement_;            // from the block into the drawing
  QvShared<QvClipPoints> blockClip_;  // in the coordinates of the block
  std::vector<KyGePoint2d> frame_;
};

bool KyDbBlockReference::drawsBlockInstances = false;

bool KyDbBlockReference::worldDrawImp(KyGiWorldDraw* draw, const KyGeMatrix3d* transform) {
  auto* engine = KyGiWorldDrawImp::cast(draw);
  if (!engine) return false;
  engine->subEntityTraitsImp()->noteRead(block_);
  if (draw->regenType() == kForDragging) return worldDrawForDragDisplay(draw);
  const bool isInstance = draw->regenType() == kForDisplay && isInstanceworldDraw() &&
                          canHaveInstance(*this, *engine->subEntityTraitsImp());
  if (isInstance) worldDrawSelectInstance(draw);
  Drawing(*this, *engine, false).draw(transform ? *transform : blockTransform(false), isInstance);
  return true;
}

bool KyDbBlockReference::worldDrawForDragDisplay(KyGiWorldDraw* draw) {
  if (auto* engine = KyGiWorldDrawImp::cast(draw))
    Drawing(*this, *engine, true).draw(blockTransform(false), false);
  return true;
}

bool KyDbBlockReference::worldDrawSelectInstance(KyGiWorldDraw* draw) {
  auto* geometry = KyGiWorldGeometryImp::cast(&draw->geometry());
  if (!geometry) return true;
  const KyGeMatrix3d placement = geometry->getTransformMatrix();
  const KyGeMatrix2d ofBlock = kgeMatrixProduct3d(placement, blockTransform(false)).convertToLocalXYPlane();
  KgeBox2d box = kgeMapped(block()->wholeBox(), ofBlock);
  if (box.isEmpty()) box.add((placement * position_).convertXYPlanar2d());
  // The index takes no box without end.
  constexpr double kFarthest = 1e15;
  for (KyGePoint2d* corner : {&box.min, &box.max}) {
    corner->x = std::clamp(corner->x, -kFarthest, kFarthest);
    corner->y = std::clamp(corner->y, -kFarthest, kFarthest);
  }
  GraphUnitOpt& options = *geometry->GetGraphUnitOpt();
  options.displayParam = draw->getSubEntityTraitsImp()->getDisplayParam();
  options.AddSelectLine(box.min, box.max);
  return true;
}

bool KyDbBlockReference::isInstanceworldDraw() const {
  return drawsBlockInstances && block() && block()->isInstanceworldDraw() &&
         !block()->isFromExternalReference();
}

std::unique_ptr<QvFilter> KyDbBlockReference::InitFilter(const KyGeMatrix3d& placement) const {
  const auto* clip = extensionDictionary().isNull() ? nullptr : peekAs<KyDbSpatialFilter>(getSpatialFilter());
  if (!clip || !clip->isEnabled()) return nullptr;
  return std::unique_ptr<QvFilter>(
      clip->getSpatialFilterImp()->buildSpatialClipRecord(inverseInPlane(placement)));
}

bool KyDbBlockReference::getClipPoints(KyArray<KyGePoint2d>& points) const {
  const std::unique_ptr<QvFilter> filter = InitFilter(blockTransform(false));
  return filter && filter->GetClipBoundary(points, false);
}
