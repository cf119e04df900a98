#pragma once

#include <cmath>

#include "geometry/basics/values.h"

// Whether circles stay circles: the matrix moves, turns, mirrors and scales evenly. Factors that were kept in
// single precision count as even, unless the tolerance is smaller.
inline bool isSimilarity(const KyGeMatrix2d& matrix, double tolerance = 1e-7) {
  const KyGeVector2d x = matrix * KyGeVector2d::kXAxis, y = matrix * KyGeVector2d::kYAxis;
  const double limit = tolerance * x.lengthSqrd();
  return std::abs(x.lengthSqrd() - y.lengthSqrd()) <= limit && std::abs(x.dotProduct(y)) <= limit;
}
