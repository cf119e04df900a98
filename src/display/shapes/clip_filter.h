#pragma once

#include <vector>

#include "geometry/basics/array.h"
#include "geometry/basics/kernel_box.h"
#include "geometry/basics/values.h"

class KyDbEntity;
class KyDbObjectImp;

// The clip of a block reference, placed for one drawing of it.
class QvFilter {
 public:
  // The corners of the boundary's box and the boundary are in the clip's own coordinates, into which `toClip`
  // leads from the drawing's. An inverted clip keeps what lies outside.
  QvFilter(const KyGePoint2d& min, const KyGePoint2d& max, const KyGeMatrix3d& toClip,
           const KyArray<KyGePoint2d>& boundary, bool isInverted, const KyDbObjectImp* source) {
    Reset(min, max, toClip, boundary, isInverted, source);
  }
  virtual ~QvFilter() = default;
  // Leaves the clipping at the front and the back.
  void Reset(const KyGePoint2d& min, const KyGePoint2d& max, const KyGeMatrix3d& toClip,
             const KyArray<KyGePoint2d>& boundary, bool isInverted, const KyDbObjectImp* source);

  bool isInverted() const { return isInverted_; }
  const KyDbObjectImp* source() const { return source_; }
  bool hasClipPolygon() const { return boundary_.size() >= 3; }
  // Appends the closed boundary, a thousandth larger than it was given, in the drawing's coordinates; on
  // request the two corners of its box follow. False when there is no polygon.
  bool GetClipBoundary(KyArray<KyGePoint2d>& points, bool withBox) const;

  // By boxes alone: whether the entity, placed by the matrix, may show through the boundary, or on request
  // lies within it, which isn't asked of lines and polylines. Everything passes an inverted clip.
  bool TestEntity(const KyDbEntity* entity, const KyGeMatrix3d& placement, bool isWithin) const;

  void SetFrontBackClip(bool front, bool back, double frontDistance, double backDistance);
  void GetFrontBackClip(bool& front, bool& back, double& frontDistance, double& backDistance) const;

 private:
  KyGePoint2d min_, max_;
  KyGeMatrix3d toClip_;
  std::vector<KyGePoint2d> boundary_;
  KgeBox2d shownBox_;  // of the boundary
  const KyDbObjectImp* source_ = nullptr;
  double frontDistance_ = 0.001, backDistance_ = -0.001;
  bool isInverted_ = false, clipsFront_ = false, clipsBack_ = false;
};
