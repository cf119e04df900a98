// The crossings of lines and arcs, which need no search.

#include "curvekernel/algorithms/pair.h"
#include "curvekernel/curves/arc.h"
#include "curvekernel/curves/line.h"
#include "geometry/curves/ellipse2d.h"
#include "geometry/curves/ellipse_intersection.h"

namespace {

// Directions whose cosine differs from 1 by no more than this are parallel: up to 0.18 degrees.
constexpr double kSameDirection = 5e-6;

// The parameter of the foot of a point on the extended line; 0 on one that has no length.
double footParam(const QvBaseGeoLine& line, const KyGePoint3d& p) {
  // The direction isn't a unit vector, so the product is divided by its squared length: with a
  // direction of length 2, a foot 3 units from the base point is at 6 / 4 = 1.5.
  const KyGeVector3d step = line.direction();
  return step.length() <= QvBase::kTiny ? 0 : step.dotProduct(p - line.basePoint()) / step.lengthSqrd();
}

// The whole ellipse of an arc that lies parallel to the XY plane.
KyGeEllipArc2d wholeEllipse(QvBaseEllipArc arc) {
  // The arc is a copy, so changing its axes leaves the caller's arc and its angles as they were.
  double theta;
  arc.orthogonaliseAxes(&theta);
  const KyGeVector2d major(arc.majorAxis().x, arc.majorAxis().y), minor(arc.minorAxis().x, arc.minorAxis().y);
  return {arc.center().convertXYPlanar2d(), major, minor, major.length(), minor.length(), 0, QvBase::k2PI};
}

// Heights are dropped, and the points may lie outside the sweep of either arc; a caller that wants
// the arcs alone has to filter them.
KyArray<KyGePoint3d> commonPoints(const QvBaseEllipArc& a, const QvBaseEllipArc& b, double tol) {
  const KyGeEllipArc2d first = wholeEllipse(a), second = wholeEllipse(b);
  KyArray<KyGePoint3d> points;
  KyGeUtils::intersectCurveCurve(&first, &second, points, KyGeTol(tol));
  return points;
}

}  // namespace

int QvZxs::intersect(QvBaseDoubleArray* paramsA, QvBaseDoubleArray* paramsB, double) const {
  paramsA->removeAll();
  paramsB->removeAll();
  const QvBaseGeoLine &a = *qvBaseAsLine(first), &b = *qvBaseAsLine(second);
  KyGeVector3d unitA = a.direction(), unitB = b.direction();
  const double lengthA = unitA.normalizeGetLength(QvBase::kTiny),
               lengthB = unitB.normalizeGetLength(QvBase::kTiny);
  const double cosine = unitA.dotProduct(unitB);
  // Parallel lines yield no pair, even when they run opposite ways or lie on each other.
  if (QvT::IsEqual(std::abs(cosine), 1, QvBase::kTiny)) return kQvOk;
  double onA, onB;
  // A line without length gets parameter 0, the other one the foot of its base point. The
  // comparison below decides whether they meet.
  if (std::abs(cosine) <= QvBase::kTiny && (lengthA == 0 || lengthB == 0)) {
    onA = footParam(a, b.basePoint());
    onB = footParam(b, a.basePoint());
  } else {
    const KyGeVector3d normal = unitA.crossProduct(unitB), gap = b.basePoint() - a.basePoint();
    // The triple product leaves the distance along one line, and its length turns that into a
    // parameter. For A from (0,0,0) by (4,0,0) and B from (2,-1,0) by (0,2,0) the distances are 2
    // and 1, so both parameters are 0.5.
    onA = qvBaseVecTriple3(gap, unitB, normal) / (normal.lengthSqrd() * lengthA);
    onB = qvBaseVecTriple3(gap, unitA, normal) / (normal.lengthSqrd() * lengthB);
  }
  KyGePoint3d pointA, pointB;
  if (a.evalPoint(onA, &pointA) || b.evalPoint(onB, &pointB)) return kQvOk;
  const double slack = rounding();
  // Lines in space may pass each other.
  const double limit = std::max(std::max(pointA.asVector().length(), 1.0) * QvBase::kTiny, slack);
  // The points are compared first, because `qvBaseReaches` may move a parameter onto an end.
  if (!qvBasePointsEqual(pointA, pointB, limit) || !qvBaseReaches(a, onA, slack) ||
      !qvBaseReaches(b, onB, slack))
    return kQvOk;
  return appendParamPair(onA, onB, swapped, paramsA, paramsB);
}

