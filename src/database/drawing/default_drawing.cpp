/*
 * Creates the objects that a new drawing starts with, in two stages that share the drawing's
 * stored ids. The first stage makes the tables, then model space and the dictionaries, then the
 * run-time objects. The second enters the text style, linetypes, layer and dimension style into
 * those tables, so it needs the first to have run. Objects with a fixed handle get it before they
 * join the drawing, and system variables are set along the way with their events silenced.
 */
#include "database/drawing/database.h"
#include "database/drawing/sys_var_undo.h"
#include "database/drawing/system_variables.h"
#include "database/ids/handle_table.h"
#include "database/layouts/layout.h"
#include "database/layouts/viewport_record.h"
#include "database/objects/dictionary.h"
#include "database/objects/entity.h"
#include "database/tables/block_record.h"
#include "database/tables/dimension_style.h"
#include "database/tables/layer_record.h"
#include "database/tables/linetype_record.h"
#include "database/tables/registered_application.h"
#include "database/tables/text_style_record.h"
#include "text/fonts/shx_registry.h"

namespace {

// The handles of the default drawing's objects. They never change, since files refer to these objects by
// them.
enum Handle : uint64_t {
  kTextStyleTable = 1,
  kLinetypeTable = 2,
  kLayerTable = 3,
  kBlockTable = 4,
  kViewportTable = 5,
  kRegAppTable = 6,
  kModelSpace = 7,
  kActiveViewport = 8,
  kLayouts = 9,
  kModelLayout = 10,
  kGroups = 11,
  kMlineStyles = 12,
  kSysVarUndo = 13,
  kStandardTextStyle = 14,
  kContinuous = 15,
  kLayerZero = 16,
  kByBlock = 17,
  // The numbers are not contiguous: 18 to 20 and 24 to 31 are not used in this list. They are
  // decimal, so `kByLayer` = 32 is 20 in hexadecimal.
  kStandardDimStyle = 21,
  kDimStyleTable = 22,
  kNamedObjects = 23,
  kByLayer = 32,
};

// Builds the objects of the default drawing. Each id is stored in `ids_` at once, because the next objects
// ask the drawing for those that are there already.
class DefaultDrawing {
 public:
  DefaultDrawing(KyDbDatabase& database, KyDbDatabaseImp::FixedIds& ids)
      : database_(database), variables_(*database.GetInteriorData()->SysVar()), ids_(ids) {}

  // Must run before the other steps, which open these tables by the ids stored here.
  void addTables() {
    ids_.textStyleTable = add(kTextStyleTable, new KyDbTextStyleTable);
    ids_.linetypeTable = add(kLinetypeTable, new KyDbLinetypeTable);
    ids_.layerTable = add(kLayerTable, new KyDbLayerTable);
    ids_.blockTable = add(kBlockTable, new KyDbBlockTable);
    ids_.viewportTable = add(kViewportTable, new KyDbViewportTable);
    ids_.regAppTable = add(kRegAppTable, new KyDbRegAppTable);
    ids_.dimStyleTable = add(kDimStyleTable, new KyDbDimStyleTable);
  }

  void addSpaces() {
    ids_.modelSpace = enter(ids_.blockTable, kModelSpace, "*Model_Space", new KyDbBlockTableRecord);
    enter(ids_.viewportTable, kActiveViewport, "*Active", new KyDbViewportTableRecord);

    // The root dictionary has to be in the drawing first, since each `put` below opens it by its
    // id.
    ids_.namedObjects = add(kNamedObjects, new KyDbDictionary);
    ids_.layouts = put(ids_.namedObjects, kLayouts, Imp::kLayoutDictionaryName, new KyDbDictionary);
    ids_.groups = put(ids_.namedObjects, kGroups, Imp::kGroupDictionaryName, new KyDbDictionary);
    ids_.mlineStyles = put(ids_.namedObjects, kMlineStyles, Imp::kMLStyleDictionaryName, new KyDbDictionary);
    ids_.sysVarUndo = add(kSysVarUndo, new KyDbSysVarUndoObject);
    // The flag belongs to the id's record, not to the object, so it is set after `add` has
    // returned the id.
    ids_.sysVarUndo.record()->set(QvIdRecord::kEveryEdit, true);

    auto* layout = new KyDbLayout;
    layout->setLayoutName(kModel);
    layout->setBlockTableRecordId(ids_.modelSpace);
    variables_.SetCurLayoutId(put(ids_.layouts, kModelLayout, kModel, layout));
  }

  // Objects that are in no file. They take the next free handles, which they give up when an object from a
  // file needs one (`kRunTime`).
  void addRunTimeObjects(KyDbEntity* background) {
    if (background) ids_.background = addRunTime(background);
    auto* blockEditLayout = new KyDbLayout;
    // Shares its name with the model layout, but there is no clash: it is added to the drawing
    // without an entry in the layout dictionary.
    blockEditLayout->setLayoutName(kModel);
    ids_.blockEditLayout = addRunTime(blockEditLayout);
    // Relies on the current layout that `addSpaces` has set.
    KyDbLayoutImp::GetViewprotComponent(variables_.GetCurLayoutId(), true);
  }

