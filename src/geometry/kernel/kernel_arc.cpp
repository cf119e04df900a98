/*
 * Implements circular and elliptical arcs as center + x * cos t + y * sin t, with t running
 * between a start and an end parameter. Evaluation, boxes, sampling and lengths all build on that
 * form, so a change of axes has to go along with a change of parameters. Intersections work in two
 * stages: the whole circle is first crossed with a whole line or circle, then each crossing is
 * matched to a point that the bounded curves share. Tolerances are widened there by the rounding
 * that large coordinates bring.
 */
#include "geometry/kernel/kernel_arc.h"

#include <cfloat>
#include <numbers>
#include <utility>

#include "geometry/basics/intervals.h"
#include "geometry/basics/kernel_vectors.h"
#include "geometry/basics/root.h"
#include "geometry/figures/arc_angles.h"
#include "geometry/figures/ellipse_solvers.h"
#include "geometry/figures/segments.h"

namespace {

KyGePoint2d moved(const KyGePoint2d& point, const KyGeMatrix2d& matrix) { return matrix * point; }
KyGePoint3d moved(const KyGePoint3d& point, const KyGeMatrix3d& matrix) {
  return kgeTransformPointProjective3d(point, matrix);
}

// Makes `v` a unit vector, unless it is the zero vector, and gives the length it had.
template <class Vector>
double makeUnit(Vector& v) {
  const double length = kgeLength3d(v);
  if (length > 0) v /= length;
  return length;
}

// How many chords it takes that none deviates by more than `approximation`.
int32_t chordCount(double radius, double approximation, double span) {
  constexpr double kMostChords = 1500;
  // A finer approximation, as a part of the radius, gets a thousand chords a turn.
  constexpr double kFinestRatio = 5e-6;
  if (radius == 0) return 1;
  // An approximation that is negative or larger than the diameter is replaced by half the radius;
  // 0 passes through and keeps the default step of 1/32 turn.
  if (approximation < 0 || approximation > 2 * radius) approximation = radius / 2;
  const double ratio = approximation / radius;
  double step = kgeTurn / 32;
  if (ratio >= 2) {
    step = kgeTurn / 4;
  } else if (ratio >= kFinestRatio) {
    // A chord over the angle s leaves the circle by radius * (1 - cos(s / 2)), which is solved for
    // s here. Radius 10 and approximation 0.1 give a step of about 0.283, hence 23 chords for a
    // full turn.
    step = std::min(kgeTurn / 8, 2 * std::acos(1 - ratio));
  } else if (ratio > 0) {
    step = kgeTurn / 1000;
  }
  // Adding 1 before rounding down gives at least one chord, even for an empty span.
  const double chords = std::floor(std::abs(span) / step + 1);
  // The limit is applied before the cast, since a huge double doesn't fit an `int32_t`. An
  // infinite or NaN span gets one chord.
  return std::isfinite(chords) ? static_cast<int32_t>(std::min(chords, kMostChords)) : 1;
}

// A large radius or a place far from the origin alone can make points inexact by more than the tolerance.
double toleranceOn(const KgeEllipArc& arc, const KyGeTol& tol) {
  return std::max(tol.equalPoint(), roundingAt({arc.center(), {arc.majorRadius(), arc.minorRadius()}}));
}

// Makes room for `count` more elements and gives the first of them.
template <class T>
T* extend(KyArray<T>& array, int32_t count) {
  const int32_t length = array.length();
  array.setLogicalLength(length + count);
  return &array[length];
}

// The box of the points center + x * cos t + y * sin t between two angles.
template <class Point, class Vector, class Matrix>
KgeBox<Point> boxOf(Point center, Vector x, Vector y, double from, double to, const Matrix* matrix) {
  if (matrix) {
    // The center moves as a point, while x and y are transformed as vectors. The transformed pair
    // needn't be perpendicular, and the box below doesn't need it to be.
    center = moved(center, *matrix);
    x.transformBy(*matrix);
    y.transformBy(*matrix);
  }
  KgeBox<Point> box;
  for (const double end : {from, to}) box.add(center + (x * std::cos(end) + y * std::sin(end)));
  const auto passes = [from, to](double angle) {
    // Lifts the angle by whole turns to the first place at or after `from`. For 3 to 7, angle 0
    // becomes 6.28 and is passed. With `from` above `to` nothing is passed and the two ends alone
    // make the box.
    return angle + kgeTurn * std::ceil((from - angle) / kgeTurn) <= to;
  };
  for (int axis = 0; axis < KgeBox<Point>::kAxes; ++axis) {
    // On one axis the curve is center + reach * cos(t - angle). It is largest at `angle` and
    // smallest half a turn later, so the box grows to these extremes where the arc passes them.
    const double angle = std::atan2(y[axis], x[axis]), reach = std::hypot(x[axis], y[axis]);
    if (passes(angle)) box.max[axis] = center[axis] + reach;
    if (passes(angle + kgeTurn / 2)) box.min[axis] = center[axis] - reach;
  }
  return box;
}

}  // namespace

