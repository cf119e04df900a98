/*
 * Gives entities their common behaviour: access to the values kept in `KyDbEntityImp`, default
 * answers for what depends on the kind of entity, cloning, clearing and filing. Setters of kept
 * values assert write access and then hand over to the imp. Filing runs through
 * `KyDbEntityImp::fields`, which gathers values in a `FiledSettings`, files them in a fixed order
 * and, when reading, gives them back through setters. Intersecting, and drawing or exploding
 * ready-made data, go to the geometry and display seams. The attribute and close events tell the
 * display about changes.
 */
#include "database/objects/entity.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "database/objects/id_mapping.h"
#include "database/objects/tessellated_data.h"
#include "database/runtime/globals.h"
#include "database/tables/block_record.h"
#include "database/values/memory_filer.h"

namespace {

constexpr const char* kCustomPropertiesWindow = "QvWebProWinCustom";

// These decide what `fileLaterValues` files: nothing before version 11, alpha from 11, thickness
// from 13, and from 14 also the draw order with its fraction.
constexpr KyDb::KyDbQvEntityFileVersion kFirstVersionWithAlpha = 11, kFirstVersionWithThickness = 13,
                                        kFirstVersionWithFractions = 14;

// The name of a table's record; null when there is none.
const char* nameOf(KyDbObjectId record) {
  const auto* found = peekAs<KyDbSymbolTableRecord>(record);
  return found ? found->name().c_str() : nullptr;
}

// The live record of that name in one of the drawing's tables; null when there is none.
KyDbObjectId findRecord(const KyDbDatabase* database, KyDbObjectId (KyDbDatabase::*tableId)() const,
                        const char* name) {
  // A missing database, table or name leaves this id null. The setters that take names turn that
  // into eInvalidInput and change nothing.
  KyDbObjectId record;
  const auto* table = database ? peekAs<KyDbSymbolTable>((database->*tableId)()) : nullptr;
  if (table && name) table->getAt(name, record);
  return record;
}

// Highlighting is no change of the drawing, so it isn't undone and doesn't mark the drawing as modified.
Kyad::ErrorStatus setHighlighted(KyDbEntity& entity, bool isHighlighted) {
  entity.assertWriteEnabledEx(KyDb::kChangeUnmarked, false);
  // An entity outside a drawing may have no record. Then there is nothing to mark, and the status
  // is still eOk.
  if (QvIdRecord* record = entity.objectId().record()) {
    record->set(QvIdRecord::kHighlightChanged, true);
    record->set(QvIdRecord::kHighlighted, isHighlighted);
  }
  return Kyad::eOk;
}

// Deletes `pieces` and answers them as data.
template <class Pieces>
std::unique_ptr<QvTessellatedData> dataOf(Pieces* pieces) {
  // Ownership is taken first, so the pieces are deleted even if making the data throws. Their
  // content is moved out, and what gets deleted is the emptied object. Null pieces give null data,
  // which clears what an entity has.
  const std::unique_ptr<Pieces> given(pieces);
  return given ? std::make_unique<QvTessellatedData>(QvTessellatedData{std::move(*given)}) : nullptr;
}

// Whether the filer carries ready-made drawing data. Change blobs don't, nor do filers that skip data, nor
// older files.
bool filesTessellatedData(const KyDbDwgFiler& filer, int32_t minimumVersion) {
  return filer.filerType() != KyDb::kSkipFiler && filer.filerType() != KyDb::kShareFiler &&
         filer.getEntityFileVersion() >= minimumVersion;
}

// Values of an entity that are filed through its getters and setters. The first values are those that count
// when a file has none.
struct FiledSettings {
  KyDbObjectId linetype, textStyle;
  double linetypeScale = 1, thickness = 0;
  int32_t isInvisible = 0, lineWeight = 0, wholeDrawOrder = 0;
  KyGeVector3d normal{0, 0, 0};
  uint8_t alpha = 255;

  void takeFrom(const KyDbEntityImp& imp) {
    const KyDbEntity& entity = *imp.getKyDbEntity();
    linetype = entity.linetypeId();
    textStyle = imp.textStyle();
    // Scale and thickness are rounded to float even where they are filed as doubles: 0.1 goes out
    // as about 0.10000000149.
    linetypeScale = static_cast<float>(entity.linetypeScale());
    thickness = static_cast<float>(entity.thickness());
    isInvisible = imp.visibility();
    lineWeight = static_cast<int16_t>(entity.lineWeight());
    wholeDrawOrder = imp.DrawOrder();
    normal = imp.normal();
    alpha = imp.color().getN();
  }

