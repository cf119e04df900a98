#include "services/boundaries/hatch_from_point.h"

#include <algorithm>
#include <set>

#include "database/objects/writable.h"
#include "database/runtime/globals.h"
#include "display/frames/extents.h"
#include "entities/hatches/hatch.h"
#include "entities/polylines/polyline.h"
#include "services/boundaries/boundary_builder.h"
#include "services/selection/selection_set.h"
#include "view/document.h"
#include "view/regeneration.h"

namespace {

using Ids = KyArray<KyDbObjectId>;

// So few are tried all together.
constexpr int32_t kFewCurves = 1000;

QvResbufChain boundaryFilter(const char* layer) {
  constexpr const char* kKinds = "LINE,LWPOLYLINE,CIRCLE,ARC,ELLIPSE,SPLINE";
  return QvResbufChain(layer ? Qv::kyutBuildList(kTypeNameValue, kKinds, kLayerNameCode, layer, 0)
                             : Qv::kyutBuildList(kTypeNameValue, kKinds, 0));
}

// The curves that pass the filter and are shown in a rectangle, whose sides may be turned with the view's.
// `kCrossing` leaves out those that show only a gap between dashes there, `kExtents` finds all whose boxes
// overlap it.
Ids curvesBetween(const KyGePoint2d& corner, const KyGePoint2d& opposite, bool isTurnedWithView,
                  SpaceData::GetFlag kind, QvDisplayHandle& display, const resbuf* filter) {
  Ids shown, curves;
  const auto found = QvDisplay::GetFastSelectData(corner.x, corner.y, opposite.x, opposite.y, &display, kind,
                                                  isTurnedWithView);
  for (const QvGraphUnit* unit : found ? found->units : SpaceData::Units()) {
    if (!unit->isHidden()) shown.append(unit->entityId());
  }
  std::sort(shown.begin(), shown.end());
  KrxDbgSelSet().getFilterEntity(shown, filter, curves);
  return curves;
}

QvRect boxOf(const KyDbEntity* entity) {
  KyDbExtents box;
  if (!entity || entity->getGeomExtents(box) != Kyad::eOk) return QvRect::nothing();
  return QvRect::between(box.minPoint().convertXYPlanar2d(), box.maxPoint().convertXYPlanar2d());
}

// Makes a hatch of the area around a point. Finding areas takes long, so that is done with few curves.
class AreaSearch {
 public:
  AreaSearch(const KyGePoint3d& point, Qv::IslandOption option, double tolerance, QvDisplayHandle& display,
             const resbuf* filter, const Ids& candidates)
      : point_(point),
        option_(option),
        tolerance_(tolerance),
        display_(display),
        filter_(filter),
        candidates_(candidates) {
    for (const KyDbObjectId id : candidates) reach_.add(boxOf(peekLive<KyDbEntity>(id)));
  }

  // Looks farther and farther from the point until curves enclose it. Then only what else lies in the box of
  // their area can divide that.
  KyDbHatch* find(double distance) {
    QvRect near = QvRect::between(point_.convertXYPlanar2d(), point_.convertXYPlanar2d());
    for (; !tryWith(connectedAround(curvesIn(near))); distance *= 2) {
      if (near.holds(reach_) || !std::isfinite(distance)) {
        const bool areFew = candidates_.length() <= kFewCurves;
        return areFew && tryWith(candidates_) ? hatch_.release() : nullptr;
      }
      near = near.widened(distance);
    }
    tryWith(curvesIn(boxOf(hatch_.get())));
    return hatch_.release();
  }

 private:
  // All curves count there, not only the candidates, and also where they show a gap between dashes.
  Ids curvesIn(const QvRect& area) const {
    const QvRect part = area.cutTo(reach_), box = part.widened(tolerance_);
    if (part.isEmpty()) return Ids();
    KyDbPolyline outline;
    for (const KyGePoint2d& corner :
         {box.min(), KyGePoint2d(box.x1, box.y0), box.max(), KyGePoint2d(box.x0, box.y1)})
      outline.addVertexAt(corner);
    outline.setClosed(true);
    // A display doesn't find what only touches a rectangle.
    const QvRect wider = box.widened(display_.viewData.LlongToDlong(1));
    Ids found;
    for (const KyDbObjectId id :
         curvesBetween(wider.min(), wider.max(), false, SpaceData::kExtents, display_, filter_)) {
      const auto* curve = peekLive<KyDbEntity>(id);
      const bool isInside = box.holds(boxOf(curve));
      QvPointArray crossings;
      if (!isInside) outline.intersectWith(curve, KyDb::kExtendNeither, crossings);
      if (isInside || !crossings.isEmpty()) found.append(id);
    }
    return found;
  }

