#pragma once

#include "curvekernel/curves/path.h"
#include "curvekernel/curves/visitor.h"
#include "database/ids/object_id.h"
#include "geometry/basics/array.h"

class KyDbHatch;

// A face: an area that curves enclose. Path 0 runs around it, the others run around its holes.
struct QvBaseExGeoCandidate {
  QvBaseGeoRegion region;
  QvBaseGeoExtents extents;
};

// Collects the faces that `QvBaseExGeoFragment` finds between curves.
class QvBaseExGeoCandidateList : public QvBaseGeoStorageObject {
 public:
  int beginRegion() override;
  int beginLoop(int) override;
  int addCurve(QvCurvePtr curve, uint64_t) override;
  int endLoop() override { return lastPath().update(); }
  int endRegion(uint64_t, bool, int) override { return kQvOk; }

  // The first face that contains the point or has it on its boundary; null when there is none.
  const QvBaseExGeoCandidate* selectCandidateAtPoint(const KyGePoint3d& point) const;
  // The face that has this one in one of its holes, without touching it; null when there is none.
  const QvBaseExGeoCandidate* findParentCandidate(const QvBaseExGeoCandidate& face) const;

 private:
  QvBaseGeoPath& lastPath();
  int findParentFrom(const QvBaseCurve& curve, const QvBaseExGeoCandidate& face,
                     const QvBaseExGeoCandidate*& parent) const;

  std::vector<std::unique_ptr<QvBaseExGeoCandidate>> candidates_;
};

// Makes a hatch of the face that curves enclose around a point.
class QvBoundaryBuilder {
 public:
  // The caller owns the hatch. Null when there is no such face. `islandOption` is a `Qv::IslandOption`.
  KyDbHatch* build(const KyGePoint3d& point, int islandOption, const KyArray<KyDbObjectId>& ids,
                   double tolerance);

 private:
  const QvBaseExGeoCandidate* findLoopsAroundPoint(const KyGePoint3d& point, const KyArray<KyDbObjectId>& ids,
                                                   double tolerance);
  int appendCandidateLoops(const QvBaseExGeoCandidate& face, int islandOption, KyDbHatch& hatch) const;

  std::unique_ptr<QvBaseExGeoCandidateList> faces_;
};
