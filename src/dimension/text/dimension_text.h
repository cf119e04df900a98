#pragma once

#include "dimension/kinds/effective_variables.h"

namespace QvDim {

// What a measurement is. It decides the units, and the sign before the number.
enum class Measured { kLength, kRadius, kDiameter, kAngle };

// The whole text of a dimension in the format codes of multiline text: value, tolerance or limits, alternate
// units, and the user's text around "<>". A user's text without that mark stands for itself. The drawing has
// the settings that the variables leave open, and may be null.
QvStringA formatDimensionText(double measurement, Measured what, const QvStringA& userText,
                              const EffectiveVariables& variables, const KyDbDatabase* drawing);

}  // namespace QvDim
