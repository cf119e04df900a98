/*
 * Gathers what entities set and turns it into display parameters when they are asked for. A change
 * of layer, colour, weight or visibility raises a dirty flag, and the next getDisplayParam
 * resolves them all at once into the display's record. Draw order and depths bypass that and go
 * straight into the parameters. Inside a block, resolving reads the reference's copied record
 * through the context. The clip tests at the end tell whether an entity can show at all.
 */
#include "display/world/traits.h"

#include <algorithm>

#include "database/drawing/database.h"
#include "database/drawing/system_variables.h"
#include "database/objects/entity.h"
#include "database/objects/writable.h"
#include "database/tables/layer_record.h"
#include "display/builders/unit_options.h"
#include "display/displays/display.h"
#include "display/shapes/clip_filter.h"
#include "foundation/code_page.h"

namespace {

KyCmColor colorOfIndex(uint16_t index, KyCmColor color = {}) {
  color.setColorIndex(index);
  return color;
}

constexpr uint16_t kDefaultColorIndex = 7;

// The background itself would be taken for no colour at all.
KyCmColor nearly(const QvPixel& background) {
  // White steps down to 254, 254, 254, as there is nothing above 255. Black steps up to 1, 1, 1.
  const bool isWhite = background.red == 255 && background.green == 255 && background.blue == 255;
  const auto near = [isWhite](uint8_t channel) { return static_cast<uint8_t>(isWhite ? 254 : channel + 1); };
  return {near(background.red), near(background.green), near(background.blue)};
}

void setOwnColor(Qv::stuLineGraphProperty& record, uint32_t color) {
  record.color = color;
  record.colorFollowsLayer = false;
  // Points into the record itself, so a copy of the record still points at the original. Whoever
  // reads a copy must take its colour value instead.
  record.colorSource = &record.color;
}

void setOwnColor(Qv::stuLineGraphProperty& record, const KyCmColor& color) {
  setOwnColor(record, (color.color() & 0xFFFFFF) | uint32_t{color.getN()} << 24);
}

const QvLayerDisplay& displayOf(const KyDbLayerTableRecord& layer) {
  return *layer.getLayerTableRecordImp()->displayColorData();
}

}  // namespace

KyGiSubEntityTraitsImp::KyGiSubEntityTraitsImp(KyDbDatabase* database, QvDisplayHandle* display,
                                               double linetypeScaleFactor, bool,
                                               QvDrawTextureManager* textures, GraphUnitOpt* options)
    : database_(database),
      display_(*display),
      textures_(textures),
      options_(options),
      linetypeScaleFactor_(linetypeScaleFactor),
      wipeoutColor_(nearly(display->viewData.GetViewColor())),
      codePage_(database ? database->getCodePage() : getDefaultCodePage()),
      color_(colorOfIndex(kDefaultColorIndex)) {
  if (!database) return;
  using Variables = QvDabebaseSystemVariable;
  const Variables& variables = *database->GetInteriorData()->SysVar();
  variables.GetSysVar(Variables::kFILLMODE, fillmode_);
  variables.GetSysVar(Variables::kPDMODE, pdmode_);
  variables.GetSysVar(Variables::kPDSIZE, pdsize_);
  variables.GetSysVar(Variables::kXCLIPFRAME, xclipframe_);
  layerZero_ = database->zeroLayerId();
}

void KyGiSubEntityTraitsImp::setColorIndex(uint16_t index) { setColor(colorOfIndex(index, color_)); }

void KyGiSubEntityTraitsImp::setColor(const KyCmColor& color) {
  if (color == color_) return;
  color_ = color;
  isColorFromCallback_ = false;
  isDirty_ = true;
}

Scoped<KyDbObjectId> KyGiSubEntityTraitsImp::readingFor(const KyDbEntity& entity) {
  const bool isOfSpace = sources_ && entity.ownerId() == sources_->space();
  return {reader_, isOfSpace ? entity.objectId() : KyDbObjectId()};
}

