#pragma once

#include "display/lettering/text_reading.h"
#include "text/fonts/truetype_font.h"

// The size of a line of text, without drawing it. Trimming leaves out the gap behind the last letter.

// Reads the context's text to its end. Both outputs may be null; the top is that of the highest glyph.
double shxTextMeasureWidth(ShxTextContext& context, bool trim, double* firstOffset, double* highestTop);

// The box that the text's graph unit has: in the typeface, if there is one, as wide as that makes it. Without
// `useIterator` a shape font's text is read by its bytes, and every character of two is taken for the big
// font's. False when the box isn't finite.
bool computeTextGeomExtents(QvExtents& extents, const KyGePoint3d& position, const KyGeVector3d& normal,
                            double rotation, double height, double widthFactor, double oblique,
                            const char* text, bool upsideDown, bool backward, bool vertical,
                            KyDb::TextHorzMode horizontalMode, KyDb::TextVertMode verticalMode,
                            QvShxFontId font, QvShxFontId bigFont, const KyGeMatrix2d* matrix,
                            const char* typeface, bool bold, bool italic, int32_t charset,
                            int32_t pitchAndFamily, bool trim, bool useIterator, int32_t codePage);
// The same in few words, and with the iterator. The matrix may be null.
bool computeTextGeomExtents(QvExtents& extents, const KyGePoint2d& position, const QvStringA& text,
                            const TextDrawParams& params, const QvStringA& typeface, bool trim,
                            const KyGeMatrix2d* matrix);

// From x = 0 and the lowest glyph, at least one text height high. The font is looked up by its name where
// none is given; one that can't be loaded measures 0 wide.
bool computeTrueTypeTextExtents(std::u16string_view text, double height, double widthFactor,
                                const QvStringA& fileName, QvExtents& extents, double* highestTop,
                                QvTTF::QvTrueTypeFont* font);
bool computeTrueTypeTextExtents(const char* text, double height, double widthFactor,
                                const QvStringA& fileName, QvExtents& extents, double* highestTop,
                                QvTTF::QvTrueTypeFont* font);
