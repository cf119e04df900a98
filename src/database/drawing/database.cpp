/*
 * Gives a drawing its public face and fills it with parts. `KyDbDatabase` mostly forwards to the
 * `KyDbDatabaseImp` in `data_`, or through it to the system variables, which keep the current
 * layer, colour and the like. `build` makes the parts and the default contents, `ClearOpt` takes
 * them away in a fixed order, and `ReInit` does one after the other in the same drawing object.
 * New objects come in through `addKyDbObject`, which prepares them, hands them to a list and
 * undoes its own entries if the list refuses.
 */
#include "database/drawing/database.h"

#include <unordered_map>

#include "database/drawing/guards.h"
#include "database/drawing/system_variables.h"
#include "database/drawing/variable_access.h"
#include "database/ids/handle_table.h"
#include "database/layouts/layout.h"
#include "database/layouts/viewport_record.h"
#include "database/objects/dictionary.h"
#include "database/objects/entity.h"
#include "database/objects/group.h"
#include "database/objects/kept_object.h"
#include "database/runtime/globals.h"
#include "database/tables/block_record.h"
#include "database/tables/dimension_style.h"
#include "database/tables/layer_record.h"
#include "database/tables/linetype_record.h"
#include "database/tables/registered_application.h"
#include "database/tables/text_style_record.h"
#include "foundation/scoped.h"

namespace {

// All drawings that exist, by their birth numbers. Never destroyed: scripts ask until the process ends.
std::unordered_map<uint64_t, KyDbDatabase*>& livingDrawings() {
  // The static is only a reference, so no destructor of the map runs at exit. The map is made at
  // the first call, however early that comes.
  static auto& drawings = *new std::unordered_map<uint64_t, KyDbDatabase*>;
  return drawings;
}

// Starts at 1 and doesn't repeat within a process. An address can be used again after a drawing is
// deleted, so a kept number tells two drawings apart where a kept pointer could not.
uint64_t nextBirthNumber() {
  static uint64_t last = 0;
  return ++last;
}

// The first call gives 2, and after 0x7FFF'FFF8 comes 1. Zero is never given out: `ClearOpt` sets
// `index_` to it while a drawing has no contents.
int32_t nextIndex() {
  constexpr int32_t kLast = 0x7FFF'FFF8;
  static int32_t last = 1;
  last = last < kLast ? last + 1 : 1;
  return last;
}

}  // namespace

// `InitOpt` runs in the body, not in the constructor of `KyDbDatabaseImp`, because `data_` must be
// set by then: the default objects reach the parts through the drawing.
KyDbDatabase::KyDbDatabase() : data_(std::make_unique<KyDbDatabaseImp>(this)) { data_->InitOpt(); }
// The parts go while `data_` is still set, because objects ask the drawing for its parts when they are
// deleted.
KyDbDatabase::~KyDbDatabase() { data_->ClearOpt(); }

void KyDbDatabase::ReInit() { data_->ReInit(); }

// Without a `list` the object goes to the drawing's own one. The null at the end means that no
// handle is asked for, so the one that the object already carries is proposed.
Kyad::ErrorStatus KyDbDatabase::addKyDbObject(KyDbObjectId& id, KyDbObject* object, QvIdList* list) {
  return data_->addKyDbObject(id, object, list, nullptr);
}

Kyad::ErrorStatus KyDbDatabase::addKyDbObject(KyDbObject* object, QvIdList* list) {
  return data_->addKyDbObject(object, list, nullptr);
}

Kyad::ErrorStatus KyDbDatabase::getAcDbObjectId(KyDbObjectId& id, bool createIfNotFound,
                                                const KyDbHandle& handle, uint32_t xrefId) const {
  return data_->getAcDbObjectId(id, createIfNotFound, handle, xrefId);
}

void KyDbDatabase::addReactor(KyDbDatabaseReactor* reactor) { data_->addReactor(reactor); }
void KyDbDatabase::removeReactor(KyDbDatabaseReactor* reactor) { data_->removeReactor(reactor); }
KyApDocument* KyDbDatabase::GetDocument() const { return data_->GetDocument(); }
int32_t KyDbDatabase::getIdIndex() const { return data_->getIdIndex(); }
bool KyDbDatabase::isModifyed() const { return data_->IsModifyed(); }
void KyDbDatabase::setModifyed(bool modified) { data_->SetModifyed(modified); }
QvUndo* KyDbDatabase::undoController() const { return data_->UndoController(); }
KyDbExternalReferencesDatabaseManager* KyDbDatabase::getKyDbExternalReferencesDatabaseManager() const {
  return data_->getKyDbExternalReferencesDatabaseManager();
}
bool KyDbDatabase::isHaveTzEntity() const { return data_->isHaveTzEntity(); }
void KyDbDatabase::initCreateBackgroundObject(std::function<KyDbEntity*()> create) {
  data_->initCreateBackgroundObject(std::move(create));
}
bool KyDbDatabase::freeJsObject() { return data_->freeJsObject(); }

