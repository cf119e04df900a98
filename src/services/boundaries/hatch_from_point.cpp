#include "services/boundaries/hatch_from_point.h"

#include <optional>
#include <set>

#include "database/objects/writable.h"
#include "database/runtime/globals.h"
#include "display/frames/extents.h"
#include "entities/curves/line.h"
#include "services/boundaries/boundary_builder.h"
#include "services/selection/selection_set.h"
#include "view/document.h"
#include "view/regeneration.h"

namespace {

using Ids = KyArray<KyDbObjectId>;
using IdSet = std::set<KyDbObjectId>;

constexpr int kRays = 8;
constexpr int32_t kMostCandidatesForRetry = 1000;

QvResbufChain boundaryFilter(const char* layer) {
  constexpr const char* kKinds = "LINE,LWPOLYLINE,CIRCLE,ARC,ELLIPSE,SPLINE";
  return QvResbufChain(layer ? Qv::kyutBuildList(kTypeNameValue, kKinds, kLayerNameCode, layer, 0)
                             : Qv::kyutBuildList(kTypeNameValue, kKinds, 0));
}

Ids selectCrossing(const KyGePoint3d& corner, const KyGePoint3d& opposite, const resbuf* filter) {
  KrxDbgSelSet selection;
  selection.crossingSelect(corner, opposite, filter);
  Ids ids;
  selection.asArray(ids);
  return ids;
}

// The curve of an id; null when it is none, or is open for write.
const KyDbCurve* readableCurve(KyDbObjectId id) {
  const auto* curve = peekLive<KyDbCurve>(id);
  return curve && !curve->isWriteEnabled() ? curve : nullptr;
}

QvPointArray crossingsOf(const KyDbCurve& a, const KyDbCurve& b) {
  QvPointArray points;
  a.intersectWith(&b, KyDb::kExtendNeither, points);
  return points;
}

// Finds the few curves that may enclose a point among many candidates. Finding faces takes much longer, so
// that is done with these alone.
class NearCurves {
 public:
  NearCurves(const Ids& candidates, const KyGePoint3d& point, const resbuf* filter, double rayLength,
             double tolerance)
      : candidates_(candidates.begin(), candidates.end()),
        point_(point),
        filter_(filter),
        rayLength_(rayLength),
        tolerance_(tolerance) {}

  Ids collectCandidatesNearPoint() {
    for (int ray = 0; ray < kRays; ++ray) castCandidateRay(kgeTurn * ray / kRays);
    QvExtents reach;
    for (const KyDbObjectId id : found_) {
      KyDbExtents extents;
      if (readableCurve(id)->getGeomExtents(extents) != Kyad::eOk) continue;
      reach.addPoint(extents.minPoint());
      reach.addPoint(extents.maxPoint());
    }
    if (reach.isValid()) {
      for (const KyDbObjectId id : selectCrossing(reach.minPoint(), reach.maxPoint(), filter_))
        found_.insert(id);
    }
    Ids ids;
    ids.appendAll(found_);
    return ids;
  }

 private:
  void castCandidateRay(double angle) {
    const KyDbLine ray(point_, point_ + KyGeVector3d(rayLength_, 0, 0).rotateBy(angle, KyGeVector3d::kZAxis));
    KyDbObjectId nearest;
    double least = INFINITY;
    for (const KyDbObjectId id : candidates_) {
      const KyDbCurve* curve = readableCurve(id);
      if (!curve) continue;
      for (const KyGePoint3d& hit : crossingsOf(*curve, ray)) {
        const double distance = hit.convertXYPlanar2d().distanceTo(point_.convertXYPlanar2d());
        if (distance < KyGeContext::gTol.equalPoint() || !(distance < least)) continue;
        least = distance;
        nearest = id;
      }
    }
    if (!nearest.isNull() && found_.insert(nearest).second) traceConnectedCurves(nearest);
  }

  // Adds all curves that are connected with `first`, directly or by others. It uses a list and doesn't call
  // itself, since a chain of curves can have any length.
  void traceConnectedCurves(KyDbObjectId first) {
    for (std::vector<KyDbObjectId> waiting{first}; !waiting.empty();) {
      const KyDbCurve& curve = *readableCurve(waiting.back());
      waiting.pop_back();
      for (const KyDbObjectId id : selectAround(curve)) {
        const KyDbCurve* other =
            candidates_.contains(id) && !found_.contains(id) ? readableCurve(id) : nullptr;
        if (!other || !areConnected(curve, *other)) continue;
        found_.insert(id);
        waiting.push_back(id);
      }
    }
  }