void KyGiSubEntityTraitsImp::setLayer(KyDbObjectId id) {
  if (!usesDatabase_) return;
  // Noted before the comparison, since a new reader may use the layer that is already set.
  noteRead(id);
  if (id == layerId_) return;
  layer_ = peekLive<KyDbLayerTableRecord>(id);
  // An id that yields no layer is stored as null, so layerId_ and layer_ are set or null together.
  layerId_ = layer_ ? id : KyDbObjectId();
  isDirty_ = true;
}

void KyGiSubEntityTraitsImp::setLinetype(KyDbObjectId linetype) {
  // Raises no dirty flag, because resolving does not read the linetype; the pattern is updated
  // separately.
  if (usesDatabase_) linetype_ = linetype;
}

void KyGiSubEntityTraitsImp::setFromEntity(const KyDbEntity* entity, bool withPattern, bool withDrawOrder) {
  const KyDbEntityImp& imp = *entity->entityImp();
  const auto word = [](KyDbObjectId id) { return static_cast<int64_t>(id.asOldId()); };
  if (context_) addLineCount(1);
  setLayer(imp.layerId());
  setLinetype(entity->linetypeId());
  noteRead(imp.textStyle());

  KyDb::LineWeight weight{};
  // Only an answer of 1 counts; with any other the entity's own weight is used. The owner id must
  // have been put into the options before.
  const bool hasWeight =
      lineWeightCallback_ && lineWeightCallback_(entity, &weight, word(options_->ownerId)) == 1;
  setLineWeight(hasWeight ? weight : entity->lineWeight());

  KyCmColor chosen;
  const bool hasColor =
      colorCallback_ && colorCallback_(entity, &chosen, word(options_->ownerId), isBackground_);
  setColor(hasColor ? chosen : imp.color());
  // Comes after setColor, which clears the flag when the colour changes but leaves it alone when
  // the colour is equal.
  change(isColorFromCallback_, hasColor);

  setLinetypeScale(entity->linetypeScale());
  setVisibility(imp.visibility());
  if (withPattern) updateLinetypePattern();
  if (withDrawOrder) setBlockDrawOrder(imp.DrawOrderDouble());
  setVirtual(false);
}

const QvLayerDisplay* KyGiSubEntityTraitsImp::currentLayerDisplayData() const {
  return layer_ ? &displayOf(*layer_) : nullptr;
}

QvStringA KyGiSubEntityTraitsImp::getLayerName() const { return layer_ ? layer_->name() : QvStringA(); }

bool KyGiSubEntityTraitsImp::isLayerFrozen(KyDbObjectId id) {
  // Noted before either answer, so that thawing a layer also has the display drawn anew.
  noteRead(id);
  if (layer_ && id == layerId_) return layer_->isFrozen();
  const auto* layer = peekAs<KyDbLayerTableRecord>(id);
  return layer && layer->isFrozen();
}

KyGeMatrix3d KyGiSubEntityTraitsImp::getMatDToL() const { return display_.viewData.GetMatDToL(); }
KyGeMatrix3d KyGiSubEntityTraitsImp::getDocToSmallCoordinates() const {
  return display_.viewData.getDocToSmallCoordinates();
}
double KyGiSubEntityTraitsImp::getMinLinetypeLen() const { return display_.viewData.getMinLinetypeLen(); }

void KyGiSubEntityTraitsImp::setColorOverride(const KyCmColor* color) {
  // A second colour is ignored, but null ends the first whoever passes it. Nested callers should
  // therefore look at hasColorOverride before they set and clear.
  if (color && colorOverride_) return;
  change(colorOverride_, color ? std::optional(*color) : std::nullopt);
}

CDisplayParam* KyGiSubEntityTraitsImp::SetBlockContext(CDisplayParam* context) {
  // Raised even for the same pointer, as the parameters behind it may have changed. The context is
  // not owned and must live until it is replaced.
  isDirty_ = true;
  return std::exchange(context_, context);
}

void KyGiSubEntityTraitsImp::setDrawOrder(double order) {
  if (tracksDrawOrder_) parameters_.drawOrder = order;
}

