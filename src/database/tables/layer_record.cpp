/*
 * Keeps a layer's state beside a ready-made copy of what the display reads, and carries changes on
 * to the drawing. The public setters assert write access and hand the value to the implementation
 * object, where the setters for colour, lineweight and off keep that copy in step. Reading a
 * record goes through the same setters, so the copy is right after loading too. When a record
 * closes, the database is told. The functions at the end describe a colour in words and tell
 * whether an entity's layer is locked.
 */
#include "database/tables/layer_record.h"

#include "database/drawing/database.h"
#include "database/objects/entity.h"
#include "database/objects/writable.h"
#include "database/runtime/globals.h"
#include "foundation/text.h"

namespace {

constexpr auto noteChange =
    KyDbDatabaseImp::noteChange<&KyDbDatabaseImp::isDirtyLayerState, &KyDbDatabaseImp::SetLayerState>;

// Viewports name the layers that are frozen in them, in their extended data.
void renameFrozenLayer(const KyDbObject& viewport, const QvStringA& before, const QvStringA& now) {
  // Places count only the items with the layer code, since that code goes to `SetxData` together
  // with the place. With the layers A, B, A, renaming A finds the places 0 and 2.
  std::vector<int32_t> places;
  int32_t place = 0;
  for (const resbuf* item = viewport.getConstXData("ACAD"); item; item = item->next) {
    if (item->type != kLayerInDataCode) continue;
    if (item->value.string && before == item->value.string) places.push_back(place);
    ++place;
  }
  // A viewport that doesn't name the layer is not opened for writing.
  if (places.empty()) return;
  // Opened only after the walk has ended, so the list isn't changed while it is being read.
  const QvWritable<KyDbObject> naming(viewport.objectId());
  for (const int32_t found : places) naming->SetxData("ACAD", now.c_str(), kLayerInDataCode, found);
}

}  // namespace

void KyDbLayerTableRecordImp::setColor(const KyCmColor& color) {
  color_ = color;
  // A layer has nothing to inherit a colour from. The display values are taken from `color_` and
  // not from the argument, so they follow this replacement.
  if (color.isByLayer() || color.isByBlock()) color_.setColorIndex(7);
  display_.blue = color_.blue();
  display_.green = color_.green();
  display_.red = color_.red();
  display_.alpha = color_.getN();
}

void KyDbLayerTableRecordImp::setLineWeight(KyDb::LineWeight weight) {
  // The named values are no widths. The record keeps them as they are, while the display gets 0.
  const bool isNamed =
      weight == KyDb::kWeightByLayer || weight == KyDb::kWeightByBlock || weight == KyDb::kDefaultWeight;
  lineWeight_ = weight;
  display_.lineWeight = isNamed ? 0 : weight;
}

void KyDbLayerTableRecordImp::fields(QvFields& f) {
  // A layer that is frozen and locked but not off gives 0x01 + 0x04 = 5.
  enum Flag : int32_t { kFrozen = 0x01, kOff = 0x02, kLocked = 0x04 };
  int32_t flags = 0;
  if (isFrozen()) flags |= kFrozen;
  if (isOff()) flags |= kOff;
  if (isLocked()) flags |= kLocked;
  // Copies, because values that are read must pass through the setters below, which also refill
  // `display_`.
  KyCmColor color = color_;
  KyDb::LineWeight lineWeight = lineWeight_;
  int32_t isPlottable = isPlottable_;

  f.Long(flags);
  f.ColorWithAlpha(color);
  f.As<&QvFields::Long>(lineWeight);
  // Drawing files store the linetype after the layer's record, see files/records/table_section.cpp.
  if (f.filer().filerType() != KyDb::kFileFiler) f.HardPointerId(linetype_);
  f.Int(isPlottable);
  f.String(description_);
  if (!f.reading()) return;

  setIsFrozen(flags & kFrozen);
  setIsOff(flags & kOff);
  setIsLocked(flags & kLocked);
  setColor(color);
  setLineWeight(lineWeight);
  setIsPlottable(isPlottable != 0);
}

// `name()` must already give the new name when this runs, since it is written in place of
// `before`.
void KyDbLayerTableRecordImp::renamed(const QvStringA& before) {
  for (const QvKeptId viewport : database()->GetInteriorData()->viewports()) {
    if (const KyDbObject* object = viewport.id().peek()) renameFrozenLayer(*object, before, name());
  }
}