  // The curves in a box somewhat larger than that of `curve`. The box also has some width around a level or
  // upright line.
  Ids selectAround(const KyDbCurve& curve) const {
    KyDbExtents extents;
    if (curve.getGeomExtents(extents) != Kyad::eOk) return Ids();
    const KyGeVector2d half =
        (extents.maxPoint().convertXYPlanar2d() - extents.minPoint().convertXYPlanar2d()) / 2;
    const KyGePoint2d center = extents.minPoint().convertXYPlanar2d() + half;
    QvExtents box;
    for (const double degrees : {0, 10, -10}) {
      const KyGeVector2d reach =
          (half.normal() * (half.length() + rayLength_ / 1000)).rotateBy(kgeTurn * degrees / 360);
      box.addPoint(center + reach);
      box.addPoint(center - reach);
    }
    return selectCrossing(box.minPoint(), box.maxPoint(), filter_);
  }

  bool areConnected(const KyDbCurve& a, const KyDbCurve& b) const {
    for (const KyGePoint3d& end : endsOf(a)) {
      for (const KyGePoint3d& otherEnd : endsOf(b)) {
        if (end.isEqualTo(otherEnd, tolerance_)) return true;
      }
    }
    return !crossingsOf(a, b).isEmpty();
  }

  static std::vector<KyGePoint3d> endsOf(const KyDbCurve& curve) {
    KyGePoint3d start, end;
    if (curve.getStartPoint(start) != Kyad::eOk || curve.getEndPoint(end) != Kyad::eOk) return {};
    return {start.convertXYPlanar2d(), end.convertXYPlanar2d()};
  }

  const IdSet candidates_;
  const KyGePoint3d point_;
  const resbuf* const filter_;
  const double rayLength_;
  const KyGeTol tolerance_;
  IdSet found_;
};

std::optional<KyDbExtents> shownRectangle() {
  QvDocArx* document = Qv::ActiveArxDoc();
  const QvDisplayHandle* display = document ? displayToZoom(*document) : nullptr;
  if (!display) return {};
  KyGePoint3d min, max;
  display->viewData.GetViewDocBound(min, max);
  return KyDbExtents(min, max);
}

Ids restricted(Ids ids, const Ids* to) {
  if (!to || to->isEmpty()) return ids;
  const IdSet allowed(to->begin(), to->end());
  const auto end =
      std::remove_if(ids.begin(), ids.end(), [&](KyDbObjectId id) { return !allowed.contains(id); });
  ids.setLogicalLength(static_cast<int32_t>(end - ids.begin()));
  return ids;
}

}  // namespace

KyDbHatch* Qv::BuilderHatchFromPoint(KyGePoint3d point, IslandOption option, KyDbExtents* window,
                                     KyArray<KyDbObjectId>* restrictTo, const char* layer, double tolerance) {
  const std::optional<KyDbExtents> searched = window ? *window : shownRectangle();
  if (!searched) return nullptr;
  const double diagonal = searched->minPoint().distanceTo(searched->maxPoint());
  if (diagonal <= QvBase::kDblEpsilon || !std::isfinite(diagonal + point.x + point.y + tolerance))
    return nullptr;
  if (tolerance < 0) tolerance = 2e-5 * diagonal;

  const QvResbufChain filter = boundaryFilter(layer);
  const Ids candidates =
      restricted(selectCrossing(searched->minPoint(), searched->maxPoint(), filter.get()), restrictTo);
  if (!window && candidates.length() > getArxData().hatchLimit) return nullptr;
  const Ids near =
      NearCurves(candidates, point, filter.get(), 2 * diagonal, tolerance).collectCandidatesNearPoint();
  if (near.isEmpty()) return nullptr;
  KyDbHatch* hatch = QvBoundaryBuilder().build(point, option, near, tolerance);
  if (hatch || candidates.length() > kMostCandidatesForRetry) return hatch;
  return QvBoundaryBuilder().build(point, option, candidates, tolerance);
}