KgeBox3d ellipArcBox3d(const KyGePoint3d& center, const KyGeVector3d& major, const KyGeVector3d& minor,
                       double majorRadius, double minorRadius, double from, double to,
                       const KyGeMatrix3d* matrix) {
  return boxOf(center, major * majorRadius, minor * minorRadius, from, to, matrix);
}

KgeBox2d ellipArcBox2d(const KyGePoint2d& center, const KyGeVector2d& major, const KyGeVector2d& minor,
                       double majorRadius, double minorRadius, double from, double to,
                       const KyGeMatrix2d* matrix) {
  return boxOf(center, major * majorRadius, minor * minorRadius, from, to, matrix);
}

template <class Curve>
KgeArcOf<Curve>::KgeArcOf(const Point& center, const Vector& majorAxis, const Vector& minorAxis,
                          double majorRadius, double minorRadius, double startAngle, double endAngle)
    : center_(center), majorRadius_(std::abs(majorRadius)), minorRadius_(std::abs(minorRadius)) {
  // A negative radius along an axis gives the same points as a positive one along the opposite
  // axis, so the stored radii never need a sign.
  setAxes(majorRadius < 0 ? -majorAxis : majorAxis, minorRadius < 0 ? -minorAxis : minorAxis);
  setAngles(startAngle, endAngle);
}

template <class Curve>
void KgeArcOf<Curve>::setAxes(Vector majorAxis, Vector minorAxis) {
  makeUnit(majorAxis);
  makeUnit(minorAxis);
  majorAxis_ = majorAxis;
  minorAxis_ = minorAxis;
}

template <class Curve>
void KgeArcOf<Curve>::transformBy(const Matrix& matrix) {
  center_ = moved(center_, matrix);
  majorAxis_ = matrix * majorAxis_;
  minorAxis_ = matrix * minorAxis_;
  // The length that the transformed unit axis has is the scale in its direction: an axis stretched
  // to 3 turns radius 2 into 6. The axis is a unit vector again afterwards.
  majorRadius_ *= makeUnit(majorAxis_);
  minorRadius_ *= makeUnit(minorAxis_);
  constexpr double kNoSlant = 1e-10;
  if (std::abs(majorAxis_.dotProduct(minorAxis_)) <= kNoSlant) return;

  // Gives the arc perpendicular axes: its points stay, but are counted from where it is farthest from its
  // center.
  const Vector x = majorAxis_ * majorRadius_, y = minorAxis_ * minorRadius_;
  // The squared distance from the center is extreme where tan 2t = 2 x·y / (x² - y²). For x = (1,
  // 0) and y = (1, 1) the turn is about 1.017 and the new radii are about 1.618 and 0.618.
  const double turn = std::atan2(2 * x.dotProduct(y), x.lengthSqrd() - y.lengthSqrd()) / 2;
  majorAxis_ = x * std::cos(turn) + y * std::sin(turn);
  minorAxis_ = y * std::cos(turn) - x * std::sin(turn);
  majorRadius_ = makeUnit(majorAxis_);
  minorRadius_ = makeUnit(minorAxis_);
  // Angles now count from the new major axis, so both ends shift by the turn to keep their points.
  // Parameters taken before the transformation no longer fit the arc.
  startParam_ -= turn;
  endParam_ -= turn;
}

