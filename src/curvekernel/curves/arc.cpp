/*
 * Holds an arc of an ellipse or circle as a center, two axis vectors and an angle range, with the
 * point at t being center + major cos t + minor sin t. The range is kept rising, so a clockwise
 * arc has its minor axis flipped instead of falling angles. Most questions about the arc reduce to
 * one equation in cos t and sin t, solved by `qvBaseSolveCosSin`, after which the roots outside
 * the range are dropped. Equal axis lengths open short ways for circles, while ellipses go to the
 * general curve code or to a quartic. Whatever makes the axes skew has to call `orthogonaliseAxes`
 * and shift the angles to match.
 */
#include "curvekernel/curves/arc.h"

#include <utility>

#include "curvekernel/basics/knots.h"
#include "curvekernel/basics/plane.h"
#include "curvekernel/basics/polynomial.h"
#include "curvekernel/curves/line.h"
#include "curvekernel/curves/visitor.h"

namespace {

// The sine of the angle below which a direction counts as lying in a plane.
constexpr double kGrazing = 0.0003;

// The parameters of the feet of all perpendiculars from a point to an ellipse with perpendicular axes.
std::vector<double> feetOnEllipse(const KyGeVector3d& fromCenter, const KyGeVector3d& major,
                                  const KyGeVector3d& minor) {
  // The feet solve a sin cos + b sin - c cos = 0.
  KyGeVector3d terms(minor.lengthSqrd() - major.lengthSqrd(), fromCenter.dotProduct(major),
                     fromCenter.dotProduct(minor));
  // Scaling all three terms alike doesn't move the roots, but keeps the coefficients near 1
  // whatever the size of the ellipse.
  terms.normalizeGetLength(0);
  std::vector<double> feet;
  // For each half turn that is a quartic in the tangent of half the angle.
  for (const double half : {1, -1}) {
    // Half a turn further on, sine and cosine both change sign. Their product doesn't, so `a`
    // stays and `b` and `c` flip.
    const double a = terms.x, b = half * terms.y, c = half * terms.z;
    // With u = tan(t / 2), sin t is 2u / (1 + u²) and cos t is (1 - u²) / (1 + u²). Multiplying by
    // (1 + u²)² gives these coefficients, lowest power first. The interval from -1 to 1 for u
    // covers a quarter turn either way.
    const QvBaseMultinomial quartic(-c, 2 * (a + b), 0, 2 * (b - a), c), slope = quartic.derivative();
    std::vector<double> roots;
    quartic.rootsInInterval(roots, -1, 1);
    for (double root : roots) {
      for (int i = 0; i < 3; ++i) {
        // Newton steps that sharpen the root. Where the slope is zero, the step is infinite or
        // NaN, fails the test below and leaves the root alone.
        const double step = quartic.evaluate(root) / slope.evaluate(root);
        if (std::abs(step) < 0.01) root -= step;  // a longer step would leave the root
      }
      // A foot on the seam between the halves can be listed twice, which does no harm to a search
      // for the best one.
      feet.push_back(2 * std::atan(root) + (half < 0 ? QvBase::kPI : 0));
    }
  }
  return feet;
}

}  // namespace

// Brings the angle within half a turn of the reference: near 6, an angle of 0.1 becomes 6.383. An
// angle that isn't finite stays as it is.
void qvBaseWrapAngleNear(double reference, double* angle) {
  const double turns = std::round((*angle - reference) / QvBase::kArcFullTurn);
  if (std::isfinite(turns)) *angle -= turns * QvBase::kArcFullTurn;
}

// Solves x cos t + y sin t + c = 0 by writing it as amplitude * cos(t - crest) = -c. For x = 0, y
// = 2, c = -1 the crest is at 90 degrees and the cosine is 0.5, so the roots are 30 and 150
// degrees. Having no root is a success with a count of 0, and `t1` then holds the crest. `t2` is
// set only when there are two.
int qvBaseSolveCosSin(double x, double y, double c, int* count, double* t1, double* t2) {
  *count = 0;
  const double amplitude = std::hypot(x, y), cosine = -c / amplitude;
  if (!(amplitude > QvBase::kTiny)) return kQvFailed;
  const double crest = *t1 = std::atan2(y, x);
  if (!(std::abs(cosine) <= 1.000000001)) return kQvOk;
  // Within rounding of the crest or the trough the two roots merge into one, which callers take
  // for a touch.
  if (std::abs(cosine) > 0.999999999) {
    *count = 1;
    if (cosine < 0) *t1 += QvBase::kArcHalfTurn;
    return kQvOk;
  }
  *count = 2;
  *t1 = crest - std::acos(cosine);
  *t2 = crest + std::acos(cosine);
  return kQvOk;
}

