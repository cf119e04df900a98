#pragma once

#include "database/tables/dimension_variables.h"

class KyDbDatabase;
class KyDbDimension;

namespace QvDim {

// The variables that one rebuild goes by: those of the style, with the dimension's overrides. Arrowheads
// count by their names alone, and `dimfit` and `dimunit` follow from the variables that came after them.
struct EffectiveVariables : QvDimensionVariables {
  QvStringA textStyleName;  // counts where `dimtxsty` is of no use

  double scaled(double length) const { return length * dimscale; }
  // From a line to the middle of the text above it. A frame takes the gap once more.
  double textLineOffset() const;
  // Whether all real variables are numbers that a picture can be made from.
  bool isUsable() const;
};

// Finite, and not beyond 1e15.
bool isUsableNumber(double value);

// All are zero, and no override counts, when `style` is no live style. Handles are those of `database`, which
// may be null.
EffectiveVariables readDimStyleOverrides(const KyDbDimension& dimension, KyDbObjectId style,
                                         const KyDbDatabase* database);

// Empty for anything but a live record of that kind.
QvStringA blockNameFromId(KyDbObjectId id);
QvStringA blockNameFromHandle(const QvStringA& handle, const KyDbDatabase* database);
QvStringA textStyleNameFromId(KyDbObjectId id);

}  // namespace QvDim
