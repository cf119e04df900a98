#pragma once

#include <array>

#include "geometry/basics/values.h"

namespace qv_cocos2d {

// A matrix as the renderer takes it: column by column, in single precision.
using Mat4 = std::array<float, 16>;

}  // namespace qv_cocos2d

inline qv_cocos2d::Mat4 matrixToFloat(const KyGeMatrix3d& matrix) {
  qv_cocos2d::Mat4 floats;
  for (int row = 0; row < 4; ++row) {
    for (int column = 0; column < 4; ++column)
      floats[column * 4 + row] = static_cast<float>(matrix(row, column));
  }
  return floats;
}
