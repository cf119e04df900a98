#include "geometry/figures/bulge_segment.h"

#include <numbers>
#include <utility>

namespace {

KyGeVector2d turned(const KyGeVector2d& v, double angle) {
  return v * std::cos(angle) + v.perpVector() * std::sin(angle);
}

}  // namespace

double QvBulgeSegment::areaOverChord() const {
  if (!isArc()) return 0;
  const double angle = sweep(), square = angle * angle, radius = 1 / curvature();
  // For small angles the difference has no digits left.
  const double overSine = std::abs(angle) < 0.01
                              ? ((square / 5040 - 1.0 / 120) * square + 1.0 / 6) * square * angle
                              : angle - std::sin(angle);
  return radius * radius * overSine / 2;
}

KgeBox2d QvBulgeSegment::box() const {
  KgeBox2d box;
  box.add(start);
  box.add(end);
  if (!isArc()) return box;
  // An arc reaches farthest where it runs along an axis.
  constexpr double kQuarter = std::numbers::pi / 2;
  const double angle = sweep(), heading = std::atan2(end.y - start.y, end.x - start.x);
  const double first = std::ceil((heading - std::abs(angle) / 2) / kQuarter);
  for (double quarter = first; quarter * kQuarter < heading + std::abs(angle) / 2; ++quarter)
    box.add(pointAt(0.5 + (quarter * kQuarter - heading) / angle));
  return box;
}

// Counts from the nearer end, which is then exact.
KyGePoint2d QvBulgeSegment::pointAt(double fraction) const {
  const bool isLate = fraction > 0.5;
  const KyGePoint2d& from = isLate ? end : start;
  const double part = isLate ? fraction - 1 : fraction;
  if (!isArc()) return from + (end - start) * part;
  const double half = sweep() / 2, sineOfHalf = 2 / (1 / bulge + bulge);
  return from +
         turned(end - start, (isLate ? part + 1 : part - 1) * half) * (std::sin(part * half) / sineOfHalf);
}

KyGeVector2d QvBulgeSegment::tangentAt(double fraction) const {
  const KyGeVector2d along = (end - start).normal();
  return isArc() ? turned(along, (fraction - 0.5) * sweep()) : along;
}

double QvBulgeSegment::fractionOf(const KyGePoint2d& point) const {
  const KyGeVector2d chord = end - start;
  const double size = chord.lengthSqrd();
  if (size == 0) return 0;
  const double along = (point - start).dotProduct(chord) / size;
  if (!isArc()) return along;
  // The point as it is seen from the center, with the chord as unit.
  const double toCenter = (1 / bulge - bulge) / 4 - chord.crossProduct(point - start) / size;
  return 0.5 + std::atan2(along - 0.5, bulge > 0 ? toCenter : -toCenter) / std::abs(sweep());
}

KyGePoint2d QvBulgeSegment::closestPointTo(const KyGePoint2d& point) const {
  const double fraction = fractionOf(point);
  if (fraction <= 0.5 || isArc()) return pointAt(std::clamp(fraction, 0.0, 1.0));
  // Seen from the start of a very long line, the fraction is too coarse.
  return QvBulgeSegment{end, start}.pointAt(std::max(0.0, QvBulgeSegment{end, start}.fractionOf(point)));
}

// Seen from a point of it with the normal n, a line or circle is where curvature * |x|^2 / 2 = n . x. This
// one is x(u) = (tangent * u + normal * curvature * u^2 / 2) / (1 + curvature^2 * u^2 / 4), which in the
// equation of the other gives a quadratic. No center occurs in it.
int QvBulgeSegment::crossExtended(const QvBulgeSegment& other, KyGePoint2d points[2]) const {
  const KyGeVector2d chord = end - start, otherChord = other.end - other.start;
  if (!isArc() && !other.isArc()) {
    const double area = chord.crossProduct(otherChord);
    constexpr double kParallel = 1e-28;  // the square of the sine between them
    if (!(area * area > kParallel * chord.lengthSqrd() * otherChord.lengthSqrd())) return 0;
    points[0] = start + chord * ((other.start - start).crossProduct(otherChord) / area);
    return 1;
  }
  const auto middleOf = [](const QvBulgeSegment& segment, const KyGeVector2d& step) {
    return segment.start + (step - step.perpVector() * (segment.isArc() ? segment.bulge : 0)) / 2;
  };
  const KyGePoint2d middle = middleOf(*this, chord);
  const KyGeVector2d tangent = chord.normal(), otherNormal = otherChord.normal().perpVector();
  const KyGeVector2d between = middleOf(other, otherChord) - middle;
  const double own = curvature(), others = other.curvature();
  const KyGeVector2d slope = between * others + otherNormal;
  const double c = others * between.lengthSqrd() / 2 + otherNormal.dotProduct(between);
  const double b = -slope.dotProduct(tangent);
  const double a = (others - own * tangent.crossProduct(slope)) / 2 + c * own * own / 4;
  const double discriminant = b * b - 4 * a * c;
  if (!(discriminant >= 0)) return 0;

  // The roots as fractions, of which the denominator may be 0: half a turn away.
  const double q = -(b + std::copysign(std::sqrt(discriminant), b)) / 2;
  int count = 0;
  for (const auto& [over, under] : {std::pair(c, q), std::pair(q, a)}) {
    const double divisor = under * under + own * own * over * over / 4;
    if (divisor > 0)
      points[count++] =
          middle + (tangent * under + tangent.perpVector() * (own * over / 2)) * (over / divisor);
  }
  return count;
}