void KyGiSubEntityTraitsImp::setDepths(const QvDepths& depths) {
  setDrawOrder(depths.order);
  parameters_.room = depths.room;
  // Only orders that come through here count, not those of setDrawOrder alone: 3, 8 and 5 leave 8.
  if (tracksDrawOrder_) largestOrder_ = std::max(largestOrder_, depths.order);
}

void KyGiSubEntityTraitsImp::setBlockDrawOrder(double order) {
  if (!context_) setDepths({order, 1});
}

// The display has one record, which the next entity overwrites: a block's context is read from the copy.
void KyGiSubEntityTraitsImp::resolve() {
  isDirty_ = false;
  Record& record = *QvDisplay::TraitsTempOpenGLLineGraphProperty(&display_);
  // The layer goes first, because a colour taken from the block replaces the layer ids it wrote.
  // The top layer goes after it, as it hands on the record's layerOn.
  resolveLayer(record);
  resolveColor(record);
  resolveLineWeight(record);
  resolveTopLayer(record);
  parameters_.record = &record;
  parameters_.ownRecord = record;
  parameters_.lineWeightIndex = lineWeightIndexOf(*record.lineWeightSource);
  parameters_.isVirtual = isVirtual_;
}

void KyGiSubEntityTraitsImp::resolveLayer(Record& record) {
  const QvLayerDisplay* layer = currentLayerDisplayData();
  record.layerId = parameters_.colorLayerId = layerId_;
  record.layerOn = layer ? &layer->isOn : &kLayerAlwaysOn;
  record.isVisible = context_ ? context_->isTopVisible : visibility_ == KyDb::kVisible;
  parameters_.colorLayerColor = layer ? displayColorOf(*layer) : nullptr;
  // Say a reference on layer A holds one on layer zero, which holds an entity on layer zero:
  // topLayerOn is passed down as A's state, so all three follow A. If the inner reference is on
  // layer B, the entity follows B.
  if (context_ && context_->topLayerOn && isOnLayerZero()) record.layerOn = context_->topLayerOn;
}

void KyGiSubEntityTraitsImp::resolveColor(Record& record) {
  CDisplayParam::ColorType& type = parameters_.colorType;
  type = CDisplayParam::kExplicitColor;
  // A colour from the callback beats the override, and the override beats the entity's own colour.
  if (colorOverride_ && !isColorFromCallback_) {
    setOwnColor(record, *colorOverride_);
  } else if (color_.isByBlock()) {
    takeColorOfBlock(record);
    // Must follow takeColorOfBlock, which may set kLayerColor itself. The same holds for the
    // inserting type below.
    if (isBlockInstance_) type = CDisplayParam::kReferenceColor;
  } else if (!color_.isByLayer()) {
    setOwnColor(record, color_);
  } else if (!layer_) {
    setOwnColor(record, colorOfIndex(kDefaultColorIndex));
  } else {
    if (context_ && context_->topLayerColor && isOnLayerZero()) {
      takeColorOfBlock(record);
    } else {
      record.colorFollowsLayer = true;
      record.colorSource = parameters_.colorLayerColor;
      type = CDisplayParam::kLayerColor;
    }
    if (isBlockInstance_ && isOnLayerZero()) type = CDisplayParam::kInsertingLayerColor;
  }
}

void KyGiSubEntityTraitsImp::takeColorOfBlock(Record& record) {
  if (!context_) return setOwnColor(record, colorOfIndex(kDefaultColorIndex));
  const Record& outer = context_->ownRecord;
  // The value is copied, since the outer colorSource then points into the display's record, which
  // is being overwritten. A layer's colour lies elsewhere, so below its pointer can be shared,
  // together with the layer it belongs to.
  if (!outer.colorFollowsLayer) return setOwnColor(record, outer.color);
  record.colorFollowsLayer = true;
  record.colorSource = outer.colorSource;
  record.layerId = outer.layerId;
  parameters_.colorLayerId = context_->colorLayerId;
  parameters_.colorLayerColor = context_->colorLayerColor;
  parameters_.colorType = CDisplayParam::kLayerColor;
}

