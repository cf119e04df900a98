#include "services/zoom.h"

#include <cmath>

#include "database/tables/block_record.h"
#include "view/document.h"
#include "view/document_manager.h"

namespace {

QvDocArx* orActive(const KyApDocument* document) {
  return document ? document->docObject() : Qv::ActiveArxDoc();
}

// A single point can't be shown.
void widen(double& min, double& max) {
  constexpr double kLeast = 1e-4;
  if (std::abs(max - min) > kLeast) return;
  min -= kLeast;
  max += kLeast;
}

}  // namespace

bool Qv::ZoomW(const KyGePoint3d& corner, const KyGePoint3d& opposite, KyApDocument* document,
               bool* changed) {
  bool hasChanged = false;
  QvDocArx* shown = orActive(document);
  QvDisplayHandle* display = shown ? shown->DisplayHandle() : nullptr;
  const bool isZoomed = display && display->viewData.ZoomW(corner, opposite, hasChanged);
  if (changed) *changed = hasChanged;
  return isZoomed;
}

bool Qv::ZoomE(KyApDocument* document, bool* changed) {
  if (changed) *changed = false;
  QvDocArx* shown = orActive(document);
  const std::optional<KyDbExtents> all = shown ? GetKyDbDatabaseBound(shown->DataBase()) : std::nullopt;
  if (!all) return false;
  KyGePoint3d min = all->minPoint(), max = all->maxPoint();
  widen(min.x, max.x);
  widen(min.y, max.y);
  return ZoomW(min, max, shown->KyApDoc(), changed);
}

std::optional<KyDbExtents> Qv::GetKyDbDatabaseBound(const KyDbDatabase* database, KyDbObjectId block,
                                                    bool useCache) {
  if (block.isNull() && database) block = database->currentSpaceId();
  KyDbExtents box;
  const auto* record = peekAs<KyDbBlockTableRecord>(block);
  if (!record || record->getGeomExtents(box, useCache) != Kyad::eOk) return std::nullopt;
  return box;
}
