/*
 * Gives every question about linetype fonts and glyphs an empty answer: id 0, no name, no glyphs.
 */
#include "display/linetype_glyphs.h"

uint64_t linetypeFontId(const QvStringA&) { return 0; }
uint64_t linetypeSampleFontId() { return 0; }
QvStringA linetypeFontFileName(uint64_t) { return {}; }
std::vector<QvLinetypeGlyph> linetypeGlyphs(const QvStringA&, uint32_t, uint64_t, uint64_t) { return {}; }
