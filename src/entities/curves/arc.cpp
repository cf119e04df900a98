/*
 * Keeps a circular arc as a center, a radius and two angles in its own plane, and answers
 * questions about it. Angles from callers pass through storedAngle and storedEnd, while curves
 * from plane geometry come in through take, which also makes a downward normal face up. For most
 * plane questions planeCurve gives the arc as seen from above. Edits by three points, by transform
 * and by the grips on the arc end in take, so a change to its rules reaches them all.
 */
#include "entities/curves/arc.h"

#include <algorithm>
#include <cmath>

#include "display/world/world_draw.h"
#include "geometry/basics/tolerances.h"

using Kyad::ErrorStatus;

namespace {

enum Grip { kStart, kEnd, kMiddle, kCenter };

// Angles are reached by sums, which may miss the end of the turn by this much.
constexpr double kSlack = 1e-10;

// In [0, 2 pi]. A negative full turn is kept as a positive one.
double storedAngle(double angle) {
  // Both ends of the range stay as they are, since an arc from 0 to 2 pi needs them to differ.
  // Outside it, -pi/2 becomes 3 pi/2 and 5 pi/2 becomes pi/2.
  if (angle >= 0 && angle <= kgeTurn) return angle;
  const double rest = std::fmod(angle, kgeTurn);
  return angle < 0 ? rest + kgeTurn : rest;
}

// An arc with equal angles has no length, so one of a whole turn ends just before its start.
double storedEnd(double start, double end) {
  const double from = storedAngle(start), to = storedAngle(end);
  // From 1 to 1 + 2 pi both angles come out as about 1, so the end moves to the nearest double
  // below the start. From 0 to 2 pi the stored angles still span the turn and are kept.
  if (!isFullTurn(start, end) || raiseEnd(from, to) - from > kSlack) return to;
  return from > 0 ? std::nextafter(from, 0) : kgeTurn;
}

// A circle through them would have some 400,000 times their distance as its radius, or more.
bool areOnOneLine(const KyGePoint2d& a, const KyGePoint2d& b, const KyGePoint2d& c) {
  const double ab = a.distanceTo(b), bc = b.distanceTo(c), ac = a.distanceTo(c);
  const double area = std::abs((b - a).crossProduct(c - a));
  // The circle through the points has the radius ab * bc * ac / (2 * area), as area is twice that
  // of the triangle. The negated comparison also refuses NaN.
  return !(area * std::max({ab, bc, ac}) > 1.1920928955078125e-06 * ab * bc * ac);
}

}  // namespace

KyDbArc::KyDbArc(const KyGePoint3d& center, double radius, double startAngle, double endAngle)
    : QvCircularCurve(center, radius),
      startAngle_(storedAngle(startAngle)),
      endAngle_(storedEnd(startAngle, endAngle)) {}

ErrorStatus KyDbArc::setStartAngle(double angle) { return store(startAngle_, storedAngle(angle)); }
// A whole turn is judged against the stored start, so a new start must be set before its end.
ErrorStatus KyDbArc::setEndAngle(double angle) { return store(endAngle_, storedEnd(startAngle_, angle)); }

ErrorStatus KyDbArc::computeArc(const KyGePoint3d& start, const KyGePoint3d& middle, const KyGePoint3d& end) {
  assertWriteEnabled();
  const KyGePoint2d a = start.convertXYPlanar2d(), b = middle.convertXYPlanar2d(),
                    c = end.convertXYPlanar2d();
  if (a == b || b == c || a == c || areOnOneLine(a, b, c)) return Kyad::eInvalidInput;
  take({a, b, c});
  // take changes only a normal that faces down, so a tilted one is set upright here.
  entityImp()->setNormal(KyGeVector3d::kZAxis);
  return Kyad::eOk;
}

ErrorStatus KyDbArc::correctMirror() {
  assertWriteEnabled();
  if (facesDown()) take(planeCurve());
  return Kyad::eOk;
}

KyGeCircArc3d KyDbArc::getKyGeCircArc3d() const {
  return KyGeCircArc3d().set(center(), normal(), directionAt(startAngle_), radius(), 0, sweep());
}

