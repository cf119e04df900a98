/*
 * Implements a straight line by its two end points, from which extents, grips, snaps and offset
 * are derived. The grip methods share one numbering, which must stay the same in all of them.
 */
#include "entities/curves/line.h"

#include "display/world/world_draw.h"

using Kyad::ErrorStatus;

namespace {

// The order matches the points from getGripPoints(), and the other grip methods rely on it.
enum Grip { kStart, kMiddle, kEnd };

}  // namespace

bool KyDbLine::worldDraw(KyGiWorldDraw* draw) {
  draw->geometry().line(start_, end_);
  return true;
}

ErrorStatus KyDbLine::getGeomExtents(KyDbExtents& extents, bool) const { return extents.set(start_, end_); }

// Two ends are enough, as a straight line stays straight under the matrix: (0, 5) and (3, 1) span
// the box from (0, 1) to (3, 5).
KgeBox2d KyDbLine::boxOfShape(const KyGeMatrix2d& toPlane) const {
  KgeBox2d box;
  for (const KyGePoint3d& end : {start_, end_}) box.add(toPlane * end.convertXYPlanar2d());
  return box;
}

ErrorStatus KyDbLine::transformBy(const KyGeMatrix3d& transform) {
  assertWriteEnabled();
  start_.transformBy(transform);
  end_.transformBy(transform);
  return Kyad::eOk;
}

ErrorStatus KyDbLine::getGripPoints(QvPointArray& points, QvIntegerArray&, QvIntegerArray&) const {
  for (const KyGePoint3d& grip : {start_, middle(), end_}) points.append(grip);
  return Kyad::eOk;
}

ErrorStatus KyDbLine::getGripBasePointsIndex(QvIntegerArray& indices) const {
  // The start refers to the end and the end to the start, so the base is the point that stays put.
  // The middle has none, because dragging it moves both.
  for (const int32_t base : {int32_t{kEnd}, -1, int32_t{kStart}}) indices.append(base);
  return Kyad::eOk;
}

ErrorStatus KyDbLine::moveGripPointsAt(const QvIntegerArray& indices, const KyGeVector3d& offset) {
  assertWriteEnabled();
  if (indices.isEmpty()) return Kyad::eOk;
  const int32_t grip = indices[0];
  // The middle grip passes both tests, which shifts the line without changing its length or
  // direction. An unknown index changes nothing.
  if (grip == kStart || grip == kMiddle) start_ += offset;
  if (grip == kEnd || grip == kMiddle) end_ += offset;
  return Kyad::eOk;
}

ErrorStatus KyDbLine::getOsnapPoints(int32_t mode, int64_t marker, const KyGePoint3d& pick,
                                     const KyGePoint3d& last, const KyGeMatrix3d& view, QvPointArray& points,
                                     QvIntegerArray& geometryIds) const {
  if (mode == KyDb::kSnapEnd) {
    points.append(start_);
    points.append(end_);
  } else if (mode == KyDb::kSnapMiddle) {
    points.append(middle());
  }
  // The base class is asked in every mode, also after points were added above, and appends to the
  // same arrays.
  return QvStraightCurve::getOsnapPoints(mode, marker, pick, last, view, points, geometryIds);
}

ErrorStatus KyDbLine::getStartPoint(KyGePoint3d& point) const {
  point = start_;
  return Kyad::eOk;
}

ErrorStatus KyDbLine::getEndPoint(KyGePoint3d& point) const {
  point = end_;
  return Kyad::eOk;
}

ErrorStatus KyDbLine::getOffsetCurvesEx(double distance, QvNewEntities& curves,
                                        const KyGePoint3d& sidePoint) const {
  KyGeVector3d offset;
  // Nothing is created unless an offset was found. Both ends then move by the same vector, which
  // keeps the new line parallel and equally long.
  if (!findOffset(distance, sidePoint, offset)) return Kyad::eNoOffset;
  curves.append(new KyDbLine(start_ + offset, end_ + offset));
  return Kyad::eOk;
}

// Reading and writing share this order, start before end, so it must not change.
void KyDbLine::fields(QvFields& f) {
  f.Point3d(start_);
  f.Point3d(end_);
}
