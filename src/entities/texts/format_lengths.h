#pragma once

#include "foundation/drawing_text.h"

// How much larger a multiline text becomes: across its lines, and along them.
struct QvTextGrowth {
  double height = 1, length = 1;

  // By what factor letters become wider for their height.
  double widening() const { return length / height; }
  bool changesSizes() const;
  bool widens() const;
};

// The contents of a text that grows, with its format codes: heights, indentations and tab stops in drawing
// units grow too. Letters are `widthFactor` wide where the contents don't say otherwise.
QvStringA grownContents(const QvStringA& contents, const QvTextGrowth& growth, double widthFactor);