// Each entry of `KY_FIXED_IDS` becomes a public getter here. `field` goes unused, since the getter
// of the same name in `data_` is asked instead.
#define KY_FIXED_ID(getter, field) \
  KyDbObjectId KyDbDatabase::getter() const { return data_->getter(); }
KY_FIXED_IDS(KY_FIXED_ID)
#undef KY_FIXED_ID
KyDbObjectId KyDbDatabase::zeroLayerId() const { return data_->zeroLayerId(); }
KyDbObjectId KyDbDatabase::currentLayoutId() const { return data_->SysVar()->GetCurLayoutId(); }
KyDbObjectId KyDbDatabase::getCurrentViewportId() const { return data_->SysVar()->GetCurViewportId(false); }

// The current space isn't stored by itself but follows from the current layout. The id is null
// when that leads to no layout.
KyDbObjectId KyDbDatabase::currentSpaceId() const {
  const auto* layout = peekAs<KyDbLayout>(currentLayoutId());
  return layout ? layout->getBlockTableRecordId() : KyDbObjectId();
}

bool KyDbDatabase::isCurrentModelSpace() const { return currentSpaceId() == modelSpace(); }

// Asks the layouts themselves instead of looking up a name in the dictionary. The first one that
// answers yes ends the search; without one, or without the dictionary, the id is null.
KyDbObjectId KyDbDatabase::modelSpaceLayoutId() const {
  const auto* layouts = peekAs<KyDbDictionary>(layoutDictionaryId());
  if (!layouts) return {};
  for (KyDbDictionaryIterator entry(*layouts); !entry.done(); entry.next()) {
    const auto* layout = peekAs<KyDbLayout>(entry.objectId());
    if (layout && layout->IsModelSpace()) return entry.objectId();
  }
  return {};
}

// Defines getBlockTable, getLayerTable, getLinetypeTable, getTextStyleTable, getDimStyleTable,
// getViewportTable and getRegAppTable; getNamedObjectsDictionary, getGroupDictionary, getLayoutDictionary and
// getMLStyleDictionary.
#define KY_OPENER(name, Class, field)                                                  \
  Kyad::ErrorStatus KyDbDatabase::name(Class*& object, KyDb::OpenMode mode) const {    \
    return data_->name(object, mode);                                                  \
  }                                                                                    \
  Kyad::ErrorStatus KyDbDatabaseImp::name(Class*& object, KyDb::OpenMode mode) const { \
    object = nullptr;                                                                  \
    return openAs(object, ids_.field, mode);                                           \
  }