  // What encloses the point crosses each straight way out. So of many curves only those count that cross the
  // way with the fewest, and what is connected with these, directly or by others. Where that would take long
  // to find out, all count.
  Ids connectedAround(const Ids& curves) const {
    if (curves.length() <= kFewCurves) return curves;
    const auto [x, y, z] = point_;
    const auto [left, bottom, right, top] = reach_;
    Ids touching = std::min({curvesIn({left, y, x, y}), curvesIn({x, y, right, y}),
                             curvesIn({x, bottom, x, y}), curvesIn({x, y, x, top})},
                            [](const Ids& a, const Ids& b) { return a.length() < b.length(); });
    std::set<KyDbObjectId> others(curves.begin(), curves.end());
    Ids found;
    int64_t looks = 0;
    for (int32_t next = 0;; ++next) {
      for (const KyDbObjectId id : touching) {
        if (others.erase(id)) found.append(id);
      }
      looks += touching.length();
      if (others.empty() || looks > 10 * int64_t{curves.length()}) return curves;
      if (next == found.length()) return found;
      touching = curvesIn(boxOf(peekLive<KyDbEntity>(found[next])));
    }
  }

  // Whether these enclose the point.
  bool tryWith(const Ids& curves) {
    if (!std::ranges::equal(curves, tried_))
      hatch_.reset(QvBoundaryBuilder().build(point_, option_, curves, tolerance_));
    tried_ = curves;
    return hatch_ != nullptr;
  }

  const KyGePoint3d point_;
  const Qv::IslandOption option_;
  const double tolerance_;
  QvDisplayHandle& display_;
  const resbuf* const filter_;
  const Ids& candidates_;
  QvRect reach_ = QvRect::nothing();
  Ids tried_;
  std::unique_ptr<KyDbHatch> hatch_;  // of the curves that were tried last
};

Ids restricted(Ids ids, const Ids* to) {
  if (!to || to->isEmpty()) return ids;
  const std::set<KyDbObjectId> allowed(to->begin(), to->end());
  const auto end =
      std::remove_if(ids.begin(), ids.end(), [&](KyDbObjectId id) { return !allowed.contains(id); });
  ids.setLogicalLength(static_cast<int32_t>(end - ids.begin()));
  return ids;
}

}  // namespace

KyDbHatch* Qv::BuilderHatchFromPoint(KyGePoint3d point, IslandOption option, KyDbExtents* window,
                                     KyArray<KyDbObjectId>* restrictTo, const char* layer, double tolerance) {
  QvDocArx* document = Qv::ActiveArxDoc();
  QvDisplayHandle* display = document ? upToDateDisplay(*document) : nullptr;
  if (!display) return nullptr;
  KyGePoint3d corner, opposite;
  display->viewData.GetViewDocBound(corner, opposite);
  if (window) corner = window->minPoint(), opposite = window->maxPoint();
  const double diagonal = corner.distanceTo(opposite);
  if (diagonal <= QvBase::kDblEpsilon || !std::isfinite(diagonal + point.x + point.y + tolerance))
    return nullptr;
  if (tolerance < 0) tolerance = 2e-5 * diagonal;

  const QvResbufChain filter = boundaryFilter(layer);
  const Ids candidates = restricted(curvesBetween(corner.convertXYPlanar2d(), opposite.convertXYPlanar2d(),
                                                  !window, SpaceData::kCrossing, *display, filter.get()),
                                    restrictTo);
  if (!window && candidates.length() > getArxData().hatchLimit) return nullptr;
  return AreaSearch(point, option, tolerance, *display, filter.get(), candidates).find(diagonal / 1000);
}