template <class Curve>
KgeBox<typename Curve::Point> KgeArcOf<Curve>::boundBlock() const {
  KgeBox<Point> box = boxOf(center_, majorAxis_ * majorRadius_, minorAxis_ * minorRadius_, startParam_,
                            endParam_, static_cast<const Matrix*>(nullptr));
  if (box.isEmpty()) box.min = box.max = center_;
  return box;
}

template <class Curve>
typename Curve::Point KgeArcOf<Curve>::evalPoint(double param) const {
  return center_ +
         (majorAxis_ * (majorRadius_ * std::cos(param)) + minorAxis_ * (minorRadius_ * std::sin(param)));
}

template <class Curve>
void KgeArcOf<Curve>::evalPointAndDerivatives(double param, std::span<Vector> out) const {
  const Vector x = majorAxis_ * majorRadius_, y = minorAxis_ * minorRadius_;
  double cosine = std::cos(param), sine = std::sin(param);
  for (Vector& derivative : out) {
    derivative = x * cosine + y * sine;
    // Differentiating turns (cos, sin) into (-sin, cos). `std::exchange` stores the old cosine as
    // the sine and hands back the old sine, so no temporary is needed.
    cosine = -std::exchange(sine, cosine);
  }
  // Element 0 is the point itself, and the center drops out of the derivatives.
  if (!out.empty()) out[0] += center_.asVector();
}

template <class Curve>
bool KgeArcOf<Curve>::paramOf(const Point& point, double& param) const {
  constexpr double kAtCenter = 1e-20;
  const KyGeVector2d seen = fromCenter(point);
  // The center has no direction, so it gets 0, which needn't lie within the arc. The negation
  // sends NaN the same way.
  if (!(seen.lengthSqrd() > kAtCenter)) {
    param = 0;
    return false;
  }
  const auto divisor = [](double radius) { return radius == 0 ? 1 : radius; };
  // Dividing by the radii gives the angle that `evalPoint` takes, not the one seen from the
  // center: with radii 4 and 2, the place (2, 1.732) has parameter 1.047 although it is seen at
  // about 0.71. The point needn't lie on the curve, nor the result within the arc, so callers such
  // as `isOn` compare it with the ends.
  const double angle = std::atan2(seen.y / divisor(minorRadius_), seen.x / divisor(majorRadius_));
  param = foldParam(angle, startParam_, endParam_);
  return true;
}

template <class Curve>
bool KgeArcOf<Curve>::closestParam(const Point& point, double& param, const KyGeInterval* range) const {
  const bool isUnique = paramOf(point, param);
  const KyGeInterval limits = range ? *range : getInterval();
  // Counting the angle around the middle of the limits makes the clamping below pick the nearer
  // end. For limits 0 and 1, angle 6 becomes -0.28 and ends at 0; left at 6 it would end at 1.
  param = wrapAngle(param, (limits.lower + limits.upper) / 2);
  if (limits.isUpperBounded) param = std::min(param, limits.upper);
  if (limits.isLowerBounded) param = std::max(param, limits.lower);
  return isUnique;
}

template <class Curve>
bool KgeArcOf<Curve>::setInterval(const KyGeInterval& range) {
  // An arc can't be endless, so a range needs both bounds and a finite width. Otherwise the arc
  // stays as it is.
  if (!range.isLowerBounded || !range.isUpperBounded || !std::isfinite(range.upper - range.lower))
    return false;
  setAngles(range.lower, range.upper);
  return true;
}

template <class Curve>
bool KgeArcOf<Curve>::isEqualTo(const KgeObjectBase& other, const KyGeTol& tol) const {
  // The cast below depends on this test. What follows compares the defining values, not the
  // points: a full circle counted from another axis is a different one.
  if (other.typeCode() != this->typeCode()) return false;
  const auto& arc = static_cast<const KgeArcOf&>(other);
  const auto areNear = [](const auto& a, const auto& b, double limit) { return kgeLength3d(a - b) <= limit; };
  return areNear(center_, arc.center_, tol.equalPoint()) &&
         areNear(majorAxis_, arc.majorAxis_, tol.equalVector()) &&
         areNear(minorAxis_, arc.minorAxis_, tol.equalVector()) &&
         QvT::IsEqual(majorRadius_, arc.majorRadius_, tol.equalVector()) &&
         QvT::IsEqual(minorRadius_, arc.minorRadius_, tol.equalVector()) &&
         QvT::IsEqual(startParam_, arc.startParam_, tol.equalPoint()) &&
         QvT::IsEqual(endParam_, arc.endParam_, tol.equalPoint());
}