  void addStyles() {
    auto* textStyle = new KyDbTextStyleTableRecord;
    textStyle->setFileName(Qv::ShxFilesManager().GetDefTxtShx());
    textStyle->setBigFontFileName(Qv::ShxFilesManager().GetDefBigTxtShx());
    variables_.SetCurTextStyleId(enter(ids_.textStyleTable, kStandardTextStyle, kStandard, textStyle));

    using Linetype = KyDbLinetypeTableRecordImp;
    ids_.continuousLinetype = addLinetype(kContinuous, "Continuous", Linetype::kContinuous);
    variables_.SetCurLineTypeId(addLinetype(kByLayer, "ByLayer", Linetype::kByLayer));
    addLinetype(kByBlock, "ByBlock", Linetype::kByBlock);

    const KyDbObjectId layer = enter(ids_.layerTable, kLayerZero, "0", new KyDbLayerTableRecord);
    variables_.SetCurLayerId(layer);
    variables_.SetZeroLayerId(layer);

    auto* dimStyle = new KyDbDimStyleTableRecord;
    // The style is in no drawing yet, so it is told whose variables to read. By now the text
    // style, linetype and layer above are current.
    dimStyle->ReadSysVar(&database_);
    variables_.SetSysVar(variables_.kDIMSTYLE,
                         enter(ids_.dimStyleTable, kStandardDimStyle, kStandard, dimStyle));
  }

 private:
  using Imp = KyDbDatabaseImp;
  static constexpr const char* kModel = Imp::kModelLayoutName;
  static constexpr const char* kStandard = "Standard";

  static void wish(KyDbObject* object, Handle handle) { object->imp()->setAcDbHandle(KyDbHandle(handle)); }

  // Takes over a newly created object and closes it, so callers go on with the id and not with the
  // pointer.
  KyDbObjectId add(KyDbObject* object) {
    KyDbObjectId id;
    database_.addKyDbObject(id, object);
    object->close();
    return id;
  }
  KyDbObjectId add(Handle handle, KyDbObject* object) {
    wish(object, handle);
    return add(object);
  }
  KyDbObjectId addRunTime(KyDbObject* object) {
    const KyDbObjectId id = add(object);
    id.record()->set(QvIdRecord::kRunTime, true);
    return id;
  }
  KyDbObjectId enter(KyDbObjectId table, Handle handle, const char* name, KyDbSymbolTableRecord* record) {
    wish(record, handle);
    record->setName(name);
    KyDbObjectId id;
    // The temporary pointer holds the table open for writing just for this statement. The name is
    // set before, because the table finds records by name.
    KyDbObjectPointer<KyDbSymbolTable>(table, KyDb::kForWrite)->add(id, record);
    record->close();
    return id;
  }
  // The key is stored in the dictionary and not passed to the object, which is why the model
  // layout is also given its name separately.
  KyDbObjectId put(KyDbObjectId dictionary, Handle handle, const char* key, KyDbObject* object) {
    wish(object, handle);
    KyDbObjectId id;
    KyDbObjectPointer<KyDbDictionary>(dictionary, KyDb::kForWrite)->setAt(key, object, id);
    object->close();
    return id;
  }
  KyDbObjectId addLinetype(Handle handle, const char* name, KyDbLinetypeTableRecordImp::Kind kind) {
    auto* linetype = new KyDbLinetypeTableRecord;
    linetype->getLinetypeTableRecordImp()->setLinetypeKind(kind);
    // For "ByLayer" this gives "_______ByLayer". The first part must be a string object, as two
    // plain character pointers can't be added.
    linetype->getLinetypeTableRecordImp()->comments = QvStringA("_______") + name;
    return enter(ids_.linetypeTable, handle, name, linetype);
  }

  KyDbDatabase& database_;
  QvDabebaseSystemVariable& variables_;
  // Refers to the drawing's own ids, so what one builder stores is there for the next one.
  KyDbDatabaseImp::FixedIds& ids_;
};

}  // namespace

void KyDbDatabaseImp::BulidDefaultDatabase() {
  const QvDabebaseSystemVariableNoFireEvent quiet(*variables_);
  KyCmColor byLayer;
  byLayer.setColorIndex(256);
  variables_->SetCurColor(byLayer);
  variables_->SetLineWeight(KyDb::kWeightByLayer);

  DefaultDrawing drawing(database_, ids_);
  drawing.addTables();
  drawing.addSpaces();
  // Without a creator function null is passed on, and no background is added.
  drawing.addRunTimeObjects(createBackground_ ? createBackground_() : nullptr);
}

void KyDbDatabaseImp::BulidDefaultDrawing() {
  const QvDabebaseSystemVariableNoFireEvent quiet(*variables_);
  DefaultDrawing(database_, ids_).addStyles();
  // Stays last, after the styles have taken their fixed handles.
  handles_->resetForDefaultDrawing();
}