// Seen from above, an arc that faces down runs clockwise and counts from the other side.
KyGeCircArc2d KyDbArc::planeCurve() const {
  // Facing straight down, an arc from 0 to pi/2 starts to the left of its center and runs
  // clockwise to the top.
  const KyGeVector2d reference = facesDown() ? -KyGeVector2d::kXAxis : KyGeVector2d::kXAxis;
  return {center().convertXYPlanar2d(), radius(), startAngle_, endAngle_, reference, facesDown()};
}

bool KyDbArc::facesDown() const { return kgeFacesDown(normal()); }

// From 3 pi/2 to pi/2 the end is raised to 5 pi/2, which gives pi. Equal angles give 0.
double KyDbArc::sweep() const { return std::min(raiseEnd(startAngle_, endAngle_) - startAngle_, kgeTurn); }

// Equal angles count as a whole turn here.
double KyDbArc::middleAngle() const {
  return startAngle_ + (endAngle_ == startAngle_ ? kgeTurn : sweep()) / 2;
}

KyGeVector3d KyDbArc::directionAt(double angle) const {
  return KyGeMatrix3d::planeToWorld(normal()) * KyGeVector3d(std::cos(angle), std::sin(angle), 0);
}

KyDbArc* KyDbArc::newArc(double radius, double startAngle, double endAngle) const {
  auto* arc = new KyDbArc(center(), radius, startAngle, endAngle);
  arc->entityImp()->setNormal(normal());
  return arc;
}

void KyDbArc::take(const KyGeCircArc2d& curve) {
  place(curve.center(), curve.radius());
  if (facesDown()) entityImp()->setNormal(KyGeVector3d::kZAxis);
  double start = 0, end = 0;
  curve.getAbsoluteAngles(start, end);
  // A start at the very end of the turn is the same place as 0, so 2 pi to 5 pi/2 becomes 0 to
  // pi/2.
  if (start > kgeTurn - kSlack) {
    end -= start;
    start = 0;
  }
  startAngle_ = start;
  // From 3 pi/2 to 5 pi/2 the end becomes pi/2. One that passes the full turn by no more than
  // kSlack is held there, since near 0 it would leave an arc from 0 without length.
  endAngle_ = end > kgeTurn + kSlack ? end - kgeTurn : std::min(end, kgeTurn);
}

bool KyDbArc::worldDraw(KyGiWorldDraw* draw) {
  KyGiWorldGeometry& geometry = draw->geometry();
  if (normal() == KyGeVector3d::kZAxis) {
    geometry.Arc(center(), radius(), startAngle_, endAngle_);
  } else {
    geometry.circularArc(center(), radius(), normal(), directionAt(startAngle_), sweep());
  }
  return true;
}

// Always exact: it takes no time that would be worth saving.
ErrorStatus KyDbArc::getGeomExtents(KyDbExtents& extents, bool) const {
  KyGePoint2d min, max;
  planeCurve().orthoBoundBlock().getMinMaxPoints(min, max);
  return extents.set(min, max);
}

ErrorStatus KyDbArc::getArea(double& area) const {
  area = 0;
  planeCurve().area(0, sweep(), area);
  return Kyad::eOk;
}

ErrorStatus KyDbArc::transformBy(const KyGeMatrix3d& transform) {
  assertWriteEnabled();
  KyGeCircArc2d curve = planeCurve();
  curve.transformBy(transform.convertToLocalXYPlane());
  take(curve);
  return Kyad::eOk;
}

ErrorStatus KyDbArc::getGripPoints(QvPointArray& points, QvIntegerArray&, QvIntegerArray&) const {
  for (const double angle : {startAngle_, endAngle_, middleAngle()}) points.append(pointAt(angle));
  points.append(center());
  return Kyad::eOk;
}

ErrorStatus KyDbArc::getGripBasePointsIndex(QvIntegerArray& indices) const {
  for (const int32_t base : {int32_t{kCenter}, int32_t{kCenter}, int32_t{kCenter}, -1}) indices.append(base);
  return Kyad::eOk;
}

ErrorStatus KyDbArc::moveGripPointsAt(const QvIntegerArray& indices, const KyGeVector3d& offset) {
  assertWriteEnabled();
  if (indices.isEmpty()) return Kyad::eOk;
  if (indices[0] == kCenter) {
    place(center() + offset, radius());
    return Kyad::eOk;
  }
  QvPointArray grips;
  gripPoints(grips);
  // Only the first index counts, and an unknown one moves the middle. Take the upper half of a
  // circle of radius 1 around the origin: its middle pulled up by 1 gives the center (0, 0.75) and
  // the radius 1.25. Pulled down onto the chord, it is refused and the arc stays.
  grips[indices[0] == kStart || indices[0] == kEnd ? indices[0] : kMiddle] += offset;
  return computeArc(grips[kStart], grips[kMiddle], grips[kEnd]);
}

