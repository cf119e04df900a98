/*
 * Answers selection and drawing queries on a display, and keeps the table that owns the displays.
 * Most queries turn a rectangle of the drawing into logic coordinates and pass it to the display's
 * index, which does the search. Queries given no display answer false or null. The table holds
 * displays in two places, under an id or unnamed, and `current_` merely points at one, so it must
 * be reset before that display goes.
 */
#include "display/displays/display.h"

#include "database/layouts/layout.h"
#include "database/objects/object_pointer.h"

namespace {

bool collect(const QvRect& rect, QvDisplay::Units& units, QvDisplay::Units& virtualUnits,
             QvDisplay::Units& staticObjects, SpaceData& index) {
  // `staticObjects` is replaced only when the rectangle reaches beyond the logic square. Otherwise
  // it keeps what the caller put in, so pass it in empty.
  if (!SpaceData::kLogicSquare.holds(rect)) staticObjects = index.GetStaticObjectList();
  return index.CollectDisplayUnits(rect.x0, rect.y0, rect.x1, rect.y1, units, virtualUnits);
}

}  // namespace

QvDisplayHandle* QvDisplay::InitDisplay(const QvViewSurface* view) {
  // The caller owns the result; the table puts it straight into a holder. Without a view the
  // display is 1000 by 1000 pixels with the default background.
  return new QvDisplayHandle(view ? *view : QvViewSurface{1000, 1000, getKernelData().defaultViewBackground});
}

bool QvDisplay::RemoveSpaceData(Unit* unit, QvDisplayHandle* display) {
  // Removes the whole chain that starts at this unit. A null unit is fine and still answers true,
  // but with a unit the display must not be null.
  if (unit) display->index.removeUnitChain(*unit);
  return true;
}

bool QvDisplay::SetEntityDisplayDataVirtualFalg(Unit* unit, bool isVirtual) {
  if (unit) SpaceData::setUnitChainVirtual(*unit, isVirtual);
  return true;
}

std::unique_ptr<SpaceDataForGet> QvDisplay::GetFastSelectData(double x0, double y0, double x1, double y1,
                                                              QvDisplayHandle* display, GetFlag kind,
                                                              bool useViewAngle, uint32_t kindFilter,
                                                              double angle) {
  if (!display) return nullptr;
  // The view's angle only fills in for a missing one: an angle other than zero, given by the
  // caller, wins even with `useViewAngle`.
  if (useViewAngle && QvT::IsZero(angle, 1e-10)) angle = display->viewData.GetViewAng();
  const QvRect r = display->viewData.rectInLogic({x0, y0, x1, y1});
  return display->index.GetFastSelectData(r.x0, r.y0, r.x1, r.y1, kind, angle, kindFilter);
}

std::unique_ptr<SpaceDataForGet> QvDisplay::GetSubEntityData(double x0, double y0, double x1, double y1,
                                                             QvDisplayHandle* display, GetFlag kind,
                                                             bool useViewAngle, uint32_t kindFilter) {
  if (!display) return nullptr;
  const QvRect r = display->viewData.rectInLogic({x0, y0, x1, y1});
  // The corners are cut to whole logic units towards zero, so 3.7 becomes 3 and -3.7 becomes -3.
  return display->index.GetSubEntityData(std::trunc(r.x0), std::trunc(r.y0), std::trunc(r.x1),
                                         std::trunc(r.y1), kind,
                                         useViewAngle ? display->viewData.GetViewAng() : 0, kindFilter);
}

std::unique_ptr<SpaceDataForGet> QvDisplay::GetFenceSelectData(std::span<const KyGePoint2d> fence,
                                                               QvDisplayHandle* display) {
  SpaceDataForGet found;
  // The fence goes to the index as it is, without the conversion that rectangles get here. Null
  // also means that nothing was hit, so a result always comes from a successful search.
  if (!display || !display->index.SelectAlongFence(fence, found.units)) return nullptr;
  // The result only points at the index, so it must not be used after the display is released.
  found.index = &display->index;
  return std::make_unique<SpaceDataForGet>(std::move(found));
}

bool QvDisplay::GetFastSelect(std::vector<KyDbObjectId>& ids, double x0, double y0, double x1, double y1,
                              QvDisplayHandle* display, GetFlag kind, bool useViewAngle) {
  if (const auto found = GetFastSelectData(x0, y0, x1, y1, display, kind, useViewAngle)) {
    for (const Unit* unit : found->units) ids.push_back(unit->entityId());
  }
  // Ids are appended and the answer covers the whole list, so pass an empty one to learn about
  // this search alone.
  return !ids.empty();
}

bool QvDisplay::GetFastSelectDataForFastExitWhenMessage(double x0, double y0, double x1, double y1,
                                                        QvDisplayHandle* display, GetFlag kind,
                                                        const SpaceData::ExitCheck& exit,
                                                        const SpaceData::HitCallback& hit, bool wholeEntity,
                                                        uint32_t kindFilter) {
  if (!display) return false;
  const QvRect r = display->viewData.rectInLogic({x0, y0, x1, y1});
  return display->index.GetFastSelectDataForFastExitWhenMessage(r.x0, r.y0, r.x1, r.y1, kind, exit, hit,
                                                                wholeEntity, kindFilter);
}

