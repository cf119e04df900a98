#pragma once

#include <cmath>
#include <cstdint>

#include "foundation/tolerance.h"
#include "geometry/basics/tolerances.h"
#include "geometry/basics/turns.h"

// A point of an ellipse has two angles: the polar one, from the major axis as seen from the center, and the
// eccentric one, which is its parameter. `ratio` is the minor radius divided by the major one. The results
// stay in the turn of what they are made from.
inline double kgeAngleToParam(double angle, double ratio) {
  if (QvT::IsZero(angle, KyGe::kNoAngle)) return 0;
  if (QvT::IsEqual(angle, kgeTurn, KyGe::kNoAngle)) return kgeTurn;
  return kgeNearestTurn(std::atan2(std::sin(angle), ratio * std::cos(angle)), angle);
}

inline double kgeParamToAngle(double param, double ratio) {
  if (QvT::IsZero(param, KyGe::kNoAngle)) return 0;
  if (QvT::IsEqual(param, kgeTurn, KyGe::kNoAngle)) return kgeTurn;
  return kgeNearestTurn(std::atan2(ratio * std::sin(param), std::cos(param)), param);
}

namespace KyGeTools {

inline double angleToParam(double angle, double ratio) { return kgeAngleToParam(angle, ratio); }
inline double paramToAngle(double param, double ratio) { return kgeParamToAngle(param, ratio); }

}  // namespace KyGeTools

namespace KyGeTool {

inline double paramFromAngle(double angle, double ratio) { return KyGeTools::angleToParam(angle, ratio); }

}  // namespace KyGeTool

namespace QvT {

// Turns the polar angle into the parameter when `toAngle` is 0, else the parameter into the angle. The result
// lies in the first turn, as `normalizeArcAngles` counts it.
void ellipseAngleToParam(double value, double& result, double majorRadius, double minorRadius,
                         int16_t toAngle);
inline void ellipseParamToAngle(double value, double& result, double majorRadius, double minorRadius,
                                int16_t toAngle) {
  ellipseAngleToParam(value, result, majorRadius, minorRadius, toAngle);
}

}  // namespace QvT
