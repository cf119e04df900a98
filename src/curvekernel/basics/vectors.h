#pragma once

#include <algorithm>
#include <cmath>

#include "curvekernel/basics/status.h"
#include "foundation/random.h"
#include "geometry/basics/values.h"

// Vector functions with the fixed limits of this room. A normal that isn't given is the Z axis.

inline KyGeVector3d qvBaseNormalOrZ(const KyGeVector3d* normal) {
  return normal ? *normal : KyGeVector3d::kZAxis;
}

// Whether all coordinates differ by less than `limit`.
inline bool qvBasePointsEqual(const KyGePoint3d& a, const KyGePoint3d& b, double limit = QvBase::kTiny) {
  return std::abs(a.x - b.x) < limit && std::abs(a.y - b.y) < limit && std::abs(a.z - b.z) < limit;
}

inline KyGeVector3d qvBaseVecNegate(const KyGeVector3d& v) { return -v; }
inline KyGeVector3d qvBaseVecDivide(const KyGeVector3d& v, double divisor) { return v * (1 / divisor); }
inline KyGeVector3d qvBaseVecCross(const KyGeVector3d& a, const KyGeVector3d& b) { return a.crossProduct(b); }
// Change a point or a vector in place.
template <class Value>
void qvBaseVecScale(Value& v, double factor) {
  v *= factor;
}
template <class Value>
void qvBaseVecDivideInPlace(Value& v, double divisor) {
  v *= 1 / divisor;
}

inline double qvBaseVecTriple3(const KyGeVector3d& a, const KyGeVector3d& b, const KyGeVector3d& c) {
  return a.crossProduct(b).dotProduct(c);
}
// The signed area of the parallelogram, seen from the tip of the normal.
inline double qvBaseVecTriple(const KyGeVector3d& a, const KyGeVector3d& b,
                              const KyGeVector3d* normal = nullptr) {
  return normal ? qvBaseVecTriple3(a, b, *normal) : a.x * b.y - a.y * b.x;
}

// Lengths and distances are 0 when their square is below 1e-15.
inline double qvBaseVecLength(const KyGeVector3d& v) { return v.lengthSqrd() < 1e-15 ? 0 : v.length(); }
inline double qvBasePointDistance(const KyGePoint3d& a, const KyGePoint3d& b) {
  return qvBaseVecLength(a - b);
}

// A vector no longer than 1e-9 stays as it is.
inline int qvBaseVecNormalize(KyGeVector3d& v) {
  return v.normalizeGetLength(QvBase::kTiny) == 0 ? kQvNoDirection : kQvOk;
}

// The angle from `a` to `b`, between -pi and pi.
inline int qvBaseVecAngle(const KyGeVector3d& a, const KyGeVector3d& b, double* angle,
                          const KyGeVector3d* normal = nullptr) {
  const double y = qvBaseVecTriple(a, b, normal), x = a.dotProduct(b);
  const bool isUndefined = std::abs(x) <= QvBase::kTiny && std::abs(y) <= QvBase::kTiny;
  *angle = isUndefined ? 0 : std::atan2(y, x);
  return isUndefined ? kQvNoDirection : kQvOk;
}

// The vector after a quarter turn counter-clockwise.
inline KyGeVector3d qvBaseLeftOf(const KyGeVector3d& v, const KyGeVector3d* normal = nullptr) {
  return normal ? normal->crossProduct(v) : KyGeVector3d(-v.y, v.x, 0);
}
inline void qvBaseVecPerp(KyGeVector3d& v, const KyGeVector3d* normal = nullptr) {
  v = qvBaseLeftOf(v, normal);
}

// The next draw of `qvRandom`, from 0 to 1.
inline double qvBaseRandomFraction() { return qvRandom.next() / double(QvRandom::kMaximum); }

// Turns a vector counter-clockwise about the Z axis, by 60 to 120 degrees.
inline void qvBaseVecRandomTurn(KyGeVector3d& v) {
  const double cosine = qvBaseRandomFraction() - 0.5, sine = std::sqrt(1 - cosine * cosine);
  v.set(v.x * cosine - v.y * sine, v.x * sine + v.y * cosine, v.z);
}

// Whether `p` is within twice `tol` of the line, seen from above. Every point is near a line between two
// points that are within `tol` of each other.
inline bool qvBasePointNearLine(const KyGePoint3d& p0, const KyGePoint3d& p1, const KyGePoint3d& p,
                                double tol) {
  const double length = p0.distanceTo(p1);
  return length <= tol || std::abs(qvBaseVecTriple(p1 - p0, p - p0)) <= 2 * tol * length;
}

// A direction of frames, planes and projections. Normalising leaves one no longer than 1e-6 as it is.
class QvBaseGeoVector : public KyGeVector3d {
 public:
  using KyGeVector3d::KyGeVector3d;
  constexpr QvBaseGeoVector(const KyGeVector3d& v) : KyGeVector3d(v) {}

  // Whether all digits are the same.
  bool equals(const KyGeVector3d& v) const { return x == v.x && y == v.y && z == v.z; }
  bool operator==(const QvBaseGeoVector& v) const { return equals(v); }
  double dot(const KyGeVector3d& v) const { return dotProduct(v); }
  QvBaseGeoVector cross(const KyGeVector3d& v) const { return crossProduct(v); }
  // The angle between both vectors; no number when either is the zero vector.
  double angleTo(const KyGeVector3d& v) const {
    return std::acos(std::clamp(dot(v) / (length() * v.length()), -1.0, 1.0));
  }

  QvBaseGeoVector& scale(double factor) { return *this = *this * factor; }
  QvBaseGeoVector& divide(double divisor) { return *this = *this / divisor; }
  QvBaseGeoVector normalized() const { return length() > QvBase::kSmall ? *this / length() : *this * 1; }
  QvBaseGeoVector& normalize() { return *this = normalized(); }
  // Normalises this vector, and answers the length that it had.
  double normalizeLength() {
    const double before = length();
    normalize();
    return before;
  }
};
using QvBaseGeo3Vector = QvBaseGeoVector;

inline void qvBaseAssignVector(QvBaseGeoVector& target, const KyGeVector3d& v) { target = v; }
inline KyGePoint3d qvBasePointPlusVector(const KyGePoint3d& p, const QvBaseGeoVector& v) { return p + v; }
