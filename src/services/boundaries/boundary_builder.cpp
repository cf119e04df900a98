/*
 * Finds the face around a picked point among the curves of some entities and makes a hatch of it.
 * The entities become paths, the fragment engine works on these and reports faces to the candidate
 * list, region by region, loop by loop, curve by curve. The list picks the first face at the
 * point, and random rays tell whether that face lies in a hole of another. The builder keeps the
 * list in `faces_`, so a chosen face lives until the next build.
 */
#include "services/boundaries/boundary_builder.h"

#include "curvekernel/algorithms/fragment.h"
#include "curvekernel/algorithms/pair.h"
#include "curvekernel/curves/line.h"
#include "entities/hatches/hatch.h"
#include "services/boundaries/boundary_paths.h"
#include "services/boundaries/hatch_from_point.h"

using namespace QvCodeHatch;

namespace {

// After so many passes over the outer path without a usable ray, the face counts as having no
// parent and its loop becomes external.
constexpr int kPassesForParent = 7;

bool candidateContainsPoint(const QvBaseExGeoCandidate& face, const KyGePoint3d& point) {
  const QvBaseGeoExtents& box = face.extents;
  if (point.x < box.xmin || point.x > box.xmax || point.y < box.ymin || point.y > box.ymax) return false;
  int where = QvBaseGeoRegion::kOutside;
  return face.region.pointContainment(point, 0, &where) == kQvOk && where != QvBaseGeoRegion::kOutside;
}

// Looks whether a path runs around the start of a ray, by counting how often the ray crosses it. If so, and
// if the ray meets the path before `nearest`, `hit` becomes true and `nearest` that distance. A path through
// the start itself is no hit.
//
// The answer is `kQvNothing` when the ray touches a curve or runs through an end. Then another ray has to be
// tried.
int countRayCrossings(const QvBaseGeoPath& path, const QvBaseGeoRay& ray, double& nearest, bool& hit) {
  hit = false;
  int crossings = 0;
  double first = DBL_MAX;
  for (const QvCurvePtr& curve : path) {
    QvBaseDoubleArray onRay, onCurve;
    if (const int status = QvQxPair::intersectCurves(&ray, curve.get(), &onRay, &onCurve, QvBase::kTiny))
      return status;
    for (const double t : onCurve) {
      KyGePoint3d point;
      KyGeVector3d tangent;
      curve->evalPointAndDeriv(t, &point, &tangent);
      // Both neighbours would count a crossing at their common end, and a tangent touches without
      // changing sides. Either would spoil the parity below.
      if (QvT::IsEqual(t, curve->startParam(), QvBase::kTiny) ||
          QvT::IsEqual(t, curve->endParam(), QvBase::kTiny) ||
          QvT::IsZero(qvBaseVecTriple(tangent.normal(), ray.direction()), QvBase::kSmall)) {
        return kQvNothing;
      }
    }
    for (const double distance : onRay) first = std::min(first, distance);
    // The start lies on this path, so `hit` stays false: a face that shares the hole's boundary
    // has no parent there.
    if (QvT::IsZero(first, QvBase::kSmall)) return kQvOk;
    crossings += onRay.count();
  }
  // An odd count means that the start is inside. Crossings at 3, 7 and 9 with `nearest` at 5 give
  // a hit and set `nearest` to 3; crossings at 3 and 7 alone give none.
  hit = crossings % 2 == 1 && first < nearest;
  if (hit) nearest = first;
  return kQvOk;
}

void addPath(QvBaseExGeoFragment& engine, QvBaseGeoPath& path) {
  if (engine.beginPath(0, 0, 0) != kQvOk) return;
  for (QvCurvePtr& curve : path) {
    if (engine.addCurve(std::move(curve), 0) != kQvOk) return;
  }
  engine.flushPath();
}

}  // namespace

int QvBaseExGeoCandidateList::beginRegion() {
  candidates_.push_back(std::make_unique<QvBaseExGeoCandidate>());
  return kQvOk;
}

// Works on the last region, so `beginRegion` has to come first, just as `lastPath` needs a loop
// that has begun.
int QvBaseExGeoCandidateList::beginLoop(int) {
  return candidates_.back()->region.append(std::make_unique<QvBaseGeoPath>());
}

QvBaseGeoPath& QvBaseExGeoCandidateList::lastPath() {
  QvBaseGeoRegion& region = candidates_.back()->region;
  return *region[region.count() - 1];
}

