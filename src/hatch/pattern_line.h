#pragma once

#include "geometry/basics/values.h"
#include "hatch/types.h"

// A family of pattern lines as a hatch stores it.
struct KyDbHatchPatternLine : QvCodeHatch::HatchPatternLine {
  void scaleBy(double factor);
  // Turns and scales the lines, but only scales the base point.
  void turnAndScale(double turn, double factor);
  void transformBy(const KyGeMatrix2d& matrix);
};