  void giveTo(KyDbEntityImp& imp, bool withReferences) const {
    KyDbEntity& entity = *imp.getKyDbEntity();
    // `fields` has read the color into the imp already, but alpha is filed apart from it. So the
    // color is fetched, completed and set again; starting from a fresh color would lose what was
    // read.
    KyCmColor color = imp.color();
    color.setN(alpha);
    imp.setColor(color);
    imp.setNormal(normal);
    // Only 1 means invisible. Any other number in a file leaves the entity visible.
    imp.setVisibility(isInvisible == 1 ? KyDb::kInvisible : KyDb::kVisible);
    entity.setLinetypeScale(linetypeScale);
    entity.setLineWeight(static_cast<KyDb::LineWeight>(lineWeight));
    entity.setThickness(thickness);
    // Without references these two ids were not read and are still null. Setting them would wipe
    // out what the entity has.
    if (!withReferences) return;
    entity.setLinetype(linetype);
    imp.setTextStyle(textStyle);
  }
};

void fileAsFloat(QvFields& f, double& value) {
  // When writing, the caller's double keeps its full precision. Only reading changes it.
  auto single = static_cast<float>(value);
  f.Float(single);
  if (f.reading()) value = single;
}

// Files the values that later versions of drawing files have added. Each group of them has its length in
// front, and a zero stands after the last group.
void fileLaterValues(QvFields& f, FiledSettings& settings, double& drawOrder) {
  const KyDb::KyDbQvEntityFileVersion version = f.filer().getEntityFileVersion();
  if (version < kFirstVersionWithAlpha) return;
  f.UInt8(settings.alpha);
  const auto fileGroup = [&f](double& value) {
    // So version 12 files alpha and 0; version 13 files alpha, 4, thickness and 0; version 14
    // files alpha, 4, thickness, 4, draw order and 0.
    uint8_t length = sizeof(float);
    f.UInt8(length);
    fileAsFloat(f, value);
  };
  if (version >= kFirstVersionWithThickness) fileGroup(settings.thickness);
  if (version >= kFirstVersionWithFractions) fileGroup(drawOrder);
  uint8_t noLength = 0;
  // Reading can't stop after the last group known here, since a later version may have added more
  // before the closing zero.
  f.reading() ? skipLaterFields(f.filer()) : f.UInt8(noLength);
}

}  // namespace

KyDbEntity::KyDbEntity() : KyDbEntity(std::make_unique<KyDbEntityImp>()) {}
KyDbEntity::KyDbEntity(std::unique_ptr<KyDbEntityImp> imp) : KyDbObject(std::move(imp)) {}

// The cast holds because the constructors accept no imp but a `KyDbEntityImp`.
KyDbEntityImp* KyDbEntity::entityImp() const { return static_cast<KyDbEntityImp*>(imp()); }

KyCmColor KyDbEntity::color() const { return entityImp()->color(); }
uint16_t KyDbEntity::colorIndex() const { return entityImp()->colorIndex(); }

Kyad::ErrorStatus KyDbEntity::setColor(const KyCmColor& color, bool) {
  assertWriteEnabled();
  return entityImp()->setColor(color);
}

Kyad::ErrorStatus KyDbEntity::setColorIndex(uint16_t index, bool) {
  assertWriteEnabled();
  return entityImp()->setColorIndex(index);
}

KyDbObjectId KyDbEntity::layerId() const { return entityImp()->layerId(); }

const char* KyDbEntity::layer() const { return entityImp()->layer(); }

Kyad::ErrorStatus KyDbEntity::setLayer(KyDbObjectId layer, bool) {
  assertWriteEnabled();
  return entityImp()->setLayer(layer);
}

Kyad::ErrorStatus KyDbEntity::setLayer(const char* name, bool doSubents) {
  assertWriteEnabled();
  const KyDbObjectId layer = findRecord(database(), &KyDbDatabase::layerTableId, name);
  return layer.isNull() ? Kyad::eInvalidInput : setLayer(layer, doSubents);
}

