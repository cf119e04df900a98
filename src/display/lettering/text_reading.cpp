/*
 * Turns text into glyph codes and works out where a line of known width goes. shxTextNextCode
 * passes on what its short cut can't take to readAnyShxCode, which tries an escape, then a
 * replaced or hidden character, then a "%%" code, and last the fonts themselves. The iterator
 * carries the state: the cursor, the line toggles and `fromBigFont`, which tells whose code was
 * just returned and holds only until the next read. A code of 0 means the end, so whatever yields
 * no glyph has to be skipped inside the loop. Placement is separate: QvPlacedText runs
 * computeTextPlacement and then derives the box.
 */
#include "display/lettering/text_reading.h"

#include <cmath>
#include <numbers>

#include "foundation/code_page.h"
#include "foundation/kernel_data.h"
#include "text/fonts/characters.h"
#include "text/layout/escapes.h"

namespace {

constexpr uint32_t kAnyUnicode = QvFontFile::kUnicodeFont | QvFontFile::kTrueType;

// The code for the first kind that the font is of.
uint16_t codeByKind(QvFontFile* font, std::initializer_list<std::pair<uint32_t, uint16_t>> codes,
                    uint16_t otherwise) {
  // The order of the list decides: a font with several of these flags gets the code of the first
  // that matches. A null font gets `otherwise`.
  for (const auto& [kind, code] : codes) {
    if (font && font->fontType() & kind) return code;
  }
  return otherwise;
}

// 0 when the page lacks it.
uint16_t inCodePage(uint16_t unit, int32_t codePage) {
  // ASCII keeps its value without a look at the code page.
  if (unit < 0x80) return unit;
  const bool isDefault = codePage == 0 || codePage == CodePage::kDefault;
  return QvIconv::getInstance().unicodeToChar(unit, isDefault ? getDefaultCodePage() : codePage);
}

int32_t bigFontCodePage(ShxTextIterator& iterator) {
  // A reference, so the page found is remembered in the iterator. The font's own page comes first,
  // then the text's, then the default one, the last two only if they are double-byte. If none fits
  // it stays 0, and the next call tries again.
  int32_t& page = iterator.bigFontCodePage;
  if (page == 0) page = iterator.bigFont->codePage();
  if (page == 0 && isDoubleByteCodePage(iterator.codePage)) page = iterator.codePage;
  if (page == 0 && isDoubleByteCodePage(getDefaultCodePage())) page = getDefaultCodePage();
  return page;
}

bool takeFromBigFont(ShxTextIterator& iterator, uint16_t code) {
  // The flag is written on failure too. A failed try thus marks the code that follows as one of
  // the main font.
  return iterator.fromBigFont = code != 0 && iterator.bigFont && iterator.bigFont->hasGlyph(code);
}

uint16_t codeOfEscape(ShxTextIterator& iterator, const QvCharacterEscape& escape) {
  // An escape that isn't Unicode holds a big font code. Only if the big font lacks it is its
  // Unicode value used.
  if (!escape.isUnicode) return takeFromBigFont(iterator, escape.value) ? escape.value : escape.unicode();
  bool isSymbol;
  const uint16_t code = mapSpecialSymbolToFont(iterator.font, escape.value, isSymbol);
  // A sign has already become a code of the main font, so it must not be looked up in the big one.
  // A big font without a code page offers nothing to convert to.
  if (isSymbol || !iterator.bigFont || iterator.bigFont->codePage() == 0) return code;
  const uint16_t converted = inCodePage(code, iterator.bigFont->codePage());
  return takeFromBigFont(iterator, converted) ? converted : code;
}

// After "%%". Nothing for a code that stands for no glyph.
std::optional<uint16_t> readPercentCode(ShxTextIterator& iterator) {
  const std::u16string_view rest = iterator.text.substr(iterator.cursor);
  // This 0 is a value, not an empty optional: the reader returns it, and the text ends at a
  // dangling "%%".
  if (rest.empty() || rest[0] == 0) return 0;
  int number;
  if (const int digits = readPercentNumber(rest, number)) {
    iterator.cursor += digits;
    // The numbers that newer shape files have the three signs at.
    const bool isOld = iterator.font && iterator.font->fontType() & QvFontFile::kShapes10;
    // In a font with kShapes10 and neither symbol flag, "%%256" thus becomes 127.
    if (isOld && number == 256) return fontDegreeCode(iterator.font);
    if (isOld && number == 257) return fontPlusMinusCode(iterator.font);
    return isOld && number == 258 ? fontDiameterCode(iterator.font) : static_cast<uint16_t>(number);
  }
  // The letter is used up before it is looked at, so an unknown one isn't read again as text.
  ++iterator.cursor;
  switch (const int letter = lowerLetter(rest[0])) {
    case 'c':
      return fontDiameterCode(iterator.font);
    case 'd':
      return fontDegreeCode(iterator.font);
    case 'p':
      return fontPlusMinusCode(iterator.font);
    // These switch a line on or off, so a second "%%u" ends the underline. They give no code, and
    // the reader goes on to what follows.
    case 'k':
    case 'o':
    case 'u':
      (letter == 'k' ? iterator.strike : letter == 'o' ? iterator.overline : iterator.underline) ^= true;
      return std::nullopt;
    default:
      // "%%%" gives a percent sign. Another letter stands for itself, as in "%%x" for x, but is
      // dropped when there is a big font.
      return letter == '%' || !iterator.bigFont ? std::optional<uint16_t>(rest[0]) : std::nullopt;
  }
}

}  // namespace

