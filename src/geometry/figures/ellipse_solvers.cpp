#include "geometry/figures/ellipse_solvers.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "geometry/basics/turns.h"

using std::numbers::pi;

namespace {

// The angle of the ellipse point nearest to one in the first quadrant, for xRadius >= yRadius.
//
// The foot lies where the line from it to the point is perpendicular to the ellipse. With an unknown s, the
// cosine of its angle is xRadius * point.x / (yRadius * s + e), and the sine point.y / s. Newton's steps look
// for the s at which both squares add up to 1. They come from below and can't pass it.
double ellipseFootAngle(double xRadius, double yRadius, const KyGeVector2d& point) {
  const double e = xRadius * xRadius - yRadius * yRadius;
  double s = std::max(point.y, (xRadius * point.x - e) / yRadius);
  // The point lies on the major axis, between the centers of curvature of both ends.
  if (!(s > 1e-50)) {
    return e > 0 ? std::acos(std::min(1.0, xRadius * point.x / e)) : 0;
  }
  double x = 0, y = 0;
  for (int i = 0; i < 100; ++i) {
    const double divisor = yRadius * s + e;
    x = xRadius * point.x / divisor;
    y = point.y / s;
    const double step =
        (x * x + y * y - 1) / (2 * (xRadius * y * y / s + xRadius * yRadius * x * x / divisor));
    const double next = s + xRadius * step;
    if (!(step > 0) || next == s) break;
    s = next;
  }
  return std::atan2(y, x);
}

// Inside the evolute the distance has a second minimum, on the other side of the major axis: for a point in
// the fourth quadrant, in the first.
bool ellipseSecondFootAngle(double xRadius, double yRadius, const KyGeVector2d& point, double& angle) {
  const double e = xRadius * xRadius - yRadius * yRadius;
  if (!(point.x < e / xRadius && std::abs(point.y) < e / yRadius)) return false;
  const double x = std::cbrt(point.x * xRadius / e), y = std::cbrt(-point.y * yRadius / e);
  const double h = std::hypot(x, y);
  constexpr double kAtCenter = 1e-100;
  if (h <= kAtCenter || h >= 1) return false;
  // Halves the range in which the tangent of half the angle lies.
  double low = std::atan2(y, x) / 2, high = 1;
  for (int i = 0; i < 100; ++i) {
    const double middle = (low + high) / 2, square = middle * middle;
    if (!(low < middle && middle < high)) break;
    const double footX = xRadius * (1 - square) / (1 + square), footY = yRadius * 2 * middle / (1 + square);
    const double slope =
        (point.y - footY) * footX / (xRadius * xRadius) - (point.x - footX) * footY / (yRadius * yRadius);
    (slope < 0 ? high : low) = middle;
  }
  angle = 2 * std::atan(high);
  return true;
}

double closestAngle(double xRadius, double yRadius, const KyGeVector2d& point, double start, double end) {
  // By symmetry, to the first quadrant of an ellipse whose major axis is X.
  if (point.y < 0) return -closestAngle(xRadius, yRadius, {point.x, -point.y}, -end, -start);
  if (point.x < 0) return pi - closestAngle(xRadius, yRadius, {-point.x, point.y}, pi - end, pi - start);
  if (yRadius > xRadius)
    return pi / 2 - closestAngle(yRadius, xRadius, {point.y, point.x}, pi / 2 - end, pi / 2 - start);

  const double middle = (start + end) / 2;
  const double foot = wrapAngle(ellipseFootAngle(xRadius, yRadius, point), middle);
  if (start <= foot && foot <= end) return foot;

  const auto distance = [&](double angle) {
    return std::hypot(xRadius * std::cos(angle) - point.x, yRadius * std::sin(angle) - point.y);
  };
  double best = distance(end) < distance(start) ? end : start;
  const auto offer = [&](double angle) {
    angle = wrapAngle(angle, middle);
    if (start <= angle && angle <= end && distance(angle) < distance(best)) best = angle;
  };
  offer(-foot);
  double second;
  if (ellipseSecondFootAngle(xRadius, yRadius, {point.x, -point.y}, second)) offer(-second);
  return best;
}

}  // namespace

double ellipseClosestAngle(double xRadius, double yRadius, const KyGeVector2d& point, double start,
                           double end) {
  const double least = 1e-12 * std::max(xRadius, yRadius);
  if (!(least > 0)) return start;
  const double angle = closestAngle(std::max(xRadius, least), std::max(yRadius, least), point, start, end);
  return std::max(start, std::min(angle, end));
}