const char* KyDbEntity::linetype() const { return nameOf(linetypeId()); }
QvStringA KyDbEntity::linetypeEx() const { return linetype(); }

// Nothing is kept here, and the same goes for scale, line weight and thickness below. They answer
// eOk so that `giveTo` and `applyDatabaseCurrentyProperties` can hand over these values without
// asking what the entity can hold.
Kyad::ErrorStatus KyDbEntity::setLinetype(KyDbObjectId, bool) { return Kyad::eOk; }

Kyad::ErrorStatus KyDbEntity::setLinetype(const char* name, bool doSubents) {
  const KyDbObjectId linetype = findRecord(database(), &KyDbDatabase::linetypeTableId, name);
  return linetype.isNull() ? Kyad::eInvalidInput : setLinetype(linetype, doSubents);
}

Kyad::ErrorStatus KyDbEntity::setLinetypeScale(double, bool) { return Kyad::eOk; }
Kyad::ErrorStatus KyDbEntity::setLineWeight(KyDb::LineWeight, bool) { return Kyad::eOk; }
Kyad::ErrorStatus KyDbEntity::setThickness(double) { return Kyad::eOk; }

KyDb::Visibility KyDbEntity::visibility() const { return entityImp()->visibility(); }

Kyad::ErrorStatus KyDbEntity::setVisibility(KyDb::Visibility value, bool) {
  assertWriteEnabled(true, true, true, true, true, false);
  return entityImp()->setVisibility(value);
}

KyGeVector3d KyDbEntity::normal() const { return entityImp()->normal(); }

Kyad::ErrorStatus KyDbEntity::setNormal(const KyGeVector3d& normal) {
  assertWriteEnabled();
  return entityImp()->setNormal(normal);
}

bool KyDbEntity::is2d() const { return entityImp()->is2d(); }

KyDbObjectId KyDbEntity::textStyle() const { return entityImp()->textStyle(); }

Kyad::ErrorStatus KyDbEntity::setTextStyle(KyDbObjectId style) {
  assertWriteEnabled();
  return entityImp()->setTextStyle(style);
}

int32_t KyDbEntity::DrawOrder() const { return entityImp()->DrawOrder(); }

void KyDbEntity::SetDrawOrder(int32_t order) {
  assertWriteEnabled();
  entityImp()->SetDrawOrder(order);
}

void KyDbEntity::applyDatabaseCurrentyProperties(KyDbDatabase* database) {
  assertWriteEnabled();
  if (!database) database = this->database();
  // Layers, linetypes and text styles are records of one drawing, so an entity that is in a
  // drawing takes no settings from another. One that isn't in a drawing yet accepts those of any
  // database given.
  if (!database || (this->database() && this->database() != database)) return;
  entityImp()->setLayer(database->clayer());
  // Linetype and line weight go through the entity's own setters. The other values go straight to
  // the imp, covered by the write assertion above.
  setLinetype(database->celtype(), true);
  entityImp()->setTextStyle(database->textstyle());
  entityImp()->setColor(database->cecolor());
  setLineWeight(database->celweight(), true);
}

Kyad::ErrorStatus KyDbEntity::getGripPoints(QvPointArray&, QvIntegerArray&, QvIntegerArray&) const {
  return Kyad::eOk;
}
Kyad::ErrorStatus KyDbEntity::getGripBasePointsIndex(QvIntegerArray&) const { return Kyad::eOk; }

Kyad::ErrorStatus KyDbEntity::moveGripPointsAt(const QvIntegerArray&, const KyGeVector3d&) {
  assertWriteEnabled();
  return Kyad::eOk;
}

// This failure is what makes `boxOfShape` answer an unlimited box.
Kyad::ErrorStatus KyDbEntity::getGeomExtents(KyDbExtents&, bool) const { return Kyad::eInvalidInput; }

KgeBox2d KyDbEntity::wholeBox(const KyGeMatrix2d& toPlane) const {
  KgeBox2d box = boxOfShape(toPlane);
  // Ready-made drawing data may reach beyond the shape, so its box is joined to that of the shape.
  if (const QvTessellatedData* data = entityImp()->tessellatedData()) box.add(data->box(toPlane));
  return box;
}

