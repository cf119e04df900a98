/*
 * Keeps an ellipse or elliptical arc as a center, a major axis direction, two radii and two polar
 * angles, and does much of its geometry on a plane curve built from them on demand. planeCurve()
 * takes the angles as seen from above, where a downward normal reverses them, and turns them into
 * eccentric parameters. Transforming, dragging an arc's end and splitting go the other way: they
 * find drawn angles, and setDrawnAngles() brings these back to the stored form. Stored angles may
 * lie in any turn and the direction may have any length, so the code that reads them puts them in
 * order first.
 */
#include "entities/curves/ellipse.h"

#include <algorithm>
#include <numbers>
#include <vector>

#include "display/world/world_draw.h"
#include "entities/blocks/block_reference.h"
#include "entities/curves/spline.h"
#include "entities/curves/unbounded_line.h"
#include "entities/polylines/polyline_intersection.h"
#include "geometry/curves/ellipse_intersection.h"
#include "geometry/figures/arc_angles.h"
#include "geometry/figures/ellipse_angles.h"

using Kyad::ErrorStatus;
using Angles = KyDbEllipseImp::Angles;

namespace {

// Before that, files held the angle of the major axis.
constexpr KyDb::KyDbQvEntityFileVersion kVersionWithAxis = 9;

// Index 2 has two meanings: the end point of an arc, or the second end of the major axis when the
// ellipse is closed. The numbers follow the order in which getGripPoints() appends its points.
enum Grip { kCenter, kStart, kEnd, kLastOfMajorAxis = 2 };

// The absolute value lets a sweep count as whole in either direction, so {kgeTurn, 0} passes as
// well as {0, kgeTurn}. A sweep of two turns doesn't.
bool isWhole(const Angles& angles) {
  constexpr double kNoGap = 1e-9;
  return QvT::IsEqual(std::abs(angles.end - angles.start), kgeTurn, kNoGap);
}

// The start in the first turn, the end not before it.
Angles inOrder(Angles angles) {
  // This must be asked before the angles are normalized, since a start and an end one turn apart
  // mark the same direction and the difference could get lost. The end is then set exactly one
  // turn after the start.
  const bool wasWhole = isWhole(angles);
  QvT::normalizeAngle(angles.start, &angles.end);
  if (wasWhole) angles.end = angles.start + kgeTurn;
  return angles;
}

// Turns, moves and scales evenly, without mirroring.
bool keepsAngles(const KyGeMatrix2d& matrix) {
  // A matrix without distortion sends the Y axis to the image of the X axis turned by a quarter.
  // Scaling by 2 gives (2, 0) and (0, 2), which fit; mirroring at the X axis gives (1, 0) and (0,
  // -1), where (0, 1) was needed. The tolerance grows with the scale.
  constexpr double kRounding = 1e-14;
  const KyGeVector2d x = matrix * KyGeVector2d::kXAxis, y = matrix * KyGeVector2d::kYAxis;
  return (x.perpVector() - y).length() <= kRounding * x.length();
}

}  // namespace

void KyDbEllipseImp::setDrawnAngles(const Angles& angles) {
  // seen() undoes itself, so it serves for both directions. With a downward normal, drawn angles 0
  // and a quarter turn are stored as three quarters and a whole turn, and come back as 0 and a
  // quarter.
  const Angles stored = seen(angles, isMirrored());
  startAngle = stored.start;
  endAngle = stored.end;
}

