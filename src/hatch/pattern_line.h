#pragma once

#include "geometry/basics/values.h"
#include "hatch/types.h"

// A family of pattern lines as a hatch stores it: in single precision, but for the angle.
struct KyDbHatchPatternLine {
  double angle = 0;
  float baseX = 0, baseY = 0, offsetX = 0, offsetY = 0;
  std::vector<float> dashes;

  static KyDbHatchPatternLine narrowed(const QvCodeHatch::HatchPatternLine& line);
  QvCodeHatch::HatchPatternLine widened() const;
  void scaleBy(float factor);
  // Turns and scales the lines, but only scales the base point.
  void turnAndScale(float turn, float factor);
  void transformBy(const KyGeMatrix2d& matrix);
};
