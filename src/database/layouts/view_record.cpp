#include "database/layouts/view_record.h"

#include <utility>

#include "database/layouts/layout.h"

namespace {

KyDbAbstractViewTableRecordImp* peekView(KyDbObjectId id) {
  const auto* record = peekAs<KyDbAbstractViewTableRecord>(id);
  return record ? record->getAbstractViewTableRecordImp() : nullptr;
}

}  // namespace

void KyDbAbstractViewTableRecordImp::fields(QvFields& f) {
#define KY_VIEW_VALUE(Type, Kind, getter, setter, first) f.Kind(getter);
  KY_VIEW_VALUES(KY_VIEW_VALUE)
#undef KY_VIEW_VALUE
  f.Point3d(ucsOrigin);
  f.Vector3d(ucsXAxis);
  f.Vector3d(ucsYAxis);
  f.Real(elevation);
}

void KyDbAbstractViewTableRecordImp::SetLayoutViewport(const QvLayoutViewportComponent* component) {
  layout = component ? component->GeLayoutId() : KyDbObjectId();
}

void* KyDbAbstractViewTableRecordImp::GetDisplayHandle() const {
  const QvLayoutViewportComponent* component = KyDbLayoutImp::GetViewprotComponent(layout, false);
  return component ? component->DisplayHandle() : nullptr;
}

Kyad::ErrorStatus KyDbAbstractViewTableRecordImp::UpDisplay() {
  const bool isWanted = std::exchange(isUpDisplay, false);
  if (!isWanted || (checksCurrentViewport && objectId() != database()->getCurrentViewportId())) {
    return Kyad::eUnsupported;
  }
  DrawingWindow* window = database()->GetInteriorData()->window();
  if (!window || !GetDisplayHandle()) return Kyad::eUnsupported;
  return window->showView(static_cast<const KyDbAbstractViewTableRecord&>(*object()));
}

bool KyDbAbstractViewTableRecordImp::PushData(PrvDisplayDataType type, bool force) {
  constexpr size_t kMostViews = 11;
  if (!recordsPreviousViews) return false;
  if (!force && !previousViews_.empty() && previousViews_.back().type == type) return false;
  if (previousViews_.size() == kMostViews) previousViews_.erase(previousViews_.begin());
  previousViews_.push_back({centerPoint, height, width, viewTwist, type});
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
  isSavePrvDataing = true;
  return PushData(type, force);
}

void KyDbAbstractViewTableRecordImp::PrvView(KyDbObjectId id) {
  KyDbAbstractViewTableRecordImp* view = peekView(id);
  KyGePoint2d center;
  double width, height, twist;
  if (!view || !view->PopData(center, width, height, twist)) return;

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
  if (KyDbAbstractViewTableRecordImp* view = peekView(id)) view->recordsPreviousViews = on;
}

void KyDbAbstractViewTableRecordImp::SetData(KyDbObjectId id, double width, double height,
                                             const KyGePoint2d& center, const double* twist) {
  KyDbAbstractViewTableRecordImp* view = peekView(id);
  if (!view) return;
  view->width = width;
  view->height = height;
  view->centerPoint = center;
  if (twist) view->viewTwist = *twist;
}

KyDbAbstractViewTableRecord::KyDbAbstractViewTableRecord()
    : KyDbAbstractViewTableRecord(std::make_unique<KyDbAbstractViewTableRecordImp>()) {}
KyDbAbstractViewTableRecord::KyDbAbstractViewTableRecord(std::unique_ptr<KyDbAbstractViewTableRecordImp> imp)
    : KyDbSymbolTableRecord(std::move(imp)) {}

Kyad::ErrorStatus KyDbAbstractViewTableRecord::getUcs(KyGePoint3d& origin, KyGeVector3d& xAxis,
                                                      KyGeVector3d& yAxis) const {
  const KyDbAbstractViewTableRecordImp& view = *getAbstractViewTableRecordImp();
  origin = view.ucsOrigin;
  xAxis = view.ucsXAxis;
  yAxis = view.ucsYAxis;
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbAbstractViewTableRecord::setUcs(const KyGePoint3d& origin, const KyGeVector3d& xAxis,
                                                      const KyGeVector3d& yAxis) {
  assertWriteEnabled();
  KyDbAbstractViewTableRecordImp& view = *getAbstractViewTableRecordImp();
  view.ucsOrigin = origin;
  view.ucsXAxis = xAxis;
  view.ucsYAxis = yAxis;
  return Kyad::eOk;
}

// Before the first change since the record was opened, its view becomes the previous one.
void KyDbAbstractViewTableRecord::OnObjectAttributeModiftEvent(uint32_t) {
  KyDbAbstractViewTableRecordImp& view = *getAbstractViewTableRecordImp();
  if (view.isSavePrvDataing || objectId().record()->has(QvIdRecord::kNew | QvIdRecord::kModified)) return;
  view.PushData(KyDbAbstractViewTableRecordImp::kRecordChanged, true);
}

void KyDbAbstractViewTableRecord::objectClose(const KyDbObject*) {
  KyDbAbstractViewTableRecordImp& view = *getAbstractViewTableRecordImp();
  if (database() && database()->GetInteriorData()->IsAutoUpdateGraphics()) {
    view.UpDisplay();
  } else {
    view.isUpDisplay = false;
  }
}