// Builds the curve from polar angles, which differ from the parameters unless the radii are equal.
// With a ratio of 0.5, a polar angle of 45 degrees becomes a parameter of about 63.4 degrees,
// because its tangent is divided by the ratio.
KyGeEllipArc2d KyDbEllipseImp::getGeEllipArc2d(bool mirrored) const {
  const Angles polar = inOrder(seen({startAngle, endAngle}, mirrored));
  const double start = KyGeTools::angleToParam(polar.start, radiusRatio());
  // A whole ellipse gets its end from the start instead of from its own conversion, so that the
  // sweep stays exactly one turn.
  const double end = isWhole(polar) ? start + kgeTurn : KyGeTools::angleToParam(polar.end, radiusRatio());
  KyGeVector2d major = KyGeVector2d(majorAxisDirection.x, majorAxisDirection.y).normal();
  // A direction without length, or one that points straight up, leaves nothing in the plane. The X
  // axis then stands in, so the curve still has two perpendicular axes.
  if (major.lengthSqrd() == 0) major = KyGeVector2d::kXAxis;
  return {center.convertXYPlanar2d(), major, major.perpVector(), majorRadius, minorRadius, start, end};
}

KyDbEllipse::KyDbEllipse() : QvPlanarCurve(std::make_unique<KyDbEllipseImp>()) {}

KyDbEllipse::KyDbEllipse(const KyGePoint3d& center, const KyGeVector3d& unitNormal,
                         const KyGeVector3d& majorAxis, double radiusRatio, double startAngle,
                         double endAngle)
    : KyDbEllipse() {
  set(center, majorAxis, radiusRatio, startAngle, endAngle);
  entityImp()->setNormal(unitNormal);
}

KyDbEllipseImp& KyDbEllipse::change() {
  assertWriteEnabled();
  return *getKyDbEllipsemp();
}

// The length of the axis becomes the major radius, and the ratio gives the minor one: an axis (4,
// 0, 0) with ratio 0.5 makes radii 4 and 2. The normal stays as it is, which is why the
// constructor sets it separately.
ErrorStatus KyDbEllipse::set(const KyGePoint3d& center, const KyGeVector3d& majorAxis, double radiusRatio,
                             double startAngle, double endAngle) {
  KyDbEllipseImp& data = change();
  data.center = center;
  data.majorAxisDirection = majorAxis;
  data.majorRadius = majorAxis.length();
  data.minorRadius = data.majorRadius * radiusRatio;
  data.startAngle = startAngle;
  data.endAngle = endAngle;
  return Kyad::eOk;
}

KyGePoint3d KyDbEllipse::center() const { return getKyDbEllipsemp()->center; }
ErrorStatus KyDbEllipse::setCenter(const KyGePoint3d& center) {
  return store(getKyDbEllipsemp()->center, center);
}
double KyDbEllipse::startAngle() const { return getKyDbEllipsemp()->startAngle; }
ErrorStatus KyDbEllipse::setStartAngle(double angle) { return store(getKyDbEllipsemp()->startAngle, angle); }
double KyDbEllipse::endAngle() const { return getKyDbEllipsemp()->endAngle; }
ErrorStatus KyDbEllipse::setEndAngle(double angle) { return store(getKyDbEllipsemp()->endAngle, angle); }
double KyDbEllipse::radiusRatio() const { return getKyDbEllipsemp()->radiusRatio(); }

// Only the minor radius changes. The ratio itself isn't stored, so a later change of the major
// radius alone changes it too.
ErrorStatus KyDbEllipse::setRadiusRatio(double ratio) {
  return store(getKyDbEllipsemp()->minorRadius, ratio * getKyDbEllipsemp()->majorRadius);
}

// The stored direction may have any length, so it is brought to length 1 before the radius is
// applied.
KyGeVector3d KyDbEllipse::majorAxis() const {
  return getKyDbEllipsemp()->majorAxisDirection.normal() * getKyDbEllipsemp()->majorRadius;
}

KyGeVector3d KyDbEllipse::minorAxis() const {
  return getKyDbEllipsemp()->majorAxisDirection.normal().perpVector() * getKyDbEllipsemp()->minorRadius;
}

// The minor radius keeps its length, so the ratio changes: with radii 4 and 2, an axis of length 8
// takes it from 0.5 to 0.25.
ErrorStatus KyDbEllipse::setMajorAxis(const KyGeVector3d& axis) {
  KyDbEllipseImp& data = change();
  data.majorAxisDirection = axis.normal();
  data.majorRadius = axis.length();
  return Kyad::eOk;
}