uint16_t fontDegreeCode(QvFontFile* font) {
  return codeByKind(font,
                    {{QvFontFile::kLetterSymbols, 126},
                     {QvFontFile::kDosSymbols, 248},
                     {QvFontFile::kShapes10, 127},
                     {kAnyUnicode, kDegreeSign},
                     {QvFontFile::kOutlineSymbols, 94}},
                    256);
}

uint16_t fontPlusMinusCode(QvFontFile* font) {
  return codeByKind(font,
                    {{QvFontFile::kLatinPlusMinus, kPlusMinusSign},
                     {QvFontFile::kLetterSymbols, 96},
                     {QvFontFile::kDosSymbols, 241},
                     {QvFontFile::kShapes10, 128},
                     {kAnyUnicode, kPlusMinusSign},
                     {QvFontFile::kOutlineSymbols, 200}},
                    257);
}

uint16_t fontDiameterCode(QvFontFile* font) {
  // Both lookups below run before the list is searched, whatever the font's kind, so this has to
  // cope with a null font.
  const auto either = [font](uint16_t code, uint16_t other) {
    return font && font->hasGlyph(code) ? code : other;
  };
  return codeByKind(font,
                    {{QvFontFile::kLetterSymbols, 110},
                     {QvFontFile::kDosSymbols, 237},
                     {QvFontFile::kShapes10, either(129, 258)},
                     {kAnyUnicode, either(kDiameterSign, kSlashedO)},
                     {QvFontFile::kOutlineSymbols, 201}},
                    258);
}

uint16_t mapSpecialSymbolToFont(QvFontFile* font, uint16_t code, bool& mapped) {
  const QvSymbol symbol = symbolOf(code);
  // `mapped` says that the character is a sign, not that the font has a glyph for it. Callers to
  // whom that matters must check.
  mapped = symbol != QvSymbol::kNone;
  if (!mapped) return code;
  if (symbol == QvSymbol::kDegree) return fontDegreeCode(font);
  if (symbol == QvSymbol::kPlusMinus) return fontPlusMinusCode(font);
  if (symbol == QvSymbol::kSteelSign) return steelSignCode(code);
  // What is left are the diameter-like signs. A Unicode or TrueType font that has the very
  // character keeps it; otherwise the font's usual diameter code stands in.
  return font && font->fontType() & kAnyUnicode && font->hasGlyph(code) ? code : fontDiameterCode(font);
}