KgeBox2d KyDbEntity::boxOfShape(const KyGeMatrix2d& toPlane) const {
  KyDbExtents extents;
  // When the extents are unknown the box covers everything. An empty box would make box tests
  // leave the entity out.
  if (getGeomExtents(extents, true) != Kyad::eOk) return KgeBox2d::everywhere();
  return kgeMapped(extents.inPlane(), toPlane);
}

Kyad::ErrorStatus KyDbEntity::getArea(double&) const { return Kyad::eUnsupported; }

Kyad::ErrorStatus KyDbEntity::transformBy(const KyGeMatrix3d&) {
  assertWriteEnabled();
  return Kyad::eInvalidInput;
}

Kyad::ErrorStatus KyDbEntity::explode(QvNewEntities&) const { return Kyad::eInvalidInput; }

Kyad::ErrorStatus KyDbEntity::getOsnapPoints(int32_t, int64_t, const KyGePoint3d&, const KyGePoint3d&,
                                             const KyGeMatrix3d&, QvPointArray&, QvIntegerArray&) const {
  return Kyad::eInvalidInput;
}

Kyad::ErrorStatus KyDbEntity::Mirror(const KyGePoint3d& first, const KyGePoint3d& second) {
  assertWriteEnabled();
  // Equal points give no line to mirror at. Otherwise the work is left to `transformBy`, whose
  // status is the answer.
  return first == second ? Kyad::eInvalidInput : transformBy(KyGeMatrix3d::mirroring(first, second));
}

Kyad::ErrorStatus KyDbEntity::intersectWith(const KyDbEntity* other, KyDb::Intersect type,
                                            QvPointArray& points, int64_t thisMarker, int64_t otherMarker,
                                            int32_t extendFlags) const {
  if (!other) return Kyad::eInvalidInput;
  return coreSeams().geometry->intersect(*this, *other, type, points, thisMarker, otherMarker, extendFlags);
}

Kyad::ErrorStatus KyDbEntity::intersectWith(const KyDbEntity* other, KyDb::Intersect type, const KyGePlane&,
                                            QvPointArray& points, int64_t thisMarker, int64_t otherMarker,
                                            int32_t extendFlags) const {
  // The plane has no influence: the result is that of the overload without one.
  return intersectWith(other, type, points, thisMarker, otherMarker, extendFlags);
}

Kyad::ErrorStatus KyDbEntity::highlight(const KyDbFullSubentPath&, bool) {
  // The path is not looked at: the whole entity is highlighted, also when a part of it was meant.
  return setHighlighted(*this, true);
}
Kyad::ErrorStatus KyDbEntity::unhighlight(const KyDbFullSubentPath&, bool) {
  return setHighlighted(*this, false);
}

void KyDbEntity::callUpdateGraphics() {
  if (!isNewObject()) entityImp()->UpDisplay();
}

void KyDbEntity::startTempDisableUpdateGraphics() {
  // The mark is on the record, so this does nothing for an entity without one. It is a flag and no
  // count: a single `endTempDisableUpdateGraphics` ends the pause, however often it was started.
  if (QvIdRecord* record = objectId().record()) record->set(QvIdRecord::kUpdateDisabled, true);
}

void KyDbEntity::endTempDisableUpdateGraphics() {
  assertWriteEnabled();
  if (QvIdRecord* record = objectId().record()) record->set(QvIdRecord::kUpdateDisabled, false);
}

bool KyDbEntity::isPropertiesWindowCustom() const {
  // The chain starts with the application name, and the value follows it. The setting counts as on
  // if that value is a long other than 0, so missing, cut off or differently typed data means off.
  const resbuf* name = getConstXData(kCustomPropertiesWindow);
  const resbuf* value = name ? name->next : nullptr;
  return value && value->type == kLongCode && value->value.longValue != 0;
}

void KyDbEntity::setPropertiesWindowCustom(bool custom) {
  if (custom) {
    // The trailing 0 ends the list of codes and values. The temporary chain lives until `setXData`
    // has returned and then frees the list.
    setXData(
        QvResbufChain(Qv::kyutBuildList(kApplicationCode, kCustomPropertiesWindow, kLongCode, 1, 0)).get());
  } else if (isPropertiesWindowCustom()) {
    delXData(kCustomPropertiesWindow);
  }
}

