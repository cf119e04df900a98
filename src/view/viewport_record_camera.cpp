/*
 * Works out the eye, target and up vector of a view from a viewport record. direction() gives the
 * axis, upVector() turns the Y axis of the plane across it by the twist, and getTarget() and
 * calcCenterPoint() convert opposite ways between that plane and the world. setView() puts the
 * results together.
 */
#include "view/viewport_record_camera.h"

namespace Qv3d {

KyGeVector3d KyDbViewportRecordCamera::direction(const KyDbViewportTableRecord* record) {
  const KyGeVector3d direction = record->viewDirection();
  const double length = direction.length();
  // NaN fails the first test and infinity the second, so both fall back to Z as a zero direction
  // does.
  return length > 0 && std::isfinite(length) ? direction : KyGeVector3d::kZAxis;
}

KyGeVector3d KyDbViewportRecordCamera::upVector(const KyDbViewportTableRecord* record) {
  const KyGeVector3d toEye = direction(record);
  return (KyGeMatrix3d::planeToWorld(toEye) * KyGeVector3d::kYAxis).rotateBy(record->viewTwist(), toEye);
}

KyGePoint3d KyDbViewportRecordCamera::getTarget(const KyDbViewportTableRecord* record) {
  const KyGePoint2d center = record->centerPoint();
  // Seen from above without twist, up is Y and the direction Z, so right comes out as X.
  const KyGeVector3d up = upVector(record), right = up.crossProduct(direction(record)).normal();
  return record->target() + right * center.x + up * center.y;
}

KyGePoint2d KyDbViewportRecordCamera::calcCenterPoint(const KyDbViewportTableRecord* record,
                                                      const KyGePoint3d& point) {
  const KyGeVector3d up = upVector(record), right = up.crossProduct(direction(record)).normal();
  const KyGeVector3d way = point - record->target();
  return {way.dotProduct(right), way.dotProduct(up)};
}

bool KyDbViewportRecordCamera::is3DViewport(const KyDbViewportTableRecord* record) {
  return !(record->viewDirection().normal() == KyGeVector3d::kZAxis);
}

void KyDbViewportRecordCamera::setView(const KyDbViewportTableRecord* record) {
  constexpr double kFinest = 1e-7;
  target = getTarget(record);
  up = upVector(record);
  KyGeVector3d toEye = direction(record);
  const double length = toEye.length() > kFinest ? toEye.length() : 1;
  // Far from the origin a short way to the eye would be lost in its coordinates.
  const double shortest = kFinest * std::abs(toEye.dotProduct(target.asVector())) / length;
  // With a unit direction along Z and a target at z = 1e9, shortest is 100, so the eye moves from
  // 1 to 100 units away.
  if (shortest > kFinest && length <= shortest) toEye *= shortest / length;
  position = target + toEye;
}

}  // namespace Qv3d
