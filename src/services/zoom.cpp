/*
 * Turns zoom requests for a document into calls on the view data of its display. Showing a window,
 * the extents or a new center ends in `ZoomWImp`, while offset and scale go to the view data
 * directly. Each zoom looks its display up anew, unless it is handed one, and answers false
 * without it. `GetKyDbDatabaseBound` supplies the box for `ZoomE`. The remaining functions pass on
 * a view position, flags, or word to the renderers that their objects are outdated.
 */
#include "services/zoom.h"

#include <cmath>

#include "database/tables/block_record.h"
#include "view/document.h"
#include "view/regeneration.h"
#include "view/rendering/renderer_objects.h"

namespace {

// Null both when there is no document and when its layout has no display, so callers need just one
// test.
QvDisplayHandle* displayOf(const KyApDocument* application) {
  QvDocArx* document = documentOrActive(application);
  return document ? displayToZoom(*document) : nullptr;
}

// Widens a range that is almost a single point, which couldn't be shown.
void widen(double& min, double& max) {
  constexpr double kLeast = 1e-4;
  // A range from 5 to 5 becomes 4.9999 to 5.0001. `ZoomE` applies this to each axis by itself, so
  // a flat drawing gets a little depth and keeps its width and height.
  if (std::abs(max - min) > kLeast) return;
  min -= kLeast;
  max += kLeast;
}

}  // namespace

bool Qv::ZoomW(const KyGePoint3d& corner, const KyGePoint3d& opposite, KyApDocument* document,
               bool* changed) {
  return ZoomW(corner.x, corner.y, corner.z, opposite.x, opposite.y, opposite.z, document, changed);
}

bool Qv::ZoomW(double x1, double y1, double z1, double x2, double y2, double z2, KyApDocument* document,
               bool* changed, bool) {
  bool ignored = false;
  // `ZoomWImp` needs a reference, so `ignored` takes the result when the caller passed no pointer.
  return ZoomWImp(x1, y1, z1, x2, y2, z2, displayOf(document), changed ? *changed : ignored);
}

bool Qv::ZoomWImp(double x1, double y1, double z1, double x2, double y2, double z2, QvDisplayHandle* display,
                  bool& changed, bool, bool) {
  // Reset before the display is tested, so the caller gets no stale value when there is none.
  changed = false;
  return display && display->viewData.ZoomW({x1, y1, z1}, {x2, y2, z2}, changed);
}

bool Qv::ZoomE(KyApDocument* application, bool& changed, bool, bool) {
  QvDocArx* document = documentOrActive(application);
  // The empty id stands for the current space of the database. Without a document the display is
  // null too, and `ZoomWImp` would answer false even if a box were found.
  return ZoomE(displayOf(application), {}, changed, document ? document->DataBase() : nullptr);
}

bool Qv::ZoomE(KyApDocument* document, bool, bool) {
  bool changed = false;
  // All four arguments are needed to reach the overload with `changed`. With fewer, the call would
  // choose this function again and never end.
  return ZoomE(document, changed, true, true);
}

bool Qv::ZoomE(QvDisplayHandle* display, KyDbObjectId space, bool& changed, const KyDbDatabase* database,
               bool, bool) {
  // Must happen here as well, because a block without a box returns before `ZoomWImp` is reached.
  changed = false;
  const std::optional<KyDbExtents> all = GetKyDbDatabaseBound(database, space);
  if (!all) return false;
  KyGePoint3d min = all->minPoint(), max = all->maxPoint();
  for (int axis = 0; axis < 3; ++axis) widen(min[axis], max[axis]);
  return ZoomWImp(min.x, min.y, min.z, max.x, max.y, max.z, display, changed);
}

bool Qv::ZoomCenter(double x, double y, KyApDocument* document) {
  const QvDisplayHandle* display = displayOf(document);
  if (!display) return false;
  const QvViewData& view = display->viewData;
  // Half the size of the view in drawing units, so the window built around the point keeps the
  // present scale. A view 200 units wide, centered at x = 50, spans -50 to 150.
  const double dx = view.VlongToDlong(view.GetVxlong()) / 2, dy = view.VlongToDlong(view.GetVylong()) / 2;
  return ZoomW(x - dx, y - dy, 0, x + dx, y + dy, 0, document);
}

bool Qv::ZoomOffset(double dx, double dy, KyApDocument* document) {
  QvDisplayHandle* display = displayOf(document);
  return display && display->viewData.ZoomOffset(dx, dy);
}

bool Qv::ZoomScale(double x, double y, double factor, KyApDocument* document, bool*, bool) {
  constexpr double kSmallest = 1e-5;
  QvDisplayHandle* display = displayOf(document);
  // The lower bound also turns away zero, negative factors and NaN, which fails every such
  // comparison.
  return display && factor >= kSmallest && display->viewData.ZoomScale(x, y, factor);
}

bool Qv::ZoomScale(double factor, KyApDocument* document, bool*, bool) {
  const QvDisplayHandle* display = displayOf(document);
  return display &&
         ZoomScale(display->viewData.GetVxlong() / 2, display->viewData.GetVylong() / 2, factor, document);
}

bool Qv::setViewPosition(int32_t x, int32_t y, int32_t width, int32_t height, KyApDocument* application) {
  QvDocArx* document = documentOrActive(application);
  // The view takes the size first and the place second, the reverse of the order here.
  if (document) document->GetView()->SetViewPosition(width, height, x, y);
  return document;
}

std::optional<KyDbExtents> Qv::GetKyDbDatabaseBound(const KyDbDatabase* database, KyDbObjectId block,
                                                    bool useCache) {
  // A given block wins; the database matters only when the id is null.
  if (block.isNull() && database) block = database->currentSpaceId();
  KyDbExtents box;
  const auto* record = peekAs<KyDbBlockTableRecord>(block);
  if (!record || record->getGeomExtents(box, useCache) != Kyad::eOk) return std::nullopt;
  return box;
}

bool Qv::GetKyDbDatabaseBound(const KyDbDatabase* database, double& minX, double& minY, double& minZ,
                              double& maxX, double& maxY, double& maxZ, KyDbObjectId block, bool useCache) {
  const std::optional<KyDbExtents> box = GetKyDbDatabaseBound(database, block, useCache);
  // Without a box both corners are default points, which yields the promised zeros. Only the
  // answer tells these from a real box at the origin.
  const KyGePoint3d min = box ? box->minPoint() : KyGePoint3d(), max = box ? box->maxPoint() : KyGePoint3d();
  minX = min.x, minY = min.y, minZ = min.z;
  maxX = max.x, maxY = max.y, maxZ = max.z;
  return box.has_value();
}

void Qv::SeValidGeomExtent(const KyDbObjectId& id, bool isValid) {
  // The flag lives in the record of the id, so the object itself isn't opened; an invalid id is
  // ignored.
  if (id.isValid()) id.record()->set(QvIdRecord::kValidExtents, isValid);
}

void Qv::SetMainDatabase(KyDbDatabase* database, bool isMain) {
  if (database) database->GetInteriorData()->SetMainDatabase(isMain);
}

void Qv::clearRenderer(QvDocArx* document) {
  if (!document) document = ActiveArxDoc();
  // With no active document nothing may be passed on, since null would clear the whole engine.
  if (document) invalidVboVaoEbo(document);
}

void Qv::invalidVboVaoEbo(QvDocArx* document) {
  rendererObjectRegistry().ReleaseSlot(RendererObject::kRendererCleared, document);
}