ErrorStatus KyDbArc::getOsnapPoints(int32_t mode, int64_t marker, const KyGePoint3d& pick,
                                    const KyGePoint3d& last, const KyGeMatrix3d& view, QvPointArray& points,
                                    QvIntegerArray& geometryIds) const {
  if (mode == KyDb::kSnapEnd) {
    points.append(planeCurve().startPoint());
    points.append(planeCurve().endPoint());
  } else if (mode == KyDb::kSnapMiddle) {
    points.append(planeCurve().evalPoint(middleAngle()));
  } else if (mode == KyDb::kSnapTangent) {
    // These belong to the whole circle, so they may lie where the arc has no piece.
    appendTangentPoints(last, points);
  }
  return QvCircularCurve::getOsnapPoints(mode, marker, pick, last, view, points, geometryIds);
}

ErrorStatus KyDbArc::getStartPoint(KyGePoint3d& point) const {
  point = pointAt(startAngle_);
  return Kyad::eOk;
}

ErrorStatus KyDbArc::getEndPoint(KyGePoint3d& point) const {
  point = pointAt(endAngle_);
  return Kyad::eOk;
}

ErrorStatus KyDbArc::getDistAtParam(double param, double& distance) const {
  const KyGeInterval range = planeCurve().kernelCurve().getInterval();
  if (!(param >= range.lower - kSlack && param <= range.upper + kSlack)) return Kyad::eInvalidInput;
  distance = (param - range.lower) * radius();
  return Kyad::eOk;
}

ErrorStatus KyDbArc::getParamAtDist(double distance, double& param) const {
  const KyGeInterval range = planeCurve().kernelCurve().getInterval();
  const double found = range.lower + distance / radius();
  const double slack = std::max(kSlack, KyGe::kWalkError * (range.upper - range.lower));
  // With radius 0 the division gives infinity or NaN, and the negated test refuses both. What
  // passes by rounding alone is clamped to the range.
  if (!(found >= range.lower - slack && found <= range.upper + slack)) return Kyad::eInvalidInput;
  param = std::clamp(found, range.lower, range.upper);
  return Kyad::eOk;
}

// The point must lie on the arc; other planar curves take the nearest point.
ErrorStatus KyDbArc::getDistAtPoint(const KyGePoint3d& point, double& distance) const {
  return QvParametricCurve::getDistAtPoint(point, distance);
}

ErrorStatus KyDbArc::getOffsetCurvesEx(double distance, QvNewEntities& curves,
                                       const KyGePoint3d& sidePoint) const {
  const KyGePoint2d side = sidePoint.convertXYPlanar2d(), nearest = planeCurve().closestPointTo(side);
  if (!std::isfinite(side.distanceTo(nearest))) return Kyad::eNoOffset;
  // Compares the directions from the nearest point to the side point and to the center. Beyond an
  // end, the tangent at that end divides the sides. A point on the arc itself gives 0 and counts
  // as inside.
  const bool isInside = (side - nearest).dotProduct(center().convertXYPlanar2d() - nearest) >= 0;
  curves.append(newArc(offsetRadius(distance, isInside), startAngle_, endAngle_));
  return Kyad::eOk;
}

ErrorStatus KyDbArc::getSplitCurves(const KyArray<double>& params, QvNewEntities& curves) const {
  std::optional<KyArray<double>> cuts = cutsAt(params);
  if (!cuts) return Kyad::eInvalidInput;
  const KyGeInterval range = planeCurve().kernelCurve().getInterval();
  cuts->append(range.upper);
  double from = range.lower;
  for (const double cut : *cuts) {
    // A cut at either end gives no piece. For a range from 0 to 3, cuts at 0, 1 and 2 give 0 to 1,
    // 1 to 2 and 2 to 3; without cuts one copy of the whole arc is appended.
    if (cut > from) curves.append(newArc(radius(), from, cut));
    from = cut;
  }
  return Kyad::eOk;
}

void KyDbArc::fields(QvFields& f) {
  QvCircularCurve::fields(f);
  f.Real(startAngle_);
  f.Real(endAngle_);
}
