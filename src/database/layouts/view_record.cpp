/*
 * Keeps the values of a view, a short history of earlier views, and the wish to show the view when
 * its record closes. The first change after an open reaches openedForModify, which puts the
 * present view into the history through PushData. On close, objectClose either hands the view to
 * the window through UpDisplay or drops the wish. PrvView runs the other way: it pops a view,
 * writes it back through the setters and asks for it to be shown.
 */
#include "database/layouts/view_record.h"

#include <utility>

#include "database/layouts/layout.h"
#include "foundation/scoped.h"

namespace {

// Gives changeable data without an open for write, so callers that assign to it bypass the
// record's notifications.
KyDbAbstractViewTableRecordImp* peekView(KyDbObjectId id) {
  const auto* record = peekAs<KyDbAbstractViewTableRecord>(id);
  return record ? record->getAbstractViewTableRecordImp() : nullptr;
}

}  // namespace

void KyDbAbstractViewTableRecordImp::fields(QvFields& f) {
// The order of KY_VIEW_VALUES is the order in the file, and the coordinate system and elevation
// follow it. The flags, the layout id and the history aren't filed.
#define KY_VIEW_VALUE(Type, Kind, getter, setter, first) f.Kind(getter##_);
  KY_VIEW_VALUES(KY_VIEW_VALUE)
#undef KY_VIEW_VALUE
  f.Point3d(ucsOrigin_);
  f.Vector3d(ucsXAxis_);
  f.Vector3d(ucsYAxis_);
  f.Real(elevation_);
}

