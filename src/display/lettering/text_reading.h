#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "database/runtime/status.h"
#include "display/frames/extents.h"
#include "text/fonts/shx_registry.h"

// How a line of text is read as glyphs of a shape font and its big font, and where it is put. Drawing and
// measuring share both.

struct TextDrawParams {
  KyDb::TextHorzMode horizontalMode = KyDb::kTextLeft;
  KyDb::TextVertMode verticalMode = KyDb::kTextBaseline;
  QvShxFontId font = nullptr;  // null for the default one
  QvShxFontId bigFont = nullptr;
  double height = 1, rotation = 0, widthFactor = 1, oblique = 0;
  bool upsideDown = false, backward = false, vertical = false;  // the last makes no difference
  int32_t codePage = 0;                                         // of the codes of a font that isn't Unicode
};

// Walks over a text, which it doesn't own, and turns letters, escapes and "%%" codes into codes of glyphs.
struct ShxTextIterator {
  std::u16string_view text;
  QvShxFontId font = nullptr, bigFont = nullptr;
  int32_t codePage = 0;

  size_t cursor = 0;
  bool overline = false, underline = false, strike = false;
  bool fromBigFont = false;     // whether the last code is one of the big font
  int32_t bigFontCodePage = 0;  // 0 until it is needed

  void rewind() { *this = {text, font, bigFont, codePage}; }
  QvShxFile& currentFont() const { return fromBigFont && bigFont ? *bigFont : *font; }
};

// The code of the next glyph, whatever stands for it: an escape, a "%%" code or a unit. 0 at the end.
uint16_t readAnyShxCode(ShxTextIterator& iterator);
// The code of the next glyph; 0 at the end. Plain letters take a short cut.
inline uint16_t shxTextNextCode(ShxTextIterator& iterator) {
  iterator.fromBigFont = false;
  if (iterator.cursor >= iterator.text.size()) return 0;
  // Most units are ASCII, and their own codes.
  const char16_t unit = iterator.text[iterator.cursor];
  const bool isPlain = unit >= ' ' && unit < 0x80 && unit != '\\' && unit != '%';
  if (!isPlain || (iterator.bigFont && iterator.bigFont->hasGlyph(unit))) return readAnyShxCode(iterator);
  ++iterator.cursor;
  return unit;
}
// The code of the next glyph where the text has a unit that begins neither an escape nor a "%%" code. The
// iterator must have a font.
uint16_t fontCharCodeForText(ShxTextIterator& iterator);

// Where a font, which may be null, has the degree, plus-minus and diameter signs.
uint16_t mapSpecialSymbolToFont(QvFontFile* font, uint16_t code, bool& mapped);
uint16_t fontDegreeCode(QvFontFile* font);
uint16_t fontPlusMinusCode(QvFontFile* font);
uint16_t fontDiameterCode(QvFontFile* font);

// One text while it is measured or drawn. The parameters must outlive it.
struct ShxTextContext {
  ShxTextContext() = default;
  ShxTextContext(const ShxTextContext&) = delete;

  ShxTextIterator iterator;
  const TextDrawParams* params = nullptr;
  std::u16string converted;  // what the iterator reads of drawing text
};

bool shxTextDrawInit(ShxTextContext& context, const QvStringA& text, const TextDrawParams& params);
// The text must outlive the context.
bool shxTextMeasureInit(ShxTextContext& context, std::u16string_view text, const TextDrawParams& params);
void shxTextMeasureFree(ShxTextContext& context);

// How far a text leans for its height. One that would lie flat stands upright instead.
double textSlant(double oblique);

// Where a text of this width has to start so that the modes are kept: its glyphs are set from `start` along
// the X axis, and `placement` then takes them to their place. The matrix may be null. Always true.
bool computeTextPlacement(const KyGePoint2d& point, double width, KyDb::TextHorzMode horizontalMode,
                          KyDb::TextVertMode verticalMode, double height, double rotation, double oblique,
                          bool upsideDown, bool backward, bool vertical, const KyGeMatrix2d* matrix,
                          KyGePoint2d& start, KyGeMatrix2d& placement);

// Whether the host wants a text that is placed so to be drawn the other way round, in the same box: one that
// runs towards negative x. Mirrored ones stay, since no turn makes them readable.
bool isToBeTurned(const KyGeMatrix2d& placement);

// A text of a known width at its place.
struct QvPlacedText {
  QvPlacedText(const KyGePoint2d& point, double width, const TextDrawParams& params,
               const KyGeMatrix2d* matrix);

  KyGePoint2d start;
  KyGeMatrix2d placement;
  std::optional<QvRect> box;  // from the base line to the text height; none unless it is finite
};