void KyGiSubEntityTraitsImp::resolveLineWeight(Record& record) const {
  const Record* outer = lineWeight_ == KyDb::kWeightByBlock && context_ ? &context_->ownRecord : nullptr;
  record.lineWeightFollowsLayer = true;
  if (lineWeight_ == KyDb::kWeightByLayer && layer_) {
    record.lineWeightSource = &displayOf(*layer_).lineWeight;
  } else if (outer && outer->lineWeightFollowsLayer) {
    record.lineWeightSource = outer->lineWeightSource;
  } else {
    record.lineWeightFollowsLayer = false;
    // Reached with a fixed weight, or with no layer to take one from. Weights below 0 become 0, so
    // 25 stays 25 and -3 gives 0.
    record.lineWeight = std::max<int32_t>(0, outer ? outer->lineWeight : lineWeight_);
    record.lineWeightSource = &record.lineWeight;
  }
}

void KyGiSubEntityTraitsImp::resolveTopLayer(const Record& record) {
  CDisplayParam& own = parameters_;
  if (context_) {
    // The on state is this level's, while colour, visibility, layer and linetype stay those of the
    // outermost reference.
    own.topLayerOn = record.layerOn;
    own.topLayerColor = context_->topLayerColor;
    own.isTopVisible = context_->isTopVisible;
    own.topLayerId = context_->topLayerId;
    own.topLinetypeId = context_->topLinetypeId;
    return;
  }
  const QvLayerDisplay* layer = currentLayerDisplayData();
  // Null here, unlike the always-on default in the record, makes entities on layer zero keep their
  // own layer's state.
  own.topLayerOn = layer ? &layer->isOn : nullptr;
  own.topLayerColor = layer ? displayColorOf(*layer) : nullptr;
  own.isTopVisible = visibility_ == KyDb::kVisible;
  own.topLayerId = layerId_;
  own.topLinetypeId = layer_ ? layer_->linetypeObjectId() : KyDbObjectId();
}

bool KyGiSubEntityTraitsImp::RunFilters(const KyDbEntity* entity, const KyGeMatrix3d& matrix) const {
  // Goes from the innermost clip outwards and stops at the first that hides the entity. Null
  // entries pass, and with no entries the answer is true.
  return std::all_of(filters_.rbegin(), filters_.rend(), [&](const QvFilter* filter) {
    return !filter || filter->TestEntity(entity, matrix, false);
  });
}

QvShared<QvClipPoints> KyGiSubEntityTraitsImp::CloneClipPoints(const KyGeMatrix3d& matrix) const {
  if (!parameters_.clip) return {};
  QvShared<QvClipPoints> copy = parameters_.clip->Clone();
  copy->UpdateExtents(matrix);
  return copy;
}

bool KyGiSubEntityTraitsImp::clipTestEntityExtents(const QvClipPoints* clip, const KyDbEntity* entity,
                                                   bool& needsClip) {
  needsClip = true;
  if (!clip) return true;
  if (clip->isEmpty) return false;
  if (!clip->hasRectangle) return true;
  KyDbExtents quick;
  const bool hasQuickBox = entity->getGeomExtents(quick, true) == Kyad::eOk;
  const KyGePoint3d min = quick.minPoint(), max = quick.maxPoint();
  // The depth tests hold for inverted clips too. With the front at 10, a box from z 12 to 15 is
  // hidden and one from 8 to 12 goes on.
  if (hasQuickBox && clip->isFrontClipOn && min.z > clip->frontDistance) return false;
  if (hasQuickBox && clip->isBackClipOn && max.z < clip->backDistance) return false;
  // The whole box of a text has to be measured.
  if (!clip->isInverted && hasQuickBox && clip->extents.overlaps({min.x, min.y, max.x, max.y})) return true;
  const KgeBox2d whole = entity->wholeBox();
  const QvRect box{whole.min.x, whole.min.y, whole.max.x, whole.max.y};
  if (!clip->isInverted) return clip->extents.overlaps(box);
  // An inverted clip hides the inside of its rectangle. The box does not reject the entity here;
  // it only tells whether the rectangle is touched.
  needsClip = clip->extents.touches(box);
  return true;
}
