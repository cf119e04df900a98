#pragma once

#include <cmath>

#include "geometry/basics/values.h"

// Whether circles stay circles: the matrix moves, turns, mirrors and scales evenly. What a tilted plane or an
// uneven scale further out has made of it is seen here alone.
inline bool isSimilarity(const KyGeMatrix2d& matrix) {
  constexpr double kTolerance = 1e-7;
  const KyGeVector2d x = matrix * KyGeVector2d::kXAxis, y = matrix * KyGeVector2d::kYAxis;
  const double limit = kTolerance * x.lengthSqrd();
  return std::abs(x.lengthSqrd() - y.lengthSqrd()) <= limit && std::abs(x.dotProduct(y)) <= limit;
}
