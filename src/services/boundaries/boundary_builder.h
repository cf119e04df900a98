#pragma once

#include "curvekernel/curves/path.h"
#include "curvekernel/curves/visitor.h"
#include "database/ids/object_id.h"
#include "geometry/basics/array.h"

class KyDbHatch;

// A face between curves: path 0 runs around it, the others around its holes.
struct QvBaseExGeoCandidate {
  QvBaseGeoRegion region;
  QvBaseGeoExtents extents;
};

// Collects the faces that the fragment engine finds.
class QvBaseExGeoCandidateList : public QvBaseGeoStorageObject {
 public:
  int beginRegion() override;
  int beginLoop(int) override;
  int addCurve(QvCurvePtr curve, uint64_t) override;
  int endLoop() override { return lastPath().update(); }
  int endRegion(uint64_t, bool, int) override { return kQvOk; }

  // The first face that holds the point, if only on its boundary; null when there is none.
  const QvBaseExGeoCandidate* selectCandidateAtPoint(const KyGePoint3d& point) const;
  // The face that has this one within a hole, and clear of the hole's boundary; null when there is none.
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
  // The caller's; null when there is no such face. The option is a `Qv::IslandOption`.
  KyDbHatch* build(const KyGePoint3d& point, int islandOption, const KyArray<KyDbObjectId>& ids,
                   double tolerance);

 private:
  const QvBaseExGeoCandidate* findLoopsAroundPoint(const KyGePoint3d& point, const KyArray<KyDbObjectId>& ids,
                                                   double tolerance);
  int appendCandidateLoops(const QvBaseExGeoCandidate& face, int islandOption, KyDbHatch& hatch) const;

  std::unique_ptr<QvBaseExGeoCandidateList> faces_;
};