// Makes two ways to open one table. For `Layer` these are `getSymbolTable`, an overload chosen by
// a `KyDbLayerTable*` argument, and `getLayerTable`, which gives the same table as a
// `KyDbSymbolTable*`.
#define KY_TABLE_OPENERS(Name, field)                 \
  KY_OPENER(getSymbolTable, KyDb##Name##Table, field) \
  KY_OPENER(get##Name##Table, KyDbSymbolTable, field)
#define KY_DICTIONARY_OPENER(Name, field) KY_OPENER(get##Name##Dictionary, KyDbDictionary, field)
KY_SYMBOL_TABLES(KY_TABLE_OPENERS)
KY_DICTIONARIES(KY_DICTIONARY_OPENER)
#undef KY_DICTIONARY_OPENER
#undef KY_TABLE_OPENERS
#undef KY_OPENER

Kyad::ErrorStatus KyDbDatabase::setClayer(KyDbObjectId layer) {
  // A null layer is refused and the current one stays, because `giveCurrentSettings` passes the
  // current layer on to new entities that have none.
  if (layer.isNull()) return Kyad::eInvalidInput;
  data_->SysVar()->SetCurLayerId(layer);
  return Kyad::eOk;
}

KyDbObjectId KyDbDatabase::clayer() const { return data_->SysVar()->GetCurLayerId(); }

// `Parameter` is separate from `Type` so that colours and points come in by reference but are
// returned by value. The setters answer `eOk` for every value.
#define KY_SETTING(Type, Parameter, getter, setter, Get, Set)          \
  Type KyDbDatabase::getter() const { return data_->SysVar()->Get(); } \
  Kyad::ErrorStatus KyDbDatabase::setter(Parameter value) {            \
    data_->SysVar()->Set(value);                                       \
    return Kyad::eOk;                                                  \
  }
KY_SETTING(KyDbObjectId, KyDbObjectId, celtype, setCeltype, GetCurLineTypeId, SetCurLineTypeId)
KY_SETTING(KyDbObjectId, KyDbObjectId, textstyle, setTextstyle, GetCurTextStyleId, SetCurTextStyleId)
KY_SETTING(KyCmColor, const KyCmColor&, cecolor, setCecolor, GetCurColor, SetCurColor)
KY_SETTING(KyDb::LineWeight, KyDb::LineWeight, celweight, setCelweight, GetLineWeight, SetLineWeight)
KY_SETTING(double, double, celtscale, setCeltscale, celtscale, setCeltscale)
KY_SETTING(double, double, ltscale, setLtscale, GetLTSCALE, SetLTSCALE)
KY_SETTING(KyGePoint3d, const KyGePoint3d&, insbase, setInsbase, GetINSBASE, SetINSBASE)
#undef KY_SETTING

KyDbObjectId KyDbDatabase::dimstyle() const {
  // Begins as a null id, which is the answer if `GetSysVar` doesn't fill it.
  KyDbObjectId style;
  data_->SysVar()->GetSysVar(QvDabebaseSystemVariable::kDIMSTYLE, style);
  return style;
}

Kyad::ErrorStatus KyDbDatabase::setDimstyle(KyDbObjectId style) {
  data_->SysVar()->SetSysVar(QvDabebaseSystemVariable::kDIMSTYLE, style);
  return Kyad::eOk;
}

int32_t KyDbDatabase::getCodePage() const { return data_->SysVar()->GetCodePage(); }
const KyGeMatrix3d* KyDbDatabase::getUcsMatrix() const { return data_->getUcsMatrix(); }
void KyDbDatabase::setUcsMatrix(const KyGeMatrix3d& matrix) { data_->setUcsMatrix(matrix); }

// `name` must be a string literal, since it is joined with "%d": `useri(3)` reads "USERI3".
// `Stored` is the type that the variable is read as, so `useri` reads 32 bits and narrows them to
// 16. A value that isn't filled in comes back as zero or an empty string. Setters go through
// `KrxDbgUtils::setSysVar` and pass on its status.
#define KY_USER_VARIABLE(Type, Stored, getter, setter, Parameter, name)                       \
  Type KyDbDatabase::getter(int number) const {                                               \
    Stored value{};                                                                           \
    data_->SysVar()->GetSysVar(QvStringA::format(name "%d", number), value);                  \
    return static_cast<Type>(value);                                                          \
  }                                                                                           \
  Kyad::ErrorStatus KyDbDatabase::setter(int number, Parameter value) {                       \
    return KrxDbgUtils::setSysVar(QvStringA::format(name "%d", number).c_str(), value, this); \
  }
KY_USER_VARIABLE(int16_t, int32_t, useri, setUseri, int16_t, "USERI")
KY_USER_VARIABLE(double, double, userr, setUserr, double, "USERR")
KY_USER_VARIABLE(QvStringA, QvStringA, users, setUsers, const char*, "USERS")
#undef KY_USER_VARIABLE

bool KyDbDatabase::getEntitiesInTheGroup(KyDbObjectId entity, std::set<KyDbObjectId>& ids,
                                         std::set<QvStringA>& names, bool onlySelectable) const {
  // `names` also tells which groups are done: one whose name is in there already isn't expanded
  // again, so several calls can share the sets. Groups aren't followed further. With A = {1, 2}
  // and B = {2, 3}, asking for 1 takes in A alone, though 2 is in B as well. The answer tells
  // whether `ids` holds anything at the end, including what the caller had put there.
  const auto* groups = peekAs<KyDbDictionary>(groupDictionaryId());
  if (!groups) return false;
  for (KyDbDictionaryIterator entry(*groups); !entry.done(); entry.next()) {
    const auto* group = peekAs<KyDbGroup>(entry.objectId());
    if (!group || (onlySelectable && !group->isSelectable()) || !group->has(entity)) continue;
    if (names.insert(group->name()).second) group->allEntityIds(ids);
  }
  return !ids.empty();
}

KyDbDatabaseImp::KyDbDatabaseImp(KyDbDatabase* database)
    : database_(*database),
      birthNumber_(nextBirthNumber()),
      recordUndo_(getArxData().recordUndoInNewDatabases) {
  // From here `living` finds the drawing, though it has no parts before `InitOpt`. It is found
  // until the destructor below, thus also while `ClearOpt` deletes its objects.
  livingDrawings()[birthNumber_] = database;
}

KyDbDatabaseImp::~KyDbDatabaseImp() { livingDrawings().erase(birthNumber_); }

KyDbDatabase* KyDbDatabaseImp::living(uint64_t birthNumber) {
  const auto found = livingDrawings().find(birthNumber);
  return found != livingDrawings().end() ? found->second : nullptr;
}

void KyDbDatabaseImp::InitOpt() {
  try {
    build();
  } catch (...) {
    // `ClearOpt` takes away the parts that are there already, while they can still ask for each other.
    ClearOpt();
    // When this leaves the constructor of `KyDbDatabase`, the destructor of that class doesn't
    // run, so nothing else would call `ClearOpt`.
    throw;
  }
}

void KyDbDatabaseImp::build() {
  const QvInteriorAssert interior;
  const Scoped building(building_, true);
  // After a `ReInit` the old ids would lead to records that are gone.
  ids_ = {};
  variables_ = std::make_unique<QvDabebaseSystemVariable>(database_);
  objects_ = std::make_unique<QvIdList>(records_);
  handles_ = std::make_unique<KyDbHandleTable>();
  recorder_ = coreSeams().makeRecorder(database_, recordUndo_);
  share_ = coreSeams().makeShare(database_);
  index_ = nextIndex();
  ++initialisations_;
  {
    const QvNoRecording unrecorded(&database_);
    const CDisableCloseOption unannounced;
    // The drawing is an object in its own list, and the first one there. Its id must be known
    // before the defaults are made, because `addKyDbObject` makes it the owner of objects that
    // have none.
    if (objects_->add(&database_, nullptr) != Kyad::eOk) throw std::bad_alloc();
    ids_.self = database_.objectId();
    // The drawing owns the list through `data_`, not the other way round, so its record is flagged
    // as not owned.
    ids_.self.record()->set(QvIdRecord::kNotOwned, true);
    database_.close();
    BulidDefaultDatabase();
    BulidDefaultDrawing();
    // The defaults are the starting point, not an edit that could be undone, so whatever reached
    // the recorder or the share in spite of the guards goes too.
    recorder_->Clear();
    recorder_->restartTransactions();
    share_->clear();
  }
  modified_ = false;
  ClearDirtyState();
}

// The order matters. Displays hold pointers to objects, so they go first. Objects ask the drawing for its
// other parts when they are deleted. Undo holds records of deleted objects, so the records go last.
void KyDbDatabaseImp::ClearOpt() {
  QvKeptObject::drawingEnds();
  // The window is only emptied and lives on through a `ReInit`, whereas the parts that are reset
  // below are made anew by `build`.
  if (window_) window_->clear();
  waitingForDisplay_.clear(false);
  // `reset` sets the pointer to null before it deletes the list. Objects that go with it still
  // find the handles, the variables and the recorder, but no longer the list.
  objects_.reset();
  handles_.reset();
  variables_.reset();
  index_ = 0;
  recorder_.reset();
  share_.reset();
  ClearObjectModifiedData();
  boxSources_.allChanged();
  viewports_.clear();
  records_.clear();
}

// The drawing keeps its address, birth number and undo setting, while its contents and `index_`
// are new.
void KyDbDatabaseImp::ReInit() {
  ClearOpt();
  InitOpt();
  FireReInit();
  // `build` has done this already, but those told by `FireReInit` may have changed the drawing
  // since.
  ClearDirtyState();
  SetModifyed(false);
}

Kyad::ErrorStatus KyDbDatabaseImp::addKyDbObject(KyDbObjectId& id, KyDbObject* object, QvIdList* list,
                                                 KyDbHandle* handle) {
  if (!object || !object->isNewObject()) return Kyad::eInvalidInput;
  KyDbEntity* entity = KyDbEntity::cast(object);
  if (entity && getArxData().defaultsOnAdd) giveCurrentSettings(*entity);

  KyDbObjectImp& imp = *object->imp();
  const KyDbObjectId owner = imp.ownerId();
  if (owner.isNull()) imp.setOwner(ids_.self);
  imp.SetDatabase(&database_);
  // A handle from the caller goes before the object's own. `addObjectProc_` gets its address
  // before the list sees it.
  KyDbHandle wanted = handle ? *handle : imp.handle();
  if (addObjectProc_) addObjectProc_(object, &wanted);
  const Kyad::ErrorStatus status = (list ? *list : *objects_).add(object, handles_.get(), wanted);
  if (status != Kyad::eOk) {
    // Takes back the owner and the drawing set above. Settings that the entity was given stay, and
    // the caller's `id` is untouched.
    imp.setOwner(owner);
    imp.SetDatabase(nullptr);
    return status;
  }
  id = object->objectId();
  // Reports the handle that the object really has now, which needn't be the one asked for.
  if (handle) *handle = imp.handle();
  if (entity) entity->joinedDrawing();
  static QvLaterClass customEntity("KyDbCustomEntity");
  if (entity && customEntity.includes(*entity)) hasCustomEntity_ = true;
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbDatabaseImp::getAcDbObjectId(KyDbObjectId& id, bool, const KyDbHandle& handle,
                                                   uint32_t) const {
  id = handles_->findObjectId(handle);
  return id.isNull() ? Kyad::eNotInList : Kyad::eOk;
}

KyDbObjectId KyDbDatabaseImp::zeroLayerId() const { return variables_->GetZeroLayerId(); }

const KyGeMatrix3d* KyDbDatabaseImp::getUcsMatrix() const {
  // There are no variables between `ClearOpt` and the next `build`. The identity serves until
  // then, and setting a matrix does nothing.
  return variables_ ? variables_->getUcsMatrix() : &KyGeMatrix3d::kIdentity;
}
void KyDbDatabaseImp::setUcsMatrix(const KyGeMatrix3d& matrix) {
  if (variables_) variables_->setUcsMatrix(matrix);
}

// What is measured by all blocks has noted their table.
void KyDbDatabaseImp::noteEdit(KyDbObjectId changed) {
  const KyDbObject* object = changed.peek();
  // Only the direct owner counts. A part of an entity in model space has that entity as its owner,
  // so it counts as a block edit, as does an id that leads to no object.
  const bool isInModelSpace = object && object->ownerId() == ids_.modelSpace;
  ++(isInModelSpace ? modelSpaceEdits_ : blockEdits_);
  boxSources_.changed(changed);
  // Edits in model space leave the table alone, so that drawing there doesn't outdate what was
  // measured by all blocks.
  if (!isInModelSpace) boxSources_.changed(ids_.blockTable);
}

KyDbHandle KyDbDatabaseImp::AllocHandle() { return handles_->allocHandle(); }
void KyDbDatabaseImp::EraseHandle(const KyDbHandle& handle) {
  if (handles_) handles_->eraseHandle(handle);
}
void KyDbDatabaseImp::GetCurrentMaxHandle(uint64_t& handle) const {
  handle = handles_->getCurrentMaxHandle();
}
void KyDbDatabaseImp::SetCurrentMaxHandle(uint64_t handle) { handles_->setCurrentMaxHandle(handle); }

// Fills in only what the entity leaves open; what was set before it was added stays.
void KyDbDatabaseImp::giveCurrentSettings(KyDbEntity& entity) const {
  static QvLaterClass curve("KyDbCurve"), dimension("KyDbDimension");
  if (entity.layerId().isNull()) entity.setLayer(variables_->GetCurLayerId());
  const KyDbObjectId linetype = variables_->GetCurLineTypeId();
  // An entity that isn't a curve keeps its null linetype, and so does a curve while the current
  // linetype is the continuous one.
  if (entity.linetypeId().isNull() && linetype != ids_.continuousLinetype && curve.includes(entity)) {
    entity.setLinetype(linetype);
  }
  // A dimension keeps no text style, and setting one would make it draw its block anew.
  if (entity.textStyle().isNull() && !dimension.includes(entity))
    entity.setTextStyle(variables_->GetCurTextStyleId());
  if (entity.color().colorMethod() == KyCmColor::kNotSet) entity.setColor(variables_->GetCurColor());
  // The default weight counts as not set, so an entity that has it takes the current weight.
  if (entity.lineWeight() == KyDb::kDefaultWeight) entity.setLineWeight(variables_->GetLineWeight());
}