KyDbLayerTableRecord::KyDbLayerTableRecord()
    : KyDbSymbolTableRecord(std::make_unique<KyDbLayerTableRecordImp>()) {}

// This setter and those after it are the checked way in. The ones of the implementation object
// check nothing, so other callers must see to write access themselves.
Kyad::ErrorStatus KyDbLayerTableRecord::setIsFrozen(bool isFrozen) {
  assertWriteEnabled();
  getLayerTableRecordImp()->setIsFrozen(isFrozen);
  return Kyad::eOk;
}
void KyDbLayerTableRecord::setIsOff(bool isOff) {
  assertWriteEnabled();
  getLayerTableRecordImp()->setIsOff(isOff);
}
void KyDbLayerTableRecord::setIsLocked(bool isLocked) {
  assertWriteEnabled();
  getLayerTableRecordImp()->setIsLocked(isLocked);
}
Kyad::ErrorStatus KyDbLayerTableRecord::setIsPlottable(bool isPlottable) {
  assertWriteEnabled();
  getLayerTableRecordImp()->setIsPlottable(isPlottable);
  return Kyad::eOk;
}
void KyDbLayerTableRecord::setColor(const KyCmColor& color) {
  assertWriteEnabled();
  getLayerTableRecordImp()->setColor(color);
}
Kyad::ErrorStatus KyDbLayerTableRecord::setLineWeight(KyDb::LineWeight weight) {
  assertWriteEnabled();
  getLayerTableRecordImp()->setLineWeight(weight);
  return Kyad::eOk;
}
void KyDbLayerTableRecord::setLinetypeObjectId(KyDbObjectId linetype) {
  assertWriteEnabled();
  getLayerTableRecordImp()->setLinetypeObjectId(linetype);
}

void KyDbLayerTableRecord::OnObjectCloseEvent() {
  noteChange(*this);
  // The box of a block holds only what is shown, so it may change with a layer.
  if (database()) database()->GetInteriorData()->noteEdit(objectId());
}
void KyDbLayerTable::OnObjectCloseEvent() { noteChange(*this); }

// A linetype that the layer already has is kept.
void KyDbLayerTable::fillDefaults(KyDbSymbolTableRecord& record) const {
  auto* layer = KyDbLayerTableRecord::cast(&record);
  if (!layer || !layer->linetypeObjectId().isNull()) return;
  layer->setLinetypeObjectId(database()->GetInteriorData()->continuousLineTypeId());
}

namespace Qv {

QvStringA CadColorIndex2Info(int32_t index) { return ArxData::getColorName(index); }

bool GetColorInformation(const KyCmColor& color, QvStringA& name, uint32_t& rgb, KyDbObjectId layer) {
  rgb = kyedGetRGB(color);
  if (color.isByLayer()) {
    name = "ByLayer";
    // If the layer can't be read, `rgb` stays the value of the colour itself.
    if (const auto* record = peekAs<KyDbLayerTableRecord>(layer)) rgb = kyedGetRGB(record->color());
  } else if (color.isByBlock()) {
    name = "ByBlock";
  } else if (color.colorMethod() == KyCmColor::kNotSet) {
    name = utf8ToAnsi(returnSecondArgStub("ID_ARX_SELECTCOLOR", "选择颜色..."));
  } else {
    // A negative index means that no index stands for the value, so the components are shown, such
    // as "12,34,56". An index without a name is shown as a number.
    const int index = kyedRGB2Index(rgb, false);
    name = CadColorIndex2Info(index);
    if (index < 0) {
      name = QvStringA::format("%d,%d,%d", color.red(), color.green(), color.blue());
    } else if (name.empty()) {
      name = QvStringA::format("%d", index);
    }
  }
  return true;
}

int32_t GetEntityLayerLockValue(KyDbObjectId entity) {
  const auto* object = peekAs<KyDbEntity>(entity);
  const auto* layer = object ? peekAs<KyDbLayerTableRecord>(object->layerId()) : nullptr;
  // 0 also when the entity or its layer can't be read.
  return layer && layer->isLocked();
}

}  // namespace Qv
