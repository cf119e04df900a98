#pragma once

#include "display/lettering/text_reading.h"

class GraphUnitOpt;

// Adds a line of text to the display, as one graph unit with the strokes of its glyphs. Its box reaches from
// the base line to the text height. The matrix may be null.
void buildShxTextStrokes(ShxTextContext& context, GraphUnitOpt& options, const KyGePoint2d& point,
                         const KyGeMatrix2d* matrix);
void drawShxTextByValue(GraphUnitOpt& options, const KyGePoint2d& point, QvStringA text,
                        KyDb::TextHorzMode horizontalMode, KyDb::TextVertMode verticalMode, QvShxFontId font,
                        QvShxFontId bigFont, double height, double rotation, double widthFactor,
                        double oblique, bool upsideDown, bool backward, bool vertical,
                        const KyGeMatrix2d* matrix, int32_t codePage);