QvBaseEllipArc::QvBaseEllipArc(const KyGePoint3d& from, const KyGePoint3d& to, double bulge, int* status,
                               const KyGeVector3d* normal)
    : end_(4 * std::atan(std::abs(bulge))) {
  // Points from the middle of the chord to `from`. The bulge is the tangent of a quarter of the
  // sweep, so a bulge of 1 gives a half turn, a factor of 0 below and a center in the middle of
  // the chord. The bulge must not be 0, as it is a divisor.
  const KyGeVector3d half = (from - to) / 2;
  major_ = half + qvBaseLeftOf(half, normal) * ((1 - bulge * bulge) / (2 * bulge));
  // The sign of the bulge goes into the minor axis, since `end_` was made from its absolute value.
  minor_ = qvBaseLeftOf(major_, normal) * (bulge < 0 ? -1 : 1);
  center_ = from - major_;
  qvBaseReport(status, kQvOk);
}

QvBaseEllipArc::QvBaseEllipArc(const KyGePoint3d& center, double radius, int* status)
    : QvBaseEllipArc(radius, center, 0, QvBase::kArcFullTurn, status) {
  if (status && *status) *status = kQvFailed;
}

QvBaseEllipArc::QvBaseEllipArc(double radius, const KyGePoint3d& center, double startAngle, double sweep,
                               int* status) {
  const bool hasRadius = std::abs(radius) > QvBase::kSmall;
  qvBaseReport(status, hasRadius ? kQvOk : kQvSingular);
  if (!hasRadius) return;
  setCircle(center, radius);
  start_ = startAngle;
  end_ = startAngle + sweep;
  // A negative sweep is stored as a rising range on a mirrored axis: start 1 and sweep -2 become
  // -1 to 1 with the minor axis flipped, which still begins at the same point.
  if (end_ < start_) negateAngles();
}

QvBaseEllipArc::QvBaseEllipArc(const KyGePoint3d& from, const KyGeVector3d& tangent, const KyGePoint3d& to,
                               double radius, int* status) {
  qvBaseReport(status, [&] {
    // The sign tells on which side of the tangent `to` lies, and the center goes to that side. A
    // negative radius puts it on the other one.
    const double side = qvBaseVecTriple(tangent, to - from);
    if (!(std::abs(side) > QvBase::kTiny && std::abs(radius) > QvBase::kSmall)) return kQvNothing;
    KyGeVector3d inwards = qvBaseLeftOf(tangent) * std::copysign(1, side);
    if (qvBaseVecNormalize(inwards)) return kQvNoDirection;
    setCircle(from + inwards * radius, std::abs(radius));
    const KyGeVector3d toStart = from - center_, toEnd = to - center_;
    if (QvT::IsZero(toEnd.x, QvBase::kTiny) && QvT::IsZero(toEnd.y, QvBase::kTiny)) return kQvFailed;
    start_ = std::atan2(toStart.y, toStart.x);
    // `to` gives only the direction of the end as seen from the center. The arc ends on the
    // circle, which need not pass through `to`.
    end_ = std::atan2(toEnd.y, toEnd.x);
    if (std::abs(radius * sweep()) < QvBase::kSmall) return kQvFailed;
    // Counter-clockwise travel raises the end above the start. Clockwise travel raises the start
    // instead and then mirrors: from 0 to 90 degrees it becomes 360 to 90, then -360 to -90, a
    // sweep of 270.
    if (qvBaseVecTriple(toStart, tangent) > 0) {
      if (end_ < start_) end_ += QvBase::kArcFullTurn;
    } else {
      if (start_ < end_) start_ += QvBase::kArcFullTurn;
      negateAngles();
    }
    return kQvOk;
  }());
}

void QvBaseEllipArc::setCircle(const KyGePoint3d& center, double radius) {
  center_ = center;
  major_ = {radius, 0, 0};
  minor_ = {0, radius, 0};
}

// Compares lengths alone and relies on the axes being perpendicular. For an ellipse, `radius`
// still receives the longer length.
bool QvBaseEllipArc::isCircular(double* radius) const {
  const double a = major_.length(), b = minor_.length();
  if (radius) *radius = std::max(a, b);
  return QvT::IsEqual(a, b, QvBase::kSmall);
}

