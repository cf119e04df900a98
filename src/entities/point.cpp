/*
 * Handles a point entity whose whole geometry is one position: it is the box, the only grip and
 * the node snap. Transforming and grip moves both end in setPosition, whose status the caller
 * gets.
 */
#include "entities/point.h"

using Kyad::ErrorStatus;

ErrorStatus KyDbPoint::getGeomExtents(KyDbExtents& extents, bool) const {
  return extents.set(position(), position());
}

ErrorStatus KyDbPoint::transformBy(const KyGeMatrix3d& transform) {
  return setPosition(transform * position());
}

ErrorStatus KyDbPoint::getGripPoints(KyDbPointArray& points, uint32_t) const {
  points.append(position());
  return Kyad::eOk;
}

ErrorStatus KyDbPoint::moveGripPointsAt(const KyDbIntArray& indices, const KyGeVector3d& offset) {
  // Any first index but 0, or no index, sets the position it already has.
  return setPosition(!indices.isEmpty() && indices[0] == 0 ? position() + offset : position());
}

ErrorStatus KyDbPoint::getOsnapPoints(int32_t mode, int64_t, const KyGePoint3d&, const KyGePoint3d&,
                                      const KyGeMatrix3d&, KyDbPointArray& points, KyDbIntArray&) const {
  if (mode == KyDb::kSnapNode) points.append(position());
  return Kyad::eOk;
}

void KyDbPoint::fields(QvFields& f) {
  // The order is the filed layout: position first, then rotation.
  f.Point3d(getKyDbPointImp()->position);
  f.Enum<&QvFields::Real>(getKyDbPointImp()->ecsRotation);
}
