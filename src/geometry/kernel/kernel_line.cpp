/*
 * Does the geometry of straight curves on two shared members, an origin and a step, with
 * parameters counted in steps rather than in length. Tests first treat the curve as an endless
 * line and then ask the virtual isInRange whether the point belongs to it; intersectLines does so
 * for both curves. The mirroring matrices at the end are built from an axis given in the same
 * form.
 */
#include "geometry/kernel/kernel_line.h"

#include "geometry/basics/kernel_vectors.h"
#include "geometry/basics/line_crossing.h"
#include "geometry/figures/segments.h"

KyGeVector2d KgeLinear::direction() const {
  constexpr double kNoDirection = 1e-300;
  return kgeNormal2d(step_, kNoDirection);
}

bool KgeLinear::isParallelTo(const KgeLinear& other, const KyGeTol& tol) const {
  const KyGeVector2d a = kgeNormal2d(step_, tol.equalVector()),
                     b = kgeNormal2d(other.step_, tol.equalVector());
  // Equal unit vectors cancel in the difference, opposite ones in the sum: steps (2, 0) and (-3,
  // 0) become (1, 0) and (-1, 0), which add up to zero.
  return kgeLength2d(a - b) <= tol.equalVector() || kgeLength2d(a + b) <= tol.equalVector();
}

bool KgeLinear::isPerpendicularTo(const KgeLinear& other, const KyGeTol& tol) const {
  const double lengths = kgeLength2d(step_) * kgeLength2d(other.step_);
  // This is the cosine of the angle between the steps. A zero step gives 0 / 0, and as NaN fails
  // the comparison, it is perpendicular to nothing.
  return std::abs(step_.dotProduct(other.step_)) / lengths <= tol.equalVector();
}

bool KgeLinear::isOn(const KyGePoint2d& point, const KyGeTol& tol) const {
  const KyGeVector2d unit = direction(), offset = point - origin_;
  if (unit.lengthSqrd() == 0) return kgePointEqual2d(point, origin_, tol);
  const double limit = std::max(tol.equalPoint(), roundingAt({point, origin_}));
  // With a unit direction the cross product is the distance from the endless line. The ends are
  // then tested with the same widened limit.
  return std::abs(unit.crossProduct(offset)) <= limit && isInRange(point, {tol.equalVector(), limit});
}

void KgeLinear::transformBy(const KyGeMatrix2d& matrix) {
  origin_.transformBy(matrix);
  step_.transformBy(matrix);
}

KgeBox2d KgeLinear::boundBlock() const {
  const KyGeInterval range = getInterval();
  return KgeBox2d(std::array{evalPoint(range.lower), evalPoint(range.upper)});
}

void KgeLinear::evalPointAndDerivatives(double param, std::span<KyGeVector2d> out) const {
  for (size_t order = 0; order < out.size(); ++order) {
    out[order] = order == 0 ? evalPoint(param).asVector() : order == 1 ? step_ : KyGeVector2d();
  }
}

bool KgeLinear::paramOf(const KyGePoint2d& point, double& param) const {
  // Dividing by the squared length gives steps: from origin (1, 0) with step (2, 0), the point (4,
  // 5) has offset (3, 5) and parameter 6 / 4 = 1.5. A zero step gives a value that isn't finite,
  // and so false.
  param = (point - origin_).dotProduct(step_) / step_.lengthSqrd();
  if (std::isfinite(param)) return true;
  param = 0;
  return false;
}

bool KgeLinear::closestParam(const KyGePoint2d& point, double& param, const KyGeInterval* range) const {
  // The result can be ignored: without a direction param becomes 0, and every parameter gives the
  // origin anyway.
  paramOf(point, param);
  const KyGeInterval limits = range ? *range : getInterval();
  if (limits.isUpperBounded) param = std::min(param, limits.upper);
  if (limits.isLowerBounded) param = std::max(param, limits.lower);
  return true;
}