ErrorStatus KyDbEllipse::setMinorAxis(const KyGeVector3d& axis) {
  KyDbEllipseImp& data = change();
  // A quarter turn clockwise leads from the minor axis to the major one. A minor axis (0, 2, 0)
  // gives the direction (1, 0, 0) and the minor radius 2.
  data.majorAxisDirection = KyGeVector3d(axis.y, -axis.x, axis.z).normal();
  data.minorRadius = axis.length();
  return Kyad::eOk;
}

bool KyDbEllipse::isClosed() const {
  // This tolerance is wider than the one in isWhole(). An arc with a gap of 1e-6 is closed for the
  // area and the grips, while splitting still treats it as an arc with two ends.
  constexpr double kSmallGap = 1e-5;
  const Angles angles = inOrder({startAngle(), endAngle()});
  return QvT::IsEqual(angles.end - angles.start, kgeTurn, kSmallGap);
}

KyGeEllipArc2d KyDbEllipse::planeCurve() const {
  return getKyDbEllipsemp()->getGeEllipArc2d(getKyDbEllipsemp()->isMirrored());
}

KyDbEllipse* KyDbEllipse::newEllipse() const {
  const KyDbEllipseImp& data = *getKyDbEllipsemp();
  // The ratio 1 is only a placeholder. The constructor takes the radius from the length of the
  // direction, which needn't match, so both radii are copied afterwards. The angles are passed in
  // stored form, which fits because the normal is the same.
  auto* copy =
      new KyDbEllipse(data.center, normal(), data.majorAxisDirection, 1, data.startAngle, data.endAngle);
  copy->getKyDbEllipsemp()->majorRadius = data.majorRadius;
  copy->getKyDbEllipsemp()->minorRadius = data.minorRadius;
  return copy;
}

bool KyDbEllipse::worldDraw(KyGiWorldDraw* draw) {
  constexpr uint16_t kWithLineToCenter = 1;
  const KyDbEllipseImp& data = *getKyDbEllipsemp();
  if (draw->flag() & kWithLineToCenter) draw->geometry().line(draw->getCurrentPostion(), data.center);
  if (!is2d()) return true;
  // A whole ellipse is drawn from 0 to one turn wherever its stored start lies. The turn of the
  // major axis is passed separately, so the angles count from that axis.
  const Angles angles = isWhole(data.drawnAngles()) ? Angles{0, kgeTurn} : data.drawnAngles();
  draw->geometry().Ellipse(data.center, data.majorRadius, data.minorRadius, data.rotation(), angles.start,
                           angles.end);
  return true;
}

ErrorStatus KyDbEllipse::getGeomExtents(KyDbExtents& extents, bool) const {
  KyGePoint2d min, max;
  planeCurve().orthoBoundBlock().getMinMaxPoints(min, max);
  return extents.set(min, max);
}

ErrorStatus KyDbEllipse::getArea(double& area) const {
  const KyGeEllipArc2d curve = planeCurve();
  // A closed ellipse takes the plain formula, so a tiny gap doesn't matter: radii 3 and 2 give 6
  // times pi, about 18.85.
  if (!isClosed())
    return curve.area(curve.startAng(), curve.endAng(), area) ? Kyad::eOk : Kyad::eInvalidInput;
  area = std::numbers::pi * curve.majorRadius() * curve.minorRadius();
  return Kyad::eOk;
}