// The products aren't divided by the squared axis lengths, so the angle is the parameter only for
// a circle. With axes 2 and 1, the point at 45 degrees gives about 14. Use `eccentricAngleOf`
// where the parameter of an ellipse is wanted.
int QvBaseEllipArc::angleOfPoint(const KyGePoint3d& p, double* angle) const {
  const double x = major_.dotProduct(p - center_), y = minor_.dotProduct(p - center_);
  if (QvT::IsZero(x, QvBase::kTiny) && QvT::IsZero(y, QvBase::kTiny)) return kQvFailed;
  *angle = std::atan2(y, x);
  return kQvOk;
}

// Solves v = major cos t + minor sin t by ratios of triple products. Their common positive factor
// drops out in `atan2`, so this holds for skew axes and unequal lengths too.
double QvBaseEllipArc::eccentricAngleOf(const KyGePoint3d& p) const {
  const KyGeVector3d v = p - center_, normal = major_.crossProduct(minor_);
  return std::atan2(qvBaseVecTriple3(major_, v, normal), qvBaseVecTriple3(v, minor_, normal));
}

QvBaseGeo3Vector QvBaseEllipArc::unitNormal() const {
  // The product of two short axes would count as no direction.
  return QvBaseGeo3Vector(major_.normal().crossProduct(minor_.normal())).normalized();
}

bool QvBaseEllipArc::isInXYPlane() const {
  return std::max({std::abs(center_.z), std::abs(major_.z), std::abs(minor_.z)}) <= QvBase::kSmall;
}

bool QvBaseEllipArc::isCoplanarWith(const QvBaseEllipArc& other) const {
  const QvBaseGeo3Vector normal = unitNormal();
  const auto isFlat = [&](const KyGeVector3d& v) { return QvT::IsZero(normal.dot(v), QvBase::kSmall); };
  // The normal has unit length, so for the center this product is its distance from the plane.
  return isFlat(other.center_ - center_) && isFlat(other.major_) && isFlat(other.minor_);
}

// Halves the interval until the unit tangent is nearly perpendicular to the direction, and appends
// that one parameter. The first half wins when both hold a change of sign. An interval whose ends
// and middle share a sign is given up, even if it hides two roots. `depth` counts on from the
// caller's value.
int QvBaseEllipArc::findTangentPerpendicular(double t0, double t1, const KyGeVector3d& direction, int depth,
                                             QvBaseDoubleArray* out) const {
  const auto slope = [&](double t) {
    return direction.dotProduct((minor_ * std::cos(t) - major_ * std::sin(t)).normal());
  };
  constexpr double kSameAngle = 1e-15;
  for (; std::abs(t1 - t0) > kSameAngle; ++depth) {
    const double middle = (t0 + t1) / 2;
    if (std::abs(slope(middle)) <= kGrazing) return out->append(middle);
    const bool isInFirstHalf = slope(t0) * slope(middle) <= 0;
    if (depth >= 50 || !(isInFirstHalf || slope(middle) * slope(t1) <= 0)) break;
    (isInFirstHalf ? t1 : t0) = middle;
  }
  return kQvFailed;
}

void QvBaseEllipArc::shiftAngles(double by) {
  start_ += by;
  end_ += by;
}

bool QvBaseEllipArc::swapAxes() {
  // The old minor axis becomes the major one, so the same point now has a parameter a quarter turn
  // lower. A closed curve keeps its angles, and its start moves along it instead.
  major_ = std::exchange(minor_, -major_);
  if (!isClosed()) shiftAngles(-QvBase::kArcQuarterTurn);
  return true;
}

// Keeps every point in place, but turns a rising range into a falling one. Callers therefore come
// with a falling range, or swap the ends afterwards.
void QvBaseEllipArc::negateAngles() {
  start_ = -start_;
  end_ = -end_;
  minor_.negate();
}

// Turns skew axes into the perpendicular ones of the same ellipse. On true, a point that was at t
// is now at t - `theta`, and the caller must shift the angles. On false nothing is written, not
// even `theta`. Axes (1, 0) and (1, 1) give atan2(2, -1) / 2, about 58.3 degrees.
bool QvBaseEllipArc::orthogonaliseAxes(double* theta) {
  const double skew = major_.dotProduct(minor_), a = major_.lengthSqrd(), b = minor_.lengthSqrd();
  // The axes of a large circle must not turn at the whim of rounding.
  if (std::abs(skew) <= std::max(QvBase::kTiny, 8 * DBL_EPSILON * (a + b))) return false;
  *theta = std::atan2(2 * skew, a - b) / 2;
  const double cosine = std::cos(*theta), sine = std::sin(*theta);
  // Held apart because the new minor axis still needs the old major one.
  const KyGeVector3d major = major_ * cosine + minor_ * sine;
  minor_ = minor_ * cosine - major_ * sine;
  major_ = major;
  return true;
}

