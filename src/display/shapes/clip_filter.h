#pragma once

#include <vector>

#include "geometry/basics/array.h"
#include "geometry/basics/kernel_box.h"
#include "geometry/basics/values.h"

class KyDbEntity;
class KyDbObjectImp;

// The clip of a block reference, while that is drawn. It tells early which entities of the block need no
// drawing, and gives the outline by which the others are cut (`QvClipPoints`).
class QvFilter {
 public:
  // The corners of the boundary's box and the boundary are in the clip's own coordinates, into which `toClip`
  // leads from the drawing's. An inverted clip keeps what lies outside.
  QvFilter(const KyGePoint2d& min, const KyGePoint2d& max, const KyGeMatrix3d& toClip,
           const KyArray<KyGePoint2d>& boundary, bool isInverted, const KyDbObjectImp* source) {
    Reset(min, max, toClip, boundary, isInverted, source);
  }
  virtual ~QvFilter() = default;
  // Sets everything anew but the clipping at the front and the back.
  void Reset(const KyGePoint2d& min, const KyGePoint2d& max, const KyGeMatrix3d& toClip,
             const KyArray<KyGePoint2d>& boundary, bool isInverted, const KyDbObjectImp* source);

  bool isInverted() const { return isInverted_; }
  const KyDbObjectImp* source() const { return source_; }
  bool hasClipPolygon() const { return boundary_.size() >= 3; }
  // Appends the closed boundary, a thousandth larger than it was given, in the drawing's coordinates; on
  // request the two corners of its box follow. False when there is no polygon.
  bool GetClipBoundary(KyArray<KyGePoint2d>& points, bool withBox) const;

  // Whether the entity, placed by the matrix, may be seen. Only boxes are compared, so true is no promise,
  // and everything passes an inverted clip. With `isWithin` the box must lie wholly inside that of the
  // boundary, but lines and polylines need only touch it in any case.
  bool TestEntity(const KyDbEntity* entity, const KyGeMatrix3d& placement, bool isWithin) const;

  void SetFrontBackClip(bool front, bool back, double frontDistance, double backDistance);
  void GetFrontBackClip(bool& front, bool& back, double& frontDistance, double& backDistance) const;

 private:
  KyGePoint2d min_, max_;
  KyGeMatrix3d toClip_;
  std::vector<KyGePoint2d> boundary_;
  KgeBox2d shownBox_;  // of the enlarged boundary
  const KyDbObjectImp* source_ = nullptr;
  double frontDistance_ = 0.001, backDistance_ = -0.001;
  bool isInverted_ = false, clipsFront_ = false, clipsBack_ = false;
};