ErrorStatus KyDbEllipse::transformBy(const KyGeMatrix3d& transform) {
  KyDbEllipseImp& data = change();
  const KyGeMatrix2d matrix = transform.convertToLocalXYPlane();
  // The curve is copied before the fields change, since planeCurve() reads them. It holds the old
  // shape together with the old angles.
  KyGeEllipArc2d curve = planeCurve();
  curve.transformBy(matrix);
  data.center.set(curve.center().x, curve.center().y, data.center.z);
  data.majorAxisDirection = curve.majorAxis();
  data.majorRadius = curve.majorRadius();
  data.minorRadius = curve.minorRadius();
  // A whole ellipse needs no new angles, and a matrix without distortion turns the major axis
  // along with the ends, so their polar angles stay right. The remaining cases must find the ends
  // anew.
  if (isWhole(data.drawnAngles()) || keepsAngles(matrix)) return Kyad::eOk;

  // Mirroring makes the curve run clockwise. Its parameters are then swapped and counted the other
  // way, because the stored form is counter-clockwise as seen from above.
  const Angles params = KyDbEllipseImp::seen({curve.startAng(), curve.endAng()}, curve.isClockWise());
  // radiusRatio() already gives the new ratio here, as the radii were stored above. With the old
  // one the ends would land in the wrong places after uneven scaling. The end may come out smaller
  // than the start; inOrder() deals with that when the angles are read.
  Angles polar{KyGeTools::paramToAngle(params.start, radiusRatio()),
               KyGeTools::paramToAngle(params.end, radiusRatio())};
  QvT::normalizeAngle(polar.start);
  QvT::normalizeAngle(polar.end);
  data.setDrawnAngles(polar);
  return Kyad::eOk;
}

ErrorStatus KyDbEllipse::Mirror(const KyGePoint3d& first, const KyGePoint3d& second) {
  KyDbEllipseImp& data = change();
  // Two equal points don't define a line to mirror at.
  if (first == second) return Kyad::eInvalidInput;
  const KyGeMatrix3d mirroring = KyGeMatrix3d::mirroring(first, second);
  data.majorAxisDirection = mirroring * majorAxis();
  data.center.transformBy(mirroring);
  // Mirroring reverses the direction of counting, so start and end change places: an arc from 0 to
  // a quarter turn now runs from three quarters to a whole turn, counted from the mirrored axis.
  // This holds for stored angles whichever way the normal points.
  const Angles mirrored = KyDbEllipseImp::seen({data.startAngle, data.endAngle}, true);
  data.startAngle = mirrored.start;
  data.endAngle = mirrored.end;
  return Kyad::eOk;
}

ErrorStatus KyDbEllipse::intersectWith(const KyDbEntity* other, KyDb::Intersect type, QvPointArray& points,
                                       int64_t thisMarker, int64_t otherMarker, int32_t extendFlags) const {
  if (!other || other == this) return Kyad::eInvalidInput;
  // These kinds do the work themselves. This ellipse becomes the second operand there, so type and
  // flags must change sides with it.
  if (KyDbSpline::cast(other) || KyDbBlockReference::cast(other) ||
      dynamic_cast<const QvUnboundedLine*>(other))
    return other->intersectWith(this, Qv::ReverseIntersectType(type), points, thisMarker, otherMarker,
                                Qv::ReverseExtendDirection(extendFlags));

  const auto own =
      KyDbEntityToGe::KyDbEllipseToCurve2d(this, type == KyDb::kExtendThis || type == KyDb::kExtendBoth);
  // A polyline is met segment by segment. It is the first operand in that walk, hence the reversed
  // flags, while the type is tested from the ellipse's side.
  if (const KyDbPolyline* polyline = KyDbPolyline::cast(other)) {
    const KgeBox2d box = own->kernelCurve().boundBlock();
    const auto meet = [&own](const KyGeCurve2d& segment, const KyDbEntity*, QvPointArray& found, bool, bool,
                             int32_t) { KyGeUtils::intersectCurveCurve(own.get(), &segment, found); };
    forEachPolylineSegment(*polyline->getKyDbPolylineImp(), this, points, meet,
                           Qv::ReverseExtendDirection(extendFlags), &box, type & KyDb::kExtendOther);
    return Kyad::eOk;
  }
  const auto curve =
      KyDbEntityToGe::KyDbEntityToCurve2d(other, type == KyDb::kExtendOther || type == KyDb::kExtendBoth);
  if (!curve) return Kyad::eInvalidInput;
  KyGeUtils::intersectCurveCurve(own.get(), curve.get(), points);
  return Kyad::eOk;
}