// `out` needs room for n + 1 vectors, the first being the point itself. From the third derivative
// on, each is the negative of the one two before it. A parameter beyond 1000 either way, or NaN,
// reports failure but still fills `out`, as if for angle 0.
int QvBaseEllipArc::evalDerivs(double t, int n, KyGeVector3d* out) const {
  const bool isNear = std::abs(t) <= 1000;
  const double angle = !isNear                              ? 0
                       : std::abs(t) < QvBase::kArcFullTurn ? t
                                                            : std::fmod(t, QvBase::kArcFullTurn);
  const double cosine = std::cos(angle), sine = std::sin(angle);
  const KyGeVector3d radial = major_ * cosine + minor_ * sine;
  out[0] = center_.asVector() + radial;
  for (int order = 1; order <= n; ++order)
    out[order] = order == 1 ? minor_ * cosine - major_ * sine : order == 2 ? -radial : -out[order - 2];
  return isNear ? kQvOk : kQvFailed;
}

int QvBaseEllipArc::evalPointAndDeriv(double t, KyGePoint3d* p, KyGeVector3d* deriv) const {
  KyGeVector3d derivs[2];
  const int status = QvBaseEllipArc::evalDerivs(t, 1, derivs);
  *p = derivs[0].asPoint();
  *deriv = derivs[1];
  return status;
}

int QvBaseEllipArc::evalPoint(double t, KyGePoint3d* p) const {
  KyGeVector3d deriv;
  return QvBaseEllipArc::evalPointAndDeriv(t, p, &deriv);
}

// Drops the status, so a parameter that `evalDerivs` refuses yields the point at angle 0.
KyGePoint3d QvBaseEllipArc::pointAt(double t) const {
  KyGePoint3d p;
  evalPoint(t, &p);
  return p;
}

template <class Visit>
void QvBaseEllipArc::forEachExtreme(const KyGeVector3d& direction, const Visit& visit) const {
  // Along the direction, the curve moves as x cos t + y sin t, highest at the crest and lowest
  // half a turn later. A direction square to the plane of the arc has neither.
  const double x = major_.dotProduct(direction), y = minor_.dotProduct(direction);
  if (QvT::IsZero(x, QvBase::kTiny) && QvT::IsZero(y, QvBase::kTiny)) return;
  const double crest = std::atan2(y, x);
  for (double t : {crest, crest + QvBase::kArcHalfTurn}) {
    if (normalizeParam(t)) visit(t);
  }
}

int QvBaseEllipArc::extendExtents(int, bool skipStart, QvBaseGeoExtents* extents,
                                  const QvBaseGeoTransform* transform) const {
  QvBaseEllipArc image = *this;
  // The copy is transformed before the extremes are sought, because a rotation moves them to other
  // parameters.
  if (transform) image.transformBy(*transform);
  const auto add = [&](double t) { extents->add(image.pointAt(t)); };
  if (!skipStart) add(image.start_);
  add(image.end_);
  // For a half circle from 0 to 180 degrees, the ends miss the top, and the crest of the Y axis at
  // 90 adds it.
  for (const KyGeVector3d& axis : {KyGeVector3d::kXAxis, KyGeVector3d::kYAxis, KyGeVector3d::kZAxis})
    image.forEachExtreme(axis, add);
  return kQvOk;
}

int QvBaseEllipArc::length(double* length) const { return distAtParam(end_, length); }

int QvBaseEllipArc::distAtParam(double t, double* length) const {
  double radius;
  if (!isCircular(&radius)) return QvBaseCurve::distAtParam(t, length);
  *length = std::abs(t - start_) * radius;
  return kQvOk;
}

// Solved for circles only. The result isn't held to the range: a distance beyond the length gives
// a parameter beyond the end.
int QvBaseEllipArc::paramAtDist(double distance, double* t) const {
  double radius;
  if (!isCircular(&radius)) return kQvNothing;
  *t = radius == 0 ? start_ : start_ + distance / radius;
  return kQvOk;
}

