#pragma once

#include <cmath>
#include <numbers>

#include "geometry/basics/values.h"

// Vector functions of the curve kernel. Each has a threshold of its own and takes it from the caller; nothing
// here reads `KyGeContext::gTol`.

// The length, which is right even where its square is too large for a number. The scaled forms always go by
// way of the largest coordinate.
inline double kgeLength3d(const KyGeVector3d& v) { return v.length(); }
inline double kgeScaledLength3d(const KyGeVector3d& v) { return v.scaledLength(); }
inline double kgeLength2d(const KyGeVector2d& v) { return kgeLength3d(v); }
inline double kgeScaledLength2d(const KyGeVector2d& v) { return kgeScaledLength3d(v); }
inline bool kgeIsZeroLength3d(const KyGeVector3d& v, double tol) { return tol * tol >= v.lengthSqrd(); }
inline bool kgeIsZeroLength2d(const KyGeVector2d& v, double tol) { return kgeIsZeroLength3d(v, tol); }

// Makes `v` a unit vector and gives the length it had. A vector no longer than `tol` stays as it is and gives
// 0.
inline double kgeNormalizeGetLength3d(KyGeVector3d& v, double tol) { return v.normalizeGetLength(tol); }
inline double kgeNormalizeGetLength2d(KyGeVector2d& v, double tol) {
  const double length = kgeLength2d(v);
  if (!(length > tol)) return 0;
  v /= length;
  return length;
}
inline void kgeNormalize2d(KyGeVector2d& v, double tol) { kgeNormalizeGetLength2d(v, tol); }
// `status` becomes 1 when the vector stays as it is, else 0.
inline void kgeNormalizeFlag2d(KyGeVector2d& v, double tol, int& status) {
  status = kgeNormalizeGetLength2d(v, tol) == 0;
}
inline void kgeNormalizeFlag3d(KyGeVector3d& v, double tol, int& status) {
  status = kgeNormalizeGetLength3d(v, tol) == 0;
}
// The unit vector in the direction of `v`, or `v` itself when it is no longer than `tol`.
inline KyGeVector3d kgeNormal3d(KyGeVector3d v, double tol) {
  kgeNormalizeGetLength3d(v, tol);
  return v;
}
inline KyGeVector2d kgeNormal2d(KyGeVector2d v, double tol) {
  kgeNormalizeGetLength2d(v, tol);
  return v;
}

// Perpendicular to `v`, but not of unit length.
inline KyGeVector3d kgePerpVector3d(const KyGeVector3d& v) {
  KyGeVector3d w = v;
  w.normalizeGetLength(KyGe::kNoLength);
  if (std::abs(w.x) < 0.01 && std::abs(w.y) < 0.01) return {w.z, 0, -w.x};
  return {-w.y, w.x, 0};
}

// Whether points are equal, by their distance alone. The value types also take points for equal that are
// `kNoLength` apart.
inline bool kgePointWithin2d(const KyGePoint2d& p, const KyGePoint2d& q, double tol) {
  return kgeLength2d(p - q) <= tol;
}
inline bool kgePointEqual2d(const KyGePoint2d& p, const KyGePoint2d& q, const KyGeTol& tol) {
  return kgePointWithin2d(p, q, tol.equalPoint());
}
inline bool kgePointEqual3d(const KyGePoint3d& p, const KyGePoint3d& q, const KyGeTol& tol) {
  return (p - q).lengthSqrd() <= tol.equalPoint() * tol.equalPoint();
}
// Whether all coordinates agree within `equalVector`.
inline bool kgeComponentsEqual3d(const KyGeVector3d& a, const KyGeVector3d& b, const KyGeTol& tol) {
  const KyGeVector3d difference = a - b;
  return std::abs(difference.x) <= tol.equalVector() && std::abs(difference.y) <= tol.equalVector() &&
         std::abs(difference.z) <= tol.equalVector();
}

// Whether two vectors are parallel. One that is no longer than `equalVector` is parallel only to another
// such.
inline bool kgeIsParallelOrCodirectional3d(KyGeVector3d a, KyGeVector3d b, const KyGeTol& tol,
                                           bool allowOpposite) {
  const double limit = tol.equalVector();
  if (a.normalizeGetLength(limit) == 0) return b.length() <= limit;
  b.normalizeGetLength(0);
  return kgeComponentsEqual3d(a, b, tol) || (allowOpposite && kgeComponentsEqual3d(a, -b, tol));
}
inline bool kgeIsParallel3d(const KyGeVector3d& a, const KyGeVector3d& b, const KyGeTol& tol) {
  return kgeIsParallelOrCodirectional3d(a, b, tol, true);
}