int QvBaseExGeoCandidateList::addCurve(QvCurvePtr curve, uint64_t) {
  if (!curve) return kQvOk;
  // The box grows before the next line gives the curve away.
  curve->addToExtents(false, &candidates_.back()->extents);
  return lastPath().append(std::move(curve));
}

const QvBaseExGeoCandidate* QvBaseExGeoCandidateList::selectCandidateAtPoint(const KyGePoint3d& point) const {
  for (const auto& face : candidates_) {
    if (candidateContainsPoint(*face, point)) return face.get();
  }
  return nullptr;
}

const QvBaseExGeoCandidate* QvBaseExGeoCandidateList::findParentCandidate(
    const QvBaseExGeoCandidate& face) const {
  for (int pass = 0; pass < kPassesForParent; ++pass) {
    for (const QvCurvePtr& curve : *face.region[0]) {
      const QvBaseExGeoCandidate* parent = nullptr;
      // A ray that meets no hole is an answer too, and null then ends the search. Only an unusable
      // ray leads on to the next curve.
      if (findParentFrom(*curve, face, parent) == kQvOk) return parent;
    }
  }
  return nullptr;
}

// Looks for the parent by a ray that leaves the face from a random point of `curve`.
int QvBaseExGeoCandidateList::findParentFrom(const QvBaseCurve& curve, const QvBaseExGeoCandidate& face,
                                             const QvBaseExGeoCandidate*& parent) const {
  double t;
  KyGePoint3d start;
  KyGeVector3d direction;
  if (const int status = qvBaseCurveRandomInnerPoint(&curve, &t, &start, &direction)) return status;
  // Point and turn are drawn anew in each try, so a ray that ran into an end or a tangent isn't
  // simply repeated.
  qvBaseVecRandomTurn(direction);
  const QvBaseGeoRay ray(start, -direction.normal());
  double nearest = DBL_MAX;
  for (const auto& other : candidates_) {
    if (other.get() == &face || !other->extents.contains(start, true)) continue;
    // Path 0 is skipped, as only holes can make a parent. All faces share `nearest`, so of two
    // nested holes, met at 2 and at 5, the one at 2 wins in whatever order they come.
    for (int hole = 1; hole < other->region.count(); ++hole) {
      bool hit;
      if (const int status = countRayCrossings(*other->region[hole], ray, nearest, hit)) return status;
      if (hit) parent = other.get();
    }
  }
  return kQvOk;
}

KyDbHatch* QvBoundaryBuilder::build(const KyGePoint3d& point, int islandOption,
                                    const KyArray<KyDbObjectId>& ids, double tolerance) {
  const QvBaseExGeoCandidate* face = findLoopsAroundPoint(point.convertXYPlanar2d(), ids, tolerance);
  auto hatch = std::make_unique<KyDbHatch>();
  return face && appendCandidateLoops(*face, islandOption, *hatch) == kQvOk ? hatch.release() : nullptr;
}

const QvBaseExGeoCandidate* QvBoundaryBuilder::findLoopsAroundPoint(const KyGePoint3d& point,
                                                                    const KyArray<KyDbObjectId>& ids,
                                                                    double tolerance) {
  faces_ = std::make_unique<QvBaseExGeoCandidateList>();
  QvBaseGeoObjectArray<QvBaseGeoPath> paths;
  for (const KyDbObjectId id : ids) KyDbEntityToQvBaseExGeo::convert(id, paths);
  QvBaseExGeoFragment engine(tolerance, faces_.get());
  for (const auto& path : paths) addPath(engine, *path);
  if (paths.isEmpty() || engine.fragment(0) != kQvOk || engine.buildLoops() != kQvOk) return nullptr;
  return faces_->selectCandidateAtPoint(point);
}

int QvBoundaryBuilder::appendCandidateLoops(const QvBaseExGeoCandidate& face, int islandOption,
                                            KyDbHatch& hatch) const {
  for (int i = 0; i < (islandOption == Qv::kNoIslands ? 1 : face.region.count()); ++i) {
    int32_t loopType = kLoopDerived;
    if (i == 0 && !faces_->findParentCandidate(face)) loopType |= kLoopExternal;
    // With paths 0, 1 and 2, `kAllIslandsOutermost` marks 1 and 2 as outermost; another option
    // that gets past path 0 marks only 1.
    if (i == 1 || (i > 1 && islandOption == Qv::kAllIslandsOutermost)) loopType |= kLoopOutermost;
    if (const int status = QvBaseExGeoToKyDbEntity::appendPathAsHatchLoop(*face.region[i], loopType, hatch))
      return status;
  }
  return kQvOk;
}
