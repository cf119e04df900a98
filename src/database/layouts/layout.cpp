/*
 * Gives a layout its stored fields and its display, and switches a drawing from one layout to
 * another. The viewport component is made late: setCurrentLayoutId or a request for the active
 * viewport asks for it with `create`, and CreateDefOneViewport then adds a viewport record and
 * backgrounds to the drawing as run-time objects. The component belongs to the layout, while
 * others reach it through the layout's id, so a lookup by an id that is no layout ends in null.
 */
#include "database/layouts/layout.h"

#include "database/drawing/guards.h"
#include "database/drawing/system_variables.h"
#include "database/layouts/viewport_record.h"
#include "database/objects/dictionary.h"
#include "database/objects/entity.h"
#include "database/runtime/class_list.h"
#include "foundation/scoped.h"

namespace {

// Shared by all layouts: while one makes its component, a request to any other doesn't start a
// second build either. Such a request gets what the layout already has.
bool isBuilding = false;

// Adds an object to the drawing that is in no table and in no file. Null when that fails.
KyDbObjectId addRunTimeObject(KyDbDatabase& database, KyRxObject* object) {
  const KyDbObjectPointerBase<KyDbObject> held(static_cast<KyDbObject*>(object));
  KyDbObjectId id;
  if (!held || database.addKyDbObject(id, held.object()) != Kyad::eOk) return {};
  id.record()->set(QvIdRecord::kRunTime, true);
  return id;
}

// Makes a background by the name of its class, which belongs to a later room. Looking at a layout must not
// count as a change of the drawing, so nobody hears of this. The background gets layer "0", or the current
// layer would seem to be in use.
KyDbObjectId addBackground(KyDbDatabase& database, const char* className) {
  const KyRxClass* itsClass = Qv::ClassDictionaryAt(className);
  // The null id is handed on to makeLayoutViewport in place of the background.
  if (!itsClass) return {};
  const CDisableCloseOption unannounced;
  auto* background = static_cast<KyDbEntity*>(itsClass->create());
  background->entityImp()->setLayer(database.zeroLayerId());
  return addRunTimeObject(database, background);
}

}  // namespace

KyDbObjectId QvUndisplayedViewport::getBlockTableRecordId() const { return layout_.blockTableRecordId; }
KyDbObjectId QvUndisplayedViewport::GeLayoutId() const { return layout_.GeLayoutId(); }

void KyDbLayoutImp::fields(QvFields& f) {
  KyDbPlotSettingsImp::fields(f);
  const KyDb::FilerType type = f.filer().filerType();
  // Reading and writing share this one sequence, so a field that moves changes the file format.
  // For any other filer the plot settings are the end of it.
  if (type != KyDb::kFileFiler && type != KyDb::kUndoFiler) return;
  f.String(name);
  f.Int(tabOrder);
  f.OrZero<&QvFields::Boolean>(tabSelected);
  f.OrZero<&QvFields::Boolean>(annoAllVisible);
  f.Point2d(limMin);
  f.Point2d(limMax);
  f.Point3d(extMin);
  f.Point3d(extMax);
  f.Point3d(insBase);
  f.OrZero<&QvFields::Boolean>(limCheck);
  f.OrZero<&QvFields::Boolean>(psLtScale);
  // A file filer ends with psLtScale, so this id must stay last and conditional, or files would
  // get an extra value.
  if (type == KyDb::kUndoFiler) f.SoftPointerId(blockTableRecordId);
}

QvLayoutViewportComponent* KyDbLayoutImp::GetViewprotComponent(bool create) {
  if (create && !component_ && !isBuilding) CreateDefOneViewport();
  return component_.get();
}

QvLayoutViewportComponent* KyDbLayoutImp::GetViewprotComponent(KyDbObjectId id, bool create) {
  const KyDbLayout* layout = peekAs<KyDbLayout>(id);
  return layout ? layout->getLayoutImp()->GetViewprotComponent(create) : nullptr;
}

KyDbObjectId KyDbLayoutImp::GetActiveViewportId(KyDbObjectId id, bool create) {
  const QvLayoutViewportComponent* component = GetViewprotComponent(id, create);
  return component ? component->ActiveViewRecordId() : KyDbObjectId();
}