// Whether two vectors are perpendicular. One that is no longer than `equalVector` is so to every other.
inline bool kgeIsPerpendicular3d(KyGeVector3d a, KyGeVector3d b, const KyGeTol& tol) {
  const double limit = tol.equalVector();
  if (a.normalizeGetLength(limit) == 0 || b.normalizeGetLength(limit) == 0) return true;
  return std::abs(a.dotProduct(b)) <= limit;
}

// The angle counter-clockwise from the X axis, from 0 up to a full turn; three quarters of one for the zero
// vector.
inline double kgeVectorAngle2d(const KyGeVector2d& v) {
  const double angle = std::atan2(v.y, v.x);
  if (angle == 0 && v.x <= KyGe::kNoLength) return (v.y > KyGe::kNoLength ? 0.5 : 1.5) * std::numbers::pi;
  return angle < 0 ? angle + 2 * std::numbers::pi : angle;
}
// The angle between two vectors, from 0 to pi; 0 when either is the zero vector.
inline double kgeVectorAngleTo3d(const KyGeVector3d& a, const KyGeVector3d& b) { return a.angleTo(b); }
inline double kgeVectorAngleTo2d(const KyGeVector2d& a, const KyGeVector2d& b) {
  return kgeVectorAngleTo3d(a, b);
}
// The angle from `a` to `b`, counter-clockwise seen from the tip of `reference`, from 0 up to a full turn.
inline double kgeVectorAngleToRef3d(const KyGeVector3d& a, const KyGeVector3d& b,
                                    const KyGeVector3d& reference) {
  return a.angleTo(b, reference);
}

// The point with perspective: divided by what the last row gives.
inline KyGePoint3d kgeTransformPointProjective3d(KyGePoint3d p, const KyGeMatrix3d& m) {
  return p.transformBy_new(m);
}

// Singular matrices invert to the identity.
inline void kgeSetIdentity3d(KyGeMatrix3d& m) { m.setToIdentity(); }
inline KyGeMatrix3d kgeTranslationMatrix3d(const KyGeVector3d& v) { return KyGeMatrix3d::translation(v); }
inline void kgeInvert3d(KyGeMatrix3d& m) { m.invert(); }
// The inverse of a matrix, of which only the two upper rows are read.
inline void kgeMatrix2dInverse(const KyGeMatrix2d& m, KyGeMatrix2d& inverse) {
  inverse = KyGeMatrix2d(m(0, 0), m(0, 1), m(0, 2), m(1, 0), m(1, 1), m(1, 2)).inverse();
}
inline void kgeMatrix2dInvert(KyGeMatrix2d& m) { kgeMatrix2dInverse(m, m); }
inline void kgeMatrix2dCoordSystem(const KyGeMatrix2d& m, KyGePoint2d& origin, KyGeVector2d& xAxis,
                                   KyGeVector2d& yAxis) {
  m.getCoordSystem(origin, xAxis, yAxis);
}

inline bool kgeHasPerspective3d(const KyGeMatrix3d& m, double tol) {
  return !QvT::IsZero(m(3, 0), tol) || !QvT::IsZero(m(3, 1), tol) || !QvT::IsZero(m(3, 2), tol);
}

// Whether the matrix scales by one factor along three perpendicular axes.
inline bool kgeIsUniScaledOrtho3d(const KyGeMatrix3d& m, double tol) {
  const KyGeVector3d x = m.getCsXAxis().asVector(), y = m.getCsYAxis().asVector(),
                     z = m.getCsZAxis().asVector();
  const double fx = x.length(), fy = y.length(), fz = z.length();
  const KyGeTol both(tol);
  return QvT::IsEqual(fx, fy, tol) && QvT::IsEqual(fx, fz, tol) && QvT::IsEqual(fy, fz, tol) &&
         kgeIsPerpendicular3d(x, y, both) && kgeIsPerpendicular3d(y, z, both) &&
         kgeIsPerpendicular3d(z, x, both);
}