// Adds twice the signed area swept as seen from the origin, so the pieces of a closed outline can
// share one sum. A whole unit circle has no chord and adds 2π, twice its area.
int QvBaseEllipArc::addSignedArea(double* sum, const KyGeVector3d* normal) const {
  const KyGeVector3d chord =
      major_ * (std::cos(end_) - std::cos(start_)) + minor_ * (std::sin(end_) - std::sin(start_));
  *sum +=
      qvBaseVecTriple(major_, minor_, normal) * sweep() + qvBaseVecTriple(center_.asVector(), chord, normal);
  return kQvOk;
}

int QvBaseEllipArc::reparamByLength(double t0, double t1, QvCurvePtr* out) const {
  double radius;
  return isCircular(&radius) ? reparamEvenly(t0, t1, radius, out) : QvBaseCurve::reparamByLength(t0, t1, out);
}

// Considers perpendicular feet, not the ends: a foot outside the arc gives `kQvNothing`, and the
// ends are left for the caller to compare. A foot at `excludedParam` gives the same status,
// although the outputs are then filled.
int QvBaseEllipArc::closestParam(const KyGePoint3d& q, KyGePoint3d* p, double* t, double* dist, double,
                                 double excludedParam) const {
  *dist = QvBase::kInfinite;
  const double a = major_.lengthSqrd(), b = minor_.lengthSqrd(), slack = (a + b) * QvBase::kTiny;
  if (a <= QvBase::kTiny || b <= QvBase::kTiny) {
    *t = start_;
    *p = center_;
  } else if (std::abs(a - b) > slack || std::abs(major_.dotProduct(minor_)) > slack) {
    *t = 0;
    if (const int status = footOnEllipse(q, p, t)) return status;
  } else {
    const double x = major_.dotProduct(q - center_) / a, y = minor_.dotProduct(q - center_) / b;
    // From the center all points of the circle are equally far, so the middle of the arc stands
    // for them.
    const bool isCenter = QvT::IsZero(x, QvBase::kTiny) && QvT::IsZero(y, QvBase::kTiny);
    *t = isCenter ? (start_ + end_) / 2 : std::atan2(y, x);
    if (!qvBaseReaches(*this, *t)) return kQvNothing;
    *p = pointAt(*t);
  }
  *dist = q.distanceTo(*p);
  return std::isfinite(*dist) && !QvT::IsEqual(*t, excludedParam, QvBase::kTiny) ? kQvOk : kQvNothing;
}

// A point inside an ellipse can have two feet that are nearer than their surroundings, and the arc may hold
// only the farther one.
int QvBaseEllipArc::footOnEllipse(const KyGePoint3d& q, KyGePoint3d* p, double* t) const {
  if (const int status = perpendicularFoot(q, nullptr, p, t)) return status;
  // If an end is nearer than the foot, the foot is no more than a local answer and isn't reported.
  const double nearerEnd = std::min(q.distanceTo(pointAt(start_)), q.distanceTo(pointAt(end_)));
  const double slack = std::max(QvBase::kTiny, qvBaseRoundingOf(*this));
  return q.distanceTo(*p) <= nearerEnd + slack ? kQvOk : kQvNothing;
}

int QvBaseEllipArc::perpendicularFoot(const KyGePoint3d& q, const KyGePoint3d* hint, KyGePoint3d* foot,
                                      double* t) const {
  QvBaseEllipArc upright = *this;
  double shift = 0, best = QvBase::kInfinite;
  // `shift` stays 0 if the axes were perpendicular already. The feet are found on the upright copy
  // and brought back to this arc's parameters by adding it.
  upright.orthogonaliseAxes(&shift);
  for (double param : feetOnEllipse(q - center_, upright.major_, upright.minor_)) {
    param += shift;
    if (!qvBaseReaches(*this, param)) continue;
    const KyGePoint3d candidate = pointAt(param);
    // With a hint, the foot closest to it in angle wins, measured the short way round. Without
    // one, the foot nearest to the point wins.
    const double rank = hint ? std::abs(std::remainder(param - eccentricAngleOf(*hint), QvBase::kArcFullTurn))
                             : q.distanceTo(candidate);
    if (!(rank < best)) continue;
    best = rank;
    *foot = candidate;
    *t = param;
  }
  return best < QvBase::kInfinite ? kQvOk : kQvNothing;
}