ErrorStatus KyDbEllipse::getGripPoints(QvPointArray& points, QvIntegerArray&, QvIntegerArray&) const {
  const KyGeEllipArc2d curve = planeCurve();
  points.append(center());
  if (isClosed()) {
    // The order puts both ends of the major axis before those of the minor one, as
    // moveGripPointsAt() expects. With the center at the origin, radii 3 and 2 and a start at 0,
    // it gives (3, 0), (-3, 0), (0, 2) and (0, -2).
    for (const double part : {0.0, 0.5, 0.25, 0.75}) points.append(curve.kernelCurve().pointAtFraction(part));
  } else if (!(curve.startPoint() == curve.endPoint())) {
    points.append(curve.startPoint());
    points.append(curve.endPoint());
  }
  return Kyad::eOk;
}

ErrorStatus KyDbEllipse::getGripBasePointsIndex(QvIntegerArray& indices) const {
  // The grips on the curve refer to index 0, the center, which has no base itself. The list has
  // five entries for an arc too, though an arc has at most three grips.
  for (const int32_t base : {-1, 0, 0, 0, 0}) indices.append(base);
  return Kyad::eOk;
}

ErrorStatus KyDbEllipse::moveGripPointsAt(const QvIntegerArray& indices, const KyGeVector3d& offset) {
  KyDbEllipseImp& data = change();
  if (indices.isEmpty()) return Kyad::eOk;
  // Only the first index counts.
  const int32_t grip = indices[0];
  const KyGeEllipArc2d curve = planeCurve();
  // The grips on the curve lie at height 0, whatever the center's is.
  const auto fromCenter = [&](const KyGePoint2d& point) {
    return KyGeVector3d(point - curve.center()) + offset;
  };
  if (grip == kCenter) {
    data.center += offset;
  } else if (isClosed()) {
    // The grips are computed again to find where the dragged one was. Only its new distance from
    // the center is used, so the axis doesn't turn: dragging (3, 0) by (0, 4) gives radius 5. The
    // lower limit keeps the radius above 0.
    QvPointArray grips;
    gripPoints(grips);
    if (grip < 0 || grip >= grips.length()) return Kyad::eOk;
    constexpr double kLeastRadius = 1e-10;
    const double radius = std::max(fromCenter(grips[grip].convertXYPlanar2d()).length(), kLeastRadius);
    (grip <= kLastOfMajorAxis ? data.majorRadius : data.minorRadius) = radius;
  } else if (grip == kStart || grip == kEnd) {
    // The curve's ends are those seen from above, so the drawn angles must be changed and not the
    // stored ones. The height is dropped before measuring, because the angle is one in the plane.
    Angles angles = data.drawnAngles();
    const KyGeVector3d moved = fromCenter(grip == kStart ? curve.startPoint() : curve.endPoint());
    (grip == kStart ? angles.start : angles.end) =
        KyGeVector3d(curve.majorAxis()).angleTo({moved.x, moved.y, 0}, KyGeVector3d::kZAxis);
    data.setDrawnAngles(angles);
  }
  return Kyad::eOk;
}

