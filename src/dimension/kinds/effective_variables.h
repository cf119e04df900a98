#pragma once

#include <algorithm>

#include "database/tables/dimension_variables.h"

class KyDbDatabase;
class KyDbDimension;

namespace QvDim {

struct StyleInUse;

// DIMFIT: what leaves the room between the extension lines when that is too small for text and arrowheads.
enum Fit : int32_t {
  kBothLeave = 0,
  kArrowsLeaveFirst = 1,
  kTextLeavesFirst = 2,
  kBestFit = 3,
  kTextLeavesOnLeader = 4,
  kTextLeavesFreely = 5,
};
// DIMTMOVE: what happens when a text is moved.
enum TextMove : int32_t { kTakesLineAlong = 0, kGetsLeader = 1, kMovesFreely = 2 };
// DIMJUST: where the text stands along the line, if not in the middle.
enum TextAlong : int32_t { kAtFirstLine = 1, kAtSecondLine = 2, kOverFirstLine = 3, kOverSecondLine = 4 };
// DIMTAD: where the text stands across the line. With the last two values also a horizontal text gets clear
// of a sloping line.
enum TextAcross : int32_t { kOnLine = 0, kAboveLine = 1, kAwayFromOrigins = 2, kClearAboveLine = 3 };

// The variables that one rebuild goes by: those of the style, with the dimension's overrides. Arrowheads
// count by their names alone, and `dimfit` and `dimunit` follow from the variables that came after them.
struct EffectiveVariables : QvDimensionVariables {
  QvStringA textStyleName;  // counts where `dimtxsty` is of no use

  double scaled(double length) const { return length * dimscale; }
  bool isTextAtExtensionLine() const { return dimjust == kAtFirstLine || dimjust == kAtSecondLine; }
  bool isTextOverExtensionLine() const { return dimjust == kOverFirstLine || dimjust == kOverSecondLine; }
  // The distance from a line to the middle of a text above it, for the height of the text's box. A frame
  // around the text takes the gap once more.
  double textLineOffset(double boxHeight) const { return boxHeight / 2 + std::max(0.0, -scaled(dimgap)); }
  // Whether all real variables are numbers that a picture can be made from.
  bool isUsable() const;
};

// The variables of the style with the dimension's overrides. All are zero, and no override counts, when
// `style` is no live style. Handles in the overrides are those of `database`, which may be null.
EffectiveVariables readDimStyleOverrides(const KyDbDimension& dimension, StyleInUse style,
                                         const KyDbDatabase* database);

// Whether somebody has set up the style or the dimension's size, and dimensions look otherwise by that style
// than by the other one, each in its own drawing.
bool isSetUpOtherwise(const KyDbDimension& dimension, StyleInUse style, KyDbObjectId other);

// The names of live blocks and text styles. Empty for any other id or handle.
QvStringA blockNameFromId(KyDbObjectId id);
QvStringA blockNameFromHandle(const QvStringA& handle, const KyDbDatabase* database);
QvStringA textStyleNameFromId(KyDbObjectId id);

}  // namespace QvDim