int QvZxs::filletParams(double fracA, double fracB, double* radius, double* tA, double* tB) const {
  *tA = *tB = 0;
  KyGeVector3d unitA, unitB;
  double lengthA, lengthB;
  if (const int status = qvBaseCurveChordDirection(first, &unitA, &lengthA)) return status;
  if (const int status = qvBaseCurveChordDirection(second, &unitB, &lengthB)) return status;
  const double cosine = unitA.dotProduct(unitB);
  if (cosine + 1 < QvBase::kTiny) return kQvNothing;
  // The tangent of half the turn, 1 for a right angle. Times the radius it is the distance from
  // the corner to where the rounding begins.
  const double tangentOfHalf = std::sqrt(std::max(1 - cosine, 0.0) / (1 + cosine));
  const double room = std::min(lengthA * fracA, lengthB * fracB);
  // Lengths 10 and 4 with fractions of 0.5 leave room for 2, so at a right angle a radius of 3
  // becomes 2, which the caller gets back. Straight on, the product is 0 and nothing is divided.
  if (tangentOfHalf * *radius > room) *radius = room / tangentOfHalf;
  const double reach = tangentOfHalf * *radius;
  *tA = std::lerp(first->endParam(), first->startParam(), reach / lengthA);
  *tB = std::lerp(second->startParam(), second->endParam(), reach / lengthB);
  return kQvOk;
}

int QvXxTyYf::intersect(QvBaseDoubleArray* paramsA, QvBaseDoubleArray* paramsB, double tol) const {
  paramsA->removeAll();
  paramsB->removeAll();
  const QvBaseGeoLine& line = *qvBaseAsLine(first);
  const QvBaseEllipArc& arc = *qvBaseAsArc(second);
  const double slack = rounding();
  const KyGeVector3d along = line.direction().normal(), toCenter = arc.center() - line.basePoint();
  // Upwards, so that the order of the crossings doesn't depend on the arc's sense.
  const KyGeVector3d normal = arc.unitNormal() * (arc.isClockwise() ? -1 : 1);

  int count = 1;
  double angles[2];
  if (QvT::IsEqual(std::abs(normal.dotProduct(along)), 1, kSameDirection)) {
    angles[0] = arc.eccentricAngleOf(line.basePoint() +
                                     along * (normal.dotProduct(toCenter) / normal.dotProduct(along)));
  } else {
    // Seen along the normal, line and ellipse meet where x * cos + y * sin = -away, and `reach` is
    // the most the left side can be. For a circle of radius 5 whose centre is 3 off a line in its
    // plane, these are 5 and 3 or -3.
    const KyGeVector3d across = normal.crossProduct(along);
    const double x = across.dotProduct(arc.majorAxis()), y = across.dotProduct(arc.minorAxis());
    const double reach = std::hypot(x, y), away = across.dotProduct(toCenter);
    // Near a touch `away` is set to exactly `reach`; otherwise rounding could make no crossing of
    // it, or two close together.
    const bool isTouch = QvT::IsEqual(std::abs(away), reach, slack / 2);
    qvBaseSolveCosSin(x, y, isTouch ? std::copysign(reach, away) : away, &count, &angles[0], &angles[1]);
  }
  for (int i = 0; i < count; ++i) {
    KyGePoint3d onArc, onLine;
    // The point before the angle is moved onto an end: on a large arc that is a long way.
    if (arc.evalPoint(angles[i], &onArc) || !qvBaseReaches(arc, angles[i], slack)) continue;
    // The angles may come from a view along the normal, where a slanting line can pass above or
    // below the arc. Only the distance in space settles it.
    double t = footParam(line, onArc);
    if (!line.evalPoint(t, &onLine) && onArc.distanceTo(onLine) < std::max(tol, slack) &&
        qvBaseReaches(line, t, slack))
      appendParamPair(t, angles[i], swapped, paramsA, paramsB);
  }
  return kQvOk;
}

int QvTyQxEllipArc::intersect(QvBaseDoubleArray* paramsA, QvBaseDoubleArray* paramsB, double tol) const {
  const QvBaseEllipArc &a = *qvBaseAsArc(first), &b = *qvBaseAsArc(second);
  if (!QvT::IsEqual(std::abs(a.unitNormal().dot(b.unitNormal())), 1, kSameDirection))
    return QvQxPair::intersect(paramsA, paramsB, tol);
  paramsA->removeAll();
  paramsB->removeAll();
  if (!a.isCoplanarWith(b)) return kQvOk;
  if (a.isCircular() && b.isCircular()) {
    intersectCircles(paramsA, paramsB);
  } else {
    intersectEllipses(paramsA, paramsB, std::max({tol, rounding(), QvBase::kTiny}));
  }
  return kQvOk;
}