ErrorStatus KyDbEllipse::getOsnapPoints(int32_t mode, int64_t, const KyGePoint3d& pick,
                                        const KyGePoint3d& last, const KyGeMatrix3d&, QvPointArray& points,
                                        QvIntegerArray&) const {
  const KyGeEllipArc2d curve = planeCurve();
  if (mode == KyDb::kSnapEnd && !curve.isClosed()) {
    points.append(curve.startPoint());
    points.append(curve.endPoint());
  } else if (mode == KyDb::kSnapMiddle && !curve.isClosed()) {
    // The middle is halfway along the length, which on an ellipse generally differs from halfway
    // between the angles.
    points.append(curve.evalPoint(curve.paramOfDis(curve.kernelCurve().length() / 2)));
  } else if (mode == KyDb::kSnapCenter) {
    points.append(center());
  } else if (mode == KyDb::kSnapNearest) {
    points.append(curve.closestPointTo(pick.convertXYPlanar2d()));
  } else if (mode == KyDb::kSnapTangent) {
    // A tangent starts from the last point, not from the picked one. If that lies on the curve it
    // is the answer itself, and from inside there is no tangent.
    if (curve.isOn(last.convertXYPlanar2d())) {
      points.append(last);
    } else if (!curve.isIn(last.convertXYPlanar2d())) {
      appendTangentPoints(last, points);
    }
  }
  return Kyad::eOk;
}

// The ellipse is stretched in its own plane until it is the unit circle.
void KyDbEllipse::appendTangentPoints(const KyGePoint3d& from, QvPointArray& points) const {
  const KyDbEllipseImp& data = *getKyDbEllipsemp();
  if (QvT::IsZero(data.majorRadius, KyGe::kNoLength) || QvT::IsZero(data.minorRadius, KyGe::kNoLength))
    return;
  const KyGeVector3d major = data.majorAxisDirection.normal(), minor = normal().crossProduct(major);
  const KyGeVector3d towards = (from - data.center).orthoProject(normal());
  // Dividing by the radii makes the ellipse a unit circle. With radii 4 and 2 around the origin,
  // (8, 0) becomes (2, 0); the circle is touched at (0.5, 0.866) and (0.5, -0.866), which scales
  // back to (2, 1.73) and (2, -1.73).
  const KyGeVector2d seen(major.dotProduct(towards) / data.majorRadius,
                          minor.dotProduct(towards) / data.minorRadius);
  const double size = seen.lengthSqrd();
  // Written this way round, the test also turns away a size that isn't a number. Below 1 the root
  // would have no real value.
  if (!(size >= 1)) return;
  KyGeVector2d aside = seen.perpVector() * std::sqrt(size - 1);
  // Choosing a fixed sign makes the order of the two points independent of which way perpVector()
  // turns.
  if (aside.x < 0 || (aside.x == 0 && aside.y < 0)) aside.negate();
  for (const KyGeVector2d& touch : {(seen + aside) / size, (seen - aside) / size})
    points.append(data.center + major * (touch.x * data.majorRadius) + minor * (touch.y * data.minorRadius));
}

ErrorStatus KyDbEllipse::getStartPoint(KyGePoint3d& point) const {
  const KyGePoint2d start = planeCurve().startPoint();
  point.set(start.x, start.y, point.z);
  return Kyad::eOk;
}

ErrorStatus KyDbEllipse::getEndPoint(KyGePoint3d& point) const {
  const KyGePoint2d end = planeCurve().endPoint();
  point.set(end.x, end.y, point.z);
  return Kyad::eOk;
}

// The point must lie on the ellipse; other planar curves take the nearest point.
ErrorStatus KyDbEllipse::getDistAtPoint(const KyGePoint3d& point, double& distance) const {
  return QvParametricCurve::getDistAtPoint(point, distance);
}

ErrorStatus KyDbEllipse::getClosestPointTo(const KyGePoint3d& given, const KyGeVector3d&,
                                           KyGePoint3d& closest, bool) const {
  return getClosestPointTo(given, closest);
}