template <class Curve>
void KgeArcOf<Curve>::getSamplePoints(double from, double to, double approximation, KyArray<Point>& points,
                                      KyArray<double>* params) const {
  // The larger radius bends away farthest from its chords, so it sets the count for the whole
  // ellipse.
  const int32_t chords = chordCount(std::max(majorRadius_, minorRadius_), approximation, to - from);
  const double step = (to - from) / chords;
  const Vector x = majorAxis_ * majorRadius_, y = minorAxis_ * minorRadius_;
  const double cosStep = std::cos(step), sinStep = std::sin(step);
  double cosine = std::cos(from), sine = std::sin(from);
  // Samples are appended behind what the array holds. `params` gets as many, so the indexes of
  // both agree when the arrays had equal lengths before.
  Point* point = extend(points, chords + 1);
  // Each round turns cosine and sine by one step with the addition theorems, which saves two
  // trigonometric calls per point. Rounding adds up on the way, so the last point is evaluated at
  // `to` itself.
  for (int32_t i = 0; i < chords; ++i) {
    *point++ = center_ + (x * cosine + y * sine);
    const double turned = cosine * cosStep - sine * sinStep;
    sine = cosine * sinStep + sine * cosStep;
    cosine = turned;
  }
  *point = evalPoint(to);
  if (!params) return;
  double* param = extend(*params, chords + 1);
  for (int32_t i = 0; i < chords; ++i) *param++ = from + i * step;
  *param = to;
}

template class KgeArcOf<KgeCurve>;
template class KgeArcOf<KgeCurve3d>;

bool KgeEllipArc::isOn(const KyGePoint2d& point, const KyGeTol& tol) const {
  const auto distanceAt = [&](double param) { return point.distanceTo(evalPoint(param)); };
  double param = 0;
  paramOf(point, param);
  // Within the arc the point is compared with the curve point of the same parameter. On an ellipse
  // that isn't quite the nearest one, so the distance is never underrated. Beyond the ends the
  // nearer end decides.
  if (param >= startParam_ - kgeParamTol && param <= endParam_ + kgeParamTol)
    return distanceAt(param) <= toleranceOn(*this, tol);
  return std::min(distanceAt(startParam_), distanceAt(endParam_)) < toleranceOn(*this, tol);
}

bool KgeEllipArc::isIn(const KyGePoint2d& point, const KyGeTol& tol) const {
  const KyGeVector2d seen = fromCenter(point);
  // Asks about the whole ellipse, whatever part of it the arc covers. A point outside still counts
  // when it is closer to the curve than the tolerance.
  if (std::hypot(seen.x / majorRadius_, seen.y / minorRadius_) <= 1) return true;
  const double nearest = ellipseClosestAngle(majorRadius_, minorRadius_, seen, 0, kgeTurn);
  return point.distanceTo(evalPoint(nearest)) < tol.equalPoint();
}

KgeBox2d KgeEllipArc::boundBlock(const KyGeInterval& range, const KyGeMatrix2d* frame) const {
  if (intervalsEqual(range, kgeNoRange)) return frame ? boundBlock(getInterval(), frame) : boundBlock();
  // The box is measured along the axes of `frame`, so the arc is taken into it by the inverse.
  const KyGeMatrix2d toFrame = frame ? frame->inverse() : KyGeMatrix2d();
  const KyGeInterval own = getInterval();
  const double lower = foldParam(std::min(range.lower, range.upper), startParam_, endParam_);
  const double span = std::abs(range.upper - range.lower);
  KgeBox2d box;
  // What reaches beyond the end of a circle goes on at its start.
  for (const double from : {lower, lower - kgeTurn}) {
    KyGeInterval common;
    if (!intersectIntervals(own, kgeRange(from, from + span), common)) continue;
    box.add(ellipArcBox2d(center_, majorAxis_, minorAxis_, majorRadius_, minorRadius_, common.lower,
                          common.upper, frame ? &toFrame : nullptr));
  }
  return box;
}

