#pragma once

#include "display/lettering/text_reading.h"
#include "text/fonts/truetype_font.h"

// The size of a line of text, without drawing it. `trim` leaves out the gap after the last letter.

// The width of the context's text, which is read to its end. `firstOffset` receives the gap before the first
// glyph, and `highestTop` the height of the highest one; both may be null.
double shxTextMeasureWidth(ShxTextContext& context, bool trim, double* firstOffset, double* highestTop);

// The box of a line of text at its place in the drawing, from the base line to the text height. The text is
// as wide as its letters are in the TrueType font `typeface`, or in the shape fonts where that is empty. The
// matrix, which may be null, is applied last. An empty text adds its position to `extents`; any other
// replaces what was there. False, with `extents` as they were, when the box isn't finite.
//
// `useIterator` reads the text as drawing does, with its escapes and "%%" codes. Without it a text in shape
// fonts is read byte by byte, and each character of two bytes is looked up in the big font. `normal`, `bold`,
// `italic`, `charset` and `pitchAndFamily` make no difference.
bool computeTextGeomExtents(QvExtents& extents, const KyGePoint3d& position, const KyGeVector3d& normal,
                            double rotation, double height, double widthFactor, double oblique,
                            const char* text, bool upsideDown, bool backward, bool vertical,
                            KyDb::TextHorzMode horizontalMode, KyDb::TextVertMode verticalMode,
                            QvShxFontId font, QvShxFontId bigFont, const KyGeMatrix2d* matrix,
                            const char* typeface, bool bold, bool italic, int32_t charset,
                            int32_t pitchAndFamily, bool trim, bool useIterator, int32_t codePage);
// The box of a line of text at its place, as above, always read as drawing does.
bool computeTextGeomExtents(QvExtents& extents, const KyGePoint2d& position, const QvStringA& text,
                            const TextDrawParams& params, const QvStringA& typeface, bool trim,
                            const KyGeMatrix2d* matrix);

// The box of a line of text in a TrueType font, with the start of the base line at the origin. It reaches up
// from the lowest glyph, by at least one text height. Where `font` is null it is looked up by `fileName`; a
// font that can't be loaded gives a width of 0. `highestTop` may be null. Always true.
bool computeTrueTypeTextExtents(std::u16string_view text, double height, double widthFactor,
                                const QvStringA& fileName, QvExtents& extents, double* highestTop,
                                QvTTF::QvTrueTypeFont* font);
bool computeTrueTypeTextExtents(const char* text, double height, double widthFactor,
                                const QvStringA& fileName, QvExtents& extents, double* highestTop,
                                QvTTF::QvTrueTypeFont* font);