void QvTyQxEllipArc::intersectCircles(QvBaseDoubleArray* paramsA, QvBaseDoubleArray* paramsB) const {
  const QvBaseEllipArc *smaller = qvBaseAsArc(first), *larger = qvBaseAsArc(second);
  const bool isSecondSmaller = larger->maxRadius() < smaller->maxRadius();
  if (isSecondSmaller) std::swap(smaller, larger);
  const double small = smaller->maxRadius(), large = larger->maxRadius(), slack = rounding();
  const double distance = smaller->center().distanceTo(larger->center());
  // Circles meet at distances from large - small to large + small: 2 to 8 for radii 3 and 5. Those
  // about one centre give nothing, even when equal.
  if (!(distance > QvBase::kSmall && std::abs(distance - large) <= small + QvBase::kSmall)) return;

  // The law of cosines at the smaller circle's centre. Radii 3 and 5 at distance 4 give (-1 * 9 +
  // 9) / 24 = 0, so the crossings lie a quarter turn to either side of the larger centre.
  const double cosine = ((distance - large) * (distance + large) + small * small) / (2 * small * distance);
  const bool isTouch =
      !(std::abs(cosine) <= 0.999999999) || QvT::IsEqual(std::abs(distance - large), small, slack / 2);
  // A circle touching from inside does so on the side away from the larger centre, hence the half
  // turn.
  const double spread = !isTouch ? std::acos(cosine) : cosine <= 0 ? QvBase::kArcHalfTurn : 0;
  const double towards = smaller->eccentricAngleOf(larger->center());
  for (double onSmaller : {towards - spread, towards + spread}) {
    KyGePoint3d p;
    smaller->evalPoint(onSmaller, &p);
    double onLarger = larger->eccentricAngleOf(p);
    // Exchanging the circles reverses the pair, which flips `swapped` once more.
    if (qvBaseReaches(*smaller, onSmaller, slack) && qvBaseReaches(*larger, onLarger, slack))
      appendParamPair(onSmaller, onLarger, swapped != isSecondSmaller, paramsA, paramsB);
    if (isTouch) break;
  }
}

void QvTyQxEllipArc::intersectEllipses(QvBaseDoubleArray* paramsA, QvBaseDoubleArray* paramsB,
                                       double tol) const {
  const QvBaseEllipArc &a = *qvBaseAsArc(first), &b = *qvBaseAsArc(second);
  const QvBaseGeoAffine toWorld(a.unitNormal().scale(a.isClockwise() ? -1 : 1));
  QvBaseGeoAffine toPlane;
  if (toPlane.setToInverse(toWorld)) return;
  // Only these copies are laid parallel to the XY plane, as `wholeEllipse` needs. The angles below
  // are read off the unchanged arcs.
  QvBaseEllipArc flatA = a, flatB = b;
  flatA.transformBy(toPlane);
  flatB.transformBy(toPlane);
  for (KyGePoint3d p : commonPoints(flatA, flatB, tol)) {
    // The height above the arcs' plane changes no angle.
    toWorld.transformPoint(p, p);
    double onA = a.eccentricAngleOf(p), onB = b.eccentricAngleOf(p);
    if (qvBaseReaches(a, onA, rounding()) && qvBaseReaches(b, onB, rounding()))
      appendParamPair(onA, onB, swapped, paramsA, paramsB);
  }
}

// Adds to `out` without clearing it. The angles of 0 don't matter, as whole ellipses are
// intersected.
void qvBaseAlignedEllipsesIntersect(std::vector<KyGePoint3d>* out, double h1, double k1, double a1, double b1,
                                    double h2, double k2, double a2, double b2) {
  const KyArray<KyGePoint3d> points =
      commonPoints({{h1, k1, 0}, {a1, 0, 0}, {0, b1, 0}, 0., 0.},
                   {{h2, k2, 0}, {a2, 0, 0}, {0, b2, 0}, 0., 0.}, QvBase::kTiny);
  out->insert(out->end(), points.begin(), points.end());
}