bool KgeEllipArc::area(double from, double to, double& area, const KyGeTol&) const {
  constexpr double kSlack = 1e-9;
  const double span = to - from;
  if (!(std::abs(span) <= kgeTurn + kSlack)) return false;
  // The area between the arc and its chord: the sector less the triangle at the center. A half
  // turn of radius 2 gives 2 * 2 * π / 2 = 6.28, half the disc. It is negative when `to` is below
  // `from`.
  area = majorRadius_ * minorRadius_ * (span - std::sin(span)) / 2;
  return true;
}

// The direction lies in the minor axis alone: clockwise arcs have it on the other side, and their
// parameters still grow from start to end.
KgeCircArc::KgeCircArc(const KyGePoint2d& center, double radius, double startAngle, double endAngle,
                       const KyGeVector2d& refVec, bool isClockwise)
    : KgeCircular(center, refVec, isClockwise ? -refVec.perpVector() : refVec.perpVector(), radius, radius,
                  startAngle, endAngle) {}

KgeCircArc::KgeCircArc(const KyGePoint2d& center, double radius)
    : KgeCircArc(center, radius, 0, kgeTurn, KyGeVector2d::kXAxis, false) {}

KgeCircArc::KgeCircArc(const KyGePoint2d& p1, const KyGePoint2d& p2, const KyGePoint2d& p3) {
  constexpr double kOnOneLine = 1e-10;
  const KyGeVector2d a = p2 - p1, b = p3 - p1;
  const double area = a.crossProduct(b);
  // Compares the sine of the turn at p2 with the limit, so the size of the triangle doesn't
  // matter. Points that coincide give 0 and fail as well.
  if (std::abs(area) > kOnOneLine * a.length() * (p3 - p2).length()) {
    // The way from p1 to the center of the circle through all three. For (0, 0), (1, 1) and (2, 0)
    // the area is -2 and the way (1, 0); the negative area makes the arc clockwise.
    const KyGeVector2d toCenter = (a * b.lengthSqrd() - b * a.lengthSqrd()).perpVector() / (2 * area);
    *this = KgeCircArc(p1 + toCenter, toCenter.length(), 0, kgeTurn, -toCenter, area < 0);
    // Parameter 0 is at p1, and the arc is a full turn at this moment, so the angle of p3 is
    // looked up within that turn and then becomes the end.
    paramOf(p3, endParam_);
    return;
  }
  // Points on one line give a half circle from p1 to p3, or to p2 when p3 falls on p1. When all
  // coincide, the arc keeps its default values.
  const KyGeVector2d half = (b.length() > KyGe::kNoLength ? b : a) / 2;
  if (half.length() > KyGe::kNoLength)
    *this = KgeCircArc(p1 + half, half.length(), 0, std::numbers::pi, -half, false);
}

KgeCircArc::KgeCircArc(const KyGePoint2d& start, const KyGePoint2d& end, double bulge, bool isHeight) {
  const KyGeVector2d half = (start - end) / 2;
  // A height over the chord divided by half the chord is the bulge, the tangent of a quarter of
  // the sweep.
  if (isHeight) bulge /= half.length();
  if (!(std::abs(bulge) > KyGe::kNoBulge) || !(half.length() > KyGe::kNoLength / 2)) return;
  // From (1, 0) to (-1, 0) with bulge 0.5 this is (1, 0.75): the center is (0, -0.75), the radius
  // 1.25 and the height 0.5. A negative bulge puts the center on the other side.
  const KyGeVector2d toStart = half + half.perpVector() * ((1 / bulge - bulge) / 2);
  *this =
      KgeCircArc(start - toStart, toStart.length(), 0, 4 * std::atan(std::abs(bulge)), toStart, bulge < 0);
}

void KgeCircArc::transformBy(const KyGeMatrix2d& matrix) {
  // The result is a circle again: the image of the major axis gives the direction of parameter 0,
  // that of the minor axis the scale of the radius. A mirroring matrix flips the cross product and
  // with it the sense, so the parameters can stay.
  const KyGeVector2d x = matrix * majorAxis_, y = matrix * minorAxis_;
  *this =
      KgeCircArc(matrix * center_, radius() * y.length(), startParam_, endParam_, x, x.crossProduct(y) < 0);
}

