#pragma once

#include "geometry/values.h"

// Vector functions of the curve kernel. Each has a threshold of its own and takes it from the caller; nothing
// here reads `KyGeContext::gTol`.

// Right even where the square of the length is too large for a number; the scaled forms always go by way of
// the largest coordinate.
inline double kgeLength3d(const KyGeVector3d& v) { return v.length(); }
inline double kgeScaledLength3d(const KyGeVector3d& v) { return v.scaledLength(); }
inline double kgeLength2d(const KyGeVector2d& v) { return kgeLength3d(v); }
inline double kgeScaledLength2d(const KyGeVector2d& v) { return kgeScaledLength3d(v); }

// Perpendicular to `v`, but not of unit length.
inline KyGeVector3d kgePerpVector3d(const KyGeVector3d& v) {
  KyGeVector3d w = v;
  w.normalizeGetLength(1e-10);
  if (std::abs(w.x) < 0.01 && std::abs(w.y) < 0.01) return {w.z, 0, -w.x};
  return {-w.y, w.x, 0};
}

// A vector no longer than `equalVector` is perpendicular to every other.
inline bool kgeIsPerpendicular3d(KyGeVector3d a, KyGeVector3d b, const KyGeTol& tol) {
  const double limit = tol.equalVector();
  if (a.normalizeGetLength(limit) == 0 || b.normalizeGetLength(limit) == 0) return true;
  return std::abs(a.dotProduct(b)) <= limit;
}

inline bool kgeHasPerspective3d(const KyGeMatrix3d& m, double tol) {
  return !QvT::IsZero(m(3, 0), tol) || !QvT::IsZero(m(3, 1), tol) || !QvT::IsZero(m(3, 2), tol);
}

// The same factor along three perpendicular axes.
inline bool kgeIsUniScaledOrtho3d(const KyGeMatrix3d& m, double tol) {
  const KyGeVector3d x = m.getCsXAxis().asVector(), y = m.getCsYAxis().asVector(),
                     z = m.getCsZAxis().asVector();
  const double fx = x.length(), fy = y.length(), fz = z.length();
  const KyGeTol both(tol);
  return QvT::IsEqual(fx, fy, tol) && QvT::IsEqual(fx, fz, tol) && QvT::IsEqual(fy, fz, tol) &&
         kgeIsPerpendicular3d(x, y, both) && kgeIsPerpendicular3d(y, z, both) &&
         kgeIsPerpendicular3d(z, x, both);
}