ErrorStatus KyDbEllipse::getOffsetCurvesEx(double distance, QvNewEntities& curves,
                                           const KyGePoint3d& sidePoint) const {
  const KyDbEllipseImp& data = *getKyDbEllipsemp();
  const KyGeEllipArc2d curve = planeCurve();
  const KyGePoint2d side = sidePoint.convertXYPlanar2d();
  double param = 0;
  curve.kernelCurve().closestParam(side, param, nullptr);
  // The curve runs counter-clockwise, so outside is to the right of its tangent. On the unit
  // circle at (1, 0) the tangent is (0, 1); a side point (3, 0) gives the product -2 and counts as
  // outside. A point on the curve counts as inside.
  const bool isOutside = curve.getFirstDeriv(param).crossProduct(side - curve.evalPoint(param)) < 0;
  const double growth = isOutside ? distance : -distance;
  // Both radii must stay above 0. With radii 3 and 2, going inwards by 1.5 leaves 1.5 and 0.5, but
  // going by 2 is refused. The form of the test also stops values that aren't numbers.
  if (!std::isfinite(growth) || !(std::min(data.majorRadius, data.minorRadius) + growth > 0))
    return Kyad::eNoOffset;
  KyDbEllipse* offset = newEllipse();
  offset->getKyDbEllipsemp()->majorRadius += growth;
  offset->getKyDbEllipsemp()->minorRadius += growth;
  curves.append(offset);
  return Kyad::eOk;
}

ErrorStatus KyDbEllipse::getSplitCurves(const KyArray<double>& params, QvNewEntities& curves) const {
  const KyGeEllipArc2d curve = planeCurve();
  const bool isRing = isWhole({startAngle(), endAngle()});
  KyArray<double> onCurve = params;
  // On a whole ellipse parameters repeat with each turn, so they are folded into the curve's own
  // range. Those for an arc are left to cutsAt() as they are.
  for (double& param : onCurve) param = isRing ? foldParam(param, curve.startAng(), curve.endAng()) : param;
  std::optional<KyArray<double>> cuts = cutsAt(onCurve);
  if (!cuts || (isRing && cuts->isEmpty())) return Kyad::eInvalidInput;
  const auto appendPiece = [&](double from, double to) {
    KyDbEllipse* piece = newEllipse();
    // Cuts are eccentric parameters while the entity stores polar angles, so both ends are
    // converted with the ratio that the piece shares with this ellipse.
    piece->getKyDbEllipsemp()->setDrawnAngles(
        {KyGeTools::paramToAngle(from, radiusRatio()), KyGeTools::paramToAngle(to, radiusRatio())});
    curves.append(piece);
  };
  // An arc begins at its own start, and its end is added as the last cut: from 0 to 3 with a cut
  // at 1 it gives 0 to 1 and 1 to 3. A whole ellipse begins at its first cut: cuts 1 and 4 give 1
  // to 4 and then 4 round to 1. A single cut gives one piece that goes all the way round.
  const double first = isRing ? (*cuts)[0] : curve.startAng();
  if (!isRing) cuts->append(curve.endAng());
  double from = first;
  for (const double cut : *cuts) {
    // Equal neighbors, such as a cut at the very start, would make an empty piece and are passed
    // over.
    if (cut > from) appendPiece(from, cut);
    from = cut;
  }
  // Round a whole ellipse, the last piece ends where the first one begins.
  if (isRing && from < first + kgeTurn) appendPiece(from, from > first ? first : first + kgeTurn);
  return Kyad::eOk;
}

// Serves for reading and writing alike, so the order of these calls is the order in the file and
// can't change without making existing files unreadable.
void KyDbEllipse::fields(QvFields& f) {
  KyDbEllipseImp& data = *getKyDbEllipsemp();
  f.Point3d(data.center);
  if (f.filer().getEntityFileVersion() >= kVersionWithAxis) {
    f.Vector3d(data.majorAxisDirection);
  } else {
    // When writing, this is the value that goes out. When reading, it is replaced by the stored
    // angle, from which the direction is rebuilt with length 1 and no height.
    double rotation = data.rotation();
    f.Real(rotation);
    if (f.reading()) data.majorAxisDirection = {std::cos(rotation), std::sin(rotation), 0};
  }
  f.Real(data.majorRadius);
  f.Real(data.minorRadius);
  f.Real(data.startAngle);
  f.Real(data.endAngle);
}