QvLayoutViewportComponent* KyDbLayoutImp::CreateDefOneViewport() {
  // The old component goes first. A nested request then finds null instead of a component that is
  // about to be replaced.
  component_.reset();
  if (!database()) return nullptr;
  // The calls below may ask for the current viewport. That must not make a second component.
  const Scoped building(isBuilding, true);
  const QvNoRecording unrecorded(database());
  // With automatic updates off, closing a view record drops its wish to be shown instead of
  // passing it to the window. The guards last until the return, so they cover the display handle
  // too.
  const CNoAutoUpdateGraphicsManager undisplayed(database());
  const CTempDisableKyDbAbstractViewTableRecordCloseEvent unannounced;

  auto* viewport = new KyDbViewportTableRecord;
  const KyDbObjectId viewportId = addRunTimeObject(*database(), viewport);
  if (viewportId.isNull()) return nullptr;
  const KyDbObjectId paper = addBackground(*database(), "KyDbLayoutBackground");
  const KyDbObjectId drawings = addBackground(*database(), "KyDbDwgBackground");
  component_ = coreSeams().makeLayoutViewport(*this, viewportId, paper, drawings);
  // The record keeps only the layout's id from this, and finds the component through it later.
  viewport->getViewportTableRecordImp()->SetLayoutViewport(component_.get());
  component_->CreateDisplayHandle();
  return component_.get();
}

KyDbLayout::KyDbLayout() : KyDbPlotSettings(std::make_unique<KyDbLayoutImp>()) {}

Kyad::ErrorStatus KyDbLayout::getLayoutName(QvStringA& name) const {
  name = getLayoutImp()->name;
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbLayout::addToLayoutDict(KyDbDatabase* database, KyDbObjectId blockTableRecordId) {
  // Only a layout that is in no drawing yet gets past this, so the block link of an existing one
  // can't be changed here.
  if (!isNewObject()) return Kyad::eAlreadyInDatabase;
  if (getLayoutImp()->name.empty()) return Kyad::eInvalidInput;
  setBlockTableRecordId(blockTableRecordId);
  // Stays null without a drawing, and the last line turns that into eInvalidInput.
  KyDbDictionary* opened = nullptr;
  if (database) database->getLayoutDictionary(opened, KyDb::kForWrite);
  const KyDbObjectPointerBase<KyDbDictionary> dictionary(opened);
  KyDbObjectId id;
  return dictionary ? dictionary->setAt(getLayoutImp()->name, this, id) : Kyad::eInvalidInput;
}

KyDbObjectId KyDbLayoutManager::currentLayoutId() const {
  return imp_.database ? imp_.database->currentLayoutId() : KyDbObjectId();
}

Kyad::ErrorStatus KyDbLayoutManager::setCurrentLayout(const QvStringA& name) {
  const KyDbDictionary* dictionary =
      imp_.database ? peekAs<KyDbDictionary>(imp_.database->layoutDictionaryId()) : nullptr;
  if (!dictionary) return Kyad::eUnsupported;
  KyDbObjectId layout;
  if (dictionary->getAt(name, layout) != Kyad::eOk) return Kyad::eInvalidInput;
  return setCurrentLayoutId(layout, true);
}

Kyad::ErrorStatus KyDbLayoutManager::setCurrentLayoutId(KyDbObjectId id, bool regen) {
  const KyDbLayout* layout = peekAs<KyDbLayout>(id);
  // The layout must belong to this very drawing: an id from another drawing is refused before
  // anything changes.
  if (!imp_.database || !layout || layout->isErased() || layout->database() != imp_.database) {
    return Kyad::eInvalidInput;
  }
  // Stored before the status is looked at, so that a drawing under construction can still be told
  // its current layout without any display being made.
  imp_.database->GetInteriorData()->SysVar()->SetCurLayoutId(id);
  if (imp_.database->GetInteriorData()->GetDatabaseStatus() != 0) return Kyad::eInvalidInput;

  QvLayoutViewportComponent* component = layout->getLayoutImp()->GetViewprotComponent(true);
  // From here on the switch has already happened, so having no component or no window still counts
  // as success.
  if (!component) return Kyad::eOk;
  // A component from an earlier call may have no display handle yet, so it is asked for again.
  component->CreateDisplayHandle();
  DrawingWindow* window = imp_.database->GetInteriorData()->window();
  return window && component->DisplayHandle() ? window->showLayout(id, regen) : Kyad::eOk;
}
