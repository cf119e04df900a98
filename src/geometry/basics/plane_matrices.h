#pragma once

#include <cmath>

#include "geometry/basics/values.h"

// What matrices do to x and y alone.

// Whether circles stay circles: the matrix moves, turns, mirrors and scales evenly. Factors that were kept in
// single precision count as even, unless the tolerance is smaller.
inline bool isSimilarity(const KyGeMatrix2d& matrix, double tolerance = 1e-7) {
  const KyGeVector2d x = matrix * KyGeVector2d::kXAxis, y = matrix * KyGeVector2d::kYAxis;
  const double limit = tolerance * x.lengthSqrd();
  return std::abs(x.lengthSqrd() - y.lengthSqrd()) <= limit && std::abs(x.dotProduct(y)) <= limit;
}

// Undoes what the matrix does to x and y, however small it makes things, and even when it flattens heights.
// The identity when it flattens the plane.
inline KyGeMatrix3d inverseInPlane(const KyGeMatrix3d& m) {
  const double determinant = m(0, 0) * m(1, 1) - m(0, 1) * m(1, 0);
  if (!std::isnormal(determinant)) return {};
  const KyGeVector3d x = KyGeVector3d(m(1, 1), -m(1, 0), 0) / determinant;
  const KyGeVector3d y = KyGeVector3d(-m(0, 1), m(0, 0), 0) / determinant;
  return {x, y, KyGeVector3d::kZAxis, KyGePoint3d::kOrigin - x * m(0, 3) - y * m(1, 3)};
}
