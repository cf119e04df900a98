#pragma once

#include "bindings/enumerations.h"
#include "entities/texts/text.h"
#include "foundation/numbers.h"

// Settings of a new text that come from a script, whether it calls a constructor or an operation of a block.
namespace js {

// Sets position and alignment point to the same point: which of them counts depends on the modes.
inline void setLettering(KyDbText& text, KyGePoint3d point, QvStringA string, double height) {
  text.setPosition(point);
  text.setAlignmentPoint(point);
  text.setTextString(string);
  text.setHeight(height);
}

inline void setTurnAndModes(KyDbText& text, double degrees, KyDb::TextHorzMode horizontal,
                            KyDb::TextVertMode vertical) {
  text.setRotation(radiansOf(degrees));
  text.setHorizontalMode(horizontal);
  text.setVerticalMode(vertical);
}

}  // namespace js