namespace {

// An arc with its ends at hand: to ask for a point takes no angles.
class ArcBetweenEnds {
 public:
  explicit ArcBetweenEnds(const KgeCircArc& arc)
      : arc_(arc), start_(arc.evalPoint(arc.startParam())), end_(arc.evalPoint(arc.endParam())) {}

  KyGePoint2d closestPointTo(const KyGePoint2d& point) const {
    const KyGeVector2d direction = point - arc_.center();
    const double distance = direction.length();
    // Inside the sweep the nearest point lies straight out from the center. Elsewhere, and for the
    // center itself, the nearer end is taken.
    if (distance > 0 && isWithinEnds(direction))
      return arc_.center() + direction * (arc_.radius() / distance);
    return point.distanceTo(start_) < point.distanceTo(end_) ? start_ : end_;
  }
  bool isOn(const KyGePoint2d& point, const KyGeTol& tol) const {
    return point.distanceTo(closestPointTo(point)) <= toleranceOn(arc_, tol);
  }
  // Of what `reach` is a part.
  double size() const { return arc_.radius() * std::min(1.0, arc_.endParam() - arc_.startParam()); }

 private:
  bool isWithinEnds(const KyGeVector2d& direction) const {
    const double sense = arc_.isClockwise() ? -1 : 1, sweep = arc_.endParam() - arc_.startParam();
    const bool isBehindStart = sense * (start_ - arc_.center()).crossProduct(direction) > 0;
    const bool isBeforeEnd = sense * direction.crossProduct(end_ - arc_.center()) > 0;
    // Up to a half turn a direction must be past the start and before the end. Beyond that one of
    // the two is enough: with a sweep of 270°, 200° is before the end and counts, while 300° fails
    // both. A full turn needs its own test because the direction of its joint fails both.
    if (sweep <= std::numbers::pi) return isBehindStart && isBeforeEnd;
    return isBehindStart || isBeforeEnd || sweep >= kgeTurn;
  }

  const KgeCircArc& arc_;
  const KyGePoint2d start_, end_;
};

double sizeOf(const ArcBetweenEnds& arc) { return arc.size(); }
double sizeOf(const KgeLinear&) { return 1; }

// The common point that belongs to a crossing of a whole circle with another whole curve. Where these cross
// at a small angle, the curves can end a little before the crossing and still meet.
template <class Other>
bool findCommonPoint(const ArcBetweenEnds& arc, const Other& other, const KyGePoint2d& crossing,
                     const KyGeTol& tol, double reach, KyGePoint2d& point) {
  // The candidates go from strict to loose: the arc's point nearest to the crossing, the other
  // curve's, then the crossing itself. The last counts only with a positive `reach`, and `point`
  // is overwritten even when all fail.
  point = arc.closestPointTo(crossing);
  if (other.isOn(point, tol)) return true;
  point = other.closestPointTo(crossing);
  if (other.isOn(point, tol) && arc.isOn(point, tol)) return true;
  point = crossing;
  const auto comesNear = [&](const auto& curve) {
    return crossing.distanceTo(curve.closestPointTo(crossing)) <= reach * sizeOf(curve);
  };
  return reach > 0 && comesNear(arc) && comesNear(other);
}

// Gives the number of points. Where a curve ends on the other one, both crossings can lead there: the point
// of the nearer one counts.
template <class Other>
int findCommonPoints(const ArcBetweenEnds& arc, const Other& other,
                     const std::array<KyGePoint2d, 2>& crossings, const KyGeTol& tol, double reach,
                     KyGePoint2d& p1, KyGePoint2d& p2) {
  KyGePoint2d first, second;
  const bool isFirst = findCommonPoint(arc, other, crossings[0], tol, reach, first);
  const bool isSecond = findCommonPoint(arc, other, crossings[1], tol, reach, second);
  // Each point may be off by the tolerance, so two that are up to twice as far apart are one.
  const bool areOne = isFirst && isSecond && first.distanceTo(second) <= 2 * tol.equalPoint();
  const bool isSecondNearer = second.distanceTo(crossings[1]) < first.distanceTo(crossings[0]);
  // p1 and p2 are written only as far as points are found; a single one always goes to p1.
  if (isFirst || isSecond) p1 = isFirst && !(areOne && isSecondNearer) ? first : second;
  if (isFirst && isSecond && !areOne) p2 = second;
  return areOne ? 1 : isFirst + isSecond;
}

}  // namespace

