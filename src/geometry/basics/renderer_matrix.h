#pragma once

#include <array>

#include "geometry/basics/values.h"

// A matrix as the renderer takes it: column by column, in single precision.
inline std::array<float, 16> matrixToFloat(const KyGeMatrix3d& matrix) {
  std::array<float, 16> floats;
  for (int row = 0; row < 4; ++row) {
    for (int column = 0; column < 4; ++column)
      floats[column * 4 + row] = static_cast<float>(matrix(row, column));
  }
  return floats;
}
