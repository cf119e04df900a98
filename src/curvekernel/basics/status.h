#pragma once

// What the operations of this room answer. Callers test for `kQvOk`, which is 0.
inline constexpr int kQvOk = 0;
// The class can't do this, or an index or a range is refused.
inline constexpr int kQvFailed = -1;
// There is no value at this parameter.
inline constexpr int kQvNoValue = 1;
inline constexpr int kQvNoMemory = 2;
// Not found, not supported, ambiguous, or nothing more to give.
inline constexpr int kQvNothing = 14;
// A member or an argument is missing, too small or out of order.
inline constexpr int kQvBadArgument = 2100;
inline constexpr int kQvTooManyKnots = 2101;
inline constexpr int kQvBadKnots = 2102;
inline constexpr int kQvNoDirection = 2103;
inline constexpr int kQvSingular = 2104;
// The distance is more than a radius of curvature on that side.
inline constexpr int kQvOffsetTooLarge = 2105;

// For constructors, whose callers may not want to know.
inline void qvBaseReport(int* out, int status) {
  if (out) *out = status;
}

struct QvBase {
  static constexpr double kPI = 3.141592653589793;
  static constexpr double k2PI = 6.283185307179586;
  static constexpr double k180DivPI = 57.29577951308232;
  static constexpr double kPIDiv180 = 0.017453292519943295;
  static constexpr double k270PI = 4.71238898038469;
  static constexpr double kDblEpsilon = 1e-10;
  // For the control points of splines. Saved splines have these digits.
  static constexpr double kThird = 0.333333333333333;

  // The angles of arcs. These decimals are not the nearest numbers: the turn is 1.4e-14 more than 2 pi.
  static constexpr double kArcFullTurn = 6.2831853071796;
  static constexpr double kArcHalfTurn = 3.1415926535898;
  static constexpr double kArcQuarterTurn = 1.5707963267949;

  // The parameter of an end that isn't there, the radius of a straight line, the distance from nothing.
  static constexpr double kInfinite = 1e30;
  // The two limits below which this room takes a number for zero.
  static constexpr double kTiny = 1e-9;
  static constexpr double kSmall = 1e-6;
};

// The root of the kernel's classes.
class QvBaseGeoObject {
 public:
  virtual ~QvBaseGeoObject() = default;

 protected:
  QvBaseGeoObject() = default;
  QvBaseGeoObject(const QvBaseGeoObject&) = default;
  QvBaseGeoObject& operator=(const QvBaseGeoObject&) = default;
};