bool intersectLineCircle(const KgeLinear& line, const KyGePoint2d& center, double radius, int& count,
                         KyGePoint2d& p1, KyGePoint2d& p2, const KyGeTol& tol) {
  count = 0;
  const KyGeVector2d along = line.direction();
  const double limit = tol.equalPoint();
  // The signed distance of the line from the center, which relies on `along` having length 1. The
  // line counts as endless here.
  const double x = (line.pointOnLine() - center).crossProduct(along), distance = std::abs(x);
  // How far the line reaches into the circle. Negative when it misses it.
  const double depth = radius - distance;
  if (!(depth >= -limit) || along.lengthSqrd() == 0) return false;

  const KyGePoint2d foot = center + KyGeVector2d(along.y, -along.x) * x;
  // Equals radius² - distance² without subtracting two large squares. Radius 5 and distance 3 give
  // 2 * 8 = 16, so the points lie 4 to either side of the foot.
  const double halfChordSqrd = depth * (radius + distance);
  const bool isTouch = depth <= roundingAt({center, {radius, 0}, line.pointOnLine()}) ||
                       (depth <= limit && halfChordSqrd <= 20 * limit);
  const KyGeVector2d half = along * (isTouch ? 0 : std::sqrt(std::max(halfChordSqrd, 0.0)));
  // A touch sets p1 alone, to the foot, which can be off the circle by the tolerance. Of two
  // crossings p1 is the one farther along the line.
  count = isTouch ? 1 : 2;
  p1 = foot + half;
  if (!isTouch) p2 = foot - half;
  return true;
}

namespace {

int meetLine(const KgeCircArc& arc, const KgeLinear& line, const KyGeTol& given, double reach,
             KyGePoint2d& p1, KyGePoint2d& p2) {
  const KyGeTol tol(given.equalVector(), std::max(toleranceOn(arc, given), roundingAt({line.pointOnLine()})));
  int count = 0;
  KyGePoint2d left, right;
  if (!intersectLineCircle(line, arc.center(), arc.radius(), count, right, left, tol)) return 0;
  const KyGeVector2d along = line.direction();
  if (count == 1) left = right;
  // Makes the order independent of the line's direction: the crossing with the smaller x comes
  // first, on a vertical line the upper one.
  if (along.x < 0 || (along.x == 0 && along.y > 0)) std::swap(left, right);
  return findCommonPoints(ArcBetweenEnds(arc), line, {left, right}, tol, reach, p1, p2);
}

int meetArc(const KgeCircArc& arc, const KgeCircArc& other, const KyGeTol& given, double reach,
            KyGePoint2d& p1, KyGePoint2d& p2) {
  const KyGeTol tol(given.equalVector(), std::max(toleranceOn(arc, given), toleranceOn(other, given)));
  std::array<KyGePoint2d, 2> crossings;
  if (!QvT::intersectCircles(arc.center(), arc.radius(), other.center(), other.radius(), tol.equalPoint(),
                             crossings[0], crossings[1]))
    return 0;
  const int count =
      findCommonPoints(ArcBetweenEnds(arc), ArcBetweenEnds(other), crossings, tol, reach, p1, p2);
  // If both crossings are the very same point, it is reported twice with a count of 2. `meetLine`
  // reports such a point once.
  if (count != 1 || crossings[0].x != crossings[1].x || crossings[0].y != crossings[1].y) return count;
  p2 = p1;
  return 2;
}

}  // namespace

bool KgeCircArc::intersectWith(const KgeLinear& line, int& count, KyGePoint2d& p1, KyGePoint2d& p2,
                               const KyGeTol& tol) const {
  // Missing points come back as the origin here, whereas the overload for two arcs leaves them as
  // the caller had them.
  p1 = p2 = KyGePoint2d::kOrigin;
  count = meetLine(*this, line, tol, 0, p1, p2);
  return count > 0;
}

