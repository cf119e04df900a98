/*
 * Converts between both angles with one arctangent, since swapping the radii inverts the mapping.
 */
#include "geometry/figures/ellipse_angles.h"

#include <numbers>
#include <utility>

#include "geometry/figures/arc_angles.h"

void QvT::ellipseAngleToParam(double value, double& result, double majorRadius, double minorRadius,
                              int16_t toAngle) {
  normalizeArcAngles(value);
  if (!toAngle) std::swap(majorRadius, minorRadius);
  // The absolute sine keeps this within 0 to pi; larger values are mirrored back below.
  const double inHalfTurn =
      std::atan2(std::abs(minorRadius * std::sin(value)), majorRadius * std::cos(value));
  result = value > std::numbers::pi ? kStoredTurn - inHalfTurn : inHalfTurn;
}
