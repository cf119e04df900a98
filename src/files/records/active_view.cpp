/*
 * Carries the view of a drawing between the "*Active" record and the viewport in use. Saving goes
 * from viewport to record, reading from record to viewport. Both directions end in `copyView`,
 * which gets the centre as an argument because each side derives it in its own way. The target is
 * opened for writing first, and without one nothing is copied.
 */
#include "files/records/active_view.h"

#include <optional>

#include "database/layouts/layout.h"
#include "foundation/tolerance.h"
#include "services/zoom.h"
#include "view/layout_viewport.h"
#include "view/viewport_record_camera.h"

namespace {

using Camera = Qv3d::KyDbViewportRecordCamera;

// A width or height for a view, which must not be 0.
double sizeOf(double length) {
  // A drawing that is one horizontal line has the height 0, for example, and its view gets 0.001
  // instead.
  constexpr double kLeast = 0.001;
  return QvT::IsZero(length, kLeast) ? kLeast : length;
}

void copyView(const KyDbViewportTableRecord& from, const KyGePoint2d& center, KyDbViewportTableRecord& to) {
  to.setWidth(sizeOf(from.width()));
  to.setHeight(sizeOf(from.height()));
  to.setCenterPoint(center);
  to.setViewTwist(from.viewTwist());
  to.setViewDirection(from.viewDirection());
  to.setElevation(from.elevation());
  to.setTarget(from.target());
}

}  // namespace

KyDbObjectId activeViewRecord(const KyDbDatabase& database) {
  KyDbObjectId id;
  const auto* views = peekAs<KyDbViewportTable>(database.viewportTableId());
  if (views) views->getAt("*Active", id);
  return id;
}

void syncActiveView(KyDbDatabase& database) {
  const QvIdListDirectWriteObject writable(activeViewRecord(database));
  auto* active = KyDbViewportTableRecord::cast(writable.GetObjectA());
  if (!active || Camera::is3DViewport(active)) return;
  KyDbObjectId shown = KyDbLayoutImp::GetActiveViewportId(database.modelSpaceLayoutId(), false);
  // The drawing's current viewport stands in when the layout of model space names none.
  if (shown.isNull()) shown = database.getCurrentViewportId();
  const auto* view = peekAs<KyDbViewportTableRecord>(shown);
  if (!view) return;
  const KyGePoint2d center = view->centerPoint();
  copyView(*view, Camera::calcCenterPoint(view, {center.x, center.y, 0}), *active);
}

void takeActiveView(KyDbDatabase& database) {
  const QvIdListDirectWriteObject writable(database.getCurrentViewportId());
  auto* shown = KyDbViewportTableRecord::cast(writable.GetObjectA());
  if (!shown) return;
  if (const auto* active = peekAs<KyDbViewportTableRecord>(activeViewRecord(database))) {
    // The camera turns the record's view into a target point, whose x and y become the centre.
    Camera camera;
    camera.setView(active);
    copyView(*active, {camera.target.x, camera.target.y}, *shown);
  } else if (const std::optional<KyDbExtents> all = Qv::GetKyDbDatabaseBound(&database)) {
    // The middle of the box becomes the centre: x from 10 to 30 gives the width 20 and the centre
    // 20. Without a box neither branch runs, and the viewport keeps its view.
    const KyGePoint3d min = all->minPoint(), max = all->maxPoint();
    shown->setWidth(sizeOf(max.x - min.x));
    shown->setHeight(sizeOf(max.y - min.y));
    shown->setCenterPoint({min.x + (max.x - min.x) / 2, min.y + (max.y - min.y) / 2});
  }
  // A script may read a file into the drawing that is displayed.
  if (const auto* component = KyDbLayoutImp::GetViewprotComponent(database.currentLayoutId(), false))
    showSavedView(*component);
}
