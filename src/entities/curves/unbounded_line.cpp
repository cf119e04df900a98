#include "entities/curves/unbounded_line.h"

#include <algorithm>

#include "entities/curves/line.h"
#include "foundation/constants.h"
#include "geometry/figures/line_intersection.h"
#include "geometry/figures/segments.h"

using Kyad::ErrorStatus;

KgeBox2d QvUnboundedLine::boxOfShape(const KyGeMatrix2d& toPlane) const {
  const KyGePoint2d base = toPlane * base_.convertXYPlanar2d();
  const KyGeVector2d direction = toPlane * KyGeVector2d(direction_.x, direction_.y);
  const KgeBox2d endless = KgeBox2d::everywhere();
  KgeBox2d box;
  // An axis the direction doesn't move along keeps the base coordinate on both sides. From base
  // (2, 3) along (1, 0), a ray gets x from 2 to the endless maximum and y from 3 to 3; without a
  // held base x is endless both ways.
  for (int axis = 0; axis < 2; ++axis) {
    const bool goesUp = direction[axis] > 0 || (direction[axis] < 0 && !startsAtBase());
    const bool goesDown = direction[axis] < 0 || (direction[axis] > 0 && !startsAtBase());
    box.min[axis] = goesDown ? endless.min[axis] : base[axis];
    box.max[axis] = goesUp ? endless.max[axis] : base[axis];
  }
  return box;
}

ErrorStatus QvUnboundedLine::transformBy(const KyGeMatrix3d& transform) {
  assertWriteEnabled();
  base_.transformBy(transform);
  direction_.transformBy(transform);
  return Kyad::eOk;
}

ErrorStatus QvUnboundedLine::getGripPoints(QvPointArray& points, QvIntegerArray&, QvIntegerArray&) const {
  points.append(base_);
  return Kyad::eOk;
}

ErrorStatus QvUnboundedLine::moveGripPointsAt(const QvIntegerArray& indices, const KyGeVector3d& offset) {
  assertWriteEnabled();
  // The base is the only grip, so index 0 is the only one that moves anything, and only the first
  // entry is looked at. Other lists change nothing and still give eOk.
  if (!indices.isEmpty() && indices[0] == 0) base_ += offset;
  return Kyad::eOk;
}

ErrorStatus QvUnboundedLine::getOsnapPoints(int32_t mode, int64_t, const KyGePoint3d& pick,
                                            const KyGePoint3d& last, const KyGeMatrix3d&,
                                            QvPointArray& points, QvIntegerArray&) const {
  // Made a unit vector so that the dot products below are lengths, whatever length the direction
  // has.
  const KyGeVector3d unit = direction_.normal();
  if (mode == KyDb::kSnapEnd) {
    points.append(base_);
  } else if (mode == KyDb::kSnapNearest) {
    const double along = (pick - base_).dotProduct(unit);
    // For a ray from x = 0 towards +x, a pick at x = -3 gives -3, which becomes 0: the snap stays
    // on the base.
    points.append(base_ + unit * (startsAtBase() ? std::max(along, 0.0) : along));
  } else if (mode == KyDb::kSnapPerpendicular) {
    const double along = (last - base_).dotProduct(unit);
    // A foot behind a ray's base is no snap point, but one that is behind by no more than
    // kNoLength still counts.
    if (!startsAtBase() || along >= -KyGe::kNoLength) points.append(base_ + unit * along);
  }
  return Kyad::eOk;
}

ErrorStatus QvUnboundedLine::intersectWith(const KyDbEntity* other, KyDb::Intersect type,
                                           QvPointArray& points, int64_t thisMarker, int64_t otherMarker,
                                           int32_t extendFlags) const {
  // The line between the ends grows as far as it takes. Only where a ray starts may hold it.
  const bool isHeld = startsAtBase() && !(type & KyDb::kExtendThis);
  // What the caller set for this line's own ends is overridden here; the bits for the other entity
  // pass through.
  extendFlags |= CQvGeometry::beyondFirstStart | CQvGeometry::beyondFirstEnd;
  if (isHeld) extendFlags &= ~CQvGeometry::beyondFirstStart;
  // The caller may hand over points from earlier calls. Only those from this index on belong to
  // this call and may be removed.
  const int32_t before = points.length();
  const ErrorStatus status =
      getTmpLine()->intersectWith(other, static_cast<KyDb::Intersect>(type | KyDb::kExtendThis), points,
                                  thisMarker, otherMarker, extendFlags);
  if (!isHeld || points.length() == before) return status;
  // Ellipses and splines don't look at the flags.
  const KyGePoint2d base = base_.convertXYPlanar2d();
  const KyGeVector2d unit = KyGeVector2d(direction_.x, direction_.y).normal();
  const auto isBehind = [&](const KyGePoint3d& found) {
    const KyGePoint2d point = found.convertXYPlanar2d();
    // A hit at the base can come out slightly behind it, and rounding grows with the coordinates,
    // so the larger of the two tolerances decides.
    return (point - base).dotProduct(unit) < -std::max(kIntersectionTolerance, 2 * roundingAt({point, base}));
  };
  const KyGePoint3d* end = std::remove_if(points.begin() + before, points.end(), isBehind);
  points.setLogicalLength(static_cast<int32_t>(end - points.begin()));
  return points.isEmpty() ? Kyad::eInvalidInput : status;
}

ErrorStatus QvUnboundedLine::getClosestPointTo(const KyGePoint3d& given, KyGePoint3d& closest, bool) const {
  return QvStraightCurve::getClosestPointTo(given, closest, true);
}

ErrorStatus QvUnboundedLine::getSamplePoints(double, QvPointArray&, KyArray<double>&) const {
  return Kyad::eUnsupported;
}

ErrorStatus QvUnboundedLine::getOffsetCurvesEx(double distance, QvNewEntities& curves,
                                               const KyGePoint3d& sidePoint) const {
  KyGeVector3d offset;
  if (!findOffset(distance, sidePoint, offset)) return Kyad::eInvalidInput;
  // Created through its runtime class, so that a ray gives a ray and the cast holds. The direction
  // is stored with length 1: where the source's has length 5, its far end lies 5e6 away, the new
  // one's 1e6.
  auto* moved = static_cast<QvUnboundedLine*>(isA()->create());
  moved->base_ = base_ + offset;
  moved->direction_ = direction_.normal();
  curves.append(moved);
  return Kyad::eOk;
}

std::unique_ptr<KyDbLine> QvUnboundedLine::getTmpLine() const {
  KyGePoint3d start, end;
  getStartPoint(start);
  getEndPoint(end);
  return std::make_unique<KyDbLine>(start, end);
}

// The order of these calls is the order on file.
void QvUnboundedLine::fields(QvFields& f) {
  f.Point3d(base_);
  f.Vector3d(direction_);
}
