#pragma once

#include <cstdint>
#include <vector>

#include "foundation/drawing_text.h"
#include "geometry/basics/values.h"

// What linetypes with texts and shapes ask of the fonts. A font id of 0 stands for the default font.

struct QvLinetypeGlyph {
  enum Kind { kStrokes = 0, kToggleUnderline = 1, kToggleOverline = 2 };

  Kind kind = kStrokes;
  double advance = 0, fontHeight = 1;  // in the font's units, as the strokes are
  std::vector<std::vector<KyGePoint2d>> strokes;
};

// The id of a font by its file name. 0 without a name, and for a text font whose file can't be read.
uint64_t linetypeFontId(const QvStringA& fileName, bool isBig);
// The big font of a text whose style names none.
uint64_t linetypeSampleFontId();
QvStringA linetypeFontFileName(uint64_t font);
// The glyphs of a text, or else the one of a shape.
std::vector<QvLinetypeGlyph> linetypeGlyphs(const QvStringA& text, uint32_t shapeNumber, uint64_t font,
                                            uint64_t bigFont);