// The tangent runs through q where the vector from q to the curve is parallel to the derivative.
// For a unit circle and q = (2, 0) that is 2 cos t = 1, so t is 60 degrees either way. A point
// inside has no such place.
int QvBaseEllipArc::tangentParam(const KyGePoint3d& q, double seed, double* t) const {
  const KyGeVector3d v = q - center_;
  int count;
  double roots[2] = {};
  if (const int status = qvBaseSolveCosSin(qvBaseVecTriple(v, minor_), qvBaseVecTriple(major_, v),
                                           qvBaseVecTriple(minor_, major_), &count, &roots[0], &roots[1]))
    return status;
  for (double& root : roots) qvBaseWrapAngleNear(seed, &root);
  // The root nearer to the seed is tried first. With a count of 1 the second slot isn't a root, so
  // it must not be swapped in.
  if (count == 2 && std::abs(roots[1] - seed) < std::abs(roots[0] - seed)) std::swap(roots[0], roots[1]);
  for (int i = 0; i < count; ++i) {
    if (normalizeParam(*t = roots[i])) return kQvOk;
  }
  return kQvNothing;
}

// Adds to `count` without resetting it, so a caller can total several curves. A ray that touches
// the arc or runs through one of its ends gives `kQvNothing`, because the crossing can't be
// counted clearly. `count` may have grown by then.
int QvBaseEllipArc::rayCrossings(const QvBaseGeoLine& ray, int* count) const {
  const KyGeVector3d across = qvBaseLeftOf(ray.direction());
  int rootCount;
  double roots[2];
  if (const int status =
          qvBaseSolveCosSin(across.dotProduct(major_), across.dotProduct(minor_),
                            across.dotProduct(center_ - ray.basePoint()), &rootCount, &roots[0], &roots[1]))
    return status;
  if (rootCount == 1) return kQvNothing;
  for (int i = 0; i < rootCount; ++i) {
    double& t = roots[i];
    if (!normalizeParam(t) || ray.direction().dotProduct(pointAt(t) - ray.basePoint()) < -QvBase::kSmall)
      continue;
    if (t == start_ || t == end_) return kQvNothing;
    ++*count;
  }
  return kQvOk;
}

int QvBaseEllipArc::sampleRange(double t0, double t1, double tol, const QvBaseGeoTransform* transform,
                                QvBaseGeoCacheObject* out) const {
  if (!std::isfinite(t1 - t0)) return kQvBadArgument;
  const double radius = maxRadius();
  int chords = 1;
  if (tol <= radius && radius >= QvBase::kTiny) {
    // A chord over this angle strays from the arc by half the tolerance. Radius 1 and tolerance
    // 0.02 give 0.283, so a whole circle takes 23 chords. The cap of 4095 chords bounds the work
    // for tiny tolerances, and the radius is that before the transform.
    const double angle = 2 * std::acos(1 - tol / (2 * radius));
    chords = angle >= QvBase::kTiny ? static_cast<int>(std::min(std::abs(t1 - t0) / angle, 4094.0)) + 1 : 100;
  }
  // Transforming the center and axes once is enough, as the points are linear in them.
  const KyGePoint3d center = qvBaseTransformed(transform, center_);
  const KyGeVector3d major = qvBaseTransformed(transform, major_),
                     minor = qvBaseTransformed(transform, minor_);
  const auto add = [&](const KyGeVector2d& unit, double t) {
    return out->addPoint(center + major * unit.x + minor * unit.y, t);
  };
  const auto unitAt = [](double angle) { return KyGeVector2d(std::cos(angle), std::sin(angle)); };

  const double step = (t1 - t0) / chords;
  const KyGeVector2d turn = unitAt(step);
  KyGeVector2d unit = unitAt(t0);
  // When the output already holds points, the first one is left out, so that joined curves don't
  // repeat the point they share.
  if (const int status = out->hasPoints() ? kQvOk : add(unit, t0)) return status;
  for (int i = 1; i < chords; ++i) {
    // Turns the unit vector by one step without new sines and cosines.
    unit = unit * turn.x + unit.perpVector() * turn.y;
    if (const int status = add(unit, t0 + i * step)) return status;
  }
  // Computed afresh, so the rounding gathered by the repeated turns doesn't reach the end point.
  return add(unitAt(t1), t1);
}