uint16_t fontCharCodeForText(ShxTextIterator& iterator) {
  // The end and a zero unit both give 0 and leave the cursor where it is, so reading again gives 0
  // again.
  const uint16_t unit = iterator.cursor < iterator.text.size() ? iterator.text[iterator.cursor] : 0;
  if (unit == 0) return 0;
  ++iterator.cursor;
  QvShxFile& font = *iterator.font;
  bool isSymbol;
  const uint16_t symbol = mapSpecialSymbolToFont(&font, unit, isSymbol);
  // Fonts of these kinds skip the big font and the code pages altogether.
  if (font.fontType() & (QvFontFile::kTrueType | QvFontFile::kOutlineSymbols)) return symbol;
  // A sign that the font lacks isn't given up: the original unit goes on to the big font and the
  // code page.
  if (isSymbol && font.hasGlyph(symbol)) return symbol;

  const bool isUnicode = font.fontType() & QvFontFile::kUnicodeFont;
  if (iterator.bigFont) {
    const int32_t page = bigFontCodePage(iterator);
    // The big font is numbered by its code page, not by Unicode, so the unit is converted first.
    // Without a known page there is no converted code to try.
    const uint16_t converted = page != 0 ? inCodePage(unit, page) : 0;
    if (takeFromBigFont(iterator, converted)) return converted;
    // The main font is asked for the converted code only if it isn't Unicode. The bare unit is
    // tried in the big font last, when the main font lacks it too.
    if (!isUnicode && converted != 0 && font.hasGlyph(converted)) return converted;
    if (!isUnicode && !font.hasGlyph(unit) && takeFromBigFont(iterator, unit)) return unit;
  }
  const uint16_t converted = isUnicode ? 0 : inCodePage(unit, iterator.codePage);
  // A unit that the page lacks is returned unchanged. A 0 here would look like the end and cut off
  // the rest of the text.
  return converted != 0 ? converted : unit;
}

uint16_t readAnyShxCode(ShxTextIterator& iterator) {
  while (iterator.cursor < iterator.text.size()) {
    const std::u16string_view rest = iterator.text.substr(iterator.cursor);
    // Escapes are tried before single characters, since their first unit would otherwise be read
    // as a letter.
    if (const auto escape = readCharacterEscape(rest)) {
      iterator.cursor += escape->length;
      return codeOfEscape(iterator, *escape);
    }
    // A replaced character is returned as it is, without a try in the big font or a code page. A 0
    // means that it isn't seen, and the loop moves on.
    if (const uint16_t seen = seenCharacter(rest[0]); seen != rest[0]) {
      ++iterator.cursor;
      if (seen != 0) return seen;
      continue;
    }
    // A single '%' is ordinary text.
    if (!rest.starts_with(u"%%")) {
      return iterator.font ? fontCharCodeForText(iterator) : iterator.text[iterator.cursor++];
    }
    iterator.cursor += 2;
    if (const auto code = readPercentCode(iterator)) return *code;
  }
  return 0;
}

bool shxTextMeasureInit(ShxTextContext& context, std::u16string_view text, const TextDrawParams& params) {
  // The whole iterator is replaced, so cursor, toggles and the remembered big font page start
  // afresh. A missing main font becomes the default one here, which currentFont relies on, as it
  // dereferences the font.
  context.iterator = {text, params.font ? params.font : &Qv::ShxFilesManager().defaultText(), params.bigFont,
                      params.codePage};
  context.params = &params;
  return true;
}

bool shxTextDrawInit(ShxTextContext& context, const QvStringA& text, const TextDrawParams& params) {
  // The assignment yields the context's own string, and the iterator's view points into that
  // rather than into a temporary.
  return shxTextMeasureInit(context, context.converted = ansiToWide(text), params);
}