bool KgeLinear::isEqualTo(const KgeObjectBase& other, const KyGeTol& tol) const {
  if (other.typeCode() != typeCode()) return false;
  const auto& line = static_cast<const KgeLinear&>(other);
  // Compares the data, not the sets of points: the same line given by a distant origin or a longer
  // step counts as different.
  return kgePointEqual2d(origin_, line.origin_, tol) && kgeLength2d(step_ - line.step_) <= tol.equalVector();
}

double KgeLinear::paramAtLength(double param, double length, bool forward) const {
  const double speed = kgeLength2d(step_);
  if (speed == 0) return param;
  return param + (forward ? length : -length) / speed;
}

void KgeLinear::getSamplePoints(double from, double to, double, KyArray<KyGePoint2d>& points,
                                KyArray<double>* params) const {
  for (const double param : {from, to}) {
    points.append(evalPoint(param));
    if (params) params->append(param);
  }
}

bool KgeLineSeg::setInterval(const KyGeInterval& range) {
  startParam_ = range.lower;
  endParam_ = range.upper;
  return true;
}

bool KgeLineSeg::isEqualTo(const KgeObjectBase& other, const KyGeTol& tol) const {
  // The base compares the type codes, so the cast below must come after it. The parameters are
  // compared exactly, without the tolerance.
  if (!KgeLinear::isEqualTo(other, tol)) return false;
  const auto& segment = static_cast<const KgeLineSeg&>(other);
  return startParam_ == segment.startParam_ && endParam_ == segment.endParam_;
}

bool KgeRay::isInRange(const KyGePoint2d& point, const KyGeTol& tol) const {
  double param = 0;
  // Since getInterval reports no ends for a ray, the base version would accept every point; the
  // start has to be tested here.
  return (paramOf(point, param) && param >= 0) || kgePointEqual2d(point, origin_, tol);
}

const KgeLinear* kgeAsLinear(const KgeCurve& curve) {
  const KgeType type = curve.typeCode();
  // The cast relies on these kinds deriving from KgeLinear. Another straight kind gives null until
  // it is listed here.
  const bool isStraight = type == KgeType::line || type == KgeType::lineSeg || type == KgeType::ray;
  return isStraight ? static_cast<const KgeLinear*>(&curve) : nullptr;
}

bool intersectLines(const KgeLinear& a, const KgeLinear& b, KyGePoint2d& point, const KyGeTol& tol) {
  // The cross product of two steps is both lengths times the sine of their angle, so this scaling
  // keeps the limit independent of how long the steps are.
  const double flatArea = tol.equalVector() * kgeLength2d(a.step()) * kgeLength2d(b.step());
  const auto crossing = kgeCrossLines(a.pointOnLine(), a.step(), b.pointOnLine(), b.step(), flatArea);
  if (!crossing || !std::isfinite(crossing->onFirst)) return false;
  point = a.evalPoint(crossing->onFirst);
  return a.isInRange(point, tol) && b.isInRange(point, tol);
}

KyGeVector3d KgeLinear3d::direction() const { return kgeNormal3d(step_, KyGe::kNoLength); }

KyGeMatrix2d kgeMatrix2dMirroring(const KgeLinear& axis) {
  KyGeVector2d u = axis.direction();
  if (!(u.lengthSqrd() > 0)) u = KyGeVector2d::kXAxis;
  KyGeMatrix2d mirror(u.x * u.x - u.y * u.y, 2 * u.x * u.y, 0, 2 * u.x * u.y, u.y * u.y - u.x * u.x, 0);
  // This translation keeps the axis point in place. For a vertical axis through (3, 0) the matrix
  // takes it to (-3, 0), the translation is (6, 0), and x becomes 6 - x.
  return mirror.setTranslation(axis.pointOnLine() - mirror * axis.pointOnLine());
}

KyGeMatrix3d kgeMirrorAboutLine3d(const KgeLine3d& axis) {
  KyGeMatrix3d turn = KyGeMatrix3d::mirroring(KyGePoint3d::kOrigin, axis.direction().asPoint());
  // The turn is made about a parallel axis through the origin, then moved so that the point on the
  // line stays where it is.
  return turn.setTranslation(axis.pointOnLine() - turn * axis.pointOnLine());
}