bool QvDisplay::GetDataFromPointForFastExitWhenMessage(double x, double y, QvDisplayHandle* display,
                                                       const SpaceData::ExitCheck& exit,
                                                       const SpaceData::HitCallback& hit, double tolerance,
                                                       bool wholeEntity, uint32_t kindFilter, GetFlag kind) {
  if (!display) return false;
  // This is half the side of a square around the point: a tolerance of 2 at (100, 50) searches
  // from (98, 48) to (102, 52). Without a positive tolerance it is the drawing length of 10 view
  // units, so it follows the zoom.
  const double half = tolerance > 0 ? tolerance : display->viewData.VlongToDlong(10);
  return GetFastSelectDataForFastExitWhenMessage(x - half, y - half, x + half, y + half, display, kind, exit,
                                                 hit, wholeEntity, kindFilter);
}

bool QvDisplay::GetFastSelectData_ForStaticObject(double x0, double y0, double x1, double y1,
                                                  QvDisplayHandle* display, const SpaceData::HitCallback& hit,
                                                  bool newStamp) {
  return display && display->index.SelectStaticObjectsInRect(display->viewData.rectInLogic({x0, y0, x1, y1}),
                                                             hit, newStamp);
}

bool QvDisplay::IsAllInRect(double x0, double y0, double x1, double y1, QvDisplayHandle* display,
                            QvWindowsSelectResult* result, double angle) {
  if (!display) return false;
  const QvRect r = display->viewData.rectInLogic({x0, y0, x1, y1});
  // The angle is passed on as given; zero is not replaced by the view's angle as in
  // `GetFastSelectData`.
  return display->index.IsAllInRotatedRect(r.x0, r.y0, r.x1, r.y1, angle, result);
}

bool QvDisplay::IsAllFenceSelect(const KyGeMatrix2d& matrix, const KyArray<KyGePoint3d>& fence,
                                 QvDisplayHandle* display) {
  return display && display->index.AnyDrawnUnitHitsPolygon(&matrix, fence);
}

bool QvDisplay::GetAllDisplayDataAndVirtual(Units& units, Units& virtualUnits, Units& staticObjects,
                                            QvDisplayHandle* display) {
  virtualUnits.clear();
  // The logic square stands for the whole space here, so nothing depends on what the view shows.
  return display && collect(SpaceData::kLogicSquare, units, virtualUnits, staticObjects, display->index);
}

bool QvDisplay::GetDisplayDataAndVirtual(Units& units, Units& virtualUnits, Units& staticObjects,
                                         QvDisplayHandle* display) {
  virtualUnits.clear();
  if (!display) return false;
  QvRect seen;
  // The visible rectangle is handed to the index without passing through `rectInLogic`.
  display->viewData.GetVisibleDocOrthRect(seen.x0, seen.y0, seen.x1, seen.y1, true);
  return collect(seen, units, virtualUnits, staticObjects, display->index);
}

bool QvDisplay::GetDisplayDataAndVirtual(const KyGePoint3d& min, const KyGePoint3d& max, Units& units,
                                         Units& virtualUnits, QvDisplayHandle* display) {
  virtualUnits.clear();
  // The corners aren't converted, so they must be in logic coordinates already. Static objects are
  // left out of this form.
  return display && display->index.CollectDisplayUnits(min.x, min.y, max.x, max.y, units, virtualUnits);
}

bool QvDisplay::GetAllStaticObjectDisplayData(Units& staticObjects, QvDisplayHandle* display) {
  // Without a display the list is emptied, so no stale units remain. True with an empty list means
  // that there are no static objects.
  staticObjects = display ? display->index.GetStaticObjectList() : Units();
  return display != nullptr;
}

QvDisplayHandle& QvDispalyTable::NewDisplay(const QvViewSurface& surface) {
  // `FindDisplay` can't reach this one, as it has no id. The caller must keep the reference and
  // release the display by its address.
  return *unnamed_.emplace_back(QvDisplay::InitDisplay(&surface));
}

QvDisplayHandle* QvDispalyTable::FindDisplay(KyDbObjectId shown) {
  const auto found = displays_.find(shown);
  return found != displays_.end() ? found->second.get() : nullptr;
}

QvDisplayHandle& QvDispalyTable::GetOrCreateDisplay(KyDbObjectId shown, const QvViewSurface& surface) {
  // An existing display keeps its own size and background; `surface` counts only for a new one.
  if (QvDisplayHandle* found = FindDisplay(shown)) return *found;
  return *displays_.emplace(shown, QvDisplay::InitDisplay(&surface)).first->second;
}

void QvDispalyTable::ReleaseDisplay(QvDisplayHandle* display) {
  if (current_ == display) current_ = nullptr;
  // At most one of the two erasures takes effect, because the second runs only if the first
  // removed nothing. A display that the table doesn't hold, such as one straight from
  // `InitDisplay`, is released by itself.
  if (!std::erase_if(unnamed_, [display](const auto& held) { return held.get() == display; }) &&
      !std::erase_if(displays_, [display](const auto& entry) { return entry.second.get() == display; }))
    QvDisplay::Release(display);
}

void QvDispalyTable::Clear() {
  current_ = nullptr;
  unnamed_.clear();
  displays_.clear();
}

void QvDispalyTable::ClearMap() {
  std::erase_if(displays_, [this](const auto& entry) {
    // Displays of layouts stay, and those of anything else, such as blocks, go. Unnamed displays
    // aren't touched.
    if (peekAs<KyDbLayout>(entry.first)) return false;
    // Reset before the entry is erased, or `current_` would point at a freed display.
    if (current_ == entry.second.get()) current_ = nullptr;
    return true;
  });
}