void shxTextMeasureFree(ShxTextContext& context) {
  // The view is dropped before the string that it may point into.
  context.iterator = {};
  context.converted.clear();
}

double textSlant(double oblique) {
  const auto liesFlatAt = [oblique](double angle) { return QvT::IsEqual(oblique, angle, 0.001); };
  // The tangent grows without bound near a quarter turn, so angles within 0.001 radians of 90 or
  // 270 degrees count as upright. At 45 degrees the result is 1.
  const bool isUpright =
      QvT::IsZero(oblique, 1e-10) || liesFlatAt(std::numbers::pi / 2) || liesFlatAt(1.5 * std::numbers::pi);
  return isUpright ? 0 : std::tan(oblique);
}

bool computeTextPlacement(const KyGePoint2d& point, double width, KyDb::TextHorzMode horizontalMode,
                          KyDb::TextVertMode verticalMode, double height, double rotation, double oblique,
                          bool upsideDown, bool backward, bool, const KyGeMatrix2d* matrix,
                          KyGePoint2d& start, KyGeMatrix2d& placement) {
  start = point;
  // For a point at x = 10 and a width of 8, centred text starts at 6 and right-aligned text at 2.
  // Start is still in the text's own axes, before any rotation.
  if (horizontalMode == KyDb::kTextCenter || horizontalMode == KyDb::kTextMiddle) start.x -= width / 2;
  if (horizontalMode == KyDb::kTextRight) start.x -= width;
  if (verticalMode == KyDb::kTextHalfHeight) start.y -= height / 2;
  if (verticalMode == KyDb::kTextTop) start.y -= height;

  const KyGeVector2d along(std::cos(rotation), std::sin(rotation));
  const KyGeVector2d x = backward ? -along : along, y = upsideDown ? -along.perpVector() : along.perpVector();
  // This origin makes the insertion point map to itself, so the text turns and mirrors about it.
  // For (10, 5) at 90 degrees the axes are (0, 1) and (-1, 0) and the origin is (15, -5), which
  // takes (10, 5) back to (10, 5).
  placement.setCoordSystem(point - x * point.x - y * point.y, x, y);
  // The shear is the right-hand factor, so it acts before the rotation. Being centred on `start`,
  // it leaves the base line in place.
  if (const double slant = textSlant(oblique); slant != 0)
    placement = kgeMatrixProduct2d(placement, KyGeMatrix2d::shear(slant, 0, start));
  if (matrix) placement = kgeMatrixProduct2d(*matrix, placement);
  return true;
}

bool isToBeTurned(const KyGeMatrix2d& placement) {
  if (!getKernelData().uprightText || kgeMirrorsPlane(placement)) return false;
  // Angles have single precision, and a text that runs straight up stays so.
  const KyGeVector2d along = placement * KyGeVector2d::kXAxis;
  // The limit grows with the vector's length, so the scale of the drawing doesn't matter. In
  // single precision 90 degrees gives a cosine of about -4e-8, which isn't below -1e-6, while 180
  // degrees gives -1 and is turned.
  return along.x < -1e-6 * along.length();
}

QvPlacedText::QvPlacedText(const KyGePoint2d& point, double width, const TextDrawParams& params,
                           const KyGeMatrix2d* matrix) {
  // This fills `start` and `placement`, which the box below is computed from.
  computeTextPlacement(point, width, params.horizontalMode, params.verticalMode, params.height,
                       params.rotation, params.oblique, params.upsideDown, params.backward, params.vertical,
                       matrix, start, placement);
  const KyGePoint2d end = start + KyGeVector2d(width, params.height);
  const KyGeVector2d diagonal = placement * end - placement * start;
  // One sum checks both coordinates: an infinite or NaN part makes it non-finite, and even
  // opposite infinities add up to NaN. The box then stays empty, which placeBox reports as false.
  if (std::isfinite(diagonal.x + diagonal.y)) box = QvRect::between(start, end).mapped(placement);
}