void KyDbEntity::clearODDrawingOpenGLData() { entityImp()->clearODDrawingOpenGLData(); }
void KyDbEntity::internalSetOpenGLData(QvTessellatedData::Pieces* pieces) {
  entityImp()->internalSetOpenGLData(pieces);
}
void KyDbEntity::convertToSimplifyData2d() { entityImp()->convertToSimplifyData2d(); }
// Data without any pieces still counts as data here, so the answer is false for it.
bool KyDbEntity::isEmptyODDrawingEntity() const { return !entityImp()->tessellatedData(); }

Kyad::ErrorStatus KyDbEntity::dwgInFieldsForExDrawingEntity(KyDbDwgFiler* filer, int32_t minimumVersion) {
  // A filer that carries no such data clears what the entity had. Otherwise old drawing data would
  // stay beside newly read values.
  entityImp()->setTessellatedData(
      filesTessellatedData(*filer, minimumVersion) ? QvTessellatedData::read(*filer) : nullptr);
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbEntity::dwgOutFieldsForExDrawingEntity(KyDbDwgFiler* filer,
                                                             int32_t minimumVersion) const {
  // The condition must match that of `dwgInFieldsForExDrawingEntity`, with the same minimum
  // version, or the reader would take the following fields for drawing data.
  if (!filesTessellatedData(*filer, minimumVersion)) return Kyad::eOk;
  return QvTessellatedData::write(*filer, entityImp()->tessellatedData());
}

bool KyDbEntity::worldDrawForODDrawingEntity(KyGiWorldDraw* draw, int32_t mode, double deviation) const {
  const QvTessellatedData* data = entityImp()->tessellatedData();
  if (!data) return false;
  // Empty data counts as drawn, so true doesn't mean that something became visible. False is also
  // the answer when there is no data.
  return data->isEmpty() || coreSeams().display->drawTessellated(*data, *draw, mode, deviation);
}

bool KyDbEntity::explodeForODDrawingEntity(QvNewEntities& entities, const KyGeMatrix3d* transform,
                                           bool triangles, bool lines) const {
  const QvTessellatedData* data = entityImp()->tessellatedData();
  if (data) coreSeams().geometry->explodeTessellated(*data, entities, transform, triangles, lines);
  // Tells whether there was data to explode, not whether any entities came out.
  return data;
}

void KyDbEntity::familyFields(QvFields& f) { entityImp()->fields(f); }

Kyad::ErrorStatus KyDbEntity::deepClone(KyDbObject*& clone, KyDbCloneIdMapping& mapping) const {
  clone = nullptr;
  if (!mapping.destinationBlock) return Kyad::eInvalidInput;
  if (mapping.contains(objectId())) return Kyad::eAlreadyCloned;
  const KyDb::DeepCloneType type = mapping.context.type;
  const bool isOneBlock = type == KyDb::kInsertClone || type == KyDb::kMergeClone;
  // Inserting and merging copy the content of one block, so entities with another owner are turned
  // away.
  if (isOneBlock && ownerId() != mapping.sourceOwnerId) return Kyad::eInvalidInput;

  KyDbDeepCloneFiler filer;
  // The entity is written to the filer and read back into the copy. The filer is kept because
  // `cloneReferences` needs it below.
  std::unique_ptr<KyDbObject> copy = copyThrough(filer);
  if (!copy) return Kyad::eOutOfMemory;
  KyDbObjectId id;
  // The copy is let go only when the block has taken it. Otherwise it is deleted on return and
  // `clone` stays null although the status is eOk, so callers must look at `clone`.
  if (mapping.destinationBlock->appendAcDbEntity(id, static_cast<KyDbEntity*>(copy.get())) == Kyad::eOk) {
    clone = copy.release();
  }
  // The entity is entered before its references are followed. One that leads back here then ends
  // at eAlreadyCloned instead of copying without end.
  mapping.add({objectId(), id, {}, !id.isNull()});
  mapping.cloneReferences(*this, filer);
  return Kyad::eOk;
}

void KyDbEntity::copyOwnedFrom(const KyDbEntity& source, const CopyAll& copyAll) {
  const std::vector<KyDbObjectId> owned = source.GetInnerListId();
  // For an empty list `SetInnerListId` isn't called, and the entity keeps what it has.
  if (!owned.empty()) SetInnerListId(copyAll(owned));
}

Kyad::ErrorStatus KyDbEntity::clear() {
  assertWriteEnabled();
  // Erasing comes before the checks, so with each of the errors below the entity is erased but not
  // cleared.
  imp()->erase(true);
  if (isNewObject() || !database() || ownerId().isNull()) return Kyad::eNoDatabase;
  const auto* block = peekAs<KyDbBlockTableRecord>(ownerId());
  if (!block) return Kyad::eInvalidInput;
  // While iterators walk the block, the entity must stay in its list, or they could lose their
  // place.
  if (block->blockImp()->GetIteratorCount() > 0) return Kyad::eUnsupported;
  objectId().record()->set(QvIdRecord::kCleared, true);
  return imp()->close(block->blockImp()->entities());
}

void KyDbEntity::OnObjectCloseEvent() { entityImp()->OnObjectCloseEvent(); }
void KyDbEntity::OnObjectAttributeModiftEvent(uint32_t flags) {
  entityImp()->OnObjectAttributeModiftEvent(flags);
}

void KyDbEntity::objectClose(const KyDbObject*) {
  // Closing is noted as an edit only for an object in a drawing that was open for write with
  // `closeOption` set.
  if (!database() || !getArxData().closeOption || !isWriteEnabled()) return;
  database()->GetInteriorData()->noteEdit(objectId());
}

void QvEntityDisplayDataControl::ClearGraphUnit(QvDisplayHandle* display) {
  if (graphUnits_) coreSeams().display->removeUnits(*GetEntity(), display);
}

void QvEntityDisplayDataControl::UpDisplay() { coreSeams().display->refresh(*GetEntity()); }

KyDbEntityImp::KyDbEntityImp() {
  color_.setColorIndex(7);
  color_.setColorMethod(KyCmColor::kNotSet);
}

int32_t KyDbEntityImp::DrawOrder() const {
  using Range = std::numeric_limits<int32_t>;
  // Values outside the range must be clamped before the cast, which would be undefined for them:
  // 3e9 gives 2147483647. The cast cuts off the fraction, so 2.7 gives 2 and -2.7 gives -2.
  return static_cast<int32_t>(std::clamp<double>(drawOrder_, Range::min(), Range::max()));
}

void KyDbEntityImp::SetDrawOrderDouble(double order) {
  // NaN compares false with every number and could not be sorted, so it becomes 0.
  const double before = std::exchange(drawOrder_, std::isnan(order) ? 0 : order);
  // The block is told only about a real change of an entity that has a record. By then the new
  // order is in place, so the old one is passed along.
  const auto* block = drawOrder_ != before && record() ? peekAs<KyDbBlockTableRecord>(ownerId()) : nullptr;
  if (block) block->blockImp()->noteNumber(*this, before);
}

const char* KyDbEntityImp::layer() const { return nameOf(layer_); }

Kyad::ErrorStatus KyDbEntityImp::setLayer(const char* name, bool doSubents) {
  const KyDbObjectId layer = findRecord(database(), &KyDbDatabase::layerTableId, name);
  return layer.isNull() ? Kyad::eInvalidInput : setLayer(layer, doSubents);
}

QvStringA KyDbEntityImp::textStyleEx() const { return nameOf(textStyle()); }

Kyad::ErrorStatus KyDbEntityImp::clear() {
  // As in `KyDbEntity::clear`, the entity is erased even if a check below fails. This one also
  // clears an entity without an owner, but refuses while undo is enabled.
  object()->erase(true);
  if (objectId().isNull() || !database()) return Kyad::eNoDatabase;
  if (database()->GetInteriorData()->IsEnableUndo()) return Kyad::eInvalidInput;
  if (!ownerId().isNull()) {
    const auto* block = peekAs<KyDbBlockTableRecord>(ownerId());
    if (!block || block->blockImp()->GetIteratorCount() > 0) return Kyad::eUnsupported;
  }
  objectId().record()->set(QvIdRecord::kCleared, true);
  database()->GetInteriorData()->EraseHandle(handle());
  return Kyad::eOk;
}

// The base keeps no drawing data: what is passed in is deleted when the call returns.
void KyDbEntityImp::setTessellatedData(std::unique_ptr<QvTessellatedData>) {}

void KyDbEntityImp::internalSetOpenGLData(QvTessellatedData::Pieces* pieces) {
  setTessellatedData(dataOf(pieces));
}
void KyDbEntityImp::internalSetOpenSimplifyData2d(QvTessellatedData::SimplePieces* pieces) {
  setTessellatedData(dataOf(pieces));
}

QvTessellatedData::Pieces* KyDbEntityImp::getInternalOpenGLData() const {
  // The data holds one kind of pieces at a time, so at most one of this getter and the next gives
  // a pointer. Null means no data or the other kind.
  return tessellatedData() ? std::get_if<QvTessellatedData::Pieces>(&tessellatedData()->pieces) : nullptr;
}
QvTessellatedData::SimplePieces* KyDbEntityImp::getInternalOpenGLSimplifyData2d() const {
  return tessellatedData() ? std::get_if<QvTessellatedData::SimplePieces>(&tessellatedData()->pieces)
                           : nullptr;
}

void KyDbEntityImp::convertToSimplifyData2d() {
  if (QvTessellatedData* data = tessellatedData()) data->simplify();
}

void KyDbEntityImp::clearODDrawingOpenGLData() { setTessellatedData(nullptr); }

void KyDbEntityImp::OnObjectAttributeModiftEvent(uint32_t flags) {
  if (flags & KyDb::kChangesDisplay) {
    // Outdated data goes before the display hears of the change, so that it can't be drawn again.
    // A geometry flag without the display flag has no effect here.
    if (flags & KyDb::kChangesGeometry) dropOutdatedData();
    if (graphUnits()) coreSeams().display->changed(*getKyDbEntity());
  } else if (flags & KyDb::kChangesAttribute) {
    set(kEdited, true);
  }
}

void KyDbEntityImp::OnObjectCloseEvent() {
  set(kEdited, false);
  if (database() && database()->GetInteriorData()->window()) coreSeams().display->closed(*getKyDbEntity());
}

void KyDbEntityImp::fields(QvFields& f) {
  const KyDb::FilerType type = f.filer().filerType();
  // Drawing files store layer, linetype and text style apart from the fields.
  const bool hasReferences = type != KyDb::kFileFiler && type != KyDb::kSkipFiler;
  FiledSettings settings;
  // Starts with the present order because a skip filer files none. Reading from one then leaves
  // the order as it is.
  double drawOrder = drawOrder_;
  if (!f.reading()) settings.takeFrom(*this);

  f.Color(color_);
  if (hasReferences) {
    f.HardPointerId(layer_);
    f.HardPointerId(settings.linetype);
  }
  f.Real(settings.linetypeScale);
  f.Long(settings.isInvisible);
  f.Long(settings.lineWeight);
  f.Vector3d(settings.normal);
  if (type == KyDb::kFileFiler) {
    // The whole number comes first, for all versions. An order of 2.5 is filed as 2 here, and from
    // version 14 again as 2.5 by `fileLaterValues`, which then replaces the 2 when reading.
    // Version 13 gets back 2.
    f.Long(settings.wholeDrawOrder);
    if (f.reading()) drawOrder = settings.wholeDrawOrder;
    fileLaterValues(f, settings, drawOrder);
  } else {
    if (hasReferences) {
      f.HardPointerId(settings.textStyle);
      type == KyDb::kShareFiler ? fileAsFloat(f, drawOrder) : f.Real(drawOrder);
    }
    f.UInt8(settings.alpha);
    f.Real(settings.thickness);
  }
  if (!f.reading()) return;
  SetDrawOrderDouble(drawOrder);  // files may hold what is no number
  // The setters run after all values are read, so the order of fields in a file doesn't depend on
  // the order of the setters.
  settings.giveTo(*this, hasReferences);
}

Kyad::ErrorStatus KyDbEntityImpExtentsCache::ExtentsCache_getGeomExtents(KyDbExtents& extents, bool useCache,
                                                                         const Compute& compute) const {
  if (box_ && useCache) {
    extents = *box_;
    return Kyad::eOk;
  }
  const Kyad::ErrorStatus status = compute(extents, useCache);
  // Every success replaces the box, also when `useCache` was false, so a forced computation
  // refreshes later cached answers. The box is kept at height zero, so those answers carry no
  // heights. A failure leaves the former box in place.
  if (status == Kyad::eOk) box_ = std::make_unique<KyDbExtents>(extents.atHeightZero());
  return status;
}