int QvBaseEllipArc::approxKnots(double tol, QvBaseGeoKnots* out) const {
  *out = {};
  if (!(std::abs(tol) > QvBase::kTiny)) return kQvSingular;
  // One span for every 64 tolerances of length: radius 10, a whole turn and tolerance 0.01 give
  // 98. The limit is applied as a double, before the cast to `int` could overflow.
  const double wanted = std::min<double>(QvBaseGeoKnots::kMaxCount, maxRadius() * sweep() / (tol * 64));
  const int spans = static_cast<int>(std::max(wanted, sweep() > QvBase::kArcQuarterTurn ? 2.0 : 1.0));
  int status;
  *out = QvBaseGeoKnots(3, spans + 3, &status);
  if (status) return status;
  // The first four knots are the start. Two spans give the fractions 0 0 0 0 0.5 1 of the sweep.
  for (int i = 0; i <= out->count(); ++i)
    out->setKnotAt(i, std::lerp(start_, end_, std::max(i - 3, 0) / double(spans)));
  return kQvOk;
}

int QvBaseEllipArc::toNurbs(double, QvCurvePtr* out) const {
  *out = clone();
  return kQvOk;
}

// Gives the start of each part with its bulge, but not the end of the last part. A circular arc
// with almost no length succeeds with a count of 0.
int QvBaseEllipArc::getBulgeVertices(KyGePoint3d points[2], double bulges[2], int* count) const {
  points[0] = pointAt(start_);
  bulges[0] = *count = 0;
  double radius;
  if (!isCircular(&radius)) return kQvFailed;
  if (std::abs(sweep() * radius) <= QvBase::kSmall) return kQvOk;
  // The ends of a whole circle, or nearly so, tell too little about its center.
  *count = sweep() > QvBase::kArcFullTurn - 0.001 ? 2 : 1;
  const double part = sweep() / *count;
  for (int i = 0; i < *count; ++i) {
    points[i] = pointAt(start_ + i * part);
    bulges[i] = std::tan(part / 4) * (isClockwise() ? -1 : 1);
  }
  return kQvOk;
}

int QvBaseEllipArc::setInterval(double t0, double t1) {
  // Written in the negative so that NaN is refused as well. The arc is unchanged after a failure.
  if (!(t1 - QvBase::kSmall > t0)) return kQvFailed;
  start_ = t0;
  end_ = t1;
  return kQvOk;
}

int QvBaseEllipArc::moveStartTo(double t) {
  // Unlike `setInterval`, this allows the start to meet the end, which leaves an arc of no length.
  if (!(t <= end_)) return kQvFailed;
  start_ = t;
  return kQvOk;
}

int QvBaseEllipArc::moveEndTo(double t) {
  if (!(t >= start_)) return kQvFailed;
  end_ = t;
  return kQvOk;
}

int QvBaseEllipArc::reverse() {
  // A range of 1 to 2 becomes -1 to -2, and the swap makes it rise again, from -2 to -1. Both
  // steps are needed.
  negateAngles();
  std::swap(start_, end_);
  return kQvOk;
}

int QvBaseEllipArc::translate(const KyGeVector3d& v) {
  center_ += v;
  return kQvOk;
}

int QvBaseEllipArc::transformBy(const QvBaseGeoTransform& transform) {
  center_ = qvBaseTransformed(&transform, center_);
  major_ = qvBaseTransformed(&transform, major_);
  minor_ = qvBaseTransformed(&transform, minor_);
  // A shear or uneven scale leaves the axes skew. Shifting the angles by the same turn keeps the
  // ends on the images of the old ends.
  if (double theta; orthogonaliseAxes(&theta)) shiftAngles(-theta);
  return kQvOk;
}

int QvBaseEllipArc::offsetCurve(double distance, QvCurvePtr* out, const KyGeVector3d* normal) const {
  if (!isCircular()) return QvBaseCurve::offsetCurve(distance, out, normal);
  out->reset();
  const double radius = major_.length();
  if (!(radius > QvBase::kSmall)) return kQvNoDirection;
  // A positive distance goes to the left of travel, which is inwards when the arc runs
  // counter-clockwise: radius 5 and distance 2 give the factor 0.6 and radius 3. Past the radius
  // the factor turns negative and the arc lands across the center, so ask `offsetDistanceCheck`
  // first.
  const double factor = (qvBaseVecTriple(major_, minor_, normal) > 0 ? -distance : distance) / radius + 1;
  *out = clone();
  auto& offset = static_cast<QvBaseEllipArc&>(**out);
  offset.major_ *= factor;
  offset.minor_ *= factor;
  return kQvOk;
}