Kyad::ErrorStatus KyDbAbstractViewTableRecordImp::getUcs(KyGePoint3d& origin, KyGeVector3d& xAxis,
                                                         KyGeVector3d& yAxis) const {
  origin = ucsOrigin_;
  xAxis = ucsXAxis_;
  yAxis = ucsYAxis_;
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbAbstractViewTableRecordImp::setUcs(const KyGePoint3d& origin, const KyGeVector3d& xAxis,
                                                         const KyGeVector3d& yAxis) {
  ucsOrigin_ = origin;
  ucsXAxis_ = xAxis;
  ucsYAxis_ = yAxis;
  return Kyad::eOk;
}

void KyDbAbstractViewTableRecordImp::SetLayoutViewport(const QvLayoutViewportComponent* component) {
  // Keeping the id instead of the pointer lets the layout replace its component without leaving a
  // dangling pointer here.
  layout = component ? component->GeLayoutId() : KyDbObjectId();
}

void* KyDbAbstractViewTableRecordImp::GetDisplayHandle() const {
  // Passes false, so merely asking for the display never builds a component.
  const QvLayoutViewportComponent* component = KyDbLayoutImp::GetViewprotComponent(layout, false);
  return component ? component->DisplayHandle() : nullptr;
}

Kyad::ErrorStatus KyDbAbstractViewTableRecordImp::UpDisplay() {
  // The wish is cleared before any other test, so it is used up even when nothing can be shown,
  // and a later close doesn't repeat it.
  if (!std::exchange(isUpDisplay, false) || !database()) return Kyad::eUnsupported;
  if (checksCurrentViewport && objectId() != database()->getCurrentViewportId()) return Kyad::eUnsupported;
  DrawingWindow* window = database()->GetInteriorData()->window();
  if (!window || !GetDisplayHandle()) return Kyad::eUnsupported;
  return window->showView(static_cast<const KyDbAbstractViewTableRecord&>(*object()));
}

bool KyDbAbstractViewTableRecordImp::PushData(PrvDisplayDataType type, bool force) {
  constexpr size_t kMostViews = 11;
  if (!recordsPreviousViews) return false;
  if (previousViews_.size() == kMostViews) previousViews_.erase(previousViews_.begin());
  // If the last entry is kRecordChanged, another kRecordChanged adds nothing, but with `force` it
  // does.
  if (!force && !previousViews_.empty() && previousViews_.back().type == type) return false;
  // Height comes before width, as PreviousView declares them. Both are doubles, so a swap would
  // compile unnoticed.
  previousViews_.push_back({centerPoint_, height_, width_, viewTwist_, type});
  return true;
}

bool KyDbAbstractViewTableRecordImp::PopData(KyGePoint2d& center, double& width, double& height,
                                             double& twist) {
  if (previousViews_.empty()) return false;
  const PreviousView& view = previousViews_.back();
  center = view.center;
  width = view.width;
  height = view.height;
  twist = view.twist;
  previousViews_.pop_back();
  return true;
}

bool KyDbAbstractViewTableRecordImp::BeginSavePrvData(PrvDisplayDataType type, bool force) {
  if (!recordsPreviousViews || isSavePrvDataing) return false;
  // A second begin before the end is turned away above and adds no view. The flag isn't a count:
  // one EndSavePrvData ends it all.
  isSavePrvDataing = true;
  return PushData(type, force);
}

void KyDbAbstractViewTableRecordImp::PrvView(KyDbObjectId id) {
  KyDbAbstractViewTableRecordImp* view = peekView(id);
  KyGePoint2d center;
  double width, height, twist;
  if (!view || !view->PopData(center, width, height, twist)) return;

  // Without this, the setters would push the view being left, and going back twice would return to
  // the start. It is declared before `record` and so outlives it, covering the close as well.
  const Scoped restoring(view->isSavePrvDataing, true);
  const KyDbObjectPointer<KyDbAbstractViewTableRecord> record(id, KyDb::kForWrite);
  if (!record) return;
  record->setCenterPoint(center);
  record->setWidth(width);
  record->setHeight(height);
  record->setViewTwist(twist);
  record->setIsUpDisplay(true);
}

void KyDbAbstractViewTableRecordImp::RecordPrvViweData(KyDbObjectId id, bool on) {
  // Switching off only stops new entries; those already there can still be popped.
  if (KyDbAbstractViewTableRecordImp* view = peekView(id)) view->recordsPreviousViews = on;
}

void KyDbAbstractViewTableRecordImp::SetData(KyDbObjectId id, double width, double height,
                                             const KyGePoint2d& center, const double* twist) {
  KyDbAbstractViewTableRecordImp* view = peekView(id);
  if (!view) return;
  // Assigned directly, not through the record's setters, so no previous view is left behind.
  view->width_ = width;
  view->height_ = height;
  view->centerPoint_ = center;
  // A null twist keeps the present one.
  if (twist) view->viewTwist_ = *twist;
}

KyDbAbstractViewTableRecord::KyDbAbstractViewTableRecord()
    : KyDbAbstractViewTableRecord(std::make_unique<KyDbAbstractViewTableRecordImp>()) {}
KyDbAbstractViewTableRecord::KyDbAbstractViewTableRecord(std::unique_ptr<KyDbAbstractViewTableRecordImp> imp)
    : KyDbSymbolTableRecord(std::move(imp)) {}

Kyad::ErrorStatus KyDbAbstractViewTableRecord::getUcs(KyGePoint3d& origin, KyGeVector3d& xAxis,
                                                      KyGeVector3d& yAxis) const {
  return getAbstractViewTableRecordImp()->getUcs(origin, xAxis, yAxis);
}

Kyad::ErrorStatus KyDbAbstractViewTableRecord::setUcs(const KyGePoint3d& origin, const KyGeVector3d& xAxis,
                                                      const KyGeVector3d& yAxis) {
  // Must come before the change, since the implementation's setUcs assigns without a check.
  assertWriteEnabled();
  return getAbstractViewTableRecordImp()->setUcs(origin, xAxis, yAxis);
}

void KyDbAbstractViewTableRecord::openedForModify(const KyDbObject*) {
  KyDbAbstractViewTableRecordImp& view = *getAbstractViewTableRecordImp();
  // Forced, because successive edits all have the same type and would otherwise leave just one
  // entry.
  if (!view.isSavePrvDataing) view.PushData(KyDbAbstractViewTableRecordImp::kRecordChanged, true);
}

void KyDbAbstractViewTableRecord::OnObjectAttributeModiftEvent(uint32_t) {
  // The flags in the id record keep further changes during the same open from adding more entries.
  if (!objectId().record()->has(QvIdRecord::kNew | QvIdRecord::kModified)) openedForModify(this);
}

void KyDbAbstractViewTableRecord::objectClose(const KyDbObject* object) {
  if (object != this) return;
  KyDbAbstractViewTableRecordImp& view = *getAbstractViewTableRecordImp();
  if (database() && database()->GetInteriorData()->IsAutoUpdateGraphics()) {
    view.UpDisplay();
  } else {
    // Otherwise the wish would survive until a later close and show the view then.
    view.isUpDisplay = false;
  }
}
