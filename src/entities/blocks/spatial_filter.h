#pragma once

#include <memory>

#include "database/objects/with_fields.h"
#include "geometry/basics/array.h"
#include "geometry/basics/values.h"

class QvFilter;

// The base of objects that say what part of a block is shown.
class KyDbFilter : public KyDbObject {
 public:
  KY_RUNTIME_CLASS(KyDbFilter)
  KyDbFilter() = default;

 protected:
  explicit KyDbFilter(std::unique_ptr<KyDbObjectImp> imp) : KyDbObject(std::move(imp)) {}
};

struct KyDbSpatialFilterImp : KyDbObjectImp {
  KyGeMatrix3d inverseblockmat, clipboundmat;
  KyGeVector3d normal;
  KyGePoint3d origin;
  double frontClipDist = 1e300, backClipDist = 1e300;
  KyArray<KyGePoint2d> boundary;
  bool frontClipEnabled = false, backClipDistEnabled = false, isEnabled = true, isFilterInverted = false;

  // The boundary; where two points stand for a rectangle, its four corners, clockwise from the lower left.
  KyArray<KyGePoint2d> outline() const;
  // Makes the clip as it is drawn. `intoBlock` leads from the drawing into the block. The answer is `record`,
  // made anew, or where that is null a new one that the caller owns. Null, and `record` untouched, with fewer
  // than two points.
  QvFilter* buildSpatialClipRecord(const KyGeMatrix3d& intoBlock, QvFilter* record = nullptr) const;
};

// The clip of a block reference. Its boundary lies in a plane of its own: the inverse of `clipboundmat` and
// then `inverseblockmat` lead from there into the block.
class KyDbSpatialFilter : public QvWithFields<KyDbFilter> {
 public:
  KY_RUNTIME_CLASS(KyDbSpatialFilter)
  KyDbSpatialFilter() : QvWithFields(std::make_unique<KyDbSpatialFilterImp>()) {}

  // Replaces what the array holds.
  void boundary(KyArray<KyGePoint2d>& points) const { points = data().boundary; }
  Kyad::ErrorStatus setBoundary(const KyArray<KyGePoint2d>& points) { return store(data().boundary, points); }
  KY_PLAIN_FIELD(KyGeMatrix3d, inverseblockmat, setInverseblockmat)
  KY_PLAIN_FIELD(KyGeMatrix3d, clipboundmat, setClipboundmat)
  KY_PLAIN_FIELD(KyGeVector3d, normal, setNormal)
  KY_PLAIN_FIELD(KyGePoint3d, origin, setOrigin)
  KY_PLAIN_FIELD(double, frontClipDist, setFrontClipDist)
  KY_PLAIN_FIELD(double, backClipDist, setBackClipDist)
  KY_PLAIN_FIELD(bool, frontClipEnabled, setFrontClipEnabled)
  KY_PLAIN_FIELD(bool, backClipDistEnabled, setBackClipDistEnabled)
  KY_PLAIN_FIELD(bool, isEnabled, setEnable)
  // An inverted filter shows what lies outside the boundary.
  KY_PLAIN_FIELD(bool, isFilterInverted, setFilterInverted)

  // Moves origin and boundary. Needs no open for write.
  Kyad::ErrorStatus transformBy(const KyGeMatrix3d& transform);

  KyDbSpatialFilterImp* getSpatialFilterImp() const { return &data(); }

 protected:
  void fields(QvFields& f) override;

 private:
  KyDbSpatialFilterImp& data() const { return *static_cast<KyDbSpatialFilterImp*>(imp()); }
};