bool KgeCircArc::intersectWith(const KgeCircArc& other, int& count, KyGePoint2d& p1, KyGePoint2d& p2,
                               const KyGeTol& tol) const {
  count = meetArc(*this, other, tol, 0, p1, p2);
  return count > 0;
}

int KgeCircArc::meet(const KgeCurve& other, std::array<KyGePoint2d, 2>& points, const KyGeTol& tol,
                     double reach) const {
  // Straight curves and circular arcs are handled; other types give 0. Entries of `points` from
  // the returned count on mean nothing.
  if (const KgeLinear* line = kgeAsLinear(other))
    return meetLine(*this, *line, tol, reach, points[0], points[1]);
  if (other.typeCode() != KgeType::circArc) return 0;
  return meetArc(*this, static_cast<const KgeCircArc&>(other), tol, reach, points[0], points[1]);
}

bool KgeEllipArcReal::closestParam(const KyGePoint2d& point, double& param, const KyGeInterval* range) const {
  // A range with one open side is ignored in favor of the whole arc. The search is a separate one
  // because the angle from `paramOf` doesn't lead to the nearest point of an ellipse.
  const bool isLimited = range && range->isLowerBounded && range->isUpperBounded;
  const KyGeInterval limits = isLimited ? *range : getInterval();
  param = ellipseClosestAngle(majorRadius_, minorRadius_, fromCenter(point), limits.lower, limits.upper);
  return true;
}

double KgeEllipArcReal::length(double from, double to) const {
  return kgeEllipArcLength(from, to, 0, majorRadius_, minorRadius_);
}

double kgeEllipArcLength(double from, double to, double refAngle, double majorRadius, double minorRadius) {
  const double a = std::abs(majorRadius), b = std::abs(minorRadius);
  const double longer = std::max(a, b), shorter = std::min(a, b);
  if (longer == 0) return 0;
  // The factored form keeps its digits when the radii are nearly equal.
  const double eccentricity = std::sqrt((1 - shorter / longer) * (1 + shorter / longer));
  // The integral counts from an end of the minor axis, and its half turns as an `int`: it gets only what is
  // left of the angles without them.
  constexpr double kHalfTurn = std::numbers::pi;
  // The speed is lowest at the ends of the longer axis and highest at those of the shorter one,
  // where the integral starts. If a is the longer radius, that is a quarter turn away from angle
  // 0.
  const double shift = refAngle + (a < b ? 0 : kHalfTurn / 2);
  const double fromRest = std::remainder(from + shift, kHalfTurn);
  const double toRest = std::remainder(to + shift, kHalfTurn);
  // Each half turn adds two complete integrals. A full turn of the unit circle has 2 half turns
  // and equal rests, so its length is 2 * 2 * π / 2 = 2π. Rounding removes the small error of the
  // division.
  const double halfTurns = std::round((to - from - toRest + fromRest) / kHalfTurn);
  return longer * std::abs(2 * halfTurns * std::comp_ellint_2(eccentricity) +
                           std::ellint_2(eccentricity, toRest) - std::ellint_2(eccentricity, fromRest));
}

double KgeEllipArcReal::paramAtLength(double param, double length, bool forward) const {
  // A length of zero, below it or NaN moves nothing, nor can an ellipse without size be walked
  // along. `param` comes back unclamped then.
  if (!(length > 0) || (majorRadius_ == 0 && minorRadius_ == 0)) return param;
  const double end = forward ? endParam_ : startParam_;
  param = std::max(startParam_, std::min(param, endParam_));
  // A way longer than what is left of the arc stops at its end. This also ensures that the search
  // below has a root between its limits.
  if (length >= this->length(param, end)) return end;
  const auto beyond = [&](double reached) {
    const double rest = length - this->length(param, reached);
    // The value must rise with the angle in both directions, from negative at the lower limit to
    // positive at the upper, so its sign is swapped for the way forward. The slope is the speed of
    // the curve either way.
    return std::pair(forward ? -rest : rest, evalDerivative(reached, 1).length());
  };
  constexpr double kPrecision = 1e-14;
  return findRoot(std::min(param, end), std::max(param, end), kPrecision, beyond);
}