int QvBaseEllipArc::offsetDistanceCheck(double distance, double, const KyGeVector3d* normal) const {
  // An offset away from the center can't exceed a radius of curvature, so it passes at once.
  if (std::abs(distance) < QvBase::kTiny || qvBaseVecTriple(major_, minor_, normal) * distance < 0)
    return kQvOk;
  // The curvature is largest at the ends of the longer axis, or else at an end of the arc.
  const double tip = major_.lengthSqrd() >= minor_.lengthSqrd() ? 0 : QvBase::kArcQuarterTurn;
  for (double t : {tip, tip + QvBase::kArcHalfTurn, start_, end_}) {
    double curvature;
    if (!normalizeParam(t)) continue;
    if (const int status = curvatureAt(t, &curvature, normal)) return status;
    // With axes 4 and 2 the curvature at the tip is 4 / 2² = 1, so an inward distance of 1.5 is
    // too large there.
    if (std::abs(curvature) > std::abs(1 / distance)) return kQvOffsetTooLarge;
  }
  return kQvOk;
}

QvCurvePtr QvBaseEllipArc::projectOntoPlane(const QvBaseGeoPlane& plane, const QvBaseGeoVector* direction,
                                            bool toPlaneCoordinates) const {
  const QvBaseGeoVector along = plane.directionOrDown(direction);
  if (!(std::abs(along.dot(plane.normal())) > kGrazing)) return nullptr;
  // The direction lies in the plane of the arc, so the image is a straight line and has no two
  // axes to build on.
  if (std::abs(unitNormal().dot(along)) <= QvBase::kSmall)
    return projectEdgeOn(plane, along, toPlaneCoordinates);
  KyGePoint3d center;
  QvBaseGeoVector major, minor;
  plane.projectAlong(center_, along, center, toPlaneCoordinates);
  plane.projectVectorAlong(major_, along, major, toPlaneCoordinates);
  plane.projectVectorAlong(minor_, along, minor, toPlaneCoordinates);
  auto image = std::make_unique<QvBaseEllipArc>(center, major, minor, start_, end_);
  // Projection can skew the axes. A closed curve keeps its angles, so its start may move along the
  // image.
  if (double theta; image->orthogonaliseAxes(&theta) && !isClosed()) image->shiftAngles(-theta);
  image->projected = toPlaneCoordinates;
  return image;
}

// The image reaches between the two points farthest apart across the direction, which may be
// extremes and not ends. A half circle of radius 1 seen along its diameter has both ends in one
// place, yet its image is 1 long, thanks to the crest.
QvCurvePtr QvBaseEllipArc::projectEdgeOn(const QvBaseGeoPlane& plane, const QvBaseGeoVector& direction,
                                         bool toPlaneCoordinates) const {
  const QvBaseGeoVector across = unitNormal().cross(direction).normalized();
  std::vector<double> params{start_, end_};
  forEachExtreme(across, [&](double t) { params.push_back(t); });
  const auto [least, most] = std::minmax_element(params.begin(), params.end(), [&](double a, double b) {
    return across.dot(pointAt(a) - pointAt(b)) < 0;
  });
  // Ordered by parameter, so the line runs the same way as the arc.
  return QvBaseGeoLine(pointAt(std::min(*least, *most)), pointAt(std::max(*least, *most)))
      .projectOntoPlane(plane, &direction, toPlaneCoordinates);
}

int QvBaseEllipArc::acceptGeneral(QvBaseCurveVisitor& visitor) const {
  // A whole ellipse isn't shown to the visitor here, and still counts as success.
  return isWhole() ? kQvOk : visitor.visitCurve(*this);
}

int QvBaseEllipArc::acceptStore(QvBaseCurveVisitor& visitor) const {
  // The ellipse is a temporary that ends with the call, so a visitor must copy what it wants to
  // keep.
  return isWhole() ? visitor.visitEllipse(QvBaseEllip(*this)) : visitor.visitArc(*this);
}

int QvBaseEllip::trimmedTo(double t0, double t1, QvCurvePtr& self) {
  // The qualified call makes a plain arc, which can hold part of a turn. After a failure `self` is
  // unchanged. After the swap, `piece` destroys the curve that `self` held, so no member may be
  // used from there on.
  QvCurvePtr piece = QvBaseEllipArc::clone();
  if (const int status = piece->setInterval(t0, t1)) return status;
  self.swap(piece);
  return kQvOk;
}

int QvBaseEllip::acceptStore(QvBaseCurveVisitor& visitor) const { return visitor.visitEllipse(*this); }
