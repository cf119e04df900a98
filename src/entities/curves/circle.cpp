/*
 * Answers for a whole circle mostly by direct formulas on its center and radius, without going
 * through plane geometry. Grips, quadrant snaps and grip edits share one table of directions,
 * whose positions are the grip numbers. Splitting by points turns each into an angle and hands
 * these to the split by parameters, which produces arcs, as a piece of a circle is no longer a
 * circle.
 */
#include "entities/curves/circle.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <vector>

#include "database/runtime/engine_switches.h"
#include "display/world/world_draw.h"
#include "entities/curves/arc.h"
#include "geometry/basics/turns.h"

using Kyad::ErrorStatus;

namespace {

// Grip numbers index this table, and the center follows as number 4, so a new order here changes
// what each grip does.
constexpr std::array<KyGeVector3d, 4> kQuadrants{KyGeVector3d{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}};
constexpr int32_t kCenterGrip = 4;

}  // namespace

KyDbCircle::KyDbCircle(const KyGePoint3d& center, const KyGeVector3d& normal, double radius)
    : QvCircularCurve(center, radius) {
  entityImp()->setNormal(normal);
}

bool KyDbCircle::worldDraw(KyGiWorldDraw* draw) {
  if (!is2d()) return true;
  draw->geometry().circle(center(), radius(), KyGeVector3d::kZAxis);
  return false;
}

ErrorStatus KyDbCircle::getGeomExtents(KyDbExtents& extents, bool) const {
  const KyGeVector3d corner(radius(), radius(), 0);
  return extents.set(center() - corner, center() + corner);
}

ErrorStatus KyDbCircle::getArea(double& area) const {
  area = radius() * std::numbers::pi * radius();
  return Kyad::eOk;
}

ErrorStatus KyDbCircle::transformBy(const KyGeMatrix3d& transform) {
  assertWriteEnabled();
  // Only the scale along X reaches the radius: factors of 2 in X and 3 in Y double it. The normal
  // stays as it is.
  place(transform * center(), radius() * (transform * KyGeVector3d::kXAxis).length());
  return Kyad::eOk;
}

ErrorStatus KyDbCircle::getGripPoints(QvPointArray& points, QvIntegerArray&, QvIntegerArray&) const {
  for (const KyGeVector3d& quadrant : kQuadrants) points.append(center() + quadrant * radius());
  // With radius 0 the four quadrant grips already lie on the center, and pulling one gives the
  // circle a size instead of moving it.
  if (radius() != 0) points.append(center());
  return Kyad::eOk;
}

ErrorStatus KyDbCircle::getGripBasePointsIndex(QvIntegerArray& indices) const {
  for (const int32_t base : {kCenterGrip, kCenterGrip, kCenterGrip, kCenterGrip, -1}) indices.append(base);
  return Kyad::eOk;
}

ErrorStatus KyDbCircle::moveGripPointsAt(const QvIntegerArray& indices, const KyGeVector3d& offset) {
  assertWriteEnabled();
  if (indices.isEmpty()) return Kyad::eOk;
  const int32_t grip = indices[0];
  if (grip == kCenterGrip) {
    place(center() + offset, radius());
  } else {
    const KyGeVector3d& quadrant = kQuadrants[grip > 0 && grip < kCenterGrip ? grip : 0];
    // The new radius is the distance from the center to the moved grip: with radius 3, the right
    // grip moved by (0, 4, 0) gives 5.
    place(center(), (quadrant * radius() + offset).length());
  }
  return Kyad::eOk;
}

ErrorStatus KyDbCircle::getOsnapPoints(int32_t mode, int64_t marker, const KyGePoint3d& pick,
                                       const KyGePoint3d& last, const KyGeMatrix3d& view,
                                       QvPointArray& points, QvIntegerArray& geometryIds) const {
  if (mode == KyDb::kSnapQuadrant) {
    // Snaps go counter-clockwise from the right, unlike the grips.
    for (const int quadrant : {0, 2, 1, 3}) points.append(center() + kQuadrants[quadrant] * radius());
  } else if (mode == KyDb::kSnapTangent) {
    // The host may ask for the point that faces `last` instead.
    const uint16_t wanted = Qv::GetOsmodExParam();
    if (wanted == 0) appendTangentPoints(last, points);
    if (wanted == 1) points.append(center() + (last - center()).normal() * radius());
  }
  return QvCircularCurve::getOsnapPoints(mode, marker, pick, last, view, points, geometryIds);
}

ErrorStatus KyDbCircle::getStartPoint(KyGePoint3d& point) const {
  // Only x and y are written; z keeps what the caller had in the point.
  point.set(center().x + radius(), center().y, point.z);
  return Kyad::eOk;
}

ErrorStatus KyDbCircle::getEndPoint(KyGePoint3d& point) const { return getStartPoint(point); }

ErrorStatus KyDbCircle::getOffsetCurvesEx(double distance, QvNewEntities& curves,
                                          const KyGePoint3d& sidePoint) const {
  // A point on the circle itself counts as outside, so the radius grows.
  const bool isInside = radius() > sidePoint.distanceTo(center());
  curves.append(new KyDbCircle(center(), KyGeVector3d::kZAxis, offsetRadius(distance, isInside)));
  return Kyad::eOk;
}

ErrorStatus KyDbCircle::getSplitCurves(const QvPointArray& points, QvNewEntities& curves) const {
  KyArray<double> params;
  for (const KyGePoint3d& point : points) {
    if (!std::isfinite(point.x + point.y)) return Kyad::eInvalidInput;
    params.append(planeCurve().paramOf(point.convertXYPlanar2d()));
  }
  return getSplitCurves(params, curves);
}

ErrorStatus KyDbCircle::getSplitCurves(const KyArray<double>& params, QvNewEntities& curves) const {
  KyArray<double> angles;
  // Brings each angle into one turn, so -pi/2 becomes 3 pi/2. An infinite one turns into NaN here,
  // which cutsAt then refuses.
  for (const double param : params) angles.append(param - kgeTurn * std::floor(param / kgeTurn));
  const std::optional<KyArray<double>> cuts = cutsAt(angles);
  if (!cuts || cuts->isEmpty()) return Kyad::eInvalidInput;
  // Both ends of the circle are one place.
  const bool isSeamTwice = cuts->length() > 1 && (*cuts)[0] == 0 && *(cuts->end() - 1) == kgeTurn;
  const int32_t count = cuts->length() - isSeamTwice;
  // Starting at the first cut after the first parameter makes the piece that begins at that
  // parameter come last. For pi and then pi/2 the arcs run from pi/2 to pi and from pi round to
  // pi/2.
  const auto next = std::upper_bound(cuts->begin(), cuts->begin() + count, angles[0]) - cuts->begin();
  for (int32_t i = 0; i < count; ++i) {
    const double from = (*cuts)[(next + i) % count], to = (*cuts)[(next + i + 1) % count];
    // A single cut leaves one arc of a whole turn; equal angles would give it no length.
    curves.append(new KyDbArc(center(), radius(), from, count == 1 ? from + kgeTurn : to));
  }
  return Kyad::eOk;
}
