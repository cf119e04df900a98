#include "geometry/figures/arc_angles.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "geometry/basics/turns.h"

namespace QvT {

namespace {

constexpr double kSlack = 1e-10;

// What lies beyond the turn by no more than the slack stays as it is. False when the angle isn't usable.
bool bringIntoFirstTurn(double& angle, double turn) {
  const bool isUsable = isNormalOrZero(angle) && std::abs(angle) <= 1e6;
  if (!isUsable) angle = 0;
  if (angle + kSlack < 0) {
    angle += turn * std::ceil((-kSlack - angle) / turn);
  } else if (angle - kSlack >= turn) {
    angle -= turn * std::floor((angle - kSlack) / turn);
  }
  return isUsable;
}

void bringIntoFirstTurn(double& start, double* end, double turn) {
  if (bringIntoFirstTurn(start, turn) && end && bringIntoFirstTurn(*end, turn) && start > *end) *end += turn;
}

bool isOnArc(const KyGePoint2d& point, const Arc& arc) {
  if (isFullTurn(arc.start, arc.end)) return true;
  const KyGeVector2d direction = point - arc.center;
  double start = arc.start, end = arc.end, angle = angleOfVector(direction.y, direction.x);
  normalizeArcAngles(start, &end);
  normalizeArcAngles(start, &angle);
  // An angle just below the start has been raised by a turn.
  return angle <= end + kSlack || angle >= start + kStoredTurn - kSlack;
}

}  // namespace

bool isNormalOrZero(double value) { return std::isnormal(value) || value == 0; }

void normalizeArcAngles(double& start, double* end) { bringIntoFirstTurn(start, end, kStoredTurn); }
void normalizeAngle(double& start, double* end) { bringIntoFirstTurn(start, end, kgeTurn); }

double angleOfVector(double y, double x) {
  // Adding 0 takes the sign off a zero.
  return std::atan2(y + 0.0, x + 0.0);
}

bool intersectCircles(const KyGePoint2d& a, double aRadius, const KyGePoint2d& b, double bRadius,
                      double slack, KyGePoint2d& p1, KyGePoint2d& p2) {
  const double distance = a.distanceTo(b), sum = aRadius + bRadius, difference = aRadius - bRadius;
  if (distance <= slack || std::min(aRadius, bRadius) < kSlack) return false;
  // How far each circle reaches into the other. Negative when they miss each other.
  const double overlap = std::min(sum - distance, distance - std::abs(difference));
  // Below this the coordinates are too coarse to tell a touch from two crossings or from a miss.
  const double resolution = 8 * std::numeric_limits<double>::epsilon() *
                            std::max({std::abs(a.x), std::abs(a.y), std::abs(b.x), std::abs(b.y), sum});
  if (!(overlap >= -std::max(slack, resolution))) return false;

  const KyGeVector2d towards = (b - a) / distance;
  double along = (distance + sum * difference / distance) / 2, across = 0;
  if (overlap <= resolution) {
    along = std::copysign(aRadius, along);
  } else {
    across = std::sqrt((sum - distance) * (sum + distance)) *
             std::sqrt((distance - difference) * (distance + difference)) / (2 * distance);
  }
  p1 = a + towards * along + towards.perpVector() * across;
  p2 = a + towards * along - towards.perpVector() * across;
  return true;
}

int32_t intersectArcArc(const Arc& a, const Arc& b, KyGePoint2d& p1, KyGePoint2d& p2) {
  if (!intersectCircles(a.center, std::abs(a.radius), b.center, std::abs(b.radius), kSlack, p1, p2))
    return -1;
  return isOnArc(p1, a) | isOnArc(p1, b) << 1 | isOnArc(p2, a) << 2 | isOnArc(p2, b) << 3;
}

}  // namespace QvT
